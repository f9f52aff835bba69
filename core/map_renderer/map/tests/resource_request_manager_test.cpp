/*
 * Plays the host and the waiting handlers of a resource manager and checks how often the host is
 * asked and who hears of the outcome. The tests report results by calling the manager themselves,
 * since the host here merely counts. Tasks need pplx_extensions::initialize() first, and the count
 * is read after release(), which waits for them.
 */
#include "core/common/exception.h"
#include "core/common/pplx_extensions.h"
#include "core/map_renderer/map/resource_request_manager.h"

#include <gmock/gmock.h>

#include <atomic>

namespace Vorl_runtimecore::Map_renderer {
namespace {

// The count is atomic because the requests reach the host from tasks.
struct Counting_resource_host : Resource_request_callback {
    void get(const std::string&) override { ++count; }
    std::atomic<int> count = 0;
};

// Logs '+' for a resource that came and '-' for one that did not. The key tells the manager who is
// waiting: two handlers with the same key count as one.
struct Logging_resource_handler : Resource_request_manager::Resource_received_handler {
    std::string key() const override { return own_key; }
    void on_resource_available(const std::string& name, const Resource&) override {
        log += '+' + name;
    }
    void on_resource_unavailable(const std::string& name) override { log += '-' + name; }
    bool is_wanted() const override { return wanted; }
    std::string own_key = "key";
    bool wanted = true;
    std::string log;
};

TEST(Resource_request_manager, asks_the_host_until_it_has_a_resource_and_tells_all_who_wait) {
    const auto manager = Resource_request_manager::create();
    const auto host = std::make_shared<Counting_resource_host>();
    const auto first = std::make_shared<Logging_resource_handler>();
    const auto second = std::make_shared<Logging_resource_handler>();
    const auto like_first = std::make_shared<Logging_resource_handler>();
    second->own_key = "other";
    EXPECT_THROW(manager->get_or_request_resource("a", first), Common::Internal_error_exception);
    manager->initialize(host);
    Common::pplx_extensions::initialize();

    for (const auto& handler : {first, like_first, second})
        EXPECT_TRUE(manager->get_or_request_resource("a", handler).is_null);
    manager->on_resource_unavailable("a");
    manager->get_or_request_resource("a", first);
    // A null resource is passed on to those who wait but is not kept, so the next call asks the
    // host a third time. The bytes 1, 2 are kept, and the later 3 does not replace them.
    manager->on_resource_available("a", {{}, true});
    manager->get_or_request_resource("a", first);
    manager->on_resource_available("a", {{1, 2}});
    manager->on_resource_available("a", {{3}});
    EXPECT_THAT(manager->get_or_request_resource("a", second).bytes, testing::ElementsAre(1, 2));

    Common::pplx_extensions::release(); // waits for the tasks
    EXPECT_EQ(host->count, 3);
    // The '-' is the failure, the first '+' the null resource and the second the real one. The
    // other handler did not ask again, so it lacks the last.
    EXPECT_EQ(first->log, "-a+a+a");
    EXPECT_EQ(like_first->log, "");
    EXPECT_EQ(second->log, "-a+a");
}

TEST(Resource_request_manager, tells_of_a_delay_once_and_again_when_the_resource_has_come) {
    const auto manager = Resource_request_manager::create();
    manager->initialize(std::make_shared<Counting_resource_host>());
    Common::pplx_extensions::initialize();
    const auto early = std::make_shared<Logging_resource_handler>();
    const auto late = std::make_shared<Logging_resource_handler>();
    late->own_key = "late";
    manager->get_or_request_resource("a", early);
    EXPECT_TRUE(manager->on_resource_delayed("a"));
    // Whoever asks during a delay gets an answer that is not null at once, and so no '-' later,
    // but still hears when the resource comes.
    EXPECT_FALSE(manager->get_or_request_resource("a", late).is_null);
    EXPECT_TRUE(manager->on_resource_delayed("a"));
    manager->on_resource_available("a", {{1}});
    EXPECT_FALSE(manager->on_resource_delayed("a"));
    EXPECT_EQ(early->log, "-a+a");
    EXPECT_EQ(late->log, "+a");
    Common::pplx_extensions::release();
}

TEST(Resource_request_manager, asks_again_for_what_is_still_wanted) {
    const auto manager = Resource_request_manager::create();
    const auto host = std::make_shared<Counting_resource_host>();
    manager->initialize(host);
    Common::pplx_extensions::initialize();
    const auto patient = std::make_shared<Logging_resource_handler>();
    const auto former = std::make_shared<Logging_resource_handler>();
    manager->get_or_request_resource("a", patient);
    manager->get_or_request_resource("b", former);
    manager->ask_again(); // under way already
    manager->on_resource_unavailable("a");
    manager->on_resource_unavailable("b");
    former->wanted = false;
    manager->ask_again();
    manager->on_resource_unavailable("a"); // which is no news
    manager->ask_again();
    manager->on_resource_available("a", {{1}});
    manager->ask_again();
    Common::pplx_extensions::release();
    // Two first requests, then one for "a" after each of its two failures. Nothing is asked for
    // while a request is under way, for "b", which is no longer wanted, or after "a" has come.
    EXPECT_EQ(host->count, 4);
    EXPECT_EQ(patient->log, "-a+a");
}

} // namespace
} // namespace Vorl_runtimecore::Map_renderer

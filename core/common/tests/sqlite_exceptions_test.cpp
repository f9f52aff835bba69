#include "core/common/sqlite_exceptions.h"

#include <gmock/gmock.h>

#include <stdexcept>

namespace Vorl_runtimecore::Common {
namespace {

TEST(Sqlite_exceptions, success_throws_nothing) {
    EXPECT_NO_THROW(throw_sqlite_exception(0, "unused", Library::geodatabase));
}

TEST(Sqlite_exceptions, each_primary_result_code_throws_its_class) {
    std::vector<std::pair<int, int>> cases = {{100, 1029}, {101, 1030}};
    for (int result_code = 1; result_code <= 26; ++result_code)
        cases.emplace_back(result_code, 1000 + result_code);
    for (const auto& [result_code, code] : cases) {
        try {
            throw_sqlite_exception(result_code, "why", Library::geodatabase);
            ADD_FAILURE() << "nothing thrown for " << result_code;
        } catch (const Sqlite_exception& error) {
            EXPECT_EQ(error.code(), code);
            EXPECT_EQ(error.message(), "why");
            EXPECT_EQ(error.source(), Library::geodatabase);
        }
    }
    EXPECT_THAT([] { throw_sqlite_exception(5, "", Library::geodatabase); },
                testing::ThrowsMessage<Sqlite_busy_exception>(
                    testing::StrEq("The database file is locked")));
}

TEST(Sqlite_exceptions, other_codes_throw_a_standard_error) {
    for (const int result_code : {-1, 27, 28, 266}) {
        EXPECT_THAT([=] { throw_sqlite_exception(result_code, "why", Library::geodatabase); },
                    testing::ThrowsMessage<std::runtime_error>(
                        testing::StrEq(std::to_string(result_code) + "why")));
    }
}

} // namespace
} // namespace Vorl_runtimecore::Common

/*
 * Tests layers without drawing anything: their spatial reference, limits and notifications, how
 * they are bound to maps and leave them, how groups pass properties down, and hit testing. Most
 * use a `Probe_layer`, whose counters show which calls arrived. In the binding tests the order of
 * add, remove, lock and pulse is the very thing tested, so it must not be rearranged.
 */
#include "core/common/exception.h"
#include "core/geometry/model/polygon.h"
#include "core/map_renderer/layers/group_layer_2d.h"
#include "core/map_renderer/layers/hit_testable.h"
#include "core/map_renderer/layers/tests/test_layers.h"
#include "core/raster/path.h"

#include <gmock/gmock.h>

#include <future>

namespace Vorl_runtimecore::Map_renderer {

TEST(Layer, status_of_the_spatial_reference_is_told_once) {
    struct Listener : Spatial_reference_status_callback {
        void callback(Spatial_reference_status status) override { told.push_back(status); }
        std::vector<Spatial_reference_status> told;
    };
    const auto mercator = Spatial_reference_factory::create(3857);
    const auto older_mercator = Spatial_reference_factory::create(3785);
    const auto degrees = Spatial_reference_factory::create(4326);
    using enum Spatial_reference_status;
    // The map is in 3857, to which 3785 is equivalent. A single alternative counts as supported
    // even if it is the layer's own reference; of two, one has to match the map.
    const struct {
        Spatial_reference_ptr own;
        std::vector<Spatial_reference_ptr> others;
        Spatial_reference_status expected;
    } cases[] = {
        {nullptr, {}, any},
        {older_mercator, {}, equivalent},
        {degrees, {}, unsupported},
        {degrees, {degrees}, supported},
        {degrees, {degrees, degrees}, unsupported},
        {degrees, {degrees, older_mercator}, supported},
    };
    for (const auto& [own, others, expected] : cases) {
        const auto listener = std::make_shared<Listener>();
        const auto layer = Probe_layer::create(listener);
        layer->set_spatial_reference_(own, &others);
        // Asks twice, yet the listener must have been told once.
        layer->verify_spatial_reference(mercator);
        EXPECT_EQ(layer->verify_spatial_reference(mercator), expected != unsupported);
        EXPECT_THAT(listener->told, testing::ElementsAre(expected));
    }
}

TEST(Layer, is_notified_only_of_what_can_show_and_obeys_the_tighter_limit) {
    const auto group = Group_layer_2D::create();
    const auto layer = Probe_layer::create();
    group->set_minimum_scale(50000);
    group->set_maximum_scale(1000);
    group->set_visible(false);
    group->add_layer(layer);
    // Joining the group may have been counted already; from here on only the setters are.
    layer->notifications = 0;

    // None of these changes what can show: the group is hidden anyway, and its limits of 50000 and
    // 1000 are tighter than 90000 and 500.
    layer->set_visible(false);
    layer->set_minimum_scale(90000);
    layer->set_maximum_scale(500);
    layer->set_opacity(1.5);
    EXPECT_EQ(layer->notifications, 0);
    EXPECT_TRUE(layer->is_in_scale_range(50000) && layer->is_in_scale_range(1000));
    EXPECT_FALSE(layer->is_in_scale_range(60000) || layer->is_in_scale_range(700));

    // Now the layer's own limits are the tighter ones at both ends, so each counts, although the
    // layer is still hidden.
    layer->set_minimum_scale(20000);
    layer->set_maximum_scale(2000);
    EXPECT_EQ(layer->notifications, 2);
    EXPECT_FALSE(layer->is_in_scale_range(40000) || layer->is_in_scale_range(1500));
}

TEST(Layer_2D, a_locked_layer_is_unbound_by_the_pulse_and_not_by_its_task) {
    const auto map = viewing_map();
    const auto layer = Probe_layer::create();
    map->add_layer(layer);
    map->pulse();
    {
        // Stands for a task that needs the map. While it holds the lock, the pulse in this block
        // must leave the layer bound.
        const Layer_2D::Map_binding_locker task(layer);
        map->remove_layer(0);
        map->add_layer(layer); // calls the unbind off
        map->remove_layer(0);
        map->pulse();
        EXPECT_EQ(layer->bound_map(), map);
    }
    // Giving up the lock does not unbind, as that would happen on the task's thread; the next
    // pulse does it.
    EXPECT_EQ(layer->unbinds, 0);
    map->pulse();
    // One bind only: adding the layer again while its unbind was still due kept the old binding.
    EXPECT_EQ(layer->binds, 1);
    EXPECT_EQ(layer->unbinds, 1);
    EXPECT_EQ(layer->spatial_reference_status(), Spatial_reference_status::pending);
    // Without a map there is nothing to lock, so a task has to check `locked()`.
    EXPECT_FALSE(Layer_2D::Map_binding_locker(layer).locked());
}

TEST(Layer_2D, another_map_waits_for_the_locks_but_not_for_a_pulse) {
    const auto first = viewing_map();
    const auto second = viewing_map();
    const auto layer = Probe_layer::create();
    first->add_layer(layer);
    EXPECT_THROW(second->add_layer(layer), Common::Internal_error_exception);

    // In an optional, so that the other thread can give up the lock. The thread is declared after
    // it and joins on destruction, so `task` outlives its use there.
    std::optional<Layer_2D::Map_binding_locker> task(std::in_place, layer);
    first->remove_layer(0);
    const std::jthread finishing([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        task.reset();
    });
    // Blocks until the lock is gone, then unbinds the layer from the first map itself. The pulse
    // that follows must not unbind it again, hence one unbind in all.
    second->add_layer(layer);
    first->pulse();
    EXPECT_EQ(layer->bound_map(), second);
    EXPECT_EQ(layer->unbinds, 1);
}

TEST(Layer_2D, outlives_a_map_that_dies_on_any_thread) {
    const auto layer = Probe_layer::create();
    auto map = viewing_map();
    map->add_layer(layer);
    map->pulse();
    // The former map loses its last owner here, on the thread that pulsed it, and unbinds the
    // layer at once.
    map = viewing_map();
    EXPECT_EQ(layer->unbinds, 1);

    map->add_layer(layer);
    // Dying on another thread, the map leaves the unbind undone, and the count stays at 1.
    std::thread([&] { map.reset(); }).join();
    EXPECT_EQ(layer->unbinds, 1);
    // Adding the layer first makes up for that unbind, which gives 2. The new map is a temporary
    // and dies at the end of the statement, which gives 3.
    viewing_map()->add_layer(layer);
    EXPECT_EQ(layer->unbinds, 3);
}

TEST(Group_layer, children_and_groups_can_move_to_another_map_between_pulses) {
    const auto first = viewing_map();
    const auto second = viewing_map();
    const auto outer = Group_layer_2D::create();
    const auto inner = Group_layer_2D::create();
    const auto child = Probe_layer::create();
    const auto grandchild = Probe_layer::create();
    inner->add_layer(grandchild);
    outer->add_layer(inner);
    first->add_layer(outer);
    outer->insert_layer(child, 0);
    ASSERT_TRUE(first->pulse());
    EXPECT_EQ(first->find_layer_by_id(grandchild->id()), grandchild);

    // Index 0 is `child`, which was inserted before `inner`. It moves on without a pulse of the
    // first map in between.
    outer->remove_layer(0);
    second->add_layer(child);
    ASSERT_TRUE(first->pulse());
    first->remove_layer(0);
    second->add_layer(outer);
    EXPECT_EQ(child->bound_map(), second);
    EXPECT_EQ(grandchild->bound_map(), second);
    // `child` now belongs to the second map directly, so the group must refuse it and keep only
    // `inner`.
    EXPECT_THROW(outer->add_layer(child), Common::Internal_error_exception);
    EXPECT_EQ(outer->layers().size(), 1u);
}

TEST(Group_layer, hands_down_visibility_and_opacity_in_any_order) {
    const auto outer = Group_layer_2D::create();
    const auto inner = Group_layer_2D::create();
    const auto layer = Probe_layer::create();
    outer->set_opacity(0);
    inner->set_opacity(0.5);
    inner->add_layer(layer);
    outer->add_layer(inner);
    // An opacity of 0 counts as invisible, and the group's value reaches a layer that was added to
    // `inner` before `inner` had a parent.
    EXPECT_FALSE(layer->effective_visible());
    outer->set_opacity(0.5);
    EXPECT_TRUE(layer->effective_visible());
    // 0.5 of the outer group times 0.5 of the inner one; the layer's own is 1.
    EXPECT_EQ(layer->effective_opacity(), 0.25);

    outer->set_visible(false);
    EXPECT_FALSE(layer->effective_visible());
    // Cut off from `outer`, the subtree must drop what it had from it: visible again, with the 0.5
    // of `inner` alone.
    outer->clear();
    EXPECT_TRUE(layer->effective_visible());
    EXPECT_EQ(layer->effective_opacity(), 0.5);
}

TEST(Group_layer, keeps_a_tree_in_order) {
    const auto outer = Group_layer_2D::create();
    const auto inner = Group_layer_2D::create();
    const auto layer = Probe_layer::create();
    outer->add_layer(inner);
    outer->add_layer(layer);
    // Refused in turn: a group in itself, a child twice, a cycle, a layer that has another parent,
    // and a target index of 2 among two children.
    EXPECT_THROW(outer->add_layer(outer), Common::Invalid_argument_exception);
    EXPECT_THROW(outer->add_layer(inner), Common::Invalid_argument_exception);
    EXPECT_THROW(inner->add_layer(outer), Common::Invalid_argument_exception);
    EXPECT_THROW(inner->insert_layer(layer, 0), Common::Invalid_argument_exception);
    EXPECT_THROW(outer->move_layer(0, 2), Common::Invalid_argument_exception);
    outer->move_layer(0, 1);
    EXPECT_THAT(outer->layers(), testing::ElementsAre(layer, inner));

    EXPECT_FALSE(outer->full_extent());
    layer->set_name("Roads");
    layer->set_full_extent_({1, 2, 3, 4});
    // One child that cannot wrap around is enough to keep the whole group from it.
    layer->wraps = false;
    EXPECT_EQ(outer->get_layer_by_name("roads"), layer);
    EXPECT_EQ(outer->full_extent(), (Geometry::Envelope_2D{1, 2, 3, 4}));
    EXPECT_FALSE(outer->supports_wrap_around());
}

TEST(Hit_testable, builds_pick_shapes) {
    // The number of corners grows with the diameter: 8 at 10, but 16 at 11.
    for (const auto& [diameter, count] : {std::pair{10, 8}, {11, 16}, {1000, 128}})
        EXPECT_EQ(Hit_testable::construct_circle(3, 4, diameter)->get_point_count(), count);
    // The circle's area is 785398. A polygon of 128 corners on it falls short by about 315; one of
    // 64 would miss by about 1260 and fail.
    EXPECT_NEAR(Hit_testable::construct_circle(3, 4, 1000)->calculate_area_2D(), 785398, 400);

    // Centre and size, not a corner: 10 and 20 with 4 by 6 give 8 to 12 and 17 to 23.
    const auto rectangle = Hit_testable::construct_rect(10, 20, 4, 6);
    EXPECT_EQ(rectangle->get_envelope_2D(), (Geometry::Envelope_2D{8, 17, 12, 23}));
    EXPECT_TRUE(rectangle->equals(
        *Hit_testable::sk_path_to_ht_geometry_(Hit_testable::ht_geometry_to_sk_path_(*rectangle))));
}

TEST(Hit_testable, completes_every_request_of_a_batch) {
    const auto map = bare_map(); // for its task threads
    for (const bool asynchronous : {false, true}) {
        Hit_testable::Hit_test_requests queue;
        std::promise<std::size_t> hits[3];
        // `i` is also the request's maximum of results, by which `test` below recognises the one
        // that must fail.
        const auto add = [&](int i) {
            const auto request = std::make_shared<Hit_testable::Hit_test_request_details>(
                nullptr, [&hits, i](auto done) { hits[i].set_value(done->results.size()); }, i);
            queue.add(request);
            return request;
        };
        // Request 0 is skipped, 1 throws and 2 finds one hit.
        add(0)->skip = true;
        add(1);
        add(2);
        const auto test = [](auto& request) {
            if (request->maximum_results() == 1)
                throw std::runtime_error("cannot read");
            request->results = {7};
        };
        // The exception reaches the caller, but must not keep request 2 from being tested. A
        // request that was never completed would leave the `get` below waiting for ever, and one
        // completed twice would throw in `set_value`.
        EXPECT_THROW(queue.execute_all(test, asynchronous), std::runtime_error);
        for (const int i : {0, 1, 2})
            EXPECT_EQ(hits[i].get_future().get(), i == 2 ? 1u : 0u);
    }
}

} // namespace Vorl_runtimecore::Map_renderer

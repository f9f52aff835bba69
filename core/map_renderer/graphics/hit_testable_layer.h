#pragma once

#include "core/map_renderer/layers/hit_testable.h"
#include "core/map_renderer/layers/layer_2d.h"

namespace Vorl_runtimecore::Map_renderer {

// This is what the hit tests of all layers have in common: the queue, its task, and the view that
// a test is made in. A Layer_2D that derives from it supplies the test itself, and calls
// `abandon_hit_tests_` when it leaves its map.
//
// What the view does not show is not hit: nothing of a layer that is hidden, out of its scale
// range, or in a spatial reference that the map cannot draw.
//
// Both forms of `hit_test` throw Internal_error_exception while the layer is on no map. A queued
// test that fails is completed without results, and the failure goes to standard error.
class Hit_testable_layer : public Hit_testable, public virtual Layer {
public:
    using Hit_testable::hit_test;
    std::shared_ptr<Hit_test_request> hit_test(const Pick_geometry& shape, Callback callback,
                                               std::size_t maximum_results) override;
    std::vector<std::int64_t> hit_test(const Pick_geometry& shape,
                                       std::size_t maximum_results) override;

    void prepare_hit_tests(const Display_properties_ptr& display) override;

protected:
    Hit_testable_layer() = default;

    // The ids of what is hit, the topmost first; none once the request is to be skipped. On any
    // thread, also after the layer has left its map.
    virtual std::vector<std::int64_t> hit_test_(const Hit_test_request_details& request,
                                                const Display_properties_ptr& display) = 0;

    // The queue in which such a request waits.
    virtual Hit_test_requests& queue_for_(const Hit_test_request_details&) {
        return hit_test_requests_;
    }

    // Completes the waiting requests without results, on a task.
    virtual void abandon_hit_tests_();
    static void abandon_(Hit_test_requests& requests);

    std::shared_ptr<Layer_2D> shared_layer_();

private:
    bool is_shown_(const Display_properties& display);
};

} // namespace Vorl_runtimecore::Map_renderer

/*
 * Answers hit tests either at once on the caller's thread or through a queue that
 * prepare_hit_tests works off in the background. Both forms of hit_test hold the map binding while
 * they check their input, and both end in the derived class's hit_test_. A test is made only if
 * is_shown_ accepts the view, otherwise its results stay empty.
 */
#include "core/map_renderer/graphics/hit_testable_layer.h"

#include "core/common/background_task.h"
#include "core/common/exception.h"
#include "core/map_renderer/map/map.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

void check_can_hit_test(const Layer_2D::Map_binding_locker& binding,
                        const Hit_testable::Pick_geometry& shape) {
    if (!binding.locked())
        throw Common::Internal_error_exception("Graphics layer is not bound to a map",
                                               Common::Library::map_renderer);
    if (!shape)
        throw Common::Null_ptr_exception("The pick shape must not be null.",
                                         Common::Library::map_renderer);
}

} // namespace

// Layer_2D is no base of this class, so the cast goes across the complete object and throws
// std::bad_cast if that is no Layer_2D. A shared_ptr must already own the layer, so a constructor
// cannot call this.
std::shared_ptr<Layer_2D> Hit_testable_layer::shared_layer_() {
    return dynamic_cast<Layer_2D&>(*this).shared_from_this();
}

std::shared_ptr<Hit_testable::Hit_test_request>
Hit_testable_layer::hit_test(const Pick_geometry& shape, Callback callback,
                             std::size_t maximum_results) {
    const Layer_2D::Map_binding_locker binding(shared_layer_());
    check_can_hit_test(binding, shape);
    const auto request =
        std::make_shared<Hit_test_request_details>(shape, std::move(callback), maximum_results);
    // prepare_hit_tests runs only hit_test_requests_, so a class that overrides queue_for_ to
    // return another queue has to work that one off itself.
    queue_for_(*request).add(request);
    return request;
}

std::vector<std::int64_t> Hit_testable_layer::hit_test(const Pick_geometry& shape,
                                                       std::size_t maximum_results) {
    const Layer_2D::Map_binding_locker binding(shared_layer_());
    check_can_hit_test(binding, shape);
    const Display_properties_ptr display = binding.map()->copy_display_properties();
    if (!display || !is_shown_(*display))
        return {};
    return hit_test_(Hit_test_request_details(shape, nullptr, maximum_results), display);
}

// Coordinates in another spatial reference than the map's would meet taps at places far away.
bool Hit_testable_layer::is_shown_(const Display_properties& display) {
    if (!effective_visible() || !is_in_scale_range(display.scale()))
        return false;
    const Layer_2D::Map_binding_locker binding(shared_layer_());
    return binding.locked() && verify_spatial_reference(binding.map()->spatial_reference());
}

void Hit_testable_layer::prepare_hit_tests(const Display_properties_ptr& display) {
    // Requests are completed even when nothing can be hit, as they would otherwise wait until the
    // layer is shown again.
    if (!is_shown_(*display))
        return abandon_hit_tests_();
    if (hit_test_requests_.is_empty())
        return;
    const std::weak_ptr<Layer_2D> weak_layer = shared_layer_();
    // The task holds the layer weakly while it waits; `this` is used only after lock() has
    // succeeded, and the shared pointer then keeps it alive to the end.
    Common::run_in_background("Hit_testable_layer::prepare_hit_tests", [this, weak_layer, display] {
        const auto test = [&](Hit_test_requests::Request& request) {
            // Checked again for each request, since the layer may have been hidden or have left
            // its map after the task was started.
            if (is_shown_(*display))
                request->results = hit_test_(*request, display);
        };
        if (const auto layer = weak_layer.lock())
            hit_test_requests_.execute_all(test, false);
    });
}

void Hit_testable_layer::abandon_hit_tests_() {
    abandon_(hit_test_requests_);
}

void Hit_testable_layer::abandon_(Hit_test_requests& requests) {
    requests.execute_all([](Hit_test_requests::Request&) {}, true);
}

} // namespace Vorl_runtimecore::Map_renderer

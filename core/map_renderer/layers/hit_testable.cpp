#include "core/map_renderer/layers/hit_testable.h"

#include "core/common/background_task.h"
#include "core/geometry/model/polygon.h"
#include "core/raster/path.h"

#include <numbers>
#include <utility>

namespace Vorl_runtimecore::Map_renderer {

namespace {

using Requests = std::vector<Hit_testable::Hit_test_requests::Request>;

void complete_requests(const Requests& requests) {
    for (const auto& request : requests)
        request->on_hit_test_complete();
}

std::shared_ptr<Geometry::Polygon> polygon_of_ring(std::span<const Geometry::Point_2D> ring) {
    auto polygon = std::make_shared<Geometry::Polygon>();
    if (ring.size() > 2)
        polygon->add_path(ring);
    return polygon;
}

} // namespace

Hit_testable::Hit_test_request_details::Hit_test_request_details(Pick_geometry pick_geometry,
                                                                 Callback callback,
                                                                 std::size_t maximum_results)
    : pick_geometry_(std::move(pick_geometry)),
      maximum_results_(maximum_results ? maximum_results : std::numeric_limits<std::size_t>::max()),
      callback_(std::move(callback)) {}

void Hit_testable::Hit_test_requests::add(Request request) {
    const std::lock_guard lock(mutex_);
    requests_.push_back(std::move(request));
}

bool Hit_testable::Hit_test_requests::is_empty() const {
    const std::lock_guard lock(mutex_);
    return requests_.empty();
}

void Hit_testable::Hit_test_requests::execute_all(const std::function<void(Request&)>& test,
                                                  bool asynchronous) {
    std::unique_lock lock(mutex_);
    Requests batch = std::exchange(requests_, {});
    lock.unlock();
    if (batch.empty())
        return;

    std::exception_ptr failure;
    for (Request& request : batch) {
        try {
            if (!request->skip)
                test(request);
        } catch (...) {
            failure = failure ? failure : std::current_exception();
        }
    }
    if (asynchronous)
        Common::run_in_background("Hit_test_requests::execute_all",
                                  [batch = std::move(batch)] { complete_requests(batch); });
    else
        complete_requests(batch);
    if (failure)
        std::rethrow_exception(failure);
}

std::shared_ptr<Hit_testable::Hit_test_request>
Hit_testable::hit_test(const Raster::Path& shape, Callback callback, std::size_t maximum_results) {
    return hit_test(sk_path_to_ht_geometry_(shape), std::move(callback), maximum_results);
}

std::vector<std::int64_t> Hit_testable::hit_test(const Raster::Path& shape,
                                                 std::size_t maximum_results) {
    return hit_test(sk_path_to_ht_geometry_(shape), maximum_results);
}

std::shared_ptr<Geometry::Polygon> Hit_testable::construct_circle(Geometry::Point_2D center,
                                                                  std::size_t diameter) {
    constexpr float pi = std::numbers::pi_v<float>;
    int count = 8;
    while (count < 128 && pi * diameter / count > 4)
        count *= 2;
    const double step = 2 * pi / count;
    std::vector<Geometry::Point_2D> ring;
    for (int i = 0; i < count; ++i) {
        const double angle = (count - i) % count * step;
        ring.push_back(center +
                       Geometry::Point_2D{std::cos(angle), std::sin(angle)} * (diameter * 0.5));
    }
    return polygon_of_ring(ring);
}

std::shared_ptr<Geometry::Polygon> Hit_testable::construct_circle(int x, int y,
                                                                  std::size_t diameter) {
    return construct_circle({static_cast<double>(x), static_cast<double>(y)}, diameter);
}

std::shared_ptr<Geometry::Polygon>
Hit_testable::construct_rect(Geometry::Point_2D center, std::size_t width, std::size_t height) {
    const Geometry::Point_2D half{width * 0.5, height * 0.5};
    Geometry::Point_2D ring[4];
    Geometry::Envelope_2D::from_corners(center - half, center + half).query_corners(ring);
    return polygon_of_ring(ring);
}

std::shared_ptr<Geometry::Polygon> Hit_testable::construct_rect(int x, int y, std::size_t width,
                                                                std::size_t height) {
    return construct_rect({static_cast<double>(x), static_cast<double>(y)}, width, height);
}

std::shared_ptr<Geometry::Polygon> Hit_testable::sk_path_to_ht_geometry_(const Raster::Path& path) {
    std::vector<Geometry::Point_2D> ring;
    for (const Raster::Point& point : path.points())
        ring.push_back({point.x, point.y});
    return polygon_of_ring(ring);
}

Raster::Path Hit_testable::ht_geometry_to_sk_path_(const Geometry::Multi_path& shape) {
    Raster::Path path;
    for (std::int64_t i = 0; i < shape.get_path_count(); ++i) {
        const auto ring = shape.get_path_points(i);
        if (ring.size() <= 2)
            continue;
        path.move_to({ring.front().x, ring.front().y});
        for (const Geometry::Point_2D point : ring.subspan(1))
            path.line_to({point.x, point.y});
        path.close();
    }
    return path;
}

} // namespace Vorl_runtimecore::Map_renderer

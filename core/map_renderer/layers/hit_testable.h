#pragma once

#include "core/map_renderer/view/display_properties.h"

#include <atomic>
#include <functional>
#include <mutex>
#include <vector>

namespace Vorl_runtimecore::Geometry {
class Multi_path;
class Polygon;
} // namespace Vorl_runtimecore::Geometry

namespace Vorl_runtimecore::Raster {
class Path;
}

namespace Vorl_runtimecore::Map_renderer {

// The side of a layer that says which of its items lie under a pick shape: a polygon in screen
// pixels, y downwards. A maximum of 0 results is no limit.
class Hit_testable {
public:
    using Pick_geometry = std::shared_ptr<Geometry::Multi_path>;

    class Hit_test_request : public std::enable_shared_from_this<Hit_test_request> {
    public:
        virtual ~Hit_test_request() = default;

        // Set it to have a waiting request completed without its test.
        std::atomic<bool> skip = false;

        // The ids of the items hit; complete when the callback runs.
        std::vector<std::int64_t> results;
    };

    // May run on a task thread.
    using Callback = std::function<void(std::shared_ptr<Hit_test_request>)>;

    // Must be held by a shared pointer.
    class Hit_test_request_details : public Hit_test_request {
    public:
        Hit_test_request_details(Pick_geometry pick_geometry, Callback callback,
                                 std::size_t maximum_results);

        const Pick_geometry& pick_geometry() const { return pick_geometry_; }

        // Never 0.
        std::size_t maximum_results() const { return maximum_results_; }

        void on_hit_test_complete() { callback_(shared_from_this()); }

    private:
        const Pick_geometry pick_geometry_;
        const std::size_t maximum_results_;
        const Callback callback_;
    };

    // A queue for any threads.
    class Hit_test_requests {
    public:
        using Request = std::shared_ptr<Hit_test_request_details>;

        void add(Request request);
        bool is_empty() const;

        // Runs `test` on each request that waits now, then completes them all in order: on a task
        // if `asynchronous`. If a test throws, they are completed before the exception goes on.
        void execute_all(const std::function<void(Request&)>& test, bool asynchronous);

    private:
        mutable std::mutex mutex_;
        std::vector<Request> requests_;
    };

    virtual ~Hit_testable() = default;

    // These two queue a request for the next pulse.
    virtual std::shared_ptr<Hit_test_request>
    hit_test(const Pick_geometry& shape, Callback callback, std::size_t maximum_results) = 0;
    virtual std::shared_ptr<Hit_test_request> hit_test(const Raster::Path& shape, Callback callback,
                                                       std::size_t maximum_results);

    // These two test at once.
    virtual std::vector<std::int64_t> hit_test(const Pick_geometry& shape,
                                               std::size_t maximum_results) = 0;
    virtual std::vector<std::int64_t> hit_test(const Raster::Path& shape,
                                               std::size_t maximum_results);

    // Called by every pulse, to run the queued requests.
    virtual void prepare_hit_tests(const Display_properties_ptr& display) = 0;

    // Of 8 to 128 vertices, at most 4 pixels apart where these suffice.
    static std::shared_ptr<Geometry::Polygon> construct_circle(Geometry::Point_2D center,
                                                               std::size_t diameter);
    static std::shared_ptr<Geometry::Polygon> construct_circle(int x, int y, std::size_t diameter);

    static std::shared_ptr<Geometry::Polygon> construct_rect(Geometry::Point_2D center,
                                                             std::size_t width, std::size_t height);
    static std::shared_ptr<Geometry::Polygon> construct_rect(int x, int y, std::size_t width,
                                                             std::size_t height);

    // The shape of a hit test ("ht") from a path as the canvas draws it, and back.
    //
    // One ring through all points; empty for fewer than three.
    static std::shared_ptr<Geometry::Polygon> sk_path_to_ht_geometry_(const Raster::Path& path);

    // A closed contour for each ring of at least three points.
    static Raster::Path ht_geometry_to_sk_path_(const Geometry::Multi_path& shape);

protected:
    Hit_test_requests hit_test_requests_;
};

} // namespace Vorl_runtimecore::Map_renderer

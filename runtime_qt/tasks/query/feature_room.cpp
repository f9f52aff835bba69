#include "runtime_qt/tasks/query/feature_room.h"

#include "core/geometry/model/multi_path.h"

namespace VorlRuntimeQt {

namespace {

std::int64_t parts_of(const Geometry& shape) {
    if (shape.isNull())
        return 1;
    const auto core = shape.getImpl()->core();
    if (const auto* const paths = dynamic_cast<const Core_geometry::Multi_path*>(core.get()))
        return std::max<std::int64_t>(paths->get_path_count(), 1);
    const auto* const points =
        dynamic_cast<const Core_geometry::Multi_vertex_geometry*>(core.get());
    return points ? std::max<std::int64_t>(points->get_point_count(), 1) : 1;
}

} // namespace

bool Feature_room::refuses_next() {
    was_full_ = taken_ == most_ || (shared_ && shared_->left() <= 0);
    was_too_small_ |= was_full_;
    return was_full_;
}

bool Feature_room::takes(const Geometry& shape) {
    const std::int64_t parts = shared_ ? parts_of(shape) : 1;
    bool fits = most_ < 0 || taken_ + parts <= most_;
    if (fits && shared_) {
        auto share = shared_->take(parts);
        fits = bool(share);
        if (fits)
            shares_.push_back(std::move(share));
    }
    taken_ += fits ? parts : 0;
    was_too_small_ |= !fits;
    return fits;
}

void Feature_room::clear() {
    shares_.clear();
    taken_ = 0;
    was_too_small_ = was_full_ = false;
}

} // namespace VorlRuntimeQt

#include "core/geometry/operators/operator_append_cursors.h"

namespace Vorl_runtimecore::Geometry {
namespace {

class OperatorAppendCursor final : public Geometry_cursor {
public:
    OperatorAppendCursor(std::shared_ptr<Geometry_cursor> first,
                         std::shared_ptr<Geometry_cursor> second)
        : first_(std::move(first)), second_(std::move(second)) {}

    std::shared_ptr<Geometry> next() override {
        if (first_) {
            if (std::shared_ptr<Geometry> geometry = read_(*first_))
                return geometry;
            first_.reset();
        }
        return read_(*second_);
    }

    std::int64_t get_geometry_ID() const override { return id_; }

private:
    std::shared_ptr<Geometry> read_(Geometry_cursor& input) {
        std::shared_ptr<Geometry> geometry = input.next();
        id_ = geometry ? input.get_geometry_ID() : -1;
        return geometry;
    }

    std::shared_ptr<Geometry_cursor> first_; // null once it has run out
    std::shared_ptr<Geometry_cursor> second_;
    std::int64_t id_ = -1;
};

} // namespace

std::shared_ptr<Geometry_cursor>
Operator_append_cursors_local::execute(std::shared_ptr<Geometry_cursor> first,
                                       std::shared_ptr<Geometry_cursor> second,
                                       Progress_tracker*) const {
    return std::make_shared<OperatorAppendCursor>(std::move(first), std::move(second));
}

} // namespace Vorl_runtimecore::Geometry

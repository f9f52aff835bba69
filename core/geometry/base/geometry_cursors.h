#pragma once

#include "core/geometry/model/geometry.h"

#include <memory>
#include <vector>

namespace Vorl_runtimecore::Geometry {

// A cursor over one geometry or a list of them. Ids are indices, and -1 before the first.
class Simple_geometry_cursor final : public Geometry_cursor {
public:
    using List = std::vector<std::shared_ptr<Geometry>>;

    explicit Simple_geometry_cursor(std::shared_ptr<Geometry> geometry)
        : geometry_(std::move(geometry)), count_(1) {}
    explicit Simple_geometry_cursor(List list)
        : Simple_geometry_cursor(std::make_shared<List>(std::move(list))) {}

    // Yields as many as the list has now; it must not shrink meanwhile.
    explicit Simple_geometry_cursor(std::shared_ptr<List> list)
        : list_(std::move(list)), count_(list_ ? std::ssize(*list_) : 0) {}

    std::shared_ptr<Geometry> next() override {
        if (index_ + 1 >= count_)
            return nullptr;
        ++index_;
        return list_ ? (*list_)[index_] : geometry_;
    }
    std::int64_t get_geometry_ID() const override { return index_; }

private:
    std::shared_ptr<Geometry> geometry_;
    std::shared_ptr<List> list_;
    std::int64_t count_;
    std::int64_t index_ = -1;
};

// Lets a cursor on the stack feed an operator, which must be done with it before it goes.
inline std::shared_ptr<Geometry_cursor> borrow_cursor(Geometry_cursor& cursor) {
    return {std::shared_ptr<void>(), &cursor};
}

// The base of the cursors that make one result of each input geometry, under the same id.
class Mapping_cursor : public Geometry_cursor {
public:
    // Throws the invalid-argument error for a null input.
    explicit Mapping_cursor(std::shared_ptr<Geometry_cursor> input) : input_(std::move(input)) {
        if (!input_)
            throw_invalid_argument_exception();
    }

    std::shared_ptr<Geometry> next() final {
        const std::shared_ptr<Geometry> geometry = input_ ? input_->next() : nullptr;
        if (!geometry) {
            input_.reset();
            return nullptr;
        }
        id_ = input_->get_geometry_ID();
        return map_(geometry);
    }
    std::int64_t get_geometry_ID() const final { return id_; }

private:
    virtual std::shared_ptr<Geometry> map_(const std::shared_ptr<Geometry>& geometry) = 0;

    std::shared_ptr<Geometry_cursor> input_; // null once it has run out
    std::int64_t id_ = -1;
};

} // namespace Vorl_runtimecore::Geometry

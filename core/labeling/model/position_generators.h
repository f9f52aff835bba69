#pragma once

#include "core/labeling/model/label_position.h"

#include <span>

namespace Vorl_runtimecore::Labeling {

// A generator lists other places for a label that does not fit. It starts on its first candidate:
//
//     do
//         placed = try_at(generator.current(), generator.get_offset());
//     while (!placed && generator.next());
class Alternative_positions_generator {
public:
    // False when there is no further candidate.
    virtual bool next() = 0;
    virtual Label_position current() const = 0;

    // For a position along a line, the fraction of the line's length at which the label goes.
    virtual double get_offset() const { return 0; }

protected:
    ~Alternative_positions_generator() = default;
};

// This generator goes counter-clockwise through the seven other positions around a point.
class Offset_point_positions_generator final : public Alternative_positions_generator {
public:
    // `start` is one of the eight.
    explicit Offset_point_positions_generator(Label_position start)
        : start_(start), current_(following_(start)) {}

    bool next() override {
        current_ = following_(current_);
        return current_ != start_;
    }
    Label_position current() const override { return current_; }

private:
    static Label_position following_(Label_position position) {
        return static_cast<Label_position>((static_cast<int>(position) + 1) % 8);
    }

    Label_position start_;
    Label_position current_;
};

// This generator goes through a list, which must outlive it and must not be empty.
class Positions_array_based_generator final : public Alternative_positions_generator {
public:
    explicit Positions_array_based_generator(std::span<const Label_position> positions)
        : rest_(positions) {}

    bool next() override {
        if (rest_.size() <= 1)
            return false;
        rest_ = rest_.subspan(1);
        return true;
    }
    Label_position current() const override { return rest_.front(); }

private:
    std::span<const Label_position> rest_;
};

// This generator moves a label along its line: the middle twice, and then in turn a sixteenth
// further towards the end and towards the start.
class Positions_along_line_generator final : public Alternative_positions_generator {
public:
    explicit Positions_along_line_generator(Label_position position) : position_(position) {}

    bool next() override { return ++count_ < steps; }
    Label_position current() const override { return position_; }

    double get_offset() const override {
        const int from_middle = count_ / 2;
        return 0.5 + double(count_ % 2 == 0 ? from_middle : -from_middle) / steps;
    }

private:
    static constexpr int steps = 16;

    Label_position position_;
    int count_ = 0;
};

} // namespace Vorl_runtimecore::Labeling

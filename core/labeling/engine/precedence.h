#pragma once

#include "core/labeling/engine/placement_pass.h"
#include "core/labeling/engine/view_geometry.h"

namespace Vorl_runtimecore::Labeling {

// A pass goes through stages. What each of them lets a label do to others stands in their table,
// `Stages`. All that comes before the names of areas goes through them first, as if there were no
// areas: so a city has its name wherever it would have one without them. Then a large area finds
// its own place among these, or they make room for it.
struct Stage {
    // Those that lose their places to a label of a higher rank, and look for others.
    enum class Displaced {
        none,
        lower_layers,
        lower_ranks,
        lower_ranks_and_areas, // also the names of large areas, by those of points
        smaller_points,        // names of points in clearly smaller letters, by those of areas
        own_points,            // names of points by that of the area around them
    };

    // What becomes of the name of a point that finds no place.
    enum class Left_out { waits, seeks_gap, gives_up };

    Displaced displaced;
    bool moves_points_aside; // whose names have room on another side, and names within areas
    Left_out left_out;
    bool covers_symbols = false; // of points that matter less than the named one
};

namespace Stages {

using enum Stage::Displaced;
using enum Stage::Left_out;

constexpr Stage first{lower_layers, false, waits};

// For those that a symbol keeps off their place, and those that have made room.
constexpr Stage rest{lower_ranks, false, seeks_gap};

// For areas that have no room for their names, which first only ask others to move.
constexpr Stage large_areas{none, true, gives_up};
constexpr Stage largest_areas{smaller_points, true, gives_up};
constexpr Stage own_towns{own_points, true, gives_up};

// For what has lost its place to them.
constexpr Stage after_areas{none, false, seeks_gap};

// For names of points that have found no place with room around it.
constexpr Stage gaps{lower_ranks_and_areas, true, gives_up};

// For those that the symbols of lesser points still keep off: a capital among its suburbs.
constexpr Stage crowds{lower_ranks_and_areas, true, gives_up, true};

// The same for those that have lost their places to areas, which they don't take back.
constexpr Stage gaps_after_areas{lower_ranks, true, gives_up};
constexpr Stage crowds_after_areas{lower_ranks, true, gives_up, true};

// For what these have moved aside.
constexpr Stage last{none, false, gives_up};

} // namespace Stages

// This says which labels come first, and which make room for others.
class Precedence {
public:
    // What comes first is smaller: the class's priority, its layer's depth, and then, of points,
    // the size of the text and of the symbol, by which maps tell a capital from a suburb.
    using Rank = std::tuple<int, int, float, double>;

    // Both must outlive it.
    Precedence(const Placement_rules& rules, const View_geometry& view)
        : rules_(rules), view_(view) {}

    const Stage& stage() const { return *stage_; }
    void enter(const Stage& stage) { stage_ = &stage; }

    Rank rank_of(const Label_family& family) const;

    // Whether a label of the family may take the place of the other one, which has been placed.
    bool gives_way(const Label_2D& other, const Label_family& family) const;

    // Whether the other one then looks for a new place when its turn comes, and may find none.
    bool is_displaced(const Label_2D& other, const Label_family& family) const;

private:
    bool may_be_moved_aside_(const Label_2D& other, const Label_family& family) const;

    const Placement_rules& rules_;
    const View_geometry& view_;
    const Stage* stage_ = &Stages::first;
};

} // namespace Vorl_runtimecore::Labeling

#pragma once

#include "core/labeling/layout/families.h"

#include <unordered_map>

namespace Vorl_runtimecore::Labeling {

// A connection set stands for line labels that look alike and whose lines meet end to end. Only one
// of them is shown: that of the longest piece on which it fits.
struct Connection_set {
    // The labels that are shown or about to be, and perhaps some that were.
    std::vector<Label_2D*> contenders;
};

// The connection groups line labels into sets, so that a street of many pieces is named once.
// Adding and removing only note the change; the sets are found when they are next needed.
class Connection {
public:
    // A family that has no line position is ignored. Remove a family before its text or its labels
    // change.
    void add_label(Label_family& family);
    void remove_label(Label_family& family);

    // A pass calls this for every label before it asks anything else. The labels of a set that has
    // changed are marked for review, unless they hold their place.
    void regroup(Label_2D& label);

    // False while its set has placed a label on a longer piece, or one that holds its place.
    static bool should_attempt_placement(const Label_2D& label);

    // For a label that was placed: returns those of its set that have to give way.
    static std::vector<Label_2D*> labels_to_remove(Label_2D& label);

private:
    template <class Visit>
    void for_each_neighbour_(const Label_2D& label, const Visit& visit) const;

    std::unordered_multimap<Point_2D, Label_2D*, Point_hash> ends_;
};

} // namespace Vorl_runtimecore::Labeling

#pragma once

#include "core/labeling/layout/families.h"

#include <list>
#include <unordered_map>

namespace Vorl_runtimecore::Labeling {

// A connection set stands for line labels that look alike and whose lines meet end to end. Only one
// of them is shown: that of the longest piece on which it fits or, if it fits on none, one that
// runs over several.
struct Connection_set {
    std::vector<const Label_2D*> members;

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

    // False while its set has placed a label that prevails over it.
    static bool should_attempt_placement(const Label_2D& label);

    // Whether the other one is placed on a longer piece or on several, or holds its place.
    static bool prevails(const Label_2D& other, const Label_2D& label);

    // Whether its set has a label that is placed.
    static bool has_placed_label(const Label_2D& label);

    // For a label that was placed: returns those of its set that have to give way.
    static std::vector<Label_2D*> labels_to_remove(Label_2D& label);

    // The lines of at least that length that the pieces of its set form where no third one ends,
    // the longest first. None while the set has a label.
    static std::vector<Points> joined_lines(const Label_2D& label, double shortest);

private:
    template <class Visit>
    void for_each_neighbour_(const Label_2D& label, const Visit& visit) const;

    std::unordered_multimap<Point_2D, Label_2D*, Point_hash> ends_;
};

// This knows which sets of one name form a street: arms that begin on another's line, not at its
// end, and the two sides of a wide road, which lie no farther apart than their name is high. Where
// ends lie nearly as close to each other, as where a street has a jog at a crossing, it goes on.
class Street_arms {
public:
    // The features and their sets stay as they are as long as it is used.
    Street_arms(const std::list<Feature_family>& features, double units_per_pixel)
        : features_(features), units_per_pixel_(units_per_pixel) {}

    // These are false for labels of the same set.
    bool are_of_one_street(const Label_2D& label, const Label_2D& other) {
        return share_number_(label, other, street_of_, ends_on_, 1);
    }
    bool go_on_in_each_other(const Label_2D& label, const Label_2D& other) {
        return share_number_(label, other, course_of_, ends_at_, 3);
    }

private:
    using Numbers = std::unordered_map<const Connection_set*, int>;
    using Relation = bool(const Connection_set& set, const Connection_set& other, double tolerance);

    static Relation ends_on_;
    static Relation ends_at_;

    // The distance is in heights of the text.
    bool share_number_(const Label_2D& label, const Label_2D& other, Numbers& numbers,
                       Relation& are_related, double distance);
    void find_sets_();
    static void number_sets_(const std::vector<const Connection_set*>& sets, double tolerance,
                             Numbers& numbers, Relation& are_related);

    const std::list<Feature_family>& features_;
    const double units_per_pixel_;
    std::unordered_map<std::string_view, std::vector<const Connection_set*>> sets_of_; // by name
    Numbers street_of_;
    Numbers course_of_;
};

} // namespace Vorl_runtimecore::Labeling

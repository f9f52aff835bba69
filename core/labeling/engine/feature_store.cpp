/*
 * Keeps the features to be labelled, each with one family of labels per label class, and marks
 * which labels must be placed again after a change. `features_` holds the features in a list and
 * `positions_` finds them by id through iterators into it, so both must change together. Edits of
 * text, place or membership keep `connection_` and the graphics of the layer in step and raise
 * `has_new_room_` or `has_new_features_`. The review methods then go through all labels after a
 * pan, a zoom or a change of class and set the flags that say whether a label keeps its place.
 */
#include "core/labeling/engine/feature_store.h"

#include "core/common/unicode_text.h"
#include "core/labeling/expressions/text_formatting.h"
#include "core/labeling/layout/label_text_layout.h"

namespace Vorl_runtimecore::Labeling {

namespace {

// A longer label finds no place, but would be measured for each of its features.
constexpr std::size_t most_characters = 1000;

} // namespace

// The map stores iterators into the list, so even this const method can hand out a feature that
// may be changed. The pointer lasts until that feature is removed; sorting doesn't harm it.
Feature_family* Feature_store::find_feature_family_(const Feature_id& id) const {
    const auto found = positions_.find(id);
    return found == positions_.end() ? nullptr : &*found->second;
}

Label_family* Feature_store::find_label_family(const Feature_id& id,
                                               const Label_class& label_class) const {
    const Feature_family* const feature = find_feature_family_(id);
    return feature ? feature->find_label_family(label_class) : nullptr;
}

void Feature_store::sort_features() {
    // The exchange sets the flag and yields its old value, so a list that is already in order
    // costs one test. Sorting a list relinks its nodes and moves no feature, so the iterators in
    // `positions_` stay valid.
    if (!std::exchange(is_sorted_, true))
        features_.sort([](const auto& a, const auto& b) { return a.id < b.id; });
}

void Feature_store::remove_graphic_(int id) {
    // An id of -1 stands for a label without a graphic, so callers can pass any label's id
    // unchecked.
    if (id != -1)
        layer_.remove_graphic_label(id);
}

Label_family& Feature_store::add_feature(Feature_data_2D_& record, const Label_class& label_class) {
    const auto [entry, is_new] = positions_.try_emplace(record.get_id());
    if (is_new) {
        // Features that arrive by rising id keep the list sorted without work. After the ids 1 and
        // 4, a 3 clears the flag, and it stays cleared until `sort_features` runs.
        is_sorted_ = is_sorted_ && (features_.empty() || features_.back().id < record.get_id());
        entry->second = features_.emplace(features_.end(), record.get_id());
    }
    // A known feature may give up room that its old text or shape took, which other labels could
    // now use.
    has_new_room_ |= !is_new;
    Feature_family& feature = *entry->second;
    for (const auto& family : feature.label_families)
        connection_.remove_label(*family);

    // Measuring can throw, so it comes while the labels still match the parts.
    Label_family& own = feature.get_or_create_label_family(label_class);
    // The text is cut before it is stacked, so the limit counts the characters of the record and
    // not the line breaks added later.
    std::string text = Common::Unicode::shortened(record.get_text(), most_characters);
    const Label_position position = label_class.placement_position_on(record.get_type());
    // True when the class asks for another position but this record's type makes it a line
    // position. Such a label isn't stacked, even if the class asks for stacking.
    const bool is_default_on_line =
        is_line(position) && position != label_class.get_placement_position();
    if (label_class.get_stacking() == Label_class::Stacking::stack_text && !is_default_on_line)
        stack_string_if_needed(text, label_class.get_stack_after_num_chars());
    if (own.set_text(std::move(text)))
        own.offset_angle = record.get_offset_angle();

    const auto place = [&] {
        return feature.is_point() ? std::optional(feature.get_point(0)) : std::nullopt;
    };
    // This must be read before `take_geometry` replaces the points. Lines and polygons yield no
    // place before or after, which compares equal and so counts as a new feature, while a known
    // point that has only moved does not.
    const std::optional<Point_2D> former_place = place();
    feature.take_geometry(record, label_class);
    has_new_features_ |= is_new || place() == former_place;
    feature.is_new_obstacle = true;
    for (const auto& family : feature.label_families) {
        // There is one label per part of the geometry. If a feature shrinks from three parts to
        // one, the callback takes the graphics of the dropped labels off the layer.
        family->resize_labels(feature.geometry().size(), [this](int id) { remove_graphic_(id); });
        family->mark_for_review();
        connection_.add_label(*family);
    }
    feature.simplify_coords(scale_per_unit_);
    return own;
}

// Gives the text to the families of all label classes of the feature. The result is false if the
// feature is unknown or each family already has this text, and then nothing is marked.
bool Feature_store::set_feature_text(const Feature_id& id, const std::string& whole_text) {
    const std::string text = Common::Unicode::shortened(whole_text, most_characters);
    const Feature_family* const feature = find_feature_family_(id);
    if (!feature)
        return false;
    bool changed = false;
    for (const auto& family : feature->label_families) {
        if (family->text() == text)
            continue;
        // The family leaves `connection_` with its old text and comes back with the new one, so no
        // entry for the old text stays behind.
        connection_.remove_label(*family);
        family->set_text(text);
        family->mark_for_review();
        connection_.add_label(*family);
        changed = has_new_room_ = true;
    }
    return changed;
}

bool Feature_store::set_feature_location(const Feature_id& id, Point_2D point) {
    Feature_family* const feature = find_feature_family_(id);
    // One test of the squared length covers both coordinates, as a NaN or infinite one carries
    // over into the sum. An unchanged point returns early too, so it causes no new placement.
    if (!feature || feature->geometry().empty() || feature->get_point(0) == point ||
        !std::isfinite(point.sqr_length()))
        return false;
    feature->set_point(0, point);
    for (const auto& family : feature->label_families) {
        connection_.remove_label(*family);
        family->mark_for_review();
        connection_.add_label(*family);
    }
    feature->is_new_obstacle = has_new_room_ = true;
    return true;
}

template <class Test>
bool Feature_store::remove_labels_of_(Position feature, const Test& test) {
    auto& families = feature->label_families;
    const std::size_t count = families.size();
    // Going backwards, an erased family shifts only those already tested. With three families,
    // erasing number 1 moves number 2 into its place, and the loop goes on with number 0.
    for (std::size_t i = count; i-- > 0;) {
        if (!test(*families[i]))
            continue;
        connection_.remove_label(*families[i]);
        for (const Label_2D& label : families[i]->labels)
            remove_graphic_(label.graphic_id);
        families.erase(families.begin() + i);
    }
    if (families.size() == count)
        return false;
    // A feature lives only as long as it has a family. The map entry goes first because its key is
    // read from the feature, which the second call destroys; after that the iterator passed in
    // must not be used.
    if (families.empty()) {
        positions_.erase(feature->id);
        features_.erase(feature);
    }
    has_new_room_ = true;
    return true;
}

bool Feature_store::remove_feature(const Feature_id& id) {
    const auto found = positions_.find(id);
    return found != positions_.end() &&
           remove_labels_of_(found->second, [](const Label_family&) { return true; });
}

bool Feature_store::remove_labels(const Feature_id& id, const Label_class& label_class) {
    const auto found = positions_.find(id);
    return found != positions_.end() &&
           remove_labels_of_(found->second, [&](const Label_family& family) {
               // Classes are compared by address, so another class with equal settings doesn't
               // match.
               return &family.label_class == &label_class;
           });
}

bool Feature_store::remove_labels_if(const std::function<bool(const Label_family&)>& test) {
    bool removed = false;
    // The iterator is advanced before the call, since the call may erase the feature it was given.
    // The `|=` calls the function for each feature, even after one removal.
    for (Position next = features_.begin(); next != features_.end();)
        removed |= remove_labels_of_(next++, test);
    return removed;
}

// Has to run before the labels are placed for the new view, as it saves where the visible ones
// were. A hidden label gets empty values, so no older place is left over from an earlier view.
void Feature_store::note_new_view(double units_per_pixel) {
    for (const Feature_family& feature : features_) {
        for (const Points& part : feature.geometry())
            part.cache().seen_area.reset();
        for (const auto& family : feature.label_families) {
            for (Label_2D& label : family->labels) {
                label.former_position = label.visible ? label.position : std::nullopt;
                label.former_place = label.visible && label.was_placed_near(units_per_pixel)
                                         ? std::optional(label.render_position.feature_anchor)
                                         : std::nullopt;
            }
        }
    }
}

bool Feature_store::review_label_positions(const Class_test& test) {
    bool marked = false;
    for (const Feature_family& feature : features_) {
        for (const auto& family : feature.label_families) {
            if (test(family->label_class)) {
                family->mark_for_review();
                // Labels that a zoom out has put off are taken up again by this review.
                for (Label_2D& label : family->labels)
                    label.waits_for_rest = false;
                // A family without labels is marked but doesn't count for the result.
                marked |= !family->labels.empty();
            }
        }
    }
    has_new_room_ |= marked;
    return marked;
}

bool Feature_store::review_for_pan(const Extent& extent) {
    for (const Feature_family& feature : features_) {
        for (const auto& family : feature.label_families) {
            // Labels along a line must lie in the view as a whole to keep their place; for others
            // the centre is enough.
            const bool wholly = is_along_line(family->placement_position());
            for (Label_2D& label : family->labels) {
                label.holds_place =
                    label.is_placed() && is_in_view(label.footprint, extent, wholly);
                label.need_review = !label.holds_place;
            }
        }
    }
    // This tells that there are features, not that a label needs review.
    return !features_.empty();
}

bool Feature_store::review_for_zoom(const Extent& extent, bool zooms_in) {
    const Layout_view view(extent);
    for (const Feature_family& feature : features_) {
        for (const auto& family : feature.label_families) {
            for (Label_2D& label : family->labels) {
                const Render_position& position = label.render_position;
                const bool shows =
                    label.is_placed() && extent.is_visible(position.minscale, position.maxscale);
                // The order matters: `calc_footprint` renews the label's footprint for the new
                // scale, and only then can it be tested against the view. Labels aligned to the
                // map never get this far and are placed anew.
                const bool stays = shows && !position.align_to_map &&
                                   calc_footprint(*family, view, position, label.footprint) &&
                                   is_in_view(label.footprint, extent, false);
                if (!stays)
                    label.mark_for_review();
                label.holds_place = stays;
                // Only a label that doesn't show while zooming out starts to wait, and a wait
                // begun earlier is kept.
                label.waits_for_rest |= !shows && !zooms_in;
            }
        }
    }
    return !features_.empty();
}

bool Feature_store::review_at_edge(const Extent& extent) {
    bool marked = false;
    for (const Feature_family& feature : features_) {
        for (const auto& family : feature.label_families) {
            // A label with a given position has nowhere else to go, so it is passed over unless it
            // was left out. Polygon labels are exempt from this.
            const bool stays_put = family->label_class.has_given_position() &&
                                   !is_polygon(family->placement_position());
            for (Label_2D& label : family->labels) {
                if (stays_put && !label.is_left_out)
                    continue;
                // Three outcomes: a label that is unplaced or not wholly in view is reviewed, a
                // polygon label wholly in view may lie aside, and any other is left alone and
                // doesn't count as marked.
                if (!label.is_placed() || !is_in_view(label.footprint, extent, true))
                    label.mark_for_review();
                else if (is_polygon(family->placement_position()))
                    label.may_lie_aside = true;
                else
                    continue;
                marked = true;
            }
        }
    }
    return marked;
}

bool Feature_store::review_for_label_class_change(const Label_class& label_class,
                                                  bool has_new_position) {
    bool found = false;
    for (Feature_family& feature : features_) {
        Label_family* const family = feature.find_label_family(label_class);
        if (!family)
            continue;
        family->mark_for_review();
        // Without this the labels would keep a position chosen under the old placement setting.
        if (has_new_position)
            for (Label_2D& label : family->labels)
                label.position.reset();
        feature.simplify_coords(scale_per_unit_);
        found = has_new_room_ = true;
    }
    return found;
}

bool is_in_view(const Footprint& footprint, const Extent& extent, bool wholly) {
    const Envelope_2D& box = footprint.envelope;
    const auto shows = [&](Point_2D point) {
        return extent.contains(in_central_world(point, extent.get_wrap_around_width()));
    };
    // The centre is first brought into the central world, so a label beyond the edge of a wrapped
    // map still counts. If `wholly` is false, a label half outside passes as long as its centre
    // shows. Otherwise the box and each corner of each rectangle must pass as well; a footprint
    // without rectangles is judged by centre and box alone.
    return shows(box.get_center()) &&
           (!wholly ||
            (extent.contains(box) && std::ranges::all_of(footprint.rects, [&](auto& rect) {
                 return std::ranges::all_of(rect.corners(), shows);
             })));
}

} // namespace Vorl_runtimecore::Labeling

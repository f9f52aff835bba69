// The selected and the hidden rows of a Feature_source_layer, and what is redrawn when rows change.

#include "core/map_renderer/canvas/canvas_renderer.h"
#include "core/map_renderer/features/feature_source_layer.h"
#include "core/map_renderer/view/north.h"
#include "core/map_renderer/view/view_math.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

// Keeps the SQL short, and is also the count beyond which a new image is cheaper than finding out
// where the rows lie.
constexpr std::size_t rows_per_bounds_query = 2000;

// `reach` is in points.
Geometry::Envelope_2D covered_around(const Geometry::Envelope_2D& box, Geometry::Envelope_2D reach,
                                     double units_per_point) {
    // `reach` counts outwards from the box, so its minima are as a rule negative. A box from 10 to
    // 10 with a reach of -8 to 8 points, at 2 units per point, becomes -6 to 26.
    reach.scale(units_per_point);
    return {box.xmin + reach.xmin, box.ymin + reach.ymin, box.xmax + reach.xmax,
            box.ymax + reach.ymax};
}

// A row that is deleted and added again within one change stays.
void drop_deleted_rows(std::unordered_set<std::int64_t>& rows,
                       const Feature_cache::Data_source::Changes& changes) {
    using Change = Feature_cache::Data_source::Change_type;
    // Holds only rows that have left the set, so an insertion can bring back a marked row but
    // never marks a new one. The order of the changes counts: deleted and then inserted keeps a
    // row, inserted and then deleted drops it.
    std::unordered_set<std::int64_t> dropped;
    for (const auto& [id, change] : changes) {
        if (change == Change::deleted && rows.erase(id))
            dropped.insert(id);
        else if (change == Change::inserted && dropped.erase(id))
            rows.insert(id);
    }
}

} // namespace

// Finds which of the ids have a shape, and the area in map units that their symbols cover. One
// pass over the rows yields both, since add_rows_ needs the ids and the redrawing needs the area.
Feature_source_layer::Found_rows Feature_source_layer::get_bounds_(const Ids& ids) const {
    const Content content = content_();
    Found_rows found;
    if (!content.source || content.source->get_geometry_field_name().empty())
        return found;

    const double units_per_point = get_fringe_scale_();
    for (std::span rest(ids); !rest.empty();) {
        // 4500 ids go out in blocks of 2000, 2000 and 500.
        const std::span block = rest.first(std::min(rest.size(), rows_per_bounds_query));
        rest = rest.subspan(block.size());
        Source_cursor rows = content.source->query(
            {content.get_subfields_(), content.source->get_row_id_where_clause(block)});
        while (rows.next()) {
            const auto shape =
                content.source->read_shape(rows[content.source->get_geometry_field_name()]);
            // A row without a shape is left out of `ids`, too, so add_rows_ neither selects nor
            // hides it.
            if (!shape)
                continue;
            // Noted before the symbol is looked up: a row for which the renderer has no symbol can
            // still be marked, but adds nothing to the bounds.
            found.ids.push_back(rows.get_id());
            const Renderer_ptr& renderer = content.renderer;
            if (const Symbol_ptr symbol = renderer
                                              ? renderer->get_symbol(rows, content.fields->names())
                                          : content.is_plain ? plain_symbol_for(*shape)
                                                             : nullptr) {
                // A turned symbol reaches elsewhere than an upright one, so both the renderer's
                // rotation and the turn of north at the shape's centre count.
                const float angle =
                    (renderer ? renderer->evaluate_rotation_expression(rows) : 0) +
                    turn_to_north(reference_of_map(), shape->get_envelope_2D().get_center());
                found.bounds.merge(covered_around(
                    shape->get_envelope_2D(), reach_of_symbol(*symbol, angle), units_per_point));
            }
        }
    }
    return found;
}

void Feature_source_layer::redraw_with_glow_(Geometry::Envelope_2D bounds) {
    const double glow = 2 * selection_size() * get_fringe_scale_();
    bounds.inflate(glow, glow);
    update(bounds);
}

Feature_source_layer::Ids Feature_source_layer::ids_in_(const Row_set& set) const {
    const std::lock_guard lock(selection_mutex_);
    return {set.begin(), set.end()};
}

Feature_source_layer::Row_set Feature_source_layer::copy_of_(const Row_set& set) const {
    const std::lock_guard lock(selection_mutex_);
    return set;
}

// The set is locked twice but not while get_bounds_ queries, so other threads need not wait for
// the database. If one of them adds the same row in between, the insertion does nothing for it.
// The result tells whether a row with a shape was new at the first look.
bool Feature_source_layer::add_rows_(Row_set& set, const Ids& ids) {
    Ids wanted = ids;
    std::unique_lock lock(selection_mutex_);
    std::erase_if(wanted, [&](std::int64_t id) { return set.contains(id); });
    lock.unlock();

    const Found_rows found = get_bounds_(wanted);
    lock.lock();
    set.insert(found.ids.begin(), found.ids.end());
    lock.unlock();
    redraw_with_glow_(found.bounds);
    return !found.ids.empty();
}

bool Feature_source_layer::remove_rows_(Row_set& set, const Ids& ids) {
    Ids removed;
    {
        const std::lock_guard lock(selection_mutex_);
        // What the set really gave up counts as removed: with 1 and 2 in the set, the ids 2, 2 and
        // 3 yield just 2.
        std::ranges::copy_if(ids, std::back_inserter(removed),
                             [&](std::int64_t id) { return set.erase(id) > 0; });
    }
    // Up to this limit get_bounds_ gets by with a single query.
    if (removed.size() > rows_per_bounds_query)
        set_dirty();
    else
        redraw_with_glow_(get_bounds_(removed).bounds);
    return !removed.empty();
}

void Feature_source_layer::select_row(std::int64_t id, bool select) {
    if (select)
        add_rows_(selected_rows_, {id});
    else
        remove_rows_(selected_rows_, {id});
}

bool Feature_source_layer::select_rows(const Ids& ids, bool add) {
    bool has_removed = false;
    if (!add) {
        // Rows in both the old and the new selection are left alone and cause no redrawing: from 1
        // and 2 to 2 and 3, only 1 is removed and only 3 is added.
        const Row_set kept(ids.begin(), ids.end());
        Ids others = ids_in_(selected_rows_);
        std::erase_if(others, [&](std::int64_t id) { return kept.contains(id); });
        has_removed = remove_rows_(selected_rows_, others);
    }
    // add_rows_ stands first because `||` would skip it once something has been removed.
    return add_rows_(selected_rows_, ids) || has_removed;
}

bool Feature_source_layer::unselect_rows(const Ids& ids) {
    return remove_rows_(selected_rows_, ids);
}

void Feature_source_layer::unselect_all_rows() {
    remove_rows_(selected_rows_, ids_in_(selected_rows_));
}

bool Feature_source_layer::is_row_selected(std::int64_t id) const {
    const std::lock_guard lock(selection_mutex_);
    return selected_rows_.contains(id);
}

bool Feature_source_layer::has_selection() const {
    const std::lock_guard lock(selection_mutex_);
    return !selected_rows_.empty();
}

Feature_source_layer::Ids Feature_source_layer::selected_rows() const {
    Ids ids = ids_in_(selected_rows_);
    std::ranges::sort(ids);
    return ids;
}

void Feature_source_layer::set_selection_callback(std::shared_ptr<Selection_callback> callback) {
    const std::lock_guard lock(selection_mutex_);
    // The parameter now holds the former callback and outlives the lock, so a destructor that this
    // sets off runs without the mutex.
    selection_callback_.swap(callback);
}

void Feature_source_layer::set_rows_hidden(const Ids& ids, bool hidden) {
    // The labels are told only if a row really changed sides, for instance not when a hidden row
    // is hidden again.
    if (hidden ? add_rows_(hidden_rows_, ids) : remove_rows_(hidden_rows_, ids))
        on_label_source_change_(Source_change_type::rows);
}

void Feature_source_layer::unhide_all_rows() {
    set_rows_hidden(ids_in_(hidden_rows_), false);
}

bool Feature_source_layer::is_row_hidden(std::int64_t id) const {
    const std::lock_guard lock(selection_mutex_);
    return hidden_rows_.contains(id);
}

Geometry::Envelope_2D Feature_source_layer::get_fringe() const {
    const double glow = has_selection() ? 2 * selection_size() : 0;
    return content_().reach.get_inflated(glow, glow);
}

// Empty `changes` mean that it is not known which rows changed. Both sets are then cleared, since
// no id is sure to have remained.
void Feature_source_layer::on_rows_changed_(const Changes& changes,
                                            const Geometry::Envelope& envelope) {
    // Taken first, since a selected row that has gone leaves its glow behind.
    const Geometry::Envelope_2D fringe = get_fringe();
    bool lost_marks = false;
    bool is_deselected = false;
    std::shared_ptr<Selection_callback> callback;
    {
        const std::lock_guard lock(selection_mutex_);
        const std::size_t selected = selected_rows_.size();
        for (Row_set* rows : {&selected_rows_, &hidden_rows_}) {
            // Where the cleared rows stood is unknown as well, so `envelope` is not enough and the
            // whole image is redrawn below.
            lost_marks |= changes.empty() && !rows->empty();
            if (changes.empty())
                rows->clear();
            else if (!rows->empty())
                drop_deleted_rows(*rows, changes);
        }
        // A selected row that was deleted and inserted again does not shrink the set, so it is
        // reported as edited and not as gone.
        is_deselected = selected_rows_.size() < selected;
        const auto is_selected = [&](const auto& change) {
            return selected_rows_.contains(change.first);
        };
        // Copied under the lock but called after its release, so that the callback may ask the
        // layer for its selection.
        if (is_deselected || std::ranges::any_of(changes, is_selected))
            callback = selection_callback_;
    }
    if (callback)
        is_deselected ? callback->on_selected_rows_gone() : callback->on_selected_rows_edited();

    if (changes.empty()) {
        on_label_source_change_(Source_change_type::contents);
    } else {
        Ids ids;
        for (const auto& [id, kind] : changes)
            ids.push_back(id);
        on_label_features_changed_(ids);
    }

    const Display_properties_ptr display = get_display_properties_();
    if (!display)
        return;
    const Geometry::Envelope_2D area =
        covered_around(envelope.get_envelope_2D(), fringe, get_fringe_scale_());
    const Geometry::Envelope_2D view = display->visible_bounds();
    // In a view of 200 by 100 units, an area of more than 15,000 square units has the whole image
    // redrawn.
    if (lost_marks || total_area({&area, 1}) > 0.75 * total_area({&view, 1}))
        set_dirty();
    else
        update(area);
}

} // namespace Vorl_runtimecore::Map_renderer

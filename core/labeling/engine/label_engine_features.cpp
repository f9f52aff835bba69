// How features enter a Label_engine and leave it.

#include "core/labeling/engine/label_engine.h"

namespace Vorl_runtimecore::Labeling {

namespace {

// This recognizer serves reloads. It stamps the labels that it is asked about with the number of
// the query, so that the others can be told afterwards.
class Feature_recognizer_ final : public Feature_recognizer {
public:
    // Only references to the store and the class are kept, so both must outlive the query. The
    // number and the resolution are copied.
    Feature_recognizer_(const Feature_store& store, const Label_class& label_class,
                        std::uint64_t query_number, double units_per_pixel)
        : store_(store), label_class_(label_class), query_number_(query_number),
          units_per_pixel_(units_per_pixel) {}

    // A family whose geometry is too coarse for the present resolution counts as unknown and gets
    // no stamp. Unless the query then delivers the feature again, reload_class_ removes the
    // family.
    bool is_feature_known(const Feature_id& id) override {
        Label_family* const family = store_.find_label_family(id, label_class_);
        if (!family || family->feature_family.is_too_coarse_for(units_per_pixel_))
            return false;
        // The number was raised just before the query, so it tells the families met now from the
        // rest. In query 7, a family stamped 7 stays and one of the same class still at 4 is
        // removed.
        family->last_query = query_number_;
        return true;
    }

private:
    const Feature_store& store_;
    const Label_class& label_class_;
    const std::uint64_t query_number_;
    const double units_per_pixel_;
};

// This recognizer spares the source the geometry of features that have a label.
class Marker_recognizer final : public Feature_recognizer {
public:
    explicit Marker_recognizer(const Feature_store& store) : store_(store) {}
    bool is_feature_known(const Feature_id& id) override { return store_.contains(id); }

private:
    const Feature_store& store_;
};

// Empty for lines and areas, and where nothing is drawn.
Marker marker_of(const Feature_data_2D_& record) {
    Marker marker{{}, record.get_width_pixel()};
    if (!record.has_ink())
        return marker;
    // Only parts with a single point count. A record with parts of one, one and five points gives
    // a marker with two points.
    for (const Points& part : record.parts())
        if (part.points().size() == 1)
            marker.points.push_back(part.points().front());
    return marker;
}

// The destructor ends the query on each way out of query_, be it the limit on markers, a
// cancellation or an exception.
struct Query_scope {
    ~Query_scope() { source.end_query(); }

    Label_data_source<two_dimensions>& source;
};

} // namespace

// At most one reload is pending. An extent that is null or zero asks for a reload of the current
// view.
void Label_engine::schedule_reload_extent(const Extent_ptr& extent) {
    const Extent_ptr usable = extent && !extent->is_zero() ? extent : nullptr;
    const std::lock_guard lock(events_mutex_);
    // The pending reload already serves a request that brings no extent of its own. Returning here
    // also keeps the extent with which it was scheduled.
    if (pending_reload_ && !usable)
        return;
    if (pending_reload_)
        pending_events_.erase(*pending_reload_);
    if (usable)
        requested_extent_ = usable;
    // The new event goes to the end, so changes scheduled before it are applied first. The
    // iterator is kept so that a later extent can replace this event.
    pending_reload_ = pending_events_.insert(pending_events_.end(),
                                             [this, usable] { return reload_extent_(usable); });
    // This stops the queries of a reload that is running. It then breaks off and leaves the rest
    // to the pending one.
    cancel_requested_ = true;
}

// Half a turn leaves the box around the view as it was, but not its labels.
bool Label_engine::does_need_to_reload(const Extent_ptr& extent) const {
    const std::lock_guard lock(events_mutex_);
    // The comparison is with the extent last asked for, not the one in use, so a view whose reload
    // is still waiting is not scheduled again. A null extent needs a reload only if none was ever
    // requested.
    return !requested_extent_ || (extent && (!requested_extent_->equals(*extent) ||
                                             requested_extent_->is_change_simple_pan(*extent)));
}

// Returns whether the review of the labels changed something. The extent must not be null.
bool Label_engine::adopt_extent_(const Extent_ptr& extent) {
    const Extent_ptr former = std::exchange(current_extent_, extent);
    // Whether the world wraps around decides in which pieces the sources hand out what crosses its
    // edge.
    if (former && former->get_wrap_around_width() != extent->get_wrap_around_width())
        for (auto& [id, source] : data_sources_)
            source.has_changed = true;
    store_.set_scale_per_unit(extent->get_scale() / extent->get_units_per_pixel());
    // A map's first view comes twice if the world wraps around.
    const bool is_new_view = !former || !former->equals(*extent) ||
                             former->get_units_per_pixel() != extent->get_units_per_pixel();
    if (is_new_view)
        store_.note_new_view(extent->get_units_per_pixel());
    if (!former || former->is_change_simple_pan(*extent)) {
        // While the view moves, labels get only the review for zooming, which is told whether the
        // units per pixel fell, as from 4 to 2. At rest, or for the first view, the positions of
        // all classes are reviewed.
        has_zoomed_in_motion_ = former && is_view_moving_;
        return has_zoomed_in_motion_
                   ? store_.review_for_zoom(*extent, extent->get_units_per_pixel() <
                                                         former->get_units_per_pixel())
                   : store_.review_label_positions([](const Label_class&) { return true; });
    }
    const bool changed = store_.review_for_pan(*extent);
    if (!is_view_moving_)
        store_.review_at_edge(*extent);
    return changed;
}

// A null extent keeps the current one. If there has never been one, nothing can be queried.
bool Label_engine::reload_extent_(const Extent_ptr& extent) {
    bool changed = extent && adopt_extent_(extent);
    if (!current_extent_)
        return false;
    for (auto& [id, source] : data_sources_) {
        // The markers are taken out so that the queries below collect them afresh. The former ones
        // serve for the comparison afterwards.
        const auto former_markers = std::exchange(source.markers, {});
        for (const Label_class* label_class : classes_of_(id))
            if (source.source && !cancel_requested_)
                changed |= reload_class_(source, *label_class);
        // This has to follow the class queries, because Marker_recognizer takes each feature in
        // the store as known. Run earlier, it would also make markers of features that are about
        // to get a label.
        query_markers_(id, {});
        changed |= note_new_markers_(source.markers, former_markers);
        // Leaving here keeps has_changed set for this source and those after it, so the next
        // reload still fetches their changed features in full.
        if (cancel_requested_) {
            schedule_reload_extent(nullptr);
            return true;
        }
        source.has_changed = false;
    }
    changed |= store_.remove_labels_if([&](const Label_family& family) {
        return family.feature_family.is_outside_extent(*current_extent_) &&
               !family.feature_family.has_unsourced_labels();
    });
    return changed;
}

// A class that is not shown meets no feature, and so loses them all.
bool Label_engine::reload_class_(Data_source_data& source, const Label_class& label_class) {
    // The number rises even if no query follows. That is how a hidden class loses its families:
    // none of them can carry the new number.
    ++query_number_;
    const bool added =
        is_shown_(label_class) && query_(source, label_class, {}, !source.has_changed);
    // Families may be removed for lack of a stamp only if the query ran to its end. After a
    // cancellation or a cut, an old stamp does not show that the feature is gone.
    const bool met_all =
        !cancel_requested_ && !(is_shown_(label_class) && source.source->was_cut_short());
    const bool removed = met_all && store_.remove_labels_if([&](const Label_family& family) {
        return &family.label_class == &label_class && family.last_query != query_number_;
    });
    return added || removed;
}

bool Label_engine::note_new_markers_(const Markers& markers, const Markers& former) {
    if (markers == former)
        return false;
    // Any difference may have freed some room, but only an id that was not there before counts as
    // a new symbol. Going from ids 5 and 8 to 5 alone notes room; going to 5 and 9 notes both.
    store_.note_new_room();
    if (std::ranges::any_of(markers,
                            [&](const auto& entry) { return !former.contains(entry.first); }))
        store_.note_new_symbol();
    return true;
}

// A shown class without a where clause has met all features of its layer.
void Label_engine::query_markers_(int data_source_id, const std::vector<Feature_id>& ids) {
    const auto classes = classes_of_(data_source_id);
    // The id must already be in the map, since this access would otherwise add an empty source.
    Data_source_data& source = data_sources_[data_source_id];
    // The query of such a class has already turned records without text into markers and given the
    // others a family, so a query for markers would find nothing more.
    const bool has_met_all = std::ranges::any_of(classes, [&](const Label_class* kind) {
        return is_shown_(*kind) && kind->is_where_clause_empty();
    });
    const bool has_labels = std::ranges::any_of(
        label_classes_, [&](const auto& entry) { return is_shown_(*entry.second); });
    if (source.source && source.visible && has_labels && !has_met_all)
        query_(source, marker_class_, ids, true);
}

// Returns whether at least one feature entered the store; markers do not count. Without
// skips_known, an Update_feature_recognizer is used, as for changed sources and reported ids.
bool Label_engine::query_(Data_source_data& data, const Label_class& label_class,
                          const std::vector<Feature_id>& ids, bool skips_known) {
    constexpr std::size_t most_markers = 3000; // more would leave no room for names anyway

    Label_data_source<two_dimensions>& source = *data.source;
    const bool is_for_markers = &label_class == &marker_class_;
    std::shared_ptr<Feature_recognizer> recognizer;
    if (is_for_markers)
        recognizer = std::make_shared<Marker_recognizer>(store_);
    else if (skips_known)
        recognizer = std::make_shared<Feature_recognizer_>(store_, label_class, query_number_,
                                                           current_extent_->get_units_per_pixel());
    else
        recognizer = std::make_shared<Update_feature_recognizer>();

    const Query_scope scope{source};
    source.set_query(label_class, *current_extent_, ids, recognizer);
    bool added = false;
    Feature_data_2D_ record;
    // A reload gives way to any newer request. An update of certain ids stops only on
    // stop_requested_, so a change of view does not interrupt it.
    const std::atomic<bool>& is_unwanted = ids.empty() ? cancel_requested_ : stop_requested_;
    while (!is_unwanted && source.get_next_feature(record)) {
        // A query for markers ends at the limit. That of a label class goes on, since later
        // records may have text, and just drops further markers.
        if (is_for_markers && data.markers.size() >= most_markers)
            break;
        if (is_for_markers || record.get_text().empty()) {
            if (Marker marker = marker_of(record);
                !marker.points.empty() && data.markers.size() < most_markers)
                data.markers[record.get_id().object_id] = std::move(marker);
            continue;
        }
        // The stamp keeps the family from being removed once the query is over.
        store_.add_feature(record, label_class).last_query = query_number_;
        added = true;
    }
    return added;
}

// One event serves all ids that are reported until it runs.
void Label_engine::schedule_update_features(const std::vector<Feature_id>& ids,
                                            int data_source_id) {
    if (ids.empty())
        return;
    const std::lock_guard lock(events_mutex_);
    // Only the first report creates an entry and an event. If ids 1 and 2 are reported and then 3,
    // one event updates all three.
    const auto [entry, is_first] = pending_updates_.try_emplace(data_source_id);
    entry->second.insert(ids.begin(), ids.end());
    if (is_first)
        pending_events_.push_back([=, this] { return update_features_(data_source_id); });
}

// A class that is not shown forgets the features, or a reload would take them for up to date.
bool Label_engine::update_features_(int data_source_id) {
    // Taking the entry out under the lock lets later reports start a new one with its own event.
    // The lock must be released before the queries, as schedule_update_features below takes the
    // same mutex.
    std::unique_lock lock(events_mutex_);
    const auto taken = pending_updates_.extract(data_source_id);
    lock.unlock();
    const auto found = data_sources_.find(data_source_id);
    if (found == data_sources_.end())
        return false;
    const std::vector<Feature_id> ids(taken.mapped().begin(), taken.mapped().end());

    bool changed = false;
    Data_source_data& source = found->second;
    const auto former_markers = source.markers;
    // Markers of the reported ids go first, so one that is not found again stays away. The markers
    // of other features are kept.
    for (const Feature_id& id : ids)
        source.markers.erase(id.object_id);
    for (const Label_class* label_class : classes_of_(data_source_id)) {
        ++query_number_;
        if (source.source && is_shown_(*label_class))
            changed |= query_(source, *label_class, ids, false);
        // This must come before the removal, since an interrupted query has not met all the ids.
        if (stop_requested_)
            break;
        if (source.source && is_shown_(*label_class) && source.source->was_cut_short())
            continue;
        for (const Feature_id& id : ids) {
            const Label_family* const family = store_.find_label_family(id, *label_class);
            if (family && family->last_query != query_number_)
                changed |= store_.remove_labels(id, *label_class);
        }
    }
    query_markers_(data_source_id, ids);
    // The whole list is scheduled again, including ids that were already handled.
    if (stop_requested_)
        schedule_update_features(ids, data_source_id);
    // The call stands first so that it runs even if changed is already true.
    return note_new_markers_(source.markers, former_markers) || changed;
}

void Label_engine::schedule_update_all_features(int data_source_id) {
    // The flag makes the reload fetch known features again. The labels change only then, hence the
    // false.
    schedule_([this, data_source_id] {
        if (const auto found = data_sources_.find(data_source_id); found != data_sources_.end()) {
            found->second.has_changed = true;
            schedule_reload_extent(nullptr);
        }
        return false;
    });
}

void Label_engine::schedule_line_add_feature(const Feature_id& id, const Vertices& points,
                                             double width, int class_id, const std::string& text) {
    if (class_id == -1 || text.empty())
        return;
    // The arguments are captured by value because the event runs after the caller has returned.
    // The class is looked up only then, and may be gone.
    schedule_([=, this] {
        const Label_class* const label_class = find_class_(class_id);
        if (!label_class)
            return false;
        Feature_data_2D_ record;
        record.set_id(id);
        record.set_width_pixel(width);
        record.set_text(text);
        record.add_geometry(points);
        store_.add_feature(record, *label_class);
        return true;
    });
}

void Label_engine::schedule_remove_feature(const Feature_id& id) {
    schedule_([this, id] { return store_.remove_feature(id); });
}

void Label_engine::schedule_set_feature_text(const Feature_id& id, const std::string& text) {
    schedule_([this, id, text] { return store_.set_feature_text(id, text); });
}

void Label_engine::schedule_set_feature_location(const Feature_id& id, Point_2D point) {
    schedule_([this, id, point] { return store_.set_feature_location(id, point); });
}

} // namespace Vorl_runtimecore::Labeling

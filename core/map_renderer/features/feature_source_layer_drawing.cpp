// How a Feature_source_layer asks for rows, draws them and finds them on the screen.

#include "core/common/background_task.h"
#include "core/common/local_days.h"
#include "core/common/sqlite_exceptions.h"
#include "core/geodatabase/database/database.h"
#include "core/map_renderer/canvas/canvas_renderer.h"
#include "core/map_renderer/canvas/pick_helper.h"
#include "core/map_renderer/canvas/render_properties.h"
#include "core/map_renderer/features/feature_source_layer.h"
#include "core/map_renderer/view/north.h"
#include "core/map_renderer/view/shown_geometry.h"
#include "core/map_renderer/view/view_math.h"
#include "core/sqlite_rs/handles/lock_patience.h"
#include "core/sqlite_rs/handles/work_limit.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

// Where rows can stand. Those that jump across the edge of the world lie beyond a wide table's own
// extent.
Geometry::Envelope_2D reach_of(const Feature_cache::Feature_source& source) {
    // For a world from -180 to 180, a table from -100 to 100 is 200 wide, more than half of 360,
    // so its reach becomes -180 to 180 with its own y range. The merge keeps what lies outside the
    // world: 0 to 360 becomes -180 to 360. A table from 10 to 50 stays as it is.
    Geometry::Envelope_2D table = source.get_extent().get_envelope_2D();
    const auto reference = source.get_spatial_reference();
    if (!reference || !reference->is_pannable())
        return table;
    const Geometry::Envelope_2D world = reference->get_pannable_extent();
    if (table.get_width() > world.get_width() / 2)
        table.merge(Geometry::Envelope_2D{world.xmin, table.ymin, world.xmax, table.ymax});
    return table;
}

// The areas of the world where rows can stand, and their copies beyond its edges for a table that
// reaches out there, as with longitudes up to 360.
std::vector<Geometry::Envelope_2D>
with_copies_beyond_edges(std::vector<Geometry::Envelope_2D> areas,
                         const Feature_cache::Feature_source& source) {
    const auto reference = source.get_spatial_reference();
    if (!reference || !reference->is_pannable())
        return areas;
    const Geometry::Envelope_2D table = source.get_extent().get_envelope_2D();
    const Geometry::Envelope_2D world = reference->get_pannable_extent();
    // The tolerance grows with the units of the reference: for a world 360 wide it is 3.6e-7. A
    // table that passes the edge by less than that gets no copies.
    const double rounding = 1e-9 * world.get_width();
    if (table.is_empty() ||
        (table.xmin >= world.xmin - rounding && table.xmax <= world.xmax + rounding))
        return areas;
    // The count is taken before the loop, as the copies are appended to the same vector and must
    // not be copied in turn.
    for (std::size_t i = 0, count = areas.size(); i < count; ++i) {
        // With a table from 0 to 360 in a world from -180 to 180, the area from -100 to -80 also
        // gives 260 to 280, which meets the table. The copy from -460 to -440 does not, and is
        // dropped.
        for (const double turn : {-world.get_width(), world.get_width()}) {
            Geometry::Envelope_2D copy = areas[i];
            copy.move(turn, 0);
            if (copy.is_intersecting(table))
                areas.push_back(copy);
        }
    }
    return areas;
}

void search_rows_within(Geodatabase::Query_filter& filter,
                        const std::vector<Geometry::Envelope_2D>& boxes) {
    std::vector<Geometry::Envelope> envelopes;
    for (const Geometry::Envelope_2D& box : boxes)
        envelopes.emplace_back(box);
    filter.set_search_envelopes(std::move(envelopes));
}

// Another number with each day that begins by the clock, or in UTC.
std::int64_t day_count() {
    // The sum rises by one at local midnight and again at midnight UTC, so either changes it. With
    // both days at 20000 it is 40000, then 40001 after the first midnight and 40002 after the
    // second.
    const auto now = Common::Date_time::now();
    const auto utc = std::chrono::floor<std::chrono::days>(std::chrono::system_clock::now());
    return (Common::local_day_of(now).time_since_epoch() + utc.time_since_epoch()).count();
}

// Other numbers than before if others have changed the file: programs, or databases of this
// process. So it is if a condition may find other rows now, as it may speak of today. Nothing while
// the file is locked, or is being edited here, and if it cannot be read at all, which drawing
// reports.
std::optional<std::array<std::int64_t, 2>> version_of_rows(Shared_database& database,
                                                           const std::string& condition) {
    const std::optional<Shared_database::Access> access = database.try_lock();
    if (!access)
        return std::nullopt;
    // No waiting here: if another program holds the file, the exception comes at once and the next
    // look tries again.
    const Sqlite_rs::Lock_patience none(std::chrono::milliseconds(0));
    try {
        // Without a condition the second number stays 0, so that midnight alone does not have the
        // rows read anew.
        return {{(*access)->get_connection_().get_change_stamp().data_version,
                 condition.empty() ? 0 : day_count()}};
    } catch (const Common::Sqlite_exception&) {
        return std::nullopt;
    }
}

// What an attribute turns shows a direction on the ground.
bool turns_with_map(const Renderer* renderer) {
    return renderer && !renderer->rotation_expression().empty();
}

} // namespace

bool Feature_source_layer::Content::narrow_to(
    Geodatabase::Query_filter& filter, const std::vector<Geometry::Envelope_2D>& areas) const {
    // Two lists are kept: the areas as they are for the search, and their parts within the table's
    // reach to judge the cost. If these parts cover 4000 of 10000 square units, the filter gets
    // the areas; at 6000 it gets none and every row is read. A reach without area, as of a single
    // point, still passes the comparison, since 0 is not above 0.
    const auto searched = with_copies_beyond_edges(areas, *source);
    const Geometry::Envelope_2D table_extent = reach_of(*source);
    std::vector<Geometry::Envelope_2D> places;
    for (Geometry::Envelope_2D box : searched) {
        if (box.intersect(table_extent))
            places.push_back(box);
    }
    // The areas are not clipped for the index, as it may round its boxes.
    if (total_area(places) <= total_area({&table_extent, 1}) / 2)
        search_rows_within(filter, searched);
    // On false, post_rows_ ends before it opens a cursor.
    return !places.empty();
}

bool Feature_source_layer::is_drawable_() const {
    const std::lock_guard lock(content_mutex_);
    return shown_.can_draw() && !shown_.reach.is_empty();
}

std::stop_token Feature_source_layer::drawing_token_() const {
    const std::lock_guard lock(content_mutex_);
    return drawing_.get_token();
}

void Feature_source_layer::restart_drawing() {
    std::unique_lock lock(content_mutex_);
    // The new stop source is in place before the former one is stopped. In the other order, a pass
    // that begins in between would take a token that is stopped already.
    std::stop_source former = std::exchange(drawing_, {});
    lock.unlock();
    // This runs the stop callbacks on the calling thread, and they cancel the pass, so the lock is
    // released first.
    former.request_stop();
    set_dirty();
}

void Feature_source_layer::read_anew() {
    on_label_source_change_(Source_change_type::contents);
    set_dirty();
}

void Feature_source_layer::watch_file_() {
    constexpr std::chrono::seconds pause(1);

    const auto now = std::chrono::steady_clock::now();
    // The exchange comes last: were the flag set before another condition refused, no task would
    // start to clear it, and the file would not be looked at again.
    if (now < next_look_ || !effective_visible() || is_looking_at_file_.exchange(true))
        return;
    next_look_ = now + pause;
    Common::run_in_background("Feature_source_layer::look_at_file_", [self = shared_self_()] {
        self->look_at_file_();
        self->is_looking_at_file_ = false;
    });
}

void Feature_source_layer::look_at_file_() {
    const Content content = content_();
    const auto database = content.cache->get_shared_database().lock();
    const auto version = database ? version_of_rows(*database, content.where) : std::nullopt;
    // The seen version and awaits_file_ stay as they are, so a change made meanwhile is still
    // noticed by a later look.
    if (!version)
        return;
    // The first look has nothing to compare with and just records the version. From {7, 0} to {8,
    // 0} is a change, and so is a new day count.
    const bool has_changed = seen_version_ && seen_version_ != version;
    seen_version_ = version;
    if (has_changed)
        content.cache->follow_others();
    // This is called ahead of the condition, where a short circuit could skip it. The exchange
    // stands first there for the same reason: it has to clear the flag in any case.
    const bool has_other_fields = follow_fields_();
    if (awaits_file_.exchange(false) || has_changed || has_other_fields)
        read_anew();
}

// Whether another program has changed them.
bool Feature_source_layer::follow_fields_() {
    const Content content = content_();
    auto definition = content.source->describe();
    // The pointers are compared, not the fields, so a new description object counts as a change
    // even if it says the same.
    if (definition == content.definition)
        return false;
    // The vocabulary is built before the lock is taken. Both members are then replaced under one
    // lock, so that no copy of the content pairs the old definition with the new fields.
    auto fields = std::make_shared<Field_vocabulary>(*definition);
    failure_reported_ = false;
    const std::lock_guard lock(content_mutex_);
    shown_.definition = std::move(definition);
    shown_.fields = std::move(fields);
    return true;
}

// Not while what shows is being drawn: many edits, one after another, would let no drawing end.
void Feature_source_layer::follow_other_tables_() {
    constexpr std::chrono::milliseconds pause(500);

    const auto now = std::chrono::steady_clock::now();
    if (!*has_edits_ || now < next_answer_ || !effective_visible())
        return;
    std::unique_lock lock(content_mutex_);
    const bool is_on_tables = shown_.is_where_on_tables || shown_.is_source_on_tables;
    const auto pass = last_pass_.lock();
    lock.unlock();
    // The edit flag stays set here, so a later pulse answers the edits once the pass is over.
    // Below it is cleared before the rows are read anew, so that an edit during the reading sets
    // it again.
    if (is_on_tables && pass && !pass->is_over())
        return;
    *has_edits_ = false;
    if (!is_on_tables)
        return;
    next_answer_ = now + pause;
    read_anew();
}

// Layers share a pass, which an exception would cancel for all of them.
void Feature_source_layer::load_items_for_display_(
    Item::Queue& queue, const Pass_ptr& pass, const std::vector<Geometry::Envelope_2D>& envelopes) {
    // The token is taken before the content is copied. A restart between the two then cancels this
    // pass; in the other order, the pass would go on with old content and a fresh token.
    const std::stop_token restart = drawing_token_();
    // A pass for later is not remembered, as follow_other_tables_ waits just for the drawing of
    // what shows.
    if (!pass->is_for_later) {
        const std::lock_guard lock(content_mutex_);
        last_pass_ = pass;
    }
    // If the restart has come already, the callback runs right here. Its destructor takes it off
    // the token, so it does not outlive the references it holds.
    const std::stop_callback on_restart(restart, [&] { pass->cancel(); });
    // To open a view, too, can take seconds. A pass that ends for another reason leaves it open for
    // the next one.
    const Sqlite_rs::Work_limit limit(restart);
    const Sqlite_rs::Lock_patience patience(Sqlite_rs::brief_patience);
    try {
        if (const Content content = content_(); content.can_draw())
            post_rows_(content, queue, *pass, envelopes);
        follow_symbol_sizes_(); // drawing sets the pictures that are at hand
    } catch (const Common::Sqlite_busy_exception&) {
        // A locked file is not reported as a failure. The flag has look_at_file_ read all rows
        // anew as soon as the file gives its version again.
        pass->lacks_data = true;
        awaits_file_ = true;
    } catch (const Common::Exception&) {
        // Cancellation is tested first, so that an exception from a canceled pass does not use up
        // the single report.
        if (!pass->canceled() && !failure_reported_.exchange(true))
            Common::report_current_exception(("Feature layer \"" + name() + '"').c_str());
    }
}

void Feature_source_layer::post_rows_(const Content& content, Item::Queue& queue,
                                      const Render_properties& pass,
                                      const std::vector<Geometry::Envelope_2D>& envelopes) {
    Geodatabase::Query_filter filter(content.get_subfields_(),
                                     display_where_of_(content, pass.time_extent),
                                     content.drawing_order());
    if (!content.narrow_to(filter, envelopes))
        return;

    // A view in a file may never yield a row.
    const Sqlite_rs::Work_limit limit(pass.stop_token());
    // The sets are copied once, so the whole pass works with one state of the selection; later
    // changes show in a later pass.
    const Row_set selected = copy_of_(selected_rows_);
    const Row_set hidden = copy_of_(hidden_rows_);
    const Renderer* const renderer = content.renderer.get();
    Source_cursor rows = content.source->query(filter);
    const auto shape = rows[content.source->get_geometry_field_name()];
    while (!pass.canceled() && rows.next()) {
        const std::int64_t id = rows.get_id();
        if (hidden.contains(id))
            continue;
        // A null symbol has two meanings. With a renderer the row is not drawn, and its shape is
        // not even read; without one the row gets a plain symbol, chosen by its shape.
        const Symbol_ptr chosen =
            renderer ? renderer->get_symbol(rows, content.fields->names()) : nullptr;
        auto geometry = chosen || !renderer ? content.source->read_shape(shape) : nullptr;
        if (!geometry || geometry->is_empty())
            continue;
        geometry =
            shown_geometry(geometry, content.source->get_spatial_reference(), pass.world_width);
        const auto item = queue.get_next_available_item();
        // The plain symbol is chosen from the geometry, so this has to precede the move in the
        // next statement.
        item->symbol = chosen ? chosen : plain_symbol_for(*geometry);
        item->geometry = std::move(geometry);
        item->rotation = renderer ? renderer->evaluate_rotation_expression(rows) : 0;
        item->follows_north = turns_with_map(renderer);
        item->selected = selected.contains(id);
        queue.post_item(item);
    }
}

std::vector<std::int64_t> Feature_source_layer::hit_test_(const Hit_test_request_details& request,
                                                          const Display_properties_ptr& display) {
    const Content content = content_();
    if (!content.can_draw())
        return {};
    // The wait for a locked file is brief, as in drawing, but here the exception goes on to the
    // caller.
    const Sqlite_rs::Lock_patience patience(Sqlite_rs::brief_patience);
    const double ratio = reference_scale_factor(display->scale());
    Pick_helper pick(ht_geometry_to_sk_path_(*request.pick_geometry()), display, ratio, antialias(),
                     turns_with_map(content.renderer.get())
                         ? Pick_helper::Dynamic_graphics_mode::none
                         : Pick_helper::Dynamic_graphics_mode::canvas);
    pick.set_reference(reference_of_map());
    if (pick.pick_envelope().is_empty())
        return {};

    // On a turned map a symbol may extend from its row to another side than its unturned reach
    // says, so the reach for turned symbols is taken.
    Geometry::Envelope_2D reach = display->rotation() == 0 && has_north_up(reference_of_map())
                                      ? content.reach
                                      : reach_when_turned(content.reach);
    // Points become map units: a reach of 10 points, at 2 pixels per point, 5 units per pixel and
    // a ratio of 1, is 100 units.
    reach.scale(pixels_per_point() * display->units_per_pixel() * ratio);
    const double world_width = display->is_wrap_around() ? display->world_width() : 0;
    // The order is the reverse of drawing, so that the rows drawn last are tested first and the
    // limit on results keeps those.
    Geodatabase::Query_filter filter(content.get_subfields_(),
                                     display_where_of_(content, display->time_extent()),
                                     content.drawing_order() + " DESC");
    search_rows_within(
        filter, with_copies_beyond_edges(
                    normalize_envelope(places_reaching(pick.pick_envelope(), reach), world_width),
                    *content.source));

    const Renderer* const renderer = content.renderer.get();
    std::vector<std::int64_t> hits;
    Source_cursor rows = content.source->query(filter);
    const auto shape = rows[content.source->get_geometry_field_name()];
    // The limit is tested before the cursor moves, so a maximum of 0 reads no row. The skip flag
    // is looked at again before each row.
    while (hits.size() < request.maximum_results() && !request.skip && rows.next()) {
        if (is_row_hidden(rows.get_id()))
            continue;
        auto geometry = content.source->read_shape(shape);
        if (geometry)
            geometry =
                shown_geometry(geometry, content.source->get_spatial_reference(), world_width);
        // Symbol and rotation are evaluated as in post_rows_, so that a row is hit where it is
        // drawn.
        const bool is_hit =
            renderer ? pick.test(geometry, renderer->get_symbol(rows, content.fields->names()),
                                 renderer->evaluate_rotation_expression(rows))
                     : geometry && pick.test(geometry, plain_symbol_for(*geometry), 0);
        if (is_hit)
            hits.push_back(rows.get_id());
    }
    // A skipped request gives nothing rather than the part found so far.
    return request.skip ? std::vector<std::int64_t>() : hits;
}

void Feature_source_layer::set_request_data_callback(
    std::shared_ptr<Request_data_callback> callback) {
    const std::lock_guard lock(request_mutex_);
    // After the swap the parameter holds the former callback, which is released after the lock, so
    // its destructor does not run under the mutex.
    request_callback_.swap(callback);
}

Geometry::Envelope_2D
Feature_source_layer::get_current_extent_(const Display_properties& display) const {
    // The result includes places outside the view from which a symbol still extends into it.
    Geometry::Envelope_2D reach = content_().reach;
    reach.scale(get_fringe_scale_());
    return places_reaching(display.visible_bounds(), reach);
}

void Feature_source_layer::request_data_(const Display_properties_ptr& display) {
    // These three calls serve labels and drawing, so they come before the returns below, which
    // concern the host's request alone.
    let_labels_follow_time_(display->time_extent());
    watch_file_();
    follow_other_tables_();
    const std::lock_guard lock(request_mutex_);
    const double scale = display->scale();
    if (!request_callback_ || !effective_visible() || !is_in_scale_range(scale))
        return;

    Request_data_callback& host = *request_callback_;
    Geometry::Envelope_2D extent = get_current_extent_(*display);
    // With a ratio of 0.5 and 20000 as the last requested scale, 10000 is still fine enough and
    // 9000 is not. The near equality keeps rounding from causing a request at a ratio of 1.
    const bool is_fine_enough = are_nearly_equal(scale, host.last_requested_scale_) ||
                                scale >= host.last_requested_scale_ * host.zoom_ratio;
    const bool is_covered = is_fine_enough && host.last_requested_extent_.contains(extent);
    if (!request_pending_ && is_covered)
        return;

    // The scale before is NaN at first, which does not count as zooming.
    const double scale_before = std::exchange(host.last_seen_scale_, scale);
    const bool is_zooming = !std::isnan(scale_before) && !are_nearly_equal(scale_before, scale);
    if (is_zooming || display->is_animating() || display->is_interacting()) {
        // A map that follows a position may not rest for hours.
        constexpr std::chrono::seconds patience{1};
        // The time is noted just when the wait begins. An animation that leaves the covered area
        // without zooming or a gesture returns here at 0.4 seconds and goes on to the request at 1
        // second.
        const auto now = std::chrono::steady_clock::now();
        if (!std::exchange(request_pending_, true))
            pending_since_ = now;
        if (is_covered || is_zooming || display->is_interacting() ||
            now - pending_since_ < patience)
            return;
    }
    request_pending_ = false;

    // Half of the growth goes to each side: a factor of 1.5 gives 0.25, so a width of 100 gains 25
    // on the left and on the right. A factor of 1 adds nothing.
    const double growth = (host.expansion_factor - 1) / 2;
    extent.inflate(extent.get_width() * growth, extent.get_height() * growth);
    // Area and scale are noted before the task runs, so that the next pulses do not ask for the
    // same again while it works.
    host.last_requested_extent_ = extent;
    host.last_requested_scale_ = scale;
    Common::run_in_background(
        "Feature_source_layer::request_rows_",
        [self = shared_self_(), extent, scale,
         world_width = display->is_wrap_around() ? display->world_width() : 0] {
            self->request_rows_(extent, scale, world_width);
        });
}

void Feature_source_layer::request_rows_(const Geometry::Envelope_2D& extent, double scale,
                                         double world_width) {
    std::unique_lock lock(request_mutex_);
    // The host is copied and then called without the lock, so it may itself set another callback;
    // the mutex is not recursive.
    const auto host = request_callback_;
    lock.unlock();
    const Source_ptr source = feature_source();
    if (!host || !source)
        return;

    // The condition is empty, so the host also learns of rows that the display condition leaves
    // out or that are hidden: they are present all the same.
    Geodatabase::Query_filter filter(Feature_cache::quote_identifier(source->get_oid_field_name()),
                                     "");
    search_rows_within(filter,
                       with_copies_beyond_edges(normalize_envelope(extent, world_width), *source));
    std::deque<std::int64_t> present;
    // The cursor lives just as long as the loop, so it is gone before the host is called.
    for (Source_cursor rows = source->query(filter); rows.next();)
        present.push_back(rows.get_id());
    host->request(present, extent, scale);
}

} // namespace Vorl_runtimecore::Map_renderer

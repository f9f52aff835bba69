// How a Feature_source_layer is set up, and how it joins a map.

#include "core/map_renderer/features/feature_source_layer.h"

#include "core/common/exception.h"
#include "core/common/json_object.h"
#include "core/common/report.h"
#include "core/geodatabase/base/names.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/sql/date_literals.h"
#include "core/geometry/formats/operator_json.h"
#include "core/geometry/projecting/operator_project.h"
#include "core/geometry/references/projection_transformation.h"
#include "core/labeling/model/label_class.h"
#include "core/map_renderer/canvas/canvas_renderer.h"
#include "core/map_renderer/feature_cache/extent_across_edge.h"
#include "core/map_renderer/renderers/outside_pictures.h"
#include "core/map_renderer/symbols/label_text_symbol.h"
#include "core/map_renderer/symbols/simple_symbols.h"
#include "core/map_renderer/view/view_math.h"

#include <array>

namespace Vorl_runtimecore::Map_renderer {

namespace {

// Services write null for what they do not say.
bool description_has(const Common::JSON_object& json, std::string_view name) {
    // The order of the two tests matters: json[name] is only followed once the pair is known to
    // exist. An absent name and a null value both give false, so callers can go straight to the
    // typed getters.
    return json.has_pair(name) && json[name]->get_value_type() != Common::JSON_value::value_null;
}

// Empty text gives a null pointer instead of an empty object, and initialize() skips a description
// whose pointer is null.
Feature_source_layer::JSON_ptr parsed_description(const std::string& text) {
    return text.empty() ? nullptr : std::make_shared<Common::JSON_object>(text);
}

// In points, and at any angle if the rows turn their symbols.
Geometry::Envelope_2D reach_of_renderer(const Renderer_ptr& renderer) {
    // No renderer gives an envelope of zero size at the origin. set_renderer() can then widen it
    // with merge() when the plain symbols are in use.
    if (!renderer)
        return {0, 0, 0, 0};
    Geometry::Envelope_2D reach = renderer->get_symbol_envelope();
    // The envelope above is that of the unturned symbols. An expression that turns them can push a
    // corner past it, so the reach of each symbol, turned, is merged in. Merging only widens, so
    // the unturned reach is kept.
    if (!renderer->rotation_expression().empty()) {
        std::vector<Symbol_ptr> symbols;
        renderer->get_symbols_(symbols);
        for (const Symbol_ptr& symbol : symbols)
            reach.merge(reach_of_symbol(*symbol, 45));
    }
    return reach;
}

// By the dimension of the shapes. Never changed, and never destroyed, as other threads may outlast
// main().
const std::array<Symbol_ptr, 3>& plain_symbols() {
    // The initializer of a local static runs once, even if several threads arrive together. The
    // array is made with new and bound by reference, so no destructor runs for it at exit.
    static const auto& symbols = *new auto([] {
        // Each call makes a new outline, so the marker and the fill do not share one symbol
        // object.
        const auto outline = [] { return Simple_line_symbol::create({40, 70, 110, 255}, 1); };
        const auto marker = Simple_marker_symbol::create(Simple_marker_symbol::Style::Circle, 8,
                                                         {70, 120, 180, 255});
        marker->set_outline(outline());
        const auto fill = Simple_fill_symbol::create({70, 120, 180, 100});
        fill->set_outline(outline());
        // The position is the dimension: the marker at 0 for points, the line at 1, the fill at 2
        // for areas. plain_symbol_for() indexes by it, so the order must stay.
        return std::array<Symbol_ptr, 3>{
            marker, Simple_line_symbol::create({70, 120, 180, 255}, 1.5f), fill};
    }());
    return symbols;
}

// Whether the condition has a subquery, or the short form "field IN table".
bool reads_other_tables(std::string_view clause) {
    // Walks the clause token by token. For "id IN (1, 2)" the token after IN is "(", so the flag
    // is cleared and the answer is false. For "id IN parcels" the token after IN is a name, so the
    // answer is true. "id IN (SELECT ...)" is caught by the word itself.
    bool is_after_in = false;
    while (!clause.empty()) {
        const std::string_view token = clause.substr(0, Geodatabase::token_length(clause));
        clause.remove_prefix(token.size());
        if (Common::Ascii::is_space(token.front()) || token.starts_with("--") ||
            token.starts_with("/*"))
            continue;
        if (Common::Ascii::equals_ignoring_case(token, "select") || (is_after_in && token != "("))
            return true;
        is_after_in = Common::Ascii::equals_ignoring_case(token, "in");
    }
    return false;
}

bool is_view(const Feature_cache::Feature_source& source) {
    using Kind = Sqlite_rs::Connection::Schema_table::Kind;
    // The access is held in a local for the whole function, since the connection used on the next
    // line is reached through it.
    const Shared_database::Access database = std::move(source.read_table().access());
    // The table name is stripped of its quotes first, as the lookup goes by the bare name. A name
    // that is not found counts as no view.
    const auto found = database->get_connection_().connection().find_table(
        Geodatabase::unquote_name(source.get_table_name()));
    return found && found->kind == Kind::view;
}

// False for NaN, or a broken symbol would have its layer redrawn for ever.
bool reaches_beyond(const Geometry::Envelope_2D& reach, const Geometry::Envelope_2D& former) {
    // One side that sticks out is enough, and equal sides do not count. A reach of -4 to 6 in x
    // goes beyond -4 to 4, while -4 to 4 does not.
    return reach.xmin < former.xmin || reach.ymin < former.ymin || reach.xmax > former.xmax ||
           reach.ymax > former.ymax;
}

} // namespace

const Symbol_ptr& plain_symbol_for(const Geometry::Geometry& shape) {
    // The clamp keeps the index within the three symbols whatever dimension a shape reports: -1
    // would take the marker and 3 the fill.
    return plain_symbols()[std::size_t(std::clamp(shape.get_dimension(), 0, 2))];
}

std::shared_ptr<Feature_source_layer>
Feature_source_layer::create(std::shared_ptr<Spatial_reference_status_callback> callback) {
    // The layer has to be owned by a shared_ptr from the start, because shared_self_() and the
    // binding lock in initialize() call shared_from_this().
    return std::make_shared<Feature_source_layer>(Private_key{}, std::move(callback));
}

Feature_source_layer::Feature_source_layer(
    Private_key, std::shared_ptr<Spatial_reference_status_callback> callback)
    : Canvas_layer(std::move(callback)) {
    set_simplified_load_(true);
}

// Returns a copy made under the lock, so a caller can read several members that belong together
// without holding the mutex. The copy does not follow later changes, so take one per task rather
// than one per member.
Feature_source_layer::Content Feature_source_layer::content_() const {
    const std::lock_guard lock(content_mutex_);
    return shown_;
}

std::shared_ptr<Feature_source_layer> Feature_source_layer::shared_self_() {
    return std::static_pointer_cast<Feature_source_layer>(shared_from_this());
}

// A null source is let through here with both texts empty, and the overload below throws for it.
void Feature_source_layer::initialize(const Source_ptr& source) {
    std::string layer_text;
    std::string drawing_text;
    if (source)
        source->query_schema_info(layer_text, drawing_text);
    initialize(source, parsed_description(layer_text), parsed_description(drawing_text));
}

void Feature_source_layer::initialize(const Source_ptr& source, const JSON_ptr& layer_json,
                                      const JSON_ptr& drawing_json) {
    // A layer is initialized once. The mark is set near the end of this method, so an attempt that
    // threw on the way can be followed by another call.
    if (is_initialized())
        throw Common::Invalid_call_exception("Layer has already been initialized!",
                                             Common::Library::map_renderer);
    if (!source)
        throw Common::Null_ptr_exception("The feature source must not be null.",
                                         Common::Library::map_renderer);
    {
        // The source is questioned before the lock is taken, so other threads that want the
        // content do not wait for the database. The block ends the lock before the steps below,
        // which take the same mutex themselves.
        auto definition = source->describe();
        auto fields = std::make_shared<Field_vocabulary>(*definition);
        const bool shows_view = is_view(*source);
        const std::lock_guard lock(content_mutex_);
        shown_.is_source_on_tables = shows_view;
        shown_.cache = source->get_cache();
        shown_.source = source;
        shown_.definition = std::move(definition);
        shown_.fields = std::move(fields);
    }

    JSON_ptr drawing_info; // that of `drawing_json`, if both have one
    for (const JSON_ptr& json : {layer_json, drawing_json}) {
        if (json && description_has(*json, "drawingInfo"))
            drawing_info = json->get_JSON_object("drawingInfo");
    }
    // The content must be filled by now: set_renderer() checks the fields of the renderer against
    // shown_.fields, and a failure report asks the source for its name.
    if (drawing_info)
        read_drawing_info_(*drawing_info);
    // Reached without a renderer if the description has none or if the one it has could not be
    // made. The layer then falls back to the plain symbols.
    if (!renderer())
        show_plainly_();
    if (layer_json)
        read_layer_json_(*layer_json);
    // Label classes add up, so nothing before them may fail: the caller may try another source.
    if (drawing_info && description_has(*drawing_info, "labelingInfo"))
        read_labeling_info_(*drawing_info);
    // An extent stated in the layer description wins. The source is only asked if that gave none,
    // and an empty answer leaves the full extent unset.
    if (!full_extent()) {
        if (const auto extent = source->get_extent().get_envelope_2D(); !extent.is_empty())
            set_full_extent_(extent);
    }
    // An initial extent that already has an area is left alone. A changed xmin is the sign that
    // extent_across_edge() found a different extent to start from.
    if (const auto extent = full_extent(); extent && !has_area(initial_extent())) {
        const Geometry::Envelope_2D narrow = extent_across_edge(*source, *extent);
        if (narrow.xmin != extent->xmin)
            set_initial_extent(narrow);
    }
    // Not before the extent: a map that takes its reference from this layer takes that too.
    if (source->get_spatial_reference())
        set_spatial_reference_(source->get_spatial_reference(), nullptr);

    // Covers a layer that is put on a map before it is initialized. In the other order
    // on_bind_to_map_() starts the listening.
    if (const Map_binding_locker binding(shared_from_this()); binding.locked())
        listen_to_source_();
    // Comes after the steps that can throw. Labels are told of the rows only once the layer counts
    // as initialized.
    set_initialized_();
    on_label_source_change_(Source_change_type::rows);
}

void Feature_source_layer::read_drawing_info_(const Common::JSON_object& info) {
    // Transparency is a percentage and opacity a fraction: 30 becomes (100 - 30) / 100 = 0.7.
    if (description_has(info, "transparency"))
        set_opacity(float((100 - info.get_double("transparency")) / 100));
    if (!description_has(info, "renderer"))
        return;

    std::string text;
    info.get_JSON_object("renderer")->to_JSON_string(text);
    Renderer_ptr renderer;
    std::string problem = "it is of an unknown type";
    // A renderer that cannot be made does not stop the layer. An exception and a null result both
    // lead to the report below, the null result with the default wording of the problem.
    try {
        renderer = Renderer::create(text);
    } catch (const Common::Exception& error) {
        problem = error.message().empty() ? error.what() : error.message();
    }
    if (!renderer)
        Common::report("The renderer of the feature layer \"%s\" cannot be used: %s.",
                       feature_source()->get_name().c_str(), problem.c_str());
    // The levels must be stored before set_described_renderer() is called, because set_renderer()
    // takes them from the content to build the renderer it shows. The lock ends with this block,
    // as set_renderer() locks again.
    if (renderer && description_has(info, "symbolLayerDrawing")) {
        const JSON_ptr levels = info.get_JSON_object("symbolLayerDrawing");
        if (description_has(*levels, "useSymbolLayerDrawing"))
            set_use_display_list(levels->get_bool("useSymbolLayerDrawing"));
        renderer->set_symbol_layer_drawing_info(levels);
        const std::lock_guard lock(content_mutex_);
        shown_.symbol_levels = levels;
    }
    set_described_renderer(renderer);
}

void Feature_source_layer::set_described_renderer(const Renderer_ptr& renderer) {
    forget_pictures_on_device(renderer);
    set_renderer(renderer);
}

// A class that cannot be used is left out, and the layer shows all the same.
void Feature_source_layer::read_labeling_info_(const Common::JSON_object& info) {
    // Checked before the first class is added, so a value of the wrong kind leaves the label
    // classes as they were.
    if (info["labelingInfo"]->get_value_type() != Common::JSON_value::value_array)
        throw Common::Internal_error_exception("LabelingInfo must be a JSON array.",
                                               Common::Library::map_renderer);
    const auto classes = info.get_JSON_array("labelingInfo");
    for (auto entry = classes->get_iterator(); entry.next();) {
        const auto* json =
            dynamic_cast<const Common::JSON_object*>(entry.get_current_value().get());
        if (!json)
            continue;
        std::string text;
        json->to_JSON_string(text);
        const auto label_class =
            Labeling::Label_class::create(text, std::make_shared<Label_text_symbol_impl>());
        // A class whose expression uses a field the table lacks is dropped here, before it is
        // added. The classes after it are still read.
        if (!label_class || !verify_label_fields_(*label_class))
            continue;
        add_label_class(label_class);
        const bool is_on_tables = reads_other_tables(label_class->get_where_clause());
        const std::lock_guard lock(content_mutex_);
        // Set by or, so one class that reads other tables is enough, and a later class without a
        // subquery does not clear it. The value for a view from initialize() survives as well.
        shown_.is_source_on_tables |= is_on_tables;
    }
}

bool Feature_source_layer::verify_label_fields_(const Labeling::Label_class& label_class) const {
    const auto fields = content_().fields;
    // An expression that uses no attributes passes, since all_of is true for an empty range.
    return std::ranges::all_of(label_class.get_label_expression().attributes_used(),
                               [&](const std::string& name) { return fields->has(name); });
}

void Feature_source_layer::read_layer_json_(const Common::JSON_object& json) {
    // Tested before the first setter, so a description of something else throws without having
    // changed the layer.
    if (!description_has(json, "type") || json.get_string("type") != "Feature Layer")
        throw Common::Invalid_argument_exception("JSON does not describe a feature layer.",
                                                 Common::Library::map_renderer);
    // Here and below, a pair that is absent or null leaves the layer's present value alone.
    if (description_has(json, "name"))
        set_name(json.get_string("name"));
    if (description_has(json, "timeInfo"))
        read_time_info_(*json.get_JSON_object("timeInfo"));
    if (description_has(json, "extent"))
        read_extent_(*json.get_JSON_object("extent"));
    if (description_has(json, "minScale"))
        set_minimum_scale(json.get_double("minScale"));
    if (description_has(json, "maxScale"))
        set_maximum_scale(json.get_double("maxScale"));
    if (description_has(json, "defaultVisibility"))
        set_visible(json.get_bool("defaultVisibility"));
}

void Feature_source_layer::read_time_info_(const Common::JSON_object& json) {
    Time_info info;
    info.initialize_(json);
    std::vector<std::string> names{info.start_time_field, info.end_time_field};
    // A table may have only one of the two time fields. The empty name is removed so that it is
    // not looked up and reported as missing.
    std::erase(names, "");
    for (const std::string& name : names) {
        if (content_().fields->has(name))
            continue;
        Common::report(
            "The feature layer \"%s\" takes no part in time, since its table has no field "
            "\"%s\".",
            feature_source()->get_name().c_str(), name.c_str());
        // Leaves before anything is stored, so one missing field keeps the whole time description
        // out and the layer is not made time aware here.
        return;
    }
    {
        const std::lock_guard lock(content_mutex_);
        shown_.time_info = std::move(info);
    }
    // Follows the storing of time_info, because display_where_of_() builds the time condition as
    // soon as the layer is time aware.
    set_time_aware(true);
    set_dirty();
}

void Feature_source_layer::read_extent_(const Common::JSON_object& json) {
    Geometry::Envelope_2D extent;
    if (json.has_pair("xmin"))
        extent.set_coords(json.get_double("xmin"), json.get_double("ymin"), json.get_double("xmax"),
                          json.get_double("ymax"));

    // The full extent is to be in the reference of the source. If the source has none, the stated
    // reference is adopted for the layer instead, and the extent needs no projecting.
    const Spatial_reference_ptr own = feature_source()->get_spatial_reference();
    Spatial_reference_ptr stated;
    if (description_has(json, "spatialReference"))
        stated = Geometry::Operator_import_from_JSON::local()->import_spatial_reference(
            *json.get_JSON_object("spatialReference"), nullptr);
    // Projecting needs both references, and is skipped if they are equivalent or if there is no
    // extent to project.
    if (stated && own && !extent.is_empty() && !are_spatial_references_equivalent(stated, own)) {
        const auto projected = Geometry::Operator_project::local()->execute(
            std::make_shared<Geometry::Envelope>(extent),
            Geometry::Projection_transformation::create(stated, own), nullptr);
        extent = projected->get_envelope_2D();
    }
    // The extent goes before the reference, as in initialize(), for a map that takes both from
    // this layer.
    if (!extent.is_empty())
        set_full_extent_(extent);
    if (stated && !own)
        set_spatial_reference_(stated, nullptr);
}

void Feature_source_layer::show_plainly_() {
    {
        // Must be set before set_renderer(nullptr), which only adds the reach of the plain symbols
        // if it finds the flag set. The lock is released first, since set_renderer() takes it too.
        const std::lock_guard lock(content_mutex_);
        shown_.is_plain = true;
    }
    set_renderer(nullptr);
}

void Feature_source_layer::set_renderer(Renderer_ptr renderer) {
    if (renderer) {
        std::vector<std::string> names;
        renderer->query_required_fields(names);
        const Content content = content_();
        // Runs before shown_ is touched, so an exception from it leaves the former renderer and
        // its reach in place.
        content.fields->verify_fields_(names);
        renderer = Renderer::with_symbol_layer_drawing_info(renderer, content.symbol_levels);
    }
    // Measured outside the lock, since it may have to go through the renderer's symbols.
    const Geometry::Envelope_2D reach = reach_of_renderer(renderer);
    {
        const std::lock_guard lock(content_mutex_);
        // After the swap the parameter holds the former renderer, which is released when the
        // method returns and not while the mutex is held. The renderer and its reach change under
        // one lock, so a reader does not see the one without the other.
        shown_.renderer.swap(renderer);
        shown_.reach = reach;
        // Without a renderer the reach so far is zero, and the shapes are drawn with the plain
        // symbols. Their reaches are merged because the layer's shapes could be of any of the
        // three dimensions.
        if (!shown_.renderer && shown_.is_plain) {
            for (const Symbol_ptr& symbol : plain_symbols())
                shown_.reach.merge(reach_of_symbol(*symbol, 0));
        }
    }
    on_label_source_change_(Source_change_type::contents);
    set_dirty();
}

void Feature_source_layer::bind_to_symbol(const std::shared_ptr<Symbol_image>& symbol_image,
                                          const std::shared_ptr<HAL::Image_ARGB_32>& image) {
    // The image goes in first, because the reach measured next depends on its size. The layer is
    // redrawn even if the reach stays the same, as the picture itself has changed.
    symbol_image->set_image(image, false);
    follow_symbol_sizes_();
    set_dirty();
}

// A symbol without a size of its own takes that of its image, and so reaches further.
void Feature_source_layer::follow_symbol_sizes_() {
    const Renderer_ptr shown = renderer();
    if (!shown)
        return;
    // Measured without the lock, so another thread may set a new renderer meanwhile. The test
    // below compares the pointers and drops the result if it belongs to a renderer no longer
    // shown.
    const Geometry::Envelope_2D reach = reach_of_renderer(shown);
    {
        const std::lock_guard lock(content_mutex_);
        // The reach only grows here. A smaller one is ignored, and set_renderer() is what starts
        // it afresh.
        if (shown_.renderer != shown || !reaches_beyond(reach, shown_.reach))
            return;
        shown_.reach = reach;
    }
    set_dirty();
}

void Feature_source_layer::set_display_where(std::string clause) {
    // Worked out before the lock, and before the clause is moved into the content, which leaves
    // the string without a usable value.
    const bool is_on_tables = reads_other_tables(clause);
    {
        const std::lock_guard lock(content_mutex_);
        shown_.is_where_on_tables = is_on_tables;
        shown_.where = std::move(clause);
    }
    failure_reported_ = false;
    on_label_source_change_(Source_change_type::rows);
    set_dirty();
}

std::string Feature_source_layer::get_display_where_(const Values::Time_extent& time) const {
    // display_where_of_() takes the content as a parameter so that a caller already holding a copy
    // gets the condition that belongs to it.
    return display_where_of_(content_(), time);
}

std::string Feature_source_layer::display_where_of_(const Content& content,
                                                    const Values::Time_extent& time) const {
    const std::string when = is_time_aware() ? content.time_info.get_time_extent_where(time) : "";
    // At most one of the two is filled here, so joining them gives that one, or an empty string
    // for no condition.
    if (content.where.empty() || when.empty())
        return content.where + when;
    // The parentheses keep an OR inside the user's clause together, since AND binds tighter. "a =
    // 1 OR b = 2" with a time condition T becomes "(a = 1 OR b = 2) AND (T)".
    return '(' + content.where + ") AND (" + when + ')';
}

std::size_t Feature_source_layer::query_display_fields(std::vector<std::string>& names) const {
    const Content content = content_();
    // Without a source or a renderer the list is left as it came, and its present length is
    // returned.
    if (!content.source || !content.renderer)
        return names.size();
    names.push_back(content.source->get_oid_field_name());
    content.renderer->query_required_fields(names);
    // Labels may name attributes that are no fields of the table, and these are skipped. The
    // others are added in the table's own spelling, not in that of the label expression.
    for (const std::string& name : labeling_attributes())
        if (content.fields->has(name))
            names.push_back(content.source->describe()->get_field(name).get_name());
    // Either time name may be empty. The list goes through filter_fields_() at the end, after the
    // last name is added.
    names.push_back(content.time_info.start_time_field);
    names.push_back(content.time_info.end_time_field);
    return content.fields->filter_fields_(names);
}

std::vector<std::string> Feature_source_layer::Content::get_display_fields_() const {
    // Needs a source, unlike query_display_fields(). It adds the geometry field, leaves out the
    // fields of labels and time, and does not filter the list.
    std::vector<std::string> names{source->get_oid_field_name(), source->get_geometry_field_name()};
    if (renderer)
        renderer->query_required_fields(names);
    return names;
}

// A tracked table gives negative ids to the rows that were added here, the newest the lowest.
std::string Feature_source_layer::Content::drawing_order() const {
    const std::string id = Feature_cache::quote_identifier(source->get_oid_field_name());
    // With abs() two added rows -1 and -2 sort as 1 and 2, so the newer one comes later. The plain
    // id would put -2 first.
    return source->describe()->get_change_tracked() ? "abs(" + id + ')' : id;
}

void Feature_source_layer::listen_to_source_() {
    if (const Source_ptr source = feature_source()) {
        // Removed before it is added, so the layer is registered once even if both initialize()
        // and on_bind_to_map_() come here.
        source->remove_data_changed_callback(shared_self_());
        source->add_data_changed_callback(shared_self_());
        const auto database = content_().cache->get_shared_database().lock();
        // The listener is made once and kept, so binding again does not add a second one. The
        // database is reached through a weak pointer and may be gone.
        if (database && !edit_listener_) {
            edit_listener_ = std::make_shared<Shared_database::Listener>(
                [has_edits = has_edits_] { *has_edits = true; });
            database->add_edit_listener(edit_listener_);
        }
    }
}

bool Feature_source_layer::on_bind_to_map_() {
    listen_to_source_();
    on_label_source_change_(Source_change_type::bound);
    return Canvas_layer::on_bind_to_map_();
}

void Feature_source_layer::on_unbind_from_map_() {
    // Undoes the data callback only. The edit listener stays, and listen_to_source_() finds it
    // there at the next binding.
    if (const Source_ptr source = feature_source())
        source->remove_data_changed_callback(shared_self_());
    on_label_source_change_(Source_change_type::unbound);
    abandon_hit_tests_();
    Canvas_layer::on_unbind_from_map_();
}

void Feature_source_layer::let_labels_follow_time_(const Values::Time_extent& time) {
    // A layer that takes no part in time follows an empty extent, so moving the map's time does
    // not make its labels read their rows again.
    const Values::Time_extent followed = is_time_aware() ? time : Values::Time_extent();
    {
        const std::lock_guard lock(content_mutex_);
        // Stores the new time and compares the old one in a single step under the lock. An
        // unchanged time ends here, without telling the labels.
        if (std::exchange(shown_.label_time, followed) == followed)
            return;
    }
    on_label_source_change_(Source_change_type::rows);
}

void Feature_source_layer::on_visibility_changed_() {
    on_label_source_change_(Source_change_type::visibility);
    // Hit tests are given up only when the layer is hidden. Becoming visible leaves them alone.
    if (!effective_visible())
        abandon_hit_tests_();
}

void Feature_source_layer::on_opacity_changed_() {
    on_label_source_change_(Source_change_type::opacity);
}

void Feature_source_layer::on_max_scale_changed_() {
    // Both ends of the scale range are announced as the same kind of change, so the labels are not
    // told which of them moved.
    on_label_source_change_(Source_change_type::scale_range);
}

void Feature_source_layer::on_min_scale_changed_() {
    on_label_source_change_(Source_change_type::scale_range);
}

} // namespace Vorl_runtimecore::Map_renderer

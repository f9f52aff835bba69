/*
 * Turns messages into graphics on the layers of a group, and graphics back into messages.
 * process_message finds the graphic by the message's id and passes on to insertion, update,
 * removal or selection. Geometry comes from the dictionary, which is given control points together
 * with the attributes that dictionary_attributes_ assembles. Processing a message and creating one
 * both lock the mutex and refresh the map's reference first, and the private methods rely on that.
 * With an update callback, additions, removals and selections go through it instead of straight to
 * the layer.
 */
#include "core/map_renderer/military/military_message_processor.h"

#include "core/cim_rule_engine/control_points.h"
#include "core/common/exception.h"
#include "core/common/runtime_environment.h"
#include "core/common/stream.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/references/spatial_reference.h"
#include "core/map_renderer/map/map.h"
#include "core/map_renderer/military/dictionary_adapter.h"
#include "core/map_renderer/military/dictionary_renderer.h"

#include <filesystem>

namespace Vorl_runtimecore::Map_renderer {

namespace {

using Common::Ascii::equals_ignoring_case;
using Military = Military_message_processor;
using Graphic_request = Message_processor::Update_graphic_request_callback::Request;

template <class Exception>
[[noreturn]] void refuse_with(const std::string& message) {
    throw Exception(message, Common::Library::map_renderer);
}

// The number with which the rule engine has stamped it.
int get_geometry_conversion_type(const std::shared_ptr<Geometry::Geometry>& geometry) {
    const auto* vertices = dynamic_cast<const Geometry::Multi_vertex_geometry*>(geometry.get());
    // Null, empty and other geometries without a vertex list all count as 0, so update_message_
    // sees any two of them as the same type.
    if (!vertices || vertices->is_empty())
        return 0;
    // The stamp is read from the texture semantics of the first vertex alone.
    return vertices->get_attribute_as_int(Geometry::Vertex_description::Semantics::TEXTURE_3D, 0,
                                          0);
}

Geometry_type layer_kind_of(const Geometry::Geometry& geometry) {
    constexpr Geometry_type kinds[] = {Geometry_type::point, Geometry_type::line,
                                       Geometry_type::area};
    // The dimension serves as the index, so it must be 0, 1 or 2: a polyline has dimension 1 and
    // gives Geometry_type::line.
    return kinds[geometry.get_dimension()];
}

// What a message writes onto a graphic, under the spellings that the graphic has already.
Values::Attribute_map graphic_attributes_of(const Values::Property_set& message,
                                            const Values::Attribute_map& former) {
    // Maps each name to itself but compares without regard to case. If the graphic has "Name" and
    // the message "NAME", the value goes under "Name" and no second attribute appears. The views
    // point into `former`, which must outlive this map.
    std::map<std::string_view, std::string_view, Common::Case_independent_less> spellings;
    for (const auto& [name, value] : former)
        spellings.emplace(name, name);

    Values::Attribute_map attributes;
    for (const std::string& name : message.names()) {
        if (equals_ignoring_case(name, Military::msg_action) ||
            equals_ignoring_case(name, Military::msg_controlpoints))
            continue;
        const auto known = spellings.find(name);
        attributes.emplace(known == spellings.end() ? name : known->second, message.property(name));
    }
    return attributes;
}

// Tells whether the message itself settles the reference. A WKID of "0" or "-5" counts as none and
// leaves the decision to the WKT, while "abc" is no number, becomes 1 through value_or and so
// counts as named.
bool names_a_spatial_reference(const Values::Property_set& message) {
    const Values::Variant& wkid = message.property(Military::msg_sr_WKID);
    const bool is_blank = wkid.value_as_string().empty();
    return (!is_blank && wkid.number_if_any().value_or(1) >= 1) || // nonsense is refused later
           !message.property(Military::msg_sr_WKT).value_as_string().empty();
}

// Areas lie below lines, and lines below points; neither goes below a layer of another sort.
int index_for_new_layer(const std::vector<Layer_ptr>& children, Geometry_type kind) {
    const int count = int(children.size());
    if (kind == Geometry_type::point)
        return count;
    // The enumerators are used as bits. For a new line the mask holds area and line, for a new
    // area just area, so a layer goes above the existing ones of its own kind.
    const int below =
        int(Geometry_type::area) | (kind == Geometry_type::line ? int(Geometry_type::line) : 0);
    // Searches from the top for the highest layer that must stay below. With an area, a line and a
    // point layer at 0, 1 and 2, a new line layer gets index 2 and a new area layer gets index 1.
    for (int index = count - 1; index >= 0; --index) {
        const auto* layer = dynamic_cast<const Graphics_container*>(children[index].get());
        if (!layer)
            return index;
        if (int(layer->geometry_type()) & below)
            return index + 1;
    }
    return 0;
}

} // namespace

std::shared_ptr<Military_message_processor>
Military_message_processor::create(Add_layer_callback_ptr add_layer_callback,
                                   Update_callback_ptr update_callback,
                                   std::shared_ptr<Group_layer> group_layer, std::string path,
                                   Processor_type type, double global_scale_factor) {
    if (!group_layer)
        refuse_with<Common::Null_ptr_exception>("Group_layer is NULL");
    // Written as a negated range so that NaN, for which both comparisons are false, is refused
    // too.
    if (!(global_scale_factor >= 0.1 && global_scale_factor <= 10))
        refuse_with<Common::Out_of_range_exception>("Global scale factor value out of range");

    const std::string type_name = type == Processor_type::app6b ? "app6b" : "mil2525c";
    // Only the default folder gets the type's name appended; a path given by the caller is used as
    // it stands.
    if (path.empty()) {
        const std::string folder =
            Common::Runtime_environment::query_instance()->default_symbol_dictionary_path();
        if (folder.empty())
            refuse_with<Common::Not_found_exception>(
                "Bad military resource path - resource and install path are empty");
        path = Common::File_stream::combine_path(folder, type_name);
    }
    // With an error code, a path that can't be examined counts as missing instead of throwing a
    // filesystem exception.
    if (std::error_code error; !std::filesystem::exists(path, error))
        refuse_with<Common::File_not_found_exception>("Bad Military resource path: " + path);
    auto dictionary = Dictionary_adapter::create(type_name, path);
    if (!dictionary)
        refuse_with<Common::Internal_error_exception>(
            "Failed to create_ military symbol dictionary");

    // make_shared needs a public constructor, so a parameter of a private type marks it as meant
    // for create. The message types come from the same folder as the dictionary, and if they are
    // malformed the exception leaves before a processor exists.
    return std::make_shared<Military_message_processor>(
        Private_key{}, std::move(add_layer_callback), std::move(update_callback),
        std::move(group_layer), std::move(dictionary), load_message_type_info_files(path),
        global_scale_factor);
}

Military_message_processor::Military_message_processor(
    Private_key, Add_layer_callback_ptr add_layer_callback, Update_callback_ptr update_callback,
    std::shared_ptr<Group_layer> group_layer, std::shared_ptr<Dictionary_adapter> dictionary,
    Message_types types, double global_scale_factor)
    : Message_processor(std::move(add_layer_callback), std::move(update_callback),
                        std::move(group_layer)),
      dictionary_(std::move(dictionary)), message_types_(std::move(types)),
      global_scale_factor_(global_scale_factor) {}

// Takes no lock, because the table is const from construction on. The names come out in the map's
// sorted order.
std::vector<std::string> Military_message_processor::get_message_types() const {
    std::vector<std::string> names;
    for (const auto& [name, info] : message_types_)
        names.push_back(name);
    return names;
}

// Runs again on every call, since the group can be put on another map or taken off one. The
// default is set only while it is null, so it keeps the first map's reference even if the group
// moves later; dictionary_attributes_ deals with the two being different.
Spatial_reference_ptr Military_message_processor::try_initialize_() {
    const auto* flat = dynamic_cast<const Layer_2D*>(group_layer_.get());
    const std::shared_ptr<Map> map = flat ? flat->bound_map() : nullptr;
    map_reference_ = map ? map->spatial_reference() : nullptr;
    if (!default_spatial_reference_)
        default_spatial_reference_ = map_reference_;
    return map_reference_;
}

void Military_message_processor::require_initialized_() {
    if (!try_initialize_())
        refuse_with<Common::Internal_error_exception>(
            "Group layer is not bound to map, or map not initialized");
}

// Unlike the processing of messages this doesn't throw without a map. It then returns the default
// found earlier, or null if there has been none.
Spatial_reference_ptr Military_message_processor::get_default_spatial_reference() {
    const std::lock_guard lock(mutex_);
    try_initialize_();
    return default_spatial_reference_;
}

// Works by exclusion: any name outside this list, even one the dictionary doesn't know, counts as
// able to change the symbol. dictionary_attributes_ also uses it to tell which former attributes
// may be carried over.
bool Military_message_processor::has_an_attribute_update(std::string_view property) {
    constexpr std::string_view plain[] = {msg_id, msg_type, msg_controlpoints, msg_sr_WKID,
                                          msg_sr_WKT};
    return std::ranges::none_of(
        plain, [&](std::string_view name) { return equals_ignoring_case(name, property); });
}

bool Military_message_processor::process_message(const Values::Property_set& message) {
    const std::lock_guard lock(mutex_);
    require_initialized_();
    const std::string& id = message.property(msg_id).value_as_const_string_ref();
    const std::string& action = message.property(msg_action).value_as_const_string_ref();
    const std::string& type = message.property(msg_type).value_as_const_string_ref();
    if (action.empty())
        refuse_with<Common::Invalid_argument_exception>("Missing _Action property");
    // An empty type passes here because removal, selection and updates of a known graphic can do
    // without one. insert_message_ refuses it.
    if (!type.empty() && !message_types_.contains(type))
        refuse_with<Common::Internal_error_exception>("Invalid _Type property");

    int graphic_id;
    const bool is_known = get_graphic_id(id, graphic_id);
    if (equals_ignoring_case(action, msg_action_update))
        return is_known ? update_message_(graphic_id, message) : insert_message_(id, type, message);
    // Messages from create_message_from carry this action, so passing one back unchanged does
    // nothing; the caller has to set another action first.
    if (equals_ignoring_case(action, msg_action_none))
        return false;

    const bool removes = equals_ignoring_case(action, msg_action_remove);
    const bool selects = equals_ignoring_case(action, msg_action_select);
    // Checked before the id is considered, so a misspelt action throws even for an unknown
    // graphic.
    if (!removes && !selects && !equals_ignoring_case(action, msg_action_unselect))
        refuse_with<Common::Internal_error_exception>("Invalid _Action property");
    if (is_known)
        removes ? remove_message_(id, graphic_id) : select_message_(graphic_id, selects);
    return is_known;
}

Values::Attribute_map
Military_message_processor::dictionary_attributes_(const Values::Property_set& message,
                                                   const Values::Attribute_map& former) const {
    // A circle that is only moved keeps its code and its radius, but not its former reference.
    Values::Attribute_map attributes = graphic_attributes_of(message, former);
    const bool has_reference = names_a_spatial_reference(message);
    // Without a usable reference, the message's id, type and blank reference entries are dropped.
    // A leftover WKID of 0 would otherwise keep the emplace below from entering the default.
    for (auto entry = attributes.begin(); !has_reference && entry != attributes.end();)
        entry = has_an_attribute_update(entry->first) ? std::next(entry) : attributes.erase(entry);
    // Fills in only what the message leaves out, as emplace doesn't overwrite. If the graphic has
    // a SIC and WKID 4326 and the message brings just new points, the SIC is carried over but 4326
    // isn't.
    for (const auto& [name, value] : former)
        if (has_an_attribute_update(name))
            attributes.emplace(name, value);

    // The default has to be spelled out only when it differs from the map's reference, which the
    // dictionary is handed anyway. A reference without a positive ID is passed as text. The
    // default can't be null here, because the callers have passed require_initialized_.
    if (!has_reference && default_spatial_reference_ != map_reference_) {
        if (const int wkid = default_spatial_reference_->get_ID(); wkid > 0)
            attributes.emplace(msg_sr_WKID, wkid);
        else
            attributes.emplace(msg_sr_WKT, default_spatial_reference_->get_text());
    }
    return attributes;
}

Military_message_processor::Geometry_ptr
Military_message_processor::derive_geometry_(const Values::Property_set& message,
                                             const Values::Attribute_map& former) const {
    const auto points = Cim_rule_engine::control_points_string_to_points(
        message.property(msg_controlpoints).value_as_const_string_ref());
    // Text that yields no points ends here, so the dictionary isn't asked for a shape without any.
    if (points.empty())
        return nullptr;
    return dictionary_->get_derived_geometry_from_control_points(
        dictionary_attributes_(message, former),
        std::make_shared<Geometry::Multi_point>(points.data(), std::ssize(points)), map_reference_);
}

// Only areas have sizes: a radius, or a width. Any other area stays just as it is, for one that was
// edited need not survive the way over its control points.
Military_message_processor::Geometry_ptr
Military_message_processor::resize_geometry_(const Geometry_ptr& geometry,
                                             const Values::Attribute_map& former,
                                             const Values::Attribute_map& changes) const {
    if (geometry->get_dimension() < 2)
        return geometry;
    Values::Attribute_map changed = changes;
    // insert leaves existing keys alone, so the changes win over the former values. This relies on
    // graphic_attributes_of having kept the former spellings; otherwise old and new values could
    // stand side by side.
    changed.insert(former.begin(), former.end());
    const Values::Attribute_map before = dictionary_attributes_({}, former);
    const Geometry_ptr points =
        dictionary_->get_control_points_from_geometry(before, geometry, map_reference_);
    const auto shape_with = [&](const Values::Attribute_map& attributes) {
        return dictionary_->get_derived_geometry_from_control_points(attributes, points,
                                                                     map_reference_);
    };
    // Rebuilds the shape with the old attributes as a baseline. Comparing with the geometry itself
    // would mistake an earlier edit, or rounding on the way over the control points, for a change
    // of size.
    const Geometry_ptr same = shape_with(before);
    if (!same)
        return geometry;
    const Geometry_ptr resized = shape_with(dictionary_attributes_({}, changed));
    // A null result is passed on, and update_message_ then refuses the change. An equal shape
    // gives back the original pointer, which tells update_message_ to leave the geometry alone.
    // For example, a new name gives equal shapes, while a circle's radius going from 500 to 800
    // gives a new one.
    return resized && resized->equals(*same) ? geometry : resized;
}

bool Military_message_processor::insert_message_(const std::string& id, const std::string& type,
                                                 const Values::Property_set& message) {
    if (type.empty())
        refuse_with<Common::Invalid_argument_exception>(
            "_Type property is required for update _Action");
    // Called only for the check, before a layer is looked up or made; derive_geometry_ works out
    // the reference from the attributes itself.
    if (!get_spatial_reference_for_(message))
        refuse_with<Common::Invalid_argument_exception>("Invalid spatial reference");
    // Derived before the layer is asked for, so that a message without usable points doesn't leave
    // an empty new layer in the group.
    const Geometry_ptr geometry = derive_geometry_(message, {});
    const Graphics_layer_ptr layer =
        geometry ? get_layer_for_(message_types_.at(type), layer_kind_of(*geometry)) : nullptr;
    if (!layer)
        return false;

    const auto graphic = Graphic_2D::create(nullptr, geometry);
    graphic->set_attributes(graphic_attributes_of(message, {}));
    const int graphic_id = update_callback_ ? update_callback_->add_graphic_request(layer, graphic)
                                            : layer->add_graphic(graphic);
    // A message without an id is still drawn, but nothing is recorded by which a later message
    // could find its graphic.
    if (!id.empty())
        add_to_id_map_(id, graphic_id);
    return true;
}

// Does all its checks and derivations before the first write to the layer, so a return of false
// leaves the graphic as it was. Keep new checks above set_attributes.
bool Military_message_processor::update_message_(int graphic_id,
                                                 const Values::Property_set& message) {
    const Graphics_layer_ptr layer = find_layer_containing_(graphic_id);
    if (!layer)
        return false;
    const Values::Attribute_map former = layer->get_attributes(graphic_id);
    const Geometry_ptr former_geometry = layer->get_geometry(graphic_id);
    // A message may leave the type out. If it names one, the text must match the stored value
    // exactly, including case, although the property's name is found in any case.
    if (message.exists(msg_type) &&
        message.property(msg_type).value_as_string() !=
            Cim_rule_engine::case_insensitive_search(former, msg_type).value_as_string())
        return false;

    // The control points bear the same stamp as the geometry that they would give.
    const bool moves = message.exists(msg_controlpoints);
    const Geometry_ptr stamped =
        moves ? derive_geometry_(message, former)
              : dictionary_->get_control_points_from_geometry(
                    dictionary_attributes_(message, former), former_geometry, map_reference_);
    // A new symbol code may call for another way of building the shape. The stamps then differ and
    // the update is refused, since the existing geometry wouldn't suit the new code.
    if (!stamped ||
        get_geometry_conversion_type(stamped) != get_geometry_conversion_type(former_geometry))
        return false;

    Values::Attribute_map attributes = graphic_attributes_of(message, former);
    // Action and control points are already filtered out here. A message with just an id, an
    // action and new points leaves only the id, so the symbol stays; adding a SIC makes this true.
    const bool changes_symbol = std::ranges::any_of(
        attributes, [](const auto& attribute) { return has_an_attribute_update(attribute.first); });
    const Geometry_ptr geometry =
        moves ? stamped : resize_geometry_(former_geometry, former, attributes);
    if (!geometry)
        return false;
    layer->set_attributes(graphic_id, std::move(attributes),
                          Graphics_container::Symbology_hint::unaffected, false);
    // Compares pointers, not shapes, which works because resize_geometry_ returns the same object
    // when the size is unchanged.
    if (geometry != former_geometry) // a point keeps its sequences
        layer->set_geometry(graphic_id, geometry);
    if (changes_symbol)
        layer->set_symbol(graphic_id, nullptr);
    // Here the layer has already been changed and the callback is told afterwards, whereas for
    // removal and selection the callback takes the place of the layer's own methods.
    if (update_callback_)
        update_callback_->update_graphic_request(Graphic_request::update, layer, graphic_id, 0);
    return true;
}

void Military_message_processor::remove_message_(const std::string& id, int graphic_id) {
    if (const Graphics_layer_ptr layer = find_layer_containing_(graphic_id);
        layer && update_callback_)
        update_callback_->update_graphic_request(Graphic_request::remove, layer, -1, graphic_id);
    else if (layer)
        layer->remove_graphic(graphic_id);
    // Done even if no layer holds the graphic any more, so a later update with this id inserts a
    // new graphic instead of failing on a stale entry.
    remove_from_id_map_(id);
}

void Military_message_processor::select_message_(int graphic_id, bool select) {
    const Graphics_layer_ptr layer = find_layer_containing_(graphic_id);
    if (!layer)
        return;
    if (update_callback_)
        return update_callback_->update_graphic_request(
            select ? Graphic_request::select : Graphic_request::un_select, layer, -1, graphic_id);
    layer->select_graphic(graphic_id, select);
    // Each selection takes the next number and deselection goes back to 0. Selecting A, then B,
    // gives 1 and 2, so the latest selection has the highest index. The counter isn't used when
    // there is a callback.
    layer->set_graphic_draw_index(graphic_id, select ? next_draw_index_++ : 0);
}

Message_processor::Graphics_layer_ptr
Military_message_processor::get_layer_for_(const Message_type_info& info, Geometry_type kind) {
    // A layerName of "Units" gives "Units" for points, "Units_Lines" and "Units_Areas". Message
    // types with the same layerName therefore share layers, and the renderer is that of the type
    // whose message came first.
    const std::string name = info.layer_name + (kind == Geometry_type::line   ? layer_suffix_line
                                                : kind == Geometry_type::area ? layer_suffix_area
                                                                              : layer_suffix_point);
    const Layer_ptr layer = group_layer_->get_layer_by_name(name);
    return layer ? std::dynamic_pointer_cast<Graphics_layer>(layer)
                 : create_layer_(name, kind, info);
}

Message_processor::Graphics_layer_ptr
Military_message_processor::create_layer_(const std::string& name, Geometry_type kind,
                                          const Message_type_info& info) {
    // First, so that JSON that is refused leaves no layer behind that draws nothing.
    Renderer_ptr renderer = info.renderer.empty() ? nullptr : Renderer::create(info.renderer);

    const Graphics_layer_ptr layer = create_graphics_layer_(
        name, index_for_new_layer(group_layer_->layers(), kind), info.renderer);
    layer->set_selection_color({255, 0, 255, 255});
    layer->set_geometry_type(kind);
    // A renderer that the layer already has takes precedence over the one from the JSON. A
    // dictionary renderer is cloned because the scaling below modifies it: with a factor of 2, two
    // layers sharing one renderer would end up at 4.
    if (const Renderer_ptr own = layer->renderer())
        renderer = own->type() == Renderer_type::dictionary ? own->clone() : own;
    // Only dictionary renderers are scaled; for any other kind, or for none, the cast gives null.
    if (auto* scaled = dynamic_cast<Dictionary_renderer*>(renderer.get()))
        scaled->multiply_symbol_scale_factor(global_scale_factor_);
    layer->set_renderer(renderer);
    return layer;
}

bool Military_message_processor::create_message_from(int graphic_id,
                                                     Values::Property_set& message) {
    const std::lock_guard lock(mutex_);
    require_initialized_();
    // Cleared before the graphic is looked up, so the caller's former content is gone even if the
    // result is false.
    message = {};
    std::string id;
    const Graphics_layer_ptr layer =
        get_message_id(graphic_id, id) ? find_layer_containing_(graphic_id) : nullptr;
    if (!layer)
        return false;

    for (const auto& [name, value] : layer->get_attributes(graphic_id))
        message.set_property(name, value);
    // Insertion and update don't store control points as an attribute, so they are normally worked
    // out from the geometry here. The attributes just copied supply the symbol code and any
    // reference the graphic names, and the points come out in that reference or else the default.
    if (message.property(msg_controlpoints).value_as_string().empty()) {
        const Geometry_ptr points = dictionary_->get_control_points_from_geometry(
            dictionary_attributes_(message, {}), layer->get_geometry(graphic_id), map_reference_);
        const auto* vertices = dynamic_cast<const Geometry::Multi_point*>(points.get());
        if (!vertices)
            return false;
        // Twenty digits are more than the 17 that a double needs to be read back unchanged.
        message.set_property(msg_controlpoints,
                             Cim_rule_engine::control_points_to_string(
                                 vertices->get_points(), std::chars_format::general, 20));
    }
    message.set_property(msg_action, msg_action_none);
    return true;
}

} // namespace Vorl_runtimecore::Map_renderer

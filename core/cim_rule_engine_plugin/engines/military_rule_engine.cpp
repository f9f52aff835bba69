/*
 * Answers the dictionary's questions about a symbol from its attributes. The code among them is
 * put in upper case and leads to a cached answer of keys, geometry type, conversion type and label
 * ids, worked out with the first appendix engine that accepts the code. Names, labels and types
 * are read straight from that answer, while geometry goes through a converter kept for the map's
 * spatial reference. Codes find an engine once a data provider is set. Nothing is locked here, so
 * callers have to take turns.
 */
#include "core/cim_rule_engine_plugin/engines/military_rule_engine.h"

#include "core/cim_rule_engine/dictionary_search.h"
#include "core/cim_rule_engine_plugin/engines/appendix_engines.h"
#include "core/common/ascii.h"
#include "core/common/exception.h"
#include "core/common/report.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/references/spatial_reference.h"

namespace Vorl_runtimecore::Cim_rule_engine_plugin {

namespace {

using Cim_rule_engine::case_insensitive_search;

// The reference of the control points.
Spatial_reference_ptr get_spatial_reference_for(const Attribute_map& attributes,
                                                const Spatial_reference_ptr& map_reference) {
    using Geometry::Spatial_reference;
    // Points at the attribute last read, so that the report below shows its value. A _wkid above 0
    // comes first, then _wkt, then the map's reference, then 4326.
    const Values::Variant* value = &case_insensitive_search(attributes, "_wkid");
    try {
        if (const int wkid = value->value_as_number<int>(); wkid > 0)
            return Spatial_reference::create(wkid);
        value = &case_insensitive_search(attributes, "_wkt");
        if (const std::string text = value->value_as_string(); !text.empty())
            return Spatial_reference::create(text);
        return map_reference ? map_reference : Spatial_reference::create(4326);
    } catch (const std::exception&) {
        Common::report("Geometry Exception constructing spatial reference from %s.",
                       value->value_as_string().c_str());
        throw Common::Invalid_argument_exception("Invalid spatial reference",
                                                 Common::Library::map_renderer);
    }
}

// Writes the conversion type's number into the first vertex, where it travels with the geometry.
// Null, or a geometry that is no Multi_vertex_geometry, passes unchanged. For the others the type
// must have a number.
Geometry_ptr stamped_with_type(Geometry_ptr geometry, std::string_view conversion_type) {
    if (auto* vertices = dynamic_cast<Geometry::Multi_vertex_geometry*>(geometry.get()))
        vertices->set_attribute(Geometry::Vertex_description::Semantics::TEXTURE_3D, 0, 0,
                                gct_number(conversion_type).value());
    return geometry;
}

} // namespace

// Both are defined here because destroying the appendix engines needs their complete type.
Military_rule_engine::Military_rule_engine() = default;
Military_rule_engine::~Military_rule_engine() = default;

void Military_rule_engine::set_data_provider(
    const Cim_rule_engine::Dictionary_data_provider_ptr& provider) {
    // The first provider stays; later ones are ignored.
    if (data_provider_ || !provider)
        return;
    data_provider_ = provider;
    rule_engines_ = Dictionary_configurator::configure_dictionary_from_settings(provider);
    // Codes asked for before now were answered without engines or labels.
    answers_ = {};
}

// Null without a code. "sfgpuci---" and "SFGPUCI---" share one answer. The pointer leads into the
// cache, so callers read it before another code is looked up.
const Military_rule_engine::Answer*
Military_rule_engine::answer_for_(const Attribute_map& attributes) {
    const Values::Variant& code = case_insensitive_search(attributes, c_attribute_sic);
    if (!Cim_rule_engine::has_value(code))
        return nullptr;
    const std::string sic = Common::Ascii::to_upper(code.value_as_const_string_ref());
    return &answers_.get(sic, [&] { return work_out_(sic); });
}

Military_rule_engine::Answer Military_rule_engine::work_out_(const std::string& sic) {
    Answer answer;
    if (Appendix_rule_engine* engine = select_engine_(sic)) {
        answer.keys = engine->get_json_ids(sic);
        answer.geometry_type = engine->get_geometry_type(sic);
        answer.conversion_type = engine->get_geometry_conversion_type(sic);

        // Some engines accept any code of their scheme, even one that the dictionary lacks. What it
        // stands for must not vanish from the map.
        if (!engine->has_item(answer.keys.front()))
            answer.keys.front() = engine->unknown_symbol_json_id();
    }
    // Comes after the replacement, so an unknown code gets the labels of the symbol that stands in
    // for it. The first key is read even if no engine took the code, so a default Answer must have
    // one.
    if (data_provider_)
        answer.label_ids = label_ids_of_(answer.keys.front(), answer.geometry_type);
    return answer;
}

Appendix_rule_engine* Military_rule_engine::select_engine_(const std::string& sic) const {
    for (const auto& engine : rule_engines_)
        if (!sic.empty() && engine->is_symbol_id_valid_for_engine(sic))
            return engine.get();
    return nullptr;
}

Texts Military_rule_engine::label_ids_of_(const std::string& key,
                                          Geometry::Geometry_type type) const {
    using namespace Cim_rule_engine;
    const auto listed_for = [&](const std::string& item) {
        constexpr std::size_t most = 100; // each comes with a symbol of its own, however large
        Texts listed;
        for (std::string& id : Dictionary_search::split(
                 data_provider_->get_content(field_item_label_rules, table_items, field_item_key,
                                             item),
                 ';'))
            if (listed.size() < most && std::ranges::count(listed, id) == 0)
                listed.push_back(std::move(id));
        return listed;
    };
    Texts ids = listed_for(key);
    // A lone -1 stands for the labels of the default symbol of that geometry. Keys under ten
    // characters, such as "HQ_F", keep their list as it is. The default symbol's own list is not
    // followed further, so a -1 there cannot lead round in a circle.
    if (ids.size() == 1 && ids.front() == "-1" && key.size() >= 10)
        return listed_for(default_json_id_for(type));
    return ids;
}

Texts Military_rule_engine::get_symbol_names(const Attribute_map& attributes) {
    const Answer* answer = answer_for_(attributes);
    return answer ? answer->keys : Texts();
}

Texts Military_rule_engine::symbol_attributes_to_label_ids(const Attribute_map& attributes) {
    const Answer* answer = answer_for_(attributes);
    return answer ? answer->label_ids : Texts();
}

Geometry::Geometry_type Military_rule_engine::get_geometry_type(const Attribute_map& attributes) {
    const Answer* answer = answer_for_(attributes);
    return answer ? answer->geometry_type : Geometry::Geometry::GEOMETRY_POINT;
}

// One engine serves all the maps of a process.
Geometry_converter&
Military_rule_engine::geometry_converter_for_(const Spatial_reference_ptr& map_reference) {
    constexpr std::size_t most_kept = 16;
    // The pointers are compared first, which can save the fuller comparison. The map reference
    // must not be null.
    for (Geometry_converter& known : geometry_converters_)
        if (known.map_reference() == map_reference || known.map_reference()->equals(*map_reference))
            return known;
    // Drops the converter at the front, which was made first, even if it was used just now. A
    // reference from an earlier call may therefore be gone.
    if (geometry_converters_.size() == most_kept)
        geometry_converters_.erase(geometry_converters_.begin());
    return geometry_converters_.emplace_back(map_reference);
}

Geometry_ptr Military_rule_engine::get_derived_geometry_from_control_points(
    const Attribute_map& attributes, const Geometry_ptr& control_points,
    const Spatial_reference_ptr& map_reference) {
    // Comes before the test for a code, so an invalid reference throws even where the result would
    // be null.
    const Spatial_reference_ptr source = get_spatial_reference_for(attributes, map_reference);
    const Answer* answer = answer_for_(attributes);
    const auto* points = dynamic_cast<const Geometry::Multi_point*>(control_points.get());
    if (!answer || !points)
        return nullptr;
    // Without a map reference, that of the control points serves as the map's.
    Geometry_converter& converter = geometry_converter_for_(map_reference ? map_reference : source);
    return stamped_with_type(converter.control_points_to_geometry(points->get_coordinates_2D(),
                                                                  source, attributes,
                                                                  answer->conversion_type),
                             answer->conversion_type);
}

Geometry_ptr
Military_rule_engine::get_control_points_from_geometry(const Attribute_map& attributes,
                                                       const Geometry_ptr& geometry,
                                                       const Spatial_reference_ptr& map_reference) {
    const Spatial_reference_ptr wanted = get_spatial_reference_for(attributes, map_reference);
    const Answer* answer = answer_for_(attributes);
    if (!answer)
        return nullptr;
    const Points points = geometry_converter_for_(map_reference ? map_reference : wanted)
                              .derive_control_points(geometry, wanted, answer->conversion_type);
    // An empty result becomes null here, since the stamp below needs a first vertex to write to.
    if (points.empty())
        return nullptr;
    return stamped_with_type(
        std::make_shared<Geometry::Multi_point>(points.data(), std::ssize(points)),
        answer->conversion_type);
}

} // namespace Vorl_runtimecore::Cim_rule_engine_plugin

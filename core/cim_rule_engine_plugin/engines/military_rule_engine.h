#pragma once

// A symbol identification code (SIC) has 15 characters. Counting from 1: the coding scheme, the
// standard identity, the dimension or category, the status, six for the function, and in 11 and 12
// the modifiers.

#include "core/cim_rule_engine/bounded_cache.h"
#include "core/cim_rule_engine_plugin/geometry/geometry_converter.h"

namespace Vorl_runtimecore::Cim_rule_engine_plugin {

using Cim_rule_engine::Texts;

// The attribute that holds the code, in any letter case.
inline constexpr char c_attribute_sic[] = "sic";

// The keys of what is drawn for an unknown code.
inline constexpr char c_json_id_default_point[] = "SUGPU-----";
inline constexpr char c_json_id_default_line[] = "GUGPGLB---";
inline constexpr char c_json_id_default_area[] = "GUGPGAG---";
inline constexpr char c_json_id_default_point_appendix_b[] = "GUGPGPP---";

class Appendix_rule_engine;

// The military rule engine reads the code from a symbol's attributes, and has the first of its
// appendix engines that accepts it answer. For one thread at a time.
//
// A code that is no text throws Conversion_failed_exception. The conversions throw
// Invalid_argument_exception where "_WKID" or "_WKT" name no spatial reference.
class Military_rule_engine : public Cim_rule_engine::Rule_engine {
public:
    Military_rule_engine();
    ~Military_rule_engine() override;

    // Names and label ids are empty without a code.
    Texts get_symbol_names(const Attribute_map& attributes) override;
    Texts symbol_attributes_to_label_ids(const Attribute_map& attributes) override;

    // Their results, unless a point, have the number of the conversion type as the three-component
    // texture of their first vertex. Without a `map_reference`, nothing is projected.
    Geometry_ptr
    get_derived_geometry_from_control_points(const Attribute_map& attributes,
                                             const Geometry_ptr& control_points,
                                             const Spatial_reference_ptr& map_reference) override;
    Geometry_ptr
    get_control_points_from_geometry(const Attribute_map& attributes, const Geometry_ptr& geometry,
                                     const Spatial_reference_ptr& map_reference) override;

    Geometry::Geometry_type get_geometry_type(const Attribute_map& attributes) override;

    // The first provider stays. The name of its file decides which standard holds; with another
    // name than a standard's, every code is unknown.
    void set_data_provider(const Cim_rule_engine::Dictionary_data_provider_ptr& provider) override;

private:
    // All that follows from one code.
    struct Answer {
        Texts keys{c_json_id_default_point};
        Texts label_ids;
        Geometry::Geometry_type geometry_type = Geometry::Geometry::GEOMETRY_POINT;
        std::string_view conversion_type = c_gct_point;
    };

    // Null without a code; good until the next call.
    const Answer* answer_for_(const Attribute_map& attributes);
    Answer work_out_(const std::string& sic);
    Appendix_rule_engine* select_engine_(const std::string& sic) const;
    Texts label_ids_of_(const std::string& key, Geometry::Geometry_type type) const;
    Geometry_converter& geometry_converter_for_(const Spatial_reference_ptr& map_reference);

    Cim_rule_engine::Dictionary_data_provider_ptr data_provider_;
    std::vector<std::unique_ptr<Appendix_rule_engine>> rule_engines_;
    Cim_rule_engine::Bounded_cache<Answer> answers_;
    std::vector<Geometry_converter> geometry_converters_; // the oldest first
};

// These two are registered for the dictionaries "mil2525c" and "app6b". They do not differ: the
// name of the dictionary's file tells them their standard.
class Mil2525c_rule_engine final : public Military_rule_engine {
public:
    static std::shared_ptr<Rule_engine> create() {
        return std::make_shared<Mil2525c_rule_engine>();
    }
};

class App6b_rule_engine final : public Military_rule_engine {
public:
    static std::shared_ptr<Rule_engine> create() { return std::make_shared<App6b_rule_engine>(); }
};

} // namespace Vorl_runtimecore::Cim_rule_engine_plugin

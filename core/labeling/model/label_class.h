#pragma once

#include "core/geometry/model/envelope_2d.h"
#include "core/labeling/expressions/label_expression.h"
#include "core/labeling/expressions/where_clause.h"
#include "core/labeling/model/feature_id.h"
#include "core/labeling/model/label_position.h"

#include <numbers>

namespace Vorl_runtimecore::Labeling {

class Label_symbol_interface;

// Whether a label may cover point features. Placement treats the last two alike.
enum class Overlap { allow, avoid, exclude };

constexpr double get_default_left_to_right_threshold_rad() {
    return -5 * (std::numbers::pi / 180);
}

// A label class says which features get labels, what these say, how they look and where they go.
//
// It has no lock: the engine works on copies, and knows a changed class again by its id. Scales are
// denominators, so the maximum scale is the smaller number; 0 is no limit.
class Label_class {
public:
    enum class Priority_level {
        priority_automatic, // points before lines before polygons
        priority_lowest,
        priority_low,
        priority_medium,
        priority_high,
        priority_highest,
        priority_custom,
    };

    // Whether a label is left out when one with the same text is shown. Placement treats the two
    // `remove_within` values alike: the other label must be of the same feature type.
    enum class Remove_duplicates {
        remove_duplicates_unset,
        keep_duplicates,
        remove_within_label_class,
        remove_within_feature_type,
        remove_all_duplicates,
    };

    enum class Stacking { stacking_unset, no_stacking, stack_text };

    enum class Label_deconfliction_type {
        deconfliction_none,              // labels may overlap
        deconfliction_in_place,          // one that would is hidden, or moves along its line
        deconfliction_with_alternatives, // one that would tries other positions first
    };

    using Symbol_pointer = std::shared_ptr<Label_symbol_interface>;

    // The result need not be valid.
    static std::shared_ptr<Label_class> create(Symbol_pointer symbol, std::string expression);

    // See `init_label_class_from_json`. Null unless the result is valid.
    static std::shared_ptr<Label_class> create(std::string_view json, const Symbol_pointer& symbol);

    // Null for null.
    static std::shared_ptr<Label_class> clone(const std::shared_ptr<const Label_class>& source);

    // Each of these takes a new id.
    Label_class() = default;
    Label_class(Symbol_pointer symbol, std::string expression);
    Label_class(Symbol_pointer symbol, std::string expression, std::string where_clause);

    // A copy has the same ids, a symbol of its own, and the defaults in place of what was unset.
    Label_class(const Label_class& other);

    // The same, but this class keeps its ids, and also its symbol if the other has none.
    Label_class& operator=(const Label_class& other);

    void from_JSON(std::string_view json, const Symbol_pointer& symbol);

    int get_id() const { return id_; }
    void set_id(int id) { id_ = id; }
    int get_data_source_id() const { return data_source_id_; }
    void set_data_source_id(int id) { data_source_id_ = id; }

    const Symbol_pointer& get_label_symbol() const { return symbol_; }
    void set_label_symbol(Symbol_pointer symbol) { symbol_ = std::move(symbol); }

    // All zeros without a symbol.
    Geometry::Envelope_2D measure_text(std::string_view text) const;

    const Label_expression& get_label_expression() const { return values_.expression; }
    void set_expression(std::string text) { values_.expression.set_expression(std::move(text)); }

    // Throws what `Label_expression::eval` throws.
    std::string evaluate_text_expression(const Attribute_map& attributes) const;

    const std::string& get_where_clause() const { return values_.where_text; }
    void set_where_clause(std::string text);
    bool is_where_clause_empty() const { return values_.where_text.empty(); }
    const Where_clause& get_where_clause_evaluator() const { return values_.where; }
    Where_clause::Parsing_status get_where_clause_status() const { return values_.where.status(); }

    // Classes with smaller numbers are placed first. Setting the level or the position works the
    // number out anew, even a custom one.
    int label_priority() const { return values_.priority; }
    void set_label_priority(int priority);
    Priority_level get_label_priority_level() const { return values_.priority_level; }
    void set_label_priority_level(Priority_level level);
    Label_position get_placement_position() const { return values_.position; }
    void set_placement_position(Label_position position);
    bool has_given_position() const { return values_.has_given_position; }

    // The same for a feature of that type. A place around a point, as every class has at first,
    // says nothing about lines and areas: names go along the one and into the other.
    Label_position placement_position_on(Label_feature_type type) const;
    int label_priority_on(Label_feature_type type) const;

    // The range in effect.
    double get_maxscale() const { return values_.effective.max_scale; }
    double get_minscale() const { return values_.effective.min_scale; }
    void set_scale_range(double max_scale, double min_scale);

    // Puts into effect what the range that was set shares with this one, a layer's. Earlier
    // constraints are forgotten.
    void constrain_scale_range(double max_scale, double min_scale);

    // For "unset", these two setters store the default for the position that the class has now.
    Remove_duplicates get_remove_duplicates() const { return values_.remove_duplicates; }
    void set_remove_duplicates(Remove_duplicates rule);
    Stacking get_stacking() const { return values_.stacking; }
    void set_stacking(Stacking stacking);

    // In bytes of UTF-8.
    int get_stack_after_num_chars() const { return values_.stack_after; }
    void set_stack_after_num_chars(int count) { values_.stack_after = count; }

    bool get_keep_upright() const { return values_.keep_upright; }
    void set_keep_upright(bool keep) { values_.keep_upright = keep; }

    // In radians, for `point_offset_angle`.
    double get_offset_angle() const { return values_.offset_angle; }
    void set_offset_angle(double angle) { values_.offset_angle = angle; }
    const std::string& get_offset_angle_attribute() const { return values_.angle_attribute; }
    void set_offset_angle_attribute(std::string name) { values_.angle_attribute = std::move(name); }

    bool use_coded_values() const { return values_.use_coded_values; }
    void set_use_coded_values(bool use) { values_.use_coded_values = use; }

    double get_vertical_threshold_rad() const { return values_.vertical_threshold; }
    void set_vertical_threshold_deg(double degrees);

    // The margin that one of these keeps from labels that are placed before it.
    int get_num_label_buffer_pixels() const { return values_.buffer_pixels; }
    void set_num_label_buffer_pixels(int pixels) { values_.buffer_pixels = pixels; }

    Label_deconfliction_type get_deconfliction_type() const { return values_.deconfliction; }
    void set_deconfliction_type(Label_deconfliction_type type) { values_.deconfliction = type; }
    Overlap get_overlap_point_features() const { return values_.overlap; }
    void set_overlap_point_features(Overlap overlap) { values_.overlap = overlap; }

    bool is_visible() const { return values_.visible; }
    void set_visibility(bool visible) { values_.visible = visible; }
    double get_opacity() const { return values_.opacity; }
    void set_opacity(double opacity) { values_.opacity = opacity; }

private:
    struct Scale_range {
        double max_scale = 0;
        double min_scale = 0;
    };

    // All that a copy takes over.
    struct Values {
        Label_expression expression;
        std::string where_text;
        Where_clause where;
        Label_position position = Label_position::point_above_right;
        Priority_level priority_level = Priority_level::priority_automatic;
        int priority = 12; // of that position and level
        Scale_range configured;
        Scale_range effective;
        Remove_duplicates remove_duplicates = Remove_duplicates::remove_duplicates_unset;
        Stacking stacking = Stacking::stacking_unset;
        int stack_after = 9;
        Label_deconfliction_type deconfliction = Label_deconfliction_type::deconfliction_in_place;
        Overlap overlap = Overlap::exclude;
        int buffer_pixels = 10;
        double offset_angle = 0;
        std::string angle_attribute;
        double vertical_threshold = get_default_left_to_right_threshold_rad();
        double opacity = 1;
        bool use_coded_values = false;
        bool visible = true;
        bool keep_upright = true;
        bool has_given_position = false;
    };

    static int next_id_();

    int id_ = next_id_();
    int data_source_id_ = c_data_source_id_uninitialized;
    Symbol_pointer symbol_;
    Values values_;
};

// Whether the class has an expression that could be parsed and a valid symbol.
bool is_valid(const Label_class& label_class);

// Applies the keys that the JSON object has; any other JSON, or none, changes nothing. `symbol`
// reads the "symbol" object and becomes the class's; if it is null that key is passed over. Throws
// the JSON parser's exceptions, with the keys before the fault applied.
void init_label_class_from_json(std::string_view json, const Label_class::Symbol_pointer& symbol,
                                Label_class& label_class);

int get_default_label_priority(Label_class::Priority_level level, Label_position position);
Label_class::Remove_duplicates get_default_remove_duplicates(const Label_class& label_class);
Label_class::Stacking get_default_stacking(const Label_class& label_class);

} // namespace Vorl_runtimecore::Labeling

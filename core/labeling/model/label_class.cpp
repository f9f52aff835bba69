/*
 * Keeps a label class's settings and the values derived from them in step: the priority number
 * follows the level and position, and the scale range in effect follows the configured one. JSON
 * input runs through a token loop that hands each key to a helper, which calls the same public
 * setters as other callers. Setters store derived values at once, so a default for stacking
 * depends on the position held at the time of the call. Copying goes through the assignment
 * operator, which replaces unset rules by their defaults.
 */
#include "core/labeling/model/label_class.h"

#include "core/common/json_parser.h"
#include "core/labeling/model/label_symbol_interface.h"

#include <atomic>

namespace Vorl_runtimecore::Labeling {

namespace {

// The parser stands on the key's value.
void apply_label_class_key(std::string_view key, Common::JSON_parser& parser,
                           const Label_class::Symbol_pointer& symbol, Label_class& target) {
    using Kind = Common::JSON_parser::JSON_token;
    const Kind kind = parser.current_token();
    const bool is_text = kind == Kind::value_string;
    const bool is_number =
        kind == Kind::value_double || kind == Kind::value_int32 || kind == Kind::value_int64;

    // A key whose value has the wrong kind matches no branch and leaves the class as it was;
    // "useCodedValues" and "where" are the exceptions, as they take any value.
    if (key == "labelPlacement" && is_text) {
        target.set_placement_position(get_label_position(parser.current_string_view()));
    } else if (key == "labelExpression" && is_text) {
        target.set_expression(parser.current_string());
    } else if (key == "useCodedValues") {
        target.set_use_coded_values(kind == Kind::value_true);
    } else if (key == "minScale" && is_number) {
        // Each key brings one bound, so the other is passed back in. On a new class, a "minScale"
        // of 50000 and a "maxScale" of 1000 give 1000 to 50000 in either order.
        target.set_scale_range(target.get_maxscale(), parser.current_double_value());
    } else if (key == "maxScale" && is_number) {
        target.set_scale_range(parser.current_double_value(), target.get_minscale());
    } else if (key == "where") {
        // A value that is not text, such as null, clears the clause.
        target.set_where_clause(is_text ? parser.current_string() : std::string());
    } else if (key == "symbol" && kind == Kind::start_object && symbol) {
        symbol->init_from_JSON(parser);
        target.set_label_symbol(symbol);
    }
}

} // namespace

int Label_class::next_id_() {
    // Atomic, so that classes made on different threads at once draw different numbers.
    static std::atomic<int> s_next_id{1};
    return s_next_id++;
}

std::shared_ptr<Label_class> Label_class::create(Symbol_pointer symbol, std::string expression) {
    return std::make_shared<Label_class>(std::move(symbol), std::move(expression));
}

std::shared_ptr<Label_class> Label_class::create(std::string_view json,
                                                 const Symbol_pointer& symbol) {
    auto label_class = std::make_shared<Label_class>();
    label_class->from_JSON(json, symbol);
    // A JSON text that brings no symbol object, or a null `symbol`, ends here in null, since the
    // new class starts without a symbol.
    return is_valid(*label_class) ? label_class : nullptr;
}

std::shared_ptr<Label_class> Label_class::clone(const std::shared_ptr<const Label_class>& source) {
    return source ? std::make_shared<Label_class>(*source) : nullptr;
}

Label_class::Label_class(Symbol_pointer symbol, std::string expression)
    : symbol_(std::move(symbol)) {
    set_expression(std::move(expression));
}

Label_class::Label_class(Symbol_pointer symbol, std::string expression, std::string where_clause)
    : Label_class(std::move(symbol), std::move(expression)) {
    set_where_clause(std::move(where_clause));
}

// Assignment leaves the ids alone, so they are copied here. Naming `id_` in this list also keeps
// its default initializer from drawing a new number.
Label_class::Label_class(const Label_class& other)
    : id_(other.id_), data_source_id_(other.data_source_id_) {
    *this = other;
}

Label_class& Label_class::operator=(const Label_class& other) {
    // Cloned, so that the two classes do not share one symbol object.
    if (other.symbol_)
        symbol_ = other.symbol_->clone();
    values_ = other.values_;
    if (is_where_clause_empty())
        set_where_clause({}); // the other may never have parsed one
    // The values must be in place before this, because the default for stacking is read from this
    // class's position. The result is stored: a copy that got `stack_text` at a point position
    // keeps it when it is later given a line position.
    set_remove_duplicates(values_.remove_duplicates);
    set_stacking(values_.stacking);
    return *this;
}

void Label_class::from_JSON(std::string_view json, const Symbol_pointer& symbol) {
    init_label_class_from_json(json, symbol, *this);
}

Geometry::Envelope_2D Label_class::measure_text(std::string_view text) const {
    return symbol_ ? symbol_->measure_text(text) : Geometry::Envelope_2D{0, 0, 0, 0};
}

std::string Label_class::evaluate_text_expression(const Attribute_map& attributes) const {
    return values_.expression.eval(attributes).value_as_string();
}

void Label_class::set_where_clause(std::string text) {
    values_.where_text = std::move(text);
    // Parses the member, since `text` has been moved from.
    values_.where.set_expression(values_.where_text);
}

void Label_class::set_label_priority(int priority) {
    // Marking the level as custom makes `label_priority_on` return this number for every feature
    // type.
    values_.priority_level = Priority_level::priority_custom;
    values_.priority = priority;
}

void Label_class::set_label_priority_level(Priority_level level) {
    values_.priority_level = level;
    values_.priority = get_default_label_priority(level, values_.position);
}

void Label_class::set_placement_position(Label_position position) {
    values_.position = position;
    values_.has_given_position = true;
    values_.priority = get_default_label_priority(values_.priority_level, position);
}

// With a point position, a line feature gets `line_above_along` and a polygon
// `polygon_always_horizontal`. A position that is not a point one is returned unchanged for all
// types.
Label_position Label_class::placement_position_on(Label_feature_type type) const {
    using enum Label_feature_type;
    const bool is_elsewhere = is_point(values_.position);
    return is_elsewhere && type == feature_line      ? Label_position::line_above_along
           : is_elsewhere && type == feature_polygon ? Label_position::polygon_always_horizontal
                                                     : values_.position;
}

int Label_class::label_priority_on(Label_feature_type type) const {
    // Only the automatic level depends on the position. A class at its initial settings gives 12
    // for points, 15 for lines and 18 for polygons.
    return values_.priority_level == Priority_level::priority_automatic
               ? get_default_label_priority(values_.priority_level, placement_position_on(type))
               : values_.priority;
}

void Label_class::set_scale_range(double max_scale, double min_scale) {
    // Setting both drops a constraint put on earlier, so a layer's range has to be applied again
    // after this.
    values_.effective = values_.configured = {max_scale, min_scale};
}

void Label_class::constrain_scale_range(double max_scale, double min_scale) {
    const Scale_range own = values_.configured;
    // Zero means no limit but is the smallest number, so it needs tests of its own here; for the
    // maximum scale, `std::max` already treats it rightly. An own range of 1000 to 50000 under a
    // layer's 2000 to 100000 gives 2000 to 50000. Ranges that do not meet leave a maximum above
    // the minimum.
    const bool limits_more = own.min_scale == 0 || (min_scale != 0 && min_scale < own.min_scale);
    values_.effective = {std::max(own.max_scale, max_scale),
                         limits_more ? min_scale : own.min_scale};
}

void Label_class::set_remove_duplicates(Remove_duplicates rule) {
    const bool unset = rule == Remove_duplicates::remove_duplicates_unset;
    values_.remove_duplicates = unset ? get_default_remove_duplicates(*this) : rule;
}

void Label_class::set_stacking(Stacking stacking) {
    const bool unset = stacking == Stacking::stacking_unset;
    values_.stacking = unset ? get_default_stacking(*this) : stacking;
}

void Label_class::set_vertical_threshold_deg(double degrees) {
    // The field holds radians: -5 degrees become about -0.087.
    values_.vertical_threshold = degrees * (std::numbers::pi / 180);
}

bool is_valid(const Label_class& label_class) {
    const auto& symbol = label_class.get_label_symbol();
    return !label_class.get_label_expression().empty() && symbol && symbol->is_valid();
}

void init_label_class_from_json(std::string_view json, const Label_class::Symbol_pointer& symbol,
                                Label_class& label_class) {
    using Kind = Common::JSON_parser::JSON_token;
    if (json.empty())
        return;
    auto parser = Common::JSON_parser::borrowing(json);
    if (parser.next_token() != Kind::start_object)
        return;
    while (parser.next_token() == Kind::field_name) {
        // Taken as a string of its own, because the parser moves on to the value before the key is
        // compared.
        const std::string key = parser.current_string();
        parser.next_token();
        apply_label_class_key(key, parser, symbol, label_class);
        // Passes over an object or array that no branch has read, so that its inner keys are not
        // taken for the class's own.
        parser.skip_children();
    }
}

int get_default_label_priority(Label_class::Priority_level level, Label_position position) {
    using enum Label_class::Priority_level;
    switch (level) {
    case priority_automatic:
        return is_point(position) ? 12 : is_line(position) ? 15 : 18;
    case priority_lowest:
        return 100;
    case priority_low:
        return 25;
    case priority_high:
        return 5;
    case priority_highest:
        return 0;
    // Medium and custom levels both end here.
    default:
        return 15;
    }
}

Label_class::Remove_duplicates get_default_remove_duplicates(const Label_class&) {
    return Label_class::Remove_duplicates::keep_duplicates;
}

Label_class::Stacking get_default_stacking(const Label_class& label_class) {
    using enum Label_class::Stacking;
    return is_line(label_class.get_placement_position()) ? no_stacking : stack_text;
}

} // namespace Vorl_runtimecore::Labeling

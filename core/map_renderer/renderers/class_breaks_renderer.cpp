/*
 * Picks a symbol for a graphic or a cursor row by the range that one number falls into, and reads
 * and writes these ranges as JSON. Both get_symbol() overloads fetch the value and its divisor as
 * optional numbers; symbol_for_() then normalizes the value, walks the sorted ranges and falls
 * back to the default symbol. The walk relies on the order made by set_class_break_infos() and on
 * tolerance_, which has to be computed anew whenever min_value_ or breaks_ changes. NaN stands for
 * a bound or total that is not set.
 */
#include "core/map_renderer/renderers/class_breaks_renderer.h"

#include "core/common/ascii.h"
#include "core/map_renderer/renderers/row_attributes.h"
#include "core/map_renderer/symbols/rest_json.h"
#include "core/map_renderer/symbols/symbol_2d.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

// From `by_field` on.
constexpr std::string_view normalization_names[] = {"vorlNormalizeByField", "vorlNormalizeByLog",
                                                    "vorlNormalizeByPercentOfTotal"};
constexpr const char* unknown_normalization = "Invalid JSON. normalization type unknown";

Class_break_info read_class_break(Common::JSON_parser& parser) {
    Class_break_info info;
    Rest_json::read_members(parser, [&](std::string_view name) {
        if (name == "classMinValue")
            info.min_value = parser.current_double_value();
        else if (name == "classMaxValue")
            info.max_value = parser.current_double_value();
        else if (name == "label")
            info.label = parser.current_string();
        else if (name == "description")
            info.description = parser.current_string();
        else if (name == "symbol")
            info.symbol = Symbol_2D::create(parser);
    });
    return info;
}

void write_class_break(Common::JSON_string_writer& json, const Class_break_info& info) {
    json.start_object();
    Rest_json::write_number(json, "classMinValue", info.min_value);
    Rest_json::write_number(json, "classMaxValue", info.max_value);
    Rest_json::write_text(json, "label", info.label);
    Rest_json::write_text(json, "description", info.description);
    Rest_json::write_nested(json, "symbol", info.symbol);
    json.end_object();
}

} // namespace

Renderer_ptr Class_breaks_renderer::clone() const {
    // This copies the pointers in breaks_, not the symbols. Without the loop below, a change to a
    // symbol of the clone would show in this renderer too.
    auto copy = std::make_shared<Class_breaks_renderer>(*this);
    for (Class_break_info& info : copy->breaks_)
        info.symbol = clone_of(info.symbol);
    return copy;
}

void Class_breaks_renderer::set_min_value(double value) {
    min_value_ = value;
    update_tolerance_();
}

void Class_breaks_renderer::set_class_break_infos(std::vector<Class_break_info> infos) {
    // A plain < is no valid order for sorting once NaN is among the values, so this puts NaN
    // behind the numbers.
    const auto is_below = [](double a, double b) {
        return a < b || (std::isnan(b) && !std::isnan(a));
    };
    // Being stable, the sort leaves ranges with equal maximums in the order given, so the first of
    // them survives the next step. Maximums of 50, 25, NaN and 25 become 25, 50 and NaN. Several
    // NaN would all stay, as NaN equals nothing.
    std::ranges::stable_sort(infos, is_below, &Class_break_info::max_value);
    const auto repeated = std::ranges::unique(infos, {}, &Class_break_info::max_value);
    infos.erase(repeated.begin(), repeated.end());
    breaks_ = std::move(infos);
    update_tolerance_();
}

// Takes the smallest positive gap between neighbouring maximums, counted from min_value_, times
// 1e-7. With a minimum of 0 and maximums of 10 and 30 the gaps are 10 and 20, so the tolerance is
// 1e-6. A NaN bound yields a NaN gap, which fails the test for > 0 and is passed over.
void Class_breaks_renderer::update_tolerance_() {
    double narrowest = Geometry::positive_infinity;
    double lower = min_value_;
    for (const Class_break_info& info : breaks_) {
        if (const double gap = info.max_value - lower; gap > 0)
            narrowest = std::min(narrowest, gap);
        lower = info.max_value;
    }
    tolerance_ = (std::isfinite(narrowest) ? narrowest : 1) * 1e-7;
}

// By field, 30 with a divisor of 120 gives 0.25; by logarithm, 1000 gives 3; by percentage, 30 of
// a total of 120 gives 25.
double Class_breaks_renderer::normalized_(double value, double divisor) const {
    const double total = normalization_total_;
    switch (normalization_type_) {
    case Normalization_type::by_field:
        return divisor != 0 ? value / divisor : value;
    case Normalization_type::by_log:
        return value > 0 ? std::log10(value) : value;
    case Normalization_type::by_percent_of_total:
        return total != 0 && !std::isnan(total) ? value / total * 100 : value;
    default:
        return value;
    }
}

const Symbol_ptr& Class_breaks_renderer::symbol_for_(double value) const {
    if (value < min_value_)
        return default_symbol();
    // The walk below excludes the lower end of a range, so the very beginning gets a test of its
    // own. It is min_value_ or, without one, the first range's own minimum. The check for empty
    // keeps front() from being called on no ranges.
    const bool has_min_value = !std::isnan(min_value_) || breaks_.empty();
    const double begin = has_min_value ? min_value_ : breaks_.front().min_value;
    if (!breaks_.empty() && std::abs(value - begin) < tolerance_)
        return breaks_.front().symbol;
    double previous_end = min_value_;
    for (const Class_break_info& info : breaks_) {
        // With a minimum of 0 and maximums of 10 and 30, the value 10 belongs to the first range
        // and 10.5 to the second. 10.0000005 still goes to the first, as it lies within the
        // tolerance of 1e-6 and the lower range is tried first.
        const double lower = std::isnan(info.min_value) ? previous_end : info.min_value;
        if ((value > lower && value <= info.max_value) ||
            std::abs(value - info.max_value) < tolerance_)
            return info.symbol;
        previous_end = info.max_value;
    }
    // People also write ranges with gaps between them, such as 0 to 25 and 26 to 50.
    for (const Class_break_info& info : breaks_)
        if (std::abs(value - info.min_value) < tolerance_)
            return info.symbol;
    // With those two ranges, 26 is caught by the loop above while 25.5 ends here. So does NaN, for
    // which the comparisons are false.
    return default_symbol();
}

const Symbol_ptr& Class_breaks_renderer::symbol_for_(std::optional<double> value,
                                                     std::optional<double> divisor) const {
    const bool lacks_divisor = !divisor && normalization_type_ == Normalization_type::by_field;
    if (!value || lacks_divisor)
        return default_symbol();
    return symbol_for_(normalized_(*value, divisor.value_or(0)));
}

Symbol_ptr Class_breaks_renderer::get_symbol(const Graphic_base_ptr& graphic) const {
    if (!graphic)
        return nullptr;
    // Without a normalization field the divisor is 0 rather than missing. Then normalized_()
    // leaves the value as it is, and the graphic is not sent to the default symbol.
    const std::optional<double> divisor =
        normalization_field_.empty() ? 0 : graphic->get_number(normalization_field_);
    return symbol_for_(graphic->get_number(attribute_field_), divisor);
}

const Symbol_ptr& Class_breaks_renderer::get_symbol(const Geodatabase::Cursor& cursor,
                                                    const Field_names& fields) const {
    const auto has = [&](const std::string& name) {
        return fields.contains(Common::Ascii::to_lower(name));
    };
    const bool has_divisor = !normalization_field_.empty();
    if (!has(attribute_field_) || (has_divisor && !has(normalization_field_)))
        return default_symbol();
    const std::optional<double> divisor =
        has_divisor ? number_of_field(cursor, normalization_field_) : 0;
    return symbol_for_(number_of_field(cursor, attribute_field_), divisor);
}

void Class_breaks_renderer::query_required_fields(std::vector<std::string>& names) const {
    names.push_back(attribute_field_);
    // Asked for whatever the normalization type, since get_symbol() gives the default symbol to
    // rows that lack a named normalization field.
    if (!normalization_field_.empty())
        names.push_back(normalization_field_);
    Renderer::query_required_fields(names);
}

void Class_breaks_renderer::get_symbols_(std::vector<Symbol_ptr>& symbols) const {
    for (const Class_break_info& info : breaks_)
        if (info.symbol)
            symbols.push_back(info.symbol);
    if (default_symbol())
        symbols.push_back(default_symbol());
}

std::string Class_breaks_renderer::to_JSON() const {
    auto json = Rest_json::begin_object("classBreaks");
    Rest_json::write_text(json, "field", attribute_field_);
    Rest_json::write_text(json, "classificationMethod", classification_method_);
    // The table of names starts at by_field, hence the - 1: by_log is 2 and finds its name at
    // index 1. read_JSON_() adds the 1 again. The type none has no name and is left out.
    if (normalization_type_ != Normalization_type::none)
        Rest_json::write_literal(json, "normalizationType", normalization_names,
                                 int(normalization_type_) - 1, unknown_normalization);
    if (normalization_type_ == Normalization_type::by_field)
        Rest_json::write_text(json, "normalizationField", normalization_field_);
    if (normalization_type_ == Normalization_type::by_percent_of_total)
        Rest_json::write_number(json, "normalizationTotal", normalization_total_);
    Rest_json::write_text(json, "defaultLabel", default_label_);
    Rest_json::write_nested(json, "defaultSymbol", default_symbol());
    Rest_json::write_nested(json, "backgroundFillSymbol", background_fill_symbol());
    Rest_json::write_number(json, "minValue", min_value_);
    write_rotation_(json);
    if (!breaks_.empty()) {
        json.add_field_name("classBreakInfos");
        json.start_array();
        for (const Class_break_info& info : breaks_)
            write_class_break(json, info);
        json.end_array();
    }
    return Rest_json::end_object(json);
}

// The ranges are dropped first, so JSON without classBreakInfos leaves none. Field names, labels
// and symbols keep their values if the JSON does not name them.
void Class_breaks_renderer::read_JSON_(Common::JSON_parser& parser) {
    set_class_break_infos({});
    kept_ = {};
    Rest_json::read_members(parser, [&](std::string_view name) {
        if (name == "field") {
            attribute_field_ = parser.current_string();
        } else if (name == "classificationMethod") {
            classification_method_ = parser.current_string();
        } else if (name == "normalizationField") {
            normalization_field_ = parser.current_string();
        } else if (name == "defaultLabel") {
            default_label_ = parser.current_string();
        } else if (name == "minValue") {
            set_min_value(parser.current_double_value());
        } else if (name == "normalizationTotal") {
            normalization_total_ = parser.current_double_value();
        } else if (name == "normalizationType") {
            normalization_type_ = Normalization_type(
                Rest_json::read_literal(parser, normalization_names, unknown_normalization) + 1);
        } else if (name == "defaultSymbol") {
            set_default_symbol(Symbol_2D::create(parser));
        } else if (name == "backgroundFillSymbol") {
            set_background_fill_symbol(Symbol_2D::create(parser));
        } else if (name == "classBreakInfos") {
            // Gathered first and set in one go, so that the sorting is done once. An element that
            // kept_ has no room for is not read as a range.
            std::vector<Class_break_info> infos;
            Rest_json::read_elements(parser, [&] {
                if (kept_.fits_beside(infos.size()))
                    infos.push_back(read_class_break(parser));
            });
            set_class_break_infos(std::move(infos));
        } else {
            read_rotation_(name, parser);
        }
    });
    // Comes last because members may stand in any order, and the field and the number of ranges
    // are settled only now. That number is taken after repeated maximums are gone.
    kept_.report_lack(attribute_field_, breaks_.size());
}

} // namespace Vorl_runtimecore::Map_renderer

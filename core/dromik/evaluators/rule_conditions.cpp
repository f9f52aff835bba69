/*
 * Turns the text of a style rule's condition into a callable that is tested against a pair of
 * records or a recognition result. A call such as checkRange is split into tokens, its function is
 * looked up in a table, and that function's creator reads the arguments and binds the evaluators
 * they name. Arguments are parsed once, at creation, so evaluation just reads records and
 * compares. An evaluator, key or function that can't be found gives an empty Condition, while an
 * unknown enumerator name throws std::runtime_error. The conditions keep plain pointers to the
 * evaluators, which must therefore outlive them.
 */
#include "core/dromik/evaluators/rule_conditions.h"

#include "core/common/string_utils.h"
#include "core/dromik/evaluators/evaluator_observer.h"
#include "core/dromik/evaluators/recognition_result.h"
#include "core/dromik/styles/directions_rule_tokenizer.h"
#include "core/dromik/styles/enums_converter.h"

namespace Vorl_runtimecore::Dromik {
namespace {

using Condition = Directions_rule::Condition;
using Rule_context = Directions_rule::Context;

// References may hold null entries, which are skipped. The first evaluator with the name wins, and
// null means that none has it.
Recognition_data::Evaluator_reference find_bound(const Directions_rule::References& references,
                                                 std::string_view name) {
    const auto found = std::ranges::find_if(references, [&](const Evaluator_base* evaluator) {
        return evaluator && evaluator->get_name() == name;
    });
    return found == references.end() ? nullptr : *found;
}

// A Rule_call is a function call that is being read.
struct Rule_call {
    // Beyond the last argument, that is read again.
    std::string next() {
        tokens.go_next();
        return tokens.get_token_data();
    }
    const Evaluator_base* find(std::string_view name) const { return find_bound(references, name); }

    // Reading moves this forward, so the order of the calls to next() in a creator is the order of
    // the arguments in the rule.
    Directions_rule_tokenizer::Function_tokenizer tokens;
    const Directions_rule::References& references;
};

// A name that the converter doesn't know throws while the rule is being read, with the name
// appended to the complaint.
template <class Enum>
Enum parse_rule_enum(const std::string& name, const char* complaint) {
    Enum value{};
    if (!Enums_converter::convert(name, value))
        throw std::runtime_error(complaint + name);
    return value;
}

// Each of the accessors reads a record's value, and a value to compare it with from a rule.

struct Access_integer {
    static std::int32_t parse(const std::string& text) {
        std::int32_t value = 0;
        Common::String_utils::str_to_int32(text, value);
        return value;
    }
    std::int32_t operator()(int record) const { return source->at_edge<std::int32_t>(record); }

    const Evaluator_base* source;
};

// A rule gives the class by name, yet both sides are compared as unsigned numbers, so a range
// follows the numeric order of the enumerators.
struct Access_road_class {
    static std::uint32_t parse(const std::string& text) {
        return std::uint32_t(parse_rule_enum<Road_class>(text, "Unknown road class: "));
    }
    std::uint32_t operator()(int record) const { return source->at_edge<std::int32_t>(record); }

    const Evaluator_base* source;
};

// Rules see only whole numbers.
struct Access_double {
    static double parse(const std::string& text) {
        double value = 0;
        Common::String_utils::str_to_double(text, value);
        return value;
    }
    double operator()(int record) const {
        // Truncation goes towards zero: 12.9 reads as 12 and -0.5 equals 0. The rule's own value
        // isn't truncated here, so a range from 0.5 to 1.5 accepts 1.9, which reads as 1.
        const double value = std::trunc(source->at_edge<double>(record));
        // NaN fails both comparisons, so it becomes INT32_MIN just as values out of range do. It
        // can then be compared like a number.
        return value >= INT32_MIN && value <= INT32_MAX ? value : INT32_MIN;
    }

    const Evaluator_base* source;
};

struct Access_string {
    // A rule writes eNull to match a record whose text is empty.
    static std::string parse(const std::string& text) { return text == "eNull" ? "" : text; }
    explicit Access_string(const Evaluator_base* evaluator) : source(evaluator) {}

    // Two of its texts can be compared, and no more.
    std::string_view operator()(int record) const {
        if (const std::string* kept = source->find_edge_text(record))
            return *kept;
        // The index flips between 0 and 1, so a second text leaves the first view intact. A third
        // overwrites the buffer behind the first.
        std::string& copy = copies[last_copy ^= 1];
        copy.clear();
        source->get_edge_info(record, copy);
        return copy;
    }

    const Evaluator_base* source;
    // Mutable because conditions read through a const operator. Evaluation can write here, so
    // calls on the same condition must not overlap.
    mutable std::string copies[2];
    mutable int last_copy = 0;
};

// Reads the name of an evaluator, and calls `create` with the accessor for its type.
template <class Create>
Condition with_accessor(Rule_call& call, Create create) {
    // The name has to be taken before `create` runs, since `create` reads the arguments that
    // follow it.
    const Evaluator_base* source = call.find(call.next());
    if (!source)
        return {};
    switch (source->get_value_type()) {
    case Value_type::int32:
        return create(Access_integer{source});
    case Value_type::float64:
        return create(Access_double{source});
    case Value_type::string:
        return create(Access_string{source});
    // A null value type stands for a road class here, so the rule's values are then parsed as
    // enumerator names rather than numbers.
    case Value_type::null:
        return create(Access_road_class{source});
    default:
        return {};
    }
}

Condition create_check_value(Rule_call& call) {
    return with_accessor(call, [&](auto at) -> Condition {
        return [at, value = at.parse(call.next())](const Rule_context& context) {
            return at(context.to_record) == value;
        };
    });
}

Condition create_check_range(Rule_call& call) {
    return with_accessor(call, [&](auto at) -> Condition {
        // Read in a statement of its own so that the lower limit is surely taken before the upper
        // one. Both limits are inclusive, and if just one is given, next() repeats it: a lone 5
        // accepts exactly 5.
        const auto low = at.parse(call.next());
        return [at, low, high = at.parse(call.next())](const Rule_context& context) {
            const auto value = at(context.to_record);
            return low <= value && value <= high;
        };
    });
}

Condition create_changed(Rule_call& call) {
    return with_accessor(call, [](auto at) -> Condition {
        return [at](const Rule_context& context) {
            // Both texts are alive at once here, which is why Access_string needs two buffers.
            return at(context.from_record) != at(context.to_record);
        };
    });
}

Condition create_changed_from(Rule_call& call) {
    return with_accessor(call, [&](auto at) -> Condition {
        return [at, value = at.parse(call.next())](const Rule_context& context) {
            // Leaving the value is what counts: for 2, going from 2 to 3 holds, but 2 to 2 and 3
            // to 2 don't.
            return at(context.from_record) == value && at(context.to_record) != value;
        };
    });
}

Condition create_changed_to(Rule_call& call) {
    return with_accessor(call, [&](auto at) -> Condition {
        return [at, value = at.parse(call.next())](const Rule_context& context) {
            return at(context.to_record) == value && at(context.from_record) != value;
        };
    });
}

Condition create_check_fact(Rule_call& call) {
    const Evaluator_base* fact = call.find(call.next());
    if (!fact)
        return {};
    return [fact](const Rule_context& context) {
        // Asks about the step from the first record to the one right after it, wherever the
        // context ends. For a context from 4 to 7 this asks about 4 and 5, whereas
        // create_fact_condition asks about 4 and 7.
        return fact->get_fact(context.from_record, context.from_record + 1);
    };
}

// Holds for a result that has the datum, with these bits set.
Condition has_extra_bits(Extra_data_type type, std::int32_t bits) {
    return [type, bits](const Rule_context& context) {
        if (!context.recognition_result)
            return false;
        const std::optional<std::int32_t> value = context.recognition_result->get_extra(type);
        // All the wanted bits must be set: for 6, a datum of 7 passes and one of 2 doesn't. With
        // bits of 0 the test passes for whatever 32-bit integer is stored, so it merely asks
        // whether the datum is there.
        return value && (*value & bits) == bits;
    };
}

Condition create_check_key(Rule_call& call) {
    const std::string key = call.next();
    if (key == "keyStopInfo") {
        const auto type = parse_rule_enum<Stop_type>(call.next(), "Unknown stop type: ");
        return has_extra_bits(Extra_data_type::stop_type, std::int32_t(type));
    }
    if (key == "keyDepartment") {
        const auto type =
            parse_rule_enum<Department_type>(call.next(), "Unknown department type: ");
        return has_extra_bits(Extra_data_type::department_type, std::int32_t(type));
    }
    // Presence is enough for this key and the next, as record 0 is a valid value too.
    if (key == "keyLastRoad")
        return has_extra_bits(Extra_data_type::last_road, 0);
    if (key == "keyDestination")
        return has_extra_bits(Extra_data_type::destination_record, 0);
    return {};
}

// Check_turn_angle tests the whole change of direction between two records, and again over one
// more road at each end, since the roads at a roundabout bend towards it.
struct Check_turn_angle {
    bool operator()(const Rule_context& context) const {
        std::int32_t count = 0;
        records->get_table_info(count);
        const int from = context.from_record;
        const int to = context.to_record;
        double angle = 0;
        // From 4 to 6 this adds the turn into 5, the curve of 5 and the turn into 6. The sum stays
        // 0 if both records are the same or `to` lies past the last record.
        for (int i = from + 1; i <= to && to < count; ++i)
            angle += turn->at_edge<double>(i) + (i < to ? curve->at_edge<double>(i) : 0);
        if (!contains(angle))
            return false;
        // The wider test needs a record at to + 2, otherwise the first result stands. With 10
        // records it is made for a `to` of 7 but not of 8.
        return to + 2 >= count ||
               contains(angle + turn->at_edge<double>(from) + curve->at_edge<double>(from) +
                        turn->at_edge<double>(to + 1));
    }

    bool contains(double angle) const {
        // The sum is normalized but the limits aren't, so a rule must give them within the range
        // that normalize_angle returns. If low exceeds high, no angle fits.
        return normalize_angle(angle) >= low && normalize_angle(angle) <= high;
    }

    const Evaluator_base* turn;
    const Evaluator_base* curve;
    const Evaluator_base* records;
    double low = 0;
    double high = 0;
};

Condition create_check_turn_angle(Rule_call& call) {
    // These evaluators are found by fixed names and must be among the rule's references. The rule
    // itself passes just the two limits.
    Check_turn_angle check{call.find(Recognition_data::s_turn_angle_evaluator),
                           call.find(Recognition_data::s_curve_angle_evaluator),
                           call.find(Recognition_data::s_records_count_evaluator)};
    if (!check.turn || !check.curve || !check.records)
        return {};
    check.low = Access_double::parse(call.next());
    check.high = Access_double::parse(call.next());
    return check;
}

Condition create_check_source(Rule_call& call) {
    const Evaluator_base* classes = call.find(Recognition_data::s_road_class_evaluator);
    if (!classes)
        return {};
    // Checked directly, because next() would hide a missing argument by returning the previous
    // token, here the function's name.
    if (!call.tokens.go_next())
        throw std::runtime_error("Function 'checkSource' requires parameters.");
    const std::string name = call.tokens.get_token_data();
    Source_type wanted{};
    if (!Enums_converter::convert(name, wanted))
        throw std::runtime_error("Function 'checkSource' cannot recognize parameter '" + name +
                                 "'.");
    return [classes, wanted](const Rule_context& context) {
        const auto road_class = Road_class(classes->at_edge<std::int32_t>(context.to_record));
        return Recognition_data::get_source_type(road_class) == wanted;
    };
}

// Names are matched whole and with case. A creator is called with the function's name already
// consumed, so its first next() yields the first argument.
constexpr std::pair<std::string_view, Condition (*)(Rule_call&)> c_rule_functions[] = {
    {"changed", create_changed},          {"changedTo", create_changed_to},
    {"changedFrom", create_changed_from}, {"checkKey", create_check_key},
    {"checkRange", create_check_range},   {"checkValue", create_check_value},
    {"checkFact", create_check_fact},     {"checkTurnAngle", create_check_turn_angle},
    {"checkSource", create_check_source}};

} // namespace

// For a rule that names a fact without a call. The fact is asked about both ends of the context.
Condition create_fact_condition(std::string_view name,
                                const Directions_rule::References& references) {
    const Evaluator_base* fact = find_bound(references, name);
    if (!fact)
        return {};
    return [fact](const Rule_context& context) {
        return fact->get_fact(context.from_record, context.to_record);
    };
}

Condition create_function_condition(std::string_view text,
                                    const Directions_rule::References& references) {
    // `references` is used while the rule is read and not kept by the conditions, which copy the
    // evaluator pointers they need.
    Rule_call call{Directions_rule_tokenizer::Function_tokenizer(text), references};
    const std::string function = call.next();
    for (const auto& [name, create] : c_rule_functions) {
        if (name == function)
            return create(call);
    }
    return {};
}

} // namespace Vorl_runtimecore::Dromik

/*
 * Computes the attribute values that the network index does not store, either as a function of two
 * operands or as travel times from historical traffic. On construction,
 * Transportation_network_evaluators picks an assignment for each attribute, source and direction,
 * makes one evaluator for each assignment picked, and enters it in the caches by which elements
 * find it. A null entry means that the value is stored in the index. Evaluators keep references to
 * the view and the index, which must outlive them, and read other attributes through these. Some
 * also keep scratch state in mutable members without a lock, so one set of evaluators must not
 * serve two threads at once.
 */
#include "core/geodatabase/network/transportation_network_evaluators.h"

#include "core/common/string_utils.h"
#include "core/geodatabase/base/exceptions.h"
#include "core/geodatabase/network/element_ids.h"
#include "core/geodatabase/network/transportation_network.h"

#include <optional>

namespace Vorl_runtimecore::Geodatabase {
namespace {

using Common::Date_time;
using Memory_mapped_network_index::Network_index;
using Network_assignment = Transportation_network_definition::Assignment;

void require_sound_assignment(bool condition, const char* operation) {
    if (!condition)
        throw Transportation_network_corrupt_exception(operation, this_library);
}

// The last of that key, or null.
const Network_assignment::Property* find_property(const Network_assignment& assignment,
                                                  std::string_view key) {
    const auto& all = assignment.properties;
    const auto found =
        std::ranges::find(all.rbegin(), all.rend(), key, &Network_assignment::Property::key);
    return found == all.rend() ? nullptr : &*found;
}

// A Function_evaluator compares or combines another attribute's value, or a constant, with a
// parameter or a constant.
class Function_evaluator final : public Transportation_network_evaluator {
public:
    // The second operand and the operator are required, while without a first operand its constant
    // stays -1. A property of type "string" names an attribute or a parameter; one of any other
    // type is itself the constant.
    Function_evaluator(const Transportation_network_definition::Attribute& attribute,
                       const Network_assignment& assignment,
                       const Transportation_network_view& view)
        : view_(view), element_type_(assignment.element_type),
          is_restriction_(attribute.usage_type == Attribute_type::restriction) {
        const auto* first = find_property(assignment, "Arg1AttributeNameOrConstantValue");
        const auto* second = find_property(assignment, "Arg2ParameterNameOrConstantValue");
        const auto* sign = find_property(assignment, "Operator");
        require_(second && sign);
        function_ = find_function_(sign->value_text);

        if (first && first->value_type == "string") {
            operand_attribute_ = view.get_definition().find_attribute(first->value_text);
            require_(operand_attribute_ >= 0);
        } else if (first) {
            first_constant_ = read_constant_(*first);
        }
        if (second->value_type == "string") {
            const auto* parameter = attribute.find_parameter(second->value_text);
            // A parameter without a default is refused, since its value would otherwise silently
            // read as 0.
            require_(parameter && parameter->value.get_type() != Attribute_value_type::none);
            parameter_name_ = parameter->name;
            second_operand_ = parameter->value.as_double();
        } else {
            second_operand_ = read_constant_(*second);
        }
    }

    // The operand is read without a time, so the result does not depend on one, even if the
    // operand's own evaluator is time-aware.
    bool is_time_aware() const override { return false; }

    // As an example, a restriction with the operator "<" compares a height limit of 4.0 with a
    // vehicle height of 4.2 and gives true, so the element is restricted. A limit of 0 would pass
    // the same comparison and close every road without a limit, hence the early exit for 0. For
    // other usages 0 is an ordinary operand.
    Attribute_value get_value(std::int64_t eid) const override {
        const double first = operand_attribute_ < 0 ? first_constant_ : get_operand_(eid);
        // An element without a limit, such as a height, has a limit of 0.
        if (is_restriction_ && first == 0)
            return Attribute_value(false);
        return function_(first, second_operand_);
    }

    void set_parameter_value(const std::string& name, const Attribute_value& value) override {
        // When the second operand is a constant, the optional is empty and equals no name, so the
        // constant cannot be overwritten.
        if (parameter_name_ == name)
            second_operand_ = value.as_double();
    }

private:
    using Function = Attribute_value (*)(double, double);

    static void require_(bool condition) {
        require_sound_assignment(condition, "Function_evaluator::Function_evaluator");
    }

    template <class Operator>
    static Attribute_value apply_(double a, double b) {
        // The operator's result type picks the constructor: comparisons give a boolean value,
        // products and quotients a float64. Transportation_network_evaluator::get_value for a
        // range relies on this, because it scales numbers but not booleans.
        return Attribute_value(Operator()(a, b));
    }

    static Function find_function_(std::string_view sign) {
        const std::map<std::string_view, Function> functions = {
            {"<", apply_<std::less<>>},       {"<=", apply_<std::less_equal<>>},
            {">", apply_<std::greater<>>},    {">=", apply_<std::greater_equal<>>},
            {"==", apply_<std::equal_to<>>},  {"!=", apply_<std::not_equal_to<>>},
            {"*", apply_<std::multiplies<>>}, {"/", apply_<std::divides<>>}};
        // Checked before `at`, so that an unknown sign is reported as a corrupt network and not as
        // std::out_of_range.
        require_(functions.contains(sign));
        return functions.at(sign);
    }

    static double read_constant_(const Network_assignment::Property& property) {
        // Exactly "true" counts as 1; any other text, "True" included, is 0.
        if (property.value_type == "boolean")
            return property.value_text == "true";
        double value = 0;
        Common::String_utils::str_to_double(property.value_text, value);
        return value;
    }

    // The view may answer with another Function_evaluator, whose operand may in turn be this
    // attribute. The flag turns such a circle into an exception instead of endless recursion.
    double get_operand_(std::int64_t eid) const {
        constexpr const char* operation = "Function_evaluator::get_value";
        require_sound_assignment(!evaluating_, operation); // the operand leads back here
        evaluating_ = true;
        // The destructor clears the flag when the read throws as well; otherwise one failure would
        // make every later call look like a circle.
        const struct Reset {
            bool& flag;
            ~Reset() { flag = false; }
        } reset{evaluating_};
        return view_.get_attribute_value(element_type_, eid, operand_attribute_).as_double();
    }

    const Transportation_network_view& view_;
    Element_type element_type_;
    bool is_restriction_;
    Function function_ = nullptr;
    std::int32_t operand_attribute_ = -1;
    double first_constant_ = -1;
    std::optional<std::string> parameter_name_;
    double second_operand_ = -1;
    mutable bool evaluating_ = false;
};

// A Traffic_edge_evaluator computes travel times from historical traffic profiles. Where there is
// no profile a weekday or weekend attribute stands in, and without a time a third one.
class Traffic_edge_evaluator final : public Transportation_network_evaluator {
public:
    Traffic_edge_evaluator(const Network_assignment& assignment,
                           const Transportation_network_view& view, const Network_index& index)
        : view_(view), index_(index), evaluated_(find_(assignment.attribute_name)),
          weekday_(find_(assignment, "WeekdayFallbackAttributeName")),
          weekend_(find_(assignment, "WeekendFallbackAttributeName")),
          time_neutral_(find_(assignment, "TimeNeutralAttributeName")) {}

    bool is_time_aware() const override { return true; }

    Attribute_value get_value(std::int64_t edge) const override {
        // The stored value is in the units of the time-neutral attribute and the result must be in
        // those of the evaluated one. With minutes and hours the factor is 60 / 3600, so 30
        // minutes become 0.5 hours. A negative value stays negative.
        const double factor = time_neutral_.get_seconds() / evaluated_.get_seconds();
        return Attribute_value(read_(time_neutral_, Network_ids::split_edge(edge)) * factor);
    }

    Attribute_value get_value_at_time(std::int64_t edge, Date_time time,
                                      Time_usage usage) const override {
        return get_value_at_time(Edge_range{edge, 0, 1}, time, usage);
    }

    Attribute_value get_value_at_time(const Edge_range& range, Date_time time,
                                      Time_usage usage) const override {
        // Profiles, weekdays and slices all go by local time, so the conversion comes first. It is
        // made once, for the edge as a whole, and the walks below stay in that local time.
        time = view_.convert_utc_time_to_local_time(Element_type::edge, range.eid, time);
        const double seconds = view_.get_edge_is_hyperedge(range.eid)
                                   ? walk_hyperedge_(range, time, usage)
                                   : walk_(Network_ids::split_edge(range.eid),
                                           range.to_position - range.from_position, time, usage);
        return Attribute_value(seconds / evaluated_.get_seconds());
    }

private:
    using Directed_edge = Network_index::Directed_edge;

    // Profiles repeat after a week. No walk goes on for longer, whatever the data say.
    static constexpr double longest_walk_seconds = 7 * 86400;

    struct Time_attribute {
        std::int32_t number;
        double seconds_per_unit;

        double get_seconds() const {
            // The size is -1 for units that are not of time. Testing it here and not in find_
            // means that a fallback in miles, say, raises no error until it is needed.
            require_sound_assignment(seconds_per_unit > 0, "Traffic_edge_evaluator::get_value");
            return seconds_per_unit;
        }
    };

    // The seconds that the whole edge takes within a stretch of time.
    struct Slice {
        double seconds = -1;
        Date_time start;
        Date_time end;
    };

    // Runs while the members are being initialised and reads the definition through `view_`.
    Time_attribute find_(std::string_view name) const {
        const Transportation_network_definition& definition = view_.get_definition();
        const int number = definition.find_attribute(name);
        require_sound_assignment(number >= 0, "Function_evaluator");
        return {number,
                definition.convert_units_to_seconds(definition.get_attributes()[number].units)};
    }

    Time_attribute find_(const Network_assignment& assignment, std::string_view key) const {
        const auto* property = find_property(assignment, key);
        require_sound_assignment(property, "Function_evaluator");
        return find_(property->value_text);
    }

    double read_(const Time_attribute& attribute, Directed_edge edge) const {
        // Each attribute has two neighbouring weights, along the edge and then against it:
        // attribute 3 has 6 and 7.
        return index_.get_weight_value(Element_type::edge, edge.edge,
                                       2 * attribute.number + !edge.along);
    }

    Slice get_slice_(Directed_edge edge, Date_time time) const {
        using namespace std::chrono;
        const milliseconds moment(time.to_unix_milliseconds());
        // floor rounds down for times before 1970 too, where a plain cast would round up. That
        // keeps `moment - day` between 0 and 86,399,999 milliseconds.
        const days day = floor<days>(moment);
        const int day_of_week = int(weekday(sys_days(day)).c_encoding());
        const auto [base_seconds, profile] = index_.get_historical_profile(edge, day_of_week);
        // The slice is the whole day unless the profile narrows it, so a fallback value is looked
        // up anew after midnight, when the weekday may change.
        Slice slice{-1, Date_time(day), Date_time(day + days(1))};
        if (base_seconds > 0 && profile >= 1) {
            slice.seconds = view_.get_network()->get_raw_historical_travel_seconds_at_time_(
                base_seconds, profile, day.count(), std::int32_t((moment - day).count()),
                slice.start, slice.end);
        }
        if (slice.seconds < 0) {
            // c_encoding counts from Sunday as 0 to Saturday as 6, so just these two give a
            // remainder of 0.
            const Time_attribute& fallback = day_of_week % 6 == 0 ? weekend_ : weekday_;
            slice.seconds = read_(fallback, edge) * fallback.get_seconds();
        }
        return slice;
    }

    // Charges each slice's speed for what is covered of the edge in it. `time` is local.
    double walk_(Directed_edge edge, double fraction, Date_time time, Time_usage usage) const {
        // Departures walk forwards from `time`, arrivals backwards. Suppose the whole edge takes
        // 100 s in the present slice, of which 40 s are left. Then 0.4 of the edge is covered and
        // 0.6 remains. If the next slice has 50 s for the whole edge, the rest takes 30 s and the
        // result is 70 s.
        const bool departs = usage == Time_usage::departure;
        for (double passed = 0;;) {
            // An arrival at the start of a slice belongs to the one before.
            const Slice slice = get_slice_(edge, time - Date_time::Duration(departs ? 0 : 1));
            // Written so that NaN ends the walk as well. The caller gets the negative value
            // itself, not a sum with what has passed.
            if (!(slice.seconds >= 0))
                return slice.seconds;
            const double seconds = slice.seconds * fraction;
            const double left = double((departs ? slice.end - time : time - slice.start).count());
            // The half millisecond lets a rest that overruns the slice by less than that finish in
            // it. Going on therefore implies that `seconds` exceeds what is left, so the division
            // below is never by 0 and the fraction stays above 0. Past the longest walk, the rest
            // is charged at the present slice's speed.
            if (!(seconds * 1000 >= left + 0.5) || passed > longest_walk_seconds)
                return passed + seconds;
            passed += left / 1000;
            fraction *= 1 - left / 1000 / seconds;
            time = departs ? slice.end : slice.start;
        }
    }

    double walk_hyperedge_(const Edge_range& range, Date_time time, Time_usage usage) const {
        const auto [edge, along] = Network_ids::split_edge(range.eid);
        index_.get_hyperedge_children(edge, children_, positions_);
        // Positions in a range run in the direction of travel, those of the children in the
        // digitized direction. Against it, with children from 0 to 1, the range from 0.25 to 0.5
        // covers 0.5 to 0.75 on the line, which is why `low` and `high` swap the ends of the
        // range.
        const auto on_line = [&, along = along](double position) {
            return std::lerp(positions_.front(), positions_.back(),
                             along ? position : 1 - position);
        };
        const double low = on_line(along ? range.from_position : range.to_position);
        const double high = on_line(along ? range.to_position : range.from_position);
        const bool departs = usage == Time_usage::departure;

        double total = 0;
        for (std::size_t step = 0; step < children_.size(); ++step) {
            // Children are taken in the order in which the clock meets them: from the start of the
            // travel for a departure, from its end for an arrival. Travelling along and departing
            // gives the listed order, and so does travelling against and arriving; the other two
            // cases reverse it.
            const std::size_t i = along == departs ? step : children_.size() - 1 - step;
            const double start = positions_[i];
            const double end = positions_[i + 1];
            if (high < start || low > end)
                continue;
            require_sound_assignment(children_[i] >= 1, "Traffic_edge_evaluator::get_value");
            // The share of the child that the range covers: for a child from 0.2 to 0.6 and a
            // range from 0.3 to 0.5 it is 0.2 / 0.4 = 0.5. A child without extent would divide by
            // 0 and counts in full.
            const double fraction =
                end > start ? (std::min(high, end) - std::max(low, start)) / (end - start) : 1;
            const double seconds = walk_({children_[i], along}, fraction, time, usage);
            if (!(seconds >= 0))
                return seconds;
            total += seconds;
            // Each child is timed from the moment its neighbour was left, or for arrivals entered.
            // The limit holds for the clock alone; the total keeps the full seconds.
            const double shift = std::min(seconds, longest_walk_seconds);
            time += Date_time::round_seconds_to_nearest_tick(departs ? shift : -shift);
        }
        return total;
    }

    // Must stay declared before the Time_attribute members, since members are initialised in this
    // order and find_ already uses it.
    const Transportation_network_view& view_;
    const Network_index& index_;
    Time_attribute evaluated_;
    Time_attribute weekday_;
    Time_attribute weekend_;
    Time_attribute time_neutral_;
    // Buffers that walk_hyperedge_ refills on each call, kept to spare allocations. There is one
    // more position than there are children, as child i lies between positions i and i + 1.
    mutable std::vector<std::int32_t> children_;
    mutable std::vector<double> positions_;
};

// By attribute and source, the assignment for the digitized direction and that against it.
using Assignment_table = std::map<std::pair<int, int>, std::array<const Network_assignment*, 2>>;

// Works in two passes so that an assignment for a named source overrides the default of its
// element type wherever either stands in the list. Within a pass the later assignment wins. The
// table points into the definition, which must not change while it is in use.
Assignment_table choose_assignments(const Transportation_network_definition& definition) {
    constexpr const char* operation = "Transportation_network_evaluators";
    Assignment_table table;
    for (const Network_assignment& assignment : definition.get_assignments()) {
        // Only functions can be defaults for a whole element type; other assignments without a
        // source are passed over.
        if (!assignment.source_name.empty() ||
            assignment.evaluator_clsid != function_evaluator_clsid)
            continue;
        const int attribute = definition.find_attribute(assignment.attribute_name);
        require_sound_assignment(attribute >= 0, operation);
        for (int source = 0; source < definition.get_source_count(); ++source) {
            // Both directions are filled for junctions and turns too; the constructor of
            // Transportation_network_evaluators ignores their second entry.
            if (definition.get_sources()[source].element_type == assignment.element_type)
                table[{attribute, source}] = {&assignment, &assignment};
        }
    }
    for (const Network_assignment& assignment : definition.get_assignments()) {
        if (assignment.source_name.empty())
            continue;
        const int attribute = definition.find_attribute(assignment.attribute_name);
        const int source = definition.find_source(assignment.source_name);
        require_sound_assignment(attribute >= 0 && source >= 0, operation);
        const bool of_edges = assignment.element_type == Element_type::edge;
        const bool is_traffic = assignment.evaluator_clsid == traffic_edge_evaluator_clsid;
        // Any class other than the two known here means that the values lie in the index.
        const bool is_stored =
            !is_traffic && assignment.evaluator_clsid != function_evaluator_clsid;
        if (is_traffic)
            require_sound_assignment(of_edges, "Bad traffic edge evaluator");
        require_sound_assignment(is_stored || assignment.element_type ==
                                                  definition.get_sources()[source].element_type,
                                 operation);
        // Only the entry of this direction is replaced. The other keeps its default or, in a cell
        // that is new, the null that the map initialises it with.
        const bool against =
            of_edges && assignment.edge_direction != Edge_direction::along_digitized;
        // A source with stored values of its own has no use for the default.
        table[{attribute, source}][against] = is_stored ? nullptr : &assignment;
    }
    return table;
}

std::unique_ptr<Transportation_network_evaluator>
create_evaluator(int attribute, const Network_assignment& assignment,
                 const Transportation_network_view& view, const Network_index& index) {
    if (assignment.evaluator_clsid == traffic_edge_evaluator_clsid)
        return std::make_unique<Traffic_edge_evaluator>(assignment, view, index);
    // Needs no check of the class, because choose_assignments enters null for all but the two
    // kinds.
    return std::make_unique<Function_evaluator>(view.get_definition().get_attributes()[attribute],
                                                assignment, view);
}

// The evaluator that every source of the type has, or null.
const Transportation_network_evaluator*
find_shared_evaluator(const std::vector<const Transportation_network_evaluator*>& by_source,
                      const Transportation_network_definition& definition, Element_type type) {
    // The optional tells "no source seen yet" from "a source with stored values", which is a null
    // pointer inside it. With a stored source and an evaluated one the two differ, and the result
    // is null.
    std::optional<const Transportation_network_evaluator*> shared;
    for (std::size_t source = 0; source < by_source.size(); ++source) {
        if (definition.get_sources()[source].element_type != type)
            continue;
        if (shared && *shared != by_source[source])
            return nullptr;
        shared = by_source[source];
    }
    // Null may thus mean no evaluator at all or several different ones; find_by_source_ settles
    // which holds for an element.
    return shared.value_or(nullptr);
}

} // namespace

Attribute_value Transportation_network_evaluator::get_value(const Edge_range& range) const {
    const Attribute_value whole = get_value(range.eid);
    // A restriction holds for any part of an edge, and a negative value is passed on as it is, so
    // neither is scaled. Other values are: 12 over the range from 0.25 to 0.75 gives 6, as float64
    // whatever the type was.
    if (whole.get_type() == Attribute_value_type::boolean || whole.as_double() < 0)
        return whole;
    return Attribute_value(whole.as_double() * (range.to_position - range.from_position));
}

Transportation_network_evaluators::Transportation_network_evaluators(
    const Transportation_network_view& view, const Network_index& index)
    : index_(index), caches_(view.get_definition().get_attribute_count()) {
    const Transportation_network_definition& definition = view.get_definition();
    // An assignment may serve many sources and both directions. This map gives all of them the
    // same evaluator, so that a parameter is set in one place.
    std::map<const Network_assignment*, const Evaluator*> created;
    for (const auto& [cell, assignments] : choose_assignments(definition)) {
        const auto [attribute, source] = cell;
        const Element_type type = definition.get_sources()[source].element_type;
        for (const bool against : {false, true}) {
            const Network_assignment* assignment = assignments[against];
            if (!assignment || (against && type != Element_type::edge))
                continue;
            // A reference into the map: null on first sight of the assignment, and filled below
            // for the cells that follow.
            const Evaluator*& evaluator = created[assignment];
            if (!evaluator) {
                auto made = create_evaluator(attribute, *assignment, view, index);
                // The evaluator is owned through a pointer, so its address stays good for the
                // caches while more are added.
                evaluator = evaluators_.emplace(attribute, std::move(made))->second.get();
            }
            Cache& cache = caches_[attribute].at(against ? against_edges : int(type));
            cache.by_source.resize(definition.get_source_count());
            cache.by_source[source] = evaluator;
            // Computed again after each entry; the last one sees the finished list and so leaves
            // the right answer.
            cache.shared = find_shared_evaluator(cache.by_source, definition, type);
        }
    }
}

const Transportation_network_evaluator*
Transportation_network_evaluators::find_by_source_(const Cache& cache, Element_type type,
                                                   std::int64_t eid) const {
    // A negative source index becomes a huge one in the cast and gives null, as does any index
    // while the list is still empty because the attribute has no evaluator here.
    const auto source =
        std::size_t(index_.get_source_oid(type, Network_ids::to_stored_id(type, eid)).source_index);
    return source < cache.by_source.size() ? cache.by_source[source] : nullptr;
}

// The lists hold null for sources with stored values or of another type, so a predicate must
// accept null. Edges are asked in both directions.
template <class Predicate>
bool Transportation_network_evaluators::any_evaluator_(Element_type type, std::int32_t attribute,
                                                       Predicate predicate) const {
    const auto& caches = caches_[attribute];
    return std::ranges::any_of(caches[int(type)].by_source, predicate) ||
           (type == Element_type::edge &&
            std::ranges::any_of(caches[against_edges].by_source, predicate));
}

bool Transportation_network_evaluators::are_all_values_stored(Element_type type,
                                                              std::int32_t attribute) const {
    return !any_evaluator_(type, attribute, [](const Evaluator* each) { return each != nullptr; });
}

bool Transportation_network_evaluators::are_values_time_aware(Element_type type,
                                                              std::int32_t attribute) const {
    return any_evaluator_(type, attribute,
                          [](const Evaluator* each) { return each && each->is_time_aware(); });
}

void Transportation_network_evaluators::set_attribute_parameter_value(
    std::int32_t attribute, const std::string& name, const Attribute_value& value) {
    // Reaches the evaluators of this attribute alone; another attribute with a parameter of the
    // same name keeps its value.
    for (auto [each, end] = evaluators_.equal_range(attribute); each != end; ++each)
        each->second->set_parameter_value(name, value);
}

} // namespace Vorl_runtimecore::Geodatabase

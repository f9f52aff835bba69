/*
 * Solves a route on the device: an app's parameters become the solver's settings, and what the
 * solver finds becomes a RoutingResult. The constructor of Local_solve does the copying; run()
 * then calls the solver on those settings and hands its findings to result_of_, or throws a
 * Job_failure. The solver names stops, barriers and parameter values by their index in its own
 * lists, so features_ and value_indexes_ run parallel to those lists and lead back to the index
 * the app knows. unheeded_choices stands apart: it only reads the parameters and reports which of
 * them a local route ignores.
 */
#include "runtime_qt/dk/local/local_solve.h"

#include "runtime_qt/core/core_texts.h"
#include "runtime_qt/core/enum_cast.h"
#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/core/job_run.h"
#include "runtime_qt/geometry/wrap_around_util.h"

#include <QSet>

#include <cmath>

namespace VorlRuntimeQt {

namespace Dromik = Vorl_runtimecore::Dromik;

namespace {

// A value other than the two named falls to the policy that permits most, turning back at dead
// ends and at intersections.
Dromik::Backtrack_policy backtrack_policy_of(UTurnRestriction restriction) {
    switch (restriction) {
    case UTurnRestrictionNoBackTrack:
        return Dromik::Backtrack_policy::nowhere;
    case UTurnRestrictionAtDeadEndsOnly:
        return Dromik::Backtrack_policy::at_dead_ends;
    default:
        return Dromik::Backtrack_policy::at_dead_ends_and_intersections;
    }
}

Dromik::Route_shape_type shape_type_of(DKOutputLine lines) {
    switch (lines) {
    case DKOutputLineNoLine:
        return Dromik::Route_shape_type::none;
    case DKOutputLineStraight:
        return Dromik::Route_shape_type::straight_line;
    default:
        return Dromik::Route_shape_type::true_shape_with_measures;
    }
}

// The core's pairs hold the text first and the type second, while a DirectionsString takes the
// type first.
QList<DirectionsString> public_strings(const Dromik::Route_result::Direction_strings& strings) {
    QList<DirectionsString> converted;
    for (const auto& [text, type] : strings)
        converted.append({enumCast<DirectionsStringType, DirectionsStringTypeAltName>(type),
                          QString::fromStdString(text)});
    return converted;
}

RoutingDirection public_direction(const Dromik::Route_result::Direction_maneuver& maneuver,
                                  const SpatialReference& reference) {
    RoutingDirection direction;
    direction.set_maneuver(enumCast<RoutingManeuver>(maneuver.type));
    direction.set_time(maneuver.time);
    direction.set_length(maneuver.length);
    direction.set_eta(maneuver.utc_arrival.to_unix_milliseconds());
    direction.set_geometry(Geometry_impl::create(maneuver.shape, reference));
    for (const DirectionsString& string : public_strings(maneuver.strings))
        direction.add_directions_string(string);
    // The first string serves as the text of the whole direction. value(0) returns a default
    // string where the maneuver has none, while at(0) would fail.
    direction.set_text(direction.directionsStrings().value(0).value());
    for (const auto& event : maneuver.events) {
        direction.add_directions_event({event.utc_time.to_unix_milliseconds(),
                                        Geometry_impl::create(event.shape, reference),
                                        public_strings(event.strings)});
    }
    return direction;
}

// The solver may total more costs than were asked for, and only the impedance and the accumulated
// attributes pass. With the impedance "Time", the accumulated "Length" and totals for "Time",
// "Length" and "Toll", the result has "Total_Time" and "Total_Length".
QVariantMap route_attributes(const Dromik::Route_result& found,
                             const Dromik::Route_settings& settings) {
    QVariantMap attributes;
    for (const auto& [name, total] : found.total_costs) {
        if (name == settings.impedance_attribute ||
            std::ranges::count(settings.accumulate_attributes, name) > 0)
            attributes["Total_" + QString::fromStdString(name)] = total;
    }
    // A time that the solver did not set leaves its key out altogether, so a reader has to test
    // for the key.
    if (found.utc_start_time)
        attributes["StartTime"] = qint64(found.utc_start_time->to_unix_milliseconds());
    if (found.utc_end_time)
        attributes["EndTime"] = qint64(found.utc_end_time->to_unix_milliseconds());
    return attributes;
}

// The totals of what was found are still in the solver's units.
Route public_route(const Dromik::Route_result& found, const Dromik::Route_settings& settings) {
    const SpatialReference reference(settings.output_spatial_reference);
    QList<RoutingDirection> directions;
    // Time and length are summed from the maneuvers, so both stay 0 when the solver returns none.
    double time = 0;
    double length = 0;
    for (const auto& maneuver : found.maneuvers) {
        directions.append(public_direction(maneuver, reference));
        time += maneuver.time;
        length += maneuver.length;
    }

    const Geometry line = Geometry_impl::create(found.route_line, reference);
    Route route;
    route.setRoute(new Graphic(line, Symbol(), route_attributes(found, settings)));
    route.setEnvelope(Wrap_around_util::narrowest_extent(line));
    route.setRoutingDirections(directions);
    route.setTotalKilometers(length);
    route.setTotalMiles(length);
    route.setTotalDriveMinutes(time);
    route.setTotalWaitMinutes(found.total_wait_time);
    route.setTotalViolationMinutes(found.total_violation_time);
    // Waiting and violation come on top of the travel time: 30 of travel, 5 of waiting and 2 of
    // violation make 37.
    route.setTotalMinutes(time + found.total_wait_time + found.total_violation_time);
    return route;
}

// Both parts go into one call of arg(), so that a percent sign within the first is not taken for
// the place of the second.
QString unheeded(const char* property, const char* instead) {
    return QString("%1 has no effect on a route on the device: %2.").arg(property, instead);
}

QStringList unheeded_choices_of(const char* property, const DKFeatures* features,
                                GeometryType type) {
    QStringList choices;
    // The cast gives null for any other kind of DKFeatures, and such features skip the two checks
    // that need a DKFeaturesAsFeature.
    const auto* const listed = qobject_cast<const DKFeaturesAsFeature*>(features);
    if (listed && !listed->URL().isEmpty())
        choices += unheeded("URL", "its features are those in the list");
    if (listed && listed->isDoNotLocateOnRestrictedElements())
        choices +=
            unheeded("doNotLocateOnRestrictedElements", "each feature is on the next street");
    const QList<Graphic*> graphics = graphics_of(features);
    for (int i = 0; i < graphics.size(); ++i) {
        // The index counts from 0 in the app's own list, null entries included, so that the app
        // can find the feature by it. A null entry itself draws no message.
        if (graphics[i] && graphics[i]->geometry().type() != type) {
            choices += QString("The feature at index %1 of %2 is left out: its geometry is of "
                               "another kind.")
                           .arg(i)
                           .arg(property);
        }
    }
    return choices;
}

} // namespace

// A further unit begins with a case here. It also needs:
// - if apps cannot name it yet, an enumerator in qml_enums.h, behind the last one
//   since apps see the numbers, and its text in dk_task_parameters.cpp;
// - a value at the end of Distance_units and, with its size, of Attribute_units; the compiler then
//   asks for the case that joins the two;
// - its name in enums_converter.cpp and a row in built_in_styles.cpp;
// - a string in skeleton.txt, and a word in every `unit` of the tables beside it;
// - a mention at `directionsLengthUnit` in qml_route_task_parameters.h.
// A row among the distances in text_generator_test.cpp shows whether the core has it all.
std::optional<Dromik::Distance_units> distance_units_of(DirectionsLengthUnit unit) {
    // Returning nothing leaves the choice of a substitute to the caller; copy_choices_ takes
    // kilometers.
    switch (unit) {
    case DirectionsLengthUnitFeet:
        return Dromik::Distance_units::feet;
    case DirectionsLengthUnitMeters:
        return Dromik::Distance_units::meters;
    case DirectionsLengthUnitMiles:
        return Dromik::Distance_units::miles;
    case DirectionsLengthUnitKilometers:
        return Dromik::Distance_units::kilometers;
    default:
        return std::nullopt;
    }
}

QStringList unheeded_choices(const LocalRouteTaskParameters& parameters, const QStringList& costs) {
    QStringList choices;
    if (!parameters.isReturnRoutes())
        choices += unheeded("returnRoutes", "the result always has it");
    if (parameters.isReturnZ())
        choices += unheeded("returnZ", "its line has heights where the streets have them");
    // NaN stands for a precision that was not set, hence the test for NaN and not for 0.
    if (!std::isnan(parameters.outputGeometryPrecision()))
        choices += unheeded("outputGeometryPrecision", "its line has every vertex of the streets");

    std::vector<int> sequence;
    // Sets, so that a key or a route name shared by many stops counts once. The order of the
    // sentences about unknown costs is therefore not fixed.
    QSet<QString> routes;
    QSet<QString> unknown_costs;
    for (const Graphic* const stop : graphics_of(parameters.stops())) {
        // A null stop counts as one without attributes.
        const QVariantMap attributes = stop ? stop->attributes() : QVariantMap();
        // toInt() gives 0 for a missing or unreadable value, so such stops take no part in the
        // check of the order: 1, none, 2 passes as sorted, while 2, none, 1 does not.
        if (const int place = attributes["Sequence"].toInt(); place > 0)
            sequence.push_back(place);
        if (const QString route = attributes["RouteName"].toString(); !route.isEmpty())
            routes.insert(route);
        for (const QString& key : attributes.keys()) {
            // remove() changes the string it is called on, so it works on a copy and the message
            // can still show the key as the app wrote it, with its prefix.
            if (key.startsWith(cost_key_prefix) &&
                !costs.contains(QString(key).remove(cost_key_prefix)))
                unknown_costs.insert(key);
        }
    }
    for (const QString& cost : unknown_costs) {
        choices += QString("A stop's %1 is left out: the network's only costs are %2.")
                       .arg(cost, costs.join(", "));
    }
    // Equal neighbours count as sorted. When the solver is to find the best sequence, the order of
    // the list is not binding either, so the sentence would be untrue.
    if (!parameters.findBestSequence() && !std::ranges::is_sorted(sequence))
        choices +=
            unheeded("A stop's sequence", "the stops are visited in the order of their list");
    // Stops without a name are not in the set, so one name given to some of the stops draws no
    // message.
    if (routes.size() > 1)
        choices += unheeded("A stop's routeName", "there is one for all stops");

    choices += unheeded_choices_of("stops", parameters.stops(), GeometryType::Point);
    choices +=
        unheeded_choices_of("pointBarriers", parameters.pointBarriers(), GeometryType::Point);
    choices += unheeded_choices_of("polylineBarriers", parameters.polylineBarriers(),
                                   GeometryType::Polyline);
    choices +=
        unheeded_choices_of("polygonBarriers", parameters.polygonBarriers(), GeometryType::Polygon);
    return choices;
}

QString reason_of_current_exception() {
    const ServiceError error = error_of_current_exception();
    QStringList lines{error.details(), error.message()};
    // Empty parts go first and then a repeated one, so that equal details and message leave a
    // single line. If both are empty, so is the result, without a stray line break.
    lines.removeAll({});
    lines.removeDuplicates();
    return lines.join('\n');
}

// The settings begin as a copy of the network's defaults, and the parameters are written over
// them. The defaults should bring no stops, barriers or parameter values of their own: the lists
// of origins begin empty, and an entry already there would shift every index that is looked up in
// them.
Local_solve::Local_solve(const LocalRouteTaskParameters& parameters, const Settings& defaults,
                         const Solve_attributes& attributes)
    : settings_(defaults), attributes_(attributes), texts_(parameters),
      returns_stops_(parameters.isReturnStops()),
      returns_point_barriers_(parameters.isReturnPointBarriers()),
      returns_polyline_barriers_(parameters.isReturnPolylineBarriers()),
      returns_polygon_barriers_(parameters.isReturnPolygonBarriers()) {
    copy_choices_(parameters);
    copy_parameter_values_(parameters.attributeParameterValues());
    // Each call appends to a list in settings_ and records in features_ where each entry came
    // from. They read the network's spatial reference from settings_, and throw a Job_failure for
    // a shape that cannot be projected, so making a Local_solve can fail before any run.
    features_.set_stops(parameters.stops(), settings_);
    features_.set_point_barriers(parameters.pointBarriers(), settings_);
    features_.set_polyline_barriers(parameters.polylineBarriers(), settings_);
    features_.set_polygon_barriers(parameters.polygonBarriers(), settings_);
}

void Local_solve::copy_choices_(const LocalRouteTaskParameters& parameters) {
    settings_.set_impedance_attribute(parameters.impedanceAttributeName().toStdString());
    settings_.accumulate_attributes = to_core_texts(parameters.accumulateAttributeNames());
    settings_.restriction_attributes = to_core_texts(parameters.restrictionAttributeNames());
    settings_.backtrack_policy = backtrack_policy_of(parameters.restrictUTurns());
    settings_.use_hierarchy = parameters.useHierarchy();
    settings_.find_best_sequence = parameters.findBestSequence();
    settings_.preserve_first_stop = parameters.preserveFirstStop();
    settings_.preserve_last_stop = parameters.preserveLastStop();
    // Without a valid start time the one from the defaults stays, if they have any.
    if (const QDateTime start = parameters.startTime(); start.isValid())
        settings_.utc_start_time =
            Dromik::Date_time::from_unix_milliseconds(start.toMSecsSinceEpoch());
    settings_.uses_device_clock = true;

    settings_.output_lines = shape_type_of(parameters.outputLines());
    // An empty reference means that the app made no choice, and the defaults' reference stays.
    if (const SpatialReference reference = parameters.outSpatialReference(); !reference.isEmpty())
        settings_.output_spatial_reference = reference.core();
    settings_.return_directions = parameters.isReturnDirections();
    settings_.directions_time_attribute = parameters.directionsTimeAttributeName().toStdString();
    settings_.directions_length_units = distance_units_of(parameters.directionsLengthUnit())
                                            .value_or(Dromik::Distance_units::kilometers);
    settings_.directions_language = parameters.directionsLanguage().toStdString();
    settings_.directions_style_name = parameters.directionsStyleName().toStdString();
}

// From the back, since the last value for a parameter counts.
void Local_solve::copy_parameter_values_(const QList<AttributeParameterValue*>& values) {
    for (int i = values.size() - 1; i >= 0; --i) {
        if (!values[i])
            continue;
        const std::string attribute = values[i]->attributeName().toStdString();
        const std::string parameter = values[i]->parameterName().toStdString();
        const std::string text = values[i]->value().toStdString();
        // A default Attribute_value is how the settings answer for a parameter without a value.
        const bool is_set = settings_.get_attribute_parameter_value(attribute, parameter) !=
                            Dromik::Attribute_value();
        // An empty text counts as no value and does not block an earlier one: of A=1 and a later A
        // with an empty text, A=1 is used.
        if (attribute.empty() || parameter.empty() || text.empty() || is_set)
            continue;
        settings_.set_attribute_parameter_value(attribute, parameter, text);
        value_indexes_.push_back(i);
    }
    // Both lists are turned together, since given_index_ takes the solver's index for a value and
    // reads value_indexes_ at the same place.
    std::ranges::reverse(settings_.attribute_parameter_values);
    std::ranges::reverse(value_indexes_);
}

// Whatever is thrown while solving or while building the result is reduced to a text here, and
// leaves as one Job_failure after the handlers have ended.
std::unique_ptr<RoutingResult> Local_solve::run(Dromik::Route_task& solver,
                                                const std::stop_token& stop) {
    Dromik::Route_cancel cancel;
    // Declared after `cancel` so that it is destroyed first: its destructor waits for a callback
    // that is running on another thread, which still uses `cancel`. If a stop was requested before
    // this point, the callback runs at once and the solver starts out cancelled.
    const std::stop_callback on_stop(stop, [&] { cancel.cancel(); });
    QString details;
    try {
        // The solver gets settings_ itself and not a copy, because result_of_ afterwards reads the
        // stops and barriers from the same object.
        return result_of_(solver.solve(settings_, cancel));
    } catch (const Dromik::Dromik_exception& exception) {
        // The conditions say more than what(), which is used only if they yield no text.
        details = messages_of_(exception.get_conditions()).join('\n');
        if (details.isEmpty())
            details = exception.what();
    } catch (...) {
        details = reason_of_current_exception();
    }
    throw Job_failure(ServiceError(-1, failed_solve_message, details));
}

// The solver counts in its own lists, which lack what was skipped.
int Local_solve::given_index_(Condition_texts::Subject subject, std::size_t index) const {
    switch (subject) {
        using enum Condition_texts::Subject;
    case stop:
        return features_.stops.at(index).index;
    case point_barrier:
        return features_.point_barriers.at(index).index;
    case line_barrier:
        return features_.line_barriers.at(index).index;
    case polygon_barrier:
        return features_.polygon_barriers.at(index).index;
    // Attribute, parameter and value are three parts of one AttributeParameterValue, so they share
    // one list of indexes.
    case value_attribute:
    case value_parameter:
    case value:
        return value_indexes_.at(index);
    default:
        return int(index);
    }
}

// One stop that cannot be left has no path to any other.
QStringList Local_solve::dead_ends_(std::vector<std::pair<int, int>> pairs) const {
    QStringList messages;
    const auto name = [this](int stop) {
        return texts_.name_of_stop(given_index_(Condition_texts::Subject::stop, stop));
    };
    while (!pairs.empty()) {
        // Counted anew in each round, since removing the pairs of one stop lowers the counts of
        // others.
        QMap<int, int> ways_out, ways_in;
        for (const auto& [from, to] : pairs) {
            ++ways_out[from];
            ++ways_in[to];
        }
        // A QMap iterator yields the value, so this compares counts and not stops. QMap is sorted
        // by key and max_element returns the first of equals, so the stop with the lowest index
        // wins a tie.
        const auto most = [](const QMap<int, int>& counts) {
            return std::max_element(counts.begin(), counts.end());
        };
        const auto from = most(ways_out), to = most(ways_in);
        // No stop occurs twice on the same side, so there is nothing to group and the front pair
        // is spelled out. Each branch removes at least one pair, which is what ends the loop.
        if (std::max(*from, *to) == 1) {
            const auto [first, second] = pairs.front();
            pairs.erase(pairs.begin());
            messages += QString("No path leads from %1 to %2").arg(name(first), name(second));
        } else if (*from >= *to) {
            messages += QString("No path leads from %1 to %2 of the others")
                            .arg(name(from.key()), QString::number(*from));
            std::erase_if(pairs, [&](const auto& pair) { return pair.first == from.key(); });
        } else {
            messages += QString("No path leads to %1 from %2 of the others")
                            .arg(name(to.key()), QString::number(*to));
            std::erase_if(pairs, [&](const auto& pair) { return pair.second == to.key(); });
        }
    }
    return messages;
}

// Turns conditions into texts in their own order, except for pairs of unconnected stops. These are
// gathered, and their sentences follow after all other messages.
QStringList Local_solve::messages_of_(const Dromik::Solve_conditions& conditions) const {
    QStringList messages;
    std::vector<std::pair<int, int>> unconnected;
    for (const Dromik::Solve_condition& condition : conditions) {
        const auto code =
            enumCast<SolveCode, SolveCodeNuetralAttributeParametersRestrictionUsageValue,
                     SolveCodeUndefinedOuputSpatialReference, SolveCodeUnknownError>(
                condition.code);
        // Without exactly two indexes there is no pair to name, and the condition is treated like
        // any other.
        if (code == SolveCodeNoPathFoundBetweenStops && condition.indexes.size() == 2) {
            // The general text appears once, at the first such condition, however many pairs
            // follow.
            if (unconnected.empty())
                messages += texts_.messages(code, {});
            unconnected.emplace_back(condition.indexes[0], condition.indexes[1]);
            continue;
        }
        QList<int> details;
        // What an index counts depends on the code, so the code's subject selects the list in
        // which it is looked up.
        for (const std::int32_t index : condition.indexes)
            details.append(given_index_(Condition_texts::subject_of(code), index));
        messages += texts_.messages(code, details);
    }
    return messages + dead_ends_(unconnected);
}

// Runs only after a solve that returned. Conditions that come with a route are no failure, and
// become messages of the warning type.
std::unique_ptr<RoutingResult> Local_solve::result_of_(const Dromik::Route_result& found) const {
    auto result = std::make_unique<RoutingResult>();
    result->add_route(public_route(found, settings_));
    result->update_convenience(attributes_);

    QStringList messages = messages_of_(found.conditions);
    // Warnings added before the run follow the solver's own conditions. A failed solve does not
    // report them, since run() then takes its details from the exception alone.
    for (const SolveCode code : warnings_)
        messages += texts_.messages(code, {});
    for (const QString& message : std::as_const(messages))
        result->add_message({DKMessage::warning_type, message});

    // The features are cloned from settings_ as it is after the solve, and only where the
    // parameters asked for them; otherwise their key is not set.
    if (returns_stops_)
        result->set_features("stops", features_.clone_stops(settings_));
    if (returns_point_barriers_)
        result->set_features("barriers", features_.clone_point_barriers(settings_));
    if (returns_polyline_barriers_)
        result->set_features("polylineBarriers", features_.clone_polyline_barriers(settings_));
    if (returns_polygon_barriers_)
        result->set_features("polygonBarriers", features_.clone_polygon_barriers(settings_));
    return result;
}

} // namespace VorlRuntimeQt

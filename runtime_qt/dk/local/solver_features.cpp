/*
 * Carries stops and barriers from an app's graphics into the solver's settings and back. The set_
 * methods read geometry and attributes, move each shape into the network's spatial reference and
 * append it to a list in the settings, while the member lists keep the index, geometry and symbol
 * it had. The clone_ methods join the two again: attributes come from the settings, geometry from
 * the origins. This works by position alone, so entry i of a settings list has to stay the partner
 * of origin i between the two calls.
 */
#include "runtime_qt/dk/local/solver_features.h"

#include "runtime_qt/core/job_run.h"
#include "runtime_qt/geometry/geometry_engine.h"

#include <QDateTime>
#include <QLocale>

namespace VorlRuntimeQt {

namespace Dromik = Vorl_runtimecore::Dromik;

namespace {

// The "BarrierType" of a point barrier that adds costs. Lines and polygons that scale them have 1.
constexpr int added_cost_barrier_type = 2;

// Graphics have 1 for the right side of the vehicle and 2 for the left.
Dromik::Curb_approach read_curb_approach(const QVariantMap& attributes) {
    using enum Dromik::Curb_approach;
    // The place in the array is the number in the attribute, so the order matters. A missing or
    // unreadable attribute reads as 0 and gives either_side.
    constexpr std::array approaches{either_side, right_side, left_side, no_uturn};
    // The cast turns a negative number into a huge one, so the single comparison below rejects
    // both -1 and 4.
    const auto number = std::size_t(attributes["CurbApproach"].toInt());
    return number < approaches.size() ? approaches[number] : either_side;
}

// Apps get the sides as numbers, and the other values as text.
QVariant write_curb_approach(Dromik::Curb_approach approach) {
    if (approach == Dromik::Curb_approach::right_side)
        return 1;
    if (approach == Dromik::Curb_approach::left_side)
        return 2;
    return QString::number(int(approach));
}

// Every status except not_located is reported as 0, so finer distinctions of the core do not reach
// the app.
int write_location_status(Dromik::Location_status status) {
    return status == Dromik::Location_status::not_located ? 1 : 0;
}

// Accepts a QDateTime or milliseconds since 1970, as a number or as text: "60000" is one minute
// after the epoch. A missing attribute is neither, and leaves that end of the window open.
std::optional<Dromik::Date_time> read_window_time(const QVariant& value) {
    // The flag serves twice: first it tells whether the value is a QDateTime, and if not,
    // toLongLong() sets it to whether the number could be read.
    bool is_readable = value.userType() == QMetaType::QDateTime;
    const qint64 time =
        is_readable ? value.toDateTime().toMSecsSinceEpoch() : value.toLongLong(&is_readable);
    if (!is_readable)
        return std::nullopt;
    return Dromik::Date_time::from_unix_milliseconds(time);
}

// What is no number is left out, so that it neither adds to a cost nor scales it.
Dromik::Attribute_costs read_attribute_costs(const QVariantMap& attributes) {
    Dromik::Attribute_costs costs;
    for (auto entry = attributes.begin(); entry != attributes.end(); ++entry) {
        bool is_number = false;
        const double cost = entry->toDouble(&is_number);
        if (entry.key().startsWith(cost_key_prefix) && is_number && std::isfinite(cost))
            costs[QString(entry.key()).remove(cost_key_prefix).toStdString()] = cost;
    }
    return costs;
}

// One for the impedance and one for each accumulated attribute, as text.
template <class Record, class Getter>
QVariantMap write_attribute_costs(const Dromik::Route_settings& settings, const Record& record,
                                  Getter cost_of) {
    std::vector<std::string> names = settings.accumulate_attributes;
    // An impedance that is also accumulated is written twice under the same key, which leaves one
    // entry.
    names.push_back(settings.impedance_attribute);
    QVariantMap attributes;
    for (const std::string& name : names) {
        // The shortest form has just the digits needed to read the same double back, so 0.1 is
        // written as "0.1".
        attributes[cost_key_prefix + QString::fromStdString(name)] =
            QString::number((record.*cost_of)(name), 'g', QLocale::FloatingPointShortest);
    }
    return attributes;
}

// Calls `add(shape, attributes)` for each graphic whose geometry is a `Shape` of the core.
template <class Shape, class Add>
std::vector<Feature_origin> convert_features(const DKFeatures* features,
                                             const Dromik::Route_settings& settings, Add add) {
    const auto shape_of = [](const Geometry& geometry) {
        return dynamic_cast<const Shape*>(geometry.getImpl()->core().get());
    };
    const SpatialReference network(settings.input_spatial_reference);
    const QList<Graphic*> graphics = graphics_of(features);
    std::vector<Feature_origin> origins;
    for (int i = 0; i < graphics.size(); ++i) {
        // A null graphic is represented by a default Geometry, which has to fail the test below,
        // because graphics[i] is dereferenced further down.
        const Geometry given = graphics[i] ? graphics[i]->geometry() : Geometry();
        if (!shape_of(given))
            continue;
        // The changes are made to a second object, as `given` goes into the origins and the result
        // shows the shape as the app supplied it.
        Geometry placed = given;
        placed.setSpatialReference(network); // if it has none
        // A map that wraps around reaches beyond the edges of its world, where no network lies.
        if (placed.isValid())
            placed = GeometryEngine::normalizeCentralMeridianOfGeometry(placed);
        // Comes after the normalizing, which shifts by whole widths of the map's own world: a
        // longitude of 190 degrees has become -170 before it is projected. Without a known network
        // reference the shape stays as it is.
        if (placed.isValid() && !network.isEmpty() && placed.spatialReference() != network)
            placed = GeometryEngine::project(placed, network);
        // Tested again because normalizing and projecting return new geometries that need not hold
        // a `Shape`. One such feature fails the whole conversion, since a route that silently
        // lacks a stop or a barrier would mislead.
        if (!shape_of(placed))
            throw Job_failure("A stop or a barrier cannot be projected onto the network.");
        add(*shape_of(placed), graphics[i]->attributes());
        origins.push_back({i, given, graphics[i]->symbol()});
    }
    return origins;
}

// An empty point has no coordinates to copy, so it is replaced by a new empty one.
Core_geometry::Point without_z_and_m(const Core_geometry::Point& point) {
    return point.is_empty() ? Core_geometry::Point() : Core_geometry::Point(point.get_xy());
}

template <class Shape, class Barrier>
std::vector<Feature_origin> convert_complex_barriers(const DKFeatures* features,
                                                     const Dromik::Route_settings& settings,
                                                     std::vector<Barrier>& barriers) {
    return convert_features<Shape>(
        features, settings, [&](const Shape& shape, const QVariantMap& attributes) {
            // The reference holds only until the vector grows again, so it must not be kept beyond
            // this call.
            Barrier& barrier = barriers.emplace_back(shape);
            // The number is taken over as the core's own, without the exception that point
            // barriers need. A missing attribute reads as 0.
            barrier.barrier_type = Dromik::Barrier_type(attributes["BarrierType"].toInt());
            // For lines and polygons the same attribute keys hold factors that scale a cost, not
            // amounts that are added to it.
            barrier.scale_factors = read_attribute_costs(attributes);
        });
}

template <class Barrier>
QList<Graphic*> clone_complex_barriers(const std::vector<Feature_origin>& origins,
                                       const Dromik::Route_settings& settings,
                                       const std::vector<Barrier>& barriers) {
    QList<Graphic*> graphics;
    // Takes barrier i and origin i as one feature, so both lists must have the same length and
    // order.
    for (std::size_t i = 0; i < barriers.size(); ++i) {
        QVariantMap attributes =
            write_attribute_costs(settings, barriers[i], &Barrier::get_scale_factor_for_cost);
        attributes["BarrierType"] = QString::number(int(barriers[i].barrier_type));
        graphics.append(new Graphic(origins[i].geometry, origins[i].symbol, attributes));
    }
    return graphics;
}

} // namespace

void Solver_features::set_stops(const DKFeatures* features, Settings& settings) {
    stops = convert_features<Core_geometry::Point>(
        features, settings, [&](const Core_geometry::Point& point, const QVariantMap& attributes) {
            const QString name = attributes["Name"].toString();
            // The substitute name is stored in the settings, from which clone_stops reads it, so
            // it shows up in the result as well.
            Dromik::Stop& stop = settings.stops.emplace_back(
                name.isEmpty() ? "unnamed stop" : name.toStdString(), without_z_and_m(point));
            // Both approaches start out equal; clone_stops later reports curb_approach and not the
            // effective one.
            stop.curb_approach = stop.effective_curb_approach = read_curb_approach(attributes);
            stop.utc_time_window_start = read_window_time(attributes["TimeWindowStart"]);
            stop.utc_time_window_end = read_window_time(attributes["TimeWindowEnd"]);
            stop.added_costs = read_attribute_costs(attributes);
        });
}

void Solver_features::set_point_barriers(const DKFeatures* features, Settings& settings) {
    point_barriers = convert_features<Core_geometry::Point>(
        features, settings, [&](const Core_geometry::Point& point, const QVariantMap& attributes) {
            Dromik::Point_barrier& barrier =
                settings.point_barriers.emplace_back(without_z_and_m(point));
            const int type = attributes["BarrierType"].toInt();
            // For points, apps use 2 for added costs, and other numbers pass unchanged.
            // clone_point_barriers does the reverse, so a 2 that went in comes out as 2.
            barrier.barrier_type = type == added_cost_barrier_type
                                       ? Dromik::Barrier_type::cost_adjustment
                                       : Dromik::Barrier_type(type);
            const Dromik::Curb_approach approach = read_curb_approach(attributes);
            if (approach != Dromik::Curb_approach::no_uturn) // which means nothing for a barrier
                barrier.set_curb_approach(approach);
            barrier.added_costs = read_attribute_costs(attributes);
        });
}

void Solver_features::set_polyline_barriers(const DKFeatures* features, Settings& settings) {
    line_barriers = convert_complex_barriers<Core_geometry::Polyline>(features, settings,
                                                                      settings.line_barriers);
}

void Solver_features::set_polygon_barriers(const DKFeatures* features, Settings& settings) {
    polygon_barriers = convert_complex_barriers<Core_geometry::Polygon>(features, settings,
                                                                        settings.polygon_barriers);
}

QList<Graphic*> Solver_features::clone_stops(const Settings& settings) const {
    QList<Graphic*> graphics;
    // The clones come in the order of the app's list, not of the visits; the place in the route is
    // in "Sequence".
    for (std::size_t i = 0; i < stops.size(); ++i) {
        const Dromik::Stop& stop = settings.stops[i];
        QVariantMap attributes =
            write_attribute_costs(settings, stop, &Dromik::Stop::get_added_cost);
        attributes["Name"] = QString::fromStdString(stop.name);
        attributes["CurbApproach"] = write_curb_approach(stop.curb_approach);
        attributes["Status"] = write_location_status(stop.location_status);
        attributes["Sequence"] = QString::number(stop.sequence);
        // A stop without an arrival or departure time lacks the key. The times are written as
        // text, in milliseconds since 1970.
        if (stop.utc_arrive_time) {
            attributes["ArriveTime"] =
                QString::number(stop.utc_arrive_time->to_unix_milliseconds());
        }
        if (stop.utc_depart_time) {
            attributes["DepartTime"] =
                QString::number(stop.utc_depart_time->to_unix_milliseconds());
        }
        // A StopGraphic is made without the symbol of the origin, unlike the clones of barriers.
        graphics.append(new StopGraphic(stops[i].geometry, attributes));
    }
    return graphics;
}

QList<Graphic*> Solver_features::clone_point_barriers(const Settings& settings) const {
    QList<Graphic*> graphics;
    for (std::size_t i = 0; i < point_barriers.size(); ++i) {
        const Dromik::Point_barrier& barrier = settings.point_barriers[i];
        QVariantMap attributes =
            write_attribute_costs(settings, barrier, &Dromik::Point_barrier::get_added_cost);
        attributes["CurbApproach"] = write_curb_approach(barrier.curb_approach);
        // The status is text here but a number for a stop, so code that reads both has to expect
        // either type.
        attributes["Status"] = QString::number(write_location_status(barrier.location_status));
        // The type for added costs is written as a number and the others as text, which is why the
        // first branch is wrapped in a QVariant: both branches need a common type.
        attributes["BarrierType"] = barrier.barrier_type == Dromik::Barrier_type::cost_adjustment
                                        ? QVariant(added_cost_barrier_type)
                                        : QString::number(int(barrier.barrier_type));
        graphics.append(
            new Graphic(point_barriers[i].geometry, point_barriers[i].symbol, attributes));
    }
    return graphics;
}

QList<Graphic*> Solver_features::clone_polyline_barriers(const Settings& settings) const {
    return clone_complex_barriers(line_barriers, settings, settings.line_barriers);
}

QList<Graphic*> Solver_features::clone_polygon_barriers(const Settings& settings) const {
    return clone_complex_barriers(polygon_barriers, settings, settings.polygon_barriers);
}

} // namespace VorlRuntimeQt

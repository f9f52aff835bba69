/*
 * Turns a TopoJSON world into country areas and into lines for coasts and borders. The arcs are
 * decoded once, then joined into rings by their numbers. The colours noted along each arc keep
 * countries that share an arc apart, and at the end tell borders from coasts.
 */
#include "sample_data/atlas/countries.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QtMath>

#include <set>
#include <stdexcept>

namespace Atlas {

namespace {

// Appends so that no step is longer than half the world.
void appendUnwrapped(QPolygonF& line, QPointF point) {
    // Positions a whole turn apart are the same place, so the copy nearest to the last point is
    // taken: after 0.99, the point 0.01 becomes 1.01.
    if (!line.isEmpty())
        point.rx() -= std::round(point.x() - line.last().x());
    line.append(point);
}

std::vector<QPolygonF> readArcs(const QJsonObject& topology) {
    const auto pair = [](const QJsonValue& value) {
        return QPointF(value[0].toDouble(), value[1].toDouble());
    };
    const QPointF scale = pair(topology["transform"]["scale"]);
    const QPointF origin = pair(topology["transform"]["translate"]);
    std::vector<QPolygonF> arcs;
    for (const QJsonValue steps : topology["arcs"].toArray()) {
        QPolygonF& arc = arcs.emplace_back();
        QPointF cell;
        for (const QJsonValue step : steps.toArray()) {
            // The first pair of an arc is a position and the later ones are differences, so the
            // running sum is the present grid cell.
            cell += pair(step);
            appendUnwrapped(
                arc, toUnitSquare(origin + QPointF(cell.x() * scale.x(), cell.y() * scale.y())));
        }
    }
    return arcs;
}

// A negative number stands for its complement, backwards.
std::size_t arcIndex(int number) {
    // So -1 stands for arc 0 and -3 for arc 2.
    return number < 0 ? ~number : number;
}

QPolygonF joinRing(const QJsonArray& numbers, const std::vector<QPolygonF>& arcs) {
    QPolygonF ring;
    for (const QJsonValue number : numbers) {
        // This is a copy, since neighbours use the same arc in its own direction. An unknown
        // number makes at() throw.
        QPolygonF arc = arcs.at(arcIndex(number.toInt()));
        if (number.toInt() < 0)
            std::reverse(arc.begin(), arc.end());
        for (const QPointF point : arc)
            appendUnwrapped(ring, point);
    }
    // An ordinary ring ends where it began, but one around a pole ends a whole turn away, at a
    // distance of about 1.
    const bool circlesThePole =
        !ring.isEmpty() && std::abs(ring.last().x() - ring.first().x()) > 0.5;
    // Two corners at y = 2, well below the square, close such a ring beneath the map.
    if (circlesThePole)
        ring << QPointF(ring.last().x(), 2) << QPointF(ring.first().x(), 2);
    return ring;
}

} // namespace

QPointF toUnitSquare(QPointF degrees) {
    // The projection grows without bound towards the poles. At 89 degrees north, y is about -0.25,
    // already outside the square.
    const double latitude = qDegreesToRadians(std::clamp(degrees.y(), -89.0, 89.0));
    return {0.5 + degrees.x() / 360, 0.5 - std::asinh(std::tan(latitude)) / (2 * M_PI)};
}

Countries Countries::fromTopology(const QByteArray& json) {
    const QJsonObject topology = QJsonDocument::fromJson(json).object();
    const QJsonArray shapes = topology["objects"]["countries"]["geometries"].toArray();
    if (shapes.isEmpty())
        throw std::runtime_error("The file holds no countries.");
    const std::vector<QPolygonF> arcs = readArcs(topology);

    Countries world;
    std::vector<std::vector<int>> coloursAlong(arcs.size());
    for (const QJsonValue shape : shapes) {
        // A MultiPolygon lists polygons, so a single Polygon is wrapped to fit the same loops.
        QJsonArray polygons = shape["arcs"].toArray();
        if (shape["type"] == "Polygon")
            polygons = QJsonArray({shape["arcs"]});

        Country& country = world.countries.emplace_back();
        std::vector<std::size_t> outline;
        for (const QJsonValue rings : polygons) {
            for (const QJsonValue ring : rings.toArray()) {
                // QPainterPath fills by the odd-even rule unless told otherwise, so a ring within
                // another becomes a hole.
                country.area.addPolygon(joinRing(ring.toArray(), arcs));
                for (const QJsonValue number : ring.toArray())
                    outline.push_back(arcIndex(number.toInt()));
            }
        }
        // The country gets the lowest colour not yet noted on its arcs: with 0 and 2 taken, it
        // gets 1. Countries that meet only at a point share no arc and may have the same colour.
        std::set<int> taken;
        for (const std::size_t arc : outline)
            taken.insert(coloursAlong[arc].begin(), coloursAlong[arc].end());
        while (taken.contains(country.colour))
            ++country.colour;
        // Noted only once the colour is final, so that later countries avoid it.
        for (const std::size_t arc : outline)
            coloursAlong[arc].push_back(country.colour);
    }
    for (std::size_t i = 0; i < arcs.size(); ++i)
        (coloursAlong[i].size() > 1 ? world.borders : world.coasts).push_back(arcs[i]);
    return world;
}

} // namespace Atlas

#pragma once

#include <QByteArray>
#include <QPainterPath>

#include <vector>

namespace Atlas {

// The world in Web Mercator, as the unit square with y downwards. What crosses the antimeridian
// goes on beyond the square's edge.
struct Countries {
    struct Country {
        QPainterPath area;
        int colour = 0; // a small number that no neighbour has
    };

    // Throws std::runtime_error for what is no TopoJSON with an object "countries".
    static Countries fromTopology(const QByteArray& json);

    std::vector<Country> countries;
    std::vector<QPolygonF> coasts;
    std::vector<QPolygonF> borders;
};

// Of longitude and latitude.
QPointF toUnitSquare(QPointF degrees);

} // namespace Atlas

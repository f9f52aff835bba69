#pragma once

// The service keeps shapes as JSON without a spatial reference. A null variant and a null pointer
// stand for no shape.

#include <QVariant>

#include <memory>

namespace Vorl_runtimecore::Geometry {
class Geometry;
}

namespace Testing::Service {

using Shape = std::shared_ptr<Vorl_runtimecore::Geometry::Geometry>;

// The JSON's own spatial reference wins over `fromWkid`.
Shape shapeOf(const QVariant& json, int fromWkid, int toWkid);
QVariant jsonOf(const Shape& shape, int fromWkid, int toWkid);

} // namespace Testing::Service

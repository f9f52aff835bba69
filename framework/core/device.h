#pragma once

#include "framework/base/velmora_object.h"

// Tells which sources of positions this device has.
class Device : public VelmoraObject {
    Q_OBJECT
    // What the `name` of a PositionSource of QtPositioning can be here.
    Q_PROPERTY(QVariant availablePositionSources READ availablePositionSources CONSTANT)

public:
    using VelmoraObject::VelmoraObject;

    QStringList availablePositionSources() const;
};

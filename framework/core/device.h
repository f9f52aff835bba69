#pragma once

#include "framework/base/velmora_object.h"

// Tells which sources of positions this device has.
class Device : public VelmoraObject {
    Q_OBJECT
    Q_PROPERTY(QStringList availablePositionSources READ availablePositionSources CONSTANT)

public:
    using VelmoraObject::VelmoraObject;

    QStringList availablePositionSources() const;
};

#pragma once

#include "framework/base/velmora_object.h"

class Device : public VelmoraObject {
    Q_OBJECT
    Q_PROPERTY(QStringList availablePositionSources READ availablePositionSources CONSTANT)

public:
    using VelmoraObject::VelmoraObject;

    QStringList availablePositionSources() const;
};

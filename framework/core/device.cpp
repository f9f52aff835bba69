/*
 * Passes on the names of the position sources QtPositioning finds.
 */
#include "framework/core/device.h"

#include <QGeoPositionInfoSource>

QStringList Device::availablePositionSources() const {
    return QGeoPositionInfoSource::availableSources();
}

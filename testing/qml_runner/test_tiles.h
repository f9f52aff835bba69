#pragma once

#include "testing/temporary_folder.h"

#include <QColor>
#include <QObject>
#include <QStringList>

namespace Testing {

// The QML singleton TestTiles: pictures and tile packages whose colours a test can look for.
class TestTiles : public QObject {
    Q_OBJECT

public:
    // A square of one colour, as an ArrayBuffer.
    Q_INVOKABLE QByteArray png(const QColor& color, int size = 256) const;

    // The path of a new package of the world in Web Mercator, with levels 0 to 3. The colours are
    // those of its north-west, north-east, south-west and south-east quarter, or one for all.
    Q_INVOKABLE QString worldPackage(const QStringList& colors);

private:
    Temporary_folder m_folder;
    int m_packageCount = 0;
};

} // namespace Testing

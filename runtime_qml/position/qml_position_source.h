#pragma once

#include "runtime_qml/base/script_references.h"

#include <QGeoPositionInfoSource>
#include <QPointer>

// This adapter makes a PositionSource of QML the kind of source that the runtime listens to. It
// tells of a position before that object's own onPositionChanged runs, so an application finds the
// position display up to date there. Exactly 0°, 0° counts as invalid. Once the object is gone, the
// adapter stays silent.
//
// Only what QML's PositionSource tells gets here. Apps have the receiver's other sentences, such as
// GST, from `SensorPort` in modules/sensors.
class QmlPositionSource : public QGeoPositionInfoSource {
    Q_OBJECT

public:
    // The adapter that `owner` gets with its property `positionSource`, and loses when the source
    // ends with its page. Null for null, and, with an error, for what is no PositionSource.
    template <class Owner>
    static QmlPositionSource* adapt(QObject* source, Owner* owner) {
        if (!source)
            return nullptr;
        if (!source->inherits("QDeclarativePositionSource")) {
            owner->raiseError(QmlEnums::CategoryProperty,
                              "positionSource: Not a QDeclarativePositionSource");
            return nullptr;
        }
        auto* const adapter = new QmlPositionSource(source, owner);
        connect(source, &QObject::destroyed, adapter,
                [owner] { owner->setDeclarativePositionSource(nullptr); });
        return adapter;
    }

    // `source` is a PositionSource. It stays its owner's, but the script's collector does not take
    // it meanwhile.
    QmlPositionSource(QObject* source, QObject* parent);

    QObject* declarativeSource() const { return m_source; }
    bool isActive() const { return sourceProperty("active").toBool(); }

    QGeoPositionInfo lastKnownPosition(bool fromSatellitesOnly = false) const override;
    PositioningMethods supportedPositioningMethods() const override;
    int minimumUpdateInterval() const override;
    Error error() const override;

    void startUpdates() override;
    void stopUpdates() override;
    void requestUpdate(int timeout = 0) override;

signals:
    void activeChanged(bool active);

private slots:
    void onPartChanged();
    void onWholeChanged();
    void onActiveChanged();

private:
    QVariant sourceProperty(const char* name) const;
    void onPositionChanged();

    const QPointer<QObject> m_source;
    ScriptReferences m_kept;
    QGeoPositionInfo m_lastPosition;
    bool m_isTold = false; // ahead of the source's own signal
};

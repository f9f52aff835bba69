#pragma once

#include "runtime_qml/base/held_object.h"
#include "runtime_qml/base/qml_object.h"
#include "runtime_qt/services/time/time_options.h"

// The QML type TimeOptions: how a request treats the time of a layer.
class QmlTimeOptions : public QmlObject {
    Q_OBJECT
    // Moves the layer's time against the map's, to lay another period over it. In
    // `timeOffsetUnits`; 0 at first.
    QML_PROPERTY(int, timeOffset, setTimeOffset, *rtTimeOptions())
    // The unit of `timeOffset`.
    QML_PROPERTY(QmlEnums::TimeOptionsUnits, timeOffsetUnits, setTimeOffsetUnits, *rtTimeOptions())
    // Whether the layer shows all until the end of the map's time, rather than what lies within it.
    // Off at first.
    QML_PROPERTY_OF(bool, timeDataCumulative, setTimeDataCumulative, *rtTimeOptions(),
                    isTimeDataCumulative)
    // Whether the layer follows the map's time at all. On at first.
    QML_PROPERTY_OF(bool, useTime, setUseTime, *rtTimeOptions(), isUseTime)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using Held = HeldObject<VorlRuntimeQt::TimeOptions>;

    explicit QmlTimeOptions(QObject* parent = nullptr) : QmlObject(parent) {}
    // `options` is not null, and stays its owner's.
    QmlTimeOptions(VorlRuntimeQt::TimeOptions* options, QObject* parent)
        : QmlObject(parent), m_options(Held::lent(options)) {
        tellEndOf(options);
    }

    virtual VorlRuntimeQt::TimeOptions* rtTimeOptions() const { return m_options.get(); }
    QObject* rtObject() const override { return rtTimeOptions(); }
    // Whoever hands `rtObject()` to the runtime keeps this, since the wrapper may be collected.
    const Held& held() const { return m_options; }

    QString toJsonString() const override { return rtTimeOptions()->toJson(); }
    void setJson(const QVariantMap& json) override;

private:
    const Held m_options;
};

#pragma once

#include "runtime_qml/base/held_object.h"
#include "runtime_qml/base/qml_object.h"
#include "runtime_qt/services/time/time_options.h"

// The QML type TimeOptions: how a request treats the time of a layer.
class QmlTimeOptions : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(int timeOffset READ timeOffset WRITE setTimeOffset NOTIFY timeOffsetChanged)
    Q_PROPERTY(QmlEnums::TimeOptionsUnits timeOffsetUnits READ timeOffsetUnits WRITE
                   setTimeOffsetUnits NOTIFY timeOffsetUnitsChanged)
    Q_PROPERTY(bool timeDataCumulative READ timeDataCumulative WRITE setTimeDataCumulative NOTIFY
                   timeDataCumulativeChanged)
    Q_PROPERTY(bool useTime READ useTime WRITE setUseTime NOTIFY useTimeChanged)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

public:
    using Held = HeldObject<VorlRuntimeQt::TimeOptions>;

    explicit QmlTimeOptions(QObject* parent = nullptr) : QmlObject(parent) {}
    // `options` is not null, and stays its owner's.
    QmlTimeOptions(VorlRuntimeQt::TimeOptions* options, QObject* parent)
        : QmlObject(parent), m_options(Held::lent(options)) {}

    virtual VorlRuntimeQt::TimeOptions* rtTimeOptions() const { return m_options.get(); }
    QObject* rtObject() const override { return rtTimeOptions(); }
    // Whoever hands `rtObject()` to the runtime keeps this, since the wrapper may be collected.
    const Held& held() const { return m_options; }

    QString toJsonString() const override { return rtTimeOptions()->toJson(); }
    void setJson(const QVariantMap& json) override;

    int timeOffset() const { return rtTimeOptions()->timeOffset(); }
    void setTimeOffset(int offset);
    QmlEnums::TimeOptionsUnits timeOffsetUnits() const {
        return enumCast<QmlEnums::TimeOptionsUnits>(rtTimeOptions()->timeOffsetUnits());
    }
    void setTimeOffsetUnits(QmlEnums::TimeOptionsUnits units);
    bool timeDataCumulative() const { return rtTimeOptions()->isTimeDataCumulative(); }
    void setTimeDataCumulative(bool cumulative);
    bool useTime() const { return rtTimeOptions()->isUseTime(); }
    void setUseTime(bool use);

signals:
    void timeOffsetChanged();
    void timeOffsetUnitsChanged();
    void timeDataCumulativeChanged();
    void useTimeChanged();

private:
    const Held m_options;
};

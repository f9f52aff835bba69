#pragma once

#include "runtime_qml/base/qml_value.h"
#include "runtime_qml/services/qml_time_extent.h"
#include "runtime_qml/services/qml_time_options.h"
#include "runtime_qt/services/time/time_info.h"

// The QML type TimeReference: the time zone of a service's data. Its JSON can only be written.
class QmlTimeReference : public QmlValue<VorlRuntimeQt::TimeReference> {
    Q_OBJECT
    // The zone's name, as the service writes it.
    Q_PROPERTY(QString timeZone READ timeZone NOTIFY timeReferenceChanged)
    // Whether the data follow summer time.
    Q_PROPERTY(bool respectsDaylightSaving READ respectsDaylightSaving NOTIFY timeReferenceChanged)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;

    bool hasJsonForm() const override { return false; }

    QString timeZone() const { return m_value.timeZone(); }
    bool respectsDaylightSaving() const { return m_value.respectsDaylightSaving(); }

signals:
    // Sent when `json` is written.
    void timeReferenceChanged();
};

// The QML type TimeInfo: what a service or layer says about its time. Its JSON can only be written.
class QmlTimeInfo : public QmlObject {
    Q_OBJECT
    // The field with a feature's date, or with the beginning of its time.
    Q_PROPERTY(QString startTimeField READ startTimeField NOTIFY objectChanged)
    // The field with the end of a feature's time. Empty for features of one date.
    Q_PROPERTY(QString endTimeField READ endTimeField NOTIFY objectChanged)
    // The field that tells which features are one moving thing at different times. Empty without
    // one.
    Q_PROPERTY(QString trackIdField READ trackIdField NOTIFY objectChanged)
    // A fitting step for a time slider, in `timeIntervalUnits`. 0 if the service names none.
    Q_PROPERTY(int timeInterval READ timeInterval NOTIFY objectChanged)
    // The unit of `timeInterval`.
    Q_PROPERTY(
        QmlEnums::TimeOptionsUnits timeIntervalUnits READ timeIntervalUnits NOTIFY objectChanged)
    Q_PROPERTY(QmlTimeExtent* timeExtent READ timeExtent NOTIFY objectChanged)
    // The time zone of the data.
    Q_PROPERTY(QmlTimeReference* timeReference READ timeReference NOTIFY objectChanged)
    // How the service itself treats the time of its layer. Null where it gives none.
    Q_PROPERTY(QmlTimeOptions* exportOptions READ exportOptions NOTIFY objectChanged)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using Held = HeldObject<VorlRuntimeQt::TimeInfo>;

    explicit QmlTimeInfo(QObject* parent = nullptr) : QmlObject(parent) {}
    // `info` is not null, and stays its owner's.
    QmlTimeInfo(VorlRuntimeQt::TimeInfo* info, QObject* parent)
        : QmlObject(parent), m_info(Held::lent(info)) {}

    VorlRuntimeQt::TimeInfo* rtObject() const override { return m_info.get(); }

    QString toText() const override { return m_info->toString(); }
    void setJson(const QVariantMap& json) override;

    QString startTimeField() const { return m_info->startTimeField(); }
    QString endTimeField() const { return m_info->endTimeField(); }
    QString trackIdField() const { return m_info->trackIdField(); }
    int timeInterval() const { return m_info->timeInterval(); }
    QmlEnums::TimeOptionsUnits timeIntervalUnits() const { return m_info->timeIntervalUnits(); }
    QmlTimeReference* timeReference() const;
    // Null where the service gives none.
    QmlTimeExtent* timeExtent() const;
    QmlTimeOptions* exportOptions() const;

private:
    const Held m_info;
};

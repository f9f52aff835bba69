#pragma once

#include "runtime_qml/symbols/qml_graphic.h"
#include "runtime_qt/dk/model/stop_graphic.h"

// The QML type StopGraphic is a graphic that stands for one stop of a route. Its properties are the
// graphic's attributes "Name", "RouteName", "Sequence", "TimeWindowStart" and "TimeWindowEnd".
class QmlStopGraphic : public QmlGraphic {
    Q_OBJECT
    Q_PROPERTY(QString name READ name WRITE setName NOTIFY nameChanged)
    Q_PROPERTY(QString routeName READ routeName WRITE setRouteName NOTIFY routeNameChanged)
    Q_PROPERTY(int sequence READ sequence WRITE setSequence NOTIFY sequenceChanged)
    Q_PROPERTY(QString timeWindowStart READ timeWindowStart WRITE setTimeWindowStart NOTIFY
                   timeWindowStartChanged)
    Q_PROPERTY(
        QString timeWindowEnd READ timeWindowEnd WRITE setTimeWindowEnd NOTIFY timeWindowEndChanged)

public:
    using Runtime = VorlRuntimeQt::StopGraphic;

    explicit QmlStopGraphic(QObject* parent = nullptr);
    // The stop, which may be null, stays its owner's.
    QmlStopGraphic(Runtime* stop, QObject* parent);

    Runtime* rtStop() const { return static_cast<Runtime*>(rtGraphic()); }

    QmlGraphic* clone() const override { return cloneAs<QmlStopGraphic, Runtime>(); }
    // In a declaration they are added to the stop's properties; later they replace those too.
    void setAttributes(const QVariantMap& attributes) override;

    // What directions and messages call the stop.
    QString name() const { return rtStop() ? rtStop()->name() : QString(); }
    void setName(const QString& name);
    // Stops with different ones get routes of their own from a service. A local solve ignores it.
    QString routeName() const { return rtStop() ? rtStop()->routeName() : QString(); }
    void setRouteName(const QString& name);
    // The stop's place in the order of the route, from 1 on; 0 for none. A service heeds it; a
    // local solve goes by the order of the list.
    int sequence() const { return rtStop() ? rtStop()->sequence() : 0; }
    void setSequence(int sequence);

    // The moment from which the stop can be served: milliseconds since 1970, as text, such as
    // `new Date(2026, 4, 17, 9).getTime()`. "0" is none. A service takes it as it takes the
    // parameters' `startTime`.
    QString timeWindowStart() const;
    void setTimeWindowStart(const QString& time);
    // The moment until which it should be reached, written like `timeWindowStart`.
    QString timeWindowEnd() const;
    void setTimeWindowEnd(const QString& time);

signals:
    void nameChanged();
    void routeNameChanged();
    void sequenceChanged();
    void timeWindowStartChanged();
    void timeWindowEndChanged();

private:
    template <class Getter, class Setter, class Value>
    void write(Getter get, Setter set, const Value& value);
};

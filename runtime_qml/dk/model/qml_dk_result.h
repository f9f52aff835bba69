#pragma once

#include "runtime_qml/dk/model/qml_route.h"
#include "runtime_qml/tasks/qml_feature_set.h"
#include "runtime_qt/dk/model/routing_result.h"

// The QML type DKMessage is a remark of a solve, usually a warning.
class QmlDKMessage : public QmlValue<VorlRuntimeQt::DKMessage> {
    Q_OBJECT
    Q_PROPERTY(int type READ type NOTIFY objectChanged)
    Q_PROPERTY(QString description READ description NOTIFY objectChanged)
    // Can only be written, as services give it.
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;

    // As the service gave it; a local solve has only 50, for a warning.
    int type() const { return m_value.type(); }
    // The remark itself.
    QString description() const { return m_value.description(); }
};

// The QML type DKResult is the base of the results of routes, closest facilities and service areas.
// A feature set is null where the solve gave none.
class QmlDKResult : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QmlFeatureSet* barriers READ barriers NOTIFY objectChanged)
    Q_PROPERTY(QmlFeatureSet* pointBarriers READ pointBarriers NOTIFY objectChanged)
    Q_PROPERTY(QmlFeatureSet* polylineBarriers READ polylineBarriers NOTIFY objectChanged)
    Q_PROPERTY(QmlFeatureSet* polygonBarriers READ polygonBarriers NOTIFY objectChanged)
    Q_PROPERTY(QQmlListProperty<QmlDKMessage> messages READ messages NOTIFY objectChanged)

public:
    VorlRuntimeQt::DKResult* rtDKResult() const { return m_result.get(); }
    QObject* rtObject() const override { return m_result.get(); }

    // `json` takes a service's reply.
    void setJson(const QVariantMap& json) override;

    // The barriers of all three kinds.
    QmlFeatureSet* barriers() const { return wrap(m_result->barriers()); }
    // With `returnPointBarriers`, the point barriers.
    QmlFeatureSet* pointBarriers() const { return wrap(m_result->pointBarriers()); }
    // With `returnPolylineBarriers`, the line barriers.
    QmlFeatureSet* polylineBarriers() const { return wrap(m_result->polylineBarriers()); }
    // With `returnPolygonBarriers`, the area barriers.
    QmlFeatureSet* polygonBarriers() const { return wrap(m_result->polygonBarriers()); }
    // Remarks about the solve, such as that a route takes a road that it should avoid.
    QQmlListProperty<QmlDKMessage> messages() {
        return valueList<QmlDKMessage, &QmlDKResult::rtMessages>(this);
    }

protected:
    QmlDKResult(std::shared_ptr<VorlRuntimeQt::DKResult> result, QObject* parent)
        : QmlObject(parent), m_result(std::move(result)) {}

    // The wrapper of one of the result's sets, which keeps the result; null for null.
    QmlFeatureSet* wrap(VorlRuntimeQt::FeatureSet* set) const;

private:
    QList<VorlRuntimeQt::DKMessage> rtMessages() const { return m_result->messages(); }

    const std::shared_ptr<VorlRuntimeQt::DKResult> m_result;
    mutable KeptWrappers<QmlFeatureSet> m_sets;
    mutable QList<VorlRuntimeQt::FeatureSet*> m_wrappedSets; // by the indexes of those wrappers
};

// This is the base of the results that have routes. The derived class declares the property.
class QmlResultWithRoutes : public QmlDKResult {
public:
    void setJson(const QVariantMap& json) override;

    QQmlListProperty<QmlRoute> routes() {
        return keptList<&QmlResultWithRoutes::m_routes, &QmlResultWithRoutes::rtRoutes>(this);
    }

protected:
    QmlResultWithRoutes(std::shared_ptr<VorlRuntimeQt::Result_with_routes> result, QObject* parent)
        : QmlDKResult(std::move(result), parent) {}

private:
    const std::vector<VorlRuntimeQt::Route>& rtRoutes() const {
        return static_cast<VorlRuntimeQt::Result_with_routes*>(rtDKResult())->own_routes();
    }

    KeptWrappers<QmlRoute> m_routes;
};

// The QML type RoutingResult is the answer of a route task. A local one has exactly one route.
class QmlRoutingResult : public QmlResultWithRoutes {
    Q_OBJECT
    // A service may find several, for stops with different route names.
    Q_PROPERTY(QQmlListProperty<QmlRoute> routes READ routes NOTIFY objectChanged)
    Q_PROPERTY(QmlFeatureSet* stops READ stops NOTIFY objectChanged)
    // Can only be written, with a service's reply.
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using Runtime = VorlRuntimeQt::RoutingResult;

    explicit QmlRoutingResult(QObject* parent = nullptr)
        : QmlRoutingResult(std::make_shared<Runtime>(), parent) {}
    explicit QmlRoutingResult(const std::shared_ptr<Runtime>& result, QObject* parent = nullptr)
        : QmlResultWithRoutes(result, parent) {}

    // With `returnStops`: the stops in the order in which they were given, with the attributes
    // "Name", "Sequence" and, if the route has times, "ArriveTime" and "DepartTime", which are
    // written like a direction's `eta`. A local solve leaves out the attributes that it has no use
    // for.
    QmlFeatureSet* stops() const { return wrap(static_cast<Runtime*>(rtDKResult())->stops()); }
};

#pragma once

#include "runtime_qml/base/kept_parts.h"
#include "runtime_qml/symbols/qml_feature.h"
#include "runtime_qt/tasks/identify/find_task.h"
#include "runtime_qt/tasks/identify/identify_task.h"

// This is the base of the wrappers of what a map service has found. It shares its runtime object
// with the task, and so does the wrapper of its feature.
template <class Hit>
class QmlHit : public QmlObject {
public:
    using Runtime = Hit;

    explicit QmlHit(QObject* parent = nullptr) : QmlHit(std::make_shared<Hit>(), parent) {}
    explicit QmlHit(const std::shared_ptr<Hit>& hit, QObject* parent = nullptr)
        : QmlObject(parent), m_hit(hit) {}

    QObject* rtObject() const override { return m_hit.get(); }
    void setJson(const QVariantMap& json) override {
        if (succeeds([&] { m_hit->fromVariantMap(json); }, QmlEnums::CategoryProperty))
            emitPropertiesChanged();
    }

    int layerId() const { return m_hit->layerId(); }
    QString layerName() const { return m_hit->layerName(); }
    QString displayFieldName() const { return m_hit->displayFieldName(); }
    QVariant value() const { return m_hit->value(); }

    QmlFeature* feature() const {
        QmlFeature* const wrapper = QmlFeatureFactory::create(m_hit->feature());
        if (wrapper) // the connection holds the share
            connect(wrapper, &QObject::destroyed, [share = m_hit] {});
        return keptPart(this, wrapper);
    }

protected:
    const std::shared_ptr<Hit> m_hit;
};

// The QML type IdentifyResult is one feature that lies at the geometry that was asked about. It has
// the `layerId` and `layerName` of its layer.
class QmlIdentifyResult : public QmlHit<VorlRuntimeQt::IdentifyResult> {
    Q_OBJECT
    Q_PROPERTY(int layerId READ layerId NOTIFY objectChanged)
    Q_PROPERTY(QString layerName READ layerName NOTIFY objectChanged)
    // The name of the attribute that names the layer's features best.
    Q_PROPERTY(QString displayFieldName READ displayFieldName NOTIFY objectChanged)
    // The value of that attribute.
    Q_PROPERTY(QVariant value READ value NOTIFY objectChanged)
    // With its attributes and, if they were asked for, its geometry. Null in a result that a script
    // has made, until its `json` is written.
    Q_PROPERTY(QmlFeature* feature READ feature NOTIFY objectChanged)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlHit::QmlHit;
};

// The QML type FindResult is one feature in whose attributes the text was found. It has the
// `layerId` and `layerName` of its layer.
class QmlFindResult : public QmlHit<VorlRuntimeQt::FindResult> {
    Q_OBJECT
    Q_PROPERTY(int layerId READ layerId NOTIFY objectChanged)
    Q_PROPERTY(QString layerName READ layerName NOTIFY objectChanged)
    // The name of the attribute that names the layer's features best.
    Q_PROPERTY(QString displayFieldName READ displayFieldName NOTIFY objectChanged)
    Q_PROPERTY(QString foundFieldName READ foundFieldName NOTIFY objectChanged)
    // The text of that attribute.
    Q_PROPERTY(QVariant value READ value NOTIFY objectChanged)
    // With its attributes and, if they were asked for, its geometry. Null in a result that a script
    // has made, until its `json` is written.
    Q_PROPERTY(QmlFeature* feature READ feature NOTIFY objectChanged)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlHit::QmlHit;

    // The name of the attribute in which the text was found.
    QString foundFieldName() const { return m_hit->foundFieldName(); }
};

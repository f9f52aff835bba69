#pragma once

#include "runtime_qml/dk/model/lent_object.h"
#include "runtime_qml/symbols/qml_graphic.h"
#include "runtime_qml/tasks/query/qml_spatial_filter.h"
#include "runtime_qt/dk/model/dk_features.h"

// The QML type DKFeatures is the base of the ways to give a solve its stops, facilities, incidents
// or barriers.
class QmlDKFeatures : public QmlObject {
    Q_OBJECT
    // As a service gets them.
    Q_PROPERTY(QVariantMap json READ followedJson NOTIFY objectChanged)

public:
    virtual VorlRuntimeQt::DKFeatures* rtDKFeatures() const = 0;
    QObject* rtObject() const override { return rtDKFeatures(); }

    QString toJsonString() const override { return rtDKFeatures()->toJson(); }

protected:
    explicit QmlDKFeatures(QObject* parent) : QmlObject(parent) {}
};

// The QML type DKFeaturesAsFeature gives a solve a list of graphics. It keeps them from the
// collector; one that is destroyed, or deleted by its layer, leaves a null entry that a solve
// skips.
class QmlDKFeaturesAsFeature : public QmlDKFeatures {
    Q_OBJECT
    Q_PROPERTY(QQmlListProperty<QmlGraphic> features READ features NOTIFY featuresChanged)
    Q_PROPERTY(QString url READ url WRITE setUrl NOTIFY urlChanged)
    // Tells a service that the points have heights. At first false.
    QML_PROPERTY_OF(bool, hasZ, setHasZ, *m_features, isHasZ)
    // Whether a service puts them only on streets that may be used. At first false.
    QML_PROPERTY_OF(bool, doNotLocateOnRestrictedElements, setDoNotLocateOnRestrictedElements,
                    *m_features, isDoNotLocateOnRestrictedElements)
    // Whether only the points' coordinates are sent.
    QML_PROPERTY_OF(bool, compressedRequest, setCompressedRequest, *m_features, isCompressedRequest)

public:
    using Runtime = VorlRuntimeQt::DKFeaturesAsFeature;

    explicit QmlDKFeaturesAsFeature(QObject* parent = nullptr)
        : QmlDKFeaturesAsFeature(nullptr, parent) {}
    // The features stay their owner's.
    QmlDKFeaturesAsFeature(Runtime* features, QObject* parent)
        : QmlDKFeatures(parent), m_features(features, this) {}

    Runtime* rtDKFeatures() const override { return m_features.get(); }

    // The graphics in the order in which they were added.
    QQmlListProperty<QmlGraphic> features();
    // Takes a Graphic or its JSON.
    Q_INVOKABLE void addFeature(const QVariant& feature);
    // Takes an array of Graphics or of their JSON, or one, and adds them to those that are there.
    Q_INVOKABLE void addFeatures(const QVariant& features);
    // Takes the same as `addFeatures`, and puts it in the place of those that are there.
    Q_INVOKABLE void setFeatures(const QVariant& features);
    // Leaves the list empty.
    Q_INVOKABLE void clearFeatures();

    // Where a service may fetch the features instead; a local solve cannot.
    QString url() const { return m_features->URL(); }
    void setUrl(const QString& url);

signals:
    void featuresChanged();
    void urlChanged();

private:
    using Graphics = QList<VorlRuntimeQt::Graphic*>;

    ScriptReferences& keptGraphics() const;
    Graphics keepGraphics(const QVariant& value, ScriptReferences& kept);

    int featureCount() const { return m_features->feature_count(); }
    QmlGraphic* featureAt(int index) const;

    LentObject<Runtime> m_features;
};

// The QML type DKFeaturesAsLayer has a service take the features from one of its own layers.
class QmlDKFeaturesAsLayer : public QmlDKFeatures {
    Q_OBJECT
    // The name of the layer, as the service calls it.
    QML_PROPERTY(QString, layerName, setLayerName, *m_features)
    // An SQL condition that chooses the features; without one, all count.
    QML_PROPERTY(QString, where, setWhere, *m_features)
    Q_PROPERTY(QmlSpatialFilter* spatialFilter READ spatialFilter WRITE setSpatialFilter NOTIFY
                   spatialFilterChanged)
    // Whether the service puts them only on streets that may be used. At first false.
    QML_PROPERTY_OF(bool, doNotLocateOnRestrictedElements, setDoNotLocateOnRestrictedElements,
                    *m_features, isDoNotLocateOnRestrictedElements)

public:
    using Runtime = VorlRuntimeQt::DKFeaturesAsLayer;

    explicit QmlDKFeaturesAsLayer(QObject* parent = nullptr)
        : QmlDKFeaturesAsLayer(nullptr, parent) {}
    // The features stay their owner's.
    QmlDKFeaturesAsLayer(Runtime* features, QObject* parent)
        : QmlDKFeatures(parent), m_features(features, this) {}

    Runtime* rtDKFeatures() const override { return m_features.get(); }

    // The area that the features must lie in. Both reading and writing copy it.
    QmlSpatialFilter* spatialFilter() const {
        return writablePart(this, "spatialFilter",
                            newScriptObject<QmlSpatialFilter>(m_features->spatialFilter()));
    }
    void setSpatialFilter(QmlSpatialFilter* filter);

signals:
    void spatialFilterChanged();

private:
    LentObject<Runtime> m_features;
};

// This factory makes the wrapper that suits the runtime's features.
class QmlDKFeaturesFactory {
public:
    // A new one, which is the script's; null for null and for features of neither kind.
    static QmlDKFeatures* create(VorlRuntimeQt::DKFeatures* features, QObject* parent = nullptr);
};

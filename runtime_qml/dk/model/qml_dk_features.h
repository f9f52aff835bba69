#pragma once

#include "runtime_qml/dk/model/lent_object.h"
#include "runtime_qml/symbols/qml_graphic.h"
#include "runtime_qml/tasks/query/qml_spatial_filter.h"
#include "runtime_qt/dk/model/dk_features.h"

// The QML type DKFeatures is the base of the ways to give a solve its stops, facilities, incidents
// or barriers.
class QmlDKFeatures : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QVariantMap json READ json)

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
    Q_PROPERTY(bool hasZ READ hasZ WRITE setHasZ NOTIFY hasZChanged)
    Q_PROPERTY(bool doNotLocateOnRestrictedElements READ doNotLocateOnRestrictedElements WRITE
                   setDoNotLocateOnRestrictedElements NOTIFY doNotLocateOnRestrictedElementsChanged)
    Q_PROPERTY(bool compressedRequest READ compressedRequest WRITE setCompressedRequest NOTIFY
                   compressedRequestChanged)

public:
    using Runtime = VorlRuntimeQt::DKFeaturesAsFeature;

    explicit QmlDKFeaturesAsFeature(QObject* parent = nullptr)
        : QmlDKFeaturesAsFeature(nullptr, parent) {}
    // The features stay their owner's.
    QmlDKFeaturesAsFeature(Runtime* features, QObject* parent)
        : QmlDKFeatures(parent), m_features(features, this) {}

    Runtime* rtDKFeatures() const override { return m_features.get(); }

    QQmlListProperty<QmlGraphic> features();
    // A feature is a Graphic or its JSON. The next two take an array of them, or one.
    Q_INVOKABLE void addFeature(const QVariant& feature);
    Q_INVOKABLE void addFeatures(const QVariant& features);
    Q_INVOKABLE void setFeatures(const QVariant& features);
    Q_INVOKABLE void clearFeatures();

    // Where a service may fetch the features instead. This and the following concern services only.
    QString url() const { return m_features->URL(); }
    void setUrl(const QString& url);
    bool hasZ() const { return m_features->isHasZ(); }
    void setHasZ(bool hasZ);
    bool doNotLocateOnRestrictedElements() const {
        return m_features->isDoNotLocateOnRestrictedElements();
    }
    void setDoNotLocateOnRestrictedElements(bool avoids);
    // Whether only the points' coordinates are sent.
    bool compressedRequest() const { return m_features->isCompressedRequest(); }
    void setCompressedRequest(bool compressed);

signals:
    void featuresChanged();
    void urlChanged();
    void hasZChanged();
    void doNotLocateOnRestrictedElementsChanged();
    void compressedRequestChanged();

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
    Q_PROPERTY(QString layerName READ layerName WRITE setLayerName NOTIFY layerNameChanged)
    Q_PROPERTY(QString where READ where WRITE setWhere NOTIFY whereChanged)
    Q_PROPERTY(QmlSpatialFilter* spatialFilter READ spatialFilter WRITE setSpatialFilter NOTIFY
                   spatialFilterChanged)
    Q_PROPERTY(bool doNotLocateOnRestrictedElements READ doNotLocateOnRestrictedElements WRITE
                   setDoNotLocateOnRestrictedElements NOTIFY doNotLocateOnRestrictedElementsChanged)

public:
    using Runtime = VorlRuntimeQt::DKFeaturesAsLayer;

    explicit QmlDKFeaturesAsLayer(QObject* parent = nullptr)
        : QmlDKFeaturesAsLayer(nullptr, parent) {}
    // The features stay their owner's.
    QmlDKFeaturesAsLayer(Runtime* features, QObject* parent)
        : QmlDKFeatures(parent), m_features(features, this) {}

    Runtime* rtDKFeatures() const override { return m_features.get(); }

    QString layerName() const { return m_features->layerName(); }
    void setLayerName(const QString& name);
    QString where() const { return m_features->where(); }
    void setWhere(const QString& where);
    // Both take a copy.
    QmlSpatialFilter* spatialFilter() const {
        return newScriptObject<QmlSpatialFilter>(m_features->spatialFilter());
    }
    void setSpatialFilter(QmlSpatialFilter* filter);
    bool doNotLocateOnRestrictedElements() const {
        return m_features->isDoNotLocateOnRestrictedElements();
    }
    void setDoNotLocateOnRestrictedElements(bool avoids);

signals:
    void layerNameChanged();
    void whereChanged();
    void spatialFilterChanged();
    void doNotLocateOnRestrictedElementsChanged();

private:
    LentObject<Runtime> m_features;
};

// This factory makes the wrapper that suits the runtime's features.
class QmlDKFeaturesFactory {
public:
    // A new one, which is the script's; null for null and for features of neither kind.
    static QmlDKFeatures* create(VorlRuntimeQt::DKFeatures* features, QObject* parent = nullptr);
};

#pragma once

#include "runtime_qt/dk/model/stop_graphic.h"
#include "runtime_qt/tasks/query/spatial_filter.h"

#include <QPointer>

namespace VorlRuntimeQt {

// This is the base of the ways in which a solve is given its stops, facilities, incidents or
// barriers.
class DKFeatures : public Object {
    Q_OBJECT

public:
    explicit DKFeatures(QObject* parent = nullptr) : Object(parent) {}

    // What a request holds for them: a JSON object or a text.
    virtual QVariant request_value() const { return QString(""); }
    virtual QString toJson() const;
};

// These features are a list of graphics, which stay the caller's. One that is deleted leaves a null
// entry, which a solve skips.
class DKFeaturesAsFeature : public DKFeatures {
    Q_OBJECT

public:
    explicit DKFeaturesAsFeature(QObject* parent = nullptr) : DKFeatures(parent) {}
    explicit DKFeaturesAsFeature(const QList<Graphic*>& features, QObject* parent = nullptr)
        : DKFeaturesAsFeature(features, false, false, parent) {}
    DKFeaturesAsFeature(const QList<Graphic*>& features, bool hasZ,
                        bool doNotLocateOnRestrictedElements, QObject* parent = nullptr)
        : DKFeatures(parent), features_(features.begin(), features.end()), hasZ_(hasZ),
          avoidsRestricted_(doNotLocateOnRestrictedElements) {}
    explicit DKFeaturesAsFeature(const QString& url, QObject* parent = nullptr)
        : DKFeaturesAsFeature(url, false, false, parent) {}
    DKFeaturesAsFeature(const QString& url, bool hasZ, bool doNotLocateOnRestrictedElements,
                        QObject* parent = nullptr)
        : DKFeatures(parent), url_(url), hasZ_(hasZ),
          avoidsRestricted_(doNotLocateOnRestrictedElements) {}

    QList<Graphic*> features() const { return {features_.begin(), features_.end()}; }
    int feature_count() const { return features_.size(); }
    Graphic* feature_at(int index) const { return features_.value(index); }

    void addFeature(Graphic* feature) { features_.append(feature); }
    // Skips null entries.
    template <std::derived_from<Graphic> Kind>
    void addFeatures(const QList<Kind*>& features) {
        for (Kind* const feature : features) {
            if (feature)
                addFeature(feature);
        }
    }
    void setFeatures(const QList<Graphic*>& features) {
        features_ = {features.begin(), features.end()};
    }
    void setFeatures(const QList<StopGraphic*>& stops) {
        clearFeatures();
        addFeatures(stops);
    }
    void clearFeatures() { features_.clear(); }

    // The others concern services only. This is where one may fetch the features.
    QString URL() const { return url_; }
    void setURL(const QString& url) { url_ = url; }
    bool isHasZ() const { return hasZ_; }
    void setHasZ(bool hasZ) { hasZ_ = hasZ; }
    bool isDoNotLocateOnRestrictedElements() const { return avoidsRestricted_; }
    void setDoNotLocateOnRestrictedElements(bool avoids) { avoidsRestricted_ = avoids; }
    // Whether the request has only the points' coordinates: "x,y;x,y".
    bool isCompressedRequest() const { return compressed_; }
    void setCompressedRequest(bool compressed) { compressed_ = compressed; }

    QVariant request_value() const override;

private:
    QString coordinates_text_() const;

    QList<QPointer<Graphic>> features_;
    QString url_;
    bool hasZ_ = false;
    bool avoidsRestricted_ = false;
    bool compressed_ = false;
};

// These features are taken by the service from one of its own layers.
class DKFeaturesAsLayer : public DKFeatures {
    Q_OBJECT

public:
    explicit DKFeaturesAsLayer(QObject* parent = nullptr) : DKFeatures(parent) {}
    explicit DKFeaturesAsLayer(const QString& layerName, QObject* parent = nullptr)
        : DKFeatures(parent), layerName_(layerName) {}
    DKFeaturesAsLayer(const QString& layerName, const QString& where, QObject* parent = nullptr)
        : DKFeatures(parent), layerName_(layerName), where_(where) {}
    DKFeaturesAsLayer(const QString& layerName, const SpatialFilter& filter,
                      QObject* parent = nullptr)
        : DKFeatures(parent), layerName_(layerName), filter_(filter) {}

    QString layerName() const { return layerName_; }
    void setLayerName(const QString& name) { layerName_ = name; }
    QString where() const { return where_; }
    void setWhere(const QString& where) { where_ = where; }
    SpatialFilter spatialFilter() const { return filter_; }
    void setSpatialFilter(const SpatialFilter& filter) { filter_ = filter; }
    bool isDoNotLocateOnRestrictedElements() const { return avoidsRestricted_; }
    void setDoNotLocateOnRestrictedElements(bool avoids) { avoidsRestricted_ = avoids; }

    QVariant request_value() const override;

private:
    QString layerName_;
    QString where_;
    SpatialFilter filter_;
    bool avoidsRestricted_ = false;
};

// The graphics of a list, null entries included; none for null and for any other kind.
QList<Graphic*> graphics_of(const DKFeatures* features);

} // namespace VorlRuntimeQt

#pragma once

#include "runtime_qt/core/record.h"
#include "runtime_qt/geometry/spatial_reference.h"
#include "runtime_qt/services/base/lent_objects.h"
#include "runtime_qt/services/dynamic_layers/layer_info.h"

namespace VorlRuntimeQt {

// This value says what text to look for among the attributes of a map service's layers.
//
// Dynamic layers that it is given stay the caller's, and drop out when they are deleted. A copy
// owns clones of them.
class FindParameters {
public:
    FindParameters() = default;
    FindParameters(const QString& searchText, const QList<int>& layerIds)
        : searchText_(searchText), layerIds_(layerIds) {}

    // The dynamic layers do not count.
    bool operator==(const FindParameters& other) const { return record().equal(*this, other); }

    // A search text that is empty but not null makes it non-empty.
    bool isEmpty() const;
    void clear() { *this = {}; }

    QString searchText() const { return searchText_; }
    void setSearchText(const QString& text) { searchText_ = text; }
    // Whether a value may contain the text, or must equal it.
    bool isContainsSearchText() const { return contains_; }
    void setContainsSearchText(bool contains) { contains_ = contains; }
    QStringList searchFields() const { return searchFields_; }
    void setSearchFields(const QStringList& fields) { searchFields_ = fields; }

    QList<int> layerIds() const { return layerIds_; }
    void setLayerIds(const QList<int>& ids) { layerIds_ = ids; }
    QMap<int, QString> layerDefs() const { return layerDefs_; }
    void setLayerDefs(const QMap<int, QString>& definitions) { layerDefs_ = definitions; }
    QList<LayerInfo*> dynamicLayers() const { return dynamicLayers_.all(); }
    void setDynamicLayers(const QList<LayerInfo*>& layers) { dynamicLayers_.point_to(layers); }
    // The version is sent unless it is null.
    QString geodatabaseVersion() const { return version_; }
    void setGeodatabaseVersion(const QString& version) { version_ = version; }

    bool isReturnGeometry() const { return returnGeometry_; }
    void setReturnGeometry(bool wanted) { returnGeometry_ = wanted; }
    bool isReturnZ() const { return returnZ_; }
    void setReturnZ(bool wanted) { returnZ_ = wanted; }
    bool isReturnM() const { return returnM_; }
    void setReturnM(bool wanted) { returnM_ = wanted; }
    SpatialReference outputSpatialRef() const { return reference_; }
    void setOutputSpatialRef(const SpatialReference& reference) { reference_ = reference; }
    // NaN for none.
    double maxAllowableOffset() const { return maxAllowableOffset_; }
    void setMaxAllowableOffset(double offset) { maxAllowableOffset_ = offset; }
    // Decimal places; negative for all.
    int geometryPrecision() const { return precision_; }
    void setGeometryPrecision(int places) { precision_ = places; }

    // Takes plain JSON or the items of a request. What that lacks stays as it is.
    void fromJson(const QString& json);
    void fromVariantMap(const QVariantMap& json);

    // All are texts. There are none without a search text.
    QVariantMap generateRequestParams() const;

private:
    static const Record<FindParameters>& record();

    QString searchText_;
    bool contains_ = true;
    QStringList searchFields_;
    SpatialReference reference_;
    QMap<int, QString> layerDefs_;
    QList<int> layerIds_;
    bool returnGeometry_ = true;
    double maxAllowableOffset_ = qQNaN();
    int precision_ = -1;
    Linked_objects<LayerInfo> dynamicLayers_;
    bool returnZ_ = false;
    bool returnM_ = false;
    QString version_;
};

} // namespace VorlRuntimeQt

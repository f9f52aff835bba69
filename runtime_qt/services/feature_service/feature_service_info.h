#pragma once

#include "runtime_qt/services/feature_service/feature_layer_info.h"

namespace VorlRuntimeQt {

// This value says in which ways a feature service can be synchronised.
class SyncCapabilities : public Json_record<SyncCapabilities> {
public:
    static const Record<SyncCapabilities>& record();

    // True until something has been read.
    bool isEmpty() const { return !read_; }
    // A flag stays where the JSON has none.
    void fromVariantMap(const QVariantMap& json);

    bool supportsAsync() const { return async_; }
    bool supportsRegisteringExistingData() const { return registering_; }
    bool supportsSyncDirectionControl() const { return directionControl_; }
    bool supportsPerGeodatabaseSync() const { return perGeodatabase_; }
    bool supportsPerLayerSync() const { return perLayer_; }

private:
    bool async_ = false;
    bool registering_ = false;
    bool directionControl_ = false;
    bool perGeodatabase_ = false;
    bool perLayer_ = false;
    bool read_ = false;
};

// This value says whether a feature service records its editors, and what follows from that.
class EditorTrackingInfo : public Json_record<EditorTrackingInfo> {
public:
    static const Record<EditorTrackingInfo>& record();

    // True until something has been read.
    bool isEmpty() const { return !read_; }
    // A flag stays where the JSON has none.
    void fromVariantMap(const QVariantMap& json);

    bool enableEditorTracking() const { return tracking_; }
    bool enableOwnershipAccessControl() const { return accessControl_; }
    bool allowOthersToUpdate() const { return othersUpdate_; }
    bool allowOthersToDelete() const { return othersDelete_; }

private:
    bool tracking_ = false;
    bool accessControl_ = false;
    bool othersUpdate_ = false;
    bool othersDelete_ = false;
    bool read_ = false;
};

// This is the description of a feature service.
//
// It is a value whose copies are deep. The layers that it lends live until it is destroyed or
// assigned to, and belong to the thread that read or copied it: take your own copy of a signal's
// argument.
class FeatureServiceInfo {
public:
    // These two concern the URL only. To read a service afresh, take a new value.
    bool isEmpty() const { return url_.isEmpty(); }
    void clear() { url_.clear(); }

    // The nested objects, the flags and the query formats stay where the JSON has none, and the URL
    // stays for an empty one.
    void fromJson(const QString& json, const QString& url);
    void fromVariantMap(const QVariantMap& json, const QString& url);

    QString url() const { return url_; }
    QString version() const { return version_; }
    QString serviceDescription() const { return serviceDescription_; }
    QString description() const { return description_; }
    QString copyrightText() const { return copyrightText_; }
    QString units() const { return units_; }
    int maximumRecordCount() const { return maximumRecordCount_; }

    // Lists with commas, as the service writes them.
    QString capabilities() const { return capabilities_; }
    QString supportedQueryFormats() const { return queryFormats_; }

    SpatialReference spatialReference() const { return spatialReference_; }
    Envelope fullExtent() const { return fullExtent_; }
    // In the service's spatial reference, or failing that in the full extent's.
    Envelope initialExtent() const;

    bool hasVersionedData() const { return versionedData_; }
    bool hasStaticData() const { return staticData_; }
    bool isDisconnectedEditingSupported() const { return disconnectedEditing_; }
    bool allowGeometryUpdates() const { return geometryUpdates_; }
    bool isSyncEnabled() const { return syncEnabled_; }
    bool isDefaultZEnabled() const { return defaultZEnabled_; }
    // NaN without one.
    double defaultZ() const { return defaultZ_; }

    SyncCapabilities syncCapabilities() const { return syncCapabilities_; }
    EditorTrackingInfo editorTrackingInfo() const { return editorTracking_; }
    QList<Table> tables() const { return tables_; }

    // The service itself says little about them: a layer's own `fromJson` fills in the rest.
    QList<FeatureLayerInfo*> layers() const { return layers_.all(); }
    QList<FeatureLayerInfo*> layers(const QString& name) const;
    // Null for an unknown id.
    FeatureLayerInfo* layer(int id) const;

private:
    static const Record<FeatureServiceInfo>& record();

    QString url_;
    QString version_;
    QString serviceDescription_;
    QString description_;
    QString copyrightText_;
    QString units_;
    int maximumRecordCount_ = 0;
    QString capabilities_;
    QString queryFormats_;
    SpatialReference spatialReference_;
    Envelope fullExtent_;
    Envelope initialExtent_;
    bool versionedData_ = false;
    bool staticData_ = false;
    bool disconnectedEditing_ = false;
    bool geometryUpdates_ = false;
    bool syncEnabled_ = false;
    bool defaultZEnabled_ = false;
    double defaultZ_ = qQNaN();
    SyncCapabilities syncCapabilities_;
    EditorTrackingInfo editorTracking_;
    QList<Table> tables_;
    Lent_objects<FeatureLayerInfo> layers_;
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::FeatureServiceInfo)

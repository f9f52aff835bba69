#pragma once

#include "runtime_qml/services/qml_feature_layer_info.h"
#include "runtime_qt/services/feature_service/feature_service_info.h"

// The QML type SyncCapabilities says in which ways a feature service can be synchronised. Its JSON
// can only be written.
class QmlSyncCapabilities : public QmlValue<VorlRuntimeQt::SyncCapabilities> {
    Q_OBJECT
    // Whether the service can work on a request while the app asks for its status.
    Q_PROPERTY(bool supportsAsync READ supportsAsync CONSTANT)
    // Whether a geodatabase that the service hasn't made can be registered with it.
    Q_PROPERTY(bool supportsRegisteringExistingData READ supportsRegisteringExistingData CONSTANT)
    // Whether one can only upload, or only download.
    Q_PROPERTY(bool supportsSyncDirectionControl READ supportsSyncDirectionControl CONSTANT)
    // Whether each layer can be synchronised by itself.
    Q_PROPERTY(bool supportsPerLayerSync READ supportsPerLayerSync CONSTANT)
    // Whether all layers of a geodatabase can be synchronised together.
    Q_PROPERTY(bool supportsPerGeodatabaseSync READ supportsPerGeodatabaseSync CONSTANT)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;

    bool hasJsonForm() const override { return false; }

    bool supportsAsync() const { return m_value.supportsAsync(); }
    bool supportsRegisteringExistingData() const {
        return m_value.supportsRegisteringExistingData();
    }
    bool supportsSyncDirectionControl() const { return m_value.supportsSyncDirectionControl(); }
    bool supportsPerLayerSync() const { return m_value.supportsPerLayerSync(); }
    bool supportsPerGeodatabaseSync() const { return m_value.supportsPerGeodatabaseSync(); }
};

// The QML type EditorTrackingInfo says whether a feature service records its editors. Its JSON can
// only be written.
class QmlEditorTrackingInfo : public QmlValue<VorlRuntimeQt::EditorTrackingInfo> {
    Q_OBJECT
    // Whether the service records who makes and changes features.
    Q_PROPERTY(bool enableEditorTracking READ enableEditorTracking CONSTANT)
    // Whether it depends on who made a feature what others may do to it.
    Q_PROPERTY(bool enableOwnershipAccessControl READ enableOwnershipAccessControl CONSTANT)
    // Whether users may change the features of others.
    Q_PROPERTY(bool allowOthersToUpdate READ allowOthersToUpdate CONSTANT)
    // Whether users may delete the features of others.
    Q_PROPERTY(bool allowOthersToDelete READ allowOthersToDelete CONSTANT)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;

    bool hasJsonForm() const override { return false; }

    bool enableEditorTracking() const { return m_value.enableEditorTracking(); }
    bool enableOwnershipAccessControl() const { return m_value.enableOwnershipAccessControl(); }
    bool allowOthersToUpdate() const { return m_value.allowOthersToUpdate(); }
    bool allowOthersToDelete() const { return m_value.allowOthersToDelete(); }
};

// The QML type FeatureServiceInfo describes a feature service. A ServiceInfoTask fetches it. Its
// JSON can only be written, and only in one that was fetched: one that QML creates has no `url`,
// and stays empty.
class QmlFeatureServiceInfo : public QmlValue<VorlRuntimeQt::FeatureServiceInfo> {
    Q_OBJECT
    // The service's address.
    Q_PROPERTY(QString url READ url NOTIFY changed)
    // The version of the server's software.
    Q_PROPERTY(QString version READ version NOTIFY changed)
    // Whom to name as the source of the data.
    Q_PROPERTY(QString copyrightText READ copyrightText NOTIFY changed)
    // What the data show. It may hold HTML.
    Q_PROPERTY(QString description READ description NOTIFY changed)
    // What the service is for. Many services have only one of this and `description`.
    Q_PROPERTY(QString serviceDescription READ serviceDescription NOTIFY changed)
    // What the service allows, with commas: "Create,Delete,Query,Sync,Update" for example.
    Q_PROPERTY(QString capabilities READ capabilities NOTIFY changed)
    // In which forms it answers queries, with commas.
    Q_PROPERTY(QString supportedQueryFormats READ supportedQueryFormats NOTIFY changed)
    // The units of the coordinates, as services write them.
    Q_PROPERTY(QString units READ units NOTIFY changed)
    // How many features a query gives at most.
    Q_PROPERTY(int maximumRecordCount READ maximumRecordCount NOTIFY changed)
    // Whether the data are kept in versions.
    Q_PROPERTY(bool hasVersionedData READ hasVersionedData NOTIFY changed)
    // Whether features can be edited without a connection, and sent later.
    Q_PROPERTY(
        bool isDisconnectedEditingSupported READ isDisconnectedEditingSupported NOTIFY changed)
    // Whether the data never change.
    Q_PROPERTY(bool hasStaticData READ hasStaticData NOTIFY changed)
    // Whether one may change where features lie.
    Q_PROPERTY(bool allowGeometryUpdates READ allowGeometryUpdates NOTIFY changed)
    // Whether a geodatabase can be made from the service and synchronised with it.
    // `syncCapabilities` has more.
    Q_PROPERTY(bool isSyncEnabled READ isSyncEnabled NOTIFY changed)
    // Whether geometries without heights get `defaultZ`.
    Q_PROPERTY(bool isDefaultZEnabled READ isDefaultZEnabled NOTIFY changed)
    // The height for geometries that come without. NaN if the service has none.
    Q_PROPERTY(double defaultZ READ defaultZ NOTIFY changed)
    // The spatial reference of the service's geometries.
    Q_PROPERTY(QmlSpatialReference* spatialReference READ spatialReference NOTIFY changed)
    // Where all features lie.
    Q_PROPERTY(QmlEnvelope* fullExtent READ fullExtent NOTIFY changed)
    // What a map shows first.
    Q_PROPERTY(QmlEnvelope* initialExtent READ initialExtent NOTIFY changed)
    // In which ways it can be synchronised.
    Q_PROPERTY(QmlSyncCapabilities* syncCapabilities READ syncCapabilities NOTIFY changed)
    // Whether it records its editors.
    Q_PROPERTY(QmlEditorTrackingInfo* editorTrackingInfo READ editorTrackingInfo NOTIFY changed)
    // The whole description of each layer, which the ServiceInfoTask has fetched along with the
    // service's.
    Q_PROPERTY(QQmlListProperty<QmlFeatureLayerInfo> layers READ layers NOTIFY changed)
    // The layers without geometry.
    Q_PROPERTY(QQmlListProperty<QmlTable> tables READ tables NOTIFY changed)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;

    QString url() const { return m_value.url(); }
    QString version() const { return m_value.version(); }
    QString copyrightText() const { return m_value.copyrightText(); }
    QString description() const { return m_value.description(); }
    QString serviceDescription() const { return m_value.serviceDescription(); }
    QString capabilities() const { return m_value.capabilities(); }
    QString supportedQueryFormats() const { return m_value.supportedQueryFormats(); }
    QString units() const { return m_value.units(); }
    int maximumRecordCount() const { return m_value.maximumRecordCount(); }
    bool hasVersionedData() const { return m_value.hasVersionedData(); }
    bool isDisconnectedEditingSupported() const { return m_value.isDisconnectedEditingSupported(); }
    bool hasStaticData() const { return m_value.hasStaticData(); }
    bool allowGeometryUpdates() const { return m_value.allowGeometryUpdates(); }
    bool isSyncEnabled() const { return m_value.isSyncEnabled(); }
    bool isDefaultZEnabled() const { return m_value.isDefaultZEnabled(); }
    double defaultZ() const { return m_value.defaultZ(); }
    QmlSpatialReference* spatialReference() const {
        return newScriptObject<QmlSpatialReference>(m_value.spatialReference());
    }
    QmlEnvelope* fullExtent() const { return newScriptObject<QmlEnvelope>(m_value.fullExtent()); }
    QmlEnvelope* initialExtent() const {
        return newScriptObject<QmlEnvelope>(m_value.initialExtent());
    }
    QmlSyncCapabilities* syncCapabilities() const {
        return newScriptObject<QmlSyncCapabilities>(m_value.syncCapabilities());
    }
    QmlEditorTrackingInfo* editorTrackingInfo() const {
        return newScriptObject<QmlEditorTrackingInfo>(m_value.editorTrackingInfo());
    }
    QQmlListProperty<QmlFeatureLayerInfo> layers();
    QQmlListProperty<QmlTable> tables();

    void setJson(const QVariantMap& json) override;

signals:
    // Sent when `json` is written. Any property may have changed.
    void changed();

private:
    QList<VorlRuntimeQt::FeatureLayerInfo*> rtLayers() const { return m_value.layers(); }
    QList<VorlRuntimeQt::Table> rtTables() const { return m_value.tables(); }
};

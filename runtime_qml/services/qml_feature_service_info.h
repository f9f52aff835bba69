#pragma once

#include "runtime_qml/services/qml_feature_layer_info.h"
#include "runtime_qt/services/feature_service/feature_service_info.h"

// The QML type SyncCapabilities says in which ways a feature service can be synchronised. Its JSON
// can only be written.
class QmlSyncCapabilities : public QmlValue<VorlRuntimeQt::SyncCapabilities> {
    Q_OBJECT
    Q_PROPERTY(bool supportsAsync READ supportsAsync CONSTANT)
    Q_PROPERTY(bool supportsRegisteringExistingData READ supportsRegisteringExistingData CONSTANT)
    Q_PROPERTY(bool supportsSyncDirectionControl READ supportsSyncDirectionControl CONSTANT)
    Q_PROPERTY(bool supportsPerLayerSync READ supportsPerLayerSync CONSTANT)
    Q_PROPERTY(bool supportsPerGeodatabaseSync READ supportsPerGeodatabaseSync CONSTANT)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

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
    Q_PROPERTY(bool enableEditorTracking READ enableEditorTracking CONSTANT)
    Q_PROPERTY(bool enableOwnershipAccessControl READ enableOwnershipAccessControl CONSTANT)
    Q_PROPERTY(bool allowOthersToUpdate READ allowOthersToUpdate CONSTANT)
    Q_PROPERTY(bool allowOthersToDelete READ allowOthersToDelete CONSTANT)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

public:
    using QmlValue::QmlValue;

    bool hasJsonForm() const override { return false; }

    bool enableEditorTracking() const { return m_value.enableEditorTracking(); }
    bool enableOwnershipAccessControl() const { return m_value.enableOwnershipAccessControl(); }
    bool allowOthersToUpdate() const { return m_value.allowOthersToUpdate(); }
    bool allowOthersToDelete() const { return m_value.allowOthersToDelete(); }
};

// The QML type FeatureServiceInfo describes a feature service. Its JSON can only be written, and
// only once it has a URL.
class QmlFeatureServiceInfo : public QmlValue<VorlRuntimeQt::FeatureServiceInfo> {
    Q_OBJECT
    Q_PROPERTY(QString url READ url NOTIFY changed)
    Q_PROPERTY(QString version READ version NOTIFY changed)
    Q_PROPERTY(QString copyrightText READ copyrightText NOTIFY changed)
    Q_PROPERTY(QString description READ description NOTIFY changed)
    Q_PROPERTY(QString serviceDescription READ serviceDescription NOTIFY changed)
    Q_PROPERTY(QString capabilities READ capabilities NOTIFY changed)
    Q_PROPERTY(QString supportedQueryFormats READ supportedQueryFormats NOTIFY changed)
    Q_PROPERTY(QString units READ units NOTIFY changed)
    Q_PROPERTY(int maximumRecordCount READ maximumRecordCount NOTIFY changed)
    Q_PROPERTY(bool hasVersionedData READ hasVersionedData NOTIFY changed)
    Q_PROPERTY(
        bool isDisconnectedEditingSupported READ isDisconnectedEditingSupported NOTIFY changed)
    Q_PROPERTY(bool hasStaticData READ hasStaticData NOTIFY changed)
    Q_PROPERTY(bool allowGeometryUpdates READ allowGeometryUpdates NOTIFY changed)
    Q_PROPERTY(bool isSyncEnabled READ isSyncEnabled NOTIFY changed)
    Q_PROPERTY(bool isDefaultZEnabled READ isDefaultZEnabled NOTIFY changed)
    Q_PROPERTY(double defaultZ READ defaultZ NOTIFY changed)
    Q_PROPERTY(QmlSpatialReference* spatialReference READ spatialReference NOTIFY changed)
    Q_PROPERTY(QmlEnvelope* fullExtent READ fullExtent NOTIFY changed)
    Q_PROPERTY(QmlEnvelope* initialExtent READ initialExtent NOTIFY changed)
    Q_PROPERTY(QmlSyncCapabilities* syncCapabilities READ syncCapabilities NOTIFY changed)
    Q_PROPERTY(QmlEditorTrackingInfo* editorTrackingInfo READ editorTrackingInfo NOTIFY changed)
    Q_PROPERTY(QQmlListProperty<QmlFeatureLayerInfo> layers READ layers NOTIFY changed)
    Q_PROPERTY(QQmlListProperty<QmlTable> tables READ tables NOTIFY changed)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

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
    void changed();

private:
    QList<VorlRuntimeQt::FeatureLayerInfo*> rtLayers() const { return m_value.layers(); }
    QList<VorlRuntimeQt::Table> rtTables() const { return m_value.tables(); }
};

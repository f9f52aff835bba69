#pragma once

#include "runtime_qml/base/qml_list.h"
#include "runtime_qml/base/qml_value.h"
#include "runtime_qt/gdb/sync/sync_geodatabase_parameters.h"

// The QML type LayerSyncInfo says in which direction one layer of a geodatabase is synced.
class QmlLayerSyncInfo : public QmlValue<VorlRuntimeQt::LayerSyncInfo> {
    Q_OBJECT
    Q_PROPERTY(int layerId READ layerId WRITE setLayerId NOTIFY layerIdChanged)
    Q_PROPERTY(QmlEnums::SyncDirection syncDirection READ syncDirection WRITE setSyncDirection
                   NOTIFY syncDirectionChanged)
    // As it is sent to the service.
    Q_PROPERTY(QVariantMap json READ json WRITE writeJson)

public:
    using Value = VorlRuntimeQt::LayerSyncInfo;
    using QmlValue::QmlValue;

    // The id of the layer in the service.
    int layerId() const { return m_value.layerId(); }
    void setLayerId(int id) {
        change(m_value, &Value::layerId, &Value::setLayerId, id, &QmlLayerSyncInfo::layerIdChanged);
    }
    // Whether to fetch the service's edits, to send those made here, or both, as at first.
    QmlEnums::SyncDirection syncDirection() const { return m_value.syncDirection(); }
    void setSyncDirection(QmlEnums::SyncDirection direction) {
        change(m_value, &Value::syncDirection, &Value::setSyncDirection, direction,
               &QmlLayerSyncInfo::syncDirectionChanged);
    }

signals:
    void layerIdChanged();
    void syncDirectionChanged();
};

// The QML type SyncGeodatabaseParameters says how a geodatabase is synced with its service. Take
// one from the Geodatabase, which knows its replica. Its layer sync infos are copies, both ways,
// and its `json` reads as the request, which lacks the sync model.
class QmlSyncGeodatabaseParameters : public QmlValue<VorlRuntimeQt::SyncGeodatabaseParameters> {
    Q_OBJECT
    Q_PROPERTY(QmlEnums::SyncDirection syncDirection READ syncDirection WRITE setSyncDirection
                   NOTIFY syncDirectionChanged)
    Q_PROPERTY(QQmlListProperty<QmlLayerSyncInfo> layerSyncInfos READ layerSyncInfos NOTIFY
                   layerSyncInfosChanged)
    Q_PROPERTY(QVariantMap json READ json WRITE writeJson)
    Q_CLASSINFO("DefaultProperty", "layerSyncInfos")

public:
    using Value = VorlRuntimeQt::SyncGeodatabaseParameters;
    using QmlValue::QmlValue;

    QVariantMap json() const override { return m_value.generateRequestParams(); }

    // Whether to fetch the service's edits, to send those made here, or both, as at first. The
    // layers' own directions can only narrow that.
    QmlEnums::SyncDirection syncDirection() const { return m_value.syncDirection(); }
    void setSyncDirection(QmlEnums::SyncDirection direction) {
        change(m_value, &Value::syncDirection, &Value::setSyncDirection, direction,
               &Self::syncDirectionChanged);
    }
    // For a geodatabase that is synced layer by layer: the direction for each layer.
    QQmlListProperty<QmlLayerSyncInfo> layerSyncInfos();

signals:
    void syncDirectionChanged();
    void layerSyncInfosChanged();

private:
    using Self = QmlSyncGeodatabaseParameters;

    int layerCount() const { return m_value.layerSyncInfos().size(); }
    QmlLayerSyncInfo* layerAt(int index) const {
        return newScriptObject<QmlLayerSyncInfo>(m_value.layerSyncInfos()[index]);
    }
    void appendLayer(QmlLayerSyncInfo* layer);
    void replaceLayer(int index, QmlLayerSyncInfo* layer);
    void clearLayers();
};

/*
 * Makes the classes for feature tables, their iterators and results, geodatabases and geodatabase
 * syncing known to QML under the import `uri`, and then fills the factories for tasks, features
 * and tables. The first part lets a QML document name the types; the second lets C++ choose a
 * wrapper class for a runtime object at run time. Both must have run before a document that
 * imports `uri` is loaded.
 */
#include "runtime_qml/gdb/gdb_types.h"

#include "runtime_qml/gdb/qml_geodatabase_attachment_model.h"
#include "runtime_qml/gdb/qml_geodatabase_feature_table.h"
#include "runtime_qml/gdb/service/qml_geodatabase_feature_service_table.h"
#include "runtime_qml/gdb/sync/qml_generate_geodatabase_parameters.h"
#include "runtime_qml/gdb/sync/qml_geodatabase_sync_task.h"
#include "runtime_qml/gdb/sync/qml_sync_geodatabase_parameters.h"
#include "runtime_qml/tasks/qml_task_factory.h"
#include "runtime_qt/gdb/service/geodatabase_feature_service_table.h"
#include "utility_qt/plugin_utility.h"

void registerGeodatabaseTypes(const char* uri) {
    using namespace PluginUtility;
    registerUncreatableType<QmlFeatureTable>(uri, "FeatureTable");
    registerType<QmlFeatureResult>(uri, "FeatureResult");
    // The iterator types registered as uncreatable have no constructor without a runtime iterator,
    // so QML can name them but gets them only from C++. FeatureQueryIterator can be created, as it
    // makes an empty runtime iterator itself.
    registerUncreatableType<QmlFeatureIterator>(uri, "FeatureIterator");
    registerType<QmlFeatureQueryIterator>(uri, "FeatureQueryIterator");
    registerType<QmlAggregateFeatureIterator>(uri, "AggregateFeatureIterator");
    registerUncreatableType<QmlFeatureTableIterator>(uri, "FeatureTableIterator");
    registerType<QmlFeatureEditError>(uri, "FeatureEditError");

    registerType<QmlGeodatabase>(uri, "Geodatabase");
    registerType<QmlGeodatabaseFeatureTable>(uri, "GeodatabaseFeatureTable");
    registerType<QmlGeodatabaseFeatureServiceTable>(uri, "GeodatabaseFeatureServiceTable");
    registerType<QmlGeodatabaseFeatureTableIterator>(uri, "GeodatabaseFeatureTableIterator");
    registerType<QmlGeodatabaseFeature>(uri, "GeodatabaseFeature");
    registerType<QmlRelationship>(uri, "Relationship");
    registerType<QmlGeodatabaseAttachment>(uri, "GeodatabaseAttachment");
    registerUncreatableType<QmlGeodatabaseAttachmentModel>(uri, "GeodatabaseAttachmentModel");
    registerUncreatableType<QmlGeodatabaseEditError>(uri, "GeodatabaseEditError");
    registerUncreatableType<QmlAttachmentEditResult>(uri, "AttachmentEditResult");
    registerUncreatableType<QmlGeodatabaseFeatureTableEditErrors>(
        uri, "GeodatabaseFeatureTableEditErrors");

    registerType<QmlGeodatabaseSyncTask>(uri, "GeodatabaseSyncTask");
    registerType<QmlGeodatabaseSyncStatusInfo>(uri, "GeodatabaseSyncStatusInfo");
    registerType<QmlGenerateGeodatabaseParameters>(uri, "GenerateGeodatabaseParameters");
    registerType<QmlLayerQuery>(uri, "LayerQuery");
    registerType<QmlSyncGeodatabaseParameters>(uri, "SyncGeodatabaseParameters");
    registerType<QmlLayerSyncInfo>(uri, "LayerSyncInfo");

    QmlTaskFactory::addTask<QmlGeodatabaseSyncTask>();
    QmlFeatureFactory::addWrapper<VorlRuntimeQt::GeodatabaseFeature, QmlGeodatabaseFeature>();
    // QmlFeatureTableFactory::create tries its entries in turn and stops at the first whose
    // runtime class the table casts to. A table that fits none gets a plain QmlFeatureTable,
    // without the members of the derived wrappers.
    QmlFeatureTableFactory::addWrapper<VorlRuntimeQt::GeodatabaseFeatureTable,
                                       QmlGeodatabaseFeatureTable>();
    QmlFeatureTableFactory::addWrapper<VorlRuntimeQt::GeodatabaseFeatureServiceTable,
                                       QmlGeodatabaseFeatureServiceTable>();
}

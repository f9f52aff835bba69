/*
 * Makes the portal classes known to QML under the given module uri, pairing each C++ class with
 * the name that scripts use. The choice between the two helpers decides whether a script may
 * create an object itself or only use one that C++ hands to it. The names are part of the module's
 * interface: changing one breaks the scripts that use it, although the C++ code still compiles.
 */
#include "runtime_qml/portal/portal_types.h"

#include "runtime_qml/portal/qml_portal_changes.h"
#include "runtime_qml/portal/qml_portal_downloads.h"
#include "runtime_qml/portal/qml_portal_searches.h"
#include "utility_qt/plugin_utility.h"

void registerPortalTypes(const char* uri) {
    using namespace PluginUtility;
    registerType<QmlPortal>(uri, "Portal");
    registerType<QmlPortalRestValue>(uri, "PortalRestValue");
    registerType<QmlPortalTask>(uri, "PortalTask");
    // Uncreatable: a script can name the type and read such an object, but writing `PortalUserInfo
    // {}` is an error.
    registerUncreatableType<QmlPortalUserInfo>(uri, "PortalUserInfo");
    registerUncreatableType<QmlPortalGroupInfo>(uri, "PortalGroupInfo");
    registerUncreatableType<QmlPortalInfo>(uri, "PortalInfo");
    // Creatable, unlike the infos around it, because a script also fills one in to describe an
    // item that it wants to add or update.
    registerType<QmlPortalItemInfo>(uri, "PortalItemInfo");
    registerUncreatableType<QmlPortalFolderInfo>(uri, "PortalFolderInfo");
    registerUncreatableType<QmlPortalResourceInfo>(uri, "PortalResourceInfo");
    registerUncreatableType<QmlPortalServiceInfo>(uri, "PortalServiceInfo");
    registerUncreatableType<QmlPortalProgressInfo>(uri, "PortalProgressInfo");
    // Scripts fill in the parameter objects themselves, so these must be creatable.
    registerType<QmlPortalSearchParameters>(uri, "PortalSearchParameters");
    registerType<QmlPortalShareItemParameters>(uri, "PortalShareItemParameters");
    registerType<QmlPortalAddResourceParameters>(uri, "PortalAddResourceParameters");
    registerType<QmlPortalAnalyzeParameters>(uri, "PortalAnalyzeParameters");
    registerType<QmlPortalPublishItemParameters>(uri, "PortalPublishItemParameters");
    registerType<QmlPortalSearchItems>(uri, "PortalSearchItems");
    registerType<QmlPortalSearchGroups>(uri, "PortalSearchGroups");
    registerType<QmlPortalSearchUsers>(uri, "PortalSearchUsers");
    // Not to be confused with PortalInfo above: the two are separate classes, and only this one
    // can be created in a script.
    registerType<QmlPortalDownloadInfo>(uri, "PortalDownloadInfo");
    registerType<QmlPortalDownloadItemInfo>(uri, "PortalDownloadItemInfo");
    registerType<QmlPortalDownloadGroupInfo>(uri, "PortalDownloadGroupInfo");
    registerType<QmlPortalDownloadUserInfo>(uri, "PortalDownloadUserInfo");
    registerType<QmlPortalDownloadUserContent>(uri, "PortalDownloadUserContent");
    registerType<QmlPortalDownloadResources>(uri, "PortalDownloadResources");
    registerType<QmlPortalDownloadItemData>(uri, "PortalDownloadItemData");
    registerType<QmlPortalDownloadItemThumbnail>(uri, "PortalDownloadItemThumbnail");
    registerType<QmlPortalDownloadUserThumbnail>(uri, "PortalDownloadUserThumbnail");
    registerType<QmlPortalDownloadResourceData>(uri, "PortalDownloadResourceData");
    registerType<QmlPortalAddItem>(uri, "PortalAddItem");
    registerType<QmlPortalUpdateItem>(uri, "PortalUpdateItem");
    registerType<QmlPortalDeleteItem>(uri, "PortalDeleteItem");
    registerType<QmlPortalShareItem>(uri, "PortalShareItem");
    registerType<QmlPortalAddResource>(uri, "PortalAddResource");
    registerType<QmlPortalRemoveResource>(uri, "PortalRemoveResource");
    registerType<QmlPortalAnalyze>(uri, "PortalAnalyze");
    registerType<QmlPortalPublishItem>(uri, "PortalPublishItem");
}

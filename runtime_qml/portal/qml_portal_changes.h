#pragma once

#include "runtime_qml/portal/qml_content_infos.h"
#include "runtime_qml/portal/qml_portal_parameters.h"
#include "runtime_qml/portal/qml_portal_task.h"
#include "runtime_qt/portal/tasks/portal_changes.h"

// The QML type PortalAddItem makes an item.
class QmlPortalAddItem : public QmlPortalOperation<VorlRuntimeQt::PortalAddItem> {
    Q_OBJECT
    // The id of the folder that the portal has put it in. Empty for the top one.
    QML_PROPERTY(QString, folder, setFolder, rt())
    QML_PROPERTY(QString, itemId, setItemId, rt())
    QML_PROPERTY(bool, success, setSuccess, rt())

public:
    using QmlPortalOperation::QmlPortalOperation;

    // Adds the item, with its file and thumbnail, to the content of its `owner`, or else of the
    // signed-in user. An `ownerFolder` says into which folder.
    Q_INVOKABLE void addItem(QmlPortalItemInfo* itemInfo) {
        startRequest([&] { rt().addItem(QmlPortalItemInfo::rtArgument(itemInfo)); });
    }
};

// The QML type PortalUpdateItem changes an item's description or content.
class QmlPortalUpdateItem : public QmlPortalOperation<VorlRuntimeQt::PortalUpdateItem> {
    Q_OBJECT
    QML_PROPERTY(QString, itemId, setItemId, rt())
    QML_PROPERTY(bool, success, setSuccess, rt())

public:
    using QmlPortalOperation::QmlPortalOperation;

    // Sends all that `itemInfo` holds. It needs an `itemId`, and an `ownerFolder` if it lies in a
    // folder. Without an `owner` it is the signed-in user's.
    Q_INVOKABLE void updateItem(QmlPortalItemInfo* itemInfo) {
        startRequest([&] { rt().updateItem(QmlPortalItemInfo::rtArgument(itemInfo)); });
    }
};

// The QML type PortalDeleteItem removes an item.
class QmlPortalDeleteItem : public QmlPortalOperation<VorlRuntimeQt::PortalDeleteItem> {
    Q_OBJECT
    QML_PROPERTY(QString, itemId, setItemId, rt())
    QML_PROPERTY(bool, success, setSuccess, rt())

public:
    using QmlPortalOperation::QmlPortalOperation;

    // The item needs an `itemId`, and an `ownerFolder` if it lies in a folder. Without an `owner`
    // it is the signed-in user's.
    Q_INVOKABLE void deleteItem(QmlPortalItemInfo* itemInfo) {
        startRequest([&] { rt().deleteItem(QmlPortalItemInfo::rtArgument(itemInfo)); });
    }
};

// The QML type PortalShareItem sets who may see an item.
class QmlPortalShareItem : public QmlPortalOperation<VorlRuntimeQt::PortalShareItem> {
    Q_OBJECT
    QML_PROPERTY(QString, itemId, setItemId, rt())

public:
    using QmlPortalOperation::QmlPortalOperation;

    // The item needs an `itemId`, and an `ownerFolder` if it lies in a folder. Without an `owner`
    // it is the signed-in user's.
    Q_INVOKABLE void shareItem(QmlPortalItemInfo* itemInfo,
                               QmlPortalShareItemParameters* parameters) {
        startRequest([&] {
            rt().shareItem(QmlPortalItemInfo::rtArgument(itemInfo),
                           QmlPortalShareItemParameters::rtArgument(parameters));
        });
    }
};

// The QML type PortalAddResource gives a portal a file of its own.
class QmlPortalAddResource : public QmlPortalOperation<VorlRuntimeQt::PortalAddResource> {
    Q_OBJECT
    QML_PROPERTY(bool, success, setSuccess, rt())

public:
    using QmlPortalOperation::QmlPortalOperation;

    // Stores the file or text under the `key` of `parameters`.
    Q_INVOKABLE void addResource(QmlPortalAddResourceParameters* parameters) {
        startRequest(
            [&] { rt().addResource(QmlPortalAddResourceParameters::rtArgument(parameters)); });
    }
};

// The QML type PortalRemoveResource removes one of a portal's own files.
class QmlPortalRemoveResource : public QmlPortalOperation<VorlRuntimeQt::PortalRemoveResource> {
    Q_OBJECT
    QML_PROPERTY(bool, success, setSuccess, rt())

public:
    using QmlPortalOperation::QmlPortalOperation;

    // By the `key` of its PortalResourceInfo. An empty one fails.
    Q_INVOKABLE void removeResource(const QString& key) {
        startRequest([&] { rt().removeResource(key); });
    }
};

// The QML type PortalAnalyze asks with which parameters an item could be published.
class QmlPortalAnalyze : public QmlPortalOperation<VorlRuntimeQt::PortalAnalyze> {
    Q_OBJECT
    // What the portal suggests. Hand it to PortalPublishItemParameters, changed or as it is.
    QML_PROPERTY(QVariantMap, publishParameters, setPublishParameters, rt())

public:
    using QmlPortalOperation::QmlPortalOperation;

    // Needs a file type that can be published. The answer is in `publishParameters`.
    Q_INVOKABLE void analyze(QmlPortalAnalyzeParameters* parameters) {
        startRequest([&] { rt().analyze(QmlPortalAnalyzeParameters::rtArgument(parameters)); });
    }
};

// The QML type PortalPublishItem makes a service of an item.
class QmlPortalPublishItem : public QmlPortalOperation<VorlRuntimeQt::PortalPublishItem> {
    Q_OBJECT
    // The services that were made, once the request has completed.
    Q_PROPERTY(QQmlListProperty<QmlPortalServiceInfo> services READ services NOTIFY servicesChanged)

public:
    using QmlPortalOperation::QmlPortalOperation;

    QQmlListProperty<QmlPortalServiceInfo> services() {
        return resultList<QmlPortalServiceInfo, VorlRuntimeQt::PortalConstants::KEY_SERVICES>();
    }
    // Needs a signed-in user. Completes when the portal has finished the job, which may take
    // minutes. Meanwhile `requestProgress` goes by 33, 66 and 100 per cent.
    Q_INVOKABLE void publishItem(QmlPortalPublishItemParameters* parameters) {
        startRequest(
            [&] { rt().publishItem(QmlPortalPublishItemParameters::rtArgument(parameters)); });
    }

signals:
    void servicesChanged();
};

#pragma once

#include "runtime_qml/portal/qml_content_infos.h"
#include "runtime_qml/portal/qml_portal_parameters.h"
#include "runtime_qml/portal/qml_portal_task.h"
#include "runtime_qt/portal/tasks/portal_changes.h"

// The QML type PortalAddItem makes an item.
class QmlPortalAddItem : public QmlPortalOperation<VorlRuntimeQt::PortalAddItem> {
    Q_OBJECT
    Q_PROPERTY(QString folder READ folder WRITE setFolder NOTIFY folderChanged)
    Q_PROPERTY(QString itemId READ itemId WRITE setItemId NOTIFY itemIdChanged)
    Q_PROPERTY(bool success READ success WRITE setSuccess NOTIFY successChanged)

public:
    using QmlPortalOperation::QmlPortalOperation;

    QString folder() const { return rt().folder(); }
    void setFolder(const QString& value) {
        change(rt(), &Runtime::folder, &Runtime::setFolder, value,
               &QmlPortalAddItem::folderChanged);
    }
    QString itemId() const { return rt().itemId(); }
    void setItemId(const QString& value) {
        change(rt(), &Runtime::itemId, &Runtime::setItemId, value,
               &QmlPortalAddItem::itemIdChanged);
    }
    bool success() const { return rt().success(); }
    void setSuccess(bool value) {
        change(rt(), &Runtime::success, &Runtime::setSuccess, value,
               &QmlPortalAddItem::successChanged);
    }
    Q_INVOKABLE void addItem(QmlPortalItemInfo* itemInfo) {
        startRequest([&] { rt().addItem(QmlPortalItemInfo::rtValueOf(itemInfo)); });
    }

signals:
    void folderChanged();
    void itemIdChanged();
    void successChanged();
};

// The QML type PortalUpdateItem changes an item's description or content.
class QmlPortalUpdateItem : public QmlPortalOperation<VorlRuntimeQt::PortalUpdateItem> {
    Q_OBJECT
    Q_PROPERTY(QString itemId READ itemId WRITE setItemId NOTIFY itemIdChanged)
    Q_PROPERTY(bool success READ success WRITE setSuccess NOTIFY successChanged)

public:
    using QmlPortalOperation::QmlPortalOperation;

    QString itemId() const { return rt().itemId(); }
    void setItemId(const QString& value) {
        change(rt(), &Runtime::itemId, &Runtime::setItemId, value,
               &QmlPortalUpdateItem::itemIdChanged);
    }
    bool success() const { return rt().success(); }
    void setSuccess(bool value) {
        change(rt(), &Runtime::success, &Runtime::setSuccess, value,
               &QmlPortalUpdateItem::successChanged);
    }
    Q_INVOKABLE void updateItem(QmlPortalItemInfo* itemInfo) {
        startRequest([&] { rt().updateItem(QmlPortalItemInfo::rtValueOf(itemInfo)); });
    }

signals:
    void itemIdChanged();
    void successChanged();
};

// The QML type PortalDeleteItem removes an item.
class QmlPortalDeleteItem : public QmlPortalOperation<VorlRuntimeQt::PortalDeleteItem> {
    Q_OBJECT
    Q_PROPERTY(QString itemId READ itemId WRITE setItemId NOTIFY itemIdChanged)
    Q_PROPERTY(bool success READ success WRITE setSuccess NOTIFY successChanged)

public:
    using QmlPortalOperation::QmlPortalOperation;

    QString itemId() const { return rt().itemId(); }
    void setItemId(const QString& value) {
        change(rt(), &Runtime::itemId, &Runtime::setItemId, value,
               &QmlPortalDeleteItem::itemIdChanged);
    }
    bool success() const { return rt().success(); }
    void setSuccess(bool value) {
        change(rt(), &Runtime::success, &Runtime::setSuccess, value,
               &QmlPortalDeleteItem::successChanged);
    }
    Q_INVOKABLE void deleteItem(QmlPortalItemInfo* itemInfo) {
        startRequest([&] { rt().deleteItem(QmlPortalItemInfo::rtValueOf(itemInfo)); });
    }

signals:
    void itemIdChanged();
    void successChanged();
};

// The QML type PortalShareItem sets who may see an item.
class QmlPortalShareItem : public QmlPortalOperation<VorlRuntimeQt::PortalShareItem> {
    Q_OBJECT
    Q_PROPERTY(QString itemId READ itemId WRITE setItemId NOTIFY itemIdChanged)

public:
    using QmlPortalOperation::QmlPortalOperation;

    QString itemId() const { return rt().itemId(); }
    void setItemId(const QString& value) {
        change(rt(), &Runtime::itemId, &Runtime::setItemId, value,
               &QmlPortalShareItem::itemIdChanged);
    }
    Q_INVOKABLE void shareItem(QmlPortalItemInfo* itemInfo,
                               QmlPortalShareItemParameters* parameters) {
        startRequest([&] {
            rt().shareItem(QmlPortalItemInfo::rtValueOf(itemInfo),
                           QmlPortalShareItemParameters::rtValueOf(parameters));
        });
    }

signals:
    void itemIdChanged();
};

// The QML type PortalAddResource gives a portal a file of its own.
class QmlPortalAddResource : public QmlPortalOperation<VorlRuntimeQt::PortalAddResource> {
    Q_OBJECT
    Q_PROPERTY(bool success READ success WRITE setSuccess NOTIFY successChanged)

public:
    using QmlPortalOperation::QmlPortalOperation;

    bool success() const { return rt().success(); }
    void setSuccess(bool value) {
        change(rt(), &Runtime::success, &Runtime::setSuccess, value,
               &QmlPortalAddResource::successChanged);
    }
    Q_INVOKABLE void addResource(QmlPortalAddResourceParameters* parameters) {
        startRequest(
            [&] { rt().addResource(QmlPortalAddResourceParameters::rtValueOf(parameters)); });
    }

signals:
    void successChanged();
};

// The QML type PortalRemoveResource removes one of a portal's own files.
class QmlPortalRemoveResource : public QmlPortalOperation<VorlRuntimeQt::PortalRemoveResource> {
    Q_OBJECT
    Q_PROPERTY(bool success READ success WRITE setSuccess NOTIFY successChanged)

public:
    using QmlPortalOperation::QmlPortalOperation;

    bool success() const { return rt().success(); }
    void setSuccess(bool value) {
        change(rt(), &Runtime::success, &Runtime::setSuccess, value,
               &QmlPortalRemoveResource::successChanged);
    }
    Q_INVOKABLE void removeResource(const QString& key) {
        startRequest([&] { rt().removeResource(key); });
    }

signals:
    void successChanged();
};

// The QML type PortalAnalyze asks with which parameters an item could be published.
class QmlPortalAnalyze : public QmlPortalOperation<VorlRuntimeQt::PortalAnalyze> {
    Q_OBJECT
    Q_PROPERTY(QVariantMap publishParameters READ publishParameters WRITE setPublishParameters
                   NOTIFY publishParametersChanged)

public:
    using QmlPortalOperation::QmlPortalOperation;

    QVariantMap publishParameters() const { return rt().publishParameters(); }
    void setPublishParameters(const QVariantMap& value) {
        change(rt(), &Runtime::publishParameters, &Runtime::setPublishParameters, value,
               &QmlPortalAnalyze::publishParametersChanged);
    }
    Q_INVOKABLE void analyze(QmlPortalAnalyzeParameters* parameters) {
        startRequest([&] { rt().analyze(QmlPortalAnalyzeParameters::rtValueOf(parameters)); });
    }

signals:
    void publishParametersChanged();
};

// The QML type PortalPublishItem makes a service of an item.
class QmlPortalPublishItem : public QmlPortalOperation<VorlRuntimeQt::PortalPublishItem> {
    Q_OBJECT
    Q_PROPERTY(QQmlListProperty<QmlPortalServiceInfo> services READ services NOTIFY servicesChanged)

public:
    using QmlPortalOperation::QmlPortalOperation;

    QQmlListProperty<QmlPortalServiceInfo> services() {
        return resultList<QmlPortalServiceInfo, VorlRuntimeQt::PortalConstants::KEY_SERVICES>();
    }
    Q_INVOKABLE void publishItem(QmlPortalPublishItemParameters* parameters) {
        startRequest(
            [&] { rt().publishItem(QmlPortalPublishItemParameters::rtValueOf(parameters)); });
    }

signals:
    void servicesChanged();
};

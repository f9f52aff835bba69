#pragma once

#include "runtime_qt/portal/requests/portal_task.h"
#include "runtime_qt/portal/values/content_infos.h"
#include "runtime_qt/portal/values/portal_parameters.h"

namespace VorlRuntimeQt {

// An item without an owner is the signed-in user's. Each request here is sent at most once, and
// `success` is false until the portal has answered without an error.

// A PortalAddItem makes an item, with its file and thumbnail if it has them.
class PortalAddItem : public PortalTask {
    Q_OBJECT

public:
    using PortalTask::PortalTask;

    void addItem(const PortalItemInfo& itemInfo);

    PORTAL_ANSWER(String, folder, setFolder, KEY_FOLDER)
    PORTAL_ANSWER(Id, itemId, setItemId, KEY_ID)
    bool success() const { return succeeded(); }
    void setSuccess(bool value) { response(PortalConstants::KEY_SUCCESS).fromBool(value); }
};

// A PortalUpdateItem changes an item's description or content.
class PortalUpdateItem : public PortalTask {
    Q_OBJECT

public:
    using PortalTask::PortalTask;

    void updateItem(const PortalItemInfo& itemInfo);

    PORTAL_ANSWER(Id, itemId, setItemId, KEY_ID)
    bool success() const { return succeeded(); }
    void setSuccess(bool value) { response(PortalConstants::KEY_SUCCESS).fromBool(value); }
};

// A PortalDeleteItem removes an item.
class PortalDeleteItem : public PortalTask {
    Q_OBJECT

public:
    using PortalTask::PortalTask;

    void deleteItem(const PortalItemInfo& itemInfo);

    PORTAL_ANSWER(Id, itemId, setItemId, KEY_ITEM_ID)
    bool success() const { return succeeded(); }
    void setSuccess(bool value) { response(PortalConstants::KEY_SUCCESS).fromBool(value); }
};

// A PortalShareItem sets who may see an item.
class PortalShareItem : public PortalTask {
    Q_OBJECT

public:
    using PortalTask::PortalTask;

    void shareItem(const PortalItemInfo& itemInfo, const PortalShareItemParameters& parameters);

    PORTAL_ANSWER(Id, itemId, setItemId, KEY_ITEM_ID)
};

// A PortalAddResource gives a portal a file of its own.
class PortalAddResource : public PortalTask {
    Q_OBJECT

public:
    using PortalTask::PortalTask;

    void addResource(const PortalAddResourceParameters& parameters);

    bool success() const { return succeeded(); }
    void setSuccess(bool value) { response(PortalConstants::KEY_SUCCESS).fromBool(value); }
};

// A PortalRemoveResource removes one of a portal's own files.
class PortalRemoveResource : public PortalTask {
    Q_OBJECT

public:
    using PortalTask::PortalTask;

    void removeResource(const QString& key);

    bool success() const { return succeeded(); }
    void setSuccess(bool value) { response(PortalConstants::KEY_SUCCESS).fromBool(value); }
};

// A PortalAnalyze asks with which parameters an item could be published.
class PortalAnalyze : public PortalTask {
    Q_OBJECT

public:
    using PortalTask::PortalTask;

    void analyze(const PortalAnalyzeParameters& parameters);

    PORTAL_ANSWER(VariantMap, publishParameters, setPublishParameters, KEY_PUBLISH_PARAMETERS)
};

// A PortalPublishItem makes a service of an item and waits for the portal's job, which may fail.
class PortalPublishItem : public PortalTask {
    Q_OBJECT

public:
    using PortalTask::PortalTask;

    void publishItem(const PortalPublishItemParameters& parameters);

    QList<PortalServiceInfo> services() const {
        return response(PortalConstants::KEY_SERVICES).toList<PortalServiceInfo>();
    }

private:
    Job<> publish_(QString username);
    Job<> report_(int percentage);
};

} // namespace VorlRuntimeQt

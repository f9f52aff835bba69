#pragma once

#include "runtime_qml/base/qml_list.h"
#include "runtime_qml/portal/qml_portal.h"
#include "runtime_qml/portal/qml_portal_progress_info.h"
#include "runtime_qt/portal/requests/portal_task.h"

// The QML type PortalTask is the base of every operation on a portal. Set its `portal`, call the
// operation, and wait until `requestStatus` is `Enums.PortalRequestStatusCompleted` or
// `Enums.PortalRequestStatusErrored`. Each object does one thing at a time: a call meanwhile is
// refused, which shows as an error, and the request under way goes on. Only a new search takes the
// former's place. What changes something on the portal is finished even if the object goes with its
// page.
//
// The results are those of the last request that ended. Many operations have these:
// - `success`: false until the portal has done what was asked.
// - `itemId`: the item that the portal has answered for.
// - `query` and `results`: what was searched for, and the page of results that has come.
// - `start` and `limit`: the number of the page's first result, from 1, and how many a page has at
//   most.
// - `nextStart`: the `start` of the next page, -1 after the last.
// - `totalResults`: on all pages together, -1 before the first answer.
//
// QmlPortalTask refuses nothing itself: its status follows whatever the runtime task said last.
class QmlPortalTask : public QmlObject {
    Q_OBJECT
    // Needed for every operation. With null, the next ones fail.
    Q_PROPERTY(QmlPortal* portal READ portal WRITE setPortal NOTIFY portalChanged)
    // What follows the portal's address in the last request. Each operation sets it anew.
    QML_PROPERTY(QString, requestPath, setRequestPath, *m_task)
    // A file for the answer, or for the item's data. Only a whole answer replaces it.
    Q_PROPERTY(QUrl responseFilename READ responseFilename WRITE setResponseFilename NOTIFY
                   responseFilenameChanged)
    // Such as "image/png".
    QML_PROPERTY(QString, responseContentType, setResponseContentType, *m_task)
    // The answer, unless it is data that went to `responseFilename`.
    QML_PROPERTY(QString, responseText, setResponseText, *m_task)
    // Why the last request has failed; empty if it hasn't.
    Q_PROPERTY(QmlServiceError* requestError READ requestError NOTIFY requestStatusChanged)
    Q_PROPERTY(
        QmlEnums::PortalRequestStatus requestStatus READ requestStatus NOTIFY requestStatusChanged)
    // Changes while data travel.
    Q_PROPERTY(
        QmlPortalProgressInfo* requestProgress READ requestProgress NOTIFY requestProgressChanged)
    // The portal's last answer.
    Q_PROPERTY(QVariantMap json READ json WRITE writeJson NOTIFY jsonChanged)

public:
    using Task = VorlRuntimeQt::PortalTask;

    explicit QmlPortalTask(QObject* parent = nullptr)
        : QmlPortalTask(std::make_unique<Task>(), parent) {}
    ~QmlPortalTask() override;

    Task& rtPortalTask() const { return *m_task; }

    QmlPortal* portal() const { return m_portal ? newScriptObject<QmlPortal>(m_portal) : nullptr; }
    void setPortal(QmlPortal* portal);
    QUrl responseFilename() const { return QUrl::fromLocalFile(m_task->responseFilename()); }
    void setResponseFilename(const QUrl& url);
    QmlServiceError* requestError() const { return newScriptObject<QmlServiceError>(m_error); }
    QmlEnums::PortalRequestStatus requestStatus() const { return m_status; }
    QmlPortalProgressInfo* requestProgress() const {
        return newScriptObject<QmlPortalProgressInfo>(m_progress);
    }

    QString toJsonString() const override { return m_task->toJson(); }
    void setJson(const QVariantMap& json) override;
    QVariantMap toJSON() const override {
        return QmlPortalRestValue::withoutToken(QmlObject::toJSON());
    }

signals:
    void portalChanged();
    void responseFilenameChanged();
    void jsonChanged();
    void requestProgressChanged();
    void requestStatusChanged();

protected:
    QmlPortalTask(std::unique_ptr<Task> task, QObject* parent);

    void startRequest(const std::function<void()>& operation);
    void emitDerivedChanged() override { emit jsonChanged(); }
    // Announces the answer, and every property that the derived class has added.
    void emitAllChanged();

private:
    void setStatus(QmlEnums::PortalRequestStatus status, const VorlRuntimeQt::ServiceError& error);

    std::shared_ptr<VorlRuntimeQt::Portal> m_portal;
    std::unique_ptr<Task> m_task; // never null
    bool m_isAppEnding = false;
    QmlEnums::PortalRequestStatus m_status = QmlEnums::PortalRequestStatusReady;
    VorlRuntimeQt::ServiceError m_error;
    VorlRuntimeQt::PortalProgressInfo m_progress;
};

// This is the base of the wrapper of one kind of task.
template <class Operation>
class QmlPortalOperation : public QmlPortalTask {
public:
    using Runtime = Operation;

    explicit QmlPortalOperation(QObject* parent = nullptr)
        : QmlPortalTask(std::make_unique<Operation>(), parent) {}

protected:
    Operation& rt() const { return static_cast<Operation&>(rtPortalTask()); }

    // The records in the member `Key` of the answer.
    template <class Wrapper, const char* Key>
    QQmlListProperty<Wrapper> resultList() {
        return valueList<Wrapper, &QmlPortalOperation::records<typename Wrapper::Runtime, Key>>(
            this);
    }

private:
    template <class Record, const char* Key>
    VorlRuntimeQt::Portal_records<Record> records() const {
        return VorlRuntimeQt::Portal_records<Record>(rt().responseValues()[Key]);
    }
};

#pragma once

#include "runtime_qml/base/qml_list.h"
#include "runtime_qml/portal/qml_portal.h"
#include "runtime_qml/portal/qml_portal_progress_info.h"
#include "runtime_qt/portal/requests/portal_task.h"

// The QML type PortalTask is the base of every operation on a portal. It refuses nothing itself:
// its status follows whatever the runtime task said last.
class QmlPortalTask : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QmlPortal* portal READ portal WRITE setPortal)
    QML_PROPERTY(QString, requestPath, setRequestPath, *m_task)
    Q_PROPERTY(QUrl responseFilename READ responseFilename WRITE setResponseFilename NOTIFY
                   responseFilenameChanged)
    QML_PROPERTY(QString, responseContentType, setResponseContentType, *m_task)
    QML_PROPERTY(QString, responseText, setResponseText, *m_task)
    Q_PROPERTY(QmlServiceError* requestError READ requestError NOTIFY requestStatusChanged)
    Q_PROPERTY(
        QmlEnums::PortalRequestStatus requestStatus READ requestStatus NOTIFY requestStatusChanged)
    Q_PROPERTY(
        QmlPortalProgressInfo* requestProgress READ requestProgress NOTIFY requestProgressChanged)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson NOTIFY jsonChanged)

public:
    using Task = VorlRuntimeQt::PortalTask;

    explicit QmlPortalTask(QObject* parent = nullptr)
        : QmlPortalTask(std::make_unique<Task>(), parent) {}

    Task& rtPortalTask() const { return *m_task; }

    QmlPortal* portal() const { return m_portal ? newScriptObject<QmlPortal>(m_portal) : nullptr; }
    void setPortal(QmlPortal* portal);
    // A file for the answer, or for the item's data. Only a whole answer replaces it.
    QUrl responseFilename() const { return QUrl::fromLocalFile(m_task->responseFilename()); }
    void setResponseFilename(const QUrl& url);
    QmlServiceError* requestError() const { return newScriptObject<QmlServiceError>(m_error); }
    QmlEnums::PortalRequestStatus requestStatus() const { return m_status; }
    QmlPortalProgressInfo* requestProgress() const {
        return newScriptObject<QmlPortalProgressInfo>(m_progress);
    }

    QString toJsonString() const override { return m_task->toJson(); }
    void setJson(const QVariantMap& json) override;

signals:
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
    const std::unique_ptr<Task> m_task;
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

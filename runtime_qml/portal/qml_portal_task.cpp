#include "runtime_qml/portal/qml_portal_task.h"

#include "runtime_qml/base/qml_debug.h"
#include "utility_qt/file_utility.h"

QmlPortalTask::QmlPortalTask(std::unique_ptr<Task> task, QObject* parent)
    : QmlObject(parent), m_task(std::move(task)) {
    connect(m_task.get(), &Task::requestComplete, this, [this] {
        qCDebug(QML_PORTAL) << Q_FUNC_INFO << "complete";
        setStatus(QmlEnums::PortalRequestStatusCompleted, {});
        emitAllChanged();
    });
    connect(m_task.get(), &Task::requestError, this,
            [this](const VorlRuntimeQt::ServiceError& error) {
                qCDebug(QML_PORTAL) << Q_FUNC_INFO << error.code() << error.message();
                setStatus(QmlEnums::PortalRequestStatusErrored, error);
                emitAllChanged();
            });
    connect(m_task.get(), &Task::readyStateChanged, this, [this] {
        if (m_task->readyState() != VorlRuntimeQt::PortalReadyStateUninitialized)
            return;
        setStatus(QmlEnums::PortalRequestStatusReady, {}); // the user has signed out
        emitAllChanged();
    });
    connect(m_task.get(), &Task::requestProgress, this,
            [this](const VorlRuntimeQt::PortalProgressInfo& progress) {
                m_progress = progress;
                emit requestProgressChanged();
            });
    connect(QCoreApplication::instance(), &QCoreApplication::aboutToQuit, this,
            [this] { m_isAppEnding = true; });
}

QmlPortalTask::~QmlPortalTask() {
    if (!m_task->isChanging() || m_isAppEnding)
        return;
    m_task->disconnect(this);
    Task::finishAlone(std::move(m_task), m_portal);
}

void QmlPortalTask::setPortal(QmlPortal* portal) {
    const auto former = std::exchange(m_portal, portal ? portal->rtPortal() : nullptr);
    m_task->setPortal(m_portal.get());
    if (m_portal != former)
        emit portalChanged();
}

void QmlPortalTask::setResponseFilename(const QUrl& url) {
    const auto former = m_task->responseFilename();
    m_task->setResponseFilename(url.isEmpty() ? QString() : FileUtility::resolvedPath(url));
    tellIfOther(former, m_task->responseFilename(), &QmlPortalTask::responseFilenameChanged);
}

void QmlPortalTask::setJson(const QVariantMap& json) {
    m_task->fromVariant(json);
    m_error = m_task->serviceError();
    emit requestStatusChanged();
    emitAllChanged();
}

void QmlPortalTask::setStatus(QmlEnums::PortalRequestStatus status,
                              const VorlRuntimeQt::ServiceError& error) {
    m_status = status;
    m_error = error;
    emit requestStatusChanged();
}

void QmlPortalTask::startRequest(const std::function<void()>& operation) {
    setStatus(QmlEnums::PortalRequestStatusInProgress, {});
    operation();
    emitAllChanged();
}

void QmlPortalTask::emitAllChanged() {
    emit jsonChanged();
    emit requestPathChanged();
    emit responseContentTypeChanged();
    emit responseTextChanged();
    emitPropertiesChanged(staticMetaObject);
}

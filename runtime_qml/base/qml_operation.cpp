#include "runtime_qml/base/qml_operation.h"

#include "runtime_qt/core/job_run.h"

bool QmlOperationBase::start(const std::function<void()>& begin) {
    if (isInProgress() && m_rules.refusal) {
        const char* const name = m_owner->metaObject()->className();
        if (m_rules.refusalLoses)
            qCCritical(m_rules.category) << name << m_rules.refusal;
        else
            qWarning() << name << m_rules.refusal;
        return false;
    }
    m_runs = m_rules.replaces ? 1 : m_runs + 1;
    if (m_rules.announcesStart) {
        const QPointer<QObject> alive(m_owner);
        const int abandonments = m_abandonments;
        m_status = Status::InProgress;
        m_notify();
        if (!alive || abandonments != m_abandonments) // by a handler
            return false;
    }
    try {
        begin();
    } catch (...) {
        fail(VorlRuntimeQt::error_of_current_exception());
    }
    return true;
}

void QmlOperationBase::fail(const VorlRuntimeQt::ServiceError& error) {
    if (!isInProgress())
        return;
    m_error = error;
    end(Status::Errored);
}

void QmlOperationBase::end(Status status) {
    --m_runs;
    m_status = status;
    m_notify();
}

void QmlOperationBase::abandon() {
    m_runs = 0;
    ++m_abandonments;
    if (m_status != Status::InProgress)
        return;
    m_status = Status::Ready;
    m_notify();
}

void QmlOperationBase::reset() {
    m_status = Status::InProgress;
    abandon();
}

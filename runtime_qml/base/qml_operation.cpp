/*
 * Counts the runs of an asynchronous call and turns starts and outcomes into a status, an error
 * and a notification. `start` adds a run and `end` takes one away. Outcomes carry no mark of their
 * run, so after a sign-out the first ones to come are taken for the former user's.
 */
#include "runtime_qml/base/qml_operation.h"

#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/network/credentials/identity_manager_impl.h"

using VorlRuntimeQt::Identity_manager_impl;

bool QmlOperationBase::start(const std::function<void()>& begin) {
    if (isInProgress() && m_rules.refusal) {
        m_owner->raiseError(QmlEnums::CategoryParameter, m_rules.refusal);
        return false;
    }
    // The dropped run gives no outcome, so unless its count goes here the operation would stay in
    // progress.
    if (m_rules.replaces)
        m_runs = m_runsOfFormerUser = 0;
    ++m_runs;
    if (m_asker)
        noteAsker(m_asker());
    if (m_rules.announcesStart) {
        const QPointer<QObject> alive(m_owner);
        const int abandonments = m_abandonments;
        m_status = Status::InProgress;
        m_notify();
        // The owner is tested first, so that no member is read once a handler has deleted it.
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
    // The call also counts one such run down and sets its error.
    if (!isOfFormerUser())
        m_error = error;
    end(Status::Errored);
}

void QmlOperationBase::endWithSignIn(const Asker& asker, const std::function<void()>& leave) {
    if (m_rules.outlastsSignIn)
        return;
    m_asker = asker;
    QObject::connect(Identity_manager_impl::instance_impl(), &Identity_manager_impl::sign_in_ended,
                     m_receiver.get(),
                     [this, leave](const VorlRuntimeQt::Shared_credentials& credentials) {
                         // Credentials stay listed after an outcome, so a sign-out also clears a
                         // finished result.
                         if (std::erase(m_askedWith, credentials) > 0)
                             leave();
                     });
}

void QmlOperationBase::noteAsker(const VorlRuntimeQt::Shared_credentials& credentials) {
    if (std::ranges::find(m_askedWith, credentials) == m_askedWith.end())
        m_askedWith.push_back(credentials);
}

void QmlOperationBase::leave() {
    m_error = {};
    m_runsOfFormerUser = m_runs;
    if (!isInProgress())
        m_status = Status::Ready;
    m_notify();
}

bool QmlOperationBase::isOfFormerUser() {
    if (m_runsOfFormerUser == 0)
        return false;
    --m_runsOfFormerUser;
    m_error = Identity_manager_impl::error_of_ended_request();
    return true;
}

void QmlOperationBase::end(Status status) {
    --m_runs;
    m_status = status;
    m_notify();
}

void QmlOperationBase::giveUp(const VorlRuntimeQt::ServiceError& error) {
    // With 3 runs, 2 of them a former user's, both counts become 1, and `fail` ends that one with
    // a single notification.
    m_runs = std::min(m_runs, 1);
    m_runsOfFormerUser = std::min(m_runsOfFormerUser, m_runs);
    ++m_abandonments;
    fail(error);
}

void QmlOperationBase::abandon() {
    m_runs = m_runsOfFormerUser = 0;
    ++m_abandonments;
    // A silent operation returns here, with its last outcome's status kept.
    if (m_status != Status::InProgress)
        return;
    m_status = Status::Ready;
    m_notify();
}

void QmlOperationBase::reset() {
    m_status = Status::Ready;
    abandon(); // which has nothing to tell
}

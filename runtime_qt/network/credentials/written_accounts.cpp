/*
 * Remembers which accounts and tokens have been refused for each credentials object, and emits
 * `arrived` once a different one has been written and writing has paused. note_refused() stores a
 * mark and then goes through note_written(), which flags the entry and restarts the timer; its
 * timeout runs tell_(). The mutex guards the list for all threads, while the timer is started only
 * through a queued call in this object's thread.
 */
#include "runtime_qt/network/credentials/written_accounts.h"

#include <QCoreApplication>
#include <QCryptographicHash>

#include <algorithm>
#include <chrono>

namespace VorlRuntimeQt {
namespace {

// Of what the application has given; empty if that is nothing to sign in with.
QString mark_of_given(const Credential_values& values) {
    // A token with a site was got by signing in, not given, so it does not count here.
    const bool is_token = values.site.isEmpty() && values.has_valid_token();
    if (!is_token && (values.is_oauth() || !values.has_account()))
        return {};
    // The line break keeps "ab" with "c" apart from "a" with "bc".
    const QString secret = is_token ? values.token : values.username + u'\n' + values.password;
    return QCryptographicHash::hash(secret.toUtf8(), QCryptographicHash::Sha256).toHex();
}

} // namespace

bool Written_accounts::Refusals::has_another() const {
    // Takes the credentials' lock while the caller holds `mutex_`, so nothing run inside their
    // update() may call this class.
    const QString mark = mark_of_given(credentials.values());
    return !mark.isEmpty() && !marks.contains(mark);
}

Written_accounts::Written_accounts() {
    // The first caller may be in any thread. The timer is a child and moves along.
    if (const QCoreApplication* const application = QCoreApplication::instance())
        moveToThread(application->thread());
    typing_.setSingleShot(true);
    connect(&typing_, &QTimer::timeout, this, &Written_accounts::tell_);
}

Written_accounts& Written_accounts::instance() {
    // Never destroyed, as the identity manager.
    static auto* const accounts = new Written_accounts;
    return *accounts;
}

void Written_accounts::note_refused(const Shared_credentials& credentials,
                                    const Credential_values& tried) {
    std::unique_lock lock(mutex_);
    // Drops entries whose public object is deleted, so the list does not grow with them.
    std::erase_if(refusals_, [](const Refusals& each) { return !each.credentials.owner(); });
    if (!credentials.owner())
        return;
    auto known = std::ranges::find(refusals_, credentials, &Refusals::credentials);
    if (known == refusals_.end())
        known = refusals_.insert(known, {credentials, {}});
    // A repeated mark would lengthen the rest in note_written() without a new refusal.
    if (const QString mark = mark_of_given(tried); !mark.isEmpty() && !known->marks.contains(mark))
        known->marks.append(mark);
    // note_written() locks the same mutex, which is not recursive.
    lock.unlock();
    note_written(credentials); // perhaps since the request began
}

void Written_accounts::note_written(const Shared_credentials& credentials) {
    std::unique_lock lock(mutex_);
    const auto known = std::ranges::find(refusals_, credentials, &Refusals::credentials);
    if (known == refusals_.end())
        return;
    // Typing back to a refused account withdraws the flag.
    known->is_written = known->has_another();
    if (!known->is_written)
        return;
    // A slow typist gets more time after each part of a password that was taken for all of it.
    const std::chrono::seconds rest(2 << std::min(int(known->marks.size()), 2));
    // The rest is 2 seconds without marks, 4 with one and 8 from two on.
    lock.unlock();
    QMetaObject::invokeMethod(
        this, [this, rest] { typing_.start(rest); }, Qt::QueuedConnection);
}

void Written_accounts::tell_() {
    std::vector<Shared_credentials> written;
    {
        const std::lock_guard lock(mutex_);
        for (Refusals& each : refusals_) {
            // The flag is cleared in any case, and the account checked again, for it may have
            // changed or been refused during the rest.
            if (std::exchange(each.is_written, false) && each.has_another())
                written.push_back(each.credentials);
        }
    }
    // Emitted without the lock, so a slot may call back into this class.
    for (const Shared_credentials& credentials : written)
        emit arrived(credentials);
}

} // namespace VorlRuntimeQt

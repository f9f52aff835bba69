/*
 * Turns the exception being handled into a ServiceError, a Job_failure or a bare message. All
 * three functions rest on the first, which rethrows the exception to sort it by type, so an error
 * reads the same whichever of them is called.
 */
#include "runtime_qt/core/failure_texts.h"

#include "core/common/sqlite_exceptions.h"
#include "runtime_qt/core/job_run.h"

#include <QNetworkReply>

namespace VorlRuntimeQt {

ServiceError error_of_current_exception() {
    ServiceError error;
    try {
        // Needs an exception in flight: outside a handler, this ends the program.
        throw;
    } catch (const Job_failure& failure) {
        error = failure.error();
    } catch (const Job_cancelled&) {
        error = {QNetworkReply::OperationCanceledError, "Operation canceled", {}};
    } catch (const Vorl_runtimecore::Common::Sqlite_busy_exception& exception) {
        error = {exception.code(), "The file is in use. Try again in a moment.",
                 QString::fromUtf8(exception.what())};
    } catch (const Vorl_runtimecore::Common::Exception& exception) {
        const QString label = QString::fromUtf8(exception.what());
        const QString message = QString::fromStdString(exception.message());
        // An exception without a message shows its label instead, so the reader gets some text
        // either way.
        error = {exception.code(), message.isEmpty() ? label : message, label};
    } catch (const std::exception& exception) {
        error = {-1, QString::fromUtf8(exception.what()), {}};
    } catch (...) { // named below
    }
    // Catches what left `error` empty, such as an exception of an unknown type.
    return error.isEmpty() ? ServiceError(-1, "The operation failed.", {}) : error;
}

Job_failure failure_of_current_exception() {
    try {
        throw;
    } catch (const Job_failure& failure) {
        // The error is built anew, so that an empty one gets its general text, while the cause is
        // kept.
        return Job_failure(error_of_current_exception(), failure.cause());
    } catch (const Vorl_runtimecore::Common::Sqlite_full_exception&) {
        return Job_failure(error_of_current_exception(), Job_failure::Cause::no_room);
    } catch (const Vorl_runtimecore::Common::Sqlite_ioerr_exception&) {
        return Job_failure(error_of_current_exception(), Job_failure::Cause::no_room);
    } catch (const Vorl_runtimecore::Common::Sqlite_cantopen_exception&) {
        return Job_failure(error_of_current_exception(), Job_failure::Cause::no_room);
    } catch (...) {
        // The cause stays `other`, for a cancelled job too.
        return Job_failure(error_of_current_exception());
    }
}

QString message_of_current_exception() {
    return error_of_current_exception().message();
}

} // namespace VorlRuntimeQt

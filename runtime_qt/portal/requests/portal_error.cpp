/*
 * Decides whether a failed request is worth repeating: a service's own code is left to
 * NetworkUtility, while a failure of the network counts as passing unless Qt reports a refusal
 * that a repetition would meet again.
 */
#include "runtime_qt/portal/requests/portal_error.h"

#include "utility_qt/network_utility.h"

#include <QNetworkReply>

namespace VorlRuntimeQt {

bool Portal_error::passes_by_itself(const ServiceError& error) {
    // Codes of zero or less, such as -1, never pass.
    if (!error.is_of_network())
        return error.code() > 0 && NetworkUtility::passesByItself(error.code());
    switch (error.code()) { // the HTTP status, as Qt words it
    case QNetworkReply::ContentAccessDenied:
    case QNetworkReply::ContentOperationNotPermittedError:
    case QNetworkReply::ContentNotFoundError:
    case QNetworkReply::AuthenticationRequiredError:
    case QNetworkReply::ContentConflictError:
    case QNetworkReply::ContentGoneError:
    case QNetworkReply::ProtocolInvalidOperationError:
    case QNetworkReply::OperationNotImplementedError:
        return false;
    default:
        return true;
    }
}

} // namespace VorlRuntimeQt

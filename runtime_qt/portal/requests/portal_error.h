#pragma once

#include "runtime_qt/core/service_error.h"

namespace VorlRuntimeQt {

// These are the errors that the portal client raises by itself.
struct Portal_error {
    static ServiceError invalid_parameter() { return of_(1, "Invalid Parameter"); }
    static ServiceError invalid_portal() { return of_(2, "Invalid Portal"); }
    static ServiceError invalid_portal_item() { return of_(3, "Invalid Portal Item"); }
    static ServiceError invalid_portal_job() { return of_(4, "Invalid Portal Job"); }
    static ServiceError invalid_portal_user() { return of_(5, "Invalid Portal User"); }
    static ServiceError invalid_url() { return of_(6, "Invalid Url"); }
    static ServiceError empty_credentials() { return of_(7, "Empty Credentials"); }
    static ServiceError invalid_oauth_code() { return of_(8, "Invalid OAuth auth code"); }
    static ServiceError invalid_oauth_mode() { return of_(9, "Invalid OAuth mode"); }
    static ServiceError request_busy() { return of_(10, "Request busy"); }

    // `code` is one of QNetworkReply's.
    static ServiceError network_error(int code, const QString& text) {
        return ServiceError::of_network(code, "Network Error " + QString::number(code), text);
    }
    // Whether a request that has failed so is worth repeating. See NetworkUtility::passesByItself.
    static bool passes_by_itself(const ServiceError& error);

private:
    static ServiceError of_(int code, const char* text) { return {code, text, text}; }
};

} // namespace VorlRuntimeQt

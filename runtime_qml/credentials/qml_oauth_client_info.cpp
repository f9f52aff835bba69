/*
 * Builds the QML value for an OAuth client from its JSON map.
 */
#include "runtime_qml/credentials/qml_oauth_client_info.h"

using VorlRuntimeQt::OAuthClientInfo;

QmlOAuthClientInfo::QmlOAuthClientInfo(const QVariantMap& json, QObject* parent)
    : QmlValue(parent) {
    m_value.fromVariantMap(json);
}

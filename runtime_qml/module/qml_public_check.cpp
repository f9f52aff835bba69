#include "runtime_qml/module/qml_public_check.h"

#include "runtime_qt/network/transport/http_client.h"
#include "runtime_qt/network/transport/urls.h"
#include "utility_qt/json_utility.h"

using namespace VorlRuntimeQt;

QmlPublicCheck::QmlPublicCheck(QObject* parent)
    : QObject(parent), m_client(std::make_unique<Http_client>()) {}

QmlPublicCheck::~QmlPublicCheck() = default;

void QmlPublicCheck::ask(const QUrl& layer, const QVariantList& objectIds) {
    QUrl query = with_path_appended(layer, "/query");
    AddUrlQueryItem(query, "objectIds", QVariant(objectIds).toStringList().join(','));
    AddUrlQueryItem(query, "returnCountOnly", "true");
    AddUrlQueryItem(query, "f", "json");
    m_transfer = std::make_unique<Http_transfer>(
        *m_client, Http_request(query, nullptr),
        [this, wanted = objectIds.size()](const Http_result& answer) {
            const QVariant count = JsonUtility::toVariantMap(answer.body, false).value("count");
            emit answered(answer.error == QNetworkReply::NoError && wanted > 0 &&
                          count.toInt() == wanted);
        });
}

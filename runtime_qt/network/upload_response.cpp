#include "runtime_qt/network/upload_response.h"

#include "runtime_qt/core/json_helper.h"

namespace VorlRuntimeQt {

void Upload_response::from_JSON(const QString& reply) {
    QVariantMap members;
    JSON_helper::load_JSON(members, reply);
    const QVariantMap item = members.value("item").toMap();
    success_ = members.value("success").toBool();
    item_id_ = item.value("itemID").toString();
    item_name_ = item.value("itemName").toString();
    item_desc_ = item.value("description").toString();
    date_ = item.contains("date") ? QDateTime::fromMSecsSinceEpoch(item["date"].toLongLong())
                                  : QDateTime();
    committed_ = item.value("committed").toBool();
    service_name_ = item.value("serviceName").toString();
}

void Upload_response::clear() {
    from_JSON(QStringLiteral("{}"));
}

bool Upload_response::is_empty() const {
    return !success_ && !committed_ && item_id_.isEmpty() && item_name_.isEmpty() &&
           item_desc_.isEmpty() && service_name_.isEmpty() && date_.isNull();
}

} // namespace VorlRuntimeQt

#include "runtime_qt/services/feature_service/edit_results.h"

#include "runtime_qt/services/base/service_json.h"

namespace VorlRuntimeQt {

const Record<FeatureEditError>& FeatureEditError::record() {
    static const Record<FeatureEditError> rows{{"code", &FeatureEditError::code_},
                                               {"description", &FeatureEditError::description_}};
    return rows;
}

QString FeatureEditError::toString() const {
    return QString("FeatureEditError [code=%1, description=%2]")
        .arg(QString::number(code_), description_);
}

const Record<FeatureEditResult>& FeatureEditResult::record() {
    using Row = Record<FeatureEditResult>::Row;
    static const Record<FeatureEditResult> rows{
        Row("objectId", &FeatureEditResult::objectId_),
        Row("globalId", &FeatureEditResult::globalId_),
        Row("success", &FeatureEditResult::success_),
        Row("error", &FeatureEditResult::error_).keeps_if_empty(),
    };
    return rows;
}

void FeatureEditResult::fromVariantMap(const QVariantMap& json) {
    Json_record::fromVariantMap(json);
    read_ = true;
}

QString FeatureEditResult::toString() const {
    return QString("FeatureEditResult [objectId=%1, globalId=%2, success=%3, error=%4]")
        .arg(QString::number(objectId_), globalId_, Service_json::flag(success_),
             error_.toString());
}

const Record<AttachmentInfo>& AttachmentInfo::record() {
    static const Record<AttachmentInfo> rows{{"id", &AttachmentInfo::id_},
                                             {"contentType", &AttachmentInfo::contentType_},
                                             {"size", &AttachmentInfo::size_},
                                             {"name", &AttachmentInfo::name_}};
    return rows;
}

QString AttachmentInfo::toString() const {
    return QString("AttachmentInfo [id=%1, contentType=%2, size=%3, name=%4]")
        .arg(QString::number(id_), contentType_, QString::number(size_), name_);
}

} // namespace VorlRuntimeQt

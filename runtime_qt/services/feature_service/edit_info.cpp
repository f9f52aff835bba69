#include "runtime_qt/services/feature_service/edit_info.h"

#include <QDateTime>

#include <chrono>

namespace VorlRuntimeQt {

const Record<EditFieldsInfo>& EditFieldsInfo::record() {
    static const Record<EditFieldsInfo> rows{
        {"creatorField", &EditFieldsInfo::creatorField_},
        {"creationDateField", &EditFieldsInfo::creationDateField_},
        {"editorField", &EditFieldsInfo::editorField_},
        {"editDateField", &EditFieldsInfo::editDateField_},
        {"realm", &EditFieldsInfo::realm_},
    };
    return rows;
}

DateDisplayPattern EditInfo::displayPattern() const {
    return displayPatternAt(QDateTime::currentMSecsSinceEpoch());
}

DateDisplayPattern EditInfo::displayPatternAt(qint64 now) const {
    using namespace std::chrono_literals;
    static constexpr std::pair<std::chrono::milliseconds, DateDisplayPattern> younger_than[] = {
        {1min, DateDisplayPatternSeconds}, {2min, DateDisplayPatternMinute},
        {1h, DateDisplayPatternMinutes},   {2h, DateDisplayPatternHour},
        {24h, DateDisplayPatternHours},    {7 * 24h, DateDisplayPatternWeekday},
    };
    if (date_ == 0)
        return DateDisplayPatternSeconds;
    for (const auto& [age, pattern] : younger_than) {
        if (date_ > now - age.count())
            return pattern;
    }
    return DateDisplayPatternFull;
}

const Record<OwnershipBasedAccessControlForFeatures>&
OwnershipBasedAccessControlForFeatures::record() {
    using Rules = OwnershipBasedAccessControlForFeatures;
    static const Record<Rules> rows{{"allowOthersToUpdate", &Rules::othersUpdate_},
                                    {"allowOthersToDelete", &Rules::othersDelete_}};
    return rows;
}

} // namespace VorlRuntimeQt

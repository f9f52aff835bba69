/*
 * Derives the rights to edit a layer's features, and the note of who edited or created one, from
 * the layer's description and the feature's attributes. The check for a single feature starts from
 * the rights of its layer and can only narrow them. Nothing is kept between calls.
 */
#include "runtime_qt/gdb/tables/edit_rules.h"

#include "runtime_qt/symbols/graphics/feature.h"

#include <QDateTime>

namespace VorlRuntimeQt {

EditCapabilities edit_capabilities_of(const FeatureLayerInfo& layer) {
    const QString text = layer.capabilities();
    const EditCapabilities named{text.contains("Create"), text.contains("Delete"),
                                 text.contains("Update")};
    // A text that names none of the three, an empty one included, allows all of them, while
    // "Create,Update" rules out deletion.
    return named.isCreate || named.isDelete || named.isUpdate ? named
                                                              : EditCapabilities{true, true, true};
}

EditCapabilities edit_capabilities_of(const FeatureLayerInfo& layer, const Feature& feature,
                                      const QString& user) {
    EditCapabilities allowed = edit_capabilities_of(layer);
    const EditFieldsInfo names = layer.editFieldInfo();
    const QString creator = feature.attributeValue(names.creatorField()).toString();
    // An empty user owns nothing, not even a feature without a creator. In the realm "city", the
    // user "ann" also owns what "ann@city" created.
    const bool own =
        !user.isEmpty() &&
        (creator == user || (!names.realm().isEmpty() && creator == user + '@' + names.realm()));
    const auto rules = layer.ownershipBasedAccessControlForFeatures();
    // The owner gains no right that the layer itself lacks.
    allowed.isUpdate &= own || rules.isAllowOthersToUpdate();
    allowed.isDelete &= own || rules.isAllowOthersToDelete();
    return allowed;
}

EditInfo edit_info_of(const FeatureLayerInfo& layer, const Feature& feature, ActionType action,
                      qint64 no_date) {
    const EditFieldsInfo names = layer.editFieldInfo();
    const bool edit = action == ActionTypeEdit;
    const QString user =
        feature.attributeValue(edit ? names.editorField() : names.creatorField()).toString();
    const QVariant date =
        feature.attributeValue(edit ? names.editDateField() : names.creationDateField());
    if (date.isNull())
        return user.isEmpty() ? EditInfo() : EditInfo(user, no_date, action);
    // A date that is no QDateTime is taken as a number of milliseconds already.
    const bool isTime = date.userType() == QMetaType::QDateTime;
    return {user, isTime ? date.toDateTime().toMSecsSinceEpoch() : date.toLongLong(), action};
}

} // namespace VorlRuntimeQt

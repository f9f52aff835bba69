/*
 * Finds an enumeration by name in a meta-object and translates between its keys and numbers. A
 * failed search gives an invalid QMetaEnum, which the translating functions log and answer with
 * the default or null, so the two steps can be chained without a check between them.
 */
#include "framework/utility/enum_utility.h"

#include "framework/base/debug.h"

QMetaEnum EnumUtility::enumerator(const QMetaObject& metaObject, const char* name) {
    if (!name) {
        qCCritical(FRAMEWORK_UTILITY) << Q_FUNC_INFO << "Null enum name";
        return {};
    }
    // The count includes the enumerations inherited from base classes.
    for (int i = 0; i < metaObject.enumeratorCount(); ++i)
        if (qstrcmp(metaObject.enumerator(i).name(), name) == 0)
            return metaObject.enumerator(i);
    return {};
}

QMetaEnum EnumUtility::enumerator(const QObject* object, const char* name) {
    if (object)
        return enumerator(*object->metaObject(), name);
    qCCritical(FRAMEWORK_UTILITY) << Q_FUNC_INFO << "Null object" << name;
    return {};
}

int EnumUtility::enumValue(const QMetaEnum& enumeration, const QVariant& value, int defaultValue) {
    if (!enumeration.isValid()) {
        qCCritical(FRAMEWORK_UTILITY) << Q_FUNC_INFO << "Invalid metaEnum" << value;
        return defaultValue;
    }
    bool isNumber = false;
    const int number = value.toInt(&isNumber);
    // Text made of digits counts as a number, too. One without a key gives the default, so
    // combined flags that have no key of their own do as well.
    if (isNumber)
        return enumeration.valueToKey(number) ? number : defaultValue;
    const QString key = value.toString();
    // QMetaEnum::keyToValue respects letter case, so the keys are compared one by one.
    for (int i = 0; i < enumeration.keyCount(); ++i)
        if (key.compare(QLatin1String(enumeration.key(i)), Qt::CaseInsensitive) == 0)
            return enumeration.value(i);
    return defaultValue;
}

const char* EnumUtility::enumValueName(const QMetaEnum& enumeration, int value) {
    if (enumeration.isValid())
        return enumeration.valueToKey(value);
    qCCritical(FRAMEWORK_UTILITY) << Q_FUNC_INFO << "Invalid metaEnum" << value;
    return nullptr;
}

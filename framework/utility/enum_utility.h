#pragma once

#include <QMetaEnum>
#include <QVariant>

// Converts between the keys and the values of an enumeration that the meta-object system knows.
class EnumUtility {
public:
    // Invalid when the class has none of that name.
    static QMetaEnum enumerator(const QMetaObject& metaObject, const char* name);
    static QMetaEnum enumerator(const QObject* object, const char* name);

    // `value` is a key in any letter case, or one of the enumeration's numbers; else the default.
    static int enumValue(const QMetaEnum& enumeration, const QVariant& value, int defaultValue);
    template <class Owner>
    static int enumValue(const Owner& owner, const char* name, const QVariant& value,
                         int defaultValue) {
        return enumValue(enumerator(owner, name), value, defaultValue);
    }

    // Null for a value without a key.
    static const char* enumValueName(const QMetaEnum& enumeration, int value);
    template <class Owner>
    static const char* enumValueName(const Owner& owner, const char* name, int value) {
        return enumValueName(enumerator(owner, name), value);
    }
};

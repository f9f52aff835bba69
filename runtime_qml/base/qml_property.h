#pragma once

#include "runtime_qml/base/short_decimal.h"
#include "runtime_qt/core/enum_cast.h"

#include <cmath>
#include <type_traits>

// A property of a QmlObject, or of a QmlMap, that only passes a value on to and from `held`, which
// has a getter of the property's name and the same setter. It stands among the Q_PROPERTYs, below
// the sentence for the reference, and is all that there is to write:
//
//     // The number of the first result, from 1.
//     QML_PROPERTY(int, start, setStart, m_value)
#define QML_PROPERTY(Type, name, setter, held) QML_PROPERTY_OF(Type, name, setter, held, name)

// The same where `held` calls the getter otherwise.
#define QML_PROPERTY_OF(Type, name, setter, held, getter)                                          \
    Q_PROPERTY(Type name READ name WRITE setter NOTIFY name##Changed)                              \
public:                                                                                            \
    Type name() const {                                                                            \
        return scriptValue<Type>((held).getter());                                                 \
    }                                                                                              \
    void setter(std::conditional_t<std::is_class_v<Type>, const Type&, Type> value) {              \
        change(                                                                                    \
            held, [](const auto& its) { return its.getter(); },                                    \
            [](auto& its, const auto& given) { its.setter(given); }, value,                        \
            &std::remove_reference_t<decltype(*this)>::name##Changed);                             \
    }                                                                                              \
    Q_SIGNAL void name##Changed();                                                                 \
                                                                                                   \
private:

// A runtime value as a property has it: enumerations are those of QmlEnums.
template <class Type, class Value>
Type scriptValue(const Value& value) {
    if constexpr (std::is_enum_v<Type>)
        return enumCast<Type>(value);
    else if constexpr (std::is_same_v<Value, float>)
        return shortDecimal(value);
    else
        return value;
}

// Whether a property that has gone from the one value to the other reads as before. Unlike for
// `==`, NaN, an empty point or an empty envelope is the same as another one here.
template <class Value, class Other>
bool readsAlike(const Value& value, const Other& other) {
    if constexpr (std::is_same_v<Value, double> && std::is_same_v<Other, float>) {
        return readsAlike(static_cast<float>(value), other); // the precision in which it is kept
    } else if constexpr (std::is_floating_point_v<Value>) {
        return value == other || (std::isnan(value) && std::isnan(other));
    } else if constexpr (requires { value.getImpl()->core() == other.getImpl()->core(); }) {
        // A geometry, whose many points copies share.
        return value.spatialReference() == other.spatialReference() &&
               (value.getImpl()->core() == other.getImpl()->core() || value == other ||
                (value.isEmpty() && other.isEmpty() &&
                 value.geometryType() == other.geometryType()));
    } else if constexpr (requires { isSameSymbol(value, other); }) {
        return isSameSymbol(value, other);
    } else {
        return value == other;
    }
}

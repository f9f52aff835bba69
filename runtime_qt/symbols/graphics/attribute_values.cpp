/*
 * Converts attribute values, singly or as whole maps, between Qt's variants and the core's. The
 * type tag of the value picks the conversion, and the map functions apply it entry by entry. A
 * round trip keeps the value but not always the type.
 */
#include "runtime_qt/symbols/graphics/attribute_values.h"

#include "runtime_qt/symbols/core_values.h"

#include <QDateTime>
#include <QUuid>

namespace VorlRuntimeQt {

using Vorl_runtimecore::Values::Attribute_map;
using Vorl_runtimecore::Values::Variant;

Variant to_runtime_variant(const QVariant& value) {
    switch (value.userType()) {
    // A short is widened, so it comes back as an int: 5 stays 5, but in 32 bits.
    case QMetaType::Short:
    case QMetaType::Int:
        return std::int32_t(value.toInt());
    case QMetaType::UShort:
    case QMetaType::UInt:
        return std::uint32_t(value.toUInt());
    // A long has 32 or 64 bits depending on the platform; 64 hold either.
    case QMetaType::Long:
    case QMetaType::LongLong:
        return std::int64_t(value.toLongLong());
    case QMetaType::ULong:
    case QMetaType::ULongLong:
        return std::uint64_t(value.toULongLong());
    case QMetaType::Double:
        return value.toDouble();
    case QMetaType::Float:
        return value.toFloat();
    case QMetaType::QString:
        return to_core_text(value.toString());
    case QMetaType::QDateTime:
        // A date is held as milliseconds since the epoch in a double: one second after the epoch
        // is 1000.0.
        if (const QDateTime time = value.toDateTime(); time.isValid())
            return Variant::Date_wrapper{double(time.toMSecsSinceEpoch())};
        return Variant::Null{};
    case QMetaType::QUuid: {
        boost::uuids::uuid guid;
        // Both sides hold the 16 bytes in the order of the written form, so no bytes are swapped.
        std::ranges::copy(value.toUuid().toRfc4122(), guid.begin());
        return guid;
    }
    default:
        // A bool has no case above and is converted here, together with other types that Qt can
        // turn into one.
        return value.canConvert<bool>() ? Variant(value.toBool()) : Variant();
    }
}

QVariant from_runtime_variant(const Variant& value) {
    switch (value.type()) {
        using enum Variant::Type;
    case string:
        return QString::fromStdString(value.value_as_const_string_ref());
    // The core's 16-bit numbers come out as 32-bit ones, signed and unsigned kept apart.
    case int16:
    case int32:
        return value.value_as_number<std::int32_t>();
    case uint16:
    case uint32:
        return value.value_as_number<std::uint32_t>();
    case int64:
        return qlonglong(value.value_as_number<std::int64_t>());
    case uint64:
        return qulonglong(value.value_as_number<std::uint64_t>());
    case float64:
        return value.value_as_number<double>();
    case float32:
        return value.value_as_number<float>();
    case boolean:
        return value.value_as_bool();
    case date:
        return QDateTime::fromMSecsSinceEpoch(value.value_as_number<std::int64_t>());
    case guid:
        // The detour through text spares any handling of the bytes here.
        return QUuid(QString::fromStdString(value.value_as_string()));
    default:
        return {};
    }
}

Attribute_map to_runtime_attributes(const QVariantMap& attributes) {
    Attribute_map converted;
    converted.reserve(std::size_t(attributes.size()));
    // QVariantMap runs in key order, so the end is a good hint for each entry; a wrong hint would
    // only cost time. Names are cut at a NUL, so two different keys can become one name.
    for (auto entry = attributes.begin(); entry != attributes.end(); ++entry)
        converted.emplace_hint(converted.end(), to_core_text(entry.key()),
                               to_runtime_variant(entry.value()));
    return converted;
}

QVariantMap from_runtime_attributes(const Attribute_map& attributes) {
    QVariantMap converted;
    for (const auto& [name, value] : attributes)
        converted.insert(QString::fromStdString(name), from_runtime_variant(value));
    return converted;
}

} // namespace VorlRuntimeQt

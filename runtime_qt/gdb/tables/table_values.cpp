// How values pass between Qt and the geodatabase.

#include "core/common/local_days.h"
#include "core/geodatabase/base/bound_row_value.h"
#include "core/geodatabase/base/text.h"
#include "core/geodatabase/base/type_names.h"
#include "runtime_qt/core/date_text.h"
#include "runtime_qt/core/exception.h"
#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/gdb/tables/geodatabase_table_util.h"
#include "runtime_qt/symbols/graphics/attribute_values.h"
#include "utility_qt/json_utility.h"

#include <QDateTime>

namespace VorlRuntimeQt {

namespace {

using Core_gdb::Value_type;
using Vorl_runtimecore::Common::Date_time;

// The Julian days of a geodatabase and the texts of a GeoPackage cover the years 0 to 9999.
constexpr qint64 earliest_date = -62167219200000;
// Both bounds count milliseconds from 1970 in UTC, and this one is the last millisecond of the
// year 9999.
constexpr qint64 latest_date = 253402300799999;

// Does not return. The value is cut at 80 characters to keep the message short, and both texts go
// in with one call of arg(), so a %2 inside the value is not taken for the second place.
[[noreturn]] void refuse_value(const QVariant& value, const char* wanted) {
    throw Exception(QString("\"%1\" is not %2.").arg(value.toString().left(80), wanted));
}

std::optional<qint64> whole_number_in(const QVariant& value) {
    bool ok = false;
    const int type = value.userType();
    if (type == QMetaType::QString && value.toString().contains('.'))
        return std::nullopt; // "1.000" is a thousand to many people
    // QVariant rounds a double on its way to a whole number, which would make 2 of 1.5, so doubles
    // and floats go to the check below.
    if (type != QMetaType::Double && type != QMetaType::Float) {
        const qint64 number = value.toLongLong(&ok);
        // An unsigned number of 2^63 or more turns negative here. It goes on to the check below,
        // which refuses it as too large.
        if (ok && (type != QMetaType::ULongLong || number >= 0))
            return number;
    }
    const double number = value.toDouble(&ok);
    // NaN fails the first comparison and infinity the second. 2^63 itself is out, as qint64 ends
    // one below it.
    if (ok && number == std::trunc(number) && std::abs(number) < 0x1p63)
        return qint64(number);
    return std::nullopt;
}

template <class Integer>
Integer integer_in(const QVariant& value) {
    const std::optional<qint64> number = whole_number_in(value);
    // in_range compares before anything is cast, so 70000 is refused for an int16 and not stored
    // as 4464.
    if (!number || !std::in_range<Integer>(*number))
        refuse_value(value, "a whole number in the field's range");
    return Integer(*number);
}

template <class Real>
Real real_in(const QVariant& value) {
    bool ok = false;
    const double number = value.toDouble(&ok);
    // Written as a negated <=, so that NaN is refused as well. For a float 1e39 is too large,
    // while digits that a float cannot keep are rounded without a refusal.
    if (!ok || !(std::abs(number) <= std::numeric_limits<Real>::max()))
        refuse_value(value, "a number in the field's range");
    return Real(number);
}

// A text is read as a date, a QDateTime gives its moment, and what is no date must be a whole
// number, taken for milliseconds since 1970.
std::optional<qint64> milliseconds_in(const QVariant& value) {
    if (value.userType() == QMetaType::QString)
        return moment_in_text(value.toString());
    const QDateTime time = value.toDateTime();
    return time.isValid() ? time.toMSecsSinceEpoch() : whole_number_in(value);
}

Date_time moment_in(const QVariant& value) {
    const std::optional<qint64> milliseconds = milliseconds_in(value);
    if (!milliseconds || std::abs(*milliseconds) > 2 * latest_date)
        refuse_value(value, "a date");
    return Date_time::from_unix_milliseconds(*milliseconds);
}

// Checks the range by what the field counts: the local day for a field of days, else the moment.
// East of Greenwich the first midnight of the year 0 comes before earliest_date, yet its day is
// within the range. What is returned is the moment in both cases.
Date_time date_in(const QVariant& value, bool day_alone) {
    const Date_time moment = moment_in(value);
    const std::chrono::milliseconds counted =
        day_alone ? Vorl_runtimecore::Common::local_day_of(moment).time_since_epoch()
                  : std::chrono::milliseconds(moment.to_unix_milliseconds());
    if (counted.count() < earliest_date || counted.count() > latest_date)
        refuse_value(value, "a date");
    return moment;
}

std::string text_in(const QVariant& value) {
    const QString text = JsonUtility::textOf(value); // a date with its zone
    const bool is_no_number =
        value.userType() == QMetaType::Double && !std::isfinite(value.toDouble());
    // Refuses what has no text, such as a map, then NaN and infinity, and texts with a zero
    // character, at which a C string would end.
    if (!value.canConvert<QString>() || text.contains(QChar::Null) || is_no_number)
        refuse_value(value, "a text that can be stored");
    return text.toStdString();
}

} // namespace

// Null gives an empty value whatever the type of the field. An empty text is not null here, and a
// number field refuses it.
Core_gdb::Row_value Geodatabase_table_util::get_row_value(const Core_gdb::Field_definition& field,
                                                          const QVariant& value) {
    if (value.isNull())
        return {};
    switch (field.get_type()) {
    case Value_type::int16:
        return integer_in<std::int16_t>(value);
    case Value_type::int32:
        return integer_in<std::int32_t>(value);
    case Value_type::int64:
    case Value_type::object_id:
        return integer_in<std::int64_t>(value);
    case Value_type::guid:
    case Value_type::global_id:
        return string_to_guid(text_in(value));
    case Value_type::float32:
        return real_in<float>(value);
    case Value_type::float64:
        return real_in<double>(value);
    case Value_type::date:
        return date_in(value, field.get_width() == Core_gdb::day_field_width);
    case Value_type::string:
    case Value_type::xml:
        return text_in(value);
    default:
        throw Exception("A field of this type cannot be written as an attribute.");
    }
}

Vorl_runtimecore::Values::Variant
Geodatabase_table_util::row_value_to_attribute(Value_type type,
                                               const Core_gdb::Bound_row_value& column) {
    if (column.is_null())
        return Vorl_runtimecore::Values::Variant::Null{};
    if (type == Value_type::null) // of a geodatabase's field that has none of the types
        return column.as<std::string>();
    // The column has the last word on the type, given that of the field, since SQLite lets a row
    // hold a value of another type than its column declares.
    switch (column.get_type_for(type)) {
    case Value_type::int16:
    case Value_type::int32:
        return column.as<std::int32_t>();
    case Value_type::int64:
    case Value_type::object_id:
        return column.as<std::int64_t>();
    case Value_type::guid:
    case Value_type::global_id:
        return guid_to_string(column.as<Core_gdb::Guid>());
    case Value_type::float32:
    case Value_type::float64:
        return column.as<double>();
    case Value_type::date:
        return column.as<Vorl_runtimecore::Common::Date_time>().to_unix_milliseconds();
    case Value_type::string:
    case Value_type::xml:
        return column.as<std::string>();
    default:
        return Vorl_runtimecore::Values::Variant::Null{};
    }
}

QVariant Geodatabase_table_util::row_value_to_variant(Value_type type,
                                                      const Core_gdb::Bound_row_value& column) {
    return from_runtime_variant(row_value_to_attribute(type, column));
}

// Apps need not know how wide a column is.
QString Geodatabase_table_util::type_to_string(Value_type type) {
    if (type == Value_type::int16 || type == Value_type::int64)
        type = Value_type::int32;
    else if (type == Value_type::float32 || type == Value_type::null)
        type = Value_type::float64;
    const std::string_view name = Core_gdb::name_of_type(type);
    return QString::fromLatin1(name.data(), int(name.size()));
}

Core_gdb::Guid Geodatabase_table_util::string_to_guid(const std::string& text) {
    return Core_gdb::from_string(text);
}

QString Geodatabase_table_util::guid_to_text(const Core_gdb::Guid& guid) {
    return guid.is_nil() ? QString() : QString::fromStdString(guid_to_string(guid));
}

std::optional<QString> failure_of(const QString& context, const std::function<void()>& work) {
    try {
        work();
        return std::nullopt;
    } catch (const std::exception&) {
        // Has to be called within the handler, as it looks at the exception that is being handled.
        const ServiceError error = error_of_current_exception();
        // Details are added in brackets only when they say more than the message.
        const bool has_label = !error.details().isEmpty() && error.details() != error.message();
        return context + ": " + error.message() +
               (has_label ? " (" + error.details() + ')' : QString());
    }
}

// Returns true when the work went through and false after a failure, which is logged.
bool logging_failure(const QString& context, const std::function<void()>& work) {
    const std::optional<QString> failure = failure_of(context, work);
    if (failure)
        qWarning().noquote() << *failure;
    return !failure;
}

} // namespace VorlRuntimeQt

#include "runtime_qt/services/schema/field.h"

#include "runtime_qt/core/date_text.h"
#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/core/record.h"
#include "runtime_qt/services/base/service_json.h"

#include <QDateTime>
#include <QUuid>

#include <climits>

namespace VorlRuntimeQt {

namespace {

struct Field_type_row {
    const char* literal;
    QVariant::Type variant_type;
    QMetaType::Type meta_type;
};

// In the order of the enumeration.
constexpr Field_type_row field_types[] = {
    {nullptr, QVariant::Invalid, QMetaType::UnknownType},
    {"vorlFieldTypeInteger", QVariant::Int, QMetaType::Int},
    {"vorlFieldTypeSmallInteger", QVariant::Int, QMetaType::Short},
    {"vorlFieldTypeDouble", QVariant::Double, QMetaType::Double},
    {"vorlFieldTypeSingle", QVariant::Double, QMetaType::Float},
    {"vorlFieldTypeDate", QVariant::DateTime, QMetaType::QDateTime},
    {"vorlFieldTypeString", QVariant::String, QMetaType::QString},
    {"vorlFieldTypeGeometry", QVariant::UserType, QMetaType::User},
    {"vorlFieldTypeOID", QVariant::LongLong, QMetaType::LongLong},
    {"vorlFieldTypeBlob", QVariant::ByteArray, QMetaType::QByteArray},
    {"vorlFieldTypeGlobalID", QVariant::Uuid, QMetaType::QUuid},
    {"vorlFieldTypeGUID", QVariant::Uuid, QMetaType::QUuid},
    {"vorlFieldTypeRaster", QVariant::Image, QMetaType::QImage},
    {"vorlFieldTypeXML", QVariant::UserType, QMetaType::User},
};

bool is_field_type(int type) {
    return type > FieldTypeNoType && type < int(std::size(field_types));
}

const Field_type_row& row_of(FieldType type) {
    return field_types[is_field_type(type) ? type : FieldTypeNoType];
}

// Invalid for a value that is neither a number nor a date's text.
QDateTime attribute_date(const QVariant& value) {
    bool is_number = value.userType() != QMetaType::QString;
    const qint64 number = is_number ? value.toLongLong(&is_number) : 0;
    const auto moment = is_number ? std::optional(number) : moment_in_text(value.toString());
    return moment ? QDateTime::fromMSecsSinceEpoch(*moment) : QDateTime();
}

// Qt would cut a number that is too large, and make a null id of any other text.
bool can_hold(QVariant::Type target, const QVariant& value) {
    if (target == QVariant::Int)
        return value.toDouble() >= INT_MIN && value.toDouble() <= INT_MAX;
    return target != QVariant::Uuid || !value.toUuid().isNull();
}

} // namespace

Field::Field(const QString& name, const QString& alias, const QString& type, const Domain* domain)
    : name_(name), alias_(alias), typeText_(type), type_(toFieldType(type)) {
    if (domain)
        domain_.add(domain->clone());
}

bool Field::isEmpty() const {
    return name_.isEmpty() && alias_.isEmpty() && typeText_.isEmpty() && !domain();
}

void Field::clear() {
    name_.clear();
    alias_.clear();
    typeText_.clear();
    domain_.retire();
}

void Field::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

void Field::fromVariantMap(const QVariantMap& json) {
    using Row = Record<Field>::Row;
    static const Record<Field> plain_members{
        Row("name", &Field::name_),     Row("alias", &Field::alias_),
        Row("type", &Field::typeText_), Row("editable", &Field::editable_),
        Row("length", &Field::length_),
    };
    plain_members.read(*this, json);

    type_ = toFieldType(typeText_);
    if (Domain* domain = Domain::create(json["domain"].toMap()))
        domain_.replace(domain);
}

QString Field::toJson() const {
    return JSON_helper::variant_map_to_JSON(toVariantMap());
}

QVariantMap Field::toVariantMap() const {
    QVariantMap json{{"name", Service_json::text(name_)},
                     {"alias", Service_json::text(alias_)},
                     {"type", Service_json::text(typeText_)}};
    if (editable_)
        json["editable"] = true;
    if (length_ > 0)
        json["length"] = length_;
    if (domain())
        json["domain"] = domain()->toVariantMap();
    return json;
}

QString Field::toString() const {
    return QString("Field: [ name: %1, alias: %2, fieldType: %3, Domain: %4 ]")
        .arg(name_, alias_, typeText_, domain() ? domain()->domainName() : QString());
}

QString Field::toVorlFieldType(FieldType type) {
    return QString::fromLatin1(row_of(type).literal);
}

FieldType Field::toFieldType(const QString& literal) {
    for (int type = FieldTypeInteger; is_field_type(type); ++type) {
        if (literal == QLatin1String(field_types[type].literal))
            return FieldType(type);
    }
    return FieldTypeNoType;
}

QVariant::Type Field::toVariantType(FieldType type) {
    return row_of(type).variant_type;
}

QMetaType::Type Field::toMetaType(FieldType type) {
    return row_of(type).meta_type;
}

int Field::FieldTypeToInt(FieldType type) {
    return is_field_type(type) ? type * 10 : -1;
}

FieldType Field::intToFieldType(int code) {
    return code % 10 == 0 && is_field_type(code / 10) ? FieldType(code / 10) : FieldTypeNoType;
}

bool Field::convertValueType(QVariant& value, FieldType type) {
    const QVariant::Type target = toVariantType(type);
    if (value.type() == target)
        return true;
    if (type == FieldTypeDate) {
        if (value.isNull())
            return true;
        const QDateTime date = attribute_date(value);
        if (date.isValid())
            value = date;
        return date.isValid();
    }
    return target != QVariant::Invalid && value.canConvert(int(target)) &&
           can_hold(target, value) && value.convert(int(target));
}

} // namespace VorlRuntimeQt

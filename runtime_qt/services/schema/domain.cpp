#include "runtime_qt/services/schema/domain.h"

#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/services/base/service_json.h"

#include <climits>
#include <cmath>

namespace VorlRuntimeQt {

namespace {

// Texts and numbers as they are, whole numbers as integers; anything else as 0 or 1.
QVariant domain_code(const QVariant& code) {
    if (code.type() == QVariant::String || code.type() == QVariant::LongLong)
        return code;
    if (code.type() == QVariant::Double) {
        const double number = code.toDouble();
        if (std::abs(number) > INT_MAX || number != std::trunc(number))
            return code;
    }
    return code.toInt();
}

QVariantList range_bounds(const QVariant& range) {
    const QVariantMap object = range.toMap();
    if (object.contains("minValue") && object.contains("maxValue"))
        return {object["minValue"], object["maxValue"]};
    return range.toList();
}

QVariant written_bound(double bound) {
    return qIsNaN(bound) ? QVariant("NaN") : QVariant(bound);
}

} // namespace

Domain* Domain::create(const QVariantMap& json, QObject* parent) {
    Domain* domain = nullptr;
    if (!range_bounds(json["range"]).isEmpty())
        domain = new RangeDomain(parent);
    else if (!json["codedValues"].toList().isEmpty())
        domain = new CodedValueDomain(parent);
    else if (json["type"].toString().compare("inherited", Qt::CaseInsensitive) == 0)
        domain = new InheritedDomain(parent);
    else
        return nullptr;
    domain->fromVariantMap(json);
    domain->setDomainName(json["name"].toString());
    return domain;
}

Domain* Domain::clone(QObject* parent) const {
    return new Domain(name_, parent);
}

void Domain::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

QString Domain::toJson() const {
    return JSON_helper::variant_map_to_JSON(toVariantMap());
}

QVariantMap Domain::toVariantMap() const {
    return {{"name", Service_json::text(name_)}};
}

CodedValueDomain::CodedValueDomain(const QString& name, const QMap<QString, QString>& namesByCode,
                                   QObject* parent)
    : Domain(name, parent) {
    for (auto entry = namesByCode.begin(); entry != namesByCode.end(); ++entry)
        values_.append({Service_json::text(entry.key()), entry.value()});
}

Domain* CodedValueDomain::clone(QObject* parent) const {
    return new CodedValueDomain(domainName(), values_, parent);
}

QMap<QString, QString> CodedValueDomain::codedValues() const {
    QMap<QString, QString> names;
    for (const auto& [code, name] : values_)
        names[code.toString()] = name;
    return names;
}

void CodedValueDomain::fromVariantMap(const QVariantMap& json) {
    if (json["name"].isValid())
        setDomainName(json["name"].toString());
    values_.clear();
    for (const QVariant& element : json["codedValues"].toList()) {
        if (const QVariantMap value = element.toMap(); !value.isEmpty())
            values_.append({domain_code(value["code"]), value["name"].toString()});
    }
}

QVariantMap CodedValueDomain::toVariantMap() const {
    QVariantList values;
    for (const auto& [code, name] : values_)
        values.append(QVariantMap{{"code", code}, {"name", Service_json::text(name)}});
    QVariantMap json = Domain::toVariantMap();
    json["type"] = "codedValue";
    json["codedValues"] = values;
    return json;
}

QString CodedValueDomain::toString() const {
    QString values;
    for (const auto& [code, name] : values_)
        values += '{' + code.toString() + ',' + name + '}';
    return QString("CodedValueDomain(: [ domainName:%1, codedValues:%2 ]")
        .arg(domainName(), values);
}

Domain* RangeDomain::clone(QObject* parent) const {
    return new RangeDomain(domainName(), min_, max_, parent);
}

void RangeDomain::fromVariantMap(const QVariantMap& json) {
    if (json["name"].isValid())
        setDomainName(json["name"].toString());
    if (const QVariantList bounds = range_bounds(json["range"]); bounds.size() == 2) {
        min_ = bounds[0].toDouble();
        max_ = bounds[1].toDouble();
    }
}

QVariantMap RangeDomain::toVariantMap() const {
    QVariantMap json = Domain::toVariantMap();
    json["type"] = "range";
    json["range"] =
        QVariantMap{{"minValue", written_bound(min_)}, {"maxValue", written_bound(max_)}};
    return json;
}

QString RangeDomain::toString() const {
    return QString("RangeDomain: [ domainName:%1, minValue:%2, maxValue:%3 ]")
        .arg(domainName(), QString::number(min_), QString::number(max_));
}

Domain* InheritedDomain::clone(QObject* parent) const {
    return new InheritedDomain(domainName(), parent);
}

QVariantMap InheritedDomain::toVariantMap() const {
    QVariantMap json = Domain::toVariantMap();
    json["type"] = type();
    return json;
}

QString InheritedDomain::toString() const {
    return "InheritedDomain [domainName=" + domainName() + ']';
}

} // namespace VorlRuntimeQt

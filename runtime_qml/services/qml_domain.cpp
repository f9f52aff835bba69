/*
 * Turns runtime domains and JSON into the QML wrapper of the matching kind, and domains back into
 * maps. For a runtime domain its own type picks the wrapper, which refers to that same domain. For
 * JSON an empty wrapper is made first and then filled through setJson.
 */
#include "runtime_qml/services/qml_domain.h"

#include "runtime_qml/base/qml_debug.h"

using namespace VorlRuntimeQt;

QmlDomain* QmlDomain::create(const QVariantMap& json, QObject* parent) {
    // "Domain" passes the name check for every kind, so the JSON alone decides.
    return QmlDomainFactory::create("Domain", json, parent);
}

QVariantMap QmlDomain::toVariantMap(const Domain* domain) {
    return domain ? domain->toVariantMap() : QVariantMap();
}

QVariantList QmlDomain::toVariantList(const QMap<QString, Domain*>& domains) {
    QVariantList list;
    // QMap iterates by key, so the list is sorted by field name. A null domain keeps its entry,
    // with an empty map.
    for (auto entry = domains.begin(); entry != domains.end(); ++entry)
        list.append(QVariantMap{{"name", entry.key()}, {"domain", toVariantMap(entry.value())}});
    return list;
}

void QmlDomain::setJson(const QVariantMap& json) {
    // The runtime object is refilled, not replaced, so pointers from rtDomain stay valid.
    m_domain->fromVariantMap(json);
    emitPropertiesChanged();
}

QVariantList QmlCodedValueDomain::codedValues() const {
    QVariantList values;
    for (const auto& [code, name] : rt<CodedValueDomain>().codedValuesList())
        values.append(QVariantMap{{"code", code}, {"name", name}});
    return values;
}

bool QmlDomainFactory::isDomain(const QString& typeName) {
    static const QStringList names{"Domain", "CodedValueDomain", "InheritedDomain", "RangeDomain"};
    return names.contains(typeName);
}

QmlDomain* QmlDomainFactory::create(Domain* domain, QObject* parent) {
    using Held = QmlDomain::Held;
    // Null is treated as having no type, so the code after the switch can use `domain` freely.
    switch (domain ? domain->domainType() : DomainTypeNoType) {
    case DomainTypeNoType:
        return nullptr;
    case DomainTypeRange:
        return QmlObject::newScriptObject<QmlRangeDomain>(Held::lent(domain), parent);
    case DomainTypeInherited:
        return QmlObject::newScriptObject<QmlInheritedDomain>(Held::lent(domain), parent);
    case DomainTypeCodedValue:
        return QmlObject::newScriptObject<QmlCodedValueDomain>(Held::lent(domain), parent);
    }
    qCWarning(QML_FEATURE) << Q_FUNC_INFO << "Unknown domain type" << int(domain->domainType())
                           << domain->toJson();
    return nullptr;
}

QmlDomain* QmlDomainFactory::create(const QString& typeName, const QVariantMap& json,
                                    QObject* parent) {
    if (!isDomain(typeName))
        return nullptr;
    // The type name has done its part: "RangeDomain" with the type "codedValue" still gives a
    // QmlCodedValueDomain.
    const QString type = json.value("type").toString();
    const QVariant inheritedName = json.value("domainName");
    QmlDomain* wrapper = nullptr;
    if (type == "range") {
        wrapper = QmlObject::newScriptObject<QmlRangeDomain>(parent);
    } else if (type == "codedValue") {
        // A missing "domainName" is an invalid QVariant, which cannot convert to a string, so an
        // inherited domain without one ends in null below.
        wrapper = QmlObject::newScriptObject<QmlCodedValueDomain>(parent);
    } else if (type == "inherited" && inheritedName.canConvert<QString>()) {
        wrapper = QmlObject::newScriptObject<QmlInheritedDomain>(parent);
        wrapper->setDomainName(inheritedName.toString());
    } else {
        return nullptr;
    }
    wrapper->setJson(json);
    return wrapper;
}

#pragma once

#include "runtime_qml/base/held_object.h"
#include "runtime_qml/base/qml_object.h"
#include "runtime_qt/services/schema/domain.h"

// The QML type Domain says which values a field may have. Its kinds are CodedValueDomain,
// RangeDomain and InheritedDomain.
//
// A QmlDomain that was read from a field or a feature type stands for that one's domain, and
// outlives it.
class QmlDomain : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)
    // Which kind of domain it is.
    Q_PROPERTY(QmlEnums::DomainType domainType READ domainType CONSTANT)
    // The name that the service knows the domain by. Changing it here changes nothing on the
    // service.
    QML_PROPERTY(QString, domainName, setDomainName, *m_domain)

public:
    using Held = HeldObject<VorlRuntimeQt::Domain>;

    // A derived class takes only a domain of its own kind.
    QmlDomain(Held domain, QObject* parent) : QmlObject(parent), m_domain(std::move(domain)) {}

    // Never null.
    VorlRuntimeQt::Domain* rtDomain() const { return m_domain.get(); }
    QObject* rtObject() const override { return rtDomain(); }

    // See QmlDomainFactory.
    static QmlDomain* create(const QVariantMap& json, QObject* parent = nullptr);

    // Empty for null.
    static QVariantMap toVariantMap(const VorlRuntimeQt::Domain* domain);
    using QmlObject::toVariantMap;

    // A map of "name" and "domain" for each field name.
    static QVariantList toVariantList(const QMap<QString, VorlRuntimeQt::Domain*>& domains);

    QString toJsonString() const override { return m_domain->toJson(); }
    void setJson(const QVariantMap& json) override;

    QmlEnums::DomainType domainType() const { return m_domain->domainType(); }

protected:
    template <class Kind>
    static Held newDomain() {
        return Held(std::make_shared<Kind>());
    }

    template <class Kind>
    const Kind& rt() const {
        return static_cast<const Kind&>(*rtDomain());
    }

private:
    const Held m_domain;
};

// The QML type CodedValueDomain lists the values allowed, each with a name to show.
class QmlCodedValueDomain : public QmlDomain {
    Q_OBJECT
    Q_PROPERTY(QVariantList codedValues READ codedValues NOTIFY codedValuesChanged)

public:
    using QmlDomain::QmlDomain;
    explicit QmlCodedValueDomain(QObject* parent = nullptr)
        : QmlDomain(newDomain<VorlRuntimeQt::CodedValueDomain>(), parent) {}

    // Maps of "code" and "name".
    QVariantList codedValues() const;

signals:
    void codedValuesChanged();
};

// The QML type RangeDomain gives the least and the greatest value allowed, `minValue` and
// `maxValue`; NaN until they are known.
class QmlRangeDomain : public QmlDomain {
    Q_OBJECT
    Q_PROPERTY(double minValue READ minValue NOTIFY minValueChanged)
    Q_PROPERTY(double maxValue READ maxValue NOTIFY maxValueChanged)

public:
    using QmlDomain::QmlDomain;
    explicit QmlRangeDomain(QObject* parent = nullptr)
        : QmlDomain(newDomain<VorlRuntimeQt::RangeDomain>(), parent) {}

    double minValue() const { return rt<VorlRuntimeQt::RangeDomain>().minValue(); }
    double maxValue() const { return rt<VorlRuntimeQt::RangeDomain>().maxValue(); }

signals:
    void minValueChanged();
    void maxValueChanged();
};

// The QML type InheritedDomain says that a feature type keeps the domain of the layer's field.
class QmlInheritedDomain : public QmlDomain {
    Q_OBJECT

public:
    using QmlDomain::QmlDomain;
    explicit QmlInheritedDomain(QObject* parent = nullptr)
        : QmlDomain(newDomain<VorlRuntimeQt::InheritedDomain>(), parent) {}
};

// This factory makes the wrapper that suits a domain. Every one is new, and the script's.
class QmlDomainFactory {
public:
    // Whether it is "Domain" or the QML name of one of its kinds.
    static bool isDomain(const QString& typeName);

    // The domain stays its owner's. Null for null, and for one of no type.
    static QmlDomain* create(VorlRuntimeQt::Domain* domain, QObject* parent = nullptr);

    // Null unless `isDomain`; it is still the JSON's "type" that decides the kind. An inherited
    // domain needs a "domainName".
    static QmlDomain* create(const QString& typeName, const QVariantMap& json,
                             QObject* parent = nullptr);
};

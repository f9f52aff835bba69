#pragma once

#include "runtime_qt/core/object.h"
#include "runtime_qt/core/qml_enums.h"

#include <QList>
#include <QMap>
#include <QVariantMap>

namespace VorlRuntimeQt {

using DomainType = QmlEnums::DomainType;
using enum QmlEnums::DomainType;

// What restricts the values of a field. A plain `Domain` has a name and nothing else.
class Domain : public Object {
    Q_OBJECT

public:
    explicit Domain(QObject* parent = nullptr) : Object(parent) {}

    // The domain that a "domain" object describes, or null. Ranges and coded values are known by
    // their lists, whatever "type" says.
    static Domain* create(const QVariantMap& json, QObject* parent = nullptr);

    virtual Domain* clone(QObject* parent = nullptr) const;
    virtual DomainType domainType() const { return DomainTypeNoType; }

    QString domainName() const { return name_; }
    void setDomainName(const QString& name) { name_ = name; }

    void fromJson(const QString& json);
    QString toJson() const;
    virtual void fromVariantMap(const QVariantMap&) {}
    virtual QVariantMap toVariantMap() const;

protected:
    Domain(const QString& name, QObject* parent) : Object(parent), name_(name) {}

private:
    QString name_;
};

// The values allowed, each with a name to show.
class CodedValueDomain : public Domain {
    Q_OBJECT

public:
    // A code is a text or a number.
    using CodedValues = QList<QPair<QVariant, QString>>;

    explicit CodedValueDomain(QObject* parent = nullptr) : Domain(parent) {}
    CodedValueDomain(const QString& name, const QMap<QString, QString>& namesByCode,
                     QObject* parent = nullptr);
    CodedValueDomain(const QString& name, const CodedValues& values, QObject* parent = nullptr)
        : Domain(name, parent), values_(values) {}

    Domain* clone(QObject* parent = nullptr) const override;
    DomainType domainType() const override { return DomainTypeCodedValue; }

    // The names by the codes' texts; of two codes with one text the later counts.
    QMap<QString, QString> codedValues() const;
    CodedValues codedValuesList() const { return values_; }

    void fromVariantMap(const QVariantMap& json) override;
    QVariantMap toVariantMap() const override;
    QString toString() const;

private:
    CodedValues values_;
};

// The least and the greatest value allowed; NaN until they are known.
class RangeDomain : public Domain {
    Q_OBJECT

public:
    explicit RangeDomain(QObject* parent = nullptr) : Domain(parent) {}
    RangeDomain(const QString& name, double minValue, double maxValue, QObject* parent = nullptr)
        : Domain(name, parent), min_(minValue), max_(maxValue) {}

    Domain* clone(QObject* parent = nullptr) const override;
    DomainType domainType() const override { return DomainTypeRange; }

    double minValue() const { return min_; }
    double maxValue() const { return max_; }

    // Services give "range" as an array of two; it is written as an object. Both are read.
    void fromVariantMap(const QVariantMap& json) override;
    QVariantMap toVariantMap() const override;
    QString toString() const;

private:
    double min_ = qQNaN();
    double max_ = qQNaN();
};

// Says that a feature type keeps the domain of the layer's field.
class InheritedDomain : public Domain {
    Q_OBJECT

public:
    explicit InheritedDomain(QObject* parent = nullptr) : Domain(parent) {}
    explicit InheritedDomain(const QString& name, QObject* parent = nullptr)
        : Domain(name, parent) {}

    Domain* clone(QObject* parent = nullptr) const override;
    DomainType domainType() const override { return DomainTypeInherited; }
    QString type() const { return "inherited"; }

    QVariantMap toVariantMap() const override;
    QString toString() const;
};

} // namespace VorlRuntimeQt

#pragma once

#include "runtime_qt/core/object.h"

#include <QVariantMap>

namespace VorlRuntimeQt {

// A parameter is a named input or output of a geoprocessing task. This base is of no kind, and only
// warns when asked to read or write a value.
class GPParameter : public Object {
    Q_OBJECT

public:
    explicit GPParameter(QObject* parent = nullptr) : Object(parent) {}

    // From an object with "paramName", "dataType" and "value"; null for an unknown data type.
    static GPParameter* createFromJson(const QString& json, QObject* parent = nullptr);
    static GPParameter* createFromVariantMap(const QVariantMap& json, QObject* parent = nullptr);
    // One without a name, of the kind that the text mentions, as in "GPMultiValue:GPString".
    static GPParameter* createPrototype(const QString& dataType);

    virtual GPParameter* clone(QObject* parent = nullptr) const;

    // Empty for one that was made without a name, unless it is a GPBoolean.
    QString dataType() const { return dataType_; }

    QString paramName() const { return name_; }
    void setParamName(const QString& name) { name_ = name; }

    // "paramName", "dataType" and "value".
    virtual QVariantMap generateRequestParams() const;
    // The value as a service takes it.
    virtual QVariant generateValueParams() const;
    // False while it has no value that could be sent; requests then leave it out.
    virtual bool hasValue() const { return true; }

    // Takes the object that is the value, or an entry like that of `generateRequestParams`.
    void fromJson(const QString& json);
    void fromVariantMap(const QVariantMap& json);

protected:
    GPParameter(const QString& name, const QString& dataType, QObject* parent)
        : Object(parent), dataType_(dataType), name_(name) {}

    // A value that is no object comes as the member "value".
    virtual void readValue(const QVariantMap& members);

    void copyNames(const GPParameter& other) {
        dataType_ = other.dataType_;
        name_ = other.name_;
    }

private:
    QString dataType_;
    QString name_;
};

// This base gives a kind of parameter its constructors and its `clone`. The kind has a constant
// `typeName`, and keeps all its state in `state_`.
template <class Kind, class State>
class GP_kind : public GPParameter {
public:
    explicit GP_kind(QObject* parent = nullptr) : GPParameter(parent) {}
    GP_kind(const QString& name, QObject* parent = nullptr)
        : GPParameter(name, Kind::typeName, parent) {}

    GPParameter* clone(QObject* parent = nullptr) const override {
        GP_kind* const copy = new Kind(parent);
        copy->copyNames(*this);
        copy->state_ = state_;
        return copy;
    }

protected:
    State state_{};
};

} // namespace VorlRuntimeQt

#pragma once

#include "runtime_qt/dk/model/dk_task_parameters.h"

namespace VorlRuntimeQt {

// This reader sets parameters from the defaults in a service's description. A member that is
// missing or null, or that should be a number and is none, leaves its setting as it is.
class Service_defaults {
public:
    Service_defaults(const QVariantMap& description, DKTaskParameters& parameters)
        : json_(description), parameters_(parameters) {}

    // The settings that all solves share. The first replaces the attribute parameter values; the
    // second adds to them, and takes an empty text or list for a missing one.
    void replace_common() const;
    void add_common() const;

    // `set` is a member of the parameters.
    template <class Parameters, class Value>
    void read(const char* key, void (Parameters::*set)(Value)) const {
        if (const auto value = find<std::remove_cvref_t<Value>>(key))
            (static_cast<Parameters&>(parameters_).*set)(*value);
    }
    template <class Parameters, class Enum>
    void read(const char* key, void (Parameters::*set)(Enum), Enum (*parse)(const QString&)) const {
        if (const QString text = json_[key].toString(); !text.isEmpty())
            (static_cast<Parameters&>(parameters_).*set)(parse(text));
    }

    // A list of names is without the empty ones.
    template <class Value>
    std::optional<Value> find(const char* key) const {
        QVariant value = json_[key];
        if (value.isNull() || !value.convert(qMetaTypeId<Value>()))
            return std::nullopt;
        Value found = value.value<Value>();
        if constexpr (std::is_same_v<Value, QStringList>)
            found.removeAll(QString());
        return found;
    }

private:
    void read_common_(QList<AttributeParameterValue*> values) const;

    const QVariantMap json_;
    DKTaskParameters& parameters_;
};

} // namespace VorlRuntimeQt

/*
 * Holds the description of a locator as plain values that can be copied freely. A
 * LocatorServiceInfo contains LocatorFieldInfo values, and both pass themselves to the Json_record
 * template and supply a static record() with their JSON keys. ServiceLocator fills one from a
 * reply and keeps it for the current user.
 */
#pragma once

#include "runtime_qt/core/record.h"
#include "runtime_qt/geocode/locator_results.h"

namespace VorlRuntimeQt {

// This value describes one input or output of a locator.
class LocatorFieldInfo : public Json_record<LocatorFieldInfo> {
public:
    QString name() const { return name_; }
    void setName(const QString& name) { name_ = name; }
    QString alias() const { return alias_; }
    void setAlias(const QString& alias) { alias_ = alias; }
    bool isRequired() const { return required_; }
    void setRequired(bool required) { required_ = required; }
    QString type() const { return type_; } // "vorlFieldTypeString" and its like
    void setType(const QString& type) { type_ = type; }

    // These two leave `isRequired` aside.
    bool isEmpty() const { return name_.isEmpty() && alias_.isEmpty() && type_.isEmpty(); }
    // A required field stays required after this, though isEmpty() is then true.
    void clear() { name_ = alias_ = type_ = QString(); }

    QString toString() const;
    // A new member needs a row in this table too, as the table is what pairs members with JSON
    // keys.
    static const Record<LocatorFieldInfo>& record();

private:
    QString name_;
    QString alias_;
    bool required_ = false;
    QString type_;
};

// This value describes a locator: what it takes and what it gives.
class LocatorServiceInfo : public Json_record<LocatorServiceInfo> {
public:
    using Fields = QList<LocatorFieldInfo>;

    QString serviceDescription() const { return description_; }
    void setServiceDescription(const QString& description) { description_ = description; }
    // The getters return copies. To change a list, take it, alter it and pass it back to the
    // setter; altering the returned list leaves this object untouched.
    Fields addressFields() const { return address_fields_; }
    void setAddressFields(const Fields& fields) { address_fields_ = fields; }
    Fields candidateFields() const { return candidate_fields_; }
    void setCandidateFields(const Fields& fields) { candidate_fields_ = fields; }
    Fields intersectionCandidateFields() const { return intersection_fields_; }
    void setIntersectionCandidateFields(const Fields& fields) { intersection_fields_ = fields; }
    LocatorFieldInfo singleLineAddressField() const { return single_line_field_; }
    void setSingleLineAddressField(const LocatorFieldInfo& field) { single_line_field_ = field; }
    SpatialReference spatialReference() const { return reference_; }
    void setSpatialReference(const SpatialReference& reference) { reference_ = reference; }
    // There is no setter, since the properties come from the JSON by way of record().
    Text_map locatorProperties() const { return properties_; }

    QString toString() const;
    static const Record<LocatorServiceInfo>& record();

private:
    QString description_;
    Fields address_fields_;
    Fields candidate_fields_;
    Fields intersection_fields_;
    LocatorFieldInfo single_line_field_;
    SpatialReference reference_;
    Text_map properties_;
};

} // namespace VorlRuntimeQt

#pragma once

#include "runtime_qt/core/qml_enums.h"
#include "runtime_qt/core/record.h"
#include "runtime_qt/services/base/lent_objects.h"
#include "runtime_qt/services/schema/domain.h"

#include <map>

namespace VorlRuntimeQt {

using DrawingTool = QmlEnums::DrawingTool;
using enum QmlEnums::DrawingTool;

// A template says how a new feature is drawn, and which attributes it starts with.
class FeatureTemplate : public Json_record<FeatureTemplate> {
public:
    static const Record<FeatureTemplate>& record();

    FeatureTemplate() = default;
    FeatureTemplate(const QString& name, const QString& description, const QVariantMap& prototype,
                    DrawingTool tool)
        : name_(name), description_(description), prototype_(prototype), tool_(tool) {}

    QString name() const { return name_; }
    QString description() const { return description_; }
    DrawingTool drawingTool() const { return tool_; }

    // The attributes. Services give them as a feature; they are written bare. Both are read.
    QVariantMap prototype() const { return prototype_; }

private:
    QString name_;
    QString description_;
    QVariantMap prototype_;
    DrawingTool tool_ = DrawingToolNoTool;
};

// A feature type is one kind of a layer's features, with domains and templates of its own. It is a
// value: a copy has clones of the domains.
class FeatureType : public Json_record<FeatureType> {
public:
    static const Record<FeatureType>& record();

    FeatureType() = default;
    // The domains stay the caller's.
    FeatureType(const QString& id, const QString& name, const QMap<QString, Domain*>& domains);
    FeatureType(const QString& id, const QString& name, const QList<FeatureTemplate>& templates)
        : id_(id), name_(name), templates_(templates) {}

    bool isEmpty() const { return domains().isEmpty() && Json_record::isEmpty(); }
    void clear() { fromVariantMap({}); }

    QString featureTypeId() const { return id_; }
    QString name() const { return name_; }
    QList<FeatureTemplate> templates() const { return templates_; }

    // By field name, and never null. They live until this value is destroyed or assigned to.
    QMap<QString, Domain*> domains() const;

    void fromVariantMap(const QVariantMap& json);
    // Of a domain only the name is written.
    QVariantMap toVariantMap() const;
    QString toString() const;

private:
    QString id_;
    QString name_;
    std::map<QString, Linked_object<Domain>> domains_;
    QList<FeatureTemplate> templates_;
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::FeatureTemplate)
Q_DECLARE_METATYPE(VorlRuntimeQt::FeatureType)

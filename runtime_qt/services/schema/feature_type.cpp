#include "runtime_qt/services/schema/feature_type.h"

#include "runtime_qt/services/base/service_json.h"
#include "runtime_qt/symbols/graphics/feature.h"

namespace VorlRuntimeQt {

namespace {

const Literals<DrawingTool>& drawing_tool_literals() {
    static const Literals<DrawingTool> literals{
        DrawingToolNoTool,
        {
            {DrawingToolAutoCompletePolygon, "vorlFeatureEditToolAutoCompletePolygon"},
            {DrawingToolCircle, "vorlFeatureEditToolCircle"},
            {DrawingToolDownArrow, "vorlFeatureEditToolDownArrow"},
            {DrawingToolEllipse, "vorlFeatureEditToolEllipse"},
            {DrawingToolFreehand, "vorlFeatureEditToolFreehand"},
            {DrawingToolLeftArrow, "vorlFeatureEditToolLeftArrow"},
            {DrawingToolLine, "vorlFeatureEditToolLine"},
            {DrawingToolNoTool, "vorlFeatureEditToolNone"},
            {DrawingToolPoint, "vorlFeatureEditToolPoint"},
            {DrawingToolPolygon, "vorlFeatureEditToolPolygon"},
            {DrawingToolRectangle, "vorlFeatureEditToolRectangle"},
            {DrawingToolRightArrow, "vorlFeatureEditToolRightArrow"},
            {DrawingToolText, "vorlFeatureEditToolText"},
            {DrawingToolTriangle, "vorlFeatureEditToolTriangle"},
            {DrawingToolUpArrow, "vorlFeatureEditToolUpArrow"},
        }};
    return literals;
}

struct Drawing_tool_codec {
    static DrawingTool read(const QVariant& json) {
        return drawing_tool_literals().value(json.toString());
    }
    static QVariant write(DrawingTool tool) {
        return drawing_tool_literals().text(tool, "vorlFeatureEditToolNone");
    }
};

struct Prototype_codec {
    static QVariantMap read(const QVariant& json) {
        const QVariant wrapped = json.toMap().value("attributes");
        Feature feature;
        feature.fromVariantMap(
            {{"attributes", wrapped.userType() == QMetaType::QVariantMap ? wrapped : json}});
        return feature.attributes();
    }
    static QVariant write(const QVariantMap& attributes) { return attributes; }
};

// A name alone is what a feature type writes of a domain.
Domain* read_type_domain(const QVariantMap& json) {
    if (json.keys() != QStringList{"name"})
        return Domain::create(json);
    auto* const named = new Domain;
    named->setDomainName(json["name"].toString());
    return named;
}

} // namespace

const Record<FeatureTemplate>& FeatureTemplate::record() {
    using Row = Record<FeatureTemplate>::Row;
    static const Record<FeatureTemplate> rows{
        Row("name", &FeatureTemplate::name_),
        Row("description", &FeatureTemplate::description_),
        Row("drawingTool", &FeatureTemplate::tool_, Drawing_tool_codec()),
        Row("prototype", &FeatureTemplate::prototype_, Prototype_codec()).keeps_if_empty(),
    };
    return rows;
}

const Record<FeatureType>& FeatureType::record() {
    static const Record<FeatureType> rows{{"id", &FeatureType::id_},
                                          {"name", &FeatureType::name_},
                                          {"templates", &FeatureType::templates_}};
    return rows;
}

FeatureType::FeatureType(const QString& id, const QString& name,
                         const QMap<QString, Domain*>& domains)
    : id_(id), name_(name) {
    for (auto domain = domains.begin(); domain != domains.end(); ++domain)
        domains_[domain.key()].point_to(domain.value());
}

QMap<QString, Domain*> FeatureType::domains() const {
    QMap<QString, Domain*> present;
    for (const auto& [field, domain] : domains_) {
        if (domain.get())
            present.insert(field, domain.get());
    }
    return present;
}

void FeatureType::fromVariantMap(const QVariantMap& json) {
    Json_record::fromVariantMap(json);
    for (auto& [field, domain] : domains_)
        domain.point_to(nullptr);
    const QVariantMap given = json["domains"].toMap();
    for (auto entry = given.begin(); entry != given.end(); ++entry) {
        if (Domain* const domain = read_type_domain(entry->toMap()))
            domains_[entry.key()].own(domain);
    }
}

QVariantMap FeatureType::toVariantMap() const {
    QVariantMap names;
    for (const auto& [field, domain] : domains().toStdMap())
        names[field] = QVariantMap{{"name", Service_json::text(domain->domainName())}};
    QVariantMap json = Json_record::toVariantMap();
    json["domains"] = names;
    return json;
}

QString FeatureType::toString() const {
    QString dump = QString("Type: [ id: %1, name: %2, domains: ").arg(id_, name_);
    for (const auto& [field, domain] : domains().toStdMap())
        dump += '{' + field + ',' + domain->domainName() + '}';
    return dump;
}

} // namespace VorlRuntimeQt

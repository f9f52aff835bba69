#include "runtime_qt/tasks/query/feature_set.h"

#include "core/common/json_exception.h"
#include "core/common/json_parser.h"
#include "runtime_qt/geometry/geometry_engine.h"
#include "runtime_qt/services/base/service_json.h"
#include "runtime_qt/tasks/query/feature_room.h"

namespace VorlRuntimeQt {

namespace {

using Vorl_runtimecore::Common::JSON_parser;
using Vorl_runtimecore::Common::JSON_token;

constexpr std::size_t graphic_bytes = 800; // with a point, and without attributes

QString current_member_name(const JSON_parser& json) {
    const std::string_view name = json.current_string_view();
    return QString::fromUtf8(name.data(), int(name.size()));
}

// Null for an object without members.
std::unique_ptr<Graphic> stream_graphic(JSON_parser& json) {
    QVariantMap members;
    std::optional<Geometry> geometry;
    while (json.next_token() == JSON_token::field_name) {
        const QString name = current_member_name(json);
        if (json.next_token() == JSON_token::start_object && name == QLatin1String("geometry"))
            geometry = GeometryEngine::readGeometry(json);
        else
            members.insert(name, JSON_helper::read_value(json));
    }
    json.count_kept(graphic_bytes);
    if (members.isEmpty() && !geometry)
        return nullptr;
    auto graphic = std::make_unique<Graphic>();
    graphic->fromVariantMap(members);
    graphic->setGeometry(geometry.value_or(Geometry()));
    return graphic;
}

std::vector<std::unique_ptr<Graphic>> stream_graphics(JSON_parser& json, Feature_room& room) {
    std::vector<std::unique_ptr<Graphic>> graphics;
    while (json.next_token() != JSON_token::end_array) {
        if (json.current_token() != JSON_token::start_object || room.refuses_next())
            json.skip_children();
        else if (auto graphic = stream_graphic(json); graphic && room.takes(graphic->geometry()))
            graphics.push_back(std::move(graphic));
    }
    return graphics;
}

} // namespace

const Record<FeatureSet>& FeatureSet::record() {
    using Row = Record<FeatureSet>::Row;
    static const Record<FeatureSet> rows{
        Row("spatialReference", &FeatureSet::reference_).keeps_if_empty(),
        Row("geometryType", &FeatureSet::geometryType_, Service_json::Geometry_type_codec())
            .keeps_if_empty()
            .omits_empty(),
        Row("count", &FeatureSet::count_).never_written(),
        Row("displayFieldName", &FeatureSet::displayField_).omits_empty(),
        Row("fieldAliases", &FeatureSet::aliases_).keeps_if_empty().omits_empty(),
        Row("fields", &FeatureSet::fields_).omits_empty(),
        Row("objectIdFieldName", &FeatureSet::idField_).keeps_if_empty().omits_empty(),
        Row("objectIds", &FeatureSet::objectIds_).omits_empty(),
    };
    return rows;
}

void FeatureSet::readDescription(const QVariantMap& json) {
    record().read(*this, json);
    const bool names_id_field = !json["objectIdFieldName"].toString().isEmpty();
    const bool has_aliases = !aliases_.isEmpty();
    for (const Field& field : std::as_const(fields_)) {
        if (!names_id_field && field.fieldType() == FieldTypeObjectId)
            idField_ = field.name();
        if (!has_aliases)
            aliases_[field.name()] = Service_json::text(field.alias());
    }
    if (!objectIds_.isEmpty())
        count_ = objectIds_.size();
    graphics_.clear();
}

void FeatureSet::fromJson(const QString& json, int maxFeatures) {
    fromJsonUtf8(json.toUtf8(), maxFeatures);
}

void FeatureSet::fromJsonUtf8(const QByteArray& json, int maxFeatures) {
    Feature_room room(maxFeatures);
    fromJsonUtf8(json, room);
}

void FeatureSet::fromJsonUtf8(const QByteArray& json, Feature_room& room) {
    try {
        auto parser = JSON_parser::borrowing({json.constData(), std::size_t(json.size())});
        if (parser.next_token() == JSON_token::start_object) {
            readStream(parser, room);
            return;
        }
    } catch (const Vorl_runtimecore::Common::JSON_too_large_exception&) {
        throw;
    } catch (const std::exception&) { // the parser cannot go on behind a fault
    }
    // The way through a tree is slower, but there one bad geometry costs no other feature.
    QVariantMap tree;
    JSON_helper::load_JSON_utf8(tree, json);
    room.clear();
    readTree(tree, room);
}

bool FeatureSet::read(JSON_parser& json) {
    Feature_room room(-1);
    return readStream(json, room);
}

bool FeatureSet::readStream(JSON_parser& json, Feature_room& room) {
    std::vector<std::unique_ptr<Graphic>> graphics;
    QVariantMap other_members;
    bool has_members = false;
    for (; json.next_token() == JSON_token::field_name; has_members = true) {
        const QString name = current_member_name(json);
        if (json.next_token() == JSON_token::start_array && name == QLatin1String("features"))
            graphics = stream_graphics(json, room);
        else
            other_members.insert(name, JSON_helper::read_value(json));
    }
    readDescription(other_members);
    for (std::unique_ptr<Graphic>& graphic : graphics) {
        if (graphic->spatialReference().isEmpty())
            graphic->setSpatialReference(reference_);
        graphic->setParent(this);
        graphics_.append(graphic.release());
    }
    return has_members;
}

void FeatureSet::fromVariantMap(const QVariantMap& json, int maxFeatures) {
    Feature_room room(maxFeatures);
    readTree(json, room);
}

void FeatureSet::readTree(const QVariantMap& json, Feature_room& room) {
    readDescription(json);
    for (const QVariant& element : json["features"].toList()) {
        const QVariantMap feature = element.toMap();
        if (feature.isEmpty())
            continue;
        if (room.refuses_next())
            break;
        auto graphic = std::make_unique<Graphic>();
        graphic->fromVariantMap(feature, reference_);
        if (!room.takes(graphic->geometry()))
            continue;
        graphic->setParent(this);
        graphics_.append(graphic.release());
    }
}

QString FeatureSet::toJson() const {
    return JSON_helper::variant_map_to_JSON(toVariantMap());
}

QVariantMap FeatureSet::toVariantMap() const {
    QVariantMap json = record().write(*this);
    if (!reference_.isEmpty())
        json["spatialReference"] = Service_json::write_reference(reference_);
    const QList<Graphic*> present = graphics();
    if (present.isEmpty())
        return json;

    if (geometryType_ == GeometryType::Geometry) {
        json["geometryType"] =
            Service_json::Geometry_type_codec::write(present.first()->geometry().geometryType());
    }
    QVariantList features;
    for (const Graphic* const graphic : present)
        features.append(graphic->toVariantMap(reference_));
    json["features"] = features;
    return json;
}

QString FeatureSet::toString() const {
    QString names;
    for (const Graphic* const graphic : graphics())
        names += '{' + graphic->attributeNames().join(',') + '}';
    return QString("FeatureSet [displayFieldName=%1, geometryType=%2, spatialReference=%3, "
                   "graphics=%4]")
        .arg(displayField_, GeometryEngine::toStringfromGeometryType(geometryType_),
             QString::number(reference_.wkid()), names);
}

QList<Graphic*> FeatureSet::graphics() const {
    QList<Graphic*> present(graphics_.begin(), graphics_.end());
    present.removeAll(nullptr);
    return present;
}

void FeatureSet::setGraphics(const QList<Graphic*>& graphics) {
    graphics_ = {graphics.begin(), graphics.end()};
}

void FeatureSet::setFields(const QList<Field>& fields) {
    fields_ = fields;
    const QList<Graphic*> present = graphics();
    for (const Field& field : fields) {
        if (field.fieldType() != FieldTypeDouble && field.fieldType() != FieldTypeDate)
            continue;
        for (Graphic* const graphic : present) {
            const QVariant value = graphic->attributeValue(field.name());
            if (!value.isNull() && value.canConvert<double>())
                graphic->setAttributeValue(field.name(), value);
        }
    }
}

QList<qint64> FeatureSet::objectIds() const {
    if (objectIds_.isEmpty() && !idField_.isEmpty()) {
        for (const Graphic* const graphic : graphics()) {
            const QVariant id = graphic->attributes().value(idField_);
            if (!id.isNull() && id.canConvert<qint64>())
                objectIds_.append(id.toLongLong());
        }
    }
    return objectIds_;
}

} // namespace VorlRuntimeQt

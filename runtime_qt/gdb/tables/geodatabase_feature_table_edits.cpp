// How a GeodatabaseFeatureTable adds, changes and deletes features.

#include "core/common/ascii.h"
#include "core/map_renderer/feature_cache/cache_transaction.h"
#include "runtime_qt/core/exception.h"
#include "runtime_qt/gdb/tables/edit_rules.h"
#include "runtime_qt/gdb/tables/geodatabase_feature_table.h"
#include "runtime_qt/gdb/tables/geodatabase_table_util.h"
#include "runtime_qt/network/credentials/user_credentials.h"
#include "runtime_qt/symbols/graphics/graphic.h"

namespace VorlRuntimeQt {

namespace {

using Core_gdb::Field_definition;
using Core_gdb::Row_values;
using Core_gdb::Value_type;

// The fields of a joined layer have names such as "parcels.OWNER".
const Field_definition* field_of_attribute(const Core_gdb::Table_definition& table,
                                           const QString& attribute) {
    const std::string name = attribute.toStdString();
    if (const Field_definition* field = table.find_field(name))
        return field;
    const auto qualified = std::ranges::find_if(table.get_fields(), [&](const auto& field) {
        return Vorl_runtimecore::Common::Ascii::ends_with_ignoring_case(field.get_name(),
                                                                        '.' + name);
    });
    return qualified == table.get_fields().end() ? nullptr : &*qualified;
}

Core_gdb::Row_value value_for(const Field_definition& field, const QVariant& value) {
    try {
        return Geodatabase_table_util::get_row_value(field, value);
    } catch (const std::exception& refusal) {
        throw Exception(QString::fromStdString(field.get_name()) + ": " + refusal.what());
    }
}

// An input that was left empty gives an empty text. That is a value only where texts are.
QVariant without_blank(const Field_definition* field, const QVariant& value) {
    const bool is_blank = value.userType() == QMetaType::QString && value.toString().isEmpty();
    const bool takes_text =
        field && (field->get_type() == Value_type::string || field->get_type() == Value_type::xml);
    return is_blank && !takes_text ? QVariant() : value;
}

Row_values values_of_attributes(const Core_gdb::Table_definition& table,
                                const QVariantMap& attributes) {
    Row_values values;
    for (auto attribute = attributes.begin(); attribute != attributes.end(); ++attribute) {
        const Field_definition* field = field_of_attribute(table, attribute.key());
        const QVariant value = without_blank(field, *attribute);
        if (!field && !value.isNull())
            throw Exception("The table has no field \"" + attribute.key() + "\".");
        // What is no attribute reads as null, and writing that back would erase it.
        const bool is_attribute = field && field->get_type() != Value_type::blob &&
                                  field->get_type() != Value_type::geometry &&
                                  field->get_type() != Value_type::raster;
        if (!is_attribute && value.isNull())
            continue;
        // Of two spellings, the table's own was read from it, and the other one was set since.
        if (attribute.key().toStdString() == field->get_name())
            values.try_emplace(field->get_name(), value_for(*field, value));
        else
            values.insert_or_assign(field->get_name(), value_for(*field, value));
    }
    return values;
}

// Scripts have only doubles for large numbers, and only milliseconds for dates. What comes back as
// a script has read it stays as it is stored.
void leave_unchanged(Row_values& values, const Core_gdb::Table_definition& table,
                     const Feature& stored, const Feature& given) {
    std::erase_if(values, [&](const auto& entry) {
        const Field_definition& field = *table.find_field(entry.first);
        const QString name = QString::fromStdString(entry.first);
        const QVariant old = stored.attributeValue(name), value = given.attributeValue(name);
        if (entry.second.is_null() || old.isNull())
            return false;
        if (field.get_type() == Value_type::date)
            return entry.second == value_for(field, old);
        return field.get_type() == Value_type::int64 && value.userType() == QMetaType::Double &&
               value.toDouble() == double(old.toLongLong());
    });
}

// Leaves out a shape that is the stored one.
void put_shape(Row_values& values, const GeodatabaseFeatureTable& table, const Geometry& geometry,
               const Geometry& stored = {}) {
    if (geometry.isEmpty())
        return;
    if (!table.hasGeometry())
        throw Exception("The table has no geometry.");
    Geometry shape = in_spatial_reference(geometry, table.spatialReference(), stored);
    shape.setSpatialReference(table.spatialReference());
    if (shape != stored)
        values[table.dataSource()->get_geometry_field_name()] = shape.getImpl()->core();
}

// What is no attribute, such as a blob, comes from the stored row that the feature was read from.
void put_blobs(Row_values& values, const Core_gdb::Table_definition& table,
               const Feature& feature) {
    const auto* const read = qobject_cast<const GeodatabaseFeature*>(&feature);
    const GeodatabaseFeatureTable* const origin = read ? read->table() : nullptr;
    if (!origin || !origin->dataSource() || feature.uniqueId() == -1)
        return;
    std::vector<std::string> names;
    std::string columns;
    for (const Field_definition& field : origin->dataSource()->describe()->get_fields()) {
        const Field_definition* const own = table.find_field(field.get_name());
        if (!own || own->get_type() != Value_type::blob || field.get_type() != Value_type::blob)
            continue;
        names.push_back(field.get_name());
        columns += (columns.empty() ? "" : ",") + Core_cache::quote_identifier(field.get_name());
    }
    if (names.empty())
        return;
    const std::array ids{std::int64_t(feature.uniqueId())};
    Core_renderer::Source_cursor row =
        origin->dataSource()->query({columns, origin->dataSource()->get_row_id_where_clause(ids)});
    if (!row.next())
        return;
    for (const std::string& name : names) {
        if (const auto blob = row[name]; !blob.is_null())
            values.try_emplace(name, blob.as<Core_gdb::Blob>());
    }
}

Row_values new_row(const GeodatabaseFeatureTable& table, const Feature& feature) {
    const Core_cache::Data_source& source = *table.dataSource();
    Row_values values = values_of_attributes(*source.describe(), feature.attributes());
    std::erase_if(values, [](const auto& entry) { return entry.second.is_null(); });
    // The copy of a stored row is a row of its own.
    if (values.erase(source.get_oid_field_name()) > 0)
        values.erase(source.get_global_id_field_name());
    put_shape(values, table, feature.geometry());
    put_blobs(values, *source.describe(), feature);
    values.merge(source.lock_table()->get_defaults());
    return values;
}

QString refusal_in(const FeatureTable& table, const char* action) {
    return QString("Cannot %1 %2").arg(action, table.tableName());
}

} // namespace

GeodatabaseFeature*
GeodatabaseFeatureTable::createFeatureWithTemplate(const FeatureTemplate& featureTemplate,
                                                   const Geometry& geometry, QObject* parent) {
    const QVariantMap prototype = featureTemplate.prototype();
    return prototype.isEmpty() ? nullptr : createNewFeature(prototype, geometry, parent);
}

GeodatabaseFeature* GeodatabaseFeatureTable::createFeatureWithType(const FeatureType& type,
                                                                   const Geometry& geometry,
                                                                   QObject* parent) {
    const QList<FeatureTemplate> templates = type.templates();
    return templates.isEmpty() ? nullptr
                               : createNewFeature(templates.first().prototype(), geometry, parent);
}

GeodatabaseFeature* GeodatabaseFeatureTable::createNewFeature(QObject* parent) {
    return createNewFeature({}, {}, parent);
}

GeodatabaseFeature* GeodatabaseFeatureTable::createNewFeature(const QVariantMap& attributes,
                                                              const Geometry& geometry,
                                                              QObject* parent) {
    return new GeodatabaseFeature(attributes, this, geometry, parent);
}

QList<qint64> GeodatabaseFeatureTable::addFeatures(const QList<Feature*>& features) {
    if (!isInitialized() || features.isEmpty())
        return {};
    const QList<qint64> none = QVector<qint64>(features.size(), -1).toList();
    QList<qint64> ids = none;
    const auto insert = [&] {
        for (int i = 0; i < features.size(); ++i) {
            if (!features[i])
                continue;
            if (const Row_values row = new_row(*this, *features[i]); !row.empty())
                ids[i] = dataSource()->insert_row_(row, false);
            else
                qWarning("A feature without any values is not added.");
        }
    };
    const QString refusal = refusal_in(*this, "add a feature to");
    const bool committed = logging_failure(refusal, [&] {
        Core_cache::Transaction transaction(dataSource());
        logging_failure(refusal, insert);
        transaction.commit();
    });
    if (!committed)
        return none;
    for (int i = 0; i < features.size(); ++i) {
        if (ids[i] != -1)
            keepAdded(ids[i], features[i]);
    }
    return ids;
}

void GeodatabaseFeatureTable::keepAdded(qint64 id, Feature* feature) {
    if (const auto* graphic = qobject_cast<Graphic*>(feature); graphic && graphic->holder())
        return;
    // One that is added again stands for its latest row.
    if (addedFeatures_.value(feature->uniqueId()) == feature)
        addedFeatures_.remove(feature->uniqueId());
    feature->setUniqueId(id);
    feature->setParent(this);
    addedFeatures_.insert(id, feature);
}

bool GeodatabaseFeatureTable::updateFeatures(const QList<qint64>& ids,
                                             const QList<Feature*>& features) {
    if (!isInitialized() || ids.size() != features.size())
        return false;
    return logging_failure(refusal_in(*this, "update a feature of"), [&] {
        Core_cache::Transaction transaction(dataSource());
        for (int i = 0; i < ids.size(); ++i) {
            if (features[i])
                updateRow(ids[i], *features[i]);
        }
        transaction.commit();
    });
}

void GeodatabaseFeatureTable::updateRow(qint64 id, Feature& feature) {
    const std::vector<Table_row> rows = reader_.read(std::array{std::int64_t(id)});
    if (rows.empty())
        throw Exception("There is no feature with the id " + QString::number(id) + '.');
    const GeodatabaseFeature stored(rows[0].values, rows[0].id, *this);
    const Geometry geometry = feature.geometry();
    const QVariantMap attributes = feature.attributes();

    Core_cache::Data_source& source = *dataSource();
    Row_values values = values_of_attributes(*source.describe(), attributes);
    values.erase(source.get_oid_field_name());
    values.erase(source.get_global_id_field_name());
    leave_unchanged(values, *source.describe(), stored, feature);
    put_shape(values, *this, geometry, stored.geometry());
    if (hasGeometry() && !isAllowGeometryUpdates() &&
        values.contains(source.get_geometry_field_name()))
        throw Exception("The layer does not allow geometry updates.");
    if (!values.empty())
        source.update_row(id, values);

    if (geometry.isEmpty())
        feature.setGeometry(stored.geometry());
    if (attributes.isEmpty())
        feature.setAttributes(stored.attributes());
}

bool GeodatabaseFeatureTable::deleteFeatures(const QList<qint64>& ids) {
    const auto remove = [&] {
        dataSource()->delete_rows_(Geodatabase_table_util::core_ids(ids), false);
    };
    if (!isInitialized() || !logging_failure(refusal_in(*this, "delete a feature of"), remove))
        return false;
    for (const qint64 id : ids) {
        if (Feature* const feature = addedFeatures_.take(id); feature && feature->parent() == this)
            delete feature;
    }
    return true;
}

void GeodatabaseFeatureTable::clearEdits() {
    if (isInitialized())
        logging_failure(refusal_in(*this, "undo the edits of"),
                        [&] { dataSource()->revert_changes({}, {}); });
}

EditCapabilities GeodatabaseFeatureTable::editCapabilities(const Feature* feature) const {
    if (!isEditable())
        return {false, false, false};
    if (!feature || !hasOwnershipRules_)
        return edit_capabilities_of(*info_);
    return edit_capabilities_of(*info_, *feature, credentials_ ? credentials_->userName() : "");
}

EditInfo GeodatabaseFeatureTable::editInfo(const Feature* feature, ActionType action) const {
    return feature ? edit_info_of(*info_, *feature, action, -1) : EditInfo();
}

} // namespace VorlRuntimeQt

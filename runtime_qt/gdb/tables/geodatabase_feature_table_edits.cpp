// How a GeodatabaseFeatureTable adds, changes and deletes features.

#include "core/common/ascii.h"
#include "core/common/local_days.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/definitions/schema_checks.h"
#include "core/geodatabase/sync/entered_fields.h"
#include "core/geodatabase/sync/held_edits.h"
#include "core/geodatabase/tables/domain_schema.h"
#include "core/map_renderer/feature_cache/cache_transaction.h"
#include "runtime_qt/core/exception.h"
#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/gdb/tables/edit_rules.h"
#include "runtime_qt/gdb/tables/geodatabase_feature_table.h"
#include "runtime_qt/gdb/tables/geodatabase_table_util.h"
#include "runtime_qt/network/credentials/user_credentials.h"
#include "runtime_qt/symbols/graphics/graphic.h"

#include <QMutex>
#include <QSet>

namespace VorlRuntimeQt {

namespace {

using Core_gdb::Field_definition;
using Core_gdb::Row_values;
using Core_gdb::Value_type;
namespace Common = Vorl_runtimecore::Common;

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

[[noreturn]] void refuse_value(const Field_definition& field, const QString& reason) {
    throw Exception(QString::fromStdString(field.get_name()) + ": " + reason);
}

Core_gdb::Row_value value_for(const Field_definition& field, const QVariant& value) {
    try {
        return Geodatabase_table_util::get_row_value(field, value);
    } catch (const std::exception&) {
        refuse_value(field, message_of_current_exception());
    }
}

// Nothing for what another program has stored, and the field does not take.
std::optional<Core_gdb::Row_value> value_if_it_fits(const Field_definition& field,
                                                    const QVariant& value) {
    try {
        return Geodatabase_table_util::get_row_value(field, value);
    } catch (const std::exception&) {
        return std::nullopt;
    }
}

// An input that was left empty gives an empty text. That is a value only where texts are.
QVariant without_blank(const Field_definition* field, const QVariant& value) {
    const bool is_blank = value.userType() == QMetaType::QString && value.toString().isEmpty();
    const bool takes_text =
        field && (field->get_type() == Value_type::string || field->get_type() == Value_type::xml);
    return is_blank && !takes_text ? QVariant() : value;
}

bool is_attribute(const Field_definition& field) {
    return field.get_type() != Value_type::blob && field.get_type() != Value_type::geometry &&
           field.get_type() != Value_type::raster;
}

void require_field(const Field_definition* field, const QString& name) {
    if (!field)
        throw Exception("The table has no field \"" + name + "\".");
}

// Whoever changes other fields too may have read these long ago, so they are left as they are. What
// the table notes about an edit is nobody's to change, and no reason to refuse it.
void require_writable(Core_gdb::Table& table, const Row_values& values) {
    const Core_gdb::Table_definition& definition = table.describe();
    const std::set<std::string, Core_gdb::iless> notes{
        definition.get_creator_field(), definition.get_creation_time_field(),
        definition.get_editor_field(), definition.get_edit_time_field()};
    QStringList refused;
    for (const auto& [name, value] : values) {
        if (!notes.contains(name) && !table.get_read_only_fields_().contains(name))
            return;
        if (!notes.contains(name))
            refused.append(QString::fromStdString(name));
    }
    if (!refused.isEmpty())
        throw Exception(refused.join(", ") +
                        ": The table computes this itself, or it is only for reading.");
}

using Field_values = std::map<const Field_definition*, QVariant>;

// Of two spellings, the table's own was read from it, and the other one was set since.
Field_values by_field(const Core_gdb::Table_definition& table, const QVariantMap& attributes) {
    Field_values values;
    for (auto attribute = attributes.begin(); attribute != attributes.end(); ++attribute) {
        const Field_definition* field = field_of_attribute(table, attribute.key());
        const QVariant value = without_blank(field, *attribute);
        if (!value.isNull())
            require_field(field, attribute.key());
        // What is no attribute reads as null, and writing that back would erase it.
        if (!field || (!is_attribute(*field) && value.isNull()))
            continue;
        if (attribute.key().toStdString() == field->get_name())
            values.try_emplace(field, value);
        else
            values.insert_or_assign(field, value);
    }
    return values;
}

bool is_number(const QVariant& value) {
    return value.userType() == QMetaType::Double || value.userType() == QMetaType::Int ||
           value.userType() == QMetaType::LongLong;
}

// Whether a value says the same as the one that was read, which need not be one that the field
// takes. Scripts have only doubles for numbers and only milliseconds for dates, and forms have
// texts for either.
bool is_as_read(const Field_definition& field, const QVariant& read, const QVariant& value) {
    if (read.isNull() || value.isNull())
        return read.isNull() && value.isNull();
    const bool has_double =
        read.userType() == QMetaType::Double || value.userType() == QMetaType::Double;
    if (has_double && is_number(read) && is_number(value) ? read.toDouble() == value.toDouble()
                                                          : read.toString() == value.toString())
        return true;
    const auto former = value_if_it_fits(field, read);
    if (!former)
        return false; // nothing that the field takes is equal to it
    const Core_gdb::Row_value given = value_for(field, value);
    if (field.get_type() != Value_type::date || field.get_width() != Core_gdb::day_field_width)
        return given == *former;
    const auto day_of = [](const Core_gdb::Row_value& date) {
        return Common::local_day_of(date.as<Common::Date_time>());
    };
    return day_of(given) == day_of(*former);
}

// Of the attributes that are not as they were read.
Row_values changed_values(const Core_gdb::Table_definition& table, const QVariantMap& attributes,
                          const QVariantMap& read) {
    const Field_values former = by_field(table, read);
    Row_values values;
    for (const auto& [field, value] : by_field(table, attributes)) {
        const auto known = former.find(field);
        if (known == former.end() || !is_as_read(*field, known->second, value))
            values.emplace(field->get_name(), value_for(*field, value));
    }
    return values;
}

// Another program may have removed fields since a feature was read. That matters only to who has
// changed their values.
void drop_lost_fields(const Core_gdb::Table_definition& table, QVariantMap& attributes,
                      QVariantMap& read) {
    for (const QString& name : read.keys()) {
        if (field_of_attribute(table, name))
            continue;
        if (read.take(name) == attributes.value(name))
            attributes.remove(name);
    }
}

// Services count characters or UTF-16's units, of which there are no fewer.
void check_length(const Field_definition& field, const Core_gdb::Row_value& value) {
    if (field.get_type() != Value_type::string || field.get_width() <= 0 || value.is_null())
        return;
    const int length = QString::fromStdString(value.as<std::string>()).toUcs4().size();
    if (length > field.get_width())
        refuse_value(field, QString("The text has %1 characters, and the field takes %2.")
                                .arg(length)
                                .arg(field.get_width()));
}

// Refuses what the service would refuse later, when nobody can mend it any more. The feature has
// the code of the row's subtype, unless that is one of the values.
void check_values(Core_gdb::Table& table, Row_values& values, const Feature& feature) {
    if (table.describe().get_change_tracked()) {
        for (const auto& [name, value] : values)
            check_length(table.describe().get_field(name), value);
    }
    Row_values row = values;
    const std::string& name = table.describe().get_subtype_field();
    if (const Field_definition* const field = table.describe().find_field(name))
        row.try_emplace(
            name, value_if_it_fits(*field, feature.attributeValue(QString::fromStdString(name)))
                      .value_or(Core_gdb::Row_value()));
    for (const auto& finding : table.validate_for_update(row)) {
        const auto value = values.find(finding.get_field());
        if (finding.get_error() != Core_gdb::Table::Field_error::Error_code::invalid_value ||
            value == values.end())
            continue;
        if (value->second != Core_gdb::Row_value(""))
            refuse_value(*table.describe().find_field(finding.get_field()),
                         "The field's domain does not have this value.");
        value->second.set_null(); // an input that was left empty
    }
}

// Holds the table's domains, which would else be read again for each row.
std::vector<std::shared_ptr<Core_gdb::Domain>> domains_of(const Core_cache::Data_source& source) {
    std::vector<std::shared_ptr<Core_gdb::Domain>> domains;
    const auto table = source.lock_table();
    for (const std::string& name : Core_gdb::get_referenced_domains(table->describe()))
        domains.push_back(Core_gdb::Details::Domain_schema::find(table->open_database_(), name));
    return domains;
}

// The core would leave such a corner out.
void require_numbers(const Geometry& geometry) {
    const auto* const vertices =
        dynamic_cast<const Core_geometry::Multi_vertex_geometry*>(geometry.getImpl()->core().get());
    if (vertices && !std::ranges::all_of(vertices->get_points(), [](const auto& corner) {
            return std::isfinite(corner.x) && std::isfinite(corner.y);
        }))
        throw Exception("The geometry has a corner whose coordinates are no numbers.");
}

// Leaves out a shape that is the stored one.
void put_shape(Row_values& values, const GeodatabaseFeatureTable& table, const Geometry& geometry,
               const Geometry& stored = {}) {
    if (geometry.isEmpty())
        return;
    if (!table.hasGeometry())
        throw Exception("The table has no geometry.");
    require_numbers(geometry);
    Geometry shape = in_spatial_reference(geometry, table.spatialReference(), stored);
    shape.setSpatialReference(table.spatialReference());
    if (shape != stored)
        values[table.dataSource()->get_geometry_field_name()] = shape.getImpl()->core();
}

// An Original is the row that a feature was read from, if there still is one. What a copy has in
// common with it is stored exactly as it is there.
class Original {
public:
    Original(const GeodatabaseFeatureTable& target, const Core_gdb::Table_definition& own,
             const Feature& feature) {
        const auto* const read = qobject_cast<const GeodatabaseFeature*>(&feature);
        const GeodatabaseFeatureTable* const origin = read ? read->table() : nullptr;
        if (!origin || !origin->dataSource() || feature.uniqueId() == -1)
            return;
        const Core_cache::Data_source &from = *origin->dataSource(), &to = *target.dataSource();
        isSameTable_ = &from == &to || (from.get_cache() && from.get_cache() == to.get_cache() &&
                                        from.get_table_name() == to.get_table_name());
        if (!isSameTable_ && database_type_of(from) != database_type_of(to))
            return;
        std::string columns;
        for (const Field_definition& field : from.describe()->get_fields()) {
            const Field_definition* const twin = own.find_field(field.get_name());
            if (!twin || !are_alike_(field, *twin))
                continue;
            fields_.push_back(twin);
            columns +=
                (columns.empty() ? "" : ",") + Core_cache::quote_identifier(field.get_name());
        }
        if (fields_.empty())
            return;
        const std::array ids{std::int64_t(feature.uniqueId())};
        row_.emplace(from.query({columns, from.get_row_id_where_clause(ids)}));
        if (!row_->next())
            row_.reset();
        if (row_ && target.hasGeometry() && isSameTable_)
            shape_ = Geometry_impl::create(
                as_edited(from.read_shape((*row_)[to.get_geometry_field_name()]),
                          target.spatialReference()),
                target.spatialReference());
    }

    // What is returned is taken out of `attributes`.
    Core_gdb::Stored_values take_common(Field_values& attributes, const Geometry& geometry) const {
        Core_gdb::Stored_values common;
        for (std::size_t i = 0; row_ && i < fields_.size(); ++i) {
            const Field_definition* const field = fields_[i];
            const auto column = (*row_)[int(i)];
            const auto given = attributes.find(field);
            const bool is_common = field->get_type() == Value_type::geometry ? geometry == shape_
                                   : given == attributes.end()
                                       ? !is_attribute(*field)
                                       : is_as_read(*field,
                                                    Geodatabase_table_util::row_value_to_variant(
                                                        field->get_type(), column),
                                                    given->second);
            if (!is_common)
                continue;
            common.emplace(field->get_name(), column.get_stored());
            attributes.erase(field);
        }
        return common;
    }

private:
    static Core_gdb::Database_type database_type_of(const Core_cache::Data_source& source) {
        return source.read_table()->open_database_()->get_database_type();
    }

    // The blobs of shapes depend on their table.
    bool are_alike_(const Field_definition& a, const Field_definition& b) const {
        const bool is_key =
            a.get_type() == Value_type::object_id || a.get_type() == Value_type::global_id;
        return !is_key && a.get_type() == b.get_type() &&
               (isSameTable_ ||
                (a.get_type() != Value_type::geometry &&
                 (a.get_type() != Value_type::date || a.get_width() == b.get_width())));
    }

    bool isSameTable_ = false;
    std::vector<const Field_definition*> fields_; // of the target, in the order of the columns
    std::optional<Core_renderer::Source_cursor> row_;
    Geometry shape_;
};

// Where a null is no value, it stands for the default, or for a key that is made.
bool can_be_empty(const Field_definition& field) {
    return field.get_nullable() && field.get_type() != Value_type::object_id &&
           field.get_type() != Value_type::global_id;
}

// A deleted row that comes back as it was read.
bool was_stored_so(const GeodatabaseFeatureTable& table, const Feature& feature) {
    const auto* const read = qobject_cast<const GeodatabaseFeature*>(&feature);
    return read && read->table() == &table && read->uniqueId() != -1 && !read->beforeChanges();
}

// A value that does not suit its field, for which there is no other way into the table.
Core_gdb::Stored_value stored_as_read(Core_gdb::Table& table, const QVariant& value) {
    Core_gdb::Cursor row = table.open_database_()->query("select ?");
    row.bind_value(1, is_number(value) ? Core_gdb::Row_value(value.toDouble())
                                       : Core_gdb::Row_value(value.toString().toStdString()));
    row.next();
    return row[0].get_stored();
}

// Once for each field while the process runs: all rows of the other table have it.
void log_missing_field(const GeodatabaseFeatureTable& table, const QString& name) {
    static QMutex mutex;
    static QSet<QString> told;
    const QString place = table.geodatabase() ? " of " + table.geodatabase()->path() : QString();
    const QString problem = "The table \"" + table.tableName() + '"' + place + " has no field \"" +
                            name + "\": what features of another table have there is left out.";
    const QMutexLocker lock(&mutex);
    if (told.contains(problem))
        return;
    told.insert(problem);
    qWarning().noquote() << problem;
}

// Without what has no place here and was read from another table, which may have other fields. Any
// other name that the table doesn't know may be a slip. Ids and what a table notes by itself are
// nothing that anybody would miss.
QVariantMap attributes_for(const GeodatabaseFeatureTable& table,
                           const Core_gdb::Table_definition& own, const Feature& feature) {
    QVariantMap attributes = feature.attributes();
    const auto* const read = qobject_cast<const GeodatabaseFeature*>(&feature);
    const GeodatabaseFeatureTable* const origin = read ? read->table() : nullptr;
    if (!origin || origin == &table || !origin->dataSource())
        return attributes;
    const auto theirs = origin->dataSource()->describe();
    for (const QString& name : attributes.keys()) {
        const Field_definition* const field =
            field_of_attribute(own, name) ? nullptr : field_of_attribute(*theirs, name);
        if (!field)
            continue;
        const bool has_value =
            field->get_type() == Value_type::blob || !attributes[name].toString().isEmpty();
        if (has_value && field->get_editable() && Core_gdb::is_entered_field(*theirs, *field))
            log_missing_field(table, name);
        attributes.remove(name);
    }
    return attributes;
}

// Writing it changes nothing, but tells that somebody wants the row as it is.
Row_values value_as_it_is(Core_cache::Data_source& source, qint64 id) {
    const Core_renderer::Source_table table = source.lock_table();
    auto&& row = source.query(std::array{std::int64_t(id)});
    if (!row.next())
        return {};
    for (const Field_definition& field : table->describe().get_fields()) {
        if (is_attribute(field) && field.get_type() != Value_type::blob &&
            Core_gdb::is_entered_field(table->describe(), field) &&
            !table->get_read_only_fields_().contains(field.get_name()))
            return {{field.get_name(), Core_gdb::Row_value(row[field.get_name()])}};
    }
    return {};
}

struct New_row {
    Row_values values;
    Core_gdb::Stored_values copied;
};

New_row new_row(const GeodatabaseFeatureTable& table, const Feature& feature) {
    const Core_cache::Data_source& source = *table.dataSource();
    const auto definition = source.describe();
    Field_values attributes = by_field(*definition, attributes_for(table, *definition, feature));
    const Geometry geometry = feature.geometry();
    // The copy of a stored row is a row of its own.
    const auto id = attributes.extract(definition->find_field(Value_type::object_id));
    if (id && !id.mapped().isNull())
        attributes.erase(definition->find_field(Value_type::global_id));
    New_row row;
    row.copied = Original(table, *definition, feature).take_common(attributes, geometry);
    const bool was_stored = was_stored_so(table, feature);
    for (const auto& [field, value] : attributes) {
        if (value.isNull() && !can_be_empty(*field))
            continue;
        const auto fitting =
            was_stored ? value_if_it_fits(*field, value) : value_for(*field, value);
        if (fitting)
            row.values.emplace(field->get_name(), *fitting);
        else
            row.copied.emplace(field->get_name(), stored_as_read(*source.lock_table(), value));
    }
    if (!was_stored)
        check_values(*source.lock_table(), row.values, feature);
    if (!row.copied.contains(source.get_geometry_field_name()))
        put_shape(row.values, table, geometry);
    else if (!geometry.isNull())
        row.values[source.get_geometry_field_name()] = geometry.getImpl()->core();
    for (auto& [name, value] : source.lock_table()->get_defaults()) {
        if (!row.copied.contains(name))
            row.values.try_emplace(name, value);
    }
    return row;
}

// In a GeoPackage, a new feature keeps the id that it comes with if no row has it: its rows often
// name each other by their ids, and are moved to another file together. So no other feature of the
// same call gets that id either.
class Given_ids {
public:
    Given_ids(const Core_cache::Data_source& source, const QList<Feature*>& features)
        : key_(source.get_oid_field_name()) {
        const Core_renderer::Source_table table = source.lock_table();
        if (table->open_database_()->get_database_type() != Core_gdb::Database_type::geopackage)
            return;
        for (const Feature* feature : features) {
            given_.push_back(feature ? id_in_(*feature) : std::nullopt);
            if (given_.back())
                awaited_.insert(*given_.back());
        }
        if (awaited_.empty())
            return;
        const std::vector<std::int64_t> ids(awaited_.begin(), awaited_.end());
        for (Core_gdb::Cursor rows = table->query(
                 {Core_cache::quote_identifier(key_), source.get_row_id_where_clause(ids)});
             rows.next();)
            awaited_.erase(rows.get_id());
        if (awaited_.size() < given_.size())
            next_ = next_id_of_(*table);
    }

    void put_into(Row_values& values, int index) {
        if (awaited_.empty())
            return;
        if (given_[index] && awaited_.contains(*given_[index])) {
            values.insert_or_assign(key_, *given_[index]);
        } else if (awaited_.contains(next_)) {
            while (awaited_.contains(next_))
                ++next_;
            values.insert_or_assign(key_, next_);
        }
    }
    void take(std::int64_t id) {
        awaited_.erase(id);
        next_ = std::max(next_, id + 1);
    }

private:
    // The one that SQLite would give. Those of deleted rows don't come again where the table is
    // made so.
    std::int64_t next_id_of_(const Core_gdb::Table& table) const {
        Core_gdb::Database& database = *table.open_database_();
        const std::string name = Core_gdb::unquote_name(table.describe().get_name());
        const auto highest = [&](const std::string& column, const std::string& rows) {
            Core_gdb::Cursor found =
                database.query("select coalesce(max(" + column + "), 0) as id from " + rows);
            return found.next() ? found[0].as<std::int64_t>() : 0;
        };
        const std::int64_t present =
            highest(Core_cache::quote_identifier(key_), Core_cache::quote_identifier(name));
        const bool has_sequences = highest("name = 'sqlite_sequence'", "sqlite_master") != 0;
        const std::int64_t past =
            has_sequences ? highest("seq", "sqlite_sequence where name = " +
                                               Vorl_runtimecore::Sqlite_rs::quote_text(name) +
                                               " collate nocase")
                          : 0;
        return std::min(std::max(present, past), INT64_MAX - 1) + 1;
    }

    // Scripts know whole numbers up to 2^53. Far beyond, a table would have no next id.
    std::optional<std::int64_t> id_in_(const Feature& feature) const {
        bool is_number = false;
        const double id = feature.attributeValue(QString::fromStdString(key_)).toDouble(&is_number);
        if (!is_number || !(id >= 0 && id < 0x1p53) || id != std::floor(id))
            return std::nullopt;
        return std::int64_t(id);
    }

    std::string key_;
    std::vector<std::optional<std::int64_t>> given_; // by the features' places
    std::set<std::int64_t> awaited_; // those of them that are free, and still to come
    std::int64_t next_ = 0;
};

QStringList ids_without_row(const Core_cache::Data_source& source, const QList<qint64>& ids) {
    const Core_renderer::Source_table table = source.lock_table();
    std::set<std::int64_t> present;
    for (Core_gdb::Cursor rows =
             table->query({Core_cache::quote_identifier(source.get_oid_field_name()),
                           source.get_row_id_where_clause(Geodatabase_table_util::core_ids(ids))});
         rows.next();)
        present.insert(rows.get_id());
    QStringList missing;
    for (const qint64 id : ids) {
        if (!present.contains(id < 0 ? table->check_negative_id(id) : id))
            missing.append(QString::number(id));
    }
    return missing;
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
    const QString context = refusal_in(*this, "add a feature to");
    QString refusal;
    const auto insert = [&] {
        const auto held = domains_of(*dataSource());
        Given_ids given(*dataSource(), features);
        for (int i = 0; i < features.size(); ++i) {
            if (!features[i])
                continue;
            New_row row = new_row(*this, *features[i]);
            if (row.values.empty() && row.copied.empty()) {
                refusal = context + ": A feature without any values is not added.";
                return;
            }
            given.put_into(row.values, i);
            ids[i] = dataSource()->insert_row_(row.values, false, row.copied);
            given.take(ids[i]);
        }
    };
    const auto failure = failure_of(context, [&] {
        Core_cache::Transaction transaction(dataSource());
        if (const auto stopped = failure_of(context, insert))
            refusal = *stopped;
        transaction.commit();
    });
    if (failure) {
        if (refusal.isEmpty()) // or that has ended the transaction
            refusal = *failure;
        ids = none;
    }
    for (int i = 0; i < features.size(); ++i) {
        if (ids[i] != -1)
            keepAdded(ids[i], features[i]);
    }
    if (!refusal.isEmpty())
        refuseEdit(refusal);
    return ids;
}

bool GeodatabaseFeatureTable::succeeds(const char* action, const std::function<void()>& work) {
    const auto failure = failure_of(refusal_in(*this, action), work);
    if (failure)
        refuseEdit(*failure);
    return !failure;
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
    return succeeds("update a feature of", [&] {
        Core_cache::Transaction transaction(dataSource());
        const auto held = domains_of(*dataSource());
        for (int i = 0; i < ids.size(); ++i) {
            if (features[i])
                updateRow(ids[i], *features[i]);
        }
        transaction.commit();
        for (int i = 0; i < ids.size(); ++i) {
            if (GeodatabaseFeature* const own = ownFeature(ids[i], features[i]))
                own->noteStored();
        }
    });
}

// Null for one that was read from another row or table.
GeodatabaseFeature* GeodatabaseFeatureTable::ownFeature(qint64 id, Feature* feature) const {
    auto* const read = qobject_cast<GeodatabaseFeature*>(feature);
    return read && read->table() == this && read->uniqueId() == id ? read : nullptr;
}

// Whether an edit of it stays here until somebody changes the feature.
bool GeodatabaseFeatureTable::waitsForChange(qint64 id) const {
    const Core_renderer::Source_table table = dataSource()->lock_table();
    return table->describe().get_change_tracked() &&
           Core_gdb::Held_edits(*table->open_database_()).waits_for_change(table->describe(), id);
}

void GeodatabaseFeatureTable::updateRow(qint64 id, Feature& feature) {
    const std::vector<Table_row> rows = reader_.read(std::array{std::int64_t(id)});
    if (rows.empty())
        throw Exception("There is no feature with the id " + QString::number(id) + '.');
    const GeodatabaseFeature stored(rows[0].values, rows[0].id, *this);
    // Others may have edited the row since, and keep what was not changed in this feature.
    const GeodatabaseFeature* const own = ownFeature(id, &feature);
    const Feature& read = own && own->beforeChanges() ? *own->beforeChanges() : stored;
    const Geometry geometry = feature.geometry();

    Core_cache::Data_source& source = *dataSource();
    QVariantMap attributes = attributes_for(*this, *source.describe(), feature);
    QVariantMap known = read.attributes();
    if (own)
        drop_lost_fields(*source.describe(), attributes, known);
    // Only the feature of another table may bring fields that it has nothing in.
    const auto* const copied = qobject_cast<const GeodatabaseFeature*>(&feature);
    for (const QString& name : attributes.keys()) {
        if (!copied || copied->table() == this)
            require_field(field_of_attribute(*source.describe(), name), name);
    }
    Row_values values = changed_values(*source.describe(), attributes, known);
    values.erase(source.get_oid_field_name());
    values.erase(source.get_global_id_field_name());
    check_values(*source.lock_table(), values, stored);
    if (geometry != read.geometry())
        put_shape(values, *this, geometry,
                  read.spatialReference() == spatialReference() ? read.geometry()
                                                                : stored.geometry());
    if (hasGeometry() && !isAllowGeometryUpdates() &&
        values.contains(source.get_geometry_field_name()))
        throw Exception("The layer does not allow geometry updates.");
    require_writable(*source.lock_table(), values);
    if (values.empty() && waitsForChange(rows[0].id))
        values = value_as_it_is(source, rows[0].id);
    if (!values.empty())
        source.update_row(id, values);

    if (geometry.isEmpty())
        feature.setGeometry(stored.geometry());
    if (feature.attributes().isEmpty())
        feature.setAttributes(stored.attributes());
}

// The features that exist are deleted, whatever the others are.
bool GeodatabaseFeatureTable::deleteFeatures(const QList<qint64>& ids) {
    constexpr char action[] = "delete a feature of";
    QStringList missing;
    const auto remove = [&] {
        Core_cache::Transaction transaction(dataSource());
        missing = ids_without_row(*dataSource(), ids);
        dataSource()->delete_rows_(Geodatabase_table_util::core_ids(ids), false);
        transaction.commit();
    };
    if (!isInitialized() || !succeeds(action, remove))
        return false;
    for (const qint64 id : ids) {
        if (Feature* const feature = addedFeatures_.take(id); feature && feature->parent() == this)
            delete feature;
    }
    return succeeds(action, [&] {
        if (!missing.isEmpty())
            throw Exception("There is no feature with the id " + missing.join(" or ") + '.');
    });
}

void GeodatabaseFeatureTable::clearEdits() {
    if (isInitialized())
        succeeds("undo the edits of", [&] { dataSource()->revert_changes({}, {}); });
}

EditCapabilities GeodatabaseFeatureTable::editCapabilities(const Feature* feature) const {
    if (!isEditable())
        return {false, false, false};
    if (!feature || !hasOwnershipRules_)
        return edit_capabilities_of(*info_);
    QString user = credentials_ ? credentials_->userName() : "";
    if (user.isEmpty()) // a file goes by the name under which it records edits
        user = QString::fromStdString(
            dataSource()->read_table()->open_database_()->get_editor_tracking_name_());
    return edit_capabilities_of(*info_, *feature, user);
}

EditInfo GeodatabaseFeatureTable::editInfo(const Feature* feature, ActionType action) const {
    return feature ? edit_info_of(*info_, *feature, action, -1) : EditInfo();
}

} // namespace VorlRuntimeQt

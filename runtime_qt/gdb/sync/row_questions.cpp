/*
 * Checks by plain queries whether rows changed here still stand at the service as this geodatabase
 * knows them. The factory reads the known versions of the changed rows and gives up if it gets
 * none, and the constructor turns them into one query per table, under the layer's service id.
 * Whoever runs the queries hands the answers back under the same ids, and these are compared row
 * by row with the known versions.
 */
#include "runtime_qt/gdb/sync/row_questions.h"

#include "core/common/json_parser.h"
#include "core/geodatabase/database/database.h"
#include "core/map_renderer/feature_cache/feature_source.h"
#include "runtime_qt/gdb/tables/geodatabase_table_util.h"

namespace VorlRuntimeQt {
namespace {

constexpr std::size_t most_rows_asked_for = 100;

// Looks through the feature sources first, so a name found in both lists gives the source that can
// also supply a spatial reference.
Core_cache::Data_source& source_of(const Core_cache& cache, const std::string& table) {
    const auto has_table = [&](const auto& source) {
        return Core_gdb::same_name(source->get_table_name(), table);
    };
    const auto features = cache.get_feature_sources();
    if (const auto found = std::ranges::find_if(features, has_table); found != features.end())
        return **found;
    const auto rows = cache.get_data_sources();
    if (const auto found = std::ranges::find_if(rows, has_table); found != rows.end())
        return **found;
    throw Job_failure("The geodatabase has no layer for " + QString::fromStdString(table));
}

// Asks for geometry in the layer's own spatial reference, with z and m just as the layer has them,
// since the answer is later compared for equality with stored values.
Query query_for(const Core_cache::Data_source& source, const QStringList& ids) {
    Query query;
    query.setWhere(QString::fromStdString(source.get_global_id_field_name()) + " IN (" +
                   ids.join(',') + ')');
    query.setOutFields({"*"});
    const auto definition = source.describe();
    const auto* shape = definition->find_field(Core_gdb::Value_type::geometry);
    const auto* features = dynamic_cast<const Core_cache::Feature_source*>(&source);
    query.setReturnGeometry(shape && features);
    if (shape && features) {
        query.setReturnZ(shape->get_has_z());
        query.setReturnM(shape->get_has_m());
        query.setOutSpatialReference(SpatialReference(features->get_spatial_reference()));
    }
    return query;
}

// Rows without a global id are dropped, as nothing could be matched to them. Of two rows with the
// same id, the first stays.
std::map<Core_gdb::Guid, Core_gdb::Row_values> rows_in(const QByteArray& answer,
                                                       const Core_cache::Data_source& source) {
    std::map<Core_gdb::Guid, Core_gdb::Row_values> rows;
    auto parser = Vorl_runtimecore::Common::JSON_parser::borrowing(
        std::string_view(answer.constData(), answer.size()));
    for (Core_gdb::Row_values& row : source.read_rows(parser)) {
        const auto id = row.find(source.get_global_id_field_name());
        if (id != row.end())
            rows.emplace(id->second.as<Core_gdb::Guid>(), std::move(row));
    }
    return rows;
}

// Fields that only the row has don't count, and a field that it lacks passes for null: {a: 5, b:
// null} matches a row {a: 5, c: 7}.
bool has_values(const Core_gdb::Row_values& row, const Core_gdb::Row_values& values) {
    return std::ranges::all_of(values, [&](const auto& value) {
        const auto present = row.find(value.first);
        return present == row.end() ? value.second.is_null() : present->second == value.second;
    });
}

} // namespace

std::optional<Row_questions> Row_questions::for_changed_rows(std::shared_ptr<Core_cache> cache) {
    auto known =
        Core_gdb::values_of_changed_rows(*cache->get_database().database(), most_rows_asked_for);
    if (!known)
        return std::nullopt;
    return Row_questions(std::move(cache), std::move(*known));
}

Row_questions::Row_questions(std::shared_ptr<Core_cache> cache, Core_gdb::Known_values known)
    : cache_(std::move(cache)), known_(std::move(known)) {
    // Goes over the member, as the parameter has been moved from.
    for (const auto& [table, rows] : known_) {
        const Core_cache::Data_source& source = source_of(*cache_, table);
        QStringList ids;
        for (const auto& [id, versions] : rows)
            ids.append('\'' + Geodatabase_table_util::guid_to_text(id) + '\'');
        queries_.emplace(source.get_service_id(), query_for(source, ids));
    }
}

// Throws std::out_of_range if a known table has no answer under its service id.
bool Row_questions::are_left_alone(const std::map<int, QByteArray>& answers) const {
    // Read afresh, so a row that has come to be replaced since the questions were made stays in
    // this set and makes the result false.
    std::set<Core_gdb::Guid> unasked =
        Core_gdb::rows_to_replace(*cache_->get_database().database());
    for (const auto& [table, rows] : known_) {
        const Core_cache::Data_source& source = source_of(*cache_, table);
        const auto there = rows_in(answers.at(source.get_service_id()), source);
        for (const auto& [id, versions] : rows) {
            const auto row = there.find(id);
            const auto is_there = [&](const Core_gdb::Row_values& version) {
                return has_values(row->second, version);
            };
            const bool is_new = versions.empty();
            // A row without versions must be absent there, and one with versions must be present
            // and match at least one of them. The first test also guards the second: is_there
            // reads the found row, which exists once a row that is not new gets past it.
            if ((row == there.end()) != is_new ||
                (!is_new && std::ranges::none_of(versions, is_there)))
                return false;
            unasked.erase(id);
        }
    }
    return unasked.empty();
}

} // namespace VorlRuntimeQt

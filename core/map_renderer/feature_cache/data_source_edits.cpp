// How a Data_source makes the user's edits.

#include "core/geodatabase/database/database.h"
#include "core/geodatabase/definitions/relationship_class_definition.h"
#include "core/geodatabase/sync/cascade_reversal.h"
#include "core/geodatabase/sync/held_edits.h"
#include "core/geodatabase/sync/undone_edits.h"
#include "core/geometry/relations/relation_operators.h"
#include "core/map_renderer/feature_cache/feature_source.h"
#include "core/map_renderer/view/support.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

using Source_ids = Feature_cache::Data_source::Ids;

void include_shape(Geometry::Envelope& envelope, const Geometry::Geometry* shape) {
    if (!shape)
        return;
    Geometry::Envelope bounds;
    shape->query_envelope(bounds);
    envelope.merge(bounds);
}

Feature_cache::Data_source::Changes deletions_of(const Source_ids& ids) {
    Feature_cache::Data_source::Changes changes;
    for (const std::int64_t id : ids)
        changes.emplace_back(id, Feature_cache::Data_source::Change_type::deleted);
    return changes;
}

Source_ids sorted_ids_of(Geodatabase::Table& table, const std::string& oid_column) {
    Source_ids ids;
    for (Geodatabase::Cursor rows = table.query({oid_column, "", oid_column}); rows.next();)
        ids.push_back(rows.get_id());
    return ids;
}

// The names of the tables whose rows may go with those of `origin`, but for attachments.
std::set<std::string, Geodatabase::iless> tables_dependent_on(Shared_database::Access& database,
                                                              const std::string& origin) {
    std::set<std::string, Geodatabase::iless> found;
    for (std::vector<std::string> open{origin}; !open.empty();) {
        const std::string name = std::move(open.back());
        open.pop_back();
        for (const std::string& tie : database.table(name).get_relationship_classes()) {
            const auto relationship = database->describe<Geodatabase::Relationship_class>(tie);
            if (relationship.get_composite() && !relationship.get_is_attachment_relationship() &&
                Common::Ascii::equals_ignoring_case(relationship.get_origin_table(), name) &&
                found.insert(relationship.get_destination_table()).second)
                open.push_back(relationship.get_destination_table());
        }
    }
    return found;
}

// A Cascade_watch finds out which features a delete takes along, so that their layers hear of it.
class Cascade_watch {
public:
    // To be made before the delete.
    Cascade_watch(const Feature_cache::Data_source& origin, Shared_database::Access& database) {
        const auto cache = origin.get_cache();
        if (!cache)
            return;
        const auto names = tables_dependent_on(database, origin.get_table_name());
        for (const auto& source : cache->get_feature_sources()) {
            if (names.contains(source->get_table_name()))
                dependents_.push_back({source, source->get_extent(), ids_in_(*source)});
        }
    }

    // After the delete, while the database is still locked.
    void look_again() {
        for (Dependent& dependent : dependents_)
            std::ranges::set_difference(std::exchange(dependent.ids, {}),
                                        ids_in_(*dependent.source),
                                        std::back_inserter(dependent.gone));
    }

    void announce() const {
        for (const Dependent& dependent : dependents_) {
            if (!dependent.gone.empty())
                dependent.source->dispatch_data_changed_(deletions_of(dependent.gone),
                                                         dependent.extent);
        }
    }

private:
    struct Dependent {
        std::shared_ptr<Feature_cache::Data_source> source;
        Geometry::Envelope extent;
        Source_ids ids;
        Source_ids gone{};
    };

    static Source_ids ids_in_(const Feature_cache::Data_source& source) {
        return sorted_ids_of(*source.lock_table(),
                             Feature_cache::quote_identifier(source.get_oid_field_name()));
    }

    std::vector<Dependent> dependents_;
};

} // namespace

void Feature_cache::Data_source::require_(Capability capability, const char* name) const {
    if (!(capabilities_ & capability))
        throw Geodatabase::Access_control_denied(std::string("The service does not have \"") +
                                                     name + "\" capability.",
                                                 Common::Library::map_renderer);
}

// Returns the envelope of the geometry among the values.
Geometry::Envelope
Feature_cache::Data_source::check_geometry_(const Geodatabase::Row_values& values,
                                            const char* outside_message) const {
    Geometry::Envelope envelope;
    const auto value = values.find(geometry_field_);
    const auto shape = value == values.end() ? nullptr : value->second.get_geometry();
    if (!shape || shape->is_empty())
        return envelope;
    const auto& reference = value->second.as<Geometry::Map_geometry>().get_spatial_reference();
    if (reference && !are_spatial_references_equivalent(reference, spatial_reference_))
        throw Common::Invalid_argument_exception(
            "spatial reference does not match the feature source.", Common::Library::map_renderer);
    if (replica_extent_ && !Geometry::Operator_intersects::local()->execute(
                               *replica_extent_, *shape, spatial_reference_, nullptr))
        throw Geodatabase::Geometry_outside_replica_extent(outside_message,
                                                           Common::Library::map_renderer);
    include_shape(envelope, shape.get());
    return envelope;
}

// Returns the present ids of those rows that exist, and grows the envelope around them.
Source_ids Feature_cache::Data_source::find_rows_(Geodatabase::Table& table,
                                                  std::span<const std::int64_t> ids,
                                                  Geometry::Envelope& envelope) const {
    const std::string& column = geometry_field_.empty() ? oid_field_ : geometry_field_;
    Geodatabase::Cursor rows =
        table.query({quote_identifier(column), get_row_id_where_clause(ids)});
    Ids found;
    while (rows.next()) {
        found.push_back(rows.get_id());
        if (!geometry_field_.empty())
            include_shape(envelope, read_shape(rows[0]).get());
    }
    return found;
}

std::int64_t Feature_cache::Data_source::insert_row_(const Geodatabase::Row_values& values,
                                                     bool import,
                                                     const Geodatabase::Stored_values& copied) {
    if (!import)
        require_(create_capability, "create");
    Source_table table = lock_table();
    const Geometry::Envelope envelope =
        check_geometry_(values, "New geometries must be within the replica extent.");
    const bool counted = is_row_count_current_(*table);
    const std::int64_t id = table->insert(values, import, copied);
    if (counted)
        keep_row_count_(*table, row_count_.rows + 1);
    publish_(table.access(), {{id, Change_type::inserted}}, envelope);
    return id;
}

void Feature_cache::Data_source::update_row(std::int64_t id,
                                            const Geodatabase::Row_values& values) {
    Source_table table = lock_table();
    id = id < 0 ? table->check_negative_id(id) : id;
    if (id >= 0)
        require_(update_capability, "update");
    Geometry::Envelope envelope =
        check_geometry_(values, "Updated geometries must with within the replica extent.");
    if (!geometry_field_.empty())
        find_rows_(*table, {&id, 1}, envelope);
    const bool counted = is_row_count_current_(*table);
    table->update(id, values);
    if (counted)
        keep_row_count_(*table, row_count_.rows);
    publish_(table.access(), {{id, Change_type::updated}}, envelope);
}

void Feature_cache::Data_source::delete_rows_(const Ids& ids, bool import) {
    if (ids.empty())
        return;
    Source_table table = lock_table();
    const auto is_the_services = [&](std::int64_t id) {
        return id >= 0 || table->check_negative_id(id) >= 0;
    };
    if (!import && std::ranges::any_of(ids, is_the_services))
        require_(delete_capability, "delete");
    Geometry::Envelope envelope;
    const Ids found = find_rows_(*table, ids, envelope);
    if (found.empty())
        return;
    Cascade_watch cascade(*this, table.access());
    table->delete_rows(found);
    cascade.look_again();
    publish_(table.access(), deletions_of(found), envelope);
    cascade.announce();
}

void Feature_cache::Data_source::delete_all_rows(bool edited_rows_too, const Moment& asked) {
    Source_table table = lock_table();
    const std::string oid_column = quote_identifier(oid_field_);
    const Geometry::Envelope extent = *table->get_extent();
    auto transaction = table.access()->start_transaction();
    const Ids before = sorted_ids_of(*table, oid_column);
    if (table->describe().get_change_tracked() && !edited_rows_too)
        table->delete_non_edited_rows(asked);
    else
        table->truncate_table();
    Ids removed;
    std::ranges::set_difference(before, sorted_ids_of(*table, oid_column),
                                std::back_inserter(removed));
    transaction->commit();
    transaction.reset();
    if (!removed.empty())
        publish_(table.access(), deletions_of(removed), extent);
}

void Feature_cache::Data_source::enable_change_tracking(bool enable,
                                                        const std::string& replica_name,
                                                        Geodatabase::Sync_model model) {
    Source_table table = lock_table();
    if (table->describe().get_change_tracked() == enable)
        return;
    const Shared_database::Access& database = table.access();
    const auto transaction = database->start_transaction();
    if (enable && database->get_sync_replica_info().replica_id.is_nil())
        database->create_local_replica(replica_name, model);
    Geodatabase::Table_definition definition = table->describe();
    definition.set_change_tracked(enable);
    database->update(definition);
    transaction->commit();
    database_->schema_changed();

    auto changed = std::make_shared<Geodatabase::Table_definition>(table->describe());
    const std::lock_guard guard(mutex_);
    definition_ = std::move(changed);
}

void Feature_cache::Data_source::revert_changes(Geodatabase::Difference_from from,
                                                const std::optional<Common::Date_time>& moment) {
    Source_table table = lock_table();
    const Geometry::Envelope extent = *table->get_extent();
    auto transaction = table.access()->start_transaction();
    // A row that comes back gets its dependents back.
    Geodatabase::Cascade_reversal(*table.access().database(), from, moment).run(get_table_name());
    if (table->describe().get_attachments_enabled()) {
        const Source_table files = check_attachment_table_();
        if (files->describe().get_change_tracked())
            files->revert_changes(from, moment);
    }
    table->revert_changes(from, moment);
    Geodatabase::Held_edits(*table.access().database()).return_new_parts();
    if (from == Geodatabase::Difference_from::default_moment)
        Geodatabase::undo_unsent_edits_of_files(*table.access().database(), *table);
    const auto dependents = tables_dependent_on(table.access(), get_table_name());
    transaction->commit();
    transaction.reset();
    publish_(table.access(), {}, extent);
    const auto cache = get_cache();
    if (!cache)
        return;
    for (const auto& source : cache->get_feature_sources()) {
        if (dependents.contains(source->get_table_name()))
            source->send_data_changed();
    }
}

} // namespace Vorl_runtimecore::Map_renderer

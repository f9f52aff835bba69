// How a Data_source takes over what a service sends.

#include "core/common/json_object.h"
#include "core/common/json_parser.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/entered_fields.h"
#include "core/geometry/formats/operator_json.h"
#include "core/map_renderer/feature_cache/data_source.h"
#include "core/map_renderer/feature_cache/layer_schema.h"
#include "core/map_renderer/view/support.h"

#include <unordered_set>

namespace Vorl_runtimecore::Map_renderer {

namespace {

using Common::JSON_token;

// While a Service_stamp lives, the edits of a table count as the service's own.
class Service_stamp {
public:
    explicit Service_stamp(Geodatabase::Table& table) : table_(table) {
        table_.use_last_upload_as_transaction_time(true);
    }
    Service_stamp(const Service_stamp&) = delete;
    Service_stamp& operator=(const Service_stamp&) = delete;
    ~Service_stamp() { table_.use_last_upload_as_transaction_time(false); }

private:
    Geodatabase::Table& table_;
};

// `read` gets each name in lower case, with the parser on the value, and tells whether it read it.
void read_reply_members(Common::JSON_parser& parser, const auto& read) {
    if (parser.current_token() != JSON_token::start_object &&
        parser.next_token() != JSON_token::start_object)
        throw_invalid_service_json();
    while (parser.next_token() == JSON_token::field_name) {
        const std::string name = Common::Ascii::to_lower(parser.current_string_view());
        parser.next_token();
        if (!read(name))
            parser.skip_children();
    }
}

void read_reply_objects(Common::JSON_parser& parser, const auto& read) {
    if (parser.current_token() != JSON_token::start_array)
        throw_invalid_service_json();
    while (parser.next_token() == JSON_token::start_object)
        read(Common::JSON_object(parser));
    if (parser.current_token() != JSON_token::end_array)
        throw_invalid_service_json();
}

// Null for an empty object. A shape that doesn't say what follows x and y has what its field has.
std::shared_ptr<Geometry::Geometry> read_service_shape(Common::JSON_object& json,
                                                       const Geodatabase::Field_definition& field) {
    if (json.size() == 0)
        return nullptr;
    if (!json.has_pair("hasZ") && !json.has_pair("hasM")) {
        json.put_pair_bool("hasZ", field.get_has_z());
        json.put_pair_bool("hasM", field.get_has_m());
    }
    auto shape = Geometry::Operator_import_from_JSON::local()->import_geometry(
        0, field.get_shape_type(), json, nullptr);
    if (!shape)
        throw_invalid_service_json();
    const auto keep = [&](Geometry::Semantics semantics, bool is_kept) {
        if (is_kept)
            shape->add_attribute(semantics);
        else
            shape->drop_attribute(semantics);
    };
    keep(Geometry::Semantics::Z, field.get_has_z());
    keep(Geometry::Semantics::M, field.get_has_m());
    return shape;
}

// Without those that are null.
Geodatabase::Row_values read_service_row(const Common::JSON_object& feature,
                                         const Geodatabase::Table_definition& table) {
    Geodatabase::Row_values values;
    const auto* shape_field = table.find_field(Geodatabase::Value_type::geometry);
    if (shape_field && feature.has_pair("geometry")) {
        // A service sends null for a feature without a shape.
        if (auto shape = read_service_shape(*feature.get_JSON_object("geometry"), *shape_field))
            values.emplace(shape_field->get_name(), std::move(shape));
    }
    const auto attributes = feature.get_JSON_object("attributes");
    for (const Geodatabase::Field_definition& field : table.get_fields()) {
        const std::string& name = field.get_name();
        if (field.get_type() == Geodatabase::Value_type::geometry || !attributes->has_pair(name))
            continue;
        if (auto value = get_row_value(field.get_type(), (*attributes)[name]); !value.is_null())
            values.emplace(name, std::move(value));
    }
    return values;
}

Geodatabase::Cursor existing_row(Geodatabase::Table& table, const std::string& where) {
    Geodatabase::Cursor row = table.query({"", where});
    if (!row.next())
        throw Common::Not_found_exception("Row not found.", Common::Library::map_renderer);
    return row;
}

} // namespace

// An Importer stores a service's features in one transaction. It replaces rows in blocks, as one
// delete costs about as much as a hundred inserts.
class Feature_cache::Data_source::Importer {
public:
    Importer(Data_source& source, bool replace, const Moment& asked = {})
        : source_(source), replace_(replace), log_(source), table_(source.lock_table()),
          transaction_(table_.access()->start_transaction()), stamp_(std::in_place, *table_) {
        if (table_->describe().get_change_tracked())
            asked_ = asked.value_or(
                table_->get_query_moment(Geodatabase::Difference_from::last_acknowledged_upload));
        if (table_->describe().get_attachments_enabled() && !source_.global_id_field_.empty()) {
            for (const auto& [former_id, id] : table_->get_changed_row_ids_())
                made_here_.insert(id);
        }
    }

    void add(const Common::JSON_object& feature) {
        Geodatabase::Row_values values = read_service_row(feature, table_->describe());
        const auto given = values.find(source_.oid_field_);
        const std::int64_t id = given == values.end() ? -1 : given->second.get_integer();
        if (replace_ && id >= 0) {
            if (is_edited_(id)) {
                last_id_ = id;
                return;
            }
            if (replaced_.contains(id))
                flush_();
            replaced_.insert(id);
            note_global_id_(id, values);
        }
        block_.push_back(std::move(values));
        if (block_.size() == block_size)
            flush_();
    }

    const Ids& stored_ids() const { return stored_ids_; }

    // Returns the id of the last row that it stored or kept.
    std::int64_t commit() {
        flush_();
        stamp_.reset();
        transaction_->commit();
        transaction_.reset();
        table_.access().release();
        log_.send();
        return last_id_;
    }

private:
    static constexpr std::size_t block_size = 1000;

    // The row itself. Edited attachments outlast its replacement.
    bool is_edited_(std::int64_t id) const {
        if (!table_->describe().get_change_tracked())
            return false;
        return Geodatabase::sql_of(*table_->open_database_())
            .cached("select 1 from " + quote_identifier(source_.table_name_) + " where " +
                    quote_identifier(source_.oid_field_) + " = ?1 and (" +
                    Geodatabase::edited_filter(2) + ')')
            .bind_all(id, asked_.to_julian_date())
            .step();
    }

    // Many services give a new feature a global id of their own, which comes with the next answer.
    // Its attachments, which may have yet to be sent, go by the former one.
    void note_global_id_(std::int64_t id, const Geodatabase::Row_values& values) {
        const auto given = values.find(source_.global_id_field_);
        if (given == values.end() || !made_here_.contains(id))
            return;
        Sqlite_rs::Statement stored =
            Geodatabase::sql_of(*table_->open_database_())
                .cached("select " + quote_identifier(source_.global_id_field_) + " from " +
                        quote_identifier(source_.table_name_) + " where " +
                        quote_identifier(source_.oid_field_) +
                        " = ? and gdb_to_date = " + Geodatabase::infinite_date);
        const std::string present = Geodatabase::to_string(given->second.as<Geodatabase::Guid>(),
                                                           Geodatabase::Guid_option::registry);
        if (stored.bind_all(id).step() && stored[0].text() != present)
            renamed_[std::string(stored[0].text())] = present;
    }

    void flush_() {
        source_.delete_rows_({replaced_.begin(), replaced_.end()}, true);
        for (const Geodatabase::Row_values& values : block_)
            stored_ids_.push_back(last_id_ = source_.insert_row_(values, true));
        for (const auto& [former, present] : std::exchange(renamed_, {}))
            Geodatabase::sql_of(*table_->open_database_())
                .run("update " + quote_identifier(table_->get_attachment_table_name()) +
                         " set REL_GLOBALID = ? where REL_GLOBALID = ?",
                     present, former);
        replaced_.clear();
        block_.clear();
    }

    Data_source& source_;
    const bool replace_;
    Change_log log_;
    Source_table table_;
    std::unique_ptr<Geodatabase::Transaction> transaction_;
    std::optional<Service_stamp> stamp_;
    Common::Date_time asked_;
    std::vector<Geodatabase::Row_values> block_;
    std::unordered_set<std::int64_t> replaced_;
    std::unordered_set<std::int64_t> made_here_; // features that the service has learned from here
    std::map<std::string, std::string> renamed_; // their new global ids, by the former ones
    Ids stored_ids_;
    std::int64_t last_id_ = -1;
};

Feature_cache::Data_source::Last_uploads Feature_cache::Data_source::get_last_uploads() const {
    const Source_table table = read_table();
    const auto moment_of = [&](const std::string& name) {
        const Common::Date_time moment = table->open_database_()->get_last_upload_time_(
            name, Geodatabase::Difference_from::last_acknowledged_upload);
        return moment == Common::Date_time() ? std::nullopt : Moment(moment);
    };
    return {moment_of(table_name_), moment_of(table->get_attachment_table_name())};
}

void Feature_cache::Data_source::read_features_(
    Common::JSON_parser& reply, const std::function<void(const Common::JSON_object&)>& read) const {
    const auto check_reference = [&] {
        if (reply.current_token() != JSON_token::start_object)
            throw_invalid_service_json();
        const auto given =
            Geometry::Operator_import_from_JSON::local()->import_spatial_reference(reply, nullptr);
        if (!are_spatial_references_equivalent(given, spatial_reference_))
            throw Common::Invalid_argument_exception(
                "spatial reference does not match the feature source.",
                Common::Library::map_renderer);
    };
    read_reply_members(reply, [&](const std::string& name) {
        if (name == "features")
            read_reply_objects(reply, read);
        else if (name == "spatialreference" && !geometry_field_.empty())
            check_reference();
        else
            return false;
        return true;
    });
}

Feature_cache::Data_source::Ids Feature_cache::Data_source::import_rows(Common::JSON_parser& reply,
                                                                        bool replace,
                                                                        const Moment& asked) {
    Importer importer(*this, replace, asked);
    read_features_(reply, [&](const auto& feature) { importer.add(feature); });
    importer.commit();
    return importer.stored_ids();
}

std::vector<Geodatabase::Row_values>
Feature_cache::Data_source::read_rows(Common::JSON_parser& reply) const {
    const auto table = describe();
    std::vector<Geodatabase::Row_values> rows;
    read_features_(reply, [&](const Common::JSON_object& feature) {
        const auto attributes = feature.get_JSON_object("attributes");
        for (const Geodatabase::Field_definition& field : table->get_fields()) {
            if (field.get_type() != Geodatabase::Value_type::geometry &&
                is_entered_field(*table, field) && !attributes->has_pair(field.get_name()))
                throw_invalid_service_json();
        }
        Geodatabase::Row_values& row = rows.emplace_back(read_service_row(feature, *table));
        if (const auto shape = row.find(geometry_field_); shape != row.end())
            shape->second =
                Geometry::Map_geometry(shape->second.get_geometry(), spatial_reference_);
    });
    return rows;
}

std::int64_t
Feature_cache::Data_source::import_row(const std::shared_ptr<Common::JSON_object>& feature,
                                       bool replace) {
    if (!feature)
        throw_invalid_service_json();
    Importer importer(*this, replace);
    importer.add(*feature);
    return importer.commit();
}

Source_table Feature_cache::Data_source::check_attachment_table_() const {
    Source_table table = lock_table();
    if (!table->describe().get_attachments_enabled())
        throw Common::Internal_error_exception("Attachments are not enabled for this data source.",
                                               Common::Library::map_renderer);
    const std::string name = table->get_attachment_table_name();
    return {std::move(table.access()), name};
}

void Feature_cache::Data_source::import_attachment_infos(Common::JSON_parser& reply,
                                                         std::int64_t id, const Moment& asked) {
    Source_table attachments = check_attachment_table_();
    const Source_table table = lock_table();
    const auto transaction = attachments.access()->start_transaction();
    Geodatabase::Cursor row = existing_row(*table, get_row_id_where_clause({&id, 1}));
    const Service_stamp past_the_ownership_rules(*table);
    const Service_stamp stamp(*attachments);

    // One that was deleted here stays deleted.
    const auto is_known = [&](std::int64_t attachment_id) {
        return attachments
                   ->query({"ATTACHMENTID", "ATTACHMENTID = " + std::to_string(attachment_id)})
                   .next() ||
               attachments->is_edited(attachment_id, asked);
    };
    const auto add = [&](const Common::JSON_object& info) {
        auto attachment = Geodatabase::Attachment::create_placeholder(
            info.get_int64("id"), info.get_string("name"), info.get_string("contentType"),
            info.get_int32("size"));
        if (!is_known(attachment.get_id()))
            row.add_attachment(attachment);
    };
    bool listed = false;
    read_reply_members(reply, [&](const std::string& name) {
        if (name != "attachmentinfos")
            return false;
        read_reply_objects(reply, add);
        return listed = true;
    });
    if (listed && row.get_attachments().empty())
        row.mark_no_attachments();
    row.reset();
    transaction->commit();
}

void Feature_cache::Data_source::import_attachment_data(std::int64_t id, std::int64_t attachment_id,
                                                        Geodatabase::Blob data) {
    Source_table attachments = check_attachment_table_();
    const Source_table table = lock_table();
    const auto transaction = attachments.access()->start_transaction();
    Geodatabase::Cursor row = existing_row(*table, get_row_id_where_clause({&id, 1}));
    std::vector<Geodatabase::Attachment> listed = row.get_attachments();
    const auto found = std::ranges::find(listed, attachment_id, &Geodatabase::Attachment::get_id);
    if (found == listed.end())
        throw Common::Not_found_exception("Attachment not found.", Common::Library::map_renderer);

    const Service_stamp past_the_ownership_rules(*table);
    const Service_stamp stamp(*attachments);
    found->set_data(std::move(data));
    row.update_attachment(*found);
    row.reset();
    transaction->commit();
}

} // namespace Vorl_runtimecore::Map_renderer

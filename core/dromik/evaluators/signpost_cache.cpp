#include "core/dromik/evaluators/signpost_cache.h"

#include "core/geodatabase/network/transportation_network.h"
#include "core/geodatabase/tables/table.h"

#include <stdexcept>

namespace Vorl_runtimecore::Dromik {
namespace {

std::string make_in_clause(std::string field, const std::set<std::int64_t>& ids) {
    field += " IN (";
    for (const std::int64_t id : ids)
        field.append(std::to_string(id)).append(id == *ids.rbegin() ? "" : ",");
    return field + ')';
}

// A signpost's edge with a value missing is none.
std::int64_t read_sign_integer(const Geodatabase::Bound_row_value& column) {
    return Geodatabase::Row_value(column, -1).get_integer();
}

double read_sign_position(const Geodatabase::Bound_row_value& column) {
    const Geodatabase::Row_value value(column, -1.0);
    return value.get_type() == Value_type::float32 ? value.as<float>() : value.as<double>();
}

// Whether a record runs in the direction of a sign's edge, which it must share an end with.
bool check_traversed(const Source_object_range& record, const Source_object_range& edge) {
    const auto meet = [](double a, double b) { return std::abs(a - b) < 1e-6; };
    const double a = record.from_position;
    const double b = record.to_position;
    const double c = edge.from_position;
    const double d = edge.to_position;
    if (meet(b, c) || meet(a, d))
        return (c <=> d) == (b <=> a);
    return (meet(b, d) || meet(a, c)) && (d <=> c) == (b <=> a);
}

Signpost_cache::Signpost_data read_sign_texts(const Geodatabase::Cursor& row,
                                              const std::set<std::string>& fields) {
    const auto read = [&](const std::string& field) {
        return Geodatabase::Row_value(row[field], "").as<std::string>();
    };
    Signpost_cache::Signpost_data texts{read("ExitName"), {}, {}};
    for (int k = 0;; ++k) {
        const std::string field = "Branch" + std::to_string(k);
        if (!fields.contains(field) || !fields.contains(field + "Dir"))
            break;
        std::string& branch = texts.branches.emplace_back(read(field));
        if (const std::string way = branch.empty() ? "" : read(field + "Dir"); !way.empty())
            branch += ' ' + way;
    }
    for (int k = 0; fields.contains("Toward" + std::to_string(k)); ++k)
        texts.destinations.push_back(read("Toward" + std::to_string(k)));
    return texts;
}

} // namespace

bool Signpost_cache::initialize(const std::shared_ptr<Transportation_network>& network) {
    *this = {};
    const auto& directions = network->get_definition().get_directions();
    if (!directions.signpost_streets_table_name.empty() &&
        !directions.signpost_feature_class_name.empty())
        network_ = network;
    return network_ != nullptr;
}

void Signpost_cache::update(const Traversal_result& path) {
    path_ = &path;
    signposts_.clear();
    edge_index_.clear();
    ids_.clear();
    data_.reset();
}

std::int64_t Signpost_cache::get_signpost_id(int record) {
    if (!path_)
        throw std::runtime_error("Route must be set before accessing signpost data.");
    if (record == 0 || !network_)
        return s_invalid_signpost_id;
    if (ids_.empty()) {
        build_signpost_topology_cache_();
        ids_.push_back(s_invalid_signpost_id);
        while (ids_.size() < path_->records.size())
            ids_.push_back(recognize_signpost_(ids_.size()));
    }
    return ids_.at(record);
}

std::string Signpost_cache::build_signpost_topology_query_() const {
    std::set<std::int64_t> objects;
    std::set<std::int64_t> tables;
    for (const Traversal_result_record& record : path_->records) {
        if (const auto& [source, id] = record.edge_source.source_object; source >= 0) {
            objects.insert(id);
            tables.insert(network_->get_table_id_for_source(source));
        }
    }
    // The plus keeps SQLite from choosing an index on the tables' ids, which nearly all rows share.
    return make_in_clause("EdgeFID", objects) + " AND " + make_in_clause("+EdgeFCID", tables);
}

void Signpost_cache::build_signpost_topology_cache_() {
    const auto lock = network_->lock_tables();
    const auto table = network_->get_table(
        network_->get_definition().get_directions().signpost_streets_table_name);
    std::set<std::int64_t> signs;
    for (auto rows = table->query({"SignpostID", build_signpost_topology_query_()}); rows.next();) {
        if (const std::int64_t sign = read_sign_integer(rows[0]); sign > 0)
            signs.insert(sign);
    }
    if (signs.empty())
        return;
    for (auto rows = table->query({"SignpostID,Sequence,EdgeFCID,EdgeFID,EdgeFrmPos,EdgeToPos",
                                   make_in_clause("SignpostID", signs)});
         rows.next();) {
        const std::int64_t sign = read_sign_integer(rows[0]);
        const std::int64_t sequence = read_sign_integer(rows[1]);
        if (sequence < 0)
            continue;
        const Source_object object{network_->get_source_index_for_table(read_sign_integer(rows[2])),
                                   read_sign_integer(rows[3])};
        signposts_[sign][sequence].push_back(
            {object, read_sign_position(rows[4]), read_sign_position(rows[5])});
        edge_index_.emplace(object.object_id, sign);
    }
}

std::int64_t Signpost_cache::recognize_signpost_(std::size_t record) const {
    const std::size_t first = record - 1;
    const auto [begin, end] =
        edge_index_.equal_range(path_->records[first].edge_source.source_object.object_id);
    for (auto entry = begin; entry != end; ++entry) {
        const Signpost& sign = signposts_.at(entry->second);
        if (matches_(first, sign, 1) &&
            (sign.contains(0) ? check_first_last_(first, sign) : check_true_sequence_(first, sign)))
            return entry->second;
    }
    return s_invalid_signpost_id;
}

// Of the edges with that number, only the first of the record's source counts.
bool Signpost_cache::matches_(std::size_t record, const Signpost& sign,
                              std::int64_t sequence) const {
    const auto edges = sign.find(sequence);
    if (record >= path_->records.size() || edges == sign.end())
        return false;
    const Source_object_range& travelled = path_->records[record].edge_source;
    for (const Source_object_range& edge : edges->second) {
        if (edge.source_object.source_index == travelled.source_object.source_index)
            return edge.source_object == travelled.source_object &&
                   check_traversed(travelled, edge);
    }
    return false;
}

bool Signpost_cache::check_true_sequence_(std::size_t first, const Signpost& sign) const {
    const std::int64_t last = sign.rbegin()->first;
    for (std::int64_t sequence = 2; sequence <= last; ++sequence) {
        if (!matches_(first + sequence - 1, sign, sequence))
            return false;
    }
    return last >= 2;
}

bool Signpost_cache::check_first_last_(std::size_t first, const Signpost& sign) const {
    for (std::size_t record = first + 1; record <= first + 10; ++record) {
        if (matches_(record, sign, 0))
            return true;
    }
    return false;
}

void Signpost_cache::build_signpost_data_cache_() {
    std::set<std::int64_t> signs(ids_.begin(), ids_.end());
    signs.erase(s_invalid_signpost_id);
    const auto lock = network_->lock_tables();
    Geodatabase::Cursor rows =
        network_->get_table(network_->get_definition().get_directions().signpost_feature_class_name)
            ->query({"", make_in_clause("OBJECTID", signs)});
    std::set<std::string> fields;
    for (const Geodatabase::Field_definition& field : rows.describe())
        fields.insert(field.get_name());
    std::map<std::int64_t, Signpost_data> data;
    while (rows.next())
        data.emplace(read_sign_integer(rows["OBJECTID"]), read_sign_texts(rows, fields));
    data_ = std::move(data);
}

const Signpost_cache::Signpost_data& Signpost_cache::get_signpost_data(int record) {
    static const Signpost_data none;
    const std::int64_t id = get_signpost_id(record);
    if (id == s_invalid_signpost_id)
        return none;
    if (!data_)
        build_signpost_data_cache_();
    const auto found = data_->find(id);
    return found == data_->end() ? none : found->second;
}

} // namespace Vorl_runtimecore::Dromik

#pragma once

#include "core/geodatabase/base/spatial_operator.h"
#include "core/geometry/model/envelope.h"

#include <memory>
#include <string_view>
#include <vector>

namespace Vorl_runtimecore::Geometry {
class Point;
class Spatial_reference;
} // namespace Vorl_runtimecore::Geometry

namespace Vorl_runtimecore::Geodatabase {

enum class Statistic : std::int32_t { avg, count, group_concat, max, min, sum, total };

// A Query_filter says which columns and rows of a table a query returns, and in which order.
//
// Its texts are pieces of SQL and may come from outside: a query cannot change the database.
class Query_filter {
public:
    using Geometry_ptr = std::shared_ptr<Geometry::Geometry>;
    using Reference_ptr = std::shared_ptr<Geometry::Spatial_reference>;

    Query_filter() = default;
    Query_filter(std::string subfields, std::string where_clause, std::string order_by = {});

    // The select list; empty for all columns. Unless the query aggregates, a table adds its id
    // fields, and its shape if the spatial test needs it.
    void set_subfields(std::string subfields) { subfields_ = std::move(subfields); }
    void add_statistics_field(Statistic kind, std::string_view field, std::string_view alias);
    void set_distinct() { distinct_ = true; }

    void set_where_clause(std::string clause) { where_clause_ = std::move(clause); }

    // Of these rows alone. Unlike a clause with a list, that has the same SQL for all ids.
    void set_ids(std::vector<std::int64_t> ids) { ids_ = std::move(ids); }

    void set_group_by(std::string clause) { group_by_ = std::move(clause); }
    void set_having(std::string clause) { having_ = std::move(clause); } // only with a group by
    void set_order_by(std::string clause) { order_by_ = std::move(clause); }

    // 0 or less for no limit.
    void set_limit(std::int64_t limit) { limit_ = limit; }

    void set_output_spatial_reference(Reference_ptr reference) {
        output_reference_ = std::move(reference);
    }

    // Without a reference, the one given earlier stays; with none at all, the geometry is in the
    // table's.
    void set_search_geometry(Spatial_operator op, Geometry_ptr geometry,
                             std::optional<Reference_ptr> reference = {});
    void set_search_envelope(std::shared_ptr<Geometry::Envelope> envelope);
    void set_intersects(Geometry_ptr geometry);

    // Rows that the spatial index finds in any of the envelopes, which are in the table's
    // reference.
    void set_search_envelopes(std::vector<Geometry::Envelope> envelopes);

    // These two announce a geometry that will be bound to the cursor.
    void set_spatial_relation(Spatial_operator op);
    void set_will_bind_spatial(bool will_bind);

    // The DE-9IM pattern of Spatial_operator::relate.
    void set_spatial_relation_string(std::string pattern) { relate_string_ = std::move(pattern); }

    // There is no search by point: both throw Common::Not_implemented_exception.
    void set_search_point(const std::shared_ptr<Geometry::Point>& point, int count);
    void set_bind_search_point(bool will_bind);

    // The rest is for tables, which work on a copy of the caller's filter.

    // The SELECT statement over `source`, which is quoted already. The fields that are not empty
    // join the select list. The limit is left to the cursor if that may yet drop rows.
    std::string get_sql_(std::string_view source, std::string_view oid_field,
                         std::string_view global_id_field, std::string_view shape_field,
                         std::string_view extra_field) const;

    void set_spindex_name_(std::string name) { spindex_name_ = std::move(name); }

    // An Indexed_table names the table that a spatial index belongs to, for a source that is a view
    // or a join and so has no row ids. Its rows are then matched by object id.
    struct Indexed_table {
        std::string name;
        std::string oid_field;
        std::string source_oid; // the object id as the source has it, quoted
        bool change_tracked = false;
    };
    void set_indexed_table_(Indexed_table table) { indexed_table_ = std::move(table); }

    // The extent of a world that repeats from east to west. Paths that jump there from one edge to
    // the other have boxes in the index that span most of it, and lie where these do not reach.
    void set_repeating_world_(const Geometry::Envelope_2D& world) { repeating_world_ = world; }

    // Orders rows by object id when no order is given.
    void force_order_by_() { force_order_ = true; }

    void copy_spatial_filter_(const Query_filter& other);

    void require_(const std::string& condition);

    const std::optional<std::vector<std::int64_t>>& get_ids_() const { return ids_; }
    const std::string& get_where_clause_() const { return where_clause_; }
    std::int64_t get_limit_() const { return limit_; }
    const Geometry_ptr& get_search_geometry_() const { return search_geometry_; }
    std::optional<Spatial_operator> get_spatial_relation_() const { return operator_; }
    const std::optional<std::string>& get_relate_string_() const { return relate_string_; }
    const std::vector<Geometry::Envelope>& get_search_envelopes_() const { return envelopes_; }
    const Reference_ptr& get_input_spatial_ref_() const { return input_reference_; }
    const Reference_ptr& get_output_spatial_ref_() const { return output_reference_; }

private:
    bool needs_geometry_() const;
    bool may_drop_rows_() const;
    std::string select_list_(std::initializer_list<std::string_view> special_fields) const;
    std::string where_part_(std::string_view shape_field) const;
    std::string rtree_clause_() const;
    std::string match_clause_(std::string_view shape_field) const;

    std::string subfields_;
    std::string where_clause_;
    std::optional<std::vector<std::int64_t>> ids_;
    std::string group_by_;
    std::string having_;
    std::string order_by_;
    std::int64_t limit_ = 0;
    bool distinct_ = false;

    std::optional<Spatial_operator> operator_;
    std::optional<std::string> relate_string_;
    Geometry_ptr search_geometry_;
    std::vector<Geometry::Envelope> envelopes_;
    Reference_ptr input_reference_;
    Reference_ptr output_reference_;

    std::string spindex_name_;
    std::optional<Indexed_table> indexed_table_;
    std::optional<Geometry::Envelope_2D> repeating_world_;
    bool force_order_ = false;
};

// A Query_definition is a query over any source, such as a join.
class Query_definition : public Query_filter {
public:
    using Query_filter::Query_filter;

    void set_from_clause(std::string clause) { from_clause_ = std::move(clause); }

    using Query_filter::get_sql_;
    std::string get_sql_() const { return get_sql_(from_clause_, "rowid", "", "", ""); }

private:
    std::string from_clause_;
};

} // namespace Vorl_runtimecore::Geodatabase

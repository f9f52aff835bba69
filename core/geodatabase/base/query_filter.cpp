/*
 * Collects the parts of a query and writes them out as one select statement. The setters only
 * store what they are given; get_sql_ later reads it all and changes nothing, so it can be called
 * again after further changes. A spatial search enters the SQL as a condition on an index, with
 * named parameters for the boxes, while the exact relation is left to a test of the rows
 * afterwards. needs_geometry_ and may_drop_rows_ decide what that test requires: the shape column
 * among the results, and no limit in the SQL.
 */
#include "core/geodatabase/base/query_filter.h"

#include "core/common/ascii.h"
#include "core/common/string_utils.h"
#include "core/geodatabase/base/change_tracking_names.h"
#include "core/geodatabase/base/exceptions.h"
#include "core/geodatabase/base/names.h"
#include "core/geodatabase/base/search_copies.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

// In the order of Statistic. Beside any other aggregate, the added fields do no harm: there is one
// row all the same.
constexpr std::string_view statistic_functions[] = {"avg", "count", "group_concat", "max",
                                                    "min", "sum",   "total"};

// Looks only at the word before the first parenthesis. A piece cut at a comma inside the call
// still counts: group_concat(name, ';') arrives as two pieces, and the first has all that is
// needed.
bool is_aggregate(std::string_view piece) {
    const std::size_t parenthesis = piece.find('(');
    if (parenthesis == piece.npos)
        return false;
    const std::string_view function = Common::Ascii::trim(piece.substr(0, parenthesis));
    return std::ranges::any_of(statistic_functions, [&](std::string_view known) {
        return Common::Ascii::equals_ignoring_case(function, known);
    });
}

// What `item` makes of the parameter suffixes "1", "2" and so on, or without envelopes of those of
// the search geometry.
std::string join_per_box(std::size_t envelopes, bool world_repeats, std::string_view separator,
                         auto item) {
    // Also the sign for `add` that nothing has been written yet, and so no separator is due.
    std::string text;
    const auto add = [&](const std::string& suffix) {
        text.append(text.empty() ? "" : separator).append(item(suffix));
    };
    for (std::size_t k = 1; k <= envelopes; ++k)
        add(std::to_string(k));
    // Given envelopes take the place of the search geometry, so its copies count only when there
    // are none. The copy with no turns is then always used, the others only if the world repeats.
    for (const Search_copy& copy : search_copies) {
        if (envelopes == 0 && (world_repeats || copy.turns == 0))
            add(copy.suffix);
    }
    return text;
}

} // namespace

Query_filter::Query_filter(std::string subfields, std::string where_clause, std::string order_by)
    : subfields_(std::move(subfields)), where_clause_(std::move(where_clause)),
      order_by_(std::move(order_by)) {}

// Field and alias go into the SQL as they are written, without quoting. With subfields "name", a
// sum over pop with the alias people gives name,sum(pop) as people.
void Query_filter::add_statistics_field(Statistic kind, std::string_view field,
                                        std::string_view alias) {
    if (!subfields_.empty())
        subfields_ += ',';
    // The enumerator's value is the index into statistic_functions, so both must change together.
    // A value outside the table adds no function name.
    if (const auto index = std::size_t(kind); index < std::size(statistic_functions))
        subfields_ += statistic_functions[index];
    subfields_.append("(").append(field).append(")");
    if (!alias.empty())
        subfields_.append(" as ").append(alias);
}

// An absent `reference` keeps the one set before, while a null pointer inside the optional
// replaces it with null, meaning the data's own reference.
void Query_filter::set_search_geometry(Spatial_operator op, Geometry_ptr geometry,
                                       std::optional<Reference_ptr> reference) {
    operator_ = op;
    search_geometry_ = std::move(geometry);
    // Envelopes take precedence over a geometry when the SQL is written, so those of an earlier
    // search would otherwise supply the parameters in place of this geometry's.
    envelopes_.clear();
    if (reference)
        input_reference_ = std::move(*reference);
}

void Query_filter::set_search_envelope(std::shared_ptr<Geometry::Envelope> envelope) {
    operator_ = Spatial_operator::envelope_intersects;
    search_geometry_ = std::move(envelope);
}

void Query_filter::set_intersects(Geometry_ptr geometry) {
    operator_ = Spatial_operator::intersects;
    search_geometry_ = std::move(geometry);
}

void Query_filter::set_search_envelopes(std::vector<Geometry::Envelope> envelopes) {
    operator_ = Spatial_operator::envelope_intersects;
    envelopes_ = std::move(envelopes);
}

// Sets the relation for a geometry that is to be bound later. It drops the stored geometry and
// envelopes, and the explicit null reference resets the input reference too.
void Query_filter::set_spatial_relation(Spatial_operator op) {
    set_search_geometry(op, nullptr, Reference_ptr());
}

// With false this removes the whole spatial relation, whichever it was, and not just a mark for
// later binding.
void Query_filter::set_will_bind_spatial(bool will_bind) {
    operator_ = will_bind ? std::optional(Spatial_operator::envelope_intersects) : std::nullopt;
}

void Query_filter::set_search_point(const std::shared_ptr<Geometry::Point>&, int) {
    throw Common::Not_implemented_exception("", this_library);
}

void Query_filter::set_bind_search_point(bool) {
    throw Common::Not_implemented_exception("", this_library);
}

// The index name, the indexed table and the repeating world are not copied: this filter keeps its
// own. A new member that describes the search has to be added here by hand.
void Query_filter::copy_spatial_filter_(const Query_filter& other) {
    operator_ = other.operator_;
    relate_string_ = other.relate_string_;
    search_geometry_ = other.search_geometry_;
    envelopes_ = other.envelopes_;
    input_reference_ = other.input_reference_;
    output_reference_ = other.output_reference_;
}

// The parentheses keep an "or" in the earlier clause from escaping the new condition: a = 1 or b =
// 2 becomes (a = 1 or b = 2) and c = 3. `condition` gets none, so one with an "or" at its top
// level must bring its own.
void Query_filter::require_(const std::string& condition) {
    where_clause_ = where_clause_.empty() ? condition : '(' + where_clause_ + ") and " + condition;
}

// An empty field name means that the table has no such field. `source` is inserted as it stands
// and so must already be valid SQL.
std::string Query_filter::get_sql_(std::string_view source, std::string_view oid_field,
                                   std::string_view global_id_field, std::string_view shape_field,
                                   std::string_view extra_field) const {
    std::string sql = distinct_ ? "select distinct " : "select ";
    sql += select_list_(
        {oid_field, global_id_field, needs_geometry_() ? shape_field : "", extra_field});
    sql.append(" from ").append(source).append(" ").append(where_part_(shape_field));
    // A "having" without grouping is left out.
    if (!group_by_.empty()) {
        sql += "group by " + group_by_ + ' ';
        if (!having_.empty())
            sql += "having " + having_ + ' ';
    }
    // The caller's order wins over the forced one. Groups are not ordered by object id, since a
    // group has no single one.
    if (!order_by_.empty())
        sql += "order by " + order_by_ + ' ';
    else if (force_order_ && group_by_.empty() && !oid_field.empty())
        sql += "order by " + quote_name(oid_field) + ' ';
    // SQLite would count rows that the geometry test then drops: of 10 rows let through, 4 might
    // fail and leave 6, though more matches follow. In that case the limit has to be applied after
    // the test.
    if (limit_ > 0 && !may_drop_rows_())
        sql += "limit " + std::to_string(limit_);
    return sql;
}

// True if rows must be tested against the search geometry itself. With a named index the two
// relations below are settled by boxes alone; any other relation, or a search without an index,
// needs the shape.
bool Query_filter::needs_geometry_() const {
    const bool index_decides = operator_ == Spatial_operator::envelope_intersects ||
                               operator_ == Spatial_operator::index_intersects;
    return operator_ && (spindex_name_.empty() || !index_decides);
}

// A geometry that is bound later may come with another relation.
bool Query_filter::may_drop_rows_() const {
    // The second part covers a relation that has neither geometry nor envelopes yet, as
    // set_will_bind_spatial and set_spatial_relation can leave it. It holds even where the present
    // relation could be settled by the index.
    return needs_geometry_() || (operator_ && !search_geometry_ && envelopes_.empty());
}

// Adds the special fields that the caller did not name, quoted. Subfields "name, ObjectID" with
// the special fields objectid and globalid become name, ObjectID,"globalid", because names are
// compared without regard to case.
std::string
Query_filter::select_list_(std::initializer_list<std::string_view> special_fields) const {
    if (subfields_.empty() || subfields_ == "*")
        return "*";
    std::string list = subfields_;
    const std::vector<std::string_view> pieces = split_outside_quotes(subfields_, ',');
    // An added object id would make every row distinct and undo the "distinct", and in a grouped
    // query it would not belong to the group as a whole.
    if (distinct_ || !group_by_.empty() || std::ranges::any_of(pieces, is_aggregate))
        return list;
    for (const std::string_view field : special_fields) {
        const auto names_field = [&](std::string_view piece) {
            return same_name(Common::Ascii::trim(piece), field);
        };
        // A piece with an alias, such as objectid as id, does not equal the bare name, so the
        // field is added under its own name as well.
        if (!field.empty() && std::ranges::none_of(pieces, names_field))
            list += ',' + quote_name(field);
    }
    return list;
}

std::string Query_filter::where_part_(std::string_view shape_field) const {
    // The index name may arrive quoted, as create_spatial_index_name returns it.
    const bool matches = unquote_name(spindex_name_) == virtual_spatial_index;
    // Without a usable index the spatial relation leaves no trace in the SQL, and the caller's
    // condition stands alone.
    if (spindex_name_.empty() || !is_spatial_indexable(operator_, relate_string_))
        return where_clause_.empty() ? "" : "where " + where_clause_ + ' ';
    const std::string spatial = matches ? match_clause_(shape_field) : rtree_clause_();
    // Parentheses again, so that an "or" in the caller's clause cannot bypass the spatial
    // condition.
    return (where_clause_.empty() ? "where " : "where (" + where_clause_ + ") and ") + spatial +
           ' ';
}

// Selects rows through the index table, with one subquery per box; "union" lets a row that several
// boxes find appear once. Boxes overlap if each begins no later than the other ends, and touching
// counts: for a row from x 2 to 5 and a search from 5 to 9, both 5 >= 5 and 2 <= 9 hold.
std::string Query_filter::rtree_clause_() const {
    // The tail of the gdb_near_box argument list, from the comma after the box to the closing
    // parenthesis. Its last argument is 1 if the box comes from the search geometry and 0 for
    // given envelopes.
    std::string world;
    if (repeating_world_) {
        for (const double side : {repeating_world_->xmin, repeating_world_->xmax}) {
            world += ", ";
            Common::String_utils::append_double(side, 17, world);
        }
        world += envelopes_.empty() ? ", 1)" : ", 0)";
    }
    const std::string rows = "select _rowid_ from " + quote_name(spindex_name_) + " where ";
    // Passes false even for a repeating world, because gdb_near_box is given the world's sides and
    // one box per search is enough. match_clause_ has no such function and asks for each copy.
    const std::string found =
        "_rowid_ in (" +
        join_per_box(envelopes_.size(), false, " union ",
                     [&](const std::string& k) {
                         return rows +
                                (repeating_world_
                                     ? "_rowid_ match gdb_near_box(:xmin" + k + ", :xmax" + k +
                                           ", :ymin" + k + ", :ymax" + k + world
                                     : "maxx >= :xmin" + k + " and minx <= :xmax" + k +
                                           " and maxy >= :ymin" + k + " and miny <= :ymax" + k);
                     }) +
        ')';
    // Without an indexed table the index's row ids are used directly as those of the source.
    // Otherwise they belong to the named table and are first turned into its object ids, which the
    // source's id column is then compared with.
    if (!indexed_table_)
        return found;
    // The index also holds the earlier versions of rows, at the places where they were. The plus
    // keeps SQLite from walking through all current rows by the index on that date.
    using namespace Change_tracking;
    const std::string current =
        indexed_table_->change_tracked
            ? std::string(" and +") + GDB_TO_DATE + " = " + GDB_INFINITE_DATE
            : "";
    return indexed_table_->source_oid + " in (select " + quote_name(indexed_table_->oid_field) +
           " from " + quote_name(indexed_table_->name) + " where " + found + current + ')';
}

// Joins the envelopes into a single text for the virtual table, as in "shape" MATCH (:envelope1 ||
// '|' || :envelope2). In SQL a NULL makes the whole concatenation NULL, so every one of these
// parameters must be bound.
std::string Query_filter::match_clause_(std::string_view shape_field) const {
    return quote_name(shape_field) + " MATCH (" +
           join_per_box(envelopes_.size(), repeating_world_.has_value(), " || '|' || ",
                        [](const std::string& k) { return ":envelope" + k; }) +
           ')';
}

} // namespace Vorl_runtimecore::Geodatabase

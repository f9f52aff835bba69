// How the rows of a feature layer reach the label engine.

#include "core/common/background_task.h"
#include "core/common/sqlite_exceptions.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/definitions/domain.h"
#include "core/labeling/engine/label_engine.h"
#include "core/map_renderer/features/feature_source_layer.h"
#include "core/map_renderer/labels/label_features.h"
#include "core/map_renderer/renderers/row_attributes.h"
#include "core/map_renderer/view/shown_geometry.h"
#include "core/sqlite_rs/handles/lock_patience.h"
#include "core/sqlite_rs/handles/work_limit.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

// Throws Not_implemented_exception for what is neither number, date nor text.
Values::Variant row_value_to_variant(const Geodatabase::Row_value& value) {
    // A null leaves here as an empty variant, so the type check below judges only values that are
    // there.
    if (value.is_null())
        return {};
    Values::Variant result = to_variant(value);
    // A guid is turned down by the type of its field, whatever variant it was converted to.
    if (value.get_type() == Geodatabase::Value_type::guid ||
        result.type() == Values::Variant::Type::other)
        throw Common::Not_implemented_exception("Geodatabase::Value_type default",
                                                Common::Library::map_renderer);
    return result;
}

// This reads fields as a label shows them: a null as the field's default value, and a code as its
// description if that is wanted.
class Label_field_reader {
public:
    Values::Variant get_field_value(const Feature_cache::Feature_source& source,
                                    const Source_cursor& row, const std::string& name,
                                    bool use_coded_values) {
        // This is a copy, for a default may take its place below.
        Geodatabase::Row_value value(row[name]);
        // This is the short way for most labels: a value that is shown as it stands needs neither
        // the table's definition nor the row's subtype.
        if (!value.is_null() && !use_coded_values)
            return row_value_to_variant(value);

        const auto table = source.describe();
        const Geodatabase::Field_definition& field = table->get_field(name);
        // The subtype decides both the default and the domain, so it has to be known before either
        // is looked up.
        const std::optional<std::int32_t> subtype = subtype_of_(*table, row);
        // The default goes in before the codes are searched, so it is described like a stored
        // value. A null whose default is 2, in a domain where 2 stands for "Gravel", is shown as
        // "Gravel".
        if (value.is_null())
            value =
                subtype ? field.get_default_value_for_subtype(*subtype) : field.get_default_value();
        const std::string domain =
            subtype ? field.get_domain_for_subtype(*subtype) : field.get_domain();
        // A code that the domain does not list falls out of this loop and is shown as the bare
        // value.
        if (use_coded_values && !domain.empty())
            for (const auto& [code, description] : codes_of_(source, domain))
                if (code == value)
                    return description;
        return row_value_to_variant(value);
    }

private:
    using Codes = Geodatabase::Coded_value_domain::Codes;

    static std::optional<std::int32_t> subtype_of_(const Geodatabase::Table_definition& table,
                                                   const Source_cursor& row) {
        if (!table.get_subtypes_enabled())
            return std::nullopt;
        const std::optional<double> code = number_of_field(row, table.get_subtype_field());
        // The range is tested before the cast, as casting a double that an int32 cannot hold is
        // undefined. A code of 3.7 becomes 3, while 3e9, NaN or no number at all gives the table's
        // default subtype.
        return code && std::abs(*code) <= INT32_MAX ? std::int32_t(*code)
                                                    : table.get_default_subtype();
    }

    // None for another kind of domain, and for one that cannot be read.
    const Codes& codes_of_(const Feature_cache::Feature_source& source, const std::string& name) {
        // The empty entry is made before the domain is read. A domain that fails is thereby
        // remembered as one without codes, and is neither read nor reported again for every
        // further row.
        const auto [entry, is_new] = domains_.try_emplace(name);
        try {
            const auto domain =
                is_new ? source.read_table().access()->describe<Geodatabase::Domain>(name)
                       : nullptr;
            if (const auto* coded = dynamic_cast<Geodatabase::Coded_value_domain*>(domain.get()))
                entry->second = coded->get_codes_and_values();
        } catch (const Common::Exception&) {
            Common::report_current_exception("Labels show the codes of a domain");
        }
        // References to the values of an unordered_map stay valid when it grows, so the caller may
        // go on using this one after other domains have been added.
        return entry->second;
    }

    // Codes by the name of their domain. Entries are not dropped between queries, so codes stay as
    // they were first read for as long as this reader lives.
    std::unordered_map<std::string, Codes> domains_;
};

// Whether this SQL stays inside parentheses that are put around it. "a) OR (b" would not, and so
// would undo the conditions beside it.
bool stays_in_parentheses(std::string_view sql) {
    // SQL writes a quote within a string twice. That needs no case of its own: 'it''s' is passed
    // over as two strings, 'it' and 's', with the same end.
    constexpr std::pair<std::string_view, std::string_view> quotes_and_comments[] = {
        {"'", "'"}, {"\"", "\""}, {"`", "`"}, {"[", "]"}, {"--", "\n"}, {"/*", "*/"}};
    int depth = 0;
    // The loop ends as soon as a parenthesis closes that was not opened here. In "a) OR (b" the
    // depth falls to -1 at the second character, so the later "(" cannot bring it back to 0.
    while (!sql.empty() && depth >= 0) {
        depth += (sql.front() == '(') - (sql.front() == ')');
        std::size_t length = 1;
        for (const auto& [opening, closing] : quotes_and_comments) {
            if (!sql.starts_with(opening))
                continue;
            const std::size_t end = sql.find(closing, opening.size());
            // What is left open would swallow the parenthesis that is put behind the clause. This
            // also turns down a "--" comment that has no line end after it.
            if (end == sql.npos)
                return false;
            length = end + closing.size();
        }
        // An ordinary character goes alone, a quoted piece or comment in one go. So the
        // parenthesis within 'a)' is not counted.
        sql.remove_prefix(length);
    }
    return depth == 0;
}

// Each condition gets parentheses of its own, so that an OR within it cannot reach its neighbours.
// From "a=1 OR a=2" and then "b=3" comes "(a=1 OR a=2) AND (b=3)"; an empty condition adds
// nothing.
void add_label_condition(std::string& clause, const std::string& condition) {
    if (!condition.empty())
        clause += (clause.empty() ? "(" : " AND (") + condition + ')';
}

} // namespace

// This source queries the rows that its layer shows. It does not keep the layer alive.
class Feature_source_layer::Feature_source_layer_label_data_source final
    : public Labeling::Label_data_source<Labeling::two_dimensions> {
public:
    explicit Feature_source_layer_label_data_source(std::weak_ptr<Feature_source_layer> layer)
        : layer_(std::move(layer)) {}

    void set_query(const Labeling::Label_class& label_class, const Labeling::Extent& extent,
                   const std::vector<Labeling::Feature_id>& ids,
                   const std::shared_ptr<Labeling::Feature_recognizer>& recognizer) override {
        // The former cursor goes first, whatever comes next. Each early return below then leaves
        // no cursor, and get_next_feature() reports the end at once.
        end_query();
        was_cut_short_ = false;
        const auto layer = layer_.lock();
        if (!layer || layer->spatial_reference_status() == Spatial_reference_status::unsupported)
            return;
        content_ = layer->content_();
        // Without a label expression the query is only for symbols that labels should keep clear
        // of. That is answered just for points in a layer that is drawn at this scale.
        if (label_class.get_label_expression().empty() && !shows_symbols_at_points_(*layer, extent))
            return;
        // A clause that once used up its steps is not tried again by this source.
        if (!content_.can_draw() || endless_clauses_.contains(label_class.get_where_clause()))
            return;
        // Only the address is kept, so the label class has to outlive the query.
        label_class_ = &label_class;
        view_ = dynamic_cast<const Label_extent_2D&>(extent);
        recognizer_ = recognizer;
        // The query works on its own copy, so rows that are hidden while it runs do not change it
        // halfway.
        hidden_ = layer->copy_of_(layer->hidden_rows_);
        for (const Labeling::Feature_id& id : ids)
            wanted_.insert(id.object_id);
        // The filter is built inside the guard as well. A where clause that is turned down there
        // is reported and leaves the query without rows, instead of throwing at the engine.
        use_cursor_([&] { rows_.emplace(content_.source->query(filter_for_(*layer))); });
    }

    // A row that is skipped or fails does not end the query; the loop goes on to the next one.
    // False means that the cursor has no more rows or has failed.
    bool get_next_feature(Labeling::Feature_data_2D_& record) override {
        while (advance_()) {
            try {
                if (get_next_feature_(record))
                    return true;
            } catch (const std::exception&) {
                report_failure_();
            }
        }
        return false;
    }

    // An open cursor may hold the database's lock.
    void end_query() override {
        // The cursor goes before the content whose source it came from. The flag for a cut short
        // query is left alone until the next set_query(), so it can still be asked for after the
        // end.
        rows_.reset();
        content_ = {};
        recognizer_.reset();
        wanted_.clear();
        clearances_.clear();
    }

    bool was_cut_short() const override { return was_cut_short_; }

private:
    // A class has the layer's visibility and scale range; a query for symbols has none.
    bool shows_symbols_at_points_(const Feature_source_layer& layer,
                                  const Labeling::Extent& extent) const {
        using Geometry::Geometry;
        // The source may be null here, because can_draw() is asked only after this.
        const auto type =
            content_.source ? content_.source->get_geometry_type() : Geometry::GEOMETRY_UNKNOWN;
        return (type == Geometry::GEOMETRY_POINT || type == Geometry::GEOMETRY_MULTI_POINT) &&
               layer.effective_visible() && layer.is_in_scale_range(extent.get_scale());
    }

    static void report_failure_() {
        Common::report_current_exception(
            "Exception thrown in "
            "Feature_source_layer::Feature_source_layer_label_data_source::get_next_feature()");
    }

    // A cursor that has failed is not asked again. A class's clause comes with the data, and one
    // that never yields a row would keep the database locked: it is given up for good.
    template <class Use>
    void use_cursor_(const Use& use) {
        constexpr std::int64_t most_steps_to_a_row = 50'000'000; // enough to pass millions of rows
        // Both guards last for one use of the cursor. The count of steps thus starts anew with
        // each row, and a long layer is not stopped for its length, only for a long search between
        // two rows.
        const Sqlite_rs::Work_limit limit(most_steps_to_a_row);
        const Sqlite_rs::Lock_patience patience(Sqlite_rs::brief_patience);
        try {
            // A busy database has to be caught before the general case. It is no fault of the
            // query: the rows are dropped, the query counts as cut short, and the layer is marked
            // as awaiting its file.
            use();
        } catch (const Common::Sqlite_busy_exception&) {
            rows_.reset();
            was_cut_short_ = true;
            if (const auto layer = layer_.lock())
                layer->awaits_file_ = true;
        } catch (const std::exception&) {
            report_failure_();
            rows_.reset();
            // The clause is blamed only if the step limit was hit and the class has a clause at
            // all. Other failures end this query but leave the clause open to another try.
            if (limit.is_exceeded() && !label_class_->is_where_clause_empty())
                endless_clauses_.insert(label_class_->get_where_clause());
        }
    }

    bool advance_() {
        bool has_row = false;
        // If next() throws, has_row is still false, so a failed cursor looks to the caller like
        // one that has come to its end.
        use_cursor_([&] { has_row = rows_ && rows_->next(); });
        return has_row;
    }

    Geodatabase::Query_filter filter_for_(const Feature_source_layer& layer) const {
        constexpr std::size_t longest_id_list = 999;
        std::string where;
        // Up to 999 ids go into the SQL. With 1000 the list is left out, the query takes the rows
        // of the view, and get_next_feature_() drops those that are not wanted.
        const bool lists_ids = !wanted_.empty() && wanted_.size() <= longest_id_list;
        if (lists_ids) {
            std::string list;
            for (const std::int64_t id : wanted_)
                list += (list.empty() ? "" : ",") + std::to_string(id);
            where = Feature_cache::quote_identifier(content_.source->get_oid_field_name()) +
                    " IN (" + list + ')';
        }
        // This has to be tested before the clause is joined with the others, as it could otherwise
        // lift the limits on ids and on what the layer displays.
        if (!stays_in_parentheses(label_class_->get_where_clause()))
            throw Common::Invalid_argument_exception(
                "The where clause of a label class has unmatched parentheses or quotes.",
                Common::Library::map_renderer);
        add_label_condition(where, label_class_->get_where_clause());
        add_label_condition(where, layer.display_where_of_(content_, content_.label_time));

        // The row must carry all that is read from it later: the fields for the symbol, those of
        // the label expression, and the subtype field that Label_field_reader needs for defaults
        // and domains.
        std::vector<std::string> fields = content_.get_display_fields_();
        const auto& used = label_class_->get_label_expression().attributes_used();
        fields.insert(fields.end(), used.begin(), used.end());
        fields.push_back(content_.source->describe()->get_subtype_field());

        Geodatabase::Query_filter filter(content_.fields->select_list(fields), where);
        const Normalized_extent_2D& areas = view_.normalized_extent();
        // Rows listed by id are not narrowed to the view here. Whether they reach into it is left
        // to set_label_geometry().
        if (!lists_ids)
            content_.narrow_to(filter, {areas.envelopes, areas.envelopes + areas.count});
        return filter;
    }

    // False skips the row. The tests run from cheap to dear: ids first, then the shape, then the
    // symbol, and the text last.
    bool get_next_feature_(Labeling::Feature_data_2D_& record) {
        const Source_cursor& row = *rows_;
        const std::int64_t id = row.get_id();
        // The id has to be in the record before the recognizer is asked, since the question is put
        // with it.
        record.set_id({get_data_source_id(), id});
        if (hidden_.contains(id) || (!wanted_.empty() && !wanted_.contains(id)) ||
            (recognizer_ && recognizer_->is_feature_known(record.get_id())))
            return false;

        const auto geometry =
            content_.source->read_shape(row[content_.source->get_geometry_field_name()]);
        if (!geometry ||
            !set_label_geometry(record,
                                *shown_geometry(geometry, content_.source->get_spatial_reference(),
                                                view_.get_wrap_around_width()),
                                view_))
            return false;
        const Symbol_ptr& symbol = content_.renderer->get_symbol(row, content_.fields->names());
        if (!symbol)
            return false;
        // Many rows share a symbol, and measuring one means going through its parts. So each is
        // measured once in a query.
        auto clearance = clearances_.find(symbol);
        if (clearance == clearances_.end())
            clearance = clearances_.emplace(symbol, *symbol).first;
        clearance->second.write_to(record);

        Values::Attribute_map attributes;
        for (const std::string& name : label_class_->get_label_expression().attributes_used())
            attributes.emplace(name, fields_.get_field_value(*content_.source, row, name,
                                                             label_class_->use_coded_values()));
        record.set_text(label_class_->evaluate_text_expression(attributes));
        return true;
    }

    const std::weak_ptr<Feature_source_layer> layer_;
    Label_field_reader fields_;
    // Kept from query to query, unlike the members below.
    std::set<std::string> endless_clauses_;

    // Of the running query.
    Content content_;
    const Labeling::Label_class* label_class_ = nullptr;
    Label_extent_2D view_;
    std::shared_ptr<Labeling::Feature_recognizer> recognizer_;
    Row_set hidden_;
    Row_set wanted_; // empty for all
    std::unordered_map<Symbol_ptr, Label_clearance> clearances_;
    std::optional<Source_cursor> rows_;
    bool was_cut_short_ = false; // by another program's lock
};

int Feature_source_layer::register_label_data_source_(const Label_engine_ptr& engine) {
    const Labeling::Label_engine::Source_ptr source =
        std::make_shared<Feature_source_layer_label_data_source>(shared_self_());
    return engine->schedule_add_data_source(source);
}

} // namespace Vorl_runtimecore::Map_renderer

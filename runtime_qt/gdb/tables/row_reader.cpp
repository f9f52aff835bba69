#include "runtime_qt/gdb/tables/row_reader.h"

#include "core/map_renderer/feature_cache/data_source.h"
#include "core/map_renderer/renderers/graphic_2d.h"
#include "runtime_qt/gdb/tables/geodatabase_table_util.h"

namespace VorlRuntimeQt {

namespace {

// SQLite scans a range much faster than it looks up each id of a list.
std::string where_clause_for(const Core_cache::Data_source& source,
                             std::span<const std::int64_t> ids) {
    const auto is_gap = [](std::int64_t a, std::int64_t b) { return b <= a || b - 1 != a; };
    if (ids.empty() || ids.front() < 0 || std::ranges::adjacent_find(ids, is_gap) != ids.end())
        return source.get_row_id_where_clause(ids);
    return Core_cache::quote_identifier(source.get_oid_field_name()) + " between " +
           std::to_string(ids.front()) + " and " + std::to_string(ids.back());
}

std::vector<Table_row> take_all(Read_rows rows) {
    std::vector<Table_row> taken;
    taken.reserve(rows.ids().size());
    for (std::size_t place = 0; place < rows.ids().size(); ++place)
        taken.push_back(rows.take(place));
    return taken;
}

} // namespace

Table_row Read_rows::take(std::size_t place) {
    Core_renderer::Attribute_list attributes;
    attributes.reserve(names_.size());
    auto value = values_.begin() + std::ptrdiff_t(place * names_.size());
    for (const std::string& name : names_)
        attributes.emplace_back(name, std::move(*value++));
    auto graphic = Core_renderer::Graphic_2D::create(nullptr, std::move(shapes_[place]));
    graphic->set_attributes(Core_renderer::to_attribute_map(std::move(attributes)));
    return {ids_[place], std::move(graphic)};
}

Row_reader::Row_reader(Data_source_ptr source, const QList<Field>& described)
    : source_(std::move(source)) {
    std::set<std::string, Core_gdb::iless> names;
    for (const Field& field : described)
        names.insert({field.name().toStdString(), field.alias().toStdString()});
    const auto table = source_->describe();
    for (const Core_gdb::Field_definition& field : table->get_fields()) {
        if (field.get_type() != Core_gdb::Value_type::geometry &&
            field.get_name() != "ZQ_ANNO_CAD_DATA" && names.contains(field.get_name()))
            columns_.push_back({field.get_name(), field.get_type()});
    }
    std::ranges::sort(columns_, {}, &Column::name);
}

Row_reader Row_reader::restricted_to(const QList<Field>& fields) const {
    Row_reader reader = *this;
    if (fields.isEmpty())
        return reader;
    std::erase_if(reader.columns_, [&](const Column& column) {
        return std::ranges::find(fields, QString::fromStdString(column.name), &Field::name) ==
               fields.end();
    });
    return reader;
}

std::vector<Table_row> Row_reader::read(std::span<const std::int64_t> ids) const {
    return take_all(scan(ids));
}

std::vector<Table_row> Row_reader::read(const Core_gdb::Query_filter& filter) const {
    return take_all(scan(filter));
}

Read_rows Row_reader::scan(std::span<const std::int64_t> ids) const {
    std::string list = Core_cache::quote_identifier(source_->get_oid_field_name());
    for (const Column& column : columns_) {
        if (column.name != source_->get_oid_field_name())
            list += ',' + Core_cache::quote_identifier(column.name);
    }
    if (const std::string& shape = source_->get_geometry_field_name(); !shape.empty())
        list += ',' + Core_cache::quote_identifier(shape);
    return scan(Core_gdb::Query_filter(list, where_clause_for(*source_, ids)), ids.size());
}

Read_rows Row_reader::scan(const Core_gdb::Query_filter& filter, std::size_t expected_rows) const {
    Core_renderer::Source_cursor cursor = source_->query(filter);
    const std::vector<Core_gdb::Field_definition> selected = cursor->describe();
    const auto find = [&](const std::string& name) -> std::optional<Core_gdb::Bound_row_value> {
        const auto found = std::ranges::find_if(selected, Core_gdb::name_equals(name));
        if (found == selected.end())
            return std::nullopt;
        return cursor[int(found - selected.begin())];
    };
    const auto id = find(source_->get_oid_field_name());
    const auto shape = find(source_->get_geometry_field_name());
    Read_rows rows;
    std::vector<std::pair<Core_gdb::Value_type, Core_gdb::Bound_row_value>> values;
    for (const Column& column : columns_) {
        if (const auto value = find(column.name)) {
            values.emplace_back(column.type, *value);
            rows.names_.push_back(column.name);
        }
    }
    rows.values_.reserve(expected_rows * values.size());
    while (cursor.next()) {
        for (const auto& [type, value] : values)
            rows.values_.push_back(Geodatabase_table_util::row_value_to_attribute(type, value));
        // A row whose shape is damaged still has its attributes.
        rows.shapes_.push_back(shape ? source_->read_shape(*shape) : nullptr);
        rows.ids_.push_back(id ? id->as<std::int64_t>() : -1);
    }
    return rows;
}

} // namespace VorlRuntimeQt

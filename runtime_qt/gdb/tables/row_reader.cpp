/*
 * Copies rows from a cursor into one byte buffer and decodes them only when they are asked for.
 * `Row_reader::scan` writes each row as its values, each behind a `Value_header`, followed by the
 * raw bytes of its shape, and notes where both end. `Read_rows::take` cuts one row out as an
 * `Unread_row`, which decodes it with the layout that all rows of a scan share. The bytes name no
 * columns: values are matched to names by order alone, so writing, skipping and taking have to
 * agree.
 */
#include "runtime_qt/gdb/tables/row_reader.h"

#include "core/common/ascii.h"
#include "core/geodatabase/base/names.h"
#include "core/geodatabase/sql/stored_dates.h"
#include "core/map_renderer/feature_cache/data_source.h"
#include "core/map_renderer/renderers/graphic_2d.h"
#include "runtime_qt/gdb/tables/geodatabase_table_util.h"
#include "runtime_qt/symbols/graphics/attribute_values.h"

namespace VorlRuntimeQt {

namespace {

// Such a text may stand for no name, which the column then knows.
bool is_anonymous(std::string_view text) {
    return Vorl_runtimecore::Common::Ascii::equals_ignoring_case(text, Core_gdb::anonymous_editor);
}

// True for 4, 5, 6 and for a single id, but not for 4, 6 or 5, 4 or 4, 4, nor for negative ids. `b
// <= a` is tested first, so that `b - 1` cannot overflow.
bool are_consecutive(std::span<const std::int64_t> ids) {
    const auto is_gap = [](std::int64_t a, std::int64_t b) { return b <= a || b - 1 != a; };
    return !ids.empty() && ids.front() >= 0 && std::ranges::adjacent_find(ids, is_gap) == ids.end();
}

// Decodes every row with its shape, in the order in which the cursor gave them.
std::vector<Table_row> read_all(const Read_rows& rows) {
    std::vector<Table_row> read;
    read.reserve(rows.ids().size());
    for (std::size_t place = 0; place < rows.ids().size(); ++place)
        read.push_back(rows.take(place).read());
    return read;
}

using Stored_value = Vorl_runtimecore::Sqlite_rs::Value;

// This stands before each value in a row's bytes.
struct Value_header {
    // The order matters: `skip_value` takes `text` and all kinds after it to be followed by bytes.
    // A kind without such bytes has to stand before `text`.
    enum class Kind : std::int64_t { null, int32, int64, real, text, text_date } kind;
    std::int64_t number; // or the bits of a real number, or the length of the text that follows
};

void append_value(Row_bytes& bytes, Value_header::Kind kind, std::int64_t number = 0) {
    const Value_header header{kind, number};
    // Copied, not assigned through a pointer, as texts of any length before it can leave the place
    // unaligned.
    std::memcpy(bytes.grow(sizeof header), &header, sizeof header);
}

void append_text(Row_bytes& bytes, Value_header::Kind kind, std::string_view text) {
    const Value_header header{kind, std::int64_t(text.size())};
    // Grows once for both parts, so `start` stays valid for the text too. The text has no
    // terminator: "abc" takes the 16 bytes of the header and 3 more.
    char* const start = bytes.grow(sizeof header + text.size());
    std::memcpy(start, &header, sizeof header);
    std::copy_n(text.data(), text.size(), start + sizeof header);
}

// What a column has as its type says, which nearly all do, is copied. Anything else is converted.
void append_value(Row_bytes& bytes, Core_gdb::Value_type type, bool is_geopackage,
                  const Core_gdb::Bound_row_value& column, Stored_value stored) {
    using enum Core_gdb::Value_type;
    using Kind = Value_header::Kind;
    switch (stored.storage()) {
        using enum Vorl_runtimecore::Sqlite_rs::Storage;
    case null:
        return append_value(bytes, Kind::null);
    case integer:
        // SQLite does not hold a column to its declared size, so a number too large for 32 bits
        // goes on to the conversion below.
        if ((type == int16 || type == int32) && std::in_range<std::int32_t>(stored.integer()))
            return append_value(bytes, Kind::int32, std::int32_t(stored.integer()));
        if (type == int64 || type == object_id)
            return append_value(bytes, Kind::int64, stored.integer());
        break;
    case real:
        if (type == float32 || type == float64)
            return append_value(bytes, Kind::real, std::bit_cast<std::int64_t>(stored.real()));
        break;
    case text:
        // A GeoPackage date is kept as its text and parsed only when taken, so rows that nobody
        // looks at cost no parsing.
        if (const std::string_view text = stored.text(); type == string && !is_anonymous(text))
            return append_text(bytes, Kind::text, text);
        else if (type == date && is_geopackage)
            return append_text(bytes, Kind::text_date, text);
        break;
    case blob:
        break;
    }

    // Whatever the switch did not copy comes here, such as an integer in a float64 column. What
    // converts to none of the four types is stored as null.
    const auto value = Geodatabase_table_util::row_value_to_attribute(type, column);
    if (const auto* number = value.get_if<std::int32_t>())
        append_value(bytes, Kind::int32, *number);
    else if (const auto* number = value.get_if<std::int64_t>())
        append_value(bytes, Kind::int64, *number);
    else if (const auto* number = value.get_if<double>())
        append_value(bytes, Kind::real, std::bit_cast<std::int64_t>(*number));
    else if (const auto* text = value.get_if<std::string>())
        append_text(bytes, Kind::text, *text);
    else
        append_value(bytes, Kind::null);
}

Value_header take_header(const char*& bytes) {
    Value_header header;
    std::memcpy(&header, bytes, sizeof header);
    bytes += sizeof header;
    return header;
}

// A number lies within the header, so only texts need a further step.
void skip_value(const char*& bytes) {
    const Value_header header = take_header(bytes);
    if (header.kind >= Value_header::Kind::text)
        bytes += header.number;
}

Vorl_runtimecore::Values::Variant take_value(const char*& bytes) {
    const Value_header header = take_header(bytes);
    switch (header.kind) {
        using enum Value_header::Kind;
    case int32:
        return std::int32_t(header.number);
    case int64:
        return header.number;
    case real:
        return std::bit_cast<double>(header.number);
    case text:
        bytes += header.number;
        return std::string_view(bytes - header.number, std::size_t(header.number));
    case text_date:
        // Moves on before parsing, so the next value is found even if this date cannot be read,
        // which then gives null.
        bytes += header.number;
        if (const auto time =
                Core_gdb::find_geopackage_time({bytes - header.number, std::size_t(header.number)}))
            return time->to_unix_milliseconds();
        break;
    case null:
        break;
    }
    return Vorl_runtimecore::Values::Variant::Null{};
}

// What `from_runtime_variant` makes of `take_value`.
QVariant take_variant(const char*& bytes) {
    // A second pointer looks at the header first, since `take_value` has to start at the header
    // again. Only plain text is handled here, which saves the way through a `Variant`.
    const char* next = bytes;
    const Value_header header = take_header(next);
    if (header.kind != Value_header::Kind::text)
        return from_runtime_variant(take_value(bytes));
    bytes = next + header.number;
    return QString::fromUtf8(next, int(header.number));
}

// In any letter case. Most names differ in length or in their first letter.
bool is_same_name(const QString& a, const QString& b) {
    if (a.size() != b.size())
        return false;
    if (a.isEmpty())
        return true;
    const ushort first = a[0].unicode(), other = b[0].unicode();
    // Decides only for two ASCII characters, whose cases differ in the bit 0x20. For 'a' and 'B',
    // 0x61 ^ 0x42 is 0x23, which leaves 0x03, so they differ. For 'a' and 'A' nothing is left, and
    // the full comparison decides.
    const bool differs = (first | other) < 0x80 && ((first ^ other) & ~0x20) != 0;
    return !differs && a.compare(b, Qt::CaseInsensitive) == 0;
}

} // namespace

// Moves to a new block of exactly this capacity, which must not be below `size_`. Pointers into
// the old block become invalid.
void Row_bytes::reserve(std::size_t capacity) {
    auto larger = std::make_unique_for_overwrite<char[]>(capacity);
    std::copy_n(bytes_.get(), size_, larger.get());
    bytes_ = std::move(larger);
    capacity_ = capacity;
}

// Has to pass over all values before the wanted one, as their lengths vary. No result means that
// there is no such column, while a column that holds null gives a null QVariant.
std::optional<QVariant> Unread_row::find_value(const QString& name) const {
    const char* next = bytes_.data();
    for (const QString& known : layout_->shown_names) {
        if (is_same_name(known, name))
            return take_variant(next);
        skip_value(next);
    }
    return std::nullopt;
}

Feature::Core Unread_row::attributes() const {
    Vorl_runtimecore::Values::Attribute_list attributes;
    attributes.reserve(layout_->names.size());
    const char* next = bytes_.data();
    for (const std::string& name : layout_->names)
        attributes.emplace_back(name, take_value(next));
    auto graphic = Core_renderer::Graphic_2D::create();
    graphic->set_attributes(Vorl_runtimecore::Values::to_attribute_map(std::move(attributes)));
    return graphic;
}

std::shared_ptr<Core_geometry::Geometry> Unread_row::shape() const {
    const auto bytes = std::as_bytes(std::span(bytes_).subspan(shape_start_));
    try {
        return layout_->shapes.read(bytes);
    } catch (const Vorl_runtimecore::Common::Exception&) {
        // The layout does not keep the source alive. While it lives, it is told of the damage;
        // after that the failure is logged, with `throw;` passing the exception at hand into
        // `logging_failure`.
        if (const auto source = layout_->source.lock())
            source->report_damaged_shape();
        else
            logging_failure("Cannot read a shape", [] { throw; });
        return nullptr;
    }
}

std::shared_ptr<Core_geometry::Geometry> Unread_row::take_shape() {
    // Has to be read before the bytes are cut off; afterwards the row has only its values. The
    // memory is given back only where that pays: with 300 bytes of values, from a capacity above
    // 800.
    auto shape = this->shape();
    bytes_.resize(shape_start_);
    if (bytes_.capacity() > 2 * bytes_.size() + 200)
        bytes_.shrink_to_fit();
    return shape;
}

Table_row Unread_row::read() const {
    Feature::Core graphic = attributes();
    graphic->set_geometry(shape());
    return {id_, std::move(graphic)};
}

Unread_row Read_rows::take(std::size_t place) const {
    // Each entry of `ends_` holds the end of a row's values and the end of its shape, and a row
    // starts where the one before ended. With (40, 100) and (130, 200), row 1 has the bytes from
    // 100 to 200, and its shape starts at 30 within them.
    const std::size_t start = place == 0 ? 0 : ends_[place - 1].second;
    const auto [middle, end] = ends_[place];
    return {layout_, ids_[place], bytes_.text().substr(start, end - start), middle - start};
}

Row_reader::Row_reader(Data_source_ptr source, const QList<Field>& described)
    : source_(std::move(source)) {
    // A column is kept if a described field has its name or its alias, in any letter case. The
    // geometry is left out, since `scan` stores the shape apart from the values.
    std::set<std::string, Core_gdb::iless> names;
    for (const Field& field : described)
        names.insert({field.name().toStdString(), field.alias().toStdString()});
    const auto table = source_->describe();
    for (const Core_gdb::Field_definition& field : table->get_fields()) {
        if (field.get_type() != Core_gdb::Value_type::geometry &&
            field.get_name() != "ZQ_ANNO_CAD_DATA" && names.contains(field.get_name()))
            columns_.push_back(
                {field.get_name(), QString::fromStdString(field.get_name()), field.get_type()});
    }
    std::ranges::sort(columns_, {}, &Column::name);
}

// Works on a copy, so the table's own reader keeps all columns. The names have to match in letter
// case. The id and the shape are read in any case, as `scan` selects them itself.
Row_reader Row_reader::restricted_to(const QList<Field>& fields) const {
    Row_reader reader = *this;
    if (fields.isEmpty())
        return reader;
    std::erase_if(reader.columns_, [&](const Column& column) {
        return std::ranges::find(fields, column.shown_name, &Field::name) == fields.end();
    });
    return reader;
}

std::vector<Table_row> Row_reader::read(std::span<const std::int64_t> ids) const {
    return read_all(scan(ids));
}

std::vector<Table_row> Row_reader::read(const Core_gdb::Query_filter& filter) const {
    return read_all(scan(source_->query(filter)));
}

Read_rows Row_reader::scan(std::span<const std::int64_t> ids) const {
    // The id is always selected, and only once, since `Read_rows` needs it even if no column asks
    // for it.
    const std::string id = Core_cache::quote_identifier(source_->get_oid_field_name());
    std::string list = id;
    for (const Column& column : columns_) {
        if (column.name != source_->get_oid_field_name())
            list += ',' + Core_cache::quote_identifier(column.name);
    }
    if (const std::string& shape = source_->get_geometry_field_name(); !shape.empty())
        list += ',' + Core_cache::quote_identifier(shape);
    // SQLite scans a range much faster than it looks up each id of a list.
    if (!are_consecutive(ids))
        return scan(source_->query({list, source_->get_row_id_where_clause(ids)}), ids.size());
    // Both ends are included: 4, 5, 6 becomes "between 4 and 6". Ids that the table lacks give no
    // row, so there may be fewer rows than ids, and a place in the result need not be the place in
    // `ids`.
    Core_renderer::Source_cursor range = source_->query({list, id + " between ? and ?"});
    range->bind_all(ids.front(), ids.back());
    return scan(std::move(range), ids.size());
}

Read_rows Row_reader::scan(Core_renderer::Source_cursor cursor, std::size_t expected_rows) const {
    const std::vector<Core_gdb::Field_definition> selected = cursor->describe();
    // Gives the column's place in this selection, or nothing if it was not selected, as happens
    // when a query asks for a few fields.
    const auto find = [&](const std::string& name) -> std::optional<int> {
        const auto found = std::ranges::find_if(selected, Core_gdb::name_equals(name));
        if (found == selected.end())
            return std::nullopt;
        return int(found - selected.begin());
    };
    const auto id = find(source_->get_oid_field_name());
    const auto shape = find(source_->get_geometry_field_name());
    std::vector<std::string> names;
    std::vector<QString> shown_names;
    std::vector<std::pair<Core_gdb::Value_type, int>> values;
    for (const Column& column : columns_) {
        // Names and values are added together, which keeps the layout in the order of the bytes.
        if (const auto place = find(column.name)) {
            values.emplace_back(column.type, *place);
            names.push_back(column.name);
            shown_names.push_back(column.shown_name);
        }
    }
    const bool is_geopackage = cursor->get_database_type() == Core_gdb::Database_type::geopackage;
    Read_rows rows;
    rows.ids_.reserve(expected_rows);
    rows.ends_.reserve(expected_rows);
    // `expected_rows` only sizes the buffers and may be wrong; `grow` makes room for the rest.
    rows.bytes_.reserve(100 * expected_rows);
    std::vector<Stored_value> stored(selected.size(), Stored_value(nullptr));
    while (cursor.next()) {
        for (std::size_t i = 0; i < stored.size(); ++i)
            stored[i] = cursor[int(i)].get_value();
        for (const auto& [type, place] : values)
            append_value(rows.bytes_, type, is_geopackage, cursor[place], stored[place]);
        // Taken between the values and the shape. Without a shape, both ends of the row are equal.
        const std::size_t shape_start = rows.bytes_.size();
        if (shape) {
            const auto bytes = stored[*shape].blob();
            const auto* const first = reinterpret_cast<const char*>(bytes.data());
            std::copy_n(first, bytes.size(), rows.bytes_.grow(bytes.size()));
        }
        rows.ends_.emplace_back(shape_start, rows.bytes_.size());
        // A selection without the object id, as for distinct values, marks its rows with -1, the
        // id for which `GeodatabaseFeatureTable::feature` gives null.
        rows.ids_.push_back(id ? stored[*id].integer() : -1);
    }
    rows.layout_ = std::make_shared<const Row_layout>(std::move(names), std::move(shown_names),
                                                      cursor->get_shape_reader(), source_);
    return rows;
}

} // namespace VorlRuntimeQt

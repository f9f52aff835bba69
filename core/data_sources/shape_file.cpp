/*
 * Joins the files of a shapefile into one table, in which record n of the geometry file and row n
 * of the attribute file make one row. open() must succeed before the rest gives data: it checks
 * the files against each other, then settles the attribute names that descriptions and rows share.
 * Columns are known by position, and attributes start at 2. Searches turn bounds or envelopes into
 * ascending lists of record numbers, for the caller to read one by one. Exporting copies the rows
 * into a new database by way of the same description and row reading.
 */
#include "core/data_sources/shape_file.h"

#include "core/geodatabase/base/change_tracking_names.h"
#include "core/geodatabase/database/database.h"
#include "core/geometry/formats/operator_vorl_shape.h"

#include <cfloat>
#include <filesystem>
#include <numeric>

namespace Vorl_runtimecore::Data_sources::Shape_file {

namespace {

using Geodatabase::Row_value;
using Geodatabase::Value_type;
using Shape = Geometry::Geometry;

constexpr char id_column_name[] = "FID";
constexpr char shape_column_name[] = "shape";
constexpr int first_attribute_column = 2;

// A Shape_kind lists the numbers that one type of geometry has in a file's header.
struct Shape_kind {
    Geometry::Geometry_type type;
    std::int32_t plain, with_z, with_m, with_z_and_m;
};

constexpr Shape_kind shape_kinds[] = {{Shape::GEOMETRY_POINT, 1, 9, 21, 11},
                                      {Shape::GEOMETRY_POLYLINE, 3, 10, 23, 13},
                                      {Shape::GEOMETRY_POLYGON, 5, 19, 25, 15},
                                      {Shape::GEOMETRY_MULTI_POINT, 8, 20, 28, 18}};

// The characters are compared as unsigned, since the bytes of UTF-8 letters can be negative as
// plain char and would then count as control characters.
bool is_usable_field_name(const std::string& name) {
    return !name.empty() && name != "*" && !Geodatabase::is_quoted_name(name) &&
           Geodatabase::is_valid_name(name) && !Geodatabase::is_reserved_field_name(name) &&
           std::ranges::none_of(name, [](unsigned char c) { return c < ' '; });
}

std::optional<double> as_number(const Row_value& value) {
    switch (value.get_type()) {
    case Value_type::int16:
    case Value_type::int32:
    case Value_type::int64:
        return double(value.get_integer());
    case Value_type::float64:
        return value.as<double>();
    default:
        return std::nullopt;
    }
}

std::vector<std::int32_t> numbers_from_to(std::int32_t first, std::int32_t last) {
    std::vector<std::int32_t> numbers(std::max(last - first + 1, 0));
    std::iota(numbers.begin(), numbers.end(), first);
    return numbers;
}

void sort_distinct(std::vector<std::int32_t>& numbers) {
    std::ranges::sort(numbers);
    numbers.erase(std::unique(numbers.begin(), numbers.end()), numbers.end());
}

} // namespace

// Members are filled only after the checks, so a failed call leaves the object closed, even if
// another file was open before.
bool Shape_file::open(const std::string& path) {
    if (is_open() && path == path_)
        return true;
    const std::string wanted = path; // which may be `path_` itself
    close();
    auto geometries = V_file::open(wanted, "shx");
    if (!geometries)
        return false;
    auto table = D_base_file::open(find_sibling(wanted, "dbf").value_or(""));
    // Rows are joined by number alone, so files of unequal length cannot be paired.
    if (!table || table->number_of_records() != geometries->number_of_records())
        return false;
    // An index that cannot be opened would hide every feature; a scan finds them.
    if (const auto index = find_sibling(wanted, "sbn");
        index && !bin_index_.emplace(*index).is_open())
        bin_index_.reset();

    path_ = wanted;
    geometry_file_ = std::move(geometries);
    attribute_file_ = std::move(table);
    name_attributes_();
    return true;
}

void Shape_file::close() {
    *this = {};
}

// Works in two passes, so that a made-up name never takes one that a later field already has. With
// usable names AREA, AREA and AREA_1, the first and third stay; the second tries AREA_1, finds it
// taken and becomes AREA_2.
void Shape_file::name_attributes_() {
    attributes_ = attribute_file_->get_field_headers();
    // Fields of unknown type move behind the others, which keep their order. The first
    // attribute_columns_ entries are thus the columns, and they have the prior claim to a name.
    const auto unread = std::ranges::stable_partition(
        attributes_, [](const auto& field) { return field.type != Value_type::null; });
    attribute_columns_ = attributes_.size() - unread.size();

    std::set<std::string, Geodatabase::iless> taken{id_column_name, shape_column_name};
    std::vector<D_base_file::Field_header*> to_rename;
    for (auto& field : attributes_) {
        if (!is_usable_field_name(field.name) || !taken.insert(field.name).second)
            to_rename.push_back(&field);
    }
    std::map<std::string, int, Geodatabase::iless> last_numbers;
    for (auto* field : to_rename) {
        const std::string stem =
            is_usable_field_name(field->name) && is_usable_field_name(field->name + '_')
                ? field->name + '_'
                : "field_";
        do {
            field->name = stem + std::to_string(++last_numbers[stem]);
        } while (!taken.insert(field->name).second);
    }
}

// The -1 of a closed file becomes an empty range in the searches, as the last number is then below
// 0.
std::int32_t Shape_file::get_row_count() const {
    return is_open() ? geometry_file_->number_of_records() : -1;
}

std::shared_ptr<Geometry::Envelope> Shape_file::get_extent() const {
    if (!is_open())
        return std::make_shared<Geometry::Envelope>();
    const auto bound = [&](std::size_t i) {
        // The header holds the least x, least y, greatest x and greatest y as doubles from byte
        // 36, so bound(2) reads byte 52.
        return little_endian<double>(geometry_file_->get_header(), 36 + i * sizeof(double));
    };
    return std::make_shared<Geometry::Envelope>(bound(0), bound(1), bound(2), bound(3));
}

std::string Shape_file::get_projection() const {
    return is_open() ? read_sibling_text(path_, "prj") : "";
}

Geodatabase::Field_definition Shape_file::describe_shape_() const {
    using Geometry::Spatial_reference;
    const std::string text = get_projection();
    // Text whose reference has no positive code is passed on whole below, so a projection without
    // a number of its own is not lost.
    const int code =
        text.empty() ? Spatial_reference::WGS_1984 : Spatial_reference::create(text)->get_ID();
    Geodatabase::Field_definition field(
        shape_column_name, Shape::GEOMETRY_UNKNOWN,
        code > 0 ? Geodatabase::Spatial_ref::create(Spatial_reference::Code(code))
                 : Geodatabase::Spatial_ref::create(text));

    // A number of 13 gives a polyline with z and m; a number in no row of the table leaves the
    // type unknown.
    const auto number = little_endian<std::int32_t>(geometry_file_->get_header(), 32);
    for (const Shape_kind& kind : shape_kinds) {
        const bool has_z = number == kind.with_z || number == kind.with_z_and_m;
        const bool has_m = number == kind.with_m || number == kind.with_z_and_m;
        if (has_z || has_m || number == kind.plain) {
            field.set_shape_type(kind.type);
            field.set_has_z(has_z);
            field.set_has_m(has_m);
        }
    }
    return field;
}

Geodatabase::Table_definition Shape_file::describe() const {
    using Geodatabase::Nullable;
    using Index_type = Geodatabase::Index_definition::Index_type;
    Geodatabase::Table_definition table;
    if (!is_open())
        return table;
    table.set_name(std::filesystem::path(path_).stem());
    table.add_field({id_column_name, Value_type::object_id});
    table.add_field(describe_shape_());
    for (const auto& field : std::span(attributes_).first(attribute_columns_))
        table.add_field(
            {field.name, field.type,
             field.type == Value_type::date ? Nullable::nullable : Nullable::not_nullable});
    table.set_extent_(*get_extent());
    table.add_index({"ObjectID", Index_type::primary_key, id_column_name});
    if (has_spatial_index())
        table.add_index({"", Index_type::spatial, shape_column_name});
    return table;
}

// The order must agree with get_value(), as a position in this list is the number by which the
// column is later read.
std::vector<std::pair<std::string, Value_type>> Shape_file::get_columns() const {
    if (!is_open())
        return {};
    std::vector<std::pair<std::string, Value_type>> columns{
        {id_column_name, Value_type::object_id}, {shape_column_name, Value_type::geometry}};
    for (const auto& field : std::span(attributes_).first(attribute_columns_))
        columns.emplace_back(field.name, field.type);
    return columns;
}

std::shared_ptr<Geometry::Geometry> Shape_file::get_geometry(std::int32_t record) {
    if (!is_open())
        return nullptr;
    const Bytes content = geometry_file_->get_record(record);
    Geometry::Byte_buffer buffer(std::ssize(content),
                                 reinterpret_cast<char*>(const_cast<std::byte*>(content.data())));
    // The byte order belongs to the file and must be set before the import reads the first number.
    if (geometry_file_->is_big_endian())
        buffer.set_byte_order(Geometry::Byte_buffer::Byte_order::big_endian);
    return Geometry::Operator_import_from_vorl_shape::local()->execute(
        Geometry::shape_import_buffer_order, Shape::GEOMETRY_UNKNOWN, buffer, nullptr);
}

// The bytes of a little-endian file are handed out as they stand. Others are imported and exported
// again, and the result is kept in converted_shape_, because the returned view owns nothing.
Bytes Shape_file::get_shape_buffer(std::int32_t record) {
    if (!is_open())
        return {};
    if (!geometry_file_->is_big_endian())
        return geometry_file_->get_record(record);
    const auto buffer = Geometry::Operator_export_to_vorl_shape::local()->execute(
        0, get_geometry(record).get(), nullptr);
    converted_shape_.assign(buffer->bytes().begin(), buffer->bytes().end());
    return converted_shape_;
}

Row_value Shape_file::get_value(std::int32_t record, int column) {
    if (!is_open())
        return {};
    if (column == int(Index::record_number))
        return record;
    // Column 4 is attributes_[2]; at() throws for a number beyond the last attribute.
    if (column != int(Index::spatial))
        return attribute_file_->get_field_value(record,
                                                attributes_.at(column - first_attribute_column));
    const Bytes shape = get_shape_buffer(record);
    const auto* const first = reinterpret_cast<const std::uint8_t*>(shape.data());
    return Geodatabase::Blob(first, first + shape.size());
}

std::vector<Row_value> Shape_file::get_field_values_vector(std::int32_t record) {
    std::vector<Row_value> values(is_open() ? first_attribute_column + attribute_columns_ : 0);
    for (std::size_t column = 0; column < values.size(); ++column)
        values[column] = get_value(record, int(column));
    return values;
}

// Unlike get_field_values_vector(), this goes through the attributes of unknown type too. It
// relies on the names being distinct, or one value would replace another.
Geodatabase::Row_values Shape_file::get_field_values(std::int32_t record) {
    if (!is_open())
        return {};
    Geodatabase::Row_values values{{"Shape", get_geometry(record)}};
    for (const auto& field : attributes_)
        values[field.name] = attribute_file_->get_field_value(record, field);
    return values;
}

// With 1000 records, one number costs 2, a range of numbers 2000, and a spatial search 2000 plus
// the cost of the index. DBL_MAX keeps a spatial search without an index from looking cheaper than
// another plan.
double Shape_file::estimate_index_cost(Index index, bool equality) const {
    const double scan = 2.0 * get_row_count();
    if (index == Index::record_number)
        return equality ? 2 : scan;
    return index == Index::spatial && bin_index_ ? bin_index_->estimate_cost() + scan : DBL_MAX;
}

// Kept after the first call, because working it out reads the .prj file. An empty envelope is an
// answer too, which is why the member is optional.
const Geometry::Envelope_2D& Shape_file::get_repeating_world_() {
    if (!repeating_world_) {
        const Geodatabase::Field_definition shape = describe_shape_();
        const auto reference =
            shape.get_spatial_ref() ? shape.get_spatial_ref()->get_spatial_ref() : nullptr;
        repeating_world_ = reference && reference->is_pannable() ? reference->get_pannable_extent()
                                                                 : Geometry::Envelope_2D();
    }
    return *repeating_world_;
}

// Half the world is the limit: in one 360 units wide, shapes above 180 count as wide.
double Shape_file::get_widest_plain_shape() {
    const Geometry::Envelope_2D& world = get_repeating_world_();
    return world.is_empty() ? std::numeric_limits<double>::infinity() : world.get_width() / 2;
}

std::vector<std::int32_t> Shape_file::search_index(Index index, const Constraints& constraints) {
    return index == Index::spatial ? search_envelopes_(constraints) : search_numbers_(constraints);
}

// Works in double, so that huge values need no special case: only numbers within the range of
// records are turned into 32-bit integers. Fractions round inwards: greater than 2.5 starts at 3,
// greater than 3 at 4, and both less than 6.5 and less than 7 end at 6.
std::vector<std::int32_t> Shape_file::search_numbers_(const Constraints& constraints) const {
    double first = 0;
    double last = get_row_count() - 1;
    std::vector<double> equal_to;
    for (const auto& [value, constraint] : constraints) {
        const std::optional<double> number = as_number(value);
        if (!number)
            continue;
        if (constraint == Constraint::equal)
            equal_to.push_back(*number);
        else if (constraint == Constraint::greater)
            first = std::max(first, std::floor(*number) + 1);
        else if (constraint == Constraint::greater_or_equal)
            first = std::max(first, std::ceil(*number));
        else if (constraint == Constraint::less)
            last = std::min(last, std::ceil(*number) - 1);
        else if (constraint == Constraint::less_or_equal)
            last = std::min(last, std::floor(*number));
    }
    if (first > last)
        return {};
    if (equal_to.empty())
        return numbers_from_to(std::int32_t(first), std::int32_t(last));

    std::vector<std::int32_t> records;
    // Several values to equal are alternatives here; 2.5 is no record number and is passed over.
    for (const double number : equal_to) {
        if (number >= first && number <= last && number == std::floor(number))
            records.push_back(std::int32_t(number));
    }
    sort_distinct(records);
    return records;
}

// The result is the union over all envelopes. If one of them needs the full list, that is returned
// at once, whatever was gathered before.
std::vector<std::int32_t> Shape_file::search_envelopes_(const Constraints& constraints) {
    std::vector<std::int32_t> records;
    for (const auto& [value, constraint] : constraints) {
        const auto envelope = value.get_geometry();
        if (!envelope)
            continue;
        // The index does not count records without a shape, so its "all" would end too early.
        const Geometry::Envelope_2D box = envelope->get_envelope_2D();
        if (!bin_index_ || bin_index_->is_covered_by(box))
            return numbers_from_to(0, get_row_count() - 1);
        const auto add = [&](const Geometry::Envelope_2D& area) {
            // The index counts from 1, so its id 1 is record 0. Ids outside the file are dropped,
            // since no record stands behind them.
            for (const std::int32_t id : bin_index_->search(area)) {
                if (id >= 1 && id <= get_row_count())
                    records.push_back(id - 1);
            }
        };
        add(box);
        // Wide shapes may lie where their boxes do not reach. All those boxes cross the middle.
        if (const Geometry::Envelope_2D& world = get_repeating_world_(); !world.is_empty())
            add({world.get_center().x, box.ymin, world.get_center().x, box.ymax});
    }
    // One shape may be found by several areas, and callers rely on ascending order without
    // repeats.
    sort_distinct(records);
    return records;
}

// Deleted records are passed over, because reading their shape throws. The commit follows the last
// row and must come before the database is closed.
bool Shape_file::export_to_database(const std::string& path) {
    using Geodatabase::Database;
    if (!is_open())
        return false;
    Geodatabase::Table_definition definition = describe();
    const auto database =
        Database::create_database(path, Geodatabase::Create_option::replace_existing);
    const auto transaction = database->start_transaction();
    const auto table = database->create(definition);
    for (std::int32_t record = 0; record < get_row_count(); ++record) {
        if (is_deleted(record))
            continue;
        Geodatabase::Row_values values = get_field_values(record);
        // This also removes the attributes of unknown type, whose values are null and which are no
        // columns of the new table.
        std::erase_if(values, [](const auto& field) { return field.second.is_null(); });
        table->insert(values);
    }
    transaction->commit();
    Database::close(database);
    return true;
}

} // namespace Vorl_runtimecore::Data_sources::Shape_file

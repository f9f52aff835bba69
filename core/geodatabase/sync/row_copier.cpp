/*
 * Copies the fields that two tables share, row after row, through one prepared insert or update
 * that takes its rows from a values list. The constructor fixes the columns, their order and the
 * number of rows per statement. After that, copy_row binds the cursor's present row into the next
 * free slot and executes the statement once the slots are full. The caller ends with finish, which
 * writes a partly filled batch and then hands the gathered extent to the table.
 */
#include "core/geodatabase/sync/row_copier.h"

#include "core/common/string_utils.h"
#include "core/geodatabase/base/change_tracking_names.h"
#include "core/geodatabase/sync/change_history.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

constexpr int max_batch_rows = 200;
// SQLite limits the parameters of one statement, so wide tables get fewer rows per batch: with 10
// parameters a row the 200 rows fit, with 200 parameters a row only 100 do.
constexpr int max_batch_parameters = 20'000;

std::string comma_list(int count, const auto& item) {
    std::string list;
    for (int i = 0; i < count; ++i)
        list.append(i ? "," : "").append(item(i));
    return list;
}

// The last of the quoted names is the object id. A row whose id is not bound is left out.
std::string batch_sql(const std::string& table, const std::vector<std::string>& names, int rows,
                      Row_copier::Mode mode) {
    const int count = int(names.size());
    const std::string row = '(' + comma_list(count, [](int) { return "?"; }) + ')';
    const std::string batch =
        " from (values " + comma_list(rows, [&](int) { return row; }) + ") \"gdb$batch\" where ";
    // SQLite names the columns of a values list column1, column2 and so on, whereas the names here
    // are counted from 0.
    const auto value = [](int i) { return "\"gdb$batch\".column" + std::to_string(i + 1); };
    if (mode == Row_copier::Mode::insert)
        return "insert into " + table + " (" + comma_list(count, [&](int i) { return names[i]; }) +
               ") select *" + batch + value(count - 1) + " is not null";
    // An update needs no test for null, because an equality with null is never true and an empty
    // slot matches no row. The id is compared but not set, hence count - 1.
    return "update " + table + " set " +
           comma_list(count - 1, [&](int i) { return names[i] + " = " + value(i); }) + batch +
           table + '.' + names.back() + " = " + value(count - 1);
}

// SQLite would make it 0, which only serves where the row would be refused without a number.
bool is_text_without_number(const Bound_row_value& value) {
    const Sqlite_rs::Value stored = value.get_value();
    double number = 0;
    return stored.is_text() && Common::String_utils::str_to_double(stored.text(), number) == 0;
}

} // namespace

Row_copier::Row_copier(Table& target, const Cursor& source, Mode mode, Pace pace,
                       const std::optional<Names>& chosen)
    : target_(target), command_(target.create_command_()) {
    const Table_definition& definition = target.describe();
    const std::vector<Field_definition> offered = source.describe();
    std::vector<std::string> names;
    for (const Field_definition& field : definition.get_fields()) {
        // The object id is skipped here because it goes last, as the key.
        if (field.get_type() == Value_type::object_id || field.get_type() == Value_type::raster ||
            !field_exists(offered, field.get_name()) ||
            (chosen && !chosen->contains(field.get_name())))
            continue;
        names.push_back(quote_name(field.get_name()));
        // Grows in step with the names, so that the order of the columns is that of the
        // parameters.
        columns_.push_back({source[field.get_name()], field.get_type(), field.get_nullable()});
    }
    const bool writes_version = mode == Mode::update_version;
    names.push_back(writes_version ? Change_tracking::GDB_ARCHIVE_OID
                                   : quote_name(definition.get_field_name(Value_type::object_id)));

    // A batch keeps the values of all its rows bound until it is executed. With files that could
    // be a great deal of memory, so a table with a blob field is written row by row at either
    // pace.
    const bool may_be_large = definition.find_field(Value_type::blob);
    if (pace == Pace::in_batches && !may_be_large)
        batch_size_ = std::clamp(max_batch_parameters / int(names.size()), 1, max_batch_rows);
    command_->set_sql(
        batch_sql(writes_version ? quote_name(definition.get_name()) : target.get_source_name_(),
                  names, batch_size_, mode));
    command_->prepare(Database_command::Type::other);
}

void Row_copier::copy_row(std::int64_t object_id) {
    // With 3 columns a row takes 4 parameters, so when 2 rows are waiting the next one gets 9 to
    // 12.
    int index = waiting_rows_ * int(columns_.size() + 1);
    for (const Column& column : columns_)
        copy_field_value_(column, ++index);
    command_->bind(++index, object_id);
    if (++waiting_rows_ == batch_size_)
        write_batch_();
}

void Row_copier::finish() {
    if (waiting_rows_ > 0)
        write_batch_();
    target_.include_in_extent_(extent_);
}

void Row_copier::write_batch_() {
    waiting_rows_ = 0;
    command_->execute();
    // Makes all parameters null again. A last batch that is not full would otherwise write rows of
    // the previous one a second time, while slots with a null id are passed over.
    command_->clear_bindings();
}

void Row_copier::copy_field_value_(const Column& column, int index) {
    const Bound_row_value& value = column.value;
    if (value.is_null())
        return command_->bind_null(index);
    const bool is_number = column.type == Value_type::int16 || column.type == Value_type::int32 ||
                           column.type == Value_type::int64 || column.type == Value_type::float32 ||
                           column.type == Value_type::float64;
    // Such text becomes null where the field allows it. Otherwise it goes on to the conversion
    // below.
    if (is_number && column.may_be_null && is_text_without_number(value))
        return command_->bind_null(index);
    switch (column.type) {
    case Value_type::int16:
    case Value_type::int32:
    case Value_type::int64:
        return command_->bind(index, value.as<std::int64_t>());
    case Value_type::float32:
        return command_->bind(index, double(value.as<float>()));
    case Value_type::float64:
        return command_->bind(index, value.as<double>());
    case Value_type::guid:
    case Value_type::global_id:
        return command_->bind(index, value.as<Guid>());
    case Value_type::date:
        return command_->bind(index, value.as<Common::Date_time>(), true);
    case Value_type::string:
    case Value_type::xml:
        return command_->bind(index, std::string_view(value.as<std::string>()));
    case Value_type::blob:
        return command_->bind(index, value.as<Blob>());
    case Value_type::geometry: // was simplified when it was first stored
        return extent_.merge(command_->bind_geometry(index, value.get_geometry(), true));
    default:
        return bind_value(*command_, index, Row_value(value));
    }
}

} // namespace Vorl_runtimecore::Geodatabase

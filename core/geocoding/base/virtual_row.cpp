/*
 * Answers requests for field texts, scores and a row geometry by passing them to field and
 * geometry objects, which ask their host for a record's column, a property or the current input.
 * The row is itself that host, so replacing its record or properties is enough for the next
 * request to see the new data. Fields and the geometry method receive the row as host when they
 * are attached. A clone copies the old host pointer along with the rest, so its new owner has to
 * set the host before computing with it.
 */
#include "core/geocoding/base/virtual_row.h"

#include <stdexcept>

namespace Vorl_runtimecore::Geocoding {

Data_field::Data_field(std::string name, const Virtual_value_method* method)
    : name_(std::move(name)) {
    if (method)
        method_.emplace(*method);
}

bool Data_field::score(std::wstring_view text, Variant value, double& out) {
    if (!method_)
        return false;
    // The input must be in place first, because the method's parameters read it from the host
    // while the method runs. It stays the host's input afterwards, until something sets another.
    required_host_().do_set_input_value(text, std::move(value));
    Variant result;
    if (!method_->get_value(result))
        return false;
    out = result.to_double();
    return true;
}

void Data_field::set_host(Virtual_value_host* host) {
    Virtual_value_host_client::set_host(host);
    // The method is a client of its own. Without this step it would compute against the host it
    // was copied with, or throw for having none.
    if (method_)
        method_->set_host(host);
}

bool Real_field::get_text(std::wstring& out) {
    return required_host_().get_db_value(column_, out);
}

std::unique_ptr<Data_field> Real_field::clone() const {
    return std::make_unique<Real_field>(*this);
}

bool Virtual_field::get_text(std::wstring& out) {
    out.clear();
    Variant value;
    // A missing property, or a field without a name, gives an empty text and still counts as
    // success, whereas a Real_field returns false when the host has no value for its column.
    if (!get_name().empty() && required_host_().get_component(get_name(), value))
        out = value.to_wstring();
    return true;
}

std::unique_ptr<Data_field> Virtual_field::clone() const {
    return std::make_unique<Virtual_field>(*this);
}

bool Get_db_geometry_method::get_geometry(std::shared_ptr<Geometry::Geometry>& out) {
    return required_host_().get_db_geometry(out);
}

std::unique_ptr<Get_geometry_method> Get_db_geometry_method::clone() const {
    return std::make_unique<Get_db_geometry_method>(*this);
}

void Get_virtual_geometry_method::set_host(Virtual_value_host* host) {
    Get_geometry_method::set_host(host);
    method_->set_host(host);
}

bool Get_virtual_geometry_method::get_geometry(std::shared_ptr<Geometry::Geometry>& out) {
    // Several rows may refer to the one value, which would otherwise compute for the newest.
    method_->set_host(get_host());
    Variant result;
    if (!method_->get_value(result))
        return false;
    out = result.geometry();
    return true;
}

std::unique_ptr<Get_geometry_method> Get_virtual_geometry_method::clone() const {
    return std::make_unique<Get_virtual_geometry_method>(*this);
}

void Virtual_row_impl::add_data_field(std::unique_ptr<Data_field> field) {
    // The field keeps a bare pointer to this row. That holds because a host cannot be copied and
    // the row owns the field.
    field->set_host(this);
    fields_.push_back(std::move(field));
}

void Virtual_row_impl::set_get_geometry_method(std::unique_ptr<Get_geometry_method> method) {
    geometry_method_ = std::move(method);
    if (geometry_method_)
        geometry_method_->set_host(this);
}

Data_field* Virtual_row_impl::get_data_field(std::size_t index) {
    if (index >= fields_.size())
        throw std::out_of_range("Field index is out of range");
    return fields_[index].get();
}

void Virtual_row_impl::set_data(std::shared_ptr<Database_record> record, Property_set* properties) {
    record_ = std::move(record);
    properties_ = properties;
}

void Virtual_row_impl::set_reverse_geometry(std::shared_ptr<Geometry::Geometry> geometry) {
    input_ = Variant(std::move(geometry));
}

bool Virtual_row_impl::get_value(std::size_t column, std::wstring& out) {
    // The column is a position among the row's fields, not a column of the underlying record, and
    // one beyond them throws instead of returning false.
    return get_data_field(column)->get_text(out);
}

bool Virtual_row_impl::get_geometry(std::shared_ptr<Geometry::Geometry>& out) {
    // Without a geometry method the row has no geometry, even if its record has one.
    return geometry_method_ && geometry_method_->get_geometry(out);
}

} // namespace Vorl_runtimecore::Geocoding

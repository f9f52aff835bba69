/*
 * Changes a table's schema in memory and keeps the parts that refer to each other in step.
 * Subtypes and editor tracking refer to fields by name, so delete_field and alter_field end in
 * follow_field_, which clears or renames those references. Codes pass through subtype_value_,
 * which needs the subtype field to be set, and a subtype must exist before it can be the default.
 * Callers' edits of fields, subtypes, tracking and attachments run if_not_editable_throw before
 * they change anything, while methods such as set_fields_and_indexes_ and alter_geometry_type_ do
 * not.
 */
#include "core/geodatabase/definitions/table_definition.h"

#include "core/common/ascii.h"
#include "core/geodatabase/base/change_tracking_names.h"
#include "core/geodatabase/base/exceptions.h"
#include "core/geodatabase/base/names.h"
#include "core/geodatabase/definitions/schema_checks.h"

#include <algorithm>

namespace Vorl_runtimecore::Geodatabase {

using Common::Ascii::equals_ignoring_case;

namespace {

// Whether two lists of fields or of indexes have the same members in any order.
template <class T>
bool sets_are_equal(const std::vector<T>& a, const std::vector<T>& b) {
    // The search only asks whether each member of `b` has an equal in `a`, so the sizes must match
    // too: {x, y, z} against {x, y} would otherwise pass.
    return a.size() == b.size() && std::ranges::all_of(b, [&](const T& wanted) {
               const auto found = std::ranges::find(a, wanted.get_name(), &T::get_name);
               return found != a.end() && *found == wanted;
           });
}

} // namespace

void Table_definition::set_name(const std::string& name) {
    if (is_reserved_table_name(name))
        throw Reserved_name_exception(name, this_library);
    construct_table_view_name(name); // throws when the table could have no editing view
    Item_definition::set_name(name);
    // The spatial index derives its name from this table, so this must follow
    // Item_definition::set_name. The checks above throw while the old name is still in place.
    for (Index_definition& index : indexes_) {
        if (index.is_spatial())
            index.auto_name(*this);
    }
}

void Table_definition::add_field(Field_definition field, Create_option option) {
    if_not_editable_throw(*this);
    if (is_reserved_field_name(field.get_name()))
        throw Reserved_name_exception(field.get_name(), this_library);
    // The clash decides between three outcomes: the existing field is deleted first, the new one
    // is dropped without an error, or it is simply appended. Deleting goes through delete_field,
    // so a subtype field cannot be replaced this way, and a tracking reference to the old field is
    // cleared.
    const Clash clash = clash_of_(field, option);
    if (clash == Clash::delete_existing)
        delete_field(field.get_name());
    if (clash != Clash::keep_existing)
        append_field_(std::move(field));
}

void Table_definition::delete_field(const std::string& name) {
    if_not_editable_throw(*this);
    // Without this field the subtype codes would have nowhere to live. Once subtypes are disabled
    // the field can go like others.
    if (get_subtypes_enabled() && name_equals(name)(subtype_field_))
        throw Cannot_delete_field_exception("", this_library);
    // The empty new name clears tracking entries that named the field, so tracking no longer
    // refers to a column that is gone.
    follow_field_(remove_field_(name), "");
}

void Table_definition::alter_field(const Field_definition& field) {
    if_not_editable_throw(*this);
    // Only a rename is checked, so a field that already bears a reserved name can still be altered
    // in other respects.
    if (field.is_renamed_() && is_reserved_field_name(field.get_name()))
        throw Reserved_name_exception(field.get_name(), this_library);
    // replace_field_ returns the old name when the field was renamed and an empty string
    // otherwise, in which case no reference needs to follow.
    if (const std::string previous_name = replace_field_(field); !previous_name.empty())
        follow_field_(previous_name, field.get_name());
}

void Table_definition::follow_field_(const std::string& name, const std::string& new_name) {
    const name_equals is_field(name);
    std::ranges::replace_if(tracking_fields_, is_field, new_name);
    if (is_field(subtype_field_))
        subtype_field_ = new_name;
}

void Table_definition::add_index(Index_definition index, Create_option option) {
    if (is_reserved_index_name(index.get_name()))
        throw Reserved_name_exception(index.get_name(), this_library);
    // A spatial index is named here whatever name it came with. This has to happen before
    // make_room_for_, so that clashes are judged by the final name.
    if (index.is_spatial() || index.get_name().empty())
        index.auto_name(*this);
    if (make_room_for_(index, option))
        indexes_.push_back(std::move(index));
}

void Table_definition::delete_index(const std::string& name) {
    // Nothing erased means that no index had the name, which is reported rather than ignored.
    if (std::erase_if(indexes_, name_equals(name)) == 0)
        throw Index_not_found_exception("", this_library);
}

std::string Table_definition::get_spatial_index_name() const {
    const auto index = std::ranges::find_if(indexes_, &Index_definition::is_spatial);
    return index == indexes_.end() ? "" : index->get_name();
}

void Table_definition::enable_subtypes(const std::string& field, std::int32_t code,
                                       const std::string& name) {
    // disable_subtypes clears `subtype_field_`, so a reference to it would be empty by the time
    // get_field looks it up.
    const std::string wanted = field; // which may be `subtype_field_` itself
    disable_subtypes();
    const Field_definition found = get_field(wanted);
    if (found.get_type() != Value_type::int16 && found.get_type() != Value_type::int32 &&
        found.get_type() != Value_type::int64)
        throw Subtype_must_be_interger_exception("", this_library);
    // The order matters: add_subtype checks the code against the type of `subtype_field_`, and
    // set_default_subtype accepts only a code that has been added.
    subtype_field_ = found.get_name();
    add_subtype(code, name);
    set_default_subtype(code);
}

void Table_definition::disable_subtypes() {
    if_not_editable_throw(*this);
    subtype_field_.clear();
    subtypes_.clear();
    default_subtype_ = 0;
    for (Field_definition& field : fields_)
        field.remove_subtypes();
}

Row_value Table_definition::subtype_value_(std::int32_t code) const {
    if (!get_subtypes_enabled())
        throw Subtypes_not_enabled_exception("", this_library);
    const Value_type type = get_field(subtype_field_).get_type();
    if (type != Value_type::int16)
        return type == Value_type::int64 ? Row_value(std::int64_t(code)) : Row_value(code);
    // An int16 field holds only codes that survive the narrowing. 40000 becomes -25536, differs
    // from the original and is refused, while 300 stays 300.
    if (code != std::int16_t(code))
        throw Value_out_of_range_exception("", this_library);
    return Row_value(std::int16_t(code));
}

void Table_definition::add_subtype(std::int32_t code, const std::string& name) {
    if_not_editable_throw(*this);
    // Called only for its exceptions: it rejects a table without subtypes and a code too large for
    // the field before the map is touched.
    subtype_value_(code);
    if (!subtypes_.emplace(code, name).second)
        throw Subtype_exists_exception("", this_library);
    const name_equals is_subtype_field(subtype_field_);
    for (Field_definition& field : fields_) {
        // The subtype field is left out because its default value is the default subtype's code,
        // set by set_default_subtype, and not something that varies by subtype.
        if (is_subtype_field(field))
            continue;
        if (!field.get_domain().empty())
            field.set_domain_for_subtype(code, field.get_domain());
        if (!field.get_default_value().is_null())
            field.set_default_value_for_subtype(code, field.get_default_value());
    }
}

void Table_definition::delete_subtype(std::int32_t code) {
    if_not_editable_throw(*this);
    if (code == default_subtype_)
        default_subtype_ = 0;
    subtypes_.erase(code);
    // A domain left behind for this code would make validate_subtypes throw, since the code is no
    // longer a subtype.
    for (Field_definition& field : fields_)
        field.remove_domain_from_subtype(code);
}

void Table_definition::set_default_subtype(std::int32_t code) {
    if_not_editable_throw(*this);
    if (!get_subtype_exists(code))
        throw Item_not_found_exception("", this_library);
    const Row_value value = subtype_value_(code);
    // The default is kept twice, as a code and as the subtype field's own default value, typed to
    // match that field. Both have to change together.
    edit_field_(subtype_field_)->set_default_value(value);
    default_subtype_ = code;
}

void Table_definition::validate_subtypes() const {
    for (const Field_definition& field : fields_) {
        for (const std::int32_t code : field.get_subtypes_for_domains()) {
            if (!get_subtype_exists(code))
                throw Subtype_invalid_exception("", this_library);
        }
    }
}

void Table_definition::enable_editor_tracking(const std::string& creator,
                                              const std::string& creation_time,
                                              const std::string& editor,
                                              const std::string& edit_time) {
    if_not_editable_throw(*this);
    const std::array names{creator, creation_time, editor, edit_time};
    for (std::size_t i = 0; i < names.size(); ++i) {
        if (names[i].empty())
            continue;
        // Odd positions are the two times and even ones the two users: 0 and 2 become strings, 1
        // and 3 dates.
        Field_definition field(names[i], i % 2 ? Value_type::date : Value_type::string);
        field.set_not_editable();
        add_field(std::move(field), Create_option::keep_existing);
    }
    // Recorded after the loop, so an add_field that throws leaves the previous tracking names in
    // force.
    tracking_fields_ = names;
}

void Table_definition::disable_editor_tracking() {
    if_not_editable_throw(*this);
    tracking_fields_ = {};
}

bool Table_definition::get_editor_tracking_enabled() const {
    // Tracking has no flag of its own: one named field is enough to count as enabled, and four
    // empty names mean it is off.
    return !std::ranges::all_of(tracking_fields_, &std::string::empty);
}

void Table_definition::enable_attachments() {
    if_not_editable_throw(*this);
    attachments_enabled_ = true;
}

void Table_definition::disable_attachments() {
    if_not_editable_throw(*this);
    attachments_enabled_ = false;
}

void Table_definition::set_attachment_table_info_(std::string base_table, std::string key) {
    attachment_base_table_ = std::move(base_table);
    attachment_base_key_ = std::move(key);
}

bool Table_definition::update_extent_(const Geometry::Envelope& envelope) {
    if (envelope.is_empty())
        return false;
    const auto holds = [&](Geometry::Semantics semantics) {
        if (!envelope.has_attribute(semantics))
            return true;
        // An empty range adds nothing and counts as held. A range with values is not held when the
        // extent lacks the attribute, so the first Z or M values force a merge.
        const Geometry::Envelope_1D range = envelope.query_interval(semantics, 0);
        if (range.is_empty() || !extent_.has_attribute(semantics))
            return range.is_empty();
        const Geometry::Envelope_1D held = extent_.query_interval(semantics, 0);
        return held.contains(range.vmin) && held.contains(range.vmax);
    };
    // Z and M are tested apart from the envelope's own containment. With Z held from 0 to 10, an
    // envelope inside the extent but with Z from 5 to 12 still makes it grow.
    if (extent_.contains(envelope) && holds(Geometry::Semantics::Z) &&
        holds(Geometry::Semantics::M))
        return false;
    extent_.merge(envelope);
    return true;
}

void Table_definition::alter_geometry_type_(Field_definition::Geometry_type type) {
    const auto shape =
        std::ranges::find(fields_, Value_type::geometry, &Field_definition::get_type);
    if (shape != fields_.end())
        shape->set_shape_type(type);
}

void Table_definition::set_fields_and_indexes_(std::vector<Field_definition> fields,
                                               std::vector<Index_definition> indexes) {
    // The exchange installs the new fields and loops over the old ones. A stored field that the
    // new list lacks is dropped, and a new field without a stored counterpart stays as it came.
    for (const Field_definition& stored : std::exchange(fields_, std::move(fields))) {
        if (Field_definition* field = edit_field_(stored.get_name()))
            field->merge_with_serialized_(stored);
    }
    adopt_indexes_(std::move(indexes));
}

bool Table_definition::operator==(const Table_definition& other) const {
    // These members must match exactly, whereas table, subtype field and tracking names below are
    // compared without regard to letter case.
    const auto exact = [](const Table_definition& t) {
        return std::tie(t.default_subtype_, t.attachments_enabled_, t.time_in_utc_, t.subtypes_,
                        t.editable_);
    };
    return exact(*this) == exact(other) && equals_ignoring_case(get_name(), other.get_name()) &&
           equal_dsid(get_dataset_id(), other.get_dataset_id()) &&
           sets_are_equal(fields_, other.fields_) && sets_are_equal(indexes_, other.indexes_) &&
           equals_ignoring_case(subtype_field_, other.subtype_field_) &&
           std::ranges::equal(tracking_fields_, other.tracking_fields_, equals_ignoring_case) &&
           get_change_tracked() == other.get_change_tracked() && has_same_field_filter_(other);
}

} // namespace Vorl_runtimecore::Geodatabase

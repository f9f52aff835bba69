/*
 * Gives each failure condition of the geodatabase a C++ type of its own, so that a caller can
 * catch one condition by name or the whole family through Geodatabase_exception. The types have no
 * bodies: each condition is an alias for one Common::Coded_exception, picked out by a number above
 * the family's 3000 and by a fixed text. The throwing code adds what is particular to the case, as
 * construct_table_view_name does when it passes the view's name along with this_library. Neither
 * number nor text is chosen at run time, so the type that is thrown settles both.
 */
#pragma once

#include "core/common/exception.h"

namespace Vorl_runtimecore::Geodatabase {

// The source of every exception thrown here: `throw Item_not_found_exception(name, this_library)`.
inline constexpr Common::Library this_library = Common::Library::geodatabase;

// The base of this library's own errors. SQLite's failures are Common::Sqlite_exception instead.
using Geodatabase_exception =
    Common::Coded_exception<Common::Exception, 3000, "Geodatabase exception">;

// Both arguments are part of the type, the text as much as the number. The two conditions of 3044
// are therefore separate types: a handler for Subtypes_not_enabled_exception does not take a
// Subtype_must_be_interger_exception, though a caller that compares only codes sees no difference.
// A new condition needs a pair that is not yet in the list, because a second alias with the same
// number and text would name the same type, and the first handler for either would take both.
// Changing a text also makes another type, so code that throws or catches it has to be compiled
// again.
template <std::int32_t Code, Common::Exception_label Label>
using Condition = Common::Coded_exception<Geodatabase_exception, Code, Label>;

// Applications see these codes and texts, so they stay as they are: 3044 serves two conditions.
using Value_out_of_range_exception =
    Condition<3001, "value falls outside a range of allowable values.">;
using Data_type_mismatch_exception = Condition<3002, "The data types are not compatible.">;
using Bad_xml_exception = Condition<3003, "Invalid XML.">;
using Database_already_exists_exception =
    Condition<3004,
              "Database create was called with fail_existing and found an existing database.">;
using Database_does_not_exist_exception = Condition<3005, "Database was not found at this path.">;
using Name_longer_than_128_characters_exception =
    Condition<3006, "Table, index and field names cannot be longer than 128 characters.">;
using Invalid_shape_type_exception =
    Condition<3007, "Shape type not supported in runtime geodatabase.">;
using Raster_not_supported_exception =
    Condition<3008, "Raster fields are not supported in the runtime geodatabase.">;
using Relationship_class_one_to_one_exception = Condition<
    3009,
    "Cannot create a second relationship for the same row in a one-to-one relationship class.">;
using Item_not_found_exception =
    Condition<3010, "Item not found in the database. (Table, domain, relationship class, etc.)">;
using Duplicate_code_exception =
    Condition<3011, "Value is already present in the coded value domain.">;
using Missing_code_exception = Condition<3012, "Value is not present in the coded value domain.">;
using Wrong_item_type_exception =
    Condition<3013, "The wrong item type was passed to a polymorphic function.">;
using Id_field_not_nullable_exception =
    Condition<3014, "OID and GlobalID fields cannot be nullable.">;
using Default_value_not_supported_exception =
    Condition<3015, "Default value not supported for this field type.">;
using Table_not_editable_exception = Condition<3016, "This table is not editable.">;
using Field_not_found_exception = Condition<3017, "The requested field was not found.">;
using Field_exists_exception = Condition<3018, "The field already exists.">;
using Cannot_alter_field_type_exception =
    Condition<3019, "Cannot alter the type of an existing field.">;
using Cannot_alter_field_width_exception =
    Condition<3020, "Cannot alter the width of an existing field.">;
using Cannot_alter_field_to_nullable_exception =
    Condition<3021, "Cannot make nullable field not-nullable.">;
using Cannot_alter_field_to_editable_exception =
    Condition<3022, "Cannot make not-editable field editable.">;
using Cannot_alter_field_to_deletable_exception =
    Condition<3023, "Cannot make not-deletable field deletable.">;
using Cannot_alter_geometry_properties_exception =
    Condition<3024, "Cannot change geometry properties.">;
using Unnamed_table_exception = Condition<3025, "The table must be named to generate index names.">;
using Invalid_type_for_domain_exception = Condition<3026, "The type is not support by the domain.">;
using Min_max_reversed_exception =
    Condition<3027, "The minimum of a range domain cannot be greater than the maximum.">;
using Field_not_supported_on_relationship_class_exception =
    Condition<3028, "Attributed relationship classes cannot have geometry or raster fields.">;
using Relationship_class_key_exception =
    Condition<3029, "Cannot delete a key field of a relationship class.">;
using Value_is_null_exception =
    Condition<3030, "Cannot extract a null row value. Call is_null to check.">;
using No_sql_statements_exception = Condition<3031, "No SQL statements were found in the command.">;
using Multiple_sql_statements_exception =
    Condition<3032, "Cannot execute multiple SQL statements in the same command.">;
using Geometry_field_missing_exception =
    Condition<3033, "A query with a search geometry must specify geometry in the sub-fields.">;
using Transaction_started_exception = Condition<3034, "This transaction was already started.">;
using Transaction_not_started_exception = Condition<3035, "This transaction has not been started.">;
using Shape_requires_z_exception = Condition<3036, "The shape must have a Z value.">;
using Shape_requires_m_exception = Condition<3037, "The shape must have a M value.">;
using Shape_no_z_exception = Condition<3038, "The shape must not have a Z value.">;
using Shape_no_m_exception = Condition<3039, "The shape must not have a M value.">;
using Shape_wrong_type_exception = Condition<3040, "The shape has the wrong type for the field.">;
using Cannot_update_field_type_exception = Condition<3041, "This field type cannot be updated.">;
using No_rows_affected_exception =
    Condition<3042, "The update or delete statement did not affect any rows.">;
using Subtype_invalid_exception = Condition<3043, "The field has an invalid subtype.">;
using Subtype_must_be_interger_exception =
    Condition<3044, "The subtype field must be an integer field.">;
using Subtypes_not_enabled_exception = Condition<3044, "Subtypes are not enabled on this table.">;
using Subtype_exists_exception = Condition<3046, "The subtype already exists.">;
using Duplicate_field_not_allowed_exception =
    Condition<3047, "A table can only have on each of OID, GlobalID and Geometry.">;
using Cannot_delete_field_exception =
    Condition<3048, "Cannot delete OID, GlobalID, Geometry fields, the subtype field, and fields "
                    "that are marked not deletable.">;
using Index_exists_exception = Condition<3049, "The index already exists.">;
using Index_not_found_exception = Condition<3050, "The requested index was not found.">;
using Cursor_not_on_row_exception =
    Condition<3051, "The cursor is not on a row, and cannot extract values.">;
using Internal_error_exception = Condition<3052, "An internal geodatabase error.">;
using Cannot_write_geodatabase_managed_fields_exception =
    Condition<3053,
              "Geodatabase managed fields, such as editor tracking fields, cannot be assigned to.">;
using Item_already_exists_exception =
    Condition<3054, "The item to be created already exists in the database.">;
using Invalid_spatial_index_name_exception =
    Condition<3055, "The spatial index name is invalid. The spatial index name may be a duplicate "
                    "name. Rename the table to ensure a unique name.">;
using Requires_spatial_index_exception = Condition<3056, "The operation requires a spatial index.">;
using Reserved_name_exception =
    Condition<3057, "The name of the field is invalid as it is a reserved name.">;
using Cannot_update_schema_if_change_tracking_exception =
    Condition<3058, "Schema modifications are not supported for change tracking enabled tables.">;
using Invalid_date_exception = Condition<3059, "The date is invalid.">;
using Database_does_not_have_changes_exception =
    Condition<3060, "The database does not have changes.">;
using Replica_does_not_exist_exception =
    Condition<3061, "There is no sync replica associated with this database.">;
using Storage_type_not_supported_exception = Condition<3062, "The storage type is not supported;">;
using Replica_model_error_exception =
    Condition<3063, "The operation is not supported by the sync replica model.">;
using Replica_client_gen_error_exception =
    Condition<3064, "There is an error with the replica client generation number(s). Check that "
                    "the value has been initialized.">;
using Replica_no_upload_to_acknowledge_exception =
    Condition<3065, "There are no uploads waiting to be acknowledged.">;
using Last_write_time_in_the_future_exception =
    Condition<3066, "Cannot to the database because its last write time is in the future.">;
using Invalid_argument_exception = Condition<3067, "An invalid argument was passed in.">;
using Transportation_network_corrupt_exception =
    Condition<3068, "The transportation network data is corrupt.">;
using Transportation_network_file_io_exception =
    Condition<3069, "Could not read transportation network data.">;
using Feature_has_pending_edits_exception =
    Condition<3070,
              "There are pending edits on the feature. This feature will not be synchronized.">;
using Change_tracking_not_enabled_exception =
    Condition<3071, "Change tracking is not enabled on this table.">;
using Transportation_network_file_open_exception =
    Condition<3072,
              "The transportation network data files could not be opened, and may be missing.">;
using Transportation_network_unsupported_exception = Condition<
    3073, "The transportation network data format is not supported by the current implementation.">;
using Cannot_sync_copy_exception =
    Condition<3074, "The database is on a different device or at a different location than it was "
                    "locked to. Cannot sync without re-registering first.">;
using Access_control_denied =
    Condition<3075,
              "Ownership-based access control does not permit this operation on this feature.">;
using Geometry_outside_replica_extent =
    Condition<3076, "The geometry cannot fall outside the replica extent.">;

} // namespace Vorl_runtimecore::Geodatabase

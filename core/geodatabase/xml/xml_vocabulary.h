#pragma once

// The names and typed values that the definitions of all kinds of item share.

#include "core/geodatabase/base/row_value.h"
#include "core/geodatabase/xml/xml_reader.h"
#include "core/geodatabase/xml/xml_writer.h"

namespace Vorl_runtimecore::Geodatabase {

// An item's xsi:type is the name of its element with the prefix "typens:"; see
// `Xml_writer::start_item` and `Xml_reader::move_into_item`.
namespace Xml_types {

inline constexpr char FIELDINFO[] = "GPFieldInfoEx";
inline constexpr char FIELDINFO_FULLNAME[] = "typens:GPFieldInfoEx";
inline constexpr char CODED_VALUE_DOMAIN[] = "GPCodedValueDomain2";
inline constexpr char RANGE_DOMAIN[] = "GPRangeDomain2";
inline constexpr char WORKSPACE[] = "DEWorkspace";
inline constexpr char FEATURE_CLASS[] = "DEFeatureClassInfo";
inline constexpr char TABLE[] = "DETableInfo";
inline constexpr char RELATIONSHIP_CLASS[] = "DERelationshipClassInfo";
inline constexpr char TRANSPORTATION_NETWORK[] = "DENetworkDataset";
inline constexpr char HISTORICAL_MARKER[] = "GPHistoricalMarker";
inline constexpr char SYNC_REPLICA[] = "GPSyncReplica";
inline constexpr char SYNC_DATASET[] = "GPSyncDataset";
inline constexpr char SYNC_DATASETS[] = "GPSyncDatasets";
inline constexpr char SYNC_DATASETS_FULL_NAME[] = "typens:ArrayOfGPSyncDataset";
inline constexpr char NAMES[] = "typens:Names";
inline constexpr char XSITYPE[] = "xsi:type";
inline constexpr char XSI_IS_NIL[] = "xsi:nil";

// What "typens" stands for. It is a name only: nothing is fetched from it, or compared with it.
inline constexpr char TYPES_NAMESPACE[] = "http://www.kartix.example/schemas/Kartix/10.1";

} // namespace Xml_types

// "vorlFieldTypeString" and its siblings. An unknown text or type throws Bad_xml_exception.
Value_type read_fieldtype_from_text(std::string_view text);
void write_fieldtype_text(Xml_writer& writer, Value_type type);

// An element that holds a number, a date or a string, with its type in xsi:type. Any other value
// throws Bad_xml_exception.
void write_value_with_type(Xml_writer& writer, std::string_view name, const Row_value& value);

// The same for a date that is rounded up to a whole second.
void write_marker_timestamp_with_type(Xml_writer& writer, std::string_view name,
                                      Common::Date_time time);

// The value of the current element, which may be nil. The reader stays on it.
Row_value read_value_with_type(const Xml_reader& reader);

} // namespace Vorl_runtimecore::Geodatabase

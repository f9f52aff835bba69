/*
 * Writes a named moment as one XML element and reads it back, with the name before the timestamp
 * both times.
 */
#include "core/geodatabase/definitions/historical_marker.h"

#include "core/geodatabase/base/names.h"
#include "core/geodatabase/xml/xml_vocabulary.h"

namespace Vorl_runtimecore::Geodatabase {

void Historical_marker::write_(Xml_writer& writer, bool is_root) const {
    writer.start_item(Xml_types::HISTORICAL_MARKER, is_root);
    writer.add_element("Name", get_name());
    write_marker_timestamp_with_type(writer, "TimeStamp", time_stamp);
    writer.add_end_element(Xml_types::HISTORICAL_MARKER);
}

void Historical_marker::read_(Xml_reader& reader) {
    reader.move_into_item(Xml_types::HISTORICAL_MARKER);
    set_name(unqualify(reader.read_string("Name")));
    const Row_value moment = read_value_with_type(reader);
    // The conversion below needs a date that is present, so a null or a value of another type is
    // refused first. The name is already set by then.
    require_xml(moment.get_type() == Value_type::date && !moment.is_null());
    time_stamp = moment.as<Common::Date_time>();
    reader.move_out_of_inner();
}

} // namespace Vorl_runtimecore::Geodatabase

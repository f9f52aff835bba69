/*
 * Ties the JSON keys of a locator's description to the members of the two info values, and prints
 * these values as text. Each record() holds one table of rows; a row names a key, a member and,
 * where the plain conversion does not do, a codec. The codecs here cover the lists of fields and
 * the properties.
 */
#include "runtime_qt/geocode/locator_service_info.h"

#include "runtime_qt/services/base/service_json.h"

namespace VorlRuntimeQt {
namespace {

// This codec skips the elements that are no objects, or empty ones.
struct Locator_fields_codec : Json_codec<LocatorServiceInfo::Fields> {
    // JSON that is no list gives no fields. Only the reading is redefined; the rest comes from the
    // base codec.
    static LocatorServiceInfo::Fields read(const QVariant& json) {
        LocatorServiceInfo::Fields fields;
        for (const QVariant& element : json.toList()) {
            if (!element.toMap().isEmpty())
                fields.append(Json_codec<LocatorFieldInfo>::read(element));
        }
        return fields;
    }
};

struct Locator_properties_codec {
    static Text_map read(const QVariant& json) { return read_texts(json); }
    // The result is an invalid QVariant whatever the map holds, so the properties are read from
    // JSON but their content is not written back.
    static QVariant write(const Text_map&) { return {}; }
};

QString dump_fields(const LocatorServiceInfo::Fields& fields) {
    QString dump;
    for (const LocatorFieldInfo& field : fields)
        dump += '(' + field.toString() + ')';
    return dump;
}

} // namespace

const Record<LocatorFieldInfo>& LocatorFieldInfo::record() {
    using Row = Record<LocatorFieldInfo>::Row;
    // The table is built at the first call and shared from then on; C++ guards the building of a
    // local static against concurrent calls. As a member function, record() may name the private
    // fields.
    static const Record<LocatorFieldInfo> rows{
        Row("alias", &LocatorFieldInfo::alias_),
        Row("name", &LocatorFieldInfo::name_),
        Row("type", &LocatorFieldInfo::type_),
        Row("required", &LocatorFieldInfo::required_),
    };
    return rows;
}

QString LocatorFieldInfo::toString() const {
    return QString("LocatorFieldInfo [alias=%1, name=%2, required=%3, type=%4]")
        .arg(alias_, name_, Service_json::flag(required_), type_);
}

const Record<LocatorServiceInfo>& LocatorServiceInfo::record() {
    using Info = LocatorServiceInfo;
    using Row = Record<Info>::Row;
    static const Record<Info> rows{
        Row("addressFields", &Info::address_fields_, Locator_fields_codec()),
        Row("singleLineAddressField", &Info::single_line_field_).keeps_if_empty(),
        Row("candidateFields", &Info::candidate_fields_, Locator_fields_codec()),
        Row("intersectionCandidateFields", &Info::intersection_fields_, Locator_fields_codec()),
        Row("serviceDescription", &Info::description_),
        Row("spatialReference", &Info::reference_).keeps_if_empty(),
        Row("locatorProperties", &Info::properties_, Locator_properties_codec()),
    };
    return rows;
}

// The single line field is not part of this text, and the reference appears by its id alone.
QString LocatorServiceInfo::toString() const {
    return QString("GeocodeServiceInfo [addressFields={%1}, candidateFields={%2}, "
                   "intersectionCandidateFields={%3}, locatorProperties={%4}, "
                   "serviceDescription=%5, spatialReference=%6]")
        .arg(dump_fields(address_fields_), dump_fields(candidate_fields_),
             dump_fields(intersection_fields_), dump_texts(properties_), description_,
             QString::number(reference_.wkid()));
}

} // namespace VorlRuntimeQt

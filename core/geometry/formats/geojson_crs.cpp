/*
 * Turns the ways in which GeoJSON names a coordinate system into a numeric id, and writes such a
 * name back. Crs_object first reads a whole "crs" object and picks the id afterwards, because
 * "type" may follow "properties". The table functions then peel known prefixes off the text until
 * a bare code or a listed name is left. Inside them -1 stands for an id that was not found, which
 * callers turn into an error.
 */
#include "core/geometry/formats/geojson_crs.h"

#include "core/common/string_utils.h"
#include "core/geometry/model/geometry_exception.h"
#include "core/geometry/references/spatial_reference.h"

#include <map>
#include <optional>

namespace Vorl_runtimecore::Geometry {

using Common::JSON_iterator;
using Common::JSON_token;

namespace {

constexpr std::string_view crs_urn_prefix = "urn:ogc:def:crs:";

// Searched in both directions, by name when reading and by id when writing, so names and ids must
// each stay unique.
constexpr std::pair<std::string_view, int> crs_identifiers_ogc_urn[] = {
    {"CRS84", 4326}, {"CRS83", 4269}, {"CRS27", 4267}};

// Shortens the caller's view only on a match. After a failed test the text is unchanged, so tests
// can be chained with || and &&.
bool strip_crs_prefix(std::string_view& text, std::string_view prefix) {
    const bool found = text.starts_with(prefix);
    text.remove_prefix(found ? prefix.size() : 0);
    return found;
}

// At most one authority goes: "EPSG:VORL:1" leaves "VORL:1", since || stops at the first match.
bool strip_crs_authority(std::string_view& text) {
    return strip_crs_prefix(text, "EPSG:") || strip_crs_prefix(text, "VORL:");
}

// Without a separator rfind gives npos, and npos + 1 wraps to 0, so the whole text comes back.
std::string_view behind_last(char separator, std::string_view text) {
    return text.substr(text.rfind(separator) + 1);
}

int wkid_from_crs_code(std::string_view code) {
    std::int32_t wkid = 0;
    // The number has to fill the whole code. The empty code is tested apart, because a count of 0
    // would equal its size.
    if (code.empty() || Common::String_utils::str_to_int32(code, wkid) != code.size())
        throw_invalid_argument_exception();
    return wkid;
}

int known_wkid(int wkid) {
    if (wkid == -1)
        throw_not_implemented_exception();
    return wkid;
}

void require_in_crs(bool condition) {
    if (!condition)
        throw_invalid_argument_exception();
}

// The members of a crs object.
class Crs_object {
public:
    explicit Crs_object(JSON_iterator& json) : json_(json) {
        bool has_properties = false;
        // Each round starts at a member name and must leave the iterator on the last token of the
        // value, or the next round would take a part of the value for a name.
        while (json.next_token() != JSON_token::end_object) {
            const std::string name = json.current_string();
            const JSON_token value = json.next_token();
            if (name == "type") {
                require_in_crs(!type_ && value == JSON_token::value_string);
                type_ = json.current_string();
            } else if (name == "properties") {
                // The flag is needed because an empty "properties" leaves no other trace by which
                // a second one could be noticed.
                require_in_crs(!std::exchange(has_properties, true) &&
                               value == JSON_token::start_object);
                read_properties_();
            } else if (name == "coordinate_order") {
                require_in_crs(!swap_axes_ && value == JSON_token::start_array);
                read_coordinate_order_();
            } else {
                json.skip_children();
            }
        }
        require_in_crs(type_ && has_properties);
    }

    bool swaps_axes() const { return swap_axes_.value_or(false); }

    // The type decides which property counts; the others are ignored even if present. A type
    // outside these five is an invalid argument, while a missing property or an unmatched link is
    // reported as not implemented.
    int wkid() const {
        if (type_ == "name")
            return GeoJSON_crs_tables::get_wkid_from_crs_name(text_("name"));
        if (type_ == "link" || type_ == "URL")
            return known_wkid(
                GeoJSON_crs_tables::get_wkid_from_crs_href(text_(type_ == "URL" ? "url" : "href")));
        if (type_ == "OGC")
            return GeoJSON_crs_tables::get_wkid_from_crs_ogc_urn(text_("urn"));
        require_in_crs(type_ == "EPSG");
        return known_wkid(code_.value_or(-1));
    }

private:
    const std::string& text_(const std::string& property) const {
        const auto found = texts_.find(property);
        if (found == texts_.end())
            throw_not_implemented_exception();
        return found->second;
    }

    void read_properties_() {
        while (json_.next_token() != JSON_token::end_object) {
            const std::string name = json_.current_string();
            const JSON_token value = json_.next_token();
            // All four texts are kept, as the type that selects one of them may not have been read
            // yet.
            if (name == "name" || name == "href" || name == "urn" || name == "url") {
                require_in_crs(!texts_.contains(name) && value == JSON_token::value_string);
                texts_[name] = json_.current_string();
            } else if (name == "code") {
                require_in_crs(!code_ && value == JSON_token::value_int32);
                code_ = json_.current_int32_value();
            } else {
                json_.skip_children();
            }
        }
    }

    // The token must be the one the iterator stands on, since the value is taken from there.
    int axis_(JSON_token token) const {
        require_in_crs(token == JSON_token::value_int32);
        return json_.current_int32_value();
    }

    // Accepts [0, 1] and [1, 0], each optionally followed by 2. So [1, 0, 2] swaps the axes, [0,
    // 1, 3] is not implemented, and [0, 0] or a fourth entry is invalid. Ends on the closing
    // bracket, as the constructor's loop requires.
    void read_coordinate_order_() {
        const int first = axis_(json_.next_token());
        const int second = axis_(json_.next_token());
        if (const JSON_token third = json_.next_token(); third != JSON_token::end_array) {
            if (axis_(third) != 2)
                throw_not_implemented_exception();
            require_in_crs(json_.next_token() == JSON_token::end_array);
        }
        require_in_crs((first == 0 && second == 1) || (first == 1 && second == 0));
        swap_axes_ = first == 1;
    }

    JSON_iterator& json_;
    std::optional<std::string> type_;
    std::map<std::string, std::string> texts_;
    std::optional<int> code_;
    // Empty until the member is read, which tells a repeated member from an explicit order of x
    // before y.
    std::optional<bool> swap_axes_;
};

// Only the creation of the reference is guarded. The id is worked out by the caller beforehand, so
// a malformed code still throws.
std::shared_ptr<Spatial_reference> reference_if_known(int wkid) {
    try {
        return Spatial_reference::create(wkid);
    } catch (const Common::Invalid_argument_exception&) {
        return nullptr;
    }
}

} // namespace

int GeoJSON_crs_tables::get_wkid_from_crs_short_form(std::string_view text) {
    if (!strip_crs_authority(text))
        throw_not_implemented_exception();
    const int wkid = wkid_from_crs_code(text);
    if (wkid == -1)
        throw_invalid_argument_exception("no wkid for this crs");
    return wkid;
}

int GeoJSON_crs_tables::get_wkid_from_crs_name(std::string_view text) {
    return text.starts_with(crs_urn_prefix) ? get_wkid_from_crs_urn(text)
                                            : get_wkid_from_crs_short_form(text);
}

// Works on a copy, because the fallback needs the full text. "urn:ogc:def:crs:EPSG::4326" shrinks
// to ":4326" and then to "4326"; a version between the colons is skipped unread.
int GeoJSON_crs_tables::get_wkid_from_crs_urn(std::string_view text) {
    std::string_view rest = text;
    if (strip_crs_prefix(rest, crs_urn_prefix) && strip_crs_authority(rest))
        return known_wkid(wkid_from_crs_code(behind_last(':', rest)));
    return get_wkid_from_crs_ogc_urn(text);
}

// From "urn:ogc:def:crs:OGC:1.3:CRS84" first "1.3:CRS84" remains, then "CRS84", which the table
// maps to 4326. The version is not compared.
int GeoJSON_crs_tables::get_wkid_from_crs_ogc_urn(std::string_view text) {
    if (strip_crs_prefix(text, crs_urn_prefix) && strip_crs_prefix(text, "OGC:"))
        for (const auto& [name, wkid] : crs_identifiers_ogc_urn)
            if (name == behind_last(':', text))
                return wkid;
    throw_not_implemented_exception();
}

int GeoJSON_crs_tables::get_wkid_from_crs_href(std::string_view link) {
    const bool has_scheme = strip_crs_prefix(link, "http://") || strip_crs_prefix(link, "https://");
    if (!strip_crs_prefix(link, "www.") && !has_scheme)
        return -1;
    if (strip_crs_prefix(link, "spatialreference.org/ref/epsg/")) {
        // The code ends at the next slash, which must be there; what follows it is ignored.
        const std::size_t end = link.find('/');
        require_in_crs(end != std::string_view::npos);
        return wkid_from_crs_code(link.substr(0, end));
    }
    // Takes what follows the last slash, so "0/4326" gives 4326, while a trailing slash leaves an
    // empty code, which throws.
    if (strip_crs_prefix(link, "opengis.net/def/crs/EPSG/"))
        return wkid_from_crs_code(behind_last('/', link));
    return link == "spatialreference.org/ref/sr-org/6928/ogcwkt/" ? 3857 : -1;
}

std::string GeoJSON_crs_tables::get_crs_ogc_urn_from_wkid(int wkid) {
    for (const auto& [name, known] : crs_identifiers_ogc_urn)
        if (known == wkid)
            return std::string(crs_urn_prefix).append("OGC:1.3:").append(name);
    throw_invalid_call_exception();
}

GeoJSON_crs GeoJSON_crs::import_spatial_reference_from_crs(JSON_iterator& json) {
    if (json.current_token() == JSON_token::value_null)
        return {};
    if (json.current_token() == JSON_token::value_string)
        return {reference_if_known(
            GeoJSON_crs_tables::get_wkid_from_crs_short_form(json.current_string_view()))};
    require_in_crs(json.current_token() == JSON_token::start_object);
    const Crs_object object(json);
    return {reference_if_known(object.wkid()), object.swaps_axes()};
}

GeoJSON_crs GeoJSON_crs::import_spatial_reference_from_crsURN(JSON_iterator& json) {
    if (json.current_token() == JSON_token::value_null)
        return {};
    require_in_crs(json.current_token() == JSON_token::value_string);
    return {Spatial_reference::create(
        GeoJSON_crs_tables::get_wkid_from_crs_name(json.current_string_view()))};
}

void GeoJSON_crs::export_spatial_reference_to_GeoJSON(const Spatial_reference* reference,
                                                      Common::JSON_writer& writer) {
    if (!reference)
        return writer.add_pair_null("crs");
    const int wkid = reference->get_latest_ID();
    // Both bounds are still accepted; 1023 and 32768 are not. The test comes before the first
    // write, so a failure leaves the writer as it was.
    if (wkid < 1024 || wkid > 32767)
        throw_not_implemented_exception();
    writer.add_field_name("crs");
    writer.start_object();
    writer.add_pair("type", "name");
    writer.add_field_name("properties");
    writer.start_object();
    writer.add_pair("name", "EPSG:" + std::to_string(wkid));
    writer.end_object();
    writer.end_object();
}

} // namespace Vorl_runtimecore::Geometry

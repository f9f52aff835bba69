/*
 * Presents several locators, listed in one properties file, as a single one. The constructor reads
 * the address fields, opens the members, which may be composites themselves, and only then merges
 * the members' output fields. A request goes to the members in their listed order: geocoding
 * collects the results of all that can take the address, while reverse geocoding stops at the
 * first that finds something. All composites opened together share one Locator_family, which stops
 * cycles and limits the number of members.
 */
#include "core/geocoding/locators/composite_locator.h"

#include "core/common/ascii.h"
#include "core/geocoding/base/geocode_exception.h"
#include "core/geocoding/base/spatial_reference_text.h"
#include "core/geocoding/grammar/patterns.h"

#include <filesystem>

namespace Vorl_runtimecore::Geocoding {

namespace {

// Names the attribute that tells which member a result came from.
constexpr const char* loc_name_field = "Loc_name";

[[noreturn]] void throw_invalid_composite(std::string message = "") {
    throw Invalid_locator_properties_exception(std::move(message), Common::Library::geocoding);
}

// Says which of many files is at fault.
[[noreturn]] void throw_unopened_member(const std::string& id, const std::exception& error) {
    std::string message = "Its member \"" + id + "\" cannot be opened: " + error.what();
    // A Common::Exception carries a message of its own besides what(), and both are shown.
    if (const auto* known = dynamic_cast<const Common::Exception*>(&error))
        message += ' ' + known->message();
    throw_invalid_composite(std::move(message));
}

// A key may stand on several lines, and each line gives one value. A missing key gives an empty
// list.
std::vector<std::string> property_values(const Locator_property_map& properties,
                                         std::string_view key) {
    std::vector<std::string> values;
    for (auto [line, end] = properties.equal_range(key); line != end; ++line)
        values.emplace_back(Common::Ascii::trim(line->second));
    return values;
}

std::string_view without_brackets(std::string_view text, char open, char close) {
    // The length is checked because a lone quote would otherwise count as both the opening and the
    // closing one.
    const bool has_both = text.size() >= 2 && text.front() == open && text.back() == close;
    return has_both ? text.substr(1, text.size() - 2) : text;
}

// The folder in a text such as `type=x;path="folder"`, which may stand within `wks=(...)`.
std::string workspace_path(const std::string& connection, int depth = 0) {
    // Each nested `wks` costs one call, so this bounds the recursion, whatever the file contains.
    constexpr int max_depth = 32;
    std::vector<std::string> pieces;
    // Semicolons within round brackets do not cut. For `wks=(type=x;path="maps")` the first call
    // sees one piece, and the second sees `type=x` and `path="maps"` and returns `maps`.
    // Unbalanced brackets give an empty path.
    if (depth > max_depth || !tokenize(connection, pieces, ';', '(', ')'))
        return {};
    for (const std::string_view piece : pieces) {
        // A piece without an equals sign is all key, and its value is empty. The second limit is
        // needed because `equals + 1` would then lie beyond the end, where substr throws.
        const std::size_t equals = std::min(piece.find('='), piece.size());
        const std::string_view key = Common::Ascii::trim(piece.substr(0, equals));
        const std::string_view value =
            Common::Ascii::trim(piece.substr(std::min(equals + 1, piece.size())));
        if (Common::Ascii::equals_ignoring_case(key, "path"))
            return std::string(without_brackets(value, '"', '"'));
        if (Common::Ascii::equals_ignoring_case(key, "wks"))
            return workspace_path(std::string(without_brackets(value, '(', ')')), depth + 1);
    }
    return {};
}

// A file that was written on another system may have backslashes between its folders.
std::filesystem::path normalized_path(std::string_view text) {
    text = Common::Ascii::trim(text);
    std::string path(text);
    std::replace(path.begin() + (text.starts_with("\\\\") ? 2 : 0), path.end(), '\\', '/');
    if (text.starts_with("\\\\"))
        path.insert(2, "/");
    return path;
}

// Throws unless the file exists.
std::string member_path(const std::string& composite_path, const Locator_property_map& properties,
                        const std::string& prefix) {
    const std::string name = Prop::get_property_string(properties, prefix + ".Name");
    if (name.empty())
        throw std::invalid_argument("Locator path is not valid");
    const std::string workspace =
        workspace_path(Prop::get_property_string(properties, prefix + ".LocWks"));
    // The workspace is taken relative to the composite's folder, and an empty one means that
    // folder itself. For "/data/all.loc", the workspace "maps" and the name "Streets" give
    // "/data/maps/Streets.loc". An absolute workspace replaces the folder.
    const std::filesystem::path base = std::filesystem::path(composite_path).parent_path();
    return std::filesystem::canonical(base / normalized_path(workspace) / (name + ".loc")).string();
}

// An Opening_mark lists a composite among those that are being opened, for as long as it is.
class Opening_mark {
public:
    Opening_mark(Locator_family& family, const std::string& path) : opening_(family.opening) {
        // Different spellings of one path must compare equal, or a composite that contains itself
        // would go unnoticed and be opened without end.
        std::string canonical = std::filesystem::weakly_canonical(path).string();
        // Throwing before the path is added is sound here: the destructor does not run for a mark
        // that was not completed, so nothing is removed.
        if (std::ranges::count(opening_, canonical) != 0)
            throw_invalid_composite();
        opening_.push_back(std::move(canonical));
    }
    // A copy would remove a second path for a single one added.
    Opening_mark(const Opening_mark&) = delete;
    Opening_mark& operator=(const Opening_mark&) = delete;
    // Marks are nested like the calls that open the files, so the last path is this mark's own.
    ~Opening_mark() { opening_.pop_back(); }

private:
    std::vector<std::string>& opening_;
};

// Members differ in what they can do: one that cannot do this leaves it to the next.
template <class Request>
std::vector<Address_candidate> ask_member(const std::string& id, Request request) {
    std::vector<Address_candidate> results;
    // A member that refuses this kind of request counts as one without results, and the request
    // goes on. Other exceptions end it.
    try {
        request(results);
    } catch (const Intersections_not_supported_exception&) {
    } catch (const Reverse_geocoding_not_supported_exception&) {
    } catch (const Geocode_exception& error) {
        throw Geocode_exception(error);
    }
    // A member that is a composite has already set this attribute. The outer id replaces it, so
    // callers see the ids of the composite they asked.
    for (Address_candidate& result : results)
        result.attributes[loc_name_field] = id;
    return results;
}

} // namespace

Composite_locator::Composite_locator(const std::string& path,
                                     const Locator_property_map& properties,
                                     const Geocoder_settings& settings,
                                     const std::shared_ptr<Locator_family>& family)
    : description_(Prop::get_property_string(properties, "Description")),
      sort_candidates_(Prop::get_property_bool(properties, "SortCandidates")) {
    if (path.empty())
        throw Common::File_not_found_exception("", Common::Library::geocoding);
    read_address_fields_(properties);

    std::string reference_text;
    // A long description may be spread over several lines, which have to be joined before it can
    // be parsed.
    for (const std::string& piece : property_values(properties, "CL.SR.Descr"))
        reference_text += piece;
    spatial_reference_ = spatial_reference_from_text(reference_text);

    // The two merges below go through the members, so these must be loaded first.
    load_members_(path, properties, settings, family);
    candidate_fields_ = merge_fields_(&Geocoder::get_candidate_fields);
    intersection_candidate_fields_ = merge_fields_(&Geocoder::get_intersection_candidate_fields);
}

void Composite_locator::read_address_fields_(const Locator_property_map& properties) {
    const std::vector<std::string> names = property_values(properties, "Fields");
    const std::vector<std::string> aliases = property_values(properties, "FieldAliases");
    const std::vector<std::string> required = property_values(properties, "FieldsRequired");
    // The n-th lines of the four properties describe the same field, so their numbers must agree.
    // The sizes are counted, but their values are not used.
    if (aliases.size() != names.size() || required.size() != names.size() ||
        properties.count("FieldSizes") != names.size())
        throw_invalid_composite();
    for (std::size_t i = 0; i < names.size(); ++i) {
        address_fields_.push_back({Common::Ascii::equals_ignoring_case(required[i], "true"),
                                   names[i], aliases[i], Value_type::string});
    }

    const std::string name = Prop::get_property_string(properties, "SingleLineField");
    const std::string* alias = find_property(properties, "SingleLineFieldAlias");
    // Without a name there is no single-line field, and single_line_of_ then takes no address for
    // a single line. A missing alias falls back on the name.
    if (!name.empty())
        single_line_field_ = Field{false, name, alias ? *alias : name, Value_type::string};
}

void Composite_locator::load_members_(const std::string& path,
                                      const Locator_property_map& properties,
                                      const Geocoder_settings& settings,
                                      const std::shared_ptr<Locator_family>& family) {
    // Stays in force until all members are open, so a composite further down that lists this file
    // again is refused.
    const Opening_mark mark(*family, path);
    const bool skip_bad = Prop::get_property_bool(properties, "CL.SkipBadLocators");
    for (const std::string& id : property_values(properties, "CL.Locator")) {
        const std::string prefix = "CL." + id;
        // A member without this property is enabled. Disabled ones are passed over before they are
        // counted.
        if (properties.contains(prefix + ".Enabled") &&
            !Prop::get_property_bool(properties, prefix + ".Enabled"))
            continue;
        // The count covers the whole family, nested composites included, and is not lowered when a
        // member fails to open. The throw stands outside the `try`, so skipping bad members cannot
        // hide it.
        if (++family->members > Locator_family::most_members)
            throw_invalid_composite("It has too many members.");
        try {
            std::unique_ptr<Geocoder> locator =
                create_locator(member_path(path, properties, prefix), settings, true, family);
            members_.push_back(
                {std::move(locator), property_values(properties, prefix + ".Input"), id});
        } catch (const std::exception& error) {
            // Once the limit is passed, the error goes up through every level even where bad
            // members are skipped. Otherwise an outer composite would take it for one bad member
            // and carry on.
            if (!skip_bad || family->members > Locator_family::most_members)
                throw_unopened_member(id, error);
        }
    }
}

// The first member that names a field defines it.
std::vector<Field> Composite_locator::merge_fields_(Field_list list) const {
    std::vector<Field> merged;
    for (const Member& member : members_) {
        // `list` points to one of Geocoder's getters, so the same code merges the fields for
        // addresses and those for intersections.
        for (const Field& field : (*member.locator.*list)()) {
            const auto has_its_name = [&](const Field& other) {
                return Common::Ascii::equals_ignoring_case(other.name, field.name);
            };
            // The members' own Loc_name fields are left out, since a single one for the whole
            // composite is added at the end.
            if (field.name != loc_name_field && std::ranges::none_of(merged, has_its_name))
                merged.push_back(field);
        }
    }
    merged.push_back({false, loc_name_field, loc_name_field, Value_type::string, 14});
    return merged;
}

const std::string* Composite_locator::single_line_of_(const Address& address) const {
    // An address with more than one entry is taken as separate fields, even if one of them has the
    // single line's name.
    if (address.size() != 1 || !single_line_field_)
        return nullptr;
    const auto& [key, value] = *address.begin();
    // The comparison respects letter case. The result points into `address` and is valid no longer
    // than that is.
    return key == single_line_field_->name || key == single_line_field_->alias ? &value : nullptr;
}

std::optional<Composite_locator::Address>
Composite_locator::address_for_(const Member& member, const Address& address) const {
    if (const std::string* line = single_line_of_(address)) {
        // The line is passed on under the member's own name for it. A member without such a field
        // is left out of the request.
        const Field* field = member.locator->get_single_line_field();
        return field ? std::optional(Address{{field->name, *line}}) : std::nullopt;
    }

    Address own;
    const std::vector<Field>& fields = member.locator->get_address_fields();
    for (std::size_t i = 0; i < fields.size(); ++i) {
        // The n-th input names the composite's field that feeds the member's n-th field. With the
        // inputs "Street" and "", the second field gets no value, which excludes the member if
        // that field is required.
        const bool has_input = i < member.inputs.size() && !member.inputs[i].empty();
        const auto given = has_input ? address.find(member.inputs[i]) : address.end();
        const std::string_view value =
            given != address.end() ? Common::Ascii::trim(given->second) : "";
        // The value has been trimmed, so blanks alone do not satisfy a required field. An optional
        // field without a value is still passed on, as an empty text.
        if (fields[i].required && value.empty())
            return std::nullopt;
        own[fields[i].name] = value;
    }

    // A member that takes only single lines would refuse the empty address, and end the request.
    return own.empty() ? std::nullopt : std::optional(std::move(own));
}

void Composite_locator::geocode_address(
    const Address& address, bool matches_only, bool optimistic,
    const std::vector<std::string>* out_fields,
    const std::shared_ptr<Geometry::Envelope>& search_extent,
    const std::shared_ptr<Geometry::Spatial_reference>& out_spatial_reference,
    std::vector<Address_candidate>& results) {
    results.clear();
    // Without a wish from the caller, all members are asked for the composite's own reference, so
    // that their locations can be compared.
    const auto& reference = out_spatial_reference ? out_spatial_reference : spatial_reference_;
    for (const Member& member : members_) {
        const std::optional<Address> own = address_for_(member, address);
        if (!own)
            continue;
        std::vector<Address_candidate> found = ask_member(member.id, [&](auto& out) {
            member.locator->geocode_address(*own, matches_only, optimistic, out_fields,
                                            search_extent, reference, out);
        });
        std::move(found.begin(), found.end(), std::back_inserter(results));
    }
    if (sort_candidates_) {
        // A stable sort, so that equal scores keep the order of the members: a 90 from the first
        // stays ahead of a 90 from the second. Unsorted results are grouped by member.
        std::stable_sort(results.begin(), results.end(),
                         [](const auto& a, const auto& b) { return a.score > b.score; });
    }
}

void Composite_locator::reverse_geocode(
    const Geometry::Point& point, double distance, bool intersection,
    const std::vector<std::string>* out_fields,
    const std::shared_ptr<Geometry::Spatial_reference>& out_spatial_reference,
    std::vector<Address_candidate>& results) {
    results.clear();
    const auto& reference = out_spatial_reference ? out_spatial_reference : spatial_reference_;
    // An earlier member thus takes precedence even if a later one knows a nearer place. One that
    // cannot do this leaves the results empty, and the loop goes on.
    for (auto member = members_.begin(); results.empty() && member != members_.end(); ++member) {
        results = ask_member(member->id, [&](auto& out) {
            member->locator->reverse_geocode(point, distance, intersection, out_fields, reference,
                                             out);
        });
    }
}

} // namespace Vorl_runtimecore::Geocoding

/*
 * Picks the fields that a request gets and writes their values for each candidate as text
 * attributes. The constructor filters the schema's fields once; wrap_candidate then goes through
 * the chosen ones by kind, first the computed ones of the whole result, then the stored ones of
 * its record or of its source candidates. For each such pass, the shared record is bound to one
 * candidate and released afterwards, so a writer serves one candidate at a time.
 */
#include "core/geocoding/locators/candidate_writer.h"

#include "core/common/ascii.h"
#include "core/common/exception.h"
#include "core/geocoding/base/wide_text.h"

#include <stdexcept>

namespace Vorl_runtimecore::Geocoding {

namespace {

using Output_field = Mapping_schema::Output_field;

bool is_named(std::string_view name, std::string_view other) {
    return Common::Ascii::equals_ignoring_case(name, other);
}

// These make up the result itself, so a request gets them without naming them, and
// append_output_defs_to_fields does not offer them.
bool is_always_written(const Output_field& field) {
    return is_named(field.name, "score") || is_named(field.name, "shape") ||
           is_named(field.name, "match_addr");
}

// Null asks for nothing beyond the fields that are always written. Names may have blanks around
// them, and "*" asks for all.
bool is_asked_for(const Output_field& field, const std::vector<std::string>* out_fields) {
    return out_fields && std::ranges::any_of(*out_fields, [&](std::string_view name) {
               name = Common::Ascii::trim(name);
               return name == "*" || is_named(name, field.name);
           });
}

Variant output_value_of(const Output_field& field, Candidate& candidate) {
    // A formatter takes precedence, and the field's own value is then not read.
    if (field.formatter) {
        std::wstring text;
        field.formatter->format_candidate(candidate, text);
        return Variant(std::move(text));
    }
    Variant value;
    if (!field.value->get_value(value))
        throw Common::Internal_error_exception("", Common::Library::geocoding);
    return value;
}

} // namespace

Output_field_kind kind_of(const Output_field& field) {
    // The field "pct_along" counts as stored even with an index of -1, so an intersection gets it
    // once for each street.
    return field.datasource_index != -1 || is_named(field.name, "pct_along")
               ? Output_field_kind::stored
               : Output_field_kind::computed;
}

void append_output_defs_to_fields(const std::vector<Output_field>& output_fields,
                                  std::vector<Field>& target, std::string_view suffix,
                                  std::optional<Output_field_kind> kind) {
    for (const Output_field& field : output_fields) {
        // Without a `kind`, fields of both kinds pass. The suffix is added to name and alias
        // alike, and must equal the one that format_candidate_ adds for the name to fit the
        // attribute.
        if (!field.enabled || !field.forward_output || (kind && kind_of(field) != *kind) ||
            is_always_written(field) || is_named(field.name, "status"))
            continue;
        target.push_back({.name = field.name + std::string(suffix),
                          .alias = field.alias + std::string(suffix),
                          .type = field.type,
                          .length = static_cast<std::int64_t>(field.length)});
    }
}

Candidate_writer::Candidate_writer(Virtual_record_base& record,
                                   const std::vector<Output_field>& output_fields,
                                   const std::vector<std::string>* out_fields, bool forward,
                                   const Geometry_reprojector& reprojector)
    : record_(record), reprojector_(reprojector) {
    for (const Output_field& field : output_fields) {
        if (!field.enabled || !(forward ? field.forward_output : field.reverse_output) ||
            field.type == Value_type::geometry || is_named(field.name, "status"))
            continue;
        // A field without a name is kept too, and makes format_candidate_ throw when its turn
        // comes. The list stores pointers, so the caller's vector must stay unchanged for as long
        // as the writer is used.
        if (field.name.empty() || is_always_written(field) || is_asked_for(field, out_fields))
            fields_.push_back(&field);
    }
}

Address_candidate Candidate_writer::wrap_candidate(Candidate& candidate) const {
    Address_candidate result;
    result.location = reprojector_.to_client(candidate.get_geometry());
    format_candidate_(candidate, "", Output_field_kind::computed, result);
    // A candidate with a record of its own gives its stored fields without a suffix. One without,
    // such as an intersection, takes them from its sources.
    if (candidate.get_record()) {
        format_candidate_(candidate, "", Output_field_kind::stored, result);
        return result;
    }
    for (std::size_t i = 0; i < candidate.get_source_candidates_count(); ++i) {
        const std::shared_ptr<Candidate> source = candidate.get_source_candidate(i);
        // The suffix follows the position of the source and not the number written: if the second
        // of three has no record, the suffixes are "1" and "3".
        if (source->get_record())
            format_candidate_(*source, std::to_string(i + 1), Output_field_kind::stored, result);
    }
    return result;
}

void Candidate_writer::format_candidate_(Candidate& candidate, const std::string& suffix,
                                         Output_field_kind kind, Address_candidate& target) const {
    // Declared before the record is bound, so that the binding is undone on every way out,
    // including the exceptions thrown in the loop below.
    const struct Unbinder {
        ~Unbinder() {
            candidate.reset_data();
            record.set_data(nullptr, nullptr);
        }
        Candidate& candidate;
        Virtual_record_base& record;
    } unbinder{candidate, record_};
    record_.set_data(candidate.get_record(), &candidate);

    for (const Output_field* field : fields_) {
        if (kind_of(*field) != kind)
            continue;
        if (field->name.empty())
            throw std::invalid_argument("name");
        candidate.set_data();
        const Variant value = output_value_of(*field, candidate);
        const std::string key = field->name + suffix;
        const std::string& text = target.attributes[key] = to_utf8(value.to_wstring());
        // The test is on the key with its suffix. A source's "score1" therefore remains a plain
        // attribute and does not replace the score of the whole result.
        if (is_named(key, "score"))
            target.score = value.to_double();
        else if (is_named(key, "match_addr"))
            target.address = text;
    }
}

} // namespace Vorl_runtimecore::Geocoding

#pragma once

#include "core/geocoding/configuration/mapping_schema.h"
#include "core/geocoding/plugins/reprojector.h"

namespace Vorl_runtimecore::Geocoding {

// The stored fields describe one record, so an intersection has them once for each street. The
// computed ones describe the result as a whole.
enum class Output_field_kind { computed, stored };
Output_field_kind kind_of(const Mapping_schema::Output_field& field);

// Appends the descriptions of the fields that a caller may ask for, or of those of one kind.
void append_output_defs_to_fields(const std::vector<Mapping_schema::Output_field>& output_fields,
                                  std::vector<Field>& target, std::string_view suffix = {},
                                  std::optional<Output_field_kind> kind = std::nullopt);

// A Candidate_writer turns the parser's candidates into the results of one request.
class Candidate_writer {
public:
    // `record` hosts the values of the fields. `out_fields` are the names asked for, and may be
    // null; `forward` chooses between a field's two flags for output.
    Candidate_writer(Virtual_record_base& record,
                     const std::vector<Mapping_schema::Output_field>& output_fields,
                     const std::vector<std::string>* out_fields, bool forward,
                     const Geometry_reprojector& reprojector);

    // Throws Internal_error_exception for a field without a value.
    Address_candidate wrap_candidate(Candidate& candidate) const;

private:
    void format_candidate_(Candidate& candidate, const std::string& suffix, Output_field_kind kind,
                           Address_candidate& target) const;

    Virtual_record_base& record_;
    std::vector<const Mapping_schema::Output_field*> fields_; // those that are written
    const Geometry_reprojector& reprojector_;
};

} // namespace Vorl_runtimecore::Geocoding

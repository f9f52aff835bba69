/*
 * Opens a locator from its files and answers address and nearest-place requests with it.
 * Construction reads the configuration, loads the reference data if the configuration needs it,
 * and gives both to the parser; properties and field lists are then derived once and kept. A
 * request is brought into the locator's spatial reference, searched by the parser under the
 * family's mutex, and turned into results by a Candidate_writer. The parser shares the
 * configuration object with the locator, so both see the same schema.
 */
#include "core/geocoding/locators/vurido_locator.h"

#include "core/geocoding/base/geocode_exception.h"
#include "core/geocoding/base/wide_text.h"
#include "core/geocoding/locators/candidate_writer.h"
#include "core/geocoding/parser/parser.h"
#include "core/geocoding/plugins/geometry_helpers.h"
#include "core/geocoding/storage/compound_file_storage.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/references/spatial_reference.h"

#include <cmath>
#include <filesystem>

namespace Vorl_runtimecore::Geocoding {

namespace {

// Replaces the last extension only: "town.v2.loc" with ".lox" becomes "town.v2.lox".
std::string sibling_path(const std::string& path, const char* extension) {
    return std::filesystem::path(path).replace_extension(extension).string();
}

std::unique_ptr<Input_stream> open_configuration(const std::string& locator_path) {
    auto file = std::make_unique<Plain_file>();
    file->initialize(sibling_path(locator_path, ".locb"));
    return file;
}

// Also gives their types to the output fields that leave them to the data.
std::shared_ptr<Data_manager> load_reference_data(Vurido_configuration& configuration,
                                                  std::shared_ptr<Stream_factory> file,
                                                  const Geocoder_settings& settings,
                                                  std::shared_ptr<Memory_manager> memory_manager) {
    Data_manager_impl::Parameters parameters;
    parameters.memory_manager = std::move(memory_manager);
    parameters.field_indexes = configuration.field_indexes;
    parameters.word_separators = configuration.get_dictionaries_word_separators();
    parameters.search_modes = configuration.get_dictionaries_search_modes();
    // The setting says the opposite of the parameter: preloading on means lazy loading off.
    parameters.lazy_dictionaries = !settings.preload_dictionaries;
    parameters.cache_relations = settings.cache_relations;
    parameters.exclude_redundant_relations = settings.exclude_redundant_relations;
    const auto data = std::make_shared<Data_manager_impl>();
    data->initialize(parameters, std::move(file));

    // Has to happen before list_fields_ builds the public field lists from these same outputs. A
    // field with index -1 has no data column to take a type from and stays unknown.
    for (Mapping_schema::Output_field& field : configuration.mapping_schema.output_fields) {
        if (field.type == Value_type::unknown && field.datasource_index != -1)
            field.type = data->get_field_type(field.datasource_index);
    }
    return data;
}

Field describe_input(const Field_impl& input) {
    return {
        .required = input.required, .name = input.name, .alias = input.alias, .type = input.type};
}

} // namespace

// The configuration stream is a temporary that lives until the delegated constructor returns, so
// nothing may keep a reference to it after that.
Vurido_locator::Vurido_locator(const std::string& path, Property_set* properties,
                               const Geocoder_settings& settings,
                               std::shared_ptr<Locator_family> family)
    : Vurido_locator(
          *open_configuration(path),
          [&] { return Stream_factory::open_stream_factory(sibling_path(path, ".lox")); },
          properties, settings, std::move(family)) {}

// `family` must not be null: its memory manager is used for loading data and its mutex by each
// search.
Vurido_locator::Vurido_locator(Input_stream& configuration,
                               const std::function<std::shared_ptr<Stream_factory>()>& open_data,
                               Property_set* properties, const Geocoder_settings& settings,
                               std::shared_ptr<Locator_family> family)
    : family_(std::move(family)),
      configuration_(std::make_shared<Vurido_configuration>(configuration, properties)) {
    std::shared_ptr<Data_manager> data;
    // Without data-source fields `open_data` is never called, and the parser gets a null data
    // manager.
    if (configuration_->requires_data())
        data = load_reference_data(*configuration_, open_data(), settings, family_->memory_manager);
    parser_ = std::make_unique<Parser>(configuration_, std::move(data));
    // Checked before read_properties_, which needs the reference to convert the side offset. Later
    // code can then use the reference without a null check.
    if (!configuration_->spatial_reference)
        throw Unsupported_spatial_reference_exception("", Common::Library::geocoding);
    // Comes before list_fields_, which reads supports_intersections_.
    read_properties_();
    list_fields_();
}

// Defined here because the header only declares Parser, and unique_ptr needs the complete type to
// delete it.
Vurido_locator::~Vurido_locator() = default;

void Vurido_locator::read_properties_() {
    const auto number = [&](const char* name, double default_value) {
        return configuration_->get_property(name, Variant(default_value)).to_double();
    };
    minimum_match_score_ = number("MinimumMatchScore", 90);
    minimum_candidate_score_ = number("MinimumCandidateScore", 10);
    exact_presearch_ = configuration_->get_property("ExactPresearch").to_bool();
    supports_intersections_ = configuration_->get_property("supportsIntersections").to_bool();
    description_ = to_utf8(configuration_->get_property("Description").to_wstring());

    // The offset is converted once, here, so that requests can add it to distances in the
    // locator's units. The default of 20 feet becomes about 6.1 in a reference measured in meters.
    const Variant unit = configuration_->get_property("SideOffsetUnits", Variant(L"Feet"));
    side_offset_ = get_distance_in_units(configuration_->spatial_reference, unit.to_unit_type(),
                                         number("SideOffset", 20));
}

void Vurido_locator::list_fields_() {
    if (configuration_->single_line_field)
        single_line_field_ = describe_input(*configuration_->single_line_field);
    for (const Field_impl& input : configuration_->multiline_fields)
        address_fields_.push_back(describe_input(input));

    const auto& outputs = configuration_->mapping_schema.output_fields;
    append_output_defs_to_fields(outputs, candidate_fields_);
    // An intersection joins two streets, so stored outputs are listed twice, told apart by "1" and
    // "2", while computed ones appear once. Without support the list stays empty.
    if (supports_intersections_) {
        std::vector<Field>& fields = intersection_candidate_fields_;
        append_output_defs_to_fields(outputs, fields, "", Output_field_kind::computed);
        append_output_defs_to_fields(outputs, fields, "1", Output_field_kind::stored);
        append_output_defs_to_fields(outputs, fields, "2", Output_field_kind::stored);
    }
}

// The reference never changes, so nobody has to wait for a request to end.
std::shared_ptr<Geometry::Spatial_reference> Vurido_locator::get_spatial_reference() const {
    return configuration_->spatial_reference;
}

void Vurido_locator::geocode_address(
    const std::unordered_map<std::string, std::string>& address, bool matches_only, bool optimistic,
    const std::vector<std::string>* out_fields,
    const std::shared_ptr<Geometry::Envelope>& search_extent,
    const std::shared_ptr<Geometry::Spatial_reference>& out_spatial_reference,
    std::vector<Address_candidate>& results) {
    results.clear();
    if (address.empty())
        throw Required_field_missing_exception("", Common::Library::geocoding);
    Geometry_reprojector reprojector;
    reprojector.initialize(get_spatial_reference(), out_spatial_reference);
    std::shared_ptr<Geometry::Envelope> extent;
    // A null or empty extent leaves `extent` null, so the parser gets no area to search in.
    if (search_extent && !search_extent->is_empty())
        extent = std::make_shared<Geometry::Envelope>(
            reprojector.to_internal(search_extent)->get_envelope_2D());

    // Held until the results are written, and shared by the whole family, so a request to one
    // locator also waits for those to its relatives.
    const std::lock_guard lock(family_->mutex);
    auto candidates = parser_->find_address(address, optimistic, exact_presearch_, extent);
    // The exact search stands only if its first candidate has a full score of 1. With a first
    // score of 0.97, or no candidates, its list is thrown away and replaced by that of a full
    // search.
    if (exact_presearch_ && (candidates.empty() || candidates.front()->get_score() < 1))
        candidates = parser_->find_address(address, optimistic, false, extent);

    Mapping_schema& schema = configuration_->mapping_schema;
    const Candidate_writer writer(schema.output_record, schema.output_fields, out_fields,
                                  !optimistic, reprojector);
    // Candidates score from 0 to 1, thresholds from 0 to 100. With the defaults, a score of 0.85
    // counts as 85: too low for a match (90), enough for a candidate (10).
    const double threshold = matches_only ? minimum_match_score_ : minimum_candidate_score_;
    std::vector<Address_candidate> found;
    for (const std::shared_ptr<Candidate>& candidate : candidates) {
        if (candidate->get_score() * 100 >= threshold)
            found.push_back(writer.wrap_candidate(*candidate));
    }
    // Filled only at the end, so an exception on the way leaves the caller with an empty list.
    results = std::move(found);
}

void Vurido_locator::reverse_geocode(
    const Geometry::Point& point, double distance, bool intersection,
    const std::vector<std::string>* out_fields,
    const std::shared_ptr<Geometry::Spatial_reference>& out_spatial_reference,
    std::vector<Address_candidate>& results) {
    results.clear();
    if (intersection && !supports_intersections_)
        throw Intersections_not_supported_exception("", Common::Library::geocoding);
    // Written as a negation so that a NaN distance is turned away too; `distance <= 0` would let
    // it through.
    if (!(distance > 0) || point.is_empty())
        return;
    Geometry_reprojector reprojector;
    reprojector.initialize(get_spatial_reference(), out_spatial_reference);
    // Works on a clone, since the caller's point is const and `place` may be shifted below.
    const auto place =
        std::dynamic_pointer_cast<Geometry::Point>(reprojector.to_internal(point.clone()));
    if (!place || place->is_empty())
        return; // the locator's projection does not reach there
    const double tolerance =
        get_distance_in_units(get_spatial_reference(), Unit_type::meters, distance);

    const std::lock_guard lock(family_->mutex);
    const std::string kind = intersection ? "Intersection" : "Address";
    // Reads `place` anew at each call, so a changed x takes effect in the next search.
    const auto find_nearest = [&] {
        return parser_->find_location(*place, side_offset_ + tolerance, tolerance, kind);
    };
    std::shared_ptr<Candidate> candidate;
    if (const double x = place->get_x();
        std::abs(x) > 180 && get_spatial_reference()->get_coordinate_system_type() ==
                                 Geometry::Spatial_reference::geographic) {
        // A map that wraps around goes on beyond the date line; few locators do.
        place->set_x(std::remainder(x, 360));
        candidate = find_nearest();
        // Put back before the second search, which tries the place as it was given if the wrapped
        // one found nothing.
        place->set_x(x);
    }
    if (!candidate)
        candidate = find_nearest();
    if (!candidate)
        return;
    Mapping_schema& schema = configuration_->mapping_schema;
    const Candidate_writer writer(schema.output_record,
                                  schema.reverse_geocodings.at(kind).output_fields, out_fields,
                                  false, reprojector);
    results.push_back(writer.wrap_candidate(*candidate));
    // Replaces whatever score the candidate brought, so a place found by nearness reports 100.
    results.back().score = 100;
}

} // namespace Vorl_runtimecore::Geocoding

#pragma once

#include "core/geocoding/base/property_set.h"
#include "core/geocoding/locators/locator_factory.h"

#include <functional>
#include <optional>

namespace Vorl_runtimecore::Geocoding {

class Input_stream;
class Parser;
class Stream_factory;
class Vurido_configuration;

// A Vurido_locator is a single locator: beside its ".loc" file lie its configuration, a ".locb"
// file, and its reference data, a ".lox" file, which it keeps open. Requests run one at a time.
class Vurido_locator final : public Geocoder {
public:
    // `properties`, which may be null, win over those of the configuration.
    Vurido_locator(const std::string& path, Property_set* properties,
                   const Geocoder_settings& settings, std::shared_ptr<Locator_family> family);

    // Reads open files. The data is asked for only by a configuration that has data-source fields.
    Vurido_locator(Input_stream& configuration,
                   const std::function<std::shared_ptr<Stream_factory>()>& open_data,
                   Property_set* properties, const Geocoder_settings& settings,
                   std::shared_ptr<Locator_family> family);
    ~Vurido_locator() override;

    const std::vector<Field>& get_address_fields() const override { return address_fields_; }
    const std::vector<Field>& get_candidate_fields() const override { return candidate_fields_; }
    const std::vector<Field>& get_intersection_candidate_fields() const override {
        return intersection_candidate_fields_;
    }
    const Field* get_single_line_field() const override {
        return single_line_field_ ? &*single_line_field_ : nullptr;
    }
    const std::string& get_geocoder_description() const override { return description_; }
    std::shared_ptr<Geometry::Spatial_reference> get_spatial_reference() const override;

    void geocode_address(const std::unordered_map<std::string, std::string>& address,
                         bool matches_only, bool optimistic,
                         const std::vector<std::string>* out_fields,
                         const std::shared_ptr<Geometry::Envelope>& search_extent,
                         const std::shared_ptr<Geometry::Spatial_reference>& out_spatial_reference,
                         std::vector<Address_candidate>& results) override;

    void reverse_geocode(const Geometry::Point& point, double distance, bool intersection,
                         const std::vector<std::string>* out_fields,
                         const std::shared_ptr<Geometry::Spatial_reference>& out_spatial_reference,
                         std::vector<Address_candidate>& results) override;

private:
    void read_properties_();
    void list_fields_();

    std::shared_ptr<Locator_family> family_;
    std::shared_ptr<Vurido_configuration> configuration_;
    std::unique_ptr<Parser> parser_;

    std::string description_;
    std::vector<Field> candidate_fields_;
    std::vector<Field> intersection_candidate_fields_;
    std::vector<Field> address_fields_;
    std::optional<Field> single_line_field_;

    double side_offset_ = 0;         // of houses from their street, in the locator's units
    double minimum_match_score_ = 0; // this and the next run from 0 to 100
    double minimum_candidate_score_ = 0;
    bool exact_presearch_ = false;
    bool supports_intersections_ = false;
};

} // namespace Vorl_runtimecore::Geocoding

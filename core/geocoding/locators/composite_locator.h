#pragma once

#include "core/geocoding/locators/locator_factory.h"

#include <optional>

namespace Vorl_runtimecore::Geocoding {

// A Composite_locator has no data of its own: it asks its members in the order of its file, and
// names the one that found a result in the attribute "Loc_name".
class Composite_locator final : public Geocoder {
public:
    // Throws Invalid_locator_properties_exception for lists of fields that differ in length, and,
    // unless the file says to skip it, for a member that cannot be opened or contains this one. Too
    // many members in all are never skipped.
    Composite_locator(const std::string& path, const Locator_property_map& properties,
                      const Geocoder_settings& settings,
                      const std::shared_ptr<Locator_family>& family);

    const std::vector<Field>& get_address_fields() const override { return address_fields_; }
    const std::vector<Field>& get_candidate_fields() const override { return candidate_fields_; }
    const std::vector<Field>& get_intersection_candidate_fields() const override {
        return intersection_candidate_fields_;
    }
    const Field* get_single_line_field() const override {
        return single_line_field_ ? &*single_line_field_ : nullptr;
    }
    const std::string& get_geocoder_description() const override { return description_; }
    std::shared_ptr<Geometry::Spatial_reference> get_spatial_reference() const override {
        return spatial_reference_;
    }

    // Gives the results of all members that have the inputs they require.
    void geocode_address(const std::unordered_map<std::string, std::string>& address,
                         bool matches_only, bool optimistic,
                         const std::vector<std::string>* out_fields,
                         const std::shared_ptr<Geometry::Envelope>& search_extent,
                         const std::shared_ptr<Geometry::Spatial_reference>& out_spatial_reference,
                         std::vector<Address_candidate>& results) override;

    // Gives the results of the first member that has any.
    void reverse_geocode(const Geometry::Point& point, double distance, bool intersection,
                         const std::vector<std::string>* out_fields,
                         const std::shared_ptr<Geometry::Spatial_reference>& out_spatial_reference,
                         std::vector<Address_candidate>& results) override;

private:
    using Address = std::unordered_map<std::string, std::string>;
    using Field_list = const std::vector<Field>& (Geocoder::*)() const;

    struct Member {
        std::unique_ptr<Geocoder> locator;
        std::vector<std::string> inputs; // the composite's field for each of its address fields
        std::string id;
    };

    void read_address_fields_(const Locator_property_map& properties);
    void load_members_(const std::string& path, const Locator_property_map& properties,
                       const Geocoder_settings& settings,
                       const std::shared_ptr<Locator_family>& family);
    std::vector<Field> merge_fields_(Field_list list) const;

    // Null unless the address consists of the single-line field.
    const std::string* single_line_of_(const Address& address) const;

    // None for a member that is not to be asked.
    std::optional<Address> address_for_(const Member& member, const Address& address) const;

    std::shared_ptr<Geometry::Spatial_reference> spatial_reference_;
    std::optional<Field> single_line_field_;
    std::vector<Field> address_fields_;
    std::string description_;
    std::vector<Member> members_;
    std::vector<Field> candidate_fields_;
    std::vector<Field> intersection_candidate_fields_;
    bool sort_candidates_ = false;
};

} // namespace Vorl_runtimecore::Geocoding

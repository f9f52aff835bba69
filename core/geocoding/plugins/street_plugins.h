#pragma once

#include "core/geocoding/plugins/geometry_helpers.h"
#include "core/geocoding/plugins/plugin_support.h"

namespace Vorl_runtimecore::Geocoding {

// A Street_sides holds the settings that place houses beside the line of a street.
struct Street_sides {
    // Converts the offsets to the units of the spatial reference.
    void initialize(Property_set& settings,
                    const std::shared_ptr<Geometry::Spatial_reference>& reference);

    // 1 for the left side, -1 for the right, and 0 for a value that names neither.
    double sign_of(std::wstring_view side) const;

    std::wstring left = L"L";
    std::wstring right = L"R";
    Arc_placement placement; // for the left side
};

// This method gives the point of an address. It takes the street's line, a percentage along it, the
// side, and optionally a side offset and an end offset in the place of the settings.
class Plugin_interpolate final : public Plain_plugin {
public:
    void calculate(Value_buffer* parameters, Property_set* properties, Variant& result) override;

private:
    void read_settings_(Property_set& settings, const Field_positions&) override;

    Street_sides sides_;
};

// This method takes a point, a distance and the candidate of a street side, and makes a candidate
// for the house of its range that is nearest to the point, if that is nearer than the distance.
//
// The house has the properties "House", "Pct_along" (from 0 to 1), "Distance", "X" and "Y".
class Plugin_generate_houses_from_range final : public Plain_plugin {
public:
    void calculate(Value_buffer* parameters, Property_set* properties, Variant& result) override;

private:
    void read_settings_(Property_set& settings, const Field_positions& fields) override;
    bool may_be_near_(const Geometry::Geometry& line, Geometry::Point_2D location,
                      double distance) const;

    Street_sides sides_;
    std::size_t from_field_ = 0;
    std::size_t to_field_ = 0;
    std::size_t side_field_ = 0;
};

// This method takes two arrays of street candidates, and makes a candidate for each pair of them
// that end at the same vertex. Its sources are copies of the two, each with its own "Pct_along".
class Plugin_intersection final : public Plain_plugin {
public:
    void calculate(Value_buffer* parameters, Property_set* properties, Variant& result) override;
};

// This method finds the nearest vertex at which two streets of different names end.
//
// A session starts with a point and a distance, is given one street candidate after the other, and
// finishes with a candidate whose sources are the two streets, if there is one.
class Plugin_reverse_intersection final : public Plain_plugin {
public:
    bool requires_session() const override { return true; }
    void start_session(Value_buffer* parameters) override;
    void calculate(Value_buffer* parameters, Property_set* properties, Variant& result) override;
    void finish_session(Property_set* properties, Variant& result) override;

private:
    struct Street_end {
        Geometry::Point point;
        double distance;
        std::shared_ptr<Candidate> street;
        std::vector<Variant> names;
    };

    void read_settings_(Property_set& settings, const Field_positions& fields) override;
    void add_end_(Street_end end);

    bool geographic_ = true;
    std::vector<std::size_t> name_fields_;

    Geometry::Point_2D location_{0, 0};
    double x_scale_ = 1;
    double search_distance_ = 0;
    double best_distance_ = std::numeric_limits<double>::max();
    std::shared_ptr<Candidate> best_;
    std::vector<Street_end> pending_ends_; // the first one seen at each vertex
};

} // namespace Vorl_runtimecore::Geocoding

#pragma once

#include "core/geocoding/base/candidate.h"
#include "core/geocoding/grammar/equivalency_table.h"
#include "core/geocoding/plugins/plugin_factory.h"
#include "core/geometry/model/point.h"
#include "core/geometry/references/spatial_reference.h"

namespace Vorl_runtimecore::Geocoding {

// A Test_value is a variant that converts implicitly, so that tables of cases stay short.
struct Test_value : Variant {
    Test_value() = default;
    template <class Value>
    Test_value(Value value) : Variant(std::move(value)) {}
};

// Test_arguments is a fixed list, with something attached to its first value.
struct Test_arguments final : Value_buffer {
    explicit Test_arguments(std::vector<Test_value> list) : values(std::move(list)) {}

    std::size_t size() const override { return values.size(); }
    void get_value(std::size_t index, Variant& out) override { out = values.at(index); }
    const Variant& get_value_ex(std::size_t index) override {
        return index == 0 ? attached : Variant::null();
    }

    std::vector<Test_value> values;
    Variant attached;
};

// A Test_method is an initialized plug-in that can be called like a function.
struct Test_method {
    using Settings = std::vector<std::pair<std::string, Test_value>>;

    explicit Test_method(std::string_view name, const Settings& settings = {},
                         Equivalency_table table = {})
        : plugin(create_plugin(name)) {
        Property_set_impl set;
        for (const auto& [key, value] : settings)
            set.set_property(key, value);
        table.name = "Default";
        const std::vector tables{&table};
        plugin->initialize(set, &tables, {{"Name", 0}, {"From", 1}, {"To", 2}, {"Side", 3}});
    }

    Variant operator()(std::vector<Test_value> values, Variant attached = {}) {
        Test_arguments arguments(std::move(values));
        arguments.attached = std::move(attached);
        Variant result;
        plugin->calculate(&arguments, &properties, result);
        return result;
    }

    std::shared_ptr<Plugin_method> plugin;
    Property_set_impl properties;
};

inline std::pair<std::string, Test_value> located_in(int wkid) {
    return {"Locator.SpatialReference", Geometry::Spatial_reference::create(wkid)};
}

inline Variant property_of(Property_set& properties, const std::string& name) {
    Variant value;
    properties.get_property(name, value);
    return value;
}

inline Test_value point_value(double x, double y) {
    return std::shared_ptr<Geometry::Geometry>(std::make_shared<Geometry::Point>(x, y));
}

// How far a point, or a candidate's point, lies from a place.
inline double distance_to(const Variant& value, double x, double y) {
    const auto geometry = value.type() == Variant::Variant_type::candidate
                              ? value.candidate()->get_geometry()
                              : value.geometry();
    return Geometry::Point_2D::distance(dynamic_cast<Geometry::Point&>(*geometry).get_xy(), {x, y});
}

} // namespace Vorl_runtimecore::Geocoding

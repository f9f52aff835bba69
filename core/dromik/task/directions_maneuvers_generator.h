#pragma once

#include "core/dromik/task/directions_wording.h"
#include "core/dromik/task/maneuver_geometry_builder.h"

namespace Vorl_runtimecore::Dromik {

// A Directions_maneuvers_generator turns what was recognized along a leg into maneuvers and their
// events, with shapes, lengths, times and texts.
class Directions_maneuvers_generator {
public:
    using Maneuver = Route_result::Direction_maneuver;

    struct Options {
        const Maneuver_geometry_builder& geometry;
        Distance_units distance_units; // those that are shown
        Attribute_units time_units;    // the time attribute's; `unknown` without one
        Attribute_units length_units;  // the length attribute's
        bool use_time;                 // whether times of day are known
    };

    // The wording must outlive it. It serves one thread.
    explicit Directions_maneuvers_generator(const Directions_wording& wording);

    // An event belongs to the maneuver before it, or else to the first.
    std::vector<Maneuver> generate(const Recognition_data& data, const Options& options,
                                   const Result_groups& groups) const;

private:
    using Context = Text_generator::Context;
    using String_type = Route_result::Direction_string_type;

    struct Resource {
        std::string id;
        mutable Shared_generator generator; // made on first use
    };
    using Resources = std::map<String_type, Resource>;

    Maneuver create_maneuver_(const Context& context,
                              const Maneuver_geometry_builder& geometry) const;
    Route_result::Direction_event create_event_(const Context& context,
                                                const Maneuver_geometry_builder& geometry) const;
    void add_strings_(const Context& context, bool is_stop, Maneuver& maneuver) const;

    // The first appends even an empty text, and the second only another.
    void add_text_(const std::string& id, String_type type, const Context& context,
                   Route_result::Direction_strings& strings) const;
    void add_group_text_(const Resources& group, String_type type, const Context& context,
                         Route_result::Direction_strings& strings) const;

    const Directions_wording& wording_;
    Resources maneuver_generators_;
    Resources stop_generators_;
};

} // namespace Vorl_runtimecore::Dromik

#pragma once

#include "core/geometry/references/geographic_transformation.h"
#include "core/geometry/references/spatial_reference.h"

namespace Vorl_runtimecore::Geometry {

// How coordinates get from one spatial reference to another; `Operator_project` carries it out.
// Immutable, and usable from any thread.
class Projection_transformation {
public:
    // A horizon is the part of the world that a projection can show.
    struct Extended_params {
        // Off, the input is trusted, or folded into one world when its system is pannable.
        bool clip_input_to_horizon = true;
        bool clip_output_to_horizon = true;
    };

    // Chooses the datum shift: the best one for `area_of_interest`, which is in the input's
    // coordinates, or without an area the one that is meant for the region of each point, and the
    // usual one for the two datums elsewhere. Where an installed grid has data, that comes first.
    // The result may be that of an earlier call. Throws the invalid-argument error for a null
    // reference, and once the IO error for a malformed "gtdefaults.json".
    static std::shared_ptr<Projection_transformation>
    create(const std::shared_ptr<Spatial_reference>& input,
           const std::shared_ptr<Spatial_reference>& output, Envelope_2D area_of_interest = {});

    // With the given datum shift, which it locks, or none. Null `params` stand for the defaults.
    // Throws the invalid-argument error for a null reference, and for a shift with a local one.
    static std::shared_ptr<Projection_transformation>
    create_ex(const std::shared_ptr<Spatial_reference>& input,
              const std::shared_ptr<Spatial_reference>& output,
              std::shared_ptr<Composite_geographic_transformation> datum_shift = nullptr,
              const Extended_params* params = nullptr);

    virtual ~Projection_transformation() = default;

    virtual const std::shared_ptr<Spatial_reference>& get_input_SR() const = 0;
    virtual const std::shared_ptr<Spatial_reference>& get_output_SR() const = 0;

    // Null when there is no datum shift.
    virtual const std::shared_ptr<Composite_geographic_transformation>&
    get_geographic_transformations() const = 0;

    // Whether coordinates stay as they are.
    virtual bool is_identity() const = 0;
    virtual Extended_params get_extended_params() const = 0;

    // The way back, with the default parameters.
    virtual std::shared_ptr<Projection_transformation> get_inverse() const = 0;

    // Compares the references and the datum shift.
    bool equals(const Projection_transformation& other) const;

private:
    friend class Projection_transformation_impl; // the only implementation

    Projection_transformation() = default;
};

} // namespace Vorl_runtimecore::Geometry

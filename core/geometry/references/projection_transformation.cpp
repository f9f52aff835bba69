/*
 * Binds two spatial references and an optional datum shift into one object that is complete once
 * constructed. The constructor does all checking and decides whether coordinates stay as they are;
 * `create_ex` is the way in, also for `get_inverse`, so inverses pass the same checks. References
 * and shift are shared with the caller, not copied.
 */
#include "core/geometry/references/projection_transformation.h"

#include "core/geometry/model/geometry_exception.h"
#include "core/geometry/references/geographic_transformation_impl.h"

namespace Vorl_runtimecore::Geometry {

class Projection_transformation_impl final : public Projection_transformation {
public:
    Projection_transformation_impl(std::shared_ptr<Spatial_reference> input,
                                   std::shared_ptr<Spatial_reference> output,
                                   std::shared_ptr<Composite_geographic_transformation> datum_shift,
                                   Extended_params params)
        : input_(std::move(input)), output_(std::move(output)) {
        // Comes first, since everything below dereferences both pointers.
        if (!input_ || !output_)
            throw_invalid_argument_exception("!input_SR || !output_SR");
        // One and the same object on both sides: `identity_` keeps its initial true, and the shift
        // and parameters stay at their defaults.
        if (input_ == output_)
            return;
        if (input_->get_coordinate_system_type() == Spatial_reference::local ||
            output_->get_coordinate_system_type() == Spatial_reference::local) {
            if (datum_shift)
                throw_invalid_argument_exception("geog_tran");
            // A local system has no place on Earth, so the unit alone decides: metres to metres is
            // an identity, feet to metres is not.
            identity_ = input_->get_unit()->equals(*output_->get_unit());
            return;
        }
        identity_ = input_->equal_horizontal(*output_);
        params_ = params;
        datum_shift_ = std::move(datum_shift);
        // Goes through the member, because the argument has been moved from by now.
        if (datum_shift_)
            static_cast<Composite_geographic_transformation_impl&>(*datum_shift_).lock();
    }

    const std::shared_ptr<Spatial_reference>& get_input_SR() const override { return input_; }
    const std::shared_ptr<Spatial_reference>& get_output_SR() const override { return output_; }
    const std::shared_ptr<Composite_geographic_transformation>&
    get_geographic_transformations() const override {
        return datum_shift_;
    }
    bool is_identity() const override { return identity_; }
    Extended_params get_extended_params() const override { return params_; }
    std::shared_ptr<Projection_transformation> get_inverse() const override {
        // Swaps the references and inverts the shift, building a new object on each call. Leaving
        // out the last argument is what resets the parameters to their defaults.
        return create_ex(output_, input_, datum_shift_ ? datum_shift_->get_inverse() : nullptr);
    }

private:
    std::shared_ptr<Spatial_reference> input_;
    std::shared_ptr<Spatial_reference> output_;
    std::shared_ptr<Composite_geographic_transformation> datum_shift_;
    Extended_params params_;
    bool identity_ = true;
};

std::shared_ptr<Projection_transformation> Projection_transformation::create_ex(
    const std::shared_ptr<Spatial_reference>& input,
    const std::shared_ptr<Spatial_reference>& output,
    std::shared_ptr<Composite_geographic_transformation> datum_shift,
    const Extended_params* params) {
    return std::make_shared<Projection_transformation_impl>(input, output, std::move(datum_shift),
                                                            params ? *params : Extended_params());
}

bool Projection_transformation::equals(const Projection_transformation& other) const {
    const auto& mine = get_geographic_transformations();
    const auto& theirs = other.get_geographic_transformations();
    // With a shift on both sides their contents are compared; otherwise the pointers are, which
    // match only when both are null. The extended parameters do not count.
    return get_input_SR()->equals(*other.get_input_SR()) &&
           get_output_SR()->equals(*other.get_output_SR()) &&
           (mine && theirs ? mine->equals(*theirs) : mine == theirs);
}

} // namespace Vorl_runtimecore::Geometry

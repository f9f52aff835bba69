// `Projection_transformation::create`: choosing the datum shift, and remembering the choice.

#include "core/geometry/model/envelope.h"
#include "core/geometry/projecting/operator_project.h"
#include "core/geometry/references/default_transformations.h"
#include "core/geometry/references/geographic_transformation_impl.h"
#include "core/geometry/references/object_cache_table.h"
#include "core/geometry/references/spatial_reference_impl.h"

namespace Vorl_runtimecore::Geometry {
namespace {

using Datum_shift = std::shared_ptr<Composite_geographic_transformation>;

struct Proj_transform_key {
    std::shared_ptr<Spatial_reference> input;
    std::shared_ptr<Spatial_reference> output;
    Envelope_2D area;

    std::int64_t get_hash_code() const {
        return input->get_hash_code() + 53 * output->get_hash_code();
    }

    // Callers read the references of the result, so those must have their ids and tolerances too.
    bool equals(const Proj_transform_key& other) const {
        const auto same = [](const Spatial_reference& a, const Spatial_reference& b) {
            return a.equals(b) && a.get_ID() == b.get_ID() &&
                   a.get_vertical_ID() == b.get_vertical_ID();
        };
        return same(*input, *other.input) && same(*output, *other.output) &&
               area.equals(other.area);
    }
};

struct Projection_cache {
    std::mutex mutex;
    Object_cache_table<Proj_transform_key, std::shared_ptr<Projection_transformation>> table{10};
};

// In degrees from Greenwich; `xmin` lies east of `xmax` when it crosses the antimeridian.
Envelope_2D area_on_the_globe(const Spatial_reference_impl& reference, Envelope_2D area) {
    if (!area.is_empty() && reference.get_value().get_projcs()) {
        area = Operator_project::local()
                   ->execute(std::make_shared<Envelope>(area), reference.get_SR_to_GCS_transform(),
                             nullptr)
                   ->get_envelope_2D();
    }
    if (area.is_empty())
        return area;
    area.scale(1 / reference.get_value().get_one_degree_GCS_unit());
    area.move(reference.get_value().get_prime_meridian(), 0);
    const bool all_around = !(area.get_width() < 360);
    return {all_around ? -180 : std::remainder(area.xmin, 360), std::clamp(area.ymin, -90.0, 90.0),
            all_around ? 180 : std::remainder(area.xmax, 360), std::clamp(area.ymax, -90.0, 90.0)};
}

Datum_shift best_shift(const Spatial_reference_impl& input, const Spatial_reference_impl& output,
                       const Envelope_2D& area) {
    const std::vector<Datum_shift> ways = Composite_geographic_transformation_impl::search(
        input.get_value().get_engine_object(), output.get_value().get_engine_object(), area, 1);
    return ways.empty() ? nullptr : ways.front();
}

Datum_shift usual_shift(const Spatial_reference_impl& input, const Spatial_reference_impl& output) {
    const bool has_file = Geog_tran_defaults::has_gt_defaults();
    const Spatial_reference_impl &from = input.get_GCS_impl(), &to = output.get_GCS_impl();
    if (from.get_latest_ID() <= 0 || to.get_latest_ID() <= 0)
        return has_file ? nullptr : best_shift(input, output, {});

    Datum_shift shift = Geog_tran_quick_ID_cache::Lookup(from.get_latest_ID(), to.get_latest_ID());
    if (shift)
        return shift;
    // The engine's choice depends on the areas of the projected systems, so it must not be
    // remembered under the geographic ones.
    if (!has_file)
        return best_shift(input, output, {});
    shift = Geog_tran_defaults::look_up(from.get_latest_ID(), to.get_latest_ID());
    if (!shift)
        shift = Geog_tran_defaults::look_up(from.get_old_ID(), to.get_old_ID());
    if (!shift)
        shift = Composite_geographic_transformation::create();
    Geog_tran_quick_ID_cache::Register(from.get_latest_ID(), to.get_latest_ID(), *shift);
    return shift;
}

bool needs_no_shift(const Spatial_reference_impl& input, const Spatial_reference_impl& output) {
    if (input.get_coordinate_system_type() == Spatial_reference::local ||
        output.get_coordinate_system_type() == Spatial_reference::local)
        return true;
    const Spatial_reference_impl &from = input.get_GCS_impl(), &to = output.get_GCS_impl();
    return from.equal_horizontal(to) ||
           (from.get_latest_ID() > 0 && from.get_latest_ID() == to.get_latest_ID());
}

} // namespace

std::shared_ptr<Projection_transformation>
Projection_transformation::create(const std::shared_ptr<Spatial_reference>& input,
                                  const std::shared_ptr<Spatial_reference>& output,
                                  Envelope_2D area_of_interest) {
    if (!input || !output)
        throw_invalid_argument_exception("!input_SR || !output_SR");
    const auto &from = Spatial_reference_impl::of(*input),
               &to = Spatial_reference_impl::of(*output);
    if (needs_no_shift(from, to))
        return create_ex(input, output);

    static auto* const cache = new Projection_cache; // threads may outlive static objects
    area_of_interest.normalize();
    const Proj_transform_key key{input, output, area_of_interest};
    {
        const std::lock_guard lock(cache->mutex);
        if (const auto* known = cache->table.get(key))
            return *known;
    }

    const Envelope_2D area = area_on_the_globe(from, area_of_interest);
    const Datum_shift shift = area.is_empty() ? usual_shift(from, to) : best_shift(from, to, area);
    const auto result = create_ex(input, output, shift && shift->count() > 0 ? shift : nullptr);

    const std::lock_guard lock(cache->mutex);
    if (!cache->table.get(key))
        cache->table.add(key, result);
    return result;
}

} // namespace Vorl_runtimecore::Geometry

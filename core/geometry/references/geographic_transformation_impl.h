#pragma once

#include "core/geometry/references/engine.h"
#include "core/geometry/references/geographic_transformation.h"

#include <atomic>
#include <span>

namespace VORL_Kartix_PE {
class PeGCSExtent;
class PeGTlistExtendedEntry;
} // namespace VORL_Kartix_PE

namespace Vorl_runtimecore::Geometry {

// Whether it lies a few metres from WGS 84 at most, as surveys on the same spheroid do.
bool is_close_to_wgs84(const PE::PeGeogcs& system);

// Null for an unknown one. A search also finds some from outside the code ranges, so those count.
Engine_ptr<PE::PeGeogtran> engine_geogtran(int wkid);

class Geographic_transformation_impl final : public Geographic_transformation {
public:
    class Geogtran_wrapper; // the engine's object, shared with the inverses

    // Throws the invalid-argument error for null.
    Geographic_transformation_impl(Engine_ptr<PE::PeGeogtran> geogtran, bool inverse);
    // With an area the points outside of it count as not covered. It is in degrees from Greenwich,
    // and reaches beyond 180 where it crosses the antimeridian.
    Geographic_transformation_impl(std::shared_ptr<const Geogtran_wrapper> wrapper, bool inverse,
                                   const Envelope_2D& area = {})
        : wrapper_(std::move(wrapper)), inverse_(inverse), area_(area) {}

    // Radians per unit of the coordinates that `apply` takes, and of those it leaves.
    double get_source_factor() const;
    double get_target_factor() const;

    // Points that lie outside a grid stay where they are; `covered`, unless null, loses its flags
    // for them. Throws the IO error when the grid cannot be loaded, and the invalid-argument error
    // when the method cannot be carried out.
    void apply(Point_2D* points, int count, char* covered = nullptr) const;

    // Whether their areas have places in common.
    bool may_meet(const Geographic_transformation_impl& other) const;

    // Whether a point that `apply` would take lies in the area, or so close that the shift itself
    // may lead there.
    bool may_cover(Point_2D point) const;

    // For error messages; empty for a method without a grid.
    const std::string& get_grid_files() const;
    bool can_be_loaded() const;

    int get_ID() const override;
    int get_latest_ID() const override;
    int get_old_ID() const override;
    std::string get_text() const override;
    std::int64_t get_hash_code() const override;
    bool is_inverted() const override { return inverse_; }
    std::shared_ptr<Geographic_transformation> get_inverse() const override {
        return std::make_shared<Geographic_transformation_impl>(wrapper_, !inverse_, area_);
    }
    bool equals(const Geographic_transformation& other) const override;

private:
    // In degrees from Greenwich, for a point of either of the two systems.
    Point_2D place_(Point_2D point, int end) const;

    std::shared_ptr<const Geogtran_wrapper> wrapper_;
    bool inverse_;
    Envelope_2D area_;
};

class Composite_geographic_transformation_impl final : public Composite_geographic_transformation {
public:
    using Pointer = std::shared_ptr<Composite_geographic_transformation>;

    Composite_geographic_transformation_impl() = default;

    // Null for a way without steps.
    static Pointer create_impl(const PE::PeGTlistExtendedEntry& way);

    // `query_gt_list` between the engine's systems, whose own areas of use count too. The flags are
    // those of gtlist.h, in addition to the usual ones.
    static std::vector<Pointer> search(const PE::PeCoordsys& input, const PE::PeCoordsys& output,
                                       const Envelope_2D& area, std::size_t maximum, int flags = 0);

    // The most accurate first, and one for each choice of installed grids. Those that cannot be
    // read are left out with a line in the log, and so are ways that only pass through WGS 84: what
    // leads there and on from there does better.
    static std::vector<Pointer> search_grids(const PE::PeCoordsys& input,
                                             const PE::PeCoordsys& output, const Envelope_2D& area);

    // Ways that each serve the area that their transformations are meant for, the most accurate
    // first.
    static std::vector<Pointer> search_regions(const PE::PeCoordsys& input,
                                               const PE::PeCoordsys& output);

    // What leads the points that lie outside this one's grids or area; null for nothing.
    void set_otherwise(Pointer otherwise) { otherwise_ = std::move(otherwise); }

    // What leads all points in place of the steps, until these are changed. The steps remain what
    // is shown and written, where one way has to stand for all places.
    void set_refined(Pointer refined) { refined_ = std::move(refined); }

    void lock() { locked_ = true; }

    // Longitudes and latitudes in place; the factors are radians per unit. Returns `count`, or
    // throws as `Geographic_transformation_impl::apply` does.
    int transform(Point_2D* points, int count, double input_factor, double output_factor) const;

    int count() const override { return static_cast<int>(steps_.size()); }
    std::shared_ptr<Geographic_transformation> get_geog_tran(int index) const override {
        return steps_[checked_(index)];
    }
    void set_geog_tran(int index, std::shared_ptr<Geographic_transformation> step) override;
    void add(std::shared_ptr<Geographic_transformation> step) override;
    void remove(int index) override;
    void clear() override;
    Pointer get_inverse() const override;
    bool equals(const Composite_geographic_transformation& other) const override;
    std::int64_t get_hash_code() const override;

private:
    int checked_(int index) const;
    void begin_change_();

    // Whether any of the points may be this one's to lead; the factor is radians per unit.
    bool may_cover_(std::span<const Point_2D> points, double factor) const;

    void transform_(std::span<Point_2D> points, double input_factor, double output_factor,
                    char* covered) const;

    std::vector<std::shared_ptr<Geographic_transformation>> steps_;
    Pointer otherwise_, refined_;
    std::atomic<bool> locked_ = false;
};

} // namespace Vorl_runtimecore::Geometry

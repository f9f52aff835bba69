#pragma once

#include "core/pe_rs/facade/defs.h"
#include "core/pe_rs/geodesy/gcs_extent.h"

namespace VORL_Kartix_PE {

// A rectangle of longitudes and latitudes; see core/pe_rs/geodesy/gcs_extent.h.
class PeGCSExtent {
public:
    PeGCSExtent() = default;
    // By default in degrees from Greenwich.
    PeGCSExtent(double llon, double slat, double rlon, double nlat, double primem = 0,
                double factor = PeDefs::PE_PI180)
        : record_{llon, slat, rlon, nlat, primem, factor} {}
    explicit PeGCSExtent(const PeGCSExtent* other) : record_(other->record_) {}

    static PeGCSExtent* fromObjptr(pe_gcs_extent_t* record) {
        return reinterpret_cast<PeGCSExtent*>(record);
    }
    pe_gcs_extent_t* getObj() { return &record_; }
    const pe_gcs_extent_t* getObj() const { return &record_; }

    // Null for null.
    static const pe_gcs_extent_t* recordOf(const PeGCSExtent* extent) {
        return reinterpret_cast<const pe_gcs_extent_t*>(extent);
    }

    void clear() { record_ = {}; }

    double getLLon() const { return record_.llon; }
    double getSLat() const { return record_.slat; }
    double getRLon() const { return record_.rlon; }
    double getNLat() const { return record_.nlat; }
    double getPrimem() const { return record_.primem; }
    double getFactor() const { return record_.factor; }
    double setLLon(double value) { return record_.llon = value; }
    double setSLat(double value) { return record_.slat = value; }
    double setRLon(double value) { return record_.rlon = value; }
    double setNLat(double value) { return record_.nlat = value; }
    double setPrimem(double value) { return record_.primem = value; }
    double setFactor(double value) { return record_.factor = value; }

    bool isEmpty() const { return pe_gcs_extent_is_empty(&record_); }
    bool isWorld() const { return pe_gcs_extent_is_world(&record_); }
    bool isEqual(const PeGCSExtent* other) const {
        return pe_gcs_extent_eq(&record_, recordOf(other));
    }

    double extentArea(double a, double e2) const { return pe_gcs_extent_area(&record_, a, e2); }
    double extentAreaWGS84() const { return pe_gcs_extent_area_wgs1984(&record_); }

    // The prime meridian comes before the factor here, and after it in the engine.
    int gcs_extent_relation(double lon, double lat, double primem, double factor) const {
        return pe_gcs_extent_relation(&record_, lon, lat, factor, primem);
    }
    bool gcs_extent_inside(double lon, double lat, double primem, double factor) const {
        return pe_gcs_extent_inside(&record_, lon, lat, factor, primem);
    }

    // `pieces` has room for two.
    static int gcs_extent_intersect(const PeGCSExtent* a, const PeGCSExtent* b,
                                    PeGCSExtent* pieces) {
        return pe_gcs_extent_intersect(recordOf(a), recordOf(b),
                                       reinterpret_cast<pe_gcs_extent_t*>(pieces));
    }

private:
    pe_gcs_extent_t record_;
};

static_assert(sizeof(PeGCSExtent) == sizeof(pe_gcs_extent_t));

} // namespace VORL_Kartix_PE

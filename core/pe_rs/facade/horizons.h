#pragma once

#include "core/pe_rs/facade/objects.h"
#include "core/pe_rs/horizons/horizon.h"
#include "core/pe_rs/objects/pcsinfo.h"

namespace VORL_Kartix_PE {

// One part of a horizon; see core/pe_rs/horizons/horizon.h. `PeProjcs` makes arrays of them.
class PeHorizon {
public:
    // Frees a whole array, or null.
    static void Delete(PeHorizon* parts) { pe_horizon_del(reinterpret_cast<pe_horizon_t*>(parts)); }

    int getNump() const { return record_.nump; }
    int getKind() const { return record_.kind; }
    int getInclusive() const { return record_.inclusive; }
    int getReplicate() const { return record_.replicate; }
    int getSize() const { return record_.size; }
    auto getCoord() const -> double (*)[2] { return record_.coord; }

private:
    pe_horizon_t record_;
};

static_assert(sizeof(PeHorizon) == sizeof(pe_horizon_t));

// The shape of a projected system's world; see core/pe_rs/objects/pcsinfo.h.
class PePCSInfo {
public:
    PePCSInfo() = delete;

    // A new record for `Delete`, or null.
    static PePCSInfo* generate(const PeProjcs* projcs, int mode = 1) {
        return fromObjptr(pe_pcsinfo_generate_extended(projcs->getObj(), mode));
    }
    void Delete() { pe_pcsinfo_del(getObj()); }

    static PePCSInfo* fromObjptr(pe_pcsinfo_t* info) { return reinterpret_cast<PePCSInfo*>(info); }
    pe_pcsinfo_t* getObj() { return reinterpret_cast<pe_pcsinfo_t*>(this); }

    double getCentralMeridian() const { return record_.central_meridian; }
    double getDomainMinx() const { return record_.domain_minx; }
    double getDomainMiny() const { return record_.domain_miny; }
    double getDomainMaxx() const { return record_.domain_maxx; }
    double getDomainMaxy() const { return record_.domain_maxy; }

    int getNorthPoleLocation() const { return field_(PE_PCSINFO_NORTH_POLE_LOCATION_SHIFT); }
    int getNorthPoleGeometry() const { return field_(PE_PCSINFO_NORTH_POLE_GEOMETRY_SHIFT); }
    int getSouthPoleLocation() const { return field_(PE_PCSINFO_SOUTH_POLE_LOCATION_SHIFT); }
    int getSouthPoleGeometry() const { return field_(PE_PCSINFO_SOUTH_POLE_GEOMETRY_SHIFT); }

    bool isHorizonEdgeDuplicated() const { return has_(PE_PCSINFO_HORIZON_EDGE_DUPLICATED); }
    bool isHorizonConvexHull() const { return has_(PE_PCSINFO_HORIZON_CONVEX_HULL); }
    bool isEntireWorld() const { return has_(PE_PCSINFO_ENTIRE_WORLD); }
    bool isDensificationNeeded() const { return has_(PE_PCSINFO_DENSIFICATION_NEEDED); }
    bool isCentralMeridianVertical() const { return has_(PE_PCSINFO_CENTRAL_MERIDIAN_VERTICAL); }
    bool isDomainPresent() const { return has_(PE_PCSINFO_DOMAIN_PRESENT); }
    bool isPcsLineHorizonPresent() const { return has_(PE_PCSINFO_PCS_LINE_HORIZON_PRESENT); }
    bool isGcsHorizonMultiOverlap() const { return has_(PE_PCSINFO_GCS_HORIZON_MULTI_OVERLAP); }
    bool isPannableRectangle() const { return has_(PE_PCSINFO_PANNABLE_RECTANGLE); }

private:
    int field_(int shift) const { return (record_.flags >> shift) & 3; }
    bool has_(std::uint32_t flag) const { return record_.flags & flag; }

    pe_pcsinfo_t record_;
};

} // namespace VORL_Kartix_PE

#pragma once

#include "core/pe_rs/facade/extent.h"
#include "core/pe_rs/facade/numbers.h"
#include "core/pe_rs/facade/objects.h"
#include "core/pe_rs/transformations/geog_to_geog.h"
#include "core/pe_rs/transformations/gtlist.h"

namespace VORL_Kartix_PE {

// Moves points between datums; see core/pe_rs/transformations/geog_to_geog.h.
class PeGTTransformations {
public:
    PeGTTransformations() = delete;

    static int geogToGeog(const PeGeogtran* geogtran, int n, double (*coord)[2], double* heights,
                          int direction) {
        return pe_geog_to_geog(geogtran->getObj(), n, coord, heights, direction);
    }
    static int geog1ToGeog2(const PeGeogtran* geogtran, int n, double (*coord)[2],
                            double* heights) {
        return geogToGeog(geogtran, n, coord, heights, 0);
    }
    static int geog2ToGeog1(const PeGeogtran* geogtran, int n, double (*coord)[2],
                            double* heights) {
        return geogToGeog(geogtran, n, coord, heights, 1);
    }
};

// One step of a way between two datums.
class PeGTlistExtendedGTs {
public:
    // Lent.
    PeGeogtran* getGeogtran() const { return PeGeogtran::fromObjptr(record_.geogtran); }
    int getDirection() const { return record_.direction; }

private:
    pe_gtlist_step_t record_{};
};

// A way between two datums. In a list, one of 0 steps marks the end.
class PeGTlistExtendedEntry {
public:
    static PeGTlistExtendedEntry* fromObjptr(pe_gtlist_entry_t* record) {
        return reinterpret_cast<PeGTlistExtendedEntry*>(record);
    }
    pe_gtlist_entry_t* getObj() const {
        return reinterpret_cast<pe_gtlist_entry_t*>(const_cast<PeGTlistExtendedEntry*>(this));
    }

    // Free a single entry and a whole list, or null.
    void Delete() { pe_factory_gtlist_ext_entry_del(getObj()); }
    static void Delete(PeGTlistExtendedEntry* list) { pe_factory_gtlist_ext_del(list->getObj()); }

    int getSteps() const { return record_.steps; }
    int getIntersectMode() const { return record_.intersect_mode; }
    double getPercent() const { return record_.percent; }
    double getAccuracy() const { return record_.accuracy; }
    // Lent.
    PeGTlistExtendedGTs* getEntries() const {
        return reinterpret_cast<PeGTlistExtendedGTs*>(record_.entries);
    }

private:
    pe_gtlist_entry_t record_{};
};

static_assert(sizeof(PeGTlistExtendedGTs) == sizeof(pe_gtlist_step_t) &&
              sizeof(PeGTlistExtendedEntry) == sizeof(pe_gtlist_entry_t));

// The search for ways between two datums; see core/pe_rs/transformations/gtlist.h.
class PeGTlistExtended {
public:
    PeGTlistExtended() = delete;

    // A list for the static `PeGTlistExtendedEntry::Delete`, or null.
    static PeGTlistExtendedEntry* getGTlist(const PeCoordsys* from, const PeCoordsys* to, int steps,
                                            int flags, const char* folder,
                                            const PeGCSExtent* extent, PeInteger* count) {
        return PeGTlistExtendedEntry::fromObjptr(
            pe_factory_gtlist_extended(from->getObj(), to->getObj(), steps, flags, folder,
                                       PeGCSExtent::recordOf(extent), PeInteger::slot(count)));
    }
    static PeGTlistExtendedEntry* getGTlist(const PeCoordsys* from, const PeCoordsys* to, int steps,
                                            int flags, const PeGCSExtent* extent,
                                            PeInteger* count) {
        return getGTlist(from, to, steps, flags, nullptr, extent, count);
    }

    // These three make a single entry for its own `Delete`, or null.
    static PeGTlistExtendedEntry* find(const PeCoordsys* from, const PeCoordsys* to, int steps,
                                       int flags, const char* folder, const PeGCSExtent* extent) {
        return PeGTlistExtendedEntry::fromObjptr(pe_factory_gtlist_find(
            from->getObj(), to->getObj(), steps, flags, folder, PeGCSExtent::recordOf(extent)));
    }
    static PeGTlistExtendedEntry* find(const PeCoordsys* from, const PeCoordsys* to, int steps,
                                       int flags, const PeGCSExtent* extent) {
        return find(from, to, steps, flags, nullptr, extent);
    }
    static PeGTlistExtendedEntry* construct(const PeCoordsys* from, const PeCoordsys* to,
                                            const PeGeogtran* const* geogtrans, int n) {
        return PeGTlistExtendedEntry::fromObjptr(
            pe_factory_gtlist_construct(from->getObj(), to->getObj(),
                                        reinterpret_cast<const pe_object_t* const*>(geogtrans), n));
    }

    static int geogToGeog(const PeGTlistExtendedEntry* entry, int n, double (*coord)[2],
                          double* heights, int direction) {
        return pe_factory_gtlist_geog_to_geog(entry->getObj(), n, coord, heights, direction);
    }
};

} // namespace VORL_Kartix_PE

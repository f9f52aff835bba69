// Copying, ordering and applying the ways that gtlist.cpp finds.

#include "core/pe_rs/transformations/gtlist_entries.h"

#include "core/pe_rs/factory/factory.h"
#include "core/pe_rs/geodesy/angles.h"
#include "core/pe_rs/objects/objects.h"
#include "core/pe_rs/transformations/geog_to_geog.h"

#include <algorithm>
#include <new>
#include <utility>

namespace {

// The system that a step starts from when it is taken in `direction`.
const pe_object_t* step_source(const pe_object_t* geogtran, int direction) {
    // Called with `1 - direction`, this gives the system where the step ends.
    return direction == 0 ? pe_geogtran_geogcs1(geogtran) : pe_geogtran_geogcs2(geogtran);
}

double unit_of_system(const pe_object_t* geogcs) {
    return pe_angunit_factor(pe_geogcs_unit(geogcs));
}

// Percentages of one area, reached by different ways of rounding, must tie.
int compare_loosely(double a, double b) {
    return pe_eq_eps(a, b, 1e-12) ? 0 : a < b ? -1 : 1;
}

// The last resort among ways that are otherwise equal: fewer steps first, then the lower code at
// the first step that differs. The codes are compared only when the numbers of steps agree, so
// both ways have an entry at `i`.
int compare_steps(const pe_gtlist_entry_t& a, const pe_gtlist_entry_t& b) {
    int order = compare_loosely(a.steps, b.steps);
    for (int i = 0; order == 0 && i < a.steps; ++i)
        order = compare_loosely(pe_geogtran_code(a.entries[i].geogtran),
                                pe_geogtran_code(b.entries[i].geogtran));
    return order;
}

// The orders are listed from the most to the least important. All are computed before the call, so
// none may depend on an earlier one having been a tie.
int first_difference(std::initializer_list<int> orders) {
    const auto found = std::ranges::find_if(orders, [](int order) { return order != 0; });
    return found == orders.end() ? 0 : *found;
}

} // namespace

// pe_factory_gtlist_extended takes null from here, for a system that was given, as a reason to
// fail.
const pe_object_t* pe_gtlist_geogcs(const pe_object_t* coordsys) {
    return pe_geogcs_p(coordsys) ? coordsys : pe_projcs_geogcs(coordsys);
}

// A single entry is a list of one, so that there is one way to make and to delete them.
pe_gtlist_entry_t* pe_gtlist_copy_entries(const pe_gtlist_entry_t* entries, int count) {
    // One entry more than asked for, all zeroed: the end mark is there from the start, and a
    // half-filled list can be deleted on any early return.
    std::unique_ptr<pe_gtlist_entry_t[], decltype(&pe_factory_gtlist_ext_del)> list(
        new (std::nothrow) pe_gtlist_entry_t[count + 1](), pe_factory_gtlist_ext_del);
    for (int i = 0; list && i < count; ++i) {
        pe_gtlist_entry_t copy = entries[i];
        copy.entries = copy.steps > 0 ? new (std::nothrow) pe_gtlist_step_t[copy.steps]() : nullptr;
        if (copy.steps > 0 && !copy.entries)
            return nullptr;
        // Stored before its steps are cloned, so that a failed clone finds the array in the list
        // and frees it. The steps not reached by then hold null.
        list[i] = copy;
        for (int j = 0; j < copy.steps; ++j) {
            const pe_gtlist_step_t& step = entries[i].entries[j];
            copy.entries[j] = {pe_geogtran_clone(step.geogtran), step.direction};
            if (!copy.entries[j].geogtran)
                return nullptr;
        }
    }
    return list.release();
}

void pe_factory_gtlist_ext_del(pe_gtlist_entry_t* list) {
    // Stops at the entry of 0 steps, so a list without that end mark would be read past its end.
    for (pe_gtlist_entry_t* entry = list; entry && entry->steps > 0; ++entry) {
        for (int i = 0; i < entry->steps; ++i)
            pe_object_del(entry->entries[i].geogtran);
        delete[] entry->entries;
    }
    delete[] list;
}

// Takes what the single-entry functions return, not an entry from within a list, because the whole
// array is deleted from this address.
void pe_factory_gtlist_ext_entry_del(pe_gtlist_entry_t* entry) {
    pe_factory_gtlist_ext_del(entry);
}

pe_gtlist_entry_t* pe_factory_gtlist_ext_clone(const pe_gtlist_entry_t* entry) {
    return entry ? pe_gtlist_copy_entries(entry, 1) : nullptr;
}

pe_gtlist_entry_t* pe_factory_gtlist_find(const pe_object_t* from, const pe_object_t* to,
                                          int max_steps, int flags, const char* folder,
                                          const pe_gcs_extent_t* area) {
    // Asks for the best way alone. The number found is dropped, as null already says there was
    // none.
    int count = 1;
    return pe_factory_gtlist_extended(from, to, max_steps, flags, folder, area, &count);
}

// Follows the transformations from system to system and gives null at the first that does not
// connect. With `n` of 0 it succeeds if both systems share a geographic one, and the entry then
// has no steps.
pe_gtlist_entry_t* pe_factory_gtlist_construct(const pe_object_t* from, const pe_object_t* to,
                                               const pe_object_t* const* geogtrans, int n) {
    const pe_object_t* current = pe_gtlist_geogcs(from);
    if (!current || !pe_coordsys_p(to) || n < 0 || (n > 0 && !geogtrans))
        return nullptr;
    const std::unique_ptr<pe_gtlist_step_t[]> steps(new (std::nothrow) pe_gtlist_step_t[n]);
    if (!steps)
        return nullptr;
    for (int i = 0; i < n; ++i) {
        // Direction 1 is only a guess when the first system does not match; the next line checks
        // that the second one does.
        const int direction = !pe_geogcs_eq(pe_geogtran_geogcs1(geogtrans[i]), current);
        if (!pe_geogcs_eq(step_source(geogtrans[i], direction), current))
            return nullptr;
        steps[i] = {const_cast<pe_object_t*>(geogtrans[i]), direction}; // only to be cloned
        current = step_source(geogtrans[i], 1 - direction);
    }
    // Full coverage and an accuracy of 0 are set here, not measured.
    const pe_gtlist_entry_t entry{n, PE_EXTENTS_FIRST_WITHIN, 100, 0, steps.get()};
    return pe_geogcs_eq(current, pe_gtlist_geogcs(to)) ? pe_gtlist_copy_entries(&entry, 1)
                                                       : nullptr;
}

// Units are converted between the steps but not before the first: the points must come in the unit
// of the system they start from, and they end in that of the last.
int pe_factory_gtlist_geog_to_geog(const pe_gtlist_entry_t* entry, int n, double (*coord)[2],
                                   double* heights, int direction) {
    if (!entry || !coord || n < 0)
        return -1;
    if (n == 0 || entry->steps <= 0)
        return 0;
    int converted = n;
    double unit = 0; // that the points are in
    for (int i = 0; i < entry->steps; ++i) {
        const pe_gtlist_step_t& step = entry->entries[direction == 0 ? i : entry->steps - 1 - i];
        // Going back turns every step round: a step stored with 1 is taken with 0 when `direction`
        // is 1.
        const int way = (step.direction != 0) != (direction != 0);
        const double wanted = unit_of_system(step_source(step.geogtran, way));
        // From degrees to grads the ratio is 0.0174533 / 0.0157080, so 90 becomes 100. Before the
        // first step `unit` is still 0 and must not be used.
        if (i > 0 && !pe_eq(unit / wanted, 1)) {
            for (int k = 0; k < n; ++k) {
                coord[k][0] *= unit / wanted;
                coord[k][1] *= unit / wanted;
            }
        }
        const int result = pe_geog_to_geog(step.geogtran, n, coord, heights, way);
        // After a failed step the points are taken to be still in the unit it was given. The later
        // steps run all the same, and the minimum keeps the failure.
        unit = result < 0 ? wanted : unit_of_system(step_source(step.geogtran, 1 - way));
        converted = std::min(converted, result);
    }
    return converted;
}

// Arguments are swapped where more is better. With equal relations, 1 m at 40 percent comes before
// 5 m at 100 percent here, and after it in pe_factory_gtlist_comp_unk.
int pe_factory_gtlist_comp_reg(const pe_gtlist_entry_t* a, const pe_gtlist_entry_t* b) {
    return first_difference({b->intersect_mode - a->intersect_mode,
                             compare_loosely(a->accuracy, b->accuracy),
                             compare_loosely(b->percent, a->percent), compare_steps(*a, *b)});
}

int pe_factory_gtlist_comp_unk(const pe_gtlist_entry_t* a, const pe_gtlist_entry_t* b) {
    // Where coverage is unknown it counts as the best.
    const auto mode = [](const pe_gtlist_entry_t* e) {
        return e->intersect_mode == PE_EXTENTS_DEGENERATE ? 10 : e->intersect_mode;
    };
    const auto percent = [](const pe_gtlist_entry_t* e) {
        // A percentage of 0 stands for unknown coverage, so it ties with 100.
        return e->percent == 0 ? 100 : e->percent;
    };
    return first_difference({mode(b) - mode(a), compare_loosely(percent(b), percent(a)),
                             compare_loosely(a->accuracy, b->accuracy), compare_steps(*a, *b)});
}

pe_gtlist_t* pe_factory_gtlist(const pe_object_t* from, const pe_object_t* to, int max_steps,
                               int* count) {
    int found = 0;
    pe_gtlist_entry_t* entries =
        pe_factory_gtlist_extended(from, to, max_steps, 0, nullptr, nullptr, &found);
    pe_gtlist_t* list = new (std::nothrow) pe_gtlist_t[found + 1]();
    for (int i = 0; list && i < found; ++i) {
        pe_gtlist_t& record = list[i];
        record.steps = entries[i].steps;
        // Marks the second step as unused; the loop overwrites it when there are two.
        record.directions[1] = -1;
        for (int j = 0; j < record.steps; ++j) {
            // Moves the object into the record and leaves null behind, so that deleting `entries`
            // below does not free it.
            record.geogtrans[j] = std::exchange(entries[i].entries[j].geogtran, nullptr);
            record.directions[j] = entries[i].entries[j].direction;
            record.codes[j] = pe_factory_code(record.geogtrans[j]);
            pe_geogtran_name(record.geogtrans[j], record.names[j]);
        }
    }
    pe_factory_gtlist_ext_del(entries);
    if (count)
        *count = list ? found : 0;
    return list;
}

void pe_factory_gtlist_del(pe_gtlist_t* list) {
    for (pe_gtlist_t* record = list; record && record->steps > 0; ++record) {
        // Goes over both places, since the unused one is null from the zeroed allocation.
        for (pe_object_t* geogtran : record->geogtrans)
            pe_object_del(geogtran);
    }
    delete[] list;
}

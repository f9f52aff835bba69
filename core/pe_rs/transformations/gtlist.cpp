/*
 * Searches the loaded databases, and on request a folder of files, for ways between two geographic
 * systems, then ranks them. pe_factory_gtlist_extended resolves the systems and the area of
 * interest and drives a Transformation_search, whose calls must come in order: add the candidates,
 * find the ways, take the ranked list. Candidates carry small integer ids for their two systems,
 * so that ways are matched by comparing numbers. Objects and ratings are mostly made when a
 * candidate first fits a way, and kept for later use. The ways borrow the candidates' objects
 * until the final list clones them.
 */
#include "core/pe_rs/transformations/gtlist.h"

#include "core/pe_rs/factory/database.h"
#include "core/pe_rs/factory/factory.h"
#include "core/pe_rs/geodesy/angles.h"
#include "core/pe_rs/objects/objects.h"
#include "core/pe_rs/support/paths.h"
#include "core/pe_rs/support/strings.h"
#include "core/pe_rs/text/wkt.h"
#include "core/pe_rs/transformations/geographic_methods.h"
#include "core/pe_rs/transformations/grid_files.h"
#include "core/pe_rs/transformations/gtlist_entries.h"
#include "core/pe_rs/transformations/method_lists.h"

#include <map>
#include <unordered_map>
#include <utility>
#include <vector>

namespace {

using Optional_extent = std::optional<pe_gcs_extent_t>;

// `extent` is read only after the call has returned it, because a failed call leaves it unset.
Optional_extent area_of_use(const pe_object_t* coordsys) {
    pe_gcs_extent_t extent;
    return pe_factory_gtlist_cs_extent(&extent, coordsys) ? Optional_extent(extent) : std::nullopt;
}

// A missing extent constrains nothing. Two pieces give the band around the globe that holds both.
Optional_extent common_extent(const Optional_extent& first, const Optional_extent& second) {
    // With both missing this returns `second`, which is itself empty.
    if (!first || !second)
        return first ? first : second;
    pe_gcs_extent_t pieces[2];
    switch (pe_gcs_extent_intersect(&*first, &*second, pieces)) {
    case PE_EXTENTS_TWO_PIECES:
        // The band is in the first extent's unit: with a factor of π/180 it runs from -180 to 180.
        // It keeps the latitudes of the first piece.
        return pe_gcs_extent_t{
            -PE_PI / first->factor, pieces[0].slat, PE_PI / first->factor, pieces[0].nlat, 0,
            first->factor};
    case PE_EXTENTS_ONE_PIECE:
    case PE_EXTENTS_FIRST_WITHIN:
        return pieces[0];
    // Other relations, disjoint ones among them, give no extent, which further on means no
    // constraint.
    default:
        return std::nullopt;
    }
}

double area_of_pieces(const pe_gcs_extent_t (&pieces)[2]) {
    return pe_gcs_extent_area_wgs1984(&pieces[0]) + pe_gcs_extent_area_wgs1984(&pieces[1]);
}

// Null when the file cannot be opened or its text makes no transformation; add_object drops such a
// null.
pe_object_ptr read_transformation_file(const char16_t* path) {
    const Pe_grids::File file(pe_path_fopen_u(path, "rb"));
    if (!file)
        return nullptr;
    char text[PE_BUFFER_MAX];
    // One byte is kept back for the terminator, so a longer file is cut at PE_BUFFER_MAX - 1
    // bytes.
    const std::size_t length = std::fread(text, 1, sizeof text - 1, file.get());
    text[length] = '\0';
    constexpr std::size_t prefix = 22; // some files start with a binary header
    // The length is tested first, so that the comparison does not start in bytes that were not
    // read.
    const bool prefixed = length > prefix && pe_strncmp_ci1("geogtran", text + prefix) == 0;
    return pe_object_ptr(pe_geogtran_from_string(prefixed ? text + prefix : text));
}

pe_gtlist_entry_t* null_transformation_list(const pe_object_t* from, const pe_object_t* to) {
    pe_object_ptr parts[] = {pe_object_ptr(pe_geogcs_clone(from)),
                             pe_object_ptr(pe_geogcs_clone(to)),
                             pe_object_ptr(pe_methlist_method_from_code(PE_MTH_NULL, nullptr))};
    pe_object_t* const parameters[PE_PARM_MAX] = {};
    const pe_object_ptr geogtran(
        pe_geogtran_new("null-gt", parts[0].get(), parts[1].get(), parts[2].get(), parameters));
    if (!geogtran)
        return nullptr;
    // The new transformation owns its parts from here on. Released before the null check, they
    // would leak when pe_geogtran_new fails; not released at all, they would be deleted twice.
    for (pe_object_ptr& part : parts)
        part.release();
    pe_gtlist_step_t step{geogtran.get(), 0};
    const pe_gtlist_entry_t entry{1, PE_EXTENTS_FIRST_WITHIN, 100, 0, &step};
    // `entry`, `step` and the transformation all end with this function, so the list must be a
    // deep copy.
    return pe_gtlist_copy_entries(&entry, 1);
}

// The transformations as a graph over the names of geographic systems. Of its thousands of edges
// only the few that lie on a way are ever made into objects.
class Transformation_search {
public:
    // A null system matches any.
    Transformation_search(const pe_object_t* from, const pe_object_t* to, int flags,
                          const Optional_extent& area)
        : source_(from ? system_id(from->name) : any_system),
          target_(to ? system_id(to->name) : any_system), flags_(flags), area_(area),
          whole_area_(area ? pe_gcs_extent_area_wgs1984(&*area) : 0) {}

    // Database records go in with their place in the index, from which rate() can read them again
    // once an object is needed.
    void add_databases() {
        pe_db_record_t record;
        for (int i = 0, databases = pe_database_num_loaded(); i < databases; ++i) {
            const int id = pe_database_id(i);
            const int count = pe_database_count(id, nullptr, PE_TYPE_GEOGTRAN, PE_DB_REC_OBJECT);
            for (int position = 0; position < count; ++position) {
                if (pe_database_index(id, PE_TYPE_GEOGTRAN, PE_DB_REC_OBJECT, position, &record) ==
                    0)
                    add_record(id, position, record);
            }
        }
    }

    // The callback cannot capture, so the search travels through the untyped argument. Files get
    // code 0, which keeps rate() from looking up metadata for them: they are judged by what they
    // bring along.
    void add_files(const char* folder) {
        pe_dir_process(folder, "*.gtf", this, true, [](void* search, const char16_t* path) {
            static_cast<Transformation_search*>(search)->add_object(read_transformation_file(path),
                                                                    0);
            return 0;
        });
    }

    // Tries each candidate as a first step, in whichever direction leaves the source. Call it once
    // all candidates are in: the ways keep plain pointers to their objects.
    void find_ways(int max_steps) {
        // If every way must contain a grid and no grid passes its rating, there is nothing to
        // find. The test stops at the first grid that passes, so it makes few objects.
        if ((flags_ & PE_GTLIST_ONLY_GRIDS) && std::ranges::none_of(candidates_, [this](auto& c) {
                return c.is_grid && rating_of(c);
            }))
            return;
        // Chains need both ends fixed. With either one open, single steps are all that is looked
        // for.
        const bool chains = max_steps > 1 && source_ != any_system && target_ != any_system;
        // Backwards, so that candidates added last, such as those from the folder, come first
        // among ways that the sort holds equal.
        for (auto first = candidates_.rbegin(); first != candidates_.rend(); ++first) {
            // 0 takes the step from ends[0] to ends[1], 1 the other way. For source 3, ends {7, 3}
            // give 1, and the step reaches 7; ends {7, 8} give 1 too, but the next line rejects
            // them. An open source gives 0.
            const int direction = source_ != any_system && first->ends[0] != source_;
            if (direction == 1 && first->ends[1] != source_)
                continue;
            const int reached = first->ends[1 - direction];
            if (target_ == any_system || reached == target_)
                add_single_step(*first, direction);
            else if (chains)
                add_second_steps(*first, direction, reached);
        }
    }

    // The best `wanted` ways, or all for 0 and less.
    pe_gtlist_entry_t* ranked_list(int wanted, int& count) {
        std::vector<pe_gtlist_entry_t> entries;
        // The pointers to the steps are set only now, since each Way holds its steps within itself
        // and `ways_` may have moved them while it grew.
        for (Way& way : ways_) {
            way.entry.entries = way.steps;
            entries.push_back(way.entry);
        }
        const auto compare = flags_ & PE_GTLIST_NO_AREA_ORDER ? pe_factory_gtlist_comp_unk
                                                              : pe_factory_gtlist_comp_reg;
        // Stable, so that ways which compare equal stay in the order in which find_ways met them.
        std::ranges::stable_sort(
            entries, [compare](const auto& a, const auto& b) { return compare(&a, &b) < 0; });
        // Of 5 ways, a `wanted` of 3 gives 3, while 0 or 8 gives 5.
        count = wanted > 0 ? std::min<int>(wanted, entries.size()) : entries.size();
        return count > 0 ? pe_gtlist_copy_entries(entries.data(), count) : nullptr;
    }

private:
    // Negative, so that they cannot meet the ids that system_id counts up from 0.
    static constexpr int any_system = -1, unknown_system = -2;

    struct Rating {
        // Stays so when there is no area of interest. The coverage order then ranks it as the best
        // relation.
        pe_extent_overlap_t relation = PE_EXTENTS_DEGENERATE;
        double accuracy = 0;
        pe_gcs_extent_t own_area, pieces[2]; // the latter of the area of interest
    };

    struct Candidate {
        int ends[2]; // its two systems
        int code;
        bool is_grid;
        int database = 0, position = 0; // where to find it while there is no object
        pe_object_ptr geogtran{};
        // Tells a candidate that was rated and rejected from one not yet rated, as `rating` is
        // null for both.
        bool examined = false;
        std::unique_ptr<Rating> rating{}; // null when it is of no use
    };

    struct Way {
        pe_gtlist_entry_t entry;
        pe_gtlist_step_t steps[2]; // borrowed from the candidates
    };

    // Orders by the comparison that pe_factory_gtlist_extended uses to tell whether two names are
    // the same, so that both agree on what one system is.
    struct Loosely_less {
        bool operator()(const std::string& a, const std::string& b) const {
            return pe_strcmp_ci(a.c_str(), b.c_str()) < 0;
        }
    };

    int system_id(const char* name) {
        // The size is taken before the insertion, so new names get 0, 1, 2 and so on. A known name
        // inserts nothing and returns the id it has.
        return ids_by_name_.emplace(name, ids_by_name_.size()).first->second;
    }

    // Resolves a code to the id of its system's name, so that records and objects meet in one
    // numbering. A code that cannot be resolved is remembered as unknown and not searched for
    // again.
    int system_id(int code) {
        const auto [known, is_new] = ids_by_code_.try_emplace(code, unknown_system);
        pe_db_record_t record;
        if (is_new &&
            pe_database_search(0, nullptr, PE_TYPE_GEOGCS, PE_DB_REC_OBJECT, &code, PE_DB_KEY_CODE,
                               &record) == 0 &&
            *record.name && !*record.text)
            known->second = system_id(record.name);
        return known->second;
    }

    void add_record(int database, int position, const pe_db_record_t& record) {
        const auto& row = record.data.geogtran;
        // The quick way: the row's two codes give the ends, and no object is made. Records with a
        // text, or with a system that cannot be resolved, must be built at once to learn the names
        // of their systems.
        if (!*record.text) {
            const int first = system_id(row.geogcs1), second = system_id(row.geogcs2);
            if (first != unknown_system && second != unknown_system)
                return add({{first, second},
                            row.code,
                            pe_mth_is_grid(row.method) != 0,
                            database,
                            position});
        }
        add_object(pe_object_ptr(pe_factory_create_obj_by_type(PE_TYPE_GEOGTRAN, &record, nullptr)),
                   row.code);
    }

    void add_object(pe_object_ptr geogtran, int code) {
        if (!geogtran)
            return;
        const int first = system_id(pe_geogtran_geogcs1(geogtran.get())->name);
        const int second = system_id(pe_geogtran_geogcs2(geogtran.get())->name);
        const bool is_grid = pe_mth_is_grid(pe_method_code(pe_geogtran_method(geogtran.get())));
        add({.ends = {first, second},
             .code = code,
             .is_grid = is_grid,
             .geogtran = std::move(geogtran)});
    }

    // Keeps what touches either end, since a chain needs one step at the source and one at the
    // target. Between systems 0 and 1, ends {0, 5} and {5, 1} stay and {5, 6} go. An open end
    // keeps everything.
    void add(Candidate candidate) {
        if (candidate.is_grid && (flags_ & PE_GTLIST_NO_GRIDS))
            return;
        const auto touches = [&](int system) {
            return system == any_system || system == candidate.ends[0] ||
                   system == candidate.ends[1];
        };
        if (touches(source_) || touches(target_))
            candidates_.push_back(std::move(candidate));
    }

    const Rating* rating_of(Candidate& candidate) const {
        // The mark is set before rating, so each candidate is rated at most once, and a rejection
        // is remembered as well.
        if (!std::exchange(candidate.examined, true))
            candidate.rating = rate(candidate);
        return candidate.rating.get();
    }

    // Makes the object if need be and decides whether the transformation may be used at all; null
    // means it may not. The result does not depend on the direction or on the other step, which is
    // why it can be kept.
    std::unique_ptr<Rating> rate(Candidate& candidate) const {
        pe_db_record_t record;
        if (!candidate.geogtran &&
            pe_database_index(candidate.database, PE_TYPE_GEOGTRAN, PE_DB_REC_OBJECT,
                              candidate.position, &record) == 0)
            candidate.geogtran.reset(
                pe_factory_create_obj_by_type(PE_TYPE_GEOGTRAN, &record, nullptr));
        pe_object_t* geogtran = candidate.geogtran.get();
        const int unwanted =
            flags_ & PE_GTLIST_WITHDRAWN ? 0 : PE_STATUS_CODECHANGE | PE_STATUS_DEAD;
        // Status comes before usability, so that a withdrawn transformation costs no check of its
        // files.
        if (!geogtran || (pe_geogtran_status(geogtran) & unwanted) ||
            ((flags_ & PE_GTLIST_USABLE) && !pe_geogtran_usable(geogtran)))
            return nullptr;
        if (pe_object_t* metadata = candidate.code > 0
                                        ? pe_factory_metadata(PE_TYPE_GEOGTRAN, candidate.code)
                                        : nullptr)
            pe_object_metadata_set(geogtran, metadata);

        // Value-initialized, so that `pieces` is zeroed when there is no area to intersect.
        auto rating = std::make_unique<Rating>();
        rating->accuracy = pe_metadata_accuracy(pe_object_metadata(geogtran));
        pe_metadata_gcs_extent(pe_object_metadata(geogtran), &rating->own_area);
        if (area_)
            rating->relation = pe_gcs_extent_intersect(&*area_, &rating->own_area, rating->pieces);
        // The two relations in which the transformation covers some of the area of interest but
        // not all of it.
        const bool partial =
            rating->relation == PE_EXTENTS_ONE_PIECE || rating->relation == PE_EXTENTS_TWO_PIECES;
        const bool partial_is_wanted =
            (flags_ & PE_GTLIST_PARTIAL) &&
            !(candidate.is_grid && (flags_ & PE_GTLIST_NO_PARTIAL_GRIDS));
        // Disjoint ones go whatever the flags say. A degenerate relation passes, as it does when
        // no area is given.
        if (rating->relation == PE_EXTENTS_DISJOINT || (partial && !partial_is_wanted))
            return nullptr;
        return rating;
    }

    double percent_of(pe_extent_overlap_t relation, double area) const {
        // Within the transformation's area the answer is 100, whatever rounding did to the areas.
        // Otherwise 50 out of 200 gives 25. Without a whole to divide by, the area itself is
        // returned.
        return relation == PE_EXTENTS_FIRST_WITHIN ? 100
               : whole_area_ > 0                   ? 100 * area / whole_area_
                                                   : area;
    }

    // Whether the grids along a way are as many as the flags want.
    bool suits(bool has_grid) const { return has_grid || !(flags_ & PE_GTLIST_ONLY_GRIDS); }

    void add_single_step(Candidate& step, int direction) {
        // Tested before the rating, so that the flags can rule a candidate out without an object
        // being made.
        if (!suits(step.is_grid))
            return;
        if (const Rating* rating = rating_of(step))
            ways_.push_back(
                {{1, rating->relation, percent_of(rating->relation, area_of_pieces(rating->pieces)),
                  rating->accuracy, nullptr},
                 {{step.geogtran.get(), direction}}});
    }

    void add_second_steps(Candidate& first, int direction, int reached) {
        for (auto second = candidates_.rbegin(); second != candidates_.rend(); ++second) {
            // Guesses the direction from one end, and the next line confirms it. From 5 to target
            // 1, ends {1, 5} give 1, and then ends[1] is 5 and ends[0] is 1, so the step fits. The
            // ids are compared before rating_of, which may have to build objects.
            const int onwards = second->ends[0] != reached;
            if (second->ends[onwards] == reached && second->ends[1 - onwards] == target_ &&
                suits(first.is_grid || second->is_grid) && rating_of(first) && rating_of(*second))
                add_chain(*first.rating, *second->rating, {first.geogtran.get(), direction},
                          {second->geogtran.get(), onwards});
        }
    }

    void add_chain(const Rating& first, const Rating& second, pe_gtlist_step_t there,
                   pe_gtlist_step_t onwards) {
        // Looks at the steps' own areas, so it also drops a chain whose steps have no ground in
        // common when there is no area of interest.
        if (pe_gcs_extent_intersect(&first.own_area, &second.own_area, nullptr) ==
            PE_EXTENTS_DISJOINT)
            return;
        // Adds up what the two steps share of the area of interest. Each may hold it in two
        // pieces, so four pairs are intersected, and each pair may again give two pieces.
        double area = 0;
        for (const pe_gcs_extent_t& one : first.pieces) {
            for (const pe_gcs_extent_t& other : second.pieces) {
                pe_gcs_extent_t common[2];
                pe_gcs_extent_intersect(&one, &other, common);
                area += area_of_pieces(common);
            }
        }
        // Both orders of the list put larger relations first, so the smaller one makes the chain
        // rank no better than its weaker step.
        const pe_extent_overlap_t relation = std::min(first.relation, second.relation);
        if (area == 0 && relation != PE_EXTENTS_DEGENERATE)
            return; // the steps meet only outside the area of interest
        ways_.push_back(
            {{2, relation, percent_of(relation, area), first.accuracy + second.accuracy, nullptr},
             {there, onwards}});
    }

    // The two maps must stay above `source_` and `target_`: members are initialized in the order
    // of their declaration, and the constructor calls system_id for both.
    std::map<std::string, int, Loosely_less> ids_by_name_;
    std::unordered_map<int, int> ids_by_code_;
    const int source_, target_;
    const int flags_;
    const Optional_extent area_;
    const double whole_area_;
    std::vector<Candidate> candidates_;
    std::vector<Way> ways_;
};

} // namespace

pe_gcs_extent_t* pe_factory_gtlist_cs_extent(pe_gcs_extent_t* extent, const pe_object_t* coordsys) {
    if (!extent || !pe_coordsys_p(coordsys))
        return nullptr;
    const pe_object_t* metadata = pe_object_metadata(coordsys);
    // Owns metadata fetched by code until the extent has been read. Metadata that belongs to the
    // object is only borrowed.
    pe_object_ptr defined;
    if (!metadata) {
        // Resolving a code writes to the object, which other threads may be reading.
        int code = pe_object_code(coordsys);
        if (code < 0)
            code = pe_factory_code(pe_object_ptr(pe_object_clone(coordsys)).get());
        // A code of 0 or less names nothing to look up, so the system then has no known area.
        defined.reset(code > 0 ? pe_factory_metadata(pe_object_type(coordsys), code) : nullptr);
        metadata = defined.get();
    }
    if (!metadata)
        return nullptr;
    pe_metadata_gcs_extent(metadata, extent);
    return extent;
}

pe_gtlist_entry_t* pe_factory_gtlist_extended(const pe_object_t* from, const pe_object_t* to,
                                              int max_steps, int flags, const char* folder,
                                              const pe_gcs_extent_t* area, int* count) try {
    // Takes the number wanted and sets the count to 0 at once, so that every early return, and a
    // failed allocation, reports none.
    const int wanted = count ? std::exchange(*count, 0) : 0;
    const pe_object_t *source = pe_gtlist_geogcs(from), *target = pe_gtlist_geogcs(to);
    if ((from && !source) || (to && !target))
        return nullptr;

    // What the single null transformation counts as; ranked_list overwrites it.
    int found = 1;
    pe_gtlist_entry_t* list = nullptr;
    if (!source || !target || pe_strcmp_ci(source->name, target->name) != 0) {
        const Optional_extent interest =
            pe_gcs_extent_is_empty(area) ? std::nullopt : Optional_extent(*area);
        // Without an area from the caller the list is ordered by coverage first, though the
        // systems' own areas of use may still limit the search.
        Transformation_search search(
            source, target, interest ? flags : flags | PE_GTLIST_NO_AREA_ORDER,
            common_extent(interest, common_extent(area_of_use(from), area_of_use(to))));
        search.add_databases();
        if (folder && *folder)
            search.add_files(folder);
        search.find_ways(max_steps);
        list = search.ranked_list(wanted, found);
    } else if (flags & PE_GTLIST_SAME_GIVES_NULL) {
        list = null_transformation_list(source, target);
    }
    if (list && count)
        *count = found;
    return list;
} catch (const std::bad_alloc&) {
    return nullptr;
}

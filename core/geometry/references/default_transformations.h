#pragma once

// Which datum shift two geographic systems get when nobody names an area. Any thread may call.

#include "core/geometry/references/geographic_transformation.h"

namespace Vorl_runtimecore::Geometry {

// The choices of a deployment: the file "gtdefaults.json" in the projection engine's data folder,
// read once. It is an object whose arrays hold records of six numbers:
//
//     {"defaults": [[from WKID, to WKID, first step, inverse?, second step, inverse?], ...]}
//
// A step of 0 is none. Where the file is present, a pair that it does not name gets no shift.
class Geog_tran_defaults {
public:
    // A step is the WKID of a transformation, negated for its inverse, or 0.
    struct Geog_tran_record {
        int from;
        int to;
        int first_step;
        int second_step;
    };

    // Set before the first use to have the codes of all records checked.
    static inline bool g_check_gtdefaults_on_load = false;

    // The first call throws the IO error for a malformed file, which counts as absent from then on.
    static std::shared_ptr<const Geog_tran_defaults> get_instance();
    static bool has_gt_defaults() { return get_instance()->loaded_; }

    // In either direction. Null when the file does not name the pair or names an unknown step;
    // empty when it asks for no shift.
    static std::shared_ptr<Composite_geographic_transformation> look_up(int input_wkid,
                                                                        int output_wkid);

    // Up to two steps, then reversed if asked. Null when one of them is unknown.
    static std::shared_ptr<Composite_geographic_transformation>
    create_composition_geo_transform(int first_wkid, bool first_inverse, int second_wkid,
                                     bool second_inverse, bool reverse);

    // The records of a file, in its order. Throws the IO error.
    static std::vector<Geog_tran_record> parse(std::string_view text);

private:
    void load_();

    std::vector<Geog_tran_record> records_; // sorted by their two systems
    bool loaded_ = false;
};

// This table holds the last 64 choices that were read from the file or, without a file, the fixed
// choices for the most common datums.
struct Geog_tran_quick_ID_cache {
    // Null when the pair is unknown; empty when it is known to get no shift.
    static std::shared_ptr<Composite_geographic_transformation> Lookup(int input_wkid,
                                                                       int output_wkid);

    // Keeps an earlier choice for the pair, and ignores one of more than two steps.
    static void Register(int input_wkid, int output_wkid,
                         const Composite_geographic_transformation& choice);
};

} // namespace Vorl_runtimecore::Geometry

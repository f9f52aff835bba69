#pragma once

#include "core/labeling/model/feature_data.h"
#include "core/map_renderer/symbols/label_text_symbol.h"

// What the label data sources of the layers have in common.
namespace Vorl_runtimecore::Map_renderer {

// Replaces the record's parts by the points, paths or rings of the geometry, each in the central
// copy of a world that wraps. Paths with curves are left out, and so are vertices of lines that
// cannot be seen in the view. Returns whether any part reaches into the view; the others are added
// all the same, for the engine does not ask for a feature twice.
bool set_label_geometry(Labeling::Feature_data_2D_& record, const Geometry::Geometry& geometry,
                        const Label_extent_2D& view);

// What labels have to know of a symbol.
struct Label_clearance {
    explicit Label_clearance(const Symbol& symbol);
    void write_to(Labeling::Feature_data_2D_& record) const;

    double width_pixel; // the greater of its width and its height
    bool has_ink;
};

} // namespace Vorl_runtimecore::Map_renderer

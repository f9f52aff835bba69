// How marker, text and group layers find their places.

#include "core/cim_rasterizer/drawing/scoped.h"
#include "core/cim_rasterizer/effects/cursors.h"
#include "core/cim_rasterizer/model/property_indexes.h"
#include "core/geometry/model/point.h"

namespace Vorl_runtimecore::Cim_rasterizer {

namespace {

// The point of the box that the alignments name; an axis for which they name none is at 0.
Point_2D aligned_point(const Envelope_2D& box, Text_horizontal_alignment horizontal,
                       Text_vertical_alignment vertical) {
    using H = Text_horizontal_alignment;
    using V = Text_vertical_alignment;
    // An empty box gives the origin, so shifting by this point then moves nothing.
    if (box.is_empty())
        return {};
    const Point_2D center = box.get_center();
    // The y axis points up, so the top is ymax. A box from 0 to 10 across and -2 to 6 upwards,
    // aligned left and center, gives (0, 2).
    return {horizontal == H::left     ? box.xmin
            : horizontal == H::center ? center.x
            : horizontal == H::right  ? box.xmax
                                      : 0,
            vertical == V::top      ? box.ymax
            : vertical == V::center ? center.y
            : vertical == V::bottom ? box.ymin
                                    : 0};
}

Transformation_2D shift_by(Point_2D offset) {
    return {1, 0, offset.x, 0, 1, offset.y};
}

// From the coordinates of a box to points around the label's anchor.
Transformation_2D place_box(const Envelope_2D& box,
                            const Text_transformation_cursor::Label& label) {
    // The aligned point is brought to the origin first, so that the label's own transformation
    // turns the box about that point.
    Transformation_2D result = shift_by(-aligned_point(box, label.horizontal, label.vertical));
    result.multiply(label.transformation);
    return result;
}

// The shift that sets a box against the one before it.
Point_2D resolve_alignment(const Envelope_2D& reference, const Envelope_2D& box,
                           const Alignment& alignment) {
    using namespace Properties::Anchor;
    const auto point_of = [&](const Envelope_2D& which, std::int32_t x, std::int32_t y) {
        return aligned_point(which, alignment.get_as_enum<Text_horizontal_alignment>(x),
                             alignment.get_as_enum<Text_vertical_alignment>(y));
    };
    // Nothing is shifted when either box is empty, so the first layer of a group stays where it
    // is.
    if (reference.is_empty() || box.is_empty())
        return {};
    // The source point lies on the reference and the target point on the box. If the reference
    // ends at x = 20 and the box begins at -5, right against left gives a shift of 25, and the box
    // then begins at 20.
    return point_of(reference, source_x, source_y) - point_of(box, target_x, target_y);
}

template <class Function>
void for_each_vertex(const Geometry::Geometry& geometry, Function function) {
    // A geometry that is neither a point nor made of several vertices leads to no call.
    const Geometry_type type = geometry.get_geometry_type();
    if (type == Geometry_type::GEOMETRY_POINT)
        function(static_cast<const Geometry::Point&>(geometry).get_xy());
    else if (Geometry::Geometry::is_multi_vertex(type))
        for (const Point_2D point :
             static_cast<const Geometry::Multi_vertex_geometry&>(geometry).get_points())
            function(point);
}

// What a layer covers around a point, or across a line.
Envelope_2D get_cover(const Symbol_layer& layer, bool across_line) {
    if (const auto* marker = dynamic_cast<const Marker_layer*>(&layer); marker && marker->marker_) {
        const Envelope_2D box = marker->marker_->get_envelope();
        // Across a line only the height counts: a marker of -3 to 3 by -4 to 4 becomes 0 to 0 by
        // -4 to 4.
        return across_line && !box.is_empty() ? Envelope_2D{0, box.ymin, 0, box.ymax} : box;
    }
    // Around a point only markers cover anything.
    if (!across_line)
        return {};
    if (const auto* line = dynamic_cast<const Stroke_layer*>(&layer); line && line->stroke_)
        return {0, -line->stroke_->width_ / 2, 0, line->stroke_->width_ / 2};
    // A fill yields a box without size but not an empty one, so it still puts the line itself into
    // the merged cover.
    return layer.get_symbol_layer_type() == Symbol_layer_type::fill ? Envelope_2D{0, 0, 0, 0}
                                                                    : Envelope_2D{};
}

} // namespace

// Runs the function for each label the placement finds. The placement is told what the symbol
// covers, so that it can keep labels clear of it.
template <class Function>
void Symbol_draw_helper::for_each_label_(const Text_placement& placement,
                                         const Geometry_ptr& geometry, Function function) {
    const auto cursor = placement.execute(geometry, query_symbol_env_(), units_per_point_());
    while (const auto label = cursor->next())
        function(*label);
}

// Markers find their places in one of three ways. A text placement comes first and sets the marker
// like a label; without any placement there is one marker per vertex; otherwise the marker
// placement decides.
void Symbol_draw_helper::draw_marker_layer_(const Marker_layer& layer,
                                            const Geometry_ptr& geometry) {
    if (!layer.marker_)
        return;
    if (layer.text_placement_) {
        const Envelope_2D box = get_layer_box_(layer);
        // Within another marker the outer one already carries the reference scale, and applying it
        // again would scale twice.
        const double scale = is_inside_marker_() ? 1 : ref_scale_ratio_;
        for_each_label_(*layer.text_placement_, geometry, [&](const auto& label) {
            Transformation_2D place = place_box(box, label);
            place.scale(scale, scale);
            draw_marker(layer.marker_, label.anchor, place);
        });
    } else if (!layer.placement_) {
        for_each_vertex(*geometry, [&](Point_2D point) { place_marker_(layer, point, {}, false); });
    } else if (layer.placement_->type_ == Property_set_type::inside_polygon &&
               geometry->get_geometry_type() == Geometry_type::GEOMETRY_POLYGON) {
        // Markers of a pattern can reach over the edge of the polygon, so they are drawn clipped
        // to it.
        draw_clipped(*this, static_cast<const Multi_path&>(*geometry),
                     [&] { draw_placed_markers_(layer, geometry); });
    } else {
        draw_placed_markers_(layer, geometry);
    }
}

// Walks the cursor of the marker placement and hands each place to place_marker_. The caller has
// made sure that there is a placement.
void Symbol_draw_helper::draw_placed_markers_(const Marker_layer& layer,
                                              const Geometry_ptr& geometry) {
    using Properties::Inside_polygon::grid_angle;
    std::shared_ptr<Marker_placement> turned;
    // The rotation override turns the whole pattern, so its grid has to turn as well as its
    // markers. With a grid angle of 30 and an override of 10, the grid is laid at 20.
    if (rotation_override_ != 0 && !is_inside_marker_() &&
        layer.placement_->type_ == Property_set_type::inside_polygon) {
        // The change goes into a clone, since the placement belongs to the layer and has to keep
        // its angle for later drawings.
        turned = clone_of(layer.placement_);
        turned->set_as_double(grid_angle, turned->get_as_double(grid_angle) - rotation_override_);
    }
    const Marker_placement& placement = turned ? *turned : *layer.placement_;
    // Markers that take their angle from the line are exempt from the rotation override in
    // place_marker_.
    const bool follows_line = placement.type_ == Property_set_type::along_line &&
                              placement.get_as_boolean(Properties::Along_line::angle_to_line);
    const auto cursor = placement.execute(geometry, units_per_point_(), window_);
    // Such a cursor gives the anchor apart from the turn. The others give both in one
    // transformation, whose shift is taken out below as the anchor and left at 0 in the turn.
    if (cursor->supports_world_anchor()) {
        Point_2D anchor{};
        while (const auto turn = cursor->next(anchor))
            place_marker_(layer, anchor, *turn, follows_line);
        return;
    }
    while (const auto place = cursor->next())
        place_marker_(layer, {place->xd, place->yd},
                      {place->xx, place->xy, 0, place->yx, place->yy, 0}, follows_line);
}

// The reference scale and the rotation override reach a marker within another through that one.
void Symbol_draw_helper::place_marker_(const Marker_layer& layer, Point_2D point,
                                       const Transformation_2D& turn, bool follows_line) {
    // Each marker is charged against the drawing limit before any work is done for it; once the
    // limit refuses, the marker is left out.
    if (!Drawing_limit::spend(1))
        return;
    // The alignment offset goes in ahead of the turn, the scale and the rotation, so that it turns
    // and grows together with the marker.
    Transformation_2D place = within(internal_transfo_stack_, shift_by(get_align_offset_(layer)));
    place.multiply(turn);
    if (!is_inside_marker_()) {
        place.scale(ref_scale_ratio_, ref_scale_ratio_);
        if (rotation_override_ != 0 && !follows_line)
            place.rotate(-to_radians(rotation_override_));
    }
    draw_marker(layer.marker_, point, place);
}

void Symbol_draw_helper::draw_text_layer_(const Text_layer& layer, const Geometry_ptr& geometry) {
    if (layer.text_.empty())
        return;
    // Brings one text to its final scale, angle and shift, which is all that draw_text is given in
    // place of a matrix.
    const auto draw_at = [&](Point_2D anchor, Transformation_2D place) {
        // Within a marker, the angle of the innermost transformation on the stack is worked in
        // before the angle is read from the place.
        if (is_inside_marker_())
            place.rotate(-clockwise_angle_of(transfo_stack_.back()));
        // Has to come before the scale and the shift are read below, as both are passed on in
        // device units.
        place.scale(points_to_device_(), points_to_device_());
        if (Drawing_limit::spend())
            draw_text(layer.text_, layer.font_info_, layer.text_info_,
                      {anchor, scale_of(place), clockwise_angle_of(place), place.xd, place.yd});
    };

    if (!layer.text_placement_) {
        const auto place = within(internal_transfo_stack_, shift_by(get_align_offset_(layer)));
        // Points get a text at each vertex; a line or an area gets a single one, at the center of
        // its bounding box.
        if (geometry->get_dimension() == 0)
            for_each_vertex(*geometry, [&](Point_2D point) { draw_at(point, place); });
        else
            draw_at(geometry->get_envelope_2D().get_center(), place);
        return;
    }

    Transformation_2D own;
    // The rotation override is added only outside markers, as a text inside one gets it through
    // the marker.
    own.rotate(-to_radians(layer.angle_ + (is_inside_marker_() ? 0 : rotation_override_)));
    own.shift(layer.x_offset_, layer.y_offset_);
    for_each_label_(*layer.text_placement_, geometry, [&](const auto& label) {
        // Measuring a text takes about as long as drawing it.
        const bool is_aligned = label.horizontal != Text_horizontal_alignment::unset;
        // Without an alignment the box is left empty. It then causes no shift, and the label's
        // transformation alone decides.
        Transformation_2D place =
            place_box(is_aligned ? get_layer_box_(layer) : Envelope_2D{}, label);
        // Puts the layer's own turn and offset ahead of the label's placing, so that the label's
        // turn carries them along.
        place.mul_left(own);
        draw_at(label.anchor, place);
    });
}

// The children's own effects are not run.
void Symbol_draw_helper::draw_group_layer_(const Group_layer& layer, const Geometry_ptr& geometry) {
    const auto draw_children = [&](const Geometry_ptr& place) {
        for (const auto& child : layer.get_layers())
            draw_layer_(*child, place);
    };
    // Comes first, because drawing the children reads the offsets that this stores in their
    // alignments.
    resolve_alignments_(layer.get_layers());
    if (!layer.text_placement_) {
        // The group's offset stays on the stack while the children are drawn, and
        // get_align_offset_ adds theirs to it.
        const Scoped_push offset(align_offset_stack_, get_align_offset_(layer));
        return draw_children(geometry);
    }
    // Measured once for all labels, since the box does not depend on where they go.
    const Envelope_2D box = get_layer_box_(layer);
    for_each_label_(*layer.text_placement_, geometry, [&](const auto& label) {
        // Each label draws the children at its anchor, as if the geometry were that point. Their
        // place within the group comes from the transformation stack, which is restored before the
        // next label.
        const Scoped_push place(internal_transfo_stack_,
                                within(internal_transfo_stack_, place_box(box, label)));
        draw_children(std::make_shared<Geometry::Point>(label.anchor));
    });
}

// The alignments are worked out anew for every drawing, as overrides change the boxes.
void Symbol_draw_helper::resolve_alignments_(const Symbol_layers& layers) {
    // Without an aligned child there is nothing to store, and measuring every box would be wasted.
    if (std::ranges::any_of(layers, [](const auto& layer) {
            return layer && layer->as_boxed() && layer->as_boxed()->alignment_;
        }))
        lay_out_(layers);
}

// Sets each aligned layer against the boxed layer before it, and returns the box of them all.
Envelope_2D Symbol_draw_helper::lay_out_(const Symbol_layers& layers) {
    Envelope_2D all;
    Envelope_2D previous;
    for (const auto& layer : layers) {
        // Layers that are switched off or have no box are passed over, and the next one is set
        // against the last that counted.
        if (!layer || !layer->enabled_ || !layer->as_boxed())
            continue;
        Envelope_2D box = get_layer_box_(*layer);
        if (const auto& alignment = layer->as_boxed()->alignment_) {
            const Point_2D offset = resolve_alignment(previous, box, *alignment);
            // Kept in the alignment itself, where get_align_offset_ finds it when the layer is
            // drawn.
            alignment->set_offset(offset.x, offset.y);
            // The moved box serves as the next reference, so shifts add up. Three boxes from 0 to
            // 10, each set to the right of the one before, get the offsets 0, 10 and 20.
            box.move(offset.x, offset.y);
        }
        all.merge(box);
        // An empty box becomes the reference too, and the layer after it then gets no shift.
        previous = box;
    }
    return all;
}

// The layer must be a boxed one. Measuring a group also stores the offsets of its children, as it
// goes through lay_out_.
Envelope_2D Symbol_draw_helper::get_layer_box_(const Symbol_layer& layer) {
    // A box given by the layer is used as it is and costs nothing. Otherwise measuring is charged
    // to the drawing limit, and a refusal returns the empty box.
    if (const Envelope_2D& box = layer.as_boxed()->box_; !box.is_empty() || !Drawing_limit::spend())
        return box;
    if (const auto* marker = dynamic_cast<const Marker_layer*>(&layer))
        return marker->marker_ ? marker->marker_->get_envelope() : Envelope_2D{};
    if (const auto* text = dynamic_cast<const Text_layer*>(&layer))
        return text->text_.empty() ? Envelope_2D{}
                                   : get_text_box(text->text_, text->font_info_, text->text_info_);
    // The cast relies on groups being the only boxed layers besides markers and texts.
    return lay_out_(static_cast<const Group_layer&>(layer).get_layers());
}

// Adds the layer's own offset to that of the innermost group: (10, 0) outside and (0, 5) here give
// (10, 5).
Point_2D Symbol_draw_helper::get_align_offset_(const Boxed_layer& layer) const {
    const Point_2D outer = align_offset_stack_.empty() ? Point_2D{} : align_offset_stack_.back();
    return layer.alignment_ ? outer + layer.alignment_->get_offset() : outer;
}

// What the present symbol covers, in points, for a text to keep clear of.
Envelope_2D Symbol_draw_helper::query_symbol_env_() {
    // A reference, so that the envelope worked out below stays with the context and later labels
    // of the same symbol reuse it. One that stays empty is worked out again at each call.
    Context& context = graphic_stack_.back();
    if (!context.envelope.is_empty() || !context.symbol)
        return context.envelope;
    const Geometry_type type = context.geometry->get_geometry_type();
    const bool is_line = Geometry::Geometry::is_multi_path(type);
    // Geometries of other types leave the envelope empty, which gives labels nothing to keep clear
    // of.
    if (is_line || Geometry::Geometry::is_point(type))
        for (const auto& layer : context.symbol->get_layers())
            if (layer && layer->enabled_)
                context.envelope.merge(get_cover(*layer, is_line));
    return context.envelope;
}

} // namespace Vorl_runtimecore::Cim_rasterizer

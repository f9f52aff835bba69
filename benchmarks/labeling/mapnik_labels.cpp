/*
 * Builds a Mapnik map from the scene once and returns a function that renders it, which is the
 * part to be timed. Places and streets become one layer each, with features held in memory and a
 * style that draws nothing but their names. The features carry the name under the same attribute
 * that the style's expression reads, and a layer finds its style by a common name. The returned
 * function shares ownership of the map and the image, so it no longer needs the scene.
 */
#include "benchmarks/labeling/label_scene.h"

#include <mapnik/agg_renderer.hpp>
#include <mapnik/expression.hpp>
#include <mapnik/feature_factory.hpp>
#include <mapnik/feature_type_style.hpp>
#include <mapnik/image.hpp>
#include <mapnik/layer.hpp>
#include <mapnik/map.hpp>
#include <mapnik/memory_datasource.hpp>
#include <mapnik/rule.hpp>
#include <mapnik/symbolizer.hpp>
#include <mapnik/text/formatting/text.hpp>
#include <mapnik/text/placements/dummy.hpp>
#include <mapnik/unicode.hpp>

namespace {

mapnik::feature_type_style name_style(bool along_lines) {
    // Offers a single placement made of the defaults below, so a label that does not fit there is
    // left out.
    const auto placements = std::make_shared<mapnik::text_placements_dummy>();
    mapnik::text_symbolizer_properties& text = placements->defaults;
    text.format_defaults.face_name = "DejaVu Sans Book";
    text.format_defaults.text_size = double(Label_scene::font_pixels);
    // The attribute has to match the one that source_of sets.
    text.set_format_tree(
        std::make_shared<mapnik::formatting::text_node>(mapnik::parse_expression("[name]")));
    if (along_lines) {
        text.expressions.label_placement = mapnik::enumeration_wrapper(mapnik::LINE_PLACEMENT);
    } else {
        // In pixels, with y pointing down, so this moves the text right and up.
        text.layout_defaults.dx = 2.0;
        text.layout_defaults.dy = -2.0;
    }
    mapnik::text_symbolizer symbolizer;
    // The type is spelled out so that the property holds the base pointer that Mapnik looks for,
    // not one to the derived class.
    mapnik::put<mapnik::text_placements_ptr>(symbolizer, mapnik::keys::text_placements_,
                                             placements);
    mapnik::rule rule;
    rule.append(std::move(symbolizer));
    mapnik::feature_type_style style;
    style.add_rule(std::move(rule));
    return style;
}

mapnik::datasource_ptr source_of(const std::vector<Label_scene::Feature>& features) {
    mapnik::parameters parameters;
    parameters["type"] = "memory";
    const auto source = std::make_shared<mapnik::memory_datasource>(parameters);
    const auto context = std::make_shared<mapnik::context_type>();
    // An attribute has to be known to the context before a feature can set it; put would throw
    // otherwise.
    context->push("name");
    const mapnik::transcoder utf8("utf-8");
    for (const Label_scene::Feature& given : features) {
        // The feature is pushed at the end of the pass, so the current size serves as a unique id:
        // 0, 1, 2 and so on.
        const auto feature = mapnik::feature_factory::create(context, source->size());
        feature->put("name", utf8.transcode(given.name.c_str()));
        mapnik::geometry::line_string<double> line;
        for (const auto& point : given.points)
            line.add_coord(point[0], point[1]);
        // A single coordinate becomes a point, and two or more a line.
        if (line.size() == 1)
            feature->set_geometry(mapnik::geometry::point<double>(line.front()));
        else
            feature->set_geometry(std::move(line));
        source->push(feature);
    }
    return source;
}

} // namespace

std::function<void()> prepare_mapnik(const Label_scene& scene) {
    const auto map = std::make_shared<mapnik::Map>(+scene.pixels, +scene.pixels);
    // The face named in name_style has to be among these fonts.
    map->register_fonts("/usr/share/fonts/truetype/dejavu");
    // Layers are drawn in this order, so the places claim their room before the streets.
    for (const bool along_lines : {false, true}) {
        const std::string name = along_lines ? "streets" : "places";
        map->insert_style(name, name_style(along_lines));
        mapnik::layer layer(name, map->srs());
        layer.set_datasource(source_of(along_lines ? scene.streets : scene.places));
        layer.add_style(name);
        map->add_layer(layer);
    }
    // The box is as many pixels wide as the image, which keeps the scale exact: at 0.5 units per
    // pixel half is 512, and 1,024 units fall on 2,048 pixels.
    const double half = scene.pixels / 2 * scene.units_per_pixel;
    map->zoom_to_box({scene.centre[0] - half, scene.centre[1] - half, scene.centre[0] + half,
                      scene.centre[1] + half});

    const auto image = std::make_shared<mapnik::image_rgba8>(map->width(), map->height());
    // A new renderer starts with no labels placed. If it were kept, those of the previous run
    // would block the same positions.
    return [map, image] { mapnik::agg_renderer<mapnik::image_rgba8>(*map, *image).apply(); };
}

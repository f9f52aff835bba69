/*
 * Turns the library-neutral layers into a Mapnik map once and returns a function that renders this
 * map into a new image. Each town layer becomes a style, a data source in memory and a map layer,
 * tied together by a shared name. All of this happens before the function is returned, so a caller
 * who times that function times the rendering alone. The function shares ownership of the map, and
 * the coordinates are copied into it, so the layers and the view need not outlive the preparation.
 */
#include "benchmarks/map_renderer/town.h"

#include <mapnik/agg_renderer.hpp>
#include <mapnik/feature_factory.hpp>
#include <mapnik/feature_type_style.hpp>
#include <mapnik/image.hpp>
#include <mapnik/layer.hpp>
#include <mapnik/map.hpp>
#include <mapnik/memory_datasource.hpp>
#include <mapnik/rule.hpp>
#include <mapnik/symbolizer.hpp>

namespace {

mapnik::color color_of(const Town_layer::Color& color) {
    return {color[0], color[1], color[2], color[3]};
}

// The fill is appended before the line, so that the outline is drawn over the edge of the area.
mapnik::feature_type_style style_of(const Town_layer& layer) {
    mapnik::rule rule;
    // An alpha of zero marks a layer of lines. The test in features_of() must stay the same,
    // because a polygon symbolizer needs polygons to fill.
    if (layer.fill[3] > 0) {
        mapnik::polygon_symbolizer fill;
        mapnik::put(fill, mapnik::keys::fill, color_of(layer.fill));
        rule.append(std::move(fill));
    }
    mapnik::line_symbolizer line;
    mapnik::put(line, mapnik::keys::stroke, color_of(layer.stroke));
    mapnik::put(line, mapnik::keys::stroke_width, layer.width);
    mapnik::put(line, mapnik::keys::stroke_linecap, mapnik::ROUND_CAP);
    mapnik::put(line, mapnik::keys::stroke_linejoin, mapnik::ROUND_JOIN);
    if (layer.dashed)
        mapnik::put(line, mapnik::keys::stroke_dasharray,
                    mapnik::dash_array{{2 * layer.width, 2 * layer.width}});
    rule.append(std::move(line));
    mapnik::feature_type_style style;
    style.add_rule(std::move(rule));
    return style;
}

mapnik::datasource_ptr features_of(const Town_layer& layer) {
    mapnik::parameters parameters;
    parameters["type"] = "memory";
    const auto source = std::make_shared<mapnik::memory_datasource>(parameters);
    const auto context = std::make_shared<mapnik::context_type>();
    for (const auto& path : layer.paths) {
        // The source grows with each push, so its size numbers the features 0, 1, 2 and so on.
        const auto feature = mapnik::feature_factory::create(context, source->size());
        mapnik::geometry::line_string<double> line;
        for (const auto& point : path)
            line.add_coord(point[0], point[1]);
        // The path becomes the outer ring as it stands, so it has to end where it began. The line
        // is moved from in one branch or the other, and not used again.
        if (layer.fill[3] > 0) {
            mapnik::geometry::polygon<double> polygon;
            polygon.set_exterior_ring(mapnik::geometry::linear_ring<double>(std::move(line)));
            feature->set_geometry(std::move(polygon));
        } else {
            feature->set_geometry(std::move(line));
        }
        source->push(feature);
    }
    return source;
}

} // namespace

std::function<std::uint64_t(bool)> prepare_mapnik(const std::vector<Town_layer>& layers,
                                                  const Town_view& view) {
    // The plus signs make temporaries of the constant, so that make_shared, which takes
    // references, does not bind to the static member itself.
    const auto map = std::make_shared<mapnik::Map>(+view.pixels, +view.pixels);
    for (const Town_layer& source : layers) {
        // The number of layers so far gives "0", "1", "2": a name that is unique and links the
        // style to its layer.
        const std::string name = std::to_string(map->layer_count());
        map->insert_style(name, style_of(source));
        // Layer and map have the same spatial reference, so no coordinates are reprojected while
        // drawing.
        mapnik::layer layer(name, map->srs());
        layer.set_datasource(features_of(source));
        layer.add_style(name);
        map->add_layer(layer);
    }
    // At 1.2 units to the pixel this is 1024 * 1.2 = 1228.8. The box is square like the image, so
    // zooming to it gives exactly the wanted resolution.
    const double half = view.pixels / 2 * view.units_per_pixel;
    map->zoom_to_box({view.x - half, view.y - half, view.x + half, view.y + half});

    return [map](bool count) {
        mapnik::image_rgba8 image(map->width(), map->height());
        mapnik::agg_renderer<mapnik::image_rgba8>(*map, image).apply();
        std::uint64_t sum = 0;
        // A pixel is four bytes with alpha last, at 3, 7, 11 and so on. Without `count` the loop
        // ends before its first step and costs the timed rounds nothing.
        for (std::size_t i = 3; count && i < image.size(); i += 4)
            sum += image.bytes()[i];
        return sum;
    };
}

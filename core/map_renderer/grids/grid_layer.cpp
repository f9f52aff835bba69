/*
 * Builds the renderers for a type of grid, coarsest first, and runs them for the map. On a pulse,
 * prepare() initializes them if needed, lets them calculate their lines and labels for the view
 * and packs the contents into render properties. draw() later works from that package without
 * taking mutex_, so a pulse or a change of style need not wait for a frame. Entries of the package
 * and renderers correspond by index. Unbinding undoes the initialization, and the next successful
 * pulse repeats it.
 */
#include "core/map_renderer/grids/grid_layer.h"

#include "core/common/exception.h"
#include "core/map_renderer/grids/lat_lon_circle_renderer.h"
#include "core/map_renderer/grids/lat_lon_grid_renderer.h"
#include "core/map_renderer/grids/map_grid_renderer.h"
#include "core/map_renderer/grids/mgrs_grid_renderer.h"
#include "core/map_renderer/grids/utm_grid_renderer.h"
#include "core/map_renderer/layers/opacity_pass.h"
#include "core/map_renderer/map/map.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

using Grid_styles = std::vector<Grid_style>;

// The six members are copied whole, even where the given style holds just its defaults, while the
// scale ranges remain those of `style`. A level beyond the end of the list keeps its default.
Grid_style overridden_by(const Grid_styles& styles, std::size_t level, Grid_style style) {
    if (level < styles.size()) {
        const Grid_style& given = styles[level];
        style.line_color = given.line_color;
        style.line_style = given.line_style;
        style.line_width = given.line_width;
        style.text_color = given.text_color;
        style.labels_visible = given.labels_visible;
        style.lines_visible = given.lines_visible;
    }
    return style;
}

Grid_layer::Renderers map_grid_levels(const Grid_styles& styles) {
    // The style is taken from index 1, so a list of one leaves the dotted default.
    return {Map_grid_renderer::create(
        "Map", overridden_by(styles, 1, {.line_style = Simple_line_symbol_style::Dot}))};
}

Grid_layer::Renderers lat_lon_levels(const Grid_styles& styles, int level_count) {
    constexpr Cim_rasterizer::Color_RGBA yellow{255, 255, 0, 192};
    constexpr Cim_rasterizer::Color_RGBA red{255, 0, 0, 192};
    const Grid_style circles = overridden_by(styles, 0,
                                             {.line_color = yellow,
                                              .line_style = Simple_line_symbol_style::Dash,
                                              .line_width = 1,
                                              .text_color = yellow});
    // The graticule takes its default visibility from the finished style of the circles: if the
    // caller hides those and gives no second style, both are hidden.
    const Grid_style graticule = overridden_by(styles, 1,
                                               {.line_color = red,
                                                .line_width = 1,
                                                .text_color = red,
                                                .label_min_scale = 100'000'000,
                                                .labels_visible = circles.labels_visible,
                                                .lines_visible = circles.lines_visible});
    Grid_layer::Renderers levels{Lat_lon_circle_renderer::create("Circles", circles)};
    // all_levels is -1 and would fail the comparison, so it is tested by itself. Other counts
    // below 2 give the circles alone.
    if (level_count == Grid_layer::all_levels || level_count > 1)
        levels.push_back(Lat_lon_grid_renderer::create("Grid", graticule));
    return levels;
}

Grid_layer::Renderers utm_levels(const Grid_styles& styles, int level_count,
                                 const std::shared_ptr<UTM_grid>& zones,
                                 const std::shared_ptr<UPS_grid>& cap) {
    struct Level {
        const char* name;
        int interval;
        Cim_rasterizer::Color_RGBA color;
        double min_scale, max_scale;
    };
    // Scales are denominators, so min_scale, the larger number, is the far end of the range. Each
    // level ends where the next finer one begins.
    constexpr Level finer_levels[] = {
        {"100KM", 100'000, {175, 238, 238, 255}, 5'000'000, 1'000'000},
        {"10KM", 10'000, {63, 255, 0, 255}, 1'000'000, 100'000},
        {"1KM", 1000, {0, 132, 243, 255}, 100'000, 10'000},
        {"100M", 100, {255, 160, 0, 255}, 10'000, 0}};
    constexpr Cim_rasterizer::Color_RGBA zone_color{255, 0, 56, 192};

    if (level_count == 0 || level_count < Grid_layer::all_levels)
        return {};
    // Five are the zones and the four finer levels.
    const std::size_t count = level_count == Grid_layer::all_levels ? 5 : std::min(level_count, 5);
    Grid_layer::Renderers levels{UTM_grid_renderer::create(
        "UTM", zones, cap,
        overridden_by(
            styles, 0,
            {.line_color = zone_color, .text_color = zone_color, .label_min_scale = 15'000'000}))};
    std::shared_ptr<MGRS_grid_renderer> parent;
    // Index i counts the zones as level 0, as `styles` does, so the table is read at i - 1. With a
    // count of 3 the loop makes 100KM and 10KM, and 10KM gets a max_scale of 0 instead of 100,000
    // because nothing finer takes over from it.
    for (std::size_t i = 1; i < count; ++i) {
        const Level& level = finer_levels[i - 1];
        const double max_scale = i + 1 == count ? 0 : level.max_scale; // the finest stays
        const Grid_style style{.line_color = level.color.with_alpha(192),
                               .line_max_scale = max_scale,
                               .line_min_scale = level.min_scale,
                               .text_color = level.color,
                               .label_max_scale = max_scale,
                               .label_min_scale = level.min_scale};
        // Each renderer is given the next coarser one as its parent; for 100KM that is null.
        parent = MGRS_grid_renderer::create(level.name, zones, cap, overridden_by(styles, i, style),
                                            level.interval, parent);
        levels.push_back(parent);
    }
    return levels;
}

Grid_layer::Renderers levels_of(Grid_layer::Grid_type type, const Grid_styles& styles,
                                int level_count) {
    using enum Grid_layer::Grid_type;
    switch (type) {
    case map:
        return map_grid_levels(styles);
    // Zones alone, whatever number of levels was asked for.
    case utm:
        return utm_levels(styles, 1, UTM_grid::create(), UPS_grid::create());
    case mgrs:
        return utm_levels(styles, level_count, UTM_grid::create(), UPS_grid::create());
    case usng:
        return utm_levels(styles, level_count, USN_grid::create(), nullptr);
    case lat_lon_decimal_degrees:
    case lat_lon_degrees_minutes_seconds:
    case lat_lon:
        return lat_lon_levels(styles, level_count);
    case none:
        break;
    }
    return {};
}

} // namespace

// All that a frame shows, not only what is new in it: the map skips a pulse's frame if the next
// pulse comes first.
class Grid_layer::Grid_render_properties final : public Render_properties {
public:
    // One for each renderer, in the same order.
    std::vector<Grid_renderer::Content> levels;
};

std::shared_ptr<Grid_layer> Grid_layer::create(Grid_type type, const Grid_styles& styles,
                                               int level_count) {
    // Two styles with all_levels make an MGRS grid of two levels, the zones and the 100 km
    // squares. Without styles the value passes through and the builders take it for all they have.
    if (level_count == all_levels && !styles.empty())
        level_count = int(styles.size());
    Renderers levels = levels_of(type, styles, level_count);
    if (levels.empty())
        return nullptr;
    const auto layer = std::make_shared<Grid_layer>(Private_key{}, std::move(levels));
    if (type == Grid_type::lat_lon_degrees_minutes_seconds)
        layer->apply_grid_properties({{Grid_property_tag::lat_lon_label_format, 1}});
    return layer;
}

std::shared_ptr<Grid_layer> create(Grid_layer::Grid_type type, const Grid_properties& properties,
                                   const Grid_styles& styles, int level_count) {
    const auto layer = Grid_layer::create(type, styles, level_count);
    // This follows the label format that Grid_layer::create sets for degrees, minutes and seconds,
    // so the caller's properties have the last word.
    if (layer)
        layer->apply_grid_properties(properties);
    return layer;
}

Grid_layer::Grid_layer(Private_key, Renderers renderers)
    : Layer_2D(nullptr, Type::grid), renderers_(std::move(renderers)) {
    set_spatial_reference_(nullptr, nullptr);
}

void Grid_layer::apply_grid_properties(const Grid_properties& properties) const {
    const std::lock_guard lock(mutex_);
    for (const auto& renderer : renderers_)
        renderer->apply_properties(properties);
}

// Callers hold mutex_ while they use the result, as it guards the renderer's state.
Grid_renderer& Grid_layer::renderer_at_(int level) const {
    if (level < 0 || level >= level_count())
        throw Common::Invalid_argument_exception("Invalid level value",
                                                 Common::Library::map_renderer);
    return *renderers_[level];
}

Grid_style Grid_layer::style(int level) const {
    const std::lock_guard lock(mutex_);
    return renderer_at_(level).style();
}

void Grid_layer::set_style(int level, const Grid_style& style) {
    const std::lock_guard lock(mutex_);
    renderer_at_(level).set_style(style);
}

// Called with mutex_ held. If there is no projection cache for the map's spatial reference, the
// flag stays false and the next pulse tries again.
bool Grid_layer::try_initialize_(const Map& map) {
    if (renderers_initialized_)
        return true;
    const auto cache = Projection_cache::create(map.spatial_reference());
    if (!cache)
        return false;
    for (const auto& renderer : renderers_)
        renderer->init(map, cache);
    return renderers_initialized_ = true;
}

void Grid_layer::on_unbind_from_map_() {
    const auto map = bound_map();
    const std::lock_guard lock(mutex_);
    for (const auto& renderer : renderers_)
        renderer->uninitialize(map.get());
    // The next map may have another spatial reference, so the renderers must be initialized again
    // with its cache.
    renderers_initialized_ = false;
}

bool Grid_layer::prepare(Render_properties_ptr& render_properties,
                         const Display_properties_ptr& display) {
    const Map_binding_locker binding(shared_from_this());
    const std::lock_guard lock(mutex_);
    if (!binding.locked() || !try_initialize_(*binding.map()))
        return false;
    // Shared by all grid layers, so that two grids don't give the same number. It is raised before
    // use, which leaves 0 to mean no labels.
    static std::atomic<std::uint64_t> states = 0;
    // Taken before the test for visibility, so that hiding the layer is itself reported as a
    // change.
    bool changed = take_dirty_();
    if (!effective_visible()) {
        labels_state_ = 0;
        return changed;
    }

    const auto properties = std::make_shared<Grid_render_properties>();
    for (const auto& renderer : renderers_) {
        Grid_sequences collector;
        // The |= calls calculate() even if an earlier renderer has already changed; a
        // short-circuiting || would leave the later ones with the content of an old view.
        changed |= renderer->calculate(*display, collector);
        properties->levels.push_back(renderer->content());
    }
    render_properties = properties;
    // A grid that was hidden has 0 here and needs a new number, even if its renderers found
    // nothing to change.
    if (changed || labels_state_ == 0)
        labels_state_ = ++states;

    // At rest the labels are drawn once more, sharply.
    const bool interacting = display->is_animating() || display->is_interacting();
    // True for one pulse only: if `interacting` runs true, true, false, false, the third pulse
    // asks for the extra frame and the fourth does not.
    const bool has_come_to_rest = std::exchange(was_interacting_, interacting) && !interacting;
    return changed || has_come_to_rest;
}

std::vector<Labeling::Rect> Grid_layer::label_areas(const Display_properties& display) const {
    // Read without the lock, so a grid that is hidden or not yet prepared answers without waiting
    // for a pulse.
    if (labels_state_ == 0)
        return {};
    const std::lock_guard lock(mutex_);
    std::vector<Labeling::Rect> areas;
    for (const auto& renderer : renderers_)
        std::ranges::copy(renderer->label_areas(display), std::back_inserter(areas));
    return areas;
}

void Grid_layer::draw(const HAL::Device_ptr& device, const Render_properties_ptr& render_properties,
                      const Display_properties_ptr& display) {
    const Map_binding_locker binding(shared_from_this());
    if (!binding.locked() || !render_properties || !effective_visible())
        return;
    Opacity_pass pass(device, binding.map().get(), *display, effective_opacity());
    if (!pass.is_ready())
        return;
    // The cast is unchecked and the entries index renderers_, so the properties must be those that
    // this layer's prepare() made.
    const auto& levels = static_cast<const Grid_render_properties&>(*render_properties).levels;
    // The coarsest ends on top, but no line goes through another level's label.
    for (const auto draw : {&Grid_renderer::draw_lines, &Grid_renderer::draw_labels})
        for (std::size_t level = levels.size(); level-- > 0;)
            ((*renderers_[level]).*draw)(device, display, levels[level]);
    pass.finish();
}

void Grid_layer::release_graphics_hardware_resources() {
    const std::lock_guard lock(mutex_);
    for (const auto& renderer : renderers_)
        renderer->release_hardware_resources();
}

} // namespace Vorl_runtimecore::Map_renderer

/*
 * Shows a map layer made of tiles, with tiles of other levels filling in until those of the view
 * have come. `prepare` settles which frames to fill and updates the requests; `draw` then takes in
 * textures, prunes the table of ready tiles and paints what is left from the bottom up. What
 * `draw` notes in `shown_` lets the next `prepare` judge whether a new view would look emptier.
 * `tiles_mutex_` guards the table, and where both locks are held `requests_mutex_` is taken first.
 */
#include "core/map_renderer/tiles/tile_drawing_layer.h"

#include "core/hal/device.h"
#include "core/map_renderer/animation/map_animator.h"
#include "core/map_renderer/layers/opacity_pass.h"
#include "core/map_renderer/layers/picture_part.h"
#include "core/map_renderer/map/map.h"
#include "core/map_renderer/view/view_math.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace Vorl_runtimecore::Map_renderer {

namespace {

// If the last frame filled less than this, there is no picture to protect: `is_emptier_` says no
// and `end_fades_over_nothing_` leaves the fades alone.
constexpr double worth_keeping = 0.5; // share of a view

// Whether any two overlap by more than their rounding.
bool overlap(const std::vector<Geometry::Envelope_2D>& boxes) {
    for (auto box = boxes.begin(); box != boxes.end(); ++box) {
        const double edge = box->get_width() * 1e-6;
        // Neighbouring tiles share an edge, which rounding may turn into a sliver of overlap.
        // Shrinking one box by a millionth of its width, 0.001 for a width of 1000, keeps such
        // pairs from counting.
        const auto inner = box->get_inflated(-edge, -edge);
        if (std::any_of(std::next(box), boxes.end(),
                        [&](const auto& other) { return other.is_intersecting(inner); }))
            return true;
    }
    return false;
}

double share_of_view(const std::vector<Geometry::Envelope_2D>& boxes,
                     const Tile_render_properties& frame) {
    return total_area(boxes) / total_area({&frame.view, 1});
}

// The parts of the view where the frame needs these tiles.
std::vector<Geometry::Envelope_2D> places_in_view(const Tile_render_properties& frame,
                                                  const std::vector<Tile_key>& needed) {
    std::vector<Geometry::Envelope_2D> places;
    // `intersect` also clips the place to the view, so shares are measured on what is visible, and
    // tiles outside the view add nothing.
    for (const Tile_key& key : needed)
        if (Geometry::Envelope_2D place = frame.tile_extent(key); place.intersect(frame.view))
            places.push_back(place);
    return places;
}

void show_at_once(Tile& tile) {
    tile.fader.reset(Fader::Type::fade_in, 1, 0);
    tile.fader.start();
}

// Each texel that lies on one pixel is shown as it is. Filtering would change nothing there, but
// reads four texels for each pixel.
HAL::Texture_sampling_mode sampling_for(const HAL::Texture& texture,
                                        const Geometry::Envelope_2D& extent,
                                        const Display_properties& view) {
    // A hundredth of a pixel is allowed for rounding: 256 texels over 256.004 pixels pass, over
    // 256.02 they do not. In a turned view the corners no longer lie a texture's width and height
    // apart, so it is filtered.
    const auto is_near = [](double a, double b) { return std::abs(a - b) < 0.01; };
    const Geometry::Point_2D start = view.map_to_display({extent.xmin, extent.ymax});
    const Geometry::Point_2D end = view.map_to_display({extent.xmax, extent.ymin});
    const bool is_on_pixels = is_near(start.x, std::round(start.x)) &&
                              is_near(start.y, std::round(start.y)) &&
                              is_near(end.x - start.x, double(texture.desc().width)) &&
                              is_near(end.y - start.y, double(texture.desc().height));
    return is_on_pixels ? HAL::Texture_sampling_mode::nearest : HAL::Texture_sampling_mode::linear;
}

} // namespace

std::shared_ptr<const Tiling_scheme> Tile_drawing_layer::tiling_scheme() const {
    // The pointer is copied under the lock, so a caller can go on using its scheme while another
    // thread sets a new one. Callers here therefore fetch it once and keep it in a local.
    const std::lock_guard lock(scheme_mutex_);
    return scheme_;
}

void Tile_drawing_layer::set_tiling_scheme_(std::shared_ptr<const Tiling_scheme> scheme) {
    const std::lock_guard lock(scheme_mutex_);
    scheme_ = std::move(scheme);
}

int Tile_drawing_layer::lod_count() const {
    const auto scheme = tiling_scheme();
    return scheme ? scheme->lod_count() : 0;
}

double Tile_drawing_layer::lod_resolution(int level) const {
    const auto scheme = tiling_scheme();
    return scheme ? scheme->resolution(level) : Geometry::quiet_nan;
}

int Tile_drawing_layer::lod_compute(const Display_properties& display) const {
    const auto scheme = tiling_scheme();
    if (!scheme)
        return -1;
    return scheme->lod_compute(display.units_per_pixel(), tile_display_dpi(), minimum_scale(),
                               maximum_scale(), display.inches_per_map_unit());
}

float Tile_drawing_layer::tile_display_dpi() const {
    // The layer's own value wins but is capped at the screen's: 192 on a screen of 96 gives 96,
    // while 72 stays 72. A lower value makes `lod_compute` choose a coarser level.
    if (const float own = render_pixels_per_inch(); own > 0)
        return std::min(own, pixels_per_inch());
    const auto scheme = tiling_scheme();
    return scheme && scheme->dpi() > 0 ? scheme->dpi() : 96;
}

std::optional<Geometry::Envelope_2D> Tile_drawing_layer::full_extent() const {
    const auto scheme = tiling_scheme();
    return scheme && !scheme->extent().is_empty() ? std::optional(scheme->extent()) : std::nullopt;
}

bool Tile_drawing_layer::shows_in_(const Display_properties& display) const {
    return effective_visible() && is_in_scale_range(display.scale());
}

bool Tile_drawing_layer::prepare(Render_properties_ptr& render_properties,
                                 const Display_properties_ptr& display) {
    const Map_binding_locker binding(shared_from_this());
    // A frame does not wait for a thread that is clearing or releasing tiles; it gives up instead.
    // This comes before `take_dirty_`, so the mark is still there for the next frame.
    const std::unique_lock requests(requests_mutex_, std::try_to_lock);
    if (!requests || !binding.locked() || !is_initialized() || !display)
        return false;

    const bool changed = take_dirty_();
    source_changed_ = false;
    showing_ = shows_in_(*display);
    // A hidden layer forgets what it showed, so that its return is not measured against an old
    // picture. Its tiles stay for that return unless memory is short.
    if (!showing_) {
        forget_shown_();
        if (is_memory_short())
            drop_ready_tiles_(binding.map().get());
        return changed; // the frame in which it vanishes
    }
    // The exchange takes the request, so one request clears once. Clearing sets `tiles_cleared_`,
    // which keeps the early return below from ending this frame.
    if (clear_requested_.exchange(false))
        clear_tiles_();
    source_changed_ = prepare_source_();
    const bool view_rests = view_rests_(*display, changed);
    if (!view_rests && !changed && !source_changed_ && !fading_ && !tiles_cleared_ &&
        !display->is_changed() && !display->is_steady_view())
        return false;

    const auto frame =
        Tile_render_properties::create(tiling_scheme(), *display, lod_compute(*display));
    if (!frame)
        return false;
    view_frame_ = frame;
    const Tile_frames frames = frames_to_fill_(frame, *display);
    {
        const std::lock_guard lock(tiles_mutex_);
        // Not everything that changes the tiles is a change of view or layer: wrap-around is none.
        if (awaited_frames_.empty() || !frames.back()->has_same_tiles_as(*awaited_frames_.back())) {
            request_deferred_ = true;
            fully_covered_ = false;
        }
        awaited_frames_ = frames;
    }
    const bool is_ahead = frames.back() != frame;
    // While the view is moving, the last frame is held back: a lone frame requests nothing, and a
    // coarse one followed by the view requests only the coarse. Once the view rests, or when the
    // last frame is a destination ahead, all are requested. The flags are reset only on success,
    // so otherwise a later frame tries again.
    if (update_requests_(frames, view_rests || is_ahead ? frames.size() : frames.size() - 1))
        request_deferred_ = tiles_cleared_ = false;
    render_properties = frame;
    return true;
}

// The view, or the one to which the map zooms out. Where that would leave the window emptier until
// its tiles have come, a few coarse ones are to come first, which also fill it if the map goes on.
Tile_drawing_layer::Tile_frames
Tile_drawing_layer::frames_to_fill_(const Tile_frame_ptr& frame,
                                    const Display_properties& display) {
    const auto map = bound_map();
    auto end = map ? map->map_animator()->wider_destination_of(display) : nullptr;
    Tile_frame_ptr last = frame;
    // A destination at which the layer is hidden needs no tiles, so the current view stays the one
    // to fill.
    if (end && shows_in_(*end))
        last = Tile_render_properties::create(tiling_scheme(), *end, lod_compute(*end));
    const std::lock_guard lock(tiles_mutex_);
    if (!is_emptier_(*last, last == frame ? display : *end))
        coarse_frame_.reset();
    else if (!coarse_frame_ || !coarse_frame_->view.contains(last->view))
        coarse_frame_ = Tile_render_properties::create_coarse(*last);
    // The order matters: `prepare` takes the last entry for the frame in full detail and may hold
    // it back.
    return coarse_frame_ ? Tile_frames{coarse_frame_, last} : Tile_frames{last};
}

bool Tile_drawing_layer::view_rests_(const Display_properties& display, bool changed) {
    using enum Render_action_tester::Status;
    // `defer` only leaves a note in `request_deferred_`, which a later `idle` picks up. While
    // `waiting`, a note is not enough, but an emptied table still asks at once.
    switch (tester_.get_status(display, changed, is_time_aware())) {
    case request:
        return true;
    case defer:
        request_deferred_ = true;
        return false;
    case waiting:
        return tiles_cleared_;
    case idle:
        break;
    }
    return request_deferred_ || tiles_cleared_;
}

bool Tile_drawing_layer::processing_() {
    const std::lock_guard lock(tiles_mutex_);
    // Once the view is fully covered, tiles still expected no longer count as work; a running fade
    // does in either case.
    return showing_ && (fading_ || (!fully_covered_ && (request_deferred_ || expects_tiles_())));
}

bool Tile_drawing_layer::lacks_picture(const Render_properties_ptr&,
                                       const Display_properties& display) {
    // The measure is `view_frame_`, left by the last `prepare`, not the render properties handed
    // in.
    const std::lock_guard lock(tiles_mutex_);
    return showing_ && view_frame_ && (request_deferred_ || expects_tiles_()) &&
           is_emptier_(*view_frame_, display);
}

// In a pan, new ground may take a while.
bool Tile_drawing_layer::is_emptier_(const Tile_render_properties& frame,
                                     const Display_properties& display) const {
    constexpr double little = 0.01; // shares of a view
    constexpr double nearly_all = 0.9;

    if (!shown_ || shown_->filled < worth_keeping)
        return false;
    const bool has_only_moved = is_same_resolution(shown_->resolution, display.units_per_pixel()) &&
                                shown_->rotation == display.rotation();
    if (has_only_moved && (display.is_animating() || display.is_interacting()))
        return false;
    const auto gaps = gaps_in_(frame, places_in_view(frame, frame.keys_from_center()));
    // Gaps must exceed what the last frame lacked as well as the fixed share. After a zoom from a
    // view that lacked 0.05, a new one lacking 0.04 is no worse, but 0.06 is. After a mere move
    // from a full view, more than 0.9 must be missing.
    return share_of_view(gaps, frame) >
           std::max(shown_->missing, has_only_moved ? nearly_all : little);
}

// Where there is no tile of any level yet that has reached this opacity.
std::vector<Geometry::Envelope_2D>
Tile_drawing_layer::gaps_in_(const Tile_render_properties& frame,
                             std::vector<Geometry::Envelope_2D> gaps, float opacity) const {
    for (auto entry = ready_tiles_.begin(); entry != ready_tiles_.end() && !gaps.empty(); ++entry) {
        const Tile& tile = *entry->second;
        if (tile.status != Tile::Status::texture_ready || opacity_of_(tile) < opacity ||
            !tile.envelope.is_intersecting(frame.view))
            continue;
        std::vector<Geometry::Envelope_2D> rest;
        // Each tile cuts its own box out of every gap, and only the pieces around it go on to the
        // next tile. A gap from 0 to 20 under a tile from 0 to 10 is left with 10 to 20.
        for (const Geometry::Envelope_2D& gap : gaps)
            std::ranges::copy(boxes_around(tile.envelope, gap), std::back_inserter(rest));
        gaps = std::move(rest);
    }
    return gaps;
}

void Tile_drawing_layer::forget_shown_() {
    const std::lock_guard lock(tiles_mutex_);
    shown_.reset();
}

// With `requests_mutex_` held.
void Tile_drawing_layer::clear_tiles_() {
    const auto map = bound_map();
    drop_requests_(map);
    drop_ready_tiles_(map.get());
}

void Tile_drawing_layer::drop_ready_tiles_(Map* map) {
    Tile_table dropped;
    {
        // The table is swapped out under the lock and its textures are disposed of after it, so
        // other threads wait only for the swap. Without a map, the tiles are simply let go with
        // `dropped`.
        const std::lock_guard lock(tiles_mutex_);
        dropped.swap(ready_tiles_);
        shown_.reset();
    }
    for (const auto& [key, tile] : dropped) {
        if (map)
            map->dispose_gpresource(tile->texture);
    }
    tiles_cleared_ = true;
    fully_covered_ = fading_ = false;
}

void Tile_drawing_layer::drop_everything_() {
    {
        const std::lock_guard requests(requests_mutex_);
        // The tiles are cleared right here, so a pending request must not make the next `prepare`
        // clear them again.
        clear_requested_ = false;
        clear_tiles_();
    }
    if (auto program = release_program_(); const auto map = bound_map())
        map->dispose_gpresource(std::move(program));
}

void Tile_drawing_layer::release_graphics_hardware_resources() {
    const std::lock_guard requests(requests_mutex_);
    release_requests_();
    const std::lock_guard lock(tiles_mutex_);
    // Unlike in `drop_ready_tiles_`, the textures are not handed to the map for disposal but let
    // go on the spot. `tiles_cleared_` then makes the next `prepare` ask for tiles anew.
    ready_tiles_.clear();
    shown_.reset();
    release_program_();
    tiles_cleared_ = true;
    fully_covered_ = fading_ = false;
}

bool Tile_drawing_layer::init_graphics_hardware_resources_(const HAL::Device_ptr& device) {
    return adjusted_program_(device) != nullptr;
}

void Tile_drawing_layer::draw(const HAL::Device_ptr& device,
                              const Render_properties_ptr& render_properties,
                              const Display_properties_ptr& display) {
    const Map_binding_locker binding(shared_from_this());
    const auto* frame = dynamic_cast<const Tile_render_properties*>(render_properties.get());
    if (!binding.locked() || !frame || !display || !shows_in_(*display))
        return;
    const auto program = adjusted_program_(device);
    if (!program)
        return;

    // Textures come first, so that tiles whose bitmaps have arrived can take part in this frame's
    // list.
    receive_textures_(device);
    std::vector<Tile_quad> quads = get_render_list_(*frame, *display);
    // The test is on the part, not the extent: a tile that was cut may reach into the view with
    // only some of its pieces.
    std::erase_if(quads, [&](const auto& quad) { return !quad.part.is_intersecting(frame->view); });
    if (quads.empty())
        return;

    // A float has about seven digits, and near 10,000,000 its neighbours are a whole unit apart.
    // Positions are therefore taken from an origin in view, and the matrix and `world_origin` must
    // come from this same `view`.
    const Display_properties_ptr view = display->with_origin_in_view();
    std::array<float, 16> matrix;
    view->query_model_view_proj_mat(matrix);
    std::vector<Geometry::Envelope_2D> boxes;
    std::ranges::transform(quads, std::back_inserter(boxes), &Tile_quad::part);
    // Two overlapping tiles at 0.5 each would add up to 0.75. In that case the pass applies the
    // 0.5 once to the whole picture, and each quad keeps only its own opacity. Without overlap
    // `as_one` is 1 and each quad is multiplied by the layer's opacity.
    const float opacity = effective_opacity(), as_one = opacity < 1 && overlap(boxes) ? opacity : 1;
    Opacity_pass pass(device, binding.map().get(), *display, as_one);
    if (!pass.is_ready() || !program->begin_blended_draw(device, matrix))
        return;
    for (const Tile_quad& quad : quads) {
        draw_picture_part(device, *program, quad.texture, quad.coverage,
                          quad.opacity * opacity / as_one,
                          sampling_for(*quad.texture, quad.extent, *view), quad.extent, quad.part,
                          view->world_origin());
    }
    program->finish_draw(device);
    device->set_enable_blending(true);
    pass.finish();
}

bool Tile_drawing_layer::hides_view(const Render_properties_ptr& render_properties,
                                    const Display_properties& display) {
    const auto* frame = dynamic_cast<const Tile_render_properties*>(render_properties.get());
    if (!frame || !shows_in_(display) || effective_opacity() < 1)
        return false;
    const std::vector<Tile_key> keys = frame->keys_from_center();
    // A frame of rows 2 to 4 and columns 5 to 8 has 3 * 4 = 12 places; fewer keys mean that some
    // have no tile.
    if (std::ssize(keys) !=
        (frame->row_max - frame->row_min + 1L) * (frame->column_max - frame->column_min + 1L))
        return false; // the data has gaps

    Geometry::Envelope_2D hidden;
    hidden.set_empty();
    const std::lock_guard lock(tiles_mutex_);
    for (const Tile_key& key : keys) {
        const Geometry::Envelope_2D extent = frame->tile_extent(key);
        if (!extent.is_intersecting(frame->view))
            continue;
        const Tile* tile = settled_tile_(key);
        if (!tile || tile->coverage != Coverage::full)
            return false;
        // This merges into one bounding box, which would hide holes. It can be relied on because
        // the grid is complete and each tile in view has passed the check above.
        hidden.merge(extent);
    }
    return hidden.contains(frame->view);
}

const Tile* Tile_drawing_layer::settled_tile_(const Tile_key& key) const {
    // Call this with `tiles_mutex_` held, and do not keep the pointer beyond it, since the table
    // owns the tile.
    const auto found = ready_tiles_.find(key);
    const Tile* tile = found == ready_tiles_.end() ? nullptr : found->second.get();
    return tile && tile->status == Tile::Status::texture_ready && opacity_of_(*tile) >= 1 ? tile
                                                                                          : nullptr;
}

bool Tile_drawing_layer::is_covered_(const Tile_render_properties& frame,
                                     const std::vector<Tile_key>& needed) const {
    std::vector<Tile_key> replaced;
    // A tile may stand in for finer ones, whose keys hang below its own. One of level 1 that holds
    // a key of level 3 covers that key in a frame of level 3.
    for (const auto& [key, tile] : ready_tiles_)
        tile->key.lod_sub_keys_(replaced, frame.level);
    std::ranges::sort(replaced);
    return std::ranges::all_of(needed, [&](const Tile_key& key) {
        // Being in the table is enough here, whatever the tile's status. The sorting above is what
        // `binary_search` relies on.
        return ready_tiles_.contains(key) || std::ranges::binary_search(replaced, key);
    });
}

bool Tile_drawing_layer::is_wanted(const Tile_frames& frames, const Tile& tile) {
    return std::ranges::any_of(frames, [&](const Tile_frame_ptr& frame) {
        return !frame->too_coarse && frame->is_tile_key_valid(tile.key);
    });
}

// The pulse counts on the tiles that it has found here, so what it awaits has a say too.
void Tile_drawing_layer::drop_tiles_(const std::function<bool(const Tile&)>& is_of_no_use,
                                     std::vector<Tile_ptr>& dropped) {
    std::erase_if(ready_tiles_, [&](const auto& entry) {
        const Tile& tile = *entry.second;
        // A discarded tile goes even if a frame awaits it, and the layer is marked dirty so that
        // the next `prepare` does not return early. Any other awaited tile stays, whatever the
        // caller's test says.
        if (tile.status == Tile::Status::discarded)
            set_dirty();
        else if (is_wanted(awaited_frames_, tile) || !is_of_no_use(tile))
            return false;
        dropped.push_back(entry.second);
        return true;
    });
}

// A tile of an earlier view goes as soon as the tiles over it are there: two whole views need not
// be held.
void Tile_drawing_layer::drop_unseen_tiles_(const Tile_render_properties& frame,
                                            const std::vector<Tile_key>& needed,
                                            std::vector<Tile_ptr>& dropped) {
    std::vector<Geometry::Envelope_2D> gaps;
    for (const Tile_key& key : needed) {
        if (!settled_tile_(key)) {
            const Geometry::Envelope_2D gap = frame.tile_extent(key);
            constexpr double rounding = 1e-6;
            // The gap is shrunk a little so that a tile which merely touches its edge is not kept
            // for it.
            gaps.push_back(
                gap.get_inflated(-gap.get_width() * rounding, -gap.get_height() * rounding));
        }
    }
    drop_tiles_(
        [&](const Tile& tile) {
            const auto shows_through = [&](const auto& gap) {
                return tile.envelope.is_intersecting(gap);
            };
            // The frame's own tiles within its envelope are kept. One of another level goes once
            // no unsettled place lies over it; while a single such place still fades or waits, it
            // stays to show through.
            return frame.too_coarse || !tile.envelope.is_intersecting(frame.envelope) ||
                   (!frame.is_tile_key_valid(tile.key) &&
                    std::ranges::none_of(gaps, shows_through));
        },
        dropped);
}

// A zoom out may uncover ground while the tiles there still fade in, over others that end before
// it. Where the last frame was full, the window would go dark.
void Tile_drawing_layer::end_fades_over_nothing_(const Tile_render_properties& frame,
                                                 const Display_properties& display) {
    constexpr double rounding = 1e-6;

    // Only a change of resolution brings this about; in a pan at the same scale the fades run on.
    if (!shown_ || shown_->filled < worth_keeping ||
        is_same_resolution(shown_->resolution, display.units_per_pixel()))
        return;
    for (const auto& [key, tile] : ready_tiles_) {
        Geometry::Envelope_2D place = tile->envelope;
        // Only ground at full opacity counts, so the fading tile is not taken for its own
        // background. If more than a millionth of the view lacks such ground behind it, the fade
        // ends.
        if (opacity_of_(*tile) < 1 && place.intersect(frame.view) &&
            share_of_view(gaps_in_(frame, {place}, 1), frame) > rounding)
            show_at_once(*tile);
    }
}

// From the bottom up: what earlier views left, then the frame's own, the coarser first in both.
std::vector<Tile_drawing_layer::Tile_quad>
Tile_drawing_layer::get_render_list_(const Tile_render_properties& frame,
                                     const Display_properties& display) {
    const std::vector<Tile_key> needed = frame.keys_from_center();
    std::vector<Tile_ptr> dropped; // their textures go after the lock
    const std::lock_guard lock(tiles_mutex_);
    for (const auto& [key, tile] : ready_tiles_) {
        // Each call moves the fades on, so the list is to be made once for each frame drawn.
        tile->fader.step();
        if (tile->fader.opacity() < 1 && !frame.is_tile_key_valid(tile->key))
            show_at_once(*tile); // it fills gaps, or is not seen yet
    }
    // This comes before the dropping, because a tile whose fade has ended can count as settled and
    // let the tiles beneath it go in the same frame.
    end_fades_over_nothing_(frame, display);
    drop_unseen_tiles_(frame, needed, dropped);

    std::vector<Tile_quad> leftovers, quads;
    for (const auto& [key, tile] : ready_tiles_) {
        if (tile->status == Tile::Status::texture_ready && !frame.too_coarse)
            (frame.is_tile_key_valid(tile->key) ? quads : leftovers)
                .push_back({tile->texture, tile->envelope, opacity_of_(*tile), tile->coverage,
                            tile->key.level});
    }
    const auto fades = [](const Tile_quad& quad) { return quad.opacity < 1; };
    fully_covered_ = is_covered_(frame, needed);
    // With everything covered and no fade running, the leftovers are neither drawn nor kept,
    // except that awaited ones stay in the table. Otherwise they go in front of the list, which
    // puts them beneath the frame's own tiles.
    if (fully_covered_ && std::ranges::none_of(quads, fades))
        drop_tiles_([&](const Tile& tile) { return !frame.is_tile_key_valid(tile.key); }, dropped);
    else
        quads.insert(quads.begin(), leftovers.begin(), leftovers.end());
    fading_ = std::ranges::any_of(quads, fades);
    const auto places = places_in_view(frame, needed);
    const double missing = fully_covered_ ? 0 : share_of_view(gaps_in_(frame, places), frame);
    // If tiles are needed in 0.7 of the view and 0.1 still lacks them, 0.6 is filled and 0.1
    // missing. The other 0.3 has no tiles to come and counts as neither.
    shown_ = {display.units_per_pixel(), display.rotation(), share_of_view(places, frame) - missing,
              missing};
    return cut_where_covered_(std::move(quads));
}

// A tile of another level must not show through the transparent pixels of one above it, which
// stands in its place. So nothing is left beneath such a tile, and it has nothing to fade in over.
std::vector<Tile_drawing_layer::Tile_quad>
Tile_drawing_layer::cut_where_covered_(std::vector<Tile_quad> quads) {
    constexpr double rounding = 1e-6;

    const auto is_of_first_level = [&](const Tile_quad& quad) {
        return quad.level == quads.front().level;
    };
    // With one level there is nothing to cut. An empty list leaves here too, before `front` is
    // ever called.
    if (std::ranges::all_of(quads, is_of_first_level))
        return quads;
    std::vector<Tile_quad> cut;
    for (auto quad = quads.begin(); quad != quads.end(); ++quad) {
        std::vector<Geometry::Envelope_2D> parts = {quad->extent};
        for (auto above = std::next(quad); above != quads.end(); ++above) {
            // Tiles of one level lie side by side, and a tile without transparent pixels hides
            // what is beneath it anyway, so neither calls for a cut.
            if (above->level == quad->level || above->coverage == Coverage::full)
                continue;
            const double edge = above->extent.get_width() * rounding;
            if (!above->extent.get_inflated(-edge, -edge).is_intersecting(quad->extent))
                continue;
            // The list runs from the bottom up, so the tile above has not been copied to `cut` yet
            // and will take this opacity along.
            above->opacity = 1;
            std::vector<Geometry::Envelope_2D> rest;
            for (const Geometry::Envelope_2D& part : parts)
                std::ranges::copy(boxes_around(above->extent, part), std::back_inserter(rest));
            parts = std::move(rest);
        }
        // A tile covered entirely has no parts left and drops out. One that was cut yields a quad
        // for each part, all with the whole `extent`, so the texture keeps its place and only
        // `part` says what is painted.
        for (const Geometry::Envelope_2D& part : parts) {
            cut.push_back(*quad);
            cut.back().part = part;
        }
    }
    return cut;
}

} // namespace Vorl_runtimecore::Map_renderer

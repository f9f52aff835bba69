/*
 * Turns the files of a tile cache into a tiling scheme and then serves tiles from its bundles.
 * `initialize` reads the service description, configuration and extent into locals, checks them,
 * and only then fills the members and marks the layer initialized. After that, a tile request has
 * its bytes read and decoded, is clipped to the extent and passed on to `Tile_layer`. The position
 * of a level in the configuration links the scheme and `level_ids_`, so both must be filled in the
 * same order.
 */
#include "core/map_renderer/tiles/cache_tile_layer.h"

#include "core/common/exception.h"
#include "core/common/report.h"
#include "core/geometry/references/spatial_reference.h"
#include "core/hal/image_argb_32.h"
#include "core/tile_storage/cache_description.h"
#include "core/tile_storage/tile_reader.h"

#include <algorithm>

namespace Vorl_runtimecore::Map_renderer {

using Geometry::Envelope_2D;

namespace {

Envelope_2D envelope_of(const Tile_storage::Cache_extent& extent) {
    Envelope_2D envelope;
    envelope.set_coords(extent.xmin, extent.ymin, extent.xmax, extent.ymax);
    return envelope;
}

// By the id, unless that is newer than our definitions.
Spatial_reference_ptr reference_of(const Tile_storage::Cache_configuration& cache) {
    // A known id wins over the text. An unknown id gives way to the text if there is one, and is
    // tried all the same if there is none.
    const bool has_known_id =
        cache.wkid && Geometry::Spatial_reference::is_valid_horizontal_wkid(*cache.wkid);
    return has_known_id || cache.wkt.empty() ? Spatial_reference_factory::create(cache.wkid.value())
                                             : Spatial_reference_factory::create(cache.wkt.c_str());
}

// Null if the configuration describes no grid.
std::shared_ptr<Tiling_scheme> scheme_of(const Tile_storage::Cache_configuration& cache,
                                         const Tile_storage::Cache_extent& extent) {
    Tile_grid grid;
    grid.spatial_reference = reference_of(cache);
    grid.origin = {cache.origin_x, cache.origin_y};
    grid.full_extent = envelope_of(extent);
    // The position in these lists is the level that tile keys refer to. `initialize` fills
    // `level_ids_` in the same order, so levels must not be sorted or skipped in one place alone.
    for (const Tile_storage::Cache_configuration::Level& level : cache.levels) {
        grid.scales.push_back(level.scale);
        grid.resolutions.push_back(level.resolution);
    }
    // A missing or negative value falls back to 96 dots per inch.
    grid.dpi = cache.dpi > 0 ? cache.dpi : 96;
    grid.tile_width = cache.tile_width;
    grid.tile_height = cache.tile_height;

    const auto scheme = Tiling_scheme::create();
    scheme->set_image_format(cache.tile_format);
    scheme->set_packet_size(cache.packet_size);
    // A grid that is refused yields null, which `initialize` reports as an error in the
    // configuration.
    return scheme->initialize(grid) ? scheme : nullptr;
}

void describe_layer(Layer& layer, const Tile_storage::Service_description& service) {
    if (service.initial_extent)
        layer.set_initial_extent(envelope_of(*service.initial_extent));
    if (service.legend_json)
        layer.set_legend_json(*service.legend_json);
    // The scale limits are passed on in any case, whereas extent and legend are left alone when
    // the service names none.
    layer.set_maximum_scale(service.maximum_scale);
    layer.set_minimum_scale(service.minimum_scale);
}

// Makes the pixels outside `kept` transparent; the bitmap covers `tile`.
void clip_tile(Raster::Bitmap& bitmap, const Envelope_2D& tile, Envelope_2D kept) {
    // `intersect` also narrows `kept` to the tile, so the fractions below lie between 0 and 1. If
    // the two are then equal, the tile lies wholly inside and no pixel needs to change.
    if (!kept.intersect(tile) || kept == tile)
        return;
    const auto pixels = [](double fraction, int size) {
        return std::clamp(floor_to_tile_index(fraction * size + 0.5), 0, size);
    };
    // Edges are rounded to the nearest pixel. In a tile 1000 units wide with 256 pixels, an edge
    // 250 units from the left gives 0.25 * 256 + 0.5 = 64.5, and so pixel 64.
    const int left = pixels((kept.xmin - tile.xmin) / tile.get_width(), bitmap.width());
    const int right = pixels((kept.xmax - tile.xmin) / tile.get_width(), bitmap.width());
    // Rows count downwards while map coordinates grow upwards, so both are measured from `ymax`.
    const int top = pixels((tile.ymax - kept.ymax) / tile.get_height(), bitmap.height());
    const int bottom = pixels((tile.ymax - kept.ymin) / tile.get_height(), bitmap.height());
    for (int y = 0; y < bitmap.height(); ++y) {
        const auto row = bitmap.row(y);
        // Rows above and below the kept part are cleared in full, the others up to `left`. If
        // `right` equals the width, the second fill has an empty range.
        std::ranges::fill(y < top || y >= bottom ? row : row.first(left), 0);
        std::ranges::fill(row.subspan(right), 0);
    }
}

} // namespace

std::shared_ptr<Cache_tile_layer>
Cache_tile_layer::create(std::shared_ptr<Spatial_reference_status_callback> callback) {
    // `make_shared` needs a public constructor; the nested key type, which is private, marks it as
    // meant for this function.
    return std::make_shared<Cache_tile_layer>(Private_key{}, std::move(callback));
}

Cache_tile_layer::Cache_tile_layer(Private_key,
                                   std::shared_ptr<Spatial_reference_status_callback> callback)
    : Tile_layer(std::move(callback), type) {}

// Defined here because the header only declares `Tile_reader`, and `unique_ptr` needs the complete
// type to delete it.
Cache_tile_layer::~Cache_tile_layer() = default;

void Cache_tile_layer::initialize(const std::string& path) {
    constexpr auto library = Common::Library::map_renderer;
    // Two threads calling at once are put in order, so the second finds the layer initialized and
    // throws.
    const std::lock_guard lock(initialize_mutex_);
    if (is_initialized())
        throw Common::Invalid_call_exception("Layer has already been initialized!", library);
    if (path.empty())
        throw Common::Invalid_argument_exception("Path is empty!", library);

    const Tile_storage::Tile_cache_stream_provider cache(path);
    std::optional<Tile_storage::Service_description> service;
    if (const auto json = cache.read_service_description())
        service = Tile_storage::parse_service_description(*json);
    const auto configuration = read_cache_configuration(cache);
    // The extent is read only with a configuration at hand. Without one `scheme` stays null, and
    // the error names the configuration, not the extent.
    const auto extent = configuration ? read_cache_extent(cache) : std::nullopt;
    if (configuration && !extent)
        throw Common::Internal_error_exception("Error reading cache extent!", library);
    const auto scheme = configuration ? scheme_of(*configuration, *extent) : nullptr;
    if (!scheme)
        throw Common::Internal_error_exception("Error reading cache configuration!", library);

    // Up to here only locals have been filled, so an exception thrown above leaves the members
    // untouched.
    path_ = path;
    tile_reader_ = std::make_unique<Tile_storage::Tile_reader>(cache.append_path("_alllayers"),
                                                               configuration->packet_size);
    // Translates a level's position into its id, which need not be equal: if the first level has
    // the id 5, level 0 is looked up as 5.
    for (const Tile_storage::Cache_configuration::Level& level : configuration->levels)
        level_ids_.push_back(level.id);
    if (service)
        describe_layer(*this, *service);
    if (const auto bytes = cache.read_thumbnail()) {
        // The thumbnail is optional, so one that cannot be decoded is passed over without an
        // error.
        if (const auto image = HAL::Image_ARGB_32::create(std::span(*bytes)); image->has_data())
            set_thumbnail(image);
    }
    // The spatial reference last: a map that finds it takes extent and limits in the same pulse.
    set_tiling_scheme_(scheme);
    set_spatial_reference_(scheme->spatial_reference(), nullptr);
    // Comes after the reader and the level ids are in place, because `on_unbind_from_map_` uses
    // the reader as soon as the layer counts as initialized.
    set_initialized_();
    set_dirty();
}

void Cache_tile_layer::process_tile_request_(const Tile_request_ptr& request) {
    const Tile_key& key = request->key;
    Tile_storage::Bytes bytes;
    // Set beforehand, so that a failed read or a cancelled request already has its status when
    // neither reaches `decode_tile_`.
    request->status = Tile_request::Status::no_tile;
    if (!tile_reader_->get_tile(bytes, level_ids_[key.level], key.row, key.world_column))
        report_damage_(key);
    else if (!request->cancelled)
        decode_tile_(*request, bytes);

    if (request->bitmap) {
        const auto scheme = tiling_scheme();
        Envelope_2D kept = scheme->extent();
        // With wrap-around the horizontal limits come from the world's width, centred on 0,
        // instead of the cache's extent. The vertical limits stay those of the cache. For a world
        // 40,000 units wide and a resolution of 10, x is kept from -20,010 to 20,010.
        if (const auto& frame = *request->render_properties; frame.wrap_around()) {
            // What sticks out of the world would hide its next repetition; a pixel closes the seam.
            kept.xmax = frame.world_width() / 2 + scheme->resolution(key.level);
            kept.xmin = -kept.xmax;
        }
        clip_tile(
            *request->bitmap,
            scheme->query_tile_extent_without_wrap_around(key.level, key.row, key.world_column),
            kept);
    }
    // The base class takes over last, once the bitmap has been clipped.
    Tile_layer::process_tile_request_(request);
}

void Cache_tile_layer::report_damage_(const Tile_key& key) {
    // Looked up before the lock is taken, so that threads do not wait for each other's search. No
    // result means that the tile is simply absent, and nothing is reported.
    const auto bundle =
        tile_reader_->damaged_bundle_of(level_ids_[key.level], key.row, key.world_column);
    const std::lock_guard lock(damage_mutex_);
    // `insert` tells whether the name is new, so the many tiles of one damaged bundle lead to a
    // single line.
    if (bundle && damaged_bundles_.insert(*bundle).second)
        Common::report("Tiles of %s are missing: the bundle %s or its index is damaged.",
                       path_.c_str(), bundle->c_str());
}

void Cache_tile_layer::on_unbind_from_map_() {
    Tile_layer::on_unbind_from_map_();
    // Before a successful `initialize` there is no reader to call. The reader itself is kept, only
    // its file is closed.
    if (is_initialized())
        tile_reader_->close_vfile();
}

} // namespace Vorl_runtimecore::Map_renderer

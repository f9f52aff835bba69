#include "core/map_renderer/layers/image_container.h"

#include "core/common/background_task.h"
#include "core/map_renderer/animation/paces.h"
#include "core/map_renderer/map/map.h"
#include "core/map_renderer/view/view_math.h"

#include <utility>

namespace Vorl_runtimecore::Map_renderer {

using Image_container = Image_drawable::Image_container;

Image_container::Chunk::Chunk(const Geometry::Envelope_2D& extent,
                              std::shared_ptr<Raster::Bitmap> bitmap, float start_opacity,
                              int level)
    : extent(extent), level(level), coverage(coverage_of(*bitmap)), bitmap_(std::move(bitmap)) {
    reduce_if_plain(bitmap_);
    fader.reset(Fader::Type::fade_in, start_opacity, Paces::image_fade_seconds);
}

void Image_container::Chunk::share_memory(double view_pixels) {
    memory_ = take_memory(bitmap_, chunk_size * chunk_size, view_pixels);
}

const std::shared_ptr<HAL::Texture>&
Image_container::Chunk::texturize(const HAL::Device_ptr& device) {
    if (texture_)
        return texture_;
    auto texture = HAL::Texture::create(
        device, bitmap_,
        {.flip_vertically = false, .width = bitmap_->width(), .height = bitmap_->height()});
    if (texture->is_valid()) {
        texture_ = std::move(texture);
        bitmap_.reset();
        fader.start();
    }
    return texture_;
}

void Image_container::Chunk::skip_fade() {
    fader.reset(Fader::Type::fade_in, 1, Paces::image_fade_seconds);
    has_fade_ahead = false;
}

std::shared_ptr<Image_container> Image_container::create(const Geometry::Envelope_2D& extent,
                                                         double resolution, float fade_start) {
    if (!(resolution > Geometry::double_epsilon))
        return nullptr;
    return std::make_shared<Image_container>(extent, resolution, fade_start);
}

bool Image_container::is_complete() const {
    return level_ == 0 && std::ranges::none_of(
                              chunks_, [](const auto& entry) { return entry.second->is_fading(); });
}

bool Image_container::has_fades_ahead() const {
    return std::ranges::any_of(
        chunks_, [](const auto& entry) -> bool { return entry.second->has_fade_ahead; });
}

void Image_container::skip_fades_ahead() {
    for (const auto& [index, chunk] : chunks_)
        if (chunk->has_fade_ahead)
            chunk->skip_fade();
}

std::vector<Image_container::Piece> Image_container::pieces_of_(const Raster::Bitmap& bitmap,
                                                                Geometry::Point_2D origin,
                                                                int least_size) const {
    const double size = chunk_size * resolution_;
    const auto x_at = [&](int column) { return origin.x + column * resolution_; };
    const auto y_at = [&](int row) { return origin.y + (bitmap.height() - row) * resolution_; };

    // Counted from the first cell: rounding each centre could give two chunks the same one.
    const auto cell_of = [&](double coordinate) {
        return Geometry::convert_value<std::int64_t>(
            std::clamp(std::floor(coordinate / size), -0x1p62, 0x1p62));
    };
    const Chunk_index first{cell_of(y_at(chunk_size / 2)), cell_of(x_at(chunk_size / 2))};

    std::vector<Piece> pieces;
    for (int top = 0; top + least_size < bitmap.height(); top += chunk_size)
        for (int left = 0; left + least_size < bitmap.width(); left += chunk_size)
            pieces.push_back(
                {left,
                 top,
                 {x_at(left), y_at(top + chunk_size), x_at(left + chunk_size), y_at(top)},
                 {first.row - top / chunk_size, first.column + left / chunk_size}});
    return pieces;
}

std::shared_ptr<Image_container::Chunk> Image_container::cut_(const Raster::Bitmap& bitmap,
                                                              const Piece& piece,
                                                              float start_opacity, int level) {
    auto pixels = Raster::Bitmap::create(chunk_size, chunk_size);
    if (!pixels)
        return nullptr;
    pixels->copy_from(bitmap, -piece.left, -piece.top);
    return std::make_shared<Chunk>(piece.extent, std::move(pixels), start_opacity, level);
}

bool Image_container::create_chunks(const Raster::Bitmap& bitmap, bool shares_memory) {
    level_ = 0;
    for (const Piece& piece : pieces_of_(bitmap, {extent_.xmin, extent_.ymin}, 0)) {
        auto chunk = cut_(bitmap, piece, 1, 0);
        if (!chunk)
            return false;
        if (shares_memory)
            chunk->share_memory(double(bitmap.width()) * bitmap.height());
        chunks_.emplace(piece.index, std::move(chunk));
    }
    return true;
}

Image_container::Cut_chunks
Image_container::cut_chunks(const Raster::Bitmap& bitmap, Geometry::Point_2D origin,
                            std::span<const Geometry::Envelope_2D> dirty, int level) const {
    std::vector<Piece> pieces = pieces_of_(bitmap, origin, chunk_size / 2);
    std::erase_if(pieces, [&](const Piece& piece) {
        return std::ranges::none_of(dirty, [&](const Geometry::Envelope_2D& box) {
            return box.contains(piece.extent.get_center());
        });
    });
    Cut_chunks chunks(pieces.size());
    Common::run_in_parallel(int(pieces.size()), [&](int i) {
        chunks[i] = {pieces[i].index, cut_(bitmap, pieces[i], 1, level)};
    });
    return chunks;
}

bool Image_container::merge_chunks(Map& map, Cut_chunks& chunks, int level) {
    for (auto& [index, chunk] : chunks) {
        if (!chunk)
            return false;
        std::shared_ptr<Chunk>& slot = chunks_[index];
        if (slot && slot->level < level && !slot->invalidated)
            continue;
        if (!slot && level == 0) {
            chunk->fader.reset(Fader::Type::fade_in, fade_start_, Paces::image_fade_seconds);
            chunk->has_fade_ahead = fade_start_ < 1;
        }
        slot.swap(chunk);
        dispose_(&map, chunk);
    }
    level_ = level;
    is_outdated = is_outdated && level > 0;
    return true;
}

void Image_container::take_chunks_from(Image_container& other) {
    is_outdated = other.is_outdated;
    symbol_scale = other.symbol_scale;
    for (auto entry = other.chunks_.begin(); entry != other.chunks_.end();) {
        if (extent_.contains(entry->second->extent.get_center()))
            chunks_.insert(other.chunks_.extract(entry++));
        else
            ++entry;
    }
}

std::shared_ptr<Image_container> Image_container::share() const {
    auto shared = std::make_shared<Image_container>(extent_, resolution_, fade_start_);
    shared->is_outdated = true;
    shared->symbol_scale = symbol_scale;
    shared->chunks_ = chunks_;
    return shared;
}

void Image_container::invalidate_chunks(const Geometry::Envelope_2D& area) {
    for (const auto& [index, chunk] : chunks_)
        if (area.contains(chunk->extent.get_center()))
            chunk->invalidated = true;
}

void Image_container::dispose_(Map* map, std::shared_ptr<Chunk> chunk) {
    if (map && chunk && chunk->seen_by_renderer)
        map->dispose_gpresource(std::move(chunk));
}

void Image_container::dispose_chunks(Map* map) {
    for (auto& [index, chunk] : chunks_)
        dispose_(map, std::move(chunk));
    chunks_.clear();
}

double Image_container::covered_share(const Geometry::Envelope_2D& view) const {
    std::vector<Geometry::Envelope_2D> shown;
    for (const auto& [index, chunk] : chunks_)
        if (Geometry::Envelope_2D part = chunk->extent; part.intersect(view))
            shown.push_back(part);
    const double whole = total_area({&view, 1});
    return whole > 0 ? total_area(shown) / whole : 0;
}

Image_container::Chunks Image_container::begin_frame(const Geometry::Envelope_2D& view) {
    Chunks visible;
    for (const auto& [index, chunk] : chunks_) {
        chunk->fader.step();
        if (chunk->extent.is_intersecting(view)) {
            chunk->has_fade_ahead = false;
            chunk->seen_by_renderer = true;
            visible.push_back(chunk);
        } else if (chunk->has_fade_ahead) {
            chunk->skip_fade();
        }
    }
    return visible;
}

} // namespace Vorl_runtimecore::Map_renderer

#pragma once

#include "core/hal/texture.h"
#include "core/map_renderer/animation/fader.h"
#include "core/map_renderer/layers/image_drawable.h"
#include "core/map_renderer/layers/picture_part.h"

#include <atomic>
#include <map>
#include <vector>

namespace Vorl_runtimecore::Map_renderer {

// An image of one resolution, cut into square chunks. Its drawable's mutex guards it.
class Image_drawable::Image_container {
public:
    static constexpr int chunk_size = 256; // pixels

    // The cell that holds a chunk's centre, in a grid of chunks that starts at the map's origin.
    struct Chunk_index {
        auto operator<=>(const Chunk_index&) const = default;

        std::int64_t row;
        std::int64_t column;
    };

    // Pixels until it is first drawn, a texture from then on. The render thread uses it without the
    // mutex, so the chunk is disposed of as a whole.
    class Chunk : public HAL::Graphics_hardware_resource, public HAL::Id_generator<Chunk> {
    public:
        // Keeps nothing of a bitmap that shows nothing.
        Chunk(const Geometry::Envelope_2D& extent, std::shared_ptr<Raster::Bitmap> bitmap,
              float start_opacity, int level);

        void print(std::ostream& out) const override {
            print_(out, "Chunk", id(), {texture_.get()});
        }

        // Before it is drawn: counts it in the memory that layers share (see take_memory).
        void share_memory(double view_pixels);

        // Null on failure. The fade starts when the texture has been made.
        const std::shared_ptr<HAL::Texture>& texturize(const HAL::Device_ptr& device);

        // False before the first draw.
        bool is_fading() const { return fader.opacity() < 1; }

        const Geometry::Envelope_2D extent;
        const int level;
        const Coverage coverage;
        Fader fader;

        // Under the mutex of each drawable that shows the chunk.
        std::atomic<bool> invalidated = false;
        std::atomic<bool> seen_by_renderer = false;
        std::atomic<bool> has_fade_ahead = false; // until the first frame

        // Under the mutex, while the fade is ahead: shows at once.
        void skip_fade();

    private:
        std::shared_ptr<Raster::Bitmap> bitmap_;
        std::shared_ptr<HAL::Texture> texture_;
        Common::Shared_room::Part memory_;
    };

    using Chunks = std::vector<std::shared_ptr<Chunk>>;

    // Null for a resolution that is not positive. New chunks fade in from `fade_start`.
    static std::shared_ptr<Image_container> create(const Geometry::Envelope_2D& extent,
                                                   double resolution, float fade_start);

    Image_container(const Geometry::Envelope_2D& extent, double resolution, float fade_start)
        : extent_(extent), resolution_(resolution), fade_start_(fade_start) {}

    const Geometry::Envelope_2D& extent() const { return extent_; }
    double resolution() const { return resolution_; }
    bool is_empty() const { return chunks_.empty(); }

    // Something that it shows has changed since the last complete merge.
    bool is_outdated = false;

    // Where it is shown with that share of its resolution, symbols have their right size.
    double symbol_scale = 1;
    double symbol_resolution() const { return resolution_ * symbol_scale; }

    // Whether the last thing put in was complete, and has faded in.
    bool is_complete() const;

    // Whether a layer was missing in what was put in last.
    bool is_partial() const { return level_ > 0 && !is_empty(); }

    // Whether chunks will fade in from the next frame on, unless these are skipped.
    bool has_fades_ahead() const;
    void skip_fades_ahead();

    // From a bitmap of the whole extent. False, with part of it cut, without memory.
    bool create_chunks(const Raster::Bitmap& bitmap, bool shares_memory = false);

    // The two halves of Image_drawable::merge_image_. The first copies the pixels and needs no
    // mutex; `origin` is the bitmap's lower left corner. Without memory, a chunk is null.
    using Cut_chunks = std::vector<std::pair<Chunk_index, std::shared_ptr<Chunk>>>;
    Cut_chunks cut_chunks(const Raster::Bitmap& bitmap, Geometry::Point_2D origin,
                          std::span<const Geometry::Envelope_2D> dirty, int level) const;
    bool merge_chunks(Map& map, Cut_chunks& chunks, int level);

    // Takes those whose centres lie in this one's extent.
    void take_chunks_from(Image_container& other);

    // The same chunks, for another drawable.
    std::shared_ptr<Image_container> share() const;

    void invalidate_chunks(const Geometry::Envelope_2D& area);

    // Removes all; without a map their textures are released here and now.
    void dispose_chunks(Map* map);

    // What part of `view` its chunks fill.
    double covered_share(const Geometry::Envelope_2D& view) const;

    // Steps the fades, and returns the chunks that reach into `view`. Others skip a fade ahead.
    Chunks begin_frame(const Geometry::Envelope_2D& view);

private:
    // Where a chunk lies in a bitmap and on the map.
    struct Piece {
        int left;
        int top;
        Geometry::Envelope_2D extent;
        Chunk_index index;
    };

    // The pieces of which the bitmap has more than `least_size` pixels across and down.
    std::vector<Piece> pieces_of_(const Raster::Bitmap& bitmap, Geometry::Point_2D origin,
                                  int least_size) const;

    // Null without memory.
    static std::shared_ptr<Chunk> cut_(const Raster::Bitmap& bitmap, const Piece& piece,
                                       float start_opacity, int level);
    static void dispose_(Map* map, std::shared_ptr<Chunk> chunk);

    std::map<Chunk_index, std::shared_ptr<Chunk>> chunks_;
    const Geometry::Envelope_2D extent_;
    const double resolution_;
    const float fade_start_;
    int level_ = std::numeric_limits<int>::max();
};

} // namespace Vorl_runtimecore::Map_renderer

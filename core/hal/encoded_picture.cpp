/*
 * Keeps a picture as its encoded bytes and decodes it on demand, sharing one bitmap among all who
 * ask while it lives. A process-wide list holds decoded bitmaps up to a byte limit and drops the
 * earliest decoded first. Each picture's own mutex makes others wait for a running decode, and the
 * list's mutex guards the kept pointers; where both are taken, the picture's comes first.
 */
#include "core/hal/encoded_picture.h"

#include "core/common/report.h"

namespace Vorl_runtimecore::HAL {

namespace {

// A map can come with a thousand large symbols, and needs the pixels of each only to draw it at its
// size.
constexpr std::size_t most_kept_bytes = std::size_t{128} << 20;

struct Kept_pictures {
    std::mutex mutex;
    std::list<Encoded_picture*> all; // the one that was decoded first comes first
    std::size_t bytes = 0;
};

Kept_pictures& kept_pictures() {
    static auto* const pictures = new Kept_pictures; // outlives symbols in static variables
    return *pictures;
}

std::span<const std::uint8_t> as_span(const std::string& bytes) {
    return {reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()};
}

} // namespace

std::shared_ptr<Encoded_picture> Encoded_picture::create(std::string bytes,
                                                         std::int64_t most_pixels) {
    auto picture = std::make_shared<Encoded_picture>(Private_key{}, std::move(bytes), most_pixels);
    const std::int64_t pixels = std::int64_t{picture->size().width} * picture->size().height;
    return pixels > 0 && pixels <= most_pixels ? picture : nullptr;
}

// Needs bytes_ declared before header_, since the header is read from the member and the parameter
// is already moved from.
Encoded_picture::Encoded_picture(Private_key, std::string bytes, std::int64_t most_pixels)
    : bytes_(std::move(bytes)), header_(Raster::read_image_header(as_span(bytes_))),
      most_pixels_(most_pixels) {}

Encoded_picture::~Encoded_picture() {
    // Leaving the list under its mutex keeps another thread's eviction from reaching a destroyed
    // picture.
    const std::lock_guard lock(kept_pictures().mutex);
    forget_();
}

std::shared_ptr<Raster::Bitmap> Encoded_picture::bitmap() {
    const std::lock_guard lock(decoding_);
    // Finds a bitmap that was evicted but is still held by somebody, which saves decoding it
    // twice.
    std::shared_ptr<Raster::Bitmap> bitmap = latest_.lock();
    if (!bitmap) {
        latest_ = bitmap = decode_();
        keep_(bitmap);
    }
    return bitmap;
}

std::shared_ptr<Raster::Bitmap> Encoded_picture::decode_() const {
    auto bitmap = Raster::decode_image(as_span(bytes_), most_pixels_).bitmap;
    if (bitmap && bitmap->size() == size())
        return bitmap;
    Common::report("A picture of %d x %d pixels is damaged, and not shown", size().width,
                   size().height);
    // The result is never null, which keep_() relies on.
    bitmap = std::make_shared<Raster::Bitmap>();
    static_cast<void>(bitmap->allocate(size().width, size().height)); // or else stays empty
    return bitmap;
}

void Encoded_picture::keep_(std::shared_ptr<Raster::Bitmap> bitmap) {
    Kept_pictures& pictures = kept_pictures();
    const std::lock_guard lock(pictures.mutex);
    forget_();
    kept_ = std::move(bitmap);
    place_ = pictures.all.insert(pictures.all.end(), this);
    pictures.bytes += kept_->bytes().size();
    // May evict this picture too: 6000 x 6000 pixels of 4 bytes are 144,000,000 bytes, above the
    // 134,217,728 allowed. The caller's pointer still holds the bitmap.
    while (pictures.bytes > most_kept_bytes)
        pictures.all.front()->forget_();
}

void Encoded_picture::forget_() {
    if (!kept_)
        return;
    kept_pictures().bytes -= kept_->bytes().size();
    kept_pictures().all.erase(place_);
    kept_.reset();
}

} // namespace Vorl_runtimecore::HAL

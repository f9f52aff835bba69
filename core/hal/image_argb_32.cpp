/*
 * Holds a picture either as encoded bytes that are decoded on demand or as a bitmap of
 * premultiplied 32-bit pixels, and converts, edits, encodes and filters it. Where `encoded_` is
 * set it wins over `bitmap_`. Readers go through bitmap(), which may hand out pixels shared with
 * other images. Editors either change what own_bitmap_() returns, or build a new bitmap and give
 * it to replace_bitmap_(). After an edit note_change_() drops the checksum and the source of
 * larger drawings, which belong to the old pixels.
 */
#include "core/hal/image_argb_32.h"

#include "core/common/base64.h"
#include "core/common/report.h"
#include "core/hal/encoded_picture.h"
#include "core/raster/canvas.h"
#include "core/raster/filters.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstring>
#include <mutex>
#include <utility>

namespace Vorl_runtimecore::HAL {

namespace {

// Always false.
bool image_failure(const std::string& message) {
    // The message is passed as an argument, so that a percent sign in a path is not read as a
    // format.
    Common::report("%s", message.c_str());
    return false;
}

// Where the channels lie among the bytes of a pixel.
struct Input_layout {
    // Bytes from one pixel to the next. Grey layouts name the same byte for all three colours: {2,
    // 0, 0, 0, 1} is grey followed by alpha.
    int size;
    int red, green, blue;
    int alpha; // -1: opaque
};

// By Input_color_format.
constexpr Input_layout input_layouts[] = {{3, 2, 1, 0, -1}, {4, 2, 1, 0, 3}, {4, 3, 2, 1, 0},
                                          {3, 0, 1, 2, -1}, {4, 0, 1, 2, 3}, {4, 1, 2, 3, 0},
                                          {1, 0, 0, 0, -1}, {2, 0, 0, 0, 1}, {2, 1, 1, 1, 0}};

// The length of `row` sets how many pixels are read, so the caller must have checked that `source`
// holds that many.
void convert_row(const std::uint8_t* source, const Input_layout layout,
                 std::span<Raster::Pixel> row) {
    for (Raster::Pixel& pixel : row) {
        const unsigned alpha = layout.alpha < 0 ? 255 : source[layout.alpha];
        // Premultiplies with a shift in place of a division. At alpha 128 a value of 200 becomes
        // 129 * 200 >> 8 = 100; at alpha 255 it stays exactly as it is, and at alpha 0 it becomes
        // 0.
        const auto channel = [&](int index) { return (alpha + 1) * source[index] >> 8; };
        pixel = Raster::pack_pixel(alpha, channel(layout.red), channel(layout.green),
                                   channel(layout.blue));
        source += layout.size;
    }
}

bool filter_repeating(decltype(Raster::dilate) filter, const Raster::Bitmap& source,
                      Raster::Bitmap& destination, int radius_x, int radius_y) {
    // The filters work in place, so they get a clone. The destination is written only on success,
    // and may be the source itself.
    const auto copy = source.format() == Raster::Bitmap::Format::argb_32 ? source.clone() : nullptr;
    if (!copy || !filter(*copy, radius_x, radius_y, Raster::Edge::wrap))
        return false;
    destination = std::move(*copy);
    return true;
}

// Photos, and most other pictures, have a byte for every few of their pixels.
std::int64_t likely_pixels_of(std::size_t bytes) {
    constexpr std::int64_t pixels_per_byte = 16;
    // A file of 10,000 bytes may thus have 160,000 pixels, such as 400 x 400, before it counts as
    // unlikely.
    return std::min(pixels_per_byte * std::int64_t(bytes), Raster::max_decoded_pixel_count);
}

// Others are of a single colour or a simple shape, or made to fill the memory: a service can send
// thousands of them as symbols. Together they take 256 MB at most.
constexpr std::int64_t largest_unlikely_picture = 2048 * 2048;
// 67,108,864 pixels of 4 bytes, enough for 16 pictures of the largest unlikely size.
constexpr std::int64_t most_unlikely_pixels = std::int64_t{1} << 26;
// Atomic because the last owner of a counted bitmap may let go of it on any thread.
std::atomic<std::int64_t> unlikely_pixels = 0;

std::int64_t pixels_of(const Raster::Bitmap& bitmap) {
    return std::int64_t{bitmap.width()} * bitmap.height();
}

// Wraps the bitmap in a second shared pointer whose deleter owns the first and takes the pixels
// off the count. The bitmap must not be null, and must keep its size while counted, since the size
// is read again at the end.
std::shared_ptr<Raster::Bitmap> counted_while_it_lives(std::shared_ptr<Raster::Bitmap> bitmap) {
    unlikely_pixels += pixels_of(*bitmap);
    // Fetched before the capture below moves `bitmap` away.
    Raster::Bitmap* const counted = bitmap.get();
    return {counted, [bitmap = std::move(bitmap)](Raster::Bitmap*) {
                unlikely_pixels -= pixels_of(*bitmap);
            }};
}

} // namespace

std::shared_ptr<Image_ARGB_32> Image_ARGB_32::create() {
    const auto image = std::make_shared<Image_ARGB_32>(Private_key{});
    // An empty bitmap rather than none: size_() then gives 0 x 0 and not -1 x -1, and load()
    // accepts the image.
    image->bitmap_ = std::make_shared<Raster::Bitmap>();
    return image;
}

std::shared_ptr<Image_ARGB_32> Image_ARGB_32::create(int width, int height) {
    const auto image = create();
    // The image is returned even so, and a result that isn't null doesn't prove that there are
    // pixels.
    if (!image->bitmap_->allocate(width, height))
        Common::report("FAILED to create_ Image_ARGB_32 dim %d x %d", width, height);
    return image;
}

std::shared_ptr<Image_ARGB_32> Image_ARGB_32::create(std::shared_ptr<Raster::Bitmap> bitmap) {
    const auto image = std::make_shared<Image_ARGB_32>(Private_key{});
    // The bitmap is taken over without a copy if it is argb_32 already. A null one leaves the
    // image without any, with a size of -1 x -1.
    image->replace_bitmap_(std::move(bitmap));
    return image;
}

std::shared_ptr<Image_ARGB_32> Image_ARGB_32::create(std::span<const std::uint8_t> encoded) {
    const auto image = create();
    const std::int64_t most_likely = likely_pixels_of(encoded.size());
    // What is left of the common allowance, up to one largest picture. With 65,000,000 pixels
    // counted, 2,108,864 remain. Once it is used up, `most_likely` alone decides, so ordinary
    // pictures still decode.
    const std::int64_t most_unlikely =
        std::min(largest_unlikely_picture, most_unlikely_pixels - unlikely_pixels);
    const Raster::Decoded_image decoded =
        Raster::decode_image(encoded, std::max(most_likely, most_unlikely));
    const bool is_unlikely = decoded.bitmap && pixels_of(*decoded.bitmap) > most_likely;
    // Only a picture above its likely size is counted. A failed decoding passes null here, which
    // leaves the empty bitmap from create() in place.
    image->replace_bitmap_(is_unlikely ? counted_while_it_lives(decoded.bitmap) : decoded.bitmap);
    image->source_format_ = decoded.format;
    return image;
}

std::shared_ptr<Image_ARGB_32> Image_ARGB_32::create(std::string_view base64) {
    const auto image = create();
    std::string bytes = Common::base64_decode(base64);
    const std::int64_t most_pixels =
        std::max(likely_pixels_of(bytes.size()), largest_unlikely_picture);
    // Nothing is decoded yet, only the header is read. If the bytes are refused, `encoded_` is
    // null and the empty bitmap from create() shows through.
    image->encoded_ = Encoded_picture::create(std::move(bytes), most_pixels);
    return image;
}

std::shared_ptr<Image_ARGB_32> Image_ARGB_32::create(int width, int height, int stride,
                                                     Input_color_format format,
                                                     std::span<const std::uint8_t> pixels) {
    if (std::size_t(format) >= std::size(input_layouts) || width < 1 || height < 1 || stride < 0)
        return nullptr;
    const Input_layout layout = input_layouts[std::size_t(format)];
    // The last row needs no padding: 5 pixels of 3 bytes in 3 rows with a stride of 16 take 2 * 16
    // + 15 = 47 bytes. The casts come first so that the products are not formed in int.
    if (pixels.size() < std::size_t(height - 1) * stride + std::size_t(width) * layout.size)
        return nullptr;
    const auto bitmap = Raster::Bitmap::create(width, height);
    if (!bitmap)
        return nullptr;
    for (int y = 0; y < height; ++y)
        convert_row(&pixels[std::size_t(y) * stride], layout, bitmap->row(y));
    return create(bitmap);
}

Image_ARGB_32& Image_ARGB_32::operator=(const Image_ARGB_32& other) {
    copy(other);
    return *this;
}

// Copying from an image without data changes nothing, so the old content stays.
void Image_ARGB_32::copy(const Image_ARGB_32& other) {
    if (&other == this || !other.has_data())
        return;
    encoded_ = other.encoded_;
    // An encoded picture can be shared because own_bitmap_() clones its pixels before an edit. A
    // plain bitmap is edited in place and has to be cloned here.
    bitmap_ = encoded_ ? nullptr : other.bitmap_->clone();
    digest_.reset(); // the other's may be being summed just now
    source_format_ = other.source_format_;
    jpeg_compression_quality_ = other.jpeg_compression_quality_;
    density_ = other.density_;
    larger_ = other.larger_;
}

// For an encoded image this is the bitmap that all users of the picture share, so it must not be
// written to. Use own_bitmap_() for that.
std::shared_ptr<Raster::Bitmap> Image_ARGB_32::bitmap() const {
    return encoded_ ? encoded_->bitmap() : bitmap_;
}

// An encoded picture answers from its header, without being decoded.
Raster::Size Image_ARGB_32::size_() const {
    return encoded_ ? encoded_->size() : bitmap_ ? bitmap_->size() : Raster::Size{-1, -1};
}

std::size_t Image_ARGB_32::byte_count() const {
    return has_data() ? sizeof(Raster::Pixel) * width() * height() : 0;
}

// Turns an encoded image into a plain one for good: its file bytes are given up, and later
// checksums and encodings start from the pixels. A bitmap that was handed in from outside is not
// cloned, so edits show to its other holders. Null if there are no pixels or no memory for the
// clone.
Raster::Bitmap* Image_ARGB_32::own_bitmap_() {
    if (encoded_) {
        const auto decoded = std::exchange(encoded_, nullptr)->bitmap();
        bitmap_ = decoded ? decoded->clone() : nullptr;
    }
    return bitmap_.get();
}

void Image_ARGB_32::note_change_() {
    digest_.reset();
    larger_.reset();
}

// The last one is kept, as many symbols may share the image and its size.
struct Image_ARGB_32::Larger_drawings {
    const Drawing draw;
    std::mutex mutex;
    // Differs from any positive density, so the first request draws.
    float density = 0;
    std::shared_ptr<Image_ARGB_32> latest;
};

void Image_ARGB_32::set_drawing(Drawing drawing) {
    // A new object rather than a change to the old one, which copies of this image may share.
    larger_ = std::make_shared<Larger_drawings>(std::move(drawing));
}

std::shared_ptr<Image_ARGB_32> Image_ARGB_32::drawn_larger(int width, int height) const {
    if (!larger_ || !has_data() || (width <= this->width() && height <= this->height()))
        return nullptr;
    // The greater ratio makes both sides large enough. For an image of 20 x 10 at density 1, a
    // request for 30 x 20 gives max(1.5, 2) = 2.
    const float density =
        density_ * std::max(float(width) / this->width(), float(height) / this->height());
    const std::lock_guard lock(larger_->mutex);
    // The density is noted whatever the drawing returns, so one that came back null is not tried
    // again until another density is asked for. The lock is held meanwhile, and others who want
    // the same drawing wait for it.
    if (std::exchange(larger_->density, density) != density)
        larger_->latest = larger_->draw(density);
    return larger_->latest;
}

// Takes null for a failure of the caller's previous step: it returns false and leaves the image as
// it was. Callers can therefore pass on the result of a decoding or a filter unchecked.
bool Image_ARGB_32::replace_bitmap_(std::shared_ptr<Raster::Bitmap> bitmap) {
    if (bitmap && bitmap->format() != Raster::Bitmap::Format::argb_32)
        bitmap = bitmap->to_argb_32();
    if (!bitmap)
        return false;
    bitmap_ = std::move(bitmap);
    encoded_.reset();
    note_change_();
    return true;
}

Common::MD5::Digest Image_ARGB_32::checksum() {
    static std::mutex mutex; // of all images: each is summed once
    const std::lock_guard lock(mutex);
    if (!digest_ && has_data()) {
        Common::MD5 md5;
        // The file's bytes stand for the picture, which spares decoding it. The same picture held
        // as pixels therefore has another checksum.
        if (encoded_)
            md5.append_chunk_(encoded_->bytes().data(), encoded_->bytes().size());
        else
            md5.append_chunk_(bitmap_->bytes().data(), byte_count());
        digest_ = md5.finalize();
    }
    // An image without data gives a digest of zeros, which is not stored, so pixels that arrive
    // later are still summed.
    return digest_.value_or(Common::MD5::Digest{});
}

bool Image_ARGB_32::copy_pixel_data(std::span<std::uint8_t> destination) const {
    const auto bitmap = has_data() ? this->bitmap() : nullptr;
    // A smaller destination gets the first bytes only; a larger one is refused.
    if (!bitmap || destination.size() > bitmap->bytes().size())
        return false;
    std::ranges::copy(bitmap->bytes().first(destination.size()), destination.begin());
    return true;
}

bool Image_ARGB_32::set_pixel_data(std::span<const std::uint8_t> source) {
    Raster::Bitmap* const bitmap = own_bitmap_();
    if (!bitmap || bitmap->is_empty() || source.size() > bitmap->bytes().size())
        return false;
    // The bytes are taken as stored pixels, with no conversion or premultiplying. A shorter source
    // leaves the rest as it was.
    std::ranges::copy(source, bitmap->bytes().begin());
    note_change_();
    return true;
}

bool Image_ARGB_32::set_from_sk_bitmap(std::shared_ptr<Raster::Bitmap> bitmap) {
    // Refuses an empty bitmap, which create() would accept.
    return bitmap && !bitmap->is_empty() && replace_bitmap_(std::move(bitmap));
}

bool Image_ARGB_32::load(const std::string& path) {
    const std::string failure = "Image_ARGB_32::load FAILED to load file (" + path + ")";
    if (width() < 0)
        return image_failure(failure + " because p_image is NULL");
    // A file that can't be decoded leaves the old picture in place.
    return replace_bitmap_(Raster::decode_image_file(path).bitmap) || image_failure(failure);
}

bool Image_ARGB_32::save(const std::string& path) const {
    const std::string failure = "Image_ARGB_32::save FAILED to save file (" + path + ")";
    const auto bitmap = has_data() ? this->bitmap() : nullptr;
    if (!bitmap)
        return image_failure(failure + " because p_image is NULL or Empty");
    return Raster::encode_image_file(path, *bitmap, Raster::Encoder_type::png) ||
           image_failure(failure);
}

bool Image_ARGB_32::get_encoded_data(Raster::Encoder_type type, std::string& out) const {
    // Bytes already in the wanted format are passed on as they are, which saves the work and, for
    // JPEG, a second loss of quality.
    if (encoded_ &&
        encoded_->format() == (type == Raster::Encoder_type::png ? Raster::Image_format::png
                                                                 : Raster::Image_format::jpeg)) {
        out = Common::base64_encode(encoded_->bytes().data(), encoded_->bytes().size());
        return true;
    }
    const auto bitmap = this->bitmap();
    if (!bitmap)
        return false;
    const std::vector<std::uint8_t> bytes = Raster::encode_image(*bitmap, type, 0);
    out = Common::base64_encode(bytes.data(), bytes.size());
    // `out` has been overwritten by now, so success is judged by whether the encoder gave any
    // bytes.
    return !bytes.empty();
}

std::vector<std::uint8_t> Image_ARGB_32::get_raw_encoded_data(Raster::Encoder_type type) const {
    const auto bitmap = this->bitmap();
    if (!bitmap)
        return {};
    return Raster::encode_image(*bitmap, type, jpeg_compression_quality_);
}

bool Image_ARGB_32::scale(int width, int height) {
    // Asking for the size the image already has ends in the failure branch too, with the image
    // unchanged.
    const bool changes = has_data() && size_() != Raster::Size{width, height};
    const auto bitmap = changes ? this->bitmap() : nullptr;
    const auto scaled = bitmap ? Raster::Bitmap::create(width, height) : nullptr;
    if (!scaled)
        return image_failure("Image_ARGB_32::scale FAILED");
    // Drawn into a new bitmap, as the old one may be shared. From 100 x 50 to 50 x 100 the factors
    // are 0.5 and 2.
    Raster::Canvas canvas(scaled);
    canvas.set_matrix(Raster::Matrix::scaling(double(width) / bitmap->width(),
                                              double(height) / bitmap->height()));
    canvas.draw_bitmap(*bitmap, 0, 0, {.filter_bitmap = true});
    return replace_bitmap_(scaled);
}

bool Image_ARGB_32::flip() {
    // An image without pixels returns false without a report; only a failed flip is reported.
    const auto bitmap = has_data() ? this->bitmap() : nullptr;
    return bitmap &&
           (replace_bitmap_(bitmap->flipped()) ||
            image_failure("Image_ARGB_32::create_mirrored_bitmap_ FAILED to allocate memory"));
}

void Image_ARGB_32::fill(std::uint8_t red, std::uint8_t green, std::uint8_t blue,
                         std::uint8_t alpha) {
    if (Raster::Bitmap* const bitmap = own_bitmap_())
        bitmap->fill({red, green, blue, alpha});
    note_change_();
}

bool Image_ARGB_32::draw_other_image_into_image(const std::shared_ptr<Image_ARGB_32>& other,
                                                int top, int left) {
    const std::string failure = "Image_ARGB_32::draw_other_image_into_image FAILED, ";
    Raster::Bitmap* const own = own_bitmap_();
    if (!own || own->is_empty())
        return image_failure(failure + "local image is NULL or Empty");
    const auto above = other ? other->bitmap() : nullptr;
    if (!above)
        return image_failure(failure + "other image is NULL");
    // The canvas takes x before y, hence `left` first.
    Raster::Canvas(*own).draw_bitmap(*above, left, top);
    note_change_();
    return true;
}

bool Image_ARGB_32::copy_other_image_data_into_image(const std::shared_ptr<Image_ARGB_32>& other,
                                                     std::int64_t offset) {
    if (!other)
        return false;
    // The offset counts bytes, and is cast only once it is known not to be negative. Into 64
    // bytes, a source of 32 fits at offset 32 but not at 36.
    if (offset < 0 || std::size_t(offset) + other->byte_count() > byte_count())
        return image_failure(
            "Image_ARGB_32::copy_with_offset insufficient space in destination image");
    // Taken before own_bitmap_(), which may replace this image's pixels. The pointer keeps the
    // source alive even if `other` is this image.
    const auto source = other->has_data() ? other->bitmap() : nullptr;
    // The pixels go in as one run of bytes, so rows line up only if both images are equally wide.
    if (Raster::Bitmap* const own = source ? own_bitmap_() : nullptr)
        std::memmove(&own->bytes()[offset], source->bytes().data(), source->bytes().size());
    note_change_();
    return true;
}

void Image_ARGB_32::substitute_colors(color from, color to) {
    // Only `to` is premultiplied, 200 at alpha 128 giving 200 * 128 >> 8 = 100. `from` is compared
    // as given with the stored pixels, and just exact matches are replaced.
    const auto channel = [&](unsigned value) { return value * to.alpha >> 8; };
    if (Raster::Bitmap* const bitmap = own_bitmap_())
        std::ranges::replace(
            bitmap->pixels(), Raster::pack_pixel(from.alpha, from.red, from.green, from.blue),
            Raster::pack_pixel(to.alpha, channel(to.red), channel(to.green), channel(to.blue)));
    note_change_();
}

// Swaps red and blue in place, so 0x80112233 becomes 0x80332211 and a second call restores it.
// Everyone who holds the bitmap sees the change.
void Image_ARGB_32::convert_to_BGRA(const std::shared_ptr<Raster::Bitmap>& bitmap) {
    if (bitmap)
        for (Raster::Pixel& pixel : bitmap->pixels())
            pixel = (pixel & 0xFF00FF00) | (pixel >> 16 & 0xFF) | (pixel & 0xFF) << 16;
}

void Image_ARGB_32::swap_red_and_blue_(const std::shared_ptr<Raster::Bitmap>& bitmap) {
    convert_to_BGRA(bitmap);
    note_change_();
}

bool Image_ARGB_32::convert_to_halo(float halo_size) {
    // Written as a negated range so that NaN is refused as well. Sizes between -2 and 0 pass, and
    // round up to a radius of 0 below.
    if (!has_data() || !(halo_size > -2 && halo_size < Raster::Bitmap::max_side))
        return false;
    // A size of 5 gives ceil(2.5) = 3.
    const int radius = int(std::ceil(halo_size * 0.5f));
    const auto bitmap = this->bitmap();
    // Only the alpha matters for a halo, so the filters run on one byte a pixel and the colours
    // are dropped.
    const auto alpha =
        bitmap ? Raster::Bitmap::create(width(), height(), Raster::Bitmap::Format::alpha_8)
               : nullptr;
    const auto halo = Raster::Bitmap::create(width(), height());
    if (alpha)
        std::ranges::transform(bitmap->pixels(), alpha->bytes().begin(),
                               [](Raster::Pixel pixel) { return std::uint8_t(pixel >> 24); });
    // Dilating first widens the shape, and the blur then softens its new edge. The other way
    // round, the soft edge itself would be spread.
    if (!alpha || !halo || !Raster::dilate(*alpha, radius, radius, Raster::Edge::wrap) ||
        !Raster::box_blur(*alpha, radius, radius, Raster::Edge::wrap))
        return image_failure("ImageARGB32::convert_to_halo FAILED to allocate memory");
    // Repeats the alpha in all four bytes, 0x80 giving 0x80808080: premultiplied white. The
    // parameter is unsigned because 255 * 0x01010101 doesn't fit an int.
    std::ranges::transform(alpha->bytes(), halo->pixels().begin(),
                           [](unsigned value) { return value * 0x01010101; });
    return replace_bitmap_(halo);
}

bool Image_ARGB_32_helper::blur_wrap_repeat(const Bitmap& source, Bitmap& destination, int radius_x,
                                            int radius_y) {
    return filter_repeating(Raster::box_blur, source, destination, radius_x, radius_y);
}

bool Image_ARGB_32_helper::blur_x_wrap_repeat(const Bitmap& source, Bitmap& destination,
                                              int radius) {
    return blur_wrap_repeat(source, destination, radius, 0);
}

bool Image_ARGB_32_helper::blur_y_wrap_repeat(const Bitmap& source, Bitmap& destination,
                                              int radius) {
    return blur_wrap_repeat(source, destination, 0, radius);
}

bool Image_ARGB_32_helper::dilate_wrap_repeat(const Bitmap& source, Bitmap& destination,
                                              int radius_x, int radius_y) {
    // Takes two radii that are both zero or both not: (3, 0) is refused, (0, 0) passes.
    return (radius_x == 0) == (radius_y == 0) &&
           filter_repeating(Raster::dilate, source, destination, radius_x, radius_y);
}

bool Image_ARGB_32_helper::dilate_x_wrap_repeat(const Bitmap& source, Bitmap& destination,
                                                int radius) {
    // Goes straight to filter_repeating(), since dilate_wrap_repeat() would refuse a single zero
    // radius.
    return filter_repeating(Raster::dilate, source, destination, radius, 0);
}

bool Image_ARGB_32_helper::dilate_y_wrap_repeat(const Bitmap& source, Bitmap& destination,
                                                int radius) {
    return filter_repeating(Raster::dilate, source, destination, 0, radius);
}

} // namespace Vorl_runtimecore::HAL

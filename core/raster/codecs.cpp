/*
 * Decodes and encodes pictures in memory or in files through Qt, picking the decoder by the first
 * bytes of the data. Both kinds of source and destination are handed on as a QIODevice, so they
 * share one way in and one way out. Decoding checks signature, costs and announced size, in this
 * order, before it spends memory on pixels; large pictures then wait for their turn. Failures show
 * as an empty result, null or false.
 */
#include "core/raster/codecs.h"

#include "core/common/picture_costs.h"
#include "core/raster/qt_image.h"

#include <QBuffer>
#include <QFile>
#include <QFileInfo>
#include <QImageReader>
#include <QImageWriter>
#include <QSaveFile>

#include <condition_variable>
#include <cstring>
#include <limits>
#include <mutex>

namespace Vorl_runtimecore::Raster {

namespace {

struct Codec {
    // At most 4 bytes, as `decode_from` peeks no more, and without a zero byte, which would end
    // the string for `startsWith`.
    const char* signature;
    const char* name;
    Image_format format;
};

// Left to itself, Qt would offer a stranger's bytes to every installed plugin, SVG among them.
constexpr Codec known_codecs[] = {{"\x89PNG", "png", Image_format::png},
                                  {"\xFF\xD8", "jpeg", Image_format::jpeg},
                                  {"GIF8", "gif", Image_format::other},
                                  {"BM", "bmp", Image_format::other}};

constexpr qint64 most_examined_bytes = 1 << 28; // more of them may well take their time

// Decoding takes some 12 bytes for each pixel, and a server can send hundreds of large pictures at
// once in a few bytes each. So these wait for one another; common tiles don't.
class Decoding_turn {
public:
    // Up to 1024 * 1024 pixels count as 0 and take no lock. Larger numbers are cut to the limit,
    // or the wait below could never end: 6000 by 5000, which is 30,000,000, counts as 25,165,824
    // and so runs while no other counted picture does.
    explicit Decoding_turn(std::int64_t pixels)
        : pixels_(pixels <= most_without_waiting ? 0 : std::min(pixels, most_at_once)) {
        if (pixels_ == 0)
            return;
        std::unique_lock lock(mutex_);
        ended_.wait(lock, [&] { return pixels_at_once_ + pixels_ <= most_at_once; });
        pixels_at_once_ += pixels_;
    }
    // A copy would give the same pixels back twice.
    Decoding_turn(const Decoding_turn&) = delete;
    Decoding_turn& operator=(const Decoding_turn&) = delete;
    ~Decoding_turn() {
        if (pixels_ == 0)
            return;
        {
            const std::lock_guard lock(mutex_);
            pixels_at_once_ -= pixels_;
        }
        // Wakes all of them, because they wait for different amounts: a single one might still not
        // fit while another would.
        ended_.notify_all();
    }

private:
    static constexpr std::int64_t most_without_waiting = 1024 * 1024;
    static constexpr std::int64_t most_at_once = 24 * most_without_waiting;

    static inline std::mutex mutex_;
    static inline std::condition_variable ended_;
    static inline std::int64_t pixels_at_once_ = 0;

    const std::int64_t pixels_;
};

// Empty for one that no bitmap can hold.
QSize size_from(QImageReader& reader) {
    // Must come before the size is asked for, so that the reader keeps to the format it was given
    // by name.
    reader.setAutoDetectImageFormat(false);
    const QSize size = reader.size();
    return size.isEmpty() || std::max(size.width(), size.height()) > Bitmap::max_side ? QSize()
                                                                                      : size;
}

std::shared_ptr<Bitmap> read_bitmap(QIODevice& input, const Codec& codec,
                                    std::int64_t most_pixels) {
    QImageReader reader(&input, codec.name);
    const QSize size = size_from(reader);
    // The header's size is known before decoding, so a picture beyond the limit costs no pixel
    // memory.
    if (size.isEmpty() || std::int64_t{size.width()} * size.height() > most_pixels)
        return nullptr;

    // Held until the function returns, and thus through reading, conversion and copying.
    const Decoding_turn turn(std::int64_t{size.width()} * size.height());
    QImage image = reader.read();
    if (image.format() != QImage::Format_RGB32) // whose words are opaque pixels already
        image.convertTo(QImage::Format_ARGB32_Premultiplied);
    // Takes the size of the image itself, not the announced one. After a failed read the image is
    // null and 0 by 0, for which `create` returns null.
    auto bitmap = Bitmap::create(image.width(), image.height());
    for (int y = 0; bitmap && y < image.height(); ++y)
        std::memcpy(bitmap->row(y).data(), image.constScanLine(y), bitmap->row_bytes());
    return bitmap;
}

// Empty for too many.
QByteArray view_of_bytes(std::span<const std::uint8_t> bytes) {
    if (bytes.size() > std::size_t(std::numeric_limits<int>::max()))
        return {};
    // Shares the caller's bytes without copying, so they must outlive the array and a QBuffer that
    // is given it.
    return QByteArray::fromRawData(reinterpret_cast<const char*>(bytes.data()), int(bytes.size()));
}

Decoded_image decode_from(QIODevice& input, std::int64_t most_pixels) {
    if (!input.open(QIODevice::ReadOnly))
        return {};
    // Peeking leaves the position at the start, where the reader has to begin.
    const QByteArray head = input.peek(4);
    for (const Codec& codec : known_codecs) {
        if (!head.startsWith(codec.signature))
            continue;
        const QByteArray examined = input.peek(std::min(input.size(), most_examined_bytes));
        const std::string_view bytes(examined.constData(), std::size_t(examined.size()));
        if (Picture_costs::are_excessive(bytes) || Picture_costs::gif_pixels(bytes) > most_pixels)
            return {};
        if (auto bitmap = read_bitmap(input, codec, most_pixels))
            return {std::move(bitmap), codec.format};
    }
    return {};
}

bool encode_to(QIODevice& output, const Bitmap& bitmap, Encoder_type type, int jpeg_quality) {
    if (bitmap.is_empty() || !output.open(QIODevice::WriteOnly))
        return false;
    const QImage image = view_of(bitmap).convertToFormat(QImage::Format_ARGB32_Premultiplied);
    if (type == Encoder_type::png) // Qt would take a quality for how little to compress
        return QImageWriter(&output, "png").write(image);
    QImageWriter writer(&output, "jpeg");
    // The lower limit matters too: -1 would make Qt use its default quality.
    writer.setQuality(std::clamp(jpeg_quality, 0, 100));
    return writer.write(image);
}

} // namespace

// Reads only the header and decodes no pixels, so it needs neither a pixel limit nor a turn.
Image_header read_image_header(std::span<const std::uint8_t> bytes) {
    const QByteArray data = view_of_bytes(bytes);
    for (const Codec& codec : known_codecs) {
        if (!data.startsWith(codec.signature))
            continue;
        QBuffer input;
        input.setData(data);
        QImageReader reader(&input, codec.name);
        if (const QSize size = size_from(reader); !size.isEmpty())
            return {{size.width(), size.height()}, codec.format};
    }
    return {};
}

Decoded_image decode_image(std::span<const std::uint8_t> bytes, std::int64_t most_pixels) {
    QBuffer input;
    input.setData(view_of_bytes(bytes));
    return decode_from(input, most_pixels);
}

Decoded_image decode_image_file(const std::filesystem::path& path) {
    QFile input(QString::fromStdString(path.string()));
    // The end of a device or a pipe may never come.
    return QFileInfo(input).isFile() ? decode_from(input, max_decoded_pixel_count)
                                     : Decoded_image();
}

std::vector<std::uint8_t> encode_image(const Bitmap& bitmap, Encoder_type type, int jpeg_quality) {
    QBuffer output;
    if (!encode_to(output, bitmap, type, jpeg_quality))
        return {};
    return {output.data().begin(), output.data().end()};
}

bool encode_image_file(const std::filesystem::path& path, const Bitmap& bitmap, Encoder_type type,
                       int jpeg_quality) {
    QSaveFile output(QString::fromStdString(path.string()));
    // QSaveFile writes to a temporary file and puts it in place on `commit`, so a failure before
    // that leaves an existing file as it was.
    return encode_to(output, bitmap, type, jpeg_quality) && output.commit();
}

} // namespace Vorl_runtimecore::Raster

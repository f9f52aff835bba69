#pragma once

#include <zlib.h>

#include <algorithm>
#include <cstdint>
#include <sstream>
#include <string>
#include <string_view>

// What a picture's bytes cost its decoder beyond its pixels. Decoders unpack each of a PNG's texts
// and go over the whole picture for each of a JPEG's scans, so that 150 KB could hold them for half
// a minute.
namespace Vorl_runtimecore::Picture_costs {

inline constexpr std::size_t most_text_bytes = 1 << 21;
inline constexpr int most_scans = 100; // the usual progressive picture has 10

// Returns how many bytes it takes and makes to unpack the text, at most about `most`.
inline std::size_t unpacking_cost(std::string_view packed, std::size_t most) {
    z_stream stream{};
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(packed.data()));
    stream.avail_in = static_cast<uInt>(packed.size());
    if (inflateInit(&stream) != Z_OK)
        return most;
    Bytef piece[1 << 14];
    int state = Z_OK;
    while (state == Z_OK && stream.total_in + stream.total_out < most) {
        stream.next_out = piece;
        stream.avail_out = sizeof piece;
        state = inflate(&stream, Z_NO_FLUSH);
    }
    inflateEnd(&stream);
    return stream.total_in + stream.total_out;
}

// Looks wherever a chunk of compressed text seems to begin, so that those of a PNG within an icon
// count, too.
inline bool has_excessive_texts(std::string_view bytes) {
    std::size_t cost = 0;
    for (const std::string_view type : {"zTXt", "iTXt"}) {
        for (auto at = bytes.find(type, 4); at != bytes.npos; at = bytes.find(type, at + 1)) {
            std::uint32_t length = 0;
            for (const char byte : bytes.substr(at - 4, 4))
                length = length << 8 | static_cast<std::uint8_t>(byte);
            std::string_view text = bytes.substr(at + type.size(), length);
            const auto skip = [&](std::size_t count) {
                count = std::min(count, text.size());
                text.remove_prefix(count);
                cost += count;
            };
            const auto skip_name = [&] { skip(std::min(text.find('\0'), text.size()) + 1); };
            skip_name();
            if (type == "zTXt") {
                skip(1); // the method
            } else if (text.starts_with('\1')) {
                skip(2);     // the flag that it is compressed, and the method
                skip_name(); // the language
                skip_name(); // the name in that language
            } else {
                continue;
            }
            cost += unpacking_cost(text, most_text_bytes);
            if (cost >= most_text_bytes)
                return true;
        }
    }
    return false;
}

// Steps from marker to marker, past the small picture that a segment may hold.
inline bool has_excessive_scans(std::string_view bytes) {
    const auto byte_at = [&](std::size_t at) { return static_cast<std::uint8_t>(bytes[at]); };
    int scans = 0;
    for (auto at = bytes.find('\xFF', 2); at != bytes.npos && at + 3 < bytes.size();
         at = bytes.find('\xFF', at)) {
        const int marker = byte_at(++at);
        if (marker == 0xD9) // the picture's end
            return false;
        const bool stands_alone = marker <= 0x01 || (marker >= 0xD0 && marker <= 0xD8);
        if (marker == 0xFF || stands_alone)
            continue;
        if (marker == 0xDA && ++scans > most_scans)
            return true;
        at += 1 + byte_at(at + 1) * 256 + byte_at(at + 2);
    }
    return false;
}

// An X bitmap is the text of a C program. Qt draws all of it to find out whether it is one, even if
// there are numbers for few of its pixels.
inline bool lacks_pixels_of_its_bitmap(std::string_view bytes) {
    constexpr std::size_t longest_comment = 4096;
    const std::string_view head = bytes.substr(0, 2 * longest_comment);
    const auto definitions = head.starts_with('#') ? 0 : head.find("\n#");
    if (definitions > longest_comment)
        return false;
    std::istringstream text{std::string(head.substr(definitions))};
    std::string define, name;
    std::int64_t width = 0, height = 0;
    text >> define >> name >> width >> define >> name >> height;
    constexpr std::int64_t length_of_number = 4; // which stands for eight pixels
    return text && define == "#define" && width > 0 && height > 0 &&
           (width + 7) / 8 * length_of_number > std::int64_t(bytes.size()) / height;
}

// Whether it is a PNG, an icon, a JPEG or an X bitmap that no camera or program makes.
inline bool are_excessive(std::string_view bytes) {
    using namespace std::string_view_literals;
    if (bytes.starts_with("\xFF\xD8"))
        return has_excessive_scans(bytes);
    const bool may_hold_png = bytes.starts_with("\x89PNG") || bytes.starts_with("\0\0\1\0"sv) ||
                              bytes.starts_with("\0\0\2\0"sv);
    return may_hold_png ? has_excessive_texts(bytes) : lacks_pixels_of_its_bitmap(bytes);
}

// How many pixels Qt makes of a GIF, whose frames can be smaller than its screen. Qt tells only the
// size of a frame. 0 for another picture.
inline std::int64_t gif_pixels(std::string_view bytes) {
    if (!bytes.starts_with("GIF8") || bytes.size() < 10)
        return 0;
    const auto number_at = [&](std::size_t at) -> std::int64_t {
        return static_cast<std::uint8_t>(bytes[at]) | static_cast<std::uint8_t>(bytes[at + 1]) << 8;
    };
    return number_at(6) * number_at(8);
}

} // namespace Vorl_runtimecore::Picture_costs

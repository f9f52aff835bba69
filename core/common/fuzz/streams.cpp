// The input is the content of a stream and, at the same time, a script of compressed integers that
// places two nested windows on it and then seeks, reads and writes as a hostile file could ask.

#include "core/common/stream.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <span>

using namespace Vorl_runtimecore::Common;

namespace {

void require(bool condition) {
    if (!condition)
        std::abort();
}

// Mostly small, sometimes near either end of the 64-bit range.
std::int64_t next_offset(Stream& script) {
    std::int32_t number;
    if (!script.read_compressed(number))
        return 0;
    if (number > 1 << 20)
        return std::numeric_limits<std::int64_t>::max() - number % 256;
    if (number < -(1 << 20))
        return std::numeric_limits<std::int64_t>::min() - number % 256;
    return number;
}

// A read delivers bytes of its own stream only, and they are those of the content.
void check_read(Stream& stream, const Stream& whole, std::span<const std::uint8_t> content,
                int count) {
    const std::int64_t position = stream.position();
    const std::int64_t place = whole.position();
    std::vector<std::uint8_t> bytes(std::max(count, 0));
    const int read = stream.read_data(bytes.data(), count);
    if (read == 0)
        return;
    require(read > 0 && read <= count && position >= 0 && position + read <= stream.length());
    require(stream.position() == position + read);
    require(std::equal(bytes.begin(), bytes.begin() + read, content.begin() + place));
}

// Whatever could be written is read back from the same place.
template <class Integer>
void check_round_trip(Stream& stream, Integer value) {
    const std::int64_t start = stream.position();
    if (!stream.write_compressed(value))
        return;
    const std::int64_t end = stream.position();
    if constexpr (std::is_signed_v<Integer>)
        require(end - start == Stream::get_compressed_size(value));
    Integer read = 0;
    require(stream.seek(start, Stream::seek_begin) == start && stream.read_compressed(read));
    require(read == value && stream.position() == end);
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    Memory_stream script(data, size);
    const std::int64_t places[] = {next_offset(script), next_offset(script), next_offset(script),
                                   next_offset(script)};
    Memory_stream whole(data, size);
    Sub_stream outer(whole, places[0], places[1]);
    Sub_stream inner(outer, places[2], places[3]);

    std::vector<std::uint8_t> room(size);
    Memory_stream view(room.data(), room.size());
    Memory_stream growing(0, 4);

    Stream* const streams[] = {&whole, &outer, &inner, &view, &growing};
    for (std::uint32_t step; script.read_compressed(step);) {
        Stream& stream = *streams[step % 5];
        const std::uint32_t action = step / 5 % 5;
        if (action < 3) {
            stream.seek(next_offset(script), static_cast<Stream::Seek_origin>(action));
        } else if (&stream != &view && &stream != &growing) {
            check_read(stream, whole, {data, size}, static_cast<int>(next_offset(script) % 300));
        } else if (stream.position() < 1 << 16 || stream.position() > std::int64_t{1} << 31) {
            // Between these bounds a write would only spend time on the gap.
            check_round_trip(stream, step);
            check_round_trip(stream, static_cast<std::int32_t>(step));
        }
    }
    return 0;
}

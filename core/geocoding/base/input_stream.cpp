/*
 * Delivers the bytes of a locator file, either as many as there are or exactly as many as asked
 * for. A Plain_file without a stream counts as closed: its reads deliver nothing and its moves do
 * nothing.
 */
#include "core/geocoding/base/input_stream.h"

#include "core/geocoding/base/geocode_exception.h"

#include <bit>
#include <climits>

namespace Vorl_runtimecore::Geocoding {

static_assert(std::endian::native == std::endian::little, "Locator files are read as they lie");

void Input_stream::read_exactly(void* buffer, std::int64_t count) {
    if (read(buffer, count) != count)
        throw_unsupported_format("The locator file ends unexpectedly");
}

void Plain_file::initialize(const std::string& path) {
    if (stream_)
        return;
    auto file = std::make_unique<Common::File_stream>(path, Common::File_stream::mode_read);
    if (!file->is_open())
        throw Common::File_not_found_exception(path, Common::Library::geocoding);
    // The stream is kept only once it is known to be open, so after a throw the object is still
    // closed and can be initialized again.
    stream_ = std::move(file);
}

std::int64_t Plain_file::read(void* buffer, std::int64_t count) {
    std::int64_t done = 0;
    while (stream_ && done < count) {
        // The stream counts in int, so a request above INT_MAX is served in several rounds.
        const int wanted = static_cast<int>(std::min<std::int64_t>(count - done, INT_MAX));
        const int delivered = stream_->read_data(static_cast<char*>(buffer) + done, wanted);
        if (delivered <= 0)
            break;
        done += delivered;
    }
    return done;
}

void Plain_file::set_position(std::int64_t position) {
    if (stream_)
        stream_->seek(position < 0 ? size() : std::min(position, size()),
                      Common::Stream::seek_begin);
}

} // namespace Vorl_runtimecore::Geocoding

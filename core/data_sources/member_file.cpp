/*
 * Finds the files beside a given path and reads them in pieces through a buffer, the window.
 * Member_file::read() fills the window only when the piece asked for is not wholly inside it. It
 * returns a view into the window, so a piece must be used or copied before the next read, as
 * read_sibling_text() does with the text it returns.
 */
#include "core/data_sources/member_file.h"

#include "core/common/ascii.h"

#include <climits>
#include <filesystem>

namespace Vorl_runtimecore::Data_sources::Shape_file {

namespace {

// A scan reads far ahead; a jump, which may be the only one, reads little more than it needs.
constexpr std::int64_t scanning_window = 64 * 1024;
constexpr std::int64_t jumping_window = 1024;
constexpr std::int64_t longest_sibling_text = 1024 * 1024;

} // namespace

// Tries the extension as given and in upper case before listing the folder: for "Roads.shp" and
// "dbf", Roads.dbf and Roads.DBF come first, then spellings such as roads.Dbf.
std::optional<std::string> find_sibling(const std::string& path, std::string_view extension) {
    namespace fs = std::filesystem;
    fs::path wanted(path);
    for (const std::string& spelling :
         {std::string(extension), Common::Ascii::to_upper(extension)}) {
        if (Common::File_stream::file_exists(wanted.replace_extension(spelling)))
            return wanted;
    }
    // Not the files of another shapefile, whose name differs only in case.
    std::optional<std::string> found;
    std::error_code error;
    for (fs::directory_iterator entry(wanted.has_parent_path() ? wanted.parent_path() : ".", error);
         !error && entry != fs::directory_iterator(); entry.increment(error)) {
        const fs::path& candidate = entry->path();
        if (!Common::Ascii::equals_ignoring_case(candidate.filename().native(),
                                                 wanted.filename().native()))
            continue;
        // An exact stem ends the search at once; a stem in other case is only remembered, so a
        // better match later in the folder still wins.
        if (candidate.stem() == wanted.stem())
            return candidate;
        if (!Common::File_stream::file_exists(
                fs::path(candidate).replace_extension(fs::path(path).extension())))
            found = candidate;
    }
    return found;
}

std::string read_sibling_text(const std::string& path, std::string_view extension) {
    const auto sibling = find_sibling(path, extension);
    if (!sibling)
        return "";
    Member_file file(*sibling);
    const Bytes bytes = file.read(0, std::min(file.size(), longest_sibling_text)).value_or(Bytes());
    std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    constexpr std::string_view byte_order_mark = "\xEF\xBB\xBF";
    if (text.starts_with(byte_order_mark))
        text.remove_prefix(byte_order_mark.size());
    return std::string(Common::Ascii::trim(text.substr(0, text.find('\0'))));
}

std::optional<Bytes> Member_file::read(std::int64_t offset, std::int64_t count) {
    if (offset < 0 || count < 0 || count > INT_MAX || count > size() - offset)
        return std::nullopt;
    const std::int64_t window_end = window_offset_ + std::ssize(window_);
    if (offset < window_offset_ || offset + count > window_end) {
        // A piece that starts inside the window, or at most 1024 bytes past its end, counts as
        // scanning: with a window from 0 to 65536, offset 66000 reads far ahead and offset 900000
        // does not.
        const bool scanning = offset >= window_offset_ && offset <= window_end + jumping_window;
        window_.resize(
            std::clamp(scanning ? scanning_window : jumping_window, count, size() - offset));
        window_offset_ = offset;
        const bool placed = stream_.seek(offset, Common::Stream::seek_begin) == offset;
        // The window shrinks to what was really read, or to nothing after a failed seek, so no
        // later call takes stale bytes for file content.
        window_.resize(placed ? stream_.read_data(window_.data(), int(window_.size())) : 0);
        if (std::ssize(window_) < count)
            return std::nullopt;
    }
    return Bytes(window_).subspan(offset - window_offset_, count);
}

} // namespace Vorl_runtimecore::Data_sources::Shape_file

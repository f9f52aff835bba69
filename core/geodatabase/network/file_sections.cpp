/*
 * Gives access to the sections of an index that is spread over five files. File_sections::open
 * lays the sections out over the files and opens each as a File_section, which holds its leading
 * bytes as a copy or a mapping and reads the rest from its descriptor on demand. Since the files
 * can change meanwhile, each section remembers its file's time and its own present size, and
 * check_after_reading compares them.
 */
#include "core/geodatabase/network/file_sections.h"

#include "core/geodatabase/base/exceptions.h"

#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <tuple>
#include <unistd.h>

namespace Vorl_runtimecore::Geodatabase::Memory_mapped_network_index {
namespace {

// The sections of a file lie one behind the other, and their numbers go on from file to file.
constexpr struct {
    const char* suffix;
    // The counts fix the numbering: adjacencies have sections 0 and 1, weight values 2 to 4,
    // historical traffic 5 to 7, edge chains 8 and 9, source data 10 to 15. The size arrays must
    // follow it.
    int section_count;
} data_files[] = {{"_adjacencies", 2},
                  {"_weight_values", 3},
                  {"_historical_traffic", 3},
                  {"_edge_chains", 2},
                  {"_source_data", 6}};

// Such as that of a city. To read it takes a tenth of a second at most.
bool is_small_index(const std::string& base_path) {
    constexpr std::uintmax_t most_bytes = 16 << 20;
    std::uintmax_t bytes = 0;
    for (const auto& file : data_files) {
        std::error_code error;
        bytes += std::filesystem::file_size(base_path + file.suffix, error);
        // The error needs its own test: on failure file_size returns the largest uintmax_t, and
        // adding that can wrap round to a small sum.
        if (error || bytes > most_bytes)
            return false;
    }
    return true;
}

} // namespace

void throw_corrupt_index(const char* operation) {
    throw Transportation_network_corrupt_exception(operation, this_library);
}

void File_section::open(const std::string& path, std::int64_t offset, std::int64_t size,
                        std::int64_t mapped_size, bool copies) {
    close();
    // O_NONBLOCK keeps the call from waiting if the path is a pipe.
    descriptor_ = ::open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    struct stat status {};
    if (descriptor_ < 0 || ::fstat(descriptor_, &status) != 0) {
        throw Transportation_network_file_open_exception("Network_index::File_section::open",
                                                         this_library);
    }
    offset_ = offset;
    size_ = size;
    written_ = status.st_mtim;
    // A file that is too short does not fail here. With 1000 bytes, an offset of 800 and a size of
    // 500, 200 bytes are present, and only reading past them throws.
    present_size_ = std::clamp<std::int64_t>(status.st_size - offset, 0, size);
    mapped_size = std::min(mapped_size, present_size_);
    if (mapped_size <= 0)
        return;
    if (copies) {
        copy_ = std::make_unique_for_overwrite<std::uint8_t[]>(mapped_size);
        // read_ uses the descriptor, offset_ and size_, so they must be set by now.
        read_(0, mapped_size, copy_.get(), "Network_index::File_section::open");
        data_ = copy_.get();
    } else {
        data_ = mapping_.open(path, offset, mapped_size);
    }
    mapped_size_ = mapped_size;
}

bool File_section::has_changed() const {
    struct stat status {};
    // fstat asks about the open file, not the path. A new file put in its place by renaming leaves
    // this one as it was.
    return mapping_.has_lost_bytes() || ::fstat(descriptor_, &status) != 0 ||
           status.st_size < offset_ + present_size_ ||
           std::tie(status.st_mtim.tv_sec, status.st_mtim.tv_nsec) !=
               std::tie(written_.tv_sec, written_.tv_nsec);
}

void File_section::close() noexcept {
    mapping_.close();
    copy_.reset();
    // The exchange leaves -1 behind, so closing twice does no harm.
    if (descriptor_ >= 0)
        ::close(std::exchange(descriptor_, -1));
    data_ = nullptr;
    offset_ = size_ = mapped_size_ = present_size_ = 0;
}

Bytes File_section::get_cut_or_unmapped_data_(std::int64_t start, std::int64_t count,
                                              std::vector<std::uint8_t>& scratch) const {
    constexpr const char* operation = "Network_index::File_section::get_data";
    // Cuts the request at the section's end: 20 bytes from 90 in a section of 100 give 10. A start
    // at or beyond the end leaves nothing and counts as corrupt.
    count = std::min(count, size_ - start);
    if (start < 0 || count <= 0)
        throw_corrupt_index(operation);
    if (is_mapped_(start, count))
        return {data_ + start, std::size_t(count)};
    if (start + count > present_size_)
        throw Transportation_network_file_io_exception(operation, this_library);
    scratch.resize(count);
    read_(start, count, scratch.data(), operation);
    // The result points into scratch, so it holds only until the caller changes scratch. Mapped
    // data instead lasts until the section is closed.
    return scratch;
}

void File_section::read_(std::int64_t start, std::int64_t count, void* out,
                         const char* operation) const {
    if (start < 0 || start + count > size_)
        throw_corrupt_index(operation);
    for (std::int64_t done = 0; done < count;) {
        const ssize_t result = ::pread(descriptor_, static_cast<char*>(out) + done, count - done,
                                       offset_ + start + done);
        // pread may return fewer bytes than asked, so the loop goes on from there. Zero means the
        // file has ended, and it is tested before errno, which is set only on failure.
        if (result > 0)
            done += result;
        else if (result == 0 || errno != EINTR)
            throw Transportation_network_file_io_exception(operation, this_library);
    }
}

void File_sections::check_files(const std::string& base_path) {
    for (const auto& file : data_files) {
        if (::access((base_path + file.suffix).c_str(), R_OK) != 0) {
            throw Transportation_network_file_open_exception("Network_index::open_file_sections_",
                                                             this_library);
        }
    }
}

void File_sections::open(const std::string& base_path, const Section_sizes& sizes,
                         const Section_sizes& mapped_sizes) {
    close();
    const bool copies = is_small_index(base_path);
    int section = 0;
    for (const auto& file : data_files) {
        std::int64_t offset = 0;
        for (const int end = section + file.section_count; section < end; ++section) {
            // An empty section stays closed and takes no room in its file, but keeps its number.
            if (sizes[section] <= 0)
                continue;
            sections_[section].open(base_path + file.suffix, offset, sizes[section],
                                    mapped_sizes[section], copies);
            // Offsets start again at 0 in each file: sizes of 100 and 40 put the second section at
            // 100.
            offset += sizes[section];
        }
    }
}

// Call this after reading and before relying on what was read. It considers only the sections that
// still need their files.
void File_sections::check_after_reading() const {
    if (have_changed_(true))
        throw Transportation_network_file_io_exception("File_sections::check_after_reading",
                                                       this_library);
}

bool File_sections::have_changed_(bool only_needed) const {
    return std::ranges::any_of(sections_, [&](const File_section& section) {
        return section.is_present() && (!only_needed || section.needs_file()) &&
               section.has_changed();
    });
}

void File_sections::close() noexcept {
    for (File_section& section : sections_)
        section.close();
}

} // namespace Vorl_runtimecore::Geodatabase::Memory_mapped_network_index

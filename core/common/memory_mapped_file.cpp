#include "core/common/memory_mapped_file.h"

#include "core/common/exception.h"

#include <utility>

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

namespace Vorl_runtimecore::Common {

namespace {

// A mapping outlives the descriptor it was made from, so none is kept.
struct Mapping_descriptor {
    ~Mapping_descriptor() {
        if (number >= 0)
            ::close(number);
    }
    const int number;
};

[[noreturn]] void throw_mapping_failure(const char* reason) {
    throw File_exception("Memory_mapped_file::open(): ", reason, Library::common);
}

} // namespace

Memory_mapped_file::Memory_mapped_file(Memory_mapped_file&& other) noexcept
    : map_(std::exchange(other.map_, nullptr)),
      mapped_length_(std::exchange(other.mapped_length_, 0)) {}

Memory_mapped_file& Memory_mapped_file::operator=(Memory_mapped_file&& other) noexcept {
    Memory_mapped_file taken(std::move(other));
    std::swap(map_, taken.map_);
    std::swap(mapped_length_, taken.mapped_length_);
    return *this;
}

Memory_mapped_file::~Memory_mapped_file() {
    close();
}

const std::uint8_t* Memory_mapped_file::open(const std::string& path, std::uint64_t offset,
                                             std::uint64_t length) {
    if (map_)
        throw Exists_exception("Memory_mapped_file::open(): is already mapped to another file",
                               Library::common);

    // Without O_NONBLOCK, opening a named pipe would wait for its writer.
    const Mapping_descriptor file{::open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK)};
    if (file.number < 0)
        throw_mapping_failure("cannot open file");
    struct stat status;
    if (::fstat(file.number, &status) != 0)
        throw_mapping_failure("cannot get file stats");

    // The system would map pages beyond the end, and raise SIGBUS when they are read.
    const std::uint64_t size = status.st_size;
    if (offset > size || length > size - offset)
        throw_mapping_failure("cannot map file");

    const std::uint64_t lead = offset % ::sysconf(_SC_PAGESIZE);
    const std::size_t mapped_length = lead + (length > 0 ? length : size - offset);
    void* map = ::mmap(nullptr, mapped_length, PROT_READ, MAP_SHARED, file.number, offset - lead);
    if (map == MAP_FAILED)
        throw_mapping_failure("cannot map file");

    map_ = map;
    mapped_length_ = mapped_length;
    return static_cast<const std::uint8_t*>(map) + lead;
}

int Memory_mapped_file::close() noexcept {
    return map_ ? ::munmap(std::exchange(map_, nullptr), std::exchange(mapped_length_, 0)) : 0;
}

} // namespace Vorl_runtimecore::Common

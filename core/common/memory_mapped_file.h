#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

namespace Vorl_runtimecore::Common {

// One read-only mapping of a range of a file. Any thread may read the bytes while it is open.
//
// Somebody may shorten the file meanwhile, or pull out its drive. Whoever then reads bytes that are
// gone finds zeros in the whole range, and `has_lost_bytes` is true from then on. The system itself
// fills up the last page of a shortened file, so compare its size too before results are used.
class Memory_mapped_file {
public:
    struct Guarded_range;

    Memory_mapped_file() = default;
    Memory_mapped_file(Memory_mapped_file&& other) noexcept;
    Memory_mapped_file& operator=(Memory_mapped_file&& other) noexcept;
    ~Memory_mapped_file();

    // Maps `length` bytes from any `offset`, or with a length of 0 all up to the end of the file,
    // and returns the address of the byte at `offset`.
    //
    // Throws Exists_exception when already open. Throws File_exception, and stays closed, when the
    // file cannot be opened or mapped, is empty, or does not hold the whole range.
    const std::uint8_t* open(const std::string& path, std::uint64_t offset, std::uint64_t length);

    bool has_lost_bytes() const noexcept;

    // Releases the mapping, if any. Returns 0, or -1 when the system refuses.
    int close() noexcept;

private:
    void* map_ = nullptr;
    std::size_t mapped_length_ = 0;
    Guarded_range* range_ = nullptr;
};

} // namespace Vorl_runtimecore::Common

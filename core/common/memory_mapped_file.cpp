#include "core/common/memory_mapped_file.h"

#include "core/common/exception.h"

#include <atomic>
#include <cerrno>
#include <mutex>
#include <utility>

#include <csignal>
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

namespace Vorl_runtimecore::Common {

// The signal handler walks these at any time, so they are reused, never freed.
struct Memory_mapped_file::Guarded_range {
    std::atomic<std::uintptr_t> start = 0;
    std::atomic<std::uintptr_t> end = 0; // 0 while nothing is guarded
    std::atomic<bool> has_lost_bytes = false;
    Guarded_range* next = nullptr;
};

namespace {

using Guarded_range = Memory_mapped_file::Guarded_range;

std::mutex guard_mutex; // for changes
std::atomic<Guarded_range*> first_range = nullptr;
struct sigaction former_action {};

// The system sends SIGBUS to a thread that reads a page which the file no longer has. Zeros in its
// place let the thread go on.
bool put_zeros_around(std::uintptr_t address) {
    for (Guarded_range* range = first_range; range; range = range->next) {
        const std::uintptr_t start = range->start, end = range->end;
        if (address < start || address >= end)
            continue;
        range->has_lost_bytes = true; // before anybody can read a zero
        return ::mmap(reinterpret_cast<void*>(start), end - start, PROT_READ,
                      MAP_PRIVATE | MAP_ANONYMOUS | MAP_FIXED, -1, 0) != MAP_FAILED;
    }
    return false;
}

void handle_bus_error(int signal, siginfo_t* info, void* context) {
    const int error = errno;
    const bool is_fault = info->si_code > 0; // and not sent by a process
    if (is_fault && put_zeros_around(reinterpret_cast<std::uintptr_t>(info->si_addr))) {
        errno = error;
        return;
    }
    if (former_action.sa_flags & SA_SIGINFO)
        return former_action.sa_sigaction(signal, info, context);
    if (former_action.sa_handler != SIG_DFL && former_action.sa_handler != SIG_IGN)
        return former_action.sa_handler(signal);
    // A fault happens once more on return, and then ends the program as it would have.
    ::sigaction(signal, &former_action, nullptr);
    if (!is_fault)
        ::raise(signal);
}

Guarded_range* guard(void* map, std::size_t length) {
    const std::lock_guard lock(guard_mutex);
    if (!first_range) {
        struct sigaction action {};
        action.sa_sigaction = handle_bus_error;
        action.sa_flags = SA_SIGINFO | SA_ONSTACK;
        ::sigaction(SIGBUS, &action, &former_action);
    }
    Guarded_range* range = first_range;
    while (range && range->end != 0)
        range = range->next;
    if (!range) {
        range = new Guarded_range{.next = first_range};
        first_range = range;
    }
    range->has_lost_bytes = false;
    range->start = reinterpret_cast<std::uintptr_t>(map);
    range->end = range->start + length;
    return range;
}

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
      mapped_length_(std::exchange(other.mapped_length_, 0)),
      range_(std::exchange(other.range_, nullptr)) {}

Memory_mapped_file& Memory_mapped_file::operator=(Memory_mapped_file&& other) noexcept {
    Memory_mapped_file taken(std::move(other));
    std::swap(map_, taken.map_);
    std::swap(mapped_length_, taken.mapped_length_);
    std::swap(range_, taken.range_);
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
    range_ = guard(map, mapped_length);
    return static_cast<const std::uint8_t*>(map) + lead;
}

bool Memory_mapped_file::has_lost_bytes() const noexcept {
    return range_ && range_->has_lost_bytes;
}

int Memory_mapped_file::close() noexcept {
    if (!map_)
        return 0;
    std::exchange(range_, nullptr)->end = 0;
    return ::munmap(std::exchange(map_, nullptr), std::exchange(mapped_length_, 0));
}

} // namespace Vorl_runtimecore::Common

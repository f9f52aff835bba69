/*
 * Gives files, blocks of memory and windows onto other streams one interface for reading, writing
 * and seeking. Seeks share a helper that turns offset and origin into a target, and each class
 * then decides which targets it accepts. The packed integers are built on read_data and write_data
 * alone, so they work with each kind of stream. A file stream keeps its own position and brings
 * the C library's handle into line before a transfer; a window keeps none and asks the inner
 * stream.
 */
#include "core/common/stream.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <new>
#include <optional>

#include <sys/stat.h>
#include <unistd.h>

namespace Vorl_runtimecore::Common {

namespace {

constexpr std::uint32_t compressed_more_bit = 0x80;
constexpr std::uint32_t compressed_sign_bit = 0x40;
constexpr std::size_t file_buffer_size = 8192;
constexpr std::int64_t max_memory_capacity = std::int64_t{1} << 31;
// A larger step, one of the last three values of int, counts as no growth. Rounding this one up
// gives 2^31, which still fits the unsigned 32 bits that std::bit_ceil works in.
constexpr int max_grow_step = 2147483644;

// Offsets come from files, so a sum or difference of two may not fit.
std::optional<std::int64_t> offset_sum(std::int64_t a, std::int64_t b) {
    std::int64_t sum;
    return __builtin_add_overflow(a, b, &sum) ? std::nullopt : std::optional(sum);
}

std::optional<std::int64_t> offset_difference(std::int64_t a, std::int64_t b) {
    std::int64_t difference;
    return __builtin_sub_overflow(a, b, &difference) ? std::nullopt : std::optional(difference);
}

// Only computes the target and moves nothing; null when the sum or difference overflows.
std::optional<std::int64_t> seek_target(const Stream& stream, std::int64_t offset,
                                        Stream::Seek_origin origin) {
    switch (origin) {
    case Stream::seek_begin:
        return offset;
    case Stream::seek_current:
        return offset_sum(stream.position(), offset);
    case Stream::seek_end:
        return offset_difference(stream.length(), offset);
    }
    // A number cast to the enum that is none of its values means staying in place.
    return stream.position();
}

// Negates in unsigned arithmetic, because INT32_MIN has no positive counterpart in its own type;
// it gives 2^31.
std::uint32_t unsigned_magnitude(std::int32_t value) {
    const auto bits = static_cast<std::uint32_t>(value);
    return value < 0 ? 0 - bits : bits;
}

// Writes the byte `first`, then `rest` in groups of seven bits.
bool write_bit_groups(Stream& stream, std::uint32_t first, std::uint32_t rest) {
    // The step takes the low seven bits of `rest` before it shifts them out. Unsigned 300 arrives
    // as first 44 and rest 2, and leaves as 0xAC 0x02. Each byte is a write of its own, so a
    // failure can leave the front of a number in the stream.
    for (std::uint32_t group = first;; group = rest & 0x7F, rest >>= 7) {
        const auto byte = static_cast<std::uint8_t>(rest ? group | compressed_more_bit : group);
        if (!stream.write_data(&byte, 1))
            return false;
        if (rest == 0)
            return true;
    }
}

// Adds the groups that follow `byte` to `value`, the first of them `shift` bits up.
bool read_bit_groups(Stream& stream, std::uint8_t byte, unsigned shift, std::uint32_t& value) {
    for (; byte & compressed_more_bit; shift += 7) {
        if (stream.read_data(&byte, 1) != 1)
            return false;
        // The remainder keeps the shift below 32, as the language demands, when more than five
        // bytes carry the mark.
        value |= (byte & 0x7Fu) << (shift % 32);
    }
    return true;
}

// Null on failure. Nothing but a file is read: fopen would open a folder too, and wait for the
// writer of a named pipe.
std::FILE* open_stream_file(const std::string& path, File_stream::Mode mode) {
    // Indexed by Mode, so the order must follow the enum; the test below keeps a cast number from
    // reading outside the array.
    static constexpr const char* mode_texts[] = {"rbe", "r+be", "w+be"}; // e: close on exec
    if (mode < File_stream::mode_read || mode > File_stream::mode_create)
        return nullptr;
    struct stat status;
    if (mode == File_stream::mode_read && ::stat(path.c_str(), &status) == 0 &&
        !S_ISREG(status.st_mode))
        return nullptr;
    return std::fopen(path.c_str(), mode_texts[mode]);
}

bool is_path_separator(char c) {
    return c == File_stream::native_separator || c == File_stream::alt_separator;
}

} // namespace

Stream::~Stream() = default;

bool Stream::write_compressed(std::int32_t value) {
    const std::uint32_t magnitude = unsigned_magnitude(value);
    const std::uint32_t sign = value < 0 ? compressed_sign_bit : 0;
    // For -100 the first byte takes 36, the low six bits of 100, plus the sign bit, and `rest` is
    // 1: the bytes are 0xE4 0x01.
    return write_bit_groups(*this, (magnitude & 0x3F) | sign, magnitude >> 6);
}

bool Stream::write_compressed(std::uint32_t value) {
    return write_bit_groups(*this, value & 0x7F, value >> 7);
}

bool Stream::read_compressed(std::int32_t& value) {
    value = 0;
    std::uint8_t first;
    if (read_data(&first, 1) != 1)
        return false;
    std::uint32_t magnitude = first & 0x3F;
    const bool complete = read_bit_groups(*this, first, 6, magnitude);
    // A number cut short stays positive, since the sign is applied only to a complete one.
    const bool negative = complete && (first & compressed_sign_bit);
    value = static_cast<std::int32_t>(negative ? 0 - magnitude : magnitude);
    return complete;
}

bool Stream::read_compressed(std::uint32_t& value) {
    value = 0;
    std::uint8_t first;
    if (read_data(&first, 1) != 1)
        return false;
    value = first & 0x7F;
    return read_bit_groups(*this, first, 7, value);
}

int Stream::get_compressed_size(std::int32_t value) {
    // One byte holds six bits of the magnitude, and each further byte seven, rounded up. 63 needs
    // 1 byte, 64 needs 2, and INT32_MIN, with 26 bits left after the first six, needs 5.
    return 1 + (static_cast<int>(std::bit_width(unsigned_magnitude(value) >> 6)) + 6) / 7;
}

File_stream::File_stream(const std::string& path, Mode mode)
    : buffer_(file_buffer_size), file_(open_stream_file(path, mode)),
      writable_(mode == mode_read_write || mode == mode_create) {
    if (!file_)
        return;
    // The C library wants its buffer set before any other use of the handle. It goes on using
    // buffer_ until fclose, so the vector must not be resized or freed earlier.
    std::setvbuf(file_, buffer_.data(), _IOFBF, buffer_.size());

    // Measured on the descriptor: the handle would read the file's tail on the way.
    const int descriptor = ::fileno(file_);
    const std::int64_t length = ::lseek(descriptor, 0, SEEK_END);
    // The handle does not know that its descriptor was moved, so this has to go back to 0.
    // Something without a length, such as a pipe, fails here and leaves the stream closed.
    if (length < 0 || ::lseek(descriptor, 0, SEEK_SET) != 0) {
        std::fclose(file_);
        file_ = nullptr;
        return;
    }
    position_ = 0;
    length_ = length;
}

// The destructor body runs before the members are destroyed, so buffer_ still exists while fclose
// writes out its contents.
File_stream::~File_stream() {
    if (file_)
        std::fclose(file_);
}

// The one place that moves the handle after opening, so position_ and ready_for_ change together.
// After a failure, prepare_ tries to move to -1 and fails again, which blocks transfers until a
// seek succeeds.
bool File_stream::move_to_(std::int64_t target) {
    const bool moved = target >= 0 && ::fseeko(file_, target, SEEK_SET) == 0;
    position_ = moved ? target : -1;
    ready_for_ = moved ? Ready_for::both : Ready_for::nothing;
    return moved;
}

// Seeks to the current position when the direction changes: a write after reading ten bytes first
// moves the handle to 10, because the library may have read ahead.
bool File_stream::prepare_(Ready_for transfer) {
    if (ready_for_ != transfer && ready_for_ != Ready_for::both && !move_to_(position_))
        return false;
    ready_for_ = transfer;
    return true;
}

std::int64_t File_stream::seek(std::int64_t offset, Seek_origin origin) {
    if (!file_ || offset == -1 || (origin == seek_current && position_ < 0))
        return -1;
    // A target that overflows becomes -1, which move_to_ refuses like any negative one, so the old
    // position is lost as well.
    const std::int64_t target = seek_target(*this, offset, origin).value_or(-1);
    // Readers often seek to where they are, which need not cost a system call.
    if (target != position_ || ready_for_ != Ready_for::reading)
        move_to_(target);
    return position_;
}

int File_stream::read_data(void* buffer, int count) {
    if (!file_ || count <= 0 || !prepare_(Ready_for::reading))
        return 0;
    // The unlocked call skips the library's lock on every transfer and relies on the rule that one
    // thread uses a stream at a time.
    const auto read = static_cast<int>(::fread_unlocked(buffer, 1, count, file_));
    position_ += read;
    if (read < count) // the handle stays at its end, even of a file that grows, until a seek
        ready_for_ = Ready_for::nothing;
    return read;
}

bool File_stream::write_data(const void* bytes, int count) {
    if (!file_ || !writable_ || count <= 0 || !offset_sum(position_, count) ||
        !prepare_(Ready_for::writing))
        return false;
    // Passed as a single item of `count` bytes, so the result is 1 for the whole block and 0 for
    // anything less. After a failure position_ still names the start of the block, and the next
    // transfer seeks back to it.
    if (::fwrite_unlocked(bytes, count, 1, file_) != 1) {
        ready_for_ = Ready_for::nothing; // the handle may have moved by a part of the block
        return false;
    }
    position_ += count;
    // Overwriting inside the file leaves the length alone: with 100 bytes, writing 20 at 90 gives
    // 110, and at 10 still 100.
    length_ = std::max(length_, position_);
    return true;
}

bool File_stream::flush() {
    // The error mark outlasts the call that set it, so a write that failed earlier is reported
    // even when nothing is left to flush.
    return file_ && std::fflush(file_) == 0 && !std::ferror(file_);
}

std::string File_stream::combine_path(std::string_view first, std::string_view second) {
    std::string path(first);
    if (!first.empty() && !second.empty()) {
        // Counts the separators at the joint: "a" and "b" get one, "a/" and "b" keep theirs, and
        // "a/" and "/b" lose the second. A backslash counts but is not replaced.
        const int separators = is_path_separator(first.back()) + is_path_separator(second.front());
        if (separators == 0)
            path += native_separator;
        else if (separators == 2)
            second.remove_prefix(1);
    }
    path += second;
    return path;
}

bool File_stream::file_exists(const std::string& path) {
    std::FILE* file = open_stream_file(path, mode_read);
    if (!file)
        return false;
    std::fclose(file);
    return true;
}

bool File_stream::file_delete(const std::string& path) {
    // Removes the name only: a stream that has the file open can go on using it. Folders are
    // refused.
    return ::unlink(path.c_str()) == 0;
}

// Any negative size becomes -1, the mark of an unknown length. The capacity is then -1 too, so a
// writable view of unknown size refuses every write.
Memory_stream::Memory_stream(const void* bytes, std::int64_t size)
    : data_(static_cast<const char*>(bytes)), length_(std::max<std::int64_t>(size, -1)),
      capacity_(length_) {}

// The cast selects the constructor for const bytes; without it this one would delegate to itself.
Memory_stream::Memory_stream(void* bytes, std::int64_t size)
    : Memory_stream(static_cast<const void*>(bytes), size) {
    writable_data_ = static_cast<char*>(bytes);
}

Memory_stream::Memory_stream(int initial_capacity, int grow_step) : owns_data_(true) {
    // Must precede allocate_, which rounds by the step: a capacity of 10 with a step of 5 becomes
    // a step of 8 and 16 bytes.
    if (grow_step > 0 && grow_step <= max_grow_step)
        grow_step_ = std::bit_ceil(std::max<std::uint32_t>(grow_step, 4));
    // Without the memory the capacity stays 0, and the first write reports it.
    if (initial_capacity > 0)
        allocate_(initial_capacity);
}

bool Memory_stream::allocate_(std::int64_t capacity) {
    // Because the step is a power of two no larger than the 2 GiB limit, rounding up a size within
    // the limit cannot pass it.
    if (grow_step_ > 0)
        capacity = (capacity + grow_step_ - 1) / grow_step_ * grow_step_;
    try {
        // New bytes are set to zero, which is what fills the gap left by a write beyond the end.
        // If memory runs out, the old contents stay as they were.
        storage_.resize(capacity); // doubles its room, so that a small step is not quadratic
    } catch (const std::bad_alloc&) {
        return false;
    }
    // Growing may move the storage, so both pointers are taken anew.
    data_ = writable_data_ = storage_.data();
    capacity_ = capacity;
    return true;
}

bool Memory_stream::reserve(std::int64_t size) {
    return size <= capacity_ || (grow_step_ > 0 && size <= max_memory_capacity && allocate_(size));
}

std::int64_t Memory_stream::seek(std::int64_t offset, Seek_origin origin) {
    const auto target = seek_target(*this, offset, origin);
    // Looks at length_ itself, since length() hides an unknown length behind 0.
    if (offset == -1 || !target || (origin == seek_end && length_ < 0))
        return -1;
    position_ = origin == seek_end ? std::max<std::int64_t>(*target, 0) : *target;
    return position_;
}

int Memory_stream::read_data(void* buffer, int count) {
    if (!data_ || position_ < 0)
        return 0;
    // Behind the end the difference is negative and nothing is read; at 8 of 10 bytes, a request
    // for 5 gives 2.
    const std::int64_t read =
        length_ < 0 ? count : std::min<std::int64_t>(count, length_ - position_);
    if (read <= 0)
        return 0;
    std::memcpy(buffer, data_ + position_, read);
    position_ += read;
    return static_cast<int>(read);
}

// Unlike a file stream this accepts a count of 0, which, at a position beyond the end, still
// lengthens the stream up to there.
bool Memory_stream::write_data(const void* bytes, int count) {
    const auto end = offset_sum(position_, count);
    if (!is_writable() || position_ < 0 || count < 0 || !end || !reserve(*end))
        return false;
    // memmove, because `bytes` may overlap the target when the stream is a view of the caller's
    // memory.
    if (count > 0)
        std::memmove(writable_data_ + position_, bytes, count);
    position_ = *end;
    length_ = std::max(length_, position_);
    return true;
}

Sub_stream::Sub_stream(Stream& inner, std::int64_t start, std::int64_t length)
    : inner_(inner), start_(start), length_(length) {
    Sub_stream::seek(0, seek_begin);
}

Sub_stream::Sub_stream(std::unique_ptr<Stream> inner, std::int64_t start, std::int64_t length)
    : Sub_stream(*inner, start, length) {
    // Moving the pointer leaves the stream where it is, so the reference bound by the other
    // constructor stays valid.
    owned_inner_ = std::move(inner);
}

std::int64_t Sub_stream::position() const {
    return offset_difference(inner_.position(), start_).value_or(-1);
}

std::int64_t Sub_stream::seek(std::int64_t offset, Seek_origin origin) {
    auto target = seek_target(*this, offset, origin);
    // An inner position of -1 means that it has none, so there is no place to count from.
    if (!target || (origin == seek_current && inner_.position() == -1))
        return -1;
    // In a window of 50 bytes at 100, offset 80 from the beginning stops at 50, inner position
    // 150, and offset 80 from the end stops at 0, inner position 100.
    if (origin == seek_end)
        target = std::max<std::int64_t>(*target, 0);
    else if (origin == seek_begin || origin == seek_current)
        target = std::min(*target, length_);

    const auto inner_target = offset_sum(start_, *target);
    if (!inner_target || inner_.seek(*inner_target, seek_begin) == -1)
        return -1;
    return position();
}

int Sub_stream::read_data(void* buffer, int count) {
    // Asked anew for each read, since others may have moved the inner stream. Outside the window
    // nothing is read; at 45 of 50 bytes, a request for 20 is cut to 5.
    const std::int64_t at = position();
    if (start_ < 0 || at < 0 || at >= length_)
        return 0;
    return inner_.read_data(buffer, static_cast<int>(std::min<std::int64_t>(count, length_ - at)));
}

} // namespace Vorl_runtimecore::Common

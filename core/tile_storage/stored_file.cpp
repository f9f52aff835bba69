/*
 * Gives files on disk, in memory and inside other files one way of being read at an offset. The
 * public methods of Stored_file check the range against the length and then call the virtual
 * read_, so the implementations need not check it again. Objects are handed out as shared pointers
 * to const, and a window keeps the file under it alive. No read changes the object, which is what
 * lets threads share it.
 */
#include "core/tile_storage/stored_file.h"

#include <algorithm>
#include <cerrno>

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/uio.h>
#include <unistd.h>

namespace Vorl_runtimecore::Tile_storage {

namespace {

// Owns the descriptor and closes it with the last reference to the file.
class Disk_file final : public Stored_file {
public:
    Disk_file(int descriptor, std::int64_t length) : Stored_file(length), descriptor_(descriptor) {}
    ~Disk_file() override { ::close(descriptor_); }

private:
    bool read_(std::int64_t offset, Buffer first, Buffer second) const override {
        while (!first.empty() || !second.empty()) {
            const iovec parts[] = {{first.data(), first.size()}, {second.data(), second.size()}};
            // One call may deliver less than was asked for, so the loop goes on with the rest.
            // With buffers of 4 and 100 bytes, a count of 10 uses up the first and leaves 94 bytes
            // of the second.
            const ssize_t count = ::preadv(descriptor_, parts, 2, offset);
            // A signal interrupted the call before it read anything, so it is simply repeated.
            if (count < 0 && errno == EINTR)
                continue;
            // A count of 0 is the end of the file, which comes too early if the file has shrunk
            // since it was opened. The buffers may be partly filled by then.
            if (count <= 0)
                return false;
            const std::size_t of_first = std::min<std::size_t>(count, first.size());
            first = first.subspan(of_first);
            second = second.subspan(count - of_first);
            offset += count;
        }
        return true;
    }

    int descriptor_;
};

class Memory_file final : public Stored_file {
public:
    explicit Memory_file(Bytes bytes) : Stored_file(std::ssize(bytes)), bytes_(std::move(bytes)) {}

private:
    bool read_(std::int64_t offset, Buffer first, Buffer second) const override {
        std::copy_n(bytes_.begin() + offset, first.size(), first.begin());
        std::copy_n(bytes_.begin() + offset + std::ssize(first), second.size(), second.begin());
        return true;
    }

    Bytes bytes_;
};

class File_window final : public Stored_file {
public:
    File_window(std::shared_ptr<const Stored_file> file, std::int64_t start, std::int64_t length)
        : Stored_file(length), file_(std::move(file)), start_(start) {}

private:
    bool read_(std::int64_t offset, Buffer first, Buffer second) const override {
        // The public read checks the range once more, against the file beneath, which may itself
        // be a window.
        return file_->read(start_ + offset, first, second);
    }

    std::shared_ptr<const Stored_file> file_;
    std::int64_t start_;
};

} // namespace

std::shared_ptr<const Stored_file> Stored_file::open(const std::string& path) {
    // Without O_NONBLOCK, opening a named pipe would wait for its writer.
    const int descriptor = ::open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    if (descriptor < 0)
        return nullptr;
    struct stat status;
    // Asking the descriptor and not the path ensures that the file tested is the one that was
    // opened.
    if (::fstat(descriptor, &status) != 0 || !S_ISREG(status.st_mode)) {
        ::close(descriptor);
        return nullptr;
    }
    // The length is fixed here; what is appended to the file later stays out of reach.
    return std::make_shared<Disk_file>(descriptor, status.st_size);
}

std::shared_ptr<const Stored_file> Stored_file::in_memory(Bytes bytes) {
    return std::make_shared<Memory_file>(std::move(bytes));
}

std::shared_ptr<const Stored_file> Stored_file::window(std::shared_ptr<const Stored_file> file,
                                                       std::int64_t start, std::int64_t length) {
    // A window of length 0 is allowed, even at the very end of the file.
    if (!file || !file->holds(start, length))
        return nullptr;
    return std::make_shared<File_window>(std::move(file), start, length);
}

bool Stored_file::read(std::int64_t offset, Buffer first, Buffer second) const {
    return holds(offset, std::ssize(first) + std::ssize(second)) && read_(offset, first, second);
}

std::optional<Bytes> Stored_file::read_bytes(std::int64_t offset, std::int64_t count) const {
    if (!holds(offset, count))
        return std::nullopt;
    Bytes bytes(count);
    // The private method is enough here, as the range has just been checked.
    if (!read_(offset, bytes, {}))
        return std::nullopt;
    return bytes;
}

std::optional<Bytes> Stored_file::read_all() const {
    constexpr std::int64_t max_length = 64 << 20;
    return length_ <= max_length ? read_bytes(0, length_) : std::nullopt;
}

} // namespace Vorl_runtimecore::Tile_storage

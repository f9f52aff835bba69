#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace Vorl_runtimecore::Common {

// A sequence of bytes with a position that can be moved freely.
//
// Streams never throw: they report failure as -1, 0 or false. A stream is used by one thread at a
// time.
class Stream {
public:
    enum Seek_origin : int {
        seek_begin = 0,
        seek_current = 1,
        seek_end = 2, // counts backwards: offset 10 is ten bytes before the end
    };

    Stream(const Stream&) = delete;
    Stream& operator=(const Stream&) = delete;
    virtual ~Stream();

    virtual bool is_writable() const = 0;

    // Returns the new position, or -1 on failure. File and memory streams take an offset of -1 for
    // the result of such a failure and refuse it from every origin, without moving: to step back
    // one byte, seek from the beginning.
    virtual std::int64_t seek(std::int64_t offset, Seek_origin origin) = 0;

    virtual std::int64_t position() const = 0;
    virtual std::int64_t length() const = 0;

    // Reads up to `count` bytes and returns how many it read: fewer only at the end or on failure.
    virtual int read_data(void* buffer, int count) = 0;

    // True when all `count` bytes were written.
    virtual bool write_data(const void* bytes, int count) = 0;

    // Integers in one to five bytes: groups of seven bits, the lowest first, with bit 7 set in
    // every byte but the last. The signed form holds the magnitude and gives bit 6 of its first
    // byte to the sign, so a value must be read in the form it was written in.
    bool write_compressed(std::int32_t value);
    bool write_compressed(std::uint32_t value);

    // False when the stream ends inside the number; `value` then holds the bits read so far.
    bool read_compressed(std::int32_t& value);
    bool read_compressed(std::uint32_t& value);

    // The number of bytes of the signed form.
    static int get_compressed_size(std::int32_t value);

protected:
    Stream() = default;
};

// A buffered file. Its length is measured once, on opening, and then follows its own writes only.
//
// When the file cannot be opened, or is a folder, the stream is closed for good: position and
// length are -1, and nothing can be read or written.
class File_stream : public Stream {
public:
    enum Mode : int {
        mode_read = 0,
        mode_read_write = 1, // of an existing file
        mode_create = 2,     // creates or empties the file, for reading and writing
    };

    static constexpr char native_separator = '/';
    static constexpr char alt_separator = '\\';

    File_stream(const std::string& path, Mode mode);

    // Cannot report a failure to write what is still buffered: writers call flush() first.
    ~File_stream() override;

    bool is_open() const { return file_ != nullptr; }
    bool is_writable() const override { return writable_; }

    // A target that the file refuses, a negative one say, makes the position -1. Nothing is read or
    // written then until a seek from the beginning or the end succeeds.
    std::int64_t seek(std::int64_t offset, Seek_origin origin) override;

    std::int64_t position() const override { return position_; }
    std::int64_t length() const override { return length_; }
    int read_data(void* buffer, int count) override;

    // False for a count of 0.
    bool write_data(const void* bytes, int count) override;

    // Hands the buffered bytes to the system. False when the stream is closed, or when this or any
    // earlier transfer has failed.
    bool flush();

    // Joins two parts of a path with one separator; an empty part gives the other.
    static std::string combine_path(std::string_view first, std::string_view second);

    // Whether the path can be opened for reading; false for a folder.
    static bool file_exists(const std::string& path);

    // Whether a file was removed.
    static bool file_delete(const std::string& path);

private:
    // What the handle can do at `position_` without a seek; the C library wants one between a read
    // and a write.
    enum class Ready_for { nothing, reading, writing, both };

    bool move_to_(std::int64_t target);
    bool prepare_(Ready_for transfer);

    std::vector<char> buffer_;
    std::FILE* file_ = nullptr;
    std::int64_t position_ = -1;
    std::int64_t length_ = -1;
    Ready_for ready_for_ = Ready_for::both;
    bool writable_;
};

// Bytes in memory: the caller's, which must outlive the stream, or its own, which can grow.
class Memory_stream : public Stream {
public:
    // A read-only view. With a negative size the length is unknown: length() is 0, a seek from the
    // end fails, and the caller vouches for every byte read.
    Memory_stream(const void* bytes, std::int64_t size);

    // A view that can be written within its size.
    Memory_stream(void* bytes, std::int64_t size);

    // An empty stream with a buffer of its own, of 2 GiB at most. The capacity is always a multiple
    // of the step, which is raised to a power of two of at least 4. A step of 0 means no growth.
    Memory_stream(int initial_capacity, int grow_step);

    bool is_writable() const override { return writable_data_ != nullptr || owns_data_; }

    // Only a seek from the end stops at 0; others may leave the data on either side. A write beyond
    // the end fills the gap with zeros.
    std::int64_t seek(std::int64_t offset, Seek_origin origin) override;

    std::int64_t position() const override { return position_; }
    std::int64_t length() const override { return length_ < 0 ? 0 : length_; }
    int read_data(void* buffer, int count) override;
    bool write_data(const void* bytes, int count) override;

    std::int64_t capacity() const { return capacity_; }

    // Makes the capacity at least `size`; false when the stream cannot grow so far.
    bool reserve(std::int64_t size);

private:
    bool allocate_(std::int64_t capacity);

    std::vector<char> storage_;
    const char* data_ = nullptr;
    char* writable_data_ = nullptr;
    std::int64_t position_ = 0;
    std::int64_t length_ = 0;
    std::int64_t capacity_ = 0;
    std::int64_t grow_step_ = 0;
    bool owns_data_ = false;
};

// A read-only window of `length` bytes from `start` in another stream.
//
// The window has no position of its own: it moves the inner stream, on construction too, and is
// moved by whoever else uses that stream. It never delivers a byte from outside itself.
class Sub_stream : public Stream {
public:
    // `inner` must outlive the window.
    Sub_stream(Stream& inner, std::int64_t start, std::int64_t length);

    // Takes `inner` over, which must not be null.
    Sub_stream(std::unique_ptr<Stream> inner, std::int64_t start, std::int64_t length);

    bool is_writable() const override { return false; }

    // An offset that would cross the whole window stops at its far side. A negative one may leave
    // the window, where there is nothing to read.
    std::int64_t seek(std::int64_t offset, Seek_origin origin) override;

    std::int64_t position() const override;
    std::int64_t length() const override { return length_; }
    int read_data(void* buffer, int count) override;
    bool write_data(const void*, int) override { return false; }

private:
    std::unique_ptr<Stream> owned_inner_;
    Stream& inner_;
    std::int64_t start_;
    std::int64_t length_;
};

} // namespace Vorl_runtimecore::Common

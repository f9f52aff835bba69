#pragma once

#include "core/common/stream.h"

#include <cstdint>
#include <memory>
#include <string>

namespace Vorl_runtimecore::Geocoding {

// An Input_stream is the source of bytes of the locator's readers. One thread uses it at a time.
class Input_stream {
public:
    virtual ~Input_stream() = default;

    // Returns how many bytes it delivered, which is fewer than `count` only at the end; a closed
    // stream delivers none and may return -1.
    virtual std::int64_t read(void* buffer, std::int64_t count) = 0;

    virtual void set_position(std::int64_t position) = 0;

    // These two are -1 for a closed stream.
    virtual std::int64_t get_position() const = 0;
    virtual std::int64_t size() const = 0;

    virtual void close() = 0;
    virtual bool is_open() const = 0;
    bool is_eof() const { return get_position() >= size(); }

    // These throw Unsupported_file_format_exception when the stream ends too early.
    void read_exactly(void* buffer, std::int64_t count);

    template <class Number>
    Number read_number() {
        Number value;
        read_exactly(&value, sizeof value);
        return value;
    }
};

// A Plain_file reads an ordinary file.
class Plain_file final : public Input_stream {
public:
    Plain_file() = default;

    // Reads an open stream in place of a file, such as the bytes of one in memory.
    explicit Plain_file(std::unique_ptr<Common::Stream> stream) : stream_(std::move(stream)) {}

    // Throws File_not_found_exception. A file that is open already stays so.
    void initialize(const std::string& path);

    std::int64_t read(void* buffer, std::int64_t count) override;

    // A position outside the file leaves nothing to read.
    void set_position(std::int64_t position) override;

    std::int64_t get_position() const override { return stream_ ? stream_->position() : -1; }
    std::int64_t size() const override { return stream_ ? stream_->length() : -1; }
    void close() override { stream_.reset(); }
    bool is_open() const override { return stream_ != nullptr; }

private:
    std::unique_ptr<Common::Stream> stream_;
};

} // namespace Vorl_runtimecore::Geocoding

#pragma once

#include <array>
#include <compare>
#include <cstddef>
#include <cstdint>
#include <string>

namespace Vorl_runtimecore::Common {

// A running MD5 digest (RFC 1321), for compact identifiers of images and glyphs. Collisions can be
// made on purpose: it is no use for security.
class MD5 {
public:
    struct Digest {
        // 32 lower-case hexadecimal digits.
        std::string to_string() const;

        auto operator<=>(const Digest&) const = default;

        std::array<std::uint8_t, 16> bytes{};
    };

    MD5() { init_(); }

    // Forgets what was appended.
    void init_();

    // Adds bytes to the message; how it is cut into chunks makes no difference.
    void append_chunk_(const void* bytes, std::size_t count);

    // The digest of the message. The object is then ready for the next one.
    Digest finalize();

private:
    static constexpr std::size_t block_size = 64;

    void process_chunk_(const std::uint8_t* block);

    std::array<std::uint32_t, 4> state_;
    std::uint64_t byte_count_;
    std::array<std::uint8_t, block_size> buffer_{}; // the incomplete last block
};

} // namespace Vorl_runtimecore::Common

/*
 * Turns an MD5 digest into a pair of 64-bit words that can be compared, ordered and used as a key
 * in hashed containers.
 */
#pragma once

#include "core/common/md5.h"

#include <bit>
#include <functional>

namespace Vorl_runtimecore::Common {

// A key of 128 bits, which names a thing within the process.
struct Fixed_128 {
    static Fixed_128 from_digest(const MD5::Digest& digest) {
        // The bytes are taken in the machine's own order, so the numeric values of the words
        // depend on its endianness.
        const auto words = std::bit_cast<std::array<std::uint64_t, 2>>(digest.bytes);
        return {words[0], words[1]};
    }

    // Orders by low first and by high only where low is equal, as the fields are declared.
    auto operator<=>(const Fixed_128&) const = default;

    std::uint64_t low = 0;
    std::uint64_t high = 0;
};

} // namespace Vorl_runtimecore::Common

template <>
struct std::hash<Vorl_runtimecore::Common::Fixed_128> {
    std::size_t operator()(const Vorl_runtimecore::Common::Fixed_128& key) const {
        // The product is formed before the xor. Without the factor, every key with two equal
        // halves would hash to 0.
        return key.low ^ key.high * 0x9E3779B97F4A7C15;
    }
};

#pragma once

// The inside of JSON_parser: finding the ends of strings and numbers and converting numbers,
// sixteen characters at a time. Feature replies are mostly coordinates, and their time is spent
// here.

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <cstring>
#include <optional>

#ifdef __SSE2__
#include <emmintrin.h>
#endif

namespace Vorl_runtimecore::Common::JSON_scanning {

// As many as always fit 64 bits.
constexpr std::size_t max_plain_digits = 19;

struct Power_of_ten {
    std::uint64_t value;
    std::uint64_t reciprocal; // 2^(63 + shift) / value, rounded down; its top bit is set
    int shift;
};

inline constexpr auto powers_of_ten = [] {
    std::array<Power_of_ten, max_plain_digits + 1> powers{};
    std::uint64_t value = 1;
    for (Power_of_ten& power : powers) {
        const int shift = std::bit_width(value - 1);
        power = {value, static_cast<std::uint64_t>((__uint128_t{1} << (63 + shift)) / value),
                 shift};
        value *= 10;
    }
    return powers;
}();

constexpr std::size_t block_size = 16;

#ifdef __SSE2__

inline __m128i load_block(const void* characters) {
    return _mm_loadu_si128(static_cast<const __m128i*>(characters));
}

// How many characters at the start of `block` are digits.
inline unsigned count_digits(const char* block) {
    // Moved so that the digits are the ten lowest signed bytes.
    const __m128i moved = _mm_add_epi8(load_block(block), _mm_set1_epi8(128 - '0'));
    const unsigned digits = _mm_movemask_epi8(_mm_cmplt_epi8(moved, _mm_set1_epi8(-128 + 10)));
    return std::countr_one(digits);
}

// How many characters at the start of `block` are neither a quote nor a backslash.
inline unsigned count_plain_characters(const char* block) {
    const __m128i characters = load_block(block);
    const unsigned ends =
        _mm_movemask_epi8(_mm_or_si128(_mm_cmpeq_epi8(characters, _mm_set1_epi8('"')),
                                       _mm_cmpeq_epi8(characters, _mm_set1_epi8('\\'))));
    return std::countr_zero(ends | 1u << block_size);
}

// The value of the last `count` characters of `block`, which are digits. Neighbours are joined into
// pairs, the pairs into fours, those into eights.
inline std::uint64_t value_of_last_digits(const char* block, unsigned count) {
    static constexpr auto masks = [] {
        std::array<char, 2 * block_size> bytes{};
        std::fill(bytes.begin() + block_size, bytes.end(), 0x0F);
        return bytes;
    }();
    __m128i groups = _mm_and_si128(load_block(block), load_block(masks.data() + count));
    groups = _mm_srli_epi16(_mm_mullo_epi16(groups, _mm_set1_epi16(10 << 8 | 1)), 8);
    groups = _mm_madd_epi16(groups, _mm_set1_epi32(1 << 16 | 100));
    groups = _mm_madd_epi16(_mm_packs_epi32(groups, groups), _mm_set1_epi32(1 << 16 | 10'000));
    std::uint64_t eights;
    std::memcpy(&eights, &groups, sizeof eights);
    return (eights & 0xFFFFFFFF) * 100'000'000 + (eights >> 32);
}

#endif

// The double nearest to digits / 10^decimals, unless that is too close to a tie to tell from 64
// bits: one case in 500. After Lemire, "Number parsing at a gigabyte per second", 2021.
inline std::optional<double> nearest_double(std::uint64_t digits, std::size_t decimals) {
    if (digits == 0)
        return 0.0;
    const Power_of_ten& power = powers_of_ten[decimals];
    const int leading_zeros = std::countl_zero(digits);
    auto quotient =
        static_cast<std::uint64_t>(__uint128_t{digits << leading_zeros} * power.reciprocal >> 64);
    const int top_zero = static_cast<int>(~quotient >> 63);
    quotient <<= top_zero;

    // The exact quotient is less than 4 above this one, whose low 11 bits are rounded away.
    constexpr std::uint64_t tie = 0x400;
    if (tie - (quotient & 0x7FF) < 4)
        return std::nullopt;
    const std::uint64_t significand = ((quotient >> 10) + 1) >> 1;

    // One less than the biased exponent: adding the significand's leading bit makes that up.
    const std::uint64_t exponent = 1023 + 63 - leading_zeros - top_zero - power.shift;
    return std::bit_cast<double>((exponent << 52) + significand);
}

} // namespace Vorl_runtimecore::Common::JSON_scanning

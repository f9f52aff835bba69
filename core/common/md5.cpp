/*
 * Computes MD5 over input that arrives in pieces, mixing each 64-byte block into a state of four
 * words. append_chunk_ first completes a buffered block, then takes whole blocks straight from the
 * caller's memory and keeps the rest. finalize sends padding and length down the same path, copies
 * the state out and starts afresh. byte_count_ is both the message length and, modulo 64, the fill
 * of the buffer.
 */
#include "core/common/md5.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace Vorl_runtimecore::Common {

namespace {

static_assert(std::endian::native == std::endian::little, "words are copied to and from bytes");

// The integer part of 2^32 |sin(i + 1)|; RFC 1321, section 3.4.
constexpr std::uint32_t md5_constants[64] = {
    0xd76aa478, 0xe8c7b756, 0x242070db, 0xc1bdceee, 0xf57c0faf, 0x4787c62a, 0xa8304613, 0xfd469501,
    0x698098d8, 0x8b44f7af, 0xffff5bb1, 0x895cd7be, 0x6b901122, 0xfd987193, 0xa679438e, 0x49b40821,
    0xf61e2562, 0xc040b340, 0x265e5a51, 0xe9b6c7aa, 0xd62f105d, 0x02441453, 0xd8a1e681, 0xe7d3fbc8,
    0x21e1cde6, 0xc33707d6, 0xf4d50d87, 0x455a14ed, 0xa9e3e905, 0xfcefa3f8, 0x676f02d9, 0x8d2a4c8a,
    0xfffa3942, 0x8771f681, 0x6d9d6122, 0xfde5380c, 0xa4beea44, 0x4bdecfa9, 0xf6bb4b60, 0xbebfbc70,
    0x289b7ec6, 0xeaa127fa, 0xd4ef3085, 0x04881d05, 0xd9d4d039, 0xe6db99e5, 0x1fa27cf8, 0xc4ac5665,
    0xf4292244, 0x432aff97, 0xab9423a7, 0xfc93a039, 0x655b59c3, 0x8f0ccc92, 0xffeff47d, 0x85845dd1,
    0x6fa87e4f, 0xfe2ce6e0, 0xa3014314, 0x4e0811a1, 0xf7537e82, 0xbd3af235, 0x2ad7d2bb, 0xeb86d391};

// One row for each round; its four amounts repeat every four steps.
constexpr int md5_rotations[4][4] = {
    {7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};

// What a round's function gives for one step.
struct Md5_step {
    std::uint32_t value;
    int word; // index into the block
};

Md5_step func_f(int i, std::uint32_t b, std::uint32_t c, std::uint32_t d) {
    return {(b & c) | (d & ~b), i};
}

// The two terms share no bit. As a sum, the one without b need not wait for the previous step.
Md5_step func_g(int i, std::uint32_t b, std::uint32_t c, std::uint32_t d) {
    // i runs on from 16 instead of starting at 0, which makes no difference modulo 16: step 16
    // reads word 1, step 17 word 6.
    return {(c & ~d) + (b & d), (5 * i + 1) % 16};
}

Md5_step func_h(int i, std::uint32_t b, std::uint32_t c, std::uint32_t d) {
    // b is the result of the previous step; c ^ d can be computed without waiting for it.
    return {b ^ (c ^ d), (3 * i + 5) % 16};
}

Md5_step func_i(int i, std::uint32_t b, std::uint32_t c, std::uint32_t d) {
    return {c ^ (b | ~d), 7 * i % 16};
}

template <int Round, auto Function>
void run_md5_round(std::array<std::uint32_t, 4>& state, const std::uint8_t* block) {
    auto [a, b, c, d] = state;
#pragma GCC unroll 16
    for (int i = 16 * Round; i < 16 * Round + 16; ++i) {
        const Md5_step step = Function(i, b, c, d);
        std::uint32_t word;
        // The block may lie anywhere in the caller's memory, so it need not be aligned for a
        // 32-bit read.
        std::memcpy(&word, block + 4 * step.word, 4);
        const std::uint32_t sum = a + md5_constants[i] + word + step.value;
        // The words change roles instead of places, from the last to the first so that none is
        // overwritten too early. After 16 steps each is back in its own role.
        a = d;
        d = c;
        c = b;
        b += std::rotl(sum, md5_rotations[Round][i % 4]);
    }
    state = {a, b, c, d};
}

} // namespace

std::string MD5::Digest::to_string() const {
    constexpr char digits[] = "0123456789abcdef";
    std::string text;
    text.reserve(2 * bytes.size());
    for (const std::uint8_t byte : bytes) {
        text += digits[byte >> 4];
        text += digits[byte & 0xF];
    }
    return text;
}

void MD5::init_() {
    state_ = {0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476};
    // With a count of 0 the buffer is taken as empty, so its old bytes need no clearing.
    byte_count_ = 0;
}

void MD5::process_chunk_(const std::uint8_t* block) {
    // The rounds work on a copy, because the state from before the block is added to their result.
    auto mixed = state_;
    run_md5_round<0, func_f>(mixed, block);
    run_md5_round<1, func_g>(mixed, block);
    run_md5_round<2, func_h>(mixed, block);
    run_md5_round<3, func_i>(mixed, block);
    for (std::size_t i = 0; i < state_.size(); ++i)
        state_[i] += mixed[i];
}

void MD5::append_chunk_(const void* bytes, std::size_t count) {
    const auto* in = static_cast<const std::uint8_t*>(bytes);
    // Must be read before the count grows. With 60 bytes buffered and 10 coming, 4 complete the
    // block and 6 are left for the buffer.
    const std::size_t buffered = byte_count_ % block_size;
    byte_count_ += count;

    if (buffered > 0) {
        const std::size_t head = std::min(count, block_size - buffered);
        std::copy_n(in, head, buffer_.data() + buffered);
        if (buffered + head < block_size)
            return;
        process_chunk_(buffer_.data());
        in += head;
        count -= head;
    }
    for (; count >= block_size; count -= block_size, in += block_size)
        process_chunk_(in);
    std::copy_n(in, count, buffer_.data());
}

MD5::Digest MD5::finalize() {
    static constexpr std::uint8_t padding[block_size] = {0x80};
    // Taken before the padding is appended, since that raises byte_count_ too.
    const std::uint64_t bit_count = 8 * byte_count_;
    // Leaves exactly 8 bytes of the last block for the length, and gives 1 to 64 bytes, so the
    // 0x80 has room. A message of 3 bytes gets 53, one of 56 gets 64 and runs into a second block.
    append_chunk_(padding, block_size - (byte_count_ + sizeof bit_count) % block_size);
    append_chunk_(&bit_count, sizeof bit_count);

    const Digest digest{std::bit_cast<decltype(Digest::bytes)>(state_)};
    init_();
    return digest;
}

} // namespace Vorl_runtimecore::Common

/*
 * Feeds messages to one MD5 object in pieces of several sizes and compares the digests, which must
 * not depend on where a message was cut.
 */
#include "core/common/md5.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Common {
namespace {

TEST(MD5, digests_known_messages_in_chunks_of_any_size) {
    const std::pair<std::string, std::string_view> cases[] = {
        // RFC 1321, A.5
        {"", "d41d8cd98f00b204e9800998ecf8427e"},
        {"abc", "900150983cd24fb0d6963f7d28e17f72"},
        {"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789",
         "d174ab98d277d9f5a5611c2c9f419d9f"},
        {"12345678901234567890123456789012345678901234567890123456789012345678901234567890",
         "57edf4a22be3c955ac49da2e2107b67a"},
        // md5sum, around the lengths at which the padding needs another block
        {std::string(55, 'x'), "04364420e25c512fd958a70738aa8f72"},
        {std::string(56, 'x'), "668a72d5ba17f08e62dabcafad6db14b"},
        {std::string(64, 'x'), "c1bb4f81d892b2d57947682aeb252456"},
        {std::string(1000, 'x'), "398533d48111e9f664b1f64cb10c4b63"}};
    // The object is never replaced, so finalize must leave it ready for the next message.
    MD5 md5;
    for (const auto& [message, digest] : cases) {
        // MD5 works on blocks of 64 bytes, so the pieces fall short of a block, match it or run
        // past it: 1000 bytes by 150 end with a piece of 100.
        for (const std::size_t chunk : {1, 7, 63, 64, 150, 1000}) {
            for (std::size_t at = 0; at < message.size(); at += chunk)
                md5.append_chunk_(&message[at], std::min(chunk, message.size() - at));
            EXPECT_EQ(md5.finalize().to_string(), digest) << message.size() << " by " << chunk;
        }
    }
}

} // namespace
} // namespace Vorl_runtimecore::Common

/*
 * Checks Bit_set against a plain std::vector<bool> by putting both through the same random edits
 * and comparing them after each one. A second test builds sets from given words and shows which
 * inputs are refused.
 */
#include "core/common/exception.h"
#include "core/tile_storage/bit_set.h"

#include <gmock/gmock.h>

#include <random>

namespace Vorl_runtimecore::Tile_storage {

TEST(Bit_set, behaves_like_a_vector_of_bits) {
    // The fixed seed makes a failure repeatable.
    std::mt19937 random(1);
    const auto below = [&](int limit) { return static_cast<int>(random() % limit); };
    for (int round = 0; round < 400; ++round) {
        Bit_set set(below(100));
        std::vector<bool> model(set.get_size());
        for (int edit = 0; edit < 12; ++edit) {
            const int size = set.get_size();
            const bool whole = below(3) == 0;
            // Ends run from -2 to size + 1, so ranges may stick out at either side or be empty
            // because first exceeds last. set_range and clear_range have to clip them.
            const int first = whole ? -1 : below(size + 4) - 2;
            const int last = whole ? size : below(size + 4) - 2;
            const bool value = below(2);
            Bit_set other(size);
            other.set_range(first, last);
            const auto combine = [&](auto operation) {
                for (int i = 0; i < size; ++i)
                    model[i] = operation(model[i], i >= first && i <= last);
            };
            switch (below(7)) {
            case 0:
                set.clear_range(first, last);
                combine([](bool a, bool b) { return a && !b; });
                break;
            case 1:
                set.and_(other);
                combine(std::logical_and<bool>{});
                break;
            case 2:
                set.or_(other);
                combine(std::logical_or<bool>{});
                break;
            case 3:
                set.xor_(other);
                combine(std::not_equal_to<bool>{});
                break;
            case 4:
                set.not_();
                model.flip();
                break;
            case 5:
                model.resize(below(100));
                // Bits gained by growing must be clear, as they are in the model, even where an
                // earlier shrink dropped set ones.
                set.set_size(static_cast<int>(model.size()));
                break;
            default:
                model.resize(size + below(40), value);
                set.extend(static_cast<int>(model.size()) - size, value);
            }

            // rebuilt gains its bits one by one, so at step i it holds those up to i. This makes
            // count(i) inclusive, while get_prev_set and get_next_set exclude the position they
            // are given.
            Bit_set rebuilt(static_cast<int>(model.size()));
            int before = -1;
            for (int i = 0; i < std::ssize(model); ++i) {
                ASSERT_EQ(set.is_set(i), model[i]);
                ASSERT_EQ(set.get_prev_set(i), before);
                if (model[i]) {
                    ASSERT_EQ(set.get_next_set(before), i);
                    rebuilt.set(before = i);
                }
                ASSERT_EQ(set.count(i), rebuilt.count());
            }
            ASSERT_EQ(set.get_next_set(before), -1);
            ASSERT_TRUE(set.equals(rebuilt));
        }
    }
}

TEST(Bit_set, does_not_trust_what_a_file_says) {
    const std::uint32_t words[] = {0b101, 0xFFFFFFFF};
    // Two bits of the first word and bits 32 to 34 of the second make 5. The third argument, 35,
    // does not override the words.
    EXPECT_EQ(Bit_set(words, 35, 35).count(), 5);
    EXPECT_TRUE(Bit_set({}, 35, 35).is_set(34));
    // 65 bits need three words and there are two.
    EXPECT_THROW(Bit_set(words, 65, 0), Common::Invalid_argument_exception);
    // Without words, 35 of 35 means a full set, but 7 of 35 does not say which.
    EXPECT_THROW(Bit_set({}, 35, 7), Common::Invalid_argument_exception);
}

} // namespace Vorl_runtimecore::Tile_storage

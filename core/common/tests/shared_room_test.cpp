/*
 * Takes parts of a room of ten and checks what is left as they are replaced, dropped or moved.
 */
#include "core/common/shared_room.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Common {
namespace {

TEST(Shared_room, gives_no_more_than_it_has_and_takes_it_back) {
    Shared_room room(10);
    Shared_room::Part six = room.take(6);
    EXPECT_TRUE(six);
    EXPECT_FALSE(room.take(5));
    // The new part is taken before the old one goes back: 6 and 4 just fit, then 4 stay in use.
    six = room.take(4);
    EXPECT_TRUE(room.take(6));
    EXPECT_FALSE(room.take(5, 2));
    EXPECT_FALSE(room.take(7));
    // The moved part still holds its 4, leaving 6.
    const Shared_room::Part moved = std::move(six);
    EXPECT_FALSE(room.take(7));
}

} // namespace
} // namespace Vorl_runtimecore::Common

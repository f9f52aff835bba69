/*
 * Sends a text of 100000 characters through both formatted debug calls and checks that neither
 * standard output nor standard error receives any of it.
 */
#include "core/common/debug.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Common {
namespace {

TEST(Debug, survives_a_long_text_and_prints_nothing) {
    const std::string text(100000, 'x');
    testing::internal::CaptureStdout();
    testing::internal::CaptureStderr();
    Debug::write("%s", text.c_str());
    Debug::write_line("%d %s", 1, text.c_str());
    EXPECT_EQ(testing::internal::GetCapturedStdout() + testing::internal::GetCapturedStderr(), "");
}

} // namespace
} // namespace Vorl_runtimecore::Common

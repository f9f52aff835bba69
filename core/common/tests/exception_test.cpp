/*
 * Checks that an exception keeps its label, code, message and source apart when caught as the base
 * class, and what copying and moving leave behind.
 */
#include "core/common/exception.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Common {
namespace {

TEST(Exception, KeepsLabelCodeAndMessageApartWhenCaughtAsTheBase) {
    try {
        throw Invalid_call_exception("open", ": twice", Library::geometry);
    } catch (const Exception& error) {
        EXPECT_STREQ(error.what(), "Can not call this method in this context");
        EXPECT_EQ(error.code(), 16);
        EXPECT_EQ(error.message(), "open: twice");
        EXPECT_EQ(error.source(), Library::geometry);
    }
}

TEST(Exception, CodeTravelsWithCopiesAndMoves) {
    Null_ptr_exception original("layer", Library::map_renderer);
    Exception sliced;
    sliced = original;
    EXPECT_EQ(sliced.code(), 1);
    // Assigning to a base object carries the code over, but the label follows the object's own
    // type.
    EXPECT_STREQ(sliced.what(), "Exception");

    const Null_ptr_exception moved(std::move(original));
    EXPECT_EQ(moved.code(), 1);
    EXPECT_EQ(moved.message(), "layer");
    // A move resets the source object to code 0 and the common library.
    EXPECT_EQ(original.code(), 0);
    EXPECT_EQ(original.source(), Library::common);
}

} // namespace
} // namespace Vorl_runtimecore::Common

/*
 * Lays out small compound files by hand and checks how they are listed, read and refused. Both
 * tests build on compound_file, whose head is split in two and whose items lie in scattered
 * pieces. The first writes the default layout to a temporary folder and opens it through
 * Stream_factory; the second gives altered layouts in memory straight to Compound_file_storage.
 */
#include "core/geocoding/storage/compound_file_storage.h"

#include "core/geocoding/base/geocode_exception.h"
#include "core/geocoding/storage/tests/hand_laid.h"
#include "testing/temporary_folder.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Geocoding {

namespace {

// The defaults make a readable file, and each damaged case changes a single field.
struct Compound_layout {
    std::uint32_t segment_size = 4;
    std::uint32_t item_count = 5;
    std::uint32_t second_link = 0;
    std::uint32_t first_length = 4;
    std::int64_t head_link = 4200;
    std::size_t file_size = 5100;
};

// The long hidden name pushes the end of the head into a second block. The last item has no data,
// which matters only to who opens it.
Bits compound_file(const Compound_layout& layout) {
    Bits head;
    head.words({0, layout.segment_size, layout.item_count, 6});
    head.put(0, 64).words({0, 0}).text("." + std::string(4050, 'h')).put(0, 8).words({0});
    head.put(0, 64).words({0, 0}).text("a").put(0, 8).words({0});
    head.put(10, 64).words({2, 0}).text("a").put(0, 8).words({0});
    head.put(11, 64).words({3, 0}).text("dir").put(0, 8).words({1});
    head.put(-1, 64).words({~0u, 0}).text(".gone").put(0, 8).words({0});
    head.words({0});
    // Four numbers describe a piece, with the next piece first and ~0u as the end. Item "a" starts
    // at piece 2 and goes on to 1 and 0, so it reads 4 bytes at 5006, 4 at 5002 and 2 at 5000.
    head.words({~0u, 5000, 0, 2, layout.second_link, 5002, 0, 4, 1, 5006, 0, layout.first_length});
    head.words({4, 5010, 0, 4, 5, 5014, 0, 4, ~0u, 5018, 0, 3});

    Bits file;
    file.text(head.bytes.substr(0, 4096)).put(layout.head_link, 64);
    file.at(4200).text(head.bytes.substr(4096));
    // The pieces of "a" are stored back to front. Behind them, the 11 bytes of "dir" name one
    // entry, ".b", that refers to item 2, the same data as "a".
    file.at(5000).text("8945670123").words({1}).text(".b").put(0, 8).words({2});
    // Pads the file with zeros, or cuts it off when the layout asks for a shorter one.
    return file.at(layout.file_size);
}

std::string whole_item(Input_stream& item) {
    std::string bytes(100, '\0');
    bytes.resize(item.read(bytes.data(), 100));
    return bytes;
}

std::string listing(Stream_factory& storage) {
    std::string list, name;
    bool is_storage = false;
    std::int64_t size = 0;
    for (bool more = storage.get_first(&is_storage, &size, &name); more;
         more = storage.get_next(&is_storage, &size, &name))
        list += name + (is_storage ? "/" : ":") + std::to_string(size) + " ";
    return list;
}

} // namespace

TEST(Compound_file, lists_and_reads_scattered_items) {
    const Testing::Temporary_folder folder;
    const auto storage =
        Stream_factory::open_stream_factory(folder.write("a.lox", compound_file({}).bytes));
    // Names with a leading dot are left out here, though they can be opened and ".b" is listed
    // inside "dir". Two items are called "a", and opening that name gives the one with 10 bytes.
    EXPECT_EQ(listing(*storage), "a:0 a:10 dir/11 ");
    EXPECT_EQ(storage->open_file("A"), nullptr);
    EXPECT_EQ(storage->open_storage("a"), nullptr);
    EXPECT_TRUE(storage->open_file("." + std::string(4050, 'h'))->is_eof());
    EXPECT_THROW(storage->open_file(".gone"), Unsupported_file_format_exception);

    const auto item = storage->open_file("a");
    EXPECT_EQ(whole_item(*item), "0123456789");
    item->set_position(3);
    // A position beyond the 10 bytes is ignored, so reading goes on from 3.
    item->set_position(11);
    EXPECT_EQ(whole_item(*item), "3456789");

    const auto directory = storage->open_storage("dir");
    EXPECT_EQ(listing(*directory), ".b:10 ");
    EXPECT_EQ(whole_item(*directory->open_file(".b")), "0123456789");

    // Closing the storage also ends the items opened from it: moving still works, but reading
    // throws.
    storage->close();
    item->set_position(0);
    EXPECT_THROW(whole_item(*item), Common::Invalid_call_exception);
}

TEST(Compound_file, refuses_damage) {
    // A second link of 2 makes a ring, and 6 is past the last piece. A first length of 5 or 3
    // makes the pieces add up to 11 or 9 bytes instead of 10. A size of 5008 cuts through the
    // piece at 5006.
    const Compound_layout damaged[] = {
        {.segment_size = 0}, {.item_count = 0x7FFFFFFF}, {.second_link = 2}, {.second_link = 6},
        {.first_length = 5}, {.first_length = 3},        {.head_link = 0},   {.head_link = -1},
        {.file_size = 5008}, {.file_size = 20}};
    for (const Compound_layout& layout : damaged) {
        const Bits file = compound_file(layout);
        const auto storage = std::make_shared<Compound_file_storage>();
        // Some damage shows up only when the item is opened, so both steps stand in one expression
        // and either may throw.
        EXPECT_THROW((storage->initialize(file.file()), storage->open_file("a")),
                     Unsupported_file_format_exception)
            << &layout - damaged;
    }
}

} // namespace Vorl_runtimecore::Geocoding

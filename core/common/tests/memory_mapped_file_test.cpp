/*
 * Checks read-only file mappings on real temporary files: which ranges can be opened, who owns the
 * mapping after a move, and what happens when the file shrinks under it. Some tests keep the
 * pointer that open returned and read through it later, so they also show how long it stays valid.
 */
#include "core/common/memory_mapped_file.h"

#include "core/common/exception.h"
#include "testing/temporary_folder.h"

#include <gtest/gtest.h>

#include <csignal>
#include <fcntl.h>
#include <sys/mman.h>

namespace Vorl_runtimecore::Common {
namespace {

std::string mapped_text(const std::uint8_t* bytes, std::size_t count) {
    return {bytes, bytes + count};
}

TEST(Memory_mapped_file, maps_from_any_offset_and_can_be_moved_and_reopened) {
    Testing::Temporary_folder folder;
    std::string content;
    for (int i = 0; content.size() < 20000; ++i)
        content += std::to_string(i);
    const std::string path = folder.write("index", content);

    Memory_mapped_file file;
    const std::uint8_t* bytes = nullptr;
    {
        Memory_mapped_file first;
        bytes = first.open(path, 8190, 10); // across two pages
        // The move must take the mapping along, since first is destroyed at the end of this block
        // while bytes is still in use.
        file = std::move(first);
    }
    // Opening an open file is refused without touching the present mapping, which is read next.
    EXPECT_THROW(file.open(path, 0, 0), Exists_exception);
    EXPECT_EQ(mapped_text(bytes, 10), content.substr(8190, 10));
    EXPECT_EQ(file.close(), 0);
    EXPECT_EQ(file.close(), 0);
    // A length of 0 maps everything from the offset to the end of the file.
    EXPECT_EQ(mapped_text(file.open(path, 5000, 0), content.size() - 5000), content.substr(5000));
}

TEST(Memory_mapped_file, refuses_what_the_file_does_not_hold_and_keeps_nothing_open) {
    Testing::Temporary_folder folder;
    const std::string path = folder.write("index", "0123456789");
    const auto open_descriptors = [] {
        // The listing holds a descriptor of its own, but it does so in both counts.
        return std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {});
    };
    const auto descriptors_before = open_descriptors();

    // The file has ten bytes. In the row with the largest length, 2 plus that length wraps round
    // to 1, so comparing the plain sum with the size would accept it.
    const std::tuple<std::string, std::uint64_t, std::uint64_t> cases[] = {
        {path, 0, 11},
        {path, 5, 6},
        {path, 11, 0},
        {path, 8192, 1},
        {path, 2, ~std::uint64_t{0}},
        {folder.write("empty", ""), 0, 0},
        {folder.file("missing"), 0, 0},
        {folder.path(), 0, 0}};
    Memory_mapped_file file;
    for (const auto& [name, offset, length] : cases)
        EXPECT_THROW(file.open(name, offset, length), File_exception) << name << ' ' << offset;

    EXPECT_EQ(open_descriptors(), descriptors_before);
    EXPECT_EQ(mapped_text(file.open(path, 5, 5), 5), "56789");
}

TEST(Memory_mapped_file, bytes_that_the_file_loses_read_as_zeros) {
    Testing::Temporary_folder folder;
    const std::string path = folder.write("index", std::string(20000, 'x'));
    const std::string other = folder.write("other", std::string(20000, 'y'));
    Memory_mapped_file file, neighbour;
    const std::uint8_t* bytes = file.open(path, 0, 0);
    const std::uint8_t* others = neighbour.open(other, 0, 0);
    // The mapping outlives the cut, but touching a page behind the new end raises SIGBUS. The loss
    // is therefore noticed at the first read, not here.
    std::filesystem::resize_file(path, 0);
    EXPECT_FALSE(file.has_lost_bytes());
    EXPECT_EQ(mapped_text(bytes + 9000, 3), std::string(3, '\0'));
    EXPECT_TRUE(file.has_lost_bytes());
    EXPECT_EQ(mapped_text(others, 1), "y");
    EXPECT_FALSE(neighbour.has_lost_bytes());

    file.close();
    // The mark belongs to one mapping, so opening anew clears it.
    file.open(other, 0, 0);
    EXPECT_FALSE(file.has_lost_bytes());
}

TEST(Memory_mapped_file, leaves_other_bus_errors_to_their_end) {
    Testing::Temporary_folder folder;
    const std::string path = folder.write("index", std::string(20000, 'x'));
    Memory_mapped_file file;
    file.open(path, 0, 0);
    const auto is_failure = [](int status) { return status != 0; }; // a sanitizer exits by itself
    EXPECT_EXIT(::raise(SIGBUS), is_failure, "");
    // This map is made behind the class's back. If its fault were answered with zeros too, the
    // comparison would be false and the child would exit with 0, which is_failure rejects.
    EXPECT_EXIT(
        {
            const int descriptor = ::open(path.c_str(), O_RDONLY);
            auto* const map = static_cast<const volatile char*>(
                ::mmap(nullptr, 20000, PROT_READ, MAP_SHARED, descriptor, 0));
            std::filesystem::resize_file(path, 0);
            std::exit(map[9000] == 'x');
        },
        is_failure, "");
}

} // namespace
} // namespace Vorl_runtimecore::Common

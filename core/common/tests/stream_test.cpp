#include "core/common/stream.h"

#include "testing/temporary_folder.h"

#include <gtest/gtest.h>

#include <limits>
#include <random>

namespace Vorl_runtimecore::Common {
namespace {

constexpr std::int64_t largest_offset = std::numeric_limits<std::int64_t>::max();

std::string take(Stream& stream, int count) {
    std::string bytes(count, '?');
    bytes.resize(stream.read_data(bytes.data(), count));
    return bytes;
}

bool put(Stream& stream, std::string_view bytes) {
    return stream.write_data(bytes.data(), static_cast<int>(bytes.size()));
}

std::string whole(Stream& stream) {
    stream.seek(0, Stream::seek_begin);
    return take(stream, static_cast<int>(stream.length()) + 1);
}

template <class Integer>
void expect_compressed(Integer value, std::string_view bytes) {
    SCOPED_TRACE(value);
    Memory_stream written(0, 4);
    ASSERT_TRUE(written.write_compressed(value));
    EXPECT_EQ(whole(written), bytes);

    Integer read = 1;
    Memory_stream complete(bytes.data(), bytes.size());
    EXPECT_TRUE(complete.read_compressed(read));
    EXPECT_EQ(read, value);

    Memory_stream cut(bytes.data(), bytes.size() - 1);
    EXPECT_FALSE(cut.read_compressed(read));
    Memory_stream too_small(static_cast<int>(bytes.size()) - 1, 0);
    EXPECT_FALSE(too_small.write_compressed(value));
}

TEST(Compressed_integer, unsigned_form) {
    // 624485 is the usual worked example of LEB128.
    const std::pair<std::uint32_t, std::string_view> cases[] = {
        {0, {"\0", 1}},           {127, "\x7F"},
        {128, "\x80\x01"},        {300, "\xAC\x02"},
        {624485, "\xE5\x8E\x26"}, {0xFFFFFFFF, "\xFF\xFF\xFF\xFF\x0F"}};
    for (const auto& [value, bytes] : cases)
        expect_compressed(value, bytes);
}

TEST(Compressed_integer, signed_form) {
    const std::pair<std::int32_t, std::string_view> cases[] = {
        {0, {"\0", 1}},
        {63, "\x3F"},
        {64, "\x80\x01"},
        {100, "\xA4\x01"},
        {-1, "\x41"},
        {-64, "\xC0\x01"},
        {-100, "\xE4\x01"},
        {-8191, "\xFF\x7F"},
        {8192, "\x80\x80\x01"},
        {2147483647, "\xBF\xFF\xFF\xFF\x0F"},
        {-2147483647 - 1, "\xC0\x80\x80\x80\x10"}};
    for (const auto& [value, bytes] : cases) {
        expect_compressed(value, bytes);
        EXPECT_EQ(Stream::get_compressed_size(value), std::ssize(bytes)) << value;
    }
}

TEST(Stream, files_and_memory_behave_like_a_string_under_random_use) {
    Testing::Temporary_folder folder;
    File_stream file(folder.file("a"), File_stream::mode_create);
    Memory_stream memory(0, 16);
    for (Stream* stream : std::initializer_list<Stream*>{&memory, &file}) {
        std::mt19937 random(1);
        std::string model;
        std::int64_t at = 0;
        for (int step = 0; step < 3000; ++step) {
            const int count = 1 + random() % (step % 10 ? 50 : 20000);
            const std::int64_t size = std::ssize(model);
            if (const auto action = random() % 3; action == 0) {
                const std::string bytes(count, static_cast<char>(step));
                ASSERT_TRUE(put(*stream, bytes));
                model.resize(std::max(size, at + count));
                model.replace(at, count, bytes);
                at += count;
            } else if (action == 1) {
                const std::string expected = model.substr(std::min(at, size), count);
                ASSERT_EQ(take(*stream, count), expected);
                at += std::ssize(expected);
            } else {
                const std::int64_t target = step % 7 ? random() % (size + 100) : at;
                const std::int64_t offsets[] = {target, target - at, size - target};
                const auto origin = static_cast<Stream::Seek_origin>(random() % 3);
                const bool refused = offsets[origin] == -1;
                ASSERT_EQ(stream->seek(offsets[origin], origin), refused ? -1 : target);
                at = refused ? at : target;
            }
            ASSERT_EQ(stream->position(), at);
            ASSERT_EQ(stream->length(), std::ssize(model));
        }
    }
    ASSERT_TRUE(file.flush());
    EXPECT_EQ(Testing::read_file(folder.file("a")), whole(memory));
}

TEST(File_stream, stays_closed_on_a_missing_file_or_a_folder) {
    Testing::Temporary_folder folder;
    for (const std::string& path :
         {folder.file("missing"), folder.path().string(), std::string()}) {
        for (const auto mode : {File_stream::mode_read, File_stream::mode_read_write}) {
            File_stream stream(path, mode);
            EXPECT_FALSE(stream.is_open()) << path;
            EXPECT_EQ(stream.length(), -1);
            EXPECT_EQ(stream.seek(0, Stream::seek_begin), -1);
            EXPECT_EQ(take(stream, 1), "");
            EXPECT_FALSE(put(stream, "x"));
        }
        EXPECT_FALSE(File_stream::file_exists(path));
        EXPECT_FALSE(File_stream::file_delete(path));
    }
}

TEST(File_stream, modes_keep_change_or_empty_a_file) {
    Testing::Temporary_folder folder;
    const std::string path = folder.write("a", "abc");
    const std::pair<File_stream::Mode, const char*> cases[] = {
        {File_stream::mode_read, "abc"},
        {File_stream::mode_read_write, "xbc"},
        {File_stream::mode_create, "x"}};
    for (const auto& [mode, expected] : cases) {
        {
            File_stream stream(path, mode);
            EXPECT_EQ(stream.length(), mode == File_stream::mode_create ? 0 : 3);
            EXPECT_EQ(put(stream, "x"), mode != File_stream::mode_read);
        }
        EXPECT_EQ(Testing::read_file(path), expected);
    }
    EXPECT_TRUE(File_stream::file_exists(path));
    EXPECT_TRUE(File_stream::file_delete(path));
    EXPECT_FALSE(File_stream::file_exists(path));
}

TEST(File_stream, transfers_nothing_after_a_failed_seek) {
    Testing::Temporary_folder folder;
    File_stream stream(folder.write("a", "abcdef"), File_stream::mode_read_write);
    EXPECT_EQ(stream.seek(7, Stream::seek_end), -1);
    EXPECT_EQ(stream.position(), -1);
    EXPECT_EQ(take(stream, 1), "");
    EXPECT_FALSE(put(stream, "x"));
    EXPECT_EQ(stream.seek(3, Stream::seek_current), -1);
    EXPECT_EQ(stream.seek(2, Stream::seek_end), 4);
    EXPECT_EQ(take(stream, 9), "ef");
}

TEST(File_stream, flush_reports_bytes_that_a_full_disk_lost_earlier) {
    File_stream stream("/dev/full", File_stream::mode_read_write);
    ASSERT_TRUE(put(stream, "buffered"));
    EXPECT_EQ(stream.seek(0, Stream::seek_begin), -1);
    EXPECT_FALSE(stream.flush());
}

TEST(File_stream, combine_path) {
    const char* cases[][3] = {{"a/b", "c", "a/b/c"}, {"a/", "c", "a/c"},    {"a", "/c", "a/c"},
                              {"a/", "/c", "a/c"},   {"a\\", "/c", "a\\c"}, {"", "c", "c"},
                              {"a", "", "a"}};
    for (const auto& [first, second, expected] : cases)
        EXPECT_EQ(File_stream::combine_path(first, second), expected);
}

TEST(Memory_stream, grows_in_steps_up_to_a_limit) {
    Memory_stream stream(0, 5);
    ASSERT_TRUE(put(stream, "0123456789"));
    EXPECT_EQ(stream.capacity(), 16);
    EXPECT_TRUE(stream.reserve(17));
    EXPECT_EQ(stream.capacity(), 24);
    for (const std::int64_t far : {std::int64_t{1} << 32, largest_offset}) {
        EXPECT_EQ(stream.seek(far, Stream::seek_begin), far);
        EXPECT_FALSE(put(stream, "x"));
    }
    EXPECT_EQ(stream.seek(1, Stream::seek_current), -1);
    EXPECT_EQ(stream.seek(11, Stream::seek_end), 0);
    EXPECT_EQ(whole(stream), "0123456789");
}

TEST(Memory_stream, views_stay_within_the_callers_bytes) {
    char bytes[] = "abcd";
    Memory_stream read_only(static_cast<const char*>(bytes), 4);
    EXPECT_FALSE(put(read_only, "x"));

    Memory_stream view(bytes, 4);
    EXPECT_FALSE(put(view, "12345"));
    EXPECT_TRUE(put(view, "12"));
    EXPECT_EQ(view.seek(-4, Stream::seek_current), -2);
    EXPECT_FALSE(put(view, "x"));
    EXPECT_EQ(take(view, 1), "");
    EXPECT_STREQ(bytes, "12cd");

    Memory_stream unknown("abcd", -7);
    EXPECT_EQ(unknown.length(), 0);
    EXPECT_EQ(unknown.seek(0, Stream::seek_end), -1);
    EXPECT_EQ(take(unknown, 3), "abc");
}

TEST(Sub_stream, delivers_only_its_window) {
    Memory_stream inner("0123456789", 10);
    Sub_stream window(inner, 3, 4);
    EXPECT_EQ(take(window, 9), "3456");
    EXPECT_FALSE(put(window, "x"));

    const std::tuple<std::int64_t, Stream::Seek_origin, std::int64_t, const char*> cases[] = {
        {1, Stream::seek_begin, 1, "456"},   {70, Stream::seek_begin, 4, ""},
        {-2, Stream::seek_begin, -2, ""},    {1, Stream::seek_end, 3, "6"},
        {70, Stream::seek_end, 0, "3456"},   {-2, Stream::seek_end, 6, ""},
        {1, Stream::seek_current, 3, "6"},   {70, Stream::seek_current, 4, ""},
        {-1, Stream::seek_current, 1, "456"}};
    for (const auto& [offset, origin, position, rest] : cases) {
        window.seek(2, Stream::seek_begin);
        EXPECT_EQ(window.seek(offset, origin), position);
        EXPECT_EQ(inner.position(), 3 + position);
        EXPECT_EQ(take(window, 9), rest);
    }
}

TEST(Sub_stream, reads_nothing_when_its_place_is_nonsense) {
    const std::pair<std::int64_t, std::int64_t> cases[] = {
        {-1, 5}, {3, -2}, {20, 5}, {largest_offset, largest_offset}};
    for (const auto& [start, length] : cases) {
        Sub_stream window(std::make_unique<Memory_stream>("0123456789", 10), start, length);
        EXPECT_EQ(take(window, 9), "") << start;
    }
}

} // namespace
} // namespace Vorl_runtimecore::Common

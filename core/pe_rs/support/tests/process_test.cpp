/*
 * Checks logging and memory hooks, vectors, path helpers and the data home against a real process
 * and file system. Logging and hooks settle once per process, so their steps run in lambdas that
 * end the child process of a death test. The other tests run in the test process itself, and those
 * that need files build them in a temporary folder. The data home is state of the whole process,
 * so its test sets it before the first look-up.
 */
#include "core/pe_rs/support/datahome.h"
#include "core/pe_rs/support/errors.h"
#include "core/pe_rs/support/memory.h"
#include "core/pe_rs/support/paths.h"
#include "testing/temporary_folder.h"

#include <gmock/gmock.h>

namespace {

// What a process decides once is tested in a process of its own.
TEST(Engine_process, logs_as_the_environment_says) {
    // The threadsafe style starts the test program anew for the child, so nothing an earlier test
    // logged has settled the log settings already.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto report = [] {
        setenv("PELOGFILE", "-", 1);
        setenv("PELOGLEVEL", "4", 1);
        pe_err_set(nullptr, PE_ERR_WARNING, PE_ERR_TYPE_FACTORY, 201, "unheard");
        pe_err_set(nullptr, PE_ERR_ERROR, PE_ERR_TYPE_FACTORY, 202, "f");
        std::exit(0);
    };
    // The pattern is anchored at both ends, so a line from the warning sent first would make it
    // fail.
    EXPECT_EXIT(report(), testing::ExitedWithCode(0), "^f: \\[error\\] Invalid factory code\n$");
}

TEST(Engine_process, takes_memory_hooks_only_before_the_first_allocation) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto allocate_twice = [] {
        static char first, second;
        for (char* block : {&first, &second}) {
            // The hooks hand back their user pointer, so the address of a block tells which set of
            // hooks served it. The second round installs hooks for `second`, yet must still get
            // `first`.
            pe_memsetfunc(
                block, [](void* user, std::size_t) { return user; },
                [](void* user, void*, std::size_t) { return user; }, [](void*, void*) {});
            if (pe_memalloc(1) != &first)
                std::exit(1);
        }
        std::exit(0);
    };
    EXPECT_EXIT(allocate_twice(), testing::ExitedWithCode(0), "");
}

TEST(Engine_vector, keeps_order_and_a_fixed_capacity) {
    const auto by_tens = [](const void* a, const void* b) {
        return *static_cast<const int*>(a) / 10 - *static_cast<const int*>(b) / 10;
    };
    // Starts without storage and grows by 2. Since only tens are compared, 31 replaces 30 and 20
    // goes in before it, which gives 10, 20, 31, 50.
    pe_vector_t* vector = pe_vector_create(sizeof(int), 0, 2);
    for (int value : {30, 10, 50, 31, 20})
        ASSERT_EQ(pe_vector_insert(vector, &value, &value, by_tens), 0);
    // A pointer to the last byte of element 1 still names that element, so 20 goes.
    EXPECT_EQ(pe_vector_del_ptr(vector, static_cast<char*>(pe_vector_get_ptr(vector, 1)) + 3), 0);
    const int missing = 40, last = 55;
    EXPECT_EQ(pe_vector_find_del(vector, &missing, 1, by_tens), -1);
    EXPECT_EQ(pe_vector_find_ptr(vector, &last, 1, by_tens), pe_vector_get_ptr(vector, 2));
    const int* values = static_cast<int*>(pe_vector_get_ptr(vector, 0));
    EXPECT_THAT(std::vector(values, values + pe_vector_length(vector)),
                testing::ElementsAre(10, 31, 50));
    pe_vector_destroy(vector);

    vector = pe_vector_create(sizeof(int), 1, 0);
    EXPECT_EQ(pe_vector_add(vector, &last), 0);
    // With a growth of 0 the second element finds no room.
    EXPECT_EQ(pe_vector_add(vector, &last), -1);
    pe_vector_destroy(vector);
}

TEST(Engine_paths, are_taken_apart_and_joined) {
    char path[64];
    EXPECT_STREQ(pe_path_dirname(path, "name"), ".");
    EXPECT_STREQ(pe_path_dirname(path, "/name"), "");
    EXPECT_STREQ(pe_path_dirname(path, "a.b/c\\d"), "a.b/c");
    // `path` is now "a.b/c", whose dot belongs to a folder and so starts no extension.
    EXPECT_EQ(pe_path_ext_get(path), nullptr);
    EXPECT_STREQ(pe_path_filecat(path, "e.PRJ"), "e.PRJ");
    pe_path_ext_set(path, ".prj");
    // An extension that is already there in other case is not added again, while a different one
    // is appended rather than substituted.
    pe_path_ext_set(path, "txt");
    EXPECT_STREQ(path, "a.b/c/e.PRJ.txt");
}

TEST(Engine_paths, save_and_load_a_text) {
    const Testing::Temporary_folder folder;
    const std::string path = folder.file("a/b/text");
    // The folders a/b do not exist yet, and a last argument of 0 does not create them.
    EXPECT_EQ(pe_path_save_str(path.c_str(), "x", 0), -1);
    ASSERT_EQ(pe_path_save_str(path.c_str(), " one\n\ttwo ", 1), 0);
    char text[32];
    ASSERT_EQ(pe_path_load_str(path.c_str(), text, sizeof text), 0);
    EXPECT_STREQ(text, "one two");
    EXPECT_EQ(pe_path_make_dir((path + "/below").c_str(), 1), -1);
}

TEST(Engine_paths, walk_past_broken_links_and_loops) {
    const Testing::Temporary_folder folder;
    const std::vector<std::string> grids = {folder.write("a.GSB", ""),
                                            folder.write("sub/é.gsb", "")};
    folder.write("other.txt", "");
    for (const char* name : {"0.gsb", "m", "z.gsb"})
        std::filesystem::create_symlink("nowhere", folder.file(name));
    // Leads from sub back to the top folder, so a walk that followed it would come round again.
    std::filesystem::create_symlink("..", folder.file("sub/up"));

    pe_vector_t* list = pe_dir_list(folder.path().c_str(), "*.gsb", 1);
    std::vector<std::string> found;
    for (int i = 0; i < pe_vector_length(list); ++i)
        found.push_back(static_cast<char*>(pe_vector_get_ptr(list, i)));
    pe_vector_destroy(list);
    EXPECT_EQ(found, grids);
}

TEST(Engine_data_home, finds_grids_only_inside_itself) {
    const Testing::Temporary_folder folder;
    const std::string grid = folder.write("home/ntv2/canada/GRID.GSB", "");
    // These files exist, so the look-ups below must fail by refusal and not for want of a file.
    // From home/ntv2, "../../secret" would lead exactly here.
    const std::string outside = folder.write("secret.gsb", "");
    const std::string long_name(240, 'x');
    folder.write("home/ntv2/" + long_name + ".gsb", "");
    pe_datahome_setdir(folder.file("home").c_str());
    char path[PE_PATH_MAX];
    const auto find = [&](const std::string& dataset, int mode) {
        return pe_datahome_find(path, "ntv2", nullptr, dataset.c_str(), "gsb", mode);
    };
    EXPECT_TRUE(find("Dataset_canada/grid", PE_DATAHOME_ANY_CASE));
    EXPECT_EQ(path, grid);
    EXPECT_TRUE(find("canada\\GRID.GSB", PE_DATAHOME_EXACT));
    EXPECT_FALSE(find("Dataset_canada/grid", PE_DATAHOME_EXACT));
    for (const std::string& hostile :
         std::vector<std::string>{"../../secret", "..\\..\\secret", outside, "canada/*", long_name})
        EXPECT_FALSE(find("Dataset_" + hostile, PE_DATAHOME_ANY_CASE)) << hostile;

    // A folder name that is too long also drops the home set before.
    pe_datahome_setdir(std::string(256, 'x').c_str());
    EXPECT_STREQ(pe_datahome_getdir(), "");
}

} // namespace

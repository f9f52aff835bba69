/*
 * Exercises the databases through the public functions: text files in a temporary folder, the
 * built-in database and a sample library are opened, searched, changed, and compared with what
 * they should answer. The factory is global state, so the fixture shuts it down before and after
 * each test. Errors are checked in two ways: by the number in `err` that a call fills, and by the
 * numbers of the messages that the fixture collects. Several tests close and reopen a folder to
 * see what reached its files.
 */
#include "core/pe_rs/factory/code_ranges.h"
#include "core/pe_rs/factory/database.h"
#include "core/pe_rs/factory/factory.h"
#include "core/pe_rs/factory/objedit.h"
#include "core/pe_rs/objects/objects.h"
#include "core/pe_rs/support/strings.h"
#include "core/pe_rs/text/wkt.h"
#include "testing/temporary_folder.h"

#include <cstring>
#include <gmock/gmock.h>

namespace {

// Gives each test its own folder, error and list of messages, with a factory that starts closed.
class Databases : public testing::Test {
protected:
    // Closing the factory first drops whatever an earlier test left open, so the settings of this
    // test apply from the start.
    Databases() {
        pe_factory_uninit();
        pe_msg_setrtn(&messages, 7, 63, [](void* user, const pe_err_t* message) {
            static_cast<std::vector<int>*>(user)->push_back(message->number);
        });
    }
    // The message handler holds a pointer to `messages`, so it is removed here, while that member
    // still exists.
    ~Databases() override {
        pe_factory_uninit();
        pe_objedithome_setdir(nullptr);
        pe_msg_setrtn(nullptr, 0, 0, nullptr);
    }

    // Beside the built-in database.
    int open(const std::string& item, int mode = 0) {
        // Initialising with no list gives the usual databases, so the item opened below is added
        // to them. The result is the new database's id, or -1 with the reason in `err`.
        pe_factory_init(nullptr, 0);
        pe_database_info_t info;
        EXPECT_EQ(pe_database_name_parse(&info, item.c_str(), 0, mode), 0);
        return pe_database_open(&info, &err);
    }
    // The options go right after the path, as in "(restrict)". Tests that only read pass mode 0.
    int open_folder(const std::string& options = "", int mode = PE_DB_MODE_WRITE) {
        return open("objedit@" + folder.path().string() + options, mode);
    }

    // An empty text means that no object could be made; `err` then tells why.
    std::string name_of(int type, int code) {
        const pe_object_ptr object(pe_factory_by_type_errext(type, code, &err));
        return object ? object->name : "";
    }

    // The record starts zeroed, so `text` is empty and the definition is taken from `data`. Every
    // meridian made here lies at 1.5 degrees.
    static pe_db_record_t meridian(int code, const char* name) {
        pe_db_record_t record{};
        pe_strcpy(record.name, name);
        record.data.primem = {code, 0, 1.5};
        return record;
    }

    Testing::Temporary_folder folder;
    std::vector<int> messages;
    pe_err_t err{};
};

// The prefix of the name and the blanks around the parts are dropped, and options are read in any
// case.
TEST_F(Databases, are_named_with_location_and_options) {
    pe_database_info_t info;
    ASSERT_EQ(pe_database_name_parse(&info,
                                     "pe_db_mine @ /data/defs(Restrict, "
                                     "objtypes=gcs+pcs,rectypes=-syn,language=fr,status=dead)",
                                     0, 1),
              0);
    EXPECT_STREQ(info.name, "mine");
    EXPECT_STREQ(info.location, "/data/defs");
    EXPECT_STREQ(info.language, "fr");
    // Mode 1 was passed in and comes back as 0x41, with 0x40 added by the options. Leaving
    // synonyms out of all kinds gives 15 - 8 = 7.
    EXPECT_EQ(std::tuple(info.mode, info.object_types, info.record_kinds, info.status),
              std::tuple(0x41, 3, 7, PE_STATUS_DEAD));
}

TEST_F(Databases, open_from_a_list_once_each) {
    pe_objedithome_setdir(folder.path().c_str());
    // A dash discards what stands before it: "builtin;-" loads nothing, but "-;builtin" loads one.
    // An item that cannot be opened does not stop the others.
    const std::pair<const char*, int> cases[] = {
        {"-", 0}, {"-;builtin", 1}, {"builtin;;missing", 2}, {"builtin;-", 0}};
    for (const auto& [list, count] : cases) {
        pe_factory_init(list, 0);
        EXPECT_EQ(pe_database_num_loaded(), count) << list;
        pe_factory_uninit();
    }
    // Only the list with "missing" reports anything, and it does so once.
    EXPECT_THAT(messages, testing::ElementsAre(510));
    // Opening the same folder again gives the id that it already has.
    EXPECT_EQ(open_folder(), open_folder());
    EXPECT_EQ(open("builtin", PE_DB_MODE_WRITE), -1);
    EXPECT_EQ(err.number, 502);
}

// Covers four ways in which a user's files act on the built-in definitions: a new object, a
// replaced one, a changed code and a synonym, followed by a code that may not be used.
TEST_F(Databases, of_the_user_add_replace_renumber_and_rename) {
    // The quotes keep the comma inside the name, the backslash continues the line, and macros such
    // as PE_GCS_WGS_1984 may stand among plain codes.
    folder.write("pcs", "# ours\nPROJCS, 202002, \"Site, North\", PE_GCS_WGS_1984, \\\n  "
                        "PE_PRJ_TRANSVERSE_MERCATOR, 100001, 5, 9001,"
                        " 100002, 0, 100010, 9, PE_PAR_SCALE_FACTOR, 1, 100021, 0\n");
    folder.write("projcs_chg.txt", "202001, 3857\n");
    folder.write("pcs_syn", "Our UTM, WGS_1984_UTM_Zone_33N, FALSE\n");
    folder.write("primem_dat.txt", "8901, Moved, 0.5\n8902, Banned, 1");
    folder.write("pri_dep", "8902, do_not_use\n");
    pe_objedithome_setdir(folder.path().c_str());

    // Nothing is opened explicitly; the first request to the factory has to load the folder that
    // was set above.
    const pe_object_ptr site(pe_factory_projcs(202002));
    ASSERT_TRUE(site);
    EXPECT_STREQ(site->name, "Site, North");
    EXPECT_STREQ(site->auth_name, "CUSTOM");
    EXPECT_EQ(site->status, PE_STATUS_USER);
    // The user's 8901 is used even inside the built-in geographic system, which refers to its
    // meridian by code: 0.5 in place of Greenwich.
    EXPECT_EQ(pe_primem_longitude(pe_geogcs_primem(pe_projcs_geogcs(site.get()))), 0.5);
    // The code change leads from 202001 to 3857, so the object found is that of the new code.
    EXPECT_EQ(name_of(PE_TYPE_PROJCS, 202001), "WGS_1984_Web_Mercator_Auxiliary_Sphere");
    EXPECT_EQ(
        pe_object_code(
            pe_object_ptr(pe_factory_object_from_string_by_type(PE_TYPE_PROJCS, "our_utm")).get()),
        32633);
    // This must come before the next lookup, which is meant to fail.
    EXPECT_THAT(messages, testing::IsEmpty());
    // The folder defines 8902 as well, but its entry in the deprecation table outweighs the
    // definition.
    EXPECT_EQ(name_of(PE_TYPE_PRIMEM, 8902), "");
    EXPECT_EQ(err.number, 509);
}

TEST_F(Databases, can_hide_older_ones_or_keep_to_the_users_codes) {
    folder.write("pri", "8903, Mine, 1\n208900, Own, 2\n");
    const int restricting = open_folder("(restrict)", 0);
    EXPECT_EQ(name_of(PE_TYPE_PRIMEM, 8903), "Mine");
    // The folder has no spheroids, so `restrict` leaves that type to the built-in database.
    EXPECT_EQ(name_of(PE_TYPE_SPHEROID, 7030), "WGS_1984");
    // For meridians only the folder's two codes remain, and a built-in one such as 8901 counts as
    // not to be used.
    EXPECT_EQ(pe_factory_count(PE_TYPE_PRIMEM), 2);
    EXPECT_EQ(name_of(PE_TYPE_PRIMEM, 8901), "");
    EXPECT_STREQ(err.text, "Code marked do-not-use: 8901");
    // Disabling the restricting database brings back the older definitions without closing it.
    pe_database_enable(restricting, 0);
    EXPECT_EQ(name_of(PE_TYPE_PRIMEM, 8901), "Greenwich");
    pe_database_close(restricting);

    // With `useronly` the folder answers only for codes in the user's range: its 8903 is passed
    // over for the built-in Paris, while 208900 is taken.
    open_folder("(useronly)", 0);
    EXPECT_EQ(name_of(PE_TYPE_PRIMEM, 8903), "Paris");
    EXPECT_EQ(name_of(PE_TYPE_PRIMEM, 208900), "Own");
}

TEST_F(Databases, refuse_faulty_lines_with_their_reason) {
    // Each case has one fault. A metre (9001) cannot be the unit of a geographic system, a
    // flattening of 0.5 and a longitude of 180.5 are out of range, and "A b" and "a_B" count as
    // the same name.
    const struct {
        const char *file, *lines;
        int error;
    } cases[] = {
        {"gcs", "GEOGCS, 204000, A, 6326, 8901", 103},
        {"gcs", "9001, A, 6326, 8901, 9102", 101},
        {"gcs", "204000, A, 6326, 8901, 9001", 124},
        {"pcs", "202000, A, 4326, 43006, 100001, 1", 121},
        {"pcs", "202000, A, 4326, 43006, 9001, 100001, 1, 100001, 2", 107},
        {"pcs", "202000, A, 4326, 43006, 9001, 100040, 1", 110},
        {"pcs", "202000, A, 4326, 43499, 9001", 217},
        {"vcs", "205600, A, 5103, 9001, 100006, 0", 119},
        {"hvc", "207400, A, PE_GCS_TYPO, 5703", 219},
        {"gtf", "208000, A, 4326, 4269, 9603, 100040", 109},
        {"sph", "207000, A, 6378137, 0.5", 112},
        {"pri", "208900, A, 180.5", 114},
        {"vdt", "205100, A\n205100, B", 102},
        {"vdt", "205100, A b\n205101, a_B", 129},
        {"gcs_dep", "4326, sleeping", 134},
        {"mda", "4326, nothing, A, 0, 0, 1, 1, 0, 1, 1, 1", 104},
    };
    for (const auto& c : cases) {
        const std::string path = folder.write(c.file, c.lines);
        // Opening the folder is enough to bring out the error; no record has to be asked for.
        pe_database_close(open_folder());
        EXPECT_EQ(err.number, c.error) << c.lines;
        // The file is removed so that its fault cannot show up in the next case.
        std::filesystem::remove(path);
    }
}

// Takes a built-in record of each type and kind, writes it to a file in three styles, and compares
// what is read back.
TEST_F(Databases, read_back_what_they_wrote_in_every_style) {
    const int builtin = pe_database_id(0);
    for (const char* style : {"", "(useropts=macro|ml)", "(useropts=noname)"}) {
        // Types and kinds are single bits, so doubling steps from one to the next; the kinds are
        // 1, 2, 4 and 8.
        for (int type = 1; type <= PE_TYPE_AREAUNIT; type <<= 1) {
            for (int kind = 1; kind <= PE_DB_REC_SYNONYM; kind <<= 1) {
                pe_db_record_t written, read;
                // Combinations without a built-in record are skipped, since there is nothing to
                // write.
                if ((type & (PE_TYPE_DESCRIPTION | PE_TYPE_DEFSTRING)) ||
                    pe_database_index(builtin, type, kind, 0, &written) != 0)
                    continue;
                // Files take no codes beyond the ranges, where some combined systems are.
                for (int i = 1; type == PE_TYPE_HVCOORDSYS && kind == PE_DB_REC_OBJECT &&
                                !pe_factory_coderanges_entry(type, written.data.head.code);
                     ++i)
                    ASSERT_EQ(pe_database_index(builtin, type, kind, i, &written), 0);
                SCOPED_TRACE(testing::Message() << style << pe_type_to_name(type) << kind);
                int id = open_folder(style);
                ASSERT_EQ(pe_database_addrec(id, type, kind, &written, &err), 0) << err.text;
                pe_database_close(id);

                // Closing saves the file, and the new opening has to read it, so the record cannot
                // come from memory.
                id = open_folder(style);
                ASSERT_EQ(pe_database_index(id, type, kind, 0, &read), 0) << err.text;
                // Entries of the catalogue are read back without the name of the record's common
                // part.
                EXPECT_STREQ(read.name, type == PE_TYPE_AREAINFO ? "" : written.name);
                const auto build = [&](const pe_db_record_t& record) {
                    return pe_object_ptr(kind == PE_DB_REC_OBJECT
                                             ? pe_factory_create_obj_by_type(type, &record, nullptr)
                                             : nullptr);
                };
                // Where an object can be built, the two objects are compared. Everything else,
                // including all kinds but definitions, has to agree byte for byte in its data.
                if (build(written)) {
                    EXPECT_TRUE(pe_object_eq(build(written).get(), build(read).get()));
                } else {
                    EXPECT_EQ(std::memcmp(&written.data, &read.data, sizeof read.data), 0);
                }
                // Deleting the table also removes its file. The check that the folder is empty
                // guarantees that the next round starts with nothing.
                pe_database_delete(id, type, kind, &err);
                pe_database_close(id);
                ASSERT_TRUE(std::filesystem::is_empty(folder.path()));
            }
        }
    }
}

TEST_F(Databases, lose_neither_refused_lines_nor_changes_that_could_not_be_saved) {
    // Two of the four lines are refused: 999 is no longitude, and "kept" repeats the name "Kept".
    // The other two are loaded.
    const std::string path = folder.write(
        "pri", "208901, Far, 999\n208902, Kept, 2\n208903, Gone, 3\n208904, kept, 4\n");
    const int id = open_folder("(useropts=ml)");
    const pe_db_record_t added = meridian(8901, "Added");
    const int gone = 208903;
    // The file has no 8901, so this update adds it.
    ASSERT_EQ(pe_database_updrec(id, PE_TYPE_PRIMEM, PE_DB_REC_OBJECT, &added, &err), 0);
    ASSERT_EQ(pe_database_delrec(id, PE_TYPE_PRIMEM, PE_DB_REC_OBJECT, &gone, &err), 0);
    // The first deletion took the entry out of memory, so the second finds none.
    EXPECT_EQ(pe_database_delrec(id, PE_TYPE_PRIMEM, PE_DB_REC_OBJECT, &gone, &err), -1);

    // A folder in the place of the file makes writing fail. The changes must stay pending, so that
    // closing can save them once the way is free.
    std::filesystem::remove(path);
    std::filesystem::create_directory(path);
    EXPECT_EQ(pe_database_flush(id, 0, 0, &err), -1);
    std::filesystem::remove(path);
    pe_database_close(id);
    // The entries come in the order of their codes, 8901 before 208902, in the style with one
    // value per line. The refused lines follow as they were written.
    EXPECT_EQ(Testing::read_file(path),
              "#-------------------------\n# primem data table\n#-------------------------\n\n"
              "PRIMEM, 8901, \\\n   \"Added\", \\\n   1.5\n\nPRIMEM, 208902, \\\n   \"Kept\", \\\n "
              "  2.0\n\n"
              "208901, Far, 999\n208904, kept, 4\n");
}

TEST_F(Databases, are_saved_when_the_process_ends_but_stay_for_its_other_threads) {
    const int id = open_folder();
    const pe_db_record_t added = meridian(208900, "Added");
    // The test itself neither flushes nor closes this database; saving the record is left to the
    // call for the end of the process.
    ASSERT_EQ(pe_database_addrec(id, PE_TYPE_PRIMEM, PE_DB_REC_OBJECT, &added, &err), 0);
    const int builtin = pe_database_id(0);
    pe_factory_uninit_atexit();
    // The same id shows that the databases are still open after that call.
    EXPECT_EQ(pe_database_id(0), builtin);
    open_folder("", 0);
    EXPECT_EQ(name_of(PE_TYPE_PRIMEM, 208900), "Added");
}

TEST_F(Databases, refuse_what_their_files_cannot_hold) {
    // Only meridians are enabled, which is what makes the datum below fail with 514.
    const int id = open_folder("(objtypes=pri)");
    const auto error_of_adding = [&](int database, int type, const pe_db_record_t& record) {
        EXPECT_EQ(pe_database_addrec(database, type, PE_DB_REC_OBJECT, &record, &err), -1);
        return err.number;
    };
    pe_db_record_t record = meridian(208900, "A");
    EXPECT_EQ(error_of_adding(pe_database_id(0), PE_TYPE_PRIMEM, record), 502);
    // The id after the last one opened belongs to no database.
    EXPECT_EQ(error_of_adding(id + 1, PE_TYPE_PRIMEM, record), 506);
    EXPECT_EQ(error_of_adding(id, PE_TYPE_DATUM, record), 514);
    // Written as it is, this name would end its quotes and start a second line that defines 8901,
    // so it has to be refused.
    EXPECT_EQ(error_of_adding(id, PE_TYPE_PRIMEM, meridian(208900, "A\", 0\n8901, \"B")), 503);
    // A record that gives its object as text has no values for the columns of a file. This comes
    // last because it changes the shared record.
    pe_strcpy(record.text, "PRIMEM[\"A\",1]");
    EXPECT_EQ(error_of_adding(id, PE_TYPE_PRIMEM, record), 516);
}

// The options change how often the library is called, but must not change the answers.
TEST_F(Databases, in_libraries_answer_alike_however_they_are_cached) {
    const struct {
        const char* options;
        int mode;
        std::size_t calls; // of the library, for opening and two searches of one code
    } cases[] = {{"", 0, 2},
                 {"(loaddata)", 0, 3},
                 {"(loadlazy)", 0, 1},
                 {"(loaddata)", PE_DB_MODE_WRITE, 2}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.options);
        // The calls are counted by the messages they cause, so those of the case before must be
        // gone.
        messages.clear();
        const int id = open(SAMPLE_DATABASE + std::string(c.options), c.mode);
        ASSERT_GT(id, 0) << err.text;
        EXPECT_EQ(name_of(PE_TYPE_PRIMEM, 8903), "Other_Paris");
        // The repeated search shows the caching: with `loadlazy`, one call covers the opening and
        // both searches, so at least one answer comes from memory.
        EXPECT_EQ(name_of(PE_TYPE_PRIMEM, 8903), "Other_Paris");
        EXPECT_EQ(messages.size(), c.calls);

        const pe_object_ptr harbour(pe_factory_primem(208901));
        char16_t display[PE_NAME_MAX];
        EXPECT_EQ(pe_primem_longitude(harbour.get()), -7.25);
        EXPECT_EQ(pe_object_uname(harbour.get(), display), std::u16string(u"Méridien"));
        EXPECT_EQ(name_of(PE_TYPE_PRIMEM, 8901), "Greenwich");
        pe_db_record_t record;
        // Index 2 is the third meridian, so walking through the records by position has to work
        // under each way of caching too.
        EXPECT_EQ(pe_database_index(id, PE_TYPE_PRIMEM, PE_DB_REC_OBJECT, 2, &record), 0);
        // Flushing succeeds only for a database opened for writing.
        EXPECT_EQ(pe_database_flush(id, 0, 0, &err), c.mode ? 0 : -1);
        pe_database_close(id);
    }
    // This library can be loaded but is not a database, so the failure has to name the entry point
    // that was not found.
    EXPECT_EQ(open("libm.so.6"), -1);
    EXPECT_STREQ(err.text, "Cannot find entry point: pe_database_vector");
}

} // namespace

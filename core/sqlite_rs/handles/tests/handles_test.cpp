/*
 * Runs connections, statements and savepoints against real files in temporary folders. One group
 * of tests leaves files as a crash, a full disk, another program or a file server would, by
 * copying databases and their logs while they are open, and then checks what a new connection
 * reads. Another group builds files whose views, triggers, checks or pages make endless or huge
 * work, and expects an interrupt within bounds of processor time and memory, while ordinary SQL
 * still runs. Such tests often use a thread of their own, on which they first call
 * `let_no_window_hang_on_this_thread`.
 */
#include "core/common/report.h"
#include "core/common/sqlite_exceptions.h"
#include "core/sqlite_rs/handles/connection.h"
#include "core/sqlite_rs/handles/names.h"
#include "testing/file_server.h"
#include "testing/full_disk.h"
#include "testing/temporary_folder.h"

#include <gmock/gmock.h>

#include <ctime>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <future>
#include <random>
#include <sqlite3.h>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

namespace Vorl_runtimecore::Sqlite_rs {
namespace {

using Access = Connection::Access;

TEST(Handles, nest_savepoints_and_survive_a_refused_commit) {
    Connection db(":memory:", Access::create);
    {
        Savepoint outer(db);
        db.run("CREATE TABLE kept (a)");
        {
            // It is left without `release()`, so its destructor undoes `lost` but not `kept`,
            // which belongs to the outer savepoint.
            const Savepoint inner(db);
            db.run("CREATE TABLE lost (a)");
        }
        outer.release();
    }
    EXPECT_TRUE(db.table_exists("KEPT"));
    EXPECT_FALSE(db.table_exists("lost"));

    db.execute("PRAGMA foreign_keys = ON; CREATE TABLE t (id INTEGER PRIMARY KEY, "
               "up REFERENCES t DEFERRABLE INITIALLY DEFERRED)");
    {
        Savepoint refused(db);
        // Row 1 refers to a missing row 2. The deferred key is checked only when the outermost
        // savepoint is released, which is the commit. That throws, and the destructor must still
        // end the transaction, or the check below finds it open.
        db.run("INSERT INTO t VALUES (?, ?)", 1, 2);
        EXPECT_THROW(refused.release(), Common::Sqlite_constraint_exception);
    }
    EXPECT_FALSE(db.in_transaction());
}

TEST(Handles, notice_each_change_of_the_tables) {
    const Testing::Temporary_folder folder;
    Connection db(folder.file("a.db"), Access::create);
    db.execute("BEGIN; CREATE TABLE lost (a)");
    EXPECT_TRUE(db.table_exists("lost"));
    // The rollback takes back the schema's number, and creating `kept` raises it to what it was
    // with `lost`. Whoever remembers the tables by that number alone would still find `lost`.
    db.execute("ROLLBACK; CREATE TABLE kept (a)"); // which gives the schema the same number
    EXPECT_TRUE(db.table_exists("kept"));
    EXPECT_FALSE(db.table_exists("lost"));
    // This change comes through another connection, so `db` can learn of it only from the file.
    Connection(folder.file("a.db"), Access::read_write).execute("ALTER TABLE kept RENAME TO other");
    EXPECT_FALSE(db.table_exists("kept"));
    EXPECT_TRUE(db.table_exists("other"));
}

// What a file's own view says stays as its makers mean it.
TEST(Handles, take_no_name_for_a_text) {
    const Testing::Temporary_folder folder;
    const std::string file = folder.file("a.db");
    Connection db(file, Access::create);
    db.execute(R"(CREATE TABLE t ("name" TEXT, "a ""`b" TEXT); INSERT INTO "t" VALUES ('"', 'b');
                  CREATE VIEW marked AS SELECT name, "new" AS state FROM t)");
    // The comments at both ends hold a lone double quote, and the text '"' is one too. None of
    // them may be paired with the quotes around a name. The second column's name is a "`b, with
    // its inner quote doubled.
    const std::string sql = R"(/* "x */ SELECT '"' || "name", "a ""`b" FROM "t" -- "y)";
    {
        Statement row = db.cached(sql);
        ASSERT_TRUE(row.step());
        EXPECT_EQ(row[0].text(), "\"\"");
        EXPECT_EQ(row[1].text(), "b");
    }
    // No column is called "name" any more, and SQLite would by default read the quoted word as the
    // text 'name' and return it for each row. Both the cached statement and a new one must fail
    // instead.
    Connection(file, Access::read_write).execute(R"(ALTER TABLE t RENAME COLUMN "name" TO title)");
    EXPECT_THROW(db.cached(sql).step(), Common::Sqlite_error_exception);
    EXPECT_THROW(db.prepare(R"(SELECT "name" FROM t)"), Common::Sqlite_error_exception);
    // The rename has also changed the view's first column to `title`. Its "new" is no column but a
    // text in double quotes, and must still be read as one.
    Statement view = db.prepare(R"(SELECT "state" FROM marked WHERE "title" = '"')");
    ASSERT_TRUE(view.step());
    EXPECT_EQ(view[0].text(), "new");
}

// As it is after a crash, with or without another file in the place of the one that crashed.
TEST(Handles, a_log_is_replayed_only_into_its_own_file) {
    const Testing::Temporary_folder folder;
    const std::string file = folder.file("field.db"), log = file + "-wal";
    const auto copy = [](const std::string& from, const std::string& to) {
        std::filesystem::copy_file(from, to, std::filesystem::copy_options::overwrite_existing);
    };
    {
        Connection field(file, Access::create);
        field.execute("PRAGMA journal_mode = WAL; CREATE TABLE t (a); INSERT INTO t VALUES (1)");
        // Copied while `field` is open, because closing the last connection would merge the log
        // into the file and remove it.
        copy(file, folder.file("crashed.db"));
        copy(log, folder.file("crashed.log"));
    }
    Connection(folder.file("office.db"), Access::create)
        .execute("CREATE TABLE other (a); CREATE TABLE t (a); INSERT INTO t VALUES (2)");

    // The log holds the value 1. It belongs to crashed.db, which therefore reads 1, whereas
    // office.db must keep its 2 and have the log put aside under another name.
    for (const auto& [source, access, value] : {std::tuple("crashed.db", Access::read_write, 1),
                                                {"office.db", Access::read_write, 2},
                                                {"office.db", Access::read_only, 2}}) {
        SCOPED_TRACE(source);
        copy(folder.file(source), file);
        copy(folder.file("crashed.log"), log);
        Connection opened(file, access);
        Statement rows = opened.prepare("SELECT a FROM t");
        ASSERT_TRUE(rows.step());
        EXPECT_EQ(rows[0].integer(), value);
        EXPECT_EQ(std::filesystem::exists(log + "-of-replaced-file"), value == 2);
    }
    // The third round finds the first name taken by the log of the second. It has to choose a new
    // name, not overwrite that file.
    EXPECT_TRUE(std::filesystem::exists(log + "-of-replaced-file-2")) << "has other edits";
}

std::string bytes_of(const std::string& file) {
    std::ifstream stream(file, std::ios::binary);
    return std::string(std::istreambuf_iterator<char>(stream), {});
}

// Copies the whole log into the database and cuts it to no length. The code is returned, not
// thrown, since some tests expect SQLITE_FULL.
int merge_log(Connection& connection) {
    return sqlite3_wal_checkpoint_v2(connection.handle(), "main", SQLITE_CHECKPOINT_TRUNCATE,
                                     nullptr, nullptr);
}

TEST(Handles, what_a_full_disk_has_taken_fits_into_the_file) {
    const Testing::Temporary_folder folder;
    const std::string file = folder.file("a.db"), copy = folder.file("copy.db");
    bool was_full = true;
    // The budget of writes grows by 5 in each round, so the disk fills up at another point of the
    // inserts each time. The loop ends with the first round in which all 20 rows are stored.
    for (int writes = 0; was_full; writes += 5) {
        std::filesystem::remove(file);
        Connection db(file, Access::create);
        // Without automatic checkpoints the rows stay in the log until `merge_log`.
        db.execute("PRAGMA journal_mode = WAL; PRAGMA wal_autocheckpoint = 0; CREATE TABLE t (a)");
        int stored = 0;
        {
            const Testing::Full_disk disk(writes, true);
            try {
                for (; stored < 20; ++stored)
                    db.run("INSERT INTO t VALUES (zeroblob(9000))");
            } catch (const Common::Sqlite_full_exception&) {
            }
            // The disk is still full here. Merging can only succeed if the room in the file was
            // taken before each commit was reported as done.
            ASSERT_EQ(merge_log(db), SQLITE_OK) << writes;
        }
        was_full = stored < 20;
        // Only the file is copied, without a log, so rows that weren't merged would be missing
        // from the count.
        std::filesystem::copy_file(file, copy, std::filesystem::copy_options::overwrite_existing);
        Connection alone(copy, Access::read_only);
        Statement rows =
            alone.prepare("SELECT count(*), (SELECT * FROM pragma_quick_check) FROM t");
        ASSERT_TRUE(rows.step());
        ASSERT_EQ(rows[0].integer(), stored) << writes;
        ASSERT_EQ(rows[1].text(), "ok") << writes;
    }
}

// A copy of the file and its log is what a killed app leaves.
TEST(Handles, a_commit_outlasts_a_kill_whatever_was_undone_before_it) {
    const Testing::Temporary_folder folder;
    const std::string file = folder.file("a.db"), copy = folder.file("copy.db");
    Connection db(file, Access::create);
    // A cache of ten pages is far too small for these updates. SQLite has to write changed pages
    // to the log before the commit, so the log also gets pages of steps that are undone later.
    db.execute("PRAGMA journal_mode = WAL; PRAGMA wal_autocheckpoint = 0; PRAGMA cache_size = 10;"
               "PRAGMA synchronous = OFF; CREATE TABLE t (id INTEGER PRIMARY KEY, a NOT NULL);"
               "WITH RECURSIVE n(i) AS (VALUES (1) UNION ALL SELECT i + 1 FROM n LIMIT 200)"
               "INSERT INTO t SELECT i, zeroblob(900) FROM n");
    // Weighting each length by its id shows values that ended up in the wrong rows. Lengths of 900
    // and 950 in rows 1 and 2 give 900 + 1900 = 2800, and swapped they give 950 + 1800 = 2750.
    const auto state_of = [](Connection& connection) {
        Statement row = connection.prepare("SELECT count(*) || ' ' || sum(id * length(a)) FROM t");
        row.step();
        return std::string(row[0].text());
    };
    // The seed is fixed, so a failure comes back at the same transaction in the next run.
    std::minstd_rand random(1);
    for (int transaction = 0; transaction < 100; ++transaction) {
        // Of ten transactions the first starts with an emptied log, and the others add to what is
        // already there.
        if (transaction % 10 == 0) {
            ASSERT_EQ(merge_log(db), SQLITE_OK);
        }
        db.execute("BEGIN; SAVEPOINT s");
        for (int step = 0; step < 6; ++step) {
            const int size = 900 + int(random() % 100);
            switch (random() % 4) {
            case 0:
                db.execute("ROLLBACK TO s");
                break;
            case 1: // undoes itself after half of its rows
                // The NULL for row 100 breaks NOT NULL. SQLite then undoes the rows changed by
                // this statement alone, and the transaction goes on with the steps before it.
                EXPECT_THROW(db.run("UPDATE t SET a = iif(id = 100, NULL, zeroblob(?))", size),
                             Common::Sqlite_constraint_exception);
                break;
            default:
                // The divisor runs from 1 to 40, so an update changes between all 200 rows and
                // only five of them: 40, 80, 120, 160 and 200.
                db.run("UPDATE t SET a = zeroblob(?) WHERE id % ? = 0", size, 1 + random() % 40);
            }
        }
        db.execute("COMMIT");
        for (const char* const part : {"", "-wal"})
            std::filesystem::copy_file(file + part, copy + part,
                                       std::filesystem::copy_options::overwrite_existing);
        // A new connection has nothing but the copied bytes to go by, and must come to the same
        // state as the one that wrote them.
        Connection left(copy, Access::read_only);
        ASSERT_EQ(state_of(left), state_of(db)) << transaction;
    }
}

// A database is left with its last edit in the log. Only the file itself is copied, changed
// elsewhere and copied back. A large one is told by its header alone.
TEST(Handles, a_log_is_not_replayed_into_a_changed_copy_of_its_file) {
    const Testing::Temporary_folder folder;
    const std::string file = folder.file("field.db"), log = file + "-wal";
    const std::string office = folder.file("office.db");
    // Changes rows 291 to 300 and adds none, while the next edit adds a text of 6 + 9000
    // characters, which needs new pages.
    const std::string update = "UPDATE t SET a = 'edited' WHERE id > 290";
    const std::string addition = "INSERT INTO t VALUES (1000, 'edited' || hex(zeroblob(4500)))";
    const std::string more = "INSERT INTO t SELECT NULL, a FROM t";
    const std::string fewer = "DELETE FROM t WHERE id % 3 <> 0";
    const std::string schema = "CREATE TABLE other (a); DROP TABLE other";
    struct Case {
        std::string edit;
        std::vector<std::string> changes; // each by a program of its own
        bool is_large;
        int count;
    };
    // `count` is what the opened file must have. It starts with 300 rows; `fewer` leaves the 100
    // whose id divides by 3, `more` doubles them to 600, and the schema changes keep 300. With no
    // change elsewhere the log is replayed, so the addition gives 301.
    for (const auto& [edit, changes, is_large, count] :
         {Case{addition, {fewer}, false, 100}, Case{update, {more}, true, 600},
          Case{addition, {more}, true, 600}, Case{addition, {schema, schema}, true, 300},
          Case{update, {}, false, 300}, Case{addition, {}, true, 301}}) {
        SCOPED_TRACE(edit + "; " + testing::PrintToString(changes));
        std::filesystem::remove(file);
        Connection(file, Access::create)
            .execute("PRAGMA journal_mode = WAL; CREATE TABLE t (id INTEGER PRIMARY KEY, a);"
                     "WITH n(i) AS (VALUES (1) UNION ALL SELECT i + 1 FROM n WHERE i < 300)"
                     "INSERT INTO t SELECT i, printf('%0100d', i) FROM n");
        std::string left, left_log, merged;
        {
            Connection field(file, Access::read_write);
            field.execute(edit);
            // `left` is the file while the edit is only in the log, and `merged` is the same file
            // after the checkpoint below. Parts of the two are joined later to imitate a
            // checkpoint that stopped midway.
            left = bytes_of(file);
            left_log = bytes_of(log);
            sqlite3_wal_checkpoint_v2(field.handle(), "main", SQLITE_CHECKPOINT_PASSIVE, nullptr,
                                      nullptr);
            merged = bytes_of(file);
        }
        const auto expect_edits = [&, count = count,
                                   is_large = is_large](bool has_edits, const std::string& bytes) {
            // Writes both files anew for each call, since opening the database in the call before
            // has used up or renamed the log.
            std::ofstream(file, std::ios::binary) << bytes;
            std::ofstream(log, std::ios::binary) << left_log;
            // Makes the file 34,603,008 bytes long with zeros behind its pages. The integrity
            // check must still say "ok".
            if (is_large)
                std::filesystem::resize_file(file, 33 << 20);
            Connection opened(file, Access::read_write);
            Statement rows = opened.prepare("SELECT count(*), max(a LIKE 'edited%'),"
                                            " (SELECT * FROM pragma_integrity_check) FROM t");
            ASSERT_TRUE(rows.step());
            EXPECT_EQ(rows[0].integer(), count);
            EXPECT_EQ(rows[1].integer(), has_edits);
            EXPECT_EQ(rows[2].text(), "ok");
            // `remove` returns whether there was such a file. So this checks that the log was put
            // aside exactly when its edits are missing, and clears the name for the next call.
            EXPECT_EQ(std::filesystem::remove(log + "-of-replaced-file"), !has_edits);
        };
        std::ofstream(office, std::ios::binary) << left;
        for (const std::string& change : changes)
            Connection(office, Access::read_write).execute(change);
        expect_edits(changes.empty(), bytes_of(office));
        // A checkpoint that was cut off has written some pages.
        for (const std::size_t written : {std::size_t(512), left.size() / 2})
            if (changes.empty())
                expect_edits(true, merged.substr(0, written) + left.substr(written));
    }
}

// Changed values alone don't tell that a file was changed elsewhere.
TEST(Handles, a_file_that_is_much_newer_than_its_log_is_named) {
    const Testing::Temporary_folder folder;
    const std::string file = folder.file("field.db"), log = file + "-wal";
    // Static, because the sink below is a plain function pointer and its lambda can capture
    // nothing.
    static std::string reported;
    std::string left, left_log, merged;
    {
        Connection field(file, Access::create);
        // Gives three states: `left` has the value 1, `left_log` holds the change to 2, and
        // `merged` has the 2 already.
        field.execute("PRAGMA journal_mode = WAL; CREATE TABLE t (a); INSERT INTO t VALUES (1)");
        merge_log(field);
        left = bytes_of(file);
        field.execute("UPDATE t SET a = 2");
        left_log = bytes_of(log);
        merge_log(field);
        merged = bytes_of(file);
    }
    Common::set_report_sink([](const char* text) { reported += text; });
    // Only old content with a time after that of its log is reported. A file older than its log is
    // the usual case, and one that already has the log's content has lost nothing. The log is
    // replayed in each of the three, so the value read is 2.
    for (const auto& [bytes, hours, is_named] :
         {std::tuple(left, 1, true), {left, -1, false}, {merged, 1, false}}) {
        std::ofstream(file, std::ios::binary) << bytes;
        std::ofstream(log, std::ios::binary) << left_log;
        std::filesystem::last_write_time(file, std::filesystem::last_write_time(log) +
                                                   std::chrono::hours(hours));
        reported.clear();
        Connection opened(file, Access::read_write);
        EXPECT_EQ(reported.find("field.db is newer") != std::string::npos, is_named) << reported;
        Statement rows = opened.prepare("SELECT a FROM t");
        ASSERT_TRUE(rows.step());
        EXPECT_EQ(rows[0].integer(), 2);
    }
    Common::set_report_sink(nullptr);
}

// Other programs fill the log without taking room for it in the file.
TEST(Handles, a_log_that_does_not_fit_leaves_the_file_as_it_was) {
    const Testing::Temporary_folder folder;
    const std::string file = folder.file("a.db");
    Connection(file, Access::create)
        .execute("PRAGMA journal_mode = WAL; CREATE TABLE t (a); INSERT INTO t VALUES (1)");
    sqlite3* other = nullptr;
    ASSERT_EQ(sqlite3_open(file.c_str(), &other), SQLITE_OK);
    // Keeps the log when this connection closes. Otherwise SQLite would merge it into the file,
    // and nothing would be left to test.
    sqlite3_db_config(other, SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr);
    ASSERT_EQ(sqlite3_exec(other, "UPDATE t SET a = 2; INSERT INTO t VALUES (zeroblob(90000))",
                           nullptr, nullptr, nullptr),
              SQLITE_OK);
    sqlite3_close(other);
    const std::string before = bytes_of(file);
    // With 0 the disk is full at once, with 3 only after the merge has begun. In both cases the
    // file must have its old bytes, not a part of the log.
    for (const int writes : {0, 3}) {
        Connection db(file, Access::read_write);
        db.run("SELECT * FROM t");
        const Testing::Full_disk disk(writes, true);
        EXPECT_EQ(merge_log(db), SQLITE_FULL);
        // Closed by hand while the disk is still full. At the end of the scope `disk` would go
        // first, as it was made last, and closing the database would then merge the log after all.
        db.close();
        EXPECT_TRUE(bytes_of(file) == before) << writes;
    }
    Connection db(file, Access::read_write);
    db.execute("PRAGMA journal_mode = DELETE; INSERT INTO t VALUES (3)");
    // Three values are greater than 1: the updated 2, the blob, which SQLite sorts after numbers,
    // and the new 3. The first two come from the log, so it was kept through the failed merges.
    Statement rows = db.prepare("SELECT count(*) FROM t WHERE a > 1");
    EXPECT_TRUE(rows.step() && rows[0].integer() == 3);
    EXPECT_FALSE(std::filesystem::exists(file + "-wal"));
}

// Another program gives it one, before or while it is open here, and leaves its edits there.
TEST(Handles, a_file_on_a_server_loses_its_log) {
    const Testing::Temporary_folder folder;
    const std::string file = folder.write("server/a.db", "");
    // Plays the other program through SQLite itself. The connection stays open until the returned
    // pointer is reset, and then leaves its log behind.
    const auto edit = [&](const char* sql) {
        sqlite3* other = nullptr;
        EXPECT_EQ(sqlite3_open(file.c_str(), &other), SQLITE_OK);
        sqlite3_db_config(other, SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr);
        EXPECT_EQ(sqlite3_exec(other, sql, nullptr, nullptr, nullptr), SQLITE_OK);
        return std::shared_ptr<sqlite3>(other, sqlite3_close);
    };
    auto other = edit("PRAGMA journal_mode = WAL; CREATE TABLE t (a); INSERT INTO t VALUES (1)");
    Connection db(file, Access::read_write), reader(file, Access::read_only);
    // In the first round the other program has stored one row. Then `db` adds a second and the
    // other program a third, so the next round counts 3.
    for (int count = 1; count <= 3; count += 2) {
        for (Connection* const connection : {&db, &reader}) {
            // Without a time to wait, the lock of the other program shows at once as an exception.
            connection->set_busy_timeout({});
            EXPECT_THROW(connection->execute("SELECT * FROM t"), Common::Sqlite_busy_exception);
        }
        other.reset();
        EXPECT_GT(std::filesystem::file_size(file + "-wal"), 0u);
        Statement rows = reader.prepare("SELECT count(*) FROM t");
        EXPECT_TRUE(rows.step() && rows[0].integer() == count);
        // A statement that stands on a row holds a read lock, which would keep `db` from writing.
        rows.reset();
        // Asks for a write-ahead log, which the file must not get here: the check after the insert
        // finds none.
        db.set_journal_mode(Connection::Journal_mode::write_ahead);
        db.execute("INSERT INTO t VALUES (2)");
        EXPECT_FALSE(std::filesystem::exists(file + "-wal"));
        other = edit("PRAGMA journal_mode = WAL; INSERT INTO t VALUES (3)");
    }
}

// As with some file servers, each lock belongs to the descriptor by which it was taken.
TEST(Handles, several_readers_leave_no_lock_on_a_server) {
    const Testing::Temporary_folder folder;
    const std::string file = folder.write("server/a.db", "");
    sqlite3_vfs* const vfs = sqlite3_vfs_find(nullptr);
    // Ordinary POSIX locks belong to the process, so connections within it wouldn't block each
    // other through them. This replaces them with Linux's locks of an open file description, which
    // require `l_pid` to be 0. Other commands pass unchanged.
    const auto lock_by_descriptor = [](int descriptor, int command, struct flock* lock) {
        if (command == F_SETLK)
            lock->l_pid = 0;
        return fcntl(descriptor, command == F_SETLK ? F_OFD_SETLK : command, lock);
    };
    // A lambda can't be cast to SQLite's pointer type directly, but it converts to a function
    // pointer, which can.
    int (*const replaced)(int, int, struct flock*) = lock_by_descriptor;
    vfs->xSetSystemCall(vfs, "fcntl", reinterpret_cast<sqlite3_syscall_ptr>(replaced));
    Connection first(file, Access::create), second(file, Access::read_only);
    first.execute("CREATE TABLE t (a); INSERT INTO t VALUES (1)");
    // Stands on its only row and so keeps its read lock until `reset`. That overlaps with the
    // reader on the other thread.
    Statement row = first.prepare("SELECT * FROM t");
    ASSERT_TRUE(row.step());
    std::promise<void> began;
    auto reader = std::async(std::launch::async, [&] {
        Statement later = second.prepare("SELECT * FROM t");
        EXPECT_TRUE(later.step());
        began.set_value();
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        Connection third(file, Access::read_only); // while the first waits for this thread
        third.set_busy_timeout({});
        EXPECT_TRUE(third.prepare("SELECT * FROM t").step());
    });
    began.get_future().wait();
    row.reset();
    reader.get();

    row = first.prepare("SELECT * FROM t");
    Statement outlasting = second.prepare("SELECT * FROM t");
    ASSERT_TRUE(row.step() && outlasting.step());
    // The two reads overlap and end one after the other, so a lock that is handed over or counted
    // wrongly would remain after the second.
    row.reset();
    outlasting.reset();
    const int other = open(file.c_str(), O_RDWR);
    // A start and a length of 0 mean the whole file. The write lock is taken through a new
    // descriptor and is granted only if no connection has kept a lock.
    struct flock whole {};
    whole.l_type = F_WRLCK;
    EXPECT_EQ(fcntl(other, F_OFD_SETLK, &whole), 0);
    close(other);
    // Null gives SQLite its own `fcntl` back, which the tests after this one need.
    vfs->xSetSystemCall(vfs, "fcntl", nullptr);
}

// Or there might always be one that reads, as while a map is moved.
TEST(Handles, an_edit_on_a_server_comes_before_later_readers) {
    using namespace std::chrono_literals;
    const Testing::Temporary_folder folder;
    const std::string file = folder.write("server/a.db", "");
    Connection db(file, Access::create);
    db.execute("CREATE TABLE t (a); INSERT INTO t VALUES (1)");
    Connection reader(file, Access::read_only), later(file, Access::read_only);
    later.set_busy_timeout({});
    Statement row = reader.prepare("SELECT * FROM t");
    ASSERT_TRUE(row.step());
    // Has to wait, as `row` still holds its read lock.
    std::future<void> edit =
        std::async(std::launch::async, [&] { db.execute("INSERT INTO t VALUES (2)"); });
    // Tries again for up to a second, because the edit on the other thread may not have begun to
    // wait yet. Once it has, a new reader must be turned away; if none were, the loop would end
    // without the expected exception.
    std::future<void> reading = std::async(std::launch::async, [&] {
        for (const auto end = std::chrono::steady_clock::now() + 1s;
             std::chrono::steady_clock::now() < end;)
            later.execute("SELECT * FROM t");
    });
    EXPECT_THROW(reading.get(), Common::Sqlite_busy_exception);
    row.reset();
    EXPECT_NO_THROW(edit.get());
}

// SQL that comes with a file makes much of little, in every place where a file can have it.
TEST(Handles, what_a_file_computes_is_limited) {
    const Testing::Temporary_folder folder;
    const std::string file = folder.file("site.gpkg");
    // Would be 800,000,000 characters long, more than the bound on memory that is checked below.
    const std::string long_text = "hex(zeroblob(400000000))";
    // No single value is too large here, but a row has 200 of 10,000,000 bytes each, 2 GB
    // together.
    std::string wide = "SELECT ";
    for (int column = 0; column < 200; ++column)
        wide += "zeroblob(10000000) AS c" + std::to_string(column) + (column < 199 ? "," : "");
    const std::string endless = "WITH n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n) SELECT ";
    // Each pair has the schema of a file and a statement that sets it to work. Between them they
    // use views, generated columns, a default, a check, an index on an expression and a trigger.
    // The `trim` case needs little memory but much time: each of 2,000,000 zeros is compared with
    // a million ones before the zero at the end of the set matches.
    const std::pair<std::string, std::string> cases[] = {
        {"CREATE VIEW v AS SELECT " + long_text, "SELECT * FROM v"},
        {"CREATE VIEW v AS " + wide, "SELECT * FROM v"},
        {"CREATE VIEW v AS " + endless + "max(i) FROM n", "SELECT * FROM v"},
        {"CREATE VIEW v AS " + endless + "sum(length(hex(zeroblob(400000)))) FROM n",
         "SELECT * FROM v"},
        {"CREATE TABLE t (a, b AS (" + long_text + ")); INSERT INTO t VALUES (1)",
         "SELECT * FROM t"},
        {"CREATE TABLE t (a, b); INSERT INTO t VALUES (hex(zeroblob(1000000)), "
         "replace(hex(zeroblob(500000)), '0', '1') || '0');"
         "ALTER TABLE t ADD COLUMN c AS (trim(a, b))",
         "SELECT * FROM t"},
        {"CREATE TABLE t (a, b DEFAULT (" + long_text + "))", "INSERT INTO t (a) VALUES (1)"},
        {"CREATE TABLE t (a CHECK (length(" + long_text + ") > 1))", "INSERT INTO t VALUES (1)"},
        {"CREATE TABLE t (a); CREATE INDEX i ON t (substr(" + long_text + ", a))",
         "INSERT INTO t VALUES (1)"},
        {"CREATE TABLE t (a); CREATE TRIGGER r AFTER INSERT ON t BEGIN UPDATE t SET a = " +
             long_text + "; END",
         "INSERT INTO t VALUES (1)"}};
    for (const auto& [schema, use] : cases) {
        std::filesystem::remove(file);
        Connection(file, Access::create).execute(schema);
        Connection opened(file, Access::read_write);
        const Schema_limits::Glance glance(opened.schema_limits());
        // Starts the measurement anew, so that the peak read after the statement doesn't include
        // earlier cases.
        sqlite3_memory_highwater(true);
        EXPECT_THROW(opened.run(use), Common::Sqlite_interrupt_exception) << schema.substr(0, 99);
        EXPECT_LT(sqlite3_memory_highwater(false), 600'000'000) << schema.substr(0, 99);
    }
}

// SQLite looks at no limit of time during a call.
TEST(Handles, no_single_call_of_what_a_file_computes_takes_long) {
    const Testing::Temporary_folder folder;
    const std::string file = folder.file("site.gpkg");
    // 900,000 zeros are searched for 450,000 zeros and a 1. The text isn't there, yet at some
    // 450,000 places a plain comparison fails only at the last character, which makes about 2 ×
    // 10^11 steps.
    const std::string zeros = "hex(zeroblob(450000))", sought = "hex(zeroblob(225000)) || '1'";
    const std::string object = "(WITH n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n LIMIT 90000) "
                               "SELECT json_group_object(i, 1) FROM n)";
    const std::string calls[] = {"instr(" + zeros + ", " + sought + ")",
                                 "replace(" + zeros + ", " + sought + ", '')",
                                 "trim(" + zeros + ", replace(" + zeros + ", '0', '1') || '0')",
                                 "json_patch(" + object + ", " + object + ")",
                                 "printf('%.*c', 2000000000, 'x')",
                                 "format('%d%%%-5.1999999999lc', 1, 'x')",
                                 zeros + " LIKE '%' || substr(" + zeros + ", 1, 900) || '1'"};
    std::thread([&] {
        // Called on a thread that ends with the test, which keeps it away from the thread that
        // runs the other tests.
        Schema_limits::let_no_window_hang_on_this_thread();
        for (const std::string& call : calls) {
            for (const std::string& schema :
                 {"CREATE TABLE t (a); CREATE VIEW v AS SELECT " + call,
                  "CREATE TABLE t (a); CREATE TRIGGER r AFTER INSERT ON t BEGIN UPDATE t SET a = " +
                      call + "; END"}) {
                std::filesystem::remove(file);
                Connection(file, Access::create).execute(schema);
                Connection opened(file, Access::read_write);
                // `std::clock` counts the processor time of the process, so a busy machine doesn't
                // make the test fail.
                const std::clock_t began = std::clock();
                // Takes any exception, since a call may be refused beforehand or stopped while it
                // runs.
                EXPECT_ANY_THROW(opened.run(schema.find("VIEW") != schema.npos
                                                ? "SELECT * FROM v"
                                                : "INSERT INTO t VALUES (1)"))
                    << schema;
                EXPECT_LT(std::clock() - began, 4 * CLOCKS_PER_SEC) << schema;
            }
        }
    }).join();
}

// SQLite looks at the clock neither while it compiles a statement nor between two calls in a row.
TEST(Handles, much_that_is_short_adds_up_to_no_halt) {
    const Testing::Temporary_folder folder;
    const std::string file = folder.file("site.gpkg");
    // Each view uses the column of the one before twice. If SQLite puts their expressions into one
    // another, v40 has 2^40 uses of `a`, about 10^12, and the time is already spent while the
    // statement is compiled.
    std::string doubling = "CREATE TABLE t (a); CREATE VIEW v0 AS SELECT a FROM t;";
    for (int view = 1; view <= 40; ++view)
        doubling += "CREATE VIEW v" + std::to_string(view) + " AS SELECT a + a AS a FROM v" +
                    std::to_string(view - 1) + ';';
    // 1499 columns with 10 calls each are 14,990 calls on a text of 600,000 characters. One call
    // is quick, but together they go through some 9 × 10^9 characters.
    const auto row_of = [](const std::string& call) {
        std::string view = "CREATE VIEW v40 AS SELECT 1";
        for (int column = 1; column < 1500; ++column) {
            view += ", 0";
            for (int i = 0; i < 10; ++i)
                view += " + " + call;
        }
        return view + " FROM (SELECT hex(randomblob(300000)) AS a LIMIT 1)";
    };
    std::thread([&] {
        Schema_limits::let_no_window_hang_on_this_thread();
        for (const std::string& schema : {doubling, row_of("length(upper(a))"),
                                          row_of("length(trim(a, '0123456789ABCDEF'))")}) {
            std::filesystem::remove(file);
            Connection(file, Access::create).execute(schema);
            Connection opened(file, Access::read_only);
            sqlite3_memory_highwater(true);
            const std::clock_t began = std::clock();
            // The interrupt may come from preparing the statement or from its first step, so both
            // are within the check.
            EXPECT_THROW(opened.query("SELECT * FROM v40").step(),
                         Common::Sqlite_interrupt_exception);
            EXPECT_LT(std::clock() - began, 4 * CLOCKS_PER_SEC) << schema.substr(0, 99);
            EXPECT_LT(sqlite3_memory_highwater(false), 600'000'000) << schema.substr(0, 99);
        }
    }).join();
}

// Each of some pages names the next one a hundred times.
TEST(Handles, a_count_without_end_is_ended) {
    const Testing::Temporary_folder folder;
    const std::string file = folder.file("site.gpkg");
    Connection(file, Access::create)
        .execute("PRAGMA page_size = 1024; CREATE TABLE t (a); INSERT INTO t VALUES (1)");
    constexpr int page = 1024, cells = 100, depth = 8;
    // Writes a number with its highest byte first, as SQLite's file format has it: 1024 in two
    // bytes becomes 04 00.
    const auto number = [](int value, int bytes) {
        std::string text;
        while (bytes-- > 0)
            text += char(value >> 8 * bytes);
        return text;
    };
    std::string pages = Testing::read_file(file);
    // Page 1 has the schema and page 2 is the root of `t`. The code below relies on these numbers.
    ASSERT_EQ(pages.size(), 2 * page);
    pages += pages.substr(page); // page 3 has the row
    for (int level = 1; level <= depth; ++level) {
        // Level 1 becomes page 4 and points to page 3, and so on to level 7, which is page 10.
        // Level 8 takes the place of the root, page 2, and points to page 10. With 100 cells and
        // the right-hand pointer per page, a count would visit the row's page 101^8 times, about
        // 10^16.
        const int child = 2 + level;
        // The header of an inner table page: its type, no free block, the number of cells, where
        // their content starts (1024 - 500 = 524), no fragments, and the right-hand child.
        std::string inner = number(5, 1) + number(0, 2) + number(cells, 2) +
                            number(page - 5 * cells, 2) + number(0, 1) + number(child, 4);
        // Cell 1 lies in the last five bytes, at 1019, and cell 100 at 524. That is why the cells
        // themselves are written below from the last to the first.
        for (int cell = 1; cell <= cells; ++cell)
            inner += number(page - 5 * cell, 2);
        inner.resize(page - 5 * cells);
        for (int cell = cells; cell > 0; --cell)
            inner += number(child, 4) + number(cell, 1);
        level < depth ? pages += inner : pages.replace(page, page, inner);
    }
    // The file's header states its number of pages at byte 28. It has to be 10 now, or the added
    // pages would lie outside the database.
    pages.replace(28, 4, number(int(pages.size()) / page, 4));
    std::ofstream(file, std::ios::binary) << pages;

    std::thread([&] {
        Schema_limits::let_no_window_hang_on_this_thread();
        Connection opened(file, Access::read_only);
        Statement count = opened.prepare("SELECT count(*) FROM t");
        const Schema_limits::Count limit(opened.schema_limits());
        EXPECT_THROW(count.step(), Common::Sqlite_interrupt_exception);
    }).join();
}

// As on a machine where many others work, too.
TEST(Handles, a_count_may_wait_for_the_processor) {
    const Testing::Temporary_folder folder;
    const std::string file = folder.file("site.gpkg");
    Connection(file, Access::create).execute("CREATE TABLE t (a); INSERT INTO t VALUES (1), (2)");
    std::thread([&] {
        Schema_limits::let_no_window_hang_on_this_thread();
        Connection opened(file, Access::read_only);
        // Sleeping takes no processor time. For two rows it lasts 2.4 seconds, which a limit on
        // elapsed time might not allow. No result is set, so the function returns NULL and the
        // condition holds.
        opened.create_function("wait", 0, Function_kind::varying, [](Arguments, Result) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1200));
        });
        Statement count = opened.prepare("SELECT count(*) FROM t WHERE wait() IS NULL");
        const Schema_limits::Count limit(opened.schema_limits());
        EXPECT_NO_THROW(count.step());
    }).join();
}

TEST(Handles, a_view_has_no_part_of_a_long_text_sought) {
    const Testing::Temporary_folder folder;
    const std::string file = folder.file("site.gpkg");
    const std::string search = "SELECT snippet(f, 0, '<', '>', '', 64) FROM f WHERE f MATCH 'a'";
    Connection(file, Access::create)
        .execute("CREATE VIRTUAL TABLE f USING fts5(t); INSERT INTO f VALUES ('a b');"
                 "CREATE VIEW v AS " +
                 search);
    Connection opened(file, Access::read_only);
    // The same search is refused as part of the file's view and allowed as the application's own
    // statement below.
    EXPECT_THROW(opened.query("SELECT * FROM v"), Common::Sqlite_exception);
    auto row = opened.query(search);
    ASSERT_TRUE(row.step());
    EXPECT_EQ(row[0].text(), "<a> b");
}

// Each node of this index names the next one in all of its entries, and the last has none in the
// box.
TEST(Handles, an_endless_spatial_index_ends) {
    const Testing::Temporary_folder folder;
    const std::string file = folder.file("site.gpkg");
    {
        Connection site(file, Access::create);
        // The index is made in the regular way and then loses its nodes, so that the loop can
        // write its own into the table that SQLite keeps them in.
        site.execute("CREATE VIRTUAL TABLE i USING rtree(id, minx, maxx, miny, maxy);"
                     "INSERT INTO i VALUES (1, 0, 1, 0, 1); DELETE FROM i_node");
        // The search could go from each node to the next by any of 51 entries. Over 30 levels
        // these are 51^30 ways, more than 10^51, through only 31 small nodes.
        constexpr int depth = 30, entries = 51;
        for (int node = 1; node <= depth + 1; ++node) {
            // A node starts with two bytes for the depth of the tree, which only the root, node 1,
            // fills in, and two for the number of entries.
            std::string bytes{'\0', char(node == 1 ? depth : 0), '\0', char(entries)};
            for (int entry = 0; entry < entries; ++entry) {
                // 3F 80 00 00 is 1.0 as a big-endian float. Inner nodes have boxes from 0 to 1,
                // which meet the search. In the last node the boxes start at 1, so `minx < 0.5`
                // fails and no row ever ends the step.
                const std::string one = "\x3F\x80", none(2, '\0'), low = none + none,
                                  high = one + none, far = node > depth ? high : low;
                bytes += std::string(7, '\0') + char(node + 1) + far + high + far + high;
            }
            site.run("INSERT INTO i_node VALUES (?, ?)", node, std::as_bytes(std::span(bytes)));
        }
    }
    std::thread([&] {
        Schema_limits::let_no_window_hang_on_this_thread();
        Connection opened(file, Access::read_only);
        const std::clock_t began = std::clock();
        EXPECT_THROW(opened.query("SELECT id FROM i WHERE maxx > 0 AND minx < 0.5").step(),
                     Common::Sqlite_interrupt_exception);
        EXPECT_LT(std::clock() - began, 4 * CLOCKS_PER_SEC);
    }).join();
}

// Or whoever gathers them would fill the memory.
TEST(Handles, rows_that_a_file_has_no_room_for_come_to_an_end) {
    const Testing::Temporary_folder folder;
    const std::string file = folder.file("site.gpkg");
    // A negative LIMIT means none in SQLite, so "-1" makes the view endless.
    const auto numbers = [](const std::string& last) {
        return "WITH n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n LIMIT " + last +
               ") SELECT i FROM n";
    };
    Connection(file, Access::create)
        .execute("CREATE VIEW endless AS " + numbers("-1") + "; CREATE VIEW grid AS " +
                 numbers("400000") + "; CREATE TABLE small (a); INSERT INTO small " +
                 numbers("1100000"));
    Connection opened(file, Access::read_only);
    EXPECT_THROW(opened.run("SELECT * FROM endless"), Common::Sqlite_interrupt_exception);
    // A view may well compute 400,000 rows from nothing. The table may give 1,100,000, as they are
    // really stored in the file.
    EXPECT_NO_THROW(opened.run("SELECT * FROM grid"));
    EXPECT_NO_THROW(opened.run("SELECT a FROM small"));
}

TEST(Handles, functions_that_may_take_long_answer_as_ever) {
    const Testing::Temporary_folder folder;
    const std::string file = folder.file("site.gpkg");
    // Covers what is easily lost when a function is replaced: `instr` counts characters in a text,
    // giving 4 for 'ße' in 'größe', but bytes in a blob, giving 3. Numbers are searched as texts,
    // NULL stays NULL, and `json_patch` must still count as JSON within `json_array`.
    const std::string calls =
        "SELECT instr('größe', 'ße'), instr(x'00c3b6', x'b6'), instr(NULL, 1), instr(12345, 34),"
        "replace('a-b', '-', '+'), replace(105, 0, 7), trim('xyaxy', 'xy'), ltrim('  a ', ' '),"
        "rtrim(' a  ', ' '), json_array(json_patch('{\"a\":1}', '{\"b\":2}')),"
        "printf('%05d|%-*s|%.3c|%%|%.2f', 42, 8, 'ab', 'x', 2.5),"
        "printf('%,d %s', 5000000000, 'a'), format('%*d', 6, 7), printf(), typeof(replace(1, 2, "
        "3))";
    Connection(file, Access::create).execute("CREATE VIEW v AS " + calls);
    Connection opened(file, Access::read_only), plain(":memory:", Access::create);
    auto row = opened.query("SELECT * FROM v"), usual = plain.query(calls);
    ASSERT_TRUE(row.step() && usual.step());
    // `plain` runs the same calls without a view and gives the expected values. The storage class
    // is compared too, because the integer 7 and the text '7' read the same as text.
    for (int column = 0; column < usual.column_count(); ++column) {
        EXPECT_EQ(row[column].storage(), usual[column].storage()) << usual.column_name(column);
        EXPECT_EQ(row[column].text(), usual[column].text()) << usual.column_name(column);
    }
}

// Or its rows would take longer, and large tables might not be read to their end.
TEST(Handles, an_ordinary_geodatabase_is_not_limited) {
    const Testing::Temporary_folder folder;
    const std::string file = folder.file("site.geodatabase");
    const std::string current = " where gdb_to_date = julianday('9999-12-31 23:59:59')";
    // Makes a file with this check and this view, and returns whether its SQL is held to make long
    // values and whether it has views of its own.
    const auto limits_of = [&](const std::string& check, const std::string& view) {
        std::filesystem::remove(file);
        Connection(file, Access::create)
            .execute("CREATE TABLE \"T\" (\"SHAPE\" CHECK (" + check +
                     "), gdb_to_date); CREATE TRIGGER r AFTER INSERT ON \"T\" BEGIN INSERT OR "
                     "REPLACE INTO \"T\" VALUES (1, 2); END; CREATE VIEW v as select " +
                     view + current);
        const Connection opened(file, Access::read_only);
        return std::pair(opened.schema_limits().makes_long_values(),
                         opened.schema_limits().has_views_of_its_own());
    };
    // Takes the hex of a single byte, which is two characters however large the shape is.
    const std::string first_byte = "cast(hex(substr(\"SHAPE\",1,1)) as integer) = 64";
    EXPECT_EQ(limits_of(first_byte, "\"SHAPE\" from \"T\""), std::pair(false, false));
    // Without a length `substr` returns the rest of the shape, so its hex may be of any size. The
    // view joins two tables and adds a union, unlike the plain selection above.
    EXPECT_EQ(
        limits_of("hex(substr(\"SHAPE\",1)) > 1", "1 from t a, t b union select 1 from \"T\""),
        std::pair(true, true));
}

// Neither of what other threads do meanwhile, nor of statements that use none of the file's SQL.
TEST(Handles, limits_are_only_for_what_the_file_computes) {
    const Testing::Temporary_folder folder;
    const std::string file = folder.file("site.gpkg");
    Connection(file, Access::create)
        .execute("CREATE TABLE plain (a); INSERT INTO plain VALUES (1);"
                 "CREATE TABLE checked (a CHECK (a || 'b' <> 'c')); INSERT INTO checked VALUES (1);"
                 "CREATE VIEW v AS SELECT beside() || 'b' FROM plain");
    Connection opened(file, Access::read_only);
    bool had_memory = false;
    // Called while the view is computed. The allocation on another thread must succeed, so a limit
    // on the view's memory mustn't be one for the whole process.
    opened.create_function("beside", 0, Function_kind::pure, [&](Arguments, Result result) {
        std::thread([&] {
            void* const large = sqlite3_malloc64(1'500'000'000); // never touched
            had_memory = large != nullptr;
            sqlite3_free(large);
        }).join();
        result.set(1);
    });
    EXPECT_TRUE(opened.query("SELECT * FROM v").step());
    EXPECT_TRUE(had_memory);

    // The text has 4,000,000 characters. That is fine with a plain table, but not once the
    // statement involves the view or the table whose check computes something.
    const std::string long_text = "SELECT length(hex(zeroblob(2000000))) FROM ";
    EXPECT_TRUE(opened.query(long_text + "plain").step());
    for (const char* computed : {"v", "checked"})
        EXPECT_THROW(opened.query(long_text + computed).step(), Common::Sqlite_interrupt_exception);
}

TEST(Handles, endless_views_hang_no_window_however_many_there_are) {
    const Testing::Temporary_folder folder;
    const std::string file = folder.file("site.gpkg");
    constexpr int views = 200;
    {
        Connection site(file, Access::create);
        // `honest` gives seven small groups. It must still run at the end, when the endless views
        // have used up much time.
        site.execute("CREATE TABLE t (a); WITH n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n "
                     "LIMIT 1000) INSERT INTO t SELECT i FROM n;"
                     "CREATE VIEW honest AS SELECT count(*) FROM t GROUP BY a % 7 ORDER BY 1");
        for (int view = 0; view < views; ++view)
            site.execute("CREATE VIEW v" + std::to_string(view) +
                         " AS WITH n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n) "
                         "SELECT max(i) FROM n");
    }
    std::thread([&] {
        Schema_limits::let_no_window_hang_on_this_thread();
        Connection opened(file, Access::read_only);
        const std::clock_t began = std::clock();
        for (int view = 0; view < views; ++view)
            EXPECT_THROW(opened.query("SELECT * FROM v" + std::to_string(view)).step(),
                         Common::Sqlite_interrupt_exception);
        // 7 seconds for 200 views leave 35 ms for each on average, so the views can't each have a
        // full allowance of their own.
        EXPECT_LT(std::clock() - began, 7 * CLOCKS_PER_SEC); // of the processor's time
        EXPECT_TRUE(opened.query("SELECT * FROM honest").step());
    }).join();
}

// Though there is more time for what is in a larger one.
TEST(Handles, a_file_that_zeros_make_large_is_opened_soon) {
    const Testing::Temporary_folder folder;
    const std::string file = folder.file("site.gpkg");
    Connection(file, Access::create)
        .execute("CREATE VIEW v AS WITH n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n) "
                 "SELECT max(i) FROM n");
    // This is 1 GiB, nearly all of it zeros behind the database's own pages. Size of that kind
    // must not buy the view more time.
    std::filesystem::resize_file(file, 1 << 30);
    Connection opened(file, Access::read_only);
    const Schema_limits::Glance glance(opened.schema_limits());
    const std::clock_t began = std::clock();
    EXPECT_THROW(opened.query("SELECT * FROM v").step(), Common::Sqlite_interrupt_exception);
    EXPECT_LT(std::clock() - began, 6 * CLOCKS_PER_SEC); // of the processor's time
}

TEST(Handles, an_endless_trigger_hangs_a_window_only_once) {
    const Testing::Temporary_folder folder;
    const std::string file = folder.file("site.gpkg");
    Connection(file, Access::create)
        .execute("CREATE TABLE t (a); CREATE TABLE u (a); CREATE TRIGGER r AFTER INSERT ON t BEGIN "
                 "INSERT INTO u WITH n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n) "
                 "SELECT max(i) FROM n; END");
    std::thread([&] {
        Schema_limits::let_no_window_hang_on_this_thread();
        Connection opened(file, Access::read_write);
        Statement insert = opened.prepare("INSERT INTO t VALUES (1)");
        const Schema_limits::Single_edit edits(opened.schema_limits());
        const std::clock_t began = std::clock();
        EXPECT_THROW(insert.step(), Common::Sqlite_interrupt_exception);
        EXPECT_LT(std::clock() - began, 2 * CLOCKS_PER_SEC); // of the processor's time
        // The 50 repeated edits have about 6 seconds in all, some 120 ms each. The trigger has to
        // be stopped much sooner after its first interrupt.
        for (int edit = 0; edit < 50; ++edit)
            EXPECT_THROW(insert.step(), Common::Sqlite_interrupt_exception);
        EXPECT_LT(std::clock() - began, 8 * CLOCKS_PER_SEC);
        // `u` has no trigger, so an edit of it must still work after all the interrupts.
        opened.run("INSERT INTO u VALUES (1)");
    }).join();
}

// However small the file is before.
TEST(Handles, large_values_pass_triggers_and_views) {
    const Testing::Temporary_folder folder;
    const std::string file = folder.file("site.gpkg");
    // For a photo of 20,000,000 bytes the generated column makes a text of 40,000,000 characters,
    // and the trigger stores a second copy of the photo.
    Connection(file, Access::create)
        .execute("CREATE TABLE photo (id INTEGER PRIMARY KEY, data, size AS (length(hex(data))));"
                 "CREATE TABLE copy (data); CREATE VIEW v AS SELECT id, data FROM photo;"
                 "CREATE TRIGGER r AFTER INSERT ON photo BEGIN INSERT INTO copy VALUES (new.data);"
                 "END");
    Connection writer(file, Access::read_write), reader(file, Access::read_only);
    // Reads while the file is still small, so that limits taken from its size at that moment would
    // be too low for the photo added below.
    EXPECT_FALSE(reader.query("SELECT * FROM v").step());
    const std::vector<std::byte> photo(20'000'000, std::byte(7));
    writer.run("INSERT INTO photo (data) VALUES (?)", Bytes(photo));
    for (Connection* connection : {&reader, &writer}) {
        auto row = connection->query("SELECT * FROM v");
        ASSERT_TRUE(row.step());
        EXPECT_EQ(row[1].blob().size(), photo.size());
    }

    // A part of it is only in memory until the transaction ends.
    Connection(file, Access::read_write).execute("DELETE FROM photo; DELETE FROM copy; VACUUM");
    Connection editor(file, Access::read_write);
    // A negative cache size is in KiB, so there is room for about 100 MB. The photo can stay in
    // memory within the open transaction, and the file's size on disk doesn't tell of it.
    editor.execute("PRAGMA cache_size = -100000; BEGIN");
    editor.run("INSERT INTO photo (data) VALUES (?)", Bytes(photo));
    EXPECT_TRUE(editor.query("SELECT * FROM v").step());
}

// The journal's format is that of SQLite's documentation: a header, then the name with its length,
// the sum of its bytes and the magic number.
TEST(Handles, a_journal_deletes_no_other_file) {
    const Testing::Temporary_folder folder;
    const std::string file = folder.file("site.gpkg"), diary = folder.file("diary.txt");
    {
        Connection made(file, Access::create);
        made.execute("PRAGMA page_size = 4096; CREATE TABLE t (a)");
    }
    std::ofstream(diary) << "private";
    const std::string magic = "\xd9\xd5\x05\xf9\x20\xa1\x63\xd7";
    const auto number = [](std::uint32_t value) {
        return std::string{char(value >> 24), char(value >> 16), char(value >> 8), char(value)};
    };
    const auto pages = std::uint32_t(std::filesystem::file_size(file) / 4096);
    // After the magic number come no records, a nonce, the database's number of pages, a sector
    // size of 512 and a page size of 4096. The header is then padded to a full sector, behind
    // which SQLite goes on reading.
    std::string journal =
        magic + number(0) + number(1) + number(pages) + number(512) + number(4096);
    journal.resize(512);
    std::uint32_t sum = 0;
    for (const char c : diary)
        sum += std::uint32_t(c);
    // Page 262,145 holds the byte at 1 GiB that SQLite uses for locks, so it is never journaled.
    // Its number therefore marks the name of a super-journal, here the diary.
    journal += number(0x40000000 / 4096 + 1) + diary + number(std::uint32_t(diary.size())) +
               number(sum) + magic;
    std::ofstream(file + "-journal", std::ios::binary) << journal;

    // The first read finds the journal and rolls it back. SQLite deletes a super-journal when no
    // journal listed in it refers back to it, and a diary lists none, so it would go.
    Connection(file, Access::read_write).execute("SELECT * FROM t");
    EXPECT_TRUE(std::filesystem::exists(diary));
}

TEST(Handles, wait_for_no_pipe_in_the_place_of_a_journal) {
    const Testing::Temporary_folder folder;
    const std::string file = folder.file("site.gpkg");
    Connection(file, Access::create).execute("CREATE TABLE t (a)");
    // Opening a pipe to read waits until somebody opens it to write, which nobody does here.
    // Opening the database must therefore fail without trying that.
    ASSERT_EQ(mkfifo((file + "-journal").c_str(), 0600), 0);
    EXPECT_THROW(Connection(file, Access::read_write).execute("SELECT * FROM t"),
                 Common::Sqlite_exception);
}

TEST(Handles, bind_by_name_and_clean_up_their_files) {
    const Testing::Temporary_folder folder;
    EXPECT_THROW(Connection(folder.file("a"), Access::read_write),
                 Common::Sqlite_cantopen_exception);
    {
        Connection db(folder.file("a"), Access::create);
        // In this mode SQLite keeps an empty journal file after a commit, so the folder is empty
        // at the end only if that file is deleted together with the database.
        db.set_journal_mode(Connection::Journal_mode::truncate);
        db.set_delete_on_close(true);
        db.run("CREATE TABLE t (a)");
        EXPECT_THROW(db.prepare("-- nothing"), Common::Sqlite_error_exception);
        // SQLite compiles only the first statement of a text. The rest must lead to an exception,
        // not be dropped silently.
        EXPECT_THROW(db.prepare("SELECT 1; DROP TABLE t"), Common::Sqlite_error_exception);

        Statement query = db.prepare("SELECT 1 AS a, 2 AS b, 3 AS a WHERE :x IS NOT NULL");
        EXPECT_EQ(query.find_column("A"), 0);
        // An unknown name gives the number 0, which SQLite refuses as out of range.
        EXPECT_THROW(query.bind(query.parameter(":y"), 1), Common::Sqlite_range_exception);
        EXPECT_FALSE(query.bind_all(nullptr).step());
        // An empty view like this has a null pointer, which SQLite would bind as NULL. The
        // condition tells the two apart, and so does the one for the blob below.
        EXPECT_TRUE(query.bind_all(std::string_view()).step());
        EXPECT_TRUE(query.bind_all(Bytes()).step());
    }
    EXPECT_TRUE(std::filesystem::is_empty(folder.path()));
}

// Root may write anywhere, so it becomes somebody else.
TEST(Handles, read_a_write_ahead_database_in_a_read_only_folder) {
    namespace fs = std::filesystem;
    const Testing::Temporary_folder folder;
    const auto make = [&](const fs::path& path) {
        Connection db(path, Access::create);
        db.set_journal_mode(Connection::Journal_mode::write_ahead);
        db.execute("CREATE TABLE t (a); INSERT INTO t VALUES (7)");
        // Copies the file and its log while the connection is open, as closing it merges the log.
        // So only the copies have data in a log that still has to be read.
        fs::copy(path, path.string() + ".copy");
        fs::copy(path.string() + "-wal", path.string() + ".copy-wal");
    };
    // `%25`, `?` and `#` have a meaning in a URI. They must be taken as they stand, or another
    // file would be opened.
    const fs::path path = fs::path(folder.path()) / "100%25 a?b#c";
    make(path);
    // SQLite can't create the index file of a write-ahead log in such a folder, which reading
    // normally needs.
    fs::permissions(folder.path(), fs::perms(0555));
    const uid_t user = geteuid();
    ASSERT_TRUE(user != 0 || seteuid(65534) == 0);
    {
        // Asks to write but gets a connection that can only read. The row is in the file itself,
        // since `make` closed its connection and so merged the log.
        Connection db(path, Access::read_write);
        Statement row = db.prepare("SELECT a FROM t");
        EXPECT_TRUE(row.step() && row[0].integer() == 7);
        EXPECT_EQ(db.file(), path);
        EXPECT_THROW(db.run("DELETE FROM t"), Common::Sqlite_readonly_exception);
    }
    // What is only in the log must not be missed.
    EXPECT_THROW(Connection(path.string() + ".copy", Access::read_only).run("SELECT a FROM t"),
                 Common::Sqlite_cantopen_exception);
    // The user must come back first, as only the owner of the folder or root may change its
    // permissions, and the folder can't be emptied without them.
    ASSERT_EQ(seteuid(user), 0);
    fs::permissions(folder.path(), fs::perms(0755));
}

TEST(Handles, lend_a_cached_statement_to_one_user_at_a_time) {
    Connection db(":memory:", Access::create);
    Statement first = db.cached("SELECT ?");
    ASSERT_TRUE(first.bind_all(1).step());
    // The cached statement is still in use by `first`, so this has to be another one. If it were
    // the same, `first` would be rewound and its row would no longer be 1.
    EXPECT_TRUE(db.cached("SELECT ?").bind_all(2).step());
    EXPECT_EQ(first[0].integer(), 1);

    // Gives the statement back to the cache. The next user must not find the 1 that was bound to
    // it, so its parameter reads as NULL.
    first = {};
    Statement again = db.cached("SELECT ?");
    ASSERT_TRUE(again.step());
    EXPECT_TRUE(again[0].is_null());
}

TEST(Names, never_escape_their_quotes) {
    Connection db(":memory:", Access::create);
    // These names hold quotes, commas or SQL. If one of them closed its quotes too early, the
    // query would fail or have more than the two columns expected. `quote_name` takes a name that
    // is already quoted for what it encloses, whereas `quote_bare_name` keeps its quotes as part
    // of the name.
    for (const std::string name : {"a b", "\"", "'", "a\"b", "\"a\", (select 1), \"b\"", "\"a\"\"",
                                   "'a' , 'b'", "\"quoted \"\" one\"", "'it''s'"}) {
        const Statement query =
            db.prepare("SELECT 1 AS " + quote_name(name) + ", 2 AS " + quote_bare_name(name));
        ASSERT_EQ(query.column_count(), 2) << name;
        EXPECT_EQ(query.column_name(0), unquote_name(name));
        EXPECT_EQ(query.column_name(1), name);
    }
    // Stays without quotes, since "*" in quotes would be the name of a column.
    EXPECT_EQ(quote_name("*"), "*");
    EXPECT_TRUE(is_keyword("Where"));
    EXPECT_FALSE(is_keyword("tiles"));
}

} // namespace
} // namespace Vorl_runtimecore::Sqlite_rs

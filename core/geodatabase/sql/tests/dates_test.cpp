/*
 * Checks that dates keep their meaning on the way from a Date_time to the text in a GeoPackage and
 * back, and that clauses compare them as moments or as days. The tests run once per time zone,
 * because a day goes by the process's clock while a time is stored in UTC. Most of them fill a
 * table "notes" and compare the ids that a clause finds with a list, so the order in which rows
 * are inserted decides the expected numbers.
 */
#include "core/common/local_days.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/sql/stored_dates.h"
#include "testing/gdb/geopackage.h"
#include "testing/temporary_folder.h"
#include "testing/time_zone.h"

#include <gmock/gmock.h>

namespace Vorl_runtimecore::Geodatabase {
namespace {

using Common::Date_time;
using testing::ElementsAre;
using Ids = std::vector<std::int64_t>;

// A text that cannot be read throws here, so a mistyped date fails the test instead of being
// compared.
Date_time moment(const char* text) {
    return read_date_text(text).value().moment();
}

class Dates : public testing::TestWithParam<const char*> {
protected:
    // `columns` is pasted into the statement and followed by a closing parenthesis. A caller can
    // therefore end the table itself and add further statements, if it leaves the last parenthesis
    // open: "seen DATETIME); insert into notes (seen) values ('2026-05-03'".
    std::shared_ptr<Table> open_package(const std::string& columns) {
        const std::string path = folder_.file("a.gpkg");
        Testing::write_geopackage(path, R"(
            insert into gpkg_contents (table_name, data_type) values ('notes', 'attributes');
            create table notes (id INTEGER PRIMARY KEY, )" +
                                            columns + ')');
        return Database::open_database(path)->open<Table>("notes");
    }

    // Returns the text in the row with the highest id, which is the one inserted last. The cast
    // shows what is in the file, where reading the field would give a Date_time.
    static std::string stored(Table& table, const std::string& column) {
        auto text = table.open_database_()->query("select cast(" + column +
                                                  " as text) from notes order by id desc");
        return text.next() ? text[0].as<std::string>() : "";
    }

    // Sorted by id, since the lists are compared element by element.
    static Ids found(Table& table, const std::string& clause) {
        Ids ids;
        for (Cursor rows = table.query({"", clause, "id"}); rows.next();)
            ids.push_back(rows.get_id());
        return ids;
    }

    // Declared first, so that the zone is set before a test opens a file and is given up after the
    // folder.
    const Testing::Time_zone zone_{GetParam()};
    const Testing::Temporary_folder folder_;
};

INSTANTIATE_TEST_SUITE_P(, Dates, testing::ValuesIn(Testing::time_zones));

TEST_P(Dates, are_written_as_other_programs_read_them) {
    const auto notes = open_package("due DATE, seen DATETIME");
    // The last two are days on which clocks in Cairo skipped midnight.
    for (const char* day : {"0001-01-01", "1500-03-01", "1950-07-01", "2024-02-29", "9999-12-31",
                            "2010-04-30", "2024-04-26"}) {
        Date_time value = Common::start_of_local_day(read_date_text(day)->day);
        // What was read is saved again. A conversion that slips by an hour at the edge of a day
        // may still give the right text once, but a repeated slip would reach another day.
        for (int save = 0; save < 3; ++save) {
            const std::int64_t id = notes->insert({{"due", value}});
            EXPECT_EQ(stored(*notes, "due"), day);
            Cursor row = notes->query({"", "id = " + std::to_string(id)});
            ASSERT_TRUE(row.next());
            value = row["due"].as<Date_time>();
        }
    }
    // A DATETIME keeps its milliseconds and is written in UTC, whatever the zone of the clock.
    notes->insert({{"seen", moment("1500-03-01T12:34:56.789Z")}});
    EXPECT_EQ(stored(*notes, "seen"), "1500-03-01T12:34:56.789Z");
}

TEST_P(Dates, compare_alike_in_both_kinds_of_files) {
    // Rows 3 and 4 lie a minute before and after this moment, so CURRENT_TIMESTAMP falls between
    // them as long as the test takes less than a minute.
    const auto now = std::chrono::floor<std::chrono::seconds>(
        std::chrono::milliseconds(Date_time::now().to_unix_milliseconds()));
    const Row_values rows[] = {{{"seen", moment("2010-01-01T00:00:00Z")}},
                               {{"seen", moment("2010-01-01T08:00:00Z")}},
                               {{"seen", Date_time(now - std::chrono::minutes(1))}},
                               {{"seen", Date_time(now + std::chrono::minutes(1))}},
                               {{"seen", Row_value()}}};
    Table_definition definition;
    definition.set_name("notes");
    definition.add_field({"id", Value_type::object_id});
    definition.add_field({"seen", Value_type::date});
    const auto geodatabase = Database::create_memory_database()->create(definition);
    const auto package = open_package("seen DATETIME");

    // Differences are in days: 08:00 less 02:00 is six hours, or 0.25, which finds row 2. Row 5 is
    // null and drops out of comparisons such as `seen > -1e12`, but in a `case` it takes the else
    // branch, where its id passes `> 0`. In the subquery, `id - 1 = 0` must remain plain
    // arithmetic although `seen` stands beside it.
    const std::pair<const char*, Ids> cases[] = {
        {"seen < CURRENT_TIMESTAMP", {1, 2, 3}},
        {"CURRENT_TIMESTAMP < (Seen)", {4}},
        {"seen > current_timestamp - 1 /* day */ and seen is not null", {3, 4}},
        {"seen < '2010-01-01'", {}},
        {"seen = '2010-01-01' or \"notes\".seen = timestamp '2010-01-01 09:00:00+01:00'", {1, 2}},
        {"not seen between date '2010-01-01' and '2010-01-01 08:00'", {3, 4}},
        {"seen in ('2010-01-01', date '2010-01-02', null)", {1}},
        {"seen <= datetime('2010-01-01', '+8 hours') -- not later", {1, 2}},
        {"seen <= julianday('2010-01-01 08:00')", {1, 2}},
        {"seen >= 1262332800000 and seen < 1.3e12", {2}}, // milliseconds, as a field gives them
        {"seen > -1e12", {1, 2, 3, 4}},
        {"seen is not distinct from null or seen <> '2010-01-01' and id < 3", {2, 5}},
        {"case when seen > '2011-01-01' then 1 else 0 end = 1", {3, 4}},
        {"CURRENT_TIMESTAMP - seen >= 14", {1, 2}},
        {"seen + 14 <= CURRENT_TIMESTAMP and CURRENT_DATE > notes.seen + 14", {1, 2}},
        {"(CURRENT_DATE - (seen - 7)) / 7 between 0 and 2", {3, 4}},
        {"abs(current_timestamp - seen) < 1", {3, 4}},
        {"seen - timestamp '2010-01-01 02:00:00' = 0.25", {2}},
        {"julianday('now') - seen < 1", {3, 4}},
        {"seen between '2010-01-02' - 1 and date '2010-01-01' + 0.5", {1, 2}},
        {"case when seen - 1 < '2010-01-01' then -1 else id end > 0", {3, 4, 5}},
        {"id = (select max(id) from notes where seen is not null and id - 1 = 0)", {1}},
    };
    for (Table* const table : {geodatabase.get(), package.get()}) {
        // The table is still empty, so the exception comes from the literal in the clause and not
        // from a stored value. A year alone is no date, and neither is February 30.
        for (const char* clause : {"seen = 'soon'", "seen > date '2010-02-30'", "'2010' = seen"})
            EXPECT_THROW(table->query({"", clause}), Invalid_date_exception) << clause;
        for (const Row_values& row : rows)
            table->insert(row);
        for (const auto& [clause, ids] : cases)
            EXPECT_EQ(found(*table, clause), ids) << clause;
    }
}

TEST_P(Dates, without_a_time_compare_as_days_of_the_clock) {
    const auto notes = open_package("due DATE");
    const auto today = Common::local_day_of(Date_time::now());
    // Yesterday, today and tomorrow become rows 1 to 3, and the leap day below becomes row 4.
    for (const int days : {-1, 0, 1})
        notes->insert({{"due", Common::start_of_local_day(today + std::chrono::days(days))}});
    notes->insert({{"due", Common::start_of_local_day(read_date_text("2024-02-29")->day)}});
    EXPECT_THAT(found(*notes, "due = CURRENT_DATE"), ElementsAre(2));
    // Today's row is not later than now, because a day counts from its first moment.
    EXPECT_THAT(found(*notes, "due > CURRENT_TIMESTAMP"), ElementsAre(3));
    EXPECT_THAT(found(*notes, "due between current_date - 1 and current_date"), ElementsAre(1, 2));
    EXPECT_THAT(found(*notes, "due = date '2024-02-29'"), ElementsAre(4));
    const Date_time day = Common::start_of_local_day(read_date_text("2024-02-29")->day);
    // A time within the day still equals the day. In UTC its text may name another date: noon in a
    // zone 13 hours ahead is 23:00 of the day before.
    const std::string noon = to_geopackage_time(day + std::chrono::hours(12));
    EXPECT_THAT(found(*notes, "due = '" + noon + "'"), ElementsAre(4));
    const std::string milliseconds = std::to_string(day.to_unix_milliseconds());
    EXPECT_THAT(found(*notes, "due = " + milliseconds), ElementsAre(4));

    // The first moment of today, written in UTC.
    std::string midnight = to_geopackage_time(Common::start_of_local_day(today)).substr(0, 19);
    // Cuts the milliseconds and the Z and puts a space for the T, as "2026-05-02T16:00:00.000Z"
    // becomes "2026-05-02 16:00:00". With the T and no Z it would be read as local time.
    midnight = "timestamp '" + midnight.replace(10, 1, " ") + "'";
    // The boundary is exact: today's row belongs to `>=` and not to `<`. Eight hours ahead of UTC,
    // today's midnight is 16:00 of yesterday there, so comparing only the written dates would take
    // in row 1 as well.
    const std::pair<std::string, Ids> cases[] = {
        {"due >= " + midnight, {2, 3}},
        {"due < " + midnight, {1, 4}},
        {midnight + " = due", {2}},
        {"due between " + midnight + " and " + midnight, {2}},
        {"due in (" + midnight + ", date '2024-02-29')", {2, 4}},
        {"due = timestamp '2024-02-29 00:00:00'", {4}}, // as some programs write a day
    };
    for (const auto& [clause, ids] : cases)
        EXPECT_EQ(found(*notes, clause), ids) << clause;
}

// At any hour, the clock shows another day than UTC's in one of these zones.
class Today : public Dates {};
// The first is 14 hours ahead of UTC and the second, despite its plus sign, 12 hours behind. From
// 10:00 UTC the first shows the next day, and before 12:00 UTC the second shows the previous one.
INSTANTIATE_TEST_SUITE_P(, Today, testing::Values("Pacific/Kiritimati", "Etc/GMT+12"));

TEST_P(Today, is_the_same_wherever_a_clause_about_days_names_it) {
    const auto notes = open_package("due DATE, seen DATETIME");
    const auto today = Common::local_day_of(Date_time::now());
    // Yesterday is row 1, today row 2 and tomorrow row 3, up to row 9 for today plus seven days.
    for (int days = -1; days <= 7; ++days)
        notes->insert({{"due", Common::start_of_local_day(today + std::chrono::days(days))},
                       {"seen", Date_time::now()}});
    // CURRENT_DATE has to be the clock's day wherever the clause compares `due`, even inside
    // `date()` or `strftime()`, or behind a condition on `seen` or a subquery. The seven days from
    // today are rows 2 to 8. The last clause names no column of days, so there it is UTC's day,
    // like that of `seen`.
    const std::pair<const char*, Ids> cases[] = {
        {"due >= CURRENT_DATE and due < date(CURRENT_DATE, '+7 days')", {2, 3, 4, 5, 6, 7, 8}},
        {"strftime('%m-%d', due) = strftime('%m-%d', current_date)", {2}},
        {"julianday(due) - julianday(CURRENT_DATE) = 1", {3}},
        {"due = (CURRENT_DATE + 1)", {3}},
        {"due - 1 = CURRENT_DATE", {3}},
        {"due - CURRENT_DATE = 1", {3}},
        {"seen is not null and due = date(CURRENT_DATE, '+1 day')", {3}},
        {"id in (select id from notes) and due = date(CURRENT_DATE, '+1 day')", {3}},
        {"date(seen) = date(CURRENT_DATE) and id = 1", {1}}, // times are in UTC
    };
    for (const auto& [clause, ids] : cases)
        EXPECT_EQ(found(*notes, clause), ids) << clause;
}

TEST_P(Dates, take_the_days_of_another_column) {
    // The third row keeps its text in an INTEGER column, as SQLite cannot convert it. Arithmetic
    // would read it as 14, but it must not count as a number of days.
    const auto notes = open_package("seen DATETIME, days INTEGER);"
                                    "insert into notes (seen, days) values "
                                    "('2010-01-01T00:00:00Z', 7), ('2010-01-01T00:00:00Z', 14),"
                                    "('2010-01-01T00:00:00Z', '14 or so'");
    // January 1 plus 7 days is January 8, before the 15th, while plus 14 it is the 15th itself:
    // hence row 1 for `<` and row 2 for `=`. In the last clause 7 * 2 is not above 14, and 7 days
    // before January 1 is December 25. Its missing spaces check that words are told apart at
    // quotes and signs.
    const std::pair<const char*, Ids> cases[] = {
        {"seen + days < '2010-01-15'", {1}},
        {"'2010-01-15' <= days + seen", {2}},
        {"seen = '2010-01-15' - notes.days", {2}},
        {"seen >= date '2010-01-15' - 14 and id < 3", {1, 2}},
        {"seen < date '2010-01-15' - 14", {}},
        {"not\"days\" * 2 > 14 and'2009-12-25'=seen-days", {1}},
    };
    for (const auto& [clause, ids] : cases)
        EXPECT_EQ(found(*notes, clause), ids) << clause;
}

TEST_P(Dates, of_other_programs_are_the_moments_that_these_mean) {
    const auto notes = open_package("seen DATETIME);"
                                    "insert into notes (seen) values "
                                    "('2026-05-03T08:30:00.000')," // GDAL, if it knows no zone
                                    "('2026-05-03 00:30:00'),"     // SQLite's CURRENT_TIMESTAMP
                                    "('2026-05-03T00:30:00Z'),"
                                    "('2026-05-03T08:30:00.000+08:00'),"
                                    "('2026-05-03'),"
                                    "('9999-12-31T23:59:59.000'");
    const Date_time midnight = Common::start_of_local_day(read_date_text("2026-05-03")->day);
    // 510 minutes are 08:30 by the clock, for the row with a T and no offset. The next three are
    // one moment in UTC: 08:30 at +08:00 is 00:30.
    const Date_time local = midnight + std::chrono::minutes(510), utc = moment("2026-05-03 00:30");
    Cursor rows = notes->query({"", "", "id"});
    // Stops before row 6, whose moment in UTC lies beyond the year 9999 where the clock is behind
    // UTC. Only the comparison below covers it.
    for (const Date_time expected : {local, utc, utc, utc, midnight}) {
        ASSERT_TRUE(rows.next());
        EXPECT_EQ(rows["seen"].as<Date_time>(), expected) << rows.get_id();
    }
    // Milliseconds name a moment without a text, so these cases do not depend on how a literal is
    // read.
    const auto number = [](Date_time time) { return std::to_string(time.to_unix_milliseconds()); };
    const std::pair<std::string, Ids> cases[] = {
        {"seen = " + number(local), {1}},
        {"seen = timestamp '2026-05-03 00:30:00'", {2, 3, 4}},
        {"seen = " + number(midnight), {5}},
        {"seen > '9999-12-30'", {6}},
        {"strftime('%H:%M', notes.seen) = '00:30'", {2, 3, 4}},
        {"julianday(time(seen)) = julianday(time('" + to_geopackage_time(local) + "'))", {1}},
    };
    for (const auto& [clause, ids] : cases)
        EXPECT_EQ(found(*notes, clause), ids) << clause;
}

// As people type them in another program's table.
TEST_P(Dates, that_are_none_count_as_null) {
    // The index is on `planned` alone, so that `due` and `seen` show the behaviour without one.
    // The helper closes the last row's parenthesis.
    const auto notes =
        open_package("due DATE, seen DATETIME, planned DATE);"
                     "create index notes_planned on notes (planned);"
                     "insert into notes (due, seen, planned) values "
                     "('2024-02-29', '2024-02-29', '2024-02-29'), "
                     "('31/12/2019', '31/12/2019', '31/12/2019'), (null, null, null");
    for (const std::string column : {"due", "seen"}) {
        // As a text, '31/12/2019' is greater than '2020-01-01', because 3 comes after 2, so plain
        // SQL would find row 2 with `>=`. Counting as null, it also stays out of `not between` and
        // `not in`, which a null does not satisfy.
        const std::pair<std::string, Ids> cases[] = {
            {" is null", {2, 3}},
            {" isnull", {2, 3}},
            {" is not null", {1}},
            {" not null", {1}},
            {" >= date '2020-01-01'", {1}},
            {" >= '2020-01-01'", {1}},
            {" <= CURRENT_DATE", {1}},
            {" not between '2025-01-01' and '2026-01-01'", {1}},
            {" not in ('2025-01-01')", {1}},
        };
        for (const auto& [condition, ids] : cases)
            EXPECT_EQ(found(*notes, column + condition), ids) << column << condition;
    }
    // What is looked up in an index is what is stored there.
    EXPECT_THAT(found(*notes, "planned is null"), ElementsAre(3));
}

} // namespace
} // namespace Vorl_runtimecore::Geodatabase

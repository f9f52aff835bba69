/*
 * Tests the helpers under the runtime: reading and writing JSON, dates in text, replies of
 * services, the log, scratch folders and the search for the install folder. Each slot stands
 * alone, but several change state of the whole process, such as the time zone, the current
 * directory, the path of the settings or the peak of memory. Such a slot sets that state before it
 * makes the object under test, so the order of lines within a slot matters.
 */
#include "core/common/json_exception.h"
#include "core/common/json_object.h"
#include "core/common/report.h"
#include "runtime_qt/core/date_text.h"
#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/core/kartix_runtime_impl.h"
#include "runtime_qt/core/scratch_folder.h"
#include "runtime_qt/core/service_error.h"
#include "testing/peak_memory.h"
#include "testing/time_zone.h"
#include "utility_qt/file_utility.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QSettings>
#include <QTemporaryDir>
#include <QTest>

#include <sys/file.h>

#include <cmath>

using namespace VorlRuntimeQt;

class TestRuntimeCore : public QObject {
    Q_OBJECT

private slots:
    void readsAndWritesJson_data() {
        QTest::addColumn<QString>("text");
        QTest::addColumn<bool>("read");
        QTest::addColumn<QString>("written");
        const auto row = [](const char* name, QString text, bool read, QString written) {
            QTest::newRow(name) << text << read << written;
        };
        row("empty object", "{}", true, "{}");
        row("no text", "", false, "{}");
        row("array as root", "[]", false, "{}");
        row("null keeps its place", "{\"p\":[1,2,null,4]}", true, "{\"p\":[1,2,null,4]}");
        // Both values of a repeated key are kept, and the later one is written first.
        row("key twice", "{\"a\":1,\"a\":2}", true, "{\"a\":2,\"a\":1}");
        // Keys come out sorted, an empty key is allowed, and the text after the closing brace is
        // ignored.
        row("sorted", "{\"b\":{\"\":\"\"},\"a\":[true,1.5]} x", true,
            "{\"a\":[true,1.5],\"b\":{\"\":\"\"}}");
        // This is 2^53 + 1, which a double cannot hold: read as one, it would come back ending in
        // 992.
        row("64 bits", "{\"a\":9007199254740993}", true, "{\"a\":9007199254740993}");
        // A failed read still leaves the members that were complete before the cut. So `a` stays
        // and the unfinished `b` is dropped.
        row("cut short", "{\"a\":1,\"b\":[2,", false, "{\"a\":1}");
        // A reader that recursed once for each bracket could run out of stack here; this one has
        // to return false.
        row("nested without end", "{\"a\":" + QString(200'000, u'['), false, "{}");
    }

    void readsAndWritesJson() {
        QFETCH(QString, text);
        QVariantMap map;
        QTEST(JSON_helper::load_JSON(map, text), "read");
        QTEST(JSON_helper::variant_map_to_JSON(map), "written");
    }

    void textsNameMoments() {
        const auto utc = [](const char* time) {
            return std::optional(QDateTime::fromString(time, Qt::ISODate).toMSecsSinceEpoch());
        };
        // A local time that the clocks skipped is read with the offset from before the change:
        // 0:30 in São Paulo at -3 is 03:30 UTC, and 2:30 in Berlin at +1 is 01:30 UTC. An offset
        // in the text wins over the zone, so 0:30-02:00 is 02:30 UTC. An empty moment means that
        // the text must be refused.
        const struct {
            const char* zone;
            const char* text;
            std::optional<qint64> moment;
        } cases[] = {
            // In this night, clocks went from 0:00 to 1:00.
            {"America/Sao_Paulo", "2017-10-15", utc("2017-10-15T03:00:00Z")},
            {"America/Sao_Paulo", " 20171015 ", utc("2017-10-15T03:00:00Z")},
            {"America/Sao_Paulo", "2017-10-15 00:00", utc("2017-10-15T03:00:00Z")},
            {"America/Sao_Paulo", "2017-10-15T00:30:00", utc("2017-10-15T03:30:00Z")},
            {"America/Sao_Paulo", "2017-10-15T00:30:00-02:00", utc("2017-10-15T02:30:00Z")},
            {"America/Sao_Paulo", "20171015013000", utc("2017-10-15T03:30:00Z")},
            {"America/Sao_Paulo", "20171014T233000", utc("2017-10-15T02:30:00Z")},
            {"Europe/Berlin", "2026-03-29T02:30:00", utc("2026-03-29T01:30:00Z")},
            {"Europe/Berlin", "1774747800000", utc("2026-03-29T01:30:00Z")},
            {"Europe/Berlin", "2017", {}},
            {"Europe/Berlin", "20171315", {}},
            {"Europe/Berlin", "2017-02-30", {}},
            {"Europe/Berlin", "soon", {}},
            {"Europe/Berlin", "", {}},
        };
        for (const auto& [zone, text, moment] : cases) {
            // Made before the call, because a text without an offset is read as local time.
            const Testing::Time_zone here(zone);
            QVERIFY2(moment_in_text(text) == moment, text);
        }
    }

    // Packed, these 36 MB are 36 KB. As values they would take 1.4 GB.
    void textsThatWouldFillTheMemoryAreRefused() {
        const QByteArray many = "{\"a\":[0" + QByteArray(",{}").repeated(12'000'000) + "]}";
        // Taken once `many` exists, so its own 36 MB do not count. The copy as a QString does,
        // with two bytes for each character, or 72 MB.
        const double before = Testing::peak_megabytes();
        QVariantMap map;
        QVERIFY(!JSON_helper::load_JSON(map, QString::fromLatin1(many)));
        // Unlike a text that is cut short, one that is refused for its size leaves nothing in the
        // map.
        QVERIFY(map.isEmpty());
        const std::string_view text(many.constData(), std::size_t(many.size()));
        // The core's own reader has to refuse the same text, with an exception of its own type.
        QVERIFY_EXCEPTION_THROWN(Vorl_runtimecore::Common::JSON_object{text},
                                 Vorl_runtimecore::Common::JSON_too_large_exception);
        // Each object may become a layer's description.
        const QString layers = "{\"layers\":[{}" + QString(",{}").repeated(600'000) + "]}";
        QVERIFY(!JSON_helper::load_JSON(map, layers));
        QVERIFY(Testing::peak_megabytes() - before < 700);
        // The start up to the first `{}` has 13 characters and each further `,{}` has 3, so this
        // cut leaves 1 + 300,000 objects. That many are accepted, while the 600,001 above are not.
        QVERIFY(JSON_helper::load_JSON(map, layers.left(900'013) + "]}"));
    }

    void anyTextSurvivesAsKeyAndValue() {
        QVariantMap map;
        // These hold what a writer could spoil: quotes, backslashes, control characters, a
        // character beyond 16 bits, and a `%1` that `QString::arg` would replace.
        for (const char* text : {"\"a\" or \"b\"", "\"\"", "a\\b\r\n\t\x01", "Zürich 🌍", "%1"})
            map.insert(text, text);
        // One third comes back equal only if enough digits are written.
        map.insert("third", 1.0 / 3);
        const QString json = JSON_helper::variant_map_to_JSON(map);
        // Qt's parser reads the text first, so that a mistake shared by our writer and reader
        // cannot cancel itself out.
        QCOMPARE(QJsonDocument::fromJson(json.toUtf8()).object().toVariantMap(), map);
        QVariantMap back;
        QVERIFY(JSON_helper::load_JSON(back, json));
        QCOMPARE(back, map);
        // JSON has no NaN, so it is written as null, like a null string.
        QCOMPARE(
            JSON_helper::variant_list_to_JSON({std::nan(""), QString(), QStringList{"a", "b"}}),
            "[null,null,[\"a\",\"b\"]]");
    }

    void classifiesReplies() {
        // The member before `error` makes the check pass over nested values to find it.
        const auto error = [](QByteArray members) {
            return "{\"a\":[{}],\"error\":{" + members + "}}";
        };
        // With code 400 the details decide: 0 without any, 1 for unauthorized access, 4 for a
        // wrong login. An error without a code gives 8. A 498 counts as 2 only in the reply's own
        // `error`; one level down, in `a`, the result is 3.
        const std::pair<QByteArray, int> cases[] = {
            {"<html>", 3},
            {"{}", 0},
            {"[1]", 0},
            {"{\"a\":{\"error\":{\"code\":498}}}", 3},
            {error("\"code\":400"), 0},
            {error("\"code\":400,\"details\":[\"x\",\"unauthorized access\"]"), 1},
            {error("\"code\":400,\"details\":[\"Invalid username or password.\"]"), 4},
            {error("\"code\":200"), 4},
            {error("\"code\":401"), 1},
            {error("\"code\":499"), 1},
            {error("\"code\":498"), 2},
            {error("\"code\":500"), 3},
            {error("\"message\":\"m\""), 8},
        };
        for (const auto& [reply, code] : cases)
            QVERIFY2(static_cast<int>(JSON_helper::check_reply(reply)) == code, reply);
    }

    void serviceErrorReadsRepliesAndItsOwnForm() {
        ServiceError error;
        QCOMPARE(error.toJson(), "{\"error\":{\"code\":-1,\"details\":null,\"message\":null}}");
        // A service may send `description` in place of `message`, and details as a list, which is
        // joined with spaces. The copy then reads the form that `toJson` writes.
        error.fromJson(
            "{\"error\":{\"code\":498,\"description\":\"d\",\"details\":[\"one\",\"two\"]}}");
        ServiceError copy;
        copy.fromJson(error.toJson());
        QCOMPARE(copy.code(), 498);
        QCOMPARE(copy.message(), "d");
        QCOMPARE(copy.details(), "one two");
        // The text has the word but is no JSON, so what the copy held before must be gone.
        copy.fromJson("an \"error\" page");
        QVERIFY(copy.isEmpty());

        // Overlong texts keep their start and lose the rest somewhere on the way through `toJson`
        // and `fromJson`.
        const QString word(1'000'000, u'a');
        copy.fromJson(ServiceError(400, word, word).toJson());
        for (const QString& text : {copy.message(), copy.details()})
            QVERIFY(text.startsWith("aaa") && text.size() < 10'000);
    }

    void takesTheCoresReportsIntoTheLog() {
        Kartix_runtime_impl::instance();
        // The expected message must be announced before it comes; the test fails if it does not
        // come.
        QTest::ignoreMessage(QtWarningMsg, "Tile 7 of a.tpk is damaged.");
        Vorl_runtimecore::Common::report("Tile %d of %s is damaged.", 7, "a.tpk");
    }

    void removesOnlyTheFoldersOfProcessesThatAreGone() {
        // Both folders carry the prefix that the cleanup looks for, and both get an `in-use` file.
        // They differ only in the lock taken below.
        const QTemporaryDir dead(QDir::temp().filePath("kartix-scratch-XXXXXX"));
        const QTemporaryDir alive(QDir::temp().filePath("kartix-scratch-XXXXXX"));
        for (const QTemporaryDir* folder : {&dead, &alive}) {
            QVERIFY(QDir(folder->path()).mkpath("cache"));
            QVERIFY(FileUtility::writeFile(folder->filePath("cache/rows"), "x"));
            QVERIFY(FileUtility::writeFile(folder->filePath("in-use"), ""));
        }
        QFile mark(alive.filePath("in-use"));
        // A `flock` lock belongs to this opening of the file, so it also holds against a second
        // opening in the same process. That lets the test play another living process, as long as
        // `mark` stays open.
        QVERIFY(mark.open(QIODevice::ReadWrite) && ::flock(mark.handle(), LOCK_EX) == 0);
        const QString own = scratch_folder();
        remove_abandoned_scratch_folders();
        QVERIFY(QDir(own).exists());
        QVERIFY(!QDir(dead.path()).exists());
        QVERIFY(QFile::exists(alive.filePath("cache/rows")));
    }

    void findsTheInstallFolder() {
        const QTemporaryDir folder;
        QVERIFY(QDir::setCurrent(folder.path()));
        // Sends the user's settings to the temporary folder, so that real ones neither affect the
        // test nor are changed by it.
        QSettings::setPath(QSettings::IniFormat, QSettings::UserScope, folder.path());

        Kartix_runtime_impl unconfigured; // is that of the tree that holds this program
        QVERIFY(unconfigured.is_install_ok());
        QVERIFY(QDir(unconfigured.install_directory()).exists("resources/symbols"));
        QCOMPARE(unconfigured.error(false), "");

        // The temporary object writes its value at the end of the statement, before `stored` is
        // made.
        QSettings(QSettings::IniFormat, QSettings::UserScope, "Vorl",
                  "Kartix Runtime SDK for Qt 10.2.6")
            .setValue("Settings/InstallDir", "/no/such");
        Kartix_runtime_impl stored;
        // A stored folder is taken even if it does not exist, and is then reported as not in
        // order.
        QCOMPARE(stored.runtime_dir(), "/no/such/KartixRuntime10.2.6");
        QVERIFY(!stored.is_install_ok());
        QCOMPARE(stored.runtime_binary_path("tool"), "");

        const QString binaries = QDir::currentPath() + "/KartixRuntime10.2.6/server64/bin";
        QVERIFY(QDir().mkpath(binaries) && FileUtility::writeFile(binaries + "/tool", "x"));
        // The settings still say `/no/such`, but the current directory now holds a runtime and is
        // found instead.
        QCOMPARE(Kartix_runtime_impl().install_directory(), QDir::currentPath());
        stored.set_install_directory(".");
        // The result is the directory that holds the tool, not the path of the tool itself.
        QCOMPARE(stored.runtime_binary_path("tool"), binaries);
        // Leaves `folder` before its destructor deletes it.
        QDir::setCurrent("/");
    }
};

QTEST_GUILESS_MAIN(TestRuntimeCore)
#include "tst_runtime_core.moc"

/*
 * Checks how a record's rows turn JSON into members and back. `Road` gives its rows different
 * rules for keys that are missing, null or empty, and `Town` holds a list of roads, so that
 * reading, writing and comparing also go through a nested record.
 */
#include "runtime_qt/core/record.h"

#include <QtTest>

using namespace VorlRuntimeQt;

namespace {

enum class Surface { unknown, gravel, paved };
const Literals<Surface> surfaces{Surface::unknown,
                                 {{Surface::gravel, "gravel"}, {Surface::paved, "paved"}}};

struct Road : Json_record<Road> {
    static const Record<Road>& record() {
        using Row = Record<Road>::Row;
        static const Record<Road> rows{
            Row("name", &Road::name),
            Row("lanes", &Road::lanes).missing_is(-1).omits(-1),
            Row("width", &Road::width).keeps().never_written(),
            Row("surface", &Road::surface, surfaces).keeps_if_empty(),
            Row("ids", &Road::ids).keeps().omits_empty(),
            Row("tags", &Road::tags).omits_empty(),
        };
        return rows;
    }

    QString name;
    int lanes = -1;
    // NaN stands for a width that no text has set.
    double width = qQNaN();
    Surface surface = Surface::paved;
    QList<qint64> ids;
    QStringList tags;
};

struct Town : Json_record<Town> {
    static const Record<Town>& record() {
        static const Record<Town> rows{{"roads", &Town::roads}};
        return rows;
    }

    QList<Road> roads;
};

} // namespace

class RecordsTest : public QObject {
    Q_OBJECT

private slots:
    void eachRowTreatsAMissingKeyInItsOwnWay() {
        Road road;
        QVERIFY(road.isEmpty());
        road.fromJson(R"({"name":"A","lanes":0,"width":3.5,"surface":"gravel","ids":[1,2]})");
        QCOMPARE(road.toJson(), R"({"ids":[1,2],"lanes":0,"name":"A","surface":"gravel"})");
        // Name, lanes and tags are missing here: name becomes empty and lanes falls back to -1,
        // which is not written. Null and the empty string leave width at 3.5 and surface at
        // gravel.
        road.fromJson(R"({"width":null,"surface":"","ids":[5000000000]})");
        QCOMPARE(road.toJson(), R"({"ids":[5000000000],"name":"","surface":"gravel"})");
        QCOMPARE(road.width, 3.5);
        // Literals match by case, so this gives the fallback, not `paved` or the old gravel.
        road.fromJson(R"({"surface":"Paved"})");
        QCOMPARE(road.surface, Surface::unknown);
    }

    void nestedRecordsReadWhatTheyWrite() {
        Town town;
        town.fromJson(R"({"roads":[{"name":"A","tags":["x","y"]},{"lanes":2}]})");
        Town copy;
        copy.fromJson(town.toJson());
        QCOMPARE(copy.roads.value(0).tags, QStringList({"x", "y"}));
        QVERIFY(copy == town);
        // Width is not written, yet it counts in comparisons, where two NaN widths are equal.
        copy.roads[1].width = 1;
        QVERIFY(copy != town);
    }
};

QTEST_GUILESS_MAIN(RecordsTest)
#include "tst_records.moc"

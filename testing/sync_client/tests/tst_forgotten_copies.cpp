// Two tablets and somebody at the office change the same few features, while the service forgets
// the tablets' copies again and again, often after an upload without an answer.
// KARTIX_TEST_ENDURANCE adds seeds.

#include "testing/endurance.h"
#include "testing/feature_service/feature_service.h"
#include "testing/sync_client/tests/device.h"

#include <QTest>

#include <random>

using namespace Testing;

namespace {

using Request = FeatureService::Request;
using Trouble = FeatureService::Trouble;

constexpr int tabletCount = 2;
// Writers are numbered, 0 and 1 being the tablets, so the office gets the next number, 2. It never
// indexes m_tablets, which has no such element.
constexpr int theOffice = tabletCount;
const QStringList fields{"Note", "Count", "x"};

using Place = std::pair<QString, QString>; // the feature's id and the field
using Values = std::map<Place, QString>;

// Every row yields an entry for each field, a missing one as an empty string. Numbers become text
// too, so 5 and "5" compare as equal.
Values listed(const QVariantMap& rows) {
    Values values;
    for (auto row = rows.begin(); row != rows.end(); ++row) {
        for (const QString& field : fields)
            values[{row.key(), field}] = row->toMap()[field].toString();
    }
    return values;
}

// Plays random weeks against one service and keeps its own record beside it. Edits and syncs are
// followed by observe(), which finds out what has changed at the service and credits it to the
// writer who has just acted. noteKnown() then records how much of that a tablet's user can have
// seen, and checkEntries() and syncRenewed() judge the tablets by these records.
class Weeks {
public:
    explicit Weeks(unsigned seed) : m_random(seed), m_isPerLayer(seed % 2 == 0) {}

    void run() {
        // The first call credits all that the service starts with to the office. Without it the
        // first noteKnown() would find no changes to refer to.
        observe(theOffice);
        for (int tablet = 0; tablet < tabletCount; ++tablet) {
            m_tablets[tablet].device = std::make_unique<Device>(m_service.url());
            require(succeeds(tablet, "generate"), "it gets no copy");
            noteKnown(tablet, true);
        }
        for (int week = 0; week < 12; ++week) {
            const int tablet = below(tabletCount);
            work(tablet, 4);
            if (below(4) != 0) {
                constexpr Trouble troubles[] = {{Trouble::Cut, Trouble::Before},
                                                {Trouble::Cut, Trouble::After},
                                                {Trouble::CutBody, Trouble::After},
                                                {}};
                m_service.troubleNext(Request::Synchronize, troubles[below(4)]);
                sync(tablet);
                work(tablet, 4);
            }
            // With two renewals the copy is forgotten again after more edits. After the last one
            // work() gets 0 and makes none, since below(1) can only be 0.
            for (int renewals = 1 + below(2); renewals > 0; --renewals) {
                ask(tablet, "unregister");
                // This sync meets a copy that the service has just forgotten, so its success is
                // not required, only that no entry is lost.
                if (below(2) == 0)
                    sync(tablet);
                require(succeeds(tablet, "generate"), "it is not renewed");
                checkEntries(tablet);
                noteKnown(tablet, false);
                work(tablet, renewals == 1 ? 0 : 3);
            }
            for (int edits = below(2); edits > 0; --edits)
                enter(tablet, somePlace());
            syncRenewed(tablet);
        }
    }

    QString story() const { return m_story.join('\n'); }

private:
    // What the service has, and who has put it there as which of all changes.
    struct Served {
        QString value;
        int writer = theOffice;
        int change = 0;
    };

    // The numbers in known and basis are those of Served::change, so comparing them tells whether
    // a change came before or after what the user knew.
    struct Tablet {
        std::unique_ptr<Device> device;
        Values entered;                  // what the service has not had
        std::map<Place, int> known = {}; // the last change that its user can know of
        std::map<Place, int> basis = {}; // the same, when an edit that is not sent was made
    };

    // Gives 0 to limit - 1, so limit must be positive. std::mt19937 yields the same numbers
    // everywhere, which lets a seed repeat its story.
    int below(int limit) { return int(m_random() % unsigned(limit)); }
    Place somePlace() { return {QString::number(1 + below(3)), fields[below(3)]}; }

    QVariantMap ask(int tablet, const QString& verb, QVariantMap command = {}) {
        command["do"] = verb;
        return m_tablets[tablet].device->ask(command);
    }

    bool succeeds(int tablet, const QString& command) {
        Device& device = *m_tablets[tablet].device;
        // The same options go with each command. The outcome is taken from the closing message,
        // where the absence of "error" counts as success.
        device.send({{"do", command}, {"direction", 2}, {"perLayer", m_isPerLayer}});
        const QVariantMap end = device.end();
        m_story.append(QString("%1 %2: %3").arg(tablet).arg(command, jsonText(end)));
        return !end.contains("error");
    }

    Values shown(int tablet) { return listed(ask(tablet, "values")["values"].toMap()); }

    // What has changed at the service is this writer's.
    void observe(int writer) {
        // Takes the service's present rows and compares them with m_served. It has to run before
        // the next writer acts, or that one's name would be put to this change. A value that was
        // set again to what it was is no change.
        QVariantMap rows;
        for (FeatureService::Row row : m_service.rows(FeatureService::Observations)) {
            // x is lifted out of the geometry to stand beside the other fields, and rounded so
            // that its text matches the whole numbers that someValue() makes.
            row["x"] = qRound(row["geometry"].toMap()["x"].toDouble());
            rows[row["OBJECTID"].toString()] = row;
        }
        for (const auto& [place, value] : listed(rows)) {
            if (m_served[place].value != value) {
                m_served[place] = {value, writer, ++m_changes};
                m_story.append(QString("%1 sets %2 of %3 to %4 at the service")
                                   .arg(writer)
                                   .arg(place.second, place.first, value));
            }
            // An entry is done with as soon as the service holds the same value, whoever put it
            // there, and checkEntries() no longer asks for it.
            for (Tablet& tablet : m_tablets) {
                if (tablet.entered.contains(place) && tablet.entered[place] == value)
                    tablet.entered.erase(place);
            }
        }
    }

    // After a complete answer the user can know of every change, even where the tablet shows a
    // value of its own. Otherwise only places that show the service's value count. It relies on
    // m_served, so observe() must have run since the service last changed.
    void noteKnown(int tablet, bool isTold) {
        for (const auto& [place, value] : shown(tablet)) {
            if (isTold || m_served[place].value == value)
                m_tablets[tablet].known[place] = m_served[place].change;
        }
        if (isTold)
            m_tablets[tablet].basis.clear();
    }

    // Now and then somebody puts an earlier value back.
    QString someValue(const Place& place, bool isNew = false) {
        QStringList& former = m_former[place];
        // The counter is shared with observe(), so change numbers have gaps, but they still rise.
        // Here the number makes the values differ: 7 gives "note 7", a Count of 8 or an x of
        // 1476007. Count repeats after 100 numbers.
        const int number = ++m_changes;
        if (isNew || former.isEmpty() || below(3) != 0)
            former.append(place.second == "Note"    ? "note " + QString::number(number)
                          : place.second == "Count" ? QString::number(1 + number % 100)
                                                    : QString::number(1476000 + number));
        // Picks among the last three values: with five of them, index 4, 3 or 2. A new one is
        // always the last, just appended. The list is never empty here, because an empty one is
        // appended to first.
        return former[former.size() - 1 - (isNew ? 0 : below(qMin(3, int(former.size()))))];
    }

    void work(int tablet, int most) {
        for (int edits = below(most + 1); edits > 0; --edits) {
            if (below(2) == 0)
                enter(tablet, somePlace());
            else
                correct(somePlace());
        }
    }

    void enter(int number, const Place& place, bool isNew = false) {
        Tablet& tablet = m_tablets[number];
        const QString value = someValue(place, isNew);
        // Choosing what is already shown would be no edit, so nothing may be recorded for it.
        if (shown(number)[place] == value)
            return;
        const QVariantMap edit{{"id", place.first}, {"values", QVariantMap{{place.second, value}}}};
        require(ask(number, "choose", edit)["done"].toBool(), "an edit is refused");
        m_story.append(QString("%1 enters %2").arg(number).arg(jsonText(edit)));
        tablet.entered[place] = value;
        // Remembers what the user knew at this moment. If that was change 5 and the office then
        // makes change 9, syncRenewed() will not let this edit replace change 9.
        tablet.basis[place] = tablet.known[place];
        // The service may already hold this value without the tablet showing it. Then the entry is
        // dropped at once.
        observe(theOffice);
    }

    void correct(const Place& place) {
        const QString value = someValue(place);
        // The feature is looked up by its OBJECTID but edited by its GlobalID. Taking the first
        // row requires that features 1 to 3 stay in the service.
        FeatureService::Row row =
            m_service.rows(FeatureService::Observations, "OBJECTID = " + place.first)[0];
        FeatureService::Row change{{"GlobalID", row["GlobalID"]}};
        if (place.second == "x")
            change["geometry"] = QVariantMap{{"x", value.toInt()}, {"y", 7086000}};
        else
            change[place.second] = value;
        m_service.edit(FeatureService::Observations, change);
        observe(theOffice);
    }

    // What somebody has entered stays until the service has had it.
    void checkEntries(int tablet) {
        // Call it after observe(), which removes the entries that have arrived. If a feature is
        // gone from the tablet, at() throws, and that fails the test as well.
        const Values present = shown(tablet);
        for (const auto& [place, value] : m_tablets[tablet].entered)
            require(present.at(place) == value,
                    QString("%1 has lost %2 of %3: %4 is now %5")
                        .arg(tablet)
                        .arg(place.second, place.first, value, present.at(place)));
    }

    void sync(int tablet) {
        const bool isTold = succeeds(tablet, "sync");
        // Also needed when the sync fails, because an upload can have reached the service although
        // its answer was lost.
        observe(tablet);
        checkEntries(tablet);
        noteKnown(tablet, isTold);
    }

    // It replaces no value of somebody else's that was not known when this one was entered. Those
    // wait until somebody who was told changes the feature.
    void syncRenewed(int number) {
        Tablet& tablet = m_tablets[number];
        // A copy, since observe() overwrites m_served and the check below needs the values and
        // writers from before the sync.
        const auto before = m_served;
        require(succeeds(number, "sync"), "a renewed copy is not synced");
        observe(number);
        checkEntries(number);
        for (const auto& [place, served] : before) {
            const auto basis = tablet.basis.find(place);
            // An edit is judged by what was known when it was made, any other place by what is
            // known now. With 5 known, replacing the office's change 9 fails; with 9 known it
            // passes. A tablet may always replace its own value.
            const int known = basis == tablet.basis.end() ? tablet.known[place] : basis->second;
            require(m_served[place].value == served.value || served.writer == number ||
                        known >= served.change,
                    QString("%1 has replaced %2 of %3 unseen: %4 by %5")
                        .arg(number)
                        .arg(place.second, place.first, served.value, m_served[place].value));
        }
        noteKnown(number, true);
        if (ask(number, "status")["hasLocalEdits"].toBool()) {
            // observe() raises m_changes for each value that differs, so an unchanged count proves
            // that the second sync has sent nothing new.
            const int changes = m_changes;
            require(succeeds(number, "sync"), "a renewed copy is not synced again");
            observe(number);
            require(m_changes == changes, "what waits for a decision is sent");
            // A new note on every feature is the user's decision that releases whatever waits. It
            // must be new, because enter() skips a value that is already shown.
            for (const char* const id : {"1", "2", "3"})
                enter(number, {id, "Note"}, true);
            require(succeeds(number, "sync"), "a renewed copy is not synced at last");
            observe(number);
            noteKnown(number, true);
        }
        // Nobody else has acted since the last sync, so tablet and service must now agree in every
        // place.
        const Values present = shown(number);
        for (const auto& [place, served] : m_served)
            require(present.at(place) == served.value,
                    QString("%1 and the service differ in %2 of %3: %4 and %5")
                        .arg(number)
                        .arg(place.second, place.first, present.at(place), served.value));
    }

    std::mt19937 m_random;
    const bool m_isPerLayer;
    FeatureService m_service;
    // Declared after m_service, so the devices are destroyed before the service whose address they
    // were given.
    Tablet m_tablets[tabletCount];
    std::map<Place, Served> m_served;
    // Shared by all writers, so a tablet can enter a value that the office had set before, and the
    // other way round.
    std::map<Place, QStringList> m_former;
    QStringList m_story;
    int m_changes = 0;
};

} // namespace

class TestForgottenCopies : public QObject {
    Q_OBJECT

private slots:
    void loseNothing_data() {
        QTest::addColumn<unsigned>("seed");
        // Four consecutive seeds are two odd and two even, so both settings of perLayer are
        // covered even without more endurance. The row is named after the seed, so a failing one
        // can be run alone.
        for (int seed = 1; seed <= 4 * endurance(); ++seed)
            QTest::addRow("%d", seed) << unsigned(seed);
    }

    void loseNothing() {
        QFETCH(unsigned, seed);
        // Lives outside the try block so that its story can still be printed after an exception
        // has ended run().
        Weeks weeks(seed);
        try {
            weeks.run();
        } catch (const std::exception& failure) {
            qInfo().noquote() << weeks.story();
            QFAIL(failure.what());
        }
    }
};

QTEST_GUILESS_MAIN(TestForgottenCopies)
#include "tst_forgotten_copies.moc"

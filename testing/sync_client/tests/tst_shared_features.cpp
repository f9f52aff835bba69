// Two tablets and a wall display edit the same hundred features for an hour in quick motion, over a
// connection that comes and goes. KARTIX_TEST_ENDURANCE adds hours.

#include "testing/endurance.h"
#include "testing/feature_service/feature_service.h"
#include "testing/sync_client/tests/device.h"

#include <QTest>

#include <random>
#include <set>

using namespace Testing;

namespace {

using Request = FeatureService::Request;
using Trouble = FeatureService::Trouble;

constexpr int featureCount = 100;
// Every device's number must also be the index of its own field in `fields`, because choose() uses
// it so.
constexpr int deviceCount = 3;
// The display's index, and so also the number of tablets: loops and arrays for the tablets 0 and 1
// end before it.
constexpr int display = 2;

// Each device has a field of its own, and the last is everybody's.
const QStringList fields{"Kind", "Count", "x", "Note"};

using Choice = std::pair<QString, QString>; // the feature's id and the field
using Choices = std::map<Choice, QVariant>;

// As all sides tell them: by the feature's id, and there by field.
Choices listed(const QVariantMap& rows) {
    Choices values;
    for (auto row = rows.begin(); row != rows.end(); ++row) {
        const QVariantMap fieldsOfRow = row->toMap();
        // Everything becomes text, so that a number compares equal whether it comes as an int or a
        // double. A missing field becomes an empty text.
        for (const QString& field : fields)
            values[{row.key(), field}] = fieldsOfRow[field].toString();
    }
    return values;
}

// Plays random edits against a service of its own and keeps beside it a model of what must be
// stored there. The service's and the devices' values are then compared with that model.
class Hour {
public:
    explicit Hour(unsigned seed) : m_random(seed) {
        for (const auto& row : m_service.rows(FeatureService::Observations))
            m_service.remove(FeatureService::Observations, row["GlobalID"].toString());
        m_service.addRows(FeatureService::Observations, featureCount, [](int i) {
            return FeatureService::Row{
                {"Kind", 1},
                {"Count", 1},
                {"Note", "first"},
                {"geometry", QVariantMap{{"x", 1476000 + i}, {"y", 7086000}}}};
        });
        for (int i = 0; i < deviceCount; ++i)
            m_devices.push_back(std::make_unique<Device>(m_service.url()));
    }

    // Whoever sends a value last wins that field, and nobody else's field changes with it.
    void workOnline() {
        for (const auto& device : m_devices)
            require(succeeds(*device, "look"), "a device does not open the layer");
        std::map<Choice, std::set<QVariant>> possible; // more than one if nobody can tell
        for (const auto& [choice, value] : serviceValues())
            possible[choice] = {value};
        Choices pending[deviceCount];
        constexpr int rounds = 30;
        // One round more than the 30 with edits. The last makes none, takes the troubles away and
        // has each device send what is still pending, so that a refusal then is a failure.
        for (int round = 0; round <= rounds; ++round) {
            const bool isLast = round == rounds;
            for (int i = 0; i < deviceCount && !isLast; ++i) {
                for (int edits = below(5); edits > 0; --edits)
                    choose(i, true, pending[i]);
            }
            disturb(isLast);
            std::vector<int> senders;
            for (int i = 0; i < deviceCount; ++i) {
                if (!pending[i].empty() && (isLast || below(3) != 0))
                    senders.push_back(i);
            }
            // All are sent before the first end is asked for, so two devices' values for the same
            // Note may arrive in either order and both count as possible.
            for (const int sender : senders)
                m_devices[sender]->send({{"do", "submit"}});
            std::map<Choice, std::set<QVariant>> arrived, inDoubt;
            for (const int sender : senders) {
                const bool isDone = !m_devices[sender]->end().contains("error");
                require(isDone || !isLast, "edits are refused though nothing troubles them");
                for (const auto& [choice, value] : pending[sender])
                    (isDone ? arrived : inDoubt)[choice].insert(value);
                if (isDone)
                    pending[sender].clear();
            }
            // What arrived replaces the earlier possibilities; what is in doubt only joins them,
            // as it may or may not be stored. The order matters: if "choice 7" arrives and "choice
            // 9" ends in an error in the same round, {"first"} becomes {"choice 7"} and then holds
            // both. The other way round, "choice 9" would be lost.
            for (const auto& [choice, values] : arrived)
                possible[choice] = values;
            for (const auto& [choice, values] : inDoubt)
                possible[choice].insert(values.begin(), values.end());
        }
        const Choices stored = serviceValues();
        for (const auto& [choice, value] : stored)
            require(possible[choice].contains(value),
                    describe(choice, value) + " is nobody's last");
        for (const auto& device : m_devices) {
            require(succeeds(*device, "look"), "a device does not see the last edits");
            compare(valuesOf(*device, true), stored, "a device");
        }
    }

    // The same, but only the display works online.
    void workBySync() {
        require(succeeds(*m_devices[display], "look"), "the display does not open the layer");
        Choices copies[display], received[display];
        for (int tablet = 0; tablet < display; ++tablet) {
            require(succeeds(*m_devices[tablet], "generate"), "a tablet does not get its copy");
            // Nothing edits the service meanwhile, so its values are what the tablet starts with.
            // From here `copies` follows the tablet's own edits, while `received` stays as it was
            // at the last sync.
            copies[tablet] = received[tablet] = serviceValues();
        }
        Choices truth = serviceValues();
        for (int round = 0; round < 30; ++round) {
            Choices shown;
            for (int edits = below(5); edits > 0; --edits)
                choose(display, true, shown);
            disturb(false);
            // Repeated under newly drawn troubles until it succeeds, so `truth` is a single value
            // per field and needs no set of possible ones.
            while (!shown.empty() && !succeeds(*m_devices[display], "submit"))
                disturb(false);
            for (const auto& [choice, value] : shown)
                truth[choice] = value;

            const int tablet = below(display);
            for (int edits = below(8); edits > 0; --edits) {
                Choices chosen;
                choose(tablet, false, chosen);
                const auto& [choice, value] = *chosen.begin();
                copies[tablet][choice] = value;
            }
            // In about a third of the rounds the tablet's edits stay in `copies` for a later sync.
            if (below(3) == 0)
                continue;
            disturb(false);
            while (!succeeds(*m_devices[tablet], "sync"))
                disturb(false);
            // A tablet's edit wins at the sync, even over a Note that the display sent after it
            // was made. Untouched values must not: if the tablet received x as 1476005 and the
            // display has since sent 1476130, the copy still equals `received` and `truth` keeps
            // 1476130.
            for (const auto& [choice, value] : copies[tablet]) {
                if (value != received[tablet][choice]) // or it is no edit
                    truth[choice] = value;
            }
            copies[tablet] = received[tablet] = truth;
            compare(serviceValues(), truth, "the service");
            compare(valuesOf(*m_devices[tablet], false), truth, "the tablet");
        }
    }

private:
    // From 0 to limit - 1; the limit must be above zero. A seed gives the same sequence again, but
    // how many numbers are drawn also depends on which requests succeed.
    int below(int limit) { return int(m_random() % unsigned(limit)); }

    static QString describe(const Choice& choice, const QVariant& value) {
        return choice.first + "'s " + choice.second + ' ' + value.toString();
    }

    static void compare(const Choices& found, const Choices& expected, const QString& whose) {
        // Equal sizes, with each expected key looked up below, leave no room for an extra one. A
        // missing key makes at() throw, which run() reports too.
        require(found.size() == expected.size(), whose + " has other features");
        for (const auto& [choice, value] : expected)
            require(found.at(choice) == value, whose + " has " +
                                                   describe(choice, found.at(choice)) +
                                                   " instead of " + value.toString());
    }

    void choose(int device, bool isOnline, Choices& chosen) {
        // serviceValues() must have run before, since it fills m_ids.
        const QString id = m_ids[below(int(m_ids.size()))];
        const QString field = below(3) == 0 ? fields.last() : fields[device];
        // Counted over all devices, so a Note or an x never repeats, while Count and Kind do.
        // Choice 205 gives "choice 205", Count 1 + 5 = 6, Kind 1 + 1 = 2 or x 1476205.
        const int number = ++m_choices;
        const QVariant value = field == "Note"    ? QVariant(QString("choice %1").arg(number))
                               : field == "Count" ? QVariant(1 + number % 100)
                               : field == "Kind"  ? QVariant(1 + number % 3)
                                                  : QVariant(1476000 + number);
        const QVariantMap reply = m_devices[device]->ask({{"do", "choose"},
                                                          {"online", isOnline},
                                                          {"id", id},
                                                          {"values", QVariantMap{{field, value}}}});
        require(reply["done"].toBool(), describe({id, field}, value) + " is refused");
        chosen[{id, field}] = value.toString();
    }

    // For the next requests of one kind.
    void disturb(bool isQuiet) {
        constexpr Trouble::Kind kinds[] = {Trouble::Cut, Trouble::CutBody, Trouble::LoginPage};
        constexpr Request requests[] = {Request::ApplyEdits, Request::Synchronize,
                                        Request::CommitUpload, Request::Download};
        if (isQuiet || below(2) == 0)
            return m_service.chooseTroubles({});
        const Trouble trouble{kinds[below(3)], Trouble::Moment(below(2))};
        // The function keeps its own count. `left` goes down only for requests of the chosen kind,
        // so with 2 the first two of them are troubled and later ones pass, however many others
        // come between.
        m_service.chooseTroubles([=, request = requests[below(4)],
                                  left = 1 + below(3)](Request arrived, const auto&) mutable {
            return arrived == request && left-- > 0 ? trouble : Trouble();
        });
    }

    bool succeeds(Device& device, const QString& command) {
        device.send({{"do", command}, {"direction", 2}});
        return !device.end().contains("error");
    }

    Choices valuesOf(Device& device, bool isOnline) {
        return listed(device.ask({{"do", "values"}, {"online", isOnline}})["values"].toMap());
    }

    Choices serviceValues() {
        QVariantMap rows;
        for (FeatureService::Row row : m_service.rows(FeatureService::Observations)) {
            // The service keeps x inside the geometry, as a double. Rounded and lifted to a field,
            // it gives the same text as the whole number that choose() has noted.
            row["x"] = qRound(row["geometry"].toMap()["x"].toDouble());
            rows[row["OBJECTID"].toString()] = row;
        }
        m_ids = rows.keys();
        return listed(rows);
    }

    std::mt19937 m_random;
    FeatureService m_service;
    // Declared after the service, so that the devices are destroyed before it.
    std::vector<std::unique_ptr<Device>> m_devices;
    QStringList m_ids;
    int m_choices = 0;
};

} // namespace

class TestSharedFeatures : public QObject {
    Q_OBJECT

private slots:
    void keepTheLastValueThatWasSent_data() { addSeeds(); }
    void keepTheLastValueThatWasSent() { run(&Hour::workOnline); }
    void keepTheLastValueThatWasSynced_data() { addSeeds(); }
    void keepTheLastValueThatWasSynced() { run(&Hour::workBySync); }

private:
    static void addSeeds() {
        QTest::addColumn<unsigned>("seed");
        // Each seed is a row of its own with a new Hour, so a failure names its seed and the other
        // rows still run.
        for (int seed = 1; seed <= 2 * endurance(); ++seed)
            QTest::addRow("%d", seed) << unsigned(seed);
    }

    static void run(void (Hour::*work)()) {
        QFETCH(unsigned, seed);
        Hour hour(seed);
        try {
            (hour.*work)();
        } catch (const std::exception& failure) {
            QFAIL(failure.what());
        }
    }
};

QTEST_GUILESS_MAIN(TestSharedFeatures)
#include "tst_shared_features.moc"

// An app works through a long day, while its connection comes and goes every other second. In the
// end the app and the service have the same rows, and the app holds no more of the system than soon
// after its start. KARTIX_TEST_ENDURANCE makes the day longer; more than five minutes also need a
// QTEST_FUNCTION_TIMEOUT, in milliseconds.

#include "testing/endurance.h"
#include "testing/feature_service/feature_service.h"

#include <QBuffer>
#include <QDir>
#include <QImage>
#include <QJsonArray>
#include <QJsonDocument>
#include <QProcess>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <QTest>

#include <array>
#include <atomic>

using namespace Testing;

namespace {

using Trouble = FeatureService::Trouble;

// Each entry lasts 1.5 seconds, so the seven of them come round again after 10.5. Calm returns
// between the first troubles, while Stall passes straight into LoginPage, which is followed by the
// calm at the start.
constexpr std::array course{Trouble::None, Trouble::Cut,   Trouble::None,     Trouble::CutBody,
                            Trouble::None, Trouble::Stall, Trouble::LoginPage};

// One plain tile serves for every place and level. The buffer need not be opened first, because
// saving the image opens it for writing.
QByteArray picture() {
    QImage tile(256, 256, QImage::Format_RGB32);
    tile.fill(Qt::green);
    QBuffer png;
    tile.save(&png, "PNG");
    return png.data();
}

// With tiles for the whole world.
QString mapService() {
    // Half the width of the Web Mercator world in metres; the extent runs from minus this to plus
    // this both ways.
    const double edge = 20037508.342789244;
    const QVariantMap everywhere{{"xmin", -edge},
                                 {"ymin", -edge},
                                 {"xmax", edge},
                                 {"ymax", edge},
                                 {"spatialReference", QVariantMap{{"wkid", 102100}}}};
    QVariantList levels;
    for (int level = 0; level < 18; ++level) {
        // At level 0 the whole world, twice the edge, fits one tile of 256 pixels: edge / 128,
        // about 156543 metres a pixel. Each further level halves that. The scale follows from 96
        // pixels per inch and 0.0254 metres per inch, so it has to change along with the "dpi"
        // below.
        const double resolution = edge / 128 / (1 << level);
        levels.append(QVariantMap{
            {"level", level}, {"resolution", resolution}, {"scale", resolution * 96 / 0.0254}});
    }
    const QVariantMap service{
        {"spatialReference", everywhere["spatialReference"]},
        {"fullExtent", everywhere},
        {"initialExtent", everywhere},
        {"layers", QVariantList{QVariantMap{{"id", 0}, {"name", "a"}}}},
        {"tileInfo", QVariantMap{{"rows", 256},
                                 {"cols", 256},
                                 {"dpi", 96},
                                 {"origin", QVariantMap{{"x", -edge}, {"y", edge}}},
                                 {"lods", levels}}}};
    return QJsonDocument::fromVariant(service).toJson();
}

// What a process has of the system.
struct Holdings {
    // Resident memory; the kernel gives it in kilobytes, and the division drops the remainder.
    int megabytes = 0;
    int threads = 0;
    int files = 0;
};

// Reads what Linux tells about a process under /proc. For a process that is gone the status is
// empty and no pattern matches, so all the numbers are 0. QDir::System also counts descriptors
// that lead to sockets and pipes. The entries "." and ".." are counted too, which does not matter
// when two counts are compared.
Holdings holdingsOf(qint64 process) {
    const QString folder = QString("/proc/%1/").arg(process);
    QFile file(folder + "status");
    const QString status = file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : "";
    const auto number = [&](const QString& name) {
        return QRegularExpression(name + ":\\s*(\\d+)").match(status).captured(1).toInt();
    };
    return {number("VmRSS") / 1024, number("Threads"),
            int(QDir(folder + "fd").entryList(QDir::AllEntries | QDir::System).size())};
}

} // namespace

// The app runs as a process of its own, so that its holdings can be measured apart from those of
// the two servers here. The test sets m_trouble while it listens to the app, and both servers look
// it up for each request; it is atomic so that they may do so from other threads.
class TestLongDay : public QObject {
    Q_OBJECT

    std::atomic<Trouble::Kind> m_trouble = Trouble::None;
    // Both servers are declared after m_trouble and so are destroyed before it, since their
    // handlers read it through `this`.
    FeatureService m_service;
    // Plays everything but the features: the portal with its login, the geocoder, the tiles and
    // the thumbnail.
    ScriptedServer m_town;

    // The reply is fixed here, but the trouble is looked up when a request comes, so one
    // registration serves the whole day.
    void offer(const QString& route, const HttpReply& reply) {
        m_town.answerWith(route,
                          [this, reply](const HttpRequest&) { return troubled(reply, m_trouble); });
    }

    // TOWN and SERVICE stand for the URLs of the two servers, which are known only at run time.
    // The match is case-sensitive, so a name such as "Town" stays as it is.
    void offerJson(const QString& route, QString json) {
        offer(route, jsonReply(json.replace("TOWN", m_town.url().toString())
                                   .replace("SERVICE", m_service.url())
                                   .toUtf8()));
    }

private slots:
    void initTestCase() {
        m_service.chooseTroubles([this](FeatureService::Request, const HttpRequest&) {
            // Read just once, so that the kind and its moment belong together even if the test
            // changes m_trouble in between.
            const Trouble::Kind kind = m_trouble;
            return Trouble{kind, kind == Trouble::CutBody ? Trouble::After : Trouble::Before};
        });
        const HttpReply tile{.body = picture()};
        for (const char* const route : {"*/tile/*", "*/export", "*/t.png"})
            offer(route, tile);
        offerJson("*/MapServer", mapService());
        // The place is in Web Mercator metres, at about 13.259 east and 53.554 north, and so
        // within the extent of the town's map below.
        offerJson("/geocoder/find", R"({"spatialReference": {"wkid": 102100}, "locations": [
            {"name": "Lake", "feature": {"geometry": {"x": 1476000, "y": 7086000}, "attributes": {}}}]})");
        offerJson("/sharing/rest", R"({"currentVersion": "3"})");
        offerJson("/sharing/rest/info",
                  R"({"owningSystemUrl": "TOWN", "authInfo": {"tokenServicesUrl": "TOWN/token"}})");
        offerJson("/token", R"({"token": "t", "expires": 4102444800000})");
        offerJson("*/portals/self", R"({"name": "Town"})");
        offerJson("*/community/self", R"({"username": "ann"})");
        offerJson("*/search",
                  R"({"results": [{"id": "a", "title": "Oaks", "thumbnail": "t.png"}]})");
        offerJson("*/items/town",
                  R"({"id": "town", "extent": [[13.2573, 53.5514], [13.2645, 53.5557]]})");
        // The search names its layer by id, so "seen" must be the same in both places. The base
        // map comes from m_town, the features from layer 0 of m_service.
        offerJson("*/items/town/data", R"({
            "baseMap": {"baseMapLayers": [
                {"id": "base", "layerType": "KartixTiledMapServiceLayer", "url": "TOWN/tiles/MapServer"}]},
            "applicationProperties": {"viewing": {"search": {
                "enabled": true, "layers": [{"id": "seen", "field": {"name": "Note"}}]}}},
            "operationalLayers": [
                {"id": "seen", "layerType": "KartixFeatureLayer", "url": "SERVICE/0"}]})");
    }

    void endsAsItBegan() {
        const int rounds = 300 * endurance();
        // The limit for all the listening together: 300 rounds give 60 + 75 = 135 seconds.
        const int seconds = 60 + rounds / 4; // on a busy machine
        const QTemporaryDir folder;
        const QDir temporary(folder.filePath("tmp"));
        QVERIFY(temporary.mkpath("."));
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        // The app's temporary files go to a folder that starts empty, so whatever it leaves behind
        // can be found at the end.
        environment.insert("TMPDIR", temporary.path());
        // Both times are shorter than the 1.5 seconds that an entry of the course lasts.
        environment.insert("KARTIX_TEST_TIMEOUT_MS", "1000");
        environment.insert("KARTIX_TEST_RETRY_MS", "200");
        QProcess app;
        app.setProcessEnvironment(environment);
        // With the error output merged in, the failure messages below also show what the app
        // logged.
        app.setProcessChannelMode(QProcess::MergedChannels);
        app.start(QCoreApplication::applicationDirPath() + "/player",
                  {"../app/day.qml", "--", m_town.url().toString(), m_service.url(), folder.path(),
                   QString::number(rounds)});
        QVERIFY(app.waitForStarted());

        // Grows over the whole run and is searched from its start each time, so the app must not
        // print a word before its moment has come.
        QByteArray said;
        QElapsedTimer time;
        time.start();
        // Returns what the app has at last.
        const auto listenUntil = [&](const char* word, bool isTroubled = false) {
            Holdings holdings;
            // Ends when the word has come, the app has stopped or the time is up; the check for
            // ROWS below catches the last two. If the word is there already, the holdings stay 0,
            // so a break must last beyond the read that brings its word.
            while (!said.contains(word) && app.state() == QProcess::Running &&
                   time.elapsed() < seconds * 1000) {
                // After 5000 ms, for example, 5000 / 1500 is 3, which is CutBody; after 10500 ms
                // it is 7, which wraps to 0.
                m_trouble = isTroubled ? course[std::size_t(time.elapsed() / 1500) % course.size()]
                                       : Trouble::None;
                // Measured before the read, so the last value is from before the awaited word was
                // seen.
                holdings = holdingsOf(app.processId());
                // Waits a quarter of a second at most, so that the trouble keeps changing while
                // the app is silent.
                app.waitForReadyRead(250);
                said += app.readAll();
            }
            return holdings;
        };
        // Troubles last until the break begins. During the break the connection is good, and the
        // app is measured at its end. Morning and evening are measured alike, or the comparison
        // would mean little.
        listenUntil("MORNING BREAK", true);
        const Holdings morning = listenUntil("WORK");
        listenUntil("EVENING BREAK", true);
        const Holdings evening = listenUntil("SETTLING");
        listenUntil("ROWS");
        QVERIFY2(said.contains("ROWS"), said.right(5000));
        QVERIFY(app.waitForFinished());
        // ROWS may have been seen before its line was complete; the rest is certain to be there
        // only now.
        said += app.readAll();
        QVERIFY2(app.exitCode() == 0, said.right(5000));
        QCOMPARE(temporary.entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot),
                 QStringList());

        QStringList here, there;
        // The JSON array follows the four letters of ROWS on the same line.
        const QByteArray rows = said.mid(said.indexOf("ROWS") + 4).split('\n').first();
        for (const QJsonValue note : QJsonDocument::fromJson(rows).array())
            here += note.toString();
        for (const FeatureService::Row& row : m_service.rows(FeatureService::Observations))
            there += row["Note"].toString();
        // The order does not matter, but duplicates stay, so an edit that was applied twice shows
        // up as a difference.
        here.sort();
        there.sort();
        // Two empty lists would be equal as well, so there must be some rows to compare.
        QVERIFY2(here.size() > 5, rows);
        QCOMPARE(here, there);

        const QString change = QString("%1 to %2 MB, %3 to %4 threads, %5 to %6 files")
                                   .arg(morning.megabytes)
                                   .arg(evening.megabytes)
                                   .arg(morning.threads)
                                   .arg(evening.threads)
                                   .arg(morning.files)
                                   .arg(evening.files);
        qInfo("%s", qPrintable(change));
        // From 200 MB in the morning, for instance, the evening must stay below 300.
        QVERIFY(evening.megabytes < 1.5 * morning.megabytes); // what is free lies scattered by then
        // A fixed allowance, since threads and files may vary a little at any moment but must not
        // grow with the rounds.
        QVERIFY(evening.threads < morning.threads + 16);
        QVERIFY(evening.files < morning.files + 16);
    }
};

QTEST_GUILESS_MAIN(TestLongDay)
#include "tst_long_day.moc"

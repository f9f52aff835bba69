/*
 * Tests how a PositionDisplay moves and turns a map, and how magnetic_declination and
 * Course_keeper arrive at their angles. Nothing comes from hardware: sendFix emits the position
 * source's signal by hand, and a registered sensor backend reports the azimuths that a test gives
 * it. The map follows with a delay, so its rotation is awaited, while the display's location is
 * compared right after a fix. Course_keeper is called directly, and there the order of calls
 * matters, since an answer can depend on the fixes before it.
 */
#include "runtime_qt/map/position/magnetic_declination.h"
#include "runtime_qt/map/position/position_display.h"
#include "runtime_qt/map/tests/map_window.h"
#include "runtime_qt/map/tests/quadrant_layer.h"

#include <QCompass>
#include <QNmeaPositionInfoSource>
#include <QSensorBackend>
#include <QSensorManager>
#include <QTest>

using namespace VorlRuntimeQt;

namespace {

// A sensor that reports only on turnTo, so starting and stopping it have nothing to do.
class TurnedCompass : public QSensorBackend {
public:
    struct Factory : QSensorBackendFactory {
        QSensorBackend* createBackend(QSensor* sensor) override {
            return made = new TurnedCompass(sensor);
        }
        // The backend that was made last, null until there is one; the test turns the compass
        // through it.
        TurnedCompass* made = nullptr;
    };

    explicit TurnedCompass(QSensor* sensor) : QSensorBackend(sensor) { setReading(&m_reading); }

    void start() override {}
    void stop() override {}

    void turnTo(double azimuth) {
        m_reading.setAzimuth(azimuth);
        // setReading only named the place of the values; the sensor learns of a new one by this
        // call.
        newReadingAvailable();
    }

private:
    QCompassReading m_reading;
};

// `east` is in degrees, on the equator.
void sendFix(QGeoPositionInfoSource& source, double east, bool isMoving = false) {
    // All these fixes bear the same time, so it cannot serve to tell them apart.
    QGeoPositionInfo fix({0, east}, QDateTime::fromSecsSinceEpoch(0));
    if (isMoving)
        fix.setAttribute(QGeoPositionInfo::GroundSpeed, 1);
    emit source.positionUpdated(fix);
}

// On a sphere with a radius of 6378137 m, the equator's length divided by 360.
constexpr double metresPerDegree = 111319.49079327357;

} // namespace

class PositionDisplayTest : public QObject {
    Q_OBJECT

private slots:
    // The test values that are published with the World Magnetic Model 2025.
    void knowsWhereCompassesPoint() {
        const struct {
            double latitude, longitude;
            QDate day;
            double declination;
        } cases[] = {
            {80, 0, {2025, 1, 1}, 1.28},      {0, 120, {2025, 1, 1}, -0.16},
            {-80, -120, {2025, 1, 1}, 68.78}, {-13, -59, {2027, 7, 2}, -17.49},
            {-76, -75, {2028, 1, 1}, 29.87},
        };
        for (const auto& [latitude, longitude, day, declination] : cases)
            QVERIFY(qAbs(magnetic_declination({latitude, longitude}, day) - declination) < 0.02);
    }

    void theCompassTurnsTheMapUntilSomebodyElseDoes() {
        TurnedCompass::Factory factory;
        QSensorManager::registerBackend(QCompass::type, "turned", &factory);
        QCompass compass;
        // The identifier picks the factory registered above, and connecting to it makes the
        // backend, so `made` is set once the compass has started.
        compass.setIdentifier("turned");
        QVERIFY(compass.start());
        QNmeaPositionInfoSource source(QNmeaPositionInfoSource::RealTimeMode);

        Testing::QuadrantLayer layer;
        Testing::MapWindow window;
        QVERIFY(window.open(&layer));
        PositionDisplay* const display = window.map->positionDisplay();
        display->setZoomScale(0);
        display->setPositionSource(&source);
        display->setCompass(&compass);
        display->setMode(AutoPanMode::Compass);
        sendFix(source, 0.001);
        // The azimuth counts from magnetic north, the map's rotation from true north: 304 - 4 =
        // 300.
        factory.made->turnTo(304); // compasses point 4° west there
        QTRY_COMPARE_WITH_TIMEOUT(qRound(window.map->rotation()), 300, 20000);
        QTRY_VERIFY_WITH_TIMEOUT(Testing::isNear(window.center(), {metresPerDegree / 1000, 0}),
                                 20000);
        sendFix(source, 0.001);
        // The middle of the 400 by 300 window, where the marker stands while the map is centred on
        // it.
        QTRY_COMPARE(window.colorAt(200, 150), QColor(0, 127, 255));
        // Without a further fix the marker shows after ten seconds that it is old.
        QTRY_VERIFY_WITH_TIMEOUT(window.colorAt(200, 150) != QColor(0, 127, 255), 30000);
        sendFix(source, 0.001);
        QTRY_COMPARE(window.colorAt(200, 150), QColor(0, 127, 255));

        // Turning the map by other means ends the compass mode, and later readings must leave the
        // rotation alone.
        window.map->setRotation(45);
        QCOMPARE(display->mode(), AutoPanMode::Off);
        factory.made->turnTo(100);
        QTRY_COMPARE(qRound(window.map->rotation()), 45);
        // The factory lives on this function's stack, so its registration must not outlast it.
        QSensorManager::unregisterBackend(QCompass::type, "turned");
    }

    void takesEachFixOnceAndFromOneSource() {
        QNmeaPositionInfoSource former(QNmeaPositionInfoSource::RealTimeMode);
        QNmeaPositionInfoSource source(QNmeaPositionInfoSource::RealTimeMode);
        Testing::QuadrantLayer layer;
        Testing::MapWindow window;
        PositionDisplay* const display = window.map->positionDisplay();
        const auto east = [&] { return qRound(display->mapLocation().x() / metresPerDegree); };
        display->setPositionSource(&former);
        sendFix(former, 1);
        QVERIFY(display->mapLocation().isEmpty());

        QVERIFY(window.open(&layer));
        display->setPositionSource(&source);
        sendFix(source, 2, true);
        // Neither this fix nor the next counts: `former` has been replaced, and 4 lacks the speed
        // that 2 had, so it passes for another sentence of the same fix.
        sendFix(former, 3, true);
        sendFix(source, 4);
        QCOMPARE(east(), 2);
        sendFix(source, 5);
        QCOMPARE(east(), 5);
        sendFix(source, 6, true);
        // After this pause a fix without a speed counts again, where 4, sent at once, did not.
        QTest::qWait(2500);
        sendFix(source, 7); // no other sentence of the same fix
        QCOMPARE(east(), 7);
        sendFix(source, 0, true); // a receiver without satellites
        QCOMPARE(east(), 7);
    }

    void keepsTheCourseWhereTheReceiverTellsNone() {
        QNmeaPositionInfoSource source(QNmeaPositionInfoSource::RealTimeMode);
        Testing::QuadrantLayer layer;
        Testing::MapWindow window;
        QVERIFY(window.open(&layer));
        PositionDisplay* const display = window.map->positionDisplay();
        display->setZoomScale(0);
        display->setPositionSource(&source);
        display->setMode(AutoPanMode::Navigation);

        QGeoPositionInfo fix({0, 0.001}, QDateTime::fromSecsSinceEpoch(0));
        fix.setAttribute(QGeoPositionInfo::GroundSpeed, 10);
        fix.setAttribute(QGeoPositionInfo::Direction, 120);
        emit source.positionUpdated(fix);
        QTRY_COMPARE_WITH_TIMEOUT(qRound(window.map->rotation()), 120, 20000);

        // A standing receiver may tell a direction of 0 or none at all; neither may turn the map
        // back north.
        fix.setAttribute(QGeoPositionInfo::GroundSpeed, 0);
        fix.setAttribute(QGeoPositionInfo::Direction, 0);
        emit source.positionUpdated(fix);
        fix.removeAttribute(QGeoPositionInfo::Direction);
        emit source.positionUpdated(fix);
        QTest::qWait(1500); // a turn takes a second
        QCOMPARE(qRound(window.map->rotation()), 120);
    }

    void takesTheCourseFromTheMovementWhereTheReceiverHasLostIt() {
        // Takes metres from the origin, where a degree is taken as equally long to the north and
        // to the east. NaN for `told` leaves the direction out.
        const auto fixAt = [](double north, double east, double told, double speed = 10) {
            QGeoPositionInfo fix({north / metresPerDegree, east / metresPerDegree},
                                 QDateTime::fromSecsSinceEpoch(0));
            fix.setAttribute(QGeoPositionInfo::GroundSpeed, speed);
            if (!std::isnan(told))
                fix.setAttribute(QGeoPositionInfo::Direction, told);
            return fix;
        };
        Course_keeper repeated;
        QCOMPARE(repeated.course_at(fixAt(0, 0, 90)), 90.0);
        // The movement points to about 84°, close enough to the repeated 90.
        QCOMPARE(repeated.course_at(fixAt(2, 20, 90)), 90.0); // that is noise
        // Now it goes 20 m due north while the receiver still repeats 90, so the movement wins.
        QVERIFY(qAbs(repeated.course_at(fixAt(22, 20, 90))) < 1);
        // 17 m east and 10 m north make about 59.5°. The receiver is believed again below, when it
        // tells a new value, 100.
        QVERIFY(qAbs(repeated.course_at(fixAt(32, 37, 90)) - 60) < 2); // and it stays lost
        QCOMPARE(repeated.course_at(fixAt(30, 60, 100)), 100.0);

        Course_keeper untold;
        QVERIFY(std::isnan(untold.course_at(fixAt(0, 0, qQNaN()))));
        QVERIFY(qAbs(untold.course_at(fixAt(-20, 0, qQNaN())) - 180) < 1);
        // The way back leads north, but 0.1 m/s is too slow for the movement to count.
        QVERIFY(qAbs(untold.course_at(fixAt(0, 0, qQNaN(), 0.1)) - 180) < 1); // as it stands

        Course_keeper guessed;
        QVERIFY(std::isnan(guessed.course_at(fixAt(0, 0, 50, 0.05))));
        QCOMPARE(guessed.course_at(fixAt(0, 0, 45, 1.2)), 45.0);
        // Directions told at a standstill are guesses; 45 was told at walking pace and stays.
        for (const double guess : {218, 57, 155})
            QCOMPARE(guessed.course_at(fixAt(0, 0, guess, 0.05)), 45.0);
        // Nor does the last guess count when it is repeated for a walker.
        QCOMPARE(guessed.course_at(fixAt(0, 10, 155, 1.2)), 45.0);
        // After 20 m the movement replaces the 45; the 10 m before were too short for that.
        QVERIFY(qAbs(guessed.course_at(fixAt(0, 20, 155, 1.2)) - 90) < 1);
    }
};

QTEST_MAIN(PositionDisplayTest)
#include "tst_position_display.moc"

/*
 * Drives a map in a real window with synthetic mouse, wheel, key and touch events, and checks what
 * the map shows and what its signals report. init() gives each test a new layer and window and
 * collects the clicks; cleanup() destroys the window before the next init() replaces the layer. A
 * click is reported only after the double-click interval, so a test that expects none has to wait
 * longer than that before it looks. Expected places follow from the starting view: a pixel is 4 m,
 * and y grows upwards on the map but downwards on the screen.
 */
#include "core/map_renderer/layers/layer.h"
#include "core/map_renderer/map/map.h"
#include "runtime_qt/map/layers/group_layer.h"
#include "runtime_qt/map/layers/layer_impl.h"
#include "runtime_qt/map/map_impl.h"
#include "runtime_qt/map/tests/map_window.h"
#include "runtime_qt/map/tests/quadrant_layer.h"

#include <QSignalSpy>
#include <QStyleHints>
#include <QTest>
#include <QTimer>

using namespace Testing;
using namespace VorlRuntimeQt;

// The map starts with the origin in the middle of its 400 by 300 pixels, at 4 m a pixel.
class MapInputTest : public QObject {
    Q_OBJECT

    static constexpr int doubleClickMs = 150;

    // The sequence is sent when the temporary is destroyed, so what one statement chains together
    // goes out as a single touch event.
    auto touch() { return QTest::touchEvent(window.get(), screen); }

    // The angle is in eighths of a degree, of which a notch of a usual wheel makes 120.
    void wheel(const QPoint& position, int eighths) {
        QWheelEvent event(position, window->mapToGlobal(position), {}, {0, eighths}, {}, {},
                          Qt::NoScrollPhase, false);
        QGuiApplication::sendEvent(window.get(), &event);
    }

    // The map goes with the pointer, so the centre goes the other way: at 4 m a pixel, 30 pixels
    // to the right move it by -120 m.
    void drag(const QPoint& from, const QPoint& to) {
        QTest::mousePress(window.get(), Qt::LeftButton, {}, from);
        QTest::mouseMove(window.get(), to);
        QTest::mouseRelease(window.get(), Qt::LeftButton, {}, to);
    }

    // Two fingers on either side of (200, 150).
    void spread(double radius, double degrees = 0) {
        // Angles run counter-clockwise on the screen. The ends are rounded to whole pixels, so the
        // angle that the fingers really make is slightly off: a radius of 100 at 17 degrees gives
        // an arm of (96, -29).
        const QPoint arm = QLineF::fromPolar(radius, degrees).p2().toPoint();
        touch().move(0, QPoint(200, 150) - arm).move(1, QPoint(200, 150) + arm);
    }

    struct Follower final : Auto_pan {
        bool is_anchored() const override { return anchored; }
        // Bound to the anchor, so that release() ends the navigating as well.
        bool is_navigating() const override { return anchored && navigating; }
        void release() override { anchored = false; }
        bool anchored = true;
        bool navigating = false;
    };

    QTouchDevice* screen = QTest::createTouchDevice();
    // Declared before the window, so that the window, which shows the layer, is destroyed first.
    std::unique_ptr<QuadrantLayer> layer;
    std::unique_ptr<MapWindow> window;
    // Taken from the window: a test that replaces the window has to fetch it again.
    Map* map = nullptr;
    QList<QPoint> clicks;

private slots:
    // Qt Quick would merge the moves of fingers that come within one frame.
    void initTestCase() { qputenv("QML_NO_TOUCH_COMPRESSION", "1"); }

    void init() {
        QGuiApplication::styleHints()->setMouseDoubleClickInterval(doubleClickMs);
        layer = std::make_unique<QuadrantLayer>();
        window = std::make_unique<MapWindow>();
        QVERIFY(window->open(layer.get()));
        // Waits for the first picture. The pixel lies 400 m west and 200 m north of the origin, in
        // the red quadrant.
        QTRY_COMPARE(window->colorAt(100, 100), QColor(Qt::red));
        map = window->map;
        // One object runs the tests, so the clicks of the last one would still be here.
        clicks.clear();
        connect(map, &Map::mousePressRelease,
                [this](QMouseEvent& click) { clicks << click.pos(); });
    }

    void cleanup() { window.reset(); }

    void dragPansAndIsReportedOnRelease() {
        int changes = 0;
        connect(map, &Map::extentChanged, [&] { ++changes; });
        QTest::mousePress(window.get(), Qt::LeftButton, {}, {200, 150});
        QTest::mouseMove(window.get(), {170, 140});
        QTest::mouseMove(window.get(), {90, 80});
        // The centre is at (440, -280) by now, so this pixel shows (440 - 400, -280 + 200) = (40,
        // -80), in the yellow south-east.
        QTRY_COMPARE(window->colorAt(100, 100), QColor(Qt::yellow));
        // While the button is down, the map moves without telling of a new extent; the release
        // brings the one signal.
        QCOMPARE(changes, 0);
        QTest::mouseRelease(window.get(), Qt::LeftButton, {}, {90, 80});
        QTest::qWait(2 * doubleClickMs);
        QCOMPARE(changes, 1);
        // The pointer went by (-110, -70) pixels in all, and the first move counts too: 110 * 4 =
        // 440 m east and 70 * 4 = 280 m south.
        QVERIFY(isNear(window->center(), {440, -280}));
        QVERIFY(clicks.isEmpty());

        // A press that the application accepts is not the map's, so the drag that follows must
        // leave the centre where it is.
        connect(map, &Map::mousePress, [](QMouseEvent& press) { press.accept(); });
        drag({100, 100}, {200, 200});
        QVERIFY(isNear(window->center(), {440, -280}));
    }

    void toleranceTellsClicksFromDrags() {
        map->setPanToleranceEnabled(true);
        // Four pixels on both axes are still a click, reported where the button was let go; five
        // on one axis are a drag, here by 5 * 4 = 20 m.
        drag({100, 100}, {104, 104});
        // Not yet, as the click is still held back for a possible second half.
        QVERIFY(clicks.isEmpty());
        QTRY_COMPARE(clicks, (QList<QPoint>{{104, 104}}));
        QVERIFY(isNear(window->center(), {0, 0}));
        drag({100, 100}, {105, 100});
        QVERIFY(isNear(window->center(), {-20, 0}));
    }

    void doubleClickZoomsAndIsNoClick() {
        QTest::mouseDClick(window.get(), Qt::LeftButton, {}, {300, 150});
        QCOMPARE(map->resolution(), 2.0);
        // The place under the pointer, (400, 0), stays 100 pixels right of the middle. At 2 m a
        // pixel that puts the centre at 400 - 100 * 2 = 200.
        QVERIFY(isNear(window->center(), {200, 0}));
        // The right button zooms out again, from 2 to 4.
        QTest::mouseDClick(window.get(), Qt::RightButton, {}, {300, 150});
        QCOMPARE(map->resolution(), 4.0);
        QTest::qWait(2 * doubleClickMs);
        QVERIFY(clicks.isEmpty());
    }

    void wheelZoomsByNotches() {
        // Half a notch does nothing by itself but is kept: the second half completes the 120 and
        // zooms once.
        wheel({300, 150}, 60);
        QCOMPARE(map->resolution(), 4.0);
        wheel({300, 150}, 60);
        QCOMPARE(map->resolution(), 2.0);
        QVERIFY(isNear(window->center(), {200, 0}));
        map->setMouseWheelZoomDirection(MouseWheelZoomDirection::ForwardZoomOut);
        wheel({300, 150}, 120);
        QCOMPARE(map->resolution(), 4.0);

        // With snapping, a notch goes to the next level and not to half the resolution: 3 becomes
        // 2 and not 1.5. The direction is still reversed, so turning backwards zooms in. At 1
        // there is no finer level, and the last notch changes nothing.
        map->setZoomSnapEnabled(true);
        map->zoomToResolution(3);
        for (const double level : {2, 1, 1}) {
            wheel({200, 150}, -120);
            QCOMPARE(map->resolution(), level);
        }
    }

    void keysPanAndZoom() {
        // Key events go to the active window, so the test cannot start before this one is.
        QVERIFY(QTest::qWaitForWindowActive(window.get()));
        QTest::keyClick(window.get(), Qt::Key_Left);
        QTest::keyClick(window.get(), Qt::Key_Up);
        QTest::keyClick(window.get(), Qt::Key_Plus);
        // An arrow key pans by a quarter of the view: 100 pixels are 400 m to the left, 75 pixels
        // are 300 m upwards. Zooming about the centre then leaves it there.
        QVERIFY(isNear(window->center(), {-400, 300}));
        QCOMPARE(map->resolution(), 2.0);
        map->setKeyboardEnabled(false);
        QTest::keyClick(window.get(), Qt::Key_Minus);
        QCOMPARE(map->resolution(), 2.0);
    }

    // As when an area is drawn by quick clicks.
    void everyPressIsAClickOrPartOfADoubleOne() {
        QStringList heard;
        const auto hear = [&](const QString& name, auto signal) {
            connect(map, signal, [&heard, name](QMouseEvent& event) {
                heard << name + QString::number(event.x());
                // Accepting the double click keeps the map from zooming. The others are left to
                // the map, which would otherwise not make clicks of the presses.
                event.setAccepted(name == "double ");
            });
        };
        hear("press ", &Map::mousePress);
        hear("click ", &Map::mousePressRelease);
        hear("double ", &Map::mouseDoubleClick);

        const auto click = [this](int x, Qt::MouseButton button = Qt::LeftButton, int slip = 0) {
            QTest::mousePress(window.get(), button, {}, {x, 100});
            QTest::mouseRelease(window.get(), button, {}, {x + slip, 100});
        };
        const auto tap = [this](int x, int slip = 0) {
            touch().press(0, {x, 100});
            // A slip of 12 goes out as moves by 4, 8 and 12 before the release.
            for (int moved = 4; moved <= slip; moved += 4)
                touch().move(0, {x + moved, 100});
            touch().release(0, {x + slip, 100});
        };
        // The order is what counts. A press at another place, with another button or by another
        // device cannot double the waiting click, which is then heard before that press. Two taps
        // 20 pixels apart still make a double one, and it is told at the second place.
        const std::pair<std::function<void()>, QString> cases[] = {
            {[&] { click(90), click(300), click(200); },
             "press 90, click 90, press 300, click 300, press 200, click 200"},
            {[&] { click(90), click(90, Qt::RightButton, 3); },
             "press 90, click 90, press 90, click 93"},
            {[&] {
                 // The third click starts afresh: the second half of a double click is not the
                 // first half of another.
                 QTest::mouseDClick(window.get(), Qt::LeftButton, {}, {90, 100}), click(90);
             },
             "press 90, press 90, double 90, press 90, click 90"},
            {[&] { tap(90), tap(300, 12); }, "press 90, click 90, press 300, click 312"},
            {[&] { tap(90), tap(110), tap(90); },
             "press 90, press 110, double 110, press 90, click 90"},
            {[&] { tap(90), click(90); }, "press 90, click 90, press 90, click 90"},
        };
        for (const auto& [act, expected] : cases) {
            heard.clear();
            act();
            // Lets the last click of the case come out, so that the next case starts with none
            // waiting.
            QTest::qWait(2 * doubleClickMs);
            QTRY_COMPARE(heard.join(", "), expected);
        }
    }

    void holdShowsTheMagnifierAndEndsInOneClick() {
        map->enableMagnifierOnPressAndHold(true);
        QTest::mousePress(window.get(), Qt::LeftButton, {}, {240, 190});

        // It lies above the pointer, over the green quadrant, and shows the yellow one.
        QTRY_COMPARE(window->colorAt(250, 110), QColor(Qt::yellow));
        // The hold is active by now, so a move takes the magnifier along and does not drag the
        // map. It shows the south-west, which is blue, over the red north-west.
        QTest::mouseMove(window.get(), {150, 190});
        QTRY_COMPARE(window->colorAt(160, 110), QColor(Qt::blue));
        QTest::mouseMove(window.get(), {240, 190});
        QTest::mouseRelease(window.get(), Qt::LeftButton, {}, {240, 190});
        QTest::qWait(2 * doubleClickMs);
        QTRY_COMPARE(window->colorAt(250, 110), QColor(Qt::green));
        // An active hold with the magnifier switched on does end in a click, unlike the long
        // presses of the next test.
        QCOMPARE(clicks.size(), 1);
        QVERIFY(isNear(window->center(), {0, 0}));
    }

    void aLongPressIsNoClick() {
        const auto rests = [this](const auto& press, const auto& release) {
            QSignalSpy holds(map, &Map::mousePressAndHold);
            press();
            // A failing check leaves only this lambda, so the release would be skipped but the
            // loop would go on.
            QVERIFY(holds.wait());
            release();
            QTest::qWait(2 * doubleClickMs);
            QCOMPARE(clicks.size(), 0);
        };
        // Whether the application takes the hold or leaves it to the map, letting go makes no
        // click, for the magnifier is not switched on here.
        for (const bool taken : {false, true}) {
            const auto veto = connect(map, &Map::mousePressAndHold,
                                      [=](QMouseEvent& hold) { hold.setAccepted(taken); });
            rests(
                [&] {
                    QTest::mousePress(window.get(), Qt::LeftButton, {}, {90, 90});
                },
                [&] {
                    QTest::mouseRelease(window.get(), Qt::LeftButton, {}, {90, 90});
                });
            rests([&] { touch().press(0, {90, 90}); }, [&] { touch().release(0, {90, 90}); });
            disconnect(veto);
        }
        // The holds leave nothing behind that would swallow an ordinary click.
        QTest::mouseClick(window.get(), Qt::LeftButton, {}, {90, 90});
        QTRY_COMPARE(clicks.size(), 1);
    }

    // As when a pin is moved, and "Save" pressed at once.
    void aClickComesBeforeWhatIsPressedNextAndWhereItWasMeant() {
        struct Button : QQuickItem {
            // Doing nothing leaves the press accepted, which makes this item the grabber, so that
            // the release comes here too.
            void mousePressEvent(QMouseEvent*) override {}
            void mouseReleaseEvent(QMouseEvent*) override { released(); }
            std::function<void()> released;
        } button;
        button.setParentItem(window->contentItem());
        button.setSize({50, 50});
        button.setAcceptedMouseButtons(Qt::LeftButton);
        int clicksAtRelease = -1;
        button.released = [&] { clicksAtRelease = clicks.size(); };
        // With an interval of a minute the timer cannot be what reports the clicks; only the next
        // input can.
        QGuiApplication::styleHints()->setMouseDoubleClickInterval(60'000);

        QTest::mouseClick(window.get(), Qt::LeftButton, {}, {300, 150});
        // Moves the map by 400 m, or 100 pixels, while the click waits. What was clicked at x =
        // 300 now lies at 200, and that is where the click must be reported.
        map->panTo(Point(400, 0));
        QTest::mouseClick(window.get(), Qt::LeftButton, {}, {20, 20});
        QCOMPARE(clicksAtRelease, 1);
        touch().press(0, {300, 150});
        touch().release(0, {300, 150});
        // The tap is waiting now, so the count stays until the key brings it out.
        QCOMPARE(clicks.size(), 1);
        QTest::keyClick(window.get(), Qt::Key_Return);
        QCOMPARE(clicks, (QList<QPoint>{{200, 150}, {300, 150}}));
    }

    void magnifierPansAtTheEdges() {
        map->enableMagnifierOnPressAndHold(true);
        QTest::mousePress(window.get(), Qt::LeftButton, {}, {240, 190});
        QTRY_COMPARE(window->colorAt(250, 110), QColor(Qt::yellow));

        // The map brings in what lies beyond the edge.
        const std::pair<QPoint, QPoint> edges[] = {
            {{2, 190}, {-1, 0}}, {{200, 2}, {0, 1}}, {{398, 190}, {1, 0}}, {{200, 298}, {0, -1}}};
        for (const auto& [pointer, direction] : edges) {
            const QPointF before = window->center();
            // The signal comes when the pan has ended. Waiting for it matters, since a move during
            // the animation would start no further pan.
            QSignalSpy rests(map, &Map::extentChanged);
            QTest::mouseMove(window.get(), pointer);
            QVERIFY(rests.wait());
            const QLineF way(before, window->center());
            QVERIFY(way.length() > 100);
            // The unit vector starts at the old centre, so subtracting that leaves the bare
            // direction, in map axes: the upper edge gives (0, 1).
            QVERIFY(isNear(way.unitVector().p2() - before, direction));
        }
        const QPointF before = window->center();
        // The hold goes on with its magnifier, but the edge that panned the map before must now
        // leave it alone.
        map->enableMapPanningByMagnifier(false);
        QTest::mouseMove(window.get(), {2, 190});
        QTest::qWait(100);
        QTest::mouseRelease(window.get(), Qt::LeftButton, {}, {2, 190});
        QVERIFY(isNear(window->center(), before));
    }

    void aMapThatGlidesToAPlaceStopsInTheHand() {
        // Long enough for the zoom to be still under way when the hand comes, and for it to show
        // within 200 ms if it went on.
        map->setAnimationDuration(5);
        for (const bool byFinger : {false, true}) {
            map->zoomToResolution(map->resolution() / 4, Point(2000, 0));
            // Makes sure that the glide has begun; otherwise there would be nothing to stop.
            QTRY_VERIFY(window->center().x() > 100);
            if (byFinger)
                touch().press(0, {100, 100}).move(0, {100, 100}).release(0, {100, 100});
            else
                drag({100, 100}, {130, 100});
            const double reached = map->resolution();
            QTest::qWait(200);
            QCOMPARE(map->resolution(), reached);
            // Back to the first view for the next round: 1600 m over 400 pixels are 4 m a pixel,
            // about the origin.
            map->setExtent(Envelope(-800, -600, 800, 600));
        }
    }

    // A timer that is due comes before the moves that the application was too busy to take.
    void aDragDuringWhichTheApplicationIsBusyIsNoHold() {
        for (const bool byFinger : {false, true}) {
            const QPointF before = window->center();
            const auto moveTo = [this, byFinger](int x) {
                if (byFinger)
                    touch().move(0, {x, 100});
                else
                    QTest::mouseMove(window.get(), {x, 100});
            };
            if (byFinger)
                touch().press(0, {100, 100});
            else
                QTest::mousePress(window.get(), Qt::LeftButton, {}, {100, 100});
            moveTo(103);
            // After the sleep this timer and that of the hold are both due, and the hold's 700 ms
            // ran out first. The move to 130 can call the hold off only because Press_and_hold
            // waits another 100 ms.
            QTimer::singleShot(950, [=] { moveTo(130); });
            QTest::qSleep(1000);
            QTest::qWait(200);
            for (const int x : {140, 150, 160})
                moveTo(x);
            if (byFinger)
                touch().release(0, {160, 100});
            else
                QTest::mouseRelease(window.get(), Qt::LeftButton, {}, {160, 100});
            // A hold would have kept the map still. The finger or the mouse goes 60 pixels, of
            // which more than 15 have to show, which leaves room for moves that only get a pan
            // going.
            QVERIFY(window->center().x() - before.x() < -4 * 15);
        }
    }

    // The hand goes on from what the map shows then, and nothing else moves it any more.
    void aPinchOrATurnEndsThoseUnderWay() {
        map->setRotationByPinchingEnabled(true);
        map->setAnimationMode(AnimationMode::Animate);
        map->setAnimationDuration(5);
        map->zoom(0.25);
        map->setRotation(-90);
        // Catches the animation on its way, so that the fingers come down on a map that is still
        // moving.
        QTRY_VERIFY(map->resolution() < 3.9 && map->rotation() < 359);
        touch().press(0, {150, 150}).press(1, {250, 150});
        for (const int radius : {51, 52, 60, 70, 80})
            spread(radius);
        spread(80, 30);
        spread(80, 40);
        // Read while both fingers rest on the map: an animation that went on would change the
        // values within the 200 ms.
        const double resolution = map->resolution();
        const double rotation = map->rotation();
        QTest::qWait(200);
        QCOMPARE(map->resolution(), resolution);
        QCOMPARE(map->rotation(), rotation);
        touch().release(0, {150, 150}).release(1, {250, 150});
    }

    void fingersThatCameBeforeTheMapWasReadyMoveItThen() {
        // The window from init() is ready already; this one has no layer yet, so the map is not.
        window = std::make_unique<MapWindow>();
        map = window->map;
        map->setRotationByPinchingEnabled(true);
        window->show();
        QVERIFY(QTest::qWaitForWindowExposed(window.get()));
        touch().press(0, {190, 150}).press(1, {210, 150});
        for (const int radius : {11, 12, 15, 20, 25})
            spread(radius);
        // The old window is gone by now, so its layer can be replaced.
        layer = std::make_unique<QuadrantLayer>();
        QVERIFY(window->open(layer.get()));
        spread(25);
        // The spread from 10 to 25 came before the map was ready and counts for nothing. The pinch
        // starts from 25, so 50 is twice as far and halves the resolution.
        QCOMPARE(map->resolution(), 4.0);
        for (const int radius : {26, 28, 30, 50})
            spread(radius);
        QCOMPARE(map->resolution(), 2.0);
        spread(50, 30);
        // The turn lags behind at first: here 30 degrees give 11.5, as 28.5 give 10 in
        // pinchZoomsAndTwistTurns(). At this radius, rounding to pixels costs some accuracy, hence
        // the whole degree of tolerance.
        QVERIFY(qAbs(map->rotation() - 11.5) < 1);
        QVERIFY(isNear(window->center(), {0, 0}));
    }

    void aFlickBeforeTheMapIsReadyLeavesItsFirstViewAlone() {
        window = std::make_unique<MapWindow>();
        map = window->map;
        window->show();
        QVERIFY(QTest::qWaitForWindowExposed(window.get()));
        touch().press(0, {20, 100});
        for (const int x : {40, 60, 200, 380}) {
            // Spaces the moves in time as a quick finger would; flickFlings() shows that the same
            // way flings a map that is ready.
            QTest::qSleep(6);
            touch().move(0, {x, 100});
        }
        touch().release(0, {380, 100});
        layer = std::make_unique<QuadrantLayer>();
        QVERIFY(map->addLayer(layer.get()));
        QTRY_VERIFY(map->isReady());
        // A fling that was only put off would show by now.
        QTest::qWait(200);
        QVERIFY(isNear(window->center(), {0, 0}));
    }

    // As when the application opens its first view while somebody is dragging already. Once the map
    // is let go, it glides.
    void aViewThatTheApplicationSetsDuringADragIsReachedAndDragged() {
        map->setAnimationMode(AnimationMode::Animate);
        QTest::mousePress(window.get(), Qt::LeftButton, {}, {100, 100});
        QTest::mouseMove(window.get(), {110, 100});
        map->zoomToResolution(2, Point(1000, 0));
        QTest::mouseMove(window.get(), {120, 100});
        QTest::mouseMove(window.get(), {160, 100});
        QTest::mouseRelease(window.get(), Qt::LeftButton, {}, {160, 100});
        QCOMPARE(map->resolution(), 2.0);
        // The zoom is reached at once, although animation is on, since the map is held. The
        // pointer then goes from 110 to 160, and 50 pixels at 2 m take the centre from 1000 to
        // 900.
        QVERIFY(isNear(window->center(), {900, 0}));

        // The slot runs during the release, when the map already counts as let go, so its pan is
        // animated.
        connect(map, &Map::mouseRelease, [this] { map->panTo(Point(0, 0)); });
        drag({100, 100}, {120, 100});
        // Just after the release only the drag shows, 900 - 20 * 2 = 860; the glide to the origin
        // follows.
        QVERIFY(isNear(window->center(), {860, 0}));
        QTRY_VERIFY(isNear(window->center(), {0, 0}));
    }

    void whatIsDraggedDuringAZoomStaysUnderThePointer() {
        map->setAnimationMode(AnimationMode::Animate);
        const QPointF place = map->toMapPoint(100, 100).toQPointF();
        QTest::mousePress(window.get(), Qt::LeftButton, {}, {100, 100});
        // Starts an animated zoom while the button is down, so each move below meets a different
        // resolution.
        wheel({100, 100}, 120);
        for (int x = 110; x <= 200; x += 10) {
            QTest::mouseMove(window.get(), {x, 100});
            QTest::qWait(20);
        }
        QTRY_VERIFY(qAbs(map->resolution() - 2) < 1e-5);
        QTest::mouseRelease(window.get(), Qt::LeftButton, {}, {200, 100});
        // The place that was grabbed at x = 100 must lie under the pointer at 200, whatever the
        // resolution was at each move. The last argument allows for what small errors add up to.
        QVERIFY(isNear(map->toMapPoint(200, 100).toQPointF(), place, 0.1));
    }

    void movingTheMapReleasesAutoPan() {
        Follower follower;
        const auto isReleasedBy = [&](const std::function<void()>& move) {
            follower.anchored = true;
            map->getImpl()->set_auto_pan(&follower);
            move();
            // Taken off after each check, since the follower is a local variable and the map lives
            // on.
            map->getImpl()->set_auto_pan(nullptr);
            return !follower.anchored;
        };
        QVERIFY(isReleasedBy([&] { drag({100, 100}, {130, 100}); }));
        QVERIFY(isReleasedBy([&] { map->panTo(Point(10, 10)); }));
        QVERIFY(isReleasedBy([&] { map->zoomToResolution(2, {0, 0}); }));
        // A press and release at one place moves nothing, and neither the wheel nor a rotation
        // makes the map leave an anchor that is not navigating.
        QVERIFY(!isReleasedBy([&] { drag({100, 100}, {100, 100}); }));
        QVERIFY(!isReleasedBy([&] { wheel({100, 100}, 120); }));
        QVERIFY(!isReleasedBy([&] { map->setRotation(30); }));
        // While navigating, the map's rotation belongs to the follower too, so setting it is
        // enough to release it.
        follower.navigating = true;
        QVERIFY(isReleasedBy([&] { map->setRotation(60); }));
    }

    void whoeverZoomsWhileNavigatingKeepsThePositionInPlace() {
        QVERIFY(QTest::qWaitForWindowActive(window.get()));
        map->zoomToResolution(8);
        Follower follower;
        follower.navigating = true;
        map->getImpl()->set_auto_pan(&follower);
        // Puts the position below the middle of the view, so that zooming about the centre or
        // about the pointer would visibly shift it.
        map->getImpl()->get_core_map()->set_display_anchor(200, 260);
        const QPointF position = map->toMapPoint(200, 260).toQPointF();
        const std::function<void()> zooms[] = {
            [&] {
                // Two taps at one place make the double tap that zooms in.
                for (int tap = 0; tap < 2; ++tap) {
                    touch().press(0, {100, 100});
                    touch().release(0, {100, 100});
                }
            },
            [&] { QTest::keyClick(window.get(), Qt::Key_Plus); },
            [&] {
                QTest::mouseDClick(window.get(), Qt::LeftButton, {}, {100, 100});
            },
            [&] {
                wheel({100, 100}, 120);
            },
        };
        for (const auto& zoom : zooms) {
            const double resolution = map->resolution();
            zoom();
            // The four ways each halve the resolution, from 8 down to 0.5. Some may be animated,
            // hence the wait.
            QTRY_VERIFY(qAbs(map->resolution() - resolution / 2) < 1e-5);
            // The pointer is at (100, 100), yet it is the place at the anchor that stays put.
            QVERIFY(isNear(map->toMapPoint(200, 260).toQPointF(), position));
        }
        map->getImpl()->set_auto_pan(nullptr);
    }

    // No other test of this program may press it: only the first time counts.
    void escapeRebindsTheBottomGroup() {
        QuadrantLayer member;
        GroupLayer group;
        map->removeAll();
        // The red of the first layer must be gone, or the next wait for red would succeed before
        // the group is drawn.
        QTRY_VERIFY(window->colorAt(100, 100) != Qt::red);
        group.add(&member);
        QVERIFY(map->addLayer(&group));
        QTRY_COMPARE(window->colorAt(100, 100), QColor(Qt::red));
        group.setMinScale(1e6);
        const auto child = member.getImpl()->core_layer();
        // Setting the scale on the group does not reach the member's core layer by itself; the
        // Escape key below makes it do so.
        QVERIFY(child->effective_minimum_scale() != 1e6);

        QVERIFY(QTest::qWaitForWindowActive(window.get()));
        QTest::keyClick(window.get(), Qt::Key_Escape);
        QCOMPARE(child->effective_minimum_scale(), 1e6);
        map->setRotation(180);
        // Half a turn brings the south-east to this pixel, which shows that the group is still
        // drawn afterwards.
        QTRY_COMPARE(window->colorAt(100, 100), QColor(Qt::yellow));
    }

    void fingerPansAndASecondOneCausesNoJump() {
        touch().press(0, {100, 100});
        for (const int x : {110, 120, 150}) // the first two only get the pan going
            touch().move(0, {x, 100});
        // Only the way from 120 to 150 counts: 30 * 4 = 120 m.
        QVERIFY(isNear(window->center(), {-120, 0}));
        // The middle of the fingers jumps from (150, 100) to (200, 150), but nothing was dragged,
        // so the map stays.
        touch().move(0, {150, 100}).press(1, {250, 200});
        QVERIFY(isNear(window->center(), {-120, 0}));
        touch().move(0, {150, 110}).move(1, {250, 210});
        // Both fingers go down by 10 pixels, so the centre goes 40 m north, and their distance
        // stays the same.
        QVERIFY(isNear(window->center(), {-120, 40}));
        QCOMPARE(map->resolution(), 4.0);

        QTest::qWait(150); // fingers that have come to rest fling nothing
        touch().release(0, {150, 110}).release(1, {250, 210});
        QTest::qWait(100);
        QVERIFY(isNear(window->center(), {-120, 40}));
        drag({100, 100}, {70, 90});
        // The mouse takes the map back by (-30, -10) pixels, so the fingers have left no state
        // that blocks it.
        QVERIFY(isNear(window->center(), {0, 0}));
    }

    void aSlowFingerPansToo() {
        touch().press(0, {100, 100});
        // Longer than a double-click interval, but too short for a hold.
        QTest::qWait(160);
        for (int x = 103; x <= 160; x += 3)
            touch().move(0, {x, 100});
        // The finger goes 60 pixels in steps of 3. More than 40 must show, so small steps have to
        // add up and may not be dropped one by one.
        QVERIFY(window->center().x() < -4 * 40);
        touch().release(0, {160, 100});
        QTest::qWait(2 * doubleClickMs);
        QVERIFY(clicks.isEmpty());
    }

    void flickFlings() {
        touch().press(0, {20, 100});
        for (const int x : {40, 60, 200, 380}) {
            QTest::qSleep(6);
            touch().move(0, {x, 100});
        }
        touch().release(0, {380, 100});
        // The finger itself accounts for 380 - 60 = 320 pixels, after the two moves that get the
        // pan going. The further 100 m can come only from the fling.
        QTRY_VERIFY(window->center().x() < -4 * (380 - 60) - 100);
    }

    void pinchZoomsAndTwistTurns() {
        map->setRotationByPinchingEnabled(true);
        touch().press(0, {150, 150}).press(1, {250, 150});
        for (const int radius : {51, 52, 60})
            spread(radius);
        // The radius has grown from 50 to 60, by a fifth, which does not zoom yet.
        QCOMPARE(map->resolution(), 4.0);
        spread(100);
        // Once the zoom sets in, the whole way counts: 4 * 50 / 100 = 2, and not 4 * 60 / 100 =
        // 2.4.
        QCOMPARE(map->resolution(), 2.0);

        spread(100, 17);
        QCOMPARE(map->rotation(), 0.0);
        spread(100, 28.5);
        // Seventeen degrees turn nothing. At 28.5 the map has turned by 10, so that the turn
        // begins without a jump.
        QCOMPARE(qRound(map->rotation()), 10);
        QVERIFY(isNear(window->center(), {0, 0}));
        const auto twist = [&](int from, int to) {
            for (int degrees = from; degrees != to; degrees += to > from ? 1 : -1)
                spread(100, degrees);
            spread(100, to);
            // Brings the difference into the range from -180 to 180, so that 359.8 against 0
            // counts as -0.2.
            return std::remainder(map->rotation() - to, 360);
        };
        // Along the way the map catches up with the fingers: at 90 degrees the lag from the
        // beginning is gone, and it stays gone when they turn back.
        QVERIFY(qAbs(twist(29, 90)) < 0.5);
        QVERIFY(qAbs(twist(90, 0)) < 0.5);
        QVERIFY(qAbs(twist(0, 10)) < 0.5);

        map->setAnimationDuration(0.05);
        touch().release(0, {102, 133}).release(1, {298, 167});
        // Let go at about 10 degrees, the map turns back to 0 by itself.
        QTRY_COMPARE(map->rotation(), 0.0);
    }

    // The system may give the new finger the number of the lifted one, or another.
    void aFingerThatIsPutDownAgainGoesOnPinching() {
        map->setRotationByPinchingEnabled(true);
        for (const int next : {0, 2}) {
            map->zoomToResolution(4, {0, 0});
            touch().press(0, {150, 150}).press(1, {250, 150});
            for (const int radius : {51, 60, 100})
                spread(radius);
            touch().release(0, {100, 150}).move(1, {300, 150});
            // The new pair is upright and 100 pixels apart, where the old one lay level and was
            // 200 apart. Neither difference may zoom or turn the map.
            touch().press(next, {300, 50}).move(1, {300, 150});
            touch().move(next, {300, 50}).move(1, {300, 150});
            QCOMPARE(map->resolution(), 2.0);
            touch().move(next, {300, 40}).move(1, {300, 150});
            touch().move(next, {300, -50}).move(1, {300, 150});
            // Measured from the new pair's own distance: 100 pixels become 200, so 2 becomes 1.
            QCOMPARE(map->resolution(), 1.0);
            QCOMPARE(map->rotation(), 0.0);
            touch().release(next, {300, -50}).release(1, {300, 150});
        }
    }

    void tapsZoomOrClick() {
        touch().press(0, {150, 150}).press(1, {250, 150});
        touch().release(0, {150, 150}).release(1, {250, 150});
        // A tap with two fingers zooms out, from 4 to 8.
        QTRY_VERIFY(qAbs(map->resolution() - 8) < 1e-5);

        touch().press(0, {30, 40});
        touch().release(0, {30, 40});
        // Waiting for this click also makes sure that it cannot pair up with the taps below.
        QTRY_COMPARE(clicks, (QList<QPoint>{{30, 40}}));

        map->setAnimationDuration(0.05);
        // Twenty pixels apart, the two taps still count as a double one and zoom in, from 8 back
        // to 4.
        for (const int x : {180, 200}) {
            touch().press(0, {x, 150});
            touch().release(0, {x, 150});
        }
        QTRY_VERIFY(qAbs(map->resolution() - 4) < 1e-5);
    }

    void whatTakesThePointerEndsThePress() {
        QList<QPoint> releases;
        connect(map, &Map::mouseRelease, [&](QMouseEvent& event) {
            QCOMPARE(event.button(), Qt::LeftButton);
            releases << event.pos();
        });
        QQuickItem other(window->contentItem());
        const std::function<void()> takers[] = {
            [&] { other.grabMouse(); },
            [&] { window->item->setVisible(false); },
            [&] { window->item->setEnabled(false); },
        };
        for (const auto& take : takers) {
            QTest::mousePress(window.get(), Qt::LeftButton, {}, {100, 100});
            QTest::mouseMove(window.get(), {130, 100});
            take();
            // The release is told while the pointer is being taken, at the last known position.
            // The exchange empties the list, so that the real release, which comes later, would
            // show up below.
            QCOMPARE(std::exchange(releases, {}), (QList<QPoint>{{130, 100}}));
            QTest::mouseRelease(window.get(), Qt::LeftButton, {}, {130, 100});
            window->item->setVisible(true);
            window->item->setEnabled(true);
            QCOMPARE(releases.size(), 0);
        }
        touch().press(0, {100, 100});
        touch().move(0, {130, 100});
        window->item->setVisible(false);
        QCOMPARE(std::exchange(releases, {}), (QList<QPoint>{{130, 100}}));
        touch().release(0, {130, 100});
        window->item->setVisible(true);
        // The lifted finger must not count as still down, for then the mouse events of this drag
        // would be dropped.
        drag({100, 100}, {120, 100});
        QCOMPARE(releases, (QList<QPoint>{{120, 100}}));
    }

    void applicationCanTakeATouchSequence() {
        const auto swipe = [this] {
            touch().press(0, {100, 100});
            for (const int x : {110, 120, 150})
                touch().move(0, {x, 100});
            // Lets the finger come to rest, so that no fling blurs the expected centre.
            QTest::qWait(120);
            touch().release(0, {150, 100});
        };
        const auto veto =
            connect(map, &Map::mousePress, [](QMouseEvent& press) { press.accept(); });
        QList<int> drawn;
        // Moves are noted as they are and the release with a minus sign, so one list shows the
        // order and that the end comes last.
        const auto drawing = {
            connect(map, &Map::mouseMove, [&](QMouseEvent& move) { drawn.append(move.x()); }),
            connect(map, &Map::mouseRelease, [&](QMouseEvent& end) { drawn.append(-end.x()); })};
        swipe();
        QVERIFY(isNear(window->center(), {0, 0}));
        // The application that took the press hears the finger as a mouse, with each move and the
        // end, while the map stays still.
        QCOMPARE(drawn, (QList<int>{110, 120, 150, -150}));
        disconnect(veto);
        for (const auto& connection : drawing)
            disconnect(connection);

        // Taking only its end must not leave the map deaf to the mouse.
        connect(map, &Map::touch,
                [](QTouchEvent& event) { event.setAccepted(event.type() == QEvent::TouchEnd); });
        swipe();
        // The moves are the map's as usual, (150 - 120) * 4 = 120 m; only the end goes to the
        // application.
        QVERIFY(isNear(window->center(), {-120, 0}));
        drag({100, 100}, {70, 100});
        QVERIFY(isNear(window->center(), {0, 0}));
    }
};

// One process runs the tests in the order in which they are declared, so state that init() does
// not set anew lasts from one to the next.
QTEST_MAIN(MapInputTest)
#include "tst_map_input.moc"

/*
 * Checks easing curves, animation queues, fades, map movements and the duration tester against the
 * real clock. Animations move on when a test pulses their manager or map, with short sleeps in
 * between where time has to pass. Durations of 1000 seconds keep an animation under way for the
 * rest of a test, and durations of 0 let a pulse finish it. Results are read from the log of a
 * `Recorder` or from the view in which a map ends.
 */
#include "core/map_renderer/animation/duration_tester.h"
#include "core/map_renderer/animation/easing.h"
#include "core/map_renderer/animation/fader.h"
#include "core/map_renderer/animation/map_animator.h"
#include "core/map_renderer/layers/tests/test_layers.h"

#include <QEasingCurve>
#include <gmock/gmock.h>

namespace Vorl_runtimecore::Map_renderer {

namespace {

using Mode = Animation::Add_mode;
constexpr auto linear_curve = Animation::Curve::linear_tween;

void sleep_ms(int count) {
    std::this_thread::sleep_for(std::chrono::milliseconds(count));
}

// Writes "<" at a start, ">" at an end and "x" at a cancellation, each with the target.
struct Recorder : Animation::Animation_callback {
    void animation_step(Animation*) override {}
    void animation_will_start(Animation* animation) override { note("<", animation); }
    void animation_did_end(Animation* animation) override {
        note(animation->is_cancelled() ? "x" : ">", animation);
    }
    // The cast is unchecked, so a recorder may be the callback of `Basic_animation` objects only,
    // as `make` creates them. The target is cut to a whole number.
    void note(const char* event, Animation* animation) {
        log += event + std::to_string(int(static_cast<Basic_animation*>(animation)->to));
    }
    std::shared_ptr<Basic_animation> make(double to, Animation::Animation_properties properties) {
        auto animation = std::make_shared<Basic_animation>();
        animation->from = 0;
        animation->to = to;
        animation->set_properties(properties);
        // `shared_from_this` needs a recorder that a `shared_ptr` owns already, hence
        // `make_shared` in the tests.
        animation->set_callback(shared_from_this());
        return animation;
    }

    std::string log;
};

// Pulses until no movement runs or waits, so a queue is emptied too. `after_pulse` sees the
// positions on the way, not just the last. There is no time limit: an animation of 1000 seconds
// has to be replaced first.
void run_out(
    Map& map, const std::function<void()>& after_pulse = [] {}) {
    const Map_animator& animator = *map.map_animator();
    while (animator.is_zooming() || animator.is_panning() || animator.is_rotating()) {
        map.pulse();
        after_pulse();
        sleep_ms(1);
    }
    EXPECT_FALSE(map.animating());
}

} // namespace

TEST(Easing, agrees_with_qt) {
    // Qt lists the in, out and in-out forms of a family one after the other. Curve 8 gives family
    // 7 / 3 = 2 and form 7 % 3 = 1, which is `OutQuart`.
    const QEasingCurve::Type families[] = {
        QEasingCurve::InQuad, QEasingCurve::InCubic, QEasingCurve::InQuart, QEasingCurve::InQuint,
        QEasingCurve::InSine, QEasingCurve::InExpo,  QEasingCurve::InCirc};
    for (int curve = 0; curve < 22; ++curve) {
        const QEasingCurve reference(
            curve ? QEasingCurve::Type(families[(curve - 1) / 3] + (curve - 1) % 3)
                  : QEasingCurve::Linear);
        const double tolerance = curve >= 16 && curve <= 18 ? 0.004 : 1e-9; // Qt mends the ends
        // The step is a power of two, so `x` hits 1 exactly and the end of the curve is tested.
        // The arguments are time, start, change and duration: 2 * x of 2 seconds, from 5 by 3.
        for (double x = 0; x <= 1; x += 0.0625)
            EXPECT_NEAR(tweened_value(Animation::Curve(curve), 2 * x, 5, 3, 2),
                        5 + 3 * reference.valueForProgress(x), tolerance)
                << curve << " at " << x;
    }
    EXPECT_TRUE(std::isnan(tweened_value(Animation::Curve(22), 1, 0, 1, 2)));
    EXPECT_TRUE(std::isnan(tweened_value(Animation::Curve(-1), 1, 0, 1, 2)));
}

TEST(Animation_manager, combines_by_add_mode) {
    // One that is dropped before its start leaves no trace: with `replace`, 2 is missing from the
    // log. With `morph`, the running animation takes over the target 3, hence one start and one
    // end.
    const std::pair<Mode, const char*> cases[] = {
        {Mode::queue, "<1>1<2>2<3>3"},
        {Mode::replace, "<1x1<3>3"},
        {Mode::take_over, "<1>1<2x2<3>3"},
        {Mode::replace_pending, "<1>1<3>3"},
        {Mode::morph, "<1>3"},
    };
    for (const auto& [mode, expected] : cases) {
        const auto recorder = std::make_shared<Recorder>();
        Animation_manager manager;
        const auto first = recorder->make(1, {0, 1000});
        manager.add_animation(first);
        manager.pulse();
        // The first has started and becomes due at the next pulse, but is still running while the
        // others are added.
        first->set_duration(0);
        // With `queue`, the second must finish by itself within the three pulses. In the other
        // modes it lasts, so that it can leave only by being cancelled, dropped or redirected.
        manager.add_animation(recorder->make(2, {0, mode == Mode::queue ? 0.0f : 1000.0f}));
        manager.add_animation(recorder->make(3, {0, 0, linear_curve, mode}));
        for (int i = 0; i < 3; ++i)
            manager.pulse();
        EXPECT_EQ(recorder->log, expected);
        EXPECT_FALSE(manager.has_animations_of_type(0));
    }
}

TEST(Animation_manager, one_that_waits_for_its_delay_has_not_started) {
    const auto recorder = std::make_shared<Recorder>();
    Animation_manager manager;
    manager.add_animation(recorder->make(1, {1000, 0}));
    manager.pulse();
    EXPECT_FALSE(manager.animating());
    // Replaces the first, which still waits for its delay, so the log shows no "x1".
    manager.add_animation(recorder->make(2, {0.002f, 0, linear_curve, Mode::replace}));
    manager.pulse();
    sleep_ms(3);
    manager.pulse();
    EXPECT_EQ(recorder->log, "<2>2");
}

TEST(Fader, goes_from_its_start_to_its_end) {
    Fader fader;
    // The start of 1.5 lies beyond full opacity and counts as 1. Until `start` is called there is
    // no opacity, which reads as NaN.
    fader.reset(Fader::Type::fade_in, 1.5, 1000);
    EXPECT_TRUE(std::isnan(fader.opacity()));
    fader.start();
    EXPECT_EQ(fader.opacity(), 1);

    fader.reset(Fader::Type::fade_out, 0.001f, 5); // 5 ms of the way are left
    fader.start();
    EXPECT_EQ(fader.opacity(), 0.001f);
    sleep_ms(6);
    fader.step();
    EXPECT_EQ(fader.opacity(), 0);
    EXPECT_FALSE(fader.is_running());
}

TEST(Map_animator, ends_where_the_direct_calls_do) {
    for (const float time : {0.0f, 0.02f}) {
        const Map_animator::Properties fast{0, time};
        using Move = std::function<void(Map&, Map_animator&)>;
        // Each move goes to two maps that begin alike: directly to the first, and through its
        // animator to the second.
        const Move moves[] = {
            [&](Map& map, auto& animator) {
                map.pan(100, -30);
                animator.pan(100, -30, fast);
            },
            [&](Map& map, auto& animator) {
                map.zoom(4, 10, 20);
                animator.zoom(4, 10, 20, fast);
            },
            [&](Map& map, auto& animator) {
                map.set_orientation(-70, 10, 20);
                animator.rotate(-70, 10, 20, fast);
            },
            [&](Map& map, auto& animator) {
                map.set_scale(5000);
                map.set_map_anchor(7, 9);
                animator.zoom_to_scale(5000, {7, 9}, fast);
            },
            [&](Map& map, auto& animator) {
                map.set_units_per_pixel(3, 10, 20);
                animator.zoom_to_resolution(3, 10, 20, fast);
            },
        };
        for (const Move& move : moves) {
            const auto direct = viewing_map();
            const auto animated = viewing_map();
            move(*direct, *animated->map_animator());
            run_out(*animated);
            Geometry::Envelope_2D expected, actual;
            direct->query_extent(expected);
            animated->query_extent(actual);
            EXPECT_TRUE(actual.equals(expected, 0.01)) << actual << " against " << expected;
        }
    }
}

TEST(Map_animator, quick_taps_multiply_up_to_the_limit) {
    const auto map = viewing_map();
    map->map_animator()->zoom(2, 0, 0, 1000, linear_curve);
    map->pulse();
    EXPECT_TRUE(map->animating());
    // Builds on the target of the running zoom, not on the view that it has reached: 10 / 2 / 2
    // gives 2.5 units per pixel.
    map->map_animator()->zoom(2, 0, 0, 0, linear_curve);
    run_out(*map);
    EXPECT_NEAR(map->units_per_pixel(), 2.5, 1e-9);

    map->set_maximum_units_per_pixel(4);
    // Would lead to 2.5 / 0.25 = 10 units per pixel, but the limit stops it at 4.
    map->map_animator()->zoom(0.25f, 0.01f, linear_curve);
    run_out(*map);
    EXPECT_NEAR(map->units_per_pixel(), 4, 1e-9);
}

TEST(Map_animator, headings_take_the_short_way_however_they_follow_each_other) {
    for (const Mode mode : {Mode::queue, Mode::morph}) {
        const auto map = viewing_map();
        map->set_orientation(-20);
        for (const float heading : {350.0f, 2.0f, 355.0f, 5.0f}) {
            map->map_animator()->rotate_to(heading, {0, 0.02f, linear_curve, mode});
            map->pulse();
        }
        // From -20 the headings amount to -10, 2, -5 and 5, so the short ways stay within 20
        // degrees of north. A turn the long way round would leave that range.
        run_out(*map, [&] { EXPECT_LE(std::abs(map->orientation()), 20); });
        EXPECT_NEAR(map->orientation(), 5, 1e-9);
    }
}

TEST(Map_animator, pans_the_short_way_across_the_antimeridian) {
    const auto map = viewing_map();
    map->enable_wrap_around();
    map->pulse();
    const double edge = map->wrap_around_boundary() / 2;
    map->set_map_anchor(edge - 300, 0);
    map->map_animator()->pan_to({500 - edge, 0}, {0, 0.02f});
    // The way leads from `edge` - 300 to `edge` + 500, whose middle is `edge` + 100. Half its
    // length is 400, and 1 is left for rounding. A pan the long way round would fail here.
    run_out(*map, [&] { EXPECT_NEAR(map->map_anchor().x, edge + 100, 401); });
    EXPECT_NEAR(map->map_anchor().x, edge + 500, 1e-6);
}

TEST(Map_animator, knows_no_target_of_a_zoom_on_a_map_without_a_view) {
    const auto map = bare_map();
    map->map_animator()->zoom_to_scale(5000, {0, 0});
    EXPECT_TRUE(std::isnan(map->map_animator()->zoom_target()));
}

TEST(Map_animator, dies_with_its_map_in_the_middle_of_an_animation) {
    auto map = viewing_map();
    const std::weak_ptr animator = map->map_animator();
    map->map_animator()->pan(5, 5, 1000, linear_curve);
    map->pulse();
    map.reset();
    // The running pan has the animator as its callback; if it owned it, the two would keep each
    // other alive.
    EXPECT_TRUE(animator.expired());
}

TEST(Duration_tester, fires_after_an_unbroken_interval) {
    const auto wait = [] { std::this_thread::sleep_for(std::chrono::milliseconds(5)); };
    Duration_tester tester;
    EXPECT_FALSE(tester.test(true) || tester.test(true));
    tester.set_interval(0.004);
    wait();
    // The 5 ms since `set_interval` do not count: the interval begins with the first true test
    // after it.
    EXPECT_FALSE(tester.test(true));
    wait();
    EXPECT_TRUE(tester.test(true));
    wait();
    // The false test breaks the interval, so the true one after it begins a new one.
    EXPECT_FALSE(tester.test(false) || tester.test(true));
}

} // namespace Vorl_runtimecore::Map_renderer

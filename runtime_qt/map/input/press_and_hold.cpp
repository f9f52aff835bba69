/*
 * Times a press, offers it to the application as a hold and, if it is not accepted there, lets the
 * magnifier follow the pointer. begin() sets the anchor and starts the timer; update() either
 * calls the hold off or, once it is active, moves the magnifier and pans near the edges. reset()
 * brings back the idle state, in which there is no anchor.
 */
#include "runtime_qt/map/input/press_and_hold.h"

#include "core/hal/magnifier.h"
#include "core/map_renderer/animation/map_animator.h"
#include "core/map_renderer/map/map.h"
#include "runtime_qt/map/map_impl.h"
#include "runtime_qt/symbols/core_values.h"

namespace VorlRuntimeQt {

namespace {

// A press becomes a hold after both. While the application is busy, moves wait: they may come in
// after a timer that is due, and those of fingers only with the next frame. The second lets them.
constexpr int rest_ms = 700;
// A hold thus begins 700 + 100 = 800 ms after the press at the earliest.
constexpr int catch_up_ms = 100;

} // namespace

Press_and_hold::Press_and_hold(Map_impl& map) : map_(map) {
    constexpr float enlargement = 2; // of the map; the magnifier is as large as its frame

    timer_.setSingleShot(true);
    timer_.setTimerType(Qt::PreciseTimer);
    QObject::connect(&timer_, &QTimer::timeout, [this] {
        // The interval tells which of the two waits has just ended.
        if (timer_.interval() == rest_ms)
            timer_.start(catch_up_ms);
        else
            on_press_and_hold_timer();
    });

    const QImage mask = image_from_resource("magnifier_mask", "png", "magnifier", false);
    const QImage frame = image_from_resource("magnifier", "png", "magnifier", false);
    auto& magnifier = *map_.get_core_map()->magnifier();
    if (!magnifier.initialize(enlargement, to_Image_ARGB_32(mask), to_Image_ARGB_32(frame)))
        qWarning("The pictures of the map's magnifier are missing");
    const int half_height = frame.height() / 2, half_width = frame.width() / 2;
    magnifier.set_offset_y(static_cast<float>(-half_height)); // above the finger
    // The picture counts in device pixels, the anchor in item pixels: half a width of 100 at a
    // ratio of 2 makes 50.
    magnifier_half_width_ = static_cast<float>(half_width) / map_.device_pixel_ratio();
}

void Press_and_hold::begin(const QPointF& position) {
    reset();
    anchor_ = position;
    timer_.start(rest_ms);
}

void Press_and_hold::update(const QPointF& position) {
    if (!anchor_)
        return;
    if (active_) {
        anchor_ = position;
        display_magnifier_();
        pan_at_edge_();
        return;
    }
    const QPointF strayed = position - *anchor_;
    // The larger axis decides. With a tolerance of 4, a move by (4, 4) keeps the hold and one by
    // (5, 0) ends it.
    if (std::max(qAbs(strayed.x()), qAbs(strayed.y())) > map_.settings().panTolerance())
        reset();
}

void Press_and_hold::end(QMouseEvent& release) {
    // Read first, since reset() clears it.
    const bool was_active = active_;
    reset();
    if (was_active && map_.settings().magnifierOnPressAndHoldEnabled())
        emit map_.mouse_press_release(release);
}

void Press_and_hold::reset() {
    timer_.stop();
    anchor_.reset();
    active_ = false;
    long_ = false;
    map_.get_core_map()->magnifier()->set_visible(false);
}

void Press_and_hold::on_press_and_hold_timer() {
    const Map_impl::Busy_scope busy(map_);
    QMouseEvent event(QEvent::MouseButtonPress, anchor_->toPoint(), Qt::LeftButton, Qt::LeftButton,
                      Qt::NoModifier);
    event.ignore();
    // Set before the signal and kept until reset(), so that the release is no click even if a slot
    // accepts the hold.
    long_ = true;
    emit map_.mouse_press_and_hold(event);
    if (!anchor_) // a slot has ended it
        return;
    active_ = !event.isAccepted();
    if (active_)
        display_magnifier_();
    else
        anchor_.reset();
}

void Press_and_hold::display_magnifier_() {
    if (!map_.settings().magnifierOnPressAndHoldEnabled())
        return;
    const QPointF pixel = *anchor_ * map_.device_pixel_ratio();
    auto& magnifier = *map_.get_core_map()->magnifier();
    magnifier.set_position(pixel.x(), pixel.y());
    magnifier.set_visible(true);
}

// Runs on moves of the pointer, and not while an animation is under way, so that pans do not pile
// up.
void Press_and_hold::pan_at_edge_() {
    const NavigationSettings& settings = map_.settings();
    const Core_map::Map& core = *map_.get_core_map();
    if (!settings.magnifierOnPressAndHoldEnabled() || !settings.mapPanningByMagnifierEnabled() ||
        core.animating())
        return;

    // The margins are those at which the loupe, which sits above the pointer, leaves the view.
    const float margin = magnifier_half_width_;
    const float step = margin * map_.device_pixel_ratio();
    const QSize view = map_.view_size();
    Core_map::Map_animator& animator = *core.map_animator();
    // With a margin of 60 in a view of 400 by 300, the map pans left of 60, right of 340, above
    // 120 and below 270. In a corner the sides win.
    if (anchor_->x() < margin)
        animator.pan(step, 0);
    else if (anchor_->x() > view.width() - margin)
        animator.pan(-step, 0);
    else if (anchor_->y() < 2 * margin)
        animator.pan(0, step);
    else if (anchor_->y() > view.height() - margin / 2)
        animator.pan(0, -step);
}

} // namespace VorlRuntimeQt

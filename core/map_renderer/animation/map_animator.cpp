/*
 * Turns requests to zoom, pan and rotate a map into animations, and applies their values to the
 * map as they run. The public overloads end in `add_`, which makes this object the callback, stops
 * rival types and queues the animation in `manager_`. From there `animation_will_start` reads the
 * start value off the map and `animation_step` applies the values that are worth a frame. The map
 * is held weakly, so a method that needs it locks it first. Targets and future views come from
 * walking the same queues, the running animation before the waiting ones.
 */
#include "core/map_renderer/animation/map_animator.h"

#include "core/map_renderer/animation/paces.h"
#include "core/map_renderer/map/map.h"
#include "core/map_renderer/view/view_math.h"

namespace Vorl_runtimecore::Map_renderer {

using Geometry::Point_2D;

namespace {

using Add_mode = Animation::Add_mode;
using Properties = Animation::Animation_properties;

// These numbers are the animation types, and so the keys of the manager's queues. Its map is
// sorted, so a pulse handles zooms first, then pans, then turns.
enum Navigation : int {
    zoom_by_factor = 1000,
    zoom_to_units_per_pixel = 1010,
    zoom_to_map_scale = 1020,
    zoom_continuously = 1030,
    pan_by_offset = 1040,
    pan_to_point = 1050,
    pan_continuously = 1060,
    rotate_by_angle = 1070,
    rotate_to_angle = 1080,
};

// Types in one group drive the same property of the map. `add_` stops the others of the group, so
// that two of them don't pull against each other.
constexpr int zooms[] = {zoom_by_factor, zoom_to_units_per_pixel, zoom_to_map_scale,
                         zoom_continuously};
constexpr int pans[] = {pan_by_offset, pan_to_point, pan_continuously};
constexpr int turns[] = {rotate_by_angle, rotate_to_angle};

Properties timed(float duration, Animation::Curve curve, Add_mode mode = Add_mode::replace) {
    return {0, duration, curve, mode};
}

// A turn whose target can change under way. After a morph the new `to` is again brought to the
// turn nearest to `from`; before the start there is no `from` to compare with, and `start_value`
// does the same later.
class Heading_animation final : public Basic_animation {
    void morph_values_to_next_animation_(const std::shared_ptr<Animation>& next) override {
        Basic_animation::morph_values_to_next_animation_(next);
        if (is_started())
            to = nearest_turn(from, to);
    }
};

// For a known end. `from` is filled in by `start_value` or `animation_will_start` when the
// animation starts.
template <class Kind, class Value>
std::shared_ptr<Kind> animation_to(Value target) {
    auto animation = std::make_shared<Kind>();
    animation->to = target;
    return animation;
}

// For a relative change. `to` can't be known yet, since it depends on where the map is at the
// start.
std::shared_ptr<Basic_animation> animation_by(double change) {
    auto animation = std::make_shared<Basic_animation>();
    animation->change = change;
    return animation;
}

// A limit of 0 or less counts as no limit.
double within_zoom_limits(const Map& map, double resolution) {
    if (const double most = map.maximum_units_per_pixel(); most > 0 && resolution > most)
        return most;
    if (const double least = map.minimum_units_per_pixel(); least > 0 && resolution < least)
        return least;
    return resolution;
}

// What a zoom by a factor begins to count from: the end of the one that it takes over from.
double zoom_base(const Basic_animation& zoom, double shown) {
    // If a zoom from 100 to 50 is taken over while the map shows 70, a factor of 2 must lead to
    // 25, not 35, or quick steps of a wheel would lose part of their way. Without a previous zoom,
    // or with one whose end was never worked out, the cast or the NaN test falls back to `shown`.
    const auto* before = dynamic_cast<const Basic_animation*>(zoom.previous_animation().get());
    return before && !std::isnan(before->to) ? before->to : shown;
}

// Runs when an animation starts, not when it is added, so one that waited begins from the map as
// it then is.
void start_value(const Map& map, Basic_animation& animation) {
    switch (animation.type()) {
    case zoom_by_factor: {
        animation.from = map.units_per_pixel();
        // Units per pixel shrink as the map zooms in, hence the division: 100 with a factor of 2
        // leads to 50.
        animation.to =
            within_zoom_limits(map, zoom_base(animation, animation.from) / animation.change);
        break;
    }
    case zoom_to_units_per_pixel:
    case zoom_continuously:
        animation.from = map.units_per_pixel();
        animation.to = within_zoom_limits(map, animation.to);
        break;
    // The target is a scale and not a resolution, so the zoom limits, which are in units per
    // pixel, aren't applied to it here.
    case zoom_to_map_scale:
        animation.from = map.get_scale();
        break;
    case rotate_by_angle:
        animation.from = Geometry::Angle_utils::convert_to_360_range(map.orientation());
        // May pass 360 on purpose: 350 and a change of 20 lead to 370, so the values keep running
        // in the direction asked for.
        animation.to = animation.from + animation.change;
        break;
    case rotate_to_angle:
        animation.from = Geometry::Angle_utils::convert_to_360_range(map.orientation());
        animation.to = nearest_turn(animation.from, animation.to);
        break;
    }
}

// `about` is a screen point, or nothing.
template <class... Coordinate>
void apply_value(Map& map, const Basic_animation& animation, Coordinate... about) {
    switch (animation.type()) {
    case zoom_by_factor:
        // Applies only the step since the last value: from 100 to 80 units per pixel is a zoom by
        // 1.25. Skipping one would lose it for good, whereas the other types set absolute values.
        map.zoom(animation.previous / animation.current, about...);
        break;
    case zoom_to_units_per_pixel:
    case zoom_continuously:
        map.set_units_per_pixel(animation.current, about...);
        break;
    case zoom_to_map_scale:
        map.set_scale(animation.current, about...);
        break;
    case rotate_by_angle:
    case rotate_to_angle:
        map.set_orientation(animation.current, about...);
        break;
    }
}

// Long animations, such as those that follow somebody walking, move the map by less than a pixel
// with most pulses. Such a step waits, as each frame costs as much as any other.
bool is_worth_a_frame(const Map& map, const Point_animation& animation) {
    // Measured from the map and not from the previous value, so that small steps add up: at 2
    // units per pixel the map moves once it is 1 unit behind. The last value is applied however
    // short the way. A pan by an offset is applied in differences, so none of its steps may be
    // left out.
    const double way = (animation.current - map.map_anchor()).length();
    return animation.type() == pan_by_offset || way >= map.units_per_pixel() / 2 ||
           (way > 0 && animation.current == animation.to);
}

bool is_worth_a_frame(const Map& map, const Basic_animation& animation) {
    // The remainder ignores full circles, so a value of 370 is no turn away from a heading of 10.
    const double turn = std::abs(std::remainder(animation.current - map.orientation(), 360));
    const double corner = std::hypot(map.width(), map.height()); // at most so far from the anchor
    // Asks whether the farthest corner would move by half a pixel. With a diagonal of 1000 pixels
    // that takes about 0.03 degrees. Only turns to an angle can wait; other types pass at once.
    return animation.type() != rotate_to_angle || turn * radians_per_degree * corner >= 0.5 ||
           (turn > 0 && animation.current == animation.to);
}

void apply_point(Map& map, const Point_animation& animation) {
    // `from` is zero for this type, so `current` is the part of the offset covered so far and the
    // difference is what is new.
    const Point_2D step = animation.current - animation.previous;
    if (animation.type() == pan_by_offset)
        map.pan(static_cast<float>(step.x), static_cast<float>(step.y));
    else
        map.set_map_anchor(animation.current.x, animation.current.y);
}

template <class Kind, class Change>
void change_all_values(Kind& animation, const Change& change) {
    // All four change together, so the animation goes on along its curve without a jump. Relative
    // steps stay right too: a common factor cancels out in previous / current.
    for (auto* value : {&animation.from, &animation.to, &animation.current, &animation.previous})
        *value = change(*value);
}

} // namespace

std::shared_ptr<Map_animator> Map_animator::create(const std::shared_ptr<Map>& map) {
    // The object must belong to a shared_ptr, as `add_` calls `shared_from_this`.
    return std::make_shared<Map_animator>(Private_key{}, map);
}

void Map_animator::add_(const std::shared_ptr<Animation>& animation, int type,
                        const Properties& properties, std::vector<double> screen_anchor) {
    if (map_.expired())
        return; // no pulse would end it, and it would keep this animator alive
    // All of this must be set before the animation is queued, since the manager reads its type and
    // mode at once and another thread may pulse it right after.
    animation->set_type(type);
    animation->set_properties(properties);
    animation->set_callback(shared_from_this());
    animation->parameters = std::move(screen_anchor);
    // Ends the rival types of the same group. The type itself is left alone, because the add mode
    // decides in the manager what becomes of its queue.
    for (const std::span<const int> group : {std::span<const int>(zooms), {pans}, {turns}})
        if (std::ranges::count(group, type))
            for (const int other : group)
                if (other != type)
                    manager_.stop_animations_of_type(other);
    manager_.add_animation(animation);
}

// Heads for the copy of the point that is nearest to the view, not for one around the world. Where
// that copy isn't shown, the map jumps.
void Map_animator::add_pan_(Point_2D point, int type, const Properties& properties) {
    Properties way = properties;
    // Without a map the point passes unchanged, and `add_` then drops the animation.
    if (const auto map = map_.lock()) {
        const Point_2D start = map->map_anchor();
        point = map->nearest_copy(point, start);
        if (map->is_nearer_across_edge(start, point))
            way.duration = 0;
    }
    add_(animation_to<Point_animation>(point), type, way);
}

void Map_animator::animation_will_start(Animation* animation) {
    const auto map = map_.lock();
    if (!map)
        return;
    if (auto* value = dynamic_cast<Basic_animation*>(animation))
        start_value(*map, *value);
    else if (auto* point = dynamic_cast<Point_animation*>(animation))
        point->from = point->type() == pan_by_offset ? Point_2D{} : map->map_anchor();
    map->set_animating(true);
}

void Map_animator::animation_step(Animation* animation) {
    const auto map = map_.lock();
    if (!map)
        return;
    const std::vector<double>& anchor = animation->parameters;
    // Pans are dealt with first and return, since the reference cast below throws for anything
    // that isn't a `Basic_animation`.
    if (const auto* point = dynamic_cast<Point_animation*>(animation)) {
        if (is_worth_a_frame(*map, *point))
            apply_point(*map, *point);
        return;
    }
    const auto& value = dynamic_cast<Basic_animation&>(*animation);
    if (!is_worth_a_frame(*map, value))
        return;
    // Looked up anew with each step, because `release_screen_points` can clear the point and
    // `move_screen_points` can shift it while the animation runs.
    if (anchor.size() == 2)
        apply_value(*map, value, static_cast<float>(anchor[0]), static_cast<float>(anchor[1]));
    else
        apply_value(*map, value);
}

void Map_animator::animation_did_end(Animation*) {
    if (const auto map = map_.lock())
        map->set_animating(false);
}

void Map_animator::zoom(float factor) {
    zoom(factor, Paces::quick);
}
void Map_animator::zoom(float factor, float duration, Curve curve) {
    zoom(factor, timed(duration, curve));
}
void Map_animator::zoom(float factor, const Properties& properties) {
    add_(animation_by(factor), zoom_by_factor, properties);
}
// Passes duration and curve one by one rather than the whole pace, to reach the overload that
// takes over from a running zoom.
void Map_animator::zoom(float factor, float x, float y) {
    zoom(factor, x, y, Paces::quick.duration, Paces::quick.curve);
}
void Map_animator::zoom(float factor, float x, float y, float duration, Curve curve) {
    const auto map = map_.lock();
    // A takeover works only within one type. If a zoom of another type is under way, `add_` would
    // stop it and its remaining way would be lost, so that way is put into the factor.
    if (map && is_zooming() && !manager_.has_animations_of_type(zoom_by_factor)) {
        // Must be read before the stop empties the queues. Shown at 100 and heading for 50, a
        // factor of 2 becomes 2 * (100 / 50) = 4, which leads to 25, just as 50 / 2 does.
        const double target = zoom_target();
        stop_zoom_animations();
        factor = static_cast<float>(factor * (map->units_per_pixel() / target));
    }
    zoom(factor, x, y, timed(duration, curve, Add_mode::take_over));
}
void Map_animator::zoom(float factor, float x, float y, const Properties& properties) {
    add_(animation_by(factor), zoom_by_factor, properties, {x, y});
}

void Map_animator::zoom_to(double resolution) {
    zoom_to(resolution, Paces::quick);
}
void Map_animator::zoom_to(double resolution, float duration, Curve curve) {
    zoom_to(resolution, timed(duration, curve));
}
// The target is brought within the zoom limits when the animation starts, not here.
void Map_animator::zoom_to(double resolution, const Properties& properties) {
    add_(animation_to<Basic_animation>(resolution), zoom_to_units_per_pixel, properties);
}
void Map_animator::zoom_to(double resolution, Point_2D center) {
    zoom_to(resolution, center, Paces::quick);
}
void Map_animator::zoom_to(double resolution, Point_2D center, float duration, Curve curve) {
    zoom_to(resolution, center, timed(duration, curve));
}
// The two run side by side in queues of their own. The pan may still jump to a copy across the
// edge while the zoom keeps its duration.
void Map_animator::zoom_to(double resolution, Point_2D center, const Properties& properties) {
    pan_to(center, properties);
    zoom_to(resolution, properties);
}

void Map_animator::zoom_to_scale(double scale, Point_2D center) {
    zoom_to_scale(scale, center, Paces::quick);
}
void Map_animator::zoom_to_scale(double scale, Point_2D center, float duration, Curve curve) {
    zoom_to_scale(scale, center, timed(duration, curve));
}
// Like `zoom_to` with a center, but the values that run are scales, and the map is given a scale
// with each step.
void Map_animator::zoom_to_scale(double scale, Point_2D center, const Properties& properties) {
    pan_to(center, properties);
    add_(animation_to<Basic_animation>(scale), zoom_to_map_scale, properties);
}

void Map_animator::zoom_to_resolution(double resolution) {
    zoom_to_resolution(resolution, Paces::following);
}
void Map_animator::zoom_to_resolution(double resolution, const Properties& properties) {
    add_(animation_to<Basic_animation>(resolution), zoom_continuously, properties);
}
void Map_animator::zoom_to_resolution(double resolution, float x, float y) {
    zoom_to_resolution(resolution, x, y, Paces::following);
}
// Morphing bends a running zoom towards the new target, which suits targets that keep coming,
// instead of starting over each time.
void Map_animator::zoom_to_resolution(double resolution, float x, float y, float duration) {
    zoom_to_resolution(resolution, x, y, timed(duration, Paces::following.curve, Add_mode::morph));
}
void Map_animator::zoom_to_resolution(double resolution, float x, float y,
                                      const Properties& properties) {
    add_(animation_to<Basic_animation>(resolution), zoom_continuously, properties, {x, y});
}

void Map_animator::pan(float dx, float dy) {
    pan(dx, dy, Paces::gliding);
}
void Map_animator::pan(float dx, float dy, float duration, Curve curve) {
    pan(dx, dy, timed(duration, curve));
}
// The offset serves as the end of a way that begins at zero, so it needs no map position.
void Map_animator::pan(float dx, float dy, const Properties& properties) {
    add_(animation_to<Point_animation>(Point_2D{dx, dy}), pan_by_offset, properties);
}

void Map_animator::pan_to(Point_2D point) {
    pan_to(point, Paces::gliding);
}
// A running pan goes on until the next pulse and is then taken over, unlike `pan`, whose default
// mode replaces it when added.
void Map_animator::pan_to(Point_2D point, float duration, Curve curve) {
    pan_to(point, timed(duration, curve, Add_mode::take_over));
}
void Map_animator::pan_to(Point_2D point, const Properties& properties) {
    add_pan_(point, pan_to_point, properties);
}

void Map_animator::pan_continuous_to(Point_2D point) {
    pan_continuous_to(point, Paces::following);
}
// For a point that keeps moving: the pan already running is redirected to the new point.
void Map_animator::pan_continuous_to(Point_2D point, float duration, Curve curve) {
    pan_continuous_to(point, timed(duration, curve, Add_mode::morph));
}
void Map_animator::pan_continuous_to(Point_2D point, const Properties& properties) {
    add_pan_(point, pan_continuously, properties);
}

void Map_animator::rotate(float angle) {
    rotate(angle, Paces::quick);
}
void Map_animator::rotate(float angle, float duration, Curve curve) {
    rotate(angle, timed(duration, curve));
}
void Map_animator::rotate(float angle, const Properties& properties) {
    add_(animation_by(angle), rotate_by_angle, properties);
}
void Map_animator::rotate(float angle, float x, float y) {
    rotate(angle, x, y, Paces::quick);
}
// Uses the replacing mode, so the angle counts from the heading that the map has when this turn
// starts, not from the end of an earlier one.
void Map_animator::rotate(float angle, float x, float y, float duration, Curve curve) {
    rotate(angle, x, y, timed(duration, curve));
}
void Map_animator::rotate(float angle, float x, float y, const Properties& properties) {
    add_(animation_by(angle), rotate_by_angle, properties, {x, y});
}

void Map_animator::rotate_to(double angle) {
    rotate_to(angle, Paces::quick);
}
void Map_animator::rotate_to(double angle, float duration, Curve curve) {
    rotate_to(angle, timed(duration, curve));
}
// Needs a `Heading_animation`, so that a morph to a new angle again takes the nearer way round.
void Map_animator::rotate_to(double angle, const Properties& properties) {
    add_(animation_to<Heading_animation>(angle), rotate_to_angle, properties);
}
void Map_animator::rotate_to(double angle, float x, float y) {
    rotate_to(angle, x, y, Paces::quick);
}
void Map_animator::rotate_to(double angle, float x, float y, float duration, Curve curve) {
    rotate_to(angle, x, y, timed(duration, curve));
}
void Map_animator::rotate_to(double angle, float x, float y, const Properties& properties) {
    add_(animation_to<Heading_animation>(angle), rotate_to_angle, properties, {x, y});
}

// Moves a pan that is under way so that it ends at `point`, and moves the map along with it. For a
// pan from 0 to 100 that is at 40, a new end of 110 shifts its values and the map by 10. False if
// no pan to a point is queued.
bool Map_animator::carry_pan_to(Point_2D point) {
    const auto map = map_.lock();
    std::optional<Point_2D> way;
    manager_.visit_animations_of_type(pan_to_point, [&](Animation& animation) {
        auto& pan = dynamic_cast<Point_animation&>(animation);
        // Uses the copy nearest to the old end, so the shift doesn't lead around the world.
        way = map ? map->nearest_copy(point, pan.to) - pan.to : Point_2D{};
        change_all_values(pan, [&](Point_2D place) { return place + *way; });
    });
    if (!map || !way)
        return false;
    // The map is moved after the visit, when the manager's lock is free again.
    const Point_2D anchor = map->map_anchor() + *way;
    map->set_map_anchor(anchor.x, anchor.y);
    return true;
}

// Rescales the zooms under way so that they end at `resolution`, and the map with them. With an
// old target of 50 and a new one of 40, growth is 0.8: a zoom from 100 now runs from 80 to 40, and
// a map at 70 goes to 56.
bool Map_animator::carry_zoom_to(double resolution) {
    const auto map = map_.lock();
    if (!map || !is_zooming())
        return false;
    // Worked out before the visits below, as `zoom_target` visits the queues itself and the lock
    // can't be taken twice.
    const double growth = within_zoom_limits(*map, resolution) / zoom_target();
    for (const int type : zooms)
        manager_.visit_animations_of_type(type, [&](Animation& animation) {
            change_all_values(dynamic_cast<Basic_animation&>(animation),
                              [&](double value) { return value * growth; });
        });
    map->set_units_per_pixel(map->units_per_pixel() * growth);
    return true;
}

bool Map_animator::carry_turn_to(double angle) {
    const auto map = map_.lock();
    if (!map || !is_rotating())
        return false;
    // The shorter way between the two ends, from -180 to 180: an old target of 350 and an angle of
    // 10 give 20, not -340.
    const double turn = std::remainder(angle - turn_target(), 360);
    for (const int type : turns)
        manager_.visit_animations_of_type(type, [&](Animation& animation) {
            change_all_values(dynamic_cast<Basic_animation&>(animation),
                              [&](double value) { return value + turn; });
        });
    map->set_orientation(map->orientation() + turn);
    return true;
}

void Map_animator::stop_(std::span<const int> types) {
    for (const int type : types)
        manager_.stop_animations_of_type(type);
}

void Map_animator::stop_pan_animations() {
    stop_(pans);
}

void Map_animator::stop_rotation_animations() {
    stop_(turns);
}

void Map_animator::stop_zoom_animations() {
    stop_(zooms);
}

template <class Visit>
void Map_animator::visit_screen_points_(const Visit& visit) {
    // Pans are left out, as they are added without a screen point.
    for (const std::span<const int> group : {std::span<const int>(zooms), {turns}})
        for (const int type : group)
            manager_.visit_animations_of_type(
                type, [&](Animation& animation) { visit(animation.parameters); });
}

void Map_animator::release_screen_points() {
    // An empty list makes later steps and `view_in` change the map without a point, and the
    // animation itself goes on.
    visit_screen_points_([](std::vector<double>& point) { point.clear(); });
}

void Map_animator::move_screen_points(float dx, float dy) {
    visit_screen_points_([=](std::vector<double>& point) {
        // Animations without a point must stay without one.
        if (point.size() == 2)
            point = {point[0] + dx, point[1] + dy};
    });
}

// Where the zooms will leave the map, in units per pixel. Each queued zoom is applied to the
// result of the one before, and with none queued the answer is the current resolution.
double Map_animator::zoom_target() {
    const auto map = map_.lock();
    if (!map)
        return Geometry::quiet_nan;
    const auto view = map->copy_display_properties();
    if (!view)
        return map->units_per_pixel();
    double target = view->units_per_pixel();
    for (const int type : zooms)
        manager_.visit_animations_of_type(type, [&](const Animation& animation) {
            const auto& zoom = dynamic_cast<const Basic_animation&>(animation);
            if (type == zoom_to_map_scale)
                target = view->units_per_pixel_from_scale(zoom.to);
            else if (type == zoom_by_factor && !zoom.is_started())
                target = zoom_base(zoom, target) / zoom.change;
            else
                target = zoom.to;
            // Limited at each link of the chain, as the next relative zoom counts from this
            // result.
            target = within_zoom_limits(*map, target);
        });
    return target;
}

// Follows the queued turns as `zoom_target` does the zooms. The sum isn't brought back below 360:
// a heading of 350 with two waiting turns by 20 gives 390, and `carry_turn_to` removes full
// circles itself.
double Map_animator::turn_target() {
    const auto map = map_.lock();
    if (!map)
        return Geometry::quiet_nan;
    double target = map->orientation();
    for (const int type : turns)
        manager_.visit_animations_of_type(type, [&](const Animation& animation) {
            const auto& turn = dynamic_cast<const Basic_animation&>(animation);
            const bool is_relative = type == rotate_by_angle && !turn.is_started();
            target = is_relative ? target + turn.change : turn.to;
        });
    return target;
}

std::shared_ptr<const Display_properties>
Map_animator::destination_of(const Display_properties& view) {
    // An endless time asks each animation for its value after its end.
    return view_in(std::numeric_limits<double>::infinity(), view);
}

// Gives the view at the end only if it is coarser than `view` and covers all of it, and null
// otherwise, also when nothing is queued that `view_in` follows.
std::shared_ptr<const Display_properties>
Map_animator::wider_destination_of(const Display_properties& view) {
    auto end = destination_of(view);
    if (!end || is_same_resolution(end->units_per_pixel(), view.units_per_pixel()) ||
        end->units_per_pixel() < view.units_per_pixel())
        return nullptr;
    // One pixel at the end resolution, added on each side so that rounding at the edges doesn't
    // spoil the test.
    const double rounding = end->units_per_pixel();
    return end->visible_bounds().get_inflated(rounding, rounding).contains(view.visible_bounds())
               ? end
               : nullptr;
}

// Works on a copy of `view` and leaves the map alone. Null when no zoom or pan is queued; turns
// aren't taken into account.
std::shared_ptr<const Display_properties> Map_animator::view_in(double seconds,
                                                                const Display_properties& view) {
    std::shared_ptr<Display_properties> end;
    const auto visit = [&](std::span<const int> types, const auto& apply) {
        for (const int type : types)
            manager_.visit_animations_of_type(type, [&](const Animation& animation) {
                // Copied only when the first animation turns up, which is what makes null mean
                // that there is none.
                if (!end)
                    end = view.copy();
                apply(animation);
            });
    };
    // Zooms come before pans, as a zoom about a screen point may shift the anchor, while a pan
    // sets it outright and so has the last word.
    visit(zooms, [&](const Animation& animation) {
        const auto& zoom = dynamic_cast<const Basic_animation&>(animation);
        const bool is_relative = zoom.type() == zoom_by_factor && !zoom.is_started();
        const bool is_scale = zoom.type() == zoom_to_map_scale;
        // Read from the copy and not from `view`, so a waiting zoom counts from the result of the
        // one before it.
        const double shown = is_scale ? end->scale() : end->units_per_pixel();
        const double target = is_relative ? zoom_base(zoom, shown) / zoom.change : zoom.to;
        // `from` is valid only after the start. Until then the zoom is taken to begin at what is
        // shown.
        const double value = zoom.value_in(seconds, zoom.is_started() ? zoom.from : shown, target);
        const double resolution = is_scale ? end->units_per_pixel_from_scale(value) : value;
        const std::vector<double>& about = zoom.parameters;
        if (about.size() == 2)
            end->set_units_per_pixel(resolution, about[0], about[1]);
        else
            end->set_units_per_pixel(resolution);
    });
    visit(pans, [&](const Animation& animation) {
        const auto& pan = dynamic_cast<const Point_animation&>(animation);
        // An offset isn't a map position, so this type leaves the anchor as it is.
        if (pan.type() == pan_by_offset)
            return;
        // As with the zooms, a pan that hasn't started gets its beginning from the view, here the
        // one passed in, before any zoom above changed the copy.
        const Point_2D from = pan.is_started() ? pan.from : view.map_anchor();
        end->set_map_anchor(
            {pan.value_in(seconds, from.x, pan.to.x), pan.value_in(seconds, from.y, pan.to.y)});
    });
    return end;
}

// Animations that wait for their first pulse count too, so `is_zooming` is true as soon as `add_`
// has queued a zoom.
bool Map_animator::has_any_of_(std::span<const int> types) const {
    return std::ranges::any_of(types,
                               [this](int type) { return manager_.has_animations_of_type(type); });
}

bool Map_animator::is_zooming() const {
    return has_any_of_(zooms);
}

bool Map_animator::is_panning() const {
    return has_any_of_(pans);
}

bool Map_animator::is_rotating() const {
    return has_any_of_(turns);
}

} // namespace Vorl_runtimecore::Map_renderer

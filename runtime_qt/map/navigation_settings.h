/*
 * Holds the choices for how a map animates, zooms, pans and answers input, as plain values behind
 * getters and setters. A setter only stores its value: nothing is checked, signalled or pushed to
 * a map, so a change shows when the value is next read. No setter touches another field, so
 * switches that bear on the same gesture have to be combined by whoever reads them.
 */
#pragma once

namespace VorlRuntimeQt {

enum class AnimationMode { NoAnimation = 0, Animate = 1 };
enum class MouseWheelZoomDirection { ForwardZoomIn = 0, ForwardZoomOut = 1 };

// The switches of a map that are only read when it moves.
class NavigationSettings {
public:
    AnimationMode animationMode() const { return animationMode_; }
    void setAnimationMode(AnimationMode mode) { animationMode_ = mode; }
    // In seconds.
    double animationDuration() const { return animationDuration_; }
    // Kept as given, without bounds, so zero or a negative number comes back from the getter
    // unchanged.
    void setAnimationDuration(double duration) { animationDuration_ = duration; }
    bool isPanAnimationEnabled() const { return panAnimation_; }
    // Independent of the animation mode: choosing NoAnimation leaves this flag as it was.
    void setPanAnimationEnabled(bool enabled) { panAnimation_ = enabled; }

    // Whether zooms end on a value of the resolution list, which tiled layers fill.
    bool isZoomSnapEnabled() const { return zoomSnap_; }
    void setZoomSnapEnabled(bool enabled) { zoomSnap_ = enabled; }

    MouseWheelZoomDirection mouseWheelZoomDirection() const { return wheelZoomDirection_; }
    void setMouseWheelZoomDirection(MouseWheelZoomDirection direction) {
        wheelZoomDirection_ = direction;
    }
    // The pixels that a pointer may stray and still click or hold.
    int panTolerance() const { return panTolerance_; }
    void setPanTolerance(int tolerance) { panTolerance_ = tolerance; }
    bool isPanToleranceEnabled() const { return panToleranceEnabled_; }
    // Switching this off keeps the number of pixels, so switching it on again brings the former
    // tolerance back.
    void setPanToleranceEnabled(bool enabled) { panToleranceEnabled_ = enabled; }
    bool isKeyboardEnabled() const { return keyboard_; }
    void setKeyboardEnabled(bool enabled) { keyboard_ = enabled; }
    bool magnifierOnPressAndHoldEnabled() const { return magnifierOnPressAndHold_; }
    void enableMagnifierOnPressAndHold(bool enabled) { magnifierOnPressAndHold_ = enabled; }
    bool mapPanningByMagnifierEnabled() const { return mapPanningByMagnifier_; }
    void enableMapPanningByMagnifier(bool enabled) { mapPanningByMagnifier_ = enabled; }
    bool zoomByPinchingEnabled() const { return zoomByPinching_; }
    void enableZoomByPinching(bool enabled) { zoomByPinching_ = enabled; }
    bool isRotationByPinchingEnabled() const { return rotationByPinching_; }
    void setRotationByPinchingEnabled(bool enabled) { rotationByPinching_ = enabled; }

private:
    AnimationMode animationMode_ = AnimationMode::Animate;
    double animationDuration_ = 0.5;
    bool panAnimation_ = true;
    bool zoomSnap_ = false;
    MouseWheelZoomDirection wheelZoomDirection_ = MouseWheelZoomDirection::ForwardZoomIn;
    int panTolerance_ = 5;
    // Off by default, although the tolerance above already holds 5 pixels for when it is switched
    // on.
    bool panToleranceEnabled_ = false;
    bool keyboard_ = true;
    bool magnifierOnPressAndHold_ = false;
    bool mapPanningByMagnifier_ = true;
    bool zoomByPinching_ = true;
    // Unlike zooming by pinching, this has to be asked for.
    bool rotationByPinching_ = false;
};

} // namespace VorlRuntimeQt

#pragma once

#include <cstdint>
#include <memory>

class QObject;

namespace Vorl_runtimecore::HAL {
class Device;
}

namespace VorlRuntimeQt {

// The map's background, on which the layers lie: how much red, green and blue it has each.
inline constexpr std::uint8_t grey_behind_layers = 0xEE;

// What a map asks, on the GUI thread, of the view that shows it. The base only warns of what a view
// should have overridden.
class MapView {
public:
    static constexpr int quick_item_type = 1;

    virtual ~MapView() = default;

    // In item pixels.
    virtual int getWidth();
    virtual int getHeight();

    // Schedules a frame.
    virtual void draw_requested();

    virtual int mapview_type() const { return 0; }
    virtual std::shared_ptr<Vorl_runtimecore::HAL::Device> device();
    virtual void make_context_current();
    virtual void ungrab_mouse() {}
    virtual QObject* getParent() const;
};

} // namespace VorlRuntimeQt

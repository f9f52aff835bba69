#pragma once

#include "runtime_qt/map/logo_info.h"

#include <QSGRenderNode>
#include <QSGSimpleTextureNode>

#include <atomic>
#include <memory>
#include <optional>
#include <vector>

class QQuickWindow;

namespace Vorl_runtimecore::HAL {
class Device;
}

namespace Vorl_runtimecore::Map_renderer {
class Map;
}

namespace VorlRuntimeQt {

class Render_target;

// Warns that the map cannot be drawn, once for a fault that lasts.
class Drawing_warner {
public:
    void warn(const char* reason);

private:
    QByteArray last_reason_;
};

// What an item and its node tell each other. Qt Quick redraws the whole window for an item that is
// hidden, too; but only a frame that shows it, such as an effect's, renders its node.
struct Drawing_state {
    std::atomic<bool> seen = true;   // the node has been rendered since it was updated
    std::atomic<bool> stale = false; // the map has changed, and the node was not updated
};

// Shows a core map in the scene graph. It draws while the scene is rendered, so the GUI thread does
// not wait for it.
//
// A map that changes is drawn straight into the scene's target, where it lies upright, unclipped
// and opaque on whole pixels. Otherwise it goes by way of a texture, which also serves the frames
// that are made for other items' sake while the map rests.
//
// The scene graph makes, uses and deletes its nodes on the render thread with the context current,
// whatever becomes of their items. So the node keeps the core map alive, and has it give up its GPU
// objects when it goes. The node that an item leaves in a hidden window lives on with that; the new
// one takes the map over.
class Texture_node : public QSGRenderNode {
public:
    using Core = Vorl_runtimecore::Map_renderer::Map;
    using Device = Vorl_runtimecore::HAL::Device;

    // `device` must not have served another context.
    Texture_node(QQuickWindow& window, std::shared_ptr<Core> map, std::shared_ptr<Device> device,
                 std::shared_ptr<Drawing_state> state);
    ~Texture_node() override;

    // The map has a new frame, of `size` device pixels, to be shown in `rect`. `smooth` says
    // whether it is interpolated where the scene scales or turns it.
    void update(const QSize& size, const QRectF& rect, bool smooth);

    void render(const RenderState* state) override;
    StateFlags changedStates() const override;
    RenderingFlags flags() const override { return BoundedRectRendering; }
    QRectF rect() const override { return rect_; }

    // `view` is in item pixels.
    void show_logos(const QList<Logo_info>& logos, const QSize& view);

private:
    struct Logo {
        qint64 image_key;
        std::unique_ptr<QSGSimpleTextureNode> node;
    };

    // Where the scene shows a point of `rect`, in pixels from the target's lower left corner.
    QPointF to_pixels_(const RenderState& state, const QRect& viewport, const QPointF& point) const;

    // Whether it shows the map upright, with a pixel for each of its own.
    bool keeps_pixels_(const RenderState& state, const QRect& viewport) const;

    // In pixels from the target's lower left corner; nothing if the map needs a texture.
    std::optional<QRect> place_in_target_(const RenderState& state, const QRect& viewport) const;

    // Where no clip applies, Qt's render state still holds the one that the last frame ended with.
    bool is_clipped_() const { return clipList() != nullptr; }

    void draw_into_texture_();
    void show_texture_(const RenderState& state, const QRect& viewport);

    QQuickWindow& window_;
    const std::shared_ptr<Core> map_;
    const std::shared_ptr<Device> device_;
    const std::shared_ptr<Drawing_state> state_;
    std::unique_ptr<Render_target> target_;
    bool texture_is_current_ = false;
    int frames_since_update_ = 0;
    QSize size_;
    QRectF rect_;
    bool smooth_ = true;
    std::vector<Logo> logos_;
    Drawing_warner warner_;
};

} // namespace VorlRuntimeQt

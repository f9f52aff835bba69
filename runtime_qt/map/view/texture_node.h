#pragma once

#include "runtime_qt/map/logo_info.h"

#include <QSGSimpleTextureNode>

#include <memory>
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

// Shows a core map in the scene graph, by way of a texture that it is drawn into.
//
// The scene graph makes, uses and deletes its nodes on the render thread with the context current,
// whatever becomes of their items. So the node keeps the core map alive, and has it give up its GPU
// objects when it goes.
class Texture_node : public QSGSimpleTextureNode {
public:
    using Core = Vorl_runtimecore::Map_renderer::Map;
    using Device = Vorl_runtimecore::HAL::Device;

    // `device` must not have served another context.
    Texture_node(QQuickWindow& window, std::shared_ptr<Core> map, std::shared_ptr<Device> device);
    ~Texture_node() override;

    // One frame of `size` device pixels, to be shown in `rect`. Throws what the core map does, and
    // Exception if there can be no texture of that size.
    void draw(const QSize& size, const QRectF& rect);

    // `view` is in item pixels.
    void show_logos(const QList<Logo_info>& logos, const QSize& view);

private:
    struct Logo {
        qint64 image_key;
        std::unique_ptr<QSGSimpleTextureNode> node;
    };

    QQuickWindow& window_;
    const std::shared_ptr<Core> map_;
    const std::shared_ptr<Device> device_;
    std::unique_ptr<Render_target> target_;
    std::vector<Logo> logos_;
};

} // namespace VorlRuntimeQt

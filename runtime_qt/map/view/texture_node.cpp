#include "runtime_qt/map/view/texture_node.h"

#include "core/hal/capabilities.h"
#include "core/map_renderer/map/map.h"
#include "runtime_qt/core/exception.h"

#include <QOpenGLContext>
#include <QOpenGLFramebufferObject>
#include <QOpenGLFunctions>
#include <QQuickWindow>
#include <QScopeGuard>

namespace VorlRuntimeQt {

// A framebuffer object as a texture of the scene graph.
class Render_target : public QSGTexture {
public:
    explicit Render_target(const QSize& size) : buffer(size) { setFiltering(Nearest); }

    int textureId() const override { return static_cast<int>(buffer.texture()); }
    QSize textureSize() const override { return buffer.size(); }
    // The map's background is opaque, which spares the scene graph the blending.
    bool hasAlphaChannel() const override { return false; }
    bool hasMipmaps() const override { return false; }

    void bind() override {
        QOpenGLContext::currentContext()->functions()->glBindTexture(GL_TEXTURE_2D,
                                                                     buffer.texture());
        updateBindOptions();
    }

    QOpenGLFramebufferObject buffer;
};

Texture_node::Texture_node(QQuickWindow& window, std::shared_ptr<Core> map,
                           std::shared_ptr<Device> device)
    : window_(window), map_(std::move(map)), device_(std::move(device)) {
    Vorl_runtimecore::HAL::load_GL_functions();
    setFiltering(QSGTexture::Nearest);
    setTextureCoordinatesTransform(MirrorVertically); // a framebuffer starts at the bottom
}

Texture_node::~Texture_node() {
    map_->pause(device_, true);
    map_->un_pause(device_); // it may get another node
}

void Texture_node::draw(const QSize& size, const QRectF& rect) {
    QOpenGLFunctions& gl = *window_.openglContext()->functions();
    const auto restore = qScopeGuard([&] {
        gl.glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
        window_.resetOpenGLState();
    });

    const bool is_new = !target_ || target_->textureSize() != size;
    if (is_new) {
        auto target = std::make_unique<Render_target>(size);
        setTexture(target.get());
        target_ = std::move(target);
    }
    if (!target_->buffer.bind())
        throw Exception(QStringLiteral("There is no framebuffer of %1 by %2 pixels")
                            .arg(size.width())
                            .arg(size.height()));
    if (is_new) { // the map draws nothing before its next pulse has come
        constexpr float grey = 0xEE / 255.0f;
        gl.glDisable(GL_SCISSOR_TEST);
        gl.glClearColor(grey, grey, grey, 1);
        gl.glClear(GL_COLOR_BUFFER_BIT);
    }
    map_->draw(device_);
    setRect(rect);
    markDirty(DirtyMaterial);
}

void Texture_node::show_logos(const QList<Logo_info>& logos, const QSize& view) {
    std::size_t count = 0;
    for (const Logo_info& logo : logos) {
        if (logo.image.isNull())
            continue;
        if (count < logos_.size() && logos_[count].image_key != logo.image.cacheKey())
            logos_.resize(count);
        if (count == logos_.size()) {
            auto node = std::make_unique<QSGSimpleTextureNode>();
            node->setFlag(OwnedByParent, false);
            node->setTexture(window_.createTextureFromImage(logo.image));
            node->setOwnsTexture(true);
            appendChildNode(node.get());
            logos_.push_back({logo.image.cacheKey(), std::move(node)});
        }
        logos_[count++].node->setRect(logo.rect_in(view));
    }
    logos_.resize(count);
}

} // namespace VorlRuntimeQt

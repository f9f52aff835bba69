/*
 * Draws the core map into a Qt Quick scene on the render thread, in one of two ways. Just after a
 * change, if its rectangle falls exactly on the target's pixels, the map goes straight into the
 * scene's framebuffer. Otherwise it goes into a texture, which later frames show again without
 * drawing the map. An update by the item, or the stale mark in the state they share, makes that
 * texture outdated. A failure while rendering ends in a warning.
 */
#include "runtime_qt/map/view/texture_node.h"

#include "core/hal/capabilities.h"
#include "core/map_renderer/map/map.h"
#include "runtime_qt/core/exception.h"
#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/map/view/map_view.h"

#include <QOpenGLContext>
#include <QOpenGLExtraFunctions>
#include <QOpenGLFramebufferObject>
#include <QOpenGLTextureBlitter>
#include <QQuickWindow>
#include <QScopeGuard>

#include <utility>

namespace VorlRuntimeQt {

// A texture that is drawn into, and what it takes to show it.
class Render_target {
public:
    explicit Render_target(const QSize& size) : buffer(size, QOpenGLFramebufferObject::Depth) {
        if (!buffer.isValid() || !blitter.create())
            throw Exception(QStringLiteral("There is no framebuffer of %1 by %2 pixels")
                                .arg(size.width())
                                .arg(size.height()));
    }

    QOpenGLFramebufferObject buffer;
    QOpenGLTextureBlitter blitter;
};

namespace {

// In a core profile Qt Quick draws a whole scene with one vertex array object, and does not bind it
// again after a render node.
class Vertex_array_scope {
public:
    Vertex_array_scope() {
        const QOpenGLContext& context = *QOpenGLContext::currentContext();
        if (context.format().profile() == QSurfaceFormat::CoreProfile)
            context.functions()->glGetIntegerv(GL_VERTEX_ARRAY_BINDING, &array_);
    }
    ~Vertex_array_scope() {
        if (array_ != 0)
            QOpenGLContext::currentContext()->extraFunctions()->glBindVertexArray(GLuint(array_));
    }
    Q_DISABLE_COPY_MOVE(Vertex_array_scope)

private:
    GLint array_ = 0;
};

} // namespace

// A failure tends to repeat with each frame, so a reason is logged only if it differs from the
// last: A, A, B, A gives three lines.
void Drawing_warner::warn(const char* reason) {
    if (std::exchange(last_reason_, reason) != reason)
        qWarning("The map cannot be drawn: %s", reason);
}

Texture_node::Texture_node(QQuickWindow& window, std::shared_ptr<Core> map,
                           std::shared_ptr<Device> device, std::shared_ptr<Drawing_state> state)
    : window_(window), map_(std::move(map)), device_(std::move(device)), state_(std::move(state)) {
    Vorl_runtimecore::HAL::load_GL_functions();
    map_->move_to(device_);
}

Texture_node::~Texture_node() {
    map_->pause(device_, true);
    map_->un_pause(device_); // it may get another node
}

// Only takes notes; the drawing follows in render. Setting the count back lets the next two frames
// try the direct way again.
void Texture_node::update(const QSize& size, const QRectF& rect, bool smooth) {
    size_ = size;
    rect_ = rect;
    smooth_ = smooth;
    texture_is_current_ = false;
    frames_since_update_ = 0;
    markDirty(DirtyMaterial);
}

// Tells Qt Quick what it must set again after this node. The framebuffer isn't listed, so render
// has to bind that back itself.
QSGRenderNode::StateFlags Texture_node::changedStates() const {
    return DepthState | StencilState | ScissorState | ColorState | BlendState | CullState |
           ViewportState;
}

void Texture_node::render(const RenderState* state) {
    constexpr int frames_until_resting = 3;

    state_->seen = true;
    // A hidden item that hasn't been rendered since its last request sets this mark instead of
    // asking for a frame. Taking it here makes a frame that comes anyway show the map anew.
    if (state_->stale.exchange(false)) {
        texture_is_current_ = false;
        frames_since_update_ = 0;
    }

    const Vertex_array_scope vertex_array;
    QOpenGLFunctions& gl = *QOpenGLContext::currentContext()->functions();
    GLint box[4] = {}, framebuffer = 0;
    gl.glGetIntegerv(GL_VIEWPORT, box);
    gl.glGetIntegerv(GL_FRAMEBUFFER_BINDING, &framebuffer);
    const QRect viewport(box[0], box[1], box[2], box[3]);
    const auto return_to_scene = [&] {
        window_.resetOpenGLState();
        gl.glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
        gl.glViewport(box[0], box[1], box[2], box[3]);
    };

    try {
        if (!texture_is_current_) {
            // Runs when this block ends, by return or exception too: show_texture_ must find the
            // scene's framebuffer bound, not that of the texture.
            const auto restore = qScopeGuard(return_to_scene);
            const auto place = place_in_target_(*state, viewport);
            // Frames 1 and 2 after an update may go straight to the scene; the third fills the
            // texture for those that follow. Without a place the count stands still and the
            // texture is filled at once.
            if (place && ++frames_since_update_ < frames_until_resting &&
                map_->draw_within(device_,
                                  {place->x(), place->y(), place->width(), place->height()}))
                return;
            draw_into_texture_();
        }
        show_texture_(*state, viewport);
    } catch (const std::exception&) {
        warner_.warn(message_of_current_exception().toUtf8());
    }
}

QPointF Texture_node::to_pixels_(const RenderState& state, const QRect& viewport,
                                 const QPointF& point) const {
    // Clip space runs from -1 to 1: in a viewport that starts at 0 and is 800 wide, a clip x of
    // 0.5 lands on 1.5 / 2 * 800 = 600.
    const QPointF clip = (*state.projectionMatrix() * *matrix()).map(point);
    return {viewport.x() + (clip.x() + 1) / 2 * viewport.width(),
            viewport.y() + (clip.y() + 1) / 2 * viewport.height()};
}

// Whether texels and pixels match one to one, so that smoothing would only blur. Just the two
// edges count, not the position: 100 texels across 100.4 pixels still pass.
bool Texture_node::keeps_pixels_(const RenderState& state, const QRect& viewport) const {
    const QPointF corner = to_pixels_(state, viewport, rect_.bottomLeft());
    const auto is_near = [&](const QPointF& other, int x, int y) { // sizes are rounded
        return (to_pixels_(state, viewport, other) - corner - QPoint(x, y)).manhattanLength() < 1;
    };
    return is_near(rect_.bottomRight(), size_.width(), 0) &&
           is_near(rect_.topLeft(), 0, size_.height());
}

std::optional<QRect> Texture_node::place_in_target_(const RenderState& state,
                                                    const QRect& viewport) const {
    // The direct way neither fades the map nor cuts it to a clip, so it is refused here for
    // opacity and stencil, and below unless the scissor holds the whole map.
    if (inheritedOpacity() < 1 || (is_clipped_() && state.stencilEnabled()))
        return std::nullopt;
    const auto to_pixels = [&](const QPointF& point) { return to_pixels_(state, viewport, point); };
    // The lower left corner, as y points upwards here. One at x = 10.3 is rounded to 10 and then
    // fails the check by 0.3.
    const QRect place(to_pixels(rect_.bottomLeft()).toPoint(), size_);
    const auto falls_on = [&](const QPointF& corner, int x, int y) {
        constexpr double rounding = 0.01;
        return (to_pixels(corner) - place.topLeft() - QPoint(x, y)).manhattanLength() < rounding;
    };
    if (!falls_on(rect_.bottomLeft(), 0, 0) || !falls_on(rect_.bottomRight(), size_.width(), 0) ||
        !falls_on(rect_.topLeft(), 0, size_.height()) ||
        !falls_on(rect_.topRight(), size_.width(), size_.height()) ||
        (is_clipped_() && state.scissorEnabled() && !state.scissorRect().contains(place)))
        return std::nullopt;
    return place;
}

void Texture_node::draw_into_texture_() {
    const bool is_new = !target_ || target_->buffer.size() != size_;
    if (is_new) {
        target_.reset();
        target_ = std::make_unique<Render_target>(size_);
    }
    target_->buffer.bind();
    if (is_new) { // the map draws nothing before its next pulse has come
        constexpr float grey = grey_behind_layers / 255.0f;
        QOpenGLFunctions& gl = *QOpenGLContext::currentContext()->functions();
        // A scissor left on by the scene would keep the clear from parts of the texture.
        gl.glDisable(GL_SCISSOR_TEST);
        gl.glClearColor(grey, grey, grey, 1);
        gl.glClear(GL_COLOR_BUFFER_BIT);
    }
    map_->draw(device_);
    // Comes last, so that after an exception the next frame draws the map again.
    texture_is_current_ = true;
}

void Texture_node::show_texture_(const RenderState& state, const QRect& viewport) {
    QOpenGLFunctions& gl = *QOpenGLContext::currentContext()->functions();
    if (is_clipped_() && state.scissorEnabled()) {
        const QRect scissor = state.scissorRect();
        gl.glEnable(GL_SCISSOR_TEST);
        gl.glScissor(scissor.x(), scissor.y(), scissor.width(), scissor.height());
    }
    if (is_clipped_() && state.stencilEnabled()) {
        gl.glEnable(GL_STENCIL_TEST);
        gl.glStencilFunc(GL_EQUAL, state.stencilValue(), 0xFF);
        gl.glStencilOp(GL_KEEP, GL_KEEP, GL_KEEP);
    }
    if (inheritedOpacity() < 1) { // the map's background is opaque
        gl.glEnable(GL_BLEND);
        // At opacity 0.25 the colour is a quarter map and three quarters scene, while the alpha of
        // an opaque target stays 0.25 + 0.75 = 1.
        gl.glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE,
                               GL_ONE_MINUS_SRC_ALPHA);
    } else {
        gl.glDisable(GL_BLEND);
    }

    // The blitter draws the square from -1 to 1, with y upwards.
    QMatrix4x4 placement = *state.projectionMatrix() * *matrix();
    // For a rect of 200 by 100 at the origin, the square's upper left (-1, 1) goes to (100 - 100,
    // 50 - 50). The minus is needed because y points down in items.
    placement.translate(rect_.center().x(), rect_.center().y());
    placement.scale(rect_.width() / 2, -rect_.height() / 2);
    QOpenGLTextureBlitter& blitter = target_->blitter;
    gl.glActiveTexture(GL_TEXTURE0);
    gl.glBindTexture(GL_TEXTURE_2D, target_->buffer.texture());
    const GLint filter = smooth_ && !keeps_pixels_(state, viewport) ? GL_LINEAR : GL_NEAREST;
    gl.glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, filter);
    gl.glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, filter);
    blitter.bind();
    blitter.setOpacity(static_cast<float>(inheritedOpacity()));
    blitter.blit(target_->buffer.texture(), placement, QOpenGLTextureBlitter::OriginBottomLeft);
    blitter.release();
}

void Texture_node::show_logos(const QList<Logo_info>& logos, const QSize& view) {
    std::size_t count = 0;
    for (const Logo_info& logo : logos) {
        if (logo.image.isNull())
            continue;
        // Children are drawn in the order they were appended, so all behind a change go too: when
        // A, B, C becomes A, C, the last two are dropped and C is built anew.
        if (count < logos_.size() && logos_[count].image_key != logo.image.cacheKey())
            logos_.resize(count);
        if (count == logos_.size()) {
            auto node = std::make_unique<QSGSimpleTextureNode>();
            // The vector owns the node; with this flag on, the parent would delete it as well.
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

#include "runtime_qt/map/view/map_quick_item_impl.h"

#include "core/hal/device.h"
#include "core/map_renderer/animation/map_animator.h"
#include "core/map_renderer/map/map.h"
#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/map/input/map_input.h"
#include "runtime_qt/map/map_impl.h"

#include <QAbstractEventDispatcher>
#include <QCoreApplication>
#include <QOpenGLContext>
#include <QQuickWindow>
#include <QSGRendererInterface>

namespace VorlRuntimeQt {

namespace {

constexpr int pulse_ms = 15;
constexpr int hidden_pulse_ms = 100;
constexpr int longest_rest_ms = 1000;

Vorl_runtimecore::HAL::Device_ptr create_opengl_device() {
    return Vorl_runtimecore::HAL::Device::create(Vorl_runtimecore::Common::Graphics_API::opengl,
                                                 nullptr);
}

bool is_hover(const QEvent& event) {
    return event.type() == QEvent::HoverEnter || event.type() == QEvent::HoverMove;
}

// For that many fingers.
bool has_drag_handler(const QQuickItem& item, int fingers) {
    return std::ranges::any_of(item.children(), [fingers](const QObject* child) {
        return child->inherits("QQuickMultiPointHandler") && child->property("enabled").toBool() &&
               child->property("minimumPointCount").toInt() <= fingers;
    });
}

// On the item or on what is around it, within `page` if there is one.
bool is_in_drag_handlers(const QQuickItem* item, int fingers, const QQuickItem* page) {
    while (item != page && !has_drag_handler(*item, fingers))
        item = item->parentItem();
    return item != page;
}

// Whether Qt Quick offers a press at that point of `item` to a handler on the item or in it: it
// does so to all items there, however they lie above each other. What is around the view doesn't
// count.
bool offers_to_drag_handler(const QQuickItem& item, const QPointF& place, int fingers,
                            const QQuickItem& view) {
    if (item.clip() && !item.contains(place))
        return false;
    for (const QQuickItem* const child : item.childItems()) {
        if (child->isVisible() && child->isEnabled() &&
            offers_to_drag_handler(*child, item.mapToItem(child, place), fingers, view))
            return true;
    }
    return has_drag_handler(item, fingers) && item.contains(place) && !item.isAncestorOf(&view);
}

} // namespace

MapQuickItem* MapQuickItem::create(Map* map, QQuickItem* parent) {
    try {
        return new Map_quick_item_impl(map, parent);
    } catch (const std::exception&) {
        qWarning("The map cannot be shown: %s", qUtf8Printable(message_of_current_exception()));
        return nullptr;
    }
}

Map_quick_item_impl::Map_quick_item_impl(Map* map, QQuickItem* parent)
    : MapQuickItem(parent), map_(map) {
    setFlag(ItemHasContents);
    setAcceptedMouseButtons(Qt::AllButtons);
    setAcceptTouchEvents(true);

    pulse_timer_.setInterval(pulse_ms);
    pulse_timer_.setTimerType(Qt::PreciseTimer);
    connect(this, &Map_quick_item_impl::start_timer, &pulse_timer_, qOverload<>(&QTimer::start));
    connect(&pulse_timer_, &QTimer::timeout, this, &Map_quick_item_impl::pulse_on_timer_);
    qApp->installEventFilter(this);
    const auto* const dispatcher = QAbstractEventDispatcher::instance();
    connect(dispatcher, &QAbstractEventDispatcher::aboutToBlock, this,
            [this] { loop_has_slept_ = true; });
    connect(dispatcher, &QAbstractEventDispatcher::awake, this,
            &Map_quick_item_impl::wake_if_polled_);
    if (parent)
        connect(parent, &QQuickItem::smoothChanged, this, &QQuickItem::update);

    if (!map)
        return;
    connect(map, &QObject::destroyed, this, &QQuickItem::update);
    device_ = create_opengl_device();
    map->getImpl()->initialize(this);
}

Map_quick_item_impl::~Map_quick_item_impl() {
    disconnect(context_teardown_);
    release_map_();
}

Map* Map_quick_item_impl::map() const {
    return map_;
}

Map_impl* Map_quick_item_impl::map_impl_() const {
    return map_ ? map_->getImpl() : nullptr;
}

void Map_quick_item_impl::release_map_() {
    Map* map = std::exchange(map_, nullptr);
    if (!map)
        return;
    map->getImpl()->detach_view();
    if (map->parent())
        return;
    map->removeAll(); // another map may want the layers at once
    if (map->getImpl()->is_busy())
        map->deleteLater();
    else
        delete map;
}

// On the render thread, while the GUI thread waits; the node has gone before.
void Map_quick_item_impl::cleanup_() {
    device_.reset();
    QMetaObject::invokeMethod(
        this,
        [this] {
            if (map_ && !map_->parent())
                release_map_();
        },
        Qt::QueuedConnection);
}

// The map is looked after ever more rarely while nothing happens. What other threads do to it shows
// in what the core map says of itself, or they send an event.
void Map_quick_item_impl::pulse_on_timer_() {
    const QPointer<QObject> alive(this);
    run_();
    const Map_impl* const impl = alive ? map_impl_() : nullptr;
    if (!impl)
        return;
    const Core_map::Map& core = *impl->get_core_map();
    if (core.is_drawing() || core.map_animator()->has_pending_animations())
        wake_();
    else if (++quiet_pulses_ > 2)
        set_pulse_interval_(std::min(2 * pulse_timer_.interval(), longest_rest_ms));
}

void Map_quick_item_impl::wake_() {
    const bool is_unseen = !isVisible() && drawing_->stale;
    quiet_pulses_ = 0;
    set_pulse_interval_(is_unseen ? hidden_pulse_ms : pulse_ms);
}

void Map_quick_item_impl::set_pulse_interval_(int ms) {
    constexpr int finest_coarse_ms = 100;

    if (pulse_timer_.interval() == ms)
        return;
    pulse_timer_.setTimerType(ms > finest_coarse_ms ? Qt::CoarseTimer : Qt::PreciseTimer);
    pulse_timer_.setInterval(ms);
}

// Code that polls the event loop, as a test does while it waits, goes on between two turns of the
// loop without an event. A loop that runs by itself sleeps between its turns.
void Map_quick_item_impl::wake_if_polled_() {
    if (!std::exchange(loop_has_slept_, false))
        wake_();
}

// Whatever else the application does, it does in an event.
bool Map_quick_item_impl::eventFilter(QObject* receiver, QEvent* event) {
    if (event->type() != QEvent::Timer || !dynamic_cast<Pulse_timer*>(receiver))
        wake_();
    if (receiver == parentItem() && is_window_touched_ && is_hover(*event))
        return true; // with each frame Qt Quick makes the mouse hover where the finger is
    const bool is_double_click = event->type() == QEvent::MouseButtonDblClick;
    if (receiver != window() && !is_double_click)
        return false;
    if (event->type() == QEvent::TouchBegin)
        is_window_touched_ = true;
    else if (event->type() == QEvent::TouchEnd || event->type() == QEvent::TouchCancel)
        is_window_touched_ = false;
    const QPointer<QObject> alive(receiver); // a slot of the map may close it
    if (receiver == window())
        child_input_.take_drags(*event);
    else if (const auto& click = *static_cast<QMouseEvent*>(event);
             child_input_.is_for_map(*receiver, click))
        zoom_for_child_(click);
    return !alive;
}

void Map_quick_item_impl::noteChildEvent(QQuickItem& child, const QEvent& event) {
    child_input_.note_press(child, event);
}

void Map_quick_item_impl::zoom_for_child_(const QMouseEvent& double_click) {
    if (Map_impl* impl = map_impl_())
        impl->input().mouse_double_click_event(localized(double_click, *this), false);
}

void Map_quick_item_impl::draw_requested() {
    wake_();
    if (isVisible() || drawing_->seen.exchange(false))
        update();
    else
        drawing_->stale = true;
}

void Map_quick_item_impl::itemChange(ItemChange change, const ItemChangeData& data) {
    MapQuickItem::itemChange(change, data);
    if (change == ItemVisibleHasChanged && isVisible())
        pulse_and_draw_();
    if (change != ItemSceneChange)
        return;
    disconnect(context_teardown_); // the former window's may go before a new node comes
    is_window_touched_ = false;
    Map_impl* const impl = map_impl_();
    if (impl && !data.window)
        impl->finish_moves(); // settings and the like keep the view of a page that closes
}

void Map_quick_item_impl::run_() {
    Map_impl* impl = map_impl_();
    if (!impl)
        return;
    const QPointer<QObject> alive(this);
    try {
        impl->pulse();
    } catch (const std::exception&) {
        if (alive)
            warner_.warn(message_of_current_exception().toUtf8());
    }
}

QSize Map_quick_item_impl::texture_size_() const {
    const float ratio = map_impl_()->device_pixel_ratio();
    return {qRound(qRound(width()) * ratio), qRound(qRound(height()) * ratio)};
}

std::unique_ptr<Texture_node> Map_quick_item_impl::create_node_() {
    disconnect(context_teardown_);
    context_teardown_ = connect(window()->openglContext(), &QOpenGLContext::aboutToBeDestroyed,
                                this, &Map_quick_item_impl::cleanup_, Qt::DirectConnection);
    if (std::exchange(device_used_, true))
        device_ = create_opengl_device();
    return std::make_unique<Texture_node>(*window(), map_impl_()->get_core_map(), device_,
                                          drawing_);
}

QSGNode* Map_quick_item_impl::updatePaintNode(QSGNode* old_node, UpdatePaintNodeData*) {
    if (!std::exchange(timer_started_, true))
        emit start_timer();

    std::unique_ptr<Texture_node> node(static_cast<Texture_node*>(old_node));
    const Map_impl* impl = map_impl_();
    if (!impl || texture_size_().isEmpty())
        return nullptr;
    if (window()->rendererInterface()->graphicsApi() != QSGRendererInterface::OpenGL) {
        warner_.warn(
            "it needs the OpenGL scene graph of Qt Quick; unset QT_QUICK_BACKEND and QSG_RHI");
        return nullptr;
    }
    if (window()->openglContext()->isOpenGLES()) {
        warner_.warn("the window has a context of OpenGL ES; set a QSurfaceFormat with the "
                     "renderable type OpenGL as default format before the first window");
        return nullptr;
    }
    if (!impl->is_ready())
        return node.release();

    try {
        if (!node)
            node = create_node_();
        node->update(texture_size_(), boundingRect(),
                     parentItem() ? parentItem()->smooth() : smooth());
        node->show_logos(impl->logos(), impl->view_size());
        return node.release();
    } catch (const std::exception&) {
        warner_.warn(message_of_current_exception().toUtf8());
        return nullptr;
    }
}

void Map_quick_item_impl::geometryChanged(const QRectF& geometry, const QRectF& old_geometry) {
    QQuickItem::geometryChanged(geometry, old_geometry);
    Map_impl* impl = map_impl_();
    if (!impl)
        return;
    const Map_impl::Busy_scope busy(*impl);
    if (geometry.size() != old_geometry.size()) {
        pulse_and_draw_();
        if (const QSize size = texture_size_(); !size.isEmpty())
            impl->get_core_map()->set_size(size.width(), size.height());
    }
    impl->resize_event(geometry);
}

// A frame is drawn as the last pulse left the map: the one after a resize, or after a step of a
// drag, does not wait for the timer.
void Map_quick_item_impl::pulse_and_draw_() {
    polish();
    update(); // if only the pulse asked, Qt Quick would wait out a second, empty frame
}

void Map_quick_item_impl::updatePolish() {
    run_();
}

// A flickable page around the map would take each drag away after a few pixels. Without one nothing
// is claimed, so that the app's own pointer handlers can take over.
void Map_quick_item_impl::claim_drags_(const QList<QPointF>& presses) {
    const QQuickItem* page = parentItem();
    while (page && !flicks(*page))
        page = page->parentItem();
    const QQuickItem& scene = *window()->contentItem();
    is_in_handler_ = is_in_drag_handlers(parentItem(), presses.size(), page);
    const bool is_on_handler =
        is_in_handler_ || std::ranges::any_of(presses, [&](const QPointF& press) {
            return offers_to_drag_handler(scene, mapToItem(&scene, press), presses.size(), *this);
        });
    setKeepMouseGrab(page);
    setKeepTouchGrab(page && !is_on_handler);
    if (Map_impl* impl = map_impl_())
        impl->input().offer_drag(is_on_handler);
}

// The base handlers ignore every event. A slot of the map may delete this item, so nothing of it is
// used once an event has been handed on.

void Map_quick_item_impl::keyPressEvent(QKeyEvent* event) {
    QQuickItem::keyPressEvent(event);
    if (Map_impl* impl = map_impl_())
        event->setAccepted(impl->input().key_press_event(*event, event->isAccepted()));
}

void Map_quick_item_impl::keyReleaseEvent(QKeyEvent* event) {
    QQuickItem::keyReleaseEvent(event);
    if (Map_impl* impl = map_impl_())
        event->setAccepted(impl->input().key_release_event(*event, event->isAccepted()));
}

void Map_quick_item_impl::mousePressEvent(QMouseEvent* event) {
    QQuickItem::mousePressEvent(event);
    claim_drags_({event->localPos()});
    if (Map_impl* impl = map_impl_()) {
        const QPointer<QObject> alive(this);
        impl->input().mouse_press_event(*event, event->isAccepted());
        event->accept();
        if (alive && map_impl_() && lets_go_())
            impl->input().lose_mouse();
    }
}

// A slot may have hidden or disabled the map. Qt Quick takes the pointer only from such an item as
// has it already, and this one gets it after the event of the press.
bool Map_quick_item_impl::lets_go_() {
    if (isVisible() && isEnabled())
        return false;
    const auto let_go = [this] {
        ungrabMouse();
        ungrabTouchPoints();
    };
    QMetaObject::invokeMethod(this, let_go, Qt::QueuedConnection);
    return true;
}

void Map_quick_item_impl::mouseMoveEvent(QMouseEvent* event) {
    QQuickItem::mouseMoveEvent(event);
    if (is_in_handler_) // the page has seen by now that the drag isn't its own
        setKeepMouseGrab(false);
    pulse_and_draw_();
    if (Map_impl* impl = map_impl_())
        impl->input().mouse_move_event(*event, event->isAccepted());
}

void Map_quick_item_impl::mouseReleaseEvent(QMouseEvent* event) {
    QQuickItem::mouseReleaseEvent(event);
    if (Map_impl* impl = map_impl_())
        impl->input().mouse_release_event(*event, event->isAccepted());
}

void Map_quick_item_impl::mouseDoubleClickEvent(QMouseEvent* event) {
    event->ignore();
    if (Map_impl* impl = map_impl_())
        impl->input().mouse_double_click_event(*event, false);
}

void Map_quick_item_impl::mouseUngrabEvent() {
    if (Map_impl* impl = map_impl_())
        impl->input().lose_mouse();
}

void Map_quick_item_impl::wheelEvent(QWheelEvent* event) {
    QQuickItem::wheelEvent(event);
    if (Map_impl* impl = map_impl_()) {
        impl->input().wheel_event(*event, event->isAccepted());
        event->accept();
    }
}

void Map_quick_item_impl::touchEvent(QTouchEvent* event) {
    QQuickItem::touchEvent(event);
    const bool is_press = event->touchPointStates() & Qt::TouchPointPressed;
    if (is_press) {
        QList<QPointF> presses;
        for (const QTouchEvent::TouchPoint& finger : event->touchPoints())
            presses.append(finger.startPos());
        claim_drags_(presses);
    }
    pulse_and_draw_();
    if (Map_impl* impl = map_impl_()) {
        const QPointer<QObject> alive(this);
        impl->input().touch_event(*event, event->isAccepted());
        event->accept(); // or Qt Quick sends no more of the sequence
        if (is_press && alive && map_impl_() && lets_go_())
            impl->input().lose_touch();
    }
}

void Map_quick_item_impl::touchUngrabEvent() {
    if (Map_impl* impl = map_impl_())
        impl->input().lose_touch();
}

} // namespace VorlRuntimeQt

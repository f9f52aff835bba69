#pragma once

#include "runtime_qt/map/view/child_input.h"
#include "runtime_qt/map/view/map_quick_item.h"
#include "runtime_qt/map/view/map_view.h"
#include "runtime_qt/map/view/texture_node.h"

#include <QPointer>
#include <QTimer>

class QOpenGLContext;

namespace VorlRuntimeQt {

class Map_impl;

// Tells the pulses of maps from the timers of the application.
class Pulse_timer final : public QTimer {};

// Pulses its map from a timer on the GUI thread, has a node draw it on the render thread, and
// forwards size and input.
class Map_quick_item_impl final : public MapQuickItem, public MapView {
    Q_OBJECT

public:
    Map_quick_item_impl(Map* map, QQuickItem* parent);
    ~Map_quick_item_impl() override;

    Map* map() const override;
    void noteChildEvent(QQuickItem& child, const QEvent& event) override;

    int getWidth() override { return static_cast<int>(width()); }
    int getHeight() override { return static_cast<int>(height()); }
    void draw_requested() override;
    bool eventFilter(QObject* receiver, QEvent* event) override;
    int mapview_type() const override { return quick_item_type; }
    std::shared_ptr<Vorl_runtimecore::HAL::Device> device() override { return device_; }
    void ungrab_mouse() override { ungrabMouse(); }
    QObject* getParent() const override { return parent(); }

signals:
    void start_timer();

protected:
    QSGNode* updatePaintNode(QSGNode* old_node, UpdatePaintNodeData*) override;
    void updatePolish() override;
    void itemChange(ItemChange change, const ItemChangeData& data) override;
    void geometryChanged(const QRectF& geometry, const QRectF& old_geometry) override;

    void keyPressEvent(QKeyEvent* event) override;
    void keyReleaseEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void mouseUngrabEvent() override;
    void wheelEvent(QWheelEvent* event) override;
    void touchEvent(QTouchEvent* event) override;
    void touchUngrabEvent() override;

private:
    // Null without a map.
    Map_impl* map_impl_() const;
    QSize texture_size_() const;

    void run_();
    void pulse_on_timer_();
    void wake_();
    void wake_if_polled_();
    void set_pulse_interval_(int ms);
    void claim_drags_(const QList<QPointF>& presses);
    bool lets_go_();
    void zoom_for_child_(const QMouseEvent& double_click);
    void pulse_and_draw_();
    std::unique_ptr<Texture_node> create_node_();
    void cleanup_();
    void release_map_();

    QPointer<Map> map_;
    std::shared_ptr<Vorl_runtimecore::HAL::Device> device_;
    bool device_used_ = false;
    const std::shared_ptr<Drawing_state> drawing_ = std::make_shared<Drawing_state>();
    Child_input child_input_{*this};
    Pulse_timer pulse_timer_;
    bool is_window_touched_ = false;
    bool is_in_handler_ = false;  // of the app's own, that may take the latest drag
    int quiet_pulses_ = 0;        // since something has happened
    bool loop_has_slept_ = false; // since its last turn
    bool timer_started_ = false;
    QMetaObject::Connection context_teardown_;
    Drawing_warner warner_;
};

} // namespace VorlRuntimeQt

#pragma once

#include "runtime_qt/map/images.h"
#include "runtime_qt/map/logo_info.h"
#include "runtime_qt/map/map.h"

#include <QElapsedTimer>
#include <QPointer>

#include <optional>

namespace Vorl_runtimecore::Map_renderer {
class Map;
}

namespace VorlRuntimeQt {

namespace Core_map = Vorl_runtimecore::Map_renderer;

class Layer_impl;
class Map_input;
class MapView;
class Resource_downloader;

// What can make a map follow a position. The map lets go of it when somebody else moves the map.
class Auto_pan {
public:
    // Whether it keeps the map's centre, and whether it also keeps its rotation.
    virtual bool is_anchored() const = 0;
    virtual bool is_navigating() const = 0;
    virtual void release() = 0;

protected:
    ~Auto_pan() = default;
};

// The state behind Map, which describes the operations that it forwards, and what the view and the
// gestures need beyond those. For the GUI thread.
class Map_impl : public Object_impl {
    Q_OBJECT

public:
    // Marks a stretch of code that calls the application and goes on using the map afterwards.
    class Busy_scope {
    public:
        explicit Busy_scope(Map_impl& map) : map_(map) { ++map_.busy_depth_; }
        Busy_scope(const Busy_scope&) = delete;
        Busy_scope& operator=(const Busy_scope&) = delete;
        ~Busy_scope() { --map_.busy_depth_; }

    private:
        Map_impl& map_;
    };

    explicit Map_impl(Map* map);
    ~Map_impl() override;

    // The view.

    // `view` must call `detach_view` before it goes. Throws Exception while there is another.
    void initialize(MapView* view);
    void detach_view();
    MapView* map_view() const { return view_; }
    bool is_initialized() const { return view_ != nullptr; }
    bool is_ready() const { return ready_; }

    // While true the map must not be deleted at once.
    bool is_busy() const { return busy_depth_ > 0; }

    // In item pixels; empty without a view.
    QSize view_size() const;
    QPointF view_center() const;
    // Device pixels per item pixel.
    float device_pixel_ratio() const { return screen_.ratio; }

    // Never null; paused while there is no view.
    const std::shared_ptr<Core_map::Map>& get_core_map() const { return core_; }

    // Some sixty times a second: advances animations, lets the layers prepare and reports what has
    // changed. Throws what the core map's pulse does.
    void pulse();
    void refresh();
    // Asks at once for whatever the map lacks for want of the network.
    void retry_now();
    void resize_event(const QRectF& geometry) { emit rect_changed(geometry); }
    Map_input& input() { return *input_; }

    // The view draws them.
    const QList<Logo_info>& logos() const { return logos_; }
    // A logo that is shown already stays.
    void set_vorl_logo(const Logo_info& logo);
    bool is_vorl_logo_visible() const { return logo_index_() >= 0; }
    void set_vorl_logo_visible(bool visible);

    // Layers.

    bool add_layer(Layer* layer) { return layer_check_(layer) && internal_add_layer_(layer, -1); }
    bool insert_layer(Layer* layer, int index);
    bool set_layers(const QList<Layer*>& layers);
    bool move_layer(int from, int to);
    void remove_layer(int index);
    void remove_layer(Layer* layer) { remove_layer(layers_.indexOf(layer)); }
    void remove_layer(const QString& name);
    void remove_all();
    const QList<Layer*>& layers() const { return layers_; }
    Layer* layer(const QString& name) const;
    QStringList layer_names() const;

    // The percentage of what the view should show that it does.
    int progress();

    SpatialReference spatial_reference() const;
    void set_spatial_reference(const SpatialReference& reference);
    QString map_units() const;
    bool is_hiding_no_data_tiles() const { return hiding_no_data_tiles_; }
    void set_hiding_no_data_tiles(bool hiding);
    // The same for a value that belongs to the map's declaration, and may come late.
    void take_hiding_no_data_tiles(bool hiding);
    TimeExtent* time_interval() const;
    void set_time_interval(TimeExtent* interval);

    // Navigation.

    const NavigationSettings& settings() const { return *map_; }
    ResolutionList* resolution_list() { return &resolution_list_; }
    bool is_wrap_around_enabled() const;
    void set_wrap_around_enabled(bool enabled);

    Envelope extent() const;
    void set_extent(const Geometry& geometry);
    Envelope full_extent() const;
    void set_full_extent(const Envelope& extent);
    void set_scale(double scale);
    void set_scale(double scale, const QPointF& pivot);
    double resolution() const;
    double rotation() const;
    // Where a turn that is under way leads.
    double coming_rotation() const;
    // Ends animations at once, where they lead.
    void finish_moves();

    // The rotation at which true north is up at the middle of the view.
    double north_up_rotation() const;
    void set_rotation(double angle, const std::optional<QPointF>& pivot);
    void zoom(double factor, const std::optional<Point>& pivot);
    void zoom_to(const Geometry& geometry);
    void zoom_to_resolution(double resolution, const Point& center);
    void zoom_to_scale(double scale, const Point& center);
    void pan_to(const Geometry& geometry);
    Point to_map_point(int x, int y) const;
    Point to_screen_point(const Point& point) const;

    // By a factor of two or to the next level, about the `zoom_pivot`.
    void zoom_step(const QPointF& point, bool zoom_in);
    // What stays in its place when somebody zooms at a point of the screen: that point or, while
    // the map turns with the position, the position, which might leave the view.
    QPointF zoom_pivot(const QPointF& point) const;
    // For whoever takes hold of a map that glides.
    void stop_glide();
    // At once, by item pixels to the right and down.
    void pan_by(const QPointF& offset);

    Grid* grid();
    PositionDisplay* position_display();

    // The panner must be taken back, with null, before it goes.
    void set_auto_pan(Auto_pan* auto_pan) { auto_pan_ = auto_pan; }
    bool is_anchored_on_position_display() const { return auto_pan_ && auto_pan_->is_anchored(); }
    bool is_navigating() const { return auto_pan_ && auto_pan_->is_navigating(); }

    // Emits `extent_changed`, and takes the present view as the one that the application knows.
    void report_extent();
    // For a change that the application has made: does the same at once, if the view has changed
    // and rests. From within a report the next pulse does it, since maps may follow each other.
    void report_jump() {
        if (!reporting_)
            report_changes_to_user();
    }

signals:
    void extent_changed();
    // With each frame in which the map turns.
    void turned();
    // How far the map zooms out is another scale now, as after a change of its size.
    void limit_changed();
    void hiding_no_data_tiles_changed();
    void map_ready();
    void layer_progress(int progress);
    void progress_changed();
    void layer_add_error(VorlRuntimeQt::Layer* layer, const QString& error);
    void rect_changed(const QRectF& rect);
    void mouse_press(QMouseEvent& event);
    void mouse_move(QMouseEvent& event);
    void mouse_release(QMouseEvent& event);
    void mouse_press_release(QMouseEvent& event);
    void mouse_press_and_hold(QMouseEvent& event);
    void mouse_double_click(QMouseEvent& event);
    void mouse_wheel(QWheelEvent& event);
    void key_press(QKeyEvent& event);
    void key_release(QKeyEvent& event);
    void touch(QTouchEvent& event);

private:
    // Whether the application moves the map with every frame, as when it follows a vessel or a
    // slider. Each of these moves counts at once, since a glide that each begins anew would never
    // get off the ground. One that stands alone glides.
    class Steering {
    public:
        // Counts a move at the map's present pulse. Those between two pulses are one.
        bool goes_on(quint64 pulse);

    private:
        quint64 pulse_ = 0;
        QElapsedTimer last_;
        bool goes_on_ = false;
    };

    void create_core_map_();
    void on_spatial_reference_initialized();
    void on_get_resource(const QString& url);
    void report_changes_to_user();
    void update_last_extent();
    int logo_index_() const;

    bool layer_check_(const Layer* layer) const;
    // On top for an index of -1.
    bool internal_add_layer_(Layer* layer, int index);
    bool insert_core_layer_(const Layer_impl& layer, int index);
    void on_layer_initialize_complete(Layer* layer);
    void on_layer_stream_progress();
    bool is_under_way_() const;
    bool is_drawn_() const;
    void set_progress_(int progress);
    void report_progress_();
    void pulse_core_();

    bool animates_() const;
    bool glides_() const;
    float duration_() const { return static_cast<float>(settings().animationDuration()); }
    void release_auto_pan_();
    Envelope envelope_in_map_(const Geometry& geometry) const;
    void hold_center_();
    void center_at_(const Point& point);
    void follow_center_(const Point& point, bool goes_on);
    double snapped_(double resolution) const;
    double snapped_outwards_(double resolution) const;
    double within_limits_(double resolution) const;
    double coming_resolution_() const;
    void zoom_map_to_resolution_(double resolution, const QPointF& pivot, bool at_once = false);
    void zoom_coming_view_(double factor, const Point& pivot);

    Map* const map_;
    const Screen_density screen_ = Screen_density::of_primary_screen();
    std::shared_ptr<Core_map::Map> core_;
    MapView* view_ = nullptr;
    bool ready_ = false;
    int busy_depth_ = 0;

    QList<Layer*> layers_; // in step with the core map's
    int progress_ = 0;
    int told_progress_ = 0;
    QElapsedTimer undrawn_age_;        // since it was last whole
    bool is_reading_pictures_ = false; // of symbols, from files
    ResolutionList resolution_list_;
    bool hiding_no_data_tiles_ = true;
    QPointer<QObject> time_interval_;

    QPointer<QObject> grid_;
    QPointer<QObject> position_display_;
    Auto_pan* auto_pan_ = nullptr;
    QElapsedTimer moving_age_;  // since it began to move, or was reported while it did
    Envelope::Box last_extent_; // as last reported
    double last_rotation_ = 0;
    double pulsed_rotation_ = 0;
    double pulsed_limit_ = 0;
    bool reporting_ = false;
    quint64 pulses_ = 0;
    Steering turns_;
    Steering zooms_;
    Steering pans_;

    Logo_info logo_;
    QList<Logo_info> logos_;

    std::unique_ptr<Map_input> input_;
    std::unique_ptr<Resource_downloader> downloader_; // from the first download on
};

} // namespace VorlRuntimeQt

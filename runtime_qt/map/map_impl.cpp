/*
 * Joins a core map to the view that shows it and to the application that listens. The constructor
 * makes the core map and turns its callbacks into Qt signals; a view then attaches itself, which
 * sets the size and ends the pause. From there each pulse advances the core map first and
 * afterwards compares rotation, zoom limit, extent and progress with what was last seen, so that
 * signals tell of differences only. Slots may move or even delete the map, which is why state is
 * stored before a signal goes out.
 */
#include "runtime_qt/map/map_impl.h"

#include "core/common/support.h"
#include "core/map_renderer/animation/map_animator.h"
#include "core/map_renderer/map/map.h"
#include "core/map_renderer/view/north.h"
#include "core/map_renderer/view/selection_glow.h"
#include "runtime_qt/core/exception.h"
#include "runtime_qt/core/kartix_runtime.h"
#include "runtime_qt/core/kartix_runtime_impl.h"
#include "runtime_qt/map/core_callbacks.h"
#include "runtime_qt/map/input/map_input.h"
#include "runtime_qt/map/layers/layer_impl.h"
#include "runtime_qt/map/resource_downloader.h"
#include "runtime_qt/map/symbol_pictures.h"
#include "runtime_qt/map/view/map_view.h"

namespace VorlRuntimeQt {

// Runs while the owning Map is still setting its pointer to this object, so nothing here may go
// through `map->getImpl()`.
Map_impl::Map_impl(Map* map) : Object_impl(map), map_(map) {
    constexpr int finest_coarse_screen = 300; // dots per inch

    // A finger or mouse covers more pixels on a dense screen: at 400 dpi a tolerance of 4 becomes
    // 8, while at exactly 300 it stays 4.
    if (screen_.dpi > finest_coarse_screen)
        map->setPanTolerance(2 * map->panTolerance());
    create_core_map_();
    input_ = std::make_unique<Map_input>(*this);
    set_vorl_logo({image_from_resource("vorl", "png", {}, false, screen_)});
}

// The view's node gives up the GPU objects, on the render thread.
Map_impl::~Map_impl() = default;

void Map_impl::create_core_map_() {
    constexpr float points_per_inch = 72;

    // The graphics API is a setting of the whole process, so it is chosen once, before the first
    // core map is created, however many maps follow.
    static std::once_flag graphics_API_set;
    std::call_once(graphics_API_set, Vorl_runtimecore::Common::set_graphics_API,
                   Vorl_runtimecore::Common::Graphics_API::opengl);

    const auto ready = std::make_shared<Callback_spatial_reference_initialized>();
    const auto draw = std::make_shared<Draw_request_callback>();
    const auto download = std::make_shared<Resource_download_callback>();
    // Connected before the core map receives the callbacks, so that not even a call made during
    // its creation is lost.
    connect(ready.get(), &Callback_spatial_reference_initialized::spatial_reference_initialized,
            this, &Map_impl::on_spatial_reference_initialized);
    connect(draw.get(), &Draw_request_callback::draw_requested, this, &Map_impl::refresh);
    connect(download.get(), &Resource_download_callback::get_resource, this,
            &Map_impl::on_get_resource);

    core_ = Core_map::Map::create(ready, draw, screen_.exact_dpi, points_per_inch, true, false,
                                  Vorl_runtimecore::HAL::Frame_buffer::Color_byte_order::rgba,
                                  nullptr, {0, 0, 0, 0});
    core_->initialize_resource_request_manager(download);
    core_->set_selection_size(Core_map::selection_glow_width); // in this screen's pixels
    constexpr auto grey = grey_behind_layers;
    core_->set_background({grey, grey, grey, 0xFF}, {0, 0, 0, 0}, 0, 1, true);
}

void Map_impl::initialize(MapView* view) {
    // The views are not compared, so a second call by the same view throws too unless it has
    // detached itself.
    if (view_)
        throw Exception(QStringLiteral("The map is shown by another view already"));
    Kartix_runtime_impl::instance().initialize_map();
    KartixRuntime::initialize();

    // Set before the core map wakes up, because `refresh` drops draw requests as long as there is
    // no view.
    view_ = view;
    core_->un_pause(view->device());
    // The core map counts device pixels: an item 333 wide at a ratio of 1.5 gives 499.5, rounded
    // to 500.
    core_->set_size(qRound(view->getWidth() * screen_.ratio),
                    qRound(view->getHeight() * screen_.ratio));
}

void Map_impl::detach_view() {
    // Cleared first, so that draw requests raised by the next two steps no longer reach a view
    // that is about to go.
    view_ = nullptr;
    input_->cancel_gestures();
    core_->pause(nullptr, false);
}

QSize Map_impl::view_size() const {
    return view_ ? QSize(view_->getWidth(), view_->getHeight()) : QSize(0, 0);
}

QPointF Map_impl::view_center() const {
    // Halves the core map's size and converts it to item pixels in one step: 750 device pixels at
    // a ratio of 1.5 give 250, the middle of an item 500 wide.
    return QPointF(core_->width(), core_->height()) / (2 * screen_.ratio);
}

void Map_impl::refresh() {
    if (view_)
        view_->draw_requested();
}

void Map_impl::retry_now() {
    // Walks over a copy with guarded pointers: should a retry change the list or delete a layer,
    // the loop stays valid and the deleted one reads as null.
    for (const QPointer<Layer>& layer : QList<QPointer<Layer>>(layers_.begin(), layers_.end())) {
        if (layer)
            layer->getImpl()->retry_now();
    }
    if (downloader_)
        downloader_->retry_now();
    Symbol_pictures::retry_now(); // a legend shows them beside the map
}

void Map_impl::pulse() {
    // The signals below run the application's slots, and the map is used again after each of them,
    // so it must not be deleted meanwhile.
    const Busy_scope busy(*this);
    ++pulses_;
    core_->set_interacting(input_->is_interacting());
    pulse_core_();
    // Compares and stores in one go. A map that starts at 30 degrees emits once, since the stored
    // value begins at 0, and then not again until the angle changes.
    if (const double angle = rotation(); std::exchange(pulsed_rotation_, angle) != angle)
        emit turned();
    // Until the map is ready the exchange is not even evaluated, so a change of the limit before
    // that is still noticed at the first pulse afterwards.
    if (const double limit = core_->minimum_scale();
        ready_ && std::exchange(pulsed_limit_, limit) != limit)
        emit limit_changed();
    report_changes_to_user();
    report_progress_();
}

// What arrives after the pulse began shows with the next one.
void Map_impl::pulse_core_() {
    // Has to come before the pulse: a file that is read in the meantime may have missed this frame
    // and must still count as outstanding.
    is_reading_pictures_ = core_->resource_request_manager()->is_reading_files();
    core_->pulse();
}

void Map_impl::report_changes_to_user() {
    constexpr int long_ms = 1000; // a map that follows a position may not rest for hours

    if (!ready_ || input_->is_dragging())
        return;
    // Between the notches of a wheel the map rests for a moment, while the next zoom waits.
    if (!core_->animating() && !core_->map_animator()->is_zooming()) {
        // The next movement then starts a full second of its own.
        moving_age_.invalidate();
    } else {
        if (!moving_age_.isValid())
            moving_age_.start();
        if (moving_age_.elapsed() < long_ms)
            return;
        moving_age_.start();
    }
    Envelope::Box box;
    if (!core_->query_extent(box))
        return;
    // Leaves room for rounding errors in proportion to the view: for an extent of 1000 by 600
    // units, differences up to 0.000001 do not count as a change.
    const double rounding = 1e-9 * std::max(box.get_width(), box.get_height());
    if (!box.equals(last_extent_, rounding) || rotation() != last_rotation_)
        report_extent();
}

void Map_impl::report_extent() {
    const QPointer<Map_impl> alive(this); // a slot may delete the map
    // Stored before the signal goes out. If a slot moves the map, the new view differs from the
    // stored one and a later pulse reports it; stored afterwards, that move would go unnoticed.
    update_last_extent();
    // The old value is kept because reports can nest: an inner one puts back true, and only the
    // outermost one puts back false.
    const bool was_reporting = std::exchange(reporting_, true);
    emit extent_changed();
    if (alive)
        reporting_ = was_reporting;
}

void Map_impl::update_last_extent() {
    core_->query_extent(last_extent_);
    last_rotation_ = rotation();
}

// Also for a map that has lost its readiness: the core tells of its view only once.
void Map_impl::on_spatial_reference_initialized() {
    if (ready_ || !core_->display_properties())
        return;
    const Busy_scope busy(*this);
    ready_ = true;
    // Makes the first view the known one, so that the next pulse does not report it as a change on
    // top of `map_ready`.
    update_last_extent();
    if (Core_map::is_mirror_image(core_->spatial_reference(), last_extent_.get_center()))
        qWarning(
            "The map is a mirror image, because the coordinates of its spatial reference (%d) "
            "count to the south first and then to the west. Use the same grid with easting and "
            "northing, as EPSG:5514 is for EPSG:5513.",
            spatial_reference().wkid());
    refresh();
    emit map_ready();
}

SpatialReference Map_impl::spatial_reference() const {
    return SpatialReference(core_->spatial_reference());
}

void Map_impl::set_spatial_reference(const SpatialReference& reference) {
    if (!layers_.isEmpty())
        throw Exception(QStringLiteral("Cannot change spatial reference of map containing layers"));
    // An empty reference clears the readiness and leaves the core map as it is. If the core map
    // returns false for a later one, no callback is counted on: the handler is called here, and it
    // checks for itself whether there is a view to be ready with.
    if (reference.isEmpty())
        ready_ = false;
    else if (!core_->set_spatial_reference(reference.core()))
        on_spatial_reference_initialized();
}

QString Map_impl::map_units() const {
    // Held in a variable so that it outlives the use of the raw pointer obtained from it.
    const SpatialReference reference = spatial_reference();
    const Unit* unit = reference.unit();
    return unit ? unit->displayName() : QString();
}

void Map_impl::set_hiding_no_data_tiles(bool hiding) {
    if (ready_)
        throw Exception(QStringLiteral("Showing or hiding of 'no data' tiles should be configured "
                                       "before the map has a valid spatial reference"));
    take_hiding_no_data_tiles(hiding);
}

// Does not check the readiness, and emits even if the value stays the same.
void Map_impl::take_hiding_no_data_tiles(bool hiding) {
    hiding_no_data_tiles_ = hiding;
    emit hiding_no_data_tiles_changed();
}

void Map_impl::on_get_resource(const QString& url) {
    if (!downloader_)
        downloader_ = std::make_unique<Resource_downloader>(core_->resource_request_manager());
    downloader_->download(url);
}

int Map_impl::logo_index_() const {
    // QImage compares the pictures' contents; the corner plays no part. The first match counts.
    for (int i = 0; i < logos_.size(); ++i)
        if (logos_[i].image == logo_.image)
            return i;
    return -1;
}

void Map_impl::set_vorl_logo(const Logo_info& logo) {
    // Remembered apart from the list, so that the logo can come back after it was hidden. Only the
    // one set last can be switched.
    logo_ = logo;
    logos_.append(logo);
    refresh();
}

void Map_impl::set_vorl_logo_visible(bool visible) {
    // Besides saving a redraw, this guarantees that the index below is valid when hiding, and that
    // showing does not add a second copy.
    if (visible == is_vorl_logo_visible())
        return;
    if (visible)
        logos_.append(logo_);
    else
        logos_.removeAt(logo_index_());
    refresh();
}

} // namespace VorlRuntimeQt

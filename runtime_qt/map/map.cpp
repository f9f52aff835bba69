/*
 * Offers applications a map by handing their calls to a Map_impl, which holds the layers, the view
 * and the core map. The size in pixels, the scale and its limits are read straight from the core
 * map, past that state. News comes back the other way: the implementation's signals are tied to
 * the map's own at construction. The implementation lives as long as the map does, so the calls
 * here use it without a null check. Exceptions that it throws pass through to the caller.
 */
#include "runtime_qt/map/map.h"

#include "core/map_renderer/animation/map_animator.h"
#include "core/map_renderer/map/map.h"
#include "core/map_renderer/view/display_properties.h"
#include "runtime_qt/map/map_impl.h"

namespace VorlRuntimeQt {

namespace {

// Of the view to which a pan or a zoom that is under way leads.
Point coming_center(const Map& map) {
    const Core_map::Map& core = *map.getImpl()->get_core_map();
    // Before the map is ready the core map is not asked for its view or for a destination, and the
    // null leads to the fallback below.
    const auto view = map.isReady() ? core.display_properties() : nullptr;
    const auto end = view ? core.map_animator()->destination_of(*view) : nullptr;
    // Without a destination the middle of what the map shows now is the answer.
    if (!end)
        return map.extent().center();
    const auto center = end->map_anchor();
    // The anchor is a bare pair of coordinates in the map's own system, so the point gets the
    // map's spatial reference along with it.
    return {center.x, center.y, map.spatialReference()};
}

} // namespace

// The base classes are complete by the time the implementation is made, and it relies on that: its
// constructor reads and may set the pan tolerance. The signals are connected only afterwards, so
// what it emits while it is being built reaches nobody.
Map::Map(QObject* parent) : Object(parent), impl_(std::make_unique<Map_impl>(this)) {
    initConnections();
}

// Takes the layers out while the implementation still exists, since they belong to the caller and
// can outlive the map.
Map::~Map() {
    impl_->remove_all();
}

void Map::initConnections() {
    const auto relay = [this](auto from, auto to) {
        // Both ends live in the GUI thread, so a signal arrives at once, and a slot can accept an
        // event passed by reference before the emitting code goes on. The unique connection keeps
        // a repeated call from delivering each signal twice.
        connect(impl_.get(), from, this, to, Qt::UniqueConnection);
    };
    relay(&Map_impl::extent_changed, &Map::extentChanged);
    relay(&Map_impl::map_ready, &Map::mapReady);
    relay(&Map_impl::layer_progress, &Map::layerProgress);
    relay(&Map_impl::progress_changed, &Map::progressChanged);
    relay(&Map_impl::layer_add_error, &Map::layerAddError);
    relay(&Map_impl::rect_changed, &Map::rectChanged);
    relay(&Map_impl::mouse_press, &Map::mousePress);
    relay(&Map_impl::mouse_move, &Map::mouseMove);
    relay(&Map_impl::mouse_release, &Map::mouseRelease);
    relay(&Map_impl::mouse_press_release, &Map::mousePressRelease);
    relay(&Map_impl::mouse_press_and_hold, &Map::mousePressAndHold);
    relay(&Map_impl::mouse_double_click, &Map::mouseDoubleClick);
    relay(&Map_impl::mouse_wheel, &Map::mouseWheel);
    relay(&Map_impl::key_press, &Map::keyPress);
    relay(&Map_impl::key_release, &Map::keyRelease);
    relay(&Map_impl::touch, &Map::touch);
}

// Turns false again when the view is detached, while the layers stay.
bool Map::isInitialized() const {
    return impl_->is_initialized();
}

// Can turn false again as well: setting an empty spatial reference takes the readiness away.
bool Map::isReady() const {
    return impl_->is_ready();
}

int Map::width() const {
    return impl_->get_core_map()->width();
}

int Map::height() const {
    return impl_->get_core_map()->height();
}

void Map::refresh() {
    impl_->refresh();
    // Drawing anew does nothing without a view, but this step still reaches the layers and the
    // downloader then.
    impl_->retry_now();
}

bool Map::addLayer(Layer* layer) {
    return impl_->add_layer(layer);
}

bool Map::insertLayer(Layer* layer, int index) {
    return impl_->insert_layer(layer, index);
}

bool Map::setLayers(const QList<Layer*>& layers) {
    return impl_->set_layers(layers);
}

bool Map::moveLayer(int from, int to) {
    return impl_->move_layer(from, to);
}

void Map::removeLayer(Layer* layer) {
    impl_->remove_layer(layer);
}

void Map::removeLayer(int index) {
    impl_->remove_layer(index);
}

void Map::removeLayer(const QString& name) {
    impl_->remove_layer(name);
}

void Map::removeAll() {
    impl_->remove_all();
}

Layer* Map::layer(int index) const {
    // For an index out of range `value` returns a null pointer, where `at` would need a valid one.
    return impl_->layers().value(index);
}

Layer* Map::layer(const QString& name) const {
    return impl_->layer(name);
}

// Returns a copy, so a caller can loop over it while removing layers from the map.
QList<Layer*> Map::layers() const {
    return impl_->layers();
}

QStringList Map::layerNames() const {
    return impl_->layer_names();
}

int Map::layerCount() const {
    return impl_->layers().size();
}

bool Map::containsLayer(Layer* layer) const {
    return impl_->layers().contains(layer);
}

void Map::setSpatialReference(const SpatialReference& reference) {
    impl_->set_spatial_reference(reference);
}

SpatialReference Map::spatialReference() const {
    return impl_->spatial_reference();
}

int Map::progress() const {
    return impl_->progress();
}

QString Map::mapUnits() const {
    return impl_->map_units();
}

void Map::setHidingNoDataTiles(bool hiding) {
    impl_->set_hiding_no_data_tiles(hiding);
}

bool Map::isHidingNoDataTiles() const {
    return impl_->is_hiding_no_data_tiles();
}

void Map::setTimeInterval(TimeExtent* interval) {
    impl_->set_time_interval(interval);
}

TimeExtent* Map::timeInterval() const {
    return impl_->time_interval();
}

Envelope Map::extent() const {
    return impl_->extent();
}

void Map::setExtent(const Geometry& geometry) {
    impl_->set_extent(geometry);
}

Envelope Map::fullExtent() const {
    return impl_->full_extent();
}

void Map::setFullExtent(const Envelope& extent) {
    impl_->set_full_extent(extent);
}

double Map::scale() const {
    return impl_->get_core_map()->get_scale();
}

void Map::setScale(double scale) {
    impl_->set_scale(scale);
}

void Map::setScale(double scale, float x, float y) {
    impl_->set_scale(scale, {x, y});
}

double Map::minScale() const {
    return impl_->get_core_map()->minimum_scale();
}

void Map::setMinScale(double scale) {
    // Nothing is announced here. The implementation compares this limit at each pulse once the map
    // is ready, and emits its own signal when it differs.
    impl_->get_core_map()->set_minimum_scale(scale);
}

double Map::maxScale() const {
    return impl_->get_core_map()->maximum_scale();
}

void Map::setMaxScale(double scale) {
    impl_->get_core_map()->set_maximum_scale(scale);
}

double Map::resolution() const {
    return impl_->resolution();
}

double Map::rotation() const {
    return impl_->rotation();
}

void Map::setRotation(double angle) {
    impl_->set_rotation(angle, std::nullopt);
}

void Map::setRotation(double angle, float x, float y) {
    impl_->set_rotation(angle, QPointF(x, y));
}

void Map::zoom(double factor) {
    impl_->zoom(factor, std::nullopt);
}

void Map::zoom(double factor, const Point& point) {
    impl_->zoom(factor, point);
}

void Map::zoomToResolution(double resolution) {
    // Asking for the centre to come keeps a pan from being cut short: if the map glides from x = 0
    // to x = 100 and is at 40 now, the zoom centres on 100, not on 40.
    impl_->zoom_to_resolution(resolution, coming_center(*this));
}

void Map::zoomToResolution(double resolution, const Point& center) {
    impl_->zoom_to_resolution(resolution, center);
}

void Map::zoomToScale(double scale) {
    // Uses the coming centre for the same reason as the zoom to a resolution.
    impl_->zoom_to_scale(scale, coming_center(*this));
}

void Map::zoomToScale(double scale, const Point& center) {
    impl_->zoom_to_scale(scale, center);
}

void Map::zoomTo(const Geometry& geometry) {
    impl_->zoom_to(geometry);
}

void Map::panTo(const Geometry& geometry) {
    impl_->pan_to(geometry);
}

Point Map::toMapPoint(int x, int y) const {
    return impl_->to_map_point(x, y);
}

Point Map::toScreenPoint(const Point& point) const {
    return impl_->to_screen_point(point);
}

bool Map::isWrapAroundEnabled() const {
    return impl_->is_wrap_around_enabled();
}

void Map::setWrapAroundEnabled(bool enabled) {
    impl_->set_wrap_around_enabled(enabled);
}

Grid* Map::grid() const {
    return impl_->grid();
}

PositionDisplay* Map::positionDisplay() const {
    return impl_->position_display();
}

ResolutionList* Map::resolutionList() const {
    return impl_->resolution_list();
}

// Answered by searching the drawn logos for the image, so there is no separate flag to keep in
// step.
bool Map::isVorlLogoVisible() const {
    return impl_->is_vorl_logo_visible();
}

void Map::setVorlLogoVisible(bool visible) {
    impl_->set_vorl_logo_visible(visible);
}

} // namespace VorlRuntimeQt

/*
 * Passes each property and operation of a layer on to its implementation object, and answers with
 * a neutral value when there is none. The constructor takes that object as a child and relays its
 * signals as the layer's own. The destructor announces itself before it leaves the map, so that a
 * group can let go of the layer while it still works. changeSource has the most steps: it takes
 * the layer out of its place, lets the caller alter it, and puts it back.
 */
#include "runtime_qt/map/layers/layer.h"

#include "runtime_qt/map/layers/group_layer.h"
#include "runtime_qt/map/layers/layer_impl.h"
#include "runtime_qt/map/map.h"

#include <QPointer>

namespace VorlRuntimeQt {

Layer::Layer(QObject* parent) : Object(parent) {}

// As a child object, the implementation is deleted by the QObject base after the destructor's body
// has run, so it still answers there.
Layer::Layer(Layer_impl* impl, QObject* parent) : Object(parent), impl_(impl) {
    if (impl_)
        impl_->setParent(this);
    initConnections();
}

Layer::~Layer() {
    // A group that holds the layer removes it in response and takes its map away. What map() gives
    // afterwards is a map that holds the layer directly.
    emit aboutToBeDestroyed();
    if (Map* owner = map())
        owner->removeLayer(this);
}

// Unique connections make a second call harmless: no signal is relayed twice.
void Layer::initConnections() {
    if (!impl_)
        return;
    connect(impl_, &Layer_impl::layer_create_complete, this, &Layer::layerCreateComplete,
            Qt::UniqueConnection);
    connect(impl_, &Layer_impl::layer_create_error, this, &Layer::layerCreateError,
            Qt::UniqueConnection);
    connect(impl_, &Layer_impl::layer_progress, this, &Layer::layerProgress, Qt::UniqueConnection);
    connect(impl_, &Layer_impl::waiting_for_network_changed, this, &Layer::waitingForNetworkChanged,
            Qt::UniqueConnection);
    connect(impl_, &Layer_impl::picture_error, this, &Layer::pictureError, Qt::UniqueConnection);
    connect(impl_, &Layer_impl::legend_arrived, this, &Layer::legendArrived, Qt::UniqueConnection);
}

int Layer::layerId() const {
    return impl_ ? impl_->layer_id() : -1;
}

LayerType Layer::layerType() const {
    return impl_ ? impl_->layer_type() : LayerType::NoType;
}

Map* Layer::map() const {
    return impl_ ? impl_->map() : nullptr;
}

// The implementation's parent is its public object, so the way back from one to the other is the
// QObject parent.
GroupLayerBase* Layer::group() const {
    return impl_ && impl_->group() ? qobject_cast<GroupLayerBase*>(impl_->group()->parent())
                                   : nullptr;
}

void Layer::setMap(Map* map) {
    if (impl_)
        impl_->set_map(map);
}

void Layer::initialize() {
    if (impl_)
        impl_->initialize();
}

void Layer::reinitialize(UserCredentials* credentials) {
    if (impl_)
        impl_->reinitialize(credentials);
}

// The place and the status are read first, for the removal changes both. For a layer on its own
// the index is -1 and only the status matters.
void Layer::changeSource(const std::function<void()>& change) {
    GroupLayerBase* const holder = group();
    // A layer in a group has the group's map too, but is not in that map's own list, so the group
    // takes precedence.
    Map* const shownBy = holder ? nullptr : map();
    const int index = holder    ? holder->getLayers().indexOf(this)
                      : shownBy ? shownBy->layers().indexOf(this)
                                : -1;
    // Without an implementation the status is Uninitialized, so this is false and impl_ is not
    // dereferenced below.
    const bool wasStarted = status() != LayerStatus::Uninitialized;
    // Leaving a group does not recycle the layer, so that is done separately below.
    if (holder)
        holder->remove(index);
    if (shownBy)
        shownBy->removeLayer(index); // which recycles it
    else if (wasStarted)
        impl_->recycle();
    change();

    const QPointer<Layer> alive(this); // beginning reports to scripts
    // The map begins the layer itself when it takes it. Elsewhere it is begun here, if it had been
    // before or if its group has been.
    if (shownBy)
        shownBy->insertLayer(this, index);
    else if (wasStarted || (holder && holder->status() != LayerStatus::Uninitialized))
        initialize();
    // The layer goes back after it has begun, because recycling may have dropped its core layer
    // and a group refuses one without.
    if (alive && holder) {
        // addLayerAt needs a layer at the index. Of three layers, the one at index 1 goes back
        // below the former top one, but the one at index 2 finds only two left and is added on
        // top.
        if (index < holder->size())
            holder->addLayerAt(this, index);
        else
            holder->add(this);
    }
}

LayerStatus Layer::status() const {
    return impl_ ? impl_->status() : LayerStatus::Uninitialized;
}

bool Layer::isWaitingForNetwork() const {
    return impl_ && impl_->is_waiting_for_network();
}

int Layer::progress() const {
    return impl_ ? impl_->progress() : -1;
}

QString Layer::url() const {
    return impl_ ? impl_->url() : QString();
}

UserCredentials* Layer::credentials() const {
    return impl_ ? impl_->credentials() : nullptr;
}

void Layer::setCredentials(UserCredentials* credentials) {
    if (impl_)
        impl_->set_credentials(credentials);
}

QString Layer::name() const {
    return impl_ ? impl_->name() : QString();
}

void Layer::setName(const QString& name) {
    if (impl_)
        impl_->set_name(name);
}

QString Layer::copyrightText() const {
    return impl_ ? impl_->copyright_text() : QString();
}

void Layer::setCopyrightText(const QString& text) {
    if (impl_)
        impl_->set_copyright_text(text);
}

QString Layer::description() const {
    return impl_ ? impl_->description() : QString();
}

void Layer::setDescription(const QString& text) {
    if (impl_)
        impl_->set_description(text);
}

QString Layer::serviceDescription() const {
    return impl_ ? impl_->service_description() : QString();
}

void Layer::setServiceDescription(const QString& text) {
    if (impl_)
        impl_->set_service_description(text);
}

QImage Layer::thumbnail() const {
    return impl_ ? impl_->thumbnail() : QImage();
}

void Layer::setThumbnail(const QImage& image) {
    if (impl_)
        impl_->set_thumbnail(image);
}

LayerLegendInfoCollection Layer::legend() {
    return impl_ ? impl_->legend() : LayerLegendInfoCollection();
}

bool Layer::visible() const {
    return impl_ && impl_->visible();
}

void Layer::setVisible(bool visible) {
    if (impl_)
        impl_->set_visible(visible);
}

// Fully opaque without an implementation, as for a new layer.
double Layer::opacity() const {
    return impl_ ? impl_->opacity() : 1;
}

void Layer::setOpacity(double opacity) {
    if (impl_)
        impl_->set_opacity(opacity);
}

// 0 stands for no limit.
double Layer::maxScale() const {
    return impl_ ? impl_->max_scale() : 0;
}

void Layer::setMaxScale(const double& scale) {
    if (impl_)
        impl_->set_max_scale(scale);
}

double Layer::minScale() const {
    return impl_ ? impl_->min_scale() : 0;
}

void Layer::setMinScale(const double& scale) {
    if (impl_)
        impl_->set_min_scale(scale);
}

SpatialReference Layer::defaultSpatialReference() const {
    return impl_ ? impl_->default_spatial_reference() : SpatialReference();
}

void Layer::setDefaultSpatialReference(const SpatialReference& reference) {
    if (impl_)
        impl_->set_default_spatial_reference(reference);
}

SpatialReference Layer::spatialReference() const {
    return impl_ ? impl_->spatial_reference() : SpatialReference();
}

Envelope Layer::extent() const {
    return impl_ ? impl_->extent() : Envelope();
}

// -1 tells a layer without an implementation from one that merely has no map, for which Layer_impl
// gives 0.
double Layer::resolution() const {
    return impl_ ? impl_->resolution() : -1;
}

Envelope Layer::fullExtent() const {
    return impl_ ? impl_->full_extent() : Envelope();
}

void Layer::setFullExtent(const Envelope& extent) {
    if (impl_)
        impl_->set_full_extent(extent);
}

Envelope Layer::initialExtent() const {
    return impl_ ? impl_->initial_extent() : Envelope();
}

void Layer::setInitialExtent(const Envelope& extent) {
    if (impl_)
        impl_->set_initial_extent(extent);
}

QList<double> Layer::resolutionList() const {
    return impl_ ? impl_->resolution_list() : QList<double>();
}

} // namespace VorlRuntimeQt

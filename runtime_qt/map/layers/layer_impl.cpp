/*
 * Holds the state of one layer and takes it through its life: begin_initialization makes it
 * Initializing, answers arrive through a dispatcher, and complete_initialization or
 * fail_initialization ends the attempt. After a loss on the network, retry_ calls ask_again, which
 * makes a quiet new attempt. recycle returns the layer to the start; name, visibility and opacity
 * are then kept here until a new core layer takes them over. Slots of the application may delete
 * the layer during a signal or a wait, which is why several methods hold a QPointer to it.
 */
#include "runtime_qt/map/layers/layer_impl.h"

#include "core/geometry/model/polygon.h"
#include "core/hal/image_argb_32.h"
#include "core/map_renderer/layers/hit_testable.h"
#include "runtime_qt/core/job_runner.h"
#include "runtime_qt/core/service_error.h"
#include "runtime_qt/geometry/geometry_engine.h"
#include "runtime_qt/map/core_callbacks.h"
#include "runtime_qt/map/images.h"
#include "runtime_qt/map/map.h"
#include "runtime_qt/map/map_impl.h"
#include "runtime_qt/network/credentials/identity_manager_impl.h"
#include "runtime_qt/network/credentials/written_accounts.h"
#include "runtime_qt/network/dispatcher_thread.h"
#include "runtime_qt/network/jobs/service_request.h"
#include "runtime_qt/services/base/service_json.h"
#include "runtime_qt/symbols/core_values.h"
#include "utility_qt/network_utility.h"
#include "utility_qt/secret_utility.h"
#include "utility_qt/server_text.h"

#include <QPointer>

#include <algorithm>
#include <cmath>

namespace VorlRuntimeQt {

namespace {

// On a map of another system the core layer's coordinates still are in its own.
Envelope placed_in(const Layer_impl& layer, const Envelope::Box& box) {
    // The coordinates are not projected; only the reference that goes with them is chosen. A box
    // in degrees on a map in metres is thus returned with the reference in degrees. Where the core
    // layer has none, the shared one is used.
    const SpatialReference own(layer.core_layer()->spatial_reference());
    const SpatialReference shared = layer.spatial_reference();
    const bool differs = !own.isEmpty() && !GeometryEngine::isSameSystem(own, shared);
    return {box, differs ? own : shared};
}

} // namespace

// A legend request that got lost, with what is needed to repeat it. It lasts until the legend is
// asked for again, the layer is recycled or a repeat fails for another reason.
struct Layer_impl::Missed_legend {
    explicit Missed_legend(const Service_request& request) : request(request) {}

    const Service_request request;
    QByteArray reply; // once it has come
    // Declared before jobs, which holds a pointer to it, and therefore destroyed after it.
    NetworkRetry retry;
    Job_runner jobs{&retry};
};

// The layer begins with empty credentials of its own, so that credentials_ is not null before the
// application sets any.
Layer_impl::Layer_impl(QObject* parent)
    : Object_impl(parent), credentials_(new UserCredentials(this)) {
    // The first connection, so that whoever hears of the progress can also read it.
    connect(
        this, &Layer_impl::layer_progress, this, [this](int progress) { progress_ = progress; },
        Qt::DirectConnection);
    connect(&retry_, &NetworkRetry::due, this, &Layer_impl::ask_again);
    // The manager tells of sign-ins for any credentials, so each layer picks out its own.
    connect(Identity_manager_impl::instance_impl(), &Identity_manager_impl::sign_in_found, this,
            [this](const Shared_credentials& credentials) {
                if (credentials == credentials_)
                    on_sign_in_found();
            });
    connect(Identity_manager_impl::instance_impl(), &Identity_manager_impl::sign_in_ended, this,
            [this](const Shared_credentials& credentials) {
                if (credentials == credentials_)
                    on_user_left();
            });
    connect(&Written_accounts::instance(), &Written_accounts::arrived, this,
            [this](const Shared_credentials& credentials) {
                if (credentials == credentials_)
                    on_sign_in_found();
            });
    // Whatever is sent to the service is also announced to retry_.
    connect(this, &Layer_impl::signal_connect_message, &retry_, &NetworkRetry::expect);
    connect(this, &Layer_impl::signal_tile_request, &retry_, &NetworkRetry::expect);
    // Queued, so that the application's slots run from the event loop and not in the middle of a
    // change in retry_.
    connect(&retry_, &NetworkRetry::waitingChanged, this, &Layer_impl::waiting_for_network_changed,
            Qt::QueuedConnection);
}

// Done here, while the members that an answer would touch still exist.
Layer_impl::~Layer_impl() {
    give_up_requests_();
}

// The type is worked out from the core layer once and then remembered. A kind that is not listed
// stays NoType and is looked at again on the next call.
LayerType Layer_impl::layer_type() const {
    if (layer_type_ != LayerType::NoType || !core_layer_)
        return layer_type_;

    using Kind = Core_map::Layer::Type;
    constexpr Kind cache_tile{260};
    constexpr Kind service_tile{516};
    const Kind kind = core_layer_->layer_type();
    if (kind == Kind::unknown || kind == Kind::canvas)
        layer_type_ = LayerType::Graphics;
    else if (kind == cache_tile)
        layer_type_ = LayerType::KartixLocalTiled;
    else if (kind == service_tile)
        layer_type_ = LayerType::KartixTiledMapService;
    return layer_type_;
}

// Requests, retries and a missed legend go first, so that no late answer reaches a layer that is
// starting over.
void Layer_impl::recycle() {
    give_up_requests_();
    retry_.settle();
    missed_legend_.reset();
    set_map(nullptr);
    if (core_layer_ && !keeps_core_layer()) {
        // The getters read from the core layer while there is one, so their values are saved
        // before it goes. The thumbnail and the initial extent need no saving, as their setters
        // store them in any case.
        layer_type_ = layer_type();
        stored_name_ = name();
        stored_visibility_ = visible();
        stored_opacity_ = opacity();
        core_layer_.reset();
    }
    // The signal is sent only if there was some progress to take back. It reads the value when it
    // runs, so progress made in the meantime is not reported as 0.
    const bool had_progress = progress_.exchange(0) != 0;
    set_status(LayerStatus::Uninitialized);
    // Later, for scripts that hear of it may delete the layer.
    if (had_progress)
        QMetaObject::invokeMethod(
            this, [this] { emit layer_progress(progress_); }, Qt::QueuedConnection);
    // Here too the value is read on delivery: an error set before then is reported instead of the
    // empty text.
    if (!std::exchange(picture_error_, {}).isEmpty())
        QMetaObject::invokeMethod(
            this, [this] { emit picture_error(picture_error_); }, Qt::QueuedConnection);
}

// Tells of changes only: the same reason twice gives one signal, and an empty one reports that the
// error is over.
void Layer_impl::set_picture_error(const QString& reason) {
    if (std::exchange(picture_error_, reason) != reason)
        emit picture_error(reason);
}

// Works in the middle of an attempt too: the requests are dropped and the status is reset, so that
// begin_initialization accepts the new start.
void Layer_impl::reinitialize(UserCredentials* credentials) {
    if (is_ready())
        return;
    give_up_requests_();
    set_status(LayerStatus::Uninitialized);
    credentials_ = credentials;
    initialize();
}

// Null means signing out and takes effect in any status, with fresh empty credentials in place of
// the old. Others are silently ignored while the layer is Initializing or Initialized.
void Layer_impl::set_credentials(UserCredentials* credentials) {
    if (!credentials) {
        credentials_ = new UserCredentials(this);
        on_user_left();
    } else if (status() == LayerStatus::Uninitialized || status() == LayerStatus::Errored) {
        credentials_ = credentials;
    }
}

// Stands in for subclasses that do not override it; the warning shows that such a layer was asked
// to do so.
void Layer_impl::internal_init() {
    qWarning("Layer_impl::internal_init called");
}

void Layer_impl::initialize_native_layer() {
    qWarning("Layer_impl::initialize_native_layer called");
}

// An answer that no subclass handles is dropped with a warning.
void Layer_impl::on_receive_connect_response(const Connect_message&) {
    qWarning("Layer_impl::on_receive_connect_response called");
}

void Layer_impl::on_receive_tile_response(const Tile_request_message&) {
    qWarning("WARNING: Layer_impl::on_receive_tile_response called");
}

// An override sets the core layer first and then calls this, which hands over the stored values.
// Those still at their default are skipped, so the core layer keeps its own.
void Layer_impl::create_native_layer() {
    if (!core_layer_)
        return;
    if (!stored_name_.isEmpty())
        set_name(stored_name_);
    if (!stored_visibility_)
        set_visible(false);
    if (stored_opacity_ != 1)
        set_opacity(stored_opacity_);
    if (!stored_thumbnail_.isNull())
        set_thumbnail(stored_thumbnail_);
    if (!stored_initial_extent_.isEmpty())
        set_initial_extent(stored_initial_extent_);
    update_core_render_pixels_per_inch_();
}

void Layer_impl::update_core_render_pixels_per_inch_() {
    // Pictures from elsewhere have the density of a coarse screen, and are enlarged.
    const Screen_density screen = Screen_density::of_primary_screen();
    const bool draws_itself = core_layer_->layer_type() == Core_map::Layer::Type::canvas;
    // On a screen of 192 dpi with ratio 2, pictures are asked for at 96. A canvas gets the full
    // 192, or finest_canvas if that is lower.
    core_layer_->set_render_pixels_per_inch(
        draws_itself ? std::min(screen.exact_dpi, Core_map::Layer::finest_canvas)
                     : screen.exact_dpi / screen.ratio);
}

std::shared_ptr<Layer_spatial_reference_status_callback> Layer_impl::make_status_callback() {
    auto callback = std::make_shared<Layer_spatial_reference_status_callback>();
    // Never at once: the core asks in the middle of a pulse.
    // By then the layer may lie in another map.
    const auto report = [this](Core_map::Layer::Spatial_reference_status status) {
        // A status that the core layer no longer has is out of date and is dropped.
        if (core_layer_ && core_layer_->spatial_reference_status() == status)
            on_spatial_reference_status(status);
    };
    connect(callback.get(), &Layer_spatial_reference_status_callback::spatial_reference_status,
            this, report, Qt::QueuedConnection);
    return callback;
}

// The layer stays as it is: it is in order, and suits another map.
void Layer_impl::on_spatial_reference_status(Core_map::Layer::Spatial_reference_status status) {
    // Without a map there is nothing that the layer could fail to match.
    if (status != Core_map::Layer::Spatial_reference_status::unsupported || !map_)
        return;
    const QString error = kind() + " has different spatial reference from the map.";
    qWarning("The layer \"%s\" is not drawn: %s", qUtf8Printable(name()), qUtf8Printable(error));
    // The first signal may delete the layer, and the second must not be sent from a deleted one.
    const QPointer<QObject> alive(this);
    set_picture_error(error);
    if (alive)
        emit layer_create_error(error);
}

// Changes of status go through here so that the core layer's failed flag follows. No signal is
// sent; that is left to the callers.
void Layer_impl::set_status(LayerStatus status) {
    status_ = status;
    if (core_layer_)
        core_layer_->set_failed(status == LayerStatus::Errored);
}

// Returns true if the caller may go on to ask the service. A failed attempt, or a quiet one still
// under way, gives way to the new one; a layer that is Initialized or openly Initializing keeps
// its status and reports an error.
bool Layer_impl::begin_initialization() {
    // recycle may have dropped the core layer.
    if (!core_layer_)
        create_native_layer();
    if (status() == LayerStatus::Errored || (status() == LayerStatus::Initializing && is_quiet_)) {
        give_up_requests_();
        set_status(LayerStatus::Uninitialized);
    }
    // The mark from ask_again counts for one attempt, so a later call by the application is not
    // quiet.
    is_quiet_ = std::exchange(begins_by_itself_, false);
    // What the last attempt learnt must not make a failure of this one look like a loss.
    is_description_lost_ = false;
    if (status() != LayerStatus::Uninitialized) {
        emit layer_create_error(QStringLiteral("Layer already initialized"));
        return false;
    }
    set_status(LayerStatus::Initializing);
    return true;
}

// The status changes before initialize_native_layer runs, so that this step already finds a ready
// layer. It may also fail or delete the layer, hence the second look before success is reported.
void Layer_impl::complete_initialization() {
    const QPointer<Layer_impl> alive(this);
    set_status(LayerStatus::Initialized);
    retry_.settle();
    initialize_native_layer();
    if (alive && is_ready())
        emit layer_create_complete();
}

// A loss on the network schedules another attempt, and any other failure ends the retries. The
// first loss is reported, but a quiet attempt that is lost again says nothing. A quiet attempt
// that fails for another reason is reported like an open one.
void Layer_impl::fail_initialization(const QString& error, bool lost) {
    if (lost || is_description_lost_) {
        // Set before the miss is noted, because ask_again acts on an Errored layer only.
        set_status(LayerStatus::Errored);
        retry_.miss(url_);
        if (is_quiet_)
            return;
    } else {
        retry_.settle();
    }
    look_for_sign_in();
    // The address is logged in its masked form.
    if (!url_.isEmpty())
        qWarning("The layer of %s cannot be shown: %s", qUtf8Printable(SecretUtility::masked(url_)),
                 qUtf8Printable(error));
    set_status(LayerStatus::Errored);
    emit layer_create_error(error);
}

// The layer may have been recycled or begun anew since the retry was scheduled, and is then left
// alone.
void Layer_impl::ask_again() {
    if (status() != LayerStatus::Errored)
        return;
    // Must directly precede initialize, since begin_initialization uses up the mark.
    begins_by_itself_ = true;
    initialize();
}

void Layer_impl::look_for_sign_in() {
    Identity_manager_impl::instance_impl()->look_for_sign_in(credentials_);
}

// One dispatcher serves the layer until give_up_requests_ drops it; the next call then makes
// another under the new number.
void Layer_impl::init_dispatcher_thread() {
    if (dispatcher_)
        return;
    dispatcher_ = std::make_unique<Dispatcher_thread>();
    Dispatcher_thread* dispatcher = dispatcher_.get();
    connect(this, &Layer_impl::signal_connect_message, dispatcher,
            &Dispatcher_thread::receive_connect_request);
    connect(this, &Layer_impl::signal_tile_request, dispatcher,
            &Dispatcher_thread::receive_tile_request);

    // Answers that are queued already outlive their dispatcher.
    const unsigned number = initialization_number_;
    connect(dispatcher, &Dispatcher_thread::signal_connect_response, this,
            [this, number](const Connect_message& message) {
                // If the answer was asked for under number 3 and the requests have been given up
                // since, the member is 4 and the answer is ignored.
                if (number != initialization_number_)
                    return;
                // Kept in a member so that a subclass can call fail_initialization without saying
                // whether the answer was lost.
                is_description_lost_ = message.lost;
                // Comes before the failures below, which may schedule the next attempt.
                if (message.certificate_refused || message.asks_for_account)
                    retry_.holdBack();
                if (const QString danger = Service_json::danger_in(message.response);
                    !danger.isEmpty())
                    return fail_initialization(danger);
                // A web page in place of the service's answer ends the attempt here, so subclasses
                // need not try to read it.
                if (message.is_web_page && message.status == Message_status::completed)
                    return fail_initialization(NetworkUtility::webPageText);
                on_receive_connect_response(message);
            });
    connect(dispatcher, &Dispatcher_thread::signal_tile_response, this,
            [this, number](const Tile_request_message& message) {
                if (number != initialization_number_)
                    return;
                if (message.certificate_refused)
                    retry_.holdBack();
                on_receive_tile_response(message);
            });
}

// Dropping the dispatcher ends its connections, and the new number shuts out the answers that are
// already queued.
void Layer_impl::give_up_requests_() {
    ++initialization_number_;
    dispatcher_.reset();
}

// Returns false after it has failed the initialization, and the caller must then stop.
bool Layer_impl::create_map_service_info(const QString& json) {
    // Read before the old description is cleared, for the comparison of names below.
    const QString former_name = service_info_.mapName();
    service_info_ = MapServiceInfo();
    ServiceError error;
    error.fromJson(json);
    if (!error.isEmpty()) {
        fail_initialization(error.message());
        return false;
    }
    service_info_.fromJson(json, url_);
    copyright_text_ = NetworkUtility::readableText(service_info_.copyrightText());
    description_ = service_info_.description();
    service_description_ = service_info_.serviceDescription();
    // A name that the application gave is kept. If the service called itself Roads before and the
    // layer is still named so, the layer follows a new name; if it was renamed to My roads, it
    // does not.
    if (name().isEmpty() || name() == former_name)
        set_name(service_info_.mapName());
    return true;
}

// Only the plain legend is remembered. One with dynamic layers depends on the arguments and does
// not go into legend_.
LayerLegendInfoCollection
Layer_impl::internal_layer_legend_infos(const QString& url, const QVariantList& dynamic_layers) {
    const bool is_plain = dynamic_layers.isEmpty();
    if (is_plain && !legend_.isEmpty())
        return legend_;
    // The wait below runs an event loop in which the layer may be deleted. From then on members
    // are touched only if this is still set, while the result lives in a local variable.
    const QPointer<Layer_impl> alive(this);
    const QString service_url = url; // that may be a member
    Service_request request = Service_request(url, credentials_).below("/legend");
    if (!is_plain)
        request.add("dynamicLayers", dynamic_layers);
    LayerLegendInfoCollection legend;
    const auto read = [&](const QByteArray& reply) {
        legend.fromJson(QString::fromUtf8(reply), service_url);
    };
    // Taken out of the member, so that a failure during the wait can put a new record there.
    std::unique_ptr<Missed_legend> missed = std::move(missed_legend_);
    // The answer to an earlier miss has come meanwhile and belongs to the same address, so no
    // request is needed.
    if (missed && !missed->reply.isEmpty() && missed->request.url() == request.url()) {
        read(missed->reply);
    } else {
        missed.reset(); // or it would ask again in the midst of the wait
        const auto leave_empty = [&](const Job_failure& failure) {
            if (alive)
                miss_legend_(request, failure);
        };
        Job_runner(this).wait(request_json_text(request), read, leave_empty);
    }
    // After a failure this stores an empty legend, which the check at the top does not take for an
    // answer, so the next call asks again.
    if (alive && is_plain)
        legend_ = legend;
    return legend;
}

// Keeps the request only if it was lost on the network; for other failures there is no second
// attempt.
void Layer_impl::miss_legend_(const Service_request& request, const Job_failure& failure) {
    auto missed = std::make_unique<Missed_legend>(request);
    if (!is_lost(failure, missed->retry))
        return;
    // Connected before the miss is noted, so that the retry it brings about is heard.
    connect(&missed->retry, &NetworkRetry::due, this, &Layer_impl::ask_for_legend_again_);
    missed->retry.miss(request.url());
    missed_legend_ = std::move(missed);
}

void Layer_impl::ask_for_legend_again_() {
    const auto keep = [this](const QByteArray& reply) {
        missed_legend_->retry.settle();
        missed_legend_->reply = reply;
        // Sent last, because a slot may ask for the legend at once, which takes the record out of
        // missed_legend_.
        emit legend_arrived();
    };
    const auto fail = [this](const Job_failure& failure) {
        if (is_lost(failure, missed_legend_->retry))
            missed_legend_->retry.miss(missed_legend_->request.url());
        else
            missed_legend_.reset();
    };
    // An earlier repeat that is still running is dropped, so that one request at most is under
    // way.
    missed_legend_->jobs.drop_all();
    missed_legend_->jobs.start(request_json_text(missed_legend_->request), keep, fail);
}

QString Layer_impl::name() const {
    return core_layer_ ? QString::fromStdString(core_layer_->name()) : stored_name_;
}

// Passed on as UTF-8, which is how name() reads it back.
void Layer_impl::set_name(const QString& name) {
    if (core_layer_)
        core_layer_->set_name(name.toUtf8().constData());
    else
        stored_name_ = name;
}

QImage Layer_impl::thumbnail() const {
    const auto image = core_layer_ ? core_layer_->thumbnail() : nullptr;
    return image ? to_QImage(*image) : QImage();
}

// Stored as well as passed on, so that create_native_layer can give it to a later core layer.
void Layer_impl::set_thumbnail(const QImage& image) {
    stored_thumbnail_ = image;
    if (core_layer_)
        core_layer_->set_thumbnail(to_Image_ARGB_32(image));
}

bool Layer_impl::visible() const {
    return core_layer_ ? core_layer_->visible() : stored_visibility_;
}

void Layer_impl::set_visible(bool visible) {
    if (core_layer_)
        core_layer_->set_visible(visible);
    else
        stored_visibility_ = visible;
    refresh_labels();
}

double Layer_impl::opacity() const {
    return core_layer_ ? core_layer_->opacity() : stored_opacity_;
}

void Layer_impl::set_opacity(double opacity) {
    // The stored value is limited here: 1.7 becomes 1 and -0.2 becomes 0. NaN has to be kept out
    // beforehand, as clamp would let it through.
    if (core_layer_)
        core_layer_->set_opacity(static_cast<float>(opacity));
    else if (!std::isnan(opacity))
        stored_opacity_ = std::clamp(opacity, 0.0, 1.0);
}

// Until the layer is ready, the answer is the application's own limit. NaN marks that none was set
// and is given as 0, no limit.
double Layer_impl::max_scale() const {
    if (core_layer_ && is_ready())
        return core_layer_->maximum_scale();
    return std::isnan(max_scale_override_) ? 0 : max_scale_override_;
}

void Layer_impl::set_max_scale(const double& scale) {
    if (core_layer_ && is_ready())
        core_layer_->set_maximum_scale(scale);
    // Remembered even if the core layer has it already, for the next initialization applies it
    // again.
    max_scale_override_ = scale;
}

double Layer_impl::min_scale() const {
    if (core_layer_ && is_ready())
        return core_layer_->minimum_scale();
    return std::isnan(min_scale_override_) ? 0 : min_scale_override_;
}

void Layer_impl::set_min_scale(const double& scale) {
    if (core_layer_ && is_ready())
        core_layer_->set_minimum_scale(scale);
    min_scale_override_ = scale;
}

// The application's limit wins over the service's: 5000 set here and 10000 from the service give
// 5000. If both are NaN, the core layer's limit is not touched.
void Layer_impl::initialize_min_max_scales(double service_min, double service_max) {
    if (!core_layer_)
        return;
    const double min = std::isnan(min_scale_override_) ? service_min : min_scale_override_;
    const double max = std::isnan(max_scale_override_) ? service_max : max_scale_override_;
    if (!std::isnan(min))
        core_layer_->set_minimum_scale(min);
    if (!std::isnan(max))
        core_layer_->set_maximum_scale(max);
}

// A map that is not ready yet is passed over in favour of the core layer's own reference.
SpatialReference Layer_impl::spatial_reference() const {
    if (map_ && map_->isReady())
        return map_->spatialReference();
    return core_layer_ ? SpatialReference(core_layer_->spatial_reference()) : SpatialReference();
}

Envelope Layer_impl::extent() const {
    return map_ ? map_->extent() : Envelope();
}

double Layer_impl::resolution() const {
    return map_ ? map_->resolution() : 0;
}

// An extent that was set explicitly wins over the core layer's.
Envelope Layer_impl::full_extent() const {
    if (!full_extent_.isEmpty())
        return full_extent_;
    if (!core_layer_)
        return {};
    return placed_in(*this, core_layer_->full_extent().value_or(Envelope::Box()));
}

Envelope Layer_impl::initial_extent() const {
    if (!core_layer_)
        return {};
    Envelope::Box box = core_layer_->initial_extent();
    // Written as a negation so that NaN fails the test too, like a box without width or height.
    // The full extent then takes its place.
    if (!(box.xmin < box.xmax && box.ymin < box.ymax))
        box = core_layer_->full_extent().value_or(Envelope::Box());
    return placed_in(*this, box);
}

void Layer_impl::set_initial_extent(const Envelope& extent) {
    stored_initial_extent_ = extent;
    if (core_layer_)
        core_layer_->set_initial_extent(extent.box());
}

bool Layer_impl::is_hiding_no_data_tiles() const {
    return map_ && map_->isHidingNoDataTiles();
}

// The position and the tolerance are scaled by the pixel ratio. Null means that the position is
// out of range and there is nothing to search.
std::shared_ptr<Vorl_runtimecore::Geometry::Polygon>
Layer_impl::circle_under_tap(float x, float y, int tolerance) const {
    constexpr double farthest = 1e7;
    // A search draws what may be hit into a picture of the circle's size.
    constexpr double largest_radius = 2048;
    // Refuses NaN and infinity as well, and keeps the products below within an int: 1e7 at ratio 2
    // is 2e7.
    if (!(std::abs(x) < farthest && std::abs(y) < farthest))
        return nullptr;
    const double ratio = map_ ? map_->getImpl()->device_pixel_ratio() : 1;
    // A tolerance of 5 at ratio 1.5 gives 7.5, cut to 7, and so a size of 14. A tolerance of 0 is
    // raised to a radius of 1, and a huge one is held at 2048. The lower bound also keeps a
    // negative value out of the unsigned size.
    const double radius =
        std::clamp(std::trunc(tolerance * ratio), std::max(std::trunc(ratio), 1.0), largest_radius);
    return Core_map::Hit_testable::construct_circle(int(x * ratio), int(y * ratio),
                                                    std::size_t(2 * radius));
}

} // namespace VorlRuntimeQt

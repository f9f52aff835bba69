/*
 * Keeps one picture drawn by a server in step with the view. The core layer asks through a
 * callback, request_image_() turns the wish into a request, and on_receive_tile_response() hands
 * the answer to the core layer on a worker thread. `last_requested_` singles out the answer to the
 * latest view, and the number in `order_`, shared with the workers, keeps an older picture from
 * covering a newer one. Before that, internal_init() asks for the service's description, and
 * initialize_core_layer() ends with the first refresh().
 */
#include "runtime_qt/layers/dynamic/dynamic_layer_impl.h"

#include "core/map_renderer/view/support.h"
#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/core/service_error.h"
#include "runtime_qt/geometry/wrap_around_util.h"
#include "runtime_qt/map/core_callbacks.h"
#include "runtime_qt/map/map.h"
#include "runtime_qt/network/credentials/identity_manager_impl.h"
#include "utility_qt/secret_utility.h"

#include <QPointer>
#include <QtConcurrentRun>

#include <numbers>

namespace VorlRuntimeQt {

namespace {

using Image_layer = Core_map::Service_image_layer;

// A JSON text ready to be sent, in which normalized_envelope() replaces #CMTOKEN# with the central
// meridian in degrees. The unit is as many metres as a degree has at the equator, so coordinates
// stay in degrees.
constexpr char s_WKT_WGS1984[] =
    R"({"wkt":"PROJCS[\"WGS_1984_Plate_Carree\",GEOGCS[\"GCS_WGS_1984\",DATUM[\"D_WGS_1984\",)"
    R"(SPHEROID[\"WGS_1984\",6378137.0,298.257223563]],PRIMEM[\"Greenwich\",0.0],)"
    R"(UNIT[\"Degree\",0.0174532925199433]],PROJECTION[\"Plate_Carree\"],)"
    R"(PARAMETER[\"False_Easting\",0.0],PARAMETER[\"False_Northing\",0.0],)"
    R"(PARAMETER[\"Central_Meridian\",#CMTOKEN#],UNIT[\"Degrees\",111319.491]]"})";

constexpr char s_WKT_WGS1984_WM[] =
    R"({"wkt":"PROJCS[\"WGS_1984_Web_Mercator_Auxiliary_Sphere\",GEOGCS[\"GCS_WGS_1984\",)"
    R"(DATUM[\"D_WGS_1984\",SPHEROID[\"WGS_1984\",6378137.0,298.257223563]],)"
    R"(PRIMEM[\"Greenwich\",0.0],UNIT[\"Degree\",0.0174532925199433]],)"
    R"(PROJECTION[\"Mercator_Auxiliary_Sphere\"],PARAMETER[\"False_Easting\",0.0],)"
    R"(PARAMETER[\"False_Northing\",0.0],PARAMETER[\"Central_Meridian\",#CMTOKEN#],)"
    R"(PARAMETER[\"Standard_Parallel_1\",0.0],PARAMETER[\"Auxiliary_Sphere_Type\",0.0],)"
    R"(UNIT[\"Meter\",1.0]]"})";

bool can_be_recentred(const SpatialReference& reference) {
    return reference.isWGS84() || reference.isAnyWebMercator();
}

// Six digits, or as many more as it takes.
QString number_within(double value, double tolerance) {
    // For 13.4049541 and a tolerance of 0.00001, six digits give 13.405, which is 0.00005 off, and
    // seven give 13.40495, which is near enough. At 17 digits a double is restored exactly, so the
    // search can end there.
    int digits = 6;
    while (digits < 17 &&
           std::abs(QString::number(value, 'g', digits).toDouble() - value) > tolerance)
        ++digits;
    return QString::number(value, 'g', digits);
}

} // namespace

Dynamic_layer_impl::Dynamic_layer_impl(const QString& url, UserCredentials* credentials) {
    Dynamic_layer_impl::create_native_layer();
    set_url(url);
    if (credentials)
        set_credentials(credentials);
}

void Dynamic_layer_impl::create_native_layer() {
    const auto callback = std::make_shared<Callback_image_request>();
    // Queued, so the request is handled from the event loop of this object's thread, whichever
    // thread the core layer asks from.
    connect(callback.get(), &Callback_image_request::process_request_image, this,
            &Dynamic_layer_impl::request_image_, Qt::QueuedConnection);
    set_core_layer(Image_layer::create(make_status_callback(), callback));
    apply_adjustments_();
    Layer_impl::create_native_layer();
}

Connect_message Dynamic_layer_impl::description_request() const {
    return {layer_id(), QUrl(url()), shared_credentials()};
}

void Dynamic_layer_impl::internal_init() {
    // Leaving before begin_initialization() keeps the layer uninitialized, so that a url can still
    // be set.
    if (url().isEmpty()) // it is still to come
        return;
    if (!begin_initialization())
        return;
    init_dispatcher_thread();
    emit signal_connect_message(description_request());
}

// Returns true when there is no error and the caller may go on. A reply that does not start with a
// brace counts as free of errors here; on an error, initialization has already failed when this
// returns false.
bool Dynamic_layer_impl::check_for_service_error(const QByteArray& reply) {
    ServiceError error;
    if (reply.trimmed().startsWith('{'))
        error.fromJson(QString::fromUtf8(reply));
    if (error.isEmpty())
        return true;
    fail_initialization(error.message());
    return false;
}

bool Dynamic_layer_impl::check_placement(const SpatialReference& reference,
                                         const Envelope& full_extent) {
    if (!reference.isEmpty() && full_extent.calculateArea2D() > 0)
        return true;
    fail_initialization(reference.isEmpty() ? no_spatial_reference : no_full_extent);
    return false;
}

SpatialReference Dynamic_layer_impl::default_spatial_reference() const {
    const SpatialReference described = service_info().spatialReference();
    return described.isEmpty() ? Layer_impl::default_spatial_reference() : described;
}

void Dynamic_layer_impl::initialize_native_layer() {
    constexpr double seconds_between_requests_in_motion = 1.1;
    constexpr double seconds_between_requests_in_drag = 2;

    if (const auto layer = core_layer_as<Image_layer>())
        layer->set_request_intervals(seconds_between_requests_in_motion,
                                     seconds_between_requests_in_drag);
    initialize_core_layer(can_be_recentred(default_spatial_reference()));
}

void Dynamic_layer_impl::initialize_core_layer(bool supports_wrap_around) {
    const auto layer = core_layer_as<Image_layer>();
    if (!layer)
        return;
    const std::vector supported = {default_spatial_reference().core()};
    layer->initialize(supported.front(), full_extent().box(), &supported,
                      static_cast<Image_layer::Layer_supports_wrap_around>(supports_wrap_around));
    refresh();
}

void Dynamic_layer_impl::refresh() {
    const auto layer = core_layer_as<Image_layer>();
    if (!layer)
        return;
    if (std::exchange(is_of_former_user_, false)) { // the service may refuse the next one
        // Waits for a picture that is being set at this moment. Raising the number turns away
        // workers still waiting for the lock, and clearing the extent turns away answers on their
        // way, so nothing of the former user's can come back after the empty image is set.
        const std::lock_guard lock(order_->showing);
        ++order_->newest;
        last_requested_ = {};
        layer->set_image(0, 0, 0, 0, nullptr, 0, 0);
    }
    layer->refresh();
}

void Dynamic_layer_impl::adjust(float Adjustments::*which, float value) {
    // Written as a negation so that NaN is dropped too, since it fails the comparison.
    if (!(std::abs(value) <= 100))
        return;
    adjustments_.*which = value;
    apply_adjustments_();
}

void Dynamic_layer_impl::apply_adjustments_() {
    if (const auto layer = core_layer_as<Image_layer>()) {
        layer->set_brightness(adjustments_.brightness);
        layer->set_contrast(adjustments_.contrast);
        layer->set_gamma(adjustments_.gamma);
    }
}

void Dynamic_layer_impl::request_image_(int width, int height, double minx, double miny,
                                        double maxx, double maxy) {
    if (!is_ready()) // the wish of a core layer that has gone since
        return;
    if (const QString reason = why_no_picture(); !reason.isEmpty()) {
        if (const auto layer = core_layer_as<Image_layer>())
            layer->give_up_image();
        const QPointer<QObject> alive(this);
        emit layer_progress(100);
        if (alive)
            set_picture_error(reason);
        return;
    }
    const Envelope view(minx, miny, maxx, maxy, spatial_reference());
    Tile_request_message request(S_tile_key{layer_id(), 0, 0, 0});
    request.url = url();
    request.status = Message_status::requested;
    request.credentials = shared_credentials();
    // This is the view as the map has it, used to recognise the answer and to place the picture.
    // ask_for_view() may move the extent sent to the server, and keeps that one apart in
    // request_extent.
    request.draw_extent = to_image_extent(view);
    on_request_image(request, {width, height}, view);
    last_requested_ = request.draw_extent;
    emit signal_tile_request(request);
    emit layer_progress(0);
}

void Dynamic_layer_impl::Picture_order::tell_of_failure(const Tile_request_message& answer) {
    // The first failure of a run is logged and the rest are passed over until a picture is shown
    // again. Workers call this as well, so the flag is tested and set in one step.
    if (is_failing.exchange(true))
        return;
    const QString own = answer.lost ? answer.reason_of_loss() : QString();
    const QString reason = own.isEmpty() ? answer.start_of_reason() : own;
    qWarning("No picture could be had from %s%s", qUtf8Printable(SecretUtility::masked(answer.url)),
             reason.isEmpty() ? "" : qUtf8Printable(": " + SecretUtility::masked(reason)));
}

void Dynamic_layer_impl::on_receive_tile_response(const Tile_request_message& message) {
    const auto layer = core_layer_as<Image_layer>();
    if (!layer || message.draw_extent != last_requested_)
        return;
    if (message.lost || message.status != Message_status::completed || message.data.isEmpty()) {
        layer->give_up_image();
        order_->tell_of_failure(message);
        const QString reason =
            message.lost ? message.reason_of_loss() : message.reason_for_no_picture();
        const QPointer<QObject> alive(this); // for all of these reach the application
        emit layer_progress(100);
        if (alive && !reason.isEmpty())
            set_picture_error(reason);
        // An answer without a picture still shows that the service can be reached, so it settles
        // the retries; a lost request counts as a miss.
        if (alive)
            message.lost ? void(retry().miss(message.url)) : retry().settle();
        if (alive && !message.lost)
            look_for_sign_in();
        return;
    }
    retry().settle();
    // Numbers follow the order in which answers arrive. If the worker for 5 gets the lock before
    // the one for 4, the latter finds 5 as the newest and leaves without showing its older
    // picture.
    const unsigned number = ++order_->newest;
    futures().addFuture(QtConcurrent::run([this, layer, order = order_, number, message] {
        std::unique_lock lock(order->showing);
        if (number != order->newest)
            return;
        const Image_extent& box = message.draw_extent;
        // The box is that of the map's view, so a picture asked for around a moved meridian still
        // lands in its place.
        const bool shown = layer->set_image(box.xmin, box.ymin, box.xmax, box.ymax,
                                            message.data.constData(), message.data.size(), 0);
        lock.unlock();
        if (shown)
            order->is_failing = false;
        else
            order->tell_of_failure(message);
        const QString error = shown ? QString() : message.reason_for_no_picture();
        QMetaObject::invokeMethod(
            this,
            [this, number, error] {
                // Checked again because a newer answer may have arrived while this call was
                // queued.
                if (!is_ready() || number != order_->newest)
                    return;
                set_picture_error(error);
                emit layer_progress(100);
            },
            Qt::QueuedConnection);
    }));
}

void Dynamic_layer_impl::ask_again() {
    // A ready layer lacks just its picture; otherwise the base class decides what to ask for
    // again.
    if (const auto layer = core_layer_as<Image_layer>(); layer && is_ready())
        layer->refresh();
    else
        Layer_impl::ask_again();
}

bool Dynamic_layer_impl::wraps_around() const {
    return map() && map()->isWrapAroundEnabled() && can_be_recentred(spatial_reference());
}

Dynamic_layer_impl::Service_extent Dynamic_layer_impl::normalized_envelope(Envelope view,
                                                                           int width) {
    // A view across the date line is asked for in a system centred on the view itself. If
    // normalize() leaves one from 169 to 189 degrees as it is, the meridian becomes 179 and the
    // box runs from -10 to 10. Other views come back without a system of their own.
    const SpatialReference reference = view.spatialReference();
    const double half_world = Wrap_around_util::wrap_around_bounds(reference) / 2;
    Wrap_around_util::normalize(view, -half_world, half_world, reference);
    if (!Wrap_around_util::is_crosses_date_line(view.xMin(), view.xMax(), reference))
        return {view, {}};

    constexpr double equatorial_radius = 6378137;
    const double degrees_per_unit =
        reference.isWGS84() ? 1 : 180 / (std::numbers::pi * equatorial_radius);
    // Rounding the meridian shifts the picture, so the error is kept below what can be seen: 20
    // degrees over 200 pixels allow 0.01 degree.
    const double tenth_of_a_pixel = view.width() / width / 10;
    const QString meridian =
        number_within(view.centerX() * degrees_per_unit, tenth_of_a_pixel * degrees_per_unit);
    view.offset(-view.centerX(), 0);
    return {view, QString(reference.isWGS84() ? s_WKT_WGS1984 : s_WKT_WGS1984_WM)
                      .replace("#CMTOKEN#", meridian)};
}

void Dynamic_layer_impl::ask_for_view(Tile_request_message& request, const QString& path,
                                      QSize size, const Envelope& view) const {
    const auto [envelope, modified_WKT] =
        wraps_around() ? normalized_envelope(view, size.width()) : Service_extent{view, {}};
    request.layer_kind = Tiled_layer_type::Extent_image;
    request.path = path;
    request.request_extent = to_image_extent(envelope);

    auto& query = request.parameters;
    query["f"] = "image";
    query["bbox"] = bounding_box_text(envelope);
    if (!size.isEmpty())
        query["size"] = QString("%1,%2").arg(size.width()).arg(size.height());
    if (const SpatialReference& reference = view.spatialReference(); !reference.isEmpty()) {
        const QString own = reference.wkid() > 0
                                ? QString::number(reference.wkid())
                                : JSON_helper::variant_map_to_JSON({{"wkt", reference.text()}});
        const QString system = modified_WKT.isEmpty() ? own : modified_WKT;
        query["imageSR"] = system;
        if (!envelope.isEmpty())
            query["bboxSR"] = system;
    }
    add_dpi(query);
}

QString Dynamic_layer_impl::bounding_box_text(const Envelope& envelope) {
    // Six decimals of a degree are 11 cm: a view of a few hundred metres needs more.
    const double side = std::min(envelope.width(), envelope.height());
    // Keeps the last decimal within a ten-thousandth of the shorter side: 0.003 has a logarithm of
    // about -2.52, and 6.52 is rounded up to 7 decimals. A side of 1000 would need one and gets
    // the minimum of 6, as does an empty box.
    const int decimals = side > 0 ? std::clamp(int(std::ceil(4 - std::log10(side))), 6, 15) : 6;
    QStringList bounds;
    for (const double bound : {envelope.xMin(), envelope.yMin(), envelope.xMax(), envelope.yMax()})
        bounds.append(QString::number(bound, 'f', decimals));
    return bounds.join(',');
}

void Dynamic_layer_impl::add_dpi(QHash<QString, QString>& parameters) const {
    // Needs a core layer. The lower of the two resolutions is sent, and none at all if it is not
    // positive.
    const float dpi = std::min(core_layer()->render_pixels_per_inch(), Core_map::pixels_per_inch());
    if (dpi > 0)
        parameters["dpi"] = QString::number(dpi);
}

} // namespace VorlRuntimeQt

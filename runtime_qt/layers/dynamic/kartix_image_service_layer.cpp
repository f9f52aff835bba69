/*
 * Connects to an image service and asks it for pictures of the view. The service's description
 * fills the image info first, and the name, spatial reference and extents are taken from it before
 * initialization completes. A picture request then starts from the current image parameters and
 * adds the view and, if the service has time, the time extent. The public class keeps no data of
 * its own and forwards to the implementation.
 */
#include "runtime_qt/layers/dynamic/kartix_image_service_layer.h"

#include "runtime_qt/core/exception.h"
#include "runtime_qt/layers/dynamic/dynamic_layer_impl.h"
#include "runtime_qt/services/time/time_extent.h"

namespace VorlRuntimeQt {

class Kartix_image_service_layer_impl final : public Dynamic_layer_impl {
public:
    Kartix_image_service_layer_impl(const QString& url, UserCredentials* credentials,
                                    ImageServiceParameters* parameters)
        : Dynamic_layer_impl(url, credentials), given_parameters_(parameters) {
        set_layer_type(LayerType::KartixImageService);
    }

    const ImageServiceInfo& image_info() const { return image_info_; }
    // The QPointer turns null when the caller's parameters are deleted. From then on the layer's
    // own are used, which do not take over the caller's settings.
    ImageServiceParameters* options() {
        return given_parameters_ ? given_parameters_.data() : &own_parameters_;
    }

    TimeInfo* time_info() const {
        return is_ready() && image_info_.currentVersion() >= 10 ? service_info().timeInfo()
                                                                : nullptr;
    }

    TimeExtent* current_time_extent() const { return time_extent_; }
    // The extent is held weakly, so once it is deleted requests carry no time. The map's interval
    // comes through here too and replaces an extent that the app has set.
    void set_current_time_extent(TimeExtent* extent) {
        time_extent_ = extent;
        refresh();
    }
    void on_map_time_interval(TimeExtent* interval) override { set_current_time_extent(interval); }

    void initialize_native_layer() override {
        Dynamic_layer_impl::initialize_native_layer();
        initialize_min_max_scales(image_info_.minScale(), image_info_.maxScale());
    }

private:
    void on_receive_connect_response(const Connect_message& message) override {
        const QString json = QString::fromUtf8(message.response);
        // Read before the clear, to tell a name that came from the service from one that the app
        // chose: on a new connection the first is replaced and the second stays.
        const QString former_name = image_info_.name();
        image_info_.clear();
        if (!create_map_service_info(json))
            return;
        image_info_.fromJson(json, url());
        const Envelope extent = image_info_.extent();
        // One of the three is enough to go on, but a description with a name alone still has to
        // pass the placement check.
        if (extent.isEmpty() && image_info_.fullExtent().isEmpty() &&
            image_info_.name().isEmpty()) {
            fail_initialization(no_service_info);
            return;
        }
        const auto or_extent = [&](const Envelope& given) {
            return given.isEmpty() ? extent : given;
        };
        const Envelope full = or_extent(image_info_.fullExtent());
        const SpatialReference reference = (extent.isEmpty() ? full : extent).spatialReference();
        if (!check_placement(reference, full))
            return;
        if (name().isEmpty() || name() == former_name)
            set_name(image_info_.name());
        set_default_spatial_reference(reference);
        set_full_extent(full);
        set_initial_extent(or_extent(image_info_.initialExtent()));
        complete_initialization();
    }

    void on_request_image(Tile_request_message& request, QSize size,
                          const Envelope& view) override {
        // This assignment replaces the whole query, so the time has to be added after it.
        request.parameters = options()->toQuery();
        ask_for_view(request, "/exportImage", size, view);
        if (time_extent_ && time_info())
            request.parameters["time"] = time_extent_->toString();
    }

    ImageServiceInfo image_info_;
    QPointer<ImageServiceParameters> given_parameters_;
    ImageServiceParameters own_parameters_;
    QPointer<TimeExtent> time_extent_;
};

KartixImageServiceLayer::KartixImageServiceLayer(const QString& url, UserCredentials* credentials,
                                                 ImageServiceParameters* parameters,
                                                 QObject* parent)
    : DynamicLayer(new Kartix_image_service_layer_impl(url, credentials, parameters), parent) {}

Kartix_image_service_layer_impl& KartixImageServiceLayer::impl() const {
    return static_cast<Kartix_image_service_layer_impl&>(*getImpl());
}

const ImageServiceInfo& KartixImageServiceLayer::serviceInfo() const {
    return impl().image_info();
}
ImageServiceParameters* KartixImageServiceLayer::options() const {
    return impl().options();
}
TimeInfo* KartixImageServiceLayer::timeInfo() const {
    return impl().time_info();
}
TimeExtent* KartixImageServiceLayer::currentTimeExtent() const {
    return impl().current_time_extent();
}
void KartixImageServiceLayer::setCurrentTimeExtent(TimeExtent* extent) {
    impl().set_current_time_extent(extent);
}

void KartixImageServiceLayer::setBandIds(const QList<int>& ids) {
    // Before the layer is ready the band count is unknown and ids pass unchecked. With 3 bands {2,
    // 0} passes and {0, 3} throws, as does {0, 0, 1, 1}, since repeated ids count towards the
    // size. A throw leaves the options unchanged.
    if (isReady()) {
        const int count = std::max(bandCount(), 0);
        if (ids.size() > count)
            throw Exception(QString("This image server has %1 bands.").arg(count));
        if (std::any_of(ids.begin(), ids.end(), [count](int id) { return id < 0 || id >= count; }))
            throw Exception(QString("Band id should be 0 or less than %1.").arg(count));
    }
    options()->setBandIds(ids);
}

void KartixImageServiceLayer::setCompressionQuality(int quality) {
    if (quality < 0 || quality > 100)
        throw Exception("Compression quality should be between 0 and 100, both inclusive.");
    options()->setCompressionQuality(quality);
}

} // namespace VorlRuntimeQt

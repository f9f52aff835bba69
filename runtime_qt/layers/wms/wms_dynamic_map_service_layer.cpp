/*
 * Draws the pictures of a Web Map Service as a dynamic layer. The description comes first:
 * on_receive_connect_response parses it, settles the spatial reference and the server's code for
 * it, and builds the tree of layer infos. After that on_request_image turns a view into one GetMap
 * request or, across the edge of the world, into two, whose pictures on_receive_tile_response
 * joins. The capabilities, the code and the infos carry the first stage's results into the second,
 * so requests depend on a description that has been read. The public class at the end forwards to
 * this implementation.
 */
#include "runtime_qt/layers/wms/wms_dynamic_map_service_layer.h"

#include "core/map_renderer/tiles/service_image_layer.h"
#include "runtime_qt/core/decoded_picture.h"
#include "runtime_qt/layers/dynamic/dynamic_layer_impl.h"
#include "runtime_qt/layers/wms/wms_capabilities.h"
#include "runtime_qt/map/map.h"
#include "runtime_qt/network/transport/urls.h"

#include <QBuffer>
#include <QPainter>
#include <QtConcurrentRun>

namespace VorlRuntimeQt {

namespace {

// As a PNG; if either is no picture, that one as it came.
QByteArray side_by_side(const QByteArray& west, const QByteArray& east, qint64 most_pixels) {
    const QImage left = decoded_picture(west, most_pixels);
    const QImage right = decoded_picture(east, most_pixels);
    if (left.isNull())
        return west;
    if (right.isNull())
        return east;
    QImage whole(left.width() + right.width(), std::max(left.height(), right.height()),
                 QImage::Format_ARGB32_Premultiplied);
    whole.fill(Qt::transparent);
    QPainter painter(&whole);
    painter.drawImage(0, 0, left);
    painter.drawImage(left.width(), 0, right);
    painter.end();
    QBuffer bytes;
    constexpr int uncompressed = 100;
    // The image opens the buffer itself. PNG loses nothing, so this value affects size and time,
    // not the pixels.
    whole.save(&bytes, "PNG", uncompressed);
    return bytes.data();
}

} // namespace

class Wms_dynamic_map_service_layer_impl final : public Dynamic_layer_impl {
public:
    // The public constructor fills this by position, so the order of the first three fields
    // counts. An empty reference leaves the choice to the map's other layers and the service.
    struct Settings {
        SpatialReference reference;
        bool check_supported_SRs;
        QStringList requested_layers;
        QString image_format = "image/png";
        bool transparent = true;
    };

    Wms_dynamic_map_service_layer_impl(const QString& url, UserCredentials* credentials,
                                       Settings settings)
        : Dynamic_layer_impl(url, credentials), settings_(std::move(settings)) {
        set_layer_type(LayerType::WmsDynamicMapService);
        set_default_spatial_reference(settings_.reference);
    }

    Settings& settings() { return settings_; }
    const Wms_capabilities& capabilities() const { return capabilities_; }
    // Null until a description has been accepted. The root is in front because fetch_layer_infos_
    // takes a slot for a layer before it goes into its sub-layers.
    WmsLayerInfo* root() const { return infos_.empty() ? nullptr : infos_.front().get(); }

    QStringList SR_names() const {
        return capabilities_.root_layer ? capabilities_.root_layer->SR_names : QStringList();
    }

    // Before the description this is what was requested. Afterwards groups and sub-layers are
    // listed each by their own flag, without those that have no name.
    QStringList visible_layers() const {
        if (infos_.empty())
            return settings_.requested_layers;
        QStringList names;
        for (const auto& info : infos_) {
            if (info->isVisible() && !info->name().isEmpty())
                names.append(info->name());
        }
        return names;
    }

    void set_requested_layers(const QStringList& names) {
        settings_.requested_layers = names;
        // Without infos the names wait for the description. With them the visibility of the whole
        // tree is set anew, which drops changes made to single layers.
        if (!root())
            return;
        show_requested_(*root(), false);
        refresh();
    }

    LayerLegendInfoCollection legend() override {
        QVariantList entries;
        for (const WmsLayerInfo* info :
             root() ? QList{root()} + root()->subLayers() : QList<WmsLayerInfo*>()) {
            QVariantList items;
            if (!info->legendURL().isEmpty())
                items.append(QVariantMap{{"url", info->legendURL()}, {"contentType", "image/png"}});
            entries.append(QVariantMap{{"layerId", info->layerId()},
                                       {"layerName", info->name()},
                                       {"layerType", "WMS Layer"},
                                       {"minScale", min_scale()},
                                       {"maxScale", max_scale()},
                                       {"legend", items}});
        }
        LayerLegendInfoCollection collection;
        collection.fromVariantMap({{"layers", entries}}, {});
        return collection;
    }

    void initialize_native_layer() override {
        initialize_min_max_scales(NAN, NAN);
        initialize_core_layer(default_spatial_reference().isPannable());
    }

private:
    Connect_message description_request() const override {
        Connect_message message = Dynamic_layer_impl::description_request();
        message.wants_json = false;
        // The server may answer in an older version, so later steps go by the version in the
        // document, not by this one.
        AddUrlQueryItem(message.url, "VERSION", Wms_extent::version_1_3_0);
        AddUrlQueryItem(message.url, "SERVICE", "WMS");
        AddUrlQueryItem(message.url, "REQUEST", "GetCapabilities");
        return message;
    }

    void on_receive_connect_response(const Connect_message& message) override {
        // Emptied first, so that after a failure no earlier description is left.
        capabilities_ = {};
        if (!check_for_service_error(message.response))
            return;
        constexpr int most_tags = 100'000; // each takes much longer to read than others
        // Opening and closing tags both count, so the limit lies near 50,000 layers; the word
        // counts elsewhere in the text as well.
        if (message.response.count("Layer") > most_tags)
            return fail_initialization("The layer's description is too large.");
        capabilities_ = Wms_capabilities::parse_xml(message.response);
        if (!capabilities_.root_layer) {
            fail_initialization(no_service_info);
            return;
        }
        const Wms_layer_info_internal& root = *capabilities_.root_layer;
        // The application's reference wins, then that of another layer on the map, then the
        // service's best. The search among the layers reads the capabilities, so they must be set
        // by now.
        SpatialReference reference =
            settings_.reference.isEmpty() ? reference_of_other_layers_() : settings_.reference;
        Envelope extent;
        if (reference.isEmpty()) {
            const Wms_extent best = capabilities_.full_extent_of(root, true);
            own_SR_name_ = best.SR_name;
            extent = best.in_map_order(capabilities_.version);
            reference = extent.spatialReference();
        } else {
            own_SR_name_ = settings_.reference.isEmpty()
                               ? offered_SR_name_(reference, root)
                               : Wms_extent::best_SR_name(reference, root.SR_names);
            extent = capabilities_.extent(root, own_SR_name_, reference);
        }
        if (!check_placement(reference, extent))
            return;
        set_default_spatial_reference(reference);
        set_full_extent(extent);
        set_initial_extent(extent);

        // This has to come before the infos are cleared. For another URL the old names mean
        // nothing, and the requested ones decide again.
        if (!infos_.empty() && url() == described_url_) // back on a map: what was hidden stays so
            shown_before_ = visible_layers();
        else
            shown_before_.reset();
        described_url_ = url();
        infos_.clear();
        fetch_layer_infos_(root);
        if (!shown_before_)
            show_requested_(*infos_.front(), false);
        complete_initialization();
    }

    WmsLayerInfo* fetch_layer_infos_(const Wms_layer_info_internal& record) {
        const std::size_t id = infos_.size();
        // The empty slot fixes the id before the recursion: a root with A and B, and A1 within A,
        // gives root 0, A 1, A1 2 and B 3. The info is built last because it needs pointers to its
        // sub-layers. The slot is reached by index, as the vector may move while it grows; the
        // infos themselves stay put on the heap.
        infos_.emplace_back();
        WmsLayerInfo::Details details{
            record.title,
            record.legend_URL,
            capabilities_.full_extent_of(record, false).in_map_order(capabilities_.version),
            {}};
        for (const Wms_layer_info_internal& sub_layer : record.sub_layers)
            details.subLayers.append(fetch_layer_infos_(sub_layer));
        const bool visible = !shown_before_ || shown_before_->contains(record.name);
        infos_[id] =
            std::make_unique<WmsLayerInfo>(record.name, int(id), visible, std::move(details), this);
        return infos_[id].get();
    }

    void show_requested_(WmsLayerInfo& info, bool is_in_requested) {
        const QStringList& requested = settings_.requested_layers;
        // A requested layer brings all within it, but not the groups around it. If A holds B, B
        // holds C and only "B" is requested, A is hidden while B and C are shown.
        const bool is_shown =
            is_in_requested || requested.isEmpty() || requested.contains(info.name());
        info.setVisible(is_shown);
        for (WmsLayerInfo* const sub_layer : info.subLayers())
            show_requested_(*sub_layer, is_shown);
    }

    static bool is_shown_whole_(const WmsLayerInfo* info) {
        // Without sub-layers the list is empty, and the layer's own flag decides.
        return info->isVisible() && std::ranges::all_of(info->subLayers(), is_shown_whole_);
    }

    // A group that is shown whole is asked for by its own name. The server knows the right order.
    static void add_names_(QStringList& names, const WmsLayerInfo& info) {
        const QList<WmsLayerInfo*> sub_layers = info.subLayers();
        // If G holds A and B and all are visible, "G" is asked for; with B hidden, "A" alone. A
        // hidden or nameless group is still searched, since its sub-layers have flags of their
        // own.
        if (!info.name().isEmpty() && is_shown_whole_(&info)) {
            names.append(info.name());
            return;
        }
        for (const WmsLayerInfo* const sub_layer : sub_layers)
            add_names_(names, *sub_layer);
    }

    QStringList names_to_ask_for_() const {
        QStringList names;
        // The requested order is kept, because a server draws the first name in LAYERS lowest.
        for (const QString& requested : settings_.requested_layers) {
            for (const auto& info : infos_) {
                if (info->name() == requested)
                    add_names_(names, *info);
            }
        }
        if (root() && settings_.requested_layers.isEmpty())
            add_names_(names, *root());
        return names;
    }

    // The code by which that layer of the server, or one within it, offers a system; or empty.
    static QString offered_SR_name_(const SpatialReference& wanted,
                                    const Wms_layer_info_internal& record) {
        if (wanted.latestId() <= 0)
            return {};
        // Web Mercator goes by several numbers, so a wanted 3857 also accepts a code that stands
        // for 102113. The code is returned as the server wrote it, since a request has to repeat
        // it.
        const QList<int> same = wanted.latestId() == 3857 ? QList{3785, 3857, 102100, 102113}
                                                          : QList{wanted.latestId()};
        for (const QString& code : record.SR_names) {
            if (same.contains(Wms_extent::to_WKID(code)))
                return code;
        }
        for (const Wms_layer_info_internal& sub_layer : record.sub_layers) {
            if (const QString code = offered_SR_name_(wanted, sub_layer); !code.isEmpty())
                return code;
        }
        return {};
    }

    // The server's code for the system that the map is drawn in; empty if it has none.
    QString request_SR_name_(const SpatialReference& shown) const {
        // The code for the layer's own system was settled with the description. The search for
        // another one needs the root layer, which why_no_picture checks first.
        return shown == default_spatial_reference()
                   ? own_SR_name_
                   : offered_SR_name_(shown, *capabilities_.root_layer);
    }

    // The lowest layer gives a map its spatial reference. A server draws in many, but a file above
    // it lies in one: that of the first such layer which the server offers, or an empty one.
    SpatialReference reference_of_other_layers_() const {
        if (!map() || !map()->spatialReference().isEmpty())
            return {};
        for (const Layer* other : map()->layers()) {
            const Layer_impl& impl = *other->getImpl();
            if (!impl.is_ready() || !impl.core_layer() ||
                dynamic_cast<const Dynamic_layer_impl*>(&impl))
                continue;
            const SpatialReference theirs(impl.core_layer()->spatial_reference());
            if (!offered_SR_name_(theirs, *capabilities_.root_layer).isEmpty())
                return theirs;
        }
        return {};
    }

    QString why_no_picture() const override {
        const SpatialReference shown = spatial_reference();
        // An empty answer means that nothing stands in the way; it is also given while there is no
        // description.
        if (!capabilities_.root_layer || !request_SR_name_(shown).isEmpty())
            return {};
        return "The service doesn't draw in the map's spatial reference" +
               (shown.latestId() > 0 ? QString(", %1.").arg(shown.latestId()) : ".");
    }

    // Servers draw one world, and take no projection of our making. So a view across its edge is
    // asked for in two parts, the eastern one once the other has come.
    void on_request_image(Tile_request_message& request, QSize size,
                          const Envelope& view) override {
        // A new view makes the kept half and the unsent request of the last one useless.
        rest_.reset();
        const Envelope world = view.spatialReference().pannableExtent();
        if (!map() || !map()->isWrapAroundEnabled() || world.isEmpty() || size.isEmpty())
            return ask_for_(request, size, view);

        const double pixel = view.width() / size.width();
        Envelope box = view;
        // Shifts the view by whole worlds until its left edge lies in the base world. With a world
        // from -180 to 180, a view from 530 to 570 moves to 170 to 210. The half pixel sends a
        // left edge that almost touches the world's end on to the next world, so the western part
        // below is at least one column wide.
        box.offset(-std::floor((box.xMin() + pixel / 2 - world.xMin()) / world.width()) *
                       world.width(),
                   0);
        // The columns up to the world's edge. At 400 columns the view from 170 to 210 has 0.1 per
        // pixel, so 100 columns go to the western part and 300 to the eastern.
        const int west = qRound((world.xMax() - box.xMin()) / pixel);
        if (west >= size.width())
            return ask_for_(request, size, box);

        // Worked out from whole columns, so both parts keep the view's scale. The eastern part,
        // 180 to 210 in the example, is asked for as -180 to -150.
        const double edge = box.xMin() + west * pixel;
        // Copied before the caller's request is filled in, so both carry the same draw extent, by
        // which the answers are recognized. The caller's becomes the western request; this one
        // waits.
        rest_.emplace().request = request;
        rest_->most_pixels =
            Vorl_runtimecore::Map_renderer::Service_image_layer::most_pixels_in_answer(
                size.width(), size.height());
        ask_for_(rest_->request, {size.width() - west, size.height()},
                 Envelope(edge - world.width(), box.yMin(), box.xMax() - world.width(), box.yMax(),
                          box.spatialReference()));
        ask_for_(request, {west, size.height()},
                 Envelope(box.xMin(), box.yMin(), edge, box.yMax(), box.spatialReference()));
    }

    void on_receive_tile_response(const Tile_request_message& message) override {
        // Answers for other views, failures and empty answers go to the base class, just as for an
        // undivided picture.
        const bool is_part = rest_ && message.draw_extent == rest_->request.draw_extent &&
                             message.status == Message_status::completed && !message.lost &&
                             !message.data.isEmpty();
        if (!is_part)
            return Dynamic_layer_impl::on_receive_tile_response(message);
        // The eastern request goes out only once the western picture has come, so an empty west
        // marks the first answer.
        if (rest_->west.isEmpty()) {
            rest_->west = message.data;
            emit signal_tile_request(rest_->request);
            return;
        }
        // Decoding and joining run on a worker thread, with copies, as the kept half is dropped
        // right after. The result is posted back to this object's thread, where the base class
        // handles it as one answer.
        futures().addFuture(
            QtConcurrent::run([this, west = rest_->west, most_pixels = rest_->most_pixels,
                               whole = message]() mutable {
                whole.data = side_by_side(west, whole.data, most_pixels);
                QMetaObject::invokeMethod(
                    this, [this, whole] { Dynamic_layer_impl::on_receive_tile_response(whole); },
                    Qt::QueuedConnection);
            }));
        rest_.reset();
    }

    void ask_for_(Tile_request_message& request, QSize size, const Envelope& box) const {
        request.layer_kind = Tiled_layer_type::Wms_image;
        request.request_extent = to_image_extent(box);

        const QString& version = capabilities_.version;
        const QString code = request_SR_name_(box.spatialReference());
        const QStringList layers = names_to_ask_for_();
        // STYLES has one comma fewer than there are layers, so three give ",,", the default style
        // for each; the maximum covers an empty list. Just the BBOX text gets swapped axes, while
        // the request's extent stays in map order.
        auto& query = request.parameters = {
            {"SERVICE", "WMS"},
            {"REQUEST", "GetMap"},
            {"LAYERS", layers.join(',')},
            {"STYLES", QString(std::max(layers.size() - 1, 0), ',')},
            {version == Wms_extent::version_1_3_0 ? "CRS" : "SRS", code},
            {"BBOX", bounding_box_text(Wms_extent::is_axis_swapping_needed(version, code)
                                           ? Wms_extent::swap_axis(box)
                                           : box)},
            {"WIDTH", QString::number(size.width())},
            {"HEIGHT", QString::number(size.height())},
            {"TRANSPARENT", settings_.transparent ? "TRUE" : "FALSE"},
            {"FORMAT", settings_.image_format.isEmpty() ? "image/png" : settings_.image_format},
        };
        if (!version.isEmpty())
            query["VERSION"] = version;
        add_dpi(query);
    }

    // What is still to be asked for of a view in two parts, and the picture that has come.
    struct Rest {
        Tile_request_message request;
        QByteArray west;
        qint64 most_pixels; // of either part
    };

    Settings settings_;
    std::optional<Rest> rest_;
    Wms_capabilities capabilities_;
    QString own_SR_name_;
    QString described_url_;
    // The names visible before the description was read again; unset when the requested names
    // decide.
    std::optional<QStringList> shown_before_;
    std::vector<std::unique_ptr<WmsLayerInfo>> infos_; // by id: each before its sub-layers
};

WmsDynamicMapServiceLayer::WmsDynamicMapServiceLayer(const QString& url,
                                                     const SpatialReference& reference,
                                                     bool checkSupportedSRs,
                                                     const QStringList& layers,
                                                     UserCredentials* credentials, QObject* parent)
    : DynamicLayer(new Wms_dynamic_map_service_layer_impl(url, credentials,
                                                          {reference, checkSupportedSRs, layers}),
                   parent) {}

Wms_dynamic_map_service_layer_impl& WmsDynamicMapServiceLayer::impl() const {
    // The cast holds because the constructor passes no other type.
    return static_cast<Wms_dynamic_map_service_layer_impl&>(*getImpl());
}

QString WmsDynamicMapServiceLayer::version() const {
    return impl().capabilities().version;
}
QStringList WmsDynamicMapServiceLayer::supportedImageFormats() const {
    return impl().capabilities().supported_image_formats;
}
bool WmsDynamicMapServiceLayer::isCheckSupportedSRs() const {
    return impl().settings().check_supported_SRs;
}
QString WmsDynamicMapServiceLayer::imageFormat() const {
    return impl().settings().image_format;
}
// This and setTransparent count from the next request on, as neither refreshes the layer.
void WmsDynamicMapServiceLayer::setImageFormat(const QString& format) {
    impl().settings().image_format = format;
}
bool WmsDynamicMapServiceLayer::isTransparent() const {
    return impl().settings().transparent;
}
void WmsDynamicMapServiceLayer::setTransparent(bool transparent) {
    impl().settings().transparent = transparent;
}
QStringList WmsDynamicMapServiceLayer::visibleLayers() const {
    return impl().visible_layers();
}

QStringList WmsDynamicMapServiceLayer::layerNames() const {
    return impl().settings().requested_layers;
}
void WmsDynamicMapServiceLayer::setLayerNames(const QStringList& names) {
    impl().set_requested_layers(names);
}

QList<SpatialReference> WmsDynamicMapServiceLayer::supportedSpatialReferences() const {
    const QStringList codes = impl().SR_names();
    // With a single code there is no choice to offer, so the list stays empty.
    if (!isCheckSupportedSRs() || codes.size() < 2)
        return {};
    QList<SpatialReference> references;
    for (const QString& code : codes)
        references.append(SpatialReference(Wms_extent::to_WKID(code)));
    return references;
}

QList<WmsLayerInfo*> WmsDynamicMapServiceLayer::layers() const {
    return impl().root() ? QList{impl().root()} : QList<WmsLayerInfo*>();
}

WmsLayerInfo* WmsDynamicMapServiceLayer::layer(const QString& name) const {
    WmsLayerInfo* root = impl().root();
    // Without a description there is no root, and the result is null.
    return !root || root->name() == name ? root : root->subLayer(name);
}

} // namespace VorlRuntimeQt

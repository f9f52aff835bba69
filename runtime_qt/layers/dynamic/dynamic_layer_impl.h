#pragma once

#include "core/map_renderer/tiles/service_image_layer.h"
#include "runtime_qt/map/layers/layer_impl.h"

#include <QSize>

#include <mutex>

namespace VorlRuntimeQt {

// Carries the core layer's wish for a picture from its task thread to the layer's thread.
class Callback_image_request : public QObject,
                               public Core_map::Service_image_layer::Image_request_callback {
    Q_OBJECT

public:
    void request_image(int width, int height, double xmin, double ymin, double xmax, double ymax,
                       const Vorl_runtimecore::Values::Time_extent&) override {
        emit process_request_image(width, height, xmin, ymin, xmax, ymax);
    }

signals:
    void process_request_image(int width, int height, double minx, double miny, double maxx,
                               double maxy);
};

// Sends one request for each picture that the core layer wants, and shows the answer unless a newer
// request has overtaken it. A kind of layer reads its service's description and words the requests.
class Dynamic_layer_impl : public Layer_impl {
    Q_OBJECT

public:
    struct Adjustments {
        float brightness = 0;
        float contrast = 0;
        float gamma = 0;
    };

    // An extent as a service is asked for it.
    struct Service_extent {
        Envelope envelope;

        // The JSON of its spatial reference, when that is one centred on the view; else empty.
        QString modified_WKT;
    };

    Dynamic_layer_impl(const QString& url, UserCredentials* credentials);

    virtual void refresh();
    const Adjustments& adjustments() const { return adjustments_; }
    void adjust(float Adjustments::*which, float value);

    double resolution() const override { return is_ready() ? Layer_impl::resolution() : 0; }
    SpatialReference default_spatial_reference() const override;
    void initialize_native_layer() override;
    bool tells_progress() const override { return true; }

    // For a view in WGS 84 or Web Mercator, `width` pixels wide, that may lie in any repetition of
    // the world. Across the antimeridian it gets a projection of its own, centred on it.
    static Service_extent normalized_envelope(Envelope view, int width);

protected:
    // Fills in the kind, the path and the parameters, and the extent that is asked for. The answer
    // is drawn over `view`, unless the request's `draw_extent` is changed.
    virtual void on_request_image(Tile_request_message& request, QSize size,
                                  const Envelope& view) = 0;

    // Why the service can have no picture for this map, and is not asked; mostly empty.
    virtual QString why_no_picture() const { return {}; }

    virtual Connect_message description_request() const;

    void internal_init() override;
    void create_native_layer() override;
    void on_receive_tile_response(const Tile_request_message& message) override;
    void ask_again() override;

    // Fail the initialisation, and return false, for a service's error, and without a spatial
    // reference or a full extent.
    bool check_for_service_error(const QByteArray& reply);
    bool check_placement(const SpatialReference& reference, const Envelope& full_extent);

    // With the full extent and the default spatial reference.
    void initialize_core_layer(bool supports_wrap_around);

    // Whether the map repeats the world in a way that `normalized_envelope` knows.
    bool wraps_around() const;

    // What the requests to map services and image services have in common.
    void ask_for_view(Tile_request_message& request, const QString& path, QSize size,
                      const Envelope& view) const;

    // "bbox" and "dpi" of requests.
    static QString bounding_box_text(const Envelope& envelope);
    void add_dpi(QHash<QString, QString>& parameters) const;

    static Image_extent to_image_extent(const Envelope& envelope) {
        return {envelope.xMin(), envelope.yMin(), envelope.xMax(), envelope.yMax()};
    }

private:
    // Shared with the jobs that decode pictures, so that an older one cannot land last.
    struct Picture_order {
        // Warns of the first failure after a picture.
        void tell_of_failure(const Tile_request_message& answer);

        std::atomic<unsigned> newest = 0;
        std::atomic<bool> is_failing = false;
        std::mutex showing;
    };

    void request_image_(int width, int height, double minx, double miny, double maxx, double maxy);
    void apply_adjustments_();
    void on_user_left() override { is_of_former_user_ = true; }

    Adjustments adjustments_;
    Image_extent last_requested_;
    bool is_of_former_user_ = false; // the picture, until the next refresh
    const std::shared_ptr<Picture_order> order_ = std::make_shared<Picture_order>();
};

} // namespace VorlRuntimeQt

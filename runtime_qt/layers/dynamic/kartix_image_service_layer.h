#pragma once

#include "runtime_qt/layers/dynamic/dynamic_layer.h"
#include "runtime_qt/layers/dynamic/image_service_parameters.h"
#include "runtime_qt/services/map_service/image_service_info.h"

namespace VorlRuntimeQt {

class Kartix_image_service_layer_impl;
class TimeExtent;
class TimeInfo;

// Shows an image service. What it tells about the service is known once it is Initialized.
class KartixImageServiceLayer : public DynamicLayer {
    Q_OBJECT

public:
    explicit KartixImageServiceLayer(QObject* parent = nullptr)
        : KartixImageServiceLayer(QString(), parent) {}
    explicit KartixImageServiceLayer(const QString& url, QObject* parent = nullptr)
        : KartixImageServiceLayer(url, nullptr, nullptr, parent) {}

    // The credentials and the parameters stay the caller's and may be null.
    KartixImageServiceLayer(const QString& url, UserCredentials* credentials,
                            ImageServiceParameters* parameters, QObject* parent = nullptr);

    const ImageServiceInfo& serviceInfo() const;
    int bandCount() const { return serviceInfo().bandCount(); }
    QList<double> minValues() const { return serviceInfo().minValues(); }
    QList<double> maxValues() const { return serviceInfo().maxValues(); }
    QList<double> meanValues() const { return serviceInfo().meanValues(); }
    QList<double> stdvValues() const { return serviceInfo().stdvValues(); }
    double pixelSizeX() const { return serviceInfo().pixelSizeX(); }
    double pixelSizeY() const { return serviceInfo().pixelSizeY(); }
    PixelType pixelType() const { return serviceInfo().pixelType(); }

    // Never null.
    ImageServiceParameters* options() const;
    ImageFormat imageFormat() const { return options()->format(); }
    void setImageFormat(ImageFormat format) { options()->setFormat(format); }
    RSP interpolation() const { return options()->interpolation(); }
    void setInterpolation(RSP method) { options()->setInterpolation(method); }
    MosaicRule* mosaicRule() const { return options()->mosaicRule(); }
    void setMosaicRule(MosaicRule* rule) { options()->setMosaicRule(rule); }
    RasterFunction* renderingRule() const { return options()->renderingRule(); }
    void setRenderingRule(RasterFunction* rule) { options()->setRenderingRule(rule); }

    // The setters throw Exception for bands that the service is known to lack, and for a quality
    // outside 0 to 100.
    QList<int> bandIds() const { return options()->bandIds(); }
    void setBandIds(const QList<int>& ids);
    int compressionQuality() const { return options()->compressionQuality(); }
    void setCompressionQuality(int quality);

    // The layer's own; null unless the service knows of time.
    TimeInfo* timeInfo() const;
    bool isTimeAware() const { return timeInfo() != nullptr; }

    // The extent stays the caller's. Setting it asks for a new picture.
    TimeExtent* currentTimeExtent() const;
    void setCurrentTimeExtent(TimeExtent* extent);

private:
    Kartix_image_service_layer_impl& impl() const;
};

} // namespace VorlRuntimeQt

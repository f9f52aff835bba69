#pragma once

#include "runtime_qt/geometry/envelope.h"
#include "runtime_qt/services/map_service/pixel_type.h"
#include "runtime_qt/services/schema/field.h"

#include <vector>

namespace VorlRuntimeQt {

// The description of an image service. Numbers that nothing was read for are NaN.
class ImageServiceInfo {
public:
    bool isEmpty() const;
    void clear() { *this = {}; }

    // The extents, the pixel sizes, the pixel type and the scales stay where the JSON has none.
    void fromJson(const QString& json, const QString& url);
    void fromVariantMap(const QVariantMap& json, const QString& url);

    QString url() const { return url_; }
    double currentVersion() const { return currentVersion_; }
    QString serviceDescription() const { return serviceDescription_; }
    QString name() const { return name_; }
    QString description() const { return description_; }
    QString copyrightText() const { return copyrightText_; }
    QString serviceDataType() const { return serviceDataType_; }

    Envelope extent() const { return extent_; }
    Envelope initialExtent() const { return initialExtent_; }
    void setInitialExtent(const Envelope& extent) { initialExtent_ = extent; }
    Envelope fullExtent() const { return fullExtent_; }
    void setFullExtent(const Envelope& extent) { fullExtent_ = extent; }
    double minScale() const { return minScale_; }
    double maxScale() const { return maxScale_; }

    // In map units.
    double pixelSizeX() const { return pixelSizeX_; }
    double pixelSizeY() const { return pixelSizeY_; }
    double minPixelSize() const { return minPixelSize_; }
    double maxPixelSize() const { return maxPixelSize_; }

    int bandCount() const { return bandCount_; }
    PixelType pixelType() const { return pixelType_; }

    // One value for each band.
    QList<double> minValues() const { return minValues_; }
    QList<double> maxValues() const { return maxValues_; }
    QList<double> meanValues() const { return meanValues_; }
    QList<double> stdvValues() const { return stdvValues_; }

    QString objectIdField() const { return objectIdField_; }
    QList<Field> fields() const;

private:
    QString url_;
    double currentVersion_ = qQNaN();
    QString serviceDescription_;
    QString name_;
    QString description_;
    QString copyrightText_;
    QString serviceDataType_;
    Envelope extent_;
    Envelope initialExtent_;
    Envelope fullExtent_;
    double minScale_ = qQNaN();
    double maxScale_ = qQNaN();
    double pixelSizeX_ = qQNaN();
    double pixelSizeY_ = qQNaN();
    double minPixelSize_ = qQNaN();
    double maxPixelSize_ = qQNaN();
    int bandCount_ = -1;
    PixelType pixelType_ = PixelTypeUnknown;
    QList<double> minValues_;
    QList<double> maxValues_;
    QList<double> meanValues_;
    QList<double> stdvValues_;
    QString objectIdField_;
    std::vector<Field> fields_; // copies of a QList would share the domains
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::ImageServiceInfo)

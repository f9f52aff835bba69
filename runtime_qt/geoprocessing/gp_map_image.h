#pragma once

#include "runtime_qt/core/object.h"
#include "runtime_qt/geometry/envelope.h"

#include <QPointer>
#include <QUrl>
#include <QVariantMap>

namespace VorlRuntimeQt {

// A map image describes a picture in which a service has drawn a result.
class GPMapImage : public Object {
    Q_OBJECT

public:
    explicit GPMapImage(QObject* parent = nullptr) : Object(parent) {}

    GPMapImage* clone(QObject* parent = nullptr) const;

    QUrl href() const { return href_; }
    void setHref(const QUrl& href) { href_ = href; }

    // In pixels.
    int width() const { return width_; }
    void setWidth(int width) { width_ = width; }
    int height() const { return height_; }
    void setHeight(int height) { height_ = height; }

    Envelope extent() const { return extent_; }
    void setExtent(const Envelope& extent) { extent_ = extent; }

    double scale() const { return scale_; }
    void setScale(double scale) { scale_ = scale; }

    // The spatial reference of the extent that was read, whatever has been set since.
    SpatialReference spatialReference() const { return reference_; }

    // Replaces everything.
    void fromJson(const QString& json);
    void fromVariantMap(const QVariantMap& json);

private:
    QUrl href_;
    int width_ = 0;
    int height_ = 0;
    Envelope extent_;
    double scale_ = 0;
    SpatialReference reference_;
};

// This is a parameter's link to its map image. Copies share the image: one that was read lives as
// long as any of them, one that was given stays the caller's.
class Map_image_link {
public:
    GPMapImage* get() const { return current_; }
    void set(GPMapImage* image) { current_ = image; }
    // Makes a new one from the member "mapImage", if there is one.
    void read(const QVariantMap& json);

private:
    QPointer<GPMapImage> current_;
    QList<std::shared_ptr<GPMapImage>> owned_;
};

} // namespace VorlRuntimeQt

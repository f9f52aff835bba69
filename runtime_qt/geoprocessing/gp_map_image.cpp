/*
 * Fills a map image's fields from JSON, copies them, and lets a parameter's link create and hold
 * the image found in its value.
 */
#include "runtime_qt/geoprocessing/gp_map_image.h"

#include "runtime_qt/services/base/service_json.h"

namespace VorlRuntimeQt {

GPMapImage* GPMapImage::clone(QObject* parent) const {
    auto* copy = new GPMapImage(parent);
    copy->href_ = href_;
    copy->width_ = width_;
    copy->height_ = height_;
    copy->extent_ = extent_;
    copy->scale_ = scale_;
    // Copied on its own, because setExtent leaves it alone and it may differ from the extent's.
    copy->reference_ = reference_;
    return copy;
}

void GPMapImage::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

void GPMapImage::fromVariantMap(const QVariantMap& json) {
    href_ = QUrl(json.value("href").toString());
    width_ = json.value("width").toInt();
    height_ = json.value("height").toInt();
    scale_ = json.value("scale").toDouble();
    extent_ = Service_json::read_envelope(json.value("extent").toMap());
    reference_ = extent_.spatialReference();
}

void Map_image_link::read(const QVariantMap& json) {
    const QVariantMap members = json.value("mapImage").toMap();
    if (members.isEmpty())
        return;
    const auto image = std::make_shared<GPMapImage>();
    image->fromVariantMap(members);
    image->moveToThread(nullptr); // it is nobody's child, and its owners change threads
    // Images read earlier stay in the list, so a pointer that get() returned before survives a
    // second read while the link or a copy of it remains.
    owned_.append(image);
    current_ = image.get();
}

} // namespace VorlRuntimeQt

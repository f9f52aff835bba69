/*
 * Holds pictures that QML edits in place or copies into new objects, and lets other threads find
 * them by number. An object enters a pointer to its own QImage in one registry at construction and
 * removes it at destruction, when a picture whose address was read may move to a cache. Most edits
 * compute a new QImage and pass it to setImage, which swaps it in under the registry's lock and
 * then signals. The object's own thread reads its picture without the lock, so writes belong on
 * that thread.
 */
#include "framework/image/image_object.h"

#include "framework/base/debug.h"
#include "framework/base/velmora_object.h"
#include "framework/image/image_provider.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/picture_utility.h"
#include "utility_qt/string_utility.h"

#include <QBuffer>
#include <QCache>
#include <QImageReader>
#include <QImageWriter>

#include <mutex>

namespace {

// An Image whose source is `photo.scaledToWidth(400).url` holds nothing but the address, and asks
// for the picture again when its `sourceSize` changes. So the latest of such pictures are kept.
constexpr int keptKilobytes = 64 * 1024;

// The mutex guards the other members. The map's pointers lead into living objects, so one may be
// followed only while the mutex is held.
struct ImageRegistry {
    std::mutex mutex;
    std::unordered_map<quint64, const QImage*> images;
    // Costs are in kilobytes, as the destructor counts them: a 400 x 300 picture with 4 bytes a
    // pixel has 480000 bytes and costs 468 + 1, so 139 of them fit.
    QCache<quint64, QImage> collected{keptKilobytes};
    quint64 lastNumber = 0;
};

ImageRegistry& imageRegistry() {
    static auto* registry = new ImageRegistry; // objects may outlive the statics
    return *registry;
}

ImageObject* jsImageObject(const QImage& image) {
    return VelmoraObject::setJavaScriptOwnership(new ImageObject(image));
}

QStringList formatNames(const QByteArrayList& formats) {
    return QStringList(formats.begin(), formats.end());
}

// A script can pass any number for an enumeration. 5 comes back as Format_ARGB32, whereas 0, -1
// and numbers from NImageFormats on become Format_Invalid, from which Qt makes a null image.
QImage::Format checkedFormat(int format) {
    return format > 0 && format < QImage::NImageFormats ? QImage::Format(format)
                                                        : QImage::Format_Invalid;
}

QImage blankImage(int width, int height, int format) {
    QImage image(width, height, checkedFormat(format));
    if (!image.isNull())
        std::fill_n(image.bits(), image.sizeInBytes(), 0);
    return image;
}

QImage convertedImage(const QImage& image, int format, int flags) {
    return image.convertToFormat(checkedFormat(format), Qt::ImageConversionFlags(flags));
}

QImage rotatedImage(const QImage& image, double angle, int x, int y, int mode) {
    QTransform turn;
    // A negative coordinate stands for the middle of its own axis: 50 for a width of 100. Qt
    // shifts the result to hold the whole turned picture, so 100 x 50 turned by 90 degrees becomes
    // 50 x 100 for any centre.
    turn.translate(x < 0 ? image.width() / 2 : x, y < 0 ? image.height() / 2 : y).rotate(angle);
    // Qt's turning of pictures with a palette fails where the palette is empty.
    const bool lacksPalette =
        image.depth() <= 8 && image.colorCount() == 0 && image.format() <= QImage::Format_Indexed8;
    return (lacksPalette ? image.convertToFormat(QImage::Format_ARGB32) : image)
        .transformed(turn, Qt::TransformationMode(mode));
}

// Qt adds the rectangle's numbers up as int.
QImage copiedImage(const QImage& image, const QRectF& area) {
    // Two numbers below 2^29 add up to less than 2^30, which an int holds. Infinity and NaN fail
    // the comparison too, and the caller gets a null image.
    constexpr double farthest = 1 << 29;
    const auto fits = [](double number) { return std::abs(number) < farthest; };
    return fits(area.x()) && fits(area.y()) && fits(area.width()) && fits(area.height())
               ? image.copy(area.toRect())
               : QImage();
}

QImage providedImage(QQmlImageProviderBase* provider, const QString& id) {
    QSize size;
    if (provider->imageType() == QQmlImageProviderBase::Image)
        return static_cast<QQuickImageProvider*>(provider)->requestImage(id, &size, {});
    if (provider->imageType() == QQmlImageProviderBase::Pixmap)
        return static_cast<QQuickImageProvider*>(provider)->requestPixmap(id, &size, {}).toImage();
    return {};
}

} // namespace

ImageObject::ImageObject(QObject* parent) : ImageObject(QImage(), parent) {}

ImageObject::ImageObject(const QImage& image, QObject* parent) : QObject(parent), m_image(image) {
    connect(this, &ImageObject::imageChanged, this, &ImageObject::imageContentChanged);
    const std::scoped_lock lock(imageRegistry().mutex);
    // Counting starts at 1, so 0, which toULongLong gives for an unreadable number, finds no
    // object.
    m_number = ++imageRegistry().lastNumber;
    imageRegistry().images[m_number] = &m_image;
}

// Runs before m_image is destroyed, so the registry drops the pointer while it is still good. One
// lock covers both steps, so another thread finds either the object or the kept picture, with no
// gap between.
ImageObject::~ImageObject() {
    const std::scoped_lock lock(imageRegistry().mutex);
    imageRegistry().images.erase(m_number);
    if (m_isAddressKnown && !empty() &&
        QQmlEngine::objectOwnership(this) == QQmlEngine::JavaScriptOwnership)
        imageRegistry().collected.insert(m_number, new QImage(m_image),
                                         int(m_image.sizeInBytes() / 1024) + 1);
}

// The copy is made before the lock is released. It shares the pixels, but a later write to m_image
// detaches first, so the caller's picture does not change.
QImage ImageObject::registeredImage(quint64 number) {
    const std::scoped_lock lock(imageRegistry().mutex);
    const auto found = imageRegistry().images.find(number);
    if (found != imageRegistry().images.end())
        return *found->second;
    const QImage* const collected = imageRegistry().collected.object(number);
    return collected ? *collected : QImage();
}

QStringList ImageObject::availableReadFormats() const {
    return formatNames(QImageReader::supportedImageFormats());
}

QStringList ImageObject::availableWriteFormats() const {
    return formatNames(QImageWriter::supportedImageFormats());
}

QVariantMap ImageObject::textValues() const {
    QVariantMap values;
    for (const QString& key : textKeys())
        values[key] = m_image.text(key);
    return values;
}

// QImage's comparison goes by the pixels and not the texts: an equal picture changes nothing,
// sends no signal, and leaves the url as it is.
void ImageObject::setImage(const QImage& image) {
    if (image != m_image)
        replaceImage(image);
}

void ImageObject::replaceImage(const QImage& image) {
    {
        const std::scoped_lock lock(imageRegistry().mutex);
        m_image = image;
    }
    // The lock is released by now. A slot that runs at once may create an ImageObject or ask for a
    // registered image, which would deadlock on this mutex, as it is not recursive.
    emit imageChanged();
    emit textChanged();
}

// Its palette has no room for every colour.
void ImageObject::leavePalette() {
    if (m_image.format() >= QImage::Format_Mono && m_image.format() <= QImage::Format_Indexed8)
        replaceImage(m_image.convertToFormat(QImage::Format_ARGB32));
}

QUrl ImageObject::url() const {
    // From here on an Image may hold the address, which gives the destructor a reason to keep the
    // picture.
    m_isAddressKnown = true;
    return ImageProvider::url(*this);
}

void ImageObject::clear(int width, int height, ImageFormat format) {
    setImage(blankImage(width, height, format));
}

ImageObject* ImageObject::create(int width, int height, ImageFormat format) const {
    return jsImageObject(blankImage(width, height, format));
}

bool ImageObject::load(const QString& path, const QString& format) {
    const QImage image =
        PictureUtility::readFile(FileUtility::resolvedPath(path), format.toLatin1());
    // Unlike loadImageProvider, this stores the result even if it is null, so a failed load
    // empties the object. It also signals when the pixels are the same.
    replaceImage(image);
    return !image.isNull();
}

bool ImageObject::load(const QUrl& url, const QString& format) {
    return url.scheme() == "image" ? loadImageProvider(url)
                                   : load(FileUtility::resolvedPath(url), format);
}

bool ImageObject::loadImageProvider(const QUrl& url) {
    qDebug() << Q_FUNC_INFO << url;
    const QQmlEngine* engine = qmlEngine(this);
    if (!engine) {
        qCDebug(FRAMEWORK_IMAGE) << Q_FUNC_INFO << "No QML engine";
        return false;
    }
    QQmlImageProviderBase* provider = engine->imageProvider(url.host());
    if (!provider) {
        qCDebug(FRAMEWORK_IMAGE) << Q_FUNC_INFO << "No image provider:" << url.host();
        return false;
    }
    const QString id = url.path().mid(1);
    // No lock may be held here, since ImageObject's own provider takes the registry's lock on this
    // same thread.
    const QImage image = providedImage(provider, id);
    if (image.isNull()) {
        qCDebug(FRAMEWORK_IMAGE) << Q_FUNC_INFO << "No image retrieved:" << id;
        return false;
    }
    setImage(image);
    return true;
}

bool ImageObject::save(const QString& path, const QString& format, int quality) const {
    const QString resolved = FileUtility::resolvedPath(path);
    QBuffer encoded;
    // Encoding goes to memory first, so if it fails, the file at that path is not touched.
    return m_image.save(&encoded,
                        (format.isEmpty() ? QFileInfo(resolved).suffix() : format).toLatin1(),
                        quality) &&
           FileUtility::writeFile(resolved, encoded.data());
}

bool ImageObject::save(const QUrl& url, const QString& format, int quality) const {
    return save(FileUtility::resolvedPath(url), format, quality);
}

void ImageObject::fill(const QColor& color) {
    // Has to come before the lock, which replaceImage takes itself.
    leavePalette();
    const std::scoped_lock lock(imageRegistry().mutex);
    // A QColor made from a QRgb is opaque: #80ff0000 fills with plain red.
    m_image.fill(QColor(color.rgb()));
}

QColor ImageObject::pixel(int x, int y) const {
    return m_image.pixel(x, y);
}

void ImageObject::setPixel(int x, int y, const QColor& color) {
    // In a format with a palette, Qt would take the colour's number as an index into it.
    leavePalette();
    const std::scoped_lock lock(imageRegistry().mutex);
    m_image.setPixel(x, y, color.rgb());
}

void ImageObject::sync() {
    // Each write has already changed the image's cacheKey, so a binding that now reads the url
    // gets a new address, and the Image asks again.
    emit imageContentChanged();
}

void ImageObject::invertPixels(InvertMode invertMode) {
    {
        const std::scoped_lock lock(imageRegistry().mutex);
        m_image.invertPixels(QImage::InvertMode(invertMode));
    }
    emit imageContentChanged();
}

void ImageObject::scale(int width, int height, AspectRatioMode aspect, TransformationMode mode) {
    // 800 x 600 scaled to 400 x 400 with AspectRatioKeep becomes 400 x 300. The casts rely on the
    // enumerations having Qt's numbers.
    setImage(
        m_image.scaled(width, height, Qt::AspectRatioMode(aspect), Qt::TransformationMode(mode)));
}

ImageObject* ImageObject::scaled(int width, int height, AspectRatioMode aspect,
                                 TransformationMode mode) const {
    return jsImageObject(
        m_image.scaled(width, height, Qt::AspectRatioMode(aspect), Qt::TransformationMode(mode)));
}

void ImageObject::scaleToWidth(int width, TransformationMode mode) {
    setImage(m_image.scaledToWidth(width, Qt::TransformationMode(mode)));
}

ImageObject* ImageObject::scaledToWidth(int width, TransformationMode mode) const {
    return jsImageObject(m_image.scaledToWidth(width, Qt::TransformationMode(mode)));
}

void ImageObject::scaleToHeight(int height, TransformationMode mode) {
    setImage(m_image.scaledToHeight(height, Qt::TransformationMode(mode)));
}

ImageObject* ImageObject::scaledToHeight(int height, TransformationMode mode) const {
    return jsImageObject(m_image.scaledToHeight(height, Qt::TransformationMode(mode)));
}

void ImageObject::convertToFormat(ImageFormat format, int flags) {
    setImage(convertedImage(m_image, format, flags));
}

ImageObject* ImageObject::convertedToFormat(ImageFormat format, int flags) const {
    return jsImageObject(convertedImage(m_image, format, flags));
}

void ImageObject::mirror(bool horizontal, bool vertical) {
    // With both false Qt returns the same picture, and setImage sends no signal.
    setImage(m_image.mirrored(horizontal, vertical));
}

ImageObject* ImageObject::mirrored(bool horizontal, bool vertical) const {
    return jsImageObject(m_image.mirrored(horizontal, vertical));
}

void ImageObject::clip(int x, int y, int width, int height) {
    setImage(copiedImage(m_image, QRectF(x, y, width, height)));
}

void ImageObject::clip(const QRectF& rect) {
    setImage(copiedImage(m_image, rect));
}

ImageObject* ImageObject::copy(int x, int y, int width, int height) const {
    return jsImageObject(copiedImage(m_image, QRectF(x, y, width, height)));
}

ImageObject* ImageObject::copy(const QRectF& rect) const {
    return jsImageObject(copiedImage(m_image, rect));
}

void ImageObject::rotate(double angle, int x, int y, TransformationMode mode) {
    setImage(rotatedImage(m_image, angle, x, y, mode));
}

ImageObject* ImageObject::rotated(double angle, int x, int y, TransformationMode mode) const {
    return jsImageObject(rotatedImage(m_image, angle, x, y, mode));
}

QString ImageObject::text(const QString& key) const {
    return m_image.text(key);
}

void ImageObject::setText(const QString& key, const QJSValue& text) {
    const std::optional<QString> given = StringUtility::givenText(text);
    if (!given)
        return;
    {
        const std::scoped_lock lock(imageRegistry().mutex);
        m_image.setText(key, *given);
    }
    // The pixels are the same as before, so imageContentChanged is not sent and Images do not load
    // again.
    emit textChanged();
}

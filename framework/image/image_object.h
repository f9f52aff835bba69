#pragma once

#include <QImage>
#include <QJSValue>
#include <QObject>
#include <QUrl>
#include <QVariantMap>

// An image in memory that QML loads, edits, saves, and shows through its `url`. `width`, `height`
// and `size` are in pixels.
//
// Some methods come in pairs. The first changes this image; the second leaves it, and returns a new
// object: `clear` and `create`, `scale` and `scaled`, `scaleToWidth` and `scaledToWidth`,
// `scaleToHeight` and `scaledToHeight`, `convertToFormat` and `convertedToFormat`, `mirror` and
// `mirrored`, `clip` and `copy`, `rotate` and `rotated`.
class ImageObject : public QObject {
    Q_OBJECT
    // What `load` can read, such as "png".
    Q_PROPERTY(QVariant availableReadFormats READ availableReadFormats CONSTANT)
    // What `save` can write, such as "png".
    Q_PROPERTY(QVariant availableWriteFormats READ availableWriteFormats CONSTANT)
    // Whether there is no image, as at first.
    Q_PROPERTY(bool empty READ empty NOTIFY imageChanged)
    Q_PROPERTY(int width READ width NOTIFY imageChanged)
    Q_PROPERTY(int height READ height NOTIFY imageChanged)
    // The bits that each pixel takes in memory.
    Q_PROPERTY(int depth READ depth NOTIFY imageChanged)
    // The bits of a pixel that say its colour and opacity.
    Q_PROPERTY(int bitPlaneCount READ bitPlaneCount NOTIFY imageChanged)
    // The bytes that all pixels take in memory.
    Q_PROPERTY(int byteCount READ byteCount NOTIFY imageChanged)
    Q_PROPERTY(QSize size READ size NOTIFY imageChanged)
    // Whether the format has room for opacity.
    Q_PROPERTY(bool hasAlphaChannel READ hasAlphaChannel NOTIFY imageChanged)
    // How the pixels lie in memory.
    Q_PROPERTY(ImageFormat format READ format NOTIFY imageChanged)
    // The keys of the texts that are stored with the image.
    Q_PROPERTY(QVariant textKeys READ textKeys NOTIFY textChanged)
    // The texts that are stored with the image, by their keys.
    Q_PROPERTY(QVariantMap textValues READ textValues NOTIFY textChanged)
    // The pixels, to assign to the `image` of another ImageObject.
    Q_PROPERTY(QImage image READ image WRITE setImage NOTIFY imageContentChanged)
    // For the source of an Image. It changes whenever the pixels do.
    Q_PROPERTY(QUrl url READ url NOTIFY imageContentChanged)

public:
    // The enumerations have QImage's numbers.

    enum AspectRatioMode { AspectRatioIgnore, AspectRatioKeep, AspectRatioKeepByExpanding };
    Q_ENUM(AspectRatioMode)
    enum TransformationMode { TransformationModeFast, TransformationModeSmooth };
    Q_ENUM(TransformationMode)
    enum InvertMode { InvertRgb, InvertRgba };
    Q_ENUM(InvertMode)
    enum ImageFormat : int {
        ImageFormatInvalid,
        ImageFormatMono,
        ImageFormatMonoLSB,
        ImageFormatIndexed8,
        ImageFormatRGB32,
        ImageFormatARGB32,
        ImageFormatARGB32_Premultiplied,
        ImageFormatRGB16,
        ImageFormatARGB8565_Premultiplied,
        ImageFormatRGB666,
        ImageFormatARGB6666_Premultiplied,
        ImageFormatRGB555,
        ImageFormatARGB8555_Premultiplied,
        ImageFormatRGB888,
        ImageFormatRGB444,
        ImageFormatARGB4444_Premultiplied,
        ImageFormatRGBX8888,
        ImageFormatRGBA8888,
        ImageFormatRGBA8888_Premultiplied,
        ImageFormatBGR30,
        ImageFormatA2BGR30_Premultiplied,
        ImageFormatRGB30,
        ImageFormatA2RGB30_Premultiplied,
        ImageFormatAlpha8,
        ImageFormatGrayscale8
    };
    Q_ENUM(ImageFormat)

    explicit ImageObject(QObject* parent = nullptr);
    explicit ImageObject(const QImage& image, QObject* parent = nullptr);
    ~ImageObject() override;

    // Never 0, and never used again.
    quint64 registrationNumber() const { return m_number; }
    // Null once that object is gone. Only if the scripts' collector has taken it, its picture stays
    // for a while. For any thread.
    static QImage registeredImage(quint64 number);

    QStringList availableReadFormats() const;
    QStringList availableWriteFormats() const;
    bool empty() const { return m_image.isNull(); }
    int width() const { return m_image.width(); }
    int height() const { return m_image.height(); }
    int depth() const { return m_image.depth(); }
    int bitPlaneCount() const { return m_image.bitPlaneCount(); }
    int byteCount() const { return int(std::min<qsizetype>(m_image.sizeInBytes(), INT_MAX)); }
    QSize size() const { return m_image.size(); }
    bool hasAlphaChannel() const { return m_image.hasAlphaChannel(); }
    ImageFormat format() const { return ImageFormat(m_image.format()); }
    QStringList textKeys() const { return m_image.textKeys(); }
    QVariantMap textValues() const;
    QImage image() const { return m_image; }
    void setImage(const QImage& image);
    QUrl url() const;

    // Makes a new image, all of whose bits are zero. Without a size, none.
    Q_INVOKABLE void clear(int width = 0, int height = 0, ImageFormat format = ImageFormatARGB32);
    Q_INVOKABLE ImageObject* create(int width, int height,
                                    ImageFormat format = ImageFormatARGB32) const;

    // Without `format`, it goes by the content. A URL may also name an image provider
    // ("image://…"). False where there is no picture, where it claims far more pixels than its
    // bytes make likely, and for an SVG that names other files or would take long to draw. A photo
    // stays as it lay in the camera: EXIF data is not heeded.
    Q_INVOKABLE bool load(const QString& path, const QString& format = QString());
    Q_INVOKABLE bool load(const QUrl& url, const QString& format = QString());
    // Without `format`, it goes by the suffix. `quality` is from 0 to 100, or -1 for the usual one.
    // Replaces a file of that name, or leaves it and returns false. EXIF data is not saved.
    Q_INVOKABLE bool save(const QString& path, const QString& format = QString(),
                          int quality = -1) const;
    Q_INVOKABLE bool save(const QUrl& url, const QString& format = QString(),
                          int quality = -1) const;

    // Gives all pixels one opaque colour. Call `sync` to show it.
    Q_INVOKABLE void fill(const QColor& color);
    // The colour at that place, as if it were opaque.
    Q_INVOKABLE QColor pixel(int x, int y) const;
    // Gives one pixel an opaque colour. Call `sync` after the last to show them.
    Q_INVOKABLE void setPixel(int x, int y, const QColor& color);
    // Shows what `fill` and `setPixel` have changed.
    Q_INVOKABLE void sync();
    // By default the opacity stays.
    Q_INVOKABLE void invertPixels(InvertMode invertMode = InvertRgb);

    // By default the image keeps its shape, and becomes as large as fits that size.
    Q_INVOKABLE void scale(int width, int height, AspectRatioMode aspectRatioMode = AspectRatioKeep,
                           TransformationMode transformationMode = TransformationModeFast);
    Q_INVOKABLE ImageObject*
    scaled(int width, int height, AspectRatioMode aspectRatioMode = AspectRatioKeep,
           TransformationMode transformationMode = TransformationModeFast) const;
    // The height follows, so that the image keeps its shape.
    Q_INVOKABLE void scaleToWidth(int width,
                                  TransformationMode transformationMode = TransformationModeFast);
    Q_INVOKABLE ImageObject*
    scaledToWidth(int width, TransformationMode transformationMode = TransformationModeFast) const;
    // The width follows, so that the image keeps its shape.
    Q_INVOKABLE void scaleToHeight(int height,
                                   TransformationMode transformationMode = TransformationModeFast);
    Q_INVOKABLE ImageObject*
    scaledToHeight(int height,
                   TransformationMode transformationMode = TransformationModeFast) const;
    // An unknown format empties the image. `flags` are those of Qt's ImageConversionFlag; 0 is the
    // usual way.
    Q_INVOKABLE void convertToFormat(ImageFormat format, int flags = 0);
    Q_INVOKABLE ImageObject* convertedToFormat(ImageFormat format, int flags = 0) const;
    // `horizontal` swaps left and right, `vertical` top and bottom.
    Q_INVOKABLE void mirror(bool horizontal, bool vertical);
    Q_INVOKABLE ImageObject* mirrored(bool horizontal, bool vertical) const;
    // Keeps only a part. What this part has outside the image is transparent, or black in a format
    // without opacity.
    Q_INVOKABLE void clip(int x, int y, int width, int height);
    Q_INVOKABLE void clip(const QRectF& rect);
    Q_INVOKABLE ImageObject* copy(int x, int y, int width, int height) const;
    Q_INVOKABLE ImageObject* copy(const QRectF& rect) const;
    // Degrees, clockwise. The result holds the whole turned image, whatever the centre (x, y).
    Q_INVOKABLE void rotate(double angle, int x = -1, int y = -1,
                            TransformationMode transformationMode = TransformationModeFast);
    Q_INVOKABLE ImageObject*
    rotated(double angle, int x = -1, int y = -1,
            TransformationMode transformationMode = TransformationModeFast) const;

    // All entries for an empty key.
    Q_INVOKABLE QString text(const QString& key = QString()) const;
    // Stores a text with the image. Formats such as PNG save it. An object changes nothing.
    Q_INVOKABLE void setText(const QString& key, const QJSValue& text);

signals:
    void imageChanged();
    // The image was replaced or inverted, or `sync` was called.
    void imageContentChanged();
    // The stored texts may have changed.
    void textChanged();

private:
    bool loadImageProvider(const QUrl& url);
    void replaceImage(const QImage& image);
    void leavePalette();

    QImage m_image; // written only under the registry's lock
    quint64 m_number;
    mutable bool m_isAddressKnown = false;
};

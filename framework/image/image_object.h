#pragma once

#include <QImage>
#include <QObject>
#include <QUrl>
#include <QVariantMap>

// An image in memory that QML loads, edits, saves, and shows through its `url`.
//
// Modes, formats and flags have the numbers of QImage's. Of each pair such as scale and scaled, the
// first changes this image; the second returns a new object for the scripts' garbage collector.
class ImageObject : public QObject {
    Q_OBJECT
    Q_PROPERTY(QStringList availableReadFormats READ availableReadFormats CONSTANT)
    Q_PROPERTY(QStringList availableWriteFormats READ availableWriteFormats CONSTANT)
    Q_PROPERTY(bool empty READ empty NOTIFY imageChanged)
    Q_PROPERTY(int width READ width NOTIFY imageChanged)
    Q_PROPERTY(int height READ height NOTIFY imageChanged)
    Q_PROPERTY(int depth READ depth NOTIFY imageChanged)
    Q_PROPERTY(int bitPlaneCount READ bitPlaneCount NOTIFY imageChanged)
    Q_PROPERTY(int byteCount READ byteCount NOTIFY imageChanged)
    Q_PROPERTY(QSize size READ size NOTIFY imageChanged)
    Q_PROPERTY(bool hasAlphaChannel READ hasAlphaChannel NOTIFY imageChanged)
    Q_PROPERTY(ImageFormat format READ format NOTIFY imageChanged)
    Q_PROPERTY(QStringList textKeys READ textKeys NOTIFY textChanged)
    Q_PROPERTY(QVariantMap textValues READ textValues NOTIFY textChanged)
    Q_PROPERTY(QImage image READ image WRITE setImage NOTIFY imageContentChanged)
    Q_PROPERTY(QUrl url READ url NOTIFY imageContentChanged)

public:
    enum AspectRatioMode { AspectRatioIgnore, AspectRatioKeep, AspectRatioKeepByExpanding };
    Q_ENUM(AspectRatioMode)
    enum TransformationMode { TransformationModeFast, TransformationModeSmooth };
    Q_ENUM(TransformationMode)
    enum InvertMode { InvertRgb, InvertRgba };
    Q_ENUM(InvertMode)
    // Images of 16 bits a channel have numbers beyond these.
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
    // Null once that object is gone. For any thread.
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

    // All bits of the new pixels are zero.
    Q_INVOKABLE void clear(int width = 0, int height = 0, ImageFormat format = ImageFormatARGB32);
    Q_INVOKABLE ImageObject* create(int width, int height,
                                    ImageFormat format = ImageFormatARGB32) const;

    // Without `format`, loading goes by the content and saving by the suffix. A URL may name any
    // image provider of the engine. Saving replaces a file of that name, or leaves it if it fails.
    // EXIF data is neither heeded nor saved: a photo stays as it lay in the camera. A picture that
    // claims far more pixels than its bytes make likely is not loaded.
    Q_INVOKABLE bool load(const QString& path, const QString& format = QString());
    Q_INVOKABLE bool load(const QUrl& url, const QString& format = QString());
    Q_INVOKABLE bool save(const QString& path, const QString& format = QString(),
                          int quality = -1) const;
    Q_INVOKABLE bool save(const QUrl& url, const QString& format = QString(),
                          int quality = -1) const;

    // Colours are opaque, both ways. fill and setPixel emit nothing: call sync after the last.
    Q_INVOKABLE void fill(const QColor& color);
    Q_INVOKABLE QColor pixel(int x, int y) const;
    Q_INVOKABLE void setPixel(int x, int y, const QColor& color);
    Q_INVOKABLE void sync();
    Q_INVOKABLE void invertPixels(InvertMode invertMode = InvertRgb);

    Q_INVOKABLE void scale(int width, int height, AspectRatioMode aspectRatioMode = AspectRatioKeep,
                           TransformationMode transformationMode = TransformationModeFast);
    Q_INVOKABLE ImageObject*
    scaled(int width, int height, AspectRatioMode aspectRatioMode = AspectRatioKeep,
           TransformationMode transformationMode = TransformationModeFast) const;
    Q_INVOKABLE void scaleToWidth(int width,
                                  TransformationMode transformationMode = TransformationModeFast);
    Q_INVOKABLE ImageObject*
    scaledToWidth(int width, TransformationMode transformationMode = TransformationModeFast) const;
    Q_INVOKABLE void scaleToHeight(int height,
                                   TransformationMode transformationMode = TransformationModeFast);
    Q_INVOKABLE ImageObject*
    scaledToHeight(int height,
                   TransformationMode transformationMode = TransformationModeFast) const;
    Q_INVOKABLE void convertToFormat(ImageFormat format, int flags = 0);
    Q_INVOKABLE ImageObject* convertedToFormat(ImageFormat format, int flags = 0) const;
    Q_INVOKABLE void mirror(bool horizontal, bool vertical);
    Q_INVOKABLE ImageObject* mirrored(bool horizontal, bool vertical) const;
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
    Q_INVOKABLE void setText(const QString& key, const QString& text);

signals:
    void imageChanged();
    void imageContentChanged();
    void textChanged();

private:
    bool loadImageProvider(const QUrl& url);
    void replaceImage(const QImage& image);

    QImage m_image; // written only under the registry's lock
    quint64 m_number;
};

#pragma once

#include "runtime_qml/images/qml_image_source.h"
#include "runtime_qml/symbols/qml_line_symbol.h"
#include "runtime_qt/symbols/symbols/marker_symbols.h"

// The QML type MarkerSymbol is what all symbols for points share.
class QmlMarkerSymbol : public QmlSymbol {
    Q_OBJECT
    Q_PROPERTY(float angle READ angle WRITE setAngle NOTIFY angleChanged)
    Q_PROPERTY(float width READ width WRITE setWidth NOTIFY widthChanged)
    Q_PROPERTY(float height READ height WRITE setHeight NOTIFY heightChanged)
    Q_PROPERTY(float xOffset READ xOffset WRITE setXOffset NOTIFY xOffsetChanged)
    Q_PROPERTY(float yOffset READ yOffset WRITE setYOffset NOTIFY yOffsetChanged)
    Q_PROPERTY(float xAnchor READ xAnchor WRITE setXAnchor NOTIFY xAnchorChanged)
    Q_PROPERTY(float yAnchor READ yAnchor WRITE setYAnchor NOTIFY yAnchorChanged)
    Q_PROPERTY(QmlEnums::MarkerAngleAlignment alignment READ alignment WRITE setAlignment NOTIFY
                   alignmentChanged)

public:
    using QmlSymbol::QmlSymbol;

    const VorlRuntimeQt::Symbol& rtSymbol() const override { return rtMarkerSymbol(); }
    VorlRuntimeQt::Symbol& rtSymbol() override { return rtMarkerSymbol(); }
    virtual const VorlRuntimeQt::MarkerSymbol& rtMarkerSymbol() const = 0;
    virtual VorlRuntimeQt::MarkerSymbol& rtMarkerSymbol() = 0;

    float angle() const { return rtMarkerSymbol().angle(); }
    void setAngle(float angle);
    float width() const { return rtMarkerSymbol().width(); }
    virtual void setWidth(float width);
    float height() const { return rtMarkerSymbol().height(); }
    void setHeight(float height);
    float xOffset() const { return rtMarkerSymbol().xOffset(); }
    void setXOffset(float offset);
    float yOffset() const { return rtMarkerSymbol().yOffset(); }
    void setYOffset(float offset);
    float xAnchor() const { return rtMarkerSymbol().xAnchor(); }
    void setXAnchor(float anchor);
    float yAnchor() const { return rtMarkerSymbol().yAnchor(); }
    void setYAnchor(float anchor);
    QmlEnums::MarkerAngleAlignment alignment() const {
        return enumCast<QmlEnums::MarkerAngleAlignment>(rtMarkerSymbol().alignment());
    }
    void setAlignment(QmlEnums::MarkerAngleAlignment alignment);

signals:
    void angleChanged();
    void widthChanged();
    void heightChanged();
    void xOffsetChanged();
    void yOffsetChanged();
    void xAnchorChanged();
    void yAnchorChanged();
    void alignmentChanged();

protected:
    // Runs a change of another property that may bring a new width and height with it.
    void resizing(const std::function<void()>& change);
};

// The QML type SimpleMarkerSymbol is a filled shape. Its size is the whole points of its width.
class QmlSimpleMarkerSymbol : public QmlMarkerSymbol {
    Q_OBJECT
    Q_PROPERTY(int size READ size WRITE setSize NOTIFY sizeChanged)
    Q_PROPERTY(
        QmlEnums::SimpleMarkerSymbolStyle style READ style WRITE setStyle NOTIFY styleChanged)
    Q_PROPERTY(QColor color READ color WRITE setColor NOTIFY colorChanged)
    Q_PROPERTY(QmlSimpleLineSymbol* outline READ outline WRITE setOutline NOTIFY outlineChanged)
    Q_CLASSINFO("DefaultProperty", "outline")

public:
    explicit QmlSimpleMarkerSymbol(QObject* parent = nullptr) : QmlMarkerSymbol(parent) {}
    explicit QmlSimpleMarkerSymbol(const VorlRuntimeQt::SimpleMarkerSymbol& symbol,
                                   QObject* parent = nullptr)
        : QmlMarkerSymbol(parent), m_symbol(symbol) {}

    const VorlRuntimeQt::MarkerSymbol& rtMarkerSymbol() const override { return m_symbol; }
    VorlRuntimeQt::MarkerSymbol& rtMarkerSymbol() override { return m_symbol; }

    void setWidth(float width) override;
    int size() const { return m_symbol.size(); }
    void setSize(int size);
    QmlEnums::SimpleMarkerSymbolStyle style() const {
        return enumCast<QmlEnums::SimpleMarkerSymbolStyle>(m_symbol.style());
    }
    void setStyle(QmlEnums::SimpleMarkerSymbolStyle style);
    QColor color() const { return m_symbol.color(); }
    void setColor(const QColor& color);

    // Both copy. Null removes the outline, which then reads as a line without a width.
    QmlSimpleLineSymbol* outline() const;
    void setOutline(QmlSimpleLineSymbol* outline);

signals:
    void sizeChanged();
    void styleChanged();
    void colorChanged();
    void outlineChanged();

private:
    VorlRuntimeQt::SimpleMarkerSymbol m_symbol;
};

// The QML type PictureMarkerSymbol shows an image from a file, from the web or from its JSON.
class QmlPictureMarkerSymbol : public QmlMarkerSymbol, public QmlImageSource {
    Q_OBJECT
    Q_PROPERTY(double opacity READ opacity WRITE setOpacity NOTIFY opacityChanged)
    Q_PROPERTY(QUrl image READ image WRITE setImage NOTIFY imageChanged)

public:
    explicit QmlPictureMarkerSymbol(QObject* parent = nullptr)
        : QmlMarkerSymbol(parent), QmlImageSource(this) {}
    explicit QmlPictureMarkerSymbol(const VorlRuntimeQt::PictureMarkerSymbol& symbol,
                                    QObject* parent = nullptr);
    ~QmlPictureMarkerSymbol() override { unregisterImageSource(); }

    const VorlRuntimeQt::MarkerSymbol& rtMarkerSymbol() const override { return m_symbol; }
    VorlRuntimeQt::MarkerSymbol& rtMarkerSymbol() override { return m_symbol; }

    double opacity() const { return m_symbol.opacity(); }
    void setOpacity(double opacity);

    // The URL that was written; without one, that under which the symbol serves its picture. An
    // empty one leaves the picture as it is.
    QUrl image() const { return m_url.isEmpty() ? requestImageUrl("picture") : m_url; }
    void setImage(const QUrl& url);

    // Ignores the requested size.
    QImage requestImage(const QString& id, QSize* size, const QSize& requestedSize) override;

signals:
    void opacityChanged();
    void imageChanged();

protected:
    void emitAllChanged() override;

private:
    void loadPicture(const QUrl& url);
    void servePicture();

    VorlRuntimeQt::PictureMarkerSymbol m_symbol;
    VorlRuntimeQt::PictureMarkerSymbol m_served = m_symbol; // for the image-loading thread
    QUrl m_url;
};

#pragma once

#include "runtime_qml/images/qml_image_source.h"
#include "runtime_qml/symbols/qml_line_symbol.h"
#include "runtime_qt/map/symbol_pictures.h"
#include "runtime_qt/symbols/marker_symbols.h"

// The QML type MarkerSymbol is what all symbols for points share. Its `width` and `height` are in
// points. A text has a size instead, and ignores them.
class QmlMarkerSymbol : public QmlSymbol {
    Q_OBJECT
    // In degrees clockwise.
    QML_PROPERTY(double, angle, setAngle, rtMarkerSymbol())
    Q_PROPERTY(double width READ width WRITE setWidth NOTIFY widthChanged)
    Q_PROPERTY(double height READ height WRITE setHeight NOTIFY heightChanged)
    // How far the marker is moved to the right of its point, in points.
    QML_PROPERTY(double, xOffset, setXOffset, rtMarkerSymbol())
    // How far the marker is moved up from its point, in points.
    QML_PROPERTY(double, yOffset, setYOffset, rtMarkerSymbol())
    // Which place in a picture lies on the point: this many pixels right of its middle. Other
    // markers don't heed it.
    QML_PROPERTY(double, xAnchor, setXAnchor, rtMarkerSymbol())
    // Which place in a picture lies on the point: this many pixels below its middle. Other markers
    // don't heed it.
    QML_PROPERTY(double, yAnchor, setYAnchor, rtMarkerSymbol())
    // A marker that is aligned to the screen stays upright while the map turns; in feature layers
    // and static graphics layers it leans until they are drawn anew. One that is aligned to north
    // turns with the map, and its angle and its renderer's count from true north, wherever that is
    // in the map's grid. So do all markers of a feature layer that an attribute turns.
    QML_PROPERTY(QmlEnums::MarkerAngleAlignment, alignment, setAlignment, rtMarkerSymbol())

public:
    using QmlSymbol::QmlSymbol;

    const VorlRuntimeQt::Symbol& rtSymbol() const override { return rtMarkerSymbol(); }
    VorlRuntimeQt::Symbol& rtSymbol() override { return rtMarkerSymbol(); }
    virtual const VorlRuntimeQt::MarkerSymbol& rtMarkerSymbol() const = 0;
    virtual VorlRuntimeQt::MarkerSymbol& rtMarkerSymbol() = 0;

    double width() const { return shortDecimal(rtMarkerSymbol().width()); }
    virtual void setWidth(double width);
    double height() const { return shortDecimal(rtMarkerSymbol().height()); }
    virtual void setHeight(double height);

signals:
    void widthChanged();
    void heightChanged();
};

// The QML type SimpleMarkerSymbol is a filled shape: at first a red circle, 8 points wide.
class QmlSimpleMarkerSymbol : public QmlMarkerSymbol {
    Q_OBJECT
    Q_PROPERTY(int size READ size WRITE setSize NOTIFY sizeChanged)
    // The shape.
    QML_PROPERTY(QmlEnums::SimpleMarkerSymbolStyle, style, setStyle, m_symbol)
    // The colour of the area. The outline has its own.
    QML_PROPERTY(QColor, color, setColor, m_symbol)
    Q_PROPERTY(QmlSimpleLineSymbol* outline READ outline WRITE setOutline NOTIFY outlineChanged)
    Q_CLASSINFO("DefaultProperty", "outline")

public:
    explicit QmlSimpleMarkerSymbol(QObject* parent = nullptr) : QmlMarkerSymbol(parent) {}
    explicit QmlSimpleMarkerSymbol(const VorlRuntimeQt::SimpleMarkerSymbol& symbol,
                                   QObject* parent = nullptr)
        : QmlMarkerSymbol(parent), m_symbol(symbol) {}

    const VorlRuntimeQt::MarkerSymbol& rtMarkerSymbol() const override { return m_symbol; }
    VorlRuntimeQt::MarkerSymbol& rtMarkerSymbol() override { return m_symbol; }

    void setWidth(double width) override;
    // The width in whole points. Writing it sets the `height` too.
    int size() const { return m_symbol.size(); }
    void setSize(int size);

    // Copied when it is read and when it is written, so set it again after a change. Null removes
    // the outline, which then reads as a line without a width.
    QmlSimpleLineSymbol* outline() const;
    void setOutline(QmlSimpleLineSymbol* outline);

signals:
    void sizeChanged();
    void outlineChanged();

private:
    VorlRuntimeQt::SimpleMarkerSymbol m_symbol;
};

// The QML type PictureMarkerSymbol shows an image from a file, from the web or from its JSON. Until
// it is given a width and a height, it has those of its picture. If only one of them is declared,
// the picture keeps its proportions. One from the web comes once a map draws the symbol.
class QmlPictureMarkerSymbol : public QmlMarkerSymbol, public QmlImageSource {
    Q_OBJECT
    // From 0, which is invisible, to 1.
    QML_PROPERTY(double, opacity, setOpacity, m_symbol)
    Q_PROPERTY(QUrl image READ image WRITE setImage NOTIFY imageChanged)

public:
    explicit QmlPictureMarkerSymbol(QObject* parent = nullptr)
        : QmlMarkerSymbol(parent), QmlImageSource(this) {}
    explicit QmlPictureMarkerSymbol(const VorlRuntimeQt::PictureMarkerSymbol& symbol,
                                    QObject* parent = nullptr);
    ~QmlPictureMarkerSymbol() override { unregisterImageSource(); }

    const VorlRuntimeQt::MarkerSymbol& rtMarkerSymbol() const override { return m_symbol; }
    VorlRuntimeQt::MarkerSymbol& rtMarkerSymbol() override { return m_symbol; }

    void setWidth(double width) override;
    void setHeight(double height) override;

    // The address of a file, of a resource or on the web, but no "data:" URL. A picture that came
    // with the JSON has one too, which an Image can show. Writing an empty one leaves the picture
    // as it is.
    QUrl image() const { return m_url.isEmpty() ? requestImageUrl("picture") : m_url; }
    void setImage(const QUrl& url);

    // Ignores the requested size.
    QImage requestImage(const QString& id, QSize* size, const QSize& requestedSize) override;

signals:
    void imageChanged();

protected:
    void emitAllChanged() override;

private:
    void giveSize(const std::function<void()>& give);
    void keepProportions();
    void servePicture();
    void awaitPicture();
    void tellSize();

    VorlRuntimeQt::PictureMarkerSymbol m_symbol;
    VorlRuntimeQt::PictureMarkerSymbol m_served = m_symbol; // for the image-loading thread
    QUrl m_url;
    double m_givenWidth = 0; // by the app, as against that of the picture
    double m_givenHeight = 0;
    bool m_isDeclared = false; // one of these, at least
    QSizeF m_toldSize{0, 0};   // that the application knows of
    std::shared_ptr<VorlRuntimeQt::Awaited_picture> m_awaited;
};

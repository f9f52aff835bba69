#pragma once

#include "runtime_qml/images/qml_image_source.h"
#include "runtime_qml/symbols/qml_symbol.h"
#include "runtime_qt/map/images.h"
#include "runtime_qt/map/symbol_pictures.h"

// The QML type SymbolImage serves a picture of a symbol under its `url`. It has its own copies of
// the symbol and of the geometry, of which only the kind counts. Give the Image that shows it a
// `sourceSize`: then it is as sharp as the screen allows. A picture from the web shows once it has
// come, and then the `url` is another one.
//
// A legend of a feature layer is a column of such pictures, each with its label: one for every
// entry of a UniqueValueRenderer's `uniqueValues` or a ClassBreaksRenderer's `classBreaks`, or one
// for the `symbol` of a SimpleRenderer. That is null for a fill with a picture and for a symbol
// with layers and effects, which have no picture here.
class QmlSymbolImage : public QmlObject, public QmlImageSource {
    Q_OBJECT
    Q_PROPERTY(QUrl url READ url NOTIFY imageChanged)
    Q_PROPERTY(QmlSymbol* symbol READ symbol WRITE setSymbol NOTIFY symbolChanged)
    Q_PROPERTY(QmlGeometry* geometry READ geometry WRITE setGeometry NOTIFY geometryChanged)
    Q_PROPERTY(QColor backgroundColor READ backgroundColor WRITE setBackgroundColor NOTIFY
                   backgroundColorChanged)
    Q_PROPERTY(QSize defaultSize READ defaultSize WRITE setDefaultSize NOTIFY defaultSizeChanged)

public:
    QmlSymbolImage(const VorlRuntimeQt::Symbol& symbol, const VorlRuntimeQt::Geometry& geometry,
                   const QColor& backgroundColor, QObject* parent = nullptr);
    ~QmlSymbolImage() override { unregisterImageSource(); }

    QUrl url() const { return requestImageUrl("image"); }

    // Copied when it is read and when it is written, so set it again after a change. Null is
    // ignored.
    QmlSymbol* symbol() const;
    void setSymbol(QmlSymbol* symbol);
    // Only its kind counts: whether it is a point, a line or an area. Null is ignored.
    QmlGeometry* geometry() const {
        return writablePart(this, "geometry", QmlGeometryFactory::create(m_geometry));
    }
    void setGeometry(QmlGeometry* geometry);

    // Transparent, unless `symbolImage` was given another.
    QColor backgroundColor() const { return m_backgroundColor; }
    void setBackgroundColor(const QColor& color);

    // The picture's size in logical pixels, where the Image that shows it has no `sourceSize`.
    QSize defaultSize() const { return m_defaultSize; }
    void setDefaultSize(const QSize& size);

    QImage requestImage(const QString& id, QSize* size, const QSize& requestedSize) override;

signals:
    // The picture is another one, and so is its `url`.
    void imageChanged();
    void symbolChanged();
    void geometryChanged();
    void backgroundColorChanged();
    void defaultSizeChanged();

private:
    template <class Value>
    void redraw(Value& member, const Value& value, void (QmlSymbolImage::*changed)());
    VorlRuntimeQt::Symbol withPicture(VorlRuntimeQt::Symbol symbol);

    std::shared_ptr<VorlRuntimeQt::Symbol_pictures> m_pictures;
    std::shared_ptr<VorlRuntimeQt::Awaited_picture> m_picture;
    VorlRuntimeQt::Symbol m_symbol;
    VorlRuntimeQt::Geometry m_geometry;
    QColor m_backgroundColor;
    QSize m_defaultSize{72, 72};
    const VorlRuntimeQt::Screen_density m_screen =
        VorlRuntimeQt::Screen_density::of_primary_screen();
};

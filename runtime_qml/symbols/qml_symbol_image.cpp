/*
 * Draws a symbol on demand for the Image elements that ask for its `url`. Setters replace a stored
 * value under the lock of the image sources, then mark the pictures as changed and tell QML, which
 * asks again. A symbol whose own picture is still missing starts a fetch, and its arrival takes
 * the same last two steps.
 */
#include "runtime_qml/symbols/qml_symbol_image.h"

#include "runtime_qml/symbols/qml_symbol_factory.h"

using namespace VorlRuntimeQt;

// `withPicture` runs while `m_symbol` is being initialised, and sets `m_pictures` and `m_picture`.
// These two must stay declared before `m_symbol`, or their own initialisation would follow and
// empty them again.
QmlSymbolImage::QmlSymbolImage(const Symbol& symbol, const Geometry& geometry,
                               const QColor& backgroundColor, QObject* parent)
    : QmlObject(parent), QmlImageSource(this), m_symbol(withPicture(symbol)), m_geometry(geometry),
      m_backgroundColor(backgroundColor) {
    setImageProvider(QmlImageProvider::global());
}

template <class Value>
void QmlSymbolImage::redraw(Value& member, const Value& value, void (QmlSymbolImage::*changed)()) {
    {
        // The lock covers the assignment alone. It is released before the signals, whose handlers
        // may set another property and so come back here.
        const auto lock = QmlImageProvider::lockSources();
        member = value;
    }
    // This comes before the signals, so that a handler that reads `url` gets the new one.
    markImagesChanged();
    emit(this->*changed)();
    emit imageChanged();
}

// The symbol, which gets its picture later if that comes from the web.
Symbol QmlSymbolImage::withPicture(Symbol symbol) {
    // The picture awaited for the former symbol no longer matters to this object.
    m_picture.reset();
    if (!Symbol_pictures::is_missing(symbol))
        return symbol;
    m_pictures = Symbol_pictures::shared();
    m_picture = m_pictures->fetch(symbol);
    const auto show = [this] {
        markImagesChanged();
        emit imageChanged();
    };
    // Queued, so that `show` runs in this object's thread and from its event loop, not in the
    // middle of the arrival. With `this` as the context, the connection ends with the object.
    connect(m_picture.get(), &Awaited_picture::arrived, this, show, Qt::QueuedConnection);
    return symbol;
}

QmlSymbol* QmlSymbolImage::symbol() const {
    return writablePart(this, "symbol", QmlSymbolFactory::create(m_symbol));
}

void QmlSymbolImage::setSymbol(QmlSymbol* symbol) {
    if (symbol)
        redraw(m_symbol, withPicture(symbol->rtSymbol()), &QmlSymbolImage::symbolChanged);
}

void QmlSymbolImage::setGeometry(QmlGeometry* geometry) {
    if (geometry)
        redraw(m_geometry, geometry->rtGeometry(), &QmlSymbolImage::geometryChanged);
}

void QmlSymbolImage::setBackgroundColor(const QColor& color) {
    if (color != m_backgroundColor)
        redraw(m_backgroundColor, color, &QmlSymbolImage::backgroundColorChanged);
}

void QmlSymbolImage::setDefaultSize(const QSize& size) {
    if (size != m_defaultSize)
        redraw(m_defaultSize, size, &QmlSymbolImage::defaultSizeChanged);
}

QImage QmlSymbolImage::requestImage(const QString& id, QSize* size, const QSize& requestedSize) {
    if (id != "image")
        return defaultImage(id, size, requestedSize);
    // Symbols are drawn at the screen's density, in which an Image with a `sourceSize` asks. One
    // without it takes the picture's pixels for logical ones.
    const QSize ownSize = m_defaultSize * m_screen.ratio;
    // Each side falls back on its own. With a ratio of 2 and the default 72 x 72, a request for
    // 100 x 0 is drawn at 100 x 144.
    const int width = requestedSize.width() > 0 ? requestedSize.width() : ownSize.width();
    const int height = requestedSize.height() > 0 ? requestedSize.height() : ownSize.height();
    QImage image = m_symbol.createSymbolImage(m_geometry, width, height, m_backgroundColor);
    // Without any requested side, the 144 x 144 pixels of that example are scaled down to 72 x 72,
    // or the Image would show the symbol at twice its size.
    if (requestedSize.width() <= 0 && requestedSize.height() <= 0 && ownSize != m_defaultSize)
        image = image.scaled(m_defaultSize, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    *size = image.size();
    return image;
}

/*
 * Writes the sizes, outline and picture of marker symbols to the runtime symbol and tells QML what
 * differs afterwards. A simple marker ties one whole-number size to its width and height. A
 * picture marker remembers which sides the app has given and derives a missing one from the
 * picture. It also keeps a second copy of its symbol for the image-loading thread, and sends its
 * size signals by comparing with the size last told.
 */
#include "runtime_qml/symbols/qml_marker_symbol.h"

using namespace VorlRuntimeQt;

void QmlMarkerSymbol::setWidth(double width) {
    change(rtMarkerSymbol(), &MarkerSymbol::width, &MarkerSymbol::setWidth, width,
           &QmlMarkerSymbol::widthChanged);
}

void QmlMarkerSymbol::setHeight(double height) {
    change(rtMarkerSymbol(), &MarkerSymbol::height, &MarkerSymbol::setHeight, height,
           &QmlMarkerSymbol::heightChanged);
}

void QmlSimpleMarkerSymbol::setWidth(double width) {
    // The size is derived from the width, so it is read before and after: a small change of the
    // width can leave the whole number as it was.
    const int formerSize = size();
    QmlMarkerSymbol::setWidth(width);
    if (size() != formerSize)
        emit sizeChanged();
}

void QmlSimpleMarkerSymbol::setSize(int size) {
    // Writing the size alters the width and the height too, so both are named here beside the
    // signal of the size itself.
    changeTogether({"width", "height"}, [&] {
        change(m_symbol, &SimpleMarkerSymbol::size, &SimpleMarkerSymbol::setSize, size,
               &QmlSimpleMarkerSymbol::sizeChanged);
    });
}

QmlSimpleLineSymbol* QmlSimpleMarkerSymbol::outline() const {
    return writablePart(this, "outline", newScriptObject<QmlSimpleLineSymbol>(m_symbol.outline()));
}

void QmlSimpleMarkerSymbol::setOutline(QmlSimpleLineSymbol* outline) {
    const bool given = acceptOutline(&QmlSimpleMarkerSymbol::setOutline, outline);
    // Taken before the write, as `tellIfOther` needs both states. Without an outline a default
    // LineSymbol is written, which removes the present one.
    const auto former = m_symbol.outline();
    m_symbol.setOutline(given ? outline->rtLineSymbol() : LineSymbol());
    tellIfOther(former, m_symbol.outline(), &QmlSimpleMarkerSymbol::outlineChanged);
}

QmlPictureMarkerSymbol::QmlPictureMarkerSymbol(const PictureMarkerSymbol& symbol, QObject* parent)
    : QmlMarkerSymbol(parent), QmlImageSource(this), m_symbol(symbol) {
    setImageProvider(QmlImageProvider::global());
    // The present size counts as told, so that a later `tellSize` reports only what differs from
    // it. `m_served` needs no refresh here, since its initializer has already copied `m_symbol`.
    m_toldSize = {width(), height()};
    awaitPicture();
}

void QmlPictureMarkerSymbol::setWidth(double width) {
    m_givenWidth = width;
    giveSize([&] { m_symbol.setWidth(width); });
}

void QmlPictureMarkerSymbol::setHeight(double height) {
    m_givenHeight = height;
    giveSize([&] { m_symbol.setHeight(height); });
}

// Also when it is the picture's own size, which the next picture no longer changes.
void QmlPictureMarkerSymbol::giveSize(const std::function<void()>& give) {
    give();
    // Once set, this stays until new JSON comes. A size that is first written after initialization
    // leaves the other side alone.
    m_isDeclared |= isInitializing();
    if (m_isDeclared) // also when the binding gives another value
        keepProportions();
    tellSize();
}

void QmlPictureMarkerSymbol::setImage(const QUrl& url) {
    if (m_url.isEmpty() && url == image()) // which only serves the picture that is there
        return;
    const QUrl former = std::exchange(m_url, url);
    if (!url.isEmpty()) { // the file may have another picture by now
        // The order matters: the proportions need the new picture, the served copy needs the final
        // symbol, and the signals come last because their handlers may read all of it.
        m_symbol.setUrl(url);
        keepProportions();
        servePicture();
        awaitPicture();
        tellSize();
    }
    if (url != former)
        emit imageChanged();
}

QImage QmlPictureMarkerSymbol::requestImage(const QString& id, QSize* size,
                                            const QSize& requestedSize) {
    if (id != "picture")
        return defaultImage(id, size, requestedSize);
    // Reads the served copy, as `m_symbol` may be changing on its own thread meanwhile. A picture
    // of 64 by 32 pixels with a ratio of 2 leaves here as 32 by 16 with a ratio of 1.
    QImage picture = m_served.image();
    if (const qreal ratio = picture.devicePixelRatio(); ratio != 1) { // which an Image would ignore
        picture = picture.scaled((QSizeF(picture.size()) / ratio).toSize(), Qt::IgnoreAspectRatio,
                                 Qt::SmoothTransformation);
        picture.setDevicePixelRatio(1);
    }
    *size = picture.size();
    return picture;
}

void QmlPictureMarkerSymbol::emitAllChanged() {
    // The symbol has been replaced as a whole, so sizes given to the former one no longer count.
    // The new size is noted without `tellSize`, since the base class announces all properties
    // anyway.
    m_givenWidth = m_givenHeight = 0;
    m_isDeclared = false;
    servePicture();
    awaitPicture();
    m_toldSize = {width(), height()};
    QmlMarkerSymbol::emitAllChanged();
}

// While only one side is given, the other follows from the picture. One from the web has yet to
// come.
void QmlPictureMarkerSymbol::keepProportions() {
    // With both sides given, or neither, nothing is derived. Given a width of 50, a picture of 200
    // by 100 gets the height 50 * 100 / 200 = 25. The check for an empty picture also prevents a
    // division by zero.
    if ((m_givenWidth > 0) == (m_givenHeight > 0))
        return;
    const QSizeF picture = m_symbol.image().size();
    const bool isHere = !picture.isEmpty();
    if (m_givenWidth > 0)
        m_symbol.setHeight(isHere ? m_givenWidth * picture.height() / picture.width() : 0);
    else
        m_symbol.setWidth(isHere ? m_givenHeight * picture.width() / picture.height() : 0);
}

void QmlPictureMarkerSymbol::servePicture() {
    const auto lock = QmlImageProvider::lockSources();
    m_served = m_symbol;
    markImagesChanged();
}

// The map that draws the symbol gives the picture to it on a thread of its own.
void QmlPictureMarkerSymbol::awaitPicture() {
    m_awaited = Symbol_pictures::watch(m_symbol);
    if (!m_awaited)
        return;
    // With a URL, `image` reads the same as before, so only the size can be news. Otherwise the
    // served copy has to be renewed before the signal makes anyone load it.
    const auto take = [this] {
        tellSize();
        if (!m_url.isEmpty())
            return;
        servePicture();
        emit imageChanged();
    };
    // Queued, so that `take` runs on this object's thread and not on the one that delivers the
    // picture.
    connect(m_awaited.get(), &Awaited_picture::arrived, this, take, Qt::QueuedConnection);
}

void QmlPictureMarkerSymbol::tellSize() {
    const QSizeF size(width(), height());
    // Stored before any signal, so that a handler that writes a size compares with the present
    // one. A handler may also delete this object, hence the guard before the second signal.
    const QSizeF told = std::exchange(m_toldSize, size);
    const QPointer<QObject> alive(this);
    if (size.width() != told.width())
        emit widthChanged();
    if (alive && size.height() != told.height())
        emit heightChanged();
}

#include "runtime_qml/symbols/qml_marker_symbol.h"

using namespace VorlRuntimeQt;

void QmlMarkerSymbol::setWidth(double width) {
    change(rtMarkerSymbol(), &MarkerSymbol::width, &MarkerSymbol::setWidth, width,
           &QmlMarkerSymbol::widthChanged);
}

void QmlSimpleMarkerSymbol::setWidth(double width) {
    const int formerSize = size();
    QmlMarkerSymbol::setWidth(width);
    if (size() != formerSize)
        emit sizeChanged();
}

void QmlSimpleMarkerSymbol::setSize(int size) {
    changeTogether({"width", "height"}, [&] {
        change(m_symbol, &SimpleMarkerSymbol::size, &SimpleMarkerSymbol::setSize, size,
               &QmlSimpleMarkerSymbol::sizeChanged);
    });
}

QmlSimpleLineSymbol* QmlSimpleMarkerSymbol::outline() const {
    return newScriptObject<QmlSimpleLineSymbol>(m_symbol.outline());
}

void QmlSimpleMarkerSymbol::setOutline(QmlSimpleLineSymbol* outline) {
    const bool given = acceptOutline(&QmlSimpleMarkerSymbol::setOutline, outline);
    const auto former = m_symbol.outline();
    m_symbol.setOutline(given ? outline->rtLineSymbol() : LineSymbol());
    tellIfOther(former, m_symbol.outline(), &QmlSimpleMarkerSymbol::outlineChanged);
}

QmlPictureMarkerSymbol::QmlPictureMarkerSymbol(const PictureMarkerSymbol& symbol, QObject* parent)
    : QmlMarkerSymbol(parent), QmlImageSource(this), m_symbol(symbol) {
    setImageProvider(QmlImageProvider::global());
}

void QmlPictureMarkerSymbol::setImage(const QUrl& url) {
    if (m_url.isEmpty() && url == image()) // which only serves the picture that is there
        return;
    const QUrl former = std::exchange(m_url, url);
    if (!url.isEmpty()) { // the file may have another picture by now
        changeTogether({"width", "height"}, [&] { loadPicture(url); });
        servePicture();
    }
    if (url != former)
        emit imageChanged();
}

QImage QmlPictureMarkerSymbol::requestImage(const QString& id, QSize* size,
                                            const QSize& requestedSize) {
    if (id != "picture")
        return defaultImage(id, size, requestedSize);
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
    servePicture();
    QmlMarkerSymbol::emitAllChanged();
}

// A symbol that lacks one of its sides takes both from the picture. In a declaration the other may
// only be yet to come, so the one that is there stays, and the picture keeps its proportions.
void QmlPictureMarkerSymbol::loadPicture(const QUrl& url) {
    const double givenWidth = width();
    const double givenHeight = height();
    m_symbol.setUrl(url);
    if (!isInitializing() || (givenWidth > 0) == (givenHeight > 0) || !(width() * height() > 0))
        return;
    const double aspect = width() / height();
    m_symbol.setWidth(givenWidth > 0 ? givenWidth : givenHeight * aspect);
    m_symbol.setHeight(givenHeight > 0 ? givenHeight : givenWidth / aspect);
}

void QmlPictureMarkerSymbol::servePicture() {
    const auto lock = QmlImageProvider::lockSources();
    m_served = m_symbol;
    markImagesChanged();
}

/*
 * Turns descriptions of maps into sources that can name or hold their tiles.
 * MapSourceEntry::fromMap reads the fields into an entry, which a MapSource then keeps.
 * NetworkMapSource builds tile addresses from the entry's URL, while TilePackageMapSource opens a
 * package and fills what the entry leaves open, first from the side file and then from the
 * package. The static helpers tell local URLs from others, make file paths of them and recognise
 * pictures by their first bytes.
 */
#include "geoservices/mapping/map_source.h"

#include "geoservices/utility.h"
#include "utility_qt/network_utility.h"
#include "utility_qt/picture_utility.h"
#include "utility_qt/secret_utility.h"

#include <QDebug>
#include <QDir>
#include <QRegularExpression>

namespace GeoServices {

namespace {

bool hasArea(const QGeoRectangle& extent) {
    return extent.isValid() && !extent.isEmpty();
}

// Makes an empty text the first of the fallbacks that is not.
void fillFrom(QString& text, const QStringList& fallbacks) {
    for (const QString& fallback : fallbacks) {
        if (text.isEmpty())
            text = fallback;
    }
}

// The map shows it as HTML, which could fetch pictures from anywhere, and lays all of it out.
QString shownCopyright(const QString& text) {
    constexpr int longest = 1000;
    // Cut before escaping, as a cut afterwards could split an entity such as "&amp;". The escaped
    // text may thus be longer than the limit.
    return (text.size() > longest ? text.left(longest) + "…" : text).toHtmlEscaped();
}

} // namespace

MapSourceEntry MapSourceEntry::fromMap(const QVariantMap& entry) {
    MapSourceEntry read;
    read.style = MapSource::mapStyle(entry.value("style").toString());
    read.name = entry.value("name").toString();
    read.description = entry.value("description").toString();
    read.mobile = entry.value("mobile", true).toBool();
    read.night = entry.value("night").toBool();
    read.mapId = entry.value("mapId").toInt();
    read.url = NetworkUtility::addressTemplate(entry.value("url").toString());
    read.copyrightText = entry.value("copyrightText").toString();
    read.copyrightImageUrl = entry.value("copyrightImage").toString();

    const QVariantMap extent = entry.value("extent").toMap();
    // A missing bound becomes NaN, which makes the whole extent invalid and so means everywhere. A
    // 0 would be a real place.
    const auto bound = [&](const char* name) { return extent.value(name, qQNaN()).toDouble(); };
    // Latitude comes first in a QGeoCoordinate, so each corner is given as y, x: top left, then
    // bottom right.
    read.extent = QGeoRectangle(QGeoCoordinate(bound("ymax"), bound("xmin")),
                                QGeoCoordinate(bound("ymin"), bound("xmax")));
    return read;
}

bool MapSource::mayKeepTiles() const {
    // Finds the placeholder as well as a token written into the query: "?token=abc" and
    // "&Token=abc" match, "?mytoken=abc" does not.
    static const QRegularExpression token(R"(\$\{token\}|[?&]token=)",
                                          QRegularExpression::CaseInsensitiveOption);
    return !isLocal() && QUrl(m_entry.url).userInfo().isEmpty() &&
           !token.match(m_entry.url).hasMatch();
}

QImage MapSource::copyrightImage() {
    // Only a picture that was read is kept; after a failure the next call tries again.
    if (m_copyrightImage.isNull() && !m_entry.copyrightImageUrl.isEmpty()) {
        m_copyrightImage = PictureUtility::readFile(toLocalFile(QUrl(m_entry.copyrightImageUrl)));
    }
    return m_copyrightImage;
}

bool MapSource::intersects(const QGeoRectangle& filter) const {
    return !hasArea(m_entry.extent) || !hasArea(filter) || m_entry.extent.intersects(filter);
}

QGeoMapType::MapStyle MapSource::mapStyle(const QString& text) {
    static const QStringList mapStyles = {
        "streetmap",  "satellitemapday", "satellitemapnight", "terrainmap",       "hybridmap",
        "transitmap", "graystreetmap",   "pedestrianmap",     "carnavigationmap", "cyclemap"};
    // The list must stay in the order of the enum, which starts with StreetMap at 1. "TerrainMap"
    // is found at 3 and gives 4. An unknown name gives -1 + 1 = 0, and the text is then tried as a
    // number: "7" is GrayStreetMap, while "abc" becomes 0 and ends as CustomMap.
    const int named = mapStyles.indexOf(text.toLower()) + QGeoMapType::StreetMap;
    const int number = named >= QGeoMapType::StreetMap ? named : text.toInt();
    return number > 0 ? static_cast<QGeoMapType::MapStyle>(number) : QGeoMapType::CustomMap;
}

QString MapSource::toLocalFile(const QUrl& url) {
    if (url.isLocalFile())
        return url.toLocalFile();
    // Qt opens resources by a path with a colon: "qrc:/maps/a.png" becomes ":/maps/a.png".
    if (isResourceUrl(url))
        return ':' + url.path();
    if (url.scheme().isEmpty())
        return url.path();
    qWarning() << Q_FUNC_INFO << "Not a local url" << url.scheme() << SecretUtility::masked(url);
    return {};
}

QString MapSource::imageFormat(const QByteArray& bytes) {
    constexpr qint64 mostPixels = 2048 * 2048;
    // Comes before the format is looked at, so a picture that claims too many pixels counts as
    // none that is known. One of exactly 2048 by 2048 still passes.
    if (PictureUtility::claimedPixels(bytes) > mostPixels)
        return "";
    if (bytes.startsWith("\x89PNG\r\n\x1a\n"))
        return "png";
    if (bytes.startsWith("\xff\xd8\xff"))
        return "jpg";
    return bytes.startsWith("GIF8") ? "gif" : "";
}

NetworkMapSource::NetworkMapSource(MapSourceEntry entry) : MapSource(std::move(entry)) {
    fillFrom(m_entry.name, {SecretUtility::masked(m_entry.url)});
}

QUrl NetworkMapSource::url(const QGeoTileSpec& tile, const QString& token) const {
    QString text = m_entry.url;
    // A URL without placeholders is taken for a tile service, with the row before the column: zoom
    // 3, x 5, y 2 gives "/tile/3/2/5".
    if (!text.contains("${"))
        text += "/tile/${z}/${y}/${x}";
    return QUrl(text.replace("${z}", QString::number(tile.zoom()))
                    .replace("${x}", QString::number(tile.x()))
                    .replace("${y}", QString::number(tile.y()))
                    // A "+" or "&" in it would not arrive. It may have been encoded before.
                    .replace("${token}", QUrl::toPercentEncoding(token, "%/")));
}

bool TilePackageMapSource::isTilePackage(const QString& url) {
    if (!isLocalSource(QUrl(url))) {
        qWarning() << Q_FUNC_INFO << "Non local source" << SecretUtility::masked(url);
        return false;
    }
    const QFileInfo file(toLocalFile(QUrl(url)));
    // A folder counts by its content alone, whatever its name; only a file needs the suffix.
    if (file.isDir())
        return QDir(file.filePath()).exists("v101");
    return file.isFile() && file.suffix().compare("tpk", Qt::CaseInsensitive) == 0;
}

TilePackageMapSource::TilePackageMapSource(MapSourceEntry entry)
    : MapSource(std::move(entry)), m_path(QDir::cleanPath(toLocalFile(QUrl(m_entry.url)))) {
    qCDebug(PACKAGES) << Q_FUNC_INFO << "source:" << m_entry.url << "path:" << m_path
                      << "url:" << QUrl(m_entry.url);
    const QFileInfo file(m_path);
    // The side file uses the same field names as an entry, so the same reader serves.
    const auto side = MapSourceEntry::fromMap(TilePackage::readSideFile(file, ".maptype"));

    m_package.open(m_path); // one that fails has no spatial reference, and is refused for that
    const TilePackage::Description& package = m_package.description();
    // The first text that isn't empty wins, and one in the entry itself is never replaced. The
    // file name and, below, the path come last, for packages that tell nothing of themselves.
    fillFrom(m_entry.name, {side.name, package.title, file.fileName()});
    fillFrom(m_entry.description, {side.description, package.description, m_path});
    fillFrom(m_entry.copyrightText,
             {shownCopyright(side.copyrightText), shownCopyright(package.copyrightText)});
    fillFrom(m_entry.copyrightImageUrl, {side.copyrightImageUrl});
    // If the package has no area either, the extent stays as it was and intersects lets the map
    // pass any filter.
    if (!hasArea(m_entry.extent) && hasArea(package.extent))
        m_entry.extent = package.extent;
    qCDebug(PACKAGES) << Q_FUNC_INFO << m_entry.url << "name:" << m_entry.name
                      << "wkid:" << package.wkid << "zoomLevels:" << package.minLevel << "to"
                      << package.maxLevel << "extent:" << m_entry.extent.toString();
}

} // namespace GeoServices

/*
 * Makes PNG tiles and small tile packages for tests. worldPackage() paints a world of four
 * coloured quarters, uses it as the single tile of level 0, fills levels 1 to 3 with plain tiles,
 * and writes a numbered .tpk file to the object's folder.
 */
#include "testing/qml_runner/test_tiles.h"

#include "sample_data/tiles/tile_cache_writer.h"

#include <QBuffer>
#include <QImage>
#include <QPainter>

namespace Testing {

namespace {

QByteArray encodedPng(const QImage& image) {
    QBuffer buffer;
    image.save(&buffer, "PNG");
    return buffer.data();
}

} // namespace

QByteArray TestTiles::png(const QColor& color, int size) const {
    QImage image(size, size, QImage::Format_ARGB32);
    image.fill(color);
    return encodedPng(image);
}

QString TestTiles::worldPackage(const QStringList& colors) {
    QImage world(256, 256, QImage::Format_ARGB32);
    world.fill(Qt::transparent);
    std::array<std::string, 4> plainTiles;
    for (int quarter = 0; quarter < 4; ++quarter) {
        // Quarters go left to right, then down. One without a colour takes the first, so a single
        // colour fills the world.
        const QColor color(colors.value(quarter, colors.value(0)));
        QPainter(&world).fillRect(quarter % 2 * 128, quarter / 2 * 128, 128, 128, color);
        plainTiles[quarter] = png(color).toStdString();
    }

    Sample_data::Tile_cache cache;
    cache.resolutions.push_back(cache.resolutions.back() / 2);
    cache.tiles[{0, 0, 0}] = encodedPng(world).toStdString();
    for (int level = 1; level <= 3; ++level) {
        // Tiles along one side of a quarter. On level 2 it is 2, so row 3, column 1 gives 3 / 2 *
        // 2 + 1 / 2 = 2, the lower left quarter.
        const int half = 1 << (level - 1);
        for (int row = 0; row < 2 * half; ++row)
            for (int column = 0; column < 2 * half; ++column)
                cache.tiles[{level, row, column}] = plainTiles[row / half * 2 + column / half];
    }
    const std::string name = std::to_string(++m_packageCount) + ".tpk";
    m_folder.write(name, Sample_data::zip(cache.package_files()));
    return QString::fromStdString(m_folder.path() / name);
}

} // namespace Testing

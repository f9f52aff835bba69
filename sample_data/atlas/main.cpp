// Draws the countries of the world into a tile package:  atlas <countries.json> <package.tpk>

#include "sample_data/atlas/countries.h"
#include "sample_data/tiles/tile_cache_writer.h"
#include "utility_qt/file_utility.h"

#include <QBuffer>
#include <QImage>
#include <QPainter>
#include <QtConcurrent>

#include <cstdio>

namespace Atlas {

namespace {

// Levels 0 to 5 have 1, 4, 16, 64, 256 and 1024 tiles, 1365 in all.
constexpr int levelCount = 6;
constexpr int tileSize = 256;

using TileId = std::array<int, 3>; // level, row, column

void drawLines(QPainter& painter, const std::vector<QPolygonF>& lines, const QRectF& view,
               QRgb colour, double width) {
    QPen pen(QColor(colour), width);
    // A cosmetic pen measures its width in pixels. Otherwise the painter's scale would make a line
    // of width 1 as wide as the world.
    pen.setCosmetic(true);
    painter.setPen(pen);
    for (const QPolygonF& line : lines) {
        // The box of a vertical or horizontal line is empty, and an empty box intersects nothing,
        // so it is widened by a trifle.
        if (line.boundingRect().adjusted(0, 0, 1e-9, 1e-9).intersects(view))
            painter.drawPolyline(line);
    }
}

std::vector<QPolygonF> graticule() {
    std::vector<QPolygonF> lines;
    // The meridian at 180 is left out, since it is the one at -180 a whole turn on. Two points are
    // enough for each line, as meridians and parallels are straight in Mercator.
    for (int longitude = -180; longitude < 180; longitude += 15)
        lines.push_back(QVector<QPointF>(
            {toUnitSquare(QPointF(longitude, -89)), toUnitSquare(QPointF(longitude, 89))}));
    for (int latitude = -75; latitude <= 75; latitude += 15)
        lines.push_back(QVector<QPointF>(
            {toUnitSquare(QPointF(-180, latitude)), toUnitSquare(QPointF(180, latitude))}));
    return lines;
}

std::string drawTile(const Countries& world, TileId id) {
    static constexpr std::array<QRgb, 6> land = {0xf2eddb, 0xdfe8cd, 0xf3dfcb,
                                                 0xe6dde6, 0xeee8b9, 0xd3e4d9};
    // A static local is initialised once, even if several threads arrive together.
    static const std::vector<QPolygonF> grid = graticule();
    const auto [level, row, column] = id;
    // At level 2 a side is 0.25 of the world.
    const double side = 1.0 / (1 << level);
    // This is 4 of the 256 pixels. It lets in lines that run just outside the tile but whose width
    // reaches into it.
    const double margin = side / 64;

    QImage image(tileSize, tileSize, QImage::Format_RGB32);
    image.fill(QColor(0xb5d6e6));
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    const auto forEachWorld = [&](auto draw) {
        // Shapes may go on beyond the square's edge. With turn 1, the first column looks at x from
        // 1 onwards, and so shows a country that reaches 1.02.
        for (const int turn : {-1, 0, 1}) {
            const QRectF tile(column * side + turn, row * side, side, side);
            // Points are first moved by the tile's corner and then scaled: at level 1, column 1
            // and turn 0, x = 0.5 lands on pixel 0 and x = 1 on pixel 256.
            painter.setTransform(QTransform::fromScale(tileSize / side, tileSize / side)
                                     .translate(-tile.x(), -tile.y()));
            draw(tile.adjusted(-margin, -margin, margin, margin));
        }
    };
    // Each layer is drawn for all three turns before the next begins, so land covers the grid, and
    // lines lie on top of land from any turn.
    forEachWorld([&](const QRectF& view) { drawLines(painter, grid, view, 0xa5c8db, 1); });
    forEachWorld([&](const QRectF& view) {
        for (const Countries::Country& country : world.countries) {
            if (!country.area.controlPointRect().intersects(view))
                continue;
            QPainterPath own; // a path caches as it is drawn, so threads cannot share one
            own.addPath(country.area);
            painter.fillPath(own, QColor(land[country.colour % land.size()]));
        }
    });
    forEachWorld([&](const QRectF& view) {
        drawLines(painter, world.borders, view, 0xa3978c, level < 2 ? 0.5 : 1);
        drawLines(painter, world.coasts, view, 0x6f9fb8, level < 2 ? 0.5 : 1);
    });
    // The painter must let go of the image before it is encoded.
    painter.end();

    QBuffer png;
    if (!image.save(&png, "PNG"))
        qFatal("Cannot encode a tile.");
    return png.data().toStdString();
}

Sample_data::Tile_cache drawWorld(const Countries& world) {
    for (const Countries::Country& country : world.countries)
        country.area.controlPointRect(); // cached now, before threads ask for it

    Sample_data::Tile_cache cache;
    cache.resolutions.clear();
    for (int level = 0; level < levelCount; ++level) {
        const int count = 1 << level;
        // The world's width is spread over 256 pixels at level 0 and 512 at level 1, so the
        // resolution halves with each level.
        cache.resolutions.push_back(2 * cache.mercator_edge / (tileSize * count));
        // Tiles are numbered row by row: at level 1, tile 3 is row 1, column 1. All the entries
        // are made here, so the threads below only fill values and never change the container.
        for (int tile = 0; tile < count * count; ++tile)
            cache.tiles[{level, tile / count, tile % count}];
    }
    // Returns when the last tile is drawn, so the references that the lambda holds stay valid.
    // Each call writes only to its own entry.
    QtConcurrent::blockingMap(cache.tiles,
                              [&](auto& tile) { tile.second = drawTile(world, tile.first); });
    // Taken after the drawing, since the images are empty until then.
    cache.thumbnail = cache.tiles.begin()->second;
    cache.service_description =
        R"({"contents": {"documentInfo": {"Title": "World"}, "copyrightText": "Made with Natural Earth"}})";
    return cache;
}

} // namespace

} // namespace Atlas

// Gives 0 on success, 2 for a wrong count of arguments and 1 if reading, drawing or writing fails.
int main(int count, char* arguments[]) {
    if (count != 3) {
        std::fputs("Usage: atlas <countries.json> <package.tpk>\n", stderr);
        return 2;
    }
    const QCoreApplication application(count, arguments);
    try {
        const auto world = Atlas::Countries::fromTopology(FileUtility::readFile(arguments[1]));
        const std::string package = Sample_data::zip(Atlas::drawWorld(world).package_files());
        if (FileUtility::writeFile(arguments[2], QByteArray::fromStdString(package)))
            return 0;
        std::fprintf(stderr, "Cannot write %s\n", arguments[2]);
    } catch (const std::exception& exception) {
        std::fprintf(stderr, "%s: %s\n", arguments[1], exception.what());
    }
    return 1;
}

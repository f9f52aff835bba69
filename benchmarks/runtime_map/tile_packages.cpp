/*
 * Provides the pictures and tile packages that the map benchmarks show. The first request for the
 * folder draws one picture per layer, repeats it for every tile of levels 0 to 5 and writes both
 * forms; later requests only return the path.
 */
#include "benchmarks/runtime_map/tile_packages.h"

#include "testing/temporary_folder.h"

#include <QBuffer>
#include <QPainter>

#include <mutex>

namespace {

// Layer 0 is opaque; the others are lines on transparent ground, as overlays are.
std::string tile_picture(int layer) {
    QImage image(256, 256, layer == 0 ? QImage::Format_RGB32 : QImage::Format_ARGB32);
    image.fill(layer == 0 ? Qt::darkGreen : Qt::transparent);
    QPainter painter(&image);
    painter.setPen(QPen(QColor::fromHsv(layer * 90, 255, 255), 3));
    for (int y = layer * 8; y < 256; y += 32)
        painter.drawLine(0, y, 255, 255 - y);
    painter.end();
    QBuffer buffer;
    image.save(&buffer, "PNG");
    return buffer.data().toStdString();
}

} // namespace

QString data_folder() {
    static const Testing::Temporary_folder folder;
    static std::once_flag written;
    std::call_once(written, [] {
        for (int layer = 0; layer < 4; ++layer) {
            const std::string picture = tile_picture(layer);
            Sample_data::Tile_cache cache;
            cache.resolutions.clear();
            for (int level = 0; level <= finest_level; ++level) {
                // At level 0 a tile of 256 pixels spans two edges, the whole world; each further
                // level halves the resolution.
                cache.resolutions.push_back(world_edge / (128 << level));
                // Level 2 has 1 << 4 = 16 tiles, and i = 6 becomes the indices 1 and 2.
                for (int i = 0; i < 1 << 2 * level; ++i)
                    cache.tiles[{level, i >> level, i % (1 << level)}] = picture;
            }
            folder.write(std::to_string(layer) + ".png", picture);
            folder.write(std::to_string(layer) + ".tpk", Sample_data::zip(cache.package_files()));
        }
    });
    return QString::fromStdString(folder.path());
}

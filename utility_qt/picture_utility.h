#pragma once

#include <QImage>

class QIODevice;

// Pictures from outside. A few bytes can claim any size, and Qt makes room for all of it.
namespace PictureUtility {

// Null for a picture that is damaged, that is far larger than its bytes make likely, or that names
// files. An empty format stands for what the bytes look like. An SVG, unless it is large, is drawn
// for a screen of that ratio, and the image has it as its own.
QImage read(QIODevice& device, const QByteArray& format = {}, qreal screenRatio = 1);
QImage read(const QByteArray& bytes, const QByteArray& format = {}, qreal screenRatio = 1);
// Null also for a device and a pipe, whose end may never come.
QImage readFile(const QString& path, const QByteArray& format = {}, qreal screenRatio = 1);

// For people to look at: as its camera was held, and within `most`. Null for what `read` refuses.
QImage readUpright(const QByteArray& bytes, QSize most = {2048, 2048});

// Whether `read` would refuse it for its size, or since it is dangerous.
bool isTooLarge(const QByteArray& bytes);

// Whether a PNG, JPEG, GIF or WebP lacks its end. Qt shows half a JPEG without a word.
bool isCutShort(const QByteArray& bytes);

// Whether it is an SVG that names other files, or that can end the process by its nesting, or a
// picture that holds whoever decodes or draws it for long. Qt opens what an SVG names, even a
// device that never comes to an end. `read` refuses all of them.
bool isDangerous(const QByteArray& bytes);

// With those of the pictures within an SVG. From their heads alone; 0 when those don't tell, and
// beyond any limit for a picture that is dangerous.
qint64 claimedPixels(const QByteArray& bytes);

} // namespace PictureUtility

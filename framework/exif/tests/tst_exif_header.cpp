/*
 * Checks the EXIF header by saving and reloading whole pictures, taken from data/ or made in
 * memory, and by giving raw bytes to the reader. The paths are relative, so the tests must run in
 * the folder that holds data/.
 */
#include "framework/exif/exif_info.h"
#include "utility_qt/file_utility.h"

#include <QtTest>

using Header = QExifImageHeader;

class ExifHeaderTest : public QObject {
    Q_OBJECT

private slots:
    void keepsEverythingThroughASave_data() {
        QTest::addColumn<QString>("source");
        QTest::newRow("II") << "data/little_endian.jpg";
        QTest::newRow("MM") << "data/big_endian.jpg";
    }

    void keepsEverythingThroughASave() {
        QFETCH(QString, source);
        const QTemporaryDir folder;
        const QString path = folder.filePath("photo.jpg");
        QVERIFY(QFile::copy(source, path));
        Header header(path);
        // 12:30:10.5, with the seconds as 105 / 10; the fraction must come back unreduced.
        const QVector<QExifURational> time{{12, 1}, {30, 1}, {105, 10}};
        header.setValue(Header::GpsTimeStamp, time);
        header.setValue(Header::Artist, QString("Ann Example"));
        QVERIFY(header.saveToJpeg(path));

        const Header saved(path);
        QCOMPARE(saved.extendedTags(), header.extendedTags());
        QCOMPARE(saved.value(Header::GpsTimeStamp).toRationalVector(), time);
        QCOMPARE(saved.value(Header::Artist).toString(), "Ann Example");
        QCOMPARE(saved.value(Header::UserComment).toString(), QString::fromUtf8("Zürich €"));
        QCOMPARE(saved.value(Header::DateTimeOriginal).toDateTime(),
                 QDateTime({2020, 5, 31}, {12, 30, 10}));
        QCOMPARE(saved.thumbnail().size(), QSize(4, 8)); // stored on its side
        QCOMPARE(QImage(path), QImage(source));

        const QByteArray before = FileUtility::readFile(path);
        // Too much for a segment's 16-bit length, so `withBlock` refuses before the file is
        // written, and its bytes must stay the same.
        header.setValue(Header::MakerNote, QByteArray(70'000, 'x'));
        QVERIFY(!header.saveToJpeg(path));
        QCOMPARE(FileUtility::readFile(path), before);
    }

    void givesAPlainPictureABlock() {
        QImage picture(4, 4, QImage::Format_RGB32);
        picture.fill(Qt::blue);
        QBuffer file;
        QVERIFY(file.open(QIODevice::ReadWrite) && picture.save(&file, "JPG"));
        Header header;
        // 8 bytes of head, 18 for an image directory with one pointer, and 6 for the empty
        // extended directory.
        QCOMPARE(header.size(), 32);
        header.setThumbnail(picture);
        QVERIFY(header.saveToJpeg(&file));
        Header saved;
        // The save leaves the buffer's position at its end.
        QVERIFY(file.seek(0) && saved.loadFromJpeg(&file));
        QCOMPARE(saved.thumbnail().size(), picture.size());
        QCOMPARE(QImage::fromData(file.data()).size(), picture.size());
    }

    void readsWhatCamerasWrite() {
        const auto textOf = [](const QByteArray& bytes) {
            return QExifValue::fromBlock(QExifValue::Ascii, bytes.size(), bytes, 0,
                                         QSysInfo::LittleEndian)
                .toString();
        };
        QCOMPARE(textOf(QByteArray("B\xC3\xA4ume\0", 7)), "Bäume");
        // Not valid as UTF-8, so the whole text is read as Latin-1.
        QCOMPARE(textOf(QByteArray("B\xE4ume\0", 6)), "Bäume");
        // All 12 bytes belong to the value: the last is dropped as the terminator, the other three
        // NULs as padding.
        QCOMPARE(textOf(QByteArray("Fieldcam\0\0\0\0", 12)), "Fieldcam");

        // Behind another block of the same kind, and with signed fractions.
        const QTemporaryDir folder;
        const QString path = folder.filePath("photo.jpg");
        QVERIFY(QFile::copy("data/little_endian.jpg", path));
        Header header(path);
        header.setValue(Header::GpsLatitude, QVector<QExifSRational>{{33, 1}, {30, 1}, {0, 1}});
        QVERIFY(header.saveToJpeg(path));
        QByteArray jpeg = FileUtility::readFile(path);
        // The length of 8 counts itself and the six characters, but not the marker.
        jpeg.insert(2, QByteArray("\xFF\xE1\0\x08http:/", 10));
        QVERIFY(FileUtility::writeFile(path, jpeg));
        // The fractions give 33 + 30 / 60 = 33.5; the sign is not in them.
        QCOMPARE(ExifInfo(path).gpsLatitude(), -33.5);
    }

    void trustsNoCountOrOffset() {
        QBuffer block;
        // The directory at 8 claims 65535 entries, but two follow. The first claims 4294967295
        // rationals at offset 8, where the 34 bytes have room for 26 / 8 = 3. The second's text
        // would lie past the end, and must come out empty.
        block.setData(QByteArray::fromHex("49492a00 08000000 ffff 0001 0500 ffffffff 08000000"
                                          "0f01 0200 ffffffff f0ffffff"));
        Header header;
        QVERIFY(block.open(QIODevice::ReadOnly) && header.read(&block));
        QCOMPARE(header.value(Header::ImageWidth).toRationalVector().size(), 3);
        QCOMPARE(header.value(Header::Make).toString(), "");
    }
};

QTEST_GUILESS_MAIN(ExifHeaderTest)
#include "tst_exif_header.moc"

#include "utility_qt/answer_text.h"
#include "utility_qt/debug_utility.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/json_utility.h"
#include "utility_qt/network_utility.h"
#include "utility_qt/picture_utility.h"
#include "utility_qt/plain_value.h"
#include "utility_qt/secret_utility.h"
#include "utility_qt/sent_secrets.h"
#include "utility_qt/string_utility.h"

#include <QImageWriter>
#include <QJSEngine>
#include <QJsonObject>
#include <QNetworkReply>
#include <QSslError>
#include <QtTest>

#include <csignal>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>
#include <zlib.h>

// As messages come that are logged while the program's static objects are destroyed.
struct LastMessage {
    ~LastMessage() {
        if (SecretUtility::masked(QString("token=abc")) != "token=***" ||
            !SecretUtility::isSecretName("token"))
            std::_Exit(EXIT_FAILURE);
    }
} lastMessage;

class UtilitiesTest : public QObject {
    Q_OBJECT

private slots:
    // The one has no end, and the other waits for somebody who writes.
    void requestsOpenNoDevices() {
        const QTemporaryDir folder;
        const QString pipe = folder.filePath("pipe"), file = folder.filePath("a b#.txt");
        QCOMPARE(mkfifo(QFile::encodeName(pipe), 0600), 0);
        QVERIFY(FileUtility::writeFile(file, "text"));
        const auto answer = [](const QString& path) {
            QNetworkAccessManager manager;
            const QUrl url = NetworkUtility::withoutDevice(QUrl::fromLocalFile(path));
            QNetworkReply* reply = manager.get(QNetworkRequest(url));
            QSignalSpy(reply, &QNetworkReply::finished).wait();
            return std::pair(reply->error() == QNetworkReply::NoError, reply->readAll());
        };
        QCOMPARE(answer(file), std::pair(true, QByteArray("text")));
        for (const QString& path : {pipe, QString("/dev/zero")})
            QCOMPARE(answer(path), std::pair(false, QByteArray()));
    }

    // Other accounts may write to a shared folder, and prepare what an app will open there.
    void ownFilesLeadNowhereElse() {
        const QTemporaryDir folder;
        const QString mine = folder.filePath("notes"), absent = folder.filePath("absent");
        QVERIFY(FileUtility::writeFile(mine, "my notes"));
        const auto link = [&](const char* name, const QString& target) {
            QVERIFY(QFile::link(target, folder.filePath(name)));
        };
        link("link", mine);
        link("dangling", absent);
        QCOMPARE(::link(QFile::encodeName(mine), QFile::encodeName(folder.filePath("twin"))), 0);
        QCOMPARE(mkfifo(QFile::encodeName(folder.filePath("pipe")), 0600), 0);
        QVERIFY(FileUtility::writeFile(folder.filePath("part"), "0123"));
        if (::geteuid() == 0) { // only root can give a file away
            QVERIFY(FileUtility::writeFile(folder.filePath("anothers"), "bait"));
            QCOMPARE(::chown(QFile::encodeName(folder.filePath("anothers")), 12345, 12345), 0);
            QVERIFY(!FileUtility::isOwn(folder.filePath("anothers")));
        }
        for (const auto& [name, held] : {std::pair("link", ""),
                                         {"dangling", ""},
                                         {"twin", ""},
                                         {"pipe", ""},
                                         {"anothers", ""},
                                         {"part", "0123"}}) {
            QFile file(folder.filePath(name));
            QVERIFY2(FileUtility::openOwn(file), name);
            QCOMPARE(file.readAll(), QByteArray(held));
            QCOMPARE(file.write("new"), 3);
            file.close();
            QVERIFY2(FileUtility::isOwn(file.fileName()), name);
        }
        QCOMPARE(FileUtility::readFile(mine), "my notes");
        QVERIFY(!QFile::exists(absent));

        if (::geteuid() == 0) {
            QCOMPARE(::chmod(QFile::encodeName(folder.path()), 01777), 0);
            link("trap", mine);
            QVERIFY(FileUtility::writeFile(folder.filePath("trap"), "my own link"));
            QCOMPARE(::lchown(QFile::encodeName(folder.filePath("trap")), 12345, 12345), 0);
            QVERIFY(!FileUtility::writeFile(folder.filePath("trap"), "a trap"));
            QCOMPARE(FileUtility::readFile(mine), "my own link");
        }
        QFile taken(folder.path());
        QVERIFY(!FileUtility::openOwn(taken));
    }

    // As a program in C++ hands them to its QML.
    void valuesOfQtTypesBecomePlain() {
        const QVariantMap map{{"a", 1.5}};
        const std::pair<QVariant, QVariant> cases[] = {
            {QVariantHash{{"a", 1.5}}, map},
            {QJsonObject{{"a", 1.5}}, map},
            {QVariantMap{{"list", QVariantList{QByteArray("\xc3\xa9")}}},
             QVariantMap{{"list", QVariantList{"é"}}}},
            {QVariant::fromValue(QList<int>{1, 2}), QVariantList{1, 2}},
            {QTime(8, 30), "08:30:00.000"},
            {QUrl("file:///a"), "file:///a"},
            {QFont("Serif"), QFont("Serif").toString()}};
        for (const auto& [given, expected] : cases) {
            const PlainValue plain(given);
            QVERIFY2(!plain.isRefused(), given.typeName());
            QCOMPARE(plain.value(), expected);
        }
        const PlainValue refused(QVariantMap{{"a", QVariantList{1, QByteArray("\xff")}}});
        QCOMPARE(refused.refusal(), "a[1] holds bytes that are no text");
    }

    void expandsLeadingVariables() {
        FileUtility::setHomePath("/home/ann");
        FileUtility::setPathVariable("docs", "/d");
        const std::pair<QString, QString> cases[] = {{"~", "/home/ann"},
                                                     {"~/a", "/home/ann/a"},
                                                     {"~docs/a", "/d/a"},
                                                     {"$docs", "/d"},
                                                     {"$docs\\b", "/d\\b"},
                                                     {"$docs\\b/c", "/c"},
                                                     {"$/x", "/x"},
                                                     {"$unknown/x", "/x"},
                                                     {"a/$docs", "a/$docs"},
                                                     {"$TEMP/x", QDir::tempPath() + "/x"},
                                                     {"file:///a%20b", "/a b"},
                                                     {"qrc:/a/b", ":/a/b"}};
        QTest::ignoreMessage(QtWarningMsg,
                             QRegularExpression("relative path \"a/\\$docs\" counts"));
        for (const auto& [path, resolved] : cases)
            QCOMPARE(FileUtility::resolvedPath(path), resolved);
        QCOMPARE(FileUtility::resolvedPath(QUrl("~/a%20b")), "/home/ann/a b");
        QCOMPARE(FileUtility::resolvedPath(QUrl("/photo #2?.jpg")), "/photo #2?.jpg");
        QCOMPARE(FileUtility::resolvedPath(QUrl("qrc:/images/a.png")), ":/images/a.png");
        QCOMPARE(FileUtility::pathUrl(":/a/b"), QUrl("qrc:///a/b"));
    }

    void prefersProcessToSettingsToEnvironment() {
        QCoreApplication::setOrganizationName("Test");
        qputenv("maps", "/environment");
        QCOMPARE(FileUtility::pathVariable("maps"), "/environment");
        QCOMPARE(FileUtility::pathVariable("maps", {}, false), "");
        QSettings().setValue("Kartix/Runtime/pathVariables/maps", " /stored ");
        FileUtility::setPathVariable("maps", "/process");
        QCOMPARE(FileUtility::pathVariablesMap()["maps"], "/process");
        FileUtility::setPathVariable("maps", {});
        QCOMPARE(FileUtility::pathVariable("maps"), "/stored");
    }

    void aFailedWriteKeepsTheOldFile() {
        const QTemporaryDir folder;
        const QString path = folder.filePath("notes");
        QVERIFY(FileUtility::writeFile(path, "old"));
        rlimit usual;
        getrlimit(RLIMIT_FSIZE, &usual);
        const rlimit tight{100, usual.rlim_max};
        std::signal(SIGXFSZ, SIG_IGN);
        setrlimit(RLIMIT_FSIZE, &tight);
        const bool written = FileUtility::writeFile(path, QByteArray(200, 'x'));
        setrlimit(RLIMIT_FSIZE, &usual);
        QVERIFY(!written);
        QCOMPARE(FileUtility::readFile(path), "old");
    }

    void listingEndsAtALinkToAnAncestor() {
        const QTemporaryDir folder;
        QVERIFY(FileUtility::mkpath(folder.filePath("a/b")));
        for (const char* name : {"a/b/deep", "top", ".hidden"})
            QVERIFY(FileUtility::writeFile(folder.filePath(name), {}));
        QVERIFY(QFile::link(folder.path(), folder.filePath("a/up")));
        QCOMPARE(FileUtility::dirEntryList(QDir(folder.path())), QStringList({"a/b/deep", "top"}));
    }

    void readsNoNamedPipe() {
        const QTemporaryDir folder;
        const QString path = folder.filePath("pipe");
        QCOMPARE(::mkfifo(QFile::encodeName(path), 0600), 0);
        QVERIFY(FileUtility::readFile(path).isNull()); // would wait for ever
        QVERIFY(PictureUtility::readFile(path).isNull());
    }

    void aFileFromOutsideIsSeenForWhatItIs() {
        const std::pair<const char16_t*, const char16_t*> cases[] = {
            {u"Oak 1.jpg", u"Oak 1.jpg"},
            {u"Žába.jpg", u"Žába.jpg"},
            {u"می\u200cروم.jpg", u"می\u200cروم.jpg"},
            {u".bashrc", u"bashrc"},
            {u"\u200f..\u200e.profile", u"profile"},
            {u"photo\u202egpj.desktop", u"photogpj.desktop"},
            {u"a\n\u001b[2Jb.jpg", u"a[2Jb.jpg"},
            {u"C:\\photos\\a.jpg", u"a.jpg"},
            {u"../.bashrc", u""},
            {u"/etc/passwd", u""},
            {u"..\\..", u""},
            {u"...", u""},
            {u"", u""},
        };
        for (const auto& [name, visible] : cases)
            QCOMPARE(FileUtility::visibleFileName(QString::fromUtf16(name)),
                     QString::fromUtf16(visible));
    }

    void showsNoPictureThatNamesFiles() {
        const QTemporaryDir folder;
        const QString photo = folder.filePath("photo.png");
        QVERIFY(QImage(9, 9, QImage::Format_RGB32).save(photo));
        const auto picture = [](const QString& source) {
            return QString(
                       "<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9' xmlns:xlink="
                       "'http://www.w3.org/1999/xlink'><image xlink:href='%1'/></svg>")
                .arg(source)
                .toUtf8();
        };
        const auto within = [&](const QByteArray& bytes) {
            return picture("data:image;base64," + QString::fromLatin1(bytes.toBase64()));
        };
        QVERIFY(!PictureUtility::read(within(FileUtility::readFile(photo))).isNull());
        QVERIFY(PictureUtility::read(picture(photo)).isNull());
        QVERIFY(PictureUtility::read(within(picture(photo)), "JPG").isNull());
        // Qt takes what follows the last "base64,", and doesn't ask for the prefix's declaration.
        QVERIFY(PictureUtility::read(
                    picture("data:,AA,base64," + QString::fromLatin1(picture(photo).toBase64())))
                    .isNull());
        QVERIFY(PictureUtility::read("<svg width='9' height='9'><image xlink:href='" +
                                     photo.toUtf8() + "'/></svg>")
                    .isNull());
        QVERIFY(PictureUtility::isDangerous("<svg>" + QByteArray("<g>").repeated(100000)));
        QVERIFY(PictureUtility::isTooLarge(picture("/dev/ptmx"))); // whose end never comes
        QCOMPARE(PictureUtility::read(picture(""), {}, 2).size(), QSize(18, 18));
        QCOMPARE(PictureUtility::readFile(photo, {}, 2).size(), QSize(9, 9));
    }

    void showsNoPictureThatHoldsItsDecoder() {
        const auto encoded = [](const char* format) {
            QBuffer file;
            QImageWriter writer(&file, format);
            writer.setProgressiveScanWrite(true);
            writer.write(QImage(9, 9, QImage::Format_RGB32));
            return file.data();
        };
        const auto number = [](quint32 value) {
            value = qToBigEndian(value);
            return QByteArray(reinterpret_cast<const char*>(&value), sizeof value);
        };
        const auto withTexts = [&](int count, const QByteArray& head, int length) {
            const QByteArray text = head + qCompress(QByteArray(length, 'a')).mid(4);
            const auto sum = crc32(0, reinterpret_cast<const Bytef*>(text.data()), text.size());
            const QByteArray chunk = number(text.size() - 4) + text + number(sum);
            constexpr int behindHeader = 33;
            return encoded("PNG").insert(behindHeader, chunk.repeated(count));
        };
        const QByteArray plain("zTXtName\0\0", 10), wide("iTXtName\0\1\0en\0Name\0", 19);
        const auto withScans = [&](int count) {
            const QByteArray whole = encoded("JPG");
            const int scan = whole.lastIndexOf("\xFF\xDA"), end = whole.size() - 2;
            return whole.left(scan) + whole.mid(scan, end - scan).repeated(count) + whole.mid(end);
        };
        for (const QByteArray& usual :
             {withTexts(20, plain, 50'000), withTexts(20, wide, 50'000), withScans(20)})
            QVERIFY(!PictureUtility::read(usual).isNull());
        const auto dotOnScreen = [](const char* widthAndHeight) {
            return QByteArray("GIF89a") + widthAndHeight + QByteArray(1, char(0x80)) +
                   QByteArray("\0\0\0\0\0\xFF\xFF\xFF,\0\0\0\0\1\0\1\0\0\2\2D\1\0;", 24);
        };
        QVERIFY(!PictureUtility::read(dotOnScreen("\1\1\1\1")).isNull());
        for (const QByteArray& hostile :
             {withTexts(20, plain, 1'000'000), withTexts(20, wide, 1'000'000), withScans(200),
              dotOnScreen("\1\x40\1\x40")})
            QVERIFY(PictureUtility::read(hostile).isNull());

        const auto bitmap = [](const char* size) {
            return "/* Dots */\n#define x_width " + QByteArray(size) + "\n#define x_height " +
                   size +
                   "\nstatic char x_bits[] = {\n0x01, 0x02, 0x04, 0x08, 0x10, 0x20, 0x40, 0x80};\n";
        };
        QCOMPARE(PictureUtility::read(bitmap("8")).size(), QSize(8, 8));
        QVERIFY(PictureUtility::isDangerous(bitmap("32767")));
    }

    void showsNoSvgThatTakesTooMuch() {
        const auto svg = [](const QByteArray& inner, int side = 200) {
            const QByteArray length = QByteArray::number(side);
            return "<svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink="
                   "'http://www.w3.org/1999/xlink' width='" +
                   length + "' height='" + length + "'>" + inner + "</svg>";
        };
        const auto within = [&](const QByteArray& bytes) {
            return "<image width='9' height='9' xlink:href='data:image/png;base64," +
                   bytes.toBase64() + "'/>";
        };
        const auto png = [](int side) {
            QImage picture(side, side, QImage::Format_Mono);
            picture.fill(0);
            QBuffer file;
            picture.save(&file, "PNG");
            return file.data();
        };
        const auto scribble = [](int points) {
            QByteArray line = "M0 0";
            for (int i = 1; i < points; ++i)
                line += 'L' + QByteArray::number(i * 119 % 200) + ' ' +
                        QByteArray::number(i * 129 % 200);
            return line;
        };
        const auto path = [](const QByteArray& line, const char* look) {
            return "<path d='" + line + "' " + look + "/>";
        };
        const auto repeated = [](int levels, int times) {
            QByteArray groups = "<g id='g0'><path d='M0 0h9v9z'/></g>";
            for (int i = 1; i < levels; ++i)
                groups +=
                    "<g id='g" + QByteArray::number(i) + "'>" +
                    ("<use xlink:href='#g" + QByteArray::number(i - 1) + "'/>").repeated(times) +
                    "</g>";
            return groups;
        };
        const auto styled = [](int rules) {
            return "<style>" + QByteArray(".a{fill:red}").repeated(rules) + "</style>" +
                   QByteArray("<path class='a' d='M0 0h9v9z'/>").repeated(rules);
        };
        const QByteArray line = "fill='none' stroke='red' stroke-width='5'";
        const QByteArray dashes = line + " stroke-dasharray='0.01'";

        const std::pair<const char*, QByteArray> usual[] = {
            {"pictures", svg(within(png(1000)).repeated(20))},
            {"a picture in a picture", svg(within(svg(within(png(1000)))))},
            {"a line", svg(path(scribble(1000), line))},
            {"an area", svg(path(scribble(1000), "fill='red'"))},
            {"dashes", svg(path(scribble(300), line + " stroke-dasharray='4'"))},
            {"repetitions", svg(repeated(4, 10))},
            {"rules", svg(styled(300))},
        };
        for (const auto& [name, picture] : usual)
            QVERIFY2(!PictureUtility::read(picture).isNull(), name);

        const std::pair<const char*, QByteArray> hostile[] = {
            {"a large picture", svg(within(png(9000)))},
            {"many pictures", svg(within(png(4000)).repeated(20))},
            {"a large picture in a picture", svg(within(svg(within(png(9000)))))},
            {"a line", svg(path(scribble(30000), line))},
            {"lines in pictures", svg(within(svg(path(scribble(5000), line))).repeated(20))},
            {"an area", svg(path(scribble(30000), "fill='red'"))},
            {"dashes", svg(path(scribble(3000), dashes))},
            {"many layers", svg(path("M0 0h4000v4000h-4000z", "fill='red'").repeated(999), 4000)},
            {"repetitions", svg(repeated(7, 60))},
            {"a chain", svg(repeated(100000, 1))},
            {"rules", svg(styled(9000))},
        };
        for (const auto& [name, picture] : hostile)
            QVERIFY2(PictureUtility::read(picture).isNull(), name);
    }

    void readsJsonAsScriptsExpectIt() {
        const QString json = R"({"a":null,"b":[null,{"c":null}],"n":7})";
        const QVariantMap plain = JsonUtility::toVariantMap(json.toUtf8(), false);
        QVERIFY(plain.contains("a") && !plain["a"].isValid());
        QCOMPARE(plain["n"].userType(), QMetaType::Double);
        QCOMPARE(JsonUtility::toString(plain), json);

        const QVariantMap converted = JsonUtility::toVariantMap(json);
        QJSEngine engine;
        QVERIFY(engine.toScriptValue(converted).property("b").property(1).property("c").isNull());
        QCOMPARE(JsonUtility::toString(converted), json);
        QCOMPARE(JsonUtility::toVariant(QString("[1,2]")).toList().size(), 2);
        QCOMPARE(JsonUtility::toVariant(QString("{")), QVariant(QVariantMap()));
        QCOMPARE(JsonUtility::toVariant(QString(" 12\n")), QVariant(12.0));
        QCOMPARE(JsonUtility::toVariant(QString("\"shut, \\\"today\\\"\"")),
                 QVariant("shut, \"today\""));
        QCOMPARE(JsonUtility::toVariant(QString("null")), QVariant::fromValue(nullptr));
        QCOMPARE(JsonUtility::toVariant(QString("12, 13")), QVariant(QVariantMap()));
    }

    void tellsWhatJsonWouldFillTheMemory() {
        const QByteArray large = '[' + QByteArray("[0],").repeated(4000000) + "0]";
        QVERIFY(JsonUtility::isTooLarge(large));
        QVERIFY(JsonUtility::toVariant(large, false).toList().isEmpty());
        QVERIFY(!JsonUtility::isTooLarge(QByteArray("[13.2573123,53.5514876],").repeated(300000)));
    }

    void tellsThatAPictureIsCutShort() {
        QImage picture(60, 40, QImage::Format_RGB32);
        for (int i = 0; i < 60 * 40; ++i)
            picture.setPixel(i % 60, i / 60, i * 7919 % 0xFFFFFF);
        for (const char* const format : {"PNG", "JPG"}) {
            QBuffer file;
            QVERIFY(picture.save(&file, format));
            const QByteArray whole = file.data();
            QVERIFY(!PictureUtility::isCutShort(whole));
            QVERIFY(!PictureUtility::isCutShort(whole + "what a camera puts behind it"));
            for (const int size : {10, 100, whole.size() / 2, whole.size() - 8})
                QVERIFY2(PictureUtility::isCutShort(whole.left(size)), format);
        }
    }

    void tellsThatXmlIsCutShort() {
        struct Reply : QNetworkReply {
            void abort() override {}
            qint64 readData(char*, qint64) override { return -1; }
        } reply;
        const QByteArray whole =
            "<?xml version='1.0'?>\n<!-- <ann@a.example>, <bob@b.example> -->\n<!DOCTYPE map [\n"
            "<!ELEMENT a EMPTY> <!ELEMENT b EMPTY> ]>\n<map><a/><b/></map>\n";
        QVERIFY(!NetworkUtility::isCutShort(reply, whole));
        QVERIFY(NetworkUtility::isCutShort(reply, whole.left(whole.size() - 8)));
    }

    void tellsWhatACertificateMayMean() {
        struct Reply : QNetworkReply {
            Reply() { setError(SslHandshakeFailedError, "SSL handshake failed"); }
            void abort() override {}
            qint64 readData(char*, qint64) override { return -1; }
        } reply;
        AnswerText::watchCertificate(&reply);
        QCOMPARE(AnswerText::certificateHint(reply), QString()); // no encryption in common
        emit reply.sslErrors({QSslError(QSslError::CertificateNotYetValid)});
        QVERIFY(AnswerText::certificateHint(reply).contains("clock"));
        emit reply.sslErrors(
            {QSslError(QSslError::CertificateExpired), QSslError(QSslError::HostNameMismatch)});
        QVERIFY(AnswerText::certificateHint(reply).contains("sign in"));
    }

    void convertsEncodings() {
        const QString text = QString::fromUtf8("é€");
        QCOMPARE(StringUtility::toStringData(text, StringUtility::Latin1), "\xE9?");
        QCOMPARE(StringUtility::toStringData(text, StringUtility::Utf16).toHex(), "e900ac20");
        QCOMPARE(
            StringUtility::toString(QByteArray::fromHex("feff00e920ac41"), StringUtility::Utf16),
            text);
        QCOMPARE(StringUtility::toString(QByteArray("a\0b", 3), StringUtility::Utf8), "a");
        QJSEngine engine;
        const QByteArray bytes("\0\xFF", 2);
        QCOMPARE(StringUtility::toValueData(engine.toScriptValue(bytes), StringUtility::Utf8),
                 bytes);
    }

    void modulesKeepEachOthersLoggingRules() {
        const QString folder =
            QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/QtProject";
        QVERIFY(FileUtility::mkpath(folder));
        QVERIFY(FileUtility::writeFile(
            folder + "/qtlogging.ini",
            "[rules]\nKartix.Runtime.Map.debug=true\nKartix.Runtime.Portal.debug=true\n"));
        const QLoggingCategory map("Kartix.Runtime.Map"), portal("Kartix.Runtime.Portal"),
            layer("Kartix.Runtime.Layer"), framework("Kartix.Velmora.Core");
        DebugUtility::setFilterRules("framework", "Kartix.Velmora.* = false");
        DebugUtility::setAllEnabled("Kartix.Runtime", false);
        DebugUtility::loadLoggingFilterRules("kartix.runtime");
        QVERIFY(map.isDebugEnabled() && portal.isDebugEnabled());
        QVERIFY(!layer.isWarningEnabled() && layer.isCriticalEnabled());
        QVERIFY(!framework.isDebugEnabled());
        DebugUtility::setAllEnabled("Kartix.Runtime", false);
        QVERIFY(!map.isDebugEnabled());
    }

    void masksSecrets() {
        const std::pair<QString, QString> cases[] = {
            {"Error transferring https://h/a?f=json&token=abc - server replied: Not Found",
             "Error transferring https://h/a?f=json&token=*** - server replied: Not Found"},
            {"code=x1&client_secret=s&refresh_token=r&zipcode=5",
             "code=***&client_secret=***&refresh_token=***&zipcode=5"},
            {"{\"code\":498,\"token\" : \"a\\\"b\",\"tokenServiceUrl\":\"u\"}",
             R"({"code":498,"token" : "***","tokenServiceUrl":"u"})"},
            {"Authorization: Basic YW5uOnB3, Accept: a", "Authorization: Basic ***, Accept: a"},
            {"Authorization=Bearer YW5uOnB3", "Authorization=*** ***"},
            {"Authorization: Digest username=\"a\", response=\"b\"\nf=json",
             "Authorization: Digest ***\nf=json"},
            {"http://ann:p@w@proxy:3128/", "http://ann:***@proxy:3128/"},
            {"http://h/a?pwd=1&key=2&X-Amz-Signature=3&subscription-key=4&sig=5&pass=6&monkey=7",
             "http://h/a?pwd=***&key=***&X-Amz-Signature=***&subscription-key=***&sig=***&pass=***"
             "&monkey=7"},
            {"http://h/a?url=http%3A%2F%2Fg%2F%3Ftoken%3Dabc%26f%3Djson&x=1",
             "http://h/a?url=http%3A%2F%2Fg%2F%3Ftoken%3D***%26f%3Djson&x=1"},
            {R"({'token': 'abc'} {\"token\":\"abc\",\"f\":1})",
             R"({'token': '***'} {\"token\":\"***\",\"f\":1})"},
            {"X-Api-Key: abc123, token: abc123, but Invalid token: expired",
             "X-Api-Key: ***, token: ***, but Invalid token: expired"},
            {"Cookie: a=b; c=d", "Cookie: ***"},
            {R"({"Set-Cookie":"a=b; Path=/","Accept":"*"} {\"cookie\":[\"a=b\",\"c=d\"],\"f\":[1]})",
             R"({"Set-Cookie":"***","Accept":"*"} {\"cookie\":[***],\"f\":[1]})"},
            {R"({"Subscription-Key":"abc","key":"id","code":"498"})",
             R"({"Subscription-Key":"***","key":"id","code":"498"})"},
            {"<s:password>abc</s:password> <access_token type='a'>abc</access_token> <b>c</b>",
             "<s:password>***</s:password> <access_token type='a'>***</access_token> <b>c</b>"},
            {"http://h/token/abc123/a.png http://h/token/revoke/7",
             "http://h/token/***/a.png http://h/token/revoke/7"},
            {"http://h/?token[]=abc&access_token%5B0%5D=abc&x[]=1",
             "http://h/?token[]=***&access_token%5B0%5D=***&x[]=1"}};
        for (const auto& [text, masked] : cases)
            QCOMPARE(SecretUtility::masked(text), masked);
        QCOMPARE(SecretUtility::masked(QUrl("http://h/?password=a b")), "http://h/?password=***");
        const QString endless = QString("token:").repeated(200'000); // must not take hours
        QCOMPARE(SecretUtility::masked(endless), endless);
        const QVariantMap nested{{"oAuth", QVariantMap{{"clientSecret", "s"}, {"clientId", "i"}}}};
        QCOMPARE(JsonUtility::toString(SecretUtility::masked("json", nested).toMap()),
                 R"({"oAuth":{"clientId":"i","clientSecret":"***"}})");
    }

    void hidesWhatRequestsHaveCarried() {
        QNetworkRequest request(QUrl("https://h/a?f=json&token=AbC123dEf456GhI789&user=ann"));
        request.setRawHeader("X-Api-Key", "k3y-of-maps");
        SentSecrets::note(request);
        QCOMPARE(SentSecrets::hiddenIn("AbC123dEf456GhI789"),
                 "AbC123dEf456GhI789"); // no log is open
        SentSecrets::setLogging(true);
        SentSecrets::note(request, "username=ann&password=a+b%26%22c%22&f=json");
        SentSecrets::note(request, R"({"user": {"name": "ann", "refreshToken": "r3fresh/me"}})");
        const std::pair<const char*, const char*> cases[] = {
            {"Your token AbC123dEf456GhI789 has expired, ann", "Your token *** has expired, ann"},
            {"<t>AbC123dEf456GhI789</t> /t/abc123def456ghi789/x.png", "<t>***</t> /t/***/x.png"},
            {"Cut off: AbC123dEf456Gh", "Cut off: ***"},
            {"k3y-of-maps", "***"},
            {R"(a b&"c" a%20b%26%22c%22 a+b%26%22c%22 a%2520b%2526%2522c%2522 a b%26%22c%22)",
             "*** *** *** *** ***"},
            {R"(a b&amp;&quot;c&quot; a b&\"c\" r3fresh/me)", "*** *** ***"}};
        for (const auto& [text, hidden] : cases)
            QCOMPARE(SentSecrets::hiddenIn(text), hidden);
        SentSecrets::setLogging(false);
        QCOMPARE(SentSecrets::hiddenIn("k3y-of-maps"), "k3y-of-maps");
    }

    void secretsStayWithTheirOrigin() {
        const std::tuple<const char*, const char*, bool> cases[] = {
            {"https://H/a", "https://h:443/b", true}, {"http://h/", "https://h/", true},
            {"https://h/", "http://h/", false},       {"https://h/", "https://h:8443/", false},
            {"https://h/", "https://a.h/", false},    {"file:///a", "file:///a", false}};
        for (const auto& [owner, target, allowed] : cases)
            QVERIFY2(SecretUtility::mayReceiveSecretOf(QUrl(target), QUrl(owner)) == allowed,
                     target);
    }
};

QTEST_GUILESS_MAIN(UtilitiesTest)
#include "tst_utilities.moc"

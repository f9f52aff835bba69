/*
 * Checks readEntryName() with names as bytes in hex. One test goes through a table of system
 * languages, with neither a UTF-8 mark nor an extra field; the other gives a name in an extra
 * field beside the old one.
 */
#include "framework/zip/entry_name.h"

#include <QtTest>

// The bytes are Python's, from its codecs cp932, cp949, cp950, gbk, cp866, cp852, cp850,
// cp857 and cp775.
class EntryNameTest : public QObject {
    Q_OBJECT

private slots:
    void isReadAsTheSystemsLanguageWritesIt_data() {
        QTest::addColumn<QString>("locale");
        QTest::addColumn<QByteArray>("hex");
        QTest::addColumn<QString>("name");
        QTest::newRow("Japanese") << "ja_JP" << QByteArray("975c92e8955c2f835c2e637376")
                                  << "予定表/ソ.csv";
        // 955c is one character, whose second byte equals a backslash and must stay. The 5c after
        // it is a real one and becomes '/'.
        QTest::newRow("backslash") << "ja_JP" << QByteArray("955c5c61") << "表/a";
        QTest::newRow("Korean") << "ko_KR" << QByteArray("c7a5c1f62e747874") << "표지.txt";
        QTest::newRow("Taiwan") << "zh_TW" << QByteArray("b35ca55cbb5c2e747874") << "許功蓋.txt";
        QTest::newRow("China") << "zh_CN" << QByteArray("cad5bedd2e747874") << "收据.txt";
        QTest::newRow("Russian") << "ru_RU" << QByteArray("8ee2e7f1e22e747874") << "Отчёт.txt";
        QTest::newRow("Polish") << "pl_PL" << QByteArray("57a26a742e747874") << "Wójt.txt";
        // Here 5c follows e1, a character of the upper half. In a page with one byte for each
        // character that is ambiguous, so the backslash stays.
        QTest::newRow("German") << "de_DE" << QByteArray("4d81e15c612e747874") << "Müß\\a.txt";
        QTest::newRow("Brazil") << "pt_BR" << QByteArray("53c66f204a6fc66f2e747874")
                                << "São João.txt";
        QTest::newRow("Turkish") << "tr_TR" << QByteArray("98a79f8d2e747874") << "İğşı.txt";
        QTest::newRow("Lithuanian") << "lt_LT" << QByteArray("cf656dd36c61706973") << "Žemėlapis";
        // 8120 is no character in Shift_JIS, so the name falls back to IBM437, where 81 is "ü".
        QTest::newRow("no Japanese") << "ja_JP" << QByteArray("4d8120") << "Mü ";
        QTest::newRow("UTF-8") << "ja_JP" << QByteArray("c3a92e747874") << "é.txt";
    }
    void isReadAsTheSystemsLanguageWritesIt() {
        QFETCH(QString, locale);
        QFETCH(QByteArray, hex);
        QFETCH(QString, name);
        const EntryName read = readEntryName(QByteArray::fromHex(hex), {}, false, QLocale(locale));
        QCOMPARE(read.text, name);
        // Only the UTF-8 row is read without a guess.
        QCOMPARE(read.guess.isEmpty(), name == "é.txt");
    }

    // As some programs write one beside the other. The first field is of another kind.
    void isTakenFromTheExtraFieldWhileThatFits() {
        const QByteArray old = QByteArray::fromHex("955c2e637376");
        // A block of 5 bytes to skip, then one of 12: the version, four bytes of checksum over
        // `old`, and seven of UTF-8.
        const QByteArray extra =
            QByteArray::fromHex("55540500010000000075700c0001d15782b6e8a1a82e637376");
        const QLocale german("de_DE");
        QCOMPARE(readEntryName(old, extra, false, german).text, QString("表.csv"));
        QCOMPARE(readEntryName("renamed.csv", extra, false, german).text, QString("renamed.csv"));
        // One byte short of its noted size, the block is passed over, and the old name is read in
        // the German page.
        QCOMPARE(readEntryName(old, extra.chopped(1), false, german).text, QString("ò\\.csv"));
    }
};

QTEST_GUILESS_MAIN(EntryNameTest)
#include "tst_entry_name.moc"

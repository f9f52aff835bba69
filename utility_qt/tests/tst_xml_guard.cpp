#include "utility_qt/xml_guard.h"

#include <QTest>

class TestXmlGuard : public QObject {
    Q_OBJECT

private slots:
    void tellsDangerFromUsualDocuments() {
        QString attributes;
        for (int i = 0; i < 2000; ++i)
            attributes += QString(" a%1=''").arg(i);
        const auto typed = [](const QString& declarations, const QString& content) {
            return "<!DOCTYPE a SYSTEM 'a.dtd' [" + declarations + "]><a>" + content + "</a>";
        };
        const QString open = QString("<a>").repeated(600);
        for (const QString& usual :
             {typed("<!ELEMENT Vendor EMPTY><!ENTITY c 'A &amp; B &#169;'>", "&c;"),
              typed("", "<!--" + open + "--><![CDATA[" + open + "]]>" +
                            QString("<b c='>'/><b></b>").repeated(600)),
              "<a b='" + QString("c=d;").repeated(2000) + "'/>"})
            QCOMPARE(XmlGuard::dangerIn(usual), "");
        for (const QString& hostile :
             {open, "<a" + attributes + "/>", QString("<a b='/>'>").repeated(600),
              typed("<!ENTITY e ''><!ENTITY f '&e;&e;'>", "&f;"),
              typed("<!ENTITY % p '&#60;!ELEMENT a (((b)))>'>%p;", ""),
              typed("<!ENTITY e '&#060;a>'>", "&e;"), typed("<!ENTITY e '&#65596;a>'>", "&e;"),
              typed("<!ENTITY e '&#xA003C;a>'>", "&e;"),
              typed("<!ELEMENT a " + QString(600, '(') + ">", ""),
              typed("<!ATTLIST b" + QString(" c CDATA ''").repeated(1000) + ">",
                    QString("<b/>").repeated(2000)),
              "<a>" + QString("<b c='' d=''/>").repeated(500'001) + "</a>",
              typed("<!ENTITY e '" + QString(5000, 'x') + "'>", QString("&e;").repeated(5000))})
            QVERIFY2(!XmlGuard::dangerIn(hostile).isEmpty(), qPrintable(hostile.left(80)));
    }

    void writesOutWideCharacters() {
        const QString literal = "<!-- &#x1F332; --><![CDATA[&#127794;]]><?p &#x1F332;?>";
        QCOMPARE(XmlGuard::withWideCharacters("<a b='&#x1F332;&#65;'>" + literal +
                                              "&#127794; &#x110000; &#x; &#"),
                 "<a b='🌲&#65;'>" + literal + "🌲 &#x110000; &#x; &#");
    }

    void decodesAsTheDocumentSays() {
        QVERIFY(XmlGuard::decoded("<?xml version='1.0' encoding='ISO-8859-1'?><Z\xFCrich/>")
                    .endsWith("<Zürich/>"));
        QCOMPARE(XmlGuard::decoded("<Zürich/>"), "<Zürich/>");
        QCOMPARE(XmlGuard::decoded(QByteArray("<\0a\0/\0>\0", 8)), "<a/>");
    }
};

QTEST_GUILESS_MAIN(TestXmlGuard)
#include "tst_xml_guard.moc"

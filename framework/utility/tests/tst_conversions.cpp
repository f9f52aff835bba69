/*
 * Pins down exact results of the XML, enumeration and colour helpers, above all at their limits.
 * The XML cases compare whole JSON texts, so they also fix the names and the order of the members.
 */
#include "framework/utility/binary_data.h"
#include "framework/utility/color_utility.h"
#include "framework/utility/enum_utility.h"
#include "framework/utility/xml_utility.h"
#include "utility_qt/json_utility.h"

#include <QtTest>

class ConversionsTest : public QObject {
    Q_OBJECT

private slots:
    void xml() {
        const auto json = [](const QString& xml, const QVariantMap& options = {}) {
            // Apostrophes spare the expected texts their escapes. A QVariantMap sorts its keys, so
            // members appear in that order and not as in the XML.
            return JsonUtility::toString(XmlUtility::toVariantMap(xml, options)).replace('"', '\'');
        };
        // Without its prefix `k:i` shares a name with the later `i`, so both form a list and get
        // an index in `#nodes`. The comment and `t` occur once and get none.
        QCOMPARE(json("<s id='7'><!--c--> <k:i n='1'>oak</k:i><t><![CDATA[a<b]]></t><i/></s>"),
                 "{'#comment':'c','#nodes':['#comment','i[0]','t','i[1]'],'@id':'7',"
                 "'i':[{'#text':'oak','@n':'1'},null],'t':'a<b'}");
        // Of the two texts the later one stays, and an empty `nodesProperty` leaves out the list
        // of children.
        QCOMPARE(
            json("<k:a>x<b/>y</k:a>",
                 {{"rootProperty", true}, {"preserveNamespaces", true}, {"nodesProperty", ""}}),
            "{'k:a':{'#text':'y','b':null}}");
        QCOMPARE(json("<a><b></a>"), "{}");
        const auto nested = [](const QString& start, const QString& core, const QString& end) {
            return start.repeated(100'000) + core + end.repeated(100'000);
        };
        // Conversion calls itself for each level, so text nested this deeply has to be refused
        // beforehand.
        const QString deep = nested("<a>", "", "</a>");
        QCOMPARE(json(deep), "{}");
        // The repeated attribute and the undeclared entity must not keep the depth behind them
        // from being noticed.
        QCOMPARE(json("<r x='1' x='2'>&nbsp;" + deep + "</r>"), "{}"); // faults that QDom forgives
        // Here the depth lies in the document type and not in the elements. If the text were
        // accepted, the result would hold `@x`.
        QCOMPARE(json("<!DOCTYPE r [<!ELEMENT r " + nested("(", "a", ")") + ">]><r x='1'/>"), "{}");
    }

    void enumerations() {
        const auto value = [](const QVariant& given) {
            return EnumUtility::enumValue(BinaryData::staticMetaObject, "TextEncoding", given, 99);
        };
        QCOMPARE(value("textencodinglatin1"), 1);
        QCOMPARE(value("3"), 3);
        // The keys stand for -1 to 3, so 7 has none.
        QCOMPARE(value(7), 99);
        QCOMPARE(value("other"), 99);
    }

    void contrast() {
        QCOMPARE(ColorUtility::contrastColor(QColor(128, 128, 128)), Qt::white);
        QCOMPARE(ColorUtility::contrastColor(QColor(129, 129, 129)), Qt::black);
        QCOMPARE(ColorUtility::contrastColor(Qt::blue, QColor(255, 0, 0, 128)).rgba(),
                 qRgb(255, 127, 127));
    }
};

QTEST_GUILESS_MAIN(ConversionsTest)
#include "tst_conversions.moc"

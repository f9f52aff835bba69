/*
 * Checks features and graphics from outside, by their getters and their JSON. The feature tests
 * send attribute values and geometries in and out and compare kinds as well as values. The graphic
 * tests show that a graphic on its own keeps independent copies, and that one held by a layer
 * passes its writes on without changing itself. For the latter a recording holder takes the
 * layer's place.
 */
#include "runtime_qt/symbols/marker_symbols.h"
#include "runtime_qt/symbols/tests/recording_holder.h"

#include <QDateTime>
#include <QUuid>

#include <gtest/gtest.h>

namespace VorlRuntimeQt {
namespace {

TEST(Features, attribute_values_keep_their_kinds) {
    const QVariant values[] = {-7,
                               4000000000u,
                               qlonglong(1) << 60,
                               ~qulonglong(0),
                               0.1,
                               0.1f,
                               true,
                               QString("Grüße"),
                               QDateTime::fromMSecsSinceEpoch(-1234567890123),
                               QUuid("{01234567-89ab-cdef-0123-456789abcdef}")};
    Feature feature;
    for (const QVariant& value : values) {
        // The same attribute is overwritten each time, so a value must not take on the kind of the
        // one before. Reading finds it in another letter case.
        feature.setAttributeValue("Name", value);
        const QVariant back = feature.attributeValue("NAME");
        EXPECT_EQ(back.userType(), value.userType()) << value.typeName();
        EXPECT_EQ(back, value) << value.typeName();
    }
    // Only the number is compared, as a short need not come back as a short.
    feature.setAttributeValue("Name", QVariant::fromValue<short>(7));
    EXPECT_EQ(feature.attributeValue("Name").toInt(), 7);
    // A null date is stored as a null value, and the name stays.
    feature.setAttributeValue("Name", QDateTime());
    EXPECT_FALSE(feature.attributeValue("Name").isValid());

    // Unlike reading, removing minds the letter case, so this leaves "Name" in place.
    feature.removeAttribute("NAME");
    EXPECT_EQ(feature.attributeNames(), QStringList{"Name"});
    feature.removeAttribute("Name");
    EXPECT_EQ(feature.toJson(), "{}");
}

TEST(Features, read_JSON) {
    Feature feature;
    const QString json =
        R"({"geometry": {"x": 1, "y": 2}, "attributes": {"OID": 17, "big": 5000000000,
        "two": 2.0, "half": 0.5, "none": null, "empty": "", "nested": {"a": 1}, "list": [1]}})";
    // The name of the id attribute must match exactly: "oid" does not find "OID", and the id is
    // -1.
    feature.fromJson(json, SpatialReference(4326), "oid");
    EXPECT_EQ(feature.uniqueId(), -1);
    feature.fromJson(json, {}, "OID");
    EXPECT_EQ(feature.uniqueId(), 17);
    // 2.0 has no fraction and is read as an integer.
    EXPECT_EQ(feature.attributeValue("two").userType(), QMetaType::Int);
    // The object and the array are dropped, while the null stays. QMap sorts its keys, with
    // capitals first.
    EXPECT_EQ(feature.toVariantMap()["attributes"].toMap().keys(),
              (QStringList{"OID", "big", "empty", "half", "none", "two"}));
    EXPECT_EQ(feature.attributeValue("empty").userType(), QMetaType::QString);

    const std::unique_ptr<Feature> copy(feature.clone());
    // Attributes are replaced even by a text without any, but the geometry stays. The clone taken
    // before keeps its own values.
    feature.fromJson("{}");
    EXPECT_TRUE(feature.attributes().isEmpty());
    EXPECT_TRUE(feature.geometry() == Point(1, 2, SpatialReference(4326)));
    EXPECT_EQ(copy->uniqueId(), 17);
    EXPECT_EQ(copy->attributeValue("big"), 5000000000LL);
}

TEST(Features, write_JSON_as_services_take_it) {
    Feature feature({}, {{"at", QDateTime(QDate(2015, 1, 1), QTime(0, 0), Qt::UTC)},
                         {"none", QVariant()},
                         {"single", 0.5f},
                         {"text", QString()}});
    // Midnight of 1 January 2015 UTC is 16436 days of 86400000 ms after the epoch. A null QString
    // is written as an empty text, an invalid QVariant as null.
    EXPECT_EQ(feature.toJson().toStdString(),
              R"({"attributes":{"at":1420070400000,"none":null,"single":0.5,"text":""}})");

    feature.setGeometry(Point(90, 0, SpatialReference(4326)));
    const auto x_in = [&](const SpatialReference& reference) {
        return feature.toVariantMap(reference)["geometry"].toMap()["x"].toDouble();
    };
    EXPECT_EQ(x_in({}), 90);
    // 90 degrees are a quarter of the equator: the radius times pi / 2, about 10018754 m. The
    // tolerance is a millimetre.
    EXPECT_NEAR(x_in(SpatialReference(3857)), 6378137 * M_PI / 2, 1e-3);
}

TEST(Graphics, keep_what_they_were_given) {
    Point point(1, 2);
    SimpleMarkerSymbol marker;
    Graphic graphic(point, marker, 3);
    // Each of these changes a copy, also the point made from the getter's result. The null symbol
    // is ignored.
    point.setX(9);
    marker.setSize(30);
    Point(graphic.geometry()).setY(9);
    graphic.setSymbol({});
    EXPECT_TRUE(graphic.geometry() == Point(1, 2));
    EXPECT_TRUE(graphic.symbol() == SimpleMarkerSymbol());

    const QString before = graphic.toJson();
    // The attributes are valid and only the style is refused, so this shows that nothing is taken
    // over unless all can be read.
    EXPECT_ANY_THROW(graphic.fromJson(
        R"({"attributes": {"a": 1}, "symbol": {"type": "vorlSLS", "style": "wavy"}})"));
    EXPECT_EQ(graphic.toJson(), before);

    // The flags are read from JSON but not written to it, hence the unchanged text below. The draw
    // order is not mentioned and stays 3.
    graphic.fromJson(R"({"visible": false, "selected": true})");
    EXPECT_TRUE(!graphic.isVisible() && graphic.isSelected() && graphic.drawOrder() == 3);
    EXPECT_EQ(graphic.toJson(), before);
}

TEST(Graphics, in_a_layer_leave_every_write_to_it) {
    Recording_holder layer;
    auto graphic =
        std::make_unique<Graphic>(Point(1, 2), SimpleMarkerSymbol(), QVariantMap{{"a", 1}});
    layer.take(graphic.get(), 5);
    const QString before = graphic->toJson();

    graphic->setAttributeValue("b", 2);
    graphic->removeAttribute("a");
    graphic->fromJson(R"({"geometry": {"x": 0, "y": 0}, "symbol": {"type": "vorlSLS"},
                          "drawOrder": 1, "visible": false, "selected": true})");
    EXPECT_EQ(graphic->toJson(), before);
    EXPECT_TRUE(graphic->isVisible() && !graphic->isSelected() && graphic->drawOrder() == 0);

    // A clone belongs to no layer: neither its change nor its end leaves a call.
    std::unique_ptr<Graphic>(graphic->clone())->setVisible(false);
    // Destroying the graphic makes the last call, so it must happen before the comparison.
    graphic.reset();
    // The first write passes on the whole set, a and b. As the holder stores nothing, the graphic
    // still has only a, and removing it leaves 0. The JSON has no attributes, which gives the
    // second 0.
    EXPECT_EQ(layer.calls.join(", ").toStdString(),
              "2 attributes 5, 0 attributes 5, 0 attributes 5, geometry 5, symbol 5, "
              "order 1, visible 0, selected 1 for 5, release 5");
}

} // namespace
} // namespace VorlRuntimeQt

/*
 * Runs the feature layer against a test service that can refuse rows and hold, cut or spoil its
 * answers, and compares what the layer shows with what the service has stored. Tests that open a
 * Survey start from three observations on the map; the others build their own windows or make a
 * layer from a JSON definition. Trouble is arranged before the call that is to meet it, and
 * signals are awaited with the QTRY macros or a spy. Where a test uses a plain comparison right
 * after a call, it also requires that the effect is there when the call returns.
 */
#include "runtime_qt/core/exception.h"
#include "runtime_qt/layers/features/kartix_feature_layer.h"
#include "runtime_qt/map/layers/group_layer.h"
#include "runtime_qt/map/tests/map_window.h"
#include "runtime_qt/map/tests/quadrant_layer.h"
#include "testing/feature_service/feature_service.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

using namespace Testing;
using namespace VorlRuntimeQt;

namespace {

using Request = FeatureService::Request;
using Trouble = FeatureService::Trouble;

// The three observations of a service on a map.
struct Survey {
    // Connects the lists before the window opens, so that an error during loading is recorded too.
    // If the window does not open, the wait of up to 30 seconds is skipped. The lambdas hold
    // `this`, so a Survey has to stay where it was made.
    [[nodiscard]] bool open() {
        layer->setOperationMode(QueryMode::Snapshot);
        QObject::connect(layer, &KartixFeatureLayer::applyEditsComplete,
                         [this](const auto& answer) { results.append(answer); });
        QObject::connect(layer, &KartixFeatureLayer::featureLayerError,
                         [this](const ServiceError& error) { errors.append(error.message()); });
        return window.open(layer) &&
               QTest::qWaitFor([&] { return layer->numberOfGraphics() == 3; }, 30000);
    }

    // The layer is the parent, so a test may pass the graphic on without deleting it. It has no
    // OBJECTID; the service gives one when it stores the row.
    Graphic* note(const QString& text) {
        const Point place(1476050, 7086000, layer->spatialReference());
        return new Graphic(place, {}, QVariantMap{{"Note", text}, {"Kind", 1}}, layer);
    }

    // The keys are the service's OBJECTIDs, not the layer's own graphic ids, so the result
    // compares directly with `servedNotes`. The map sorts them, which makes the drawing order
    // irrelevant. Two graphics with one OBJECTID would count once here.
    QMap<int, QString> shownNotes() const {
        QMap<int, QString> notes;
        for (const qint64 id : layer->graphicIds())
            notes[layer->attributes(id)["OBJECTID"].toInt()] =
                layer->attributes(id)["Note"].toString();
        return notes;
    }

    QMap<int, QString> servedNotes() const {
        QMap<int, QString> notes;
        for (const QVariantMap& row : service.rows(FeatureService::Observations))
            notes[row["OBJECTID"].toInt()] = row["Note"].toString();
        return notes;
    }

    // The order of the members matters. The layer's initializer needs the service and the window,
    // and destruction runs backwards, so the window goes while the service and the lists that the
    // lambdas write to still exist.
    FeatureService service;
    QList<KartixFeatureLayer::EditResults> results;
    QStringList errors;
    MapWindow window;
    KartixFeatureLayer* layer =
        new KartixFeatureLayer(service.url(FeatureService::Observations), &window);
};

} // namespace

class TestOnlineFeatureLayer : public QObject {
    Q_OBJECT

private slots:
    // Two edits overlap, and the later one is answered first. Each answer has to be matched with
    // its own call, even though the graphics of the held call have partly been deleted by then.
    void editsInFlightKeepTheirOwnAnswers() {
        Survey survey;
        QVERIFY(survey.open());
        KartixFeatureLayer& layer = *survey.layer;
        survey.service.refuseRows([](const QVariantMap& row) { return row["Note"] == "rude"; });
        survey.service.troubleNext(Request::ApplyEdits, {Trouble::Hold});

        Graphic* const gone = survey.note("Grüße");
        layer.applyEdits({nullptr, survey.note("rude"), gone}, {}, {});
        // The layer may not use the caller's graphic after `applyEdits` has returned, though the
        // answer is still to come.
        delete gone;
        // Three rows and one accepted addition make 4: null is skipped and "rude" is refused. The
        // service has thus stored the edit while its answer is held back.
        QTRY_COMPARE(survey.service.rows(FeatureService::Observations).size(), 4);

        Graphic change({}, {}, QVariantMap{{"OBJECTID", 1}, {"Note", "changed"}});
        // This call is not held, so its result arrives as `results[0]` and that of the first call
        // becomes `results[1]`.
        layer.applyEdits({}, {layer.graphic(layer.graphicIds()[2])}, {&change});
        QTRY_COMPARE(survey.results.size(), 1);
        survey.service.release();
        QTRY_COMPARE(survey.results.size(), 2);

        // The first entry among the additions belongs to "rude", as the null before it gets none.
        QCOMPARE(survey.results[1][0][0].error().code(), FeatureService::refusalCode);
        // Observation 3 was deleted by the second call, and the new row has 4 because the refused
        // one used up no number.
        const QMap<int, QString> expected{{1, "changed"}, {2, "observation 2"}, {4, "Grüße"}};
        QCOMPARE(survey.servedNotes(), expected);
        QCOMPARE(survey.shownNotes(), expected);
        // The change had an empty geometry. That means the shape is left alone, not that it is
        // removed.
        QVERIFY(!layer.geometry(layer.graphicIds()[0]).isEmpty());
    }

    void whatIsLeftOutOfAnAnswerIsShownToo() {
        Survey survey;
        // With one row per answer, the three observations reach the layer only if it goes on
        // asking until nothing is left out.
        survey.service.setRowLimit(1);
        QVERIFY(survey.open());
        QCOMPARE(survey.shownNotes(), survey.servedNotes());

        // What is not in the view goes before all of that has come.
        const int queries = survey.service.requestCount(Request::Query);
        // Three queries pass without trouble and the fourth is held, so the new expression is
        // still being answered when the notes are checked.
        survey.service.troubleNext(Request::Query, {}, 3);
        survey.service.troubleNext(Request::Query, {Trouble::Hold});
        survey.layer->setDefinitionExpression("Count > 1");
        QTRY_COMPARE(survey.service.requestCount(Request::Query), queries + 4);
        // Observation 1 no longer fits the expression and has to be gone although the fourth
        // answer is still outstanding.
        QTRY_COMPARE(survey.shownNotes().keys(), (QList<int>{2, 3}));
        survey.service.release();
    }

    // The query reads the old note before the edit, and its answer arrives after it. The layer
    // must not put the older row over the newer one.
    void aQueryUnderWayBringsNothingOldBack() {
        Survey survey;
        QVERIFY(survey.open());
        std::unique_ptr<FeatureSet> found;
        // The receiver of the signal takes over the feature set, so it goes into a `unique_ptr`.
        connect(survey.layer, &KartixFeatureLayer::queryFeaturesComplete,
                [&](FeatureSet* features) { found.reset(features); });
        survey.service.troubleNext(Request::Query, {Trouble::Hold});
        const int queries = survey.service.requestCount(Request::Query);
        Query all;
        all.setWhere("1=1");
        survey.layer->queryFeatures(all);
        // Without this wait the edit could reach the service first, and the held answer would hold
        // nothing old.
        QTRY_VERIFY(survey.service.requestCount(Request::Query) > queries);

        Graphic change({}, {}, QVariantMap{{"OBJECTID", 1}, {"Note", "changed"}});
        survey.layer->applyEdits({}, {}, {&change});
        QTRY_COMPARE(survey.results.size(), 1);
        survey.service.release();
        QTRY_VERIFY(found);
        QCOMPARE(survey.shownNotes()[1], "changed");
    }

    void aShapeWithoutAReferenceIsInThatOfTheMap() {
        Survey survey;
        QVERIFY(survey.open());
        Graphic note(Point(1476050, 7086000), {}, QVariantMap{{"Note", "bare"}, {"Kind", 1}});
        survey.layer->applyEdits({&note}, {}, {});
        QTRY_COMPARE(survey.results.size(), 1);
        // The opening brace in the text looked for means that an object has to follow; a null
        // reference would not match.
        const QString sent = survey.service.requests(Request::ApplyEdits)[0].form["adds"];
        QVERIFY2(sent.contains("\"spatialReference\":{"), qPrintable(sent));
    }

    // A shape goes into an update only if it differs from the one that the layer has at that time.
    void onlyAnEditedShapeIsSentBack() {
        Survey survey;
        QVERIFY(survey.open());
        // A clone is edited, because the graphic that the layer hands out stays the layer's and
        // shows on the map.
        const std::unique_ptr<Graphic> tree(
            survey.layer->graphic(survey.layer->graphicIds()[0])->clone());
        const Geometry place = tree->geometry();
        const Point beside(Point(place).x() + 5, Point(place).y(), place.spatialReference());
        // The steps build on each other: the unchanged place is not sent, the one 5 units further
        // in x is, and the first place is sent again, as by then the layer has the moved one.
        const std::pair<Geometry, bool> edits[] = {{place, false}, {beside, true}, {place, true}};
        for (const auto& [geometry, isSent] : edits) {
            tree->setGeometry(geometry);
            tree->setAttributeValue("Note", "renamed");
            const int before = survey.results.size();
            survey.layer->applyEdits({}, {}, {tree.get()});
            QTRY_COMPARE(survey.results.size(), before + 1);
            const auto requests = survey.service.requests(Request::ApplyEdits);
            QCOMPARE(requests.back().form["updates"].contains("geometry"), isSent);
        }
        QCOMPARE(survey.servedNotes()[1], "renamed");
    }

    void aLostAnswerIsToldAndNotRepeated() {
        Survey survey;
        QVERIFY(survey.open());
        // The connection is cut after the service has done the edit, so the layer cannot know the
        // outcome.
        survey.service.troubleNext(Request::ApplyEdits, {Trouble::Cut, Trouble::After});
        survey.layer->applyEdits({survey.note("mine")}, {}, {});
        QTRY_COMPARE(survey.errors.size(), 1);
        QVERIFY2(survey.errors[0].contains("unknown"), qPrintable(survey.errors[0]));
        // 4 served rows mean that the addition was made once; a repeated request would have made
        // 5. The layer shows 3, as it never got a confirmation.
        QCOMPARE(survey.servedNotes().size(), 4);
        QCOMPARE(survey.shownNotes().size(), 3);
    }

    void aShapeThatCannotBeProjectedIsAnError() {
        Survey survey;
        QVERIFY(survey.open());
        // 4326 counts in degrees, so a latitude of 1e9 lies far outside its range of -90 to 90.
        Graphic astray(Point(13, 1e9, SpatialReference(4326)), {}, QVariantMap{{"Kind", 1}});
        survey.layer->applyEdits({survey.note("mine"), &astray}, {}, {});
        // Not a QTRY comparison: the error has to be told before `applyEdits` returns, and once
        // for the whole call.
        QCOMPARE(survey.errors.size(), 1);
    }

    void aLayerInAGroupFollowsTheMapOfTheGroup() {
        FeatureService service;
        QuadrantLayer ground, otherGround;
        MapWindow first, second;
        QVERIFY(first.open(&ground) && second.open(&otherGround));
        KartixFeatureLayer layer(service.url(FeatureService::Observations));
        layer.setOperationMode(QueryMode::Snapshot);
        GroupLayer group;
        group.add(&layer);
        QVERIFY(first.map->addLayer(&group));
        QTRY_COMPARE(layer.numberOfGraphics(), 3);

        // One leaves in the middle of a query.
        const auto queries = [&] { return service.requestCount(Request::Query); };
        // Later counts start here: `requery` makes one more query, the return to the group a
        // second, and the move to the other map a third.
        const int asked = queries();
        service.troubleNext(Request::Query, {Trouble::Hold});
        layer.requery();
        QTRY_COMPARE(queries(), asked + 1);
        // The layer leaves while its query is held. Neither the panning of its former map nor the
        // late answer may lead to further queries.
        group.remove(0);
        QSignalSpy moves(first.map, &Map::extentChanged);
        first.map->panTo(Point(100, 100));
        QTRY_VERIFY(!moves.isEmpty());
        service.release();

        group.add(&layer);
        QTRY_COMPARE(queries(), asked + 2);
        first.map->removeLayer(&group);
        QVERIFY(second.map->addLayer(&group));
        QTRY_COMPARE(queries(), asked + 3);
    }

    // Making the layer from a definition may change its rendering mode while it is on no map, and
    // keeps settings such as the opacity. Once it is on a map, another mode is refused with an
    // exception and the graphics stay.
    void aCollectionTakesTheRenderingModeItIsMadeWith() {
        MapWindow window;
        auto* const layer = new KartixFeatureLayer(&window);
        layer->setOpacity(0.5);
        const qint64 passing = layer->addGraphic(new Graphic);
        QCOMPARE(layer->graphicIds(), QList<qint64>{passing});
        layer->removeGraphic(passing);
        const QString trees = R"({"geometryType": "vorlGeometryPoint",
            "extent": {"xmin": -9, "ymin": -9, "xmax": 9, "ymax": 9,
                       "spatialReference": {"wkid": 3857}}})";
        QVERIFY(layer->createFromLayerDefinition(trees, RenderingMode::Static));
        QCOMPARE(layer->renderingMode(), RenderingMode::Static);
        QCOMPARE(layer->opacity(), 0.5);
        const qint64 lasting = layer->addGraphic(new Graphic);
        QCOMPARE(layer->graphicIds(), QList<qint64>{lasting});
        QVERIFY(window.open(layer));
        QVERIFY_EXCEPTION_THROWN(layer->createFromLayerDefinition(trees, RenderingMode::Dynamic),
                                 Exception);
        QCOMPARE(layer->numberOfGraphics(), 1);
    }

    void aDescriptionNamesNoPictureOnTheDevice() {
        MapWindow window;
        auto* const layer = new KartixFeatureLayer(&window);
        const QString posts = R"({"geometryType": "vorlGeometryPoint",
            "extent": {"xmin": -9, "ymin": -9, "xmax": 9, "ymax": 9,
                       "spatialReference": {"wkid": 3857}},
            "drawingInfo": {"renderer": {"type": "simple", "symbol": {"type": "vorlPMS",
                "url": "file:///dev/ptmx", "width": 20, "height": 20}}}})";
        QVERIFY(layer->createFromLayerDefinition(posts));
        QVERIFY(window.open(layer));
        // Checked first, as the next line goes through the pointer. The renderer itself has to
        // survive; only the file path in its symbol may not.
        QVERIFY(layer->renderer());
        QVERIFY(!layer->renderer()->toJson().contains("ptmx"));
    }

    void attachments() {
        Survey survey;
        QVERIFY(survey.open());
        KartixFeatureLayer& layer = *survey.layer;
        const QTemporaryDir folder;
        QImage picture(2, 2, QImage::Format_RGB32);
        picture.fill(Qt::red);
        QFile file(folder.filePath("Bäume.png"));
        // The file has not been written yet, so opening it fails, and the error is there as soon
        // as the call returns.
        layer.addAttachment(2, file);
        // `std::exchange` empties the list as it is compared, so the next check counts from zero
        // again.
        QCOMPARE(std::exchange(survey.errors, {}), QStringList{"Could not open file."});

        QVERIFY(picture.save(file.fileName()));
        QSignalSpy added(&layer, &KartixFeatureLayer::addAttachmentComplete);
        layer.addAttachment(2, file);
        QVERIFY(added.wait());
        const int id = int(added[0][0].value<FeatureEditResult>().objectId());

        QList<AttachmentInfo> infos;
        connect(&layer, &KartixFeatureLayer::queryAttachmentInfosComplete,
                [&](const auto& listed) { infos = listed; });
        layer.queryAttachmentInfos(2);
        QTRY_COMPARE(infos.size(), 1);
        QCOMPARE(infos[0].name() + ' ' + infos[0].contentType(), "Bäume.png image/png");
        // PNG keeps the pixels exactly, so the decoded image can be compared with the one that was
        // saved.
        QCOMPARE(QImage::fromData(layer.retrieveAttachment(2, id)), picture);
        // Covers two data requests, so a second attempt would meet the page as well. The page may
        // not be returned as the attachment, and a single error is told.
        survey.service.troubleNext(Request::AttachmentData, {Trouble::LoginPage}, 2);
        QCOMPARE(layer.retrieveAttachment(2, id), QByteArray());
        QCOMPARE(std::exchange(survey.errors, {}).size(), 1);

        QSignalSpy deleted(&layer, &KartixFeatureLayer::deleteAttachmentsComplete);
        layer.deleteAttachments(2, {id});
        QVERIFY(deleted.wait());
        // The attachment is gone, which gives empty data and one new error.
        QCOMPARE(layer.retrieveAttachment(2, id), QByteArray());
        QCOMPARE(survey.errors.size(), 1);
    }
};

QTEST_MAIN(TestOnlineFeatureLayer)
#include "tst_online_feature_layer.moc"

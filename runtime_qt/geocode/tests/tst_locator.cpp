/*
 * Tests the local locator against small locators that are written to a temporary folder, and the
 * result and parameter classes without a locator. The villages differ only in postcode and
 * longitude, so the postcode tells which one was found. Failures are noted as texts in the order
 * of their signals. The lists that the blocking calls return belong to the test, which deletes
 * their elements.
 */
#include "runtime_qt/geocode/local_locator.h"
#include "runtime_qt/geometry/coordinate_conversion.h"
#include "sample_data/locator/locator_writer.h"
#include "sample_data/locator/osm/osm_locators.h"
#include "testing/temporary_folder.h"
#include "utility_qt/string_utility.h"

#include <QtTest>

using namespace VorlRuntimeQt;

class TestLocator : public QObject {
    Q_OBJECT

    // Twelve villages have a first house in their main street.
    QString writeVillages() {
        std::vector<Sample_data::Locator::Address> addresses;
        // Village 2, for instance, has the postcode 17002 and lies at 13.2° east. Neighbours are
        // 0.1° apart, which is more than six kilometres at this latitude, so a search within a few
        // metres can meet one of them at most.
        for (int village = 0; village < 12; ++village)
            addresses.push_back({"Dorfstraße",
                                 "1",
                                 {std::to_string(17000 + village), "Dorf"},
                                 {13 + 0.1 * village, 53}});
        return QString::fromStdString(Sample_data::Locator::write_locator(
            m_folder.path(), "villages", Sample_data::Locator::describe_addresses(addresses)));
    }

    // Notes the signals that tell of failures.
    static void noteErrors(Locator& locator, QStringList& notes) {
        // Makes a slot that puts a name before the message. The name is captured by value, because
        // the slot lives on after this call; the list is captured by reference, so that the test
        // sees the notes.
        const auto note = [&](const char* name) {
            return [&notes, name](const ServiceError& error) { notes << name + error.message(); };
        };
        // geocodeError has two overloads. The one with a message also reports failures of other
        // operations, hence "any"; the one without is noted as "geocode".
        connect(&locator, qOverload<const QString&, const ServiceError&>(&Locator::geocodeError),
                [&](const QString& message) { notes << "any: " + message; });
        connect(&locator, qOverload<const ServiceError&>(&Locator::geocodeError),
                note("geocode: "));
        connect(&locator, &Locator::findError, note("find: "));
        connect(&locator, &Locator::batchGeocodeError, note("batch: "));
        connect(&locator, &Locator::reverseGeocodeError, note("reverse: "));
    }

    Testing::Temporary_folder m_folder;

private slots:
    void blockingFormsReturnWhatTheyEmit() {
        LocalLocator locator(writeVillages());
        QVERIFY(locator.isValid());
        Locator::Results emitted;
        connect(&locator, &Locator::geocodeComplete, [&](const auto& list) { emitted = list; });
        const Text_map address{{"Address", "Dorfstr. 1"}};
        const Locator::Results results = locator.geocodeAndWait(address, {}, {});
        // All twelve villages match, as "Dorfstr." is understood as "Dorfstraße", but ten is the
        // limit.
        QCOMPARE(results.size(), 10);
        // This compares pointers: the signal and the return value hand out the same objects, which
        // must therefore be deleted once only.
        QCOMPARE(emitted, results);
        qDeleteAll(results);

        const std::unique_ptr<BatchGeocodeResult> batch(
            locator.batchGeocodeAndWait({address, address}, {}));
        // Two addresses with ten candidates each. The candidates are children of the batch and go
        // with it.
        QCOMPARE(batch->locations().size(), 20);
        // The point lies 0.0001°, about 11 metres, north of village 2 and so within the 20 metres
        // allowed.
        const std::unique_ptr<LocatorReverseGeocodeResult> reverse(
            locator.reverseGeocodeAndWait({13.2, 53.0001}, 20, {}));
        QCOMPARE(reverse->addressFields()["Postcode"], "17002");
        // The result must live in the caller's thread, wherever the search itself ran.
        QCOMPARE(reverse->thread(), thread());
    }

    // In Web Mercator, 13.2° east and 53° north lie at these metres, one world further east.
    void aMapMayWrapAround() {
        const double x = 1469417.28 + 40075016.69, y = 6982997.92;
        const SpatialReference mercator(3857);
        LocalLocator locator(writeVillages());
        LocatorFindParameters parameters("Dorfstraße 1");
        // The box reaches 50 metres to each side of the house, so one village is left of the
        // twelve.
        parameters.setSearchExtent(Envelope(x - 50, y - 50, x + 50, y + 50, mercator));
        const Locator::Results results = locator.findAndWait(parameters);
        QCOMPARE(results.size(), 1);
        QCOMPARE(results[0]->attributes()["Postcode"], "17002");
        qDeleteAll(results);

        const std::unique_ptr<LocatorReverseGeocodeResult> reverse(
            locator.reverseGeocodeAndWait({x, y, mercator}, 20, {}));
        // A failed search gives null, which must be caught before the next line uses the result.
        QVERIFY(reverse);
        QCOMPARE(reverse->addressFields()["Postcode"], "17002");
    }

    void pastedTextsAndOtherDigitsAreRead() {
        LocalLocator locator(writeVillages());
        // Returns the postcode of a single hit. No hit or several give an empty text, so an
        // ambiguous search fails the comparison too.
        const auto postcode = [&](const QString& text) {
            const Locator::Results results = locator.findAndWait(LocatorFindParameters(text));
            const QString found =
                results.size() == 1 ? results[0]->attributes()["Postcode"] : QString();
            qDeleteAll(results);
            return found;
        };
        QCOMPARE(postcode("Dorfstraße 1 17002"), "17002");
        // Direction marks, a soft hyphen, a zero width space and a byte order mark often come
        // along with pasted text. They are invisible and must not count as letters.
        QCOMPARE(postcode("\u202ADorf\u00ADstraße\u200B 1 17002\u202C\uFEFF"), "17002");
        // The house number is in Arabic-Indic digits, the postcode in the Persian ones, which are
        // characters of their own.
        QCOMPARE(postcode("Dorfstraße ١ ۱۷۰۰۲"), "17002");
        // Full-width letters, digits, full stop and spaces, together with the abbreviation.
        QCOMPARE(postcode("Ｄｏｒｆｓｔｒ．　１　１７００２"), "17002");
        // The separator is the Arabic decimal one, and latitude comes first in the text: 53.5
        // north becomes y, 13.25 east becomes x.
        const Point place = CoordinateConversion::DecimalDegreesToPoint("\u200E٥٣٫٥N ١٣٫٢٥E\u200E",
                                                                        SpatialReference(4326));
        QCOMPARE(QPointF(place.x(), place.y()), QPointF(13.25, 53.5));
        // The zero width non-joiner matters for the spelling within a Persian word and stays
        // there; at the end it joins nothing and is dropped.
        QCOMPARE(StringUtility::withoutInvisible("می\u200Cشود\u200C"), "می\u200Cشود");
    }

    void blanksWithinANameAreNoWrongLetters() {
        LocalLocator locator(QString::fromStdString(Sample_data::Locator::write_locator(
            m_folder.path(), "anger",
            Sample_data::Locator::describe_addresses({{{"Am Anger", "1", {}, {13, 53}}}}))));
        const Locator::Results results =
            locator.findAndWait(LocatorFindParameters(" Am \t  Anger \n 1 "));
        QCOMPARE(results.size(), 1);
        // A full score shows that tabs, line breaks and doubled blanks cost nothing, which a mere
        // hit would not prove.
        QCOMPARE(results[0]->score(), 100);
        qDeleteAll(results);
    }

    void anAccentMayBeACharacterOfItsOwn() {
        LocalLocator locator(QString::fromStdString(Sample_data::Locator::write_locator(
            m_folder.path(), "knossos",
            Sample_data::Locator::describe_addresses({{{"Κνωσός", "1", {}, {25, 35}}}}))));
        // Form D splits the accented letter into a plain letter and a combining accent. The search
        // must treat both spellings as equal, again with a full score.
        const Locator::Results results = locator.findAndWait(
            LocatorFindParameters(QString("Κνωσός 1").normalized(QString::NormalizationForm_D)));
        QCOMPARE(results.size(), 1);
        QCOMPARE(results[0]->score(), 100);
        qDeleteAll(results);
    }

    void eachFailureHasItsSignals() {
        LocalLocator locator(writeVillages()), unopened;
        QStringList notes;
        noteErrors(locator, notes);
        noteErrors(unopened, notes);
        // Takes the notes and empties the list, so that each check sees just the signals since the
        // last one.
        const auto noted = [&] { return std::exchange(notes, {}).join('|'); };

        // The address is checked before the locator: even one that is not open complains of the
        // missing fields first.
        QVERIFY(unopened.geocodeAndWait({}, {}, {}).isEmpty());
        QCOMPARE(noted(), "any: Required address fields are missing.|"
                          "geocode: Required address fields are missing.");
        QVERIFY(unopened.findAndWait(LocatorFindParameters("x")).isEmpty());
        QCOMPARE(noted(), "any: Locator not initialized.|find: Locator not initialized.");
        // Here the two signals differ: the general one names the cause, the batch one says only
        // that the batch failed.
        QVERIFY(!locator.batchGeocodeAndWait({Text_map{{"City", "Dorf"}}}, {}));
        QCOMPARE(noted(), "any: Input location is missing a required attribute.|"
                          "batch: Unable to batch geocode.");
        // Nothing lies near 0, 0. A reverse search that finds no address uses its own signal
        // alone, without the general one.
        QVERIFY(!locator.reverseGeocodeAndWait({0, 0}, 10, {}));
        QCOMPARE(noted(), "reverse: Unable to find the address.");

        // The expected warning has to be announced before the call. If it did not come, Qt Test
        // would fail the test.
        QTest::ignoreMessage(QtWarningMsg, "Locator::findAndWait() called");
        QVERIFY(Locator().findAndWait({}).isEmpty());
    }

    void aLocatorMayBeDeletedByItsFirstErrorSignal() {
        QPointer<LocalLocator> locator = new LocalLocator(writeVillages());
        connect(locator, qOverload<const QString&, const ServiceError&>(&Locator::geocodeError),
                [&] { delete locator; });
        // Neither address has a street, so the batch fails while the find is still under way. The
        // test relies on signals that come later, from the event loop: one sent within this call
        // would delete the locator before the next line uses it.
        locator->batchGeocode(QList<Text_map>{{{"City", "A"}}, {{"City", "B"}}}, {});
        locator->find(LocatorFindParameters("x"));
        // Should the find finish first, its results belong to the receiver and are deleted here.
        connect(locator, &Locator::findComplete, [](const auto& list) { qDeleteAll(list); });
        // Runs the event loop until the slot has deleted the locator, which sets the QPointer to
        // null.
        QTRY_VERIFY(!locator);
    }

    void aResultsReferenceTagsOrProjects() {
        LocatorGeocodeResult result;
        // "address" wins over "name", and the score is a text that is rounded to 90.
        result.fromJson(R"({"address": "A", "name": "B", "score": "90.2", "attributes": {"k": "v"},
                            "location": {"x": 1.5, "y": 2}})");
        QCOMPARE(result.toString(), "GeocodeResult [address=A, location=[1.5, 2], score=90, "
                                    "attributes=[(k,v)], spatialReference=[]]");
        // The location has no reference yet, so the first call tags it and keeps x. The second
        // finds 4326 in place and projects.
        result.setSpatialReference(SpatialReference(4326));
        QCOMPARE(result.location().x(), 1.5);
        result.setSpatialReference(SpatialReference(3857));
        QCOMPARE(qRound(result.location().x()), 166979); // 1.5° of the equator
    }

    void anAddressThatNobodyWouldReadToTheEndIsCut() {
        const QString text(1'000'000, 'W');
        LocatorGeocodeResult result;
        result.fromJson(QString(R"({"address": "%1", "attributes": {"City": "%1"}})").arg(text));
        // A million letters are cut to 4001 characters, in the address and in the attribute values
        // alike.
        QCOMPARE(result.address().size(), 4001);
        QCOMPARE(result.attributes()["City"].size(), 4001);
    }

    void findParametersLeaveOutWhatIsIncomplete() {
        LocatorFindParameters parameters("x");
        const QVariantMap plain{{"text", "x"}, {"maxLocations", 10}, {"outFields", "*"}};
        // An extent without a reference is not valid, and a location without a distance is not
        // sent, so the request stays the plain one.
        parameters.setSearchExtent({0, 0, 1, 1});
        parameters.setLocation({1, 2});
        QCOMPARE(parameters.generateRequestParams(), plain);

        parameters.setSearchExtent({0, 0, 1, 1, SpatialReference(4326)});
        parameters.setDistance(5);
        // Zero means no limit is sent: maxLocations is missing from the params below, though
        // toString still prints the member itself.
        parameters.setMaxLocations(0);
        QCOMPARE(parameters.generateRequestParams()["location"].toMap()["y"].toInt(), 2);
        QCOMPARE(parameters.toString(),
                 "FindParameters [params={(bbox,)(distance,5)(location,)(outFields,*)(text,x)}, "
                 "text=x, maxLocations=0, sourceCountry=, searchExtent={0,0,1,1}, inSR=4326, "
                 "outSR=0, outFields=]");
        // A view across 180° is not asked for as a belt round the world.
        parameters.setSearchExtent({539.5, 0, 540.5, 1, SpatialReference(4326)});
        // One turn of 360° is taken off both edges: 539.5 becomes 179.5 and 540.5 becomes 180.5.
        // The right edge may stay beyond 180, which keeps the box in one piece.
        const QVariantMap box = parameters.generateRequestParams()["bbox"].toMap();
        QCOMPARE(box["xmin"].toDouble(), 179.5);
        QCOMPARE(box["xmax"].toDouble(), 180.5);
        parameters.clear();
        QVERIFY(parameters.isEmpty());
        // clear() keeps the count that was set above and does not return to the default of 10.
        QCOMPARE(parameters.maxLocations(), 0);
    }
};

// Runs the tests with a core application, so no display is needed. The include that follows brings
// in the meta-object code, which a Q_OBJECT class defined in a .cpp file requires.
QTEST_GUILESS_MAIN(TestLocator)
#include "tst_locator.moc"

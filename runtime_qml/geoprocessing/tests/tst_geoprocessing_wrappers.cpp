/*
 * Checks that writes through the geoprocessing wrappers reach the runtime objects, and that JSON
 * fills descriptions and jobs. Properties are set by name through Qt's meta-object system, as a
 * script would set them, and the results are read from C++.
 */
#include "runtime_qml/geoprocessing/qml_geoprocessor.h"
#include "runtime_qml/geoprocessing/qml_gp_descriptions.h"

#include <QtTest>

using namespace VorlRuntimeQt;

class TestGeoprocessingWrappers : public QObject {
    Q_OBJECT

private slots:
    void aScriptEditsTheRuntimesParameter() {
        auto runtime = std::make_unique<GPLong>("count");
        QmlGPLong wrapper(runtime.get(), nullptr);
        // The number is above 2^32 = 4294967296, so it would be cut short if any step on the way
        // used 32 bits.
        QVERIFY(wrapper.setProperty("value", "5000000001"));
        QCOMPARE(runtime->value(), 5000000001);

        QmlGPLong other;
        QSignalSpy changes(&other, &QmlGPLong::valueChanged);
        QVERIFY(other.setProperty("json", wrapper.property("json")));
        QCOMPARE(changes.size(), 1);
        QCOMPARE(other.paramName() + other.toText(), "countGPLong [value=5000000001]");

        // Neither a parameter of another kind nor one that is gone does harm.
        QCOMPARE(QmlGPString(runtime.get(), nullptr).value(), "");
        // The parameter goes before its wrapper, which must still answer.
        runtime.reset();
        QCOMPARE(wrapper.paramName(), "count");
    }

    void descriptionsAndJobsAreWrittenAsJson() {
        QmlGPParameterInfo info;
        info.setProperty("json", QVariantMap{{"dataType", "GPLinearUnit"},
                                             {"defaultValue", QVariantMap{{"distance", 3}}}});
        // The default value does not name its kind; `dataType` beside it tells how to read it.
        const std::unique_ptr<QmlGPParameter> preset(info.defaultValue());
        QCOMPARE(preset->generateValueParams().toMap()["distance"].toDouble(), 3);

        QmlGPJobResource job;
        job.setProperty("json", QVariantMap{{"jobStatus", "vorlJobNew"},
                                            {"results", QVariantMap{{"out", "results/out"}}}});
        QCOMPARE(job.jobStatus(), QmlEnums::JobStatusNewJob);
        // The job's state arrives as text in the JSON and comes out as the enum that QML uses.
        auto results = job.outputParameters();
        // The list is used as QML uses it, through its function pointers, which take the list
        // itself as first argument. `at` makes a wrapper that the test must delete.
        QCOMPARE(results.count(&results), 1);
        QCOMPARE(std::unique_ptr<QmlGPJobParameter>(results.at(&results, 0))->paramURL(),
                 "results/out");
    }
};

QTEST_GUILESS_MAIN(TestGeoprocessingWrappers)
#include "tst_geoprocessing_wrappers.moc"

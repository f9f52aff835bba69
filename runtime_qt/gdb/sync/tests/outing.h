/*
 * Sets up a test service, a sync task that talks to it and a geodatabase in a temporary folder,
 * and drives them for the tests. The task reports by signals, whose handlers put a text into
 * outcome, and end() waits for that text and takes it, so one operation has to end before the next
 * begins. Call generate() before any sync or edit, as it opens the geodatabase that they use. Two
 * of the methods slow a sync down, so that edits of others fall into the middle of it.
 */
#pragma once

#include "runtime_qt/gdb/sync/geodatabase_sync_task.h"
#include "runtime_qt/gdb/tables/geodatabase_feature_table.h"
#include "runtime_qt/network/credentials/user_credentials.h"
#include "testing/feature_service/feature_service.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

using namespace Testing;
using namespace VorlRuntimeQt;
using namespace std::chrono_literals;

using Request = FeatureService::Request;
using Trouble = FeatureService::Trouble;

// Whether the service is to apply an upload now.
inline bool namesUpload(Request request, const HttpRequest& sent) {
    return request == Request::Synchronize && !sent.parameter("editsUploadId").isEmpty();
}

// A service, and a geodatabase of its visits.
struct Outing {
    Outing() { restart(); }

    void restart() { useServiceAt(service.url()); }

    void useServiceAt(const QString& url) {
        // The connections go with the old task, so after a restart only the new one sets outcome.
        task = std::make_unique<GeodatabaseSyncTask>(url, &credentials);
        task->setPollingInterval(1ms);
        task->setLongestIgnorance(longestIgnorance);
        QObject::connect(task.get(), &GeodatabaseSyncTask::generateGeodatabaseComplete,
                         [this] { outcome = "done"; });
        QObject::connect(
            task.get(), &GeodatabaseSyncTask::syncGeodatabaseComplete, [this](const auto* errors) {
                // This is "done" even if single edits were refused, which refusedOperations tells.
                // The errors may be null, and it falls to this handler to delete them.
                outcome = "done";
                refusedOperations.clear();
                const auto refused =
                    errors ? errors->featureEditErrors() : QList<GeodatabaseEditError>();
                for (const GeodatabaseEditError& error : refused)
                    refusedOperations.append(error.editOperationToString(error.editOperation()));
                delete errors;
            });
        QObject::connect(task.get(), &GeodatabaseSyncTask::geodatabaseError,
                         [this](const ServiceError& error, const QString& text) {
                             outcome = text + error.details();
                         });
    }

    QString end() {
        if (!QTest::qWaitFor([this] { return outcome.has_value(); }, 60000))
            return "no end";
        // Taking the outcome leaves it empty, or the next wait would end at once with this result.
        return *std::exchange(outcome, std::nullopt);
    }

    QString generate(bool withAttachments = false, SyncModel model = SyncModelGeodatabase,
                     const SpatialReference& reference = {}) {
        const QString path = folder.filePath("visits.geodatabase");
        task->generateGeodatabase({{0, 2}, {}, withAttachments, model, reference, {}}, path);
        const QString result = end();
        // It is opened whatever the result was, so look at the returned text first.
        geodatabase = std::make_unique<Geodatabase>(path);
        return result;
    }

    void startSync(SyncDirection direction = SyncDirectionBidirectional) {
        SyncGeodatabaseParameters parameters = geodatabase->syncGeodatabaseParameters();
        parameters.setSyncDirection(direction);
        task->syncGeodatabase(parameters, geodatabase.get());
    }

    QString sync(SyncDirection direction = SyncDirectionBidirectional) {
        startSync(direction);
        return end();
    }

    // Others do so while the task next fetches their edits, of which it hears only after that. It
    // has to, as the service answers no questions for single rows.
    void editDuringSlowDownload(const std::function<void()>& others) {
        service.chooseTroubles(
            [others, isFirst = true](Request request, const HttpRequest&) mutable -> Trouble {
                // Only a download uses up isFirst, so requests before it do not count. The sleep
                // of 600 ms outlasts the 500 ms of longestIgnorance.
                if (request == Request::Download && std::exchange(isFirst, false)) {
                    others();
                    std::this_thread::sleep_for(longestIgnorance + 100ms);
                }
                return {request == Request::Query ? Trouble::Refuse : Trouble::None};
            });
    }

    // Others do so while the first upload is sent, the second, and so on.
    QString syncSlowly(const QList<std::function<void()>>& others) {
        // Uploads of earlier syncs are in the count, so it is read before this one starts: after 2
        // of them, round 0 waits for the third.
        const int earlier = service.requestCount(Request::RegisterUpload);
        service.troubleNext(Request::RegisterUpload, {Trouble::Hold}, others.size());
        startSync();
        for (int round = 0; round < others.size(); ++round) {
            const bool isSending = QTest::qWaitFor(
                [&] { return service.requestCount(Request::RegisterUpload) > earlier + round; },
                60000);
            if (!isSending)
                return "no upload";
            others[round]();
            // Unlike a sleep, this keeps the event loop running while the upload is held for
            // longer than longestIgnorance.
            QTest::qWait(int((longestIgnorance + 100ms).count()));
            service.release();
        }
        return end();
    }

    GeodatabaseFeatureTable& observations() const {
        return *geodatabase->geodatabaseFeatureTableByLayerId(FeatureService::Observations);
    }

    GeodatabaseFeatureTable& visits() const {
        return *geodatabase->geodatabaseFeatureTableByLayerId(FeatureService::Visits);
    }

    bool note(const QString& text, qint64 observation = 1) const {
        Feature* const feature = observations().feature(observation);
        feature->setAttributeValue("Note", text);
        return observations().updateFeature(observation, feature);
    }

    void replaceAttachment(qint64 observation, qint64 attachment, const QString& text) const {
        // The file is passed by its address and lives until the wait is over. QVERIFY needs a void
        // function, as it returns from it on failure, and the caller then goes on.
        const GeodatabaseAttachment file(text.toUtf8(), text, "text/plain");
        QSignalSpy replaced(&observations(), &GeodatabaseFeatureTable::updateAttachmentComplete);
        observations().updateAttachment(observation, attachment, &file);
        QVERIFY(replaced.wait(60000));
    }

    int count(qint64 observation = 1) const {
        return observations().feature(observation)->attributeValue("Count").toInt();
    }

    void visit() const { visits().addFeature(visits().createNewFeature({{"Note", "mine"}}, {})); }

    static constexpr std::chrono::milliseconds longestIgnorance = 500ms;

    // Members are destroyed from the last to the first: the task goes before the geodatabase and
    // the credentials, to which it was given pointers, and the geodatabase goes before the folder
    // with its file.
    FeatureService service;
    QTemporaryDir folder;
    UserCredentials credentials;
    std::optional<QString> outcome;
    QStringList refusedOperations; // with features, of the last sync
    std::unique_ptr<Geodatabase> geodatabase;
    std::unique_ptr<GeodatabaseSyncTask> task;
};

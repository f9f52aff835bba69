// A field app without a window, for tests that kill it:  sync_client <service URL> <geodatabase>
//
// It works on a replica of Testing::FeatureService. Each line of its input is a command in JSON,
// and gets one line of JSON as its answer. "generate" and "sync" answer when they have ended, and
// other commands may come meanwhile.
//
// Tests know a row by its key: its text is "<key>:<value>", and an attachment is named by its key
// and holds its value. One that is replaced gets another "name". Tables are numbered like the
// service's layers, and 4 is the attachments.
//
// "choose" changes single fields of observations, which "values" lists by their object ids. With
// "online" that is in a table of the service itself, which "look" fetches and "submit" sends. Both
// of these answer when they have ended, too.

#include "runtime_qt/gdb/service/geodatabase_feature_service_table.h"
#include "runtime_qt/gdb/sync/geodatabase_sync_task.h"
#include "runtime_qt/gdb/tables/geodatabase_feature_table.h"
#include "runtime_qt/geometry/geometry_engine.h"
#include "testing/sync_client/sudden_death.h"

#include <QCoreApplication>
#include <QEventLoop>
#include <QJsonDocument>
#include <QSocketNotifier>

#include <iostream>

using namespace VorlRuntimeQt;

namespace {

// The order counts: clearFrom() goes down through it and rows() goes up, so a part needs a higher
// number than what it belongs to.
enum TableNumber { Observations, Trails, Visits, Findings, Attachments };

using Table = GeodatabaseFeatureTable;

// Compact JSON has no line breaks, so a reply stays one line. std::endl flushes it, as the reader
// at the other end of a pipe waits for that line.
void answer(const QVariantMap& reply) {
    std::cout << QJsonDocument::fromVariant(reply).toJson(QJsonDocument::Compact).data()
              << std::endl;
}

QString textField(int table) {
    return table == Trails ? "Name" : "Note";
}

// The field that names a row's parent, and the table that has it.
QString parentField(int table) {
    return table == Visits ? "ObservationID" : table == Findings ? "VisitID" : "";
}

int parentTable(int table) {
    return table == Findings ? Visits : Observations;
}

// The first argument of the signal that `ask` leads to.
template <class Result, class... Rest>
auto resultOf(Table& table, void (Table::*signal)(Result, Rest...), const auto& ask) {
    // This is what comes out after one of the two errors below: an empty list or a null pointer.
    // The signals for adding, updating and deleting carry a result that tells of failure itself.
    std::decay_t<Result> result{};
    QEventLoop loop;
    // The loop is the context of these connections, so they end with it, and a later signal does
    // not write into a `result` that is gone.
    QObject::connect(&table, signal, &loop, [&](Result given) {
        result = given;
        loop.quit();
    });
    const auto fail = [&] { loop.quit(); };
    QObject::connect(&table, &Table::queryAttachmentInfosError, &loop, fail);
    QObject::connect(&table, &Table::retrieveAttachmentError, &loop, fail);
    // The signal has to come while the loop runs, since a quit() before exec() is lost.
    ask();
    loop.exec();
    return result;
}

// Quick commands are answered within obey(). For the slow ones obey() merely starts the work, and
// a signal that is connected in the constructor leads to end(), which answers later from the event
// loop.
class FieldApp {
public:
    FieldApp(const QString& url, const QString& path)
        : m_path(path), m_task(url), m_online(url + "/0") {
        // A "look" at a table that is not initialized comes by here first, and look() then runs a
        // second time to send the query.
        QObject::connect(&m_online, &Table::initializeComplete, [this](const QString& error) {
            error.isEmpty() ? look() : end({{"error", error}});
        });
        QObject::connect(&m_online, &GeodatabaseFeatureServiceTable::queryServiceFeaturesComplete,
                         [](FeatureResult* found) {
                             delete found;
                             end({});
                         });
        QObject::connect(&m_online, &GeodatabaseFeatureServiceTable::queryServiceFeaturesError,
                         [](const ServiceError& error) {
                             end({{"error", error.message()}});
                         });
        QObject::connect(&m_online, &GeodatabaseFeatureServiceTable::applyFeatureEditsComplete,
                         [](const QList<GeodatabaseEditError>& refused, const QString& error) {
                             QVariantMap outcome;
                             // A refusal without a message still puts in "error", with an empty
                             // text, so the key and not its text tells of failure.
                             if (!refused.isEmpty() || !error.isEmpty())
                                 outcome["error"] = error;
                             end(outcome);
                         });
        m_task.setPollingInterval(std::chrono::milliseconds(1));
        QObject::connect(&m_task, &GeodatabaseSyncTask::generateGeodatabaseComplete, [this] {
            m_geodatabase.reset(); // another file may have taken its place
            end({});
        });
        QObject::connect(&m_task, &GeodatabaseSyncTask::syncGeodatabaseComplete,
                         [](GeodatabaseFeatureTableEditErrors* given) {
                             // The errors are ours to delete. A null pointer gives an empty
                             // "refusals", and a sync with refusals still ends without "error".
                             const std::unique_ptr<GeodatabaseFeatureTableEditErrors> errors(given);
                             end({{"refusals", errors ? errors->toString() : ""}});
                         });
        QObject::connect(&m_task, &GeodatabaseSyncTask::geodatabaseError,
                         [](const ServiceError& error, const QString& text) {
                             end({{"error", text + ' ' + error.details()}});
                         });
    }

    // Any verb that is not listed, and also a line that is no JSON object, gets the answer about
    // local edits, for which the geodatabase is opened.
    void obey(const QVariantMap& command) {
        const QString verb = command["do"].toString();
        if (verb == "generate")
            generate(command);
        else if (verb == "sync")
            sync(command);
        else if (verb == "edit")
            answer({{"done", command["table"] == Attachments ? editAttachment(command)
                                                             : editFeature(command)}});
        else if (verb == "rows")
            answer({{"rows", rows()}});
        else if (verb == "clear")
            clearFrom(command["table"].toInt());
        else if (verb == "unregister")
            unregister();
        else if (verb == "look")
            look();
        else if (verb == "submit")
            m_online.applyFeatureEdits();
        else if (verb == "choose")
            answer({{"done", choose(command)}});
        else if (verb == "values")
            answer({{"values", values(observations(command))}});
        else
            answer({{"hasLocalEdits", geodatabase().hasLocalEdits()}});
    }

private:
    static void end(QVariantMap outcome) {
        // Steps that are left over are dropped here, or a later command would die of them.
        Testing::dieAtStep(0);
        outcome["ended"] = true;
        answer(outcome);
    }

    // Opened at the first use, as there may be no file before a "generate". The end of that resets
    // the member, so the next use opens the new file. One that does not open ends the process.
    Geodatabase& geodatabase() {
        if (!m_geodatabase)
            m_geodatabase.emplace(m_path);
        if (!m_geodatabase->isValid())
            qFatal("The geodatabase does not open.");
        return *m_geodatabase;
    }

    // The number must be that of a layer in the geodatabase. Attachments are reached through the
    // observations instead.
    Table& table(int number) { return *geodatabase().geodatabaseFeatureTableByLayerId(number); }

    void generate(const QVariantMap& command) {
        const SyncModel model =
            command["perLayer"].toBool() ? SyncModelLayer : SyncModelGeodatabase;
        // Without "dieAt" this is 0, which kills nothing.
        Testing::dieAtStep(command["dieAt"].toInt());
        m_task.generateGeodatabase(
            {{Observations, Trails, Visits, Findings}, {}, true, model, {}, {}}, m_path);
    }

    void sync(const QVariantMap& command) {
        SyncGeodatabaseParameters parameters = geodatabase().syncGeodatabaseParameters();
        parameters.setSyncDirection(SyncDirection(command["direction"].toInt()));
        QList<LayerSyncInfo> layers = parameters.layerSyncInfos();
        const QVariantList directions = command["layerDirections"].toList();
        for (LayerSyncInfo& layer : layers) {
            // The list goes by layer id and needs an entry for each layer: [2, 2, 0, 1] gives 0 to
            // Visits and 1 to Findings. Without a list the layers keep the directions they had.
            if (!directions.isEmpty())
                layer.setSyncDirection(SyncDirection(directions[layer.layerId()].toInt()));
        }
        parameters.setLayerSyncInfos(layers);
        // Set after the geodatabase has been opened and asked for its parameters, so that step 1
        // is the first of the sync itself.
        Testing::dieAtStep(command["dieAt"].toInt());
        m_task.syncGeodatabase(parameters, &geodatabase());
    }

    void unregister() {
        m_task.unregisterGeodatabase(&geodatabase());
        answer({{"done", true}});
    }

    void look() {
        Query all;
        all.setWhere("1=1");
        if (m_online.isInitialized())
            m_online.queryServiceFeatures(all);
        else
            m_online.initialize();
    }

    Table& observations(const QVariantMap& command) {
        return command["online"].toBool() ? m_online : table(Observations);
    }

    // As a form does it: the feature comes from the table, and goes back with one thing changed.
    bool choose(const QVariantMap& command) {
        Table& target = observations(command);
        const qint64 id = command["id"].toLongLong();
        const std::unique_ptr<Feature> feature(target.feature(id));
        if (!feature)
            return false;
        const QVariantMap chosen = command["values"].toMap();
        // "x" is no field but moves the point, while its y is fixed: {"x": 1476005, "Count": 3}
        // moves it to (1476005, 7086000) and sets one attribute.
        for (auto value = chosen.begin(); value != chosen.end(); ++value) {
            if (value.key() == "x")
                feature->setGeometry(Point(value->toDouble(), 7086000, SpatialReference(3857)));
            else
                feature->setAttributeValue(value.key(), *value);
        }
        return target.updateFeature(id, feature.get());
    }

    static QVariantMap values(Table& target) {
        Query all;
        all.setWhere("1=1");
        QVariantMap rows;
        for (const qint64 id : target.queryIdsAndWait(all)) {
            const std::unique_ptr<Feature> feature(target.feature(id));
            // A key in JSON is text, so the id 7 becomes "7". The xMin of a point's envelope is
            // its x.
            rows[QString::number(id)] =
                QVariantMap{{"x", qRound(feature->geometry().queryEnvelope().xMin())},
                            {"Kind", feature->attributeValue("Kind")},
                            {"Count", feature->attributeValue("Count")},
                            {"Note", feature->attributeValue("Note")}};
        }
        return rows;
    }

    // Parts come before what they are parts of.
    void clearFrom(int first) {
        // With `first` 2 this clears the edits of Findings and then of Visits; 0 clears all four
        // tables, and 4 none.
        for (int number = Findings; number >= first; --number)
            table(number).clearEdits();
        answer({{"done", true}});
    }

    std::vector<std::unique_ptr<Feature>> features(int number, const QString& where) {
        Query query;
        query.setWhere(where);
        std::vector<std::unique_ptr<Feature>> found;
        for (const qint64 id : table(number).queryIdsAndWait(query)) {
            // A sync may take a row away after the query has listed it, and then it is left out.
            if (Feature* const feature = table(number).feature(id))
                found.emplace_back(feature);
        }
        return found;
    }

    std::unique_ptr<Feature> find(int number, const QVariant& key) {
        // The colon ends the key: '10:%' finds "10:5" but not "101:5". Keys go into the condition
        // as they are, so they must hold neither quotes nor wildcards.
        auto found = features(number, textField(number) + " like '" + key.toString() + ":%'");
        return found.empty() ? nullptr : std::move(found.front());
    }

    QList<AttachmentInfo> attachmentsOf(qint64 id) {
        Table& owner = table(Observations);
        return resultOf(owner, &Table::queryAttachmentInfosComplete,
                        [&] { owner.queryAttachmentInfos(id); });
    }

    QVariantList attachmentRows(qint64 id, const QVariant& globalId) {
        QVariantList all;
        Table& owner = table(Observations);
        for (const AttachmentInfo& info : attachmentsOf(id)) {
            // The files are fetched one after the other, with a wait for each. One that does not
            // come leaves the value empty, so "104a:103" becomes "104a:".
            const std::unique_ptr<GeodatabaseAttachment> file(
                resultOf(owner, &Table::retrieveAttachmentComplete,
                         [&] { owner.retrieveAttachment(id, info.attachmentId()); }));
            all.append(QVariantMap{{"table", Attachments},
                                   {"text", info.name() + ':' + (file ? file->data() : "")},
                                   {"parent", globalId}});
        }
        return all;
    }

    QVariantList rows() {
        QVariantList all;
        // Parents are listed before their parts, so that a reader who goes through the rows once
        // already knows the global id that a "parent" holds.
        for (const int number : {Observations, Trails, Visits, Findings}) {
            for (const auto& feature : features(number, "1 = 1")) {
                const QVariantMap values = feature->attributes();
                const Geometry shape = feature->geometry();
                // The left edge of the envelope stands for the shape: a line from 1476003 to
                // 1480000 has the x 1476003. A row without a shape gets 0.
                all.append(
                    QVariantMap{{"table", number},
                                {"text", values[textField(number)]},
                                {"globalId", values["GlobalID"]},
                                {"parent", values[parentField(number)]},
                                {"x", shape.isEmpty() ? 0 : qRound(shape.queryEnvelope().xMin())}});
                if (number == Observations)
                    all += attachmentRows(feature->uniqueId(), values["GlobalID"]);
            }
        }
        return all;
    }

    // These two are false if a sync has just taken the row, or its observation, away.
    bool editFeature(const QVariantMap& edit) {
        const int number = edit["table"].toInt();
        Table& target = table(number);
        const auto stored = find(number, edit["key"]);
        if (edit["value"].toString().isEmpty())
            return stored && target.deleteFeature(stored->uniqueId());

        QVariantMap values{
            {textField(number), edit["key"].toString() + ':' + edit["value"].toString()}};
        Geometry shape;
        if (target.hasGeometry())
            shape = GeometryEngine::fromJsonToGeometry(edit["shape"].toString());
        // The command names the parent by its key, but the row holds its global id, so the parent
        // is looked up first. Without a "parent" the field is not among the values.
        if (const QString field = parentField(number);
            !field.isEmpty() && !edit["parent"].toString().isEmpty()) {
            const auto parent = find(parentTable(number), edit["parent"]);
            if (!parent)
                return false;
            values[field] = parent->attributes()["GlobalID"];
        }
        if (!edit["isNew"].toBool()) {
            GeodatabaseFeature changed(values, &target, shape);
            return stored && target.updateFeature(stored->uniqueId(), &changed);
        }
        return target.addFeature(target.createNewFeature(values, shape)) != -1;
    }

    bool editAttachment(const QVariantMap& edit) {
        const auto parent = find(Observations, edit["parent"]);
        if (!parent)
            return false;
        Table& owner = table(Observations);
        const qint64 id = parent->uniqueId();
        // A stored file is looked up by "key", but the new one bears "name": with key 104a and
        // name 109a, the file 104a is replaced by one called 109a.
        const GeodatabaseAttachment file(edit["value"].toByteArray(), edit["name"].toString(),
                                         "text/plain");
        if (edit["isNew"].toBool())
            return resultOf(owner, &Table::addAttachmentComplete,
                            [&] { owner.addAttachment(id, &file); })
                .isSuccess();
        const QList<AttachmentInfo> infos = attachmentsOf(id);
        const auto stored = std::ranges::find(infos, edit["key"].toString(), &AttachmentInfo::name);
        if (stored == infos.end())
            return false;
        // A command that brings data replaces the file, and one that brings none deletes it.
        if (file.isDataLocal())
            return resultOf(owner, &Table::updateAttachmentComplete,
                            [&] { owner.updateAttachment(id, stored->attachmentId(), &file); })
                .isSuccess();
        return resultOf(owner, &Table::deleteAttachmentComplete,
                        [&] { owner.deleteAttachment(id, stored->attachmentId()); })
            .isSuccess();
    }

    const QString m_path;
    // Empty until the first use and after each "generate". It is declared before the task and so
    // destroyed after it, as a sync is given a pointer to it.
    std::optional<Geodatabase> m_geodatabase;
    GeodatabaseSyncTask m_task;
    // Layer 0 of the service, the observations. It is not initialized before the first "look".
    GeodatabaseFeatureServiceTable m_online;
};

} // namespace

int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    if (argc != 3)
        return 2;
    FieldApp app(argv[1], argv[2]);

    std::setvbuf(stdin, nullptr, _IONBF, 0); // a line in a buffer would wake nobody
    QSocketNotifier input(0, QSocketNotifier::Read);
    QObject::connect(&input, &QSocketNotifier::activated, [&] {
        std::string line;
        // Commands such as "rows" run an event loop of their own in resultOf(). Were the notifier
        // on, that loop could start the next command in the midst of this one.
        input.setEnabled(false);
        // The end of the input is the way to stop the app: it quits with 0, without waiting for a
        // sync that still runs.
        if (!std::getline(std::cin, line))
            return QCoreApplication::quit();
        app.obey(QJsonDocument::fromJson(line.c_str()).toVariant().toMap());
        input.setEnabled(true);
    });
    return QCoreApplication::exec();
}

// Two apps and the service edit at random, and sync over a bad network while the apps are killed.
// The service refuses what the apps do to rows whose value ends in "x", until somebody corrects
// them. In every third trial it forgets an upload as soon as that was named, and in every fifth it
// sends all rows in place of the changes. In every seventh the apps generate their geodatabases
// anew now and then. In every fourth files are so large that they go in uploads of their own.
// KARTIX_TEST_ENDURANCE adds seeds, and `tst_convergence allEndWithTheSameRows:17` runs one.
// QT_LOGGING_RULES=trial.debug=true also tells the stories of those that pass.

#include "testing/endurance.h"
#include "testing/feature_service/feature_service.h"
#include "testing/sync_client/tests/device.h"

#include <QLoggingCategory>
#include <QTest>

#include <csignal>
#include <random>

using namespace Testing;

namespace {

using Request = FeatureService::Request;
using Trouble = FeatureService::Trouble;

Q_LOGGING_CATEGORY(stories, "trial", QtInfoMsg)

enum TableNumber { Observations, Trails, Visits, Findings, Attachments };
enum Direction { Download, Upload, Bidirectional };
constexpr int theService = 2; // as a writer, after the two apps
constexpr char refusedEnd = 'x';

// Of the table whose rows are the parents of this one's; -1 for those without.
constexpr int parentTable[] = {-1, -1, Observations, Visits, Observations};

struct Row {
    int table = 0;
    QString value;
    QString parent; // its key
    int x = 0;
    QString globalId = {}; // empty for an attachment

    bool operator==(const Row&) const = default;
};

using Rows = QMap<QString, Row>; // by key

Rows rowsOf(const QVariantList& listed) {
    Rows rows;
    QHash<QString, QString> keys;
    for (const QVariant& element : listed) {
        const QVariantMap row = element.toMap();
        const QString key = row["text"].toString().section(':', 0, 0);
        const QString parent = row["parent"].toString();
        require(!rows.contains(key), key + " is there twice");
        keys[row["globalId"].toString()] = key;
        rows[key] = {row["table"].toInt(), row["text"].toString().section(':', 1).trimmed(),
                     parent.isEmpty() ? "" : keys.value(parent, "gone"), row["x"].toInt(),
                     row["globalId"].toString()};
    }
    return rows;
}

QString describe(const Rows& rows) {
    QStringList all;
    for (auto row = rows.begin(); row != rows.end(); ++row)
        all.append(QString("%1:%2@%3").arg(row.key(), row->value).arg(row->x));
    return all.join(' ');
}

class App : public Device {
public:
    using Device::Device;

    Rows rows() { return rowsOf(ask({{"do", "rows"}})["rows"].toList()); }
    bool hasLocalEdits() { return ask({{"do", "status"}})["hasLocalEdits"].toBool(); }
};

// The Ledger knows every edit, and from that which values a row may have in the end.
class Ledger {
public:
    explicit Ledger(bool isBySnapshots) : m_isBySnapshots(isBySnapshots) {}

    // An empty value deletes the row. `seen` is the one that the writer had before.
    void note(int writer, const QString& key, const QString& parent, const QString& value,
              const QString& seen) {
        for (Edit& earlier : m_edits[key]) {
            earlier.isTakenBack |= earlier.writer == writer;
            earlier.isOverwritten |= !seen.isEmpty() && earlier.value == seen;
        }
        m_edits[key].append({writer, value});
        if (!parent.isEmpty())
            m_parents[key].insert(parent);
        if (value.isEmpty()) {
            for (const QString& gone : withDescendants(key)) {
                noteDeletion(writer, m_edits[gone]);
                // What belongs to the row may come back with it, as somebody else still has it.
                for (Edit& edit : m_edits[gone]) {
                    edit.isOverwritten &= gone == key;
                    edit.isTakenBack &= gone == key;
                }
            }
        }
    }

    // Of all the parents that they have had.
    QSet<QString> withDescendants(const QString& key) const {
        QSet<QString> all{key};
        for (int known = 0; known != all.size();) {
            known = all.size();
            for (auto entry = m_parents.begin(); entry != m_parents.end(); ++entry) {
                if (entry->intersects(all))
                    all.insert(entry.key());
            }
        }
        return all;
    }

    // An edit that stays pending after an upload may have arrived, and then arrives again.
    void noteUpload(int writer, bool isAcknowledged) {
        for (QList<Edit>& edits : m_edits) {
            for (Edit& edit : edits) {
                if (edit.writer == writer && !edit.isAcknowledged)
                    (isAcknowledged ? edit.isAcknowledged : edit.mayRepeat) = true;
            }
        }
    }

    // The rows of an app before and after it has undone its edits. Those may have arrived.
    void noteUndoing(const Rows& before, const Rows& after) {
        for (auto edits = m_edits.begin(); edits != m_edits.end(); ++edits) {
            if (before.value(edits.key()).value == after.value(edits.key()).value)
                continue;
            if (!after.contains(edits.key()))
                m_undone.insert(edits.key());
            for (Edit& edit : *edits)
                edit.isTakenBack = edit.isOverwritten = false;
        }
    }

    // Whether somebody has deleted the row, or another that is gone and to which it has belonged.
    bool isDeleted(const QString& key, const Rows& present) const {
        return std::ranges::any_of(m_edits.keys(), [&](const QString& other) {
            return std::ranges::count(m_edits[other], QString(), &Edit::value) &&
                   (other == key ||
                    (!present.contains(other) && withDescendants(other).contains(key)));
        });
    }

    // Whether it was deleted with its owner. Then another app may bring that back, with all that it
    // knows of it. From a snapshot nobody can tell whether only the part was deleted.
    bool mayHaveGoneWithOwner(const QString& key) const {
        return std::ranges::any_of(m_edits.keys(), [&](const QString& other) {
            return std::ranges::count(m_edits[other], QString(), &Edit::value) &&
                   (other == key ? m_isBySnapshots && m_parents.contains(key)
                                 : withDescendants(other).contains(key));
        });
    }

    // Whether an app has deleted the row that somebody else has worked on, or on what belongs to
    // it. Then that takes the deletion back.
    bool mayHaveReturned(const QString& key) const {
        return std::ranges::any_of(m_edits.value(key), [&](const Edit& deletion) {
            return deletion.value.isEmpty() && deletion.writer != theService &&
                   std::ranges::any_of(withDescendants(key), [&](const QString& part) {
                       return std::ranges::any_of(m_edits.value(part), [&](const Edit& edit) {
                           return edit.writer != deletion.writer;
                       });
                   });
        });
    }

    void noteNewName(const QString& name, const QString& former) { m_formerNames[name] = former; }

    // That of the file which this one has replaced.
    QString formerName(const QString& name) const { return m_formerNames.value(name); }

    // Files that others have replaced too go with an upload that does not fetch theirs first, or
    // that takes back what may have arrived.
    void checkGone(const Rows& before, const Rows& after, bool mayReplaceFiles) {
        for (const QString& key : before.keys()) {
            if (after.contains(key) || m_undone.contains(key) || isDeleted(key, after))
                continue;
            require(mayReplaceFiles && !formerName(key).isEmpty(),
                    key + " has gone from the service, but not what it belongs to");
            m_undone.insert(key);
        }
    }

    void check(const Rows& rows) const {
        for (auto edits = m_edits.begin(); edits != m_edits.end(); ++edits) {
            const QString value = rows.value(edits.key()).value;
            const bool mayBeOld = mayHaveGoneWithOwner(edits.key()) || mayHaveReturned(edits.key());
            const bool mayWin = std::ranges::any_of(*edits, [&](const Edit& edit) {
                return edit.value == value &&
                       (mayBeOld || (edit.isDeletedInDoubt && edit.mayRepeat) ||
                        (!edit.isTakenBack && (!edit.isOverwritten || edit.mayRepeat)));
            });
            const bool mayBeGone = mayBeOld || m_undone.contains(edits.key()) ||
                                   std::ranges::count(*edits, QString(), &Edit::value);
            require(mayWin || (value.isEmpty() && mayBeGone),
                    "an edit of " + edits.key() + " is lost: it ends as '" + value + '\'');
        }
    }

private:
    struct Edit {
        int writer;
        QString value;
        bool isTakenBack = false;   // by a later edit of the same writer
        bool isOverwritten = false; // by somebody who had seen it
        bool isAcknowledged = false;
        bool mayRepeat = false;
        bool isDeletedInDoubt = false;
    };

    // An app that does not know that its insert has arrived has no deletion to send.
    static void noteDeletion(int writer, QList<Edit>& edits) {
        if (edits.first().writer != writer || edits.first().isAcknowledged)
            return;
        for (Edit& edit : edits)
            edit.isDeletedInDoubt |= edit.writer == writer;
    }

    const bool m_isBySnapshots;
    QMap<QString, QList<Edit>> m_edits;
    QMap<QString, QSet<QString>> m_parents;
    QMap<QString, QString> m_formerNames;
    QSet<QString> m_undone; // new rows that an app has undone, and files that it has replaced
};

class Trial {
public:
    explicit Trial(int seed)
        : m_random(seed), m_isPerLayer{seed % 2 == 0, seed % 4 < 2}, m_isForgetful(seed % 3 == 0),
          m_padding(seed % 4 == 1 ? 300'000 : 0, ' '), m_isRenewing(seed % 7 == 4),
          m_ledger(seed % 5 == 0) {
        m_service.setAnswersWithSnapshots(seed % 5 == 0);
        chooseTroubles({});
    }

    void run() {
        for (const int table : {Observations, Trails}) {
            for (const FeatureService::Row& row : m_service.rows(table))
                m_service.remove(table, row["GlobalID"].toString());
        }
        m_service.refuseRows([](const FeatureService::Row& row) {
            const QString text =
                row["DATA"].toString() + row["Note"].toString() + row["Name"].toString();
            return text.endsWith(refusedEnd);
        });
        for (int i = 0; i < 5; ++i)
            edit(theService, serviceRows());
        for (const int app : {0, 1})
            generate(app);
        for (int round = 0; round < 8; ++round) {
            const int app = below(2);
            for (int edits = below(3); edits > 0; --edits)
                edit(theService, serviceRows());
            for (int edits = below(4); edits > 0; --edits)
                edit(app, m_apps[app].rows());
            sync(app);
            if (m_isRenewing && below(2) == 0)
                renew(app);
        }
        settle();
    }

    QString story() const { return m_story.join('\n'); }

private:
    int below(int limit) { return int(m_random() % unsigned(limit)); }

    void chooseTroubles(FeatureService::TroubleChooser chooser) {
        if (!m_isForgetful)
            return m_service.chooseTroubles(std::move(chooser));
        m_service.chooseTroubles([chooser = std::move(chooser), named = m_namedUploads](
                                     Request arrived, const HttpRequest& request) {
            const QString upload = request.parameter("editsUploadId");
            if (arrived == Request::Synchronize && named->contains(upload))
                return Trouble{Trouble::Refuse, Trouble::Before};
            if (arrived == Request::Synchronize && !upload.isEmpty())
                named->insert(upload);
            return chooser ? chooser(arrived, request) : Trouble();
        });
    }

    static bool succeeded(const QVariantMap& end) {
        return !end.contains("error") && !end.contains("killed");
    }

    Rows serviceRows() const {
        QVariantList all;
        for (const int table : {Observations, Trails, Visits, Findings}) {
            for (const FeatureService::Row& row : m_service.rows(table)) {
                const QVariantMap shape = row["geometry"].toMap();
                const QVariant x = shape.contains("paths")
                                       ? shape["paths"].toList()[0].toList()[0].toList()[0]
                                       : shape["x"];
                all.append(QVariantMap{{"table", table},
                                       {"text", row[table == Trails ? "Name" : "Note"]},
                                       {"globalId", row["GlobalID"]},
                                       {"parent", row[parentField(table)]},
                                       {"x", qRound(x.toDouble())}});
            }
        }
        for (const FeatureService::Row& row : m_service.attachments())
            all.append(
                QVariantMap{{"table", Attachments},
                            {"text", row["ATT_NAME"].toString() + ':' + row["DATA"].toString()},
                            {"parent", row["REL_GLOBALID"]}});
        return rowsOf(all);
    }

    static QString parentField(int table) {
        return table == Visits ? "ObservationID" : table == Findings ? "VisitID" : "";
    }

    // One of that table, if there is any: rather an ancestor of the row `key` than another.
    QString someRowOf(int table, const Rows& rows, QString key) {
        for (; rows.contains(key); key = rows[key].parent) {
            if (rows[key].table == table)
                return key;
        }
        QStringList others;
        for (auto row = rows.begin(); row != rows.end(); ++row) {
            if (row->table == table)
                others.append(row.key());
        }
        return others.isEmpty() ? "" : others[below(others.size())];
    }

    // One that the service does not let go, and to which others belong.
    QString someKeptOwner(const Rows& rows) const {
        const Rows truth = serviceRows();
        for (const Row& row : rows) {
            if (truth.value(row.parent).value.endsWith(refusedEnd) && rows.contains(row.parent))
                return row.parent;
        }
        return {};
    }

    // Adds a row, or changes, moves or deletes one of those that the writer sees. Recent rows are
    // chosen more often, as their uploads are the ones in doubt.
    void edit(int writer, const Rows& rows) {
        if (const QString kept = writer == theService ? "" : someKeptOwner(rows);
            !kept.isEmpty() && below(2) == 0)
            return write(writer, rows, {rows[kept].table, {}, {}}, kept, false, false);
        QString key =
            rows.isEmpty() ? "" : rows.keys()[qMax(below(rows.size()), below(rows.size()))];
        const bool isNew = rows.isEmpty() || below(5) < 2;
        int table = isNew ? below(5) : rows[key].table;
        QString parent;
        if (parentTable[table] >= 0 && table != Attachments && !isNew && below(4) == 0)
            parent = someRowOf(parentTable[table], rows, "");
        if (isNew) {
            if (parentTable[table] >= 0)
                parent = someRowOf(parentTable[table], rows, key);
            if (parent.isEmpty() && table != Trails)
                table = Observations;
            key = QString::number(m_editCount + 101) + "otvfa"[table];
        }
        write(writer, rows, {table, {}, parent}, key, isNew || below(3) != 0,
              below(writer == theService ? 3 : 6) == 0);
    }

    // The parent is empty unless the row gets another one.
    void write(int writer, const Rows& rows, Row row, const QString& key, bool exists,
               bool isToBeRefused) {
        const QString number = QString::number(++m_editCount + 100);
        const QString value = !exists ? "" : isToBeRefused ? number + refusedEnd : number;
        const QString shape =
            QString(row.table == Trails ? R"({"paths": [[[%1, 7085000], [1480000, 7085000]]]})"
                                        : R"({"x": %1, "y": 7086000})")
                .arg(1476000 + m_editCount);
        const QString parent =
            row.table == Attachments && row.parent.isEmpty() ? rows[key].parent : row.parent;
        // Both files stay if two people replace the same one.
        const bool isReplaced = row.table == Attachments && exists && rows.contains(key);
        const QString name = isReplaced ? number + 'a' : key;
        const QString content = row.table == Attachments && exists ? m_padding + value : value;
        const QVariantMap command{{"do", "edit"},     {"table", row.table},
                                  {"key", key},       {"name", name},
                                  {"value", content}, {"parent", parent},
                                  {"shape", shape},   {"isNew", !rows.contains(key)}};
        bool isDone = true;
        if (writer == theService)
            editService(command, rows);
        else
            isDone = m_apps[writer].ask(command)["done"].toBool();
        m_story.append(QString("%1 edits %2 (of '%3') to '%4'%5%6")
                           .arg(writer)
                           .arg(key, parent, value, isReplaced ? " as " + name : "",
                                isDone ? "" : ", in vain"));
        require(isDone || m_isSyncing, "an edit was refused");
        if (!isDone)
            return;
        if (isReplaced) {
            m_ledger.note(writer, key, parent, "", rows[key].value);
            m_ledger.noteNewName(name, key);
        }
        m_ledger.note(writer, name, parent, value, rows[name].value);
        if (writer == theService)
            return noteService();
        m_entered[writer][name] = value;
        if (value.isEmpty() || isReplaced) {
            for (const QString& gone : m_ledger.withDescendants(key))
                m_entered[writer].remove(gone);
        }
    }

    void noteService() {
        const Rows rows = serviceRows();
        for (auto row = rows.begin(); row != rows.end(); ++row)
            m_served.insert(row.key() + ':' + row->value);
    }

    // What was entered in an app stays there until the service has had it.
    void checkThatNothingIsGone(int app) {
        noteService();
        const Rows rows = m_apps[app].rows();
        auto& entered = m_entered[app];
        for (auto edit = entered.begin(); edit != entered.end();) {
            if (m_served.contains(edit.key() + ':' + *edit)) {
                edit = entered.erase(edit);
                continue;
            }
            require(rows.value(edit.key()).value == *edit,
                    QString("%1 has lost %2:%3").arg(app).arg(edit.key(), *edit));
            ++edit;
        }
    }

    void editService(const QVariantMap& edit, const Rows& rows) {
        const int table = edit["table"].toInt();
        const QString key = edit["key"].toString(), value = edit["value"].toString();
        const QString parent = rows[edit["parent"].toString()].globalId;
        if (table == Attachments) {
            const QVariant id =
                m_service.attachments("ATT_NAME = '" + key + '\'').value(0)["GLOBALID"];
            if (value.isEmpty())
                return m_service.removeAttachment(id.toString());
            m_service.editAttachment({{"GLOBALID", id},
                                      {"REL_GLOBALID", parent},
                                      {"ATT_NAME", edit["name"]},
                                      {"CONTENT_TYPE", "text/plain"},
                                      {"DATA", value.toUtf8()}});
        } else if (value.isEmpty()) {
            m_service.remove(table, rows[key].globalId);
        } else {
            FeatureService::Row row{
                {"GlobalID", rows[key].globalId},
                {table == Trails ? "Name" : "Note", key + ':' + value},
                {"geometry", QJsonDocument::fromJson(edit["shape"].toByteArray()).toVariant()}};
            if (!parent.isEmpty())
                row[parentField(table)] = parent;
            m_service.edit(table, row);
        }
    }

    void sync(int app) {
        const int direction = qMin(below(5), int(Bidirectional));
        QVariantMap command{{"do", "sync"}, {"direction", direction}};
        if (m_isPerLayer[app] && below(3) == 0) {
            command["layerDirections"] = QVariantList{below(3), below(3), below(3), below(3)};
        }
        m_service.setJobPolls(below(2));
        const int jobs = m_service.requestCount(Request::Synchronize);
        const Rows before = serviceRows();
        const QVariantMap end = below(3) != 0 ? troubled(app, command) : whileEditing(app, command);
        checkThatNothingIsGone(app);
        const bool isOneWay = direction != Bidirectional || command.contains("layerDirections");
        m_ledger.checkGone(before, serviceRows(), isOneWay);
        const bool isKilled = end.contains("killed"); // its last request may still be on its way
        const bool isWhole =
            succeeded(end) && direction == Bidirectional && !command.contains("layerDirections");
        if (direction != Download &&
            (isKilled || m_service.requestCount(Request::Synchronize) > jobs))
            m_ledger.noteUpload(app, isWhole || !m_apps[app].hasLocalEdits());
        const bool isInDoubt =
            !succeeded(end) && m_service.requestCount(Request::Synchronize) > jobs;
        if (isWhole || below(4) < (isInDoubt ? 1 : 3))
            return;
        const bool isUndone = below(2) == 0;
        if (isUndone)
            undo(app, below(Findings + 1));
        else
            correct(app);
        syncWholly(app, isUndone);
    }

    // All edits of that table and of those after it.
    void undo(int app, int table) {
        const Rows before = m_apps[app].rows();
        m_apps[app].ask({{"do", "clear"}, {"table", table}});
        m_story.append(QString("%1 undoes its edits from table %2").arg(app).arg(table));
        const Rows rows = m_apps[app].rows();
        m_ledger.noteUndoing(before, rows);
        auto& entered = m_entered[app];
        for (auto edit = entered.begin(); edit != entered.end();)
            edit = rows.value(edit.key()).value == *edit ? edit + 1 : entered.erase(edit);
    }

    void generate(int app) {
        const QVariantMap command{{"do", "generate"}, {"perLayer", m_isPerLayer[app]}};
        if (below(3) != 0 || !succeeded(troubled(app, command)))
            quiet(app, command);
    }

    // With edits that were not sent, or whose upload had no answer.
    void renew(int app) {
        for (int edits = below(4); edits > 0; --edits)
            edit(app, m_apps[app].rows());
        for (int edits = below(3); edits > 0; --edits)
            edit(theService, serviceRows());
        generate(app);
        checkThatNothingIsGone(app);
    }

    // Then only refusals stand between the two.
    void syncWholly(int app, bool isAfterUndoing = false) {
        const Rows before = serviceRows(), own = m_apps[app].rows();
        quiet(app, {{"do", "sync"}, {"direction", Bidirectional}});
        m_ledger.noteUpload(app, true);
        checkThatNothingIsGone(app);
        const Rows rows = m_apps[app].rows(), truth = serviceRows();
        m_ledger.checkGone(before, truth, isAfterUndoing);
        for (auto row = rows.begin(); row != rows.end(); ++row) {
            const bool isRefused = row->value.endsWith(refusedEnd) ||
                                   !own.contains(row.key()) || // has just returned with its owner
                                   (!row->parent.isEmpty() && !truth.contains(row->parent)) ||
                                   (!truth.contains(row.key()) && // stays for what belongs to it
                                    m_ledger.isDeleted(row.key(), truth)) ||
                                   isDisputed(row.key(), *row, truth);
            require(isRefused || truth.value(row.key()) == *row,
                    QString("%1 has not sent %2:%3").arg(app).arg(row.key(), row->value));
        }
        QSet<QString> kept; // and all that went with them here
        for (const QString& key : rows.keys()) {
            for (QString name = key; !truth.contains(key) && !name.isEmpty();)
                kept.insert(name = m_ledger.formerName(name)); // its replacement was refused
        }
        for (auto row = truth.begin(); row != truth.end(); ++row) {
            if (row->value.endsWith(refusedEnd) && !rows.contains(row.key()))
                kept += m_ledger.withDescendants(row.key());
        }
        for (const QString& key : truth.keys())
            require(rows.contains(key) || kept.contains(key),
                    QString("%1 has not got %2").arg(app).arg(key));
    }

    // The service may have had the app's value before the one that it has.
    bool isDisputed(const QString& key, const Row& row, const Rows& truth) const {
        return (m_isForgetful || m_isRenewing) && truth.contains(key) &&
               truth[key].value != row.value &&
               (row.parent.isEmpty() || truth.contains(row.parent));
    }

    QVariantMap ended(int app, const QVariantMap& command, const QString& circumstances) {
        const QVariantMap end = m_apps[app].end();
        m_story.append(
            QString("%1 %2 %3: %4").arg(app).arg(jsonText(command), circumstances, jsonText(end)));
        return end;
    }

    void quiet(int app, const QVariantMap& command) {
        // An upload that is forgotten is given up at the third refusal.
        for (int attempts = m_isForgetful ? 2 : 0;; --attempts) {
            m_apps[app].send(command);
            if (succeeded(ended(app, command, "quietly")))
                return;
            require(attempts > 0, "it fails though nothing troubles it");
        }
    }

    QVariantMap whileEditing(int app, const QVariantMap& command) {
        const Rows rows = m_apps[app].rows();
        m_apps[app].send(command);
        m_isSyncing = true;
        for (int edits = below(3); edits > 0; --edits) {
            QTest::qSleep(1 + below(30));
            edit(app, rows);
        }
        m_isSyncing = false;
        const QVariantMap end = ended(app, command, "undisturbed");
        require(succeeded(end) || m_isForgetful, "it fails though nothing troubles it");
        return end;
    }

    // The app dies at one of its own steps or at a request, or else a request goes wrong.
    QVariantMap troubled(int app, QVariantMap command) {
        static const std::vector<Request> ofSync{Request::RegisterUpload, Request::UploadPart,
                                                 Request::CommitUpload,   Request::Synchronize,
                                                 Request::Synchronize,    Request::JobStatus,
                                                 Request::Download};
        static const std::vector<Request> ofGenerate{Request::CreateReplica, Request::JobStatus,
                                                     Request::Download};
        constexpr Trouble::Kind kinds[] = {Trouble::Cut,     Trouble::Cut,    Trouble::Stall,
                                           Trouble::CutBody, Trouble::Refuse, Trouble::LoginPage};
        const auto& requests = command["do"] == "sync" ? ofSync : ofGenerate;
        const Request request = requests[below(int(requests.size()))];
        const Trouble trouble{kinds[below(6)], Trouble::Moment(below(2))};
        const pid_t process = m_apps[app].start();
        QString circumstances;
        if (below(5) < 2) {
            command["dieAt"] = 1 + below(command["do"] == "sync" ? 40 : 15);
        } else {
            circumstances = QString("with trouble %1 %2 %3")
                                .arg(trouble.kind)
                                .arg(trouble.moment == Trouble::After ? "after" : "before",
                                     QVariant::fromValue(request).toString());
            chooseTroubles([=, left = 3](Request arrived, const HttpRequest&) mutable {
                if (arrived != request || left-- <= 0)
                    return Trouble();
                if (trouble.kind == Trouble::Stall)
                    kill(process, SIGKILL);
                return trouble;
            });
        }
        m_apps[app].send(command);
        const QVariantMap end = ended(app, command, circumstances);
        chooseTroubles({});
        return end;
    }

    // Corrects what the service refuses, on one side or the other.
    void correct(int app) {
        const Rows rows = m_apps[app].rows(), truth = serviceRows();
        bool any = false;
        for (auto row = rows.begin(); row != rows.end(); ++row) {
            if ((row->value.endsWith(refusedEnd) && truth.value(row.key()).value != row->value) ||
                isDisputed(row.key(), *row, truth)) {
                write(app, rows, {row->table, {}, {}}, row.key(), true, false);
                any = true;
            }
        }
        for (auto row = truth.begin(); row != truth.end(); ++row) {
            if (row->value.endsWith(refusedEnd) && !rows.contains(row.key())) {
                write(theService, truth, {row->table, {}, {}}, row.key(), true, false);
                any = true;
            }
        }
        // What is left belongs to rows that others have deleted. These come back, or go for good.
        for (auto row = rows.begin(); !any && row != rows.end(); ++row) {
            const bool hasSuchParent = rows.contains(row->parent) && !truth.contains(row->parent);
            if (!truth.contains(row.key()) && !hasSuchParent)
                return write(app, rows, {row->table, {}, {}}, row.key(), below(2) == 0, false);
        }
    }

    void settle() {
        const QVariantMap command{{"do", "sync"}, {"direction", Bidirectional}};
        // What the last one has brought back can bring back edits of the other.
        for (int rounds = 0, quietRounds = 0; quietRounds < 2; ++rounds) {
            require(rounds < 20, "edits stay pending");
            ++quietRounds;
            for (const int app : {0, 1}) {
                syncWholly(app);
                if (!m_apps[app].hasLocalEdits())
                    continue;
                correct(app);
                quietRounds = 0;
            }
        }
        const int uploads = m_service.requestCount(Request::RegisterUpload);
        const Rows truth = serviceRows();
        for (const int app : {0, 1}) {
            quiet(app, command);
            const Rows rows = m_apps[app].rows();
            require(rows == truth, QString("%1 has %2\nand the service %3")
                                       .arg(app)
                                       .arg(describe(rows), describe(truth)));
            require(m_apps[app].deltas().isEmpty(), "deltas are left behind");
            m_apps[app].quit();
        }
        require(m_service.requestCount(Request::RegisterUpload) == uploads, "edits are sent again");
        m_ledger.check(truth);
    }

    std::mt19937 m_random;
    const bool m_isPerLayer[2];
    const bool m_isForgetful;
    const QString m_padding; // of files
    const bool m_isRenewing;
    const std::shared_ptr<QSet<QString>> m_namedUploads = std::make_shared<QSet<QString>>();
    FeatureService m_service;
    App m_apps[2]{App(m_service.url()), App(m_service.url())};
    Ledger m_ledger;
    QMap<QString, QString> m_entered[2]; // what the service has not had, by key
    QSet<QString> m_served;              // every "key:value" that it has had
    QStringList m_story;
    int m_editCount = 0;
    bool m_isSyncing = false;
};

} // namespace

class TestConvergence : public QObject {
    Q_OBJECT

private slots:
    void allEndWithTheSameRows_data() {
        QTest::addColumn<int>("seed");
        for (int seed = 1; seed <= 4 * endurance(); ++seed)
            QTest::addRow("%d", seed) << seed;
    }

    void allEndWithTheSameRows() {
        QFETCH(int, seed);
        Trial trial(seed);
        try {
            trial.run();
        } catch (const std::exception& failure) {
            qInfo().noquote() << trial.story();
            QFAIL(failure.what());
        }
        qCDebug(stories).noquote() << trial.story();
    }

    // Each time the app dies one step later. What others enter then is no answer to its edit.
    void onlyANamedUploadIsInDoubt() {
        FeatureService service;
        for (const FeatureService::Row& row : service.rows(Observations))
            service.remove(Observations, row["GlobalID"].toString());
        const auto note = [&](const QString& text) {
            const QVariant id = service.rows(Observations).value(0)["GlobalID"];
            service.edit(Observations, {{"GlobalID", id}, {"Note", "1o:" + text}});
        };
        note("first");
        App app(service.url());
        app.send({{"do", "generate"}, {"perLayer", false}});
        QVERIFY(app.end().contains("ended"));
        std::atomic<bool> isNamed = false;
        service.chooseTroubles([&](Request request, const HttpRequest& sent) {
            isNamed = isNamed || (request == Request::Synchronize &&
                                  !sent.parameter("editsUploadId").isEmpty());
            return Trouble();
        });
        QVariantMap sync{{"do", "sync"}, {"direction", Bidirectional}};
        for (int step = 1;; ++step) {
            const QString mine = QString::number(step);
            app.ask({{"do", "edit"}, {"table", Observations}, {"key", "1o"}, {"value", mine}});
            sync["dieAt"] = step;
            app.send(sync);
            QVERIFY(app.end().contains("killed"));
            if (isNamed)
                break;
            note("theirs");
            sync.remove("dieAt");
            app.send(sync);
            QVERIFY(app.end().contains("ended"));
            QCOMPARE(service.rows(Observations)[0]["Note"].toString(), "1o:" + mine);
            isNamed = false;
        }
    }
};

QTEST_GUILESS_MAIN(TestConvergence)
#include "tst_convergence.moc"

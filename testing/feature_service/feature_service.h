#pragma once

#include "testing/qt/scripted_server.h"

#include <QObject>
#include <QVariantMap>

namespace Testing {

// A FeatureService is a feature service on loopback that keeps state: it describes its layers,
// answers queries, takes edits, attachments and uploads, and makes and syncs replicas.
//
//     FeatureService service;
//     service.edit(FeatureService::Observations, {{"Note", "theirs"}});
//     service.troubleNext(FeatureService::Request::Synchronize, {Trouble::Cut, Trouble::After});
//     sync(service.url());
//     QCOMPARE(service.rows(FeatureService::Observations).size(), 4);
//
// All is in web Mercator (3857), and each layer has "OBJECTID" and "GlobalID". To begin with:
//
//   0 Observations  Points with attachments, types ("Kind" 1 to 3), "Status", "Count", "Seen" and
//                   "Note". Row i of 3 lies at (1476000 + 100 i, 7086000), with "Kind" and "Count"
//                   i and "Note" "observation i". Row 1 has attachment 1, "girth.txt": "412 cm".
//   1 Trails        Lines with "Name". "Lake path" runs from (1476000, 7085000) 500 to the east.
//   2 Visits        A table with "Note", whose "ObservationID" is null or an observation's global
//                   id (relationship 0). "first" and "second" are of observation 2.
//   3 Findings      A table with "Note", empty, whose "VisitID" is null or a visit's global id
//                   (relationship 1).
//
// Syncing matches rows by global id, and the last writer wins: an update brings back a deleted row.
// Visits and attachments go with their observation, and findings with their visit. One that arrives
// for a row that is gone is refused, and the replica is told to delete it. An upload takes effect
// once, however often it is named. A sync that only uploads is told the latest generation all the
// same. It has no delta to list refusals in, and so ends "CompletedWithErrors" if there are any.
//
// Spatial filters compare envelopes, where clauses are SQLite's, and there are no statistics.
//
// Rows and files are kept on disk. Any thread may call any function.
class FeatureService {
    Q_GADGET

public:
    enum Layer { Observations, Trails, Visits, Findings };

    enum class Request {
        ServerInfo,
        Token,
        ServiceInfo,
        LayerInfo,
        Query,
        QueryRelated,
        ApplyEdits,
        AttachmentInfos,
        AttachmentData,
        AddAttachment,
        UpdateAttachment,
        DeleteAttachments,
        RegisterUpload,
        UploadPart,
        CommitUpload,
        CreateReplica, // registering a copy too
        Synchronize,
        ApplyUpload, // for troubles: a Synchronize that names an upload, and doesn't only ask
        Unregister,
        JobStatus,
        Download, // of a replica, a delta or a registration
    };
    Q_ENUM(Request)

    // What goes wrong with a request, before or after it has taken effect.
    struct Trouble {
        enum Kind {
            None,
            Cut,       // closes the connection without a word
            CutBody,   // closes it halfway through the reply
            HalveBody, // sends half of the reply as if it were all
            Stall,     // never answers
            Hold,      // answers once `release` is called
            Refuse,    // answers with a service error, 500
            Forbid,    // answers with a service error, 403
            Busy,      // answers with status 503
            PutOff,    // answers with status 429, and wants to be asked again after a second
            LoginPage, // answers with a web page, as a hotel's network does
        };
        enum Moment { Before, After }; // CutBody and Hold always come after

        Kind kind = None;
        Moment moment = Before;
    };

    // Runs in the service's thread as each request arrives. It may use the service.
    using TroubleChooser = std::function<Trouble(Request, const HttpRequest&)>;

    // Values by field name, dates in Unix milliseconds, and under "geometry" the shape's JSON as a
    // map. An attachment has "ATTACHMENTID", "GLOBALID", "REL_GLOBALID", "ATT_NAME",
    // "CONTENT_TYPE", "DATA_SIZE" and "DATA".
    using Row = QVariantMap;

    // Whether to refuse a client's edit, given the row as it would be, or as it is for a delete.
    // It must not use the service.
    using RowRefusal = std::function<bool(const Row&)>;
    static constexpr int refusalCode = 1000;

    explicit FeatureService(ScriptedServer::Scheme scheme = ScriptedServer::Scheme::Http);
    ~FeatureService();

    QString url() const;
    QString url(int layer) const;

    // The rows, in the order of their object ids.
    QList<Row> rows(int layer, const QString& where = {}) const;
    QList<Row> attachments(const QString& where = {}) const;
    QStringList replicaIds() const;

    // Edits of the service's own; they throw std::runtime_error for what it would refuse. A row
    // with the "GlobalID" of an existing one changes the values that it names, and any other is
    // added. They return the global id.
    QString edit(int layer, const Row& row);
    QString editAttachment(const Row& attachment);
    void remove(int layer, const QString& globalId);
    void removeAttachment(const QString& globalId);
    // Many at once. `rowAt` must not use the service.
    void addRows(int layer, int count, const std::function<Row(int)>& rowAt);

    // The most rows in the answer to a query; 1000 at first.
    void setRowLimit(int rows);
    // Whether an add keeps the global id that it comes with, as it does at first.
    void setKeepsGlobalIds(bool does);
    // Whether "Status" has who has added an observation from now on, and "Seen" when.
    void setNotesCreators(bool does);
    // Changes what the service says of its layers from now on. Replicas are made as before.
    using DescriptionChange = std::function<void(int layer, QVariantMap& description)>;
    void changeDescriptions(DescriptionChange change);
    // How often each new job says "InProgress" first; 0 at first.
    void setJobPolls(int polls);
    // Makes the replicas to come larger by about so much.
    void setReplicaPadding(qint64 bytes);
    // Whether a sync gets all rows of each layer, in place of the changes.
    void setAnswersWithSnapshots(bool does);
    // From now on requests need a token, which this user can get. Tokens begin with "secret-".
    void requireLogin(const QString& user, const QString& password);
    QString issueToken();
    void expireTokens();

    void refuseRows(RowRefusal refusal);
    // For the next `times` requests of that kind, after those that are troubled already.
    void troubleNext(Request request, Trouble trouble, int times = 1);
    // For the requests that `troubleNext` leaves alone.
    void chooseTroubles(TroubleChooser chooser);
    // Lets go the answers that are held now.
    void release();

    // The requests that have arrived, oldest first. Large bodies and files are left out.
    std::vector<Request> log() const;
    std::vector<HttpRequest> requests(Request request) const;
    int requestCount(Request request) const { return int(requests(request).size()); }

    // Routes that are given to it win over the service's, which then logs nothing of them.
    ScriptedServer& server();

private:
    class Private;
    std::unique_ptr<Private> d;
};

// What the trouble makes of a reply. One that it holds waits for `holdName`.
HttpReply troubled(HttpReply reply, FeatureService::Trouble::Kind kind,
                   const QString& holdName = {});

} // namespace Testing

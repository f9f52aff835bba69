// How a GeodatabaseFeatureTable is bound and described, and how it answers for attachments.

#include "runtime_qt/gdb/tables/geodatabase_feature_table.h"

#include "core/map_renderer/feature_cache/feature_source.h"
#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/gdb/tables/attachment_store.h"
#include "runtime_qt/gdb/tables/geodatabase_table_util.h"
#include "runtime_qt/gdb/tables/patient_reading.h"
#include "runtime_qt/network/credentials/user_credentials.h"
#include "runtime_qt/symbols/renderers/renderer.h"

#include <QJsonDocument>
#include <QMetaMethod>

namespace VorlRuntimeQt {

namespace {

// A QVariantMap keeps its keys sorted, so equal descriptions give the same compact text and with
// it the same hash. followDescription compares only these hashes, and the former JSON need not be
// kept.
uint hashOf(const QVariantMap& json) {
    return qHash(QJsonDocument::fromVariant(json).toJson(QJsonDocument::Compact));
}

} // namespace

// `place_` is a shared pointer to a guarded pointer. Features hold the outer one, so `succeed` can
// lead them all to another table by changing the inner one, which turns null when its table is
// deleted.
GeodatabaseFeatureTable::GeodatabaseFeatureTable(QObject* parent)
    : FeatureTable(parent), place_(std::make_shared<QPointer<GeodatabaseFeatureTable>>(this)),
      credentials_(new UserCredentials(this)), info_(new FeatureLayerInfo(this)) {
    // Connections that queue a call have to copy its arguments, for which Qt must know these types
    // by name.
    qRegisterMetaType<QList<qint64>>();
    qRegisterMetaType<QList<AttachmentInfo>>();
    qRegisterMetaType<QMap<qint64, FeatureResult*>>();
    qRegisterMetaType<FeatureResult*>();
    qRegisterMetaType<AttachmentEditResult>();
    qRegisterMetaType<ServiceError>();
}

GeodatabaseFeatureTable::GeodatabaseFeatureTable(Data_source_ptr source, Geodatabase* geodatabase,
                                                 QObject* parent)
    : GeodatabaseFeatureTable(parent) {
    // A null source leaves the table unbound. If `bind` throws, the delegated constructor has
    // already finished, so the destructor still runs.
    if (source)
        bind(std::move(source), geodatabase);
}

// The application's end waits for them.
GeodatabaseFeatureTable::~GeodatabaseFeatureTable() {
    queries_.request_stop();
}

void GeodatabaseFeatureTable::stopQueries() {
    // A stop source cannot be reset once it was asked to stop. The fresh one keeps queries that
    // start later from failing at once.
    std::exchange(queries_, {}).request_stop();
}

void GeodatabaseFeatureTable::end() {
    // These two go even if the table is not initialized: one that waits for its lost table gives
    // up waiting, and `reasonWithoutData` returns the usual text again.
    cache_.reset();
    returnListener_.reset();
    if (!isInitialized())
        return;
    stopQueries();
    reader_ = {};
    setDataSource(nullptr);
    // This comes last, as a receiver may delete the table. followTable checks for that after its
    // call.
    emit initializeComplete({});
}

void GeodatabaseFeatureTable::succeed(GeodatabaseFeatureTable& former) {
    // A table without a file matches none, since two empty paths would say nothing about being the
    // same layer.
    if (file_.isEmpty() || file_ != former.file_ || tableName() != former.tableName() ||
        featureServiceLayerId() != former.featureServiceLayerId())
        return;
    // Both tables share the former's place from here on, and it points to this one. Features that
    // already held this table's own place still find it, because that pointer is left as it was.
    place_ = former.place_;
    *place_ = this;
}

void GeodatabaseFeatureTable::bind(Data_source_ptr source, Geodatabase* geodatabase) {
    const auto cache = source->get_cache();
    // The count is taken before the description is read. If it goes from 4 to 5 during the
    // reading, 4 is kept, and the next followDescription sees 5 and reads again. Taken afterwards,
    // the change would be missed.
    const std::uint64_t descriptionCount = cache ? cache->get_description_count() : 0;
    // Reading and parsing can throw, so they come before the other members are set. A failure then
    // leaves the former binding in place.
    takeDescription(Geodatabase_table_util::describe_as_layer(*source), source, geodatabase);
    cache_ = cache;
    descriptionCount_ = descriptionCount;
    table_ = source->get_table_name();
    returnListener_.reset();
    geodatabase_ = geodatabase;
    // A copy, because `geodatabase_` turns null when the geodatabase is deleted, while `succeed`
    // and the text about a lost table still need the path.
    file_ = geodatabase ? geodatabase->path() : QString();
    // The unique connection keeps a table that is bound again to the same geodatabase from being
    // stopped twice by one signal.
    if (geodatabase)
        connect(geodatabase, &Geodatabase::stopQueries, this, &GeodatabaseFeatureTable::stopQueries,
                Qt::UniqueConnection);
    setDataSource(std::move(source));
}

void GeodatabaseFeatureTable::takeDescription(const QVariantMap& json,
                                              const Data_source_ptr& source,
                                              Geodatabase* geodatabase) {
    // The new description is filled aside, and the unique pointer deletes it if parsing or the row
    // reader throws. Only then does it replace the old one, which is deleted: a pointer from
    // `layerInfo` must be fetched anew after `described` or another binding.
    auto info = std::make_unique<FeatureLayerInfo>(this);
    info->fromVariantMap(json);
    reader_ = Row_reader(source, info->fields());
    delete std::exchange(info_, info.release());

    descriptionHash_ = hashOf(json);
    description_ = json["description"].toString();
    copyright_ = json["copyrightText"].toString();
    serviceDescription_ = json["serviceDescription"].toString();
    // Without such rules, editCapabilities need not find out who the user is.
    hasOwnershipRules_ = !json["ownershipBasedAccessControlForFeatures"].toMap().isEmpty();
    relationships_.clear();
    for (const QVariant& element : json["relationships"].toList()) {
        // An element that is no JSON object turns into an empty map and is left out.
        if (const QVariantMap entry = element.toMap(); !entry.isEmpty()) {
            relationships_.append(Relationship());
            relationships_.last().fromVariantMap(entry, geodatabase);
        }
    }
}

void GeodatabaseFeatureTable::tellEdits() {
    const QPointer<QObject> alive(this);
    // The description goes first, so that whoever hears of the edits already finds the new fields.
    // Its signals may lead a receiver to delete the table, hence the check before the base class
    // is called.
    followDescription();
    if (alive)
        FeatureTable::tellEdits();
}

// After edits, which may be those of another program.
void GeodatabaseFeatureTable::followDescription() {
    const std::shared_ptr<Core_cache> cache = cache_.lock();
    // Without a cache, the count is compared with itself and the method returns, so `cache` is not
    // null below. The new count is stored even if the reading then fails: that is logged once and
    // tried again only when the count changes again.
    const std::uint64_t count = cache ? cache->get_description_count() : descriptionCount_;
    if (std::exchange(descriptionCount_, count) == count)
        return;
    const Data_source_ptr present = cache->find_source(table_);
    // Another source under the same name means another table. If both are null, the table is still
    // missing and there is nothing to do.
    if (present != dataSource())
        return followTable(cache, present);
    if (!present)
        return;
    logging_failure("Cannot read the description of " + tableName(), [&] {
        const QVariantMap json = Geodatabase_table_util::describe_as_layer(*present);
        // The count belongs to the whole cache, so it can change without this table's description
        // being any different. Then `layerInfo` stays valid and no signal is sent.
        if (hashOf(json) == descriptionHash_)
            return;
        takeDescription(json, present, geodatabase_);
        emit described();
    });
}

// The former one has gone, or is about another table of the same name. Layers that show it begin
// anew.
void GeodatabaseFeatureTable::followTable(const std::shared_ptr<Core_cache>& cache,
                                          const Data_source_ptr& present) {
    const QPointer<QObject> alive(this);
    // `end` drops the cache, and its signal runs the receivers' code. What is needed to go on
    // watching is therefore held here and put back below if no table can be bound.
    const std::uint64_t count = descriptionCount_;
    // Only a table that was in use is reported as lost. Later failed attempts to bind it again,
    // which also come through here, do not repeat the signal.
    const bool isLost = isInitialized();
    end();
    if (!alive)
        return;
    QString reason = "Another program has removed or renamed the table \"" +
                     QString::fromStdString(table_) + "\" of " + file_ + '.';
    if (present) {
        try {
            bind(present, geodatabase_);
            return emit initializeComplete({});
        } catch (const std::exception&) {
            reason = message_of_current_exception();
        }
    }
    cache_ = cache;
    descriptionCount_ = count;
    // With no source bound, the table listens to the database itself, to notice when a table of
    // its name is back. While this listener exists, `reasonWithoutData` gives the reason set
    // below.
    returnListener_ =
        listenToEdits(cache->get_shared_database(), this, [this] { followDescription(); });
    setMissing(reason);
    if (alive && isLost)
        emit lost(reason);
}

void GeodatabaseFeatureTable::setGeodatabaseWithLayerId(Geodatabase* geodatabase, int layerId) {
    if (geodatabase && !isInitialized())
        bindLike(geodatabase->geodatabaseFeatureTableByLayerId(layerId), geodatabase);
}

void GeodatabaseFeatureTable::setGeodatabaseWithLayerName(Geodatabase* geodatabase,
                                                          const QString& layerName) {
    if (geodatabase && !isInitialized())
        bindLike(geodatabase->geodatabaseFeatureTableByLayerName(layerName), geodatabase);
}

void GeodatabaseFeatureTable::bindLike(const GeodatabaseFeatureTable* other,
                                       Geodatabase* geodatabase) {
    // The other table only lends its data source, so both then read the same rows. A failed
    // binding is still answered, with the reason in `initializeComplete`.
    if (!other || !other->isInitialized())
        return;
    QString error;
    try {
        bind(other->dataSource(), geodatabase);
    } catch (const std::exception&) {
        error = message_of_current_exception();
    }
    emit initializeComplete(error);
}

UserCredentials* GeodatabaseFeatureTable::credentials() const {
    // This turns null if the caller deletes the credentials that were set, so users of it have to
    // check.
    return credentials_;
}

void GeodatabaseFeatureTable::setCredentials(UserCredentials* credentials) {
    // Null works on an initialized table too, and makes new, empty credentials. Others are
    // silently ignored by then.
    if (!credentials)
        credentials_ = new UserCredentials(this);
    else if (!isInitialized())
        credentials_ = credentials;
}

QString GeodatabaseFeatureTable::toString() const {
    return "GeodatabaseFeatureTable [Name=" + tableName() +
           ", ID=" + QString::number(featureServiceLayerId()) +
           (geodatabase_ ? ", geodatabase=" + geodatabase_->path() : QString()) + ']';
}

bool GeodatabaseFeatureTable::hasGeometry() const {
    // The cast gives null for an unbound table as well as for a source without shapes, and a
    // source may still name no geometry field. All three count as having no geometry.
    const auto* shapes = dynamic_cast<const Core_cache::Feature_source*>(dataSource().get());
    return shapes && !shapes->get_geometry_field_name().empty();
}

QString GeodatabaseFeatureTable::globalIdField() const {
    return dataSource() ? QString::fromStdString(dataSource()->get_global_id_field_name())
                        : QString();
}

QList<Field> GeodatabaseFeatureTable::editableAttributeFields() const {
    QList<Field> editable;
    std::ranges::copy_if(fields(), std::back_inserter(editable), &Field::isEditable);
    return editable;
}

Symbol GeodatabaseFeatureTable::symbol(const Feature* feature) const {
    const Renderer* const renderer = info_->renderer();
    return renderer ? renderer->symbol(feature) : Symbol();
}

void GeodatabaseFeatureTable::queryAttachmentInfos(qint64 featureId) {
    answerAttachmentInfos(
        once_unlocked(&Attachment_store::query_existing_attachment_infos, dataSource(), featureId),
        featureId);
}

void GeodatabaseFeatureTable::answerAttachmentInfos(Job<QList<AttachmentInfo>> job,
                                                    qint64 featureId) {
    // If two questions are asked, they get 1 and 2. While the first is answered,
    // `answeredInfosQuestion` is 1 and `lastInfosQuestion` is 2, so a receiver can tell that a
    // newer answer is on its way. The number is set before the signal, for the slots to read.
    const int question = ++lastInfosQuestion_;
    jobs_.start(
        std::move(job),
        [=, this](const auto& infos) {
            answeredInfosQuestion_ = question;
            emit queryAttachmentInfosComplete(infos, featureId);
        },
        [=, this](const ServiceError& error) {
            answeredInfosQuestion_ = question;
            emit queryAttachmentInfosError(attachmentError(error), featureId);
        });
}

void GeodatabaseFeatureTable::retrieveAttachment(qint64 featureId, qint64 attachmentId) {
    answerAttachment(once_unlocked(&Attachment_store::retrieve_existing_attachment, dataSource(),
                                   featureId, attachmentId),
                     featureId, attachmentId);
}

void GeodatabaseFeatureTable::answerAttachment(Job<std::unique_ptr<GeodatabaseAttachment>> job,
                                               qint64 featureId, qint64 attachmentId) {
    const auto complete = [=, this](GeodatabaseAttachment* attachment) {
        // The receivers own the attachment, so without any it would leak. This is checked when the
        // answer comes, and a slot connected after the call still counts.
        if (isSignalConnected(
                QMetaMethod::fromSignal(&GeodatabaseFeatureTable::retrieveAttachmentComplete)))
            emit retrieveAttachmentComplete(attachment, attachmentId, featureId);
        else
            delete attachment;
    };
    jobs_.start(std::move(job), complete, [=, this](const ServiceError& error) {
        emit retrieveAttachmentError(attachmentError(error), attachmentId, featureId);
    });
}

ServiceError GeodatabaseFeatureTable::attachmentError(const ServiceError& error) const {
    // This is asked when the answer comes, so a job whose table was lost meanwhile tells of that
    // loss. The code and the details stay those of the job.
    if (isInitialized())
        return error;
    return {error.code(), reasonWithoutData(error.message()), error.details()};
}

AttachmentEditResult
GeodatabaseFeatureTable::addAttachment(qint64 featureId, const GeodatabaseAttachment* attachment) {
    return reportEdit(Attachment_store::add_attachment(dataSource(), featureId, attachment),
                      &GeodatabaseFeatureTable::addAttachmentComplete);
}

AttachmentEditResult
GeodatabaseFeatureTable::updateAttachment(qint64 featureId, qint64 attachmentId,
                                          const GeodatabaseAttachment* attachment) {
    return reportEdit(
        Attachment_store::update_attachment(dataSource(), featureId, attachmentId, attachment),
        &GeodatabaseFeatureTable::updateAttachmentComplete);
}

AttachmentEditResult GeodatabaseFeatureTable::deleteAttachment(qint64 featureId,
                                                               qint64 attachmentId) {
    return reportEdit(Attachment_store::delete_attachment(dataSource(), featureId, attachmentId),
                      &GeodatabaseFeatureTable::deleteAttachmentComplete);
}

// The edit is already done when its result arrives here; the three callers differ only in the
// signal they pass.
AttachmentEditResult GeodatabaseFeatureTable::reportEdit(
    AttachmentEditResult result,
    void (GeodatabaseFeatureTable::*signal)(const AttachmentEditResult&)) {
    result.setLayerId(featureServiceLayerId());
    if (!isInitialized())
        result.setError({-1, reasonWithoutData(result.error().description())});
    // The signal is queued, so the caller has the returned result before any slot runs. The lambda
    // holds its own copy, and Qt drops the call if the table is deleted first.
    QMetaObject::invokeMethod(
        this, [=, this] { emit(this->*signal)(result); }, Qt::QueuedConnection);
    return result;
}

} // namespace VorlRuntimeQt

#include "runtime_qml/gdb/service/qml_geodatabase_feature_service_table.h"

#include "runtime_qml/base/value_conversions.h"
#include "runtime_qml/tasks/query/qml_query.h"
#include "runtime_qt/gdb/service/geodatabase_feature_service_table.h"

using OnlineTable = QmlGeodatabaseFeatureServiceTable;

OnlineTable::QmlGeodatabaseFeatureServiceTable(ServiceTable* table, QObject* parent)
    : QmlGeodatabaseFeatureTable(table, parent) {
    if (table)
        connectService(table);
    connect(QCoreApplication::instance(), &QCoreApplication::aboutToQuit, this,
            [this] { m_isAppEnding = true; });
}

OnlineTable::~QmlGeodatabaseFeatureServiceTable() {
    auto* const own = qobject_cast<ServiceTable*>(rtFeatureTable());
    // A table that isn't a child outlives the wrapper and needs no help to finish its upload.
    if (isParentOf(own) && own->isApplying()) {
        // Disconnected first, so that no answer reaches the handlers of a wrapper that is being
        // destroyed.
        own->disconnect(this);
        own->finishApplying(m_isAppEnding);
    }
}

OnlineTable::QmlGeodatabaseFeatureServiceTable(QObject* parent)
    : OnlineTable(new ServiceTable, parent) {
    // The runtime table was made without a parent, because this object wasn't constructed yet. As
    // a child it is deleted with the wrapper, and the destructor looks after its uploads.
    rtFeatureTable()->setParent(this);
    setupNewRtPtr(rtFeatureTable());
}

OnlineTable::QmlGeodatabaseFeatureServiceTable(const QVariantMap& json, QObject* parent)
    : OnlineTable(parent) {
    OnlineTable::setJson(json);
}

void OnlineTable::setJson(const QVariantMap& json) {
    // Without a "url" this passes on an empty address, whereas a missing "definitionExpression"
    // leaves the present one.
    setUrl(json["url"].toUrl());
    if (json.contains("definitionExpression"))
        setDefinitionExpression(json["definitionExpression"].toString());
}

OnlineTable::ServiceTable& OnlineTable::serviceTable() const {
    if (auto* const own = qobject_cast<ServiceTable*>(rtFeatureTable()))
        return *own;
    // Made at the first need and then reused, so that what is written to it can be read back.
    // Const getters get here too, hence the mutable member and the cast.
    if (!m_serviceStandIn) {
        auto* const self = const_cast<OnlineTable*>(this);
        m_serviceStandIn = new ServiceTable(self);
        self->connectService(m_serviceStandIn);
    }
    return *m_serviceStandIn;
}

void OnlineTable::connectService(ServiceTable* sender) {
    m_query.follow(sender, &ServiceTable::queryServiceFeaturesComplete,
                   &ServiceTable::queryServiceFeaturesError);
    connect(sender, &ServiceTable::initializeComplete, this, [this](const QString& error) {
        if (!error.isEmpty())
            return;
        setInitializationError({}); // the table may have come up by itself
        // From now on the getter returns the table's own reference instead of the requested one.
        emit spatialReferenceChanged();
    });
    connect(sender, &ServiceTable::applyFeatureEditsComplete, this,
            [this](const EditErrors& errors, const QString& text) {
                // Stored before the operation ends, because the list of errors is announced by the
                // same signal as the status.
                m_featureErrors = errors;
                endUpload(m_featureEdits, errors, text);
            });
    connect(sender, &ServiceTable::applyAttachmentEditsComplete, this,
            [this](const EditErrors& errors, const QString& text) {
                // The front entry belongs to this answer, so answers must come in the order of the
                // uploads. With {true, false}, the first answer ends the app's operation, and the
                // second changes neither status nor error list and at most writes to the log.
                const bool wasAsked = !m_attachmentUploads.empty() && m_attachmentUploads.front();
                if (!m_attachmentUploads.empty())
                    m_attachmentUploads.pop_front();
                if (wasAsked) {
                    m_attachmentErrors = errors;
                    endUpload(m_attachmentEdits, errors, text);
                } else if (!errors.isEmpty()) {
                    qWarning() << "Edits of attachments stay pending:"
                               << errors.first().error().description();
                }
            });
}

void OnlineTable::endUpload(QmlOperation<>& operation, const EditErrors& errors,
                            const QString& text) {
    if (!text.isEmpty())
        qWarning() << "The edits were not applied:" << text;
    // A single refused edit makes the whole upload errored, even with an empty text. The reasons
    // are then in the list of errors.
    if (errors.isEmpty() && text.isEmpty())
        operation.complete();
    else
        operation.fail({-1, text, {}});
}

bool OnlineTable::accepts(const char* refusal) {
    if (serviceTable().isInitialized())
        raiseError(QmlEnums::CategoryProperty, refusal);
    return !serviceTable().isInitialized();
}

QUrl OnlineTable::url() const {
    return serviceTable().url();
}

void OnlineTable::setUrl(const QUrl& url) {
    if (!accepts("Cannot set the URL on an already initialized GeodatabaseFeatureServiceTable"))
        return;
    const auto former = serviceTable().url();
    serviceTable().setUrl(url.toString());
    // The value is read back from the runtime table, so writing the same address again emits
    // nothing.
    if (serviceTable().url() == former)
        return;
    emit urlChanged();
    emit validChanged();
}

QmlUserCredentials* OnlineTable::credentials() const {
    return QmlUserCredentials::partOf(this, serviceTable().credentials());
}

void OnlineTable::setCredentials(QmlUserCredentials* credentials) {
    // Null skips the check, so credentials can be taken away even after initialization.
    if (credentials && !accepts("Cannot set credentials on an already initialized "
                                "GeodatabaseFeatureServiceTable"))
        return;
    if (!m_givenCredentials.accept(credentials))
        return;
    QJSEngine* const engine = credentials ? qjsEngine(credentials) : nullptr;
    // The script value is a reference that the collector respects. Credentials that no engine
    // knows, or null, leave it empty, which also lets go of the former ones.
    m_credentials = engine ? engine->toScriptValue<QObject*>(credentials) : QJSValue();
    const auto former = serviceTable().credentials();
    serviceTable().setCredentials(QmlUserCredentials::rtObjectOf(credentials));
    tellIfOther(former, serviceTable().credentials(), &OnlineTable::credentialsChanged);
}

QmlSpatialReference* OnlineTable::spatialReference() {
    if (serviceTable().isInitialized())
        return QmlGeodatabaseFeatureTable::spatialReference();
    return writablePart(
        this, "spatialReference",
        newScriptObject<QmlSpatialReference>(serviceTable().requestedSpatialReference()));
}

void OnlineTable::setSpatialReference(QmlSpatialReference* reference) {
    // The check comes first, so on an initialized table null raises the error too. Before that,
    // null is ignored and the requested reference stays.
    if (!accepts("Cannot set the SpatialReference on an already initialized "
                 "GeodatabaseFeatureServiceTable") ||
        !reference)
        return;
    m_declared.note("spatialReference", this, &OnlineTable::setSpatialReference, reference);
    const auto former = serviceTable().requestedSpatialReference();
    serviceTable().setSpatialReference(reference->rtSpatialReference());
    tellIfOther(former, serviceTable().requestedSpatialReference(),
                &OnlineTable::spatialReferenceChanged);
}

bool OnlineTable::useAdvancedSymbology() const {
    return serviceTable().isUseAdvancedSymbology();
}

void OnlineTable::setUseAdvancedSymbology(bool use) {
    if (!accepts("Cannot set advanced symbology on an already initialized "
                 "GeodatabaseFeatureServiceTable"))
        return;
    const auto former = serviceTable().isUseAdvancedSymbology();
    serviceTable().setUseAdvancedSymbology(use);
    tellIfOther(former, serviceTable().isUseAdvancedSymbology(),
                &OnlineTable::useAdvancedSymbologyChanged);
}

QString OnlineTable::definitionExpression() const {
    return serviceTable().definitionExpression();
}

void OnlineTable::setDefinitionExpression(const QString& where) {
    change(serviceTable(), &ServiceTable::definitionExpression,
           &ServiceTable::setDefinitionExpression, where,
           &OnlineTable::definitionExpressionChanged);
}

double OnlineTable::bufferFactor() const {
    return serviceTable().bufferFactor();
}

void OnlineTable::setBufferFactor(double factor) {
    change(serviceTable(), &ServiceTable::bufferFactor, &ServiceTable::setBufferFactor, factor,
           &OnlineTable::bufferFactorChanged);
}

void OnlineTable::initialize() {
    // A second call raises an error once the table is initialized, but is silently ignored while
    // initialization is under way.
    if (!accepts("Already initialized") || serviceTable().isInitializing())
        return;
    setInitializationError({});
    serviceTable().initialize();
}

QString OnlineTable::lookupObjectId(const QString& objectId) const {
    return QString::number(serviceTable().lookupObjectId(Utility::fromQString(objectId)));
}

void OnlineTable::refreshFeatures(bool preserveEdits) {
    serviceTable().refreshFeatures(preserveEdits);
}

void OnlineTable::queryServiceFeatures(const QVariant& query) {
    m_query.start([&] { serviceTable().queryServiceFeatures(QmlQuery::rtQuery(query)); });
}

void OnlineTable::applyFeatureEdits() {
    m_featureEdits.start([&] { serviceTable().applyFeatureEdits(); });
}

void OnlineTable::applyAttachmentEdits() {
    m_attachmentEdits.start([&] {
        // Queued before sending, as an answer that came within the call would otherwise be taken
        // for an upload that the app didn't ask for.
        m_attachmentUploads.push_back(true);
        serviceTable().applyAttachmentEdits();
    });
}

// What may have arrived already is sent again only when the app asks for that.
void OnlineTable::attachmentRequestsEnded() {
    if (serviceTable().hasAttachmentsInDoubt())
        return;
    // Each upload needs its own entry, since each answer removes one. Without this one, the answer
    // could end an operation of the app that is still waiting.
    m_attachmentUploads.push_back(false);
    serviceTable().applyOwnAttachmentEdits();
}

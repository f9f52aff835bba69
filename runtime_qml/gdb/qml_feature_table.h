#pragma once

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/base/qml_operation.h"
#include "runtime_qml/gdb/qml_feature_result.h"
#include "runtime_qt/gdb/tables/feature_table.h"

// The QML type FeatureTable is the base of all tables of features. Ids are decimal texts, such as a
// feature's `uniqueId`; only `queryIdsResults` holds them as numbers, which the methods take as
// well. A table that a geodatabase has handed out ends when that opens another file or none: it
// takes no more edits, and is gone once the script has ended. Ask the geodatabase for the new one.
//
// `queryIds` and `queryFeatures` return at once. Their `queryIdsStatus` or `queryFeaturesStatus`
// becomes `InProgress`, and then `Completed`, with `queryIdsResults` or `queryFeaturesResult`, or
// `Errored`, with `queryIdsError` or `queryFeaturesError`. A failure leaves the last result as it
// is, and a success the last error.
class QmlFeatureTable : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QmlEnums::FeatureTableStatus featureTableStatus READ featureTableStatus NOTIFY
                   featureTableStatusChanged)
    Q_PROPERTY(
        QString initializationError READ initializationError NOTIFY initializationErrorChanged)
    Q_PROPERTY(QmlEnums::FeatureTableType featureTableType READ featureTableType CONSTANT)
    Q_PROPERTY(QString tableName READ tableName NOTIFY featureTableStatusChanged)
    Q_PROPERTY(QString description READ description NOTIFY featureTableStatusChanged)
    Q_PROPERTY(QString copyright READ copyright NOTIFY featureTableStatusChanged)
    Q_PROPERTY(QString serviceDescription READ serviceDescription NOTIFY featureTableStatusChanged)
    Q_PROPERTY(bool hasGeometry READ hasGeometry NOTIFY featureTableStatusChanged)
    Q_PROPERTY(bool isEditable READ isEditable NOTIFY featureTableStatusChanged)
    Q_PROPERTY(QQmlListProperty<QmlField> fields READ fields NOTIFY featureTableStatusChanged)
    Q_PROPERTY(QVariant queryIdsResults READ queryIdsResults NOTIFY queryIdsStatusChanged)
    Q_PROPERTY(
        QmlEnums::QueryIdsStatus queryIdsStatus READ queryIdsStatus NOTIFY queryIdsStatusChanged)
    Q_PROPERTY(QString queryIdsError READ queryIdsError NOTIFY queryIdsStatusChanged)
    Q_PROPERTY(QmlFeatureResult* queryFeaturesResult READ queryFeaturesResult NOTIFY
                   queryFeaturesStatusChanged)
    Q_PROPERTY(QmlEnums::QueryFeaturesStatus queryFeaturesStatus READ queryFeaturesStatus NOTIFY
                   queryFeaturesStatusChanged)
    Q_PROPERTY(QString queryFeaturesError READ queryFeaturesError NOTIFY queryFeaturesStatusChanged)

public:
    // The table, which may be null, is deleted with the wrapper only if it is its child.
    QmlFeatureTable(VorlRuntimeQt::FeatureTable* table, QObject* parent,
                    WrapperCaching caching = WrapperCachingDisabled);

    // Null once it is gone.
    VorlRuntimeQt::FeatureTable* rtFeatureTable() const { return m_table; }
    QObject* rtObject() const override { return m_table; }

    // The feature of a wrapper, or a new child of `parent` for a JSON object. Throws for anything
    // else, and for what cannot be stored.
    VorlRuntimeQt::Feature* rtFeature(const QVariant& value, QObject* parent) const;

    // `Initialized` once the table can be used. If that fails it is `Errored`, and
    // `initializationError` says why.
    QmlEnums::FeatureTableStatus featureTableStatus() const { return m_status; }
    // Why the table could not be initialized; empty otherwise, and as long as the table waits for a
    // geodatabase that has its layer.
    QString initializationError() const { return m_initializationError; }

    // Which of the derived types it is.
    QmlEnums::FeatureTableType featureTableType() const {
        return enumCast<QmlEnums::FeatureTableType>(anyTable().featureTableType());
    }
    // The table's name in its geodatabase or service. Empty until it is initialized, as the texts
    // that follow are.
    QString tableName() const { return anyTable().tableName(); }
    // What its makers say of the table.
    QString description() const { return anyTable().description(); }
    // Whom to credit for the data.
    QString copyright() const { return anyTable().copyright(); }
    // What its makers say of the service that the table comes from.
    QString serviceDescription() const { return anyTable().serviceDescription(); }
    // False for a table whose rows have no shapes.
    bool hasGeometry() const { return anyTable().hasGeometry(); }
    // Whether features may be added, changed or deleted.
    bool isEditable() const { return anyTable().isEditable(); }
    // Empty until the table is initialized.
    QQmlListProperty<QmlField> fields();
    // An empty Field if the table has none of that name.
    Q_INVOKABLE QmlField* field(const QString& fieldName) const;

    // Takes a Query or its JSON. While the last one is in progress, a call is refused with an
    // `error`: ask again when `queryIdsStatus` changes.
    Q_INVOKABLE void queryIds(const QVariant& query);
    QVariant queryIdsResults() const { return m_queryIds.elements(); }
    QmlEnums::QueryIdsStatus queryIdsStatus() const {
        return m_queryIds.status<QmlEnums::QueryIdsStatus>();
    }
    QString queryIdsError() const { return m_queryIds.errorMessage(); }

    // Takes a Query or its JSON. While the last one is in progress, a call is refused with an
    // `error`: ask again when `queryFeaturesStatus` changes.
    Q_INVOKABLE void queryFeatures(const QVariant& query);
    QmlFeatureResult* queryFeaturesResult() const {
        return m_queryFeatures.keptResult<QmlFeatureResult>();
    }
    QmlEnums::QueryFeaturesStatus queryFeaturesStatus() const {
        return m_queryFeatures.status<QmlEnums::QueryFeaturesStatus>();
    }
    QString queryFeaturesError() const { return m_queryFeatures.errorMessage(); }

    // Null if the table has no such feature.
    Q_INVOKABLE QmlFeature* feature(const QString& featureId) const;
    // In the order of the table, and without those that it doesn't have. A view can show them until
    // a thousand more have been asked for.
    Q_INVOKABLE QVariantList features(const QStringList& featureIds) const;

    // A feature is a Feature of any kind or its JSON, in which the geometry may be a Geometry. That
    // is projected if need be, and in the table's spatial reference if it names none. A table that
    // needs heights takes a shape without any at the height that its service states for that, or
    // at 0. A feature that is refused, such as one with a value that is not in its field's domain,
    // or a line that leaves the area of the table's spatial reference, gets the id "-1". One that
    // was read from another table gives the values of the fields that both have; in any other, the
    // name of a field that the table doesn't have is a reason to refuse it. The id is a new one,
    // but that a GeoPackage's feature keeps the one in `attributes` if no other has it.
    Q_INVOKABLE QString addFeature(const QVariant& feature);
    // As `addFeature`, and gives an id for each. It ends at the first feature that is refused:
    // those before are stored, and from there on every id is "-1".
    Q_INVOKABLE QStringList addFeatures(const QVariantList& features);
    // What `feature` leaves out stays as it is. A shape without heights takes over those of the
    // stored one, if it has any. A date is a Date, or milliseconds since 1970, or a text. One that
    // names no time zone, such as "2024-05-17T09:00", goes by the device's clock, where a day alone
    // begins at midnight.
    Q_INVOKABLE bool updateFeature(const QString& featureId, const QVariant& feature);
    // As `updateFeature`, with a feature for each id. If one is refused, none is changed.
    Q_INVOKABLE bool updateFeatures(const QStringList& featureIds, const QVariantList& features);
    // False, with an `error`, if that fails, or the table has no such feature.
    Q_INVOKABLE bool deleteFeature(const QString& featureId) { return deleteFeatures({featureId}); }
    // As `deleteFeature`, for several. Those that are there are deleted even if others are not.
    Q_INVOKABLE bool deleteFeatures(const QStringList& featureIds);

signals:
    void featureTableStatusChanged();
    void initializationErrorChanged();
    void queryIdsStatusChanged();
    void queryFeaturesStatusChanged();

protected:
    // Puts another runtime table in its place. Queries in progress fail, with this error.
    void setFeatureTable(VorlRuntimeQt::FeatureTable* table);
    static VorlRuntimeQt::ServiceError closedMeanwhile();
    void setInitializationError(const QString& error);

    // The runtime table; throws if it is gone.
    VorlRuntimeQt::FeatureTable& liveTable() const;
    // The same, and throws if it has no data.
    VorlRuntimeQt::FeatureTable& editableTable() const;

    // What a script gives for a new feature or an edit. Null and undefined give nothing; what
    // cannot be stored throws.
    VorlRuntimeQt::Geometry geometryToStore(const QVariant& value) const;
    static QVariantMap attributesToStore(const QVariant& value);

private:
    VorlRuntimeQt::Feature* featureToStore(QVariantMap json, QObject* parent) const;
    const VorlRuntimeQt::FeatureTable& anyTable() const;
    QList<VorlRuntimeQt::Field> rtFields() const { return anyTable().fields(); }
    void connectSignals();
    void completeIds(const QList<qint64>& ids, KeptArray array);
    void onInitializeComplete(const QString& error);
    QList<VorlRuntimeQt::Feature*> rtFeatures(const QVariantList& values, QObject* parent);
    void warnOfRefusal(const char* function, const QVariant& feature) const;

    QPointer<VorlRuntimeQt::FeatureTable> m_table;
    QmlEnums::FeatureTableStatus m_status = QmlEnums::FeatureTableStatusUninitialized;
    QString m_initializationError;
    mutable ScriptReferences m_lastFeatures; // of `features`
    QmlOperation<QList<qint64>> m_queryIds{
        this, &QmlFeatureTable::queryIdsStatusChanged,
        OperationRules::refusing(
            "queryIds blocked. There is a queryIds operation currently in progress. Please "
            "try again when the current operation has completed.")};
    std::unique_ptr<QObject> m_growingIds; // while the array of found ids grows
    QmlOperation<QmlFeatureResult::Shared> m_queryFeatures{
        this, &QmlFeatureTable::queryFeaturesStatusChanged,
        OperationRules::refusing(
            "queryFeatures blocked. There is a queryFeatures operation currently in progress. "
            "Please try again when the current operation has completed.")};
};

// This factory makes the wrapper that suits a runtime table.
class QmlFeatureTableFactory {
public:
    // For the registration of a kind of table, after that of the kind that it is derived from.
    template <class Runtime, class Wrapper>
    static void addWrapper() {
        s_kinds.insert(s_kinds.begin(),
                       {&Runtime::staticMetaObject, &Wrapper::staticMetaObject,
                        [](QObject* table, QObject* parent) -> QmlFeatureTable* {
                            return QmlObject::getWrapper<Runtime, Wrapper>(table, parent);
                        },
                        [](const QVariantMap& json, QObject* parent) -> QmlFeatureTable* {
                            return QmlObject::newScriptObject<Wrapper>(json, parent);
                        }});
    }

    // Whether it is the QML name of such a kind.
    static bool isFeatureTable(const QString& typeName) { return kindNamed(typeName); }

    // A new one, which is the script's; null, with a warning, unless `isFeatureTable`.
    static QmlFeatureTable* create(const QString& typeName, const QVariantMap& json,
                                   QObject* parent = nullptr);

    // A table of any other kind gets a new plain FeatureTable. Null for null.
    static QmlFeatureTable* create(VorlRuntimeQt::FeatureTable* table, QObject* parent = nullptr);

private:
    struct Kind {
        const QMetaObject* runtime;
        const QMetaObject* wrapper;
        QmlFeatureTable* (*wrap)(QObject* table, QObject* parent);
        QmlFeatureTable* (*make)(const QVariantMap& json, QObject* parent);
    };

    static const Kind* kindNamed(const QString& typeName);

    static inline std::vector<Kind> s_kinds;
};

#pragma once

#include "runtime_qml/base/qml_object.h"
#include "runtime_qt/gdb/tables/geodatabase.h"

#include <QQmlListProperty>

class QmlGenerateGeodatabaseParameters;
class QmlGeodatabaseFeatureTable;
class QmlSyncGeodatabaseParameters;

// Tells the tables that stand for a layer of whatever file a Geodatabase has open that it has
// opened another, before a script hears of that: it may edit at once.
class OpenedFileNews : public QObject {
    Q_OBJECT

signals:
    void opened();
};

// The QML type Geodatabase is a local geodatabase or GeoPackage. Setting `path` or
// `useAdvancedSymbology` opens the file at once, and ends the tables that it had handed out. Those
// that QML declares go over to the new file. If that is the same one again, the features that were
// read before have their table there. The same path again opens the file that has taken the place
// of the open one, if there is one. With an empty path the file is closed, has all edits, and may
// be copied. If something has kept the last edits out of it, `error` tells first, and which files
// to copy together. A table ends with its geodatabase, so a script that keeps one keeps the other
// too, unless a layer has it.
class QmlGeodatabase : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(bool valid READ valid NOTIFY validChanged)
    Q_PROPERTY(QString path READ path WRITE setPath NOTIFY pathChanged)
    Q_PROPERTY(QQmlListProperty<QmlGeodatabaseFeatureTable> geodatabaseFeatureTables READ
                   geodatabaseFeatureTables NOTIFY pathChanged)
    Q_PROPERTY(bool hasLocalEdits READ hasLocalEdits NOTIFY hasLocalEditsChanged)
    Q_PROPERTY(QmlEnums::SyncModel syncModel READ syncModel NOTIFY pathChanged)
    Q_PROPERTY(bool isSyncEnabled READ isSyncEnabled NOTIFY pathChanged)
    Q_PROPERTY(QmlSyncGeodatabaseParameters* syncGeodatabaseParameters READ
                   syncGeodatabaseParameters NOTIFY pathChanged)
    Q_PROPERTY(QmlGenerateGeodatabaseParameters* registerParameters READ registerParameters NOTIFY
                   pathChanged)
    Q_PROPERTY(QString serviceUrl READ serviceUrl NOTIFY pathChanged)
    Q_PROPERTY(bool useAdvancedSymbology READ useAdvancedSymbology WRITE setUseAdvancedSymbology
                   NOTIFY useAdvancedSymbologyChanged)

public:
    explicit QmlGeodatabase(QObject* parent = nullptr);

    // Null once one that it has adopted is gone.
    VorlRuntimeQt::Geodatabase* rtGeodatabase() const { return m_geodatabase; }
    QObject* rtObject() const override { return m_geodatabase; }

    // Stands for that one from now on, which may be null, and emits nothing.
    void setGeodatabase(VorlRuntimeQt::Geodatabase* geodatabase);

    const OpenedFileNews& news() const { return m_news; }

    // Whether the file is open. If it cannot be opened, the reason is in the log. One that another
    // program has locked for longer than two seconds, or for which a full disk has no room, is
    // opened once that has ended.
    bool valid() const { return m_geodatabase && m_geodatabase->isValid(); }
    bool isLocked() const { return m_geodatabase && m_geodatabase->isLocked(); }
    QString path() const { return rtPath().isEmpty() ? m_path : rtPath(); }
    void setPath(const QString& path);
    bool useAdvancedSymbology() const {
        return m_geodatabase && m_geodatabase->isUseAdvancedSymbology();
    }
    void setUseAdvancedSymbology(bool use);

    // All its tables, those with shapes first.
    QQmlListProperty<QmlGeodatabaseFeatureTable> geodatabaseFeatureTables();

    // Whether there are edits to upload. Each read asks the file anew.
    bool hasLocalEdits() const { return m_geodatabase && m_geodatabase->hasLocalEdits(); }
    // Whether it holds what a sync needs, as one made from a service does.
    bool isSyncEnabled() const { return m_geodatabase && m_geodatabase->isSyncEnabled(); }
    // Whether it is synced as a whole or layer by layer.
    QmlEnums::SyncModel syncModel();
    // The feature service that it was made from; empty for a file of one's own.
    QString serviceUrl();
    // A new object for the next sync: change its directions, if need be, and give it to a
    // GeodatabaseSyncTask.
    QmlSyncGeodatabaseParameters* syncGeodatabaseParameters();
    // What asks the service to take a copy of the geodatabase for one of its own.
    QmlGenerateGeodatabaseParameters* registerParameters();

    // Null if there is none.
    Q_INVOKABLE QmlGeodatabaseFeatureTable* geodatabaseFeatureTableByLayerId(int layerId) const;
    // The table of that name, letter case included. Null if there is none.
    Q_INVOKABLE QmlGeodatabaseFeatureTable* geodatabaseFeatureTable(const QString& tableName) const;

signals:
    void pathChanged();
    void useAdvancedSymbologyChanged();
    void validChanged();
    // Also a little later than an edit, and after a sync.
    void hasLocalEditsChanged();

private:
    template <class Value>
    Value ofReplica(Value (VorlRuntimeQt::Geodatabase::*read)() const);

    void tellEdits();
    void openUnlocked();
    void openAndTell(const QString& path, const QString& trouble = {});
    bool open(const QString& path, bool useAdvancedSymbology);

    QString rtPath() const { return m_geodatabase ? m_geodatabase->path() : QString(); }
    QList<VorlRuntimeQt::GeodatabaseFeatureTable*> rtTables() const;
    int tableCount() const { return rtTables().size(); }
    QmlGeodatabaseFeatureTable* tableAt(int index) const;

    QPointer<VorlRuntimeQt::Geodatabase> m_geodatabase;
    QString m_path;
    std::optional<bool> m_toldEdits; // to those who listen
    OpenedFileNews m_news;
};

// This factory makes a Geodatabase or a GeodatabaseAttachment by its QML name.
class QmlGeodatabaseFactory {
public:
    static bool isGeodatabaseObject(const QString& typeName);

    // A new one, which is the script's; null for another name. Only an attachment reads the JSON.
    static QmlObject* create(const QString& typeName, const QVariantMap& json,
                             QObject* parent = nullptr);
};

/*
 * Puts a creator of its own before Qt's plugin for SQLite: it first sets the rules for opening
 * files, then loads that plugin. Apart from this, it logs the databases that stay open from
 * another folder.
 */
#include "framework/files/local_storage.h"

#include "core/sqlite_files/safe_files.h"

#include <QDir>
#include <QSettings>
#include <QSqlDatabase>
#include <QSqlDriver>
#include <QSqlDriverPlugin>

#include <private/qfactoryloader_p.h>

namespace {

constexpr char driverName[] = "QSQLITE";

// Not before a database is wanted: what other plugins set for SQLite has to come first.
class GuardedDriver : public QSqlDriverCreatorBase {
public:
    QSqlDriver* createObject() const override {
        Vorl_runtimecore::Sqlite_files::guard_default_files();
        // A registered creator is asked before the plugins, so asking QSqlDatabase for the driver
        // here would lead back to this method.
        static QFactoryLoader loader(QSqlDriverFactoryInterface_iid, "/sqldrivers");
        return qLoadPlugin<QSqlDriver, QSqlDriverPlugin>(&loader, driverName);
    }
};

} // namespace

void warnOfOpenStorage(const QString& folder) {
    for (const QString& id : QSqlDatabase::connectionNames()) {
        // With `false`, Qt doesn't open a closed database just to name its file.
        const QString file = QSqlDatabase::database(id, false).databaseName();
        const QString base = "/Databases/" + id;
        // ".sqlite" has 7 characters: "/a/Databases/x.sqlite" leaves "/a".
        if (!file.endsWith(base + ".sqlite") || QDir(folder) == QDir(file.chopped(base.size() + 7)))
            continue;
        const QSettings about(file.chopped(6) + "ini", QSettings::IniFormat);
        qWarning(
            "Until the app ends, LocalStorage gives \"%s\" from %s, and none of that name from "
            "another folder.",
            qUtf8Printable(about.value("Name").toString()), qUtf8Printable(file));
    }
}

void guardLocalStorage() {
    QSqlDatabase::registerSqlDriver(driverName, new GuardedDriver);
}

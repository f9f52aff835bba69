#include "framework/files/local_storage.h"

#include "core/sqlite_files/safe_files.h"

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
        static QFactoryLoader loader(QSqlDriverFactoryInterface_iid, "/sqldrivers");
        return qLoadPlugin<QSqlDriver, QSqlDriverPlugin>(&loader, driverName);
    }
};

} // namespace

void guardLocalStorage() {
    QSqlDatabase::registerSqlDriver(driverName, new GuardedDriver);
}

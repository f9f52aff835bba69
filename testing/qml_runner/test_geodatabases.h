#pragma once

#include "core/sqlite_rs/handles/connection.h"
#include "testing/temporary_folder.h"

#include <QCoreApplication>
#include <QProcess>

namespace Testing {

// The QML singleton TestGeodatabases makes geodatabases that a test may edit.
class TestGeodatabases : public QObject {
    Q_OBJECT

public:
    // The path of a new one, as testing/gdb/survey.h describes it.
    Q_INVOKABLE QString survey(int trees = 6) {
        return written(".geodatabase", QString::number(trees));
    }
    // The path of a new GeoPackage, as testing/gdb/geopackage.h makes it of the SQL script.
    Q_INVOKABLE QString package(const QString& script) { return written(".gpkg", script); }

    // Keeps everybody else from the file, as a program that imports much into it does.
    Q_INVOKABLE void lock(const QString& path) {
        using Vorl_runtimecore::Sqlite_rs::Connection;
        m_other = std::make_unique<Connection>(path.toStdString(), Connection::Access::read_write);
        m_other->execute("begin exclusive");
    }
    Q_INVOKABLE void unlock() { m_other.reset(); }

private:
    QString written(const char* suffix, const QString& content) {
        const auto path = QString::fromStdString(m_folder.file(std::to_string(++m_count) + suffix));
        if (QProcess::execute(QCoreApplication::applicationDirPath() + "/write_survey",
                              {path, content}) != 0)
            qFatal("The geodatabase could not be written.");
        return path;
    }

    Temporary_folder m_folder;
    int m_count = 0;
    std::unique_ptr<Vorl_runtimecore::Sqlite_rs::Connection> m_other;
};

} // namespace Testing

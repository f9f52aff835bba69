#pragma once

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
        const auto path =
            QString::fromStdString(m_folder.file(std::to_string(++m_count) + ".geodatabase"));
        if (QProcess::execute(QCoreApplication::applicationDirPath() + "/write_survey",
                              {path, QString::number(trees)}) != 0)
            qFatal("The geodatabase could not be written.");
        return path;
    }

private:
    Temporary_folder m_folder;
    int m_count = 0;
};

} // namespace Testing

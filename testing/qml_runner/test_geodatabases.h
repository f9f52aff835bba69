#pragma once

#include "testing/gdb/survey.h"
#include "testing/temporary_folder.h"

#include <QObject>

namespace Testing {

// The QML singleton TestGeodatabases makes geodatabases that a test may edit.
class TestGeodatabases : public QObject {
    Q_OBJECT

public:
    // The path of a new one, as `write_survey` describes it.
    Q_INVOKABLE QString survey(int trees = 6) {
        const std::string path = m_folder.file(std::to_string(++m_count) + ".geodatabase");
        write_survey(path, trees);
        return QString::fromStdString(path);
    }

private:
    Temporary_folder m_folder;
    int m_count = 0;
};

} // namespace Testing

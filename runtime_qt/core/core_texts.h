#pragma once

#include <QStringList>

#include <string>
#include <vector>

// Lists of texts on their way to the core, which has them in UTF-8, and back.
namespace VorlRuntimeQt {

inline std::vector<std::string> to_core_texts(const QStringList& texts) {
    std::vector<std::string> converted;
    for (const QString& text : texts)
        converted.push_back(text.toStdString());
    return converted;
}

inline QStringList from_core_texts(const std::vector<std::string>& texts) {
    QStringList converted;
    for (const std::string& text : texts)
        converted.append(QString::fromStdString(text));
    return converted;
}

} // namespace VorlRuntimeQt

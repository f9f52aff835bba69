#pragma once

#include "utility_qt/multipart_body.h"

#include <QVariantMap>

#include <memory>
#include <optional>
#include <vector>

// A NetworkFormData is the body of a NetworkRequest whose fields name files.
class NetworkFormData : public MultipartBody {
    Q_OBJECT

public:
    // Whether a field's value names a file: the prefix, the path, and after ";" any of "type=",
    // "filename=", "offset=" and "size=". Nothing does when the prefix is empty.
    static bool isFileReference(const QVariant& value, const QString& uploadPrefix);
    static QString defaultContentType(const QString& suffix);

    // The plain fields come first, then the files.
    NetworkFormData(const QVariantMap& fields, const QString& uploadPrefix);

    // Set when a file could not be opened; the body is incomplete then.
    const std::optional<QString>& unreadablePath() const { return m_unreadablePath; }

private:
    bool appendFile(const QString& key, const QString& reference);

    std::optional<QString> m_unreadablePath;
};

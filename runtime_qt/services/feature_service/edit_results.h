#pragma once

#include "runtime_qt/core/record.h"

namespace VorlRuntimeQt {

// This value says why a service refused the edit of one feature or attachment.
class FeatureEditError : public Json_record<FeatureEditError> {
public:
    static const Record<FeatureEditError>& record();

    FeatureEditError() = default;
    FeatureEditError(int code, const QString& description)
        : code_(code), description_(description) {}

    int code() const { return code_; }
    QString description() const { return description_; }

    QString toString() const;

private:
    int code_ = -1;
    QString description_;
};

// This value is a service's answer to the edit of one feature or attachment.
class FeatureEditResult : public Json_record<FeatureEditResult> {
public:
    static const Record<FeatureEditResult>& record();

    // True until something has been read: a failure need not come with an error.
    bool isEmpty() const { return !read_; }

    // The error stays where the JSON has none.
    void fromVariantMap(const QVariantMap& json);

    qint64 objectId() const { return objectId_; }
    QString globalId() const { return globalId_; }
    bool isSuccess() const { return success_; }
    FeatureEditError error() const { return error_; }

    QString toString() const;

private:
    qint64 objectId_ = -1;
    QString globalId_;
    bool success_ = false;
    FeatureEditError error_;
    bool read_ = false;
};

// This value describes one file that is attached to a feature.
class AttachmentInfo : public Json_record<AttachmentInfo> {
public:
    static const Record<AttachmentInfo>& record();

    AttachmentInfo() = default;
    AttachmentInfo(qint64 id, const QString& contentType, qint64 size, const QString& name)
        : id_(id), contentType_(contentType), size_(size), name_(name) {}

    qint64 attachmentId() const { return id_; }
    QString contentType() const { return contentType_; }
    // In bytes.
    qint64 size() const { return size_; }
    QString name() const { return name_; }

    QString toString() const;

private:
    qint64 id_ = -1;
    QString contentType_;
    qint64 size_ = 0;
    QString name_;
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::FeatureEditError)
Q_DECLARE_METATYPE(VorlRuntimeQt::FeatureEditResult)
Q_DECLARE_METATYPE(VorlRuntimeQt::AttachmentInfo)

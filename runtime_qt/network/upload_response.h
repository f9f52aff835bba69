#pragma once

#include <QDateTime>
#include <QMetaType>

namespace VorlRuntimeQt {

// What a service says about an upload, and how far an upload in parts has come.
class Upload_response {
public:
    // These three leave the byte counts aside.
    void from_JSON(const QString& reply);
    void clear();
    bool is_empty() const;

    bool is_success() const { return success_; }
    QString item_id() const { return item_id_; }
    QString item_name() const { return item_name_; }
    QString item_desc() const { return item_desc_; }
    QDateTime date() const { return date_; }
    bool is_committed() const { return committed_; }
    QString service_name() const { return service_name_; }

    qint64 upload_bytes_size() const { return upload_bytes_size_; }
    void set_upload_bytes_size(qint64 bytes) { upload_bytes_size_ = bytes; }
    qint64 upload_bytes_progress() const { return upload_bytes_progress_; }
    void set_upload_bytes_progress(qint64 bytes) { upload_bytes_progress_ = bytes; }

private:
    bool success_ = false;
    QString item_id_;
    QString item_name_;
    QString item_desc_;
    QDateTime date_;
    bool committed_ = false;
    QString service_name_;
    qint64 upload_bytes_size_ = 0;
    qint64 upload_bytes_progress_ = 0;
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::Upload_response)

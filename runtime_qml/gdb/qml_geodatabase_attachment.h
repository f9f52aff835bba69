#pragma once

#include "runtime_qml/base/qml_object.h"
#include "runtime_qt/gdb/tables/geodatabase_attachment.h"

#include <QPointer>
#include <QUrl>

class QmlGeodatabaseAttachmentModel;
class QTemporaryDir;

// The QML type GeodatabaseAttachment is a file that belongs to a feature, or is to be added to one.
class QmlGeodatabaseAttachment : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QString name READ name WRITE setName NOTIFY nameChanged)
    Q_PROPERTY(QString contentType READ contentType WRITE setContentType NOTIFY contentTypeChanged)
    Q_PROPERTY(int size READ size NOTIFY sizeChanged)
    Q_PROPERTY(bool isDataLocal READ isDataLocal NOTIFY sizeChanged)
    Q_PROPERTY(QString attachmentId READ attachmentId NOTIFY sizeChanged)
    Q_PROPERTY(QUrl attachmentUrl READ attachmentUrl NOTIFY nameChanged)

public:
    using Attachment = VorlRuntimeQt::GeodatabaseAttachment;
    using Shared = std::shared_ptr<Attachment>;

    explicit QmlGeodatabaseAttachment(QObject* parent = nullptr);

    // `attachment` is not null, and has no parent.
    explicit QmlGeodatabaseAttachment(Shared attachment, QObject* parent = nullptr);

    // With "name" and "contentType", which both have defaults.
    QmlGeodatabaseAttachment(const QVariantMap& json, QObject* parent);
    ~QmlGeodatabaseAttachment() override;

    // One receiver's share of what a table's signal carries; null for null.
    static Shared shareOf(Attachment* retrieved);

    Attachment* rtAttachment() const { return m_attachment.get(); }
    QObject* rtObject() const override { return m_attachment.get(); }

    // The one whose row it is. Views show its file without listening to the attachment.
    void setList(const QmlGeodatabaseAttachmentModel* list);
    // Its user has left: the temporary file goes as soon as nobody shows it.
    void leaveFile() const;
    // Somebody may have ceased to show it.
    void dropLeftFile() const;

    // The file's name, such as "photo.jpg".
    QString name() const { return m_attachment->name(); }
    void setName(const QString& name);
    // The media type, such as "image/jpeg".
    QString contentType() const { return m_attachment->contentType(); }
    void setContentType(const QString& contentType);
    // In bytes. 0 as long as there are none.
    int size() const { return m_attachment->size(); }
    // Whether the file's bytes are here.
    bool isDataLocal() const { return m_attachment->isDataLocal(); }
    // "-1" unless it comes from a feature.
    QString attachmentId() const { return QString::number(m_attachment->attachmentId()); }

    // A temporary file with the bytes, which only the user can read. It is written on first need,
    // and goes with the wrapper or its bytes. It also goes when a portal's `signOut` is called, and
    // that of a photo in an `attachmentModel` when its geodatabase is closed; but not before the
    // last view or binding that shows it. Whoever reads this again gets a new file. Empty if it
    // cannot be written, and for a picture that would fill the memory or hold up the app: one that
    // claims far more pixels than its bytes make likely, and an SVG that names other files or would
    // take long to draw.
    QUrl attachmentUrl() const;

    // Takes the file's bytes and its name. If it cannot be read, this is false, `error` tells, and
    // nothing changes.
    Q_INVOKABLE bool loadFromFile(const QUrl& url, const QString& contentType);

    // `url` is a folder. Returns the file's path, or an empty text and an `error`. A dot at the
    // start of `name`, and invisible characters, are left out of the file's name. Cameras repeat
    // names: without `overWrite` a second photo of the same name is refused, so give it another
    // `name`.
    Q_INVOKABLE QString saveToFile(const QUrl& url, bool overWrite);

signals:
    void nameChanged();
    void contentTypeChanged();
    void sizeChanged();

protected:
    void disconnectNotify(const QMetaMethod& signal) override;

private:
    Shared m_attachment;
    QPointer<const QmlGeodatabaseAttachmentModel> m_list;
    mutable bool m_isFileLeft = false;
    mutable std::unique_ptr<QTemporaryDir> m_folder;
    mutable QUrl m_url;
};

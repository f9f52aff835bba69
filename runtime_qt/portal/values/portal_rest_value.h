#pragma once

#include "runtime_qt/core/qml_enums.h"
#include "runtime_qt/geometry/envelope.h"

#include <QDateTime>
#include <QUrl>
#include <QVariant>

class QIODevice;

namespace VorlRuntimeQt {

class Portal;

using PortalAccess = QmlEnums::PortalAccess;
using enum QmlEnums::PortalAccess;

using PortalFileType = QmlEnums::PortalFileType;
using enum QmlEnums::PortalFileType;

using PortalItemType = QmlEnums::PortalItemType;
using enum QmlEnums::PortalItemType;

using PortalMode = QmlEnums::PortalMode;
using enum QmlEnums::PortalMode;

using PortalSortOrder = QmlEnums::PortalSortOrder;
using enum QmlEnums::PortalSortOrder;

using PortalStatus = QmlEnums::PortalStatus;
using enum QmlEnums::PortalStatus;

// A PortalRestValue is the JSON of a portal's record or request. It is either a root, which holds
// an object, or a view that reads and writes one member of a root, however deep. A view must not
// outlive its root.
//
// A member of a root can also carry content, which a request uploads as a file of the member's
// name.
class PortalRestValue {
public:
    PortalRestValue() = default;
    PortalRestValue(const QVariantMap& members) : members_(members) {}
    explicit PortalRestValue(const QVariant& members) : members_(members.toMap()) {}
    PortalRestValue(PortalRestValue* parent, const QString& key);
    PortalRestValue(const PortalRestValue&) = default;
    PortalRestValue(PortalRestValue&&) = default;
    virtual ~PortalRestValue() = default;

    // Assigning to a view writes its member.
    PortalRestValue& operator=(const PortalRestValue& other);
    PortalRestValue& operator=(const QVariant& value);

    virtual void setPortal(Portal*) {}

    PortalRestValue item(const QString& key) const {
        return {const_cast<PortalRestValue*>(this), key};
    }
    PortalRestValue operator[](const QString& key) const { return item(key); }
    bool contains(const QString& key) const { return toVariantMap().contains(key); }
    // Removes the member's content too.
    void remove(const QString& key);
    // A view's member becomes null; a root loses its members, but not their content.
    void clear() { fromVariant({}); }
    bool isEmpty() const { return root_ ? toVariant().isNull() : members_.isEmpty(); }

    bool operator==(const PortalRestValue& other) const { return toVariant() == other.toVariant(); }

    QVariant toVariant() const;
    // A root becomes empty by anything but a map.
    void fromVariant(const QVariant& value);
    QVariantMap toVariantMap() const { return toVariant().toMap(); }
    void fromVariantMap(const QVariantMap& members) { fromVariant(members); }
    QString toJson() const;
    void fromJson(const QString& json);
    void fromRestValue(const PortalRestValue& other);

    // A member that is missing, or of a kind that does not fit, reads as `otherwise` or as empty.
    QString toString() const { return variantToString(toVariant()); }
    // Null for a text that is no id: apps make names of files of these.
    QString toId() const;
    QStringList toStringList() const;
    bool toBool(bool otherwise) const;
    int toInt(int otherwise) const;
    qint64 toLongLong(qint64 otherwise) const {
        return isEmpty() ? otherwise : toVariant().toLongLong();
    }
    double toDouble(double otherwise) const;
    // A missing time reads as the epoch.
    QDateTime toDateTime() const { return QDateTime::fromMSecsSinceEpoch(toLongLong(0)); }
    QUrl toUrl() const { return toVariant().toUrl(); }
    Envelope toEnvelope() const { return variantToEnvelope(toVariant()); }
    PortalAccess toAccess(PortalAccess otherwise) const {
        return stringToAccess(toString(), otherwise);
    }
    PortalFileType toFileType() const { return stringToFileType(toString()); }
    PortalItemType toItemType() const { return stringToItemType(toString()); }
    PortalMode toMode() const { return stringToMode(toString()); }
    PortalStatus toStatus() const { return stringToStatus(toString()); }

    void fromString(const QString& value) { fromVariant(value); }
    void fromId(const QString& value) { fromString(value); }
    void fromStringList(const QStringList& value) { fromVariant(QVariant(value).toList()); }
    void fromBool(bool value) { fromVariant(value); }
    void fromInt(int value) { fromVariant(value); }
    void fromLongLong(qint64 value) { fromVariant(value); }
    void fromDouble(double value) { fromVariant(value); }
    void fromDateTime(const QDateTime& value);
    void fromUrl(const QUrl& value) { fromVariant(value); }
    void fromEnvelope(const Envelope& value) { fromVariant(envelopeToVariant(value)); }
    void fromAccess(PortalAccess value) { fromString(accessToString(value)); }
    void fromFileType(PortalFileType value) { fromString(fileTypeToString(value)); }
    void fromItemType(PortalItemType value) { fromString(itemTypeToString(value)); }
    void fromMode(PortalMode value) { fromString(modeToString(value)); }
    void fromStatus(PortalStatus value) { fromString(statusToString(value)); }

    // Returns an independent copy as one of the derived records.
    template <class Record>
    Record to() const {
        Record record;
        record.fromRestValue(*this);
        return record;
    }

    template <class Record>
    QList<Record> toList() const {
        QList<Record> records;
        for (const QVariant& element : toVariant().toList())
            records.append(PortalRestValue(element).to<Record>());
        return records;
    }

    template <class Record>
    void fromList(const QList<Record>& records) {
        QVariantList elements;
        for (const Record& record : records)
            elements.append(record.toVariant());
        fromVariant(elements);
    }

    // A member has one content at a time, and a null one removes it. A device stays the caller's,
    // and must stay open and able to seek until the request has ended.
    QByteArray contentBytes() const;
    void setContentBytes(const QByteArray& bytes) {
        set_content_(bytes.isNull() ? QVariant() : bytes);
    }
    QString contentText() const { return QString::fromUtf8(contentBytes()); }
    void setContentText(const QString& text) { setContentBytes(text.toUtf8()); }
    QString contentPath() const;
    void setContentPath(const QString& path) { set_content_(path.isNull() ? QVariant() : path); }
    QIODevice* contentDevice() const;
    void setContentDevice(QIODevice* device);
    QVariantMap contentMap() const { return contents_; }
    void setContentMap(const QVariantMap& contents) { contents_ = contents; }

    // A value without a literal gives a null text, but an unknown access "public".
    static QString accessToString(PortalAccess access);
    static PortalAccess stringToAccess(const QString& text, PortalAccess otherwise);
    static QString fileTypeToString(PortalFileType type);
    static PortalFileType stringToFileType(const QString& text);
    static QString itemTypeToString(PortalItemType type);
    static PortalItemType stringToItemType(const QString& text);
    static QString modeToString(PortalMode mode);
    static PortalMode stringToMode(const QString& text);
    static QString statusToString(PortalStatus status);
    static PortalStatus stringToStatus(const QString& text);

    // Numbers keep all their digits.
    static QString variantToString(const QVariant& value);
    // An envelope is written as an object, and also read from [[xmin, ymin], [xmax, ymax]].
    static QVariant envelopeToVariant(const Envelope& envelope);
    static Envelope variantToEnvelope(const QVariant& value);
    static QVariant spatialReferenceToVariant(const SpatialReference& reference);
    static SpatialReference variantToSpatialReference(const QVariant& value);

private:
    QVariant content_() const;
    void set_content_(const QVariant& content);

    QVariantMap members_;
    QVariantMap contents_;
    PortalRestValue* root_ = nullptr; // of a view
    QStringList path_;                // the keys from the root down to a view's member
};

// The getter and the setter of a record's member, which is read by `to<kind>` and written by
// `from<kind>`. A kind that takes a value for a missing member is given that last.
#define PORTAL_MEMBER(kind, getter, setter, key, ...)                                              \
    PORTAL_MEMBER_OF(item, kind, getter, setter, key, __VA_ARGS__)

// The same where another method than `item` gives the member.
#define PORTAL_MEMBER_OF(item, kind, getter, setter, key, ...)                                     \
    auto getter() const {                                                                          \
        return item(PortalConstants::key).to##kind(__VA_ARGS__);                                   \
    }                                                                                              \
    void setter(const decltype(PortalRestValue().to##kind(__VA_ARGS__))& value) {                  \
        item(PortalConstants::key).from##kind(value);                                              \
    }

// What a record has of a file to upload: its bytes, a device to read or a path.
#define PORTAL_CONTENT(content, setContent, key)                                                   \
    QByteArray content##Bytes() const {                                                            \
        return item(PortalConstants::key).contentBytes();                                          \
    }                                                                                              \
    void setContent##Bytes(const QByteArray& value) {                                              \
        item(PortalConstants::key).setContentBytes(value);                                         \
    }                                                                                              \
    QIODevice* content##Device() const {                                                           \
        return item(PortalConstants::key).contentDevice();                                         \
    }                                                                                              \
    void setContent##Device(QIODevice* value) {                                                    \
        item(PortalConstants::key).setContentDevice(value);                                        \
    }                                                                                              \
    QString content##Path() const {                                                                \
        return item(PortalConstants::key).contentPath();                                           \
    }                                                                                              \
    void setContent##Path(const QString& value) {                                                  \
        item(PortalConstants::key).setContentPath(value);                                          \
    }

// The records of a list, of which each is made when it is read. A view reads a long list row by
// row.
template <class Record>
class Portal_records {
public:
    using value_type = Record;

    explicit Portal_records(const PortalRestValue& list) : elements_(list.toVariant().toList()) {}

    int size() const { return elements_.size(); }
    Record operator[](int index) const { return PortalRestValue(elements_[index]).to<Record>(); }

private:
    QVariantList elements_;
};

} // namespace VorlRuntimeQt

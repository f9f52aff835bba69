#pragma once

#include "runtime_qml/base/qml_object.h"
#include "runtime_qt/portal/values/portal_rest_value.h"

class QmlPortal;

// The QML type PortalRestValue is the JSON of a portal's record, or a view of one of its members.
// The records are copies: what you write changes nothing on the portal until an operation sends it.
// Many records have these members:
// - `access`: who may see it. Public if the portal doesn't say.
// - `created` and `modified`: in 1970 if the portal doesn't say.
// - `culture` and `region`: a language such as "de-ch", and a country such as "CH".
// - `description` and `snippet`: a long text, which may hold HTML, and a summary in a line.
// - `tags`: words to find it by.
// - `storageQuota` and `storageUsage`: how many bytes may be stored, and are. They are texts, "-1"
//   if the portal doesn't say.
// - `thumbnail` and `thumbnailUrl`: a picture's name, and its address for an Image. The address
//   holds the portal's token, and so is not for logs. Files, settings and requests that are given
//   the record itself get the address without it. Without a sign-in only items have one.
// - `setPortal`: makes the addresses of the pictures anew, as is needed after another sign-in.
class QmlPortalRestValue : public QmlObject {
    Q_OBJECT
    // Whether it has no members. For a view: whether the member is missing or null.
    Q_PROPERTY(bool isEmpty READ isEmpty NOTIFY isEmptyChanged)
    Q_PROPERTY(QVariantMap json READ json WRITE writeJson NOTIFY jsonChanged)
    Q_PROPERTY(QString toString READ toString WRITE fromString NOTIFY toStringChanged)
    Q_PROPERTY(QString stringValue READ stringValue WRITE fromString NOTIFY toStringChanged)

public:
    using Value = VorlRuntimeQt::PortalRestValue;

    explicit QmlPortalRestValue(QObject* parent = nullptr)
        : QmlPortalRestValue(std::make_shared<Value>(), parent) {}
    explicit QmlPortalRestValue(std::shared_ptr<Value> value, QObject* parent = nullptr)
        : QmlObject(parent), m_value(std::move(value)) {}

    Value& rtPortalRestValue() const { return *m_value; }

    // Removes all members. For a view: makes the member null.
    Q_INVOKABLE void clear();
    // A view of one member. What is written there changes this value.
    Q_INVOKABLE QmlPortalRestValue* item(const QString& key) const;

    bool isEmpty() const { return m_value->isEmpty(); }
    // The value can only be written: what scripts read under this name is a function. Read
    // `stringValue`.
    QString toString() const { return m_value->toString(); }
    // The value as text. What is written replaces the value.
    QString stringValue() const { return m_value->toString(); }
    void fromString(const QString& text);

    QString toJsonString() const override { return m_value->toJson(); }
    QVariantMap json() const override { return m_value->toVariantMap(); }
    void setJson(const QVariantMap& json) override;
    QVariantMap toJSON() const override { return withoutToken(QmlObject::toJSON()); }

    // What may be stored or sent of a portal's answer: the addresses of pictures lose their token.
    static QVariantMap withoutToken(QVariantMap json);

signals:
    void isEmptyChanged();
    void toStringChanged();
    void jsonChanged();

protected:
    virtual void emitAllChanged();
    void emitDerivedChanged() override { QmlPortalRestValue::emitAllChanged(); }
    void attachTo(QmlPortal* portal);
    // An empty URL gives a null path, which is no content.
    static QString contentPathOf(const QUrl& url);

private:
    const std::shared_ptr<Value> m_value;
};

// This is the base of the wrapper of one kind of record, of which it holds a copy.
template <class Record>
class QmlPortalRecord : public QmlPortalRestValue {
public:
    using Runtime = Record;

    explicit QmlPortalRecord(QObject* parent = nullptr) : QmlPortalRecord(Record(), parent) {}
    explicit QmlPortalRecord(const Record& record, QObject* parent = nullptr)
        : QmlPortalRestValue(std::make_shared<Record>(record), parent) {}

    const Record& rtValue() const { return rt(); }
    // Null gives the empty record.
    static Record rtValueOf(const QmlPortalRecord* wrapper) {
        return wrapper ? wrapper->rt() : Record();
    }
    // The same for the argument of a method, with a warning.
    template <class Wrapper>
    static Record rtArgument(const Wrapper* wrapper) {
        if (!wrapper)
            qWarning().noquote() << refusalOfNull(Wrapper::staticMetaObject);
        return rtValueOf(wrapper);
    }

protected:
    Record& rt() const { return static_cast<Record&>(rtPortalRestValue()); }
};

// This is the base of a record with which a file, or a text in its place, is uploaded.
template <class Record>
class QmlPortalUpload : public QmlPortalRecord<Record> {
public:
    using QmlPortalRecord<Record>::QmlPortalRecord;

    QString fileContentText() const { return this->rt().fileContentText(); }
    void setFileContentText(const QString& text) {
        if (text == fileContentText())
            return;
        this->rt().setFileContentText(text);
        emitFileChanged();
    }
    QUrl fileContentPath() const { return QUrl::fromLocalFile(this->rt().fileContentPath()); }
    void setFileContentPath(const QUrl& url) {
        const QString path = this->contentPathOf(url);
        if (path == this->rt().fileContentPath())
            return;
        this->rt().setFileContentPath(path);
        emitFileChanged();
    }

protected:
    // The signals of both.
    virtual void emitFileChanged() = 0;
};

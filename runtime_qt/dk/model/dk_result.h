#pragma once

#include "runtime_qt/tasks/query/feature_set.h"

namespace VorlRuntimeQt {

// A message is a remark of a solve, usually a warning.
class DKMessage {
public:
    // What services call a warning, and the type of the runtime's own messages.
    static constexpr int warning_type = 50;

    DKMessage() = default;
    DKMessage(int type, const QString& description) : type_(type), description_(description) {}

    int type() const { return type_; }
    QString description() const { return description_; }

    void fromJson(const QString& json);
    void fromVariantMap(const QVariantMap& json);
    QString toString() const;

    // These two concern the description only.
    bool isEmpty() const { return description_.isEmpty(); }
    void clear() { description_.clear(); }
    bool operator==(const DKMessage&) const = default;

private:
    int type_ = 0;
    QString description_;
};

// This is the base of the results of every kind of solve: the barriers that came back, and the
// messages. Its feature sets are its own, and null where the solve gave none.
class DKResult : public Object {
    Q_OBJECT

public:
    explicit DKResult(QObject* parent = nullptr) : Object(parent) {}

    // The very graphics of the other three, in one set.
    FeatureSet* barriers() const;
    FeatureSet* pointBarriers() const { return feature_set("barriers"); }
    FeatureSet* polylineBarriers() const { return feature_set("polylineBarriers"); }
    FeatureSet* polygonBarriers() const { return feature_set("polygonBarriers"); }

    QList<DKMessage> messages() const { return messages_; }
    void add_message(const DKMessage& message) { messages_.append(message); }

    // `fromJsonUtf8` and `fromVariantMap` read a service's reply: its sets replace those of their
    // names, and its messages are added. The first goes through the text once. They throw for a
    // symbol that the core refuses.
    void fromJsonUtf8(const QByteArray& json);
    void fromVariantMap(const QVariantMap& json);

    // Makes the set that a reply would have under `key`, unless the list is empty, and takes over
    // the graphics.
    void set_features(const QString& key, const QList<Graphic*>& graphics);

protected:
    FeatureSet* feature_set(const QString& key) const { return sets_.value(key); }

    // For what a reply has besides its feature sets, which have been read by then.
    virtual void read_members(const QVariantMap& json);

private:
    bool stream_reply_(const QByteArray& text);
    void adopt_(const QString& key, std::unique_ptr<FeatureSet> set);

    QMap<QString, QPointer<FeatureSet>> sets_;
    mutable QPointer<FeatureSet> all_barriers_;
    QList<DKMessage> messages_;
};

} // namespace VorlRuntimeQt

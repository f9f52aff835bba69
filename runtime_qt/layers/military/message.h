#pragma once

#include <QVariantMap>

namespace VorlRuntimeQt {

inline constexpr char MESSAGE_ID_PROPERTY_NAME[] = "_id";

// A message makes, changes, selects or removes one military symbol. Its processor reads these
// properties, in any letter case:
//
//   _ID              which symbol is meant
//   _Action          "update", which also makes it, "remove", "select", "un-select" or "None"
//   _Type            one of the processor's message types; needed for a new symbol
//   _control_points  "x0,y0;x1,y1"
//   _WKID, _WKT      their spatial reference, unless it is the processor's default
//   SIC              the symbol identification code
//
// All but the action and the control points become attributes of the graphic, and may be labels.
class Message {
public:
    Message() = default;

    // The id may be spelled in any letter case here; everywhere else names are exact.
    explicit Message(const QVariantMap& properties);

    bool isEmpty() const { return properties_.isEmpty(); }
    void clear() { properties_.clear(); }

    QString messageId() const { return property(MESSAGE_ID_PROPERTY_NAME).toString(); }
    void setMessageId(const QString& id) { setProperty(MESSAGE_ID_PROPERTY_NAME, id); }

    QVariantMap properties() const { return properties_; }
    void setProperties(const QVariantMap& properties) { properties_ = properties; }

    // New properties replace those of the same names.
    void addProperties(const QVariantMap& properties) { properties_.insert(properties); }

    QVariant property(const QString& name) const { return properties_.value(name); }
    void setProperty(const QString& name, const QVariant& value) { properties_[name] = value; }

    QString toString() const;

private:
    QVariantMap properties_;
};

} // namespace VorlRuntimeQt

/*
 * Builds a message from a map of properties, bringing the id's key to the one spelling that
 * messageId() looks up, and writes a message out as text.
 */
#include "runtime_qt/layers/military/message.h"

namespace VorlRuntimeQt {

Message::Message(const QVariantMap& properties) {
    for (auto entry = properties.begin(); entry != properties.end(); ++entry) {
        // If a map has both "_ID" and "_id", the latter wins, as it sorts last.
        if (entry.key().compare(MESSAGE_ID_PROPERTY_NAME, Qt::CaseInsensitive) == 0)
            setMessageId(entry.value().toString());
        else
            setProperty(entry.key(), entry.value());
    }
}

QString Message::toString() const {
    QStringList entries;
    for (auto entry = properties_.begin(); entry != properties_.end(); ++entry)
        entries.append('{' + entry.key() + ',' + entry.value().toString() + '}');
    return "Message [mID=" + messageId() + ", m_properties=" + entries.join(',') + ']';
}

} // namespace VorlRuntimeQt

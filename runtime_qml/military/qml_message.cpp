#include "runtime_qml/military/qml_message.h"

using VorlRuntimeQt::Message;

void QmlMessage::setProperties(const QVariantMap& properties) {
    change(m_message, &Message::properties, &Message::setProperties, properties,
           &QmlMessage::propertiesChanged);
}

void QmlMessage::addProperties(const QVariantMap& properties) {
    const std::optional<QVariant> plain = acceptPlain(properties);
    if (!plain)
        return;
    m_message.addProperties(plain->toMap());
    emit propertiesChanged();
}

QmlMessageProcessor::QmlMessageProcessor(QObject* parent)
    : QmlObject(parent), m_processor(new VorlRuntimeQt::MessageProcessor(this)) {
    setupNewRtPtr(m_processor);
}

QmlEnums::SymbolDictionaryType QmlMessageProcessor::dictionaryType() const {
    return QmlEnums::SymbolDictionaryType(m_processor ? int(m_processor->dictionaryType()) : 0);
}

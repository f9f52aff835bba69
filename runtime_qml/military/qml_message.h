#pragma once

#include "runtime_qml/base/qml_object.h"
#include "runtime_qt/layers/military/message_processor.h"

// This wrapper lets a script fill in a military message.
class QmlMessage : public QmlObject {
    Q_OBJECT
    // The id is one of the properties, "_id".
    QML_PROPERTY(QString, messageId, setMessageId, m_message)
    Q_PROPERTY(QVariantMap properties READ properties WRITE setProperties NOTIFY propertiesChanged)

public:
    explicit QmlMessage(QObject* parent = nullptr) : QmlObject(parent) {}
    explicit QmlMessage(const VorlRuntimeQt::Message& message, QObject* parent = nullptr)
        : QmlObject(parent), m_message(message) {}

    const VorlRuntimeQt::Message& rtMessage() const { return m_message; }
    QString toText() const override { return m_message.toString(); }

    QVariantMap properties() const override { return m_message.properties(); }
    void setProperties(const QVariantMap& properties) override;

    // These properties replace those of the same names.
    Q_INVOKABLE void addProperties(const QVariantMap& properties);

signals:
    void propertiesChanged();

private:
    VorlRuntimeQt::Message m_message;
};

// This wrapper tells which standard a message processor follows.
class QmlMessageProcessor : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QmlEnums::SymbolDictionaryType dictionaryType READ dictionaryType CONSTANT)

public:
    explicit QmlMessageProcessor(QObject* parent = nullptr);

    // The processor stays its owner's.
    QmlMessageProcessor(VorlRuntimeQt::MessageProcessor* processor, QObject* parent)
        : QmlObject(parent), m_processor(processor) {}

    QObject* rtObject() const override { return m_processor; }
    QmlEnums::SymbolDictionaryType dictionaryType() const;

private:
    QPointer<VorlRuntimeQt::MessageProcessor> m_processor;
};

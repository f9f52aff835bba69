#pragma once

#include "runtime_qt/layers/military/message_processor.h"
#include "runtime_qt/map/layers/group_layer.h"

namespace VorlRuntimeQt {

// A message group layer shows the military symbols that its processor makes of messages. It grows a
// graphics layer, which it owns, for each message type and kind of geometry as they turn up.
class MessageGroupLayer : public GroupLayerBase {
    Q_OBJECT

public:
    // The arguments are those of MessageProcessor.
    explicit MessageGroupLayer(QObject* parent = nullptr)
        : MessageGroupLayer(SymbolDictionaryType::Mil2525C, parent) {}
    explicit MessageGroupLayer(const SymbolDictionaryType& type, QObject* parent = nullptr)
        : MessageGroupLayer(type, QString(), 1, parent) {}
    MessageGroupLayer(const SymbolDictionaryType& type, const double& scaleFactor,
                      QObject* parent = nullptr)
        : MessageGroupLayer(type, QString(), scaleFactor, parent) {}
    MessageGroupLayer(const SymbolDictionaryType& type, const QString& path,
                      QObject* parent = nullptr)
        : MessageGroupLayer(type, path, 1, parent) {}
    MessageGroupLayer(const SymbolDictionaryType& type, const QString& path,
                      const double& scaleFactor, QObject* parent = nullptr);

    // Made at the first call, and this layer's. It may not be valid.
    MessageProcessor* messageProcessor();

    SymbolDictionaryType symbolDictionaryType() const { return type_; }
    QString path() const { return path_; }
    double scaleFactor() const { return scaleFactor_; }

private:
    const SymbolDictionaryType type_;
    const QString path_;
    const double scaleFactor_;
    QPointer<MessageProcessor> processor_;
};

} // namespace VorlRuntimeQt

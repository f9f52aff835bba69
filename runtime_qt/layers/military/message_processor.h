#pragma once

#include "runtime_qt/geometry/spatial_reference.h"
#include "runtime_qt/layers/military/message.h"
#include "runtime_qt/symbols/military/symbol_dictionary.h"

#include <QPointer>

namespace Vorl_runtimecore::Map_renderer {
class Message_processor;
}

namespace VorlRuntimeQt {

class Graphic;
class GraphicsLayer;
class MessageGroupLayer;

// A message processor applies military messages to a message group layer, once that is on a map
// with a spatial reference. For the layer's thread.
//
// Nothing throws. Why a processor is not valid, or a message was faulty, is logged as a warning.
class MessageProcessor : public Object {
    Q_OBJECT

public:
    // Not valid.
    explicit MessageProcessor(QObject* parent = nullptr) : Object(parent) {}

    // `path` is the folder of the dictionary and its "messagetypes"; empty for the runtime's own.
    // Not valid without a layer, without those files, or for a factor outside 0.1 to 10.
    MessageProcessor(const SymbolDictionaryType& type, MessageGroupLayer* groupLayer,
                     const QString& path, const double& scaleFactor, QObject* parent = nullptr);
    ~MessageProcessor() override;

    bool isValid() const { return core_ != nullptr; }
    SymbolDictionaryType dictionaryType() const { return type_; }

    // This processor's child; null unless it is valid.
    SymbolDictionary* symbolDictionary() const { return dictionary_; }

    // Whether it has been applied. One that has not has changed nothing. A graphic that the app
    // itself has taken off its layer takes no updates; a "remove" frees its id for a new one.
    bool processMessage(const Message& message) const;

    // With the action "None", and the control points of the graphic as it is now. Empty for what
    // no message of this processor has made.
    Message createMessageFrom(Graphic* graphic) const;
    Message createMessageFrom(const QString& messageId) const;

    // The graphic stays its layer's, and goes with the message that removes it. Null for an unknown
    // id.
    Graphic* graphic(const QString& messageId) const;

    QStringList messageTypesSupported() const;

    // Of the messages that name none; the map's until another is set.
    SpatialReference defaultMessageSpatialReference() const;
    void setDefaultMessageSpatialReference(const SpatialReference& sr) const;

private:
    QList<GraphicsLayer*> graphicsLayers() const;

    const SymbolDictionaryType type_ = SymbolDictionaryType::Mil2525C;
    QPointer<MessageGroupLayer> groupLayer_;
    std::shared_ptr<Vorl_runtimecore::Map_renderer::Message_processor> core_;
    SymbolDictionary* dictionary_ = nullptr;
};

} // namespace VorlRuntimeQt

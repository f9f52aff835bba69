/*
 * Hands messages to the core's processor and translates between Qt values and the core's property
 * sets. The constructor tries to create the core processor, and the methods test that pointer
 * before using it, so a failed construction leaves an object that answers with false or empty
 * results. The core knows a graphic by a number; the public Graphic is found by searching the
 * group's graphics layers for that number.
 */
#include "runtime_qt/layers/military/message_processor.h"

#include "core/common/exception.h"
#include "core/map_renderer/military/message_processor.h"
#include "runtime_qt/layers/graphics/graphics_layer_impl.h"
#include "runtime_qt/layers/military/message_group_layer_impl.h"
#include "runtime_qt/symbols/graphics/attribute_values.h"
#include "utility_qt/file_utility.h"

namespace VorlRuntimeQt {

using Core_map::Message_processor;

namespace {

// False if `work` throws.
template <class Work>
bool succeeds_or_warns(const char* failure, Work work) {
    // The core's own exception has a handler of its own because it carries a message besides
    // what(), and both texts go into the warning.
    try {
        return work();
    } catch (const Vorl_runtimecore::Common::Exception& error) {
        qWarning("%s: %s. %s", failure, error.what(), error.message().c_str());
    } catch (const std::exception& error) {
        qWarning("%s: %s", failure, error.what());
    }
    return false;
}

Vorl_runtimecore::Values::Property_set core_message_of(const Message& message) {
    Vorl_runtimecore::Values::Property_set core;
    // Set before the message's own entries, so that processMessage can read an id even if none was
    // given, and the blank does not overwrite one that was.
    core.set_property(Message_processor::msg_id, "");
    const QVariantMap properties = message.properties();
    for (auto entry = properties.begin(); entry != properties.end(); ++entry) {
        // An id may have been set as a number.
        const bool is_id = entry.key().compare(MESSAGE_ID_PROPERTY_NAME, Qt::CaseInsensitive) == 0;
        // The number 1 as an id goes in as the text "1", the form in which ids are looked up
        // later.
        core.set_property(entry.key().toStdString(),
                          to_runtime_variant(is_id ? entry.value().toString() : entry.value()));
    }
    return core;
}

} // namespace

MessageProcessor::MessageProcessor(const SymbolDictionaryType& type, MessageGroupLayer* groupLayer,
                                   const QString& path, const double& scaleFactor, QObject* parent)
    : Object(parent), type_(type), groupLayer_(groupLayer) {
    // Returning here leaves core_ and dictionary_ null, which is the state that isValid reports as
    // false.
    if (!groupLayer || FileUtility::isRefusedToRead(path))
        return;
    prepare_symbol_dictionaries();
    // The cast holds because the constructor of MessageGroupLayer installs this type of
    // implementation.
    auto& group = static_cast<Message_group_layer_impl&>(*groupLayer->getImpl());
    const bool made = succeeds_or_warns("Military messages cannot be processed", [&] {
        // The lambda ends in true, so `made` is false only if something in it throws. The
        // assignment has then not taken place, and core_ is still null.
        core_ = Message_processor::create(
            Message_processor::Processor_type(type == SymbolDictionaryType::App6B),
            group.add_graphics_layer_request_callback_handle(), nullptr,
            group.core_layer_as<Core_map::Group_layer>(), path.toStdString(), scaleFactor);
        return true;
    });
    if (made)
        dictionary_ = new SymbolDictionary(type, path, this);
}

MessageProcessor::~MessageProcessor() = default;

QList<GraphicsLayer*> MessageProcessor::graphicsLayers() const {
    QList<GraphicsLayer*> layers;
    // groupLayer_ is a QPointer, so a deleted group counts as one without children.
    for (Layer* child : groupLayer_ ? groupLayer_->getLayers() : QList<Layer*>())
        if (auto* layer = qobject_cast<GraphicsLayer*>(child))
            layers.append(layer);
    return layers;
}

bool MessageProcessor::processMessage(const Message& message) const {
    if (!core_)
        return false;
    const Vorl_runtimecore::Values::Property_set properties = core_message_of(message);
    const std::string id = properties.property(Message_processor::msg_id).value_as_string();
    int former_graphic;
    // The number has to be read before the message is processed, because after a removal the core
    // no longer gives it. Known before and unknown after means that this message removed the
    // graphic. former_graphic is used only in that case.
    const bool was_known = core_->get_graphic_id(id, former_graphic);
    if (!succeeds_or_warns("A military message is refused",
                           [&] { return core_->process_message(properties); }))
        return false;

    // The core has removed its graphic, but knows nothing of the public one.
    if (int graphic; was_known && !core_->get_graphic_id(id, graphic))
        for (GraphicsLayer* layer : graphicsLayers())
            layer->removeGraphic(former_graphic);
    return true;
}

Message MessageProcessor::createMessageFrom(Graphic* graphic) const {
    std::string id;
    // A null or unknown graphic is sorted out here and gives an empty message without a warning.
    const bool is_known = core_ && graphic && core_->get_message_id(int(graphic->uniqueId()), id);
    return is_known ? createMessageFrom(QString::fromStdString(id)) : Message();
}

Message MessageProcessor::createMessageFrom(const QString& messageId) const {
    Vorl_runtimecore::Values::Property_set core;
    // The lambda uses core_ unchecked; it runs only after the test for null in the next statement.
    const auto read = [&] { return core_->create_message_from(messageId.toStdString(), core); };
    if (!core_ || !succeeds_or_warns("A graphic gives no military message", read))
        return {};
    QVariantMap properties;
    for (const std::string& name : core.names())
        properties[QString::fromStdString(name)] = from_runtime_variant(core.property(name));
    return Message(properties);
}

Graphic* MessageProcessor::graphic(const QString& messageId) const {
    // If the core knows the id but none of the layers still holds the graphic, the loop finds
    // nothing and the result is null as well.
    if (int id; core_ && core_->get_graphic_id(messageId.toStdString(), id))
        for (GraphicsLayer* layer : graphicsLayers())
            if (Graphic* found = layer->graphic(id))
                return found;
    return nullptr;
}

QStringList MessageProcessor::messageTypesSupported() const {
    QStringList types;
    if (core_)
        for (const std::string& type : core_->get_message_types())
            types.append(QString::fromStdString(type));
    return types;
}

SpatialReference MessageProcessor::defaultMessageSpatialReference() const {
    return core_ ? SpatialReference(core_->get_default_spatial_reference()) : SpatialReference();
}

void MessageProcessor::setDefaultMessageSpatialReference(const SpatialReference& sr) const {
    if (core_)
        core_->set_default_spatial_reference(sr.core());
}

} // namespace VorlRuntimeQt

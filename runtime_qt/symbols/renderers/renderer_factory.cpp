// The factories of Renderer, which have to know all of its kinds.

#include "core/map_renderer/renderers/renderer.h"
#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/symbols/military/dictionary_renderer.h"
#include "runtime_qt/symbols/renderers/class_breaks_renderer.h"
#include "runtime_qt/symbols/renderers/unique_value_renderer.h"

namespace VorlRuntimeQt {

namespace {

// One row ties a type to its JSON name and its constructor. Both create and read_renderer search
// this table, so a kind without a row gives null from either.
struct Renderer_kind {
    RendererType type;
    const char* literal;

    // With the kind's defaults for a null core.
    Renderer* (*make)(Renderer::Core core, QObject* parent);
};

template <class Kind>
Renderer* new_renderer_of(Renderer::Core core, QObject* parent) {
    // A given core is shared by the new object; without one, the class's own constructor makes a
    // default core.
    return core ? new Kind(std::move(core), parent) : new Kind(parent);
}

constexpr Renderer_kind renderer_kinds[] = {
    {RendererType::Simple, "simple", new_renderer_of<SimpleRenderer>},
    {RendererType::UniqueValue, "uniqueValue", new_renderer_of<UniqueValueRenderer>},
    {RendererType::ClassBreak, "classBreaks", new_renderer_of<ClassBreaksRenderer>},
    {RendererType::Dictionary, "dictionary", new_renderer_of<DictionaryRenderer>},
};

// The map and the text are the same object.
Renderer* read_renderer(const QVariantMap& json, const QString& text, QObject* parent) {
    const QString literal = json.value(QStringLiteral("type")).toString();
    for (const Renderer_kind& kind : renderer_kinds) {
        if (literal.compare(QLatin1String(kind.literal), Qt::CaseInsensitive) == 0) {
            // Owned here until the JSON has been read. If fromJson throws, the object is deleted,
            // and its destructor also takes it out of the parent's children.
            std::unique_ptr<Renderer> renderer(kind.make(nullptr, parent));
            renderer->fromJson(text);
            return renderer.release();
        }
    }
    return nullptr;
}

} // namespace

Renderer* Renderer::create(Core core, QObject* parent) {
    for (const Renderer_kind& kind : renderer_kinds) {
        // The null test guards the call of type(). The core is moved only in the branch that
        // returns, so later rounds of the loop never meet an emptied pointer.
        if (core && kind.type == RendererType(core->type()))
            return kind.make(std::move(core), parent);
    }
    return nullptr;
}

Renderer* Renderer::createFromJson(const QString& json, QObject* parent) {
    // The map serves only to find the type; the renderer reads the original text.
    QVariantMap map;
    JSON_helper::load_JSON(map, json);
    return read_renderer(map, json, parent);
}

Renderer* Renderer::createFromVariantMap(const QVariantMap& json, QObject* parent) {
    // fromJson takes text, so the map is written out first.
    return read_renderer(json, JSON_helper::variant_map_to_JSON(json), parent);
}

} // namespace VorlRuntimeQt

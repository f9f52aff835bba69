// The input is messages of "name=value" lines, with an empty line after each. Any of them is
// refused, or leaves a graphic that can be drawn and that can be asked for its message.

#include "core/cim_rule_engine/tests/small_dictionary.h"
#include "core/cim_rule_engine_plugin/engines/military_rule_engine.h"
#include "core/common/exception.h"
#include "core/map_renderer/layers/group_layer_2d.h"
#include "core/map_renderer/map/map.h"
#include "core/map_renderer/military/dictionary_adapter.h"
#include "core/map_renderer/military/message_processor.h"
#include "core/map_renderer/view/support.h"

#include <cstdlib>

namespace {

using namespace Vorl_runtimecore;
using namespace Vorl_runtimecore::Map_renderer;

// Holds what all inputs share, so that the dictionary is written and the map is built only once
// per process. The folder is removed when the static stage is destroyed at exit.
struct Military_stage {
    Military_stage() {
        // mkdtemp writes the final name over the X's in place, so from here on the member holds
        // the real path.
        if (!mkdtemp(folder.data()))
            std::abort();
        Testing::write_small_dictionary(folder, "mil2525c");
        Dictionary_adapter::register_rule_engine(
            "mil2525c", Cim_rule_engine_plugin::Mil2525c_rule_engine::create);
        map->set_spatial_reference(Spatial_reference_factory::create(3857));
        map->add_layer(group);
    }
    ~Military_stage() { std::filesystem::remove_all(folder); }

    std::string folder = std::filesystem::temp_directory_path() / "militaryXXXXXX";
    const std::shared_ptr<Group_layer_2D> group = Group_layer_2D::create();
    const std::shared_ptr<Map> map =
        Map::create(nullptr, nullptr, 96, 72, true, false, {}, nullptr, {});
};

// Only Common::Exception counts as a refusal; an exception of another type leaves this function
// and ends the run as a failure.
void apply_message(Message_processor& processor, const Values::Property_set& message) {
    const std::string id = message.property("_ID").value_as_string();
    try {
        if (!processor.process_message(message))
            return;
        Values::Property_set again;
        processor.create_message_from(id, again);
    } catch (const Common::Exception&) {
        return;
    }
    const Graphic_ptr graphic = processor.get_graphic(id);
    // There may be no graphic even after success, and its symbol may be null or of another kind;
    // then nothing is drawn.
    if (const auto* symbol = graphic ? dynamic_cast<Symbol_2D*>(graphic->symbol().get()) : nullptr)
        symbol->get_legend_swatch(graphic->geometry(), 24, 24, {}, 0);
}

} // namespace

// The processor is new for each input, so its id maps start empty, while the stage and its group
// carry over.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static Military_stage stage;
    const auto processor =
        Message_processor::create(Message_processor::Processor_type::mil2525c, nullptr, nullptr,
                                  stage.group, stage.folder, 1);
    Values::Property_set message;
    const std::string_view text(reinterpret_cast<const char*>(data), size);
    for (const std::string& line : Cim_rule_engine::Dictionary_search::split(text, '\n')) {
        // Only the first sign splits, so "a=b=c" gives a the value "b=c". Without a sign, find
        // returns npos and npos + 1 wraps to 0, so "abc" becomes both name and value.
        const std::size_t sign = line.find('=');
        // The exchange leaves an empty message for the lines that follow. Properties after the
        // last empty line are never applied.
        if (line.empty())
            apply_message(*processor, std::exchange(message, {}));
        else
            message.set_property(line.substr(0, sign), line.substr(sign + 1));
    }
    // Graphics left in the shared group would pile up and let one input affect the next. The
    // layers themselves stay.
    for (const Layer_ptr& layer : stage.group->layers())
        dynamic_cast<Graphics_layer&>(*layer).remove_all_graphics();
    return 0;
}

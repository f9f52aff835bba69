/*
 * Completes a locator's configuration after the reader has filled it, and derives from it what
 * parsing and searching need. While the stream is read, the reader calls back to create plug-ins,
 * which are initialized at once and again when the spatial reference changes. The constructor then
 * builds the root symbol, marks the indexed symbols and passes on the spatial reference. The
 * remaining methods turn the mapping schema into rows, symbol sets and lists, where a dictionary
 * refers to its field by the position in `datasource_fields`.
 */
#include "core/geocoding/configuration/vurido_configuration.h"

#include "core/common/ascii.h"
#include "core/geocoding/base/wide_text.h"
#include "core/geocoding/configuration/configuration_reader.h"
#include "core/geocoding/plugins/plugin_factory.h"

namespace Vorl_runtimecore::Geocoding {

std::size_t Mapping_schema::find_datasource_field(std::string_view name) const {
    for (std::size_t i = 0; i < datasource_fields.size(); ++i) {
        if (Common::Ascii::equals_ignoring_case(datasource_fields[i].name, name))
            return i;
    }
    return no_field;
}

Vurido_configuration::Vurido_configuration(Input_stream& stream, Property_set* caller_properties) {
    // Reading comes first, because the steps below work on the symbols, dictionaries and spatial
    // reference that it loads.
    Configuration_reader(stream, *this).load(caller_properties);

    terminator_symbol.name = "TERMINATOR";
    terminator_symbol.text = Symbol::end_of_input;
    text_symbol.name = "$TEXT";
    text_symbol.kind = Symbol_kind::non_terminal;
    std::vector<State>& states = text_symbol.alternatives.emplace_back().states;
    // The first state gets no symbol here. That does no harm to the grammar update below, which
    // follows the symbol of each state it visits, because it goes through `symbols` and
    // `text_symbol` is not among them.
    states.resize(2);
    states[0].weight = 1;
    states[1].symbol = &terminator_symbol;
    states[0].pre_separator = states[1].pre_separator = Separator_mode::optional;

    update_grammar_with_dictionaries();
    // Without a spatial reference the property stays as it was read, and the plug-ins keep their
    // first initialization.
    if (spatial_reference)
        set_spatial_reference(spatial_reference);
}

const Equivalency_table* Vurido_configuration::get_equivalency_table(std::string_view name) const {
    for (const Equivalency_table& table : equivalency_tables) {
        if (Common::Ascii::equals_ignoring_case(table.name, name))
            return &table;
    }
    return nullptr;
}

Variant Vurido_configuration::get_property(const std::string& name, Variant default_value) {
    // The parameter serves as the output too: a property that is found replaces it, otherwise the
    // default is still there to return.
    properties.get_property(name, default_value);
    return default_value;
}

std::shared_ptr<Plugin_method> Vurido_configuration::add_plugin(std::string_view name,
                                                                Property_set_impl own_properties) {
    // Tables may have been loaded since the last plug-in was added, so the list of pointers
    // catches up first. With three pointers and five tables it gains those at 3 and 4. The
    // pointers stay valid while tables are appended, because a deque does not move its elements
    // then.
    while (tables_for_plugins_.size() < equivalency_tables.size())
        tables_for_plugins_.push_back(&equivalency_tables[tables_for_plugins_.size()]);
    // The plug-in's own properties are kept beside it, since each later initialization starts from
    // them again.
    plugins_.push_back({create_plugin(name), std::move(own_properties)});
    initialize_plugin_(plugins_.back());
    return plugins_.back().plugin;
}

void Vurido_configuration::reinitialize_plugins() {
    for (Initialized_plugin& entry : plugins_)
        initialize_plugin_(entry);
}

void Vurido_configuration::initialize_plugin_(Initialized_plugin& entry) {
    // The merge is done on a copy, so that the locator's properties do not leak into the stored
    // ones and outdated values do not survive a reinitialization.
    Property_set_impl settings = entry.properties;
    settings.copy(properties);
    entry.plugin->initialize(settings, &tables_for_plugins_, field_indexes);
}

void Vurido_configuration::set_spatial_reference(
    std::shared_ptr<Geometry::Spatial_reference> reference) {
    spatial_reference = std::move(reference);
    // The property must be set before the plug-ins are reinitialized, because they receive a merge
    // of these properties.
    properties.set_property("Locator.SpatialReference", Variant(spatial_reference));
    reinitialize_plugins();
}

// The marks must be complete before the second loop, which reads them through the states. Marks
// are only ever set and separators only filled in where unset, so a repeated call changes nothing
// more.
void Vurido_configuration::update_grammar_with_dictionaries() {
    for (const Mapping_schema::Dictionary_info& dictionary : mapping_schema.dictionaries) {
        Symbol* symbol = mapping_schema.datasource_fields[dictionary.field_index].symbol;
        if (dictionary.indexed && symbol)
            symbol->is_indexed = true;
    }

    // Unless the grammar says otherwise, a stored value matches whole words only.
    const auto require_if_unset = [](Separator_mode& mode) {
        if (mode == Separator_mode::unset)
            mode = Separator_mode::required;
    };
    for (Symbol& symbol : symbols) {
        for (Alternative& alternative : symbol.alternatives) {
            for (State& state : alternative.states) {
                // The flag belongs to the symbol a state refers to, not to the symbol whose
                // alternatives are visited. Every state in `symbols` must therefore have its
                // symbol by now.
                if (state.symbol->is_indexed) {
                    require_if_unset(state.pre_separator);
                    require_if_unset(state.post_separator);
                }
            }
        }
    }
}

std::shared_ptr<Virtual_row_impl> Vurido_configuration::get_query_processor() const {
    const std::shared_ptr<Virtual_row_impl> row = get_reverse_query_processor();
    // The row comes with the geometry method of a reverse request, and keeps it when the schema
    // has no method to compute one.
    if (Virtual_value_method* method = mapping_schema.geometry_method.get())
        row->set_get_geometry_method(std::make_unique<Get_virtual_geometry_method>(method));
    return row;
}

std::shared_ptr<Virtual_row_impl> Vurido_configuration::get_reverse_query_processor() const {
    const auto row = std::make_shared<Virtual_row_impl>();
    for (const Mapping_schema::Datasource_field& source : mapping_schema.datasource_fields) {
        std::unique_ptr<Data_field> field;
        // A method registered under the field's name takes precedence over the stored value.
        if (const auto computed = mapping_schema.field_methods.find(source.name);
            computed != mapping_schema.field_methods.end())
            field = std::make_unique<Virtual_field>(source.name, computed->second.get());
        else
            field = std::make_unique<Real_field>(source.name, row->get_data_fields_count(),
                                                 source.method.get());
        field->set_mapped_symbol(source.symbol);
        row->add_data_field(std::move(field));
    }
    row->set_get_geometry_method(std::make_unique<Get_db_geometry_method>());
    return row;
}

// A field without a dictionary adds to neither set. A symbol shared by two fields can be in both,
// when one dictionary is indexed and the other is not.
std::set<const Symbol*> Vurido_configuration::get_indexed_symbols(bool indexed) const {
    std::set<const Symbol*> found;
    for (const Mapping_schema::Dictionary_info& dictionary : mapping_schema.dictionaries) {
        const auto& field = mapping_schema.datasource_fields[dictionary.field_index];
        if (dictionary.indexed == indexed && field.symbol &&
            !mapping_schema.field_methods.contains(field.name))
            found.insert(field.symbol);
    }
    return found;
}

std::vector<std::wstring> Vurido_configuration::get_dictionaries_word_separators() const {
    // Sized by the fields and not by the dictionaries, so a field without a dictionary keeps an
    // empty string.
    std::vector<std::wstring> separators(mapping_schema.datasource_fields.size());
    for (const Mapping_schema::Dictionary_info& dictionary : mapping_schema.dictionaries)
        separators[dictionary.field_index] = to_wide(dictionary.word_separators);
    return separators;
}

std::vector<Vurido_configuration::Search_mode>
Vurido_configuration::get_dictionaries_search_modes() const {
    std::vector<Search_mode> modes(mapping_schema.datasource_fields.size(), Search_mode::plain);
    for (const Mapping_schema::Dictionary_info& dictionary : mapping_schema.dictionaries) {
        // The second flag is tested first, so it wins when both are set.
        if (dictionary.search_mode_2)
            modes[dictionary.field_index] = Search_mode::numeric_prefix_only;
        else if (dictionary.search_mode_1)
            modes[dictionary.field_index] = Search_mode::leading_zeros_optional;
    }
    return modes;
}

} // namespace Vorl_runtimecore::Geocoding

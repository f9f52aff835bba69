/*
 * Prepares a locator's grammar for its data and answers address searches with it. The constructor
 * reads the options, numbers the symbols by their fields and attaches the dictionaries. A search
 * then chooses the input texts and the symbol that reads them, lets a Parse_loop find the
 * readings, passes each one to a Reading, and sorts and cuts the candidates gathered in the
 * request. The grammar is shared by all requests and partly rewritten for each.
 */
#include "core/geocoding/parser/parser.h"

#include "core/common/ascii.h"
#include "core/geocoding/base/geocode_exception.h"
#include "core/geocoding/base/wide_text.h"
#include "core/geocoding/parser/parse_loop.h"
#include "core/geocoding/parser/reading.h"

namespace Vorl_runtimecore::Geocoding {

namespace {

// A field is found by its name, or else by its alias, or else by one of its other names.
std::optional<std::wstring> get_input(const Field_impl& field, const Parser::Address& address) {
    // An exact key wins over one that differs in case. Among several keys that differ only in
    // case, the map's unspecified order decides.
    const auto value_of = [&](const std::string& name) -> const std::string* {
        if (const auto found = address.find(name); found != address.end())
            return &found->second;
        for (const auto& [key, value] : address) {
            if (Common::Ascii::equals_ignoring_case(key, name))
                return &value;
        }
        return nullptr;
    };
    const std::string* value = value_of(field.name);
    // A value that is present but empty still counts as found, so the other names are not tried.
    if (!value && !field.alias.empty())
        value = value_of(field.alias);
    for (std::size_t i = 0; !value && i < field.alternate_names.size(); ++i)
        value = value_of(field.alternate_names[i]);
    return value ? std::optional(to_wide(*value)) : std::nullopt;
}

bool has_overlong_input(const Parse_request& request) {
    const auto is_overlong = [](const Parser_input& input) {
        // A text of exactly 1000 characters is still accepted.
        return input.size() > Parser::max_input_length;
    };
    return is_overlong(request.single_line_input) ||
           std::ranges::any_of(request.multiline_inputs, is_overlong);
}

void sort_best_first(std::vector<std::shared_ptr<Candidate>>& candidates, bool rank_ascending) {
    std::stable_sort(candidates.begin(), candidates.end(), [&](const auto& a, const auto& b) {
        if (a->get_score() != b->get_score())
            return a->get_score() > b->get_score();
        // With ranks 1 and 5, ascending order puts 1 first, and descending order 5. Equal ranks go
        // on to the text, which keeps the ordering strict.
        if (a->get_rank() != b->get_rank())
            return (a->get_rank() < b->get_rank()) == rank_ascending;
        return a->get_text() < b->get_text();
    });
}

} // namespace

Parser::Parser(std::shared_ptr<Vurido_configuration> configuration,
               std::shared_ptr<Data_manager> data_manager) {
    setup_.configuration = std::move(configuration);
    setup_.data_manager = std::move(data_manager);
    // The parameters have been moved from, so only setup_ may be used from here on. The query
    // processor must be in place before the symbols are numbered by its fields.
    setup_.query_processor = setup_.configuration->get_query_processor();
    setup_.reverse_query_processor = setup_.configuration->get_reverse_query_processor();
    read_properties_();
    calculate_dictionary_indeces_();
    // Without data the dictionaries stay empty, and a parse that comes to search one throws.
    if (setup_.data_manager) {
        set_dictionaries_();
        disable_inputs_for_unused_dictionaries_();
    }
}

void Parser::read_properties_() {
    Vurido_configuration& configuration = *setup_.configuration;
    // Zero or a negative number leaves the default of 20 in place, and likewise that of 200 below.
    if (const int count = configuration.get_property("MaxPerfectCandidates").to_int(); count > 0)
        setup_.max_perfect_candidates = count;
    if (const int count = configuration.get_property("MaxCandidates").to_int(); count > 0)
        setup_.max_candidates = count;
    setup_.minimum_match_score =
        configuration.get_property("MinimumMatchScore", Variant(setup_.minimum_match_score))
            .to_double();

    const auto& ranking = configuration.mapping_schema.ranking_strategy;
    // Without a ranking strategy, higher ranks come first.
    setup_.rank_ascending = ranking && ranking->is_ascending();

    setup_.search_strategy = std::make_shared<Search_strategy_impl>();
    setup_.search_strategy->initialize(configuration.get_equivalency_table("default"),
                                       configuration.get_equivalency_table("scoring"));
    setup_.search_strategy->set_spelling_sensitivity(
        configuration.get_property("SpellingSensitivity", Variant(80.0)).to_double(), nullptr);

    for (Symbol& symbol : configuration.symbols) {
        // An unnamed alternative is always enabled; a named one is an option, switched by the
        // property of the same name. The flag is set here once, and the parse loop skips
        // alternatives without it.
        for (Alternative& alternative : symbol.alternatives)
            alternative.enabled =
                alternative.name.empty() || configuration.get_property(alternative.name).to_bool();
    }
}

void Parser::calculate_dictionary_indeces_() {
    Vurido_configuration& configuration = *setup_.configuration;
    const std::set<const Symbol*> indexed = configuration.get_indexed_symbols(true);
    for (std::size_t i = 0; i < setup_.query_processor->get_data_fields_count(); ++i) {
        if (Symbol* symbol = setup_.query_processor->get_data_field(i)->get_mapped_symbol()) {
            // The field's index also serves as the dictionary id, so it must agree with the field
            // ids under which set_dictionaries_ files the dictionaries. If two fields map to one
            // symbol, the later one wins.
            symbol->data_field_index = i;
            if (indexed.contains(symbol))
                symbol->dictionary_id = i;
        }
    }
    // This takes a second pass, because the base symbols get their index in the loop above.
    for (Symbol& symbol : configuration.symbols) {
        if (symbol.base_symbol) {
            symbol.data_field_index = symbol.base_symbol->data_field_index;
            symbol.synonyms = symbol.base_symbol->synonyms;
        }
    }
}

void Parser::set_dictionaries_() {
    const Data_manager& data = *setup_.data_manager;
    const auto& fields = setup_.configuration->mapping_schema.datasource_fields;
    for (std::size_t i = 0; i < data.num_dictionaries(); ++i) {
        const std::shared_ptr<Dictionary> dictionary = data.get_dictionary(i);
        // A dictionary whose field the schema lacks makes this throw.
        const Mapping_schema::Datasource_field& field = fields.at(dictionary->get_field_id());
        if (!field.mapped && field.symbol && field.symbol->is_indexed)
            dictionary->set_unmapped(true);
        setup_.dictionaries[dictionary->get_field_id()] = dictionary;
    }
    if (const std::shared_ptr<Geometry_storage> geometries = data.get_geometry_storage(0))
        setup_.configuration->set_spatial_reference(geometries->get_spatial_reference());
}

// A field that is empty in all records cannot tell them apart, so what is typed for it is ignored.
void Parser::disable_inputs_for_unused_dictionaries_() {
    Vurido_configuration& configuration = *setup_.configuration;
    for (const auto& [field_id, dictionary] : setup_.dictionaries) {
        if (dictionary->num_keys() != 1)
            continue;
        std::wstring_view key;
        if (!dictionary->get_key_by_id(0, key))
            throw Common::Internal_error_exception("", Common::Library::geocoding);

        const auto& infos = configuration.mapping_schema.dictionaries;
        const auto info =
            std::ranges::find(infos, field_id, &Mapping_schema::Dictionary_info::field_index);
        // A single key that is not empty leaves the input active, since typed text can still agree
        // or disagree with it.
        if (!key.empty() || info == infos.end() || info->name.empty())
            continue;
        for (Field_impl& input : configuration.multiline_fields) {
            // From then on set_address_ passes over the field, so that even a required one may be
            // absent.
            if (Common::Ascii::equals_ignoring_case(input.name, info->name))
                input.active = false;
        }
    }
}

Symbol* Parser::set_address_(const Address& address, Parse_request& request) const {
    const Vurido_configuration& configuration = *setup_.configuration;
    // The parse loop picks these inputs by index, so there is one for each field, in the same
    // order, even for fields that are skipped.
    request.multiline_inputs.resize(configuration.multiline_fields.size());
    if (configuration.single_line_field) {
        // An empty single line still wins; only its absence leads on to the separate fields.
        if (const auto text = get_input(*configuration.single_line_field, address)) {
            request.single_line_input.set(*text, true);
            return configuration.single_line_symbol;
        }
    }

    if (!configuration.start_symbol)
        throw Required_field_missing_exception("", Common::Library::geocoding);
    for (std::size_t i = 0; i < configuration.multiline_fields.size(); ++i) {
        const Field_impl& field = configuration.multiline_fields[i];
        if (!field.active)
            continue;
        if (const auto text = get_input(field, address))
            request.multiline_inputs[i].set(*text, true);
        else if (field.required)
            throw Required_field_missing_exception("", Common::Library::geocoding);
    }
    return configuration.start_symbol;
}

std::vector<std::shared_ptr<Candidate>>
Parser::find_address(const Address& address, bool best_only, bool exact,
                     std::shared_ptr<Geometry::Envelope> search_extent) {
    Parse_request request(setup_);
    request.best_only = best_only;
    request.exact = exact;
    request.search_extent = std::move(search_extent);
    Symbol* root_symbol = set_address_(address, request);
    // A missing symbol or an overlong text gives an empty list rather than an error.
    if (!root_symbol || has_overlong_input(request))
        return {};

    Alternative& root = setup_.configuration->text_symbol.alternatives.front();
    // The root's first state is pointed at the symbol chosen for this request. This writes to the
    // shared configuration, so two searches must not overlap.
    root.states.front().symbol = root_symbol;
    // The records are the loop's own stack and change once the callback returns, so a reading must
    // be evaluated within it. If the budget runs out, the candidates found so far are still
    // returned.
    Parse_loop(request, root).parse([&](std::span<const Parse_state> records) {
        Reading(request, records).process_parse_result();
    });

    std::vector<std::shared_ptr<Candidate>> candidates = request.results.candidates();
    sort_best_first(candidates, setup_.rank_ascending);
    // The cut comes after the sorting, so that it drops the worst: of 250 candidates with a limit
    // of 200, the last 50 go. The minimum keeps resize from padding a shorter list with null
    // pointers.
    candidates.resize(std::min(candidates.size(), setup_.max_candidates));
    return candidates;
}

} // namespace Vorl_runtimecore::Geocoding

/*
 * Loads a locator's reference data from the streams of one storage and links the parts together.
 * The field list is read first, because the other readers use it to turn the file's field numbers
 * into data-source fields. Each remaining stream is then loaded according to its extension, put in
 * the list for its kind and registered with the memory manager. Last, the internal dictionaries
 * are attached to the main dictionary of their field, which requires that all streams have been
 * loaded.
 */
#include "core/geocoding/search/data_manager.h"

#include "core/common/ascii.h"
#include "core/geocoding/base/wide_text.h"
#include "core/geocoding/dictionaries/dictionary_impl.h"
#include "core/geocoding/dictionaries/dictionary_l2.h"
#include "core/geocoding/storage/compound_file_storage.h"
#include "core/geometry/model/envelope.h"

#include <algorithm>
#include <stdexcept>

namespace Vorl_runtimecore::Geocoding {

namespace {

bool item_has_extension(std::string_view name, std::string_view extension) {
    return Common::Ascii::ends_with_ignoring_case(name, extension);
}

// The comparison is exact, including case, so "Int" is known and "int" is not. An unlisted name
// gives unknown instead of an error, and the field is still recorded.
Value_type stored_field_type(std::wstring_view name) {
    constexpr std::pair<std::wstring_view, Value_type> types[] = {
        {L"string", Value_type::string},     {L"Int", Value_type::integer},
        {L"float", Value_type::number},      {L"dateTime", Value_type::date},
        {L"oid", Value_type::object_id},     {L"uuid", Value_type::global_id},
        {L"geometry", Value_type::geometry},
    };
    for (const auto& [known, type] : types) {
        if (name == known)
            return type;
    }
    return Value_type::unknown;
}

// Of names that differ only in case, the one that is written alike wins.
std::uint64_t data_source_field(const std::unordered_map<std::string, std::uint64_t>& fields,
                                const std::string& name) {
    if (const auto found = fields.find(name); found != fields.end())
        return found->second;
    // This runs only when no name matches exactly, so an exact match never depends on the order of
    // the map.
    for (const auto& [known, index] : fields) {
        if (Common::Ascii::equals_ignoring_case(name, known))
            return index;
    }
    throw Invalid_locator_properties_exception("", Common::Library::geocoding);
}

template <class Reader, class List, class... Arguments>
std::shared_ptr<Reader> load_into(List& list, Arguments&&... arguments) {
    // The reader joins the list only after initialize succeeds, so a failed read leaves no
    // half-filled entry. The concrete type is returned because the caller passes the reader on as
    // a Memory_consumer, while the list holds it by its interface.
    auto reader = std::make_shared<Reader>();
    reader->initialize(std::forward<Arguments>(arguments)...);
    list.push_back(reader);
    return reader;
}

} // namespace

void Data_manager_impl::initialize(const Parameters& parameters) {
    // Checked before the file is opened, so a second call fails without touching the path. The
    // other overload checks again because it can be called directly.
    require_fresh_(parameters);
    initialize(parameters, Stream_factory::open_stream_factory(parameters.path));
}

void Data_manager_impl::initialize(const Parameters& parameters,
                                   std::shared_ptr<Stream_factory> storage) {
    require_fresh_(parameters);
    if (!storage || !storage->is_open())
        throw Common::File_not_found_exception("", Common::Library::geocoding);
    // The loaders below read parameters_ and storage_ rather than arguments, so both must be set
    // before the first stream is opened.
    parameters_ = parameters;
    storage_ = std::move(storage);

    std::vector<std::string> names = list_streams_();
    // The field list may stand anywhere in the storage, so it is looked up by extension instead of
    // being met in the loop below.
    const auto field_list = std::ranges::find_if(
        names, [](const std::string& name) { return item_has_extension(name, ".FLD"); });
    if (field_list != names.end())
        load_fields_info_(*open_(*field_list));
    // A missing field list and one without entries end here alike, since no other item could be
    // mapped to fields.
    if (fields_info_.empty())
        throw_unsupported_format();

    // This must follow the field list, which it uses to read the items' fields, and precede the
    // loop, so that a dropped item is neither loaded nor registered.
    if (parameters_.exclude_redundant_relations)
        drop_redundant_(names);
    for (const std::string& name : names) {
        // Null means that there is nothing to register: the field list, the boundary and streams
        // with other extensions come back this way.
        if (auto consumer = load_item_(name))
            parameters_.memory_manager->add_memory_consumer(name, std::move(consumer));
    }
    // The streams come in storage order, so an internal dictionary may be loaded before its main
    // one or its relationship. Linking therefore waits until all are present.
    link_internal_dictionaries_();
    initialized_ = true;
}

void Data_manager_impl::preload_dictionaries() {
    for (const auto& dictionary : dictionaries_)
        dictionary->preload_tree();
    // The internal dictionaries are not reachable through get_dictionary, so they are preloaded
    // here as well.
    for (const auto& internal : internal_dictionaries_)
        internal.item->preload_tree();
}

Value_type Data_manager_impl::get_field_type(std::uint64_t field) const {
    const auto found = field_types_.find(field);
    return found == field_types_.end() ? Value_type::unknown : found->second;
}

std::shared_ptr<Geometry::Envelope> Data_manager_impl::get_envelope() const {
    return geometry_storages_.empty() ? boundary_ : geometry_storages_[0]->get_envelope();
}

void Data_manager_impl::require_fresh_(const Parameters& parameters) const {
    if (initialized_)
        throw std::invalid_argument("Data manager is already initialized");
    // The load loop uses the memory manager without a further check.
    if (!parameters.memory_manager)
        throw std::invalid_argument("Memory manager is not set");
}

std::vector<std::string> Data_manager_impl::list_streams_() const {
    std::vector<std::string> names;
    bool is_storage = false;
    std::string name;
    for (bool found = storage_->get_first(&is_storage, nullptr, &name); found;
         found = storage_->get_next(&is_storage, nullptr, &name)) {
        // Nested storages are skipped; only streams directly in this one are loaded.
        if (!is_storage)
            names.push_back(name);
    }
    return names;
}

std::shared_ptr<Bit_stream> Data_manager_impl::open_(const std::string& name) const {
    auto file = storage_->open_file(name);
    if (!file)
        throw_unsupported_format("An item of the locator's data cannot be opened");
    return std::make_shared<Bit_stream>(std::move(file));
}

void Data_manager_impl::load_fields_info_(Bit_stream& stream) {
    // The count follows these 32 bits, and then comes a name and a type for each field. The reads
    // must keep this order because the stream only moves forward here.
    stream.skip_bits(32);
    for (std::uint32_t left = stream.read_uint32(); left > 0; --left) {
        const std::string name = to_utf8(trim(stream.read_text()));
        const Value_type type = stored_field_type(stream.read_text());
        const std::uint64_t field = data_source_field(parameters_.field_indexes, name);
        // The position in this list is the field's number in the file. If the file lists NAME and
        // CITY, and the parameters place them at 4 and 2, the list becomes {4, 2}, and file field
        // 1 means data-source field 2.
        fields_info_.push_back(static_cast<std::uint32_t>(field));
        field_types_[field] = type;
    }
}

// A relationship or level-two dictionary is redundant when another has its fields and more.
void Data_manager_impl::drop_redundant_(std::vector<std::string>& names) const {
    // Both kinds share this map, so a relationship can be made redundant by a level-two dictionary
    // and the reverse.
    std::unordered_map<std::string, std::vector<std::uint32_t>> fields_by_name;
    for (const std::string& name : names) {
        std::vector<std::uint32_t> fields;
        if (item_has_extension(name, ".REL"))
            Relationship_impl::get_fields(*open_(name), fields_info_, fields);
        else if (item_has_extension(name, ".L2D"))
            Dictionary_l2_impl::get_fields(*open_(name), fields_info_, fields);
        // std::ranges::includes, used below, needs both lists sorted.
        std::sort(fields.begin(), fields.end());
        // An item without fields is left out and thereby kept; an empty list would count as
        // included in any other.
        if (!fields.empty())
            fields_by_name[name] = std::move(fields);
    }
    // With the fields {1, 2} and {1, 2, 3}, the first item goes. Two items with equal fields both
    // stay, since the inequality test rules out equal lists, and with them an item's comparison
    // with itself. The map is not changed while names are erased, so the outcome does not depend
    // on their order.
    std::erase_if(names, [&](const std::string& name) {
        const auto own = fields_by_name.find(name);
        return own != fields_by_name.end() &&
               std::ranges::any_of(fields_by_name, [&](const auto& other) {
                   return other.second != own->second &&
                          std::ranges::includes(other.second, own->second);
               });
    });
}

std::shared_ptr<Memory_consumer> Data_manager_impl::load_item_(const std::string& name) {
    // The extension alone decides the loader and, for dictionaries and relationships, the role.
    // The role later pairs .GGW with .WDR and .STD with .STR.
    const auto is = [&](std::string_view extension) { return item_has_extension(name, extension); };
    if (is(".GGD"))
        return load_dictionary_(name, Role::main);
    if (is(".GGW"))
        return load_dictionary_(name, Role::words);
    if (is(".STD"))
        return load_dictionary_(name, Role::standard_forms);
    if (is(".REL"))
        return load_relationship_(name, Role::main);
    if (is(".WDR"))
        return load_relationship_(name, Role::words);
    if (is(".STR"))
        return load_relationship_(name, Role::standard_forms);
    if (is(".REV"))
        return load_into<Relationship_reverse_impl>(tables_, open_(name), fields_info_);
    if (is(".SHS"))
        return load_into<Geometry_storage_impl>(geometry_storages_, open_(name), fields_info_);
    if (is(".L2D"))
        return load_into<Dictionary_l2_impl>(dictionaries_l2_, open_(name), fields_info_,
                                             parameters_.cache_relations);
    // The boundary goes into boundary_ and is no memory consumer, so control falls through to the
    // null below.
    if (is(".BOUNDS"))
        load_boundary_info_(*open_(name));
    return nullptr;
}

std::shared_ptr<Memory_consumer> Data_manager_impl::load_dictionary_(const std::string& name,
                                                                     Role role) {
    using Mode = Parameters::Search_mode;
    auto stream = open_(name);
    stream->skip_bits(32);
    // The field number has to be read before the stream is handed to the tree, which takes it over
    // from this position.
    const std::uint32_t field = read_field_id(*stream, fields_info_);
    const auto& modes = parameters_.search_modes;
    // The modes are indexed by data-source field, and the list may be shorter: with three modes,
    // field 7 is searched plainly.
    const Mode mode = field < modes.size() ? modes[field] : Mode::plain;

    auto tree = std::make_shared<Dictionary_tree>();
    // Unless lazy dictionaries are asked for, the flag passed here is true.
    tree->initialize(std::move(stream), !parameters_.lazy_dictionaries);
    auto dictionary = std::make_shared<Dictionary_impl>();
    dictionary->initialize(std::move(tree), field, nullptr);
    dictionary->set_numeric_prefix_only(mode == Mode::numeric_prefix_only);
    dictionary->set_leading_zeros_optional(mode == Mode::leading_zeros_optional);
    // Only main dictionaries enter the public list. The others keep their role until
    // link_internal_dictionaries_ attaches them.
    if (role == Role::main)
        dictionaries_.push_back(dictionary);
    else
        internal_dictionaries_.push_back({dictionary, role});
    return dictionary;
}

std::shared_ptr<Memory_consumer> Data_manager_impl::load_relationship_(const std::string& name,
                                                                       Role role) {
    auto relationship = std::make_shared<Relationship_impl>();
    relationship->initialize(open_(name), fields_info_);
    // An internal relationship stays out of the public list and waits with its role for its
    // dictionary.
    if (role == Role::main)
        relationships_.push_back(relationship);
    else
        internal_relationships_.push_back({relationship, role});
    return relationship;
}

void Data_manager_impl::load_boundary_info_(Bit_stream& stream) {
    stream.skip_bits(64);
    double bounds[8]; // the least and the greatest x, y, z and m
    for (double& bound : bounds)
        bound = stream.read_float64();
    // The file stores pairs of least and greatest, but the envelope takes both least values first,
    // hence the order 0, 2, 1, 3. get_envelope uses this boundary only when no geometry storage
    // was loaded.
    boundary_ = std::make_shared<Geometry::Envelope>(bounds[0], bounds[2], bounds[1], bounds[3]);
    boundary_->set_interval(Geometry::Semantics::Z, 0, bounds[4], bounds[5]);
    boundary_->set_interval(Geometry::Semantics::M, 0, bounds[6], bounds[7]);
}

void Data_manager_impl::link_internal_dictionaries_() {
    // The loop below starts from the dictionaries and would not notice a surplus relationship, so
    // the counts are compared first.
    if (internal_dictionaries_.size() != internal_relationships_.size())
        throw std::runtime_error(
            "Internal relationships number does not match number of internal dictionaries");
    for (const Internal<Dictionary>& internal : internal_dictionaries_) {
        const std::uint32_t field = internal.item->get_field_id();
        // A partner has the same role, and its first field is the dictionary's field. The field
        // count is tested first so that get_field(0) is not asked of a relationship without
        // fields.
        const auto links = std::ranges::find_if(internal_relationships_, [&](const auto& other) {
            return other.role == internal.role && other.item->num_fields() > 0 &&
                   other.item->get_field(0) == field;
        });
        if (links == internal_relationships_.end())
            throw std::runtime_error(
                "Internal dictionary does not have matching internal relationship");
        // The first main dictionary of the field receives the link; without one, the internal data
        // would have no user, and loading fails.
        const auto main = std::ranges::find(dictionaries_, field, &Dictionary::get_field_id);
        if (main == dictionaries_.end())
            throw std::runtime_error(
                "Internal dictionary/relationship does not match any L1 dictionary");

        if (internal.role == Role::standard_forms) {
            (*main)->set_stan_dictionary(internal.item, links->item);
            continue;
        }
        // Only the words role needs separators. A field beyond the list, or one with an empty
        // entry, falls back to a single space.
        const auto& separators = parameters_.word_separators;
        const bool has_own = field < separators.size() && !separators[field].empty();
        (*main)->set_words_dictionary(internal.item, has_own ? separators[field] : L" ",
                                      links->item);
    }
}

} // namespace Vorl_runtimecore::Geocoding

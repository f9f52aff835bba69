/*
 * Turns the fields and records of a description into the items of a data file and packs them into
 * one string. The columns are encoded first, because they fill the key ids and key counts that the
 * links read later, and each leaves one encoded storage behind. The shapes append the last
 * storage, after which the records item can lay out the finished list. A dictionary numbers its
 * distinct values in sorted order, and these key ids stand for the values in the stored column, in
 * the word and spelling relationships and in the links.
 */
#include "core/geocoding/base/wide_text.h"
#include "sample_data/locator/format/compound_file.h"
#include "sample_data/locator/format/indexes.h"
#include "sample_data/locator/format/shapes.h"
#include "sample_data/locator/locator_writer.h"
#include "sample_data/locator/names.h"

#include <charconv>
#include <map>

namespace Sample_data::Locator {

namespace {

using Vorl_runtimecore::Geocoding::to_utf8;
using Vorl_runtimecore::Geocoding::to_wide;

// A Linked_keys leads from each key to the ascending ids that have it.
template <class Key>
struct Linked_keys : std::map<Key, Words> {
    // The ids must not descend from call to call.
    void link(const Key& key, std::size_t id) {
        // A new key gets an empty list here. Comparing with the last id is enough to drop repeats,
        // since ids never descend: "a b a" links "a" to its id once.
        Words& ids = (*this)[key];
        if (ids.empty() || ids.back() != id)
            ids.push_back(std::uint32_t(id));
    }

    // The keys come in map order, as do the lists of get_links, so equal positions in the two
    // results belong together.
    std::vector<Key> get_keys() const {
        std::vector<Key> keys;
        for (const auto& entry : *this)
            keys.push_back(entry.first);
        return keys;
    }

    std::vector<Words> get_links() const {
        std::vector<Words> links;
        for (const auto& entry : *this)
            links.push_back(entry.second);
        return links;
    }
};

// A Column is a stored field.
struct Column {
    std::string name;
    const Field* field = nullptr;
    // Stays 0 for a field without a dictionary, which is how add_links tells them apart.
    std::size_t key_count = 0; // of its dictionary
    Words key_ids = {};        // by record
};

template <class Number>
std::vector<Number> parse_numbers(const std::vector<std::string>& texts) {
    std::vector<Number> numbers;
    for (const std::string& text : texts) {
        const char* end = text.data() + text.size();
        // emplace_back appends a zero that from_chars then overwrites in place.
        const auto [stop, error] = std::from_chars(text.data(), end, numbers.emplace_back());
        // Both tests are needed. "12a" stops early without an error, while an empty text, or
        // "4294967296" for 32 bits, may stop at the end but sets the error.
        if (stop != end || error != std::errc())
            throw std::invalid_argument('"' + text + "\" is not a number that its field can hold.");
    }
    return numbers;
}

// The ids are positions in `keys`, not records. Runs of separators yield no empty words, and a key
// made up of separators yields none at all.
Linked_keys<std::wstring> words_of(const std::vector<std::wstring>& keys,
                                   const std::wstring& separators) {
    Linked_keys<std::wstring> words;
    for (std::size_t id = 0; id < keys.size(); ++id) {
        const std::wstring& key = keys[id];
        for (std::size_t start = 0;
             (start = key.find_first_not_of(separators, start)) != key.npos;) {
            // The last word has no separator behind it, so npos is cut to the length. With a space
            // as separator, "Bad Doberan" gives 0 to 3 and then 4 to 11.
            const std::size_t end = std::min(key.find_first_of(separators, start), key.size());
            words.link(key.substr(start, end - start), id);
            start = end;
        }
    }
    return words;
}

// The field must have a `standard_forms` function, since calling an empty std::function throws.
// The ids are again positions in `keys`.
Linked_keys<std::wstring> forms_of(const std::vector<std::wstring>& keys, const Field& field) {
    Linked_keys<std::wstring> forms;
    for (std::size_t id = 0; id < keys.size(); ++id)
        for (const std::string& form : field.standard_forms(to_utf8(keys[id])))
            forms.link(to_wide(form), id);
    return forms;
}

// A Data_encoder makes the items of a data file. These name a field by its place among the stored
// ones, behind which comes that of the shapes.
class Data_encoder {
public:
    Data_encoder(const Description& description, const Encoding& encoding)
        : description_(description), encoding_(encoding) {
        // Skipping computed fields shifts the places: if the second of three fields is computed,
        // the third becomes column 1. The values of a record are counted in the same way.
        for (const Field& field : description.fields)
            if (field.storage != Field::Storage::computed)
                columns_.push_back({field.name, &field});
        for (const Record& record : description.records)
            if (record.values.size() != columns_.size())
                throw std::invalid_argument("A record needs one value for each stored field.");
    }

    // Can be called once per encoder, because it moves the items out and the key counts would go
    // on from their old values.
    std::vector<Item> encode() {
        add_field_list();
        for (std::size_t column = 0; column < columns_.size(); ++column)
            add_column(column);
        add_shapes();
        add_records();
        for (const std::vector<std::string>& names : description_.links)
            add_links(names);
        return std::move(items_);
    }

private:
    // The numeric values 0, 1 and 2 are written into the records item, so the order of the names
    // is part of the format.
    enum class Kind { uint32, uint64, text };

    // Each item begins with a reserved word, then its numbers, then its body.
    void add_item(std::string name, const std::vector<std::size_t>& numbers,
                  std::string_view body) {
        Bits bits;
        bits.add_u32(0);
        for (const std::size_t number : numbers)
            bits.add_u32(number);
        bits.add_bytes(body);
        items_.push_back({std::move(name), bits.bytes()});
    }

    // The list of columns is taken by value so that its length can be put in front: {0, 2} is
    // written as 2, 0, 2.
    void add_relationship(std::string name, std::vector<std::size_t> columns,
                          std::span<const Words> links) {
        columns.insert(columns.begin(), columns.size());
        add_item(std::move(name), columns, encode_storage(lay_out_links(links), encoding_));
    }

    // The position of a key is the id that other items use for it, so the keys must come in the
    // order of get_keys.
    void add_tree(std::string name, std::size_t column, std::span<const std::wstring> keys) {
        add_item(std::move(name), {column}, encode_storage(lay_out_tree(keys), encoding_));
    }

    void add_field_list() {
        Bits bits;
        for (const Column& column : columns_) {
            const bool is_number = column.field->storage == Field::Storage::uint32 ||
                                   column.field->storage == Field::Storage::uint64;
            add_utf16(bits, column.name);
            add_utf16(bits, is_number ? "Int" : "string");
        }
        add_utf16(bits, c_shape_name);
        add_utf16(bits, "geometry");
        add_item("fields.FLD", {columns_.size() + 1}, bits.bytes());
    }

    // Appends exactly one storage, which keeps the place in `storages_` equal to the column
    // number. A dictionary column stores key ids in place of texts, so its dictionary has to be
    // built first.
    void add_column(std::size_t column) {
        std::vector<std::string> values;
        for (const Record& record : description_.records)
            values.push_back(record.values[column]);

        const Field::Storage storage = columns_[column].field->storage;
        if (storage == Field::Storage::text)
            return store(Kind::text, values);
        if (storage == Field::Storage::uint32)
            return store(Kind::uint32, parse_numbers<std::uint32_t>(values));
        if (storage == Field::Storage::uint64)
            return store(Kind::uint64, parse_numbers<std::uint64_t>(values));
        add_dictionary(column, values);
        store(Kind::uint32, columns_[column].key_ids);
    }

    template <class Element>
    void store(Kind kind, const std::vector<Element>& values) {
        storages_.emplace_back(kind, encode_storage(values, encoding_));
    }

    // For the values "Rostock", "Bad Doberan", "Rostock" the map holds "Bad Doberan" with record 1
    // and "Rostock" with records 0 and 2. That makes the key ids 1, 0, 1 and the key count 2.
    void add_dictionary(std::size_t number, const std::vector<std::string>& values) {
        Column& column = columns_[number];
        Linked_keys<std::wstring> records;
        for (std::size_t record = 0; record < values.size(); ++record)
            records.link(Vorl_runtimecore::Geocoding::from_utf16(to_utf16(values[record])), record);
        if (records.empty())
            records[L""]; // a tree cannot be empty

        column.key_ids.resize(values.size());
        for (const auto& entry : records) {
            // The key count doubles as the id of the current key, so it must be 0 when the loop
            // over the keys begins.
            for (const std::uint32_t record : entry.second)
                column.key_ids[record] = std::uint32_t(column.key_count);
            ++column.key_count;
        }

        const std::vector<std::wstring> keys = records.get_keys();
        add_tree(column.name + ".GGD", number, keys);
        if (!column.field->word_separators.empty())
            add_inner_dictionary(number, ".GGW", ".WDR",
                                 words_of(keys, to_wide(column.field->word_separators)));
        if (column.field->standard_forms)
            add_inner_dictionary(number, ".STD", ".STR", forms_of(keys, *column.field));
    }

    // Without keys both items are left out together, as a tree needs at least one key. The
    // relationship leads to key ids of the main dictionary, not to records.
    void add_inner_dictionary(std::size_t column, const char* tree_extension,
                              const char* links_extension, const Linked_keys<std::wstring>& keys) {
        if (keys.empty())
            return;
        add_tree(columns_[column].name + tree_extension, column, keys.get_keys());
        add_relationship(columns_[column].name + links_extension, {column}, keys.get_links());
    }

    void add_shapes() {
        const Words order = order_by_place(description_.records);
        std::vector<const Shape*> shapes;
        std::vector<Words> records;
        // This becomes the inverse of `order`, which must name each record once: the order 2, 0, 1
        // gives the shape ids 1, 2, 0.
        Words shape_ids(order.size());
        for (const std::uint32_t record : order) {
            shape_ids[record] = std::uint32_t(shapes.size());
            shapes.push_back(&description_.records[record].shape);
            records.push_back({record});
        }
        items_.push_back({"shapes.SHS", encode_shapes(shapes, description_.geometry,
                                                      columns_.size(), encoding_)});
        add_relationship("shapes.REL", {columns_.size()}, records);
        // Must follow the columns, so that the place of this storage is the number by which the
        // shapes are named above.
        store(Kind::uint32, shape_ids);
    }

    void add_records() {
        const std::size_t count = storages_.size();
        std::vector<std::size_t> numbers{count};
        for (std::size_t column = 0; column < count; ++column)
            numbers.push_back(column);
        numbers.insert(numbers.end(), {description_.records.size(), count});
        for (const auto& storage : storages_)
            numbers.push_back(std::size_t(storage.first));

        // Counts the reserved word, the numbers so far and one offset per storage still to come,
        // so it must be computed before the loop adds them. Two storages make 4 * (1 + 7 + 2) = 40
        // bytes.
        const std::size_t head_size = 4 * (1 + numbers.size() + count);
        std::string body;
        for (const auto& storage : storages_) {
            // Offsets count from the start of the item: if the first storage has 100 bytes, they
            // are 40 and 140.
            numbers.push_back(head_size + body.size());
            body += storage.second;
        }
        add_item("records.REV", numbers, body);
    }

    void add_links(const std::vector<std::string>& names) {
        std::vector<std::size_t> columns;
        std::string item = "by";
        for (const std::string& name : names) {
            columns.push_back(index_of(columns_, name, "stored field"));
            // Without a dictionary the key ids are empty, and the loop over the records would read
            // past their end.
            if (columns_[columns.back()].key_count == 0)
                throw std::invalid_argument("The field \"" + name + "\" has no dictionary.");
            item += '_' + name;
        }
        // An empty list of names ends here, as at(0) throws std::out_of_range.
        const std::size_t first_key_count = columns_[columns.at(0)].key_count;

        // Records with the same key ids share a tuple. The tuples (1, 0), (0, 0), (1, 0) become
        // (0, 0) with record 1 and (1, 0) with records 0 and 2.
        Linked_keys<Words> records;
        Words tuple(columns.size());
        for (std::size_t record = 0; record < description_.records.size(); ++record) {
            for (std::size_t level = 0; level < columns.size(); ++level)
                tuple[level] = columns_[columns[level]].key_ids[record];
            records.link(tuple, record);
        }

        std::vector<Words> links = records.get_links();
        if (columns.size() == 1) {
            // With one field the tuples are the key ids themselves, so no tuple item is needed.
            // The size changes only when there are no records: the dictionary still has its empty
            // key, which gets an empty list.
            links.resize(first_key_count);
        } else {
            std::vector<std::size_t> numbers{records.size(), columns.size()};
            numbers.insert(numbers.end(), columns.begin(), columns.end());
            const Words tuples =
                lay_out_tuples(records.get_keys(), columns.size(), first_key_count);
            add_item(item + ".L2D", numbers, encode_storage(tuples, encoding_));
        }
        add_relationship(item + ".REL", columns, links);
    }

    // Held by reference, and the columns point into its fields, so it must outlive the encoder.
    const Description& description_;
    const Encoding& encoding_;
    std::vector<Column> columns_;
    std::vector<std::pair<Kind, std::string>> storages_; // of the columns, then of the shapes' ids
    std::vector<Item> items_;
};

} // namespace

std::string encode_data(const Description& description, const Encoding& encoding) {
    return encode_compound_file(Data_encoder(description, encoding).encode(), encoding);
}

} // namespace Sample_data::Locator

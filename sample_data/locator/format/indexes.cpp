/*
 * Turns sorted keys, links and tuples into flat arrays of words, in which one part refers to
 * another by its place, the index of its first word. Trees and tuples recurse over ranges of
 * sorted keys: runs_of cuts a range where the key at the current depth changes, and the next depth
 * takes one run at a time. Children are appended before their parent, which lists their places, so
 * the words at the front are reserved first and filled in afterwards.
 */
#include "sample_data/locator/format/indexes.h"

namespace Sample_data::Locator {

namespace {

// An Id_range runs from `first` up to, but not including, `end`.
struct Id_range {
    std::uint32_t first = 0;
    std::uint32_t end = 0;
};

// Places, counts and the ids that begin a run stay below 2^31, which leaves the top bit free for
// the pair mark of add_link_entries.
std::uint32_t to_word(std::size_t value) {
    if (value >> 31)
        throw std::length_error("The locator is too large for its files.");
    return std::uint32_t(value);
}

// Cuts a range wherever the key of an id differs from that of the one before.
template <class Key_of>
std::vector<Id_range> runs_of(Id_range range, Key_of key_of) {
    std::vector<Id_range> runs;
    for (std::uint32_t id = range.first; id < range.end; ++id) {
        if (runs.empty() || key_of(id) != key_of(id - 1))
            runs.push_back({id, id});
        ++runs.back().end;
    }
    return runs;
}

// Adds the node of keys that agree in `depth` characters, behind its children. Returns its place.
std::uint32_t add_tree_node(Words& words, std::span<const std::wstring> keys, Id_range range,
                            std::size_t depth) {
    Words characters, children;
    if (range.end - range.first == 1) {
        const std::wstring& key = keys[range.first];
        for (std::size_t place = depth; place < key.size(); ++place)
            characters.push_back(std::uint32_t(key[place]));
        children.resize(characters.size());
    } else {
        // A key that ends here gives its terminating zero.
        const auto character_of = [&](std::uint32_t id) { return std::uint32_t(keys[id][depth]); };
        // Sorted keys put equal characters side by side. As the keys are distinct, one that ends
        // here is alone in its run, so the recursion never reads past its terminating zero.
        for (const Id_range run : runs_of(range, character_of)) {
            characters.push_back(character_of(run.first));
            children.push_back(add_tree_node(words, keys, run, depth + 1));
        }
    }
    const std::uint32_t place = to_word(words.size());
    // A node is its first id, its last id, the number of characters, the characters and as many
    // child places. For the keys "ab" and "ac" the leaves start at words 1 and 4, their parent at
    // 7 and the root at 14.
    words.insert(words.end(), {range.first, range.end - 1, to_word(characters.size())});
    words.insert(words.end(), characters.begin(), characters.end());
    words.insert(words.end(), children.begin(), children.end());
    return place;
}

std::uint32_t add_tuple_node(Words& words, std::span<const Words> tuples, Id_range range,
                             std::size_t level, std::size_t length) {
    const bool is_last = level + 1 == length;
    Words keys, children;
    for (const Id_range run : runs_of(range, [&](std::uint32_t id) { return tuples[id][level]; })) {
        keys.push_back(tuples[run.first][level]);
        if (!is_last)
            children.push_back(add_tuple_node(words, tuples, run, level + 1, length));
    }
    const std::uint32_t place = to_word(words.size());
    // Distinct tuples differ in their last key here, so the key at index n belongs to tuple
    // range.first + n and needs no child.
    if (is_last)
        words.push_back(range.first);
    words.push_back(to_word(keys.size()));
    words.insert(words.end(), keys.begin(), keys.end());
    words.insert(words.end(), children.begin(), children.end());
    return place;
}

void add_link_entries(Words& words, const Words& ids) {
    constexpr std::uint32_t run_mark = 0xFFFFFFFF, pair_mark = 0x80000000;
    const auto offset_of = [&](std::uint32_t place) { return ids[place] - place; };
    // Consecutive ids share one offset from their place. The ids 4, 5, 6, 9, 10, 20 have the
    // offsets 4, 4, 4, 6, 6, 15 and become the run mark with 4 and 3, then 9 with the pair mark,
    // then 20.
    for (const Id_range run : runs_of({0, to_word(ids.size())}, offset_of)) {
        const std::uint32_t first = to_word(ids[run.first]), count = run.end - run.first;
        if (count > 2)
            words.insert(words.end(), {run_mark, first, count});
        else
            words.push_back(count == 2 ? first | pair_mark : first);
    }
}

} // namespace

Words lay_out_tree(std::span<const std::wstring> keys) {
    Words words(1);
    const std::uint32_t root = add_tree_node(words, keys, {0, to_word(keys.size())}, 0);
    words[0] = root;
    return words;
}

Words lay_out_links(std::span<const Words> links) {
    Words words(1 + links.size());
    words[0] = to_word(links.size());
    for (std::size_t id = 0; id < links.size(); ++id) {
        const std::uint32_t place = words[1 + id] = to_word(words.size());
        words.push_back(0);
        add_link_entries(words, links[id]);
        words[place] = to_word(words.size() - place - 1);
    }
    return words;
}

Words lay_out_tuples(std::span<const Words> tuples, std::size_t length,
                     std::size_t first_key_count) {
    Words words(2 + first_key_count);
    words[0] = to_word(length);
    words[1] = to_word(first_key_count);
    Id_range range;
    for (std::uint32_t key = 0; key < first_key_count; ++key) {
        // A first key without tuples gets a node with no keys. The tuples {0, 5}, {0, 7}, {2, 5}
        // with three first keys have their nodes at words 5, 9 and 11.
        range.first = range.end;
        while (range.end < tuples.size() && tuples[range.end][0] == key)
            ++range.end;
        const std::uint32_t place = add_tuple_node(words, tuples, range, 1, length);
        words[2 + key] = place;
    }
    return words;
}

} // namespace Sample_data::Locator

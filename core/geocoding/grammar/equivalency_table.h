#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace Vorl_runtimecore::Geocoding {

// A Transition_item says that `target` may stand in the place of `source`.
struct Transition_item {
    enum Kind : std::uint8_t { substitution = 1, character_class = 2 };

    // A substitution of one character by another counts as a class.
    bool is_between_characters() const {
        return kind == character_class ||
               (kind == substitution && source.size() == 1 && target.size() == 1);
    }

    std::wstring source;
    std::wstring target;
    double threshold = 0;
    double cost = 0;
    bool both_ways = false;
    bool extra_flag = false; // stored in the file, and without effect
    std::uint8_t kind = 0;
};

// A Character_list_item gives one cost to each of its characters.
struct Character_list_item {
    std::wstring characters;
    double threshold = 0;
    double cost = 0;
    bool case_sensitive = false;
};

// A Penalties_list_item holds the errors allowed, by the number of characters matched.
struct Penalties_list_item {
    std::vector<std::uint32_t> penalties;
    double threshold = 0;
};

// An Equivalency_table says which spellings may stand for each other, and at what cost. An item
// takes part at every spelling sensitivity up to and including its threshold.
class Equivalency_table {
public:
    std::vector<Transition_item> transitions;
    std::vector<Character_list_item> insignificant_list; // may be dropped or inserted
    std::vector<Character_list_item> double_list;        // may be doubled
    std::vector<Character_list_item> last_skip_list;     // may be dropped at the end of a word
    std::vector<Penalties_list_item> penalties_list;
    std::string name; // its case does not count
};

// The item's characters, in both cases unless it is case-sensitive.
std::wstring get_characters(const Character_list_item& item);

// The characters of all items that take part, sorted and without repeats.
std::wstring get_characters(const std::vector<Character_list_item>& list, double sensitivity);

// Of the items that take part, the first with the lowest threshold; null when there is none.
template <class Item>
const Item* find_strictest(const std::vector<Item>& list, double sensitivity) {
    const Item* found = nullptr;
    for (const Item& item : list) {
        if (item.threshold >= sensitivity && (!found || item.threshold < found->threshold))
            found = &item;
    }
    return found;
}

} // namespace Vorl_runtimecore::Geocoding

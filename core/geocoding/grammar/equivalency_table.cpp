/*
 * Turns the character lists of an equivalency table into plain strings, filtered by sensitivity,
 * expanded to both cases and freed of repeats.
 */
#include "core/geocoding/grammar/equivalency_table.h"

#include "core/geocoding/base/wide_text.h"

namespace Vorl_runtimecore::Geocoding {

std::wstring get_characters(const Character_list_item& item) {
    if (item.case_sensitive)
        return item.characters;
    std::wstring characters;
    // A character without case, such as "1", is added twice here; the list version removes the
    // repeat.
    for (const wchar_t character : item.characters)
        characters += {to_lower(character), to_upper(character)};
    return characters;
}

std::wstring get_characters(const std::vector<Character_list_item>& list, double sensitivity) {
    std::wstring characters;
    for (const Character_list_item& item : list) {
        if (item.threshold >= sensitivity)
            characters += get_characters(item);
    }
    remove_duplicates(characters);
    return characters;
}

} // namespace Vorl_runtimecore::Geocoding

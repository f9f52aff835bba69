/*
 * Turns names into the other texts by which people may look for them, and builds the expressions
 * and character tables that score an input against a name. Text is put into lower case, then
 * changed by small steps on UTF-8 or, where letters are counted, on wide strings. The word lists
 * at the top feed both sides: other_spellings() stores variants, while the tables forgive
 * differences during the comparison. abbreviations_for() picks the groups that the names need, and
 * its result goes to other_spellings() as it is, or through as_typed(). Likewise,
 * common_words_of() and taken_names_of() look at the whole list of names before single names are
 * shortened.
 */
#include "sample_data/locator/osm/spelling.h"

#include "core/geocoding/base/wide_text.h"

#include <unicode/normalizer2.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <map>
#include <set>

namespace Sample_data::Locator {

namespace {

namespace Geocoding = Vorl_runtimecore::Geocoding;

// The scoring calls below refer to the table by this name, so it has to be the one that
// likeness_table() gives its result.
constexpr const char* c_likeness_table = "likeness";

// A name's word, and what stands for it, with or without a stop.
const std::vector<std::string> c_abbreviations[] = {
    {"straße", "strasse", "str"},
    {"strasse", "straße", "str"},
    {"platz", "pl"},
    {"chaussee", "ch"},
    {"groß", "gr"},
    {"große", "gr"},
    {"großer", "gr"},
    {"großen", "gr"},
    {"klein", "kl"},
    {"kleine", "kl"},
    {"kleiner", "kl"},
    {"kleinen", "kl"},
    {"sankt", "st"},
    {"geschwister", "geschw"},
    {"bürgermeister", "bürgerm", "bgm"},
    {"saint", "st"},
    {"street", "st"},
    {"road", "rd"},
    {"avenue", "ave", "av"},
    {"boulevard", "blvd", "bd"},
    {"drive", "dr"},
    {"lane", "ln"},
};

// Those that stand in front of others, and so are no part of a longer word.
constexpr std::string_view c_first_words[] = {"groß",  "große",       "großer",        "großen",
                                              "klein", "kleine",      "kleiner",       "kleinen",
                                              "sankt", "geschwister", "bürgermeister", "saint"};

using Replacements = std::vector<std::pair<std::string, std::string>>;
// other_spellings() goes from left to right only, while likeness_table() lets both directions pass
// at no cost.
const Replacements c_umlauts{{"ä", "ae"}, {"ö", "oe"}, {"ü", "ue"}, {"ß", "ss"}};

// As in "An d. Kirche" and "a.d. Kirche".
const Replacements c_short_beginnings{{"an d ", "a.d "},   {"an d ", "a. d "}, {"auf d ", "a.d "},
                                      {"auf d ", "a. d "}, {"in d ", "i.d "},  {"in d ", "i. d "}};
// The blanks on both sides keep these to whole words inside a name, so "an der kirche" becomes "an
// d kirche", and a name that starts with "der " keeps its article.
const Replacements c_short_articles{
    {" der ", " d "}, {" den ", " d "}, {" dem ", " d "}, {" des ", " d "}, {" von ", " v "}};

// For whom a letter may stand in the name of a street, as in "Caspar-D.-Friedrich-Ring".
const std::string c_first_names[] = {
    "albert",   "alexander", "alfred",  "amadeus",  "anna",     "anton",     "august",
    "carl",     "charles",   "clara",   "david",    "dietrich", "ernst",     "felix",
    "franz",    "friedrich", "fritz",   "georg",    "gerhart",  "gottfried", "gustav",
    "hans",     "heinrich",  "hermann", "immanuel", "johann",   "johannes",  "john",
    "josef",    "julius",    "karl",    "ludwig",   "martin",   "max",       "otto",
    "paul",     "peter",     "philipp", "richard",  "robert",   "rosa",      "rudolf",
    "salvador", "sebastian", "theodor", "thomas",   "walter",   "wilhelm",   "wolfgang"};

// Some systems store an umlaut as its vowel and a mark.
const Replacements c_marked_vowels{
    {"ä", "a\u0308"}, {"ö", "o\u0308"}, {"ü", "u\u0308"}, {"é", "e\u0301"}, {"è", "e\u0300"}};

// Marks within a name, as in `Café "Zur Brücke"`, that people leave out or write in another way.
constexpr std::wstring_view c_marks = L"\"'`´‘’‚‛“”„‟«»‹›()[]";

// Some of these take several bytes in UTF-8, so their number has to be counted in wide characters,
// as spaced() does.
constexpr const char* c_gaps = " \t\u00a0,;.-–/+&";
constexpr const char* c_blanks_and_stops = " \t\u00a0-.";
// Searched byte by byte in UTF-8 text, so only ASCII characters may stand here. A longer one, such
// as a dash, would match single bytes of other letters.
constexpr const char* c_word_joints = " -";
// Counted in letters. beginnings_of() stores nothing shorter, and is_no_beginning() judges inputs
// of up to this length, so the two change together.
constexpr std::size_t c_shortest_beginning = 4;
constexpr std::size_t c_shortest_word = 5;

// Counts letters and not bytes: "höfe" has five bytes but four letters, and is not long.
bool is_long(const std::string& text) {
    return Geocoding::to_wide(text).size() >= c_shortest_word;
}

std::string in_lower_case(const std::string& text) {
    std::wstring wide = Geocoding::to_wide(text);
    std::ranges::transform(wide, wide.begin(), Geocoding::to_lower);
    return Geocoding::to_utf8(wide);
}

// The pairs apply in turn, so a later one sees what an earlier one wrote. The search goes on
// behind the inserted text, which keeps a replacement that contains its own pattern from running
// forever. An empty pattern would match at each place and never end.
std::string with_replacements(std::string text, const Replacements& replacements) {
    for (const auto& [from, to] : replacements)
        for (std::size_t place = 0; (place = text.find(from, place)) != text.npos;
             place += to.size())
            text.replace(place, from.size(), to);
    return text;
}

// Returns the letter that people without its key type instead: "e" for "é", "ο" for "ό".
wchar_t plain_letter(wchar_t letter) {
    // The two strings run in parallel, letter for letter. Unicode has no decomposition for these
    // letters, so the normalizer below can't split them.
    constexpr std::wstring_view whole = L"øłđðı", plain = L"olddi";
    if (const std::size_t place = whole.find(letter); place != whole.npos)
        return plain[place];

    // Marks of the lower classes make other letters, as in "が".
    constexpr int first_class_of_accents = 200;
    UErrorCode status = U_ZERO_ERROR;
    const icu::Normalizer2* composition = icu::Normalizer2::getNFCInstance(status);
    icu::UnicodeString parts;
    // The status is checked first, as there is no normalizer to ask after a failure. A letter that
    // has no parts stays as it is, and so does a Hangul syllable, whose last part has the class 0.
    if (U_FAILURE(status) || !composition->getDecomposition(UChar32(letter), parts) ||
        u_getCombiningClass(parts.char32At(parts.length() - 1)) < first_class_of_accents)
        return letter;
    // The decomposition is a full one, so a letter with two accents, such as "ế", also ends up as
    // its bare "e".
    return wchar_t(parts.char32At(0));
}

std::string without_accents(const std::string& text) {
    std::wstring wide = Geocoding::to_wide(text);
    std::ranges::transform(wide, wide.begin(), plain_letter);
    return Geocoding::to_utf8(wide);
}

// Nothing stands in the place of an apostrophe, and a blank in that of what joins two words.
std::string without_marks(const std::string& text) {
    std::wstring plain;
    for (const wchar_t letter : Geocoding::to_wide(text)) {
        // A hyphen is no joint here and stays in the text; callers that want it gone replace it
        // first. Joints in a row give one blank, and those at the start give none, so "a / b"
        // becomes "a b".
        const bool is_joint = letter == L'/' || letter == L',' || letter == L'–' || letter == L' ';
        if (is_joint && !plain.empty() && plain.back() != L' ')
            plain += L' ';
        else if (!is_joint && c_marks.find(letter) == c_marks.npos)
            plain += letter;
    }
    return Geocoding::to_utf8(Geocoding::trim(plain));
}

// A search forgives two swapped letters, which count as two wrong ones, only from the sixth on.
std::vector<std::string> with_swapped_letters(const std::string& name) {
    // Counted from zero, so the last pair is the fifth and sixth letter, and a name has at most
    // five slips.
    constexpr std::size_t last_swap = 4;
    std::vector<std::string> slips;
    std::wstring slip = Geocoding::to_wide(name);
    const auto is_letter = [](wchar_t character) { return u_isalpha(UChar32(character)) != 0; };
    for (std::size_t place = 0; place <= last_swap && place + 1 < slip.size(); ++place) {
        // Equal letters would give the name itself again, and a swap with a blank or hyphen would
        // move the border of a word.
        if (slip[place] == slip[place + 1] || !is_letter(slip[place]) ||
            !is_letter(slip[place + 1]))
            continue;
        std::swap(slip[place], slip[place + 1]);
        slips.push_back(Geocoding::to_utf8(slip));
        // Swaps back, so that each slip differs from the name by one swap only.
        std::swap(slip[place], slip[place + 1]);
    }
    return slips;
}

// The whole word stays first and gets no stop, since others rely on group[0] being the word that a
// name contains. {"platz", "pl"} becomes {"platz", "pl.", "pl"}.
std::vector<std::string> with_stops(const std::vector<std::string>& abbreviations) {
    std::vector<std::string> group{abbreviations[0]};
    for (const std::string& text : std::span(abbreviations).subspan(1))
        group.insert(group.end(), {text + '.', text});
    return group;
}

// Returns a name from each of its words on: "karl-marx-platz", "marx-platz", "platz".
std::vector<std::string> endings_of(const std::string& name) {
    // The whole name comes first, and callers that want only later words skip it. The increment
    // below both drops the joint and moves the search on. A joint at the very end yields an empty
    // ending.
    std::vector<std::string> endings{name};
    for (std::size_t joint = 0; (joint = name.find_first_of(c_word_joints, joint)) != name.npos;)
        endings.push_back(name.substr(++joint));
    return endings;
}

std::string first_word_of(const std::string& text) {
    return text.substr(0, text.find_first_of(c_word_joints));
}

// Returns the names that one with first names' initials may stand for.
std::vector<std::string> with_whole_first_names(const std::string& name) {
    // Expects lower case, as the list of first names has it. It fills in the first initial that it
    // can and calls itself for the rest: "c.-d.-friedrich-ring" gives three names for the "c", and
    // two more from each of them for the "d", nine in all. It ends because each step removes a
    // stop.
    std::vector<std::string> names;
    // The search starts at the second character, so there is always one before the stop. An
    // initial that begins no known first name leaves the list empty, and the next stop gets its
    // turn.
    for (std::size_t stop = 0; names.empty() && (stop = name.find('.', stop + 1)) != name.npos;) {
        const std::size_t initial = stop - 1;
        // The letter has to be a word of its own, which passes over the stop in "poststr.".
        if (initial > 0 && std::string_view(c_word_joints).find(name[initial - 1]) == name.npos)
            continue;
        for (const std::string& first_name : c_first_names) {
            if (first_name[0] != name[initial])
                continue;
            const std::string whole = std::string(name).replace(initial, 2, first_name);
            names.push_back(whole);
            std::ranges::move(with_whole_first_names(whole), std::back_inserter(names));
        }
    }
    return names;
}

// The added blank lets the last word match like those before it, and is taken off again.
// "lindenstraße" becomes "lindenstr", but "straßenweg" stays, since no blank follows its "straße".
std::string with_ending(const std::string& name, const std::string& from, const std::string& to) {
    std::string text = with_replacements(name + ' ', {{from + ' ', to + ' '}});
    text.pop_back();
    return text;
}

// Streets that are named after people are also known by shorter first names, as in
// "Fr.-Engels-Ring" and "C.-D.-Friedrich-Ring", and without any, as in "Engelsring". All words of
// the name are joined by the same character.
std::vector<std::string> with_short_first_names(const std::string& name, wchar_t joint) {
    constexpr std::size_t longest = 7;
    std::vector<std::wstring> words{{}};
    for (const wchar_t letter : Geocoding::to_wide(name)) {
        if (letter == joint)
            words.emplace_back();
        else
            words.back() += letter;
    }
    // Below three words there is no first name to shorten. An empty word comes from a joint that
    // is doubled or stands at an end.
    if (words.size() < 3 || std::ranges::count(words, std::wstring()) > 0)
        return {};
    // The last two words, such as "engels" and "ring", are kept whole; those before them count as
    // first names.
    const std::size_t first_names = words.size() - 2;
    std::vector<std::string> names{Geocoding::to_utf8(words.end()[-2] + words.back())};
    // Cuts the first word to one length and the other first names to another, where npos leaves
    // them whole. A stop follows only a word that lost letters. For "friedrich-engels-ring" and
    // the length 2 it adds "fr.-engels" and "fr.-engels-ring".
    const auto add = [&](std::size_t length, std::size_t length_of_others) {
        std::wstring text;
        for (std::size_t i = 0; i < words.size(); ++i) {
            const std::size_t most = i >= first_names ? words[i].npos
                                     : i == 0         ? length
                                                      : length_of_others;
            text += (i == 0 ? L"" : std::wstring(1, joint)) + words[i].substr(0, most);
            if (most < words[i].size())
                text += L'.';
            if (i == first_names)
                names.push_back(Geocoding::to_utf8(text)); // "Bert Brecht" for his street
        }
        names.push_back(Geocoding::to_utf8(text));
    };
    for (std::size_t length = 1; length <= longest; ++length)
        add(length, std::wstring::npos);
    // With a single first name these would only repeat forms from the loop above, or the name
    // itself.
    if (first_names > 1) {
        add(1, 1);
        add(std::wstring::npos, 1);
    }
    return names;
}

Value part_of(const Value& text, std::size_t start, std::size_t length) {
    return call("Substring", {text, constant(std::to_string(start), Type::number),
                              constant(std::to_string(length), Type::number)});
}

} // namespace

// A word matches at the end of a longer one too, as "straße" in "Lindenstraße", hence the blank
// behind each name. Inflected forms need groups of their own, because "groß " isn't found in
// "große ". Groups that no name uses are left out.
Synonyms abbreviations_for(std::span<const std::string> names) {
    std::vector<std::string> padded_names;
    for (const std::string& name : names)
        padded_names.push_back(with_replacements(in_lower_case(name), {{"-", " "}}) + ' ');

    Synonyms synonyms{.name = "abbreviations", .groups = {}, .whole_words = false};
    for (const std::vector<std::string>& group : c_abbreviations) {
        const std::string ending = group[0] + ' ';
        if (std::ranges::any_of(padded_names,
                                [&](auto& name) { return name.find(ending) != name.npos; }))
            synonyms.groups.push_back(with_stops(group));
    }
    return synonyms;
}

// Texts that have no stop get a blank behind them, so that "gr" isn't taken for the start of
// "grün": {"große", "gr.", "gr"} becomes {"große ", "gr.", "gr "}. Groups of words that may end a
// longer one, such as "straße", stay unchanged.
Synonyms as_typed(Synonyms abbreviations) {
    for (std::vector<std::string>& group : abbreviations.groups) {
        if (std::ranges::count(c_first_words, group[0]) == 0)
            continue;
        for (std::string& text : group)
            text += text.ends_with('.') ? "" : " ";
    }
    return abbreviations;
}

Table search_table_for(std::span<const std::string> names) {
    // Scripts beyond Cyrillic have too many letters to try each.
    constexpr wchar_t end_of_alphabets = 0x530;
    std::set<wchar_t> alphabet;
    const auto add_letters = [&](const std::string& text) {
        for (const wchar_t letter : Geocoding::to_wide(text)) {
            const wchar_t lower = Geocoding::to_lower(letter), upper = Geocoding::to_upper(letter);
            // Both cases go in, whichever the name has. "ß" is named apart because its two cases
            // may be the same letter here, which otherwise marks a character as no letter.
            if (letter < end_of_alphabets && (lower != upper || letter == L'ß'))
                alphabet.insert({lower, upper});
        }
    };
    // The basic letters are there even if no name has them, since a typing error can be any of
    // them.
    add_letters("abcdefghijklmnopqrstuvwxyz");
    std::ranges::for_each(names, add_letters);
    const std::string letters = Geocoding::to_utf8(std::wstring(alphabet.begin(), alphabet.end()));

    // An accent that no name has is a wrong letter like any other.
    std::wstring typed(alphabet.begin(), alphabet.end());
    // These go only into what may be typed, not into what it may stand for. If no name has an "ñ",
    // it can still be typed where a name has another letter.
    for (wchar_t letter = 128; letter < end_of_alphabets; ++letter)
        if (!alphabet.contains(letter) && alphabet.contains(plain_letter(letter)))
            typed += letter;

    return {
        .name = "default",
        .insignificant = {{letters + " -.'"}},
        .doubled = {{" "}},
        .last_skipped = {{letters + '.'}},
        .penalties = {{{1, 1, 1, 1, 1, 1, 2}, 95}, {{0}, 100}},
        .transitions = {{.source = Geocoding::to_utf8(typed), .target = letters, .is_class = true},
                        {.source = c_blanks_and_stops, .target = " -.", .is_class = true}}};
}

Table likeness_table(std::span<const std::string> names) {
    Table table{.name = c_likeness_table};
    for (const Replacements* spellings : {&c_umlauts, &c_marked_vowels})
        for (const auto& [umlaut, pair] : *spellings)
            table.transitions.push_back(
                {.source = pair, .target = umlaut, .cost = 0, .both_ways = true});

    // Grouped by plain letter, so that each gets one transition to the accented letters that occur
    // in the names. It costs a little, and isn't marked as going both ways: "o" for "ö" costs
    // 0.25, while "oe" for "ö" is free.
    std::map<wchar_t, std::set<wchar_t>> accented;
    for (const std::string& name : names)
        for (const wchar_t letter : Geocoding::to_wide(in_lower_case(name)))
            if (const wchar_t plain = plain_letter(letter); plain != letter)
                accented[plain].insert(letter);
    for (const auto& [plain, letters] : accented)
        table.transitions.push_back(
            {.source = Geocoding::to_utf8(std::wstring(1, plain)),
             .target = Geocoding::to_utf8(std::wstring(letters.begin(), letters.end())),
             .cost = 0.25,
             .is_class = true});
    return table;
}

// Each step changes the forms found so far and keeps the old ones, so the changes combine and
// their order matters. The groups must come straight from abbreviations_for(): after as_typed(),
// some end in a blank, and with_ending() would look for two in a row.
std::vector<std::string> other_spellings(const std::string& name, const Synonyms& abbreviations) {
    const std::string original = in_lower_case(name);
    std::set<std::string> forms{original};
    const auto add_forms = [&](auto change) {
        // Goes through a copy, since a loop over the set itself would also meet the forms that it
        // is adding.
        for (const std::string& form : std::vector(forms.begin(), forms.end()))
            forms.insert(change(form));
    };

    add_forms(without_marks);
    add_forms([](const std::string& form) { return with_replacements(form, {{"-", " "}}); });
    for (const std::vector<std::string>& group : abbreviations.groups)
        for (const std::string& text : group)
            if (!text.ends_with('.')) // a search takes the stop for a separator
                add_forms(
                    [&](const std::string& form) { return with_ending(form, group[0], text); });
    add_forms([](const std::string& form) { return with_replacements(form, c_short_articles); });
    // Has to follow the articles, because these patterns contain the shortened one: "an der
    // kirche" is first "an d kirche" and then "a.d kirche".
    for (const auto& [from, to] : c_short_beginnings)
        add_forms([&](const std::string& form) {
            return form.starts_with(from) ? to + form.substr(from.size()) : form;
        });
    add_forms(without_accents);
    // The costly changes further down start from this list and not from each other's results,
    // which keeps the number of forms in bounds.
    const std::vector<std::string> usual_forms(forms.begin(), forms.end());
    add_forms([](const std::string& form) {
        return with_replacements(form, {{"ς", "σ"}}); // which share their capital
    });
    add_forms([](const std::string& form) { return with_replacements(form, c_umlauts); });
    // Forms that still have their umlaut are in the set beside those with "ae", so this step finds
    // them.
    add_forms([](const std::string& form) { return with_replacements(form, c_marked_vowels); });
    for (const std::string& form : usual_forms)
        std::ranges::copy(with_swapped_letters(form), std::inserter(forms, forms.end()));
    // Looks at the name as it is written, where hyphens hint at a person's name. "An der Kirche"
    // has three words as well, but would give "derkirche".
    if (std::ranges::count(original, '-') > 1) {
        for (const std::string& form : usual_forms) {
            // Some forms have lost their hyphens by now, and have to be split at their blanks.
            const wchar_t joint = form.find('-') == form.npos ? L' ' : L'-';
            std::ranges::move(with_short_first_names(form, joint),
                              std::inserter(forms, forms.end()));
        }
    }
    for (const std::string& form : usual_forms)
        std::ranges::move(with_whole_first_names(form), std::inserter(forms, forms.end()));
    // The name itself is not another spelling, though the steps started from it.
    forms.erase(original);
    return {forms.begin(), forms.end()};
}

std::vector<std::string> beginnings_of(const std::string& name) {
    const std::string written = in_lower_case(name);
    std::set<std::string> beginnings;
    std::vector<std::string> forms = with_whole_first_names(written);
    forms.insert(forms.end(), {written, without_accents(written), without_marks(written)});
    for (const std::string& form : forms) {
        const std::wstring whole = Geocoding::to_wide(form);
        // Stops one letter short of the whole, so a name of four letters or fewer has no
        // beginnings. "am wall" gives "am w", "am wa" and "am wal". One that ends in a blank is
        // passed over, as it adds nothing to the one before it.
        for (std::size_t length = c_shortest_beginning; length < whole.size(); ++length)
            if (whole[length - 1] != L' ')
                beginnings.insert(Geocoding::to_utf8(whole.substr(0, length)));
    }
    return {beginnings.begin(), beginnings.end()};
}

// The first words of a name's endings are its words one by one. They are counted by occurrence, so
// a word that stands twice in a name counts twice. Parts of compounds don't count: "lindenstraße"
// adds nothing to "straße".
std::set<std::string> common_words_of(std::span<const std::string> names) {
    constexpr int many = 10;
    std::map<std::string, int> counts;
    for (const std::string& name : names)
        for (const std::string& ending : endings_of(in_lower_case(name)))
            ++counts[first_word_of(ending)];
    std::set<std::string> common;
    for (const auto& [word, count] : counts)
        if (count >= many)
            common.insert(word);
    return common;
}

// Lets people start at a later word. If "platz" is common, "karl-marx-platz" gives "marx-",
// "marx-p" and so on to "marx-plat"; "marx" is too short, and nothing starts at "platz". The set
// has to be in lower case.
std::vector<std::string> later_beginnings_of(const std::string& name,
                                             const std::set<std::string>& common_words) {
    std::vector<std::string> beginnings;
    const std::vector<std::string> endings = endings_of(in_lower_case(name));
    for (const std::string& ending : std::span(endings).subspan(1))
        if (!common_words.contains(first_word_of(ending)))
            std::ranges::copy_if(beginnings_of(ending), std::back_inserter(beginnings), is_long);
    return beginnings;
}

// Holds whole names besides common words, so that a shortened name can't pass for another that
// exists.
std::set<std::string> taken_names_of(std::span<const std::string> names) {
    std::set<std::string> taken = common_words_of(names);
    std::ranges::transform(names, std::inserter(taken, taken.end()), in_lower_case);
    return taken;
}

// "karl-marx-platz" gives "marx-platz", unless that is a name itself or "marx" is taken. An ending
// that has no accents is listed twice.
std::vector<std::string> without_first_words(const std::string& name,
                                             const std::set<std::string>& taken_names) {
    std::vector<std::string> shorter_names;
    const std::vector<std::string> endings = endings_of(in_lower_case(name));
    for (const std::string& ending : std::span(endings).subspan(1))
        if (is_long(ending) && !taken_names.contains(ending) &&
            !taken_names.contains(first_word_of(ending)))
            shorter_names.insert(shorter_names.end(), {ending, without_accents(ending)});
    return shorter_names;
}

std::vector<std::string> words_of(const std::string& name) {
    const std::string written = in_lower_case(name);
    std::set<std::string> words;
    for (const std::string& form : {written, without_accents(written)}) {
        // The hyphens become blanks first, because without_marks() would keep them. It then merges
        // blanks in a row, so the loop below finds no empty words.
        std::wstring rest =
            Geocoding::to_wide(without_marks(with_replacements(form, {{"-", " "}})));
        while (!rest.empty()) {
            // Without another blank, find() returns npos, and the minimum turns that into the end
            // of the text.
            const std::size_t end = std::min(rest.find(L' '), rest.size());
            if (end >= c_shortest_word) {
                const std::string word = Geocoding::to_utf8(rest.substr(0, end));
                words.insert(word);
                std::ranges::copy(with_swapped_letters(word), std::inserter(words, words.end()));
            }
            rest.erase(0, end + 1);
        }
    }
    return {words.begin(), words.end()};
}

Value bare(Value text) {
    return call("Translate", {std::move(text)},
                {{"Translate::From", c_gaps + Geocoding::to_utf8(c_marks)}});
}

Value spaced(Value text) {
    // One blank for each gap. The marks follow the gaps in the first list, beyond the end of the
    // second, so the order of the two must not change.
    const std::size_t count = Geocoding::to_wide(c_gaps).size();
    return call("Translate", {std::move(text)},
                {{"Translate::From", c_gaps + Geocoding::to_utf8(c_marks)},
                 {"Translate::To", std::string(count, ' ')}});
}

Value has_same_number(Value text, Value other) {
    return call("CalculateScore", {std::move(text), std::move(other)},
                {{"CharacterTable", c_likeness_table}, {"CompareMode", "TryIntegers"}});
}

Value likeness(const std::string& field_name) {
    return call("CalculateScore", {bare(input()), bare(field(field_name))},
                {{"CharacterTable", c_likeness_table}});
}

Value first_letters(Value text, std::size_t length) {
    return part_of(bare(std::move(text)), 0, length);
}

// Gaps and marks go before the letters are counted, so the first four of "Am Wall" are "AmWa".
Value likeness_of_beginnings(const std::string& field_name, std::size_t length) {
    return call("CalculateScore",
                {first_letters(input(), length), first_letters(field(field_name), length)},
                {{"CharacterTable", c_likeness_table}});
}

// Positions count from zero, so this asks for the letter just behind the allowed ones, and an
// empty answer means that there is none.
Value has_at_most(std::size_t length) {
    return call("Compare", {part_of(bare(input()), length, 1), constant("="), constant("")});
}

// True for inputs of up to three letters, and for those of four that miss all three limits;
// reaching one of them is enough to count as a beginning. Longer inputs give 0.
Value is_no_beginning(const std::string& field_name) {
    const auto is_below = [](const Value& score, const char* limit) {
        return call("Compare", {score, constant("<"), constant(limit, Type::number)});
    };
    // A short name may be whole, and lack a letter or have two swapped. Accents may be left out,
    // and one of the first five letters, as in "lide" for "Lindenstraße".
    const Value begins_otherwise =
        both(is_below(likeness(field_name), "0.59"),
             both(is_below(likeness_of_beginnings(field_name, c_shortest_beginning), "0.9"),
                  is_below(likeness_of_beginnings(field_name, c_shortest_beginning + 1), "0.8")));
    return both(has_at_most(c_shortest_beginning),
                either(has_at_most(c_shortest_beginning - 1), begins_otherwise));
}

// Conditions are numbers here: a true first one gives 1, and otherwise the second decides. both()
// mirrors this with 0, so the two can be nested.
Value either(const Value& a, const Value& b) {
    return call("Select", {a, constant("1", Type::number), b});
}

Value both(const Value& a, const Value& b) {
    return call("Select", {a, b, constant("0", Type::number)});
}

Value greater_of(const Value& a, const Value& b) {
    return call("Select", {call("Compare", {a, constant(">"), b}), a, b});
}

// The text keeps its gaps, unlike in likeness(), since they tell the words apart.
Value likeness_word_by_word(Value text, const std::string& field_name) {
    return call("CalculatePermutableScore", {std::move(text), field(field_name)},
                {{"CharacterTable", c_likeness_table}});
}

// Counts the places where a separator follows something else, so "alt - neu" has two words despite
// its three separators. It starts from 1, so even an empty text doesn't give 0, by which
// likeness_of_best_word() would multiply.
std::string count_of_words(const std::string& text) {
    std::size_t count = 1;
    constexpr std::string_view separators = " ,-";
    for (std::size_t place = 1; place < text.size(); ++place)
        count += separators.find(text[place]) != separators.npos &&
                 separators.find(text[place - 1]) == separators.npos;
    return std::to_string(count);
}

Value likeness_of_best_word(Value text, const std::string& field_name,
                            const std::string& count_name) {
    // If one fits well, the whole gets 0.8 and that word's share of the rest.
    const Value share = call("OpSubtract", {likeness_word_by_word(std::move(text), field_name),
                                            constant("0.8", Type::number)});
    // Undoes that formula. One perfect word of three scores 0.8 + 0.2 / 3, about 0.867; less 0.8,
    // times 5 and times 3, that is 1 again. A whole below 0.8 gives a negative number.
    return call("OpMultiply", {share, constant("5", Type::number), field(count_name)});
}

// The first score ignores where words are split, and the second compares them one by one; the
// better counts.
Value likeness_of_words(const std::string& field_name) {
    return greater_of(likeness(field_name), likeness_word_by_word(input(), field_name));
}

} // namespace Sample_data::Locator

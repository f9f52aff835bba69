/*
 * Composes the strings of a language for a style from compact tables: phrases for each language
 * and one skeleton of rules. The constructor of Composer reads both. Then compose_strings expands
 * each family into ids and fills its rule, for which refer_to_, fill_rule_ and translate_ call
 * each other until no reference is left. Constants are joined last, once the pieces stand side by
 * side. Much of what Composer holds are views into the tables, so the text behind wording_files
 * must outlive it.
 */
#include "core/dromik/text/phrase_tables.h"

#include "core/dromik/styles/text_scanning.h"

#include <map>
#include <stdexcept>

namespace Vorl_runtimecore::Dromik {

namespace Phrase_tables {
namespace {

using Common::Ascii::trim;
using Scanning::take;

// What the choice "Turns" stands for in the braces of a family.
constexpr std::string_view turns =
    "BearLeft BearRight TurnLeft TurnRight MakeSharpLeft MakeSharpRight";

// Also moves behind the separator.
std::string_view take_until(std::string_view& rest, char separator) {
    // Without a separator, head is the whole text, and the minimum below keeps remove_prefix
    // within bounds. "a|b" gives "a" and leaves "b".
    const std::string_view head = rest.substr(0, rest.find(separator));
    rest.remove_prefix(std::min(head.size() + 1, rest.size()));
    return head;
}

// A separator at the end adds no empty item, but two in a row do: "a||b|" gives "a", "" and "b".
std::vector<std::string_view> split(std::string_view text, char separator) {
    std::vector<std::string_view> items;
    while (!text.empty())
        items.push_back(trim(take_until(text, separator)));
    return items;
}

// The keys and values of a file.
std::vector<std::pair<std::string_view, std::string_view>> read_lines(std::string_view path) {
    const auto files = wording_files();
    const auto file = std::ranges::find(files, path, [](const auto& file) { return file.first; });
    if (file == files.end())
        throw std::logic_error("There is no table of phrases " + std::string(path));

    std::vector<std::pair<std::string_view, std::string_view>> lines;
    for (std::string_view line : split(file->second, '\n')) {
        if (line.empty() || line.front() == '#')
            continue;
        // Only the first '=' separates, so a value may hold more of them. A line without one
        // becomes a key with an empty value.
        const std::string_view key = trim(take_until(line, '='));
        line = trim(line);
        // The quotes come off after the trimming, so a quoted phrase can keep spaces at its ends.
        if (line.size() >= 2 && line.front() == '"' && line.back() == '"')
            line = line.substr(1, line.size() - 2);
        lines.emplace_back(key, line);
    }
    return lines;
}

// Joins constants that follow each other. None can hold a closing brace.
std::string with_joined_constants(std::string_view rest) {
    std::string rule;
    while (!rest.empty()) {
        if (rest.front() == '}') {
            // Space between two constants is dropped, space inside them stays: "{Turn } {left}"
            // becomes "{Turn left}". If no constant follows, the brace and the space are copied.
            std::string_view behind = Common::Ascii::trim_left(rest.substr(1));
            if (take(behind, "{")) {
                rest = behind;
                continue;
            }
        }
        rule += rest.front();
        rest.remove_prefix(1);
    }
    return rule;
}

// A Member is one id of a family such as "Turn{Left Right}".
struct Member {
    std::string id;
    std::string_view ending; // the choice in the last braces
};

// Each pair of braces multiplies the ids: "A{X Y}{P Q}" gives AXP, AXQ, AYP and AYQ, with P or Q
// as the ending.
void add_members(std::string_view family, Member start, std::vector<Member>& members) {
    start.id += take_until(family, '{');
    if (family.empty())
        return members.push_back(std::move(start));
    // The choices are cut off before the loop begins, so the calls pass on what follows the
    // braces. An empty choice, as from a double space, adds no id.
    for (const std::string_view choice : split(take_until(family, '}'), ' ')) {
        for (const std::string_view ending : split(choice == "Turns" ? turns : choice, ' '))
            add_members(family, {start.id + std::string(ending), ending}, members);
    }
}

// A Composer holds the phrases of one language and the skeleton of one style.
class Composer {
public:
    Composer(std::string_view style, std::string_view code)
        : prefix_(style == "navigation" ? "mob" : "") {
        read_phrases_("languages/" + std::string(code));
        read_skeleton_(style);
    }

    std::string_view get_phrase(std::string_view key) const {
        const auto found = phrases_.find(key);
        if (found == phrases_.end())
            throw std::logic_error("There is no phrase " + std::string(key));
        return found->second;
    }

    // The scope is empty, so "%" and "*" come out as nothing.
    std::string rule_of(std::string_view key) const { return refer_to_(key, {}); }

    std::vector<std::pair<std::string, std::string>> compose_strings() const {
        std::vector<std::pair<std::string, std::string>> strings;
        for (const auto& [family, rule] : families_) {
            std::vector<Member> members;
            add_members(family, {}, members);
            // Ids are filled as well, for their "~", but only after their braces are expanded,
            // since fill_rule_ would copy those as constants. The rule is filled anew for each
            // member because "*" takes its ending.
            for (const Member& member : members)
                strings.emplace_back(fill_rule_(member.id, {}),
                                     with_joined_constants(fill_rule_(rule, {"", member.ending})));
        }
        return strings;
    }

private:
    // What "%" and "*" stand for.
    struct Scope {
        std::string argument{}; // a piece of a rule
        std::string_view ending{};
    };

    // What has been read stays, so a table overrides its base.
    void read_phrases_(std::string_view path) {
        std::string_view base;
        for (const auto& [key, text] : read_lines(path)) {
            if (key == "base") {
                base = text;
            } else if (text.find('|') == std::string_view::npos) {
                phrases_.emplace(key, text);
            } else {
                // A list is stored under numbered keys: "ordinal" with "1st | 2nd" becomes
                // ordinal1 and ordinal2. If it is shorter than the list of its base, the base
                // supplies the other numbers.
                int number = 0;
                for (const std::string_view item : split(text, '|'))
                    phrases_.emplace(std::string(key) + std::to_string(++number), item);
            }
        }
        // The base has to come last, wherever its line stands: emplace keeps a key that is there
        // already, so the first text read wins.
        if (!base.empty())
            read_phrases_(base);
    }

    void read_skeleton_(std::string_view style) {
        // Lines before the first head belong to no style. A head counts if the style's name occurs
        // anywhere in it, so a section can serve several styles.
        bool is_of_style = false;
        for (auto [key, rule] : read_lines("skeleton")) {
            if (key.starts_with('['))
                is_of_style = key.find(style) != std::string_view::npos;
            else if (is_of_style && take(key, "<"))
                values_.emplace(take_until(key, '>'), rule);
            else if (is_of_style)
                families_.emplace_back(key, rule);
        }
    }

    // The rule for what stands between angle brackets.
    std::string refer_to_(std::string_view reference, Scope scope) const {
        std::string key(take_until(reference, ':'));
        // An argument is a reference itself unless it begins with '#' or '@': in "a:b:c", c is the
        // argument of b, and the result that of a. Without an argument, the caller's stays in
        // scope.
        if (const std::string_view argument = trim(reference); !argument.empty()) {
            const bool is_rule = argument.front() == '#' || argument.front() == '@';
            scope.argument = is_rule ? std::string(argument) : refer_to_(argument, scope);
        }
        // With the ending "Left", "turn*" becomes "turnLeft".
        if (key.ends_with('*'))
            key.replace(key.size() - 1, 1, scope.ending);
        if (const auto value = values_.find(key); value != values_.end())
            return fill_rule_(value->second, scope);
        // A view of its own, since translate_ uses up the text that it reads.
        std::string_view phrase = get_phrase(key);
        return translate_(phrase, scope);
    }

    // A rule of the skeleton with its gaps filled. Its constants stay as they are.
    std::string fill_rule_(std::string_view rest, const Scope& scope) const {
        std::string rule;
        while (!rest.empty()) {
            const char next = rest.front();
            rest.remove_prefix(1);
            // Copied whole, so that '<', '%' and '~' are plain characters inside a constant.
            if (next == '{')
                rule.append("{").append(take_until(rest, '}')).append("}");
            else if (next == '<')
                rule += refer_to_(take_until(rest, '>'), scope);
            else if (next == '%')
                rule += scope.argument;
            else if (next == '~')
                rule += prefix_;
            else
                rule += next;
        }
        return std::string(trim(rule));
    }

    // The rule for a phrase, up to its end or to the end of the optional part that `rest` is in.
    std::string translate_(std::string_view& rest, const Scope& scope) const {
        std::string rule;
        const auto add = [&](const std::string& piece) {
            rule.append(rule.empty() || piece.empty() ? "" : " ").append(piece);
        };
        while (!rest.empty() && !take(rest, "]")) {
            if (take(rest, "[")) {
                // The inner call reads on in the same `rest` and stops behind its "]", where this
                // loop continues. "Turn left[ onto <name>]" becomes "{Turn left} ({ onto } R)", if
                // R is the rule of name.
                add('(' + translate_(rest, scope) + ')');
            } else if (take(rest, "<")) {
                add(refer_to_(take_until(rest, '>'), scope));
            } else if (take(rest, "%")) {
                add(scope.argument);
            } else {
                // The marks have been tested for above, so at least one character is taken here
                // and the loop moves on.
                const std::string_view words = rest.substr(0, rest.find_first_of("[]<%"));
                rest.remove_prefix(words.size());
                add('{' + std::string(words) + '}');
            }
        }
        return rule;
    }

    std::string_view prefix_;
    std::map<std::string, std::string_view, std::less<>> phrases_;
    std::map<std::string_view, std::string_view> values_;
    std::vector<std::pair<std::string_view, std::string_view>> families_;
};

} // namespace
} // namespace Phrase_tables

// Throws std::logic_error if a table or a phrase is missing, the description included.
Directions_resources::Language compose_language(std::string_view style, std::string_view code) {
    const Phrase_tables::Composer composer(style, code);
    Directions_resources::Language language{
        .id = std::string(code),
        .description = std::string(composer.get_phrase("description")),
        .strings = composer.compose_strings(),
    };
    // There are no roundabouts on foot.
    if (style != "campus") {
        auto& ordinals = language.lookups.emplace_back();
        ordinals.id = "ExitNumberString";
        // Asks for ordinal1 to ordinal10, which is how read_phrases_ numbers a list. If neither
        // the skeleton nor the phrases have one of them, rule_of throws.
        for (int number = 1; number <= 10; ++number) {
            const std::string key = std::to_string(number);
            ordinals.values.emplace_back(key, composer.rule_of("ordinal" + key));
        }
    }
    return language;
}

} // namespace Vorl_runtimecore::Dromik

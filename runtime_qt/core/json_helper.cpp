/*
 * Turns JSON text into trees of variants and back, and sorts service replies by their error
 * member. Reading goes through read_root_object, which opens the parser and turns exceptions into
 * false, to Tree_reader, whose read_members and read_value call each other down the nesting and
 * add up the memory taken. Writing recurses too: write_JSON_value passes lists and maps to their
 * own writers, which pass each element back, and all append to one string. check_reply streams
 * over a reply, builds only the error member and leaves the verdict to check_error.
 */
#include "runtime_qt/core/json_helper.h"

#include "core/common/exception.h"
#include "core/common/json_exception.h"
#include "core/common/json_parser.h"
#include "runtime_qt/core/exception.h"
#include "utility_qt/json_utility.h"

#include <QStringList>

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <optional>

namespace VorlRuntimeQt {
namespace {

using Vorl_runtimecore::Common::JSON_iterator;
using Vorl_runtimecore::Common::JSON_parser;
using Vorl_runtimecore::Common::JSON_token;

// Builds variants from an iterator that it does not own and that must outlive it. The byte count
// and the key table last as long as the reader, so one reader serves a whole tree.
class Tree_reader {
public:
    explicit Tree_reader(JSON_iterator& json) : json_(json) {}

    // From an object's start token to its end token.
    void read_members(QVariantMap& map, int depth) {
        // Any other token ends the loop, a misplaced one as well as the object's end, which is why
        // read_root_object checks afterwards where the parser stands.
        while (json_.next_token() == JSON_token::field_name) {
            keep_(member_bytes);
            // The key must be taken before next_token moves on to the value, as the view belongs
            // to the current token.
            const QString key = key_(json_.current_string_view());
            const QVariant value = read_value(json_.next_token(), depth);
            // QMap's own insert would replace the value of a repeated key; the multimap's keeps
            // both.
            static_cast<QMultiMap<QString, QVariant>&>(map).insert(key, value);
        }
    }

    QVariant read_value(JSON_token token, int depth) {
        // Bounds the recursion, and with it the stack: a value at depth 500 is still read, one at
        // 501 throws.
        if (depth > max_depth)
            throw Exception(QStringLiteral("The JSON text is nested too deeply."));
        keep_(value_bytes);
        switch (token) {
        case JSON_token::start_object: {
            // An object below depth 0 counts as at least object_bytes. An empty one has 80 for its
            // container, so 920 are added; with value_bytes, counted before this mark, it comes to
            // 1040.
            const std::size_t before = kept_;
            keep_(container_bytes);
            QVariantMap map;
            read_members(map, depth + 1);
            if (const std::size_t bytes = kept_ - before; depth > 0 && bytes < object_bytes)
                keep_(object_bytes - bytes);
            return map;
        }
        case JSON_token::start_array: {
            keep_(container_bytes);
            QVariantList list;
            while ((token = json_.next_token()) != JSON_token::end_array) {
                if (list.isEmpty())
                    list.reserve(4); // most arrays are coordinates
                list.append(read_value(token, depth + 1));
            }
            return list;
        }
        case JSON_token::value_string:
            return text_(json_.current_string_view());
        case JSON_token::value_double:
            return json_.current_double_value();
        case JSON_token::value_int32:
            return json_.current_int32_value();
        case JSON_token::value_int64:
            return static_cast<qlonglong>(json_.current_int64_value());
        case JSON_token::value_true:
            return true;
        case JSON_token::value_false:
            return false;
        case JSON_token::value_null:
            return {};
        default:
            // Reached by any token that starts no value, so the array loop above cannot run on
            // past a misplaced token.
            throw Exception(QStringLiteral("A JSON value is missing."));
        }
    }

private:
    void keep_(std::size_t bytes) {
        // The reader's own sum serves to measure a single object in read_value; the iterator gets
        // the same bytes for its count.
        kept_ += bytes;
        json_.count_kept(bytes);
    }

    static constexpr int max_depth = 500;

    // What each takes on a 64-bit machine, with the allocator's share.
    static constexpr std::size_t value_bytes = 40;
    static constexpr std::size_t member_bytes = 40;
    static constexpr std::size_t container_bytes = 80;
    static constexpr std::size_t text_bytes = 32;
    // What the description of a layer takes, which is made of an object even if that is empty. Who
    // reads objects one by one counts what he makes of them himself.
    static constexpr std::size_t object_bytes = 1000;

    QString text_(std::string_view text) {
        // UTF-8 takes at least one byte for each UTF-16 unit, so this never counts too few
        // characters: "abc" gives 32 + 6 = 38.
        keep_(text_bytes + text.size() * sizeof(QChar));
        // An empty text must not become a null QString, which write_JSON_value would write as null
        // instead of "".
        return text.empty() ? QStringLiteral("")
                            : QString::fromUtf8(text.data(), static_cast<int>(text.size()));
    }

    // The records of a reply repeat their keys: those share one string.
    QString key_(std::string_view name) {
        // Each slot holds the last key whose hash fell there. Two keys that share a slot push each
        // other out, which costs a new string but never gives a wrong key.
        QString& known = keys_[std::hash<std::string_view>{}(name) % keys_.size()];
        const QLatin1String latin(name.data(), static_cast<int>(name.size()));
        // The Latin-1 comparison holds for ASCII alone: the UTF-8 bytes C3 A9 of "é" would match a
        // stored "Ã©". Other keys are therefore converted anew each time.
        const bool is_ascii = std::ranges::all_of(name, [](char c) { return (c & 0x80) == 0; });
        if (known.isNull() || known != latin || !is_ascii)
            known = text_(name);
        return known;
    }

    JSON_iterator& json_;
    std::size_t kept_ = 0;
    std::array<QString, 64> keys_;
};

// Runs `read` on a parser that stands on the root object's start; false when the text is at fault.
template <class Read>
bool read_root_object(const QByteArray& text, Read read) {
    auto json = JSON_parser::borrowing({text.constData(), static_cast<std::size_t>(text.size())});
    try {
        // An array or a bare value as root is refused before `read` is called, so nothing has been
        // stored for it.
        if (json.next_token() != JSON_token::start_object)
            return false;
        read(json);
        return json.current_token() == JSON_token::end_object;
    } catch (const Vorl_runtimecore::Common::JSON_too_large_exception&) {
        qWarning("A JSON text of %d bytes is not read: it would fill the memory.", text.size());
        return false;
    } catch (const Vorl_runtimecore::Common::Exception&) {
        return false;
    } catch (const Exception&) {
        return false;
    }
}

void write_JSON_string(const QString& text, QString& out) {
    out += u'"';
    for (const QChar character : text) {
        switch (character.unicode()) {
        case '"':
        case '\\':
            out += u'\\';
            out += character;
            break;
        case '\n':
            out += QLatin1String("\\n");
            break;
        case '\r':
            out += QLatin1String("\\r");
            break;
        case '\t':
            out += QLatin1String("\\t");
            break;
        default:
            if (character.unicode() < 0x20)
                out += QString::asprintf("\\u%04x", character.unicode());
            else
                out += character;
        }
    }
    out += u'"';
}

void write_JSON_value(const QVariant& value, QString& out);

void write_JSON_list(const QVariantList& list, QString& out) {
    out += u'[';
    for (auto element = list.begin(); element != list.end(); ++element) {
        if (element != list.begin())
            out += u',';
        write_JSON_value(*element, out);
    }
    out += u']';
}

void write_JSON_map(const QVariantMap& map, QString& out) {
    out += u'{';
    for (auto entry = map.begin(); entry != map.end(); ++entry) {
        if (entry != map.begin())
            out += u',';
        write_JSON_string(entry.key(), out);
        out += u':';
        write_JSON_value(entry.value(), out);
    }
    out += u'}';
}

void write_JSON_value(const QVariant& value, QString& out) {
    // Must come before the switch: a null QString still has the string type and would be written
    // as "".
    if (value.isNull()) {
        out += QLatin1String("null");
        return;
    }
    switch (value.userType()) {
    case QMetaType::Double:
    case QMetaType::Float:
        out += std::isfinite(value.toDouble()) ? value.toString() : QStringLiteral("null");
        break;
    case QMetaType::Bool:
    // A bool's toString is "true" or "false", which is already JSON, so it can go out unquoted
    // like the integers.
    case QMetaType::Short:
    case QMetaType::UShort:
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::Long:
    case QMetaType::ULong:
    case QMetaType::LongLong:
    case QMetaType::ULongLong:
        out += value.toString();
        break;
    case QMetaType::QVariantMap:
    case QMetaType::QVariantHash:
        // For a hash, toMap also puts the keys in order, so both kinds give the same text.
        write_JSON_map(value.toMap(), out);
        break;
    case QMetaType::QVariantList:
    case QMetaType::QStringList:
        write_JSON_list(value.toList(), out);
        break;
    default:
        write_JSON_string(value.toString(), out);
    }
}

// Nothing for another escape, or none.
std::optional<char16_t> escaped_unit_at(const QByteArray& json, int place) {
    // Also covers a place beyond the end, as when the second half of a pair is looked for behind
    // the last escape.
    if (place + 6 > json.size())
        return std::nullopt;
    const char* const escape = json.constData() + place;
    std::uint16_t unit = 0;
    if (escape[0] != '\\' || escape[1] != 'u' ||
        std::from_chars(escape + 2, escape + 6, unit, 16).ptr != escape + 6)
        return std::nullopt;
    return unit;
}

// The first element that matches decides. "Unauthorized Access" must be the whole detail, while
// the other texts may stand inside a longer one; case is ignored in both.
Reply_code code_of_details(const QVariantList& details) {
    for (const QVariant& element : details) {
        const QString detail = element.toString();
        if (detail.compare(QLatin1String("Unauthorized Access"), Qt::CaseInsensitive) == 0)
            return Reply_code::authentication_required;
        for (const char* reason : {"Invalid username or password", "'username' must be specified",
                                   "'password' must be specified"}) {
            if (detail.contains(QLatin1String(reason), Qt::CaseInsensitive))
                return Reply_code::credentials_rejected;
        }
    }
    return Reply_code::bad_request;
}

} // namespace

bool JSON_helper::load_JSON(QVariantMap& map, const QString& text) {
    return load_JSON_utf8(map, text.toUtf8());
}

bool JSON_helper::load_JSON_utf8(QVariantMap& map, const QByteArray& text) {
    // Tree_reader notices it too, but only after a second or two.
    return !JsonUtility::isTooLarge(text) && read_root_object(text, [&](JSON_iterator& json) {
        // The root stands at depth 0, so its members begin at 1 and each object among them gets
        // the object_bytes minimum.
        Tree_reader(json).read_members(map, 1);
    });
}

void JSON_helper::remove_unreadable_characters(QByteArray& json) {
    if (json.startsWith("\xEF\xBB\xBF"))
        json.remove(0, 3);

    QByteArray readable;
    // Everything before `copied` has been moved to `readable` or dropped, while `place` runs ahead
    // of it. Escapes that are kept are only passed over and get copied with the next stretch.
    int copied = 0;
    for (int place = 0; (place = json.indexOf('\\', place)) >= 0;) {
        const std::optional<char16_t> unit = escaped_unit_at(json, place);
        if (!unit) {
            place += 2;
        } else if (*unit != 0 && !QChar::isSurrogate(*unit)) {
            place += 6;
        } else if (QChar::isHighSurrogate(*unit) &&
                   QChar::isLowSurrogate(escaped_unit_at(json, place + 6).value_or(0))) {
            place += 12;
        } else {
            readable.append(json.constData() + copied, place - copied);
            copied = place += 6;
        }
    }
    // A cut leaves `copied` at 6 or more, so 0 means that nothing was dropped and the text can
    // stay untouched.
    if (copied > 0)
        json = readable.append(json.constData() + copied, json.size() - copied);
}

QVariant JSON_helper::read_value(JSON_iterator& json) {
    // At depth 0 the object itself gets no object_bytes minimum, but those nested in it do.
    return Tree_reader(json).read_value(json.current_token(), 0);
}

QString JSON_helper::variant_to_JSON(const QVariant& value) {
    QString out;
    write_JSON_value(value, out);
    return out;
}

QString JSON_helper::variant_list_to_JSON(const QVariantList& list) {
    QString out;
    write_JSON_list(list, out);
    return out;
}

QString JSON_helper::variant_map_to_JSON(const QVariantMap& map) {
    QString out;
    write_JSON_map(map, out);
    return out;
}

Reply_code JSON_helper::check_error(const QVariantMap& reply) {
    const auto member = reply.find(QStringLiteral("error"));
    if (member == reply.end())
        return Reply_code::ok;
    // An error that is no object, such as a plain string, gives an empty map here and so ends as
    // error_without_code.
    const QVariantMap error = member->toMap();
    const auto code = error.find(QStringLiteral("code"));
    if (code == error.end())
        return Reply_code::error_without_code;
    // A code that is no number converts to 0 and takes the default branch, like any code not
    // listed.
    switch (code->toInt()) {
    case 200:
        return Reply_code::credentials_rejected;
    case 400:
        return code_of_details(error.value(QStringLiteral("details")).toList());
    case 401:
    case 499:
        return Reply_code::authentication_required;
    case 498:
        return Reply_code::invalid_token;
    default:
        return Reply_code::ok;
    }
}

Reply_code JSON_helper::check_reply(const QByteArray& reply) {
    if (!reply.startsWith('{') && !reply.startsWith('['))
        return Reply_code::ok;
    QVariantMap error_member;
    bool has_members = false;
    // As with load_JSON, the members before a fault count.
    read_root_object(reply, [&](JSON_iterator& json) {
        while (json.next_token() == JSON_token::field_name) {
            const bool is_error = json.current_string_view() == "error";
            // Moves from the name to the value, where both read_value and skip_children have to
            // start.
            json.next_token();
            if (is_error && !JsonUtility::isTooLarge(reply))
                error_member.insert(QStringLiteral("error"), read_value(json));
            else
                json.skip_children();
            // Set only once the value has been passed, so an exception in the first member's value
            // still gives bad_request.
            has_members = true;
        }
    });
    return has_members ? check_error(error_member) : Reply_code::bad_request;
}

} // namespace VorlRuntimeQt

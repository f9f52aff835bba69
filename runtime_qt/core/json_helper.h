#pragma once

// An example:
//
//     QVariantMap reply;
//     if (!JSON_helper::load_JSON_utf8(reply, R"({"error": {"code": 498}})"))
//         qWarning("The reply is no JSON object.");
//     const bool is_expired = JSON_helper::check_error(reply) == Reply_code::invalid_token;

#include <QByteArray>
#include <QString>
#include <QVariant>

namespace Vorl_runtimecore::Common {
class JSON_iterator;
}

namespace VorlRuntimeQt {

// What the answer to a service request means for how the request goes on.
enum class Reply_code {
    bad_request = 0,
    authentication_required = 1,
    invalid_token = 2,
    ok = 3, // also an error that no sign-in would mend: the caller reads it from the reply
    credentials_rejected = 4,
    ssl_error = 6,
    network_error = 7,
    error_without_code = 8,
};

// JSON text to trees of variants and back, for all the public runtime classes.
//
// An object is a QVariantMap, an array a QVariantList, null the invalid variant; the other leaves
// are QString, bool, int, qlonglong (where int is too small) and double.
class JSON_helper {
public:
    JSON_helper() = delete;

    // Adds the members of the text's root object to `map`. A key that occurs twice is held twice,
    // and a lookup finds the later value. False for malformed text, another root, absurd nesting
    // and what would fill the memory; the members before the fault stay. Nothing behind the root
    // counts.
    static bool load_JSON(QVariantMap& map, const QString& text);
    // The same for bytes from a server or a file.
    static bool load_JSON_utf8(QVariantMap& map, const QByteArray& text);

    // Makes a server's JSON fit for all readers here, which would refuse the whole text for a byte
    // order mark before it, an escaped null character or half of an escaped surrogate pair. Data
    // has these from padded and from cut fields.
    static void remove_unreadable_characters(QByteArray& json);

    // The value that starts at the iterator's current token, which is left on the value's last one.
    // For readers that stream most of a document. Throws the core's JSON exceptions, or Exception.
    static QVariant read_value(Vorl_runtimecore::Common::JSON_iterator& json);

    // Valid JSON without white space, keys in ascending order. A null variant (a null QString too)
    // and a number that is not finite are null; a type that JSON lacks is its text, as a string.
    // Text is always escaped: for an empty string pass QString(""), never quotes of your own.
    static QString variant_to_JSON(const QVariant& value);
    static QString variant_list_to_JSON(const QVariantList& list);
    static QString variant_map_to_JSON(const QVariantMap& map);

    // Classifies the "error" member of a service's reply; `ok` without one.
    static Reply_code check_error(const QVariantMap& reply);

    // The same for a reply's bytes, without building the rest of the tree. What does not start like
    // JSON is `ok`; what does, but gives no member of an object, is a `bad_request`.
    static Reply_code check_reply(const QByteArray& reply);
};

} // namespace VorlRuntimeQt

/*
 * Walks an XML text as a tree of elements, using a stack that holds a parent and a child index for
 * each level. `load` has the parser read a masked copy and keeps a view of the unmasked text; both
 * have the same length, so the offsets in the tree cut contents out of the original. Moves change
 * the top index or the depth, and the getters look at whatever element that selects. The `read_`
 * family joins a getter, a name check and a step to the next sibling. A successful `load` must
 * come first, as an empty stack is refused.
 */
#include "core/geodatabase/xml/xml_reader.h"

#include "core/common/ascii.h"
#include "core/common/string_utils.h"
#include "core/geodatabase/base/exceptions.h"
#include "core/geodatabase/base/text.h"

#include <charconv>
#include <stdexcept>

namespace Vorl_runtimecore::Geodatabase {

namespace {

constexpr std::size_t max_definition_path_length = 4096;

constexpr std::pair<std::string_view, char> xml_entities[] = {
    {"&lt;", '<'}, {"&gt;", '>'}, {"&amp;", '&'}, {"&apos;", '\''}, {"&quot;", '"'}};

// The result points into the static table, so it outlives `text`. No entity is the start of
// another, so the order of the table does not matter.
const std::pair<std::string_view, char>* entity_at(std::string_view text) {
    for (const auto& entity : xml_entities) {
        if (text.starts_with(entity.first))
            return &entity;
    }
    return nullptr;
}

// Stored texts hold control characters, bytes of any encoding and lone ampersands, which XML does
// not allow. The parser sees a copy without them and only tells where the contents lie.
std::string with_plain_texts(std::string_view text) {
    std::string plain(text);
    // One byte replaces one byte, which keeps the parser's offsets valid in the original. In
    // "a&#10;b&lt;" the first ampersand becomes an underscore, as it starts no named entity, and
    // the second stays.
    for (std::size_t i = 0; i < text.size(); ++i) {
        const auto byte = static_cast<unsigned char>(text[i]);
        if (Common::Ascii::is_space(text[i]))
            plain[i] = ' ';
        else if (byte < 0x20 || byte >= 0x80 || (byte == '&' && !entity_at(text.substr(i))) ||
                 text.substr(i).starts_with("]]>"))
            plain[i] = '_';
    }
    return plain;
}

// Appends what "&#10;" or "&#xA;" at the start of `text` stands for, and returns its length; 0 for
// anything else.
std::size_t append_character_reference(std::string_view text, std::string& out) {
    if (!text.starts_with("&#"))
        return 0;
    const bool hexadecimal = text.starts_with("&#x");
    const char* const end = text.data() + text.size();
    std::uint32_t code = 0;
    // For "&#x41;" the digits start at offset 3, `code` becomes 0x41 and `stop` is at offset 5,
    // the semicolon, so the length returned is 6. Missing digits and overflow both set `error`.
    const auto [stop, error] =
        std::from_chars(text.data() + 2 + hexadecimal, end, code, hexadecimal ? 16 : 10);
    // Zero and the surrogates D800 to DFFF are not XML characters; such a reference stays in the
    // text as written.
    const bool is_character = code != 0 && (code < 0xD800 || code > 0xDFFF);
    // The append comes last, so `out` is untouched when an earlier test fails. `stop` is compared
    // with `end` before it is read.
    if (error != std::errc() || stop == end || *stop != ';' || !is_character ||
        !Common::append_C32_to_UTF8(code, out))
        return 0;
    return std::size_t(stop - text.data()) + 1;
}

std::string unescaped_xml(std::string_view text) {
    std::string result;
    // What has been replaced moves to `result` and is not scanned again, so "&amp;lt;" gives
    // "&lt;" and not "<".
    for (std::size_t mark; (mark = text.find('&')) != text.npos;) {
        result += text.substr(0, mark);
        text.remove_prefix(mark);
        if (const auto* entity = entity_at(text)) {
            result += entity->second;
            text.remove_prefix(entity->first.size());
        } else if (const std::size_t length = append_character_reference(text, result)) {
            text.remove_prefix(length);
        } else {
            // An ampersand that starts nothing known is kept. Removing it from `text` is what lets
            // the loop go on.
            result += '&';
            text.remove_prefix(1);
        }
    }
    return result += text;
}

} // namespace

void require_xml(bool condition) {
    if (!condition)
        throw Bad_xml_exception("", this_library);
}

void Xml_reader::load(std::string_view text) {
    // The frames point into `tree_`, so they go before it is replaced. If the new text is refused,
    // the stack stays empty and later moves and reads throw.
    stack_.clear();
    if (text.starts_with("\xEF\xBB\xBF"))
        text.remove_prefix(3);
    // XML allows a declaration only at the very start, hence the trimming. It has to precede
    // parsing, because the offsets in the tree count from the start of `text_`.
    text_ = Common::Ascii::trim_left(text);
    tree_ = Common::Xml_tree::parse(with_plain_texts(text_), "UTF-8", max_definition_path_length);
    require_xml(tree_.is_complete() && !tree_.has_document_type && !tree_.has_cdata);
    // The document node is the parent of the root, which makes the root child 0 of the first
    // frame.
    stack_.push_back({&tree_.document, 0});
}

const Common::Xml_element& Xml_reader::current_() const {
    // Returned once the index has run past the last sibling, so that names and contents can still
    // be asked for there.
    static const Common::Xml_element nothing;
    require_xml(!stack_.empty());
    const auto& [parent, child] = stack_.back();
    return child < parent->children.size() ? parent->children[child] : nothing;
}

std::string_view Xml_reader::content_() const {
    const Common::Xml_element& element = current_();
    return text_.substr(element.content_begin, element.content_end - element.content_begin);
}

bool Xml_reader::is_element_name_equals(std::string_view name) const {
    // Behind the last sibling the name is empty. Without the first test an empty `name` would
    // match there, and `for_each_child` would not end.
    return !name.empty() && current_().name == name;
}

const std::string& Xml_reader::get_current_element_name() const {
    return current_().name;
}

bool Xml_reader::has_content() const {
    return !content_().empty();
}

std::string Xml_reader::get_attribute_value(std::string_view name) const {
    for (const auto& [attribute, value] : current_().attributes) {
        if (attribute == name)
            return value;
    }
    return {};
}

std::string Xml_reader::get_current_xml() const {
    return std::string(content_());
}

std::string Xml_reader::get_content_as_string() const {
    return unescaped_xml(content_());
}

std::int16_t Xml_reader::get_content_as_int16() const {
    return std::int16_t(get_content_as_int64());
}

std::int32_t Xml_reader::get_content_as_int32() const {
    return std::int32_t(get_content_as_int64());
}

std::int64_t Xml_reader::get_content_as_int64() const {
    std::int64_t value = 0;
    // This parses the raw content, in which entities are not replaced. The outcome of the call is
    // not looked at; the initial 0 covers content that is no number.
    Common::String_utils::str_to_int64(content_(), value);
    return value;
}

float Xml_reader::get_content_as_float() const {
    return float(get_content_as_double());
}

double Xml_reader::get_content_as_double() const {
    double value = 0;
    Common::String_utils::str_to_double(content_(), value);
    return value;
}

bool Xml_reader::get_content_as_bool() const {
    return content_() == "true";
}

boost::uuids::uuid Xml_reader::get_content_as_guid() const {
    try {
        return from_string(get_content_as_string());
    } catch (const std::runtime_error& error) {
        throw Bad_xml_exception(error.what(), this_library);
    }
}

bool Xml_reader::move_to_inner() {
    const Common::Xml_element& element = current_();
    if (element.children.empty())
        return false;
    // `element` lies in the tree, not in the stack, so it stays valid if the push reallocates. The
    // frame below keeps its index, which is the way back for `move_out_of_inner`.
    stack_.push_back({&element, 0});
    return true;
}

bool Xml_reader::move_to_inner(std::string_view current_name) {
    // A wrong name throws, whereas the right name without children only returns false.
    require_xml(is_element_name_equals(current_name));
    return move_to_inner();
}

void Xml_reader::move_to_nonempty_inner(std::string_view current_name) {
    require_xml(move_to_inner(current_name));
}

bool Xml_reader::is_item(std::string_view name) const {
    constexpr std::string_view prefix = "typens:";
    const std::string_view current = current_().name;
    // Both "typens:GPSyncReplica" and "GPSyncReplica" match the name "GPSyncReplica"; any other
    // prefix stays part of the name and fails.
    return current.substr(current.starts_with(prefix) ? prefix.size() : 0) == name;
}

void Xml_reader::move_into_item(std::string_view name) {
    require_xml(is_item(name) && move_to_inner());
}

void Xml_reader::move_out_of_inner() {
    require_xml(!stack_.empty());
    // The reader is now on the element whose children it walked, not behind it. Popping the first
    // frame leaves no current element.
    stack_.pop_back();
}

bool Xml_reader::move_next() {
    require_xml(!stack_.empty());
    auto& [parent, child] = stack_.back();
    // The index advances even when no sibling is left, so after false the reader is behind the
    // last one, not on it.
    return ++child < parent->children.size();
}

bool Xml_reader::move_next(std::string_view name) {
    // The search starts with the following sibling; the current element is not tested.
    while (move_next()) {
        if (is_element_name_equals(name))
            return true;
    }
    return false;
}

void Xml_reader::pass_over(int count) {
    while (count-- > 0)
        require_xml(move_next());
}

void Xml_reader::skip_element(std::string_view name, bool next) {
    require_xml(is_element_name_equals(name));
    // Without `next` the reader stays on the element, which a last sibling needs, since
    // `pass_over` would throw there.
    if (next)
        pass_over();
}

template <class T>
T Xml_reader::read_(std::string_view name, bool next, T (Xml_reader::*get)() const) {
    // The value is taken first, because `skip_element` may move to another element. A wrong name
    // still throws, and the value is dropped.
    T value = (this->*get)();
    skip_element(name, next);
    return value;
}

std::string Xml_reader::read_string(std::string_view name, bool next) {
    return read_(name, next, &Xml_reader::get_content_as_string);
}

std::int32_t Xml_reader::read_int32(std::string_view name, bool next) {
    return read_(name, next, &Xml_reader::get_content_as_int32);
}

std::int64_t Xml_reader::read_int64(std::string_view name, bool next) {
    return read_(name, next, &Xml_reader::get_content_as_int64);
}

double Xml_reader::read_double(std::string_view name, bool next) {
    return read_(name, next, &Xml_reader::get_content_as_double);
}

bool Xml_reader::read_bool(std::string_view name, bool next) {
    return read_(name, next, &Xml_reader::get_content_as_bool);
}

boost::uuids::uuid Xml_reader::read_guid(std::string_view name, bool next) {
    return read_(name, next, &Xml_reader::get_content_as_guid);
}

} // namespace Vorl_runtimecore::Geodatabase

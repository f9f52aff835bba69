#pragma once

#include "core/common/json_writer.h"

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace Vorl_runtimecore::Common {

class JSON_value;

// Writes a JSON document into a string, without white space. For one thread at a time.
//
// A call out of place throws the exception that names what was due instead, and the caller may go
// on with a fitting one:
//
//   before the root        JSON_string_writer_expecting_container_exception
//   in an object           JSON_string_writer_expecting_key_or_end_object_exception
//   after a field name     JSON_string_writer_expecting_value_exception
//   in an array            JSON_string_writer_expecting_value_or_end_array_exception
//   after the root         JSON_string_writer_json_is_complete_exception
class JSON_string_writer final : public JSON_writer {
public:
    JSON_string_writer() = default;

    // Writes into the storage of `buffer`, which is left empty; its text is dropped.
    explicit JSON_string_writer(std::string&& buffer);

    // Keeps the storage.
    void reset() override;

    // Changes to the storage of `buffer`, like the constructor.
    void reset(std::string&& buffer);

    // `reserve` and `size` count bytes of text.
    void reserve(std::size_t capacity) { json_.reserve(capacity); }
    std::size_t size() const noexcept { return json_.size(); }

    // The document. While it is incomplete, asking for it is a call out of place.
    std::string get_JSON_string() const;

    // The same without a copy. The writer is left with no text and takes none until it is reset.
    void move_JSON_to_string(std::string& out);

    void start_object() override;
    void start_array() override;
    void end_object() override;
    void end_array() override;
    void add_field_name(std::string_view name) override;
    void add_string(std::string_view value) override;
    void add_double(double value) override;
    void add_double(double value, int precision) override;
    void add_int64(std::int64_t value) override;
    void add_int32(std::int32_t value) override;
    void add_bool(bool value) override;
    void add_null() override;

    // Inserts ready-made text, as it stands, as the next value or as the root.
    //
    // Without `check` the text is trusted. With it, it must be one object or array that JSON_parser
    // accepts (else the parser's exception) and after that only white space (else
    // JSON_string_writer_invalid_json_input_exception).
    void add_JSON(std::string_view text, bool check);

    // Writes a tree as the next value or as the root.
    void add_JSON_value(const JSON_value& value);

    // Appends `text` as a JSON string, quotes included.
    //
    // "</" is written "<\/", so that the text cannot close a script element of a web page. Bytes
    // from 0x80 up are copied unchecked. So is a zero byte: JSON_parser reads it back, but refuses
    // its escape.
    static void append_quote(std::string_view text, std::string& out);

    // Appends `value` as `add_double` writes it: null if it is not finite.
    static void append_number(double value, std::string& out);

private:
    // The place that the document has reached.
    enum class State : std::uint8_t {
        start,
        object_start,
        field_name_end,
        pair_end,
        array_start,
        element_end,
        accept,
    };

    // Each writes the separator that is due and moves to the state that holds after the value.
    void begin_value_();
    void begin_value_or_root_();

    void open_(char bracket, State inside);
    void close_(char bracket);
    void require_(bool call_fits) const;
    [[noreturn]] void refuse_() const;

    State state_ = State::start;
    std::vector<State> resumed_states_; // for each open container, the state after its end
    std::string json_;
};

} // namespace Vorl_runtimecore::Common

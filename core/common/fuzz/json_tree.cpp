// Whatever text becomes a tree must, written and read again, become the same tree.

#include "core/common/json_exception.h"
#include "core/common/json_object.h"
#include "core/common/json_parser.h"
#include "core/common/json_string_writer.h"

#include <cmath>
#include <cstdlib>

namespace {

using namespace Vorl_runtimecore::Common;
using Node_pairs = std::vector<std::pair<const JSON_value*, const JSON_value*>>;

void require(bool condition) {
    if (!condition)
        std::abort();
}

// Builds a tree from the object or array at the start of the text. The first token has to be
// fetched before either can be asked for.
std::shared_ptr<JSON_value> read_tree(std::string_view text) {
    JSON_parser parser = JSON_parser::borrowing(text);
    if (parser.next_token() == JSON_token::start_object)
        return parser.current_JSON_object();
    // Every other first token ends up here too, so a text that starts with no bracket is left to
    // this call.
    return parser.current_JSON_array();
}

std::string write_tree(const JSON_value& tree) {
    JSON_string_writer writer;
    writer.add_JSON_value(tree);
    return writer.get_JSON_string();
}

// Compares two nodes, and leaves their children in `pending`.
void compare(const JSON_value& before, const JSON_value& after, Node_pairs& pending) {
    // Doubles are handled before the types are compared, because their type may change on the way:
    // 2.0 can return as the integer 2, and get_double() still gives 2 for both.
    if (before.get_value_type() == JSON_value::value_double) {
        // A whole double comes back as an integer, one that is not finite as null.
        const double value = dynamic_cast<const JSON_number&>(before).get_double();
        require(std::isfinite(value) ? dynamic_cast<const JSON_number&>(after).get_double() == value
                                     : after.get_value_type() == JSON_value::value_null);
        return;
    }
    // From here on the types have to agree, which is what the static casts of the second node
    // below rely on. A node that matches none of the dynamic casts is equal by its type alone.
    require(before.get_value_type() == after.get_value_type());
    if (const auto* object = dynamic_cast<const JSON_object*>(&before)) {
        const auto& other = static_cast<const JSON_object&>(after);
        // With equal sizes it is enough to look up each key of the first object in the second: an
        // additional key there would mean that another is missing. The order of the members plays
        // no part.
        require(object->size() == other.size());
        for (auto at = object->get_iterator(); at.next();)
            pending.emplace_back(at.get_current_value().get(), other[at.get_current_key()].get());
    } else if (const auto* array = dynamic_cast<const JSON_array*>(&before)) {
        const auto& other = static_cast<const JSON_array&>(after);
        require(array->size() == other.size());
        for (std::size_t i = 0; i < array->size(); ++i)
            pending.emplace_back((*array)[i].get(), other[i].get());
    } else if (const auto* string = dynamic_cast<const JSON_string*>(&before)) {
        require(string->get_string() == static_cast<const JSON_string&>(after).get_string());
    } else if (const auto* number = dynamic_cast<const JSON_number*>(&before)) {
        // Only integers get this far. Comparing them as doubles would take 9007199254740992 and
        // 9007199254740993 for equal.
        require(number->get_int64() == static_cast<const JSON_number&>(after).get_int64());
    } else if (const auto* flag = dynamic_cast<const JSON_bool*>(&before)) {
        require(flag->get_bool() == static_cast<const JSON_bool&>(after).get_bool());
    }
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    std::shared_ptr<JSON_value> first;
    try {
        first = read_tree({reinterpret_cast<const char*>(data), size});
    } catch (const JSON_exception&) {
        // Refused input is no failure. The second reading stays outside the try block, so an
        // exception over text that the writer produced ends the run.
        return 0;
    }
    const std::shared_ptr<JSON_value> second = read_tree(write_tree(*first));
    // Nodes still to be compared are kept in a list instead of on the call stack, so deep nesting
    // costs no recursion. The plain pointers stay valid because first and second own the trees
    // until the end.
    Node_pairs pending{{first.get(), second.get()}};
    while (!pending.empty()) {
        // The pair is copied, as a reference to it would dangle after pop_back().
        const auto [before, after] = pending.back();
        pending.pop_back();
        compare(*before, *after, pending);
    }
    return 0;
}

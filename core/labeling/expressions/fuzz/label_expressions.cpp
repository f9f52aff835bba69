// Any text is read as a where clause and as a label expression. Evaluating either fails only in the
// ways it promises, and breaking the text into lines changes nothing but white space.

#include "core/common/ascii.h"
#include "core/common/exception.h"
#include "core/labeling/expressions/label_expression.h"
#include "core/labeling/expressions/text_formatting.h"
#include "core/labeling/expressions/where_clause.h"

#include <cstdlib>
#include <stdexcept>

using namespace Vorl_runtimecore;
using namespace Vorl_runtimecore::Labeling;

namespace {

void check_clause(const std::string& text, const Attribute_map& attributes) {
    Where_clause clause;
    clause.set_expression(text);
    try {
        if (!clause.eval(attributes) && clause.status() != Where_clause::Parsing_status::success)
            std::abort();
    } catch (const Common::Not_implemented_exception&) {
        if (clause.evaluation_mode() != Where_clause::Evaluation_mode::has_function_call)
            std::abort();
    } catch (const std::invalid_argument&) { // a text that is no number
    } catch (const std::out_of_range&) {     // or too large a one
    }
}

void check_expression(const std::string& text, const Attribute_map& attributes) {
    try {
        if (Label_expression(text).eval(attributes).type() != Variant::Type::string)
            std::abort();
    } catch (const std::invalid_argument&) { // a text that is no number
    } catch (const std::out_of_range&) {     // or too large a one
    }
}

void check_stacking(std::string text) {
    std::string stacked = text;
    stack_string_if_needed(stacked, static_cast<int>(text.size() % 12) - 1);
    std::erase_if(text, Common::Ascii::is_space);
    std::erase_if(stacked, Common::Ascii::is_space);
    if (stacked != text)
        std::abort();
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static const Attribute_map attributes{{"t", "Main Street"},
                                          {"i", 7},
                                          {"f", -2.5e300},
                                          {"b", true},
                                          {"n", Variant::Null{}},
                                          {"d", Variant::Date_wrapper{1.7e12}},
                                          {"e", Variant::Date_wrapper{-9e19}}};
    const std::string text(data, data + size);
    check_clause(text, attributes);
    check_expression(text, attributes);
    check_stacking(text);
    return 0;
}

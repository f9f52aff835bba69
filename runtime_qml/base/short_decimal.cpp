/*
 * Prints the float in the fewest digits that identify it, then parses them as a double.
 */
#include "runtime_qml/base/short_decimal.h"

#include <charconv>
#include <iterator>

double shortDecimal(float value) {
    char text[32];
    const char* const end = std::to_chars(text, std::end(text), value).ptr;
    double decimal = value;
    std::from_chars(text, end, decimal);
    return decimal;
}

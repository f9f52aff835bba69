#pragma once

#include "runtime_qt/core/enum_cast.h"

#include <QString>

#include <algorithm>
#include <array>
#include <initializer_list>
#include <optional>

namespace VorlRuntimeQt {

// This is the one table of an enumeration's texts, from which both directions follow. Where two
// rows share a value or a text, the first counts.
template <class Enum>
class Literals {
public:
    struct Row {
        Enum value;
        const char* text; // null for a value that has none
    };

    // `unknown` is what any other text reads as. It compiles only if every other value has a row.
    consteval Literals(Enum unknown, std::initializer_list<Row> rows,
                       Qt::CaseSensitivity sensitivity = Qt::CaseSensitive)
        : unknown_(unknown), sensitivity_(sensitivity) {
        std::ranges::copy(rows, rows_.begin());
        for (int number = 0; number < most_values; ++number) {
            if (is_value_[number] && Enum(number) != unknown &&
                std::ranges::find(rows, Enum(number), &Row::value) == rows.end())
                throw "A value of the enumeration has no row.";
        }
    }

    // `otherwise` for a value without a text.
    QString text(Enum value, const char* otherwise = "") const {
        for (const Row& row : rows_) {
            if (row.text && row.value == value)
                return QString::fromLatin1(row.text);
        }
        return QString::fromLatin1(otherwise);
    }

    std::optional<Enum> find(const QString& text) const {
        for (const Row& row : rows_) {
            if (row.text && text.compare(QLatin1String(row.text), sensitivity_) == 0)
                return row.value;
        }
        return std::nullopt;
    }

    Enum value(const QString& text) const { return find(text).value_or(unknown_); }

private:
    static constexpr int most_values = 64;
    static constexpr auto is_value_ = []<int... Numbers>(std::integer_sequence<int, Numbers...>) {
        return std::array{!EnumCastDetail::nameOf<Enum(Numbers)>().empty()...};
    }
    (std::make_integer_sequence<int, most_values>());

    Enum unknown_;
    std::array<Row, most_values> rows_{};
    Qt::CaseSensitivity sensitivity_;
};

} // namespace VorlRuntimeQt

#pragma once

#include <QString>

#include <initializer_list>
#include <optional>
#include <vector>

namespace VorlRuntimeQt {

// This is the one table of an enumeration's texts, from which both directions follow. Where two
// rows share a value or a text, the first counts.
template <class Enum>
class Literals {
public:
    struct Row {
        Enum value;
        const char* text;
    };

    // `unknown` is what any other text reads as.
    Literals(Enum unknown, std::initializer_list<Row> rows,
             Qt::CaseSensitivity sensitivity = Qt::CaseSensitive)
        : unknown_(unknown), rows_(rows), sensitivity_(sensitivity) {}

    // `otherwise` for a value without a row.
    QString text(Enum value, const char* otherwise = "") const {
        for (const Row& row : rows_) {
            if (row.value == value)
                return QString::fromLatin1(row.text);
        }
        return QString::fromLatin1(otherwise);
    }

    std::optional<Enum> find(const QString& text) const {
        for (const Row& row : rows_) {
            if (text.compare(QLatin1String(row.text), sensitivity_) == 0)
                return row.value;
        }
        return std::nullopt;
    }

    Enum value(const QString& text) const { return find(text).value_or(unknown_); }

private:
    Enum unknown_;
    std::vector<Row> rows_;
    Qt::CaseSensitivity sensitivity_;
};

} // namespace VorlRuntimeQt

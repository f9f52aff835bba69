/*
 * Reads the attributes of one symbol from its dictionary on first demand and keeps them, so that
 * the getters share a single lookup.
 */
#include "runtime_qt/symbols/military/symbol_properties.h"

#include "core/map_renderer/military/dictionary_adapter.h"

namespace VorlRuntimeQt {

const SymbolProperties::Details& SymbolProperties::details() const {
    if (details_)
        return *details_;
    // Stored before the null test, so a symbol without a dictionary also keeps its empty result.
    Details& details = details_.emplace();
    if (!dictionary_)
        return details;

    using enum Vorl_runtimecore::Cim_rule_engine::Symbol_dictionary::Database_field;
    // The order fixes the indexes below: row[0] holds the tags, row[3] the class.
    const std::array fields{Field_tags, Field_category, Field_key, Field_class};
    std::vector<std::string> row;
    dictionary_->get_symbol_attributes(name_.toStdString(), fields, row);
    // A row that came back short is filled with empty texts, so that all four indexes exist.
    row.resize(fields.size());

    for (const QString& tag : QString::fromStdString(row[0]).split(';'))
        details.keywords.append(tag.trimmed());
    QString type = QString::fromStdString(row[3]);
    // "Point Symbol" becomes "Point"; the name of another class stays whole.
    if (type == "Point Symbol" || type == "Line Symbol" || type == "Polygon Symbol")
        type = type.section(' ', 0, 0);
    details.values = {{"Category", QString::fromStdString(row[1])},
                      {"SymbolID", QString::fromStdString(row[2])},
                      {"GeometryType", type}};
    return details;
}

} // namespace VorlRuntimeQt

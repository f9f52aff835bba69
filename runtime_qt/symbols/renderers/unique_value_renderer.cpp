/*
 * Gives Qt callers access to the core's unique value renderer, which picks a symbol by the exact
 * values of one or more attributes. The core stores the values of a class as texts, so adding,
 * removing and writing a class all convert them through class_texts_of. The symbol lookup does not
 * ask the core: it compares the feature's attributes with the stored texts, each by the rules of
 * the attribute's type. The JSON is likewise put together here from fragments, which have to fit
 * each other's commas.
 */
#include "runtime_qt/symbols/renderers/unique_value_renderer.h"

#include "core/map_renderer/renderers/unique_value_renderer.h"
#include "runtime_qt/core/core_texts.h"
#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/symbols/core_values.h"
#include "runtime_qt/symbols/graphics/attribute_values.h"
#include "runtime_qt/symbols/graphics/feature.h"

#include <QDateTime>
#include <QUuid>

namespace VorlRuntimeQt {

using Core_renderer::Unique_value_info;
using Core_renderer::Unique_value_renderer;

namespace {

// The core has its own text for a date, and all digits of a whole number where Qt writes "1e+06".
QString class_text_of(const QVariant& value) {
    if (value.userType() == QMetaType::QDateTime && value.toDateTime().isValid())
        return QString::fromStdString(to_runtime_variant(value).value_as_string());
    if (value.userType() == QMetaType::Double) {
        const double number = value.toDouble();
        // 1000000.0 becomes "1000000", while 0.5 goes on to toString. Up to 2^53 a double holds
        // every whole number exactly, and the cast to qint64 cannot overflow. Infinity fails the
        // limit and NaN fails the first comparison, so neither reaches the cast.
        if (number == std::trunc(number) && std::abs(number) <= 0x1p53)
            return QString::number(qint64(number));
    }
    return value.toString();
}

// The same value has to give the same text in addValue and removeValue, or a stored class could
// not be found again.
std::vector<std::string> class_texts_of(const QVariantList& values) {
    std::vector<std::string> texts;
    for (const QVariant& value : values)
        texts.push_back(to_core_text(class_text_of(value)));
    return texts;
}

// A text that is no value of the attribute's kind fits nothing.
bool fits_class_text(const std::string& core_text, const QVariant& value) {
    const QString text = QString::fromStdString(core_text);
    bool is_number = false;
    switch (value.userType()) {
    case QMetaType::Int:
    case QMetaType::LongLong:
        // The text is parsed, so "007" fits 7. A text such as "abc" parses as 0 and would fit the
        // value 0 if is_number were not tested. That test must stand on the right, as the call on
        // the left sets it.
        return text.toLongLong(&is_number) == value.toLongLong() && is_number;
    case QMetaType::Float:
    case QMetaType::Double: // with the map's tolerance
        return Unique_value_info{.values = {core_text}}.is_match(
            std::array{to_runtime_variant(value)});
    case QMetaType::Bool:
        // True fits "1" and "true", false fits "0" and "false", the words in any letter case.
        return text == (value.toBool() ? "1" : "0") ||
               text.compare(value.toString(), Qt::CaseInsensitive) == 0;
    case QMetaType::QUuid:
        // Comparing parsed ids ignores differences such as letter case. A text that parses to a
        // null id is compared as plain text.
        return !QUuid(text).isNull() ? QUuid(text) == value.toUuid() : text == value.toString();
    default:
        return text == class_text_of(value);
    }
}

// Never "null", which is what JSON_helper makes of a null text.
QString quoted_text(const QString& text) {
    return JSON_helper::variant_to_JSON(text.isNull() ? QStringLiteral("") : text);
}

QString quoted_text(const std::string& text) {
    return quoted_text(QString::fromStdString(text));
}

QString symbol_JSON_or(const Symbol::Core& symbol, const char* otherwise) {
    const std::string text = symbol ? symbol->to_JSON() : std::string();
    return text.empty() ? QString(otherwise) : QString::fromStdString(text);
}

QString fields_to_JSON(const Unique_value_renderer& renderer) {
    if (renderer.attribute_fields().empty())
        return R"("field1":null,"field2":null,"field3":null,"fieldDelimiter":null)";
    QStringList fields;
    // The size of the list before each append gives the number: fields A and B become "field1" and
    // "field2". The name is added after arg() has run, so a "%1" within it stays as it is.
    for (const std::string& name : renderer.attribute_fields())
        fields.append(QString(R"("field%1" : )").arg(fields.size() + 1) + quoted_text(name));
    return fields.join(", ") + R"(,"fieldDelimiter":)" + quoted_text(renderer.field_delimiter());
}

// Returns either nothing or members that end in a comma, because toJson puts the result directly
// before "uniqueValueInfos". Any rotation type but arithmetic is written as geographic.
QString rotation_to_JSON(const Unique_value_renderer& renderer) {
    if (renderer.rotation_expression().empty())
        return {};
    const bool is_arithmetic =
        renderer.rotation_type() == Core_renderer::Renderer::Rotation_type::arithmetic;
    return QString(R"("rotationType":"%1","rotationExpression":%2,)")
        .arg(is_arithmetic ? "arithmetic" : "geographic",
             quoted_text(renderer.rotation_expression()));
}

QString class_to_JSON(const Unique_value_info& info, const std::string& delimiter) {
    // The texts of the values become one: "A" and "B" with the delimiter ";" give "A;B". All parts
    // go into a single arg() call, which does not search inserted text for placeholders, so a
    // label that contains "%1" is kept.
    return QString(R"({"value":%1,"label":%2,"description":%3,"symbol":%4})")
        .arg(quoted_text(from_core_texts(info.values).join(QString::fromStdString(delimiter))),
             quoted_text(info.label), quoted_text(info.description),
             symbol_JSON_or(info.symbol, "null"));
}

} // namespace

QString UniqueValueInfo::toJson(const QString& delimiter) const {
    QVariantMap symbol;
    // A class without a symbol is written with an empty object here, not with null as in
    // class_to_JSON.
    JSON_helper::load_JSON(symbol, symbol_JSON_or(symbol_, "{}"));
    return QString(R"({"description":%1,"label":%2,"symbol":%3,"value":%4})")
        .arg(quoted_text(description_), quoted_text(label_),
             JSON_helper::variant_map_to_JSON(symbol),
             quoted_text(from_core_texts(class_texts_of(values_)).join(delimiter)));
}

UniqueValueRenderer::UniqueValueRenderer(QObject* parent)
    : Renderer(Unique_value_renderer::create(), parent) {}

UniqueValueRenderer::UniqueValueRenderer(const QStringList& attributeNames,
                                         const Symbol& defaultSymbol, QObject* parent)
    : UniqueValueRenderer(parent) {
    setDefaultSymbol(defaultSymbol);
    setAttributeNames(attributeNames);
}

QStringList UniqueValueRenderer::attributeNames() const {
    return from_core_texts(read<Unique_value_renderer>().attribute_fields());
}

// Replaces the whole list. Its order matters, since symbol() compares the first value of a class
// with the first attribute, and so on.
void UniqueValueRenderer::setAttributeNames(const QStringList& names) {
    std::vector<std::string> fields;
    for (const QString& name : names)
        fields.push_back(to_core_text(name));
    set(&Unique_value_renderer::set_attribute_fields, std::move(fields));
}

Symbol UniqueValueRenderer::defaultSymbol() const {
    return Symbol::create(read<Unique_value_renderer>().default_symbol());
}

void UniqueValueRenderer::setDefaultSymbol(const Symbol& symbol) {
    // A null symbol leaves the current default in place and sends no signal.
    if (!symbol.isNull())
        set(&Unique_value_renderer::set_default_symbol, symbol.core());
}

QString UniqueValueRenderer::defaultLabel() const {
    return QString::fromStdString(read<Unique_value_renderer>().default_label());
}

void UniqueValueRenderer::setDefaultLabel(const QString& label) {
    set(&Unique_value_renderer::set_default_label, to_core_text(label));
}

QList<UniqueValueInfo> UniqueValueRenderer::uniqueValues() const {
    QList<UniqueValueInfo> infos;
    for (const auto& [key, stored] : read<Unique_value_renderer>().unique_value_infos()) {
        UniqueValueInfo info;
        // Values come back as texts whatever they were when added: the number 5 returns as "5".
        for (const std::string& text : stored.values)
            info.values_.append(QString::fromStdString(text));
        info.symbol_ = stored.symbol;
        info.label_ = QString::fromStdString(stored.label);
        info.description_ = QString::fromStdString(stored.description);
        infos.append(info);
    }
    return infos;
}

void UniqueValueRenderer::addValue(const UniqueValueInfo& info) {
    set(&Unique_value_renderer::add_unique_value_info,
        Unique_value_info{.values = class_texts_of(info.values_),
                          .symbol = info.symbol_,
                          .description = to_core_text(info.description_),
                          .label = to_core_text(info.label_)});
}

// Only the values identify the class; symbol, label and description are ignored.
void UniqueValueRenderer::removeValue(const UniqueValueInfo& info) {
    set(&Unique_value_renderer::remove_unique_value_infos, class_texts_of(info.values_));
}

void UniqueValueRenderer::removeAll() {
    set(&Unique_value_renderer::set_unique_value_infos, std::vector<Unique_value_info>());
}

Symbol UniqueValueRenderer::symbol(const Feature* feature) const {
    // Stays empty for a null feature, which then fits only a class without values and otherwise
    // gets the default symbol.
    std::vector<QVariant> values;
    if (feature) {
        for (const QString& name : attributeNames())
            values.push_back(feature->attributeValue(name));
    }
    // The map takes the first of these for a value that is missing.
    for (const std::string_view missing :
         {Core_renderer::null_representation, std::string_view()}) {
        // Only an invalid value counts as missing. The first round expects the core's null text
        // for it, the second an empty one. All classes are tried in one round before the next
        // begins, so a class with the null text wins over one with an empty text, wherever they
        // stand in the list.
        const auto fits = [missing](const std::string& text, const QVariant& value) {
            return value.isValid() ? fits_class_text(text, value) : text == missing;
        };
        for (const auto& [key, info] : read<Unique_value_renderer>().unique_value_infos()) {
            // Lists of different length are never equal, so a class with two values does not fit a
            // renderer with one attribute. For one attribute with the value 7, the class "7" fits.
            // The first class that fits decides.
            if (std::ranges::equal(info.values, values, fits))
                return Symbol::create(info.symbol);
        }
    }
    return defaultSymbol();
}

QString UniqueValueRenderer::toJson() const {
    const auto& renderer = read<Unique_value_renderer>();
    QStringList classes;
    for (const auto& [key, info] : renderer.unique_value_infos())
        classes.append(class_to_JSON(info, renderer.field_delimiter()));
    // No comma stands between %4 and "uniqueValueInfos", as the rotation fragment brings its own.
    // The classes are inserted by the same arg() call as the rest, so a percent sign in their
    // texts is not taken for a placeholder.
    return QString(R"({"type":"uniqueValue",%1,"defaultSymbol":%2,"defaultLabel":%3,)"
                   R"(%4"uniqueValueInfos":[%5]})")
        .arg(fields_to_JSON(renderer), symbol_JSON_or(renderer.default_symbol(), "null"),
             quoted_text(renderer.default_label()), rotation_to_JSON(renderer), classes.join(','));
}

} // namespace VorlRuntimeQt

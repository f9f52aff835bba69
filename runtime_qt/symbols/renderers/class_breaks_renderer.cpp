/*
 * Gives Qt callers access to the core's class breaks renderer, which picks a symbol by the numeric
 * range that a value falls into. Getters read the core directly, while setters go through set(),
 * which first copies a core that others hold and then emits changed. The list of classes is edited
 * as a whole: it is copied out, altered and handed back. ClassBreakInfo carries one class between
 * the caller, the core and JSON, with NaN for a bound that is not set. The lookup itself is left
 * to the core, with the default symbol for whatever it does not place.
 */
#include "runtime_qt/symbols/renderers/class_breaks_renderer.h"

#include "core/map_renderer/renderers/class_breaks_renderer.h"
#include "core/map_renderer/renderers/graphic_2d.h"
#include "runtime_qt/core/exception.h"
#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/symbols/core_values.h"
#include "runtime_qt/symbols/graphics/attribute_values.h"
#include "runtime_qt/symbols/graphics/graphic.h"

namespace VorlRuntimeQt {

using Core_renderer::Class_break_info;
using Core_renderer::Class_breaks_renderer;

namespace {

// NaN is unequal even to itself, so without the second test a class with an unset bound could not
// be found for removal. NaN matches NaN here, but not 5.
bool is_same_bound(double a, double b) {
    return a == b || (std::isnan(a) && std::isnan(b));
}

// The upper end is excluded: with 0 to 10 and 10 to 20, the start 10 is not below 10, so the
// classes only touch. The second test treats starts that differ by at most a part in 1e12 as the
// same, to absorb rounding. For a start of 5e12 and a low of 5e12 + 1 the first test fails, but
// 5e12 >= 1 * 1e12 holds. If either minimum is NaN, both tests are false.
bool begins_within(double start, const Class_break_info& range) {
    const double low = range.min_value;
    return (low <= start && start < range.max_value) ||
           std::min(std::abs(start), std::abs(low)) >= std::abs(start - low) * 1e12;
}

// What the renderer reads of a feature. The fields of a table's row are found in any letter case.
Feature::Core classified(const Feature& feature, const Class_breaks_renderer& renderer) {
    // A graphic hands over its own core object. Any other feature is represented by a temporary
    // graphic that holds just the fields this renderer reads.
    if (qobject_cast<const Graphic*>(&feature))
        return feature.core();
    auto row = Core_renderer::Graphic_2D::create();
    for (const std::string& field : {renderer.attribute_field(), renderer.normalization_field()}) {
        const QVariant value = feature.attributeValue(QString::fromStdString(field));
        // The value is stored under the renderer's own spelling of the field, so that the core
        // finds it. A field without a valid value is left out.
        if (value.isValid())
            row->set_attribute(field, to_runtime_variant(value));
    }
    return row;
}

} // namespace

bool ClassBreakInfo::isEmpty() const {
    return std::isnan(minimum_) && std::isnan(maximum_) && !symbol_ && label_.isEmpty() &&
           description_.isEmpty();
}

void ClassBreakInfo::fromJson(const QString& json, double defaultMinimum) {
    QVariantMap map;
    JSON_helper::load_JSON(map, json);
    // The symbol comes before the other members because the core may refuse it by throwing. At
    // this point nothing has been assigned yet, so the object stays as it was.
    if (const QVariantMap symbol = map.value("symbol").toMap(); !symbol.isEmpty())
        setSymbol(Symbol::symbolFromVariantMap(symbol));
    const QVariant minimum = map.value("classMinValue");
    // A missing or null minimum takes the caller's default. With a default of 10,
    // {"classMaxValue":20} gives the range 10 to 20. writesMinimum_ is not touched, so a minimum
    // that was only read from JSON is not written back by toJson.
    minimum_ = minimum.isNull() ? defaultMinimum : minimum.toDouble();
    maximum_ = map.value("classMaxValue").toDouble();
    label_ = map.value("label").toString();
    description_ = map.value("description").toString();
}

QString ClassBreakInfo::toJson() const {
    const QString empty = QStringLiteral(""); // a null text would be written as null
    QVariantMap json{{"classMaxValue", maximum_},
                     {"label", label_.isNull() ? empty : label_},
                     {"description", description_.isNull() ? empty : description_}};
    // A minimum that was explicitly set to NaN counts as unset and is left out as well.
    if (writesMinimum_ && !std::isnan(minimum_))
        json.insert("classMinValue", minimum_);
    if (symbol_) {
        QVariantMap symbol;
        // Parsed back into a map so that the symbol is nested as an object and not written as one
        // quoted text.
        JSON_helper::load_JSON(symbol, QString::fromStdString(symbolJson_()));
        json.insert("symbol", symbol);
    }
    return JSON_helper::variant_map_to_JSON(json);
}

// Symbols are compared by their JSON, so two separate objects with the same content are equal. The
// test of the pointers for null is needed because symbolJson_ gives an empty text for no symbol,
// which would otherwise equal a symbol whose JSON is empty.
bool ClassBreakInfo::operator==(const ClassBreakInfo& other) const {
    return minimum_ == other.minimum_ && maximum_ == other.maximum_ && label_ == other.label_ &&
           description_ == other.description_ && !symbol_ == !other.symbol_ &&
           symbolJson_() == other.symbolJson_();
}

std::string ClassBreakInfo::symbolJson_() const {
    return symbol_ ? symbol_->to_JSON() : std::string();
}

ClassBreaksRenderer::ClassBreaksRenderer(QObject* parent)
    : Renderer(Class_breaks_renderer::create(), parent) {}

ClassBreaksRenderer::ClassBreaksRenderer(const QString& attributeName, const Symbol& defaultSymbol,
                                         QObject* parent)
    : ClassBreaksRenderer(parent) {
    setDefaultSymbol(defaultSymbol);
    setAttributeName(attributeName);
}

QString ClassBreaksRenderer::attributeName() const {
    return QString::fromStdString(read<Class_breaks_renderer>().attribute_field());
}

void ClassBreaksRenderer::setAttributeName(const QString& name) {
    set(&Class_breaks_renderer::set_attribute_field, to_core_text(name));
}

Symbol ClassBreaksRenderer::defaultSymbol() const {
    return Symbol::create(read<Class_breaks_renderer>().default_symbol());
}

void ClassBreaksRenderer::setDefaultSymbol(const Symbol& symbol) {
    // A null symbol returns without a change and without the signal.
    if (!symbol.isNull())
        set(&Class_breaks_renderer::set_default_symbol, symbol.core());
}

QString ClassBreaksRenderer::defaultLabel() const {
    return QString::fromStdString(read<Class_breaks_renderer>().default_label());
}

void ClassBreaksRenderer::setDefaultLabel(const QString& label) {
    set(&Class_breaks_renderer::set_default_label, to_core_text(label));
}

double ClassBreaksRenderer::minimumValue() const {
    return read<Class_breaks_renderer>().min_value();
}

void ClassBreaksRenderer::setMinimumValue(double value) {
    set(&Class_breaks_renderer::set_min_value, value);
}

NormalizationType ClassBreaksRenderer::normalizationType() const {
    // The cast carries the bare number over, here and in the setter, so the values of
    // NormalizationType must stay equal to the core's.
    return NormalizationType(read<Class_breaks_renderer>().normalization_type());
}

void ClassBreaksRenderer::setNormalizeType(NormalizationType type) {
    set(&Class_breaks_renderer::set_normalization_type,
        Class_breaks_renderer::Normalization_type(type));
}

QString ClassBreaksRenderer::normalizationField() const {
    return QString::fromStdString(read<Class_breaks_renderer>().normalization_field());
}

void ClassBreaksRenderer::setNormalizeField(const QString& name) {
    set(&Class_breaks_renderer::set_normalization_field, to_core_text(name));
}

double ClassBreaksRenderer::normalizationTotal() const {
    return read<Class_breaks_renderer>().normalization_total();
}

void ClassBreaksRenderer::setNormalizeTotal(double total) {
    set(&Class_breaks_renderer::set_normalization_total, total);
}

QList<ClassBreakInfo> ClassBreaksRenderer::classBreaks() const {
    QList<ClassBreakInfo> infos;
    for (const Class_break_info& stored : read<Class_breaks_renderer>().query_class_break_infos()) {
        ClassBreakInfo info;
        // Assigned directly and not through setMinimum, so writesMinimum_ stays false and toJson
        // of a listed class omits "classMinValue".
        info.minimum_ = stored.min_value;
        info.maximum_ = stored.max_value;
        // The core symbol is shared, not copied.
        info.symbol_ = stored.symbol;
        info.label_ = QString::fromStdString(stored.label);
        info.description_ = QString::fromStdString(stored.description);
        infos.append(info);
    }
    return infos;
}

void ClassBreaksRenderer::addBreak(const ClassBreakInfo& info) {
    // A comparison with NaN is false, so a class with an unset bound passes. 10 to 10 is refused,
    // as is 20 to 10.
    if (info.minimum_ >= info.maximum_)
        throw Exception(QStringLiteral("Invalid range"));
    // A copy, since drawing threads may be reading the core's own list. The new class goes to the
    // end, so that an existing class with the same maximum comes first and stays.
    auto classes = read<Class_breaks_renderer>().query_class_break_infos();
    classes.push_back({info.minimum_, info.maximum_, info.symbol_, to_core_text(info.label_),
                       to_core_text(info.description_)});
    set(&Class_breaks_renderer::set_class_break_infos, std::move(classes));
}

void ClassBreaksRenderer::removeBreak(const ClassBreakInfo& info) {
    auto classes = read<Class_breaks_renderer>().query_class_break_infos();
    // The bounds must match exactly, without the tolerance of begins_within; symbol and texts play
    // no part. The list is set again even if nothing matched, so changed is emitted in that case
    // too.
    std::erase_if(classes, [&](const Class_break_info& stored) {
        return is_same_bound(stored.min_value, info.minimum_) &&
               is_same_bound(stored.max_value, info.maximum_);
    });
    set(&Class_breaks_renderer::set_class_break_infos, std::move(classes));
}

void ClassBreaksRenderer::removeAll() {
    set(&Class_breaks_renderer::set_class_break_infos, std::vector<Class_break_info>());
}

bool ClassBreaksRenderer::hasOverlaps() const {
    const auto& classes = read<Class_breaks_renderer>().query_class_break_infos();
    for (const Class_break_info& a : classes) {
        for (const Class_break_info& b : classes) {
            // The addresses tell a class from itself, as each would otherwise begin within its own
            // range. Both orders of a pair are tested, because for 0 to 10 and 5 to 15 only the
            // second begins within the first.
            if (&a != &b && begins_within(a.min_value, b))
                return true;
        }
    }
    return false;
}

Symbol ClassBreaksRenderer::symbol(const Feature* feature) const {
    // A null feature, or one without a core object, is not looked up and gets the default symbol.
    const Symbol::Core found =
        feature && feature->core()
            ? core()->get_symbol(classified(*feature, read<Class_breaks_renderer>()))
            : nullptr;
    return found ? Symbol::create(found) : defaultSymbol();
}

} // namespace VorlRuntimeQt

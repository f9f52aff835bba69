#pragma once

#include "runtime_qt/symbols/renderers/renderer.h"

namespace VorlRuntimeQt {

// What is done to an attribute's value before its class is looked up.
enum class NormalizationType {
    NoType = 0,
    NormalizeByField = 1,          // divided by another attribute
    NormalizeByLog = 2,            // its logarithm to the base 10
    NormalizeByPercentOfTotal = 3, // in percent of the total
};

// This value is one class of a class breaks renderer: the numbers above its minimum, up to its
// maximum. A bound that is not set is NaN.
class ClassBreakInfo {
public:
    ClassBreakInfo() = default;
    ClassBreakInfo(double minimum, double maximum, const Symbol& symbol)
        : writesMinimum_(true), minimum_(minimum), maximum_(maximum), symbol_(symbol.core()) {}

    bool isEmpty() const;
    void clear() { *this = {}; }

    double minimum() const { return minimum_; }
    void setMinimum(double minimum) { minimum_ = minimum, writesMinimum_ = true; }
    double maximum() const { return maximum_; }
    void setMaximum(double maximum) { maximum_ = maximum; }

    Symbol symbol() const { return Symbol::create(symbol_); }
    void setSymbol(const Symbol& symbol) { symbol_ = symbol.core(); }
    QString label() const { return label_; }
    void setLabel(const QString& label) { label_ = label; }
    QString description() const { return description_; }
    void setDescription(const QString& description) { description_ = description; }

    // The symbol stays if the JSON has none. For one that the core refuses it throws, and then has
    // changed nothing.
    void fromJson(const QString& json, double defaultMinimum);

    // The minimum is written only if it came from the constructor or the setter.
    QString toJson() const;

    // A bound that is not set equals nothing.
    bool operator==(const ClassBreakInfo& other) const;

private:
    friend class ClassBreaksRenderer;

    std::string symbolJson_() const;

    bool writesMinimum_ = false;
    double minimum_ = qQNaN();
    double maximum_ = qQNaN();
    Symbol::Core symbol_; // so that a kind without a public class is not lost
    QString label_;
    QString description_;
};

// A class breaks renderer sorts features into ranges of one numeric attribute.
class ClassBreaksRenderer : public Renderer {
    Q_OBJECT

public:
    explicit ClassBreaksRenderer(QObject* parent = nullptr);
    ClassBreaksRenderer(const QString& attributeName, const Symbol& defaultSymbol,
                        QObject* parent = nullptr);

    // For `Renderer::create`, which knows that the core is of this kind.
    ClassBreaksRenderer(Core core, QObject* parent) : Renderer(std::move(core), parent) {}

    QString attributeName() const;
    void setAttributeName(const QString& name);

    // For what fits no class. The setter ignores a null symbol.
    Symbol defaultSymbol() const;
    void setDefaultSymbol(const Symbol& symbol);
    QString defaultLabel() const;
    void setDefaultLabel(const QString& label);

    // Where the first class begins, this value included; NaN if it is not set. Then the first class
    // includes its own minimum.
    double minimumValue() const;
    void setMinimumValue(double value);

    NormalizationType normalizationType() const;
    void setNormalizeType(NormalizationType type);
    QString normalizationField() const;
    void setNormalizeField(const QString& name);
    double normalizationTotal() const;
    void setNormalizeTotal(double total);

    // Ordered by their maximum.
    QList<ClassBreakInfo> classBreaks() const;

    // Of two classes with one maximum the first stays. Throws Exception unless the minimum is below
    // the maximum, or one of them is not set.
    void addBreak(const ClassBreakInfo& info);
    void addBreak(double minimum, double maximum, const Symbol& symbol) {
        addBreak({minimum, maximum, symbol});
    }

    // Removes the class that has both of these bounds.
    void removeBreak(const ClassBreakInfo& info);
    void removeAll();

    // Whether one class begins within another. Classes that only touch do not overlap.
    bool hasOverlaps() const;

    Symbol symbol(const Feature* feature) const override;
};

} // namespace VorlRuntimeQt

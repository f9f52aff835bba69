#pragma once

#include "runtime_qt/symbols/renderers/renderer.h"

namespace VorlRuntimeQt {

// This value is one class of a unique value renderer.
class UniqueValueInfo {
public:
    UniqueValueInfo() = default;
    UniqueValueInfo(const QVariant& value, const Symbol& symbol)
        : values_{value}, symbol_(symbol.core()) {}
    UniqueValueInfo(const QVariantList& values, const Symbol& symbol)
        : values_(values), symbol_(symbol.core()) {}

    // Neither concerns the symbol.
    bool isEmpty() const { return values_.isEmpty() && label_.isEmpty() && description_.isEmpty(); }
    void clear() { values_.clear(), label_.clear(), description_.clear(); }

    // One for each attribute name of the renderer, which keeps them as texts.
    QVariantList value() const { return values_; }
    void setValue(const QVariantList& values) { values_ = values; }

    Symbol symbol() const { return Symbol::create(symbol_); }
    void setSymbol(const Symbol& symbol) { symbol_ = symbol.core(); }
    QString label() const { return label_; }
    void setLabel(const QString& label) { label_ = label; }
    QString description() const { return description_; }
    void setDescription(const QString& description) { description_ = description; }

    // "value" holds the values, joined by the delimiter.
    QString toJson(const QString& delimiter) const;

    // Values count by their texts.
    bool operator==(const UniqueValueInfo& other) const { return toJson(",") == other.toJson(","); }

private:
    friend class UniqueValueRenderer;

    QVariantList values_;
    Symbol::Core symbol_; // so that a kind without a public class is not lost
    QString label_;
    QString description_;
};

// A unique value renderer sorts features into classes by the values of some attributes.
class UniqueValueRenderer : public Renderer {
    Q_OBJECT

public:
    explicit UniqueValueRenderer(QObject* parent = nullptr);
    UniqueValueRenderer(const QStringList& attributeNames, const Symbol& defaultSymbol,
                        QObject* parent = nullptr);

    // For `Renderer::create`, which knows that the core is of this kind.
    UniqueValueRenderer(Core core, QObject* parent) : Renderer(std::move(core), parent) {}

    // JSON is read with up to three.
    QStringList attributeNames() const;
    void setAttributeNames(const QStringList& names);

    // For what fits no class. The setter ignores a null symbol.
    Symbol defaultSymbol() const;
    void setDefaultSymbol(const Symbol& symbol);
    QString defaultLabel() const;
    void setDefaultLabel(const QString& label);

    // Ordered by the texts of their values. A date's text is its milliseconds since the epoch, with
    // six decimals.
    QList<UniqueValueInfo> uniqueValues() const;

    // A class is known by its values alone; of two with the same, the first stays.
    void addValue(const UniqueValueInfo& info);
    void removeValue(const UniqueValueInfo& info);
    void removeAll();

    // That of the first class whose texts, read as the kinds of the feature's values, equal these.
    // A value that is missing or null fits "<Null>", or else the empty text.
    Symbol symbol(const Feature* feature) const override;

    QString toJson() const override;
};

} // namespace VorlRuntimeQt

#pragma once

#include "runtime_qml/geometry/qml_geometry.h"
#include "runtime_qt/symbols/symbol.h"

class QmlSymbolImage;

namespace VorlRuntimeQt {
// Whether the two read alike in QML. The anchors and the alignment of a marker are no part of its
// JSON.
bool isSameSymbol(const Symbol& one, const Symbol& other);
} // namespace VorlRuntimeQt

// The QML type Symbol is what all kinds of symbol share. One that was read from a graphic or a
// renderer is a copy, and changes nothing there until it is set again.
class QmlSymbol : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)
    Q_PROPERTY(QmlEnums::SymbolType symbolType READ symbolType CONSTANT)
    Q_PROPERTY(QString symbolTypeString READ symbolTypeString CONSTANT)

public:
    explicit QmlSymbol(QObject* parent = nullptr) : QmlObject(parent) {}

    virtual const VorlRuntimeQt::Symbol& rtSymbol() const = 0;
    virtual VorlRuntimeQt::Symbol& rtSymbol() = 0;

    // From JSON whose colours may be names. Null for an unknown type, and, with the reason logged,
    // for JSON that the core refuses.
    static VorlRuntimeQt::Symbol rtSymbol(const QVariantMap& json);

    static QVariantMap toVariantMap(const VorlRuntimeQt::Symbol& symbol);
    using QmlObject::toVariantMap;

    // The JSON of a symbol, or of what has symbols in it, as a script gives it: with wrappers and
    // with names of colours. They become their JSON, and arrays of four numbers. Throws for a value
    // that has no JSON.
    static QVariantMap readableJson(const QVariant& json);
    // The same for a graphic with a "symbol", whose other members stay as they are.
    static QVariantMap jsonSymbolHelper(const QVariantMap& json);
    static void replaceColors(QVariantMap& json);

    // The family of a kind: MarkerSymbol, LineSymbol, FillSymbol, CompositeSymbol or none.
    static VorlRuntimeQt::SymbolType category(VorlRuntimeQt::SymbolType type);

    QString toJsonString() const override { return rtSymbol().toJson(); }
    // JSON of another kind of symbol changes nothing.
    void setJson(const QVariantMap& json) override;

    // Which kind of symbol it is.
    QmlEnums::SymbolType symbolType() const {
        using VorlRuntimeQt::SymbolType;
        return enumCast<QmlEnums::SymbolType, SymbolType::Kind2048, SymbolType::MultiLayerSymbol>(
            rtSymbol().symbolType());
    }
    // The name of the `symbolType`, such as "SymbolTypeTextSymbol".
    QString symbolTypeString() const;

    // A picture of the symbol as it is now. Without a geometry, on one that suits the symbol.
    Q_INVOKABLE QmlSymbolImage* symbolImage(QmlGeometry* geometry, const QColor& backgroundColor);
    Q_INVOKABLE QmlSymbolImage* symbolImage(const QColor& backgroundColor = QColor(0, 0, 0, 0)) {
        return symbolImage(nullptr, backgroundColor);
    }

    // The kind of geometry that the symbol draws, and a sample of it.
    QmlEnums::GeometryType geometryType() const;
    VorlRuntimeQt::Geometry defaultGeometry() const;

protected:
    bool takeValue(const QmlObject& other) override {
        rtSymbol() = static_cast<const QmlSymbol&>(other).rtSymbol();
        emitAllChanged();
        return true;
    }
    // After the value has been replaced as a whole.
    virtual void emitAllChanged() { emitPropertiesChanged(); }

    // `acceptObject` for an outline. While this symbol is being declared, it follows the outline at
    // once: a graphic that names it may be complete, and copy it, before it is complete itself.
    template <class Owner, class Line>
    bool acceptOutline(void (Owner::*setter)(Line*), Line*& outline) {
        const bool given = acceptObject("outline", setter, outline);
        m_declared.followNow("outline");
        return given;
    }
};

// This wrapper holds a symbol that is described by CIM JSON. QML has no name for it.
class QmlMultiLayerSymbol : public QmlSymbol {
    Q_OBJECT

public:
    explicit QmlMultiLayerSymbol(const VorlRuntimeQt::MultiLayerSymbol& symbol = {},
                                 QObject* parent = nullptr)
        : QmlSymbol(parent), m_symbol(symbol) {}

    const VorlRuntimeQt::Symbol& rtSymbol() const override { return m_symbol; }
    VorlRuntimeQt::Symbol& rtSymbol() override { return m_symbol; }

private:
    VorlRuntimeQt::MultiLayerSymbol m_symbol;
};

#pragma once

// The wrappers of this folder are no QML types: a host program makes them, and hands them to QML.

#include "runtime_qml/base/qml_object.h"
#include "runtime_qt/symbols/military/symbol_dictionary.h"

// This wrapper shows by which keywords and filters a symbol dictionary can be searched.
class QmlSymbolDictionary : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(
        QmlEnums::SymbolDictionaryType symbolDictionaryType READ symbolDictionaryType CONSTANT)
    Q_PROPERTY(QString path READ path CONSTANT)
    Q_PROPERTY(QVariant keywords READ keywords CONSTANT)
    Q_PROPERTY(QVariantMap filters READ filters CONSTANT)

public:
    explicit QmlSymbolDictionary(QObject* parent = nullptr);

    // The dictionary stays its owner's. Once that has deleted it, all properties are empty.
    QmlSymbolDictionary(VorlRuntimeQt::SymbolDictionary* dictionary, QObject* parent)
        : QmlObject(parent), m_dictionary(dictionary) {}

    QObject* rtObject() const override { return m_dictionary; }

    QmlEnums::SymbolDictionaryType symbolDictionaryType() const;
    QString path() const { return m_dictionary ? m_dictionary->path() : QString(); }
    QStringList keywords() const { return m_dictionary ? m_dictionary->keywords() : QStringList(); }

    // The list of values under each filter's name.
    QVariantMap filters() const;

private:
    QPointer<VorlRuntimeQt::SymbolDictionary> m_dictionary;
};

// This wrapper shows what a dictionary knows of one symbol.
class QmlSymbolProperties : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QString name READ name CONSTANT)
    Q_PROPERTY(QVariant keywords READ keywords CONSTANT)
    Q_PROPERTY(QVariantMap value READ value CONSTANT)
    Q_PROPERTY(QString geometryType READ geometryType CONSTANT)
    Q_PROPERTY(QString geometryDescription READ geometryDescription CONSTANT)

public:
    explicit QmlSymbolProperties(QObject* parent = nullptr) : QmlObject(parent) {}
    explicit QmlSymbolProperties(const VorlRuntimeQt::SymbolProperties& symbol,
                                 QObject* parent = nullptr)
        : QmlObject(parent), m_symbol(symbol) {}

    QString name() const { return m_symbol.name(); }
    QStringList keywords() const { return m_symbol.keywords(); }

    // "Category", "SymbolID" and "GeometryType".
    QVariantMap value() const;
    QString geometryType() const { return m_symbol.geometryType(); }
    QString geometryDescription() const { return m_symbol.geometryDescription(); }

private:
    VorlRuntimeQt::SymbolProperties m_symbol;
};

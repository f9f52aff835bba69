#pragma once

#include "runtime_qt/core/object.h"
#include "runtime_qt/symbols/military/symbol_properties.h"

#include <QImage>
#include <QMap>

namespace VorlRuntimeQt {

enum class SymbolDictionaryType { Mil2525C = 0, App6B = 1 };

// Lets the core know the standards' rule engines, and where the runtime's dictionaries lie. Any
// thread may call it, any number of times.
void prepare_symbol_dictionaries();

// A symbol dictionary lets an application browse the military symbols of one standard. Any threads
// may read it.
//
// The process has one open file for each standard: the first that could be opened. A dictionary
// without one is not valid, and finds nothing.
class SymbolDictionary : public Object {
    Q_OBJECT

public:
    using Filters = QMap<QString, QStringList>;

    // From "resources/symbols/mil2525c" or "resources/symbols/app6b" of the runtime's installation.
    explicit SymbolDictionary(QObject* parent = nullptr)
        : SymbolDictionary(SymbolDictionaryType::Mil2525C, parent) {}
    explicit SymbolDictionary(const SymbolDictionaryType& type, QObject* parent = nullptr);

    // From "mil2525c.dat" or "app6b.dat" in the folder; as above if there is no such folder.
    SymbolDictionary(const SymbolDictionaryType& type, const QString& path,
                     QObject* parent = nullptr);

    SymbolDictionaryType symbolDictionaryType() const { return type_; }
    SymbolDictionaryType type() const { return type_; }
    QString path() const { return path_; }
    bool isValid() const { return adapter_ != nullptr; }

    // Sorted.
    QStringList keywords() const { return keywords_; }

    // The values of "CATEGORY" and of "CLASS".
    Filters filters() const { return filters_; }

    // Whether there is such a symbol or not.
    SymbolProperties findSymbol(const QString& name) const { return {name, adapter_}; }

    // The symbols that have each keyword somewhere in their tags, and one value of each filter.
    // Filters and values that the dictionary does not know are ignored.
    QList<SymbolProperties> findSymbols(const QStringList& keywords = {},
                                        const Filters& filters = {}) const;
    QList<SymbolProperties> findSymbols(const Filters& filters) const {
        return findSymbols({}, filters);
    }

    // Null for an unknown name, and unless both sides are 10 to 10,000 pixels.
    QImage symbolImage(const QString& name, const int& width, const int& height) const;

private:
    const SymbolDictionaryType type_;
    const QString path_;
    const SymbolProperties::Dictionary adapter_;
    QStringList keywords_;
    Filters filters_;
};

} // namespace VorlRuntimeQt

#include "runtime_qml/military/qml_symbol_dictionary.h"

namespace {

QVariantMap variantMapOfEntries(const auto& entries) {
    QVariantMap map;
    for (auto entry = entries.begin(); entry != entries.end(); ++entry)
        map.insert(entry.key(), entry.value());
    return map;
}

} // namespace

QmlSymbolDictionary::QmlSymbolDictionary(QObject* parent)
    : QmlObject(parent), m_dictionary(new VorlRuntimeQt::SymbolDictionary(this)) {
    setupNewRtPtr(m_dictionary);
}

QmlEnums::SymbolDictionaryType QmlSymbolDictionary::symbolDictionaryType() const {
    return QmlEnums::SymbolDictionaryType(m_dictionary ? int(m_dictionary->type()) : 0);
}

QVariantMap QmlSymbolDictionary::filters() const {
    return m_dictionary ? variantMapOfEntries(m_dictionary->filters()) : QVariantMap();
}

QVariantMap QmlSymbolProperties::value() const {
    return variantMapOfEntries(m_symbol.values());
}

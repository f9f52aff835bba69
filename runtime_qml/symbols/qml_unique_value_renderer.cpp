/*
 * Edits the classes of a core renderer for scripts. Classes declared inside the renderer first get
 * an empty place in `m_declaredClasses`, which `replaceValue` fills later; after that, additions
 * go straight to the core. Reading the list first catches up with the declarations and then uses a
 * cached copy of the core's classes.
 */
#include "runtime_qml/symbols/qml_unique_value_renderer.h"

#include "runtime_qml/base/kept_parts.h"
#include "runtime_qml/symbols/qml_symbol_factory.h"

using namespace VorlRuntimeQt;

QmlSymbol* QmlUniqueValueInfo::symbol() const {
    return writablePart(this, "symbol", QmlSymbolFactory::create(m_value.symbol()));
}

void QmlUniqueValueInfo::onCopyRead(QmlObject* copy) {
    keptPart(this, copy);
}

void QmlUniqueValueInfo::setSymbol(QmlSymbol* symbol) {
    const bool given = acceptObject("symbol", &QmlUniqueValueInfo::setSymbol, symbol);
    // A copy, taken before the change, so that there is something to compare the new symbol with.
    const auto former = m_value.symbol();
    m_value.setSymbol(given ? symbol->rtSymbol() : Symbol());
    tellIfOther(former, m_value.symbol(), &QmlUniqueValueInfo::symbolChanged);
}

void QmlUniqueValueInfo::setJsonDelimiter(const QString& delimiter) {
    // `exchange` stores the new delimiter and returns the former one: going from "," to ";" emits
    // the signal, and setting ";" again doesn't.
    if (std::exchange(m_jsonDelimiter, delimiter) != delimiter)
        emit jsonDelimiterChanged();
}

QmlUniqueValueRenderer::QmlUniqueValueRenderer(QObject* parent)
    : QmlUniqueValueRenderer(new UniqueValueRenderer, parent) {
    // The delegated constructor leaves the renderer to its owner. This one has made it itself, so
    // the wrapper becomes its parent and deletes it.
    rtRenderer()->setParent(this);
}

QmlUniqueValueRenderer::QmlUniqueValueRenderer(UniqueValueRenderer* renderer, QObject* parent)
    : QmlRenderer(renderer, parent) {
    // `classes` relies on this signal after each change: without it, the list would go on showing
    // the former classes.
    connect(this, &QmlObject::objectChanged, this, [this] { m_classes.reset(); });
}

QmlSymbol* QmlUniqueValueRenderer::defaultSymbol() const {
    return writablePart(this, "defaultSymbol", QmlSymbolFactory::create(rt().defaultSymbol()));
}

void QmlUniqueValueRenderer::setDefaultSymbol(QmlSymbol* symbol) {
    if (!acceptObject("defaultSymbol", &QmlUniqueValueRenderer::setDefaultSymbol, symbol))
        return;
    if (isSameSymbol(symbol->rtSymbol(), rt().defaultSymbol()))
        return;
    rt().setDefaultSymbol(symbol->rtSymbol());
    emit defaultSymbolChanged();
}

QQmlListProperty<QmlUniqueValueInfo> QmlUniqueValueRenderer::uniqueValues() {
    using Self = QmlUniqueValueRenderer;
    return objectList<&Self::classCount, &Self::classAt, &Self::addValue, &Self::removeAll>(this);
}

void QmlUniqueValueRenderer::addValue(QmlUniqueValueInfo* uniqueValue) {
    if (!acceptClass(uniqueValue))
        return;
    // The position is the size before the place is appended, so the third declared class gets 2.
    // The empty place says that nothing of it is in the core yet.
    if (isInitializing()) {
        m_declared.noteElement("uniqueValues", m_declaredClasses.size(), this,
                               &QmlUniqueValueRenderer::replaceValue, uniqueValue,
                               DeclaredValues::Pace::OncePerTurn);
        m_declaredClasses.append(std::nullopt);
    } else if (succeeds([&] { rt().addValue(uniqueValue->rtValue()); })) {
        emit uniqueValuesChanged();
    }
}

void QmlUniqueValueRenderer::replaceValue(int position, QmlUniqueValueInfo* uniqueValue) {
    std::optional<UniqueValueInfo>& taken = m_declaredClasses[position];
    // The core finds a class by its values, and the declaration may have changed them since. If 1
    // has become 2, only the kept copy can still remove the class for 1.
    if (taken)
        rt().removeValue(*taken);
    taken = uniqueValue->rtValue();
    succeeds([&] { rt().addValue(*taken); });
    emit uniqueValuesChanged();
}

void QmlUniqueValueRenderer::removeValue(QmlUniqueValueInfo* uniqueValue) {
    if (!acceptClass(uniqueValue))
        return;
    // Declared classes that still wait must reach the core before they can be removed there. Then
    // the declaration is forgotten, or it would add the class again.
    m_declared.catchUp();
    m_declared.forgetElement(uniqueValue);
    rt().removeValue(uniqueValue->rtValue());
    emit uniqueValuesChanged();
}

void QmlUniqueValueRenderer::removeAll() {
    // This comes before the check for an empty list, because the core may be empty while
    // declarations still wait to fill it.
    m_declared.forget("uniqueValues");
    if (rt().uniqueValues().isEmpty())
        return;
    rt().removeAll();
    emit uniqueValuesChanged();
}

// The reference holds only until the next change, which empties the cache. Catching up has to come
// first, as it may itself change the classes.
const QList<UniqueValueInfo>& QmlUniqueValueRenderer::classes() const {
    m_declared.catchUp();
    if (!m_classes)
        m_classes = rt().uniqueValues();
    return *m_classes;
}

/*
 * Carries classes and symbols between QML and a runtime renderer, which keeps them as values. A
 * class declared inside the renderer is at first only noted by its position, and enters the
 * runtime through `replaceBreak`; one added later goes there at once. Reading and removing classes
 * therefore let `m_declared` catch up first. The list read from the runtime is cached until
 * `objectChanged`.
 */
#include "runtime_qml/symbols/qml_class_breaks_renderer.h"

#include "runtime_qml/base/kept_parts.h"
#include "runtime_qml/symbols/qml_symbol_factory.h"

using namespace VorlRuntimeQt;

void QmlClassBreakInfo::setJson(const QVariantMap& json) {
    const auto read = [&] {
        // The present `minimum()` goes in as the second argument, which is how it outlasts JSON
        // without one.
        m_value.fromJson(JsonUtility::toString(QmlSymbol::readableJson(json)), minimum());
    };
    if (succeeds(read, QmlEnums::CategoryProperty))
        emitPropertiesChanged();
}

QmlSymbol* QmlClassBreakInfo::symbol() const {
    return writablePart(this, "symbol", QmlSymbolFactory::create(m_value.symbol()));
}

void QmlClassBreakInfo::onCopyRead(QmlObject* copy) {
    keptPart(this, copy);
}

void QmlClassBreakInfo::setSymbol(QmlSymbol* symbol) {
    const bool given = acceptObject("symbol", &QmlClassBreakInfo::setSymbol, symbol);
    const auto former = m_value.symbol();
    m_value.setSymbol(given ? symbol->rtSymbol() : Symbol());
    tellIfOther(former, m_value.symbol(), &QmlClassBreakInfo::symbolChanged);
}

QmlClassBreaksRenderer::QmlClassBreaksRenderer(QObject* parent)
    : QmlClassBreaksRenderer(new ClassBreaksRenderer, parent) {
    // The constructor called above treats the renderer as its owner's. Only with this parent is it
    // deleted along with the wrapper.
    rtRenderer()->setParent(this);
}

QmlClassBreaksRenderer::QmlClassBreaksRenderer(ClassBreaksRenderer* renderer, QObject* parent)
    : QmlRenderer(renderer, parent) {
    connect(this, &QmlObject::objectChanged, this, [this] { m_classes.reset(); });
}

void QmlClassBreaksRenderer::setNormalizationField(const QString& name) {
    change(rt(), &ClassBreaksRenderer::normalizationField, &ClassBreaksRenderer::setNormalizeField,
           name, &QmlClassBreaksRenderer::normalizationFieldChanged);
}

void QmlClassBreaksRenderer::setNormalizationTotal(double total) {
    change(rt(), &ClassBreaksRenderer::normalizationTotal, &ClassBreaksRenderer::setNormalizeTotal,
           total, &QmlClassBreaksRenderer::normalizationTotalChanged);
}

void QmlClassBreaksRenderer::setNormalizationType(QmlEnums::NormalizationType type) {
    change(rt(), &ClassBreaksRenderer::normalizationType, &ClassBreaksRenderer::setNormalizeType,
           type, &QmlClassBreaksRenderer::normalizationTypeChanged);
}

QmlSymbol* QmlClassBreaksRenderer::defaultSymbol() const {
    return writablePart(this, "defaultSymbol", QmlSymbolFactory::create(rt().defaultSymbol()));
}

void QmlClassBreaksRenderer::setDefaultSymbol(QmlSymbol* symbol) {
    if (!acceptObject("defaultSymbol", &QmlClassBreaksRenderer::setDefaultSymbol, symbol))
        return;
    if (isSameSymbol(symbol->rtSymbol(), rt().defaultSymbol()))
        return;
    rt().setDefaultSymbol(symbol->rtSymbol());
    emit defaultSymbolChanged();
}

QQmlListProperty<QmlClassBreakInfo> QmlClassBreaksRenderer::classBreaks() {
    using Self = QmlClassBreaksRenderer;
    return objectList<&Self::classCount, &Self::classAt, &Self::addBreak, &Self::removeAll>(this);
}

void QmlClassBreaksRenderer::addBreak(QmlClassBreakInfo* classBreak) {
    if (!acceptClass(classBreak))
        return;
    if (isInitializing()) {
        // The position is the size before the append, so the first class gets 0. The empty entry
        // appended below is its slot, which must exist before `replaceBreak` reads it.
        m_declared.noteElement("classBreaks", m_declaredClasses.size(), this,
                               &QmlClassBreaksRenderer::replaceBreak, classBreak,
                               DeclaredValues::Pace::OncePerTurn);
        m_declaredClasses.append(std::nullopt);
    } else if (succeeds([&] { rt().addBreak(classBreak->rtValue()); })) {
        emit classBreaksChanged();
    }
}

void QmlClassBreaksRenderer::replaceBreak(int position, QmlClassBreakInfo* classBreak) {
    std::optional<ClassBreakInfo>& taken = m_declaredClasses[position];
    // Removes the copy that was taken over, not the present value: if `maximum` went from 10 to
    // 20, the runtime still knows the class by 10.
    if (taken)
        rt().removeBreak(*taken);
    taken = classBreak->rtValue();
    succeeds([&] { rt().addBreak(*taken); });
    emit classBreaksChanged();
}

void QmlClassBreaksRenderer::removeBreak(QmlClassBreakInfo* classBreak) {
    if (!acceptClass(classBreak))
        return;
    // A declared class may not have reached the runtime yet, and could not be removed there.
    // Forgetting it afterwards keeps later changes of the object from adding it again.
    m_declared.catchUp();
    m_declared.forgetElement(classBreak);
    rt().removeBreak(classBreak->rtValue());
    emit classBreaksChanged();
}

void QmlClassBreaksRenderer::removeAll() {
    // Comes before the early return, since declarations can still be waiting while the runtime's
    // list is empty, and would come in later.
    m_declared.forget("classBreaks");
    if (rt().classBreaks().isEmpty())
        return;
    rt().removeAll();
    emit classBreaksChanged();
}

const QList<ClassBreakInfo>& QmlClassBreaksRenderer::classes() const {
    // Must come before the look at the cache: what is taken over here may make the cached list out
    // of date.
    m_declared.catchUp();
    if (!m_classes)
        m_classes = rt().classBreaks();
    return *m_classes;
}

/*
 * Lets scripts walk the rows of a query's answer or of a table, and picks the wrapper class for
 * each runtime iterator. The wrappers hold no position of their own: `next`, `first` and `each`
 * all move the cursor of the shared runtime iterator. `each` hands `visit` a small function that
 * fetches and converts one element, and `visit` does the stepping.
 */
#include "runtime_qml/gdb/qml_feature_iterator.h"

#include "runtime_qml/base/value_conversions.h"
#include "runtime_qml/gdb/qml_feature_table.h"
#include "runtime_qt/gdb/tables/geodatabase_feature_table_iterator.h"
#include "utility_qt/script_call.h"

using namespace VorlRuntimeQt;

QmlFeature* wrapOwnedFeature(Feature* feature) {
    QmlFeature* const wrapper = QmlFeatureFactory::create(feature);
    // From here the feature is deleted with its wrapper, so the caller must not delete it too.
    if (wrapper)
        feature->setParent(wrapper);
    return wrapper;
}

void QmlFeatureIterator::visit(const QJSValue& function,
                               const std::function<QJSValue(QJSEngine&)>& nextElement) {
    QJSEngine* const engine = qjsEngine(this);
    if (!function.isCallable() || !engine)
        return;
    // The steps are counted, as the function may move the cursor.
    m_iterator->toFront();
    // With three elements and a function that calls `reset` each time, this still ends after three
    // steps.
    for (qint64 left = m_iterator->size(); left > 0 && m_iterator->hasNext(); --left) {
        const QJSValue element = nextElement(*engine);
        if (!element.isNull() && !ScriptCall::succeeds(function, {element}))
            return;
    }
}

QmlFeature* QmlFeatureQueryIterator::next() {
    Feature* const feature = static_cast<FeatureQueryIterator&>(*m_iterator).next();
    // Iterators over a table make a new feature for each row, which the wrapper has to own.
    if (qobject_cast<FeatureTableIterator*>(m_iterator.get()))
        return wrapOwnedFeature(feature);
    QmlFeature* const wrapper = QmlFeatureFactory::create(feature);
    // The iterator of a QmlFeatureResult shares ownership of the whole result, so this copy keeps
    // that alive until the wrapper is destroyed.
    if (wrapper) // the connection holds the result, which owns the feature
        connect(wrapper, &QObject::destroyed, [owner = m_iterator] {});
    return wrapper;
}

QmlFeature* QmlFeatureQueryIterator::first() {
    reset();
    return next();
}

void QmlFeatureQueryIterator::each(const QJSValue& function) {
    visit(function, [this](QJSEngine& engine) {
        QmlFeature* const feature = next();
        return feature ? engine.newQObject(feature) : QJSValue(QJSValue::NullValue);
    });
}

QVariantMap QmlAggregateFeatureIterator::next() {
    return static_cast<AggregateFeatureIterator&>(*m_iterator).next();
}

QVariantMap QmlAggregateFeatureIterator::first() {
    reset();
    return next();
}

void QmlAggregateFeatureIterator::each(const QJSValue& function) {
    visit(function, [this](QJSEngine& engine) { return engine.toScriptValue(next()); });
}

QmlFeatureTable* QmlFeatureTableIterator::featureTable() const {
    return QmlFeatureTableFactory::create(
        static_cast<FeatureTableIterator&>(*m_iterator).featureTable());
}

QStringList QmlFeatureTableIterator::featureIds() const {
    return m_featureIds.of(static_cast<FeatureTableIterator&>(*m_iterator).featureIds());
}

QmlGeodatabaseFeatureTableIterator::QmlGeodatabaseFeatureTableIterator(QObject* parent)
    : QmlFeatureTableIterator(std::make_shared<GeodatabaseFeatureTableIterator>(), parent) {}

QmlFeatureIterator* QmlFeatureIteratorFactory::create(const QmlFeatureIterator::Shared& iterator,
                                                      QObject* parent) {
    if (!iterator)
        return nullptr;
    // The most derived class is asked for first, since a table iterator also casts to
    // FeatureQueryIterator.
    if (qobject_cast<GeodatabaseFeatureTableIterator*>(iterator.get()))
        return QmlObject::newScriptObject<QmlGeodatabaseFeatureTableIterator>(iterator, parent);
    if (qobject_cast<AggregateFeatureIterator*>(iterator.get()))
        return QmlObject::newScriptObject<QmlAggregateFeatureIterator>(iterator, parent);
    if (qobject_cast<FeatureQueryIterator*>(iterator.get()))
        return QmlObject::newScriptObject<QmlFeatureQueryIterator>(iterator, parent);
    return QmlObject::newScriptObject<QmlFeatureIterator>(iterator, parent);
}

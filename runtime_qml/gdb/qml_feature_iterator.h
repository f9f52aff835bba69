#pragma once

#include "runtime_qml/base/value_conversions.h"
#include "runtime_qml/symbols/qml_feature.h"
#include "runtime_qt/gdb/tables/feature_iterator.h"

#include <QJSValue>

class QmlFeatureTable;

// The QML type FeatureIterator is the base of the ways through a query's answer. Wrappers of one
// runtime iterator share its cursor, and keep alive what it belongs to.
class QmlFeatureIterator : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QmlEnums::FeatureIteratorType iteratorType READ iteratorType CONSTANT)

public:
    using Shared = std::shared_ptr<VorlRuntimeQt::FeatureIterator>;

    // `iterator` is not null, and of the class that the wrapper is for.
    explicit QmlFeatureIterator(Shared iterator, QObject* parent = nullptr)
        : QmlObject(parent), m_iterator(std::move(iterator)) {}

    VorlRuntimeQt::FeatureIterator* rtFeatureIterator() const { return m_iterator.get(); }
    QObject* rtObject() const override { return m_iterator.get(); }

    QmlEnums::FeatureIteratorType iteratorType() const {
        return enumCast<QmlEnums::FeatureIteratorType>(m_iterator->iteratorType());
    }

protected:
    // Rewinds, and calls `function` with each element, whatever that returns or throws.
    void visit(QJSValue function, const std::function<QJSValue(QJSEngine&)>& nextElement);

    const Shared m_iterator;
};

// The QML type FeatureQueryIterator walks features.
class QmlFeatureQueryIterator : public QmlFeatureIterator {
    Q_OBJECT
    Q_PROPERTY(QString size READ size CONSTANT)

public:
    using QmlFeatureIterator::QmlFeatureIterator;
    explicit QmlFeatureQueryIterator(QObject* parent = nullptr)
        : QmlFeatureIterator(std::make_shared<VorlRuntimeQt::FeatureQueryIterator>(), parent) {}

    QString size() const { return QString::number(m_iterator->size()); }
    Q_INVOKABLE bool hasNext() const { return m_iterator->hasNext(); }
    Q_INVOKABLE void reset() { m_iterator->toFront(); }

    // Null past the end, and for a row that has been deleted meanwhile.
    Q_INVOKABLE QmlFeature* next();
    Q_INVOKABLE QmlFeature* first();
    Q_INVOKABLE void each(const QJSValue& function);
};

// The QML type AggregateFeatureIterator walks records of statistics.
class QmlAggregateFeatureIterator : public QmlFeatureIterator {
    Q_OBJECT
    Q_PROPERTY(QString size READ size CONSTANT)

public:
    using QmlFeatureIterator::QmlFeatureIterator;
    explicit QmlAggregateFeatureIterator(QObject* parent = nullptr)
        : QmlFeatureIterator(std::make_shared<VorlRuntimeQt::AggregateFeatureIterator>(), parent) {}

    QString size() const { return QString::number(m_iterator->size()); }
    Q_INVOKABLE bool hasNext() const { return m_iterator->hasNext(); }
    Q_INVOKABLE void reset() { m_iterator->toFront(); }

    // Empty past the end.
    Q_INVOKABLE QVariantMap next();
    Q_INVOKABLE QVariantMap first();
    Q_INVOKABLE void each(const QJSValue& function);
};

// The QML type FeatureTableIterator walks some features of a table.
class QmlFeatureTableIterator : public QmlFeatureQueryIterator {
    Q_OBJECT
    Q_PROPERTY(QmlFeatureTable* featureTable READ featureTable CONSTANT)
    Q_PROPERTY(QStringList featureIds READ featureIds CONSTANT)

public:
    explicit QmlFeatureTableIterator(Shared iterator, QObject* parent = nullptr)
        : QmlFeatureQueryIterator(std::move(iterator), parent) {}

    QmlFeatureTable* featureTable() const;
    QStringList featureIds() const;

private:
    mutable IdTexts m_featureIds;
};

// The QML type GeodatabaseFeatureTableIterator gives GeodatabaseFeatures, read as they are reached.
class QmlGeodatabaseFeatureTableIterator : public QmlFeatureTableIterator {
    Q_OBJECT

public:
    using QmlFeatureTableIterator::QmlFeatureTableIterator;
    explicit QmlGeodatabaseFeatureTableIterator(QObject* parent = nullptr);
};

// This factory makes the wrapper that suits a runtime iterator.
class QmlFeatureIteratorFactory {
public:
    // A new one, which is the script's; null for null.
    static QmlFeatureIterator* create(const QmlFeatureIterator::Shared& iterator,
                                      QObject* parent = nullptr);
};

// A new wrapper that owns the feature, and is the script's; null for null.
QmlFeature* wrapOwnedFeature(VorlRuntimeQt::Feature* feature);

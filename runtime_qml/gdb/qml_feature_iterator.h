#pragma once

#include "runtime_qml/base/value_conversions.h"
#include "runtime_qml/symbols/qml_feature.h"
#include "runtime_qt/gdb/tables/feature_iterator.h"

#include <QJSValue>

class QmlFeatureTable;

// The QML type FeatureIterator is the base of the ways through a query's answer. All that come from
// one result share their place in it.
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

    // Which of the derived types it is.
    QmlEnums::FeatureIteratorType iteratorType() const {
        return enumCast<QmlEnums::FeatureIteratorType>(m_iterator->iteratorType());
    }

protected:
    // Rewinds, and calls `function` with each element but null. An exception ends it, and goes on
    // to the script that has called.
    void visit(const QJSValue& function, const std::function<QJSValue(QJSEngine&)>& nextElement);

    const Shared m_iterator;
};

// The QML type FeatureQueryIterator walks features.
//
// `size` says how many there are, as a text, and `hasNext` whether `next` gives another one.
// `reset` goes back to the start; `first` does that and gives the first one. `each` calls a
// function with each of them, from the start, until that throws an exception. It passes over those
// that have been deleted meanwhile.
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

// The QML type AggregateFeatureIterator walks records of statistics, which are objects with the
// names and values of a row.
//
// `size` says how many there are, as a text, and `hasNext` whether `next` gives another one.
// `reset` goes back to the start; `first` does that and gives the first one. `each` calls a
// function with each of them, from the start, until that throws an exception.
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
    Q_PROPERTY(QVariant featureIds READ featureIds CONSTANT)

public:
    explicit QmlFeatureTableIterator(Shared iterator, QObject* parent = nullptr)
        : QmlFeatureQueryIterator(std::move(iterator), parent) {}

    // The table that the features belong to. Null once that is gone.
    QmlFeatureTable* featureTable() const;
    // The ids of the features, in the order in which they come.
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

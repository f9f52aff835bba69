#pragma once

#include "runtime_qml/base/qml_list.h"
#include "runtime_qml/gdb/qml_feature_iterator.h"
#include "runtime_qml/services/qml_field.h"
#include "runtime_qt/gdb/tables/feature_result.h"

// The QML type FeatureResult is the answer to a table's query.
class QmlFeatureResult : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QmlEnums::FeatureResultType featureResultType READ featureResultType CONSTANT)
    Q_PROPERTY(QString objectIdFieldName READ objectIdFieldName CONSTANT)
    Q_PROPERTY(QString displayFieldName READ displayFieldName CONSTANT)
    Q_PROPERTY(QQmlListProperty<QmlField> fields READ fields CONSTANT)
    Q_PROPERTY(QString featureCount READ featureCount CONSTANT)
    Q_PROPERTY(QmlFeatureIterator* iterator READ iterator CONSTANT)

public:
    using Shared = std::shared_ptr<VorlRuntimeQt::FeatureResult>;

    explicit QmlFeatureResult(QObject* parent = nullptr)
        : QmlFeatureResult(std::make_shared<VorlRuntimeQt::FeatureResult>(), parent) {}

    // `result` is not null, and has no parent.
    explicit QmlFeatureResult(Shared result, QObject* parent = nullptr)
        : QmlObject(parent), m_result(std::move(result)) {}

    QObject* rtObject() const override { return m_result.get(); }

    // Which type of iterator `iterator` is.
    QmlEnums::FeatureResultType featureResultType() const {
        return enumCast<QmlEnums::FeatureResultType>(m_result->featureResultType());
    }
    // The field that holds the features' ids; may be empty.
    QString objectIdFieldName() const { return m_result->objectIdFieldName(); }
    // The field whose values name the features for people; may be empty.
    QString displayFieldName() const { return m_result->displayFieldName(); }
    // The fields that the features have in this result.
    QQmlListProperty<QmlField> fields() {
        return valueList<QmlField, &QmlFeatureResult::rtFields>(this);
    }
    // How many features or records `iterator` gives, as a text.
    QString featureCount() const { return QString::number(m_result->featureCount()); }

    // The way through the features or records. A later read goes on where the last one has got to:
    // `reset` goes back to the start.
    QmlFeatureIterator* iterator() const {
        return QmlFeatureIteratorFactory::create({m_result, m_result->iterator()});
    }

private:
    QList<VorlRuntimeQt::Field> rtFields() const { return m_result->fields(); }

    const Shared m_result;
};

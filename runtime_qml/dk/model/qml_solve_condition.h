#pragma once

#include "runtime_qml/dk/model/qml_route_task_parameters.h"
#include "runtime_qt/dk/model/solve_condition.h"
#include "utility_qt/number_list.h"

// The QML type SolveCondition is one problem that a solve of a route has met. A LocalRouteTask
// tells its own in words: in the result's `messages`, and in the details of `solveError`.
class QmlSolveCondition : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QmlEnums::SolveCode solveCode READ solveCode CONSTANT)
    Q_PROPERTY(QVariant details READ details CONSTANT)

public:
    using Runtime = VorlRuntimeQt::SolveCondition;

    explicit QmlSolveCondition(QObject* parent = nullptr) : QmlSolveCondition(nullptr, parent) {}
    // The condition stays its owner's.
    QmlSolveCondition(Runtime* condition, QObject* parent)
        : QmlObject(parent), m_condition(condition, this) {}

    QObject* rtObject() const override { return m_condition.get(); }

    // What kind of problem it is.
    QmlEnums::SolveCode solveCode() const { return m_condition->solveCode(); }
    // The positions of what it concerns in the parameters' list of that kind.
    NumberList<int> details() const { return m_condition->details(); }

    Q_INVOKABLE QStringList
    // The condition's texts in English, with the names that the parameters give to what it
    // concerns. None for null.
    messagesForCondition(QmlRouteTaskParameters* routeTaskParameters) const {
        return m_condition->messagesForCondition(
            routeTaskParameters ? routeTaskParameters->rtRouteTaskParameters() : nullptr);
    }

private:
    LentObject<Runtime> m_condition;
};

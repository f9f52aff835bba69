#pragma once

#include "runtime_qt/core/object.h"
#include "runtime_qt/core/qml_enums.h"

#include <QStringList>

#include <array>

namespace VorlRuntimeQt {

class RouteTaskParameters;

// Numbered like the solver's, which lacks the last.
using SolveCode = QmlEnums::SolveCode;
using enum QmlEnums::SolveCode;

// Condition texts put the conditions of a solve into English. They keep the names from its
// parameters, so any thread may use them, whatever becomes of those.
class Condition_texts {
public:
    // What the details of a condition are indexes of.
    enum class Subject {
        none,
        stop,
        point_barrier,
        line_barrier,
        polygon_barrier,
        restriction,
        accumulate,
        value_attribute,
        value_parameter,
        value,
        impedance, // this and the following are single names, which need no index
        time_attribute,
        length_unit,
    };

    explicit Condition_texts(const RouteTaskParameters& parameters);

    static Subject subject_of(SolveCode code);

    // One for the whole condition, or one for each detail. An index outside its list gives none.
    QStringList messages(SolveCode code, const QList<int>& details) const;

    QString name_of_stop(int index) const { return name_of_(Subject::stop, index); }

private:
    // Null where there is none.
    QString name_of_(Subject subject, int index) const;

    std::array<QStringList, std::size_t(Subject::length_unit) + 1> names_;
};

// A solve condition is one problem that a solve of a route has met.
class SolveCondition : public Object {
    Q_OBJECT

public:
    explicit SolveCondition(QObject* parent = nullptr) : Object(parent) {}
    explicit SolveCondition(SolveCode code, QObject* parent = nullptr)
        : Object(parent), code_(code) {}

    SolveCode solveCode() const { return code_; }

    // The positions of what it concerns in the parameters' list of that kind.
    QList<int> details() const { return details_; }
    void setDetails(const QList<int>& details) { details_ = details; }

    // None for null.
    QStringList messagesForCondition(const RouteTaskParameters* parameters) const {
        return parameters ? Condition_texts(*parameters).messages(code_, details_) : QStringList();
    }

private:
    SolveCode code_ = SolveCodeUnknownError;
    QList<int> details_;
};

} // namespace VorlRuntimeQt

/*
 * Puts the numeric conditions of a solve into English sentences. A table indexed by the code gives
 * each sentence and the kind of thing it speaks of, its subject. The constructor copies the names
 * for the subjects out of the parameters, one list for each kind, and messages() then fills the
 * sentence with the names at the positions in a condition's details. Barriers have no names here
 * and are told apart by their index.
 */
#include "runtime_qt/dk/model/solve_condition.h"

#include "runtime_qt/dk/model/route_task_parameters.h"

namespace VorlRuntimeQt {
namespace {

using Subject = Condition_texts::Subject;

// The %1 in a text is where the name or index goes. Texts with the subject `none` have no %1, and
// messages() returns them as they are.
struct Condition_wording {
    Subject subject;
    const char* text;
};

// In the order of the codes. Apps may compare these texts, so their misspellings stay.
constexpr Condition_wording condition_wordings[] = {
    {Subject::none, "Insufficient number of stops"},
    {Subject::stop, "%1 was not located"},
    {Subject::stop, "%1 is located on a non traversable element"},
    {Subject::stop, "%1 is located on a soft restricted element"},
    {Subject::point_barrier, "Point barrer at index %1 was not located"},
    {Subject::point_barrier, "Point barrier at index %1 has an invalid added cost attribute name"},
    {Subject::line_barrier, "Line barrier at index %1 has an invalid scaled cost attribute name"},
    {Subject::line_barrier, "Line barrier at index %1 does not cover any network elements"},
    {Subject::polygon_barrier,
     "Polygon barrier at index %1 has an invalid scaled cost attribute name"},
    {Subject::polygon_barrier, "Polygon barrier at index %1 does not cover any network elements"},
    {Subject::impedance, "%1 is an invalid impedance attribute"},
    {Subject::restriction, "%1 is an invalid restriction attribute"},
    {Subject::accumulate, "%1 is an invalid accumulate attribute"},
    {Subject::time_attribute, "%1 is an invalid directions time attribute"},
    {Subject::length_unit, "%1 is an invalid directions distance attribute"},
    {Subject::value_attribute, "%1 is an invalid attribute parameter value attribute name"},
    {Subject::value_parameter, "%1 is an invalid attribute parameter value parameter value"},
    {Subject::value, "%1 is an invalid attribute paramater value type"},
    {Subject::value, "%1 is an invalid attribute parameter restrictions usage value"},
    {Subject::value, "%1 is a neutral attribute parameter restrictions usage value"},
    {Subject::restriction, "Elements with soft restriction: %1 were traversed"},
    {Subject::none, "Network has no hierarchy attribute"},
    {Subject::none, "No path was found between the stops"},
    {Subject::none, "Undefined input spatial reference"},
    {Subject::none, "Undefined output spatial reference"},
    {Subject::none, "Invalid directions style"},
    {Subject::none, "Invalid directions language"},
    {Subject::none, "Directions and time attribute mismatch"},
    {Subject::none, "Invalid directions road class attribute"},
    {Subject::none, "The earliest supported start time is the unix epoch (January 1st, 1970)."},
    {Subject::none,
     "One or more stops has a start time before the unix epoch (January 1st, 1970)."},
    {Subject::none,
     "One or more stops has a local time window before the unix epoch (January 1st, 1970)."},
    {Subject::none,
     "One or more stops has a UTC time window before the unix epoch (January 1st, 1970)."},
    {Subject::none,
     "One or more stops has a time window end that occurs before its time window start."},
};
// The code is used as the index into the table, so there must be exactly one row for each code
// below SolveCodeUnknownError. A row too many or too few stops the build, but two swapped rows do
// not, and would give conditions the wrong text.
static_assert(std::size(condition_wordings) == SolveCodeUnknownError);

} // namespace

Condition_texts::Condition_texts(const RouteTaskParameters& parameters) {
    const auto names = [&](Subject subject) -> QStringList& {
        return names_[std::size_t(subject)];
    };
    // A null stop still adds an entry, because the details are positions in this list. Skipping it
    // would shift the names of the stops that follow.
    for (const Graphic* const stop : graphics_of(parameters.stops()))
        names(Subject::stop) << (stop ? stop->attributeValue("Name").toString() : QString());
    // The three lists grow together, so one index means the same parameter value in each of them.
    for (const AttributeParameterValue* const value : parameters.attributeParameterValues()) {
        names(Subject::value_attribute) << (value ? value->attributeName() : QString());
        names(Subject::value_parameter) << (value ? value->parameterName() : QString());
        names(Subject::value) << (value ? value->value() : QString());
    }
    names(Subject::restriction) = parameters.restrictionAttributeNames();
    names(Subject::accumulate) = parameters.accumulateAttributeNames();
    // From here on the lists hold a single name, which messages() reads at index 0.
    names(Subject::impedance) << parameters.impedanceAttributeName();
    names(Subject::time_attribute) << parameters.directionsTimeAttributeName();
    names(Subject::length_unit) << DKTaskParameters::DirectionsLengthUnitToString(
        parameters.directionsLengthUnit());
}

// The cast makes a negative code a large number, so one comparison keeps both ends within the
// table.
Subject Condition_texts::subject_of(SolveCode code) {
    return unsigned(code) < SolveCodeUnknownError ? condition_wordings[code].subject
                                                  : Subject::none;
}

QString Condition_texts::name_of_(Subject subject, int index) const {
    // An index outside the list, or a subject whose list was never filled, gives a null string
    // here rather than a failure.
    const QString name = names_[std::size_t(subject)].value(index);
    switch (subject) {
    case Subject::stop:
        // A stop therefore has some name even if it is unnamed or its index is out of range: index
        // 2 gives "Stop at index 2".
        return name.isEmpty() ? QString("Stop at index %1").arg(index) : name;
    case Subject::point_barrier:
    case Subject::line_barrier:
    case Subject::polygon_barrier:
        // The sentences for barriers already say "at index %1", so the bare number completes them.
        return QString::number(index);
    default:
        return name;
    }
}

// For example, code 1 with the details 0 and 2, where stop 0 is named "Depot" and stop 2 has no
// name, gives "Depot was not located" and "Stop at index 2 was not located".
QStringList Condition_texts::messages(SolveCode code, const QList<int>& details) const {
    if (code == SolveCodeUnknownError)
        return {};
    // Both checks come before the table is read, since these codes have no row in it.
    if (unsigned(code) > SolveCodeUnknownError)
        return {"Dromik Error"};

    const Subject subject = subject_of(code);
    const QString text = condition_wordings[code].text;
    if (subject == Subject::none)
        return {text};
    // This relies on the order of Subject, where the single names come last. The details are
    // ignored, and the sentence is returned even if the name is empty.
    if (subject >= Subject::impedance)
        return {text.arg(name_of_(subject, 0))};
    QStringList texts;
    for (const int index : details) {
        // Only a null name drops its detail; one that is merely empty still gives a sentence.
        // Stops and barriers never have a null name, so they are not dropped.
        if (const QString name = name_of_(subject, index); !name.isNull())
            texts.append(text.arg(name));
    }
    return texts;
}

} // namespace VorlRuntimeQt

/*
 * Solves routes on a network opened from a local geodatabase. The constructor opens it and
 * describes it, or keeps the reason why it could not. Both `solve` and `solveAndWait` first call
 * `prepare_` on the caller's thread, which checks the parameters, settles style and language and
 * returns a work object; the first runs that on the pool, the second at once. Errors found while
 * preparing are thrown by the work when it runs, so they reach the caller in the same way as
 * errors of the solve itself.
 */
#include "runtime_qt/dk/local/local_route_task.h"

#include "core/dromik/text/built_in_documents.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/database/database_cache.h"
#include "core/geodatabase/network/transportation_network.h"
#include "runtime_qt/core/core_texts.h"
#include "runtime_qt/core/exception.h"
#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/core/kartix_runtime.h"
#include "runtime_qt/dk/local/local_solve.h"
#include "utility_qt/file_utility.h"

namespace VorlRuntimeQt {

namespace Dromik = Vorl_runtimecore::Dromik;

namespace {

// The first entry is also the fallback for an unknown style, so the order matters.
const QStringList directions_styles{LocalRouteTaskParameters::default_style, "DK Doruza",
                                    "DK Navigation"};

// "de-AT" gives "de"; "pt" and "pt_AO" give "pt-BR", the first with that language.
QString generate_fallback_language(QString wanted, const QStringList& languages) {
    wanted.replace('_', '-');
    for (const QString& language : languages) {
        if (wanted.startsWith(language, Qt::CaseInsensitive))
            return language;
    }
    // Only the part before the first hyphen counts now. The hyphen added to it keeps a short code
    // from matching a longer one that starts with the same letters.
    for (const QString& language : languages) {
        if (language.startsWith(wanted.section('-', 0, 0) + '-', Qt::CaseInsensitive))
            return language;
    }
    // An empty `wanted` ends here too, since it looks for a language that starts with a bare
    // hyphen.
    return LocalRouteTaskParameters::default_language;
}

QList<AttributeParameter>
public_parameters(const std::vector<Dromik::Route_task_attribute_parameter>& parameters) {
    QList<AttributeParameter> converted;
    for (const auto& [name, value] : parameters)
        converted.append({QString::fromStdString(name), QString::number(value.as_double())});
    return converted;
}

} // namespace

// A solver words all its directions in one style and language, so that solves in others, which get
// a solver of their own on the same network, cannot disturb it.
struct LocalRouteTask::Solver {
    Solver(std::shared_ptr<Dromik::Transportation_network> on, QString in_style,
           QString in_language)
        : network(on), style(in_style), language(in_language), task(on) {}

    // The first solve that needs the texts composes them, on its own thread.
    void load_texts() {
        // Solves that share this solver wait here until the texts are there. The flag is read and
        // written under the lock.
        const std::lock_guard lock(mutex);
        if (has_texts)
            return;
        task.set_directions_json_content(
            Dromik::directions_document(style.toStdString(), language.toStdString()).value());
        // Set last, so that after an exception above the next solve tries again.
        has_texts = true;
    }

    const std::shared_ptr<Dromik::Transportation_network> network;
    const QString style;
    const QString language;
    Dromik::Route_task task;
    std::mutex mutex;
    bool has_texts = false;
};

LocalRouteTask::LocalRouteTask(QObject* parent) : RouteTask(parent) {
    description_.languages_ = from_core_texts(Dromik::directions_languages());
    description_.styles_ = directions_styles;
}

LocalRouteTask::LocalRouteTask(const QString& database, const QString& network,
                               bool concurrentSolves, QObject* parent)
    : LocalRouteTask(parent) {
    using namespace Vorl_runtimecore::Geodatabase;
    database_ = database;
    network_ = network;
    concurrent_ = concurrentSolves;
    // Taken before the file is opened, so that a file swapped in between shows up in `isCurrent`
    // as another one.
    file_ = Database_cache::identity_of(database.toStdString());
    KartixRuntime::initialize();
    try {
        if (const QString refusal = FileUtility::refusalToRead(database); !refusal.isEmpty())
            throw Exception(refusal);
        // The empty style and language match no real choice, so the first solve with directions
        // replaces this solver. Solves without directions can use it as it is.
        solver_ = std::make_shared<Solver>(
            Details::Transportation_network_schema::open(
                Database::open_database(database.toStdString()), network.toStdString()),
            QString(), QString());
        describe_network_();
    } catch (...) {
        // The description may fail after the network was opened. A task is valid only if both
        // succeeded, and other methods rely on that before they use `solver_`.
        solver_.reset();
        why_not_open_ = reason_of_current_exception();
    }
}

bool LocalRouteTask::isCurrent() const {
    const auto present =
        Vorl_runtimecore::Geodatabase::Database_cache::identity_of(database_.toStdString());
    // A path without a file still counts as current. A file that appears where there was none when
    // the task was made does not, because `file_` is then empty.
    return (!present || present == file_) &&
           !(solver_ && solver_->network->get_file_sections().have_changed());
}

void LocalRouteTask::describe_network_() {
    const Dromik::Route_settings defaults = solver_->task.get_default_settings();
    const Dromik::Route_task_network_description core = solver_->task.get_network_description();
    description_.name_ = QString::fromStdString(core.name);
    for (const auto& [name, parameters, units] : core.cost_attributes) {
        // As unsigned, a negative value becomes very large, so one comparison refuses values on
        // both sides of the known range.
        const bool is_known = unsigned(units) <= AttributeUnitsHours;
        description_.costs_.append({QString::fromStdString(name),
                                    is_known ? AttributeUnits(units) : AttributeUnitsUnknown,
                                    public_parameters(parameters)});
    }
    for (const auto& [name, usage, parameters] : core.restriction_attributes) {
        description_.restrictions_.append({QString::fromStdString(name),
                                           QString::fromStdString(usage),
                                           public_parameters(parameters)});
    }
    description_.default_impedance_ = QString::fromStdString(defaults.impedance_attribute);
    description_.default_accumulates_ = from_core_texts(defaults.accumulate_attributes);
    description_.default_time_attribute_ =
        QString::fromStdString(defaults.directions_time_attribute);
}

LocalRouteTaskParameters* LocalRouteTask::defaultParameters() const {
    if (!isValid())
        return nullptr;
    // The task becomes the parent of the new object, which takes a cast in a const method.
    auto* const parameters = new LocalRouteTaskParameters(const_cast<LocalRouteTask*>(this));
    attach(*parameters);
    return parameters;
}

void LocalRouteTask::attach(LocalRouteTaskParameters& parameters) const {
    if (isValid())
        parameters.set_route_settings(solver_->task.get_default_settings());
}

LocalRouteTask::Work LocalRouteTask::prepare_(RouteTaskParameters* parameters) {
    // The message is fixed now, but thrown only when the work runs.
    const auto failing = [](const QString& message, const QString& details) -> Work {
        return [error = ServiceError(-1, message, details)](
                   const std::stop_token&) -> std::unique_ptr<RoutingResult> {
            throw Job_failure(error);
        };
    };
    if (!isValid())
        return failing("Local route task is not initialized", why_not_open_);
    if (!parameters)
        return failing("No routing parameters provided for the solve task.", {});
    auto* const local = qobject_cast<LocalRouteTaskParameters*>(parameters);
    if (!local)
        return failing(failed_solve_message, "The parameters are not those of a local route task.");
    try {
        return prepare_valid_(*local);
    } catch (...) {
        return failing(failed_solve_message, reason_of_current_exception());
    }
}

LocalRouteTask::Work LocalRouteTask::prepare_valid_(LocalRouteTaskParameters& parameters) {
    const Dromik::Route_settings defaults = solver_->task.get_default_settings();
    // Done for each solve, so that parameters made without this task, or last used with another
    // network, take the defaults of this one. What the caller chose stays.
    parameters.set_route_settings(defaults);
    QStringList costs;
    for (const CostAttribute& cost : description_.costAttributes())
        costs += cost.name();
    // An app that follows a drive asks for the same again and again.
    if (const QStringList unheeded = unheeded_choices(parameters, costs); unheeded != unheeded_) {
        unheeded_ = unheeded;
        for (const QString& choice : unheeded)
            qWarning("%s", qUtf8Printable(choice));
    }
    const Solve_attributes attributes = description_.augment_attributes(
        parameters.impedanceAttributeName(), parameters.accumulateAttributeNames());
    // Incomplete attributes are not written back to the parameters, but the solve still gets them.
    if (attributes.are_complete())
        parameters.take_attributes(attributes);
    const auto solve = std::make_shared<Local_solve>(parameters, defaults, attributes);

    const bool needs_texts = parameters.isReturnDirections();
    if (needs_texts) {
        const auto known = std::ranges::find_if(directions_styles, [&](const QString& style) {
            return style.compare(parameters.directionsStyleName(), Qt::CaseInsensitive) == 0;
        });
        if (known == directions_styles.end())
            solve->add_warning(SolveCodeInvalidDirectionsStyle);
        // Takes the spelling of the list, so that a style that differs only in case does not count
        // as a new one below.
        const QString style = known == directions_styles.end() ? directions_styles[0] : *known;
        const QString language =
            generate_fallback_language(parameters.directionsLanguage(), description_.languages_);
        // Only the latest solver is kept for reuse. Two languages in turn get a new solver each
        // time, and its texts are composed anew, but the open network is shared.
        if (style != solver_->style || language != solver_->language)
            solver_ = std::make_shared<Solver>(solver_->network, style, language);
    }
    // The work holds its own share of the solver, so a running solve outlives both a change of
    // `solver_` and the end of the task.
    return [solve, needs_texts, solver = solver_](const std::stop_token& stop) {
        if (needs_texts)
            solver->load_texts();
        return solve->run(solver->task, stop);
    };
}

RoutingResult* LocalRouteTask::solveAndWait(RouteTaskParameters* parameters) {
    ServiceError error;
    try {
        // The empty stop token can never ask for a stop, so this solve runs to its end. The caller
        // owns the result.
        return prepare_(parameters)({}).release();
    } catch (...) {
        error = error_of_current_exception();
    }
    emit solveRouteError(error);
    return nullptr;
}

void LocalRouteTask::solve(RouteTaskParameters* parameters) {
    if (!concurrent_)
        jobs_.cancel_all();
    // Cancelling may come too late for a solve that has just finished, so its number is checked
    // again on delivery. After two calls the count is 2: the first solve holds 1 and is dropped,
    // the second is delivered.
    const auto is_wanted = [this, number = ++solve_count_] {
        return concurrent_ || number == solve_count_;
    };
    jobs_.start(
        on_pool([](const std::stop_token& stop, const Work& work) { return work(stop); },
                prepare_(parameters)),
        [this, is_wanted](RoutingResult* result) {
            // The result is a bare pointer: it passes to the receivers of the signal, or has to be
            // deleted here.
            if (is_wanted())
                emit solveTaskComplete(result);
            else
                delete result;
        },
        [this, is_wanted](const ServiceError& error) {
            if (is_wanted())
                emit solveRouteError(error);
        });
}

} // namespace VorlRuntimeQt

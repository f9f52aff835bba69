#pragma once

#include "runtime_qml/base/qml_service_error.h"
#include "runtime_qml/base/script_references.h"
#include "runtime_qt/network/credentials/user_credentials_impl.h"

#include <QLoggingCategory>
#include <QPointer>

#include <functional>
#include <memory>
#include <variant>
#include <vector>

// What a start does while the operation is in progress, and whether QML is told of starts.
struct OperationRules {
    // A second start is refused, with this error of the owner.
    static OperationRules refusing(const char* text) { return {text, true}; }
    // The runtime drops the former for it, whose outcome never comes.
    static OperationRules replacing() { return {nullptr, true, true}; }
    // A second start runs beside the first; each outcome is reported as it comes.
    static OperationRules overlapping() { return {nullptr, true}; }
    // The same, and the status stays at the last outcome meanwhile.
    static OperationRules silent() { return {nullptr, false}; }

    // The operation works on a file, which stays when the user signs out.
    OperationRules outlastingSignIn() const {
        OperationRules rules = *this;
        rules.outlastsSignIn = true;
        return rules;
    }

    const char* refusal;
    bool announcesStart;
    bool replaces = false;
    bool outlastsSignIn = false;
};

// The part of QmlOperation that does not depend on the result.
class QmlOperationBase {
public:
    Q_DISABLE_COPY_MOVE(QmlOperationBase)

    // As one of the QmlEnums with the values Ready, InProgress, Completed and Errored.
    template <class Status>
    Status status() const {
        return static_cast<Status>(m_status);
    }
    // The same, but InProgress also after a start that QML was not told of.
    template <class Status>
    Status currentStatus() const {
        return isInProgress() ? Status(1) : status<Status>();
    }
    bool isInProgress() const { return m_runs > 0; }

    // The last error, which a later success leaves; empty before the first. Never null.
    QmlServiceError* error() const { return QmlObject::newScriptObject<QmlServiceError>(m_error); }
    QString errorMessage() const { return m_error.message(); }

    // Unless that is refused, which gives false, announces a run and has `begin` start it in the
    // runtime. An exception is the run's error.
    bool start(const std::function<void()>& begin);

    // Ends a run. The first outcome of a run wins: without one in progress this does nothing.
    void fail(const VorlRuntimeQt::ServiceError& error);

    // Gives up the runs in progress, with one error for all.
    void giveUp(const VorlRuntimeQt::ServiceError& error);
    // Gives up the runs in progress, and returns from InProgress to Ready.
    void abandon();
    // The same from any status, and leaves it to the caller to tell.
    void reset();

protected:
    enum class Status { Ready, InProgress, Completed, Errored };

    QmlOperationBase(QmlObject* owner, std::function<void()> notify, OperationRules rules)
        : m_owner(owner), m_notify(std::move(notify)), m_rules(rules) {}
    ~QmlOperationBase() = default;

    void end(Status status);

    using Asker = std::function<VorlRuntimeQt::Shared_credentials()>;
    // Calls `leave` when the user signs out with whose rights the runtime's task was asked.
    void endWithSignIn(const Asker& asker, const std::function<void()>& leave);
    // Forgets the last outcome. Those of the runs in progress, when they come, are errors.
    void leave();
    // Whether an outcome is that of such a run.
    bool isOfFormerUser();

    QmlObject* owner() const { return m_owner; }

    std::unique_ptr<QObject> m_receiver; // of the runtime's signals

private:
    void noteAsker(const VorlRuntimeQt::Shared_credentials& credentials);

    QmlObject* const m_owner;
    const std::function<void()> m_notify;
    const OperationRules m_rules;
    Status m_status = Status::Ready;
    VorlRuntimeQt::ServiceError m_error;
    int m_runs = 0;
    int m_runsOfFormerUser = 0;
    int m_abandonments = 0;
    Asker m_asker; // tells with which credentials a run is about to ask
    std::vector<VorlRuntimeQt::Shared_credentials> m_askedWith;
};

template <class Object>
class OwnedObjects : public std::vector<std::shared_ptr<Object>> {
public:
    OwnedObjects() = default;
    explicit OwnedObjects(const QList<Object*>& objects)
        : OwnedObjects::vector(objects.begin(), objects.end()) {}
};

// An operation is what a wrapper keeps for one kind of asynchronous call: its status, its last
// result and its last error, with one signal for all three.
//
// When the user signs out with whose rights it was asked for, the result goes. Work on files is
// `outlastingSignIn`.
//
// A `Result` that is a std::shared_ptr takes over the object that the runtime's signal carries, and
// one that is OwnedObjects those of the list there.
template <class Result = std::monostate>
class QmlOperation : public QmlOperationBase {
public:
    template <class Owner>
    QmlOperation(Owner* owner, void (Owner::*statusChanged)(), OperationRules rules)
        : QmlOperationBase(
              owner, [owner, statusChanged] { emit(owner->*statusChanged)(); }, rules) {}

    // Takes its outcomes from these signals, and from no former ones: it abandons what is in
    // progress. So call it whenever the runtime's task has been replaced.
    template <class Task, class Sender, class... Outcome, class ErrorSignal>
    void follow(Task* task, void (Sender::*completed)(Outcome...), ErrorSignal failed) {
        m_receiver = std::make_unique<QObject>();
        QObject::connect(task, completed, m_receiver.get(), [this](Outcome... outcome) {
            if (isInProgress()) // or it is that of a blocking form, whose caller owns it
                complete(Result(outcome...));
        });
        QObject::connect(task, failed, m_receiver.get(),
                         [this](const VorlRuntimeQt::ServiceError& error) { fail(error); });
        if constexpr (requires { task->credentials(); })
            endWithSignInOf(task);
        abandon();
    }

    // The same for an operation that gets its outcomes in another way.
    template <class Task>
    void endWithSignInOf(Task* task) {
        if (!m_receiver)
            m_receiver = std::make_unique<QObject>();
        const auto asker = [task = QPointer<Task>(task)] {
            return VorlRuntimeQt::Shared_credentials(task ? task->credentials() : nullptr);
        };
        endWithSignIn(asker, [this] { forgetUser(); });
    }

    // Ends a run, like `fail`. An array is that of the result's elements, if it is made already.
    void complete(Result result = {}, KeptArray array = {}) {
        if (!isInProgress())
            return;
        if (isOfFormerUser())
            return end(Status::Errored);
        const Wrappers former = replaceResult(std::move(result), std::move(array));
        end(Status::Completed);
    }

    // The last result, which a later failure leaves.
    const Result& result() const { return m_result; }

    // A new wrapper of it; null for a std::shared_ptr without an object.
    template <class Wrapper>
    Wrapper* wrappedResult() const {
        return hasResult() ? QmlObject::newScriptObject<Wrapper>(m_result) : nullptr;
    }

    // The same, but one wrapper until the next result, for those with lists: what a script or a
    // view has taken from there stays good as long.
    template <class Wrapper>
    Wrapper* keptResult() const {
        if (!hasResult())
            return nullptr;
        const auto make = [this] { return QmlObject::newScriptObject<Wrapper>(m_result); };
        return static_cast<Wrapper*>(m_kept[0].at(owner(), make));
    }

    // The same for each element of a result that is a container: an array.
    template <class Wrapper>
    QVariant keptElements() const {
        return m_array.at(owner(), [this] {
            QVariantList wrappers;
            for (const auto& element : m_result) {
                const auto make = [&] { return QmlObject::newScriptObject<Wrapper>(element); };
                wrappers += QVariant::fromValue(
                    static_cast<Wrapper*>(m_kept[wrappers.size()].at(owner(), make)));
            }
            return wrappers;
        });
    }

    // The array of a result that is a container of plain values.
    QVariant elements() const {
        return m_array.at(owner(),
                          [this] { return QVariantList(m_result.begin(), m_result.end()); });
    }

private:
    using Wrappers = QHash<int, KeptWrapper>;

    // Views go on using the former wrappers, which this returns, until they have heard of the new
    // result.
    Wrappers replaceResult(Result result = {}, KeptArray array = {}) {
        m_result = std::move(result);
        m_array = std::move(array);
        Wrappers former = std::exchange(m_kept, {});
        // One over an array may never hear of it, if an app keeps its list when nothing was found,
        // and would crash. So the elements stay until the app has read others.
        if constexpr (requires { m_result.begin(); }) {
            if (!former.isEmpty())
                former.swap(m_formerElements);
        }
        return former;
    }

    void forgetUser() {
        const Wrappers former = replaceResult();
        leave();
    }

    bool hasResult() const {
        if constexpr (requires { m_result.use_count(); })
            return m_result != nullptr;
        else
            return true;
    }

    Result m_result{};
    mutable KeptArray m_array;
    mutable Wrappers m_kept;
    Wrappers m_formerElements;
};

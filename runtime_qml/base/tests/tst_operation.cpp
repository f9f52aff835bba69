/*
 * Checks at compile time which enumerations may be cast into each other, and at run time which
 * statuses an operation goes through. Each row of the table is a string of steps that is played
 * against a task whose signals the test emits itself. The log of statuses and starts must then
 * equal the expected text.
 */
#include "runtime_qml/base/qml_operation.h"

#include <QTest>

using VorlRuntimeQt::ServiceError;

namespace {

enum class Sky { Clear, Cloudy, Dark };
enum Same : int { SkyClear, SkyCloudy, SkyDark };
enum class Fewer { Clear, Cloudy };
enum class Swapped { Clear, Dark, Cloudy };

using EnumCastDetail::agree;
// `Same` agrees despite the prefix in its names. `Fewer` has no Dark and agrees only if Sky::Dark
// is given as an exception. In `Swapped` the names are the same, but Cloudy is 2 instead of 1.
static_assert(agree<Sky, Same> && !agree<Sky, Fewer> && agree<Sky, Fewer, Sky::Dark>);
static_assert(!agree<Sky, Swapped>);

} // namespace

class Task : public QmlObject {
    Q_OBJECT

signals:
    void complete(QObject* result);
    void failed(const VorlRuntimeQt::ServiceError& error);
    void statusChanged();
};

class OperationTest : public QObject {
    Q_OBJECT

private slots:
    // Steps: start, one that throws, complete, error, new task. Seen: the statuses, and "+" for
    // each start that reached the runtime.
    void statuses_data() {
        QTest::addColumn<int>("rules");
        QTest::addColumn<QString>("steps");
        QTest::addColumn<QString>("seen");
        // The first start gives "1+", the second is refused and leaves no trace, the completion
        // gives "2", and the last start "1+" again.
        QTest::newRow("refused") << 0 << "sscs"
                                 << "1+21+";
        QTest::newRow("first outcome wins") << 0 << "sec"
                                            << "1+3";
        QTest::newRow("outcome of no run") << 0 << "ce"
                                           << "";
        QTest::newRow("new task") << 0 << "sncsc"
                                  << "1+01+2";
        QTest::newRow("new task at rest") << 0 << "scn"
                                          << "1+2";
        QTest::newRow("exception") << 0 << "ts"
                                   << "131+";
        // Both runs report an outcome, 2 and then 3. The last completion belongs to no run and
        // adds nothing.
        QTest::newRow("overlapping") << 1 << "sscec"
                                     << "1+1+23";
        QTest::newRow("silent") << 2 << "scsne"
                                << "+2+";
    }

    void statuses() {
        QFETCH(int, rules);
        QFETCH(QString, steps);
        const OperationRules all[] = {OperationRules::refusing("Busy"),
                                      OperationRules::overlapping(), OperationRules::silent()};
        Task task;
        QmlOperation<std::shared_ptr<QObject>> operation(&task, &Task::statusChanged, all[rules]);
        QString seen;
        // Connected before the first step, so a status change by the initial `follow` would show
        // up too.
        connect(&task, &Task::statusChanged,
                [&] { seen += QString::number(operation.status<int>()); });
        // The leading 'n' attaches the operation to the task before the steps of the row. A
        // completion without a run sends the task itself, because nobody would take over a new
        // object and delete it.
        for (const QChar step : 'n' + steps) {
            if (step == 's')
                operation.start([&] { seen += '+'; });
            else if (step == 't')
                operation.start([] { throw std::runtime_error("No"); });
            else if (step == 'c')
                emit task.complete(operation.isInProgress() ? new QObject : &task);
            else if (step == 'e')
                emit task.failed({400, "No", {}});
            else
                operation.follow(&task, &Task::complete, &Task::failed);
        }
        QTEST(seen, "seen");
    }
};

QTEST_GUILESS_MAIN(OperationTest)
#include "tst_operation.moc"

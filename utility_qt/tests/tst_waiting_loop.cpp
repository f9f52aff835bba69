#include "utility_qt/waiting_loop.h"

#include <QtTest>

class WaitingLoopTest : public QObject {
    Q_OBJECT

private slots:
    // Also when one call waits within another, and when the app ends meanwhile.
    void whatIsLeavingStaysUntilTheOutermostCallerReturns() {
        const QPointer page = new QObject;
        QStringList steps;
        const auto wait = [&](const QString& name, const std::function<void()>& meanwhile) {
            WaitingLoop loop;
            QTimer::singleShot(0, &loop, meanwhile);
            QTimer::singleShot(100, &loop, &QEventLoop::quit);
            loop.exec();
            steps << name + (page ? " with it" : " without it");
        };
        QTimer::singleShot(0, QCoreApplication::instance(), [&] {
            wait("outer", [&] { wait("inner", [&] { page->deleteLater(); }); });
            wait("next", [] { QCoreApplication::quit(); });
        });
        QCoreApplication::exec();
        QCOMPARE(steps, QStringList({"inner with it", "outer with it", "next with it"}));
        QVERIFY(!page);
    }
};

QTEST_GUILESS_MAIN(WaitingLoopTest)
#include "tst_waiting_loop.moc"

/*
 * Checks the lines by themselves, then the whole path of a message to a file, to standard error
 * and to a UDP receiver. Apart from the first, the tests share the one Logging object and run in
 * the order written, so the location, name and syslog version that one leaves behind are there for
 * the next. A test that enables the log disables it again before it looks at what was written.
 */
#include "framework/logging/logging.h"
#include "framework/logging/syslog_format.h"
#include "utility_qt/sent_secrets.h"
#include "utility_qt/string_utility.h"

#include <QNetworkDatagram>
#include <QUdpSocket>
#include <QtTest>

#include <thread>

class LoggingTest : public QObject {
    Q_OBJECT

private slots:
    void formatsLines() {
        SyslogFormat format{1, "fieldpc", "Field Notes", "app@32473", "mine@32473 at=\"%{line}\""};
        const QMessageLogContext context("src/a.cpp", 7, "operator[]", "Net");
        const QDateTime time({2016, 7, 4}, {10, 15, 30}, Qt::UTC);
        // The warning gives 8 + 4 = 12. The text holds %9 to show that it is not taken for a
        // placeholder, and the closing bracket in the function's name must come out escaped.
        QCOMPARE(format.line(QtWarningMsg, context, "100%9", time),
                 "<12>1 2016-07-04T10:15:30Z fieldpc Field_Notes " +
                     QString::number(QCoreApplication::applicationPid()) +
                     " - [app@32473 category=\"Net\" function=\"operator[\\]\" filename=\"a.cpp\" "
                     "line=\"7\"]"
                     "[mine@32473 at=\"7\"] 100%9");
        format.version = 0;
        // The older form prints local time, so the same clock time is passed as local here, and
        // the result does not depend on the machine's time zone.
        QCOMPARE(format.line(QtDebugMsg, context, "text", QDateTime(time.date(), time.time())),
                 "<15>Jul 04 10:15:30 fieldpc Field_Notes: text");
    }

    void threadsWriteWholeLinesToTheDefaultFile() {
        Logging* log = Logging::instance();
        log->setEnabled(true);
        {
            // The threads join at the end of this block, so all 4 × 50 = 200 messages are logged
            // before the log is closed.
            std::vector<std::jthread> threads;
            for (int i = 0; i < 4; ++i)
                threads.emplace_back([] {
                    for (int line = 0; line < 50; ++line)
                        qDebug("from a thread");
                });
        }
        qDebug("https://maps.example/?token=abcd");
        // Tries to begin a second line with a priority of its own. The break must come out as the
        // two characters \n, which leaves a single line.
        qDebug("a name\n<15>1 forged\x1B[2J");
        log->setEnabled(false);
        qDebug("too late");
        const QString path = log->property("outputLocation").toUrl().toLocalFile();
        const QStringList lines = StringUtility::readFile(path).trimmed().split('\n');
        QCOMPARE(lines.filter("a name\\n<15>1 forged\\x1b[2J").size(), 1);
        QVERIFY(!(QFile::permissions(path) & (QFile::ReadGroup | QFile::ReadOther)));
        // After the priority no other "<" may come before the text, so two lines run together
        // would not match and the count would fall short of 200.
        QCOMPARE(lines.filter(QRegularExpression("^<15>1 [^<]* - - from a thread$")).size(), 200);
        QCOMPARE(lines.filter("maps.example/?token=***").size(), 1);
        QVERIFY(lines.first().contains("$ Logging started: ") &&
                lines.last().contains("$ Logging ended: "));
    }

    void aNewPlaceCountsFromTheNextTime() {
        const QTemporaryDir folder;
        const QString next = folder.filePath("next.log");
        Logging* log = Logging::instance();
        log->setEnabled(true);
        // Set while the log is enabled, so the running output must stay as it is; the file may
        // appear only after the next enabling.
        log->setOutputLocation(QUrl::fromLocalFile(next));
        qDebug("to the first");
        log->setEnabled(false);
        QVERIFY(!QFile::exists(next));
        log->setEnabled(true);
        log->setEnabled(false);
        QVERIFY(QFile::exists(next));
        // An empty location makes a later enabling choose a default file again, not one in the
        // folder that is about to be removed.
        log->setOutputLocation({});
    }

    void standardErrorShowsNoSecrets() {
        // Static, because a lambda used as a message handler cannot capture anything.
        static QStringList shown;
        // Takes the place of standard error: hideSecretsOnStandardError finds this handler
        // installed and passes the masked messages on to it.
        const QtMessageHandler former = qInstallMessageHandler(
            [](QtMsgType, const auto&, const QString& text) { shown += text; });
        Logging::hideSecretsOnStandardError();
        Logging* log = Logging::instance();
        log->setEnabled(true); // knows the same secrets, and must not forget them
        SentSecrets::note("hunter2-hunter2");
        log->setEnabled(false);
        qWarning("hunter2-hunter2 gets nothing from https://maps.example/a.ttf?token=abcd");
        QMessageLogger(nullptr, 0, nullptr, "qml").debug("{\"token\": \"of the app\"}");
        qInstallMessageHandler(former);
        // The header and closing lines of the log are not in the list, since they go to its output
        // only.
        QCOMPARE(shown, QStringList({"*** gets nothing from https://maps.example/a.ttf?token=***",
                                     "{\"token\": \"of the app\"}"}));
    }

    void sendsDatagrams() {
        Logging* log = Logging::instance();
        // Without a host there is nowhere to send to, so the log must stay disabled.
        log->setOutputLocation(QUrl("syslog:"));
        log->setEnabled(true);
        QVERIFY(!log->enabled());

        QUdpSocket receiver;
        QVERIFY(receiver.bind(QHostAddress::LocalHost));
        log->setOutputLocation(
            QUrl("syslog0://127.0.0.1:" + QString::number(receiver.localPort())));
        log->setProperty("name", "notes");
        log->setEnabled(true);
        qWarning("no fix");
        log->setEnabled(false);
        QStringList lines;
        // The datagrams wait in the socket's buffer, so they can be read after the log is closed,
        // without an event loop.
        while (receiver.hasPendingDatagrams())
            lines += receiver.receiveDatagram().data();
        // The older form has the month's name right after the priority, hence the capital letter.
        QCOMPARE(lines.filter(QRegularExpression("^<12>[A-Z].* notes: no fix$")).size(), 1);
    }
};

QTEST_GUILESS_MAIN(LoggingTest)
#include "tst_logging.moc"

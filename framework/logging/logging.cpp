/*
 * Copies the process's log messages to one output as syslog lines. Enabling opens the output,
 * hands it and a fresh format to a process-wide writer, logs a header and then puts a handler in
 * front of the earlier one. A message is formatted, masked and written under the writer's mutex,
 * then goes on unchanged to the earlier handler. Disabling puts that handler back, logs a closing
 * line and drops the output. A second handler, independent of the first, masks what goes to
 * standard error; the two can be stacked.
 */
#include "framework/logging/logging.h"

#include "framework/base/version.h"
#include "framework/logging/log_output.h"
#include "framework/logging/syslog_format.h"
#include "service_addresses.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/secret_utility.h"
#include "utility_qt/sent_secrets.h"

#include <QCoreApplication>
#include <QHostInfo>
#include <QPointer>
#include <QScopedValueRollback>
#include <QSslSocket>

#include <mutex>

namespace {

// A line break in a name or an answer from outside would begin a line that nobody has logged.
QString withoutControls(const QString& text) {
    QString line;
    line.reserve(text.size());
    for (const QChar c : text) {
        // A tab stays as it is. Other control characters become hexadecimal with at least two
        // digits: 0x1B turns into \x1b, and the line separator U+2028 into \x2028.
        if (c == '\n')
            line += "\\n";
        else if (c != '\t' && (c.category() == QChar::Other_Control || c == QChar::LineSeparator ||
                               c == QChar::ParagraphSeparator))
            line += QString("\\x%1").arg(c.unicode(), 2, 16, QChar('0'));
        else
            line += c;
    }
    return line;
}

// What the message handler uses. Never destroyed: another thread may be logging at any time.
struct LogWriter {
    std::mutex mutex;
    SyslogFormat format;
    std::unique_ptr<LogOutput> output;
    std::atomic<QtMessageHandler> previousHandler = nullptr;

    static LogWriter& instance() {
        static auto* writer = new LogWriter;
        return *writer;
    }

    void write(QtMsgType type, const QMessageLogContext& context, const QString& text) {
        thread_local bool isWriting = false; // formatting may log in its turn
        // The flag is per thread, so only messages that arise from the writing itself are dropped.
        // Without it, one logged while the mutex is held would lock that mutex again on the same
        // thread, which std::mutex does not allow.
        if (isWriting)
            return;
        const QScopedValueRollback guard(isWriting, true);
        // An app writes what it likes.
        const QString masked = withoutControls(Logging::withoutSecrets(text));
        // Masking is done by now, so other threads wait only for the formatting and the write. The
        // time is taken under the lock too, which keeps it in step with the order of the lines.
        const std::scoped_lock lock(mutex);
        if (output)
            output->write(format.line(type, context, masked, QDateTime::currentDateTimeUtc()));
    }

    void setOutput(std::unique_ptr<LogOutput> newOutput) {
        // The former output is destroyed while the lock is held, so no thread can be writing to it
        // at that moment.
        const std::scoped_lock lock(mutex);
        output = std::move(newOutput);
    }
};

void handleLogMessage(QtMsgType type, const QMessageLogContext& context, const QString& message) {
    const QString text = qFormatLogMessage(type, context, message);
    // A null text means that the message pattern yields nothing for this message. An empty message
    // that the pattern lets through still gets its line.
    if (!text.isNull())
        LogWriter::instance().write(type, context, text);
    if (const QtMessageHandler previous = LogWriter::instance().previousHandler)
        previous(type, context, message);
}

std::atomic<QtMessageHandler> standardHandler = nullptr;

void passOnWithoutSecrets(QtMsgType type, const QMessageLogContext& context,
                          const QString& message) {
    thread_local bool isMasking = false; // which may log in its turn
    // A message logged by the masking is dropped here; passing it on would start the masking
    // again, possibly without end.
    if (isMasking)
        return;
    const QScopedValueRollback guard(isMasking, true);
    // What an app writes with `console` is its own, and may be read by a program.
    const std::string_view category = context.category ? context.category : "";
    // These two categories are spared on standard error only; LogWriter::write masks them like the
    // others.
    const bool isOfApp = category == "qml" || category == "js";
    standardHandler.load()(type, context, isOfApp ? message : Logging::withoutSecrets(message));
}

void writeLogFact(const QString& label, const QString& value) {
    // Goes straight to the writer, so the facts appear in the log but not on the console, and
    // neither the message pattern nor a category applies to them.
    LogWriter::instance().write(QtInfoMsg, QMessageLogContext(), "$ " + label + ": " + value);
}

void writeLogHeader() {
    writeLogFact("Logging started", QDateTime::currentDateTime().toString(Qt::ISODate));
    writeLogFact("Application Name", QCoreApplication::applicationName());
    writeLogFact("Application Version", QCoreApplication::applicationVersion());
    writeLogFact("Application File Path", QCoreApplication::applicationFilePath());
    writeLogFact("Application Directory Path", QCoreApplication::applicationDirPath());
    writeLogFact("Velmora Version", velmoraVersion);
    writeLogFact("Qt Version", qVersion());
    writeLogFact("Operating System", QSysInfo::prettyProductName());
    writeLogFact("Operating System Type", QSysInfo::productType());
    writeLogFact("Operating System Version", QSysInfo::productVersion());
    writeLogFact("Kernel Type", QSysInfo::kernelType());
    writeLogFact("Kernel Version", QSysInfo::kernelVersion());
    writeLogFact("CPU Architecture", QSysInfo::currentCpuArchitecture());
    writeLogFact("SSL Library Version", QSslSocket::sslLibraryVersionString());
    writeLogFact("Host name", QHostInfo::localHostName());
    writeLogFact("Domain name", QHostInfo::localDomainName());
}

} // namespace

Logging* Logging::instance(bool existingOnly) {
    static QPointer<Logging> only;
    if (!only && !existingOnly) {
        only = new Logging;
        // Runs when the application object is destroyed. The QPointer then turns null by itself,
        // so a later call would make a new object instead of returning a dangling one.
        qAddPostRoutine([] { delete only; });
    }
    return only;
}

void Logging::hideSecretsOnStandardError() {
    SentSecrets::share();
    SentSecrets::setLogging(true);
    withoutSecrets({}); // makes ready what the messages of the program's end need
    // Taking the handler out is the way to learn which one it was. It must be stored before the
    // next line, because passOnWithoutSecrets calls it without a check for null.
    standardHandler = qInstallMessageHandler(nullptr); // the default one, if there is no other
    qInstallMessageHandler(passOnWithoutSecrets);
}

QString Logging::withoutSecrets(const QString& text) {
    return SecretUtility::masked(SentSecrets::hiddenIn(text));
}

Logging::Logging() {
    // Both properties are written directly to their members, so their signals are what brings a
    // change into the lines while the log is running.
    connect(this, &Logging::nameChanged, this, &Logging::updateFormat);
    connect(this, &Logging::userDataChanged, this, &Logging::updateFormat);
}

Logging::~Logging() {
    // Closes directly instead of through setEnabled, so no signal is sent from an object that is
    // being destroyed.
    if (m_enabled)
        close();
}

void Logging::setEnabled(bool enabled) {
    // When opening fails, the property stays false and no signal is sent.
    if (enabled == m_enabled || (enabled && !open()))
        return;
    if (!enabled)
        close();
    m_enabled = enabled;
    emit enabledChanged();
}

void Logging::setOutputLocation(const QUrl& location) {
    if (location == m_outputLocation)
        return;
    m_outputLocation = location;
    emit outputLocationChanged();
}

void Logging::setMessagePattern(const QString& pattern) {
    if (pattern == m_messagePattern)
        return;
    qSetMessagePattern(pattern);
    m_messagePattern = pattern;
    emit messagePatternChanged();
}

bool Logging::open() {
    // The chosen file becomes the outputLocation, so enabling again returns to it instead of
    // choosing another.
    if (m_outputLocation.isEmpty())
        chooseDefaultFile();
    std::unique_ptr<LogOutput> output;
    if (m_outputLocation.scheme().startsWith("syslog")) {
        const QString version = m_outputLocation.scheme().mid(qstrlen("syslog"));
        // "syslog" leaves nothing and means 1, "syslog0" gives 0. Text that is no number gives 0
        // as well, and so the older form.
        m_syslogVersion = version.isEmpty() ? 1 : version.toInt();
        output = LogOutput::openSyslog(m_outputLocation);
    } else {
        output = LogOutput::openFile(FileUtility::resolvedPath(m_outputLocation), m_append);
    }
    if (!output)
        return false;
    // The order matters: the format must be there before the first line, and the header is written
    // before the handler is installed, so that "Logging started" comes ahead of the messages.
    updateFormat();
    SentSecrets::setLogging(true);
    LogWriter::instance().setOutput(std::move(output));
    writeLogHeader();
    LogWriter::instance().previousHandler = qInstallMessageHandler(handleLogMessage);
    return true;
}

void Logging::close() {
    // The earlier handler comes back first, so that new messages no longer reach the writer and
    // the closing line can end the log. The output must stay until that line is written.
    qInstallMessageHandler(LogWriter::instance().previousHandler);
    writeLogFact("Logging ended", QDateTime::currentDateTime().toString(Qt::ISODate));
    LogWriter::instance().setOutput(nullptr);
    SentSecrets::setLogging(false);
}

void Logging::chooseDefaultFile() {
    const QDir folder(FileUtility::resolvedPath(QString("~/Kartix/Ozmira/Logs")));
    FileUtility::mkpath(folder); // opening the file will tell
    const QString name = folder.filePath(QCoreApplication::applicationName());
    if (m_append)
        return setOutputLocation(QUrl::fromLocalFile(name + ".log"));

    const QString start =
        name + QLocale::c().toString(QDateTime::currentDateTime(), "-yyyyMMdd-HHmmss");
    // Two players that start in the same second must not write over each other's log.
    QFile file(start + ".log");
    // NewOnly makes the check and the creation one step. The names tried are start.log,
    // start-2.log, start-3.log and so on. The loop goes on only while the name is taken; after
    // another failure, such as a missing folder, it ends and open() meets the same trouble.
    for (int count = 2; !file.open(QFile::WriteOnly | QFile::NewOnly) && file.exists(); ++count)
        file.setFileName(QString("%1-%2.log").arg(start).arg(count));
    setOutputLocation(QUrl::fromLocalFile(file.fileName()));
}

void Logging::updateFormat() {
    SyslogFormat format{m_syslogVersion, SyslogFormat::localHostName(),
                        m_name.isEmpty() ? QCoreApplication::applicationName() : m_name,
                        ServiceAddresses::syslog_sd_id, m_userData};
    // The writer reads the format under this mutex, so a line is made wholly with the old format
    // or wholly with the new one.
    const std::scoped_lock lock(LogWriter::instance().mutex);
    LogWriter::instance().format = std::move(format);
}

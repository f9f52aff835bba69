/*
 * Builds one syslog line from a message, in the RFC 5424 form or, for versions below 1, in the
 * shorter RFC 3164 form. The helpers supply the priority and the bracketed elements of structured
 * data, which only the newer form carries. Nothing is kept between calls.
 */
#include "framework/logging/syslog_format.h"

#include <QCoreApplication>
#include <QLocale>

namespace {

int syslogPriority(QtMsgType type) {
    // The facility "user" is 1, already multiplied by 8 here; the severity is added to it. A
    // warning gives 8 + 4 = 12, written <12>, and an info message falls to the default, 14.
    constexpr int userFacility = 8;
    switch (type) {
    case QtDebugMsg:
        return userFacility + 7;
    case QtWarningMsg:
        return userFacility + 4;
    case QtCriticalMsg:
        return userFacility + 2;
    case QtFatalMsg:
        return userFacility + 1;
    default:
        return userFacility + 6;
    }
}

QString sourceFileName(const QMessageLogContext& context) {
    return QString(context.file).section('/', -1);
}

QString syslogParameter(const char* name, QString value) {
    // Backslashes come first; otherwise those added before quotes and brackets would be doubled.
    // The value operator[] becomes operator[\].
    value.replace('\\', "\\\\").replace('"', "\\\"").replace(']', "\\]");
    return QString(' ') + name + "=\"" + value + '"';
}

QString contextElement(const QString& id, const QMessageLogContext& context) {
    QString parameters;
    if (context.category)
        parameters += syslogParameter("category", context.category);
    if (context.function)
        parameters += syslogParameter("function", context.function);
    if (context.file)
        parameters += syslogParameter("filename", sourceFileName(context));
    if (context.file && context.line > 0)
        parameters += syslogParameter("line", QString::number(context.line));
    // An element needs both a name and something to tell, so without either there is none at all.
    return id.isEmpty() || parameters.isEmpty() ? QString() : '[' + id + parameters + ']';
}

QString userElement(QString data, const QMessageLogContext& context) {
    if (data.isEmpty())
        return {};
    data.replace("%{category}", context.category)
        .replace("%{function}", context.function)
        .replace("%{file}", context.file)
        .replace("%{filename}", sourceFileName(context))
        .replace("%{line}", QString::number(context.line));
    return '[' + data + ']';
}

} // namespace

QString SyslogFormat::line(QtMsgType type, const QMessageLogContext& context, const QString& text,
                           const QDateTime& time) const {
    const QString priority = '<' + QString::number(syslogPriority(type)) + '>';
    // Spaces separate the fields of the header, so "Field Notes" must become Field_Notes to remain
    // one field.
    const QString application = QString(applicationName).replace(' ', '_');
    if (version < 1)
        return priority + QLocale::c().toString(time.toLocalTime(), "MMM dd hh:mm:ss ") + hostName +
               ' ' + application + ": " + text;
    // The elements follow each other without a space, since a space would end the structured data.
    const QString data = contextElement(structuredDataId, context) + userElement(userData, context);
    // The newer form has a fixed number of fields, so an empty one is written as "-". The message
    // ID is always that.
    const auto orNil = [](const QString& field) { return field.isEmpty() ? "-" : field; };
    return QStringList{priority + QString::number(version),
                       time.toUTC().toString(Qt::ISODate),
                       hostName,
                       orNil(application),
                       QString::number(QCoreApplication::applicationPid()),
                       "-",
                       orNil(data),
                       text}
        .join(' ');
}

QString SyslogFormat::localHostName() {
    const QString name = QSysInfo::machineHostName();
    if (name.isEmpty())
        return "127.0.0.1";
    // A name that starts with a dot has an empty first part, so it is kept whole;
    // "fieldpc.example" becomes "fieldpc".
    return name.startsWith('.') ? name : name.section('.', 0, 0);
}

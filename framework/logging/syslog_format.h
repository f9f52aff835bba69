#pragma once

#include <QDateTime>
#include <QString>

// Turns log messages into syslog lines of the facility "user".
struct SyslogFormat {
    int version = 1; // RFC 5424 with this number; below 1, RFC 3164
    QString hostName;
    QString applicationName;
    // The SD-ID of the element that holds the message's category and place; without one, none.
    QString structuredDataId;
    // The inside of a further element. It may name %{category}, %{function}, %{file}, %{filename}
    // and %{line}.
    QString userData;

    // Without a line end.
    QString line(QtMsgType type, const QMessageLogContext& context, const QString& text,
                 const QDateTime& time) const;

    // This machine's, without its domain.
    static QString localHostName();
};

#pragma once

#include "framework/base/export.h"

#include <QObject>
#include <QUrl>

// While `enabled`, copies every log message of the process to a file or a syslog receiver, as one
// syslog line each. The console keeps getting them.
//
// - `outputLocation`: a file, or "syslog://host:port" (RFC 5424) or "syslog0://host:port" (RFC
//   3164). While it is empty, enabling chooses a file in ~/Kartix/Ozmira/Logs. What is written
//   while enabled counts from the next time. After a receiver, files get lines of its form, too.
// - `append`: whether an existing file is continued; at first false, and the file is emptied.
// - `name`: stands in the lines in place of the application's name.
// - `userData`: one more element of structured data for each line, without its brackets. It may
//   name %{category}, %{function}, %{file}, %{filename} and %{line}.
// - `messagePattern`: how messages look, on the console too, in the notation of Qt's
//   qSetMessagePattern.
class VELMORA_EXPORT Logging : public QObject {
    Q_OBJECT
    // Stays false when the output cannot be opened.
    Q_PROPERTY(bool enabled READ enabled WRITE setEnabled NOTIFY enabledChanged)
    Q_PROPERTY(QUrl outputLocation MEMBER m_outputLocation WRITE setOutputLocation NOTIFY
                   outputLocationChanged)
    Q_PROPERTY(bool append MEMBER m_append NOTIFY appendChanged)
    Q_PROPERTY(QString messagePattern MEMBER m_messagePattern WRITE setMessagePattern NOTIFY
                   messagePatternChanged)
    Q_PROPERTY(QString name MEMBER m_name NOTIFY nameChanged)
    Q_PROPERTY(QString userData MEMBER m_userData NOTIFY userDataChanged)

public:
    // The only one, which ends with the application. With `existingOnly`, null until it was made.
    static Logging* instance(bool existingOnly = false);
    ~Logging() override;

    // For programs whose standard error people pass on. From then on messages get there without
    // secrets, as to a log. To be called once the application object is there.
    static void hideSecretsOnStandardError();
    static QString withoutSecrets(const QString& text);

    bool enabled() const { return m_enabled; }
    void setEnabled(bool enabled);
    void setOutputLocation(const QUrl& location);
    void setMessagePattern(const QString& pattern);

signals:
    void enabledChanged();
    void outputLocationChanged();
    void appendChanged();
    void messagePatternChanged();
    void nameChanged();
    void userDataChanged();

private:
    Logging();

    bool open();
    void close();
    void chooseDefaultFile();
    void updateFormat();

    bool m_enabled = false;
    QUrl m_outputLocation;
    bool m_append = false;
    QString m_messagePattern = "%{if-category}%{category}: %{endif}%{message}";
    QString m_name;
    QString m_userData;
    int m_syslogVersion = 1; // that of the last receiver, also for files
};

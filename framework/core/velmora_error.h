#pragma once

#include <QObject>

// What the framework's `error` signals carry. The `code` is 0 where the cause has none; `message`
// says what failed, and `details` more of it, or nothing.
class VelmoraError : public QObject {
    Q_OBJECT
    Q_PROPERTY(int code READ code NOTIFY objectChanged)
    Q_PROPERTY(QString message READ message NOTIFY objectChanged)
    Q_PROPERTY(QString details READ details NOTIFY objectChanged)

public:
    explicit VelmoraError(QObject* parent = nullptr);
    VelmoraError(int code, const QString& message, const QString& details,
                 QObject* parent = nullptr);
    VelmoraError(const QString& message, const QString& details, QObject* parent = nullptr);

    int code() const { return m_code; }
    QString message() const { return m_message; }
    QString details() const { return m_details; }

    // Each emits objectChanged once, changed or not.
    void clear();
    void setError(const VelmoraError& other);
    void setError(int code, const QString& message, const QString& details);

signals:
    // All three properties have been set anew.
    void objectChanged();

private:
    int m_code = 0;
    QString m_message;
    QString m_details;
};

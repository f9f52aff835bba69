#pragma once

#include "runtime_qt/core/qml_enums.h"

// The QML type RuntimeError says why an object has refused something. The `error` signal of each
// object carries it.
class QmlError : public QObject {
    Q_OBJECT
    // Whether a property or the parameter of a call was wrong.
    Q_PROPERTY(QmlEnums::Category category READ category CONSTANT)
    // In English, for logs and developers.
    Q_PROPERTY(QString description READ description CONSTANT)

public:
    QmlError(QmlEnums::Category category, const QString& description, QObject* parent = nullptr)
        : QObject(parent), m_category(category), m_description(description) {}

    QmlEnums::Category category() const { return m_category; }
    QString description() const { return m_description; }

private:
    QmlEnums::Category m_category;
    QString m_description;
};

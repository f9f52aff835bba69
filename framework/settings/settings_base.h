#pragma once

#include "framework/base/export.h"

#include <QColor>
#include <QSettings>

// A settings store for C++ code. A value whose text is blank, or that has no text (a map), counts
// as missing, and a value equal to its default is not stored.
class VELMORA_EXPORT SettingsBase : public QSettings {
    Q_OBJECT
    // The settings file.
    Q_PROPERTY(QString path READ fileName CONSTANT)

public:
    using QSettings::QSettings;
    explicit SettingsBase(QObject* parent = nullptr);

    QVariant value(const QString& key, const QVariant& defaultValue = {}) const;
    void setValue(const QString& key, const QVariant& value, const QVariant& defaultValue = {});
    QVariant groupValue(const QString& group, const QString& key,
                        const QVariant& defaultValue = {}) const;
    void setGroupValue(const QString& group, const QString& key, const QVariant& value);
    void setColorValue(const QString& key, const QColor& color);

    // Writes what has changed, and reads what other programs have changed.
    Q_INVOKABLE void synchronize() { sync(); }

    // "#rrggbb", or "#aarrggbb" unless the colour is opaque.
    static QString colorName(const QColor& color);
};

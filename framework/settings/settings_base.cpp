/*
 * Reads and writes settings so that a value without text counts as missing: reading gives the
 * default for it, and writing it removes the key. The group and colour methods only build a key or
 * a text and go through the same two methods.
 */
#include "framework/settings/settings_base.h"

#include "framework/settings/ini_format.h"

#include <QCoreApplication>

namespace {

// A list of two texts has no text either, since toString() gives one only for a list of a single
// entry.
bool hasNoText(const QVariant& value) {
    return value.isNull() || value.toString().trimmed().isEmpty();
}

} // namespace

SettingsBase::SettingsBase(QObject* parent)
    : QSettings(CheckedIni::programFormat(), UserScope, QCoreApplication::organizationName(),
                QCoreApplication::applicationName(), parent) {}

QVariant SettingsBase::value(const QString& key, const QVariant& defaultValue) const {
    const QVariant stored = QSettings::value(key);
    return hasNoText(stored) ? defaultValue : stored;
}

void SettingsBase::setValue(const QString& key, const QVariant& value,
                            const QVariant& defaultValue) {
    if (key.isEmpty()) // QSettings::remove would take it for all keys
        return;
    // A null default means that none was given, so nothing is compared with it.
    if (hasNoText(value) || (!defaultValue.isNull() && value == defaultValue))
        remove(key);
    else
        QSettings::setValue(key, value);
}

QVariant SettingsBase::groupValue(const QString& group, const QString& key,
                                  const QVariant& defaultValue) const {
    return value(group + '/' + key, defaultValue);
}

void SettingsBase::setGroupValue(const QString& group, const QString& key, const QVariant& value) {
    setValue(group + '/' + key, value);
}

void SettingsBase::setColorValue(const QString& key, const QColor& color) {
    setValue(key, colorName(color));
}

QString SettingsBase::colorName(const QColor& color) {
    return color.name(color.alpha() == 255 ? QColor::HexRgb : QColor::HexArgb);
}

#pragma once

#include <QColor>
#include <QMetaProperty>
#include <QPixmap>
#include <QUrl>
#include <QVariantMap>

// Conversions between the runtime's values and those that QML can hold.
class Utility {
public:
    // 64-bit ids cross into QML as decimal text. Text that is no number reads as 0, with a warning
    // unless it is empty.
    static qint64 fromQString(const QString& text);
    static QList<qint64> fromQStringList(const QStringList& texts);
    static QStringList toQStringList(const QList<qint64>& numbers);

    // By the first character: one of "ty1" or of "fn0", in any case.
    static bool toBool(const QString& text, bool defaultValue);
    static int toInt(const QString& text, int defaultValue);
    static double toDouble(const QString& text, double defaultValue);

    // "qrc:" for a path that begins with ":/", else "file:".
    static QUrl urlFromPath(const QString& path);

    // From [red, green, blue, alpha], as services write colours, or from a colour's name.
    static QColor toColor(const QVariant& value);
    static QVariantList toJsonColor(const QColor& color);
    // One of Qt's named colours, but neither black nor white.
    static QColor randomColor();
    static QPixmap pixmapGrayscale(const QPixmap& pixmap);

    static QVariant getOrDefault(const QVariantMap& map, const QString& key,
                                 const QVariant& defaultValue) {
        return map.value(key, defaultValue);
    }
    static QVariantMap toVariantMap(const QMap<QString, QString>& texts);
    // Each value as its text. An object has none, and is left out, with a warning.
    static QMap<QString, QString> toStringMap(const QVariantMap& map);

    // "key: value; key: value". Reading skips a pair whose colon is among its first three
    // characters.
    static QString propertiesToString(const QVariantMap& properties);
    static QVariantMap parseProperties(const QString& text, bool lowerCaseKeys);
};

// The texts of the ids that a property gives. A script reads the property again for every element
// that it takes from it, so they are made only when the ids have changed.
class IdTexts {
public:
    QStringList of(const QList<qint64>& ids) {
        if (ids != m_ids) {
            m_ids = ids;
            m_texts = Utility::toQStringList(ids);
        }
        return m_texts;
    }

    // Whether `of` has given the texts of these last.
    bool areLast(const QList<qint64>& ids) const { return ids == m_ids; }

private:
    QList<qint64> m_ids;
    QStringList m_texts;
};

class ObjectUtility {
public:
    // A property's value; that of an enumeration as its key.
    static QVariant read(const QObject* object, const QMetaProperty& property);
    // All readable properties that are not null.
    static QVariantMap toVariantMap(const QObject* object);

    // The nearest of the object's parents that inherits the class; null for null.
    static QObject* ancestor(const QObject* object, const char* className);
};

// A message handler that passes messages on to a custom one and to the one it replaced.
class LogUtility {
public:
    static void installMessageHandler();
    static void uninstallMessageHandler();
    // Without a custom handler the previous one is always called.
    static void setCustomMessageHandler(QtMessageHandler handler, bool invokePrevious);
    static void messageHandler(QtMsgType type, const QMessageLogContext& context,
                               const QString& message);

    // Whether a message comes from QML in a local file.
    static bool isQmlContext(const QMessageLogContext& context);
};

class PlatformUtility {
public:
    static constexpr bool isTablet() { return false; }
};

#pragma once

#include <QColor>
#include <QHash>
#include <QQmlParserStatus>
#include <QSettings>

// A settings store for QML. Null values and blank strings count as missing, and a value equal to
// its default is not stored.
//
// The properties that an app declares on the object are kept in the store under their names: each
// takes its stored value when the object is complete, and stores every later change, also to an
// empty text or list. What changes within an array or an object, as by `push`, is stored with the
// next change of any property, or by `synchronize`. A property of a type whose objects have `json`,
// such as `Point`, gets a new object with what was stored; other types of objects don't come back,
// and a warning says so. In a `property var`, what was a number or a truth value comes back as a
// text at the next start, and "false" counts as true: give such properties their type.
//
// One that QML makes uses the same store as Qt's own type of this name: in the player the app's,
// and elsewhere the program's. Other stores are App.settings and FileFolder.settingsFile.
class Settings : public QSettings, public QQmlParserStatus {
    Q_OBJECT
    Q_INTERFACES(QQmlParserStatus)
    // The file that holds the settings.
    Q_PROPERTY(QString path READ fileName CONSTANT)
    // Whether what is missing here is looked for in the settings for all users; at first true. A
    // file of its own has none.
    Q_PROPERTY(bool fallbacksEnabled READ fallbacksEnabled WRITE setFallbacksEnabled NOTIFY
                   fallbacksEnabledChanged)

public:
    using QSettings::QSettings;
    explicit Settings(QObject* parent = nullptr);
    ~Settings() override;

    // A file that is one JSON object, whose members are the full keys. A file that is anything
    // else reads as empty; since the next write replaces it, it is first copied to <name>.damaged.
    static Format jsonFormat();
    static bool readJsonFormat(QIODevice& device, QVariantMap& map);
    static bool writeJsonFormat(QIODevice& device, const QVariantMap& map);

    // Writes changes at once, and reads those of other programs. Changes are written soon without
    // it, too. The log tells if that fails.
    Q_INVOKABLE void synchronize();
    // `defaultValue` where the key is missing.
    Q_INVOKABLE QVariant value(const QString& key, const QVariant& defaultValue = QVariant()) const;
    // A null value, a blank text and one equal to `defaultValue` remove the key.
    Q_INVOKABLE void setValue(const QString& key, const QVariant& value,
                              const QVariant& defaultValue = QVariant());
    // Invalid, not the default, for a stored value that is no colour.
    Q_INVOKABLE QColor colorValue(const QString& key, const QColor& defaultValue = QColor()) const;
    // Stores "#rrggbb", or "#aarrggbb" for a colour that is not opaque.
    Q_INVOKABLE void setColorValue(const QString& key, const QColor& value);
    // Stored texts "false", "off", "no" and "0" are false.
    Q_INVOKABLE bool boolValue(const QString& key, bool defaultValue = false) const;
    // 0, not the default, for a stored text that is no number.
    Q_INVOKABLE double numberValue(const QString& key, double defaultValue = 0) const;
    // Also removes the keys below it, as "a/b" with "a". An empty or undefined key removes nothing.
    Q_INVOKABLE void remove(const QString& key);
    // Whether the key is stored, even with a blank text.
    Q_INVOKABLE bool contains(const QString& key) const { return QSettings::contains(key); }

    void setFallbacksEnabled(bool enabled) {
        if (enabled == fallbacksEnabled())
            return;
        QSettings::setFallbacksEnabled(enabled);
        emit fallbacksEnabledChanged();
    }

    void classBegin() override;
    void componentComplete() override;

signals:
    // A value was stored; removing one emits nothing.
    void valueChanged(const QString& key);
    void fallbacksEnabledChanged();

protected:
    bool event(QEvent* event) override;

private slots:
    void onPropertyChanged();

private:
    std::vector<QMetaProperty> boundProperties() const;
    void connectProperties();
    void readProperties();
    void readObject(const QMetaProperty& property);
    void storeProperty(const QMetaProperty& property);
    void storeInnerChanges();
    void tellFailure();

    bool m_hasFailed = false;

    // By the indices of properties.
    QHash<int, QVariant> m_known; // what was last read or stored
    QHash<int, bool> m_lost;      // whether a warning has said so
};

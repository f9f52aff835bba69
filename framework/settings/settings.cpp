/*
 * Keeps a QML object's declared properties in a QSettings store. When the object is complete, the
 * change signals are connected to one slot; then stored values are written into the properties,
 * and what the store lacks is stored from them. A later signal stores its property, and is also
 * the occasion to compare those that can change without one with their last state in m_known. Both
 * ways lead to setValue, which makes values plain and drops blank ones, except that storeProperty
 * writes an emptied text past it.
 */
#include "framework/settings/settings.h"

#include "framework/base/debug.h"
#include "framework/settings/ini_format.h"
#include "framework/settings/settings_base.h"
#include "framework/settings/stored_object.h"
#include "framework/utility/damaged_json.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/json_utility.h"
#include "utility_qt/plain_value.h"

#include <QCoreApplication>
#include <QFileDevice>
#include <QJSValue>
#include <QMetaProperty>

namespace {

bool isBlankText(const QVariant& value) {
    return value.userType() == QMetaType::QString && value.toString().trimmed().isEmpty();
}

bool isBlankSetting(const QVariant& value) {
    return value.isNull() || isBlankText(value);
}

// What a declared property had when its text or its list was emptied; null if it was not. The store
// knows no empty lists.
QVariant emptiedValue(const QVariant& stored, const QVariant& declared) {
    const int type = declared.userType();
    // The empty text is not null, so readProperties takes it for a stored value and lets it
    // replace the declared one.
    if (type == QMetaType::QString && isBlankText(stored))
        return "";
    // One empty list serves both types, since readProperties converts it to the declared one.
    if ((type == QMetaType::QVariantList || type == QMetaType::QStringList) && !stored.isValid())
        return QVariantList();
    return {};
}

// Whether what it holds can become another without a signal of the property.
bool changesInside(const QMetaProperty& property) {
    return property.userType() == QMetaType::QVariant ||
           property.userType() == qMetaTypeId<QJSValue>() || StoredObject::isHeldBy(property);
}

QVariant plainValue(const QMetaProperty& property, const QObject& owner) {
    return PlainValue(property.read(&owner), PlainValue::Stays::QtTypes).value();
}

QSettings::Format checkedFormat() {
    // This must come before the default format is read, and both before QSettings is constructed,
    // so the constructor calls them among the arguments of its base.
    CheckedIni::useForDefaultStore();
    return QSettings::defaultFormat();
}

// QSettings itself takes this name for want of one, but then counts as failed for good.
QString organizationOfStore() {
    const QString name = QCoreApplication::organizationName();
    return name.isEmpty() ? "Unknown Organization" : name;
}

} // namespace

Settings::Settings(QObject* parent)
    : QSettings(checkedFormat(), UserScope, organizationOfStore(),
                QCoreApplication::applicationName(), parent) {}

Settings::~Settings() {
    // The destructor of QSettings would write the changes too, but by then nothing here could tell
    // of a failure.
    sync();
    tellFailure();
}

bool Settings::event(QEvent* event) {
    const bool writesChanges = event->type() == QEvent::UpdateRequest;
    const bool isKnown = QSettings::event(event);
    // QSettings posts itself this event to write changes later, so the status tells of that write
    // only once the base has handled it.
    if (writesChanges)
        tellFailure();
    return isKnown;
}

// QSettings tries again with each later change, but its status stays.
void Settings::tellFailure() {
    // The exchange is reached only on an AccessError, so the first failure sets the flag and later
    // ones of this object are silent.
    if (status() == AccessError && !std::exchange(m_hasFailed, true))
        qWarning(
            "The settings in %s cannot be stored. The disk may be full, or the file not be the "
            "user's.",
            qUtf8Printable(fileName()));
}

QSettings::Format Settings::jsonFormat() {
    static Format format = InvalidFormat;
    // Each registration takes one of the few places that QSettings has for formats, so the result
    // is kept for all later calls.
    if (format == InvalidFormat) {
        format = registerFormat("json", readJsonFormat, writeJsonFormat, Qt::CaseSensitive);
        qCDebug(FRAMEWORK_FILE) << Q_FUNC_INFO << int(format);
    }
    return format;
}

bool Settings::readJsonFormat(QIODevice& device, QVariantMap& map) {
    const QByteArray bytes = device.readAll();
    map = JsonUtility::toVariantMap(QString::fromUtf8(bytes));
    const auto* file = qobject_cast<const QFileDevice*>(&device);
    // An empty map may come from an empty object or from text that is no JSON, so the bytes
    // themselves must decide. For a device that is no file there is nothing to copy, and the
    // reading counts as good.
    return !map.isEmpty() || !file || keepIfDamagedJson(file->fileName(), bytes);
}

bool Settings::writeJsonFormat(QIODevice& device, const QVariantMap& map) {
    const QByteArray bytes = JsonUtility::toFormattedBytes(map);
    // QSettings would put the new file in place although the buffer's rest could not be written.
    auto* file = qobject_cast<QFileDevice*>(&device);
    if (file && FileUtility::leadsAstray(file->fileName(), FileUtility::Writing))
        return false;
    return device.write(bytes) == bytes.size() && (!file || file->flush());
}

QVariant Settings::value(const QString& key, const QVariant& defaultValue) const {
    // The default is not handed on, since QSettings would use it for a missing key but not for a
    // blank text. With " " stored and a default of 5, the result is 5.
    const QVariant stored = QSettings::value(key);
    if (stored.userType() == QMetaType::QStringList)
        return stored.toStringList(); // an emptied list may be null
    return isBlankSetting(stored) ? defaultValue : stored;
}

void Settings::remove(const QString& key) {
    if (key.isEmpty()) // QSettings takes it for all keys, which other apps may have stored
        qWarning("A setting without a key cannot be removed.");
    else
        QSettings::remove(key);
}

void Settings::setValue(const QString& key, const QVariant& value, const QVariant& defaultValue) {
    if (key.isEmpty())
        return;
    const bool isJson = format() == jsonFormat();
    const PlainValue stored(value,
                            isJson ? PlainValue::Stays::Nothing : PlainValue::Stays::QtTypes);
    if (stored.isRefused()) {
        qWarning().noquote() << "The setting" << key << "cannot be stored:" << stored.refusal();
        return;
    }
    const QVariant& plain = stored.value();
    // Tested on the plain value, as that is what would be stored. With a default of 2, setting 2
    // removes the key and setting 3 stores it.
    if (isBlankSetting(plain) ||
        (!defaultValue.isNull() && plain == JsonUtility::unwrapped(defaultValue))) {
        remove(key);
        return;
    }
    // In UTC a date stays the same moment when the time zone changes between two runs: 8:00 at one
    // hour ahead of UTC is kept as 7:00.
    QSettings::setValue(key, JsonUtility::withUtcDates(plain));
    emit valueChanged(key);
}

QColor Settings::colorValue(const QString& key, const QColor& defaultValue) const {
    return value(key, defaultValue).value<QColor>();
}

void Settings::setColorValue(const QString& key, const QColor& value) {
    setValue(key, SettingsBase::colorName(value));
}

bool Settings::boolValue(const QString& key, bool defaultValue) const {
    const QVariant stored = value(key, defaultValue);
    const QString text = stored.toString().trimmed().toLower();
    // A QVariant takes texts other than "0", "false" and the empty one for true, so "No" needs the
    // comparison with the lowered text.
    return stored.toBool() && text != "off" && text != "no";
}

double Settings::numberValue(const QString& key, double defaultValue) const {
    return value(key, defaultValue).toReal();
}

void Settings::classBegin() {
    qCDebug(FRAMEWORK_FILE) << Q_FUNC_INFO;
}

void Settings::componentComplete() {
    qCDebug(FRAMEWORK_FILE) << Q_FUNC_INFO;
    // The signals are connected first, so a value that readProperties writes already reaches
    // onPropertyChanged, as do the changes that follow from it in other properties.
    connectProperties();
    readProperties();
}

std::vector<QMetaProperty> Settings::boundProperties() const {
    const QMetaObject* meta = metaObject();
    std::vector<QMetaProperty> properties;
    // Without declared properties, propertyOffset is the index of `path`. The count of Settings'
    // own properties as lower bound makes the range empty then, so `path` and `fallbacksEnabled`
    // are not stored.
    for (int i = std::max(meta->propertyOffset(), staticMetaObject.propertyCount());
         i < meta->propertyCount(); ++i)
        properties.push_back(meta->property(i));
    return properties;
}

void Settings::connectProperties() {
    qCDebug(FRAMEWORK_FILE) << Q_FUNC_INFO;
    const int slot = metaObject()->indexOfSlot("onPropertyChanged()");
    for (const QMetaProperty& property : boundProperties()) {
        if (!property.hasNotifySignal())
            continue;
        qCDebug(FRAMEWORK_FILE) << Q_FUNC_INFO << property.propertyIndex() << property.name()
                                << slot;
        QMetaObject::connect(this, property.notifySignalIndex(), this, slot);
    }
}

void Settings::readProperties() {
    qCDebug(FRAMEWORK_FILE) << Q_FUNC_INFO;
    for (const QMetaProperty& property : boundProperties()) {
        const QVariant current = JsonUtility::unwrapped(property.read(this));
        QVariant stored = value(property.name());
        // value() gives null for a missing key and for a blank text alike; contains() tells them
        // apart, so that a text the user emptied does not become the declared one again.
        if (stored.isNull() && contains(property.name()))
            stored = emptiedValue(QSettings::value(property.name()), current);
        // A `var` holds any type: its 0 must not round a stored 0.5.
        const bool fits = property.userType() == QMetaType::QVariant || !current.isValid() ||
                          stored.convert(current.userType());
        // The conversion above has changed `stored` in place: for an int property, "12" from the
        // file is compared and written as 12. If it fails, the declared value stays.
        if (StoredObject::isHeldBy(property))
            readObject(property);
        else if (!stored.isNull() && fits && stored != current)
            property.write(this, stored);
        // An object goes through storeProperty for the sake of its warning. Other values go to
        // setValue, which leaves a blank declared text out of the store.
        if (StoredObject::isHeldBy(property) && !contains(property.name()))
            storeProperty(property);
        else if (current.isValid() && !contains(property.name()))
            setValue(property.name(), current);
        // Noted after the stored value is in place; otherwise storeInnerChanges would take the
        // reading for a change.
        if (changesInside(property))
            m_known[property.propertyIndex()] = plainValue(property, *this);
    }
}

void Settings::readObject(const QMetaProperty& property) {
    const QVariant stored = value(property.name());
    if (stored.userType() != QMetaType::QVariantMap || stored == plainValue(property, *this))
        return;
    if (QObject* const object = StoredObject::make(property, stored.toMap(), *this))
        property.write(this, QVariant::fromValue(object));
}

void Settings::storeProperty(const QMetaProperty& property) {
    const QVariant value = JsonUtility::unwrapped(property.read(this));
    // Noted before storing, so that a refused value is not tried again with every later change,
    // and a handler of valueChanged that synchronizes finds nothing new here.
    if (changesInside(property))
        m_known[property.propertyIndex()] = plainValue(property, *this);
    if (isBlankText(value)) {
        // Without the key, the declared text would be back at the next start.
        QSettings::setValue(property.name(), "");
        emit valueChanged(property.name());
        return;
    }
    setValue(property.name(), value);
    // Asked after setValue, which may have removed the key; then nothing is stored that could fail
    // to come back.
    if (StoredObject::isHeldBy(property) && !StoredObject::canMake(property) &&
        contains(property.name()) && !std::exchange(m_lost[property.propertyIndex()], true))
        qWarning(
            "The setting %s is stored, but will not come back: its type has no json to make it "
            "from.",
            property.name());
}

// No signal tells of them. What could not be stored, such as a whole page, is not read again.
void Settings::storeInnerChanges() {
    for (const QMetaProperty& property : boundProperties()) {
        const QVariant known = m_known.value(property.propertyIndex());
        // After `push(2)` on a stored [1], m_known still has [1] while the property reads as [1,
        // 2], so it is stored. Properties not yet read have no known value and are passed over.
        if (known.isValid() && known != plainValue(property, *this))
            storeProperty(property);
    }
}

void Settings::synchronize() {
    // Must come before sync(), or changes within arrays and objects would miss this write.
    storeInnerChanges();
    sync();
    tellFailure();
}

void Settings::onPropertyChanged() {
    // All properties share this slot, so the signal's name tells which one changed: "girthChanged"
    // gives "girth". The index is valid only while a signal is being delivered, so this must not
    // be called directly.
    const QByteArray name =
        metaObject()->method(senderSignalIndex()).name().chopped(qstrlen("Changed"));
    storeProperty(metaObject()->property(metaObject()->indexOfProperty(name)));
    storeInnerChanges();
}

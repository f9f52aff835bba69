#include "framework/settings/ini_format.h"

#include "framework/settings/ini_values.h"
#include "utility_qt/file_utility.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QFile>
#include <QGeoCoordinate>
#include <QTemporaryDir>
#include <QTextCodec>

#include <atomic>
#include <optional>
#include <sys/mman.h>

namespace {

// QSettings locks a file by its name while it calls a format. Behind this, the name is another.
constexpr char otherWayToRoot[] = "/proc/self/root";

// Qt writes every group that is named "general" in some spelling as "[%General]", but reads back
// what stands there. So other spellings are written behind this mark, which is then taken out.
constexpr QChar spelledGroupMark(0xFFFE);

bool isInSpelledGeneralGroup(const QString& key) {
    return key.startsWith("general/", Qt::CaseInsensitive) && !key.startsWith("General/");
}

QString pathOfIniDevice(QIODevice& device) {
    return static_cast<QFileDevice&>(device).fileName();
}

// The text that UTF-8 bytes stand for; none when they are something else.
std::optional<QString> utf8Text(const QByteArray& bytes) {
    QTextCodec::ConverterState state;
    const QString text =
        QTextCodec::codecForName("UTF-8")->toUnicode(bytes.constData(), bytes.size(), &state);
    return state.invalidChars || state.remainingChars ? std::nullopt : std::optional(text);
}

// Qt takes the letters of a text for Latin-1. It writes none but ASCII itself, but people and
// editors write UTF-8.
bool isHandWrittenUtf8(const QString& path) {
    const QByteArray text = FileUtility::readFile(path);
    return !std::all_of(text.begin(), text.end(), [](char each) { return uchar(each) < 0x80; }) &&
           utf8Text(text);
}

// Reads all values, which are written in Qt's way again.
void readAsUtf8(QSettings& store) {
    store.setIniCodec("UTF-8");
    store.allKeys();
    store.setIniCodec(static_cast<QTextCodec*>(nullptr));
}

// A text that QSettings reads as a file, without room on a disk.
class MemoryFile {
public:
    explicit MemoryFile(const QByteArray& text)
        : descriptor_(memfd_create("settings", MFD_CLOEXEC)) {
        if (!file_.open(descriptor_, QIODevice::WriteOnly, QFileDevice::AutoCloseHandle))
            return;
        // Qt takes a name that it has read before, of the same size and time, for the same file.
        static std::atomic<qint64> nextTime = 1;
        isWhole_ = file_.write(text) == text.size() && file_.flush() &&
                   file_.setFileTime(QDateTime::fromSecsSinceEpoch(nextTime++),
                                     QFileDevice::FileModificationTime);
    }

    bool isWhole() const { return isWhole_; }
    QString path() const { return "/proc/self/fd/" + QString::number(descriptor_); }

private:
    const int descriptor_;
    QFile file_;
    bool isWhole_ = false;
};

// By their keys, the values in a store on a marked text.
QVariantMap markedValuesIn(QSettings& store, bool isUtf8) {
    if (isUtf8)
        readAsUtf8(store);
    QVariantMap values;
    for (const QString& key : store.allKeys()) {
        if (!store.contains(key)) // a hand-written key with "//" in it
            continue;
        // Qt's codec is for values only.
        const QByteArray bytes = key.toLatin1();
        const bool isMisread = isUtf8 && QString::fromLatin1(bytes) == key;
        values.insert(isMisread ? utf8Text(bytes).value_or(key) : key, store.value(key));
    }
    return values;
}

// A value that can't be decoded is left out, so that the app gets its default.
bool readCheckedIni(QIODevice& device, QVariantMap& map) {
    const QString path = pathOfIniDevice(device);
    const MemoryFile text(IniValues::marked(device.readAll()));
    if (!text.isWhole())
        return false;
    QSettings file(text.path(), QSettings::IniFormat);
    const QVariantMap values = markedValuesIn(file, isHandWrittenUtf8(path));
    for (auto entry = values.begin(); entry != values.end(); ++entry) {
        const std::optional<QVariant> value = IniValues::decoded(*entry);
        // Qt writes a value that isn't there and an empty list in one way. This is both.
        constexpr QVariant::Type emptyList = QVariant::StringList;
        if (value)
            map.insert(entry.key(), value->isValid() ? *value : QVariant(emptyList));
        else
            qWarning("The value of \"%s\" in %s cannot be read.", qUtf8Printable(entry.key()),
                     qUtf8Printable(path));
    }
    return file.status() != QSettings::AccessError;
}

// What Qt would make of the file `path` with the values of `map`; none when the disk is too full.
std::optional<QByteArray> wholeIniText(const QString& path, QVariantMap map) {
    const QTemporaryDir scratch(QFileInfo(path).path() + "/.partial-XXXXXX");
    if (!scratch.isValid())
        return {};
    // Starting from the old text keeps the keys that the map cannot hold.
    QFile copy(scratch.filePath("settings.ini"));
    const QByteArray old = IniValues::marked(FileUtility::readFile(path));
    if (!copy.open(QIODevice::WriteOnly) || copy.write(old) != old.size() || !copy.flush())
        return {};
    copy.close();

    QSettings store(copy.fileName(), QSettings::IniFormat);
    const QVariantMap oldValues = markedValuesIn(store, isHandWrittenUtf8(path));
    for (auto entry = oldValues.begin(); entry != oldValues.end(); ++entry)
        if (!map.contains(entry.key()) && !IniValues::decoded(*entry))
            map.insert(entry.key(), *entry);
    for (const QString& key : store.allKeys())
        if (!map.contains(key) || isInSpelledGeneralGroup(key))
            store.remove(key);
    for (auto entry = map.begin(); entry != map.end(); ++entry)
        store.setValue(isInSpelledGeneralGroup(entry.key()) ? spelledGroupMark + entry.key()
                                                            : entry.key(),
                       entry.value());
    // Sections are sorted: the text is whole when it ends with this one.
    store.setValue(QChar(0xFFFF) + QString("/end"), 1);
    const QByteArray lastSection = "[%UFFFF]\nend=1\n";
    store.sync();

    QByteArray text = FileUtility::readFile(copy.fileName());
    if (!text.endsWith(lastSection))
        return {};
    text.chop(lastSection.size() + 1); // and the blank line
    return IniValues::unmarked(text.prepend('\n').replace("\n[%UFFFE", "\n[%").mid(1));
}

bool writeCheckedIni(QIODevice& device, const QVariantMap& map) {
    if (FileUtility::leadsAstray(pathOfIniDevice(device), FileUtility::Writing))
        return false;
    const std::optional<QByteArray> text = wholeIniText(pathOfIniDevice(device), map);
    return text && device.write(*text) == text->size() && static_cast<QFileDevice&>(device).flush();
}

// Qt's own format where there can be no other.
QSettings::Format registerCheckedIni(const QString& extension, QSettings::Format usual) {
    // Apps may have coordinates without Qt's module for them, which would do this.
    qRegisterMetaTypeStreamOperators<QGeoCoordinate>("QGeoCoordinate");
    const QSettings::Format format =
        QFileInfo(otherWayToRoot).isDir()
            ? QSettings::registerFormat(extension, readCheckedIni, writeCheckedIni)
            : QSettings::InvalidFormat;
    return format == QSettings::InvalidFormat ? usual : format;
}

// While an app has the default store.
std::optional<QSettings::Format> formatBesideApp;

QString folderOfStores(QSettings::Format format, QSettings::Scope scope) {
    return QFileInfo(QSettings(format, scope, "Kartix").fileName()).path();
}

} // namespace

QSettings::Format CheckedIni::formatFor(const QString& path) {
    static const QSettings::Format format = registerCheckedIni("ini", QSettings::IniFormat);
    return path.startsWith(':') ? QSettings::IniFormat : format; // resources are only read
}

void CheckedIni::useForDefaultStore() {
    const QSettings::Format usual = QSettings::defaultFormat();
    if (usual != QSettings::NativeFormat && usual != QSettings::IniFormat)
        return;
    const QSettings::Format format =
        registerCheckedIni(usual == QSettings::NativeFormat ? "conf" : "ini", usual);
    for (const QSettings::Scope scope : {QSettings::UserScope, QSettings::SystemScope})
        if (const QString folder = folderOfStores(usual, scope);
            folder != folderOfStores(format, scope))
            QSettings::setPath(format, scope, folder);
    QSettings::setDefaultFormat(format);
}

QSettings::Format CheckedIni::programFormat() {
    useForDefaultStore();
    return formatBesideApp.value_or(QSettings::defaultFormat());
}

void CheckedIni::separateAppStore(const QString& name) {
    const QSettings::Format shared = programFormat();
    static const QSettings::Format own = registerCheckedIni("conf", shared);
    if (own == shared)
        return;
    const auto pathIn = [](QSettings::Format format) {
        return QSettings(format, QSettings::UserScope, QCoreApplication::organizationName(),
                         QCoreApplication::applicationName())
            .fileName();
    };
    const auto pathBelow = [&](const QString& folder) {
        QSettings::setPath(own, QSettings::UserScope, folder);
        return pathIn(own);
    };
    const QString program = pathIn(shared);
    const QString folder = QFileInfo(program).path() + '/' + QCoreApplication::applicationName();
    // Apps that were started from within their folder once had this one together.
    const QString common = pathBelow(folder);
    const QString first = QFileInfo::exists(common) ? common : program;
    const QString app = pathBelow(folder + '/' + name);
    QSettings::setPath(own, QSettings::SystemScope, folderOfStores(shared, QSettings::SystemScope));
    if (!QFileInfo::exists(app) && QFileInfo::exists(first) &&
        !(FileUtility::mkpath(QFileInfo(app).path()) && QFile::copy(first, app)))
        qWarning("The app's settings cannot be copied to %s", qUtf8Printable(app));
    formatBesideApp = shared;
    QSettings::setDefaultFormat(own);
}

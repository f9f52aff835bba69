#include "framework/app/app_info.h"

#include "framework/base/debug.h"
#include "framework/utility/damaged_json.h"
#include "framework/utility/enum_utility.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/json_utility.h"
#include "utility_qt/plain_value.h"
#include "utility_qt/string_utility.h"

#include <QDirIterator>

namespace {

const QString itemKeyPrefix = "itemInfo/";

// What cannot be stored leaves the member as it is.
void store(const QVariant& value, const QString& key, QVariantMap& info) {
    const PlainValue plain(value);
    if (plain.isRefused())
        qWarning().noquote() << "An app's" << key << "cannot be stored:" << plain.refusal();
    else if (plain.value().userType() == QMetaType::QDateTime)
        info[key] = plain.value().toDateTime().toMSecsSinceEpoch();
    else
        info[key] = plain.value();
}

QDateTime timeOf(const QVariant& milliseconds) {
    return QDateTime::fromMSecsSinceEpoch(milliseconds.toLongLong());
}

} // namespace

AppInfo::AppInfo(QObject* parent) : VelmoraObject(parent) {}

AppInfo::AppInfo(const QString& path, QObject* parent) : VelmoraObject(parent) {
    setPath(path);
}

AppInfo::AppInfo(const QUrl& url, QObject* parent)
    : AppInfo(FileUtility::resolvedPath(url), parent) {}

AppInfo::AppInfo(const QVariantMap& itemInfo, QObject* parent)
    : VelmoraObject(parent), m_itemInfo(itemInfo) {}

QString AppInfo::itemId() const {
    const QString id = itemText("id");
    return StringUtility::isPlainId(id) ? id : QString();
}

QString AppInfo::storeName() const {
    return isPublished() ? itemId() : QDir(path()).dirName();
}

bool AppInfo::exists(const QString& path) {
    const QFileInfo entry(path.startsWith("qrc:") ? path.mid(3) : path);
    if (entry.isDir())
        return QFileInfo::exists(entry.filePath() + "/appinfo.json");
    return entry.suffix().toLower() == "qml" || QFileInfo::exists(entry.path() + "/appinfo.json");
}

void AppInfo::setPath(const QString& path) {
    const QFileInfo entry(FileUtility::resolvedPath(path));
    const bool isFile = !entry.filePath().isEmpty() && !entry.isDir();
    const bool isItemFile = isFile && entry.suffix().toLower() == "json";
    m_path = isFile ? entry.path() : entry.filePath();
    m_thumbnailName = isItemFile ? entry.baseName() + ".png" : "thumbnail.png";
    m_isLocal = !m_path.isEmpty() && QFileInfo::exists(filePath("appinfo.json"));
    m_isUpdateAvailable = m_isUpdatedLocally = false;
    readFiles(isItemFile ? entry.filePath() : filePath("iteminfo.json"));
    if (isFile && !isItemFile)
        m_appInfo["mainFile"] = entry.fileName();
    emit pathChanged();
    announceContent();
}

QUrl AppInfo::pathUrl() const {
    return FileUtility::pathUrl(m_path);
}

void AppInfo::setPathUrl(const QUrl& url) {
    setPath(FileUtility::resolvedPath(url));
}

QString AppInfo::filePath(const QString& fileName) const {
    if (m_path.isEmpty())
        return {};
    if (fileName.isEmpty())
        return m_path;
    if (fileName.startsWith('/') || fileName.startsWith(":/"))
        return fileName;
    return m_path.endsWith('/') ? m_path + fileName : m_path + '/' + fileName;
}

void AppInfo::readFiles(const QString& itemFilePath) {
    m_itemInfo = JsonUtility::readFile(itemFilePath);
    m_appInfo = JsonUtility::readFile(filePath("appinfo.json"));
    m_localInfo = JsonUtility::readFile(filePath(".info.json"));
    if (m_path.isEmpty())
        return;
    if (!m_appInfo.contains("type"))
        m_appInfo.insert("type", typeString());
    if (!m_appInfo.contains("mainFile"))
        m_appInfo.insert("mainFile", mainFile());
}

void AppInfo::refresh() {
    if (!m_path.isEmpty())
        readFiles(filePath("iteminfo.json"));
    announceContent();
}

void AppInfo::announceContent() {
    for (const auto changed :
         {&AppInfo::itemIdChanged, &AppInfo::titleChanged, &AppInfo::snippetChanged,
          &AppInfo::descriptionChanged, &AppInfo::tagsChanged, &AppInfo::thumbnailChanged,
          &AppInfo::createdChanged, &AppInfo::modifiedChanged, &AppInfo::statusChanged,
          &AppInfo::requirementChanged, &AppInfo::dependenciesChanged, &AppInfo::propertiesChanged,
          &AppInfo::itemInfoChanged, &AppInfo::licenseInfoChanged,
          &AppInfo::accessInformationChanged, &AppInfo::versionChanged, &AppInfo::ownerChanged,
          &AppInfo::pinnedChanged})
        emit(this->*changed)();
}

void AppInfo::write() {
    qCDebug(FRAMEWORK_CORE) << Q_FUNC_INFO;
    writeFile("appinfo.json", m_appInfo);
    writeFile(".info.json", m_localInfo);
    writeFile("iteminfo.json", m_itemInfo);
}

void AppInfo::writeFile(const QString& fileName, const QVariantMap& content) const {
    const QString path = filePath(fileName);
    if (!m_isLocal) // a portal's entry has no folder, and the token in its "thumbnailUrl"
        qCCritical(FRAMEWORK_CORE) << Q_FUNC_INFO << "Not a local app";
    else if (!keepIfDamagedJson(path, FileUtility::readFile(path)) ||
             !JsonUtility::writeFile(path, content))
        qCCritical(FRAMEWORK_CORE) << Q_FUNC_INFO << "Error writing:" << path;
}

bool AppInfo::isValid() const {
    return QFileInfo::exists(filePath("appinfo.json")) &&
           QFileInfo::exists(filePath("iteminfo.json"));
}

bool AppInfo::isEditable() const {
    return std::ranges::all_of(QStringList{"", "appinfo.json", "iteminfo.json"},
                               [this](const QString& name) {
                                   const QFileInfo entry(filePath(name));
                                   return entry.isNativePath() && entry.isWritable();
                               });
}

QUrl AppInfo::contentUrl(const QString& fileName) const {
    const QString path = fileName.isEmpty() ? QString() : filePath(fileName);
    if (path.isEmpty())
        return {};
    return path.startsWith(':') ? QUrl("qrc" + path)
                                : QUrl::fromLocalFile(QFileInfo(path).absoluteFilePath());
}

QVariant AppInfo::value(const QString& key, const QVariant& defaultValue) const {
    return key.startsWith(itemKeyPrefix)
               ? itemInfoValue(key.mid(itemKeyPrefix.size()), defaultValue)
               : appInfoValue(key, defaultValue);
}

void AppInfo::setValue(const QString& key, const QVariant& value) {
    if (key.startsWith(itemKeyPrefix))
        return setItemInfoValue(key.mid(itemKeyPrefix.size()), value);
    setAppInfoValue(key, value);
    if (key == "properties")
        emit propertiesChanged();
}

QVariant AppInfo::propertyValue(const QString& name, const QVariant& defaultValue) const {
    return properties().value(name, defaultValue);
}

void AppInfo::setAppInfoValue(const QString& key, const QVariant& value) {
    store(value, key, m_appInfo);
}

int AppInfo::versionPart(const char* name, int defaultValue) const {
    return appInfoValue("version").toMap().value(name, defaultValue).toInt();
}

void AppInfo::setVersionPart(const char* name, int present, int value) {
    if (value == present)
        return;
    QVariantMap version = appInfoValue("version").toMap();
    version[name] = value;
    m_appInfo["version"] = version;
    emit versionChanged();
}

QString AppInfo::version() const {
    return QString("%1.%2.%3").arg(majorVersion()).arg(minorVersion()).arg(microVersion());
}

AppInfo::AppType AppInfo::type() const {
    if (const QVariant stated = appInfoValue("type"); !stated.isNull())
        return AppType(EnumUtility::enumValue(QMetaEnum::fromType<AppType>(), stated, Unknown));
    const QStringList keywords = itemInfoValue("typeKeywords").toStringList();
    if (keywords.contains("template", Qt::CaseInsensitive))
        return Template;
    return keywords.contains("tool", Qt::CaseInsensitive) ? Tool : App;
}

QString AppInfo::typeString() const {
    return EnumUtility::enumValueName(QMetaEnum::fromType<AppType>(), type());
}

QVariantList AppInfo::dependencies() const {
    QVariantList list;
    for (const QVariant& entry : appInfoValue("dependencies").toList()) {
        if (entry.userType() == QMetaType::QString)
            list += QVariantMap{{"itemId", entry}, {"name", entry}};
        else if (entry.userType() == QMetaType::QVariantMap)
            list += entry;
    }
    return list;
}

void AppInfo::setDependencies(const QVariantList& dependencies) {
    store(dependencies, "dependencies", m_appInfo);
    emit dependenciesChanged();
}

void AppInfo::setItemInfo(const QVariantMap& itemInfo) {
    m_itemInfo = itemInfo;
    announceContent();
}

void AppInfo::setItemInfoValue(const QString& key, const QVariant& value) {
    static const QHash<QString, void (AppInfo::*)()> changes{
        {"id", &AppInfo::itemIdChanged},
        {"title", &AppInfo::titleChanged},
        {"owner", &AppInfo::ownerChanged},
        {"snippet", &AppInfo::snippetChanged},
        {"description", &AppInfo::descriptionChanged},
        {"licenseInfo", &AppInfo::licenseInfoChanged},
        {"accessInformation", &AppInfo::accessInformationChanged},
        {"tags", &AppInfo::tagsChanged}};
    store(value, key, m_itemInfo);
    if (const auto changed = changes.value(key))
        emit(this->*changed)();
    if (key == "id")
        emit statusChanged(); // for `isPublished`
    emit itemInfoChanged();
}

void AppInfo::setItemText(const QString& key, const QString& text) {
    if (text != itemText(key))
        setItemInfoValue(key, text);
}

void AppInfo::setTags(const QStringList& tags) {
    QStringList trimmed;
    for (const QString& tag : tags)
        trimmed += tag.trimmed();
    trimmed.removeAll({});
    setItemInfoValue("tags", trimmed);
}

QDateTime AppInfo::created() const {
    return timeOf(itemInfoValue("created"));
}

QDateTime AppInfo::modified() const {
    if (!m_isLocal)
        return timeOf(itemInfoValue("modified"));
    QDateTime newest;
    for (QDirIterator files(m_path, QDir::Files); files.hasNext();)
        if (!files.next().endsWith(".user", Qt::CaseInsensitive))
            newest = std::max(newest, files.fileInfo().lastModified());
    return newest;
}

QUrl AppInfo::thumbnail() const {
    if (m_appletThumbnail)
        return *m_appletThumbnail;
    if (m_isLocal && QFileInfo::exists(filePath(m_thumbnailName)))
        return contentUrl(m_thumbnailName);
    // A local item's description has come from a server, which must not have files read.
    const QUrl url = itemInfoValue("thumbnailUrl").toUrl();
    return m_isLocal && !FileUtility::isUrl(url) ? QUrl() : url;
}

void AppInfo::setAppletThumbnail(const QUrl& url) {
    m_appletThumbnail = url;
    emit thumbnailChanged();
}

void AppInfo::statusUpdate(const QVariantMap& portalItem) {
    qint64 lead = 0; // files are stamped in whole seconds
    if (portalItem.isEmpty())
        qCWarning(FRAMEWORK_CORE) << Q_FUNC_INFO << "Cache entry empty";
    else
        lead =
            modified().toSecsSinceEpoch() - timeOf(portalItem.value("modified")).toSecsSinceEpoch();
    m_isUpdateAvailable = lead < 0;
    m_isUpdatedLocally = lead > 0;
    emit statusChanged();
}

void AppInfo::setPinned(bool isPinned) {
    if (isPinned == pinned())
        return;
    m_localInfo["pinned"] = isPinned;
    writeFile(".info.json", m_localInfo);
    emit pinnedChanged();
}

QString AppInfo::sortKey() const {
    return m_isLocal || isPublished() ? title().toLower() : QString();
}

#include "framework/player/app_view.h"

#include "framework/app/app.h"
#include "framework/base/debug.h"
#include "framework/base/version.h"
#include "framework/core/environment.h"
#include "framework/settings/ini_format.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/secret_utility.h"

#include <QCoreApplication>
#include <QJsonDocument>
#include <QLibraryInfo>
#include <QQmlContext>
#include <QStandardPaths>
#include <QTemporaryDir>

namespace {

// Apps once shared their databases, and nobody knows whose those are. So one without any of its own
// begins with a copy of them all. False if that cannot be made.
bool takeSharedDatabases(const QDir& shared, const QString& own) {
    const QDir databases(shared.filePath("Databases"));
    if (!databases.exists() || QFileInfo::exists(own))
        return true;
    QTemporaryDir copy(shared.filePath(".copy-XXXXXX"));
    bool isWhole = copy.isValid() && QDir(copy.path()).mkdir("Databases");
    for (const QString& file : databases.entryList(QDir::Files))
        isWhole =
            isWhole && QFile::copy(databases.filePath(file), copy.filePath("Databases/" + file));
    const bool isMoved = isWhole && QDir().rename(copy.path(), own);
    copy.setAutoRemove(!isMoved);
    if (isMoved || QFileInfo::exists(own))
        return true;
    qWarning("The app's databases cannot be copied to %s", qUtf8Printable(own));
    return false;
}

} // namespace

AppView::AppView(AppletsPlayer* player, QWindow* parent) : QQuickView(parent), m_player(player) {
    connect(
        engine(), &QQmlEngine::quit, this, [this] { end(0); }, Qt::QueuedConnection);
    connect(engine(), &QQmlEngine::exit, this, &AppView::end, Qt::QueuedConnection);
    connect(engine(), &QQmlEngine::warnings, this, &AppView::onWarnings);
    engine()->setOutputWarningsToStandardError(!player); // or each would be logged twice
    engine()->setUiLanguage(QLocale().bcp47Name());
    connect(engine(), &QJSEngine::uiLanguageChanged, this, [this] {
        translate();
        engine()->retranslate();
    });
    setResizeMode(SizeRootObjectToView);
    addImportPath("qml", true);
    addImportPath(":/imports", false);
    if (!player)
        return;
    rootContext()->setContextProperty("player", player);
    if (const AppletsCommandLineParser& parser = player->commandLineParser();
        !parser.optionNames().isEmpty())
        for (const QString& path : parser.importPaths())
            addImportPath(QDir(path).absolutePath(), true);
}

// The app goes while its warnings can still be heard, and nobody listens to what comes after.
AppView::~AppView() {
    setSource({});
    engine()->disconnect(this);
}

void AppView::end(int exitCode) {
    const QPointer<AppView> alive(this);
    close();
    if (alive)
        emit appEnded(exitCode);
}

QString AppView::adjustPath(const QString& path) {
    if (QDir::isRelativePath(path))
        for (const char* separator : {"/../", "/"})
            if (const QString candidate = QCoreApplication::applicationDirPath() + separator + path;
                QFileInfo::exists(candidate))
                return candidate;
    return path;
}

void AppView::addImportPath(const QString& path, bool check) {
    const QString adjusted = adjustPath(path);
    // The view's own "qml" must not be one that happens to lie in the current folder.
    if (check && (QDir::isRelativePath(adjusted) || !QFileInfo::exists(adjusted))) {
        qCDebug(FRAMEWORK_CORE) << Q_FUNC_INFO << "Path doesn't exist" << path;
        return;
    }
    qCDebug(FRAMEWORK_CORE) << Q_FUNC_INFO << path;
    engine()->addImportPath(adjusted);
}

// With Qt's own texts, as QQmlApplicationEngine does it.
void AppView::translate() {
    m_translators.clear();
    const QString chosen = engine()->uiLanguage();
    // The user's own may have others to fall back on.
    QLocale language =
        chosen.isEmpty() || chosen == QLocale().bcp47Name() ? QLocale() : QLocale(chosen);
    if (language.language() == QLocale::C) // which calls itself "en", but finds no "qml_en.qm"
        language = QLocale("en");
    const std::pair<QString, QString> sources[] = {
        {"qtbase", QLibraryInfo::location(QLibraryInfo::TranslationsPath)},
        {"qml", m_appFolder + "/i18n"}};
    for (const auto& [name, folder] : sources) {
        auto translator = std::make_unique<QTranslator>();
        if (translator->load(language, name, "_", folder, ".qm") &&
            QCoreApplication::installTranslator(translator.get()))
            m_translators.push_back(std::move(translator));
    }
}

void AppView::giveOwnStores(const QString& name) {
    CheckedIni::separateAppStore(name);
    const QDir shared(QStandardPaths::writableLocation(QStandardPaths::AppLocalDataLocation) +
                      "/QML/OfflineStorage");
    const QString own = shared.filePath(name);
    engine()->setOfflineStoragePath(takeSharedDatabases(shared, own) ? own : shared.path());
}

bool AppView::loadApplet(const QString& path) {
    rootContext()->setContextProperty("productVersion", velmoraVersion);
    rootContext()->setContextProperty("buildNum", velmoraVersion);
    setSource({});
    engine()->clearComponentCache();
    const QString resolved = AppletsPlayer::absolutePath(path);
    if (!AppInfo::exists(resolved))
        return false;

    qCDebug(FRAMEWORK_CORE) << Q_FUNC_INFO << "Instantiate applet:" << path;
    const AppInfo info(resolved);
    if (const QString name = info.storeName();
        m_player && m_player->keepsAppsApart() && !name.isEmpty())
        giveOwnStores(name);
    // Some modules read theirs when they are imported, as Qt Quick Controls does its style.
    Environment::setValues(info.appInfoValue("environment").toMap(), true);
    if (const QString file = info.path() + "/appinfo.json";
        QFileInfo::exists(file) && !QJsonDocument::fromJson(FileUtility::readFile(file)).isObject())
        qCWarning(FRAMEWORK_PLAYER) << "Not a JSON object:" << file;
    const QVariantMap desktop = info.value("display").toMap().value("desktop").toMap();
    const QSize minimum(desktop.value("minimumWidth").toInt(),
                        desktop.value("minimumHeight").toInt());
    qCDebug(FRAMEWORK_CORE) << Q_FUNC_INFO << "minimum size" << minimum.width() << "x"
                            << minimum.height();
    if (minimum.width() > 0)
        setMinimumWidth(minimum.width());
    if (minimum.height() > 0)
        setMinimumHeight(minimum.height());
    qCDebug(FRAMEWORK_CORE) << Q_FUNC_INFO << "Applet source:" << info.source();
    m_appFolder = info.path();
    translate();
    setSource(info.source());
    // For an app without a size, Qt makes the window as large as its minimum: 0 high with just a
    // width.
    if (const QSize least = minimumSize(); size().isEmpty() && least.isEmpty() && !least.isNull())
        resize(qMax(least.width(), least.height()), qMax(least.width(), least.height()));
    else if (!size().isEmpty())
        resize(size().expandedTo(least)); // not every window manager sees to it
    return true;
}

void AppView::showView() {
    if (m_player && m_player->commandLineParser().frameless())
        setFlags(Qt::FramelessWindowHint);
    const Qt::WindowState state =
        m_player ? m_player->commandLineParser().showState() : Qt::WindowActive;
    if (state == Qt::WindowActive)
        return show();
    setWindowState(state);
    setVisible(true);
}

App* AppView::appComponent() const {
    return qobject_cast<App*>(rootObject());
}

void AppView::onWarnings(const QList<QQmlError>& warnings) {
    if (!m_player)
        return;
    for (const QQmlError& warning : warnings) // that of a picture holds its URL, token and all
        qCWarning(FRAMEWORK_PLAYER) << "Object:" << warning.object()
                                    << "Text:" << SecretUtility::masked(warning.toString());
}

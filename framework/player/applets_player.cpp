/*
 * Brings an app from a path to a shown window and keeps the one player of the process in a
 * property of the application object. start() parses the command line and sets the home folder,
 * startApplet() chooses between the given path and the default, and createAppView() loads and
 * shows the view. The constructor registers the player and the destructor removes it, so players
 * may follow one another but not overlap. The application object must exist before a player is
 * made.
 */
#include "framework/player/applets_player.h"

#include "framework/base/debug.h"
#include "framework/network/network.h"
#include "framework/player/app_view.h"
#include "utility_qt/file_utility.h"

#include <QGuiApplication>
#include <QMetaMethod>

namespace {

constexpr char playerProperty[] = "AppletsPlayer";

AppletsPlayer* registeredPlayer() {
    return qApp ? qApp->property(playerProperty).value<AppletsPlayer*>() : nullptr;
}

bool isThere(const QString& path) {
    return QFileInfo::exists(AppletsPlayer::absolutePath(path));
}

} // namespace

AppletsPlayer::AppletsPlayer(QObject* parent) : VelmoraObject(parent) {
    AppletsRuntime::initialize(this);
    qCDebug(FRAMEWORK_PLAYER) << Q_FUNC_INFO << "Settings:" << AppletsPlayerSettings().fileName();
}

AppletsPlayer::~AppletsPlayer() {
    qCDebug(FRAMEWORK_PLAYER) << Q_FUNC_INFO;
    // setAppletsPlayer() may have registered another player meanwhile, which must stay. Without an
    // application object registeredPlayer() is null, so qApp isn't touched.
    if (registeredPlayer() == this)
        qApp->setProperty(playerProperty, {});
}

QString AppletsPlayer::absolutePath(const QString& path) {
    if (path.isEmpty())
        return {};
    const QFileInfo given(FileUtility::expandedPath(path));
    // cleanPath() works on the text alone. With /a/link leading to /c/d, it makes /a/b of
    // /a/link/../b, while the file system finds /c/b; the comparison notices that.
    const QString clean = QDir::cleanPath(given.absoluteFilePath());
    // What is above a link isn't above the folder to which it leads.
    return QFileInfo(clean) == given ? clean : given.canonicalFilePath();
}

int AppletsPlayer::start(QGuiApplication& application, const QString& path) {
    commandLineParser().process(application);
    if (const QString home = commandLineParser().homePath(); !home.isEmpty()) {
        application.setProperty("userHomePath", QDir(home).absolutePath());
        FileUtility::setHomePath(QDir(home).absolutePath());
    }
    showSplashScreen(application, {});
    const int exitCode = startApplet(path) ? 0 : -1;
    closeSplashScreen();
    qCDebug(FRAMEWORK_PLAYER) << Q_FUNC_INFO << "exitCode=" << exitCode;
    return exitCode;
}

bool AppletsPlayer::startApplet(const QString& path) {
    qCDebug(FRAMEWORK_PLAYER) << Q_FUNC_INFO << path;
    QString startPath = path;
    // An empty path counts as missing, as absolutePath() returns it empty. If the default is
    // missing too, the error names the default.
    if (!m_defaultAppletPath.isEmpty() && !isThere(path)) {
        qCDebug(FRAMEWORK_PLAYER) << Q_FUNC_INFO << "defaultAppletPath" << m_defaultAppletPath;
        startPath = m_defaultAppletPath;
    }
    if (isThere(startPath))
        return createAppView(absolutePath(startPath), parentWindow()) != nullptr;
    qCCritical(FRAMEWORK_PLAYER) << Q_FUNC_INFO << "Start path not found" << startPath;
    emit playError("Start path not found " + startPath);
    return false;
}

AppView* AppletsPlayer::createAppView(const QString& path, QWindow* parent) {
    qCDebug(FRAMEWORK_PLAYER) << Q_FUNC_INFO << path;
    auto* view = new AppView(this, parent);
    const QString title = QGuiApplication::applicationDisplayName();
    view->setTitle(title); // first, as the app may set its own
    // At most one of the two errors is sent. The view is returned even so, and startApplet() then
    // reports success.
    if (!view->loadApplet(path))
        emit playError("Not an app: " + path);
    else if (view->status() == QQuickView::Error)
        emit playError(view->errors().value(0).toString());
    if (view->title() == title) // the app may have another name by now
        view->setTitle(QGuiApplication::applicationDisplayName());
    view->showView();
    return view;
}

QWindow* AppletsPlayer::parentWindow() const {
    return qobject_cast<QWindow*>(parent());
}

AppletsPlayerSettings* AppletsPlayer::settings() {
    if (!m_settings)
        m_settings = new AppletsPlayerSettings(this);
    return m_settings;
}

void AppletsPlayer::syncSettings() {
    settings()->sync();
    emit settingsChanged();
}

void AppletsPlayer::connectNotify(const QMetaMethod& signal) {
    // The first listener makes the Network; the check of m_network keeps later ones from making
    // another, which would send each change twice.
    if (signal != QMetaMethod::fromSignal(&AppletsPlayer::onlineStateChanged) || m_network)
        return;
    m_network = new Network(this);
    connect(m_network, &Network::onlineStateChanged, this, &AppletsPlayer::onlineStateChanged);
}

AppletsPlayer* AppletsRuntime::appletsPlayer() {
    if (AppletsPlayer* player = registeredPlayer())
        return player;
    qCritical() << Q_FUNC_INFO << "Applet player is NULL, creating default player instance";
    // Its constructor registers it, so the next call finds this one.
    return new AppletsPlayer;
}

void AppletsRuntime::setAppletsPlayer(AppletsPlayer* player) {
    // Otherwise the QML engine could take a player without a parent for its own and delete it.
    QQmlEngine::setObjectOwnership(player, QQmlEngine::CppOwnership);
    qCDebug(FRAMEWORK_PLAYER) << Q_FUNC_INFO << "playerProperty=" << player;
    qApp->setProperty(playerProperty, QVariant::fromValue(player));
}

void AppletsRuntime::initialize(AppletsPlayer* player) {
    if (registeredPlayer())
        qFatal("AppletsRuntime already initialized");
    setAppletsPlayer(player);
}

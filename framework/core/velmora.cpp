/*
 * Gives scripts one object through which they reach the engine's settings, paths, files, the
 * screen's scale, window images and type checks. Much of it forwards to utility classes. Settings
 * of the engine apply to the first living entry of m_engines; without one, getters return empty
 * values and setters do nothing. The home path and the network object are made on first use and
 * then kept. Files, folders and infos made here belong to the scripts' garbage collector.
 */
#include "framework/core/velmora.h"

#include "framework/base/debug.h"
#include "framework/base/version.h"
#include "framework/core/script_types.h"
#include "framework/files/local_storage.h"
#include "framework/image/image_object.h"
#include "framework/portal/portal_object.h"
#include "framework/utility/color_utility.h"
#include "framework/utility/xml_utility.h"
#include "utility_qt/engine_session.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/script_json.h"
#include "utility_qt/stalled_answer.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QQmlContext>
#include <QQmlProperty>
#include <QQuickWindow>
#include <QScreen>
#include <QSslSocket>
#include <QUuid>
#include <private/qqmlbinding_p.h>
#include <private/qqmlproperty_p.h>

namespace {

constexpr double referenceDotsPerInch = 72;

// Screens exist only with a QGuiApplication, so anything else ends the process here. The result
// can still be null when no screen is connected.
QScreen* primaryScreen() {
    if (!qobject_cast<QGuiApplication*>(QCoreApplication::instance()))
        qFatal("%s This is not a GUI application", Q_FUNC_INFO);
    return QGuiApplication::primaryScreen();
}

// `function` tells the log lines of the constructor from those of a later change.
void logScreen(const char* function, const QScreen& screen) {
    qCDebug(FRAMEWORK_CORE) << function << "devicePixelRatio" << qGuiApp->devicePixelRatio();
    qCDebug(FRAMEWORK_CORE) << function << "primaryScreen.physicalDotsPerInch"
                            << screen.physicalDotsPerInch();
    qCDebug(FRAMEWORK_CORE) << function << "primaryScreen.logicalDotsPerInch"
                            << screen.logicalDotsPerInch();
}

// Takes the first Qt Quick window among the top-level ones. A rect without a positive width and
// height means the whole window; otherwise it is rounded and counts in the image's pixels. Without
// such a window the image is null.
QImage grabWindow(const QRectF& rect) {
    for (QWindow* window : QGuiApplication::topLevelWindows()) {
        if (auto* quickWindow = qobject_cast<QQuickWindow*>(window)) {
            const QImage image = quickWindow->grabWindow();
            return rect.isValid() ? image.copy(rect.toRect()) : image;
        }
    }
    qCCritical(FRAMEWORK_CORE) << Q_FUNC_INFO << "No QuickWindow found";
    return {};
}

// The engine's own entries may be URLs of resources, and stay so.
QString importPath(const QString& path) {
    return path.startsWith("qrc:") ? path : FileUtility::resolvedPath(path);
}

template <class Object, class Place>
Object* newScriptObject(const Place& place) {
    // The object gets no parent here, so C++ code must not keep the pointer: the collector may
    // delete it once no script refers to it.
    return VelmoraObject::setJavaScriptOwnership(new Object(place));
}

} // namespace

Velmora::Velmora(QObject* parent) : QObject(parent) {
    const QScreen* screen = primaryScreen();
    if (!screen)
        return;
    logScreen(Q_FUNC_INFO, *screen);
    qCDebug(FRAMEWORK_CORE) << Q_FUNC_INFO << "referenceDotsPerInch" << referenceDotsPerInch;
    connect(screen, &QScreen::logicalDotsPerInchChanged, this, [this, screen] {
        logScreen(Q_FUNC_INFO, *screen);
        // A factor set by hand does not depend on the screen, so only the automatic one reports a
        // change.
        if (m_displayScaleFactor <= 0)
            emit displayScaleFactorChanged();
    });
}

// Entries are guarded pointers that turn null when their engine is destroyed, hence the search.
// Callers have to check for null.
QQmlEngine* Velmora::engine() const {
    for (QQmlEngine* engine : m_engines)
        if (engine)
            return engine;
    qCCritical(FRAMEWORK_CORE) << Q_FUNC_INFO << "Null engine";
    return nullptr;
}

AppletsPlayer* Velmora::player() const {
    const QQmlEngine* qml = engine();
    // Looks up the root context's "player" property. A missing one, or one of another type, gives
    // null.
    auto* player =
        qml ? qml->rootContext()->contextProperty("player").value<AppletsPlayer*>() : nullptr;
    if (!player)
        qCDebug(FRAMEWORK_CORE) << Q_FUNC_INFO << "Empty player property";
    return player;
}

// The first call settles the path: the application's property if it is set, else the default of
// FileUtility. After that the property is not read again.
QString Velmora::userHomePath() {
    if (!m_userHomePath.isEmpty())
        return m_userHomePath;
    m_userHomePath = qApp->property("userHomePath").toString(); // the host's choice
    if (m_userHomePath.isEmpty()) {
        m_userHomePath = FileUtility::homePath();
        qCDebug(FRAMEWORK_CORE) << Q_FUNC_INFO << "Default:" << m_userHomePath;
    } else {
        qCDebug(FRAMEWORK_CORE) << Q_FUNC_INFO << "App property:" << m_userHomePath;
        // Keeps FileUtility in step with the host's choice. The default above came from there and
        // needs no such call.
        FileUtility::setHomePath(m_userHomePath);
    }
    return m_userHomePath;
}

void Velmora::setUserHomePath(const QString& path) {
    const QString plain = FileUtility::plainPath(path);
    // Compared in the plain form in which it is stored. A path set before the first read takes
    // precedence over the application's property.
    if (plain == m_userHomePath)
        return;
    m_userHomePath = plain;
    FileUtility::setHomePath(plain);
    qCDebug(FRAMEWORK_CORE) << Q_FUNC_INFO << plain;
    emit userHomePathChanged();
}

FileFolder* Velmora::userHomeFolder() {
    return fileFolder(userHomePath());
}

FileFolder* Velmora::temporaryFolder() const {
    return fileFolder(QDir::tempPath());
}

QString Velmora::offlineStoragePath() const {
    const QQmlEngine* qml = engine();
    return qml ? qml->offlineStoragePath() : QString();
}

void Velmora::setOfflineStoragePath(const QString& path) {
    const QString resolved = FileUtility::resolvedPath(path);
    // Compares resolved paths, so writing the same folder again neither warns nor signals.
    if (QQmlEngine* qml = engine(); qml && resolved != qml->offlineStoragePath()) {
        qml->setOfflineStoragePath(resolved);
        warnOfOpenStorage(resolved);
        emit offlineStoragePathChanged();
    }
}

QStringList Velmora::importPathList() const {
    const QQmlEngine* qml = engine();
    return qml ? qml->importPathList() : QStringList();
}

void Velmora::setImportPathList(const QStringList& paths) {
    if (QQmlEngine* qml = engine()) {
        QStringList resolved;
        // Replaces the whole list, with each entry in the form that addImportPath gives it.
        std::ranges::transform(paths, std::back_inserter(resolved), importPath);
        qml->setImportPathList(resolved);
        emit importPathListChanged();
    }
}

void Velmora::addImportPath(const QString& path) {
    if (QQmlEngine* qml = engine()) {
        qml->addImportPath(importPath(path));
        emit importPathListChanged();
    }
}

void Velmora::removeImportPath(const QString& path) {
    // Converts the path as on adding, since entries are compared as text. setImportPathList then
    // emits the signal; if nothing matched, there is none.
    if (QStringList paths = importPathList(); paths.removeAll(importPath(path)) > 0)
        setImportPathList(paths);
}

void Velmora::clearComponentCache() {
    if (QQmlEngine* qml = engine())
        qml->clearComponentCache();
}

void Velmora::trimComponentCache() {
    if (QQmlEngine* qml = engine())
        qml->trimComponentCache();
}

void Velmora::collectGarbage() {
    qCDebug(FRAMEWORK_CORE) << Q_FUNC_INFO;
    if (QQmlEngine* qml = engine())
        qml->collectGarbage();
}

void Velmora::_endSession(const QString& token) const {
    // Reaches all living engines, unlike the settings above, which use the first.
    for (const QPointer<QQmlEngine>& engine : m_engines) {
        if (engine)
            EngineSession::end(*engine, token);
    }
}

QUrl Velmora::_secured(const QUrl& url) const {
    return PortalObject::secured(url);
}

void Velmora::_assign(QObject* object, const QString& property, const QVariant& value) const {
    // setProperty also returns false for a name that the class does not declare, though it then
    // leaves a dynamic property on the object.
    if (!object || !object->setProperty(property.toUtf8(), value)) // QQmlProperty ends bindings
        qCCritical(FRAMEWORK_CORE)
            << "Cannot assign" << value << "to" << property << "of" << object;
}

// Takes the binding off one object and puts it on the property of the same name of another.
// Returns false, with nothing changed, if there is no binding to move.
bool Velmora::_moveBinding(QObject* from, QObject* to, const QString& property) const {
    const QQmlProperty source(from, property);
    // This reference keeps the binding alive between its removal and its new place.
    const QQmlAbstractBinding::Ptr binding(QQmlPropertyPrivate::binding(source));
    // A proxy stands for bindings on parts of a value, such as font.family, and is no QQmlBinding,
    // so the cast below would be wrong for it.
    if (!binding || binding->isValueTypeProxy())
        return false;
    QQmlPropertyPrivate::removeBinding(source);
    // The target has to change while the binding is on neither object, before setBinding installs
    // it.
    static_cast<QQmlBinding*>(binding.data())->setTarget(QQmlProperty(to, property));
    QQmlPropertyPrivate::setBinding(binding.data());
    return true;
}

QVariant Velmora::_jsonObject(const QString& text) const {
    return scriptObjectIn(text);
}

int Velmora::_patience() const {
    return std::chrono::milliseconds(StalledAnswer::lightFailureAfter).count();
}

double Velmora::displayScaleFactor() const {
    if (m_displayScaleFactor > 0)
        return m_displayScaleFactor;
    const QScreen* screen = primaryScreen();
    // The automatic factor: 96 logical dots per inch give 96 / 72, about 1.33. Without a screen it
    // is 1.
    return screen ? screen->logicalDotsPerInch() / referenceDotsPerInch : 1;
}

void Velmora::setDisplayScaleFactor(double factor) {
    // 0 stands for automatic. Negative numbers and NaN end up there too, as neither is greater
    // than 0.
    m_displayScaleFactor = factor > 0 ? factor : 0;
    if (m_displayScaleFactor == 0)
        qCDebug(FRAMEWORK_CORE) << Q_FUNC_INFO << "Reset to default scale factor";
    emit displayScaleFactorChanged();
}

// Connects once, while m_network is still null. The return relies on `service` having filled it.
Network* Velmora::network() {
    if (!m_network)
        connect(service(m_network), &Network::onlineStateChanged, this,
                &Velmora::onlineStateChanged);
    return m_network;
}

// A listener for onlineStateChanged is enough to start the network object. The call is queued so
// that it runs after the connect in progress has finished.
void Velmora::connectNotify(const QMetaMethod& signal) {
    if (signal == QMetaMethod::fromSignal(&Velmora::onlineStateChanged))
        QMetaObject::invokeMethod(
            this, [this] { network(); }, Qt::QueuedConnection);
}

bool Velmora::isOnline() {
    // Critical messages pass the category's starting level, so each call shows up in the log.
    qCCritical(FRAMEWORK_NETWORK) << Q_FUNC_INFO << "*** Deprectated function ***";
    return network()->isOnline();
}

QString Velmora::version() const {
    return velmoraVersion;
}

QString Velmora::sslLibraryVersion() const {
    return QSslSocket::sslLibraryVersionString();
}

QString Velmora::sslLibraryBuildVersion() const {
    return QSslSocket::sslLibraryBuildVersionString();
}

QString Velmora::resolvedPath(const QString& path) const {
    // Text goes to expandedPath, whereas the import and storage paths use
    // FileUtility::resolvedPath.
    return FileUtility::expandedPath(path);
}

QString Velmora::resolvedPath(const QUrl& pathUrl) const {
    return FileUtility::resolvedPath(pathUrl);
}

QUrl Velmora::resolvedPathUrl(const QString& pathUrl) const {
    return FileUtility::resolvedPathUrl(pathUrl);
}

QString Velmora::pathVariable(const QString& name) const {
    return FileUtility::pathVariable(name);
}

void Velmora::setPathVariable(const QString& name, const QString& value) {
    FileUtility::setPathVariable(name, value);
}

File* Velmora::file(const QString& path) const {
    return newScriptObject<File>(path);
}

File* Velmora::file(const QUrl& pathUrl) const {
    return newScriptObject<File>(pathUrl);
}

FileFolder* Velmora::fileFolder(const QString& path) const {
    return newScriptObject<FileFolder>(path);
}

FileFolder* Velmora::fileFolder(const QUrl& pathUrl) const {
    return newScriptObject<FileFolder>(pathUrl);
}

FileInfo* Velmora::fileInfo(const QString& path) const {
    return newScriptObject<FileInfo>(path);
}

FileInfo* Velmora::fileInfo(const QUrl& pathUrl) const {
    return newScriptObject<FileInfo>(pathUrl);
}

UrlInfo* Velmora::urlInfo(const QUrl& url) const {
    return newScriptObject<UrlInfo>(url);
}

BinaryData* Velmora::binaryData(const QJSValue& value) const {
    return BinaryData::fromValue(value);
}

QColor Velmora::contrastColor(const QColor& color, const QColor& tintColor) const {
    return ColorUtility::contrastColor(color, tintColor);
}

QColor Velmora::alphaColor(const QColor& color, double alpha) const {
    return ColorUtility::alphaColor(color, alpha);
}

QVariantMap Velmora::xmlToJson(const QString& xml, const QVariantMap& options) const {
    return XmlUtility::toVariantMap(xml, options);
}

QString Velmora::createUuidString(int format) const {
    // Up to 0 gives 38 characters with braces and hyphens, 1 gives 36 without braces, and from 2
    // on 32 bare hex digits.
    return QUuid::createUuid().toString(format <= 0   ? QUuid::WithBraces
                                        : format == 1 ? QUuid::WithoutBraces
                                                      : QUuid::Id128);
}

QString Velmora::typeOf(const QJSValue& value, bool displayName) const {
    return ScriptTypes::typeOf(value, displayName);
}

bool Velmora::instanceOf(const QJSValue& value, const QJSValue& type) const {
    return ScriptTypes::instanceOf(value, type);
}

// The details go to the debug log, not into the result, which is empty for an object. They appear
// only once the core category's debug messages are enabled.
QString Velmora::objectToString(QObject* object) const {
    qCDebug(FRAMEWORK_CORE) << Q_FUNC_INFO << object;
    if (!object)
        return "null";
    ScriptTypes::logMembers(*object);
    return "";
}

bool Velmora::grabWindowToClipboard(const QRectF& rect) const {
    const QImage image = grabWindow(rect);
    // Without an image the clipboard keeps what it has.
    if (!image.isNull())
        QGuiApplication::clipboard()->setImage(image);
    return !image.isNull();
}

bool Velmora::grabWindowToFile(const QString& path, const QRectF& rect) const {
    // The result is that of `save`, also when grabWindow found no window and gave a null image.
    return ImageObject(grabWindow(rect)).save(path);
}

/*
 * Ties a QML item to the folder of the file that declares it. sourcePath finds that file through
 * the item's QML context; folder and info build their objects from it on first use, and settings
 * and the dependencies build on info in turn. Each of these objects is made once, kept, and owned
 * by the App as its parent. Painting is separate from that: a change of colour or size requests an
 * update, and updatePaintNode then adjusts a single rectangle.
 */
#include "framework/app/app.h"

#include "framework/app/app_folders.h"
#include "framework/app/read_only_list.h"
#include "framework/base/debug.h"
#include "framework/core/environment.h"
#include "framework/portal/portal_object.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/secret_utility.h"

#include <QCoreApplication>
#include <QQmlContext>
#include <QQuickWindow>
#include <QSGRectangleNode>

App::App(QQuickItem* parent) : QQuickItem(parent) {
    qCDebug(FRAMEWORK_CORE) << Q_FUNC_INFO;
    // Without this flag Qt Quick never calls updatePaintNode, and the area would stay unpainted.
    setFlag(ItemHasContents);
    connect(this, &App::fillColorChanged, this, &QQuickItem::update);
    connect(this, &App::openUrl, this, [](const QUrl& url) {
        qCDebug(FRAMEWORK_CORE) << Q_FUNC_INFO << SecretUtility::masked(url);
    });
}

void App::classBegin() {
    qCDebug(FRAMEWORK_CORE) << Q_FUNC_INFO;
    // The call also creates m_info, which is null before it and stays null if the item has no QML
    // context.
    if (info())
        Environment::setValues(m_info->appInfoValue("environment").toMap(), true);
    QQuickItem::classBegin();
}

void App::geometryChanged(const QRectF& newGeometry, const QRectF& oldGeometry) {
    QQuickItem::geometryChanged(newGeometry, oldGeometry);
    update();
}

QSGNode* App::updatePaintNode(QSGNode* node, UpdatePaintNodeData*) {
    // Qt passes the node returned last time, or null at first, so one rectangle is created and
    // then reused.
    auto* area = node ? static_cast<QSGRectangleNode*>(node) : window()->createRectangleNode();
    area->setRect(boundingRect());
    area->setColor(m_fillColor);
    return area;
}

std::optional<QString> App::sourcePath(const char* function) const {
    const QQmlContext* context = qmlContext(this);
    if (!context) {
        qCCritical(FRAMEWORK_CORE) << function << "No context";
        return {};
    }
    qCDebug(FRAMEWORK_CORE) << function << "baseUrl" << context->baseUrl();
    return FileUtility::resolvedPath(context->baseUrl());
}

FileFolder* App::folder() {
    // An existing folder skips the lookup. If there is no context nothing is stored, so a later
    // call tries again.
    if (const auto path = m_folder ? std::nullopt : sourcePath(Q_FUNC_INFO)) {
        m_folder = new FileFolder(QFileInfo(*path).dir(), this);
        m_folder->markConstant();
        m_folder->markReadOnly();
    }
    return m_folder;
}

AppInfo* App::info() {
    if (const auto path = m_info ? std::nullopt : sourcePath(Q_FUNC_INFO)) {
        m_info = new AppInfo(*path, this);
        for (const QVariant& entry : m_info->dependencies())
            if (auto* dependency = new AppDependency(entry.toMap(), this); dependency->isValid())
                m_dependencies += dependency;
    }
    return m_info;
}

Settings* App::settings() {
    if (m_settings)
        return m_settings;
    if (!info()) {
        qCCritical(FRAMEWORK_CORE) << Q_FUNC_INFO << "Null info";
        return nullptr;
    }
    const QString path = AppFolders().settings().filePath(m_info->storeName() + ".json");
    qCDebug(FRAMEWORK_CORE) << Q_FUNC_INFO << path;
    m_settings = new Settings(path, Settings::jsonFormat(), this);
    return m_settings;
}

QQmlListProperty<AppDependency> App::dependencies() {
    // Called for its side effect: m_dependencies is filled only when info is first created.
    info();
    return readOnlyList<&App::m_dependencies>(this);
}

QStringList App::arguments() const {
    const QQmlContext* context = qmlContext(this);
    // The context of a QML file's root item is a direct child of the engine's root context only if
    // that file was not itself used inside another.
    if (context && context->parentContext() == context->engine()->rootContext())
        return QCoreApplication::arguments();
    qCWarning(FRAMEWORK_CORE) << Q_FUNC_INFO << "App is not the root object";
    return {};
}

AppDependency* App::dependency(const QString& propertyName, const QString& value) {
    info();
    // A property that doesn't exist reads as empty text, so an empty value matches the first
    // dependency when the property name is unknown.
    for (AppDependency* dependency : qAsConst(m_dependencies))
        if (dependency->property(propertyName.toUtf8())
                .toString()
                .compare(value, Qt::CaseInsensitive) == 0)
            return dependency;
    return nullptr;
}

AppDependency* App::dependency(const QString& value) {
    return dependency("name", value);
}

#pragma once

#include "framework/app/app_dependency.h"
#include "framework/app/app_info.h"
#include "framework/files/file_folder.h"
#include "framework/settings/settings.h"

#include <QQuickItem>

#include <optional>

// The root item of an app, which knows the folder that its QML file lies in. It fills its area with
// `fillColor`, at first white.
//
// Before its first binding, the "environment" of "appinfo.json" goes into the process's
// environment.
//
// `backButtonAction` and the signals `openUrl`, `backButtonClicked` and `colorChanged` are for
// hosts that have a back button or open links: such a host reads the one and emits the others. The
// player does neither.
class App : public QQuickItem {
    Q_OBJECT
    // The folder that the app's QML file lies in. Its path cannot be changed, and nothing can be
    // written through it.
    Q_PROPERTY(FileFolder* folder READ folder CONSTANT)
    // What the files in the app's folder say of it.
    Q_PROPERTY(AppInfo* info READ info CONSTANT)
    // The app's own, in a JSON file in the player's Settings folder. The file has the name of the
    // app's item id or, without one, of its folder.
    Q_PROPERTY(Settings* settings READ settings CONSTANT)
    // The dependencies of `info` that have an item id fit for the name of a folder.
    Q_PROPERTY(QQmlListProperty<AppDependency> dependencies READ dependencies CONSTANT)
    // The process's command line; empty unless this is the root object.
    Q_PROPERTY(QVariant arguments READ arguments CONSTANT)
    Q_PROPERTY(
        BackButtonAction backButtonAction MEMBER m_backButtonAction NOTIFY backButtonActionChanged)
    Q_PROPERTY(QColor fillColor MEMBER m_fillColor NOTIFY fillColorChanged)

public:
    // What the host's back button does: end the app, emit `backButtonClicked`, or nothing.
    enum BackButtonAction { BackButtonQuit, BackButtonSignal, BackButtonIgnore };
    Q_ENUM(BackButtonAction)

    // One that QML has not made has no folder, info or settings: they are null.
    explicit App(QQuickItem* parent = nullptr);

    FileFolder* folder();
    AppInfo* info();
    Settings* settings();
    QQmlListProperty<AppDependency> dependencies();
    QStringList arguments() const;

    // The first whose property (by default "name") has that text, in any case; or null.
    Q_INVOKABLE AppDependency* dependency(const QString& propertyName, const QString& value);
    Q_INVOKABLE AppDependency* dependency(const QString& value);

signals:
    // The player never emits it: a host does that has been asked to open an address.
    void openUrl(const QUrl& url);
    // The player never emits it: a host does whose device has a back button.
    void backButtonClicked();
    void colorChanged();
    void fillColorChanged();
    void backButtonActionChanged();

protected:
    void classBegin() override;
    void geometryChanged(const QRectF& newGeometry, const QRectF& oldGeometry) override;
    QSGNode* updatePaintNode(QSGNode* node, UpdatePaintNodeData*) override;

private:
    // Of the QML file that declares the item.
    std::optional<QString> sourcePath(const char* function) const;

    FileFolder* m_folder = nullptr;
    AppInfo* m_info = nullptr;
    Settings* m_settings = nullptr;
    QList<AppDependency*> m_dependencies;
    BackButtonAction m_backButtonAction = BackButtonQuit;
    QColor m_fillColor = Qt::white;
};

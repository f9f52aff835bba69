#pragma once

#include "framework/app/app_dependency.h"
#include "framework/app/app_info.h"
#include "framework/files/file_folder.h"
#include "framework/settings/settings.h"

#include <QQuickItem>

#include <optional>

// The root item of an app: a white area that knows the folder its QML file lies in.
//
// On completion it writes the "environment" of "appinfo.json" into the process's environment.
class App : public QQuickItem {
    Q_OBJECT
    // Constant and read-only.
    Q_PROPERTY(FileFolder* folder READ folder CONSTANT)
    Q_PROPERTY(AppInfo* info READ info CONSTANT)
    // A JSON file in the Settings folder, named by the app's item id, or else by its folder.
    Q_PROPERTY(Settings* settings READ settings CONSTANT)
    Q_PROPERTY(QQmlListProperty<AppDependency> dependencies READ dependencies CONSTANT)
    // The process's command line; empty unless this is the root object.
    Q_PROPERTY(QStringList arguments READ arguments CONSTANT)
    // For a host that has a back button; like the signals, which only such a host emits.
    Q_PROPERTY(BackButtonAction backButtonAction MEMBER m_backButtonAction)
    Q_PROPERTY(QColor fillColor MEMBER m_fillColor NOTIFY fillColorChanged)

public:
    enum BackButtonAction { BackButtonQuit, BackButtonSignal, BackButtonIgnore };
    Q_ENUM(BackButtonAction)

    explicit App(QQuickItem* parent = nullptr);

    // These three are null for an item that QML has not made.
    FileFolder* folder();
    AppInfo* info();
    Settings* settings();
    QQmlListProperty<AppDependency> dependencies();
    QStringList arguments() const;

    // The first whose property (by default "name") has that text, in any case; or null.
    Q_INVOKABLE AppDependency* dependency(const QString& propertyName, const QString& value);
    Q_INVOKABLE AppDependency* dependency(const QString& value);

signals:
    void openUrl(const QUrl& url);
    void backButtonClicked();
    void colorChanged();
    void fillColorChanged();

protected:
    void componentComplete() override;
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

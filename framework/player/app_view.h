#pragma once

#include "framework/player/applets_player.h"

#include <QPointer>
#include <QQuickView>
#include <QTranslator>

class App;

// The window that a player shows an app in.
//
// Its engine finds the built-in QML modules, those of the command line's import paths, and those in
// the folder "qml" beside the program or above it. Its root context has "player", "productVersion"
// and "buildNum". It closes when the app quits.
//
// An app's texts appear in the user's language if its folder has their translation, for example
// i18n/qml_de.qm, and in another one once the app sets `Qt.uiLanguage`.
class VELMORA_EXPORT AppView : public QQuickView {
    Q_OBJECT

public:
    explicit AppView(AppletsPlayer* player, QWindow* parent = nullptr);
    ~AppView() override;

    // Replaces the app shown, with all files read anew. False when the path is no app; errors in
    // its QML show in status().
    bool loadApplet(const QString& path);
    // As the player's command line asks.
    virtual void showView();
    void showExpanded() { showMaximized(); }

    // With `check`, only when there is something at the adjusted path.
    void addImportPath(const QString& path, bool check);
    // The path as found from above the program's folder or from within it; else as it is.
    static QString adjustPath(const QString& path);

    // Null unless the root object is one.
    App* appComponent() const;

signals:
    // Sent from the event loop after the app has called Qt.quit(), with 0, or Qt.exit().
    void appEnded(int exitCode);

public slots:
    virtual void onWarnings(const QList<QQmlError>& warnings);

private:
    void end(int exitCode);
    void translate();
    void giveOwnStores(const QString& name);

    QPointer<AppletsPlayer> m_player;
    QString m_appFolder;
    std::vector<std::unique_ptr<QTranslator>>
        m_translators; // each leaves the application by itself
};

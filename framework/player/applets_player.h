#pragma once

#include "framework/base/velmora_object.h"
#include "framework/player/applets_command_line_parser.h"
#include "framework/player/applets_player_settings.h"

class AppView;
class Network;
class QGuiApplication;
class QWindow;

// The program that plays the app in a window. The app reaches it as `Velmora.player`.
class VELMORA_EXPORT AppletsPlayer : public VelmoraObject {
    Q_OBJECT
    // The player's own, not the app's.
    Q_PROPERTY(AppletsPlayerSettings* settings READ settings NOTIFY settingsChanged)

public:
    // Plays one app in a window. A program links the plugin, makes a player, calls start() and runs
    // the event loop; a derived class may replace any step, as for a splash screen. A process has
    // one player at a time.
    //
    // A parent that is a window gets the app's view as its child.
    explicit AppletsPlayer(QObject* parent = nullptr);
    ~AppletsPlayer() override;

    // Where an app lies whose path, or "file:" or "qrc:" URL, may count from the current folder.
    // Apps keep their stores by the name of their folder, and "." is the name of many.
    static QString absolutePath(const QString& path);

    // Played when there is nothing at the path given.
    void setDefaultAppletPath(const QString& path) { m_defaultAppletPath = path; }

    // Whether Qt's Settings and LocalStorage are the app's own, and not shared by all that are
    // played. That takes the default store of the whole process. Off at first.
    bool keepsAppsApart() const { return m_keepsAppsApart; }
    void setKeepsAppsApart(bool apart) { m_keepsAppsApart = apart; }

    // Reads the command line, whose errors end the process, and shows the app. Returns the exit
    // code: 0, or -1 when there is nothing to play.
    virtual int start(QGuiApplication& application, const QString& path);
    virtual bool startApplet(const QString& path);
    // The view is shown even when the app does not load. Unless it has a parent, it is the
    // caller's.
    virtual AppView* createAppView(const QString& path, QWindow* parent);
    virtual QWindow* parentWindow() const;
    virtual AppletsCommandLineParser& commandLineParser() { return m_commandLineParser; }
    virtual void showSplashScreen(QGuiApplication&, const QString&) {}
    virtual void closeSplashScreen() {}
    virtual AppletsPlayerSettings* settings();

    // Writes what has changed in `settings`, and reads what other programs have changed.
    Q_INVOKABLE void syncSettings();

signals:
    void settingsChanged();
    // There was nothing to play, or its QML did not load.
    void playError(const QString& error);
    // The machine was connected to a network, or has lost it.
    void onlineStateChanged(bool online);

protected:
    void connectNotify(const QMetaMethod& signal) override;

private:
    QString m_defaultAppletPath;
    bool m_keepsAppsApart = false;
    AppletsCommandLineParser m_commandLineParser;
    AppletsPlayerSettings* m_settings = nullptr;
    Network* m_network = nullptr; // made when somebody listens
};

// Keeps the player of the process, as the application's property "AppletsPlayer".
class VELMORA_EXPORT AppletsRuntime {
public:
    // Makes one when there is none.
    static AppletsPlayer* appletsPlayer();
    static void setAppletsPlayer(AppletsPlayer* player);
    // Every player calls it for itself; it is fatal while there is another.
    static void initialize(AppletsPlayer* player);
};

// Plays an app:  player [options] <app folder or QML file>
//
// With KARTIX_PLAYER_SNAPSHOT set to a file name it writes a picture of the window there and ends.

#include "framework/app/app_info.h"
#include "framework/logging/logging.h"
#include "framework/player/app_view.h"
#include "player/running_app.h"
#include "player_version.h"

#include <QApplication>
#include <QIcon>
#include <QQuickItem>
#include <QSocketNotifier>
#include <QTimer>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <optional>
#include <span>
#include <string_view>

#include <fcntl.h>
#include <unistd.h>

#ifdef __SANITIZE_ADDRESS__
// Libraries stay to the end: the leak checker knows by their names what to pass over.
extern "C" __attribute__((visibility("default"))) int dlclose(void*) {
    return 0;
}
#endif

namespace {

// Long enough for an app to load what it shows first; its maps may take longer.
constexpr int snapshotDelayMs = 2000;
constexpr int longestSnapshotDelayMs = 30'000;

// Owns its view, so that the app is taken down, and its settings written, before the application.
class Player : public AppletsPlayer {
public:
    AppView* createAppView(const QString& path, QWindow* parent) override {
        const AppInfo info(path);
        const QString title =
            info.title().isEmpty() ? info.appInfoValue("title").toString() : info.title();
        if (!title.isEmpty())
            QGuiApplication::setApplicationDisplayName(title);
        QGuiApplication::setWindowIcon(QIcon(info.thumbnail().toLocalFile()));
        view.reset(AppletsPlayer::createAppView(path, parent));
        connect(view.get(), &AppView::appEnded, qApp, &QCoreApplication::exit);
        return view.get();
    }

    void bringToFront() {
        if (!view) // it is only coming
            return;
        view->setWindowStates(view->windowStates() & ~Qt::WindowMinimized);
        view->raise();
        view->requestActivate();
    }

    std::unique_ptr<AppView> view;
};

// When the desktop, a terminal or `kill` ends the player, the app ends as by itself, with its files
// closed. A second signal ends one that hangs.
void endOnSignals(QGuiApplication& application) {
    static int ends[2];
    if (pipe2(ends, O_CLOEXEC | O_NONBLOCK) != 0)
        return;
    struct sigaction action {};
    action.sa_handler = [](int) {
        const int error = errno;
        static_cast<void>(!write(ends[1], "", 1));
        errno = error;
    };
    action.sa_flags = SA_RESETHAND | SA_RESTART;
    for (const int signal : {SIGTERM, SIGINT, SIGHUP})
        sigaction(signal, &action, nullptr);
    auto* const arrival = new QSocketNotifier(ends[0], QSocketNotifier::Read, &application);
    QObject::connect(arrival, &QSocketNotifier::activated, &application, [arrival] {
        arrival->setEnabled(false);
        QCoreApplication::quit();
    });
}

// Whether the visible maps within an item show all that they should.
bool isComplete(const QQuickItem& item) {
    if (!item.isVisible())
        return true;
    if (item.inherits("QmlMap") && item.property("progress").toDouble() < 1)
        return false;
    const QList<QQuickItem*> children = item.childItems();
    return std::all_of(children.begin(), children.end(),
                       [](const QQuickItem* child) { return isComplete(*child); });
}

void endWithSnapshot(QQuickWindow& window, const QString& path, int waitedMs = 0) {
    constexpr int lookMs = 100;

    const int delay = waitedMs == 0 ? snapshotDelayMs : lookMs;
    QTimer::singleShot(delay, &window, [&window, path, waitedMs = waitedMs + delay] {
        if (waitedMs < longestSnapshotDelayMs && !isComplete(*window.contentItem()))
            return endWithSnapshot(window, path, waitedMs);
        const bool written = window.grabWindow().save(path);
        if (!written)
            std::fprintf(stderr, "Cannot write %s\n", qUtf8Printable(path));
        QCoreApplication::exit(written ? 0 : 1);
    });
}

// Whether --help or --version is asked for, and not by an app's own options, which follow "--".
bool wantsText(std::span<char* const> arguments) {
    const auto end = std::ranges::find_if(
        arguments, [](const char* argument) { return std::strcmp(argument, "--") == 0; });
    return std::any_of(arguments.begin(), end, [](const std::string_view argument) {
        return argument == "--help" || argument == "-h" || argument == "--version" ||
               argument == "-v";
    });
}

// Ends the process. Needs no display.
void showText(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    AppletsCommandLineParser commandLine;
    commandLine.setApplicationDescription("Plays an app of Kartix Velmora.");
    commandLine.addHelpOption();
    commandLine.addVersionOption();
    commandLine.process(application);
}

} // namespace

int main(int argc, char** argv) {
    QCoreApplication::setOrganizationName("Vorl");
    QCoreApplication::setApplicationName("Kartix Player");
    QCoreApplication::setApplicationVersion(playerVersion);
    if (wantsText({argv, static_cast<size_t>(argc)}))
        showText(argc, argv);
    QApplication application(argc, argv); // for the dialogs and menus of Qt.labs.platform
    Logging::hideSecretsOnStandardError();
    QCoreApplication::addLibraryPath(AppView::adjustPath("plugins"));

    endOnSignals(application);

    std::optional<RunningApp> app; // outlives the player, which writes the app's last settings
    Player player;
    player.setKeepsAppsApart(true);
    AppletsCommandLineParser& commandLine = player.commandLineParser();
    commandLine.process(application);
    if (commandLine.appletPath().isEmpty())
        commandLine.showHelp(2);
    const QString snapshot = qEnvironmentVariable("KARTIX_PLAYER_SNAPSHOT");
    if (snapshot.isEmpty()) {
        QStringList start = commandLine.positionalArguments(); // with the app's own options
        start[0] = AppInfo(AppletsPlayer::absolutePath(start[0])).source().toString();
        app.emplace(start, [&player] { player.bringToFront(); });
        if (app->isElsewhere())
            return 0;
    }
    bool failed = false;
    QObject::connect(&player, &AppletsPlayer::playError, [&](const QString& error) {
        std::fprintf(stderr, "%s\n", qUtf8Printable(Logging::withoutSecrets(error)));
        failed = true;
    });
    if (player.start(application, commandLine.appletPath()) != 0 || failed)
        return 1;

    if (!snapshot.isEmpty())
        endWithSnapshot(*player.view, snapshot);
    return application.exec();
}

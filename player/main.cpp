// Shows a QML file, or the main.qml of a folder, in a window.
//
// With KARTIX_PLAYER_SNAPSHOT set to a file name it writes a picture of the window there and ends.

#include <QDir>
#include <QFileInfo>
#include <QGuiApplication>
#include <QQuickView>
#include <QTimer>

#include <cstdio>

namespace {

// Long enough for an app to load what it shows first.
constexpr int snapshotDelayMs = 2000;

void endWithSnapshot(QQuickWindow& window, const QString& path) {
    QTimer::singleShot(snapshotDelayMs, &window, [&window, path] {
        const bool written = window.grabWindow().save(path);
        if (!written)
            std::fprintf(stderr, "Cannot write %s\n", qUtf8Printable(path));
        QCoreApplication::exit(written ? 0 : 1);
    });
}

} // namespace

int main(int argc, char** argv) {
    QGuiApplication application(argc, argv);
    if (application.arguments().size() != 2) {
        std::fputs("Usage: player <app folder or QML file>\n", stderr);
        return 2;
    }
    QFileInfo source(application.arguments().last());
    if (source.isDir())
        source.setFile(QDir(source.filePath()), "main.qml");

    QQuickView view;
    view.setResizeMode(QQuickView::SizeRootObjectToView);
    view.setSource(QUrl::fromLocalFile(source.absoluteFilePath()));
    if (view.status() != QQuickView::Ready)
        return 1; // the engine has said why
    view.show();

    const QString snapshot = qEnvironmentVariable("KARTIX_PLAYER_SNAPSHOT");
    if (!snapshot.isEmpty())
        endWithSnapshot(view, snapshot);
    return application.exec();
}

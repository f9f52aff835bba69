#pragma once

#include "testing/temporary_folder.h"

#include <QObject>
#include <QUrl>
#include <QVariant>

#include <list>

namespace Testing {

// The QML singleton TestFiles: lets a test prepare and inspect files without the code it tests.
//
// A relative path starts in the test's own folder ("data/a.png") and cannot be written or removed.
// Whatever fails throws.
class TestFiles : public QObject {
    Q_OBJECT

public:
    // The path of a new, empty folder that goes when the test ends.
    Q_INVOKABLE QString temporaryFolder();
    Q_INVOKABLE QString homeFolder() const;

    // The path of a new copy of the sample town, which the target `town_geodatabase` makes.
    Q_INVOKABLE QString townGeodatabase();
    // The path of one of the town's locators, such as "all", which the target `town_locators`
    // makes.
    Q_INVOKABLE QString townLocator(const QString& name) const;
    // The URL of an example's folder in the build, with a slash at its end.
    Q_INVOKABLE QString example(const QString& name) const;
    // The path of the geodatabase with the town's network "Roads", which the target `town_network`
    // makes.
    Q_INVOKABLE QString townNetwork() const;

    // Text is UTF-8, bytes are an ArrayBuffer. Writing makes the folders on the way.
    Q_INVOKABLE QString readText(const QString& path) const;
    Q_INVOKABLE QByteArray readBytes(const QString& path) const;
    Q_INVOKABLE void writeText(const QString& path, const QString& text) const;
    Q_INVOKABLE void writeBytes(const QString& path, const QByteArray& bytes) const;
    Q_INVOKABLE void writeLink(const QString& path, const QString& target) const;

    Q_INVOKABLE bool exists(const QString& path) const;
    // Whether this process has the file open.
    Q_INVOKABLE bool isOpen(const QString& path) const;
    // The names in a folder, hidden ones too, sorted.
    Q_INVOKABLE QVariantList list(const QString& path) const;
    // A file, or a folder with all it holds.
    Q_INVOKABLE void remove(const QString& path) const;
    Q_INVOKABLE QUrl url(const QString& path) const;

    // See `peak_megabytes`.
    Q_INVOKABLE double peakMegabytes() const;
    // What this thread has taken so far. Unlike a clock, it does not count how busy others are.
    Q_INVOKABLE double processorSeconds() const;

private:
    std::list<Temporary_folder> m_folders;
};

} // namespace Testing

/*
 * Gives QML tests the file operations they need: temporary folders, sample data from the build,
 * and reading, writing, listing and removing. Operations that can fail run inside withScriptErrors
 * and so reach the script as JavaScript errors. Writing and removing go through changeable()
 * first. Temporary folders are kept in m_folders for as long as this object lives.
 */
#include "testing/qml_runner/test_files.h"

#include "testing/peak_memory.h"
#include "testing/qml_runner/script_errors.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QFileInfo>

#include <algorithm>
#include <ctime>
#include <set>
#include <stdexcept>

namespace Testing {
namespace {

// A relative path would change the source tree.
std::filesystem::path changeable(const QString& path) {
    const std::filesystem::path result = path.toStdString();
    if (!result.is_absolute())
        throw std::invalid_argument("not an absolute path: " + result.string());
    return result;
}

QString inBuildFolder(const QString& path) {
    // Goes up one level from the program's folder. For a program in /build/bin, "examples/a"
    // becomes /build/examples/a.
    return QDir::cleanPath(QCoreApplication::applicationDirPath() + "/../" + path);
}

} // namespace

QString TestFiles::temporaryFolder() {
    return withScriptErrors(
        this, [&] { return QString::fromStdString(m_folders.emplace_back().path()); });
}

QString TestFiles::homeFolder() const {
    return QDir::homePath();
}

QString TestFiles::townGeodatabase() {
    return withScriptErrors(this, [&] {
        // Each copy gets a folder of its own, as copy_file() fails if the target exists.
        const std::string copy = m_folders.emplace_back().file("town.geodatabase");
        std::filesystem::copy_file(inBuildFolder("sample_data/town.geodatabase").toStdString(),
                                   copy);
        return QString::fromStdString(copy);
    });
}

QString TestFiles::townLocator(const QString& name) const {
    return inBuildFolder("sample_data/town_locators/" + name + ".loc");
}

QString TestFiles::example(const QString& name) const {
    // The slash is added after cleanPath(), which would remove it. Without it, relative URLs would
    // resolve against the parent folder.
    return QUrl::fromLocalFile(inBuildFolder("examples/" + name) + '/').toString();
}

QString TestFiles::townNetwork() const {
    return inBuildFolder("sample_data/town_network.geodatabase");
}

QString TestFiles::readText(const QString& path) const {
    const QByteArray bytes = readBytes(path);
    // The size is passed along so that a zero byte in the file does not end the text.
    return QString::fromUtf8(bytes.data(), bytes.size());
}

QByteArray TestFiles::readBytes(const QString& path) const {
    return withScriptErrors(
        this, [&] { return QByteArray::fromStdString(read_file(path.toStdString())); });
}

void TestFiles::writeText(const QString& path, const QString& text) const {
    writeBytes(path, text.toUtf8());
}

void TestFiles::writeBytes(const QString& path, const QByteArray& bytes) const {
    withScriptErrors(this, [&] {
        // changeable() throws before any folder is made.
        std::filesystem::create_directories(changeable(path).parent_path());
        QFile file(path);
        // QFile buffers what it writes, so a full disk may show only at flush(). Opening empties a
        // file that already exists.
        if (!file.open(QIODevice::WriteOnly) || file.write(bytes) != bytes.size() || !file.flush())
            throw std::runtime_error((path + ": " + file.errorString()).toStdString());
    });
}

bool TestFiles::exists(const QString& path) const {
    return QFileInfo::exists(path);
}

QVariantList TestFiles::list(const QString& path) const {
    return withScriptErrors(this, [&] {
        // A directory iterator promises no order; the set sorts the names.
        std::set<QString> names;
        for (const auto& entry : std::filesystem::directory_iterator(path.toStdString()))
            names.insert(QString::fromStdString(entry.path().filename()));
        return QVariantList(names.begin(), names.end());
    });
}

void TestFiles::writeLink(const QString& path, const QString& target) const {
    // Only the link's own path has to be absolute. The target is stored as given and need not
    // exist.
    withScriptErrors(
        this, [&] { std::filesystem::create_symlink(target.toStdString(), changeable(path)); });
}

void TestFiles::remove(const QString& path) const {
    withScriptErrors(this, [&] {
        // remove_all() returns 0 for a missing path without an error. Throwing makes a mistaken
        // path fail the test.
        if (std::filesystem::remove_all(changeable(path)) == 0)
            throw std::runtime_error("nothing to remove at " + path.toStdString());
    });
}

QUrl TestFiles::url(const QString& path) const {
    return QUrl::fromLocalFile(QFileInfo(path).absoluteFilePath());
}

bool TestFiles::isOpen(const QString& path) const {
    // The entries of /proc/self/fd are links to the real paths of open files, so links in the
    // wanted path are resolved before comparing. This works on Linux only.
    const QString wanted = QFileInfo(path).canonicalFilePath();
    const QFileInfoList handles =
        QDir("/proc/self/fd").entryInfoList(QDir::AllEntries | QDir::System | QDir::NoDotAndDotDot);
    return std::any_of(handles.begin(), handles.end(),
                       [&](const QFileInfo& handle) { return handle.symLinkTarget() == wanted; });
}

double TestFiles::peakMegabytes() const {
    return peak_megabytes();
}

double TestFiles::processorSeconds() const {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
}

} // namespace Testing

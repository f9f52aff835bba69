/*
 * Finds the install folder and the server binaries, remembers both, and passes the install path to
 * the core. Public methods take the mutex and then call the private ones, which expect it held; as
 * the mutex is not recursive, a private method must not call a locking one. Setting the install
 * folder discards what was derived from the old one, so the next question searches again.
 */
#include "runtime_qt/core/kartix_runtime_impl.h"

#include "core/common/report.h"
#include "core/common/runtime_environment.h"

#include <QDir>
#include <QFileInfo>
#include <QSettings>

#include <dlfcn.h>

namespace VorlRuntimeQt {
namespace {

constexpr char server_program[] = "kartix_server";
// The server's word size follows this program's own: pointers of 8 bytes select server64.
constexpr const char* server_folder = sizeof(void*) == 8 ? "server64" : "server32";

// The tree that holds this code, as the plugin in qml/Kartix/Velmora/Runtime or as part of a
// program in bin, wherever it has been moved. Empty if it has no resources.
QString tree_of_the_code() {
    // dladdr names the file that this function was loaded from, the plugin or the program itself.
    // If it fails, the zeroed name stays, gives a file that does not exist, and the loop goes on
    // to /proc/self/exe.
    Dl_info code{};
    dladdr(reinterpret_cast<void*>(&tree_of_the_code), &code);
    const std::pair<QString, const char*> places[] = {
        {QFile::decodeName(code.dli_fname), "/../../../.."}, {"/proc/self/exe", "/.."}};
    for (const auto& [file, way] : places) {
        const QFileInfo binary(file);
        // canonicalPath is the folder without the file name, links resolved: from /opt/k/bin/app
        // the way "/.." leads to /opt/k.
        const QDir tree(binary.canonicalPath() + way);
        if (binary.exists() && tree.exists("resources/symbols"))
            return tree.canonicalPath();
    }
    return {};
}

} // namespace

Kartix_runtime_impl& Kartix_runtime_impl::instance() {
    static Kartix_runtime_impl runtime;
    return runtime;
}

Kartix_runtime_impl::Kartix_runtime_impl() {
    Vorl_runtimecore::Common::set_report_sink([](const char* text) { qWarning("%s", text); });
}

bool Kartix_runtime_impl::initialize() {
    // The core gets the path just once, so a folder set after this call does not reach it. The
    // mutex must not be held here, as install_directory takes it.
    std::call_once(initialized_, [this] {
        const auto environment = Vorl_runtimecore::Common::Runtime_environment::query_instance();
        environment->set_install_path(QDir(install_directory()).absolutePath().toStdString());
    });
    return true;
}

QString Kartix_runtime_impl::kartix_runtime_folder_name() {
    // With the present version this gives KartixRuntime10.2.6.
    return QStringLiteral("KartixRuntime") + runtime_version;
}

QString Kartix_runtime_impl::install_directory() {
    const std::lock_guard lock(mutex_);
    return resolved_install_directory_();
}

const QString& Kartix_runtime_impl::resolved_install_directory_() {
    if (install_directory_)
        return *install_directory_;
    const QDir application = QDir::current();
    if (QFileInfo(application, kartix_runtime_folder_name()).isDir())
        return install_directory_.emplace(application.absolutePath());

    const QSettings settings(QSettings::IniFormat, QSettings::UserScope, "Vorl",
                             QStringLiteral("Kartix Runtime SDK for Qt ") + runtime_version);
    const QString stored = settings.value("Settings/InstallDir").toString();
    // An empty path has to be caught first, because QDir would take it for the working directory.
    if (!stored.isEmpty())
        return install_directory_.emplace(QDir(stored).absolutePath());

    if (const QString tree = tree_of_the_code(); !tree.isEmpty())
        return install_directory_.emplace(tree);

    report_not_found_(application.absolutePath() +
                      "\nFailed to read the Qsettings from the machine.");
    // The empty result is stored as well, so the search and its message are not repeated until a
    // folder is set.
    return install_directory_.emplace();
}

void Kartix_runtime_impl::set_install_directory(const QString& folder) {
    const std::lock_guard lock(mutex_);
    install_directory_ = folder;
    install_verified_ = false;
    binaries_directory_.reset();
}

bool Kartix_runtime_impl::is_install_ok() {
    const std::lock_guard lock(mutex_);
    if (!install_verified_) {
        const QString& folder = resolved_install_directory_();
        // Only success is remembered: a folder that is missing now is looked for again at the next
        // call.
        install_verified_ = !folder.isEmpty() && QDir(folder).exists();
    }
    return install_verified_;
}

QString Kartix_runtime_impl::runtime_dir() {
    return install_directory() + u'/' + kartix_runtime_folder_name();
}

QString Kartix_runtime_impl::runtime_binary_path(const QString& file_name) {
    const std::lock_guard lock(mutex_);
    return find_binary_(file_name);
}

QString Kartix_runtime_impl::find_binary_(const QString& file_name) {
    if (!binaries_directory_) {
        // For an install folder /opt/k, a 64-bit program looks in
        // /opt/k/KartixRuntime10.2.6/server64/bin.
        const QString candidate = resolved_install_directory_() + u'/' +
                                  kartix_runtime_folder_name() + u'/' + server_folder + "/bin";
        binaries_searched_ = candidate + u'\n';
        binaries_directory_ = QFileInfo(QDir(candidate), file_name).exists() ? candidate : "";
    }
    if (binaries_directory_->isEmpty()) {
        report_not_found_(binaries_searched_);
        return {};
    }
    const QFileInfo file(QDir(*binaries_directory_), file_name);
    // The result is the folder, not the file, because canonicalPath leaves out the file name.
    return file.exists() ? file.canonicalPath() : QString();
}

QString Kartix_runtime_impl::runtime_binaries_dir() {
    const std::lock_guard lock(mutex_);
    // Called for its effect alone: it fills binaries_directory_, which the next line dereferences.
    find_binary_(server_program);
    return *binaries_directory_;
}

QString Kartix_runtime_impl::runtime_binary_locations_searched() {
    const std::lock_guard lock(mutex_);
    // Empty until a first search for a binary has run.
    return binaries_searched_;
}

void Kartix_runtime_impl::report_not_found_(const QString& places) {
    error_.set_message("Unable to find runtime installation. Searched following places:\n" +
                       places);
}

} // namespace VorlRuntimeQt

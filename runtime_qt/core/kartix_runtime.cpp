/*
 * Forwards the public static calls to the single Kartix_runtime_impl, which holds the state and
 * does the locking. No call needs another before it, as the first use of instance() creates that
 * object.
 */
#include "runtime_qt/core/kartix_runtime.h"

#include "runtime_qt/core/kartix_runtime_impl.h"

namespace VorlRuntimeQt {

// The result is dropped, since the implementation returns true on every call.
void KartixRuntime::initialize() {
    Kartix_runtime_impl::instance().initialize();
}

QString KartixRuntime::installDirectory() {
    return Kartix_runtime_impl::instance().install_directory();
}

void KartixRuntime::setInstallDirectory(const QString& folder) {
    Kartix_runtime_impl::instance().set_install_directory(folder);
}

bool KartixRuntime::isInstallOK() {
    return Kartix_runtime_impl::instance().is_install_ok();
}

QString KartixRuntime::runtimeDir() {
    return Kartix_runtime_impl::instance().runtime_dir();
}

bool KartixRuntime::doPost() {
    return Kartix_runtime_impl::instance().do_post();
}

void KartixRuntime::setDoPost(bool post) {
    Kartix_runtime_impl::instance().set_do_post(post);
}

// The answer is fixed at compile time, but it too goes through instance(), so a first call here
// creates the shared state and redirects the core's reports.
bool KartixRuntime::isLinux() {
    return Kartix_runtime_impl::instance().is_linux();
}

QString KartixRuntime::runtimeBinaryPath(const QString& fileName) {
    return Kartix_runtime_impl::instance().runtime_binary_path(fileName);
}

QString KartixRuntime::runtimeBinariesDir() {
    return Kartix_runtime_impl::instance().runtime_binaries_dir();
}

QString KartixRuntime::runtimeBinaryLocationsSearched() {
    return Kartix_runtime_impl::instance().runtime_binary_locations_searched();
}

QString KartixRuntime::error(bool clear) {
    return Kartix_runtime_impl::instance().error(clear);
}

void KartixRuntime::clearError() {
    Kartix_runtime_impl::instance().clear_last_error();
}

} // namespace VorlRuntimeQt

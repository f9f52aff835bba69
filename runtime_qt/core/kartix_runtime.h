#pragma once

#include <QString>

namespace VorlRuntimeQt {

// The settings of the runtime as a whole. Any thread may call any of these.
class KartixRuntime {
public:
    KartixRuntime() = delete;

    // Tells the core where the runtime is installed. Only the first call does anything; maps and
    // tasks make it themselves.
    static void initialize();

    // The folder that holds the runtime's own: the working directory if it does, else the user's
    // setting "Settings/InstallDir", else the tree that holds the plugin or the program. Empty,
    // with a text in `error`, if that has no resources. Searched once.
    static QString installDirectory();
    // Taken as it stands, existing or not.
    static void setInstallDirectory(const QString& folder);
    static bool isInstallOK();
    // The runtime's own folder inside the install folder.
    static QString runtimeDir();

    // Whether requests other than tiles send their query as a form, by POST. Off at first.
    static bool doPost();
    static void setDoPost(bool post);

    static bool isLinux();

    // The folder of the server binaries if it holds `fileName`, else empty.
    static QString runtimeBinaryPath(const QString& fileName);
    static QString runtimeBinariesDir();
    // Where they were looked for, a folder a line.
    static QString runtimeBinaryLocationsSearched();

    // The last error's text; with `clear` it is forgotten.
    static QString error(bool clear = false);
    static void clearError();
};

} // namespace VorlRuntimeQt

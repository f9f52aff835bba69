/*
 * Declares the process-wide state behind the public runtime class: the folders found, the last
 * error and a few switches. Folders are searched on first demand and kept in optionals under one
 * mutex, while the switches are atomics that are read and set without it. The platform questions
 * are answered from a constant and touch no state.
 */
#pragma once

#include "runtime_qt/core/error_message.h"

#include <QString>

#include <atomic>
#include <mutex>
#include <optional>

namespace VorlRuntimeQt {

// Part of both the runtime folder's name and the settings' name, so changing it changes where an
// installation is looked for.
inline constexpr char runtime_version[] = "10.2.6";

enum class Os_type {
    undetermined = 0,
    windows_32 = 1,
    windows_64 = 2,
    linux_32 = 3,
    linux_64 = 4,
    ios_32 = 5,
    ios_64 = 6,
    macos_32 = 7,
    macos_64 = 8,
    android_32 = 9,
    android_64 = 10,
};

// The state behind KartixRuntime, which describes the operations. Any thread may use it.
class Kartix_runtime_impl {
public:
    static Kartix_runtime_impl& instance();

    // From then on the core's reports go to the application's log.
    Kartix_runtime_impl();

    bool initialize();
    void initialize_map() { map_initialized_ = true; }

    static QString kartix_runtime_folder_name();
    QString install_directory();
    void set_install_directory(const QString& folder);
    bool is_install_ok();
    QString runtime_dir();

    QString runtime_binary_path(const QString& file_name);
    QString runtime_binaries_dir();
    QString runtime_binary_locations_searched();

    bool do_post() const { return do_post_; }
    void set_do_post(bool post) { do_post_ = post; }

    QString error(bool clear) { return error_.message(clear); }
    void clear_last_error() { error_.clear_message(); }

    // Both outcomes are Linux, so is_linux and is_desktop_platform are true in every build, and
    // the pointer size decides only between 32 and 64 bits.
    static constexpr Os_type os_type = sizeof(void*) == 8 ? Os_type::linux_64 : Os_type::linux_32;

    static bool is_windows() { return is_either_(Os_type::windows_32, Os_type::windows_64); }
    static bool is_linux() { return is_either_(Os_type::linux_32, Os_type::linux_64); }
    static bool is_ios() { return is_either_(Os_type::ios_32, Os_type::ios_64); }
    static bool is_macosx() { return is_either_(Os_type::macos_32, Os_type::macos_64); }
    static bool is_android() { return is_either_(Os_type::android_32, Os_type::android_64); }
    static bool is_desktop_platform() { return is_windows() || is_linux() || is_macosx(); }

private:
    static bool is_either_(Os_type a, Os_type b) { return os_type == a || os_type == b; }

    // These want the mutex held.
    const QString& resolved_install_directory_();
    // Gives the folder that holds the file, or an empty text; it also fills binaries_directory_
    // and binaries_searched_.
    QString find_binary_(const QString& file_name);

    void report_not_found_(const QString& places);

    // Guards the two folders, the searched places and install_verified_.
    std::mutex mutex_;
    std::optional<QString> install_directory_;  // nothing until searched; empty if not found
    std::optional<QString> binaries_directory_; // likewise
    QString binaries_searched_;
    // True only after the folder was seen to exist; set_install_directory takes it back.
    bool install_verified_ = false;
    std::once_flag initialized_;
    std::atomic<bool> map_initialized_ = false;
    std::atomic<bool> do_post_ = false;
    Error_message error_;
};

} // namespace VorlRuntimeQt

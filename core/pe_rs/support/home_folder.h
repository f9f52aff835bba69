#pragma once

#include "core/pe_rs/support/paths.h"
#include "core/pe_rs/support/platform.h"
#include "core/pe_rs/support/strings.h"

#include <cstring>
#include <mutex>

// A process-wide folder that an environment variable names unless the host does. A path that does
// not fit counts as none, since its beginning would name another folder.
class Pe_home_folder {
public:
    void set(const char* path) {
        const std::lock_guard lock(mutex_);
        store(path);
    }

    const char* get(const char* variable) {
        const std::lock_guard lock(mutex_);
        if (!decided_)
            store(pe_getenv(variable));
        return path_;
    }

private:
    void store(const char* path) {
        pe_strcpy(path_, path && std::strlen(path) < PE_PATH_MAX ? path : "");
        decided_ = true;
    }

    std::mutex mutex_;
    char path_[PE_PATH_MAX] = {};
    bool decided_ = false;
};

#pragma once

#include <linux/magic.h>
#include <sys/syscall.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <cstring>

// In a test program that includes this, what lies in a folder "server" is on disks that other
// computers use, too. It takes the place of the C library's function.
extern "C" [[gnu::used]] inline int statfs(const char* path, struct statfs* system) noexcept {
    const long result = syscall(SYS_statfs, path, system);
    if (std::strstr(path, "/server/"))
        system->f_type = OCFS2_SUPER_MAGIC;
    return int(result);
}

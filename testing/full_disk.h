#pragma once

#include <sqlite3.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

namespace Testing {

// A Full_disk lets SQLite write so many more times, and then has every write fail for want of space
// until it is destroyed. Counting `writes` up from 0 fills the disk at every point of some work. On
// most disks only what makes a file longer fails; that is so, and counts alone, with `growth_only`.
class Full_disk {
public:
    explicit Full_disk(int writes, bool growth_only = false) {
        left_ = writes;
        growth_only_ = growth_only;
        replace_("write", failing_<::write, int, const void*, size_t>);
        replace_("pwrite", failing_<::pwrite, int, const void*, size_t, off_t>);
        replace_("pwrite64", failing_<::pwrite64, int, const void*, size_t, off64_t>);
    }
    Full_disk(const Full_disk&) = delete;
    Full_disk& operator=(const Full_disk&) = delete;
    ~Full_disk() { vfs_->xSetSystemCall(vfs_, nullptr, nullptr); }

    bool has_refused() const { return left_ < 0; }

private:
    static bool is_growth_(int, const void*, size_t) { return true; }
    static bool is_growth_(int file, const void*, size_t size, off64_t offset) {
        struct stat status {};
        return fstat(file, &status) != 0 || offset + off64_t(size) > status.st_size;
    }

    template <auto call, class... Arguments>
    static ssize_t failing_(Arguments... arguments) {
        if ((growth_only_ && !is_growth_(arguments...)) || --left_ >= 0)
            return call(arguments...);
        errno = ENOSPC;
        return -1;
    }

    template <class Function>
    void replace_(const char* name, Function* function) {
        vfs_->xSetSystemCall(vfs_, name, reinterpret_cast<sqlite3_syscall_ptr>(function));
    }

    static inline int left_ = 0;
    static inline bool growth_only_ = false;
    sqlite3_vfs* const vfs_ = sqlite3_vfs_find(nullptr);
};

} // namespace Testing

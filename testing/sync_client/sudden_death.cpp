/*
 * Takes the place of three C library functions to count the flushes and removals of files, and
 * kills the process when the count runs out.
 */
#include "testing/sync_client/sudden_death.h"

#include <atomic>
#include <csignal>
#include <fcntl.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace {

std::atomic<int> stepsLeft = 0;

void takeStep() {
    // At 1 the next call dies before it has touched its file.
    if (stepsLeft > 0 && --stepsLeft == 0)
        raise(SIGKILL);
}

} // namespace

void Testing::dieAtStep(int step) {
    stepsLeft = step;
}

// The shared libraries find these before the C library's.
#pragma GCC visibility push(default)
extern "C" {

int fsync(int file) {
    takeStep();
    return int(syscall(SYS_fsync, file));
}

int fdatasync(int file) {
    takeStep();
    return int(syscall(SYS_fdatasync, file));
}

int unlink(const char* path) noexcept {
    takeStep();
    return unlinkat(AT_FDCWD, path, 0);
}
}
#pragma GCC visibility pop

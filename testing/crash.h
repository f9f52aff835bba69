#pragma once

#include <csignal>
#include <filesystem>
#include <fstream>
#include <functional>
#include <stdexcept>
#include <string>
#include <sys/ptrace.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

// A child process that stops before and after each system call of `work`.
inline pid_t startTraced(const std::function<void()>& work) {
    const pid_t child = fork();
    if (child == 0) {
        if (ptrace(PTRACE_TRACEME, 0, nullptr, nullptr) == 0 && raise(SIGSTOP) == 0)
            work();
        _exit(0);
    }
    int status = 0;
    if (child < 0 || waitpid(child, &status, 0) != child || !WIFSTOPPED(status))
        throw std::runtime_error("Cannot trace a child process");
    return child;
}

// Runs `work` in a child process, which gets SIGKILL after `step` system calls. False when the work
// was over before. Counting `step` up from 0 shows every state that a crash can leave between
// calls.
inline bool crashAtStep(int step, const std::function<void()>& work) {
    const pid_t child = startTraced(work);
    int status = W_STOPCODE(SIGSTOP);
    for (int stops = 0; stops < 2 * step; ++stops) { // one on the way in, one on the way out
        ptrace(PTRACE_SYSCALL, child, nullptr, nullptr);
        waitpid(child, &status, 0);
        if (!WIFSTOPPED(status))
            return false;
        if (WSTOPSIG(status) != SIGTRAP)
            break;
    }
    kill(child, SIGKILL);
    const bool failed = WSTOPSIG(status) != SIGTRAP && WSTOPSIG(status) != SIGSTOP;
    waitpid(child, &status, 0);
    if (failed)
        throw std::runtime_error("The child process crashed by itself");
    return true;
}

struct FileChange {
    enum Kind { Write, Resize, Wait } kind; // the last until all before it is on the disk
    size_t position;                        // or the new size
    std::string bytes;
};

// What `work`, run in a child process, does to the file `path`: to play through what a power cut
// can leave of it.
inline std::vector<FileChange> changesOf(const std::string& path,
                                         const std::function<void()>& work) {
    const std::string wanted = std::filesystem::canonical(path);
    const pid_t child = startTraced(work);
    ptrace(PTRACE_SETOPTIONS, child, nullptr, PTRACE_O_TRACESYSGOOD | PTRACE_O_EXITKILL);
    const std::string process = "/proc/" + std::to_string(child);
    std::vector<FileChange> changes;
    for (;;) {
        int status = 0;
        ptrace(PTRACE_SYSCALL, child, nullptr, nullptr);
        waitpid(child, &status, 0);
        if (!WIFSTOPPED(status))
            return changes;
        __ptrace_syscall_info call{};
        ptrace(PTRACE_GET_SYSCALL_INFO, child, sizeof call, &call);
        if (call.op != PTRACE_SYSCALL_INFO_ENTRY ||
            (call.entry.nr != SYS_write && call.entry.nr != SYS_ftruncate &&
             call.entry.nr != SYS_fdatasync))
            continue;
        const std::string file = std::to_string(call.entry.args[0]);
        std::error_code error;
        if (std::filesystem::read_symlink(process + "/fd/" + file, error) != wanted)
            continue;
        if (call.entry.nr == SYS_fdatasync) {
            changes.push_back({FileChange::Wait, 0, {}});
        } else if (call.entry.nr == SYS_ftruncate) {
            changes.push_back({FileChange::Resize, call.entry.args[1], {}});
        } else {
            std::string label;
            size_t position = 0;
            std::ifstream(process + "/fdinfo/" + file) >> label >> position;
            std::string bytes(call.entry.args[2], 0);
            std::ifstream memory(process + "/mem", std::ios::binary);
            memory.seekg(call.entry.args[1]).read(bytes.data(), bytes.size());
            changes.push_back({FileChange::Write, position, bytes});
        }
    }
}

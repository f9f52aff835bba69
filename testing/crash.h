#pragma once

#include <csignal>
#include <functional>
#include <stdexcept>
#include <sys/ptrace.h>
#include <sys/wait.h>
#include <unistd.h>

// Runs `work` in a child process, which gets SIGKILL after `step` system calls. False when the work
// was over before. Counting `step` up from 0 shows every state that a crash can leave between
// calls.
inline bool crashAtStep(int step, const std::function<void()>& work) {
    const pid_t child = fork();
    if (child == 0) {
        if (ptrace(PTRACE_TRACEME, 0, nullptr, nullptr) == 0 && raise(SIGSTOP) == 0)
            work();
        _exit(0);
    }
    int status = 0;
    if (child < 0 || waitpid(child, &status, 0) != child || !WIFSTOPPED(status))
        throw std::runtime_error("Cannot trace a child process");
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

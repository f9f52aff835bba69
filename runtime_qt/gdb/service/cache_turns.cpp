/*
 * Hands out one turn at a time on its thread: a waiter woken by `ended` looks again, as another
 * may have been quicker.
 */
#include "runtime_qt/gdb/service/cache_turns.h"

#include <QPointer>

namespace VorlRuntimeQt {

Job<Cache_turns::Turn> Cache_turns::take() {
    while (is_taken_)
        co_await signal_of(this, &Cache_turns::ended);
    is_taken_ = true;
    co_return Turn(nullptr, [self = QPointer<Cache_turns>(this)](void*) {
        if (!self)
            return;
        self->is_taken_ = false;
        emit self->ended();
    });
}

} // namespace VorlRuntimeQt

#pragma once

#include <QObject>

#include <functional>
#include <memory>
#include <mutex>

namespace VorlRuntimeQt {

// A Bell may be rung on any thread. A little later its owner's thread calls `answer`: once, however
// often it has been rung until then, and never after the owner is gone. Copies are the same bell.
class Bell {
public:
    Bell(QObject* owner, std::function<void()> answer)
        : state_(std::make_shared<State>(owner, std::move(answer))) {
        QObject::connect(owner, &QObject::destroyed, [state = state_] {
            const std::lock_guard lock(state->mutex);
            state->owner = nullptr;
        });
    }

    void ring() const {
        const std::lock_guard lock(state_->mutex);
        if (!state_->owner || std::exchange(state_->is_ringing, true))
            return;
        const auto answer = [state = state_] {
            {
                const std::lock_guard lock(state->mutex);
                state->is_ringing = false;
            }
            state->answer();
        };
        QMetaObject::invokeMethod(state_->owner, answer, Qt::QueuedConnection);
    }

private:
    struct State {
        State(QObject* owner, std::function<void()> answer)
            : owner(owner), answer(std::move(answer)) {}

        std::mutex mutex; // guards the next two
        QObject* owner;
        bool is_ringing = false;
        const std::function<void()> answer;
    };
    std::shared_ptr<State> state_;
};

} // namespace VorlRuntimeQt

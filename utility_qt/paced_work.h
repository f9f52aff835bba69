#pragma once

#include <QTimer>

#include <functional>

// Work in many small pieces, such as the lines that a server has sent. It is done for a few
// milliseconds at a time, between which the app's timers, input and frames have their turn.
class PacedWork {
public:
    // `next` does one piece, and is false if there is none.
    explicit PacedWork(std::function<bool()> next);

    // Call it whenever there may be more to do.
    void start();

private:
    void run();

    std::function<bool()> m_next;
    QTimer m_pause;
};

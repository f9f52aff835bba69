#pragma once

#include <QGuiApplication>
#include <QQuickWindow>
#include <QTimer>

#include <utility>

inline constexpr QSize view_size(1920, 1080);

// A stage is an application with one window. Each case has its own, for
// an application must not outlive `main`.
class Stage {
public:
    Stage() {
        window.resize(view_size);
        window.show();
        QObject::connect(&window, &QQuickWindow::frameSwapped, &window, [this] { ++frames_; });
    }

    void wait_for_frame() {
        for (const int before = frames_; frames_ == before;)
            QGuiApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }

    // Until no frame has come for a while: all tiles are there.
    void settle() {
        for (int before = -1; std::exchange(before, frames_) != frames_;) {
            QEventLoop loop;
            QTimer::singleShot(400, &loop, &QEventLoop::quit);
            loop.exec();
        }
    }

    void send(QEvent::Type type, const QPoint& position) {
        QMouseEvent event(type, position, position, position,
                          type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton,
                          type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton, {});
        QGuiApplication::sendEvent(&window, &event);
    }

private:
    int argument_count_ = 1;
    char name_[10] = "benchmark";
    char* arguments_[2] = {name_, nullptr};
    QGuiApplication application_{argument_count_, arguments_};
    int frames_ = 0;

public:
    QQuickWindow window;
};

// There and back, 4 pixels a step.
inline int offset_at(int step) {
    return 4 * std::abs(step % 100 - 50);
}

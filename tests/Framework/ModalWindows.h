#pragma once

#include <QApplication>
#include <QTimer>

#include <functional>

/// Calls the function as soon as another modal window is open than the one that is now: once, as a user would come to
/// it. Set it up before the call that opens the window.
inline void WhenModal(std::function<void(QWidget& window)> act)
{
    auto* timer = new QTimer(qApp);
    const QWidget* before = QApplication::activeModalWidget();
    QObject::connect(timer, &QTimer::timeout, timer, [timer, before, act = std::move(act)] {
        QWidget* window = QApplication::activeModalWidget();
        if (window == nullptr || window == before || !window->isVisible())
            return;
        timer->stop();
        timer->deleteLater();
        act(*window);
    });
    timer->start(1);
}

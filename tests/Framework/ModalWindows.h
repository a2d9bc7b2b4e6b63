#pragma once

#include <QApplication>
#include <QTimer>
#include <QWidget>

#include <functional>

/// The user who answers the next modal window. Set up before the call that opens it, and waiting as long as it lives.
class WhenModal
{
public:
    explicit WhenModal(std::function<void(QWidget& window)> act)
    {
        QObject::connect(&timer, &QTimer::timeout, [this, before = QApplication::activeModalWidget(), act] {
            QWidget* window = QApplication::activeModalWidget();
            if (window == nullptr || window == before || !window->isVisible())
                return;
            timer.stop();
            hasCome = true;
            act(*window);
        });
        timer.start(1);
    }

    bool HasCome() const { return hasCome; }

private:
    QTimer timer;
    bool hasCome = false;
};

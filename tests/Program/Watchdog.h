#pragma once

#include <atomic>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <thread>

#include <pthread.h>

namespace vx {

/// Ends the process when the thread that made it has not called Beat for too long. It ends in that thread, so that a
/// debugger or a sanitiser shows where it hangs.
class Watchdog
{
public:
    explicit Watchdog(std::chrono::seconds patience)
        : watched(pthread_self()), thread([this, patience] { Watch(patience); })
    {}
    ~Watchdog()
    {
        isOver = true;
        thread.join();
    }
    void Beat() { missed = 0; }

private:
    void Watch(std::chrono::seconds patience)
    {
        constexpr std::chrono::milliseconds Interval(100);
        while (!isOver) {
            std::this_thread::sleep_for(Interval);
            if (++missed * Interval < patience)
                continue;
            std::fprintf(stderr, "The program hangs\n");
            pthread_kill(watched, SIGABRT);
            return;
        }
    }

    const pthread_t watched;
    std::atomic<int> missed{0};
    std::atomic<bool> isOver{false};
    std::thread thread; // goes first
};

} // namespace vx

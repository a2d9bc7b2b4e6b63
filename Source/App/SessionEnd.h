#pragma once

#include <QElapsedTimer>
#include <QSocketNotifier>

namespace vx {

/// Brings unsaved scores to safety when the program is not closed by its user: when it is told to end by a signal, as
/// at a shutdown, or loses its screen. The next start offers what was autosaved. The application owns it.
class SessionEnd
{
public:
    SessionEnd();
    ~SessionEnd();
    SessionEnd(const SessionEnd&) = delete;
    SessionEnd& operator=(const SessionEnd&) = delete;

private:
    void EndBySignal(int signal);

    QSocketNotifier signalReader;
    QElapsedTimer waiting; ///< Since a signal has come.
};

} // namespace vx

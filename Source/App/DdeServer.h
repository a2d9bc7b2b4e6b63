#pragma once

#include "Framework/Core/String.h"

#include <memory>

class QLocalServer;
class QLocalSocket;
class QLockFile;

namespace vx {

/// Lets a second start of the program hand its file to this one. The main window owns it.
///
/// It listens on a local socket that only the same user can reach, one for each display. A request is its length (32
/// bits, highest byte first) and the command `Open("path")` in UTF-8; the answer is one byte.
class DdeServer
{
public:
    DdeServer();
    ~DdeServer();

    void Enable(); ///< Begins to listen, unless another running program does.

    /// Posts the open request that the text asks for. Any other text is ignored.
    static void RunCommand(const CString& text);

    /// Two files that are opened at once start the program twice. Whoever holds this lock starts; the other one waits
    /// until that program listens, or for ten seconds. Without a file nobody waits.
    static std::unique_ptr<QLockFile> LockStart(bool hasFile);

    /// For the second start. Returns false when no running program has taken the file.
    static bool HandToRunningProgram(const CString& absolutePath);

private:
    static void ReadRequest(QLocalSocket& client);

    std::unique_ptr<QLocalServer> server;
};

} // namespace vx

/*
 * Passes a file from a second start of the program to the one that is running, over a local
 * socket. The running program calls Enable, which listens unless another one answers on the same
 * name. The second start calls HandToRunningProgram and waits for one byte of acknowledgement;
 * without it, the sender has to open the file itself. ReadRequest gathers a whole request before
 * it answers, and RunCommand posts the opening as a task, so the socket's handler never waits for
 * it.
 */
#include "App/DdeServer.h"

#include "App/Vexmora4App.h"
#include "Framework/Platform/Log.h"
#include "Framework/Threads/GuiTasks.h"

#include <QFileInfo>
#include <QLockFile>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QtEndian>
#include <QtNetwork/QLocalServer>
#include <QtNetwork/QLocalSocket>

namespace vx {

namespace {

constexpr int RequestHeadSize = sizeof(uint32_t);
constexpr uint32_t LongestRequest = 8192;   // bytes; a path has at most half as many
constexpr int LongestWaitForProgram = 3000; // milliseconds
constexpr int LongestWaitForStart = 10000;
constexpr char Acknowledged = 6;

/// Empty when the user has no folder of his own for sockets.
QString GetServiceSocket()
{
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation);
    const QString service = QFileInfo(QCoreApplication::applicationFilePath()).baseName();
    // WAYLAND_DISPLAY may hold a whole path, whose slashes would lead into other folders. In
    // /run/user/1000 on wayland-0, the name is /run/user/1000/, the program's base name and
    // "-wayland-0".
    QString display = qEnvironmentVariable("WAYLAND_DISPLAY", qEnvironmentVariable("DISPLAY"));
    display.replace(QLatin1Char('/'), QLatin1Char('_'));
    return folder.isEmpty() ? QString() : QStringLiteral("%1/%2-%3").arg(folder, service, display);
}

bool ConnectToRunningProgram(QLocalSocket& socket)
{
    socket.connectToServer(GetServiceSocket());
    return socket.waitForConnected(LongestWaitForProgram);
}

} // namespace

DdeServer::DdeServer() = default;
DdeServer::~DdeServer() = default;

void DdeServer::Enable()
{
    const QString name = GetServiceSocket();
    // The probe must come before removeServer, which would otherwise delete the socket of a
    // program that is still listening.
    if (QLocalSocket probe; name.isEmpty() || ConnectToRunningProgram(probe))
        return;
    QLocalServer::removeServer(name); // a program that was killed has left it
    server = std::make_unique<QLocalServer>();
    server->setSocketOptions(QLocalServer::UserAccessOption);
    QObject::connect(server.get(), &QLocalServer::newConnection, [this] {
        while (QLocalSocket* client = server->nextPendingConnection()) {
            // Room for the longest request that is accepted, 4 + 8192 bytes. A smaller buffer
            // would keep such a request from ever being complete in ReadRequest.
            client->setReadBufferSize(RequestHeadSize + LongestRequest);
            QObject::connect(client, &QLocalSocket::readyRead, [client] { ReadRequest(*client); });
            QObject::connect(client, &QLocalSocket::disconnected, client, &QObject::deleteLater);
        }
    });
    if (!server->listen(name))
        VX_LOG(Warning) << "Other programs cannot hand over files: " << CString(server->errorString());
}

void DdeServer::ReadRequest(QLocalSocket& client)
{
    // Data may arrive in pieces, and readyRead comes again for later ones. Peeking leaves the head
    // in the buffer, so each call can start from the beginning until the whole request is there.
    const QByteArray head = client.peek(RequestHeadSize);
    if (head.size() < RequestHeadSize)
        return;
    const auto length = qFromBigEndian<uint32_t>(head.constData());
    if (length > LongestRequest)
        return client.abort();
    if (client.bytesAvailable() < RequestHeadSize + length)
        return;
    const QByteArray command = client.read(RequestHeadSize + length).mid(RequestHeadSize);
    // A sender that has given up waiting opens the file itself.
    if (client.putChar(Acknowledged) && client.flush())
        RunCommand(command.constData());
    client.disconnectFromServer();
}

void DdeServer::RunCommand(const CString& text)
{
    // The path reaches up to the last quote before the closing bracket, so it may contain quotes
    // itself: Open("/a "b".enf") gives /a "b".enf. The dot does not match a line break.
    const QRegularExpression pattern(QRegularExpression::anchoredPattern(QStringLiteral(R"re((\w+)\("(.*)"\))re")));
    const QRegularExpressionMatch match = pattern.match(text.ToQString());
    if (match.captured(1) == QLatin1String("Open"))
        PostTask([path = CString(match.captured(2))] { TheApp().OpenForOtherProgram(path); });
}

std::unique_ptr<QLockFile> DdeServer::LockStart(bool hasFile)
{
    const QString name = GetServiceSocket();
    if (name.isEmpty())
        return nullptr;
    auto lock = std::make_unique<QLockFile>(name + QStringLiteral(".lock"));
    // The lock is returned whether or not it was obtained in time; its holder can ask isLocked.
    // With a timeout of 0, tryLock returns at once.
    lock->tryLock(hasFile ? LongestWaitForStart : 0);
    return lock;
}

bool DdeServer::HandToRunningProgram(const CString& absolutePath)
{
    const QByteArray command = QByteArray("Open(\"") + static_cast<const char*>(absolutePath) + "\")";
    QLocalSocket socket;
    if (command.contains('\n') || !ConnectToRunningProgram(socket)) // a command is one line
        return false;
    // Open("/a.enf") has 14 bytes, so the head is 00 00 00 0E.
    QByteArray request(RequestHeadSize, 0);
    qToBigEndian(uint32_t(command.size()), request.data());
    socket.write(request + command);
    socket.waitForReadyRead(LongestWaitForProgram);
    // After a timeout or a broken connection there is nothing to read, and the empty array does
    // not equal the acknowledgement.
    return socket.read(1) == QByteArray(1, Acknowledged);
}

} // namespace vx

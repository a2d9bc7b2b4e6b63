#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace vx {

/// A connection to the system's MIDI ports that send or receive. Ports are numbered as in the list of their names.
/// Whatever fails throws a std::exception.
class IMidiClient
{
public:
    virtual ~IMidiClient() = default;
    virtual std::vector<std::string> GetPortNames() = 0;
    virtual void Open(size_t port) = 0; ///< the port closes with the client
};

class IMidiOutClient : public IMidiClient
{
public:
    virtual void Send(const uint8_t* bytes, size_t size) = 0;
};

class IMidiInClient : public IMidiClient
{
public:
    using Receiver = std::function<void(const uint8_t* bytes, size_t size)>;

    virtual void Start(Receiver receiver) = 0; ///< called on a thread of the MIDI system, once for each message
    virtual void Stop() = 0;
};

/// Where clients come from.
class IMidiSystem
{
public:
    virtual ~IMidiSystem() = default;
    virtual std::unique_ptr<IMidiOutClient> MakeOutClient() = 0;
    virtual std::unique_ptr<IMidiInClient> MakeInClient() = 0;
};

/// The MIDI ports of this computer.
std::unique_ptr<IMidiSystem> MakeMidiSystem();

} // namespace vx

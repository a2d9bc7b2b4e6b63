#pragma once

#include <cstdint>
#include <map>
#include <utility>
#include <vector>

namespace vx {

class CMidiInstrument;
class CMidiInstrumentList;

/// While it lives, the instruments of a list are on the sixteen channels of a MIDI file, whatever ports they play on.
/// The voices of a staff share a channel while they sound alike; when there are too many staves, those that sound alike
/// do so too. When there may be several files, one for each port, nobody needs to: they overflow into the next one.
class FileChannels
{
public:
    static constexpr int MostPorts = 16;

    explicit FileChannels(const CMidiInstrumentList& list, int portCount = 1);
    ~FileChannels();
    FileChannels(const FileChannels&) = delete;
    FileChannels& operator=(const FileChannels&) = delete;

    int GetUsedPortCount() const;
    int GetPort(const CMidiInstrument* instrument) const; ///< the number of its file; 0 for null

private:
    std::map<const CMidiInstrument*, int> ports;
    std::vector<std::pair<CMidiInstrument*, uint8_t>> former;
};

} // namespace vx

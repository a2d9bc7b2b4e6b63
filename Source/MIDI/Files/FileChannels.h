#pragma once

#include <cstdint>
#include <utility>
#include <vector>

namespace vx {

class CMidiInstrument;
class CMidiInstrumentList;

/// While it lives, the instruments of a list are on the sixteen channels of a MIDI file, whatever ports they play on.
/// The voices of a staff share a channel while they sound alike; when there are too many staves, those that sound alike
/// do so too.
class FileChannels
{
public:
    explicit FileChannels(const CMidiInstrumentList& list);
    ~FileChannels();
    FileChannels(const FileChannels&) = delete;
    FileChannels& operator=(const FileChannels&) = delete;

private:
    std::vector<std::pair<CMidiInstrument*, uint8_t>> former;
};

} // namespace vx

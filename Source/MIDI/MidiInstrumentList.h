#pragma once

#include "MIDI/MidiInstrument.h"

#include <memory>
#include <vector>

namespace vx {

class CScoreDocument;

/// All instruments of a document.
class CMidiInstrumentList
{
public:
    explicit CMidiInstrumentList(CScoreDocument& document) : document(document) {}
    ~CMidiInstrumentList(); ///< instruments that a staff still holds belong to no list then

    const std::vector<std::shared_ptr<CMidiInstrument>>& GetInstruments() const { return instruments; }
    CMidiInstrument* FindById(int32_t id) const;

    std::shared_ptr<CMidiInstrument> NewInstrument();
    /// Takes an instrument and gives it an id when it has none; does nothing when it is here already.
    void Add(std::shared_ptr<CMidiInstrument> instrument);
    void Delete(CMidiInstrument& instrument);

    /// Plays automatic drum tracks and percussion staves. Made when it is first asked for.
    const std::shared_ptr<CMidiInstrument>& GetDrumInstrument();

    CMidiInstrument* GetSolo() const { return solo; }
    void SetSolo(CMidiInstrument* instrument); ///< one of this list, or null

private:
    CScoreDocument& document;
    std::vector<std::shared_ptr<CMidiInstrument>> instruments;
    std::shared_ptr<CMidiInstrument> drumInstrument;
    CMidiInstrument* solo = nullptr;
};

} // namespace vx

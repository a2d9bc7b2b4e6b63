#pragma once

#include "Framework/IO/PropertiesOwner.h"

#include <cstdint>
#include <memory>

namespace vx {

class CEditTransaction;
class CMidi;
class CMidiInstrumentList;
class CScore;
class CUndoHistory;
struct MidiHint;

/// A document of music without its windows: the score and all that its parts share. The program's document class
/// derives from it; tools, copies and tests use it as it is.
///
/// Nothing in it is locked. A thread that builds music has a document of its own; CPart::AppendPart joins the results.
class CScoreDocument : public IPropertiesOwner
{
public:
    CScoreDocument(); ///< Begins with an empty score and the default settings.
    ~CScoreDocument() override;

    /// Ids are unique in the document: 1, 2, 3 and so on.
    int32_t NextObjectId() { return ++lastObjectId; }
    int32_t lastObjectId = 0;

    CScore& GetScore() const { return *score; }
    void SetScore(std::unique_ptr<CScore> newScore);

    /// It is empty until the score is attached to it, or a MIDI file is read into it.
    CMidi& GetMidi() const { return *midi; }
    CMidiInstrumentList& GetInstrumentList() const { return *instrumentList; }

    /// Every edit that the user can undo goes through this transaction into the history.
    CEditTransaction& GetTransaction() const { return *transaction; }
    CUndoHistory& GetHistory() const { return *history; }

    // The transaction and the history call these.
    virtual void SetModified(bool) {}
    virtual void CountAction() {} ///< Counts an edit, undo or redo towards the next recovery copy.
    /// Called when an edit, an undo or a redo is over, and the score is consistent again.
    /// It brings the MIDI model up to date, so an override must call it.
    virtual void EditEnded();
    virtual void UpdateMidiViews(const MidiHint&) {} ///< Told by the MIDI model.

private:
    // The order matters: each of these is destroyed before the ones above it, which it uses.
    std::unique_ptr<CMidiInstrumentList> instrumentList;
    std::unique_ptr<CUndoHistory> history;
    std::unique_ptr<CEditTransaction> transaction;
    std::unique_ptr<CScore> score;
    std::unique_ptr<CMidi> midi;
};

} // namespace vx

/*
 * Builds the parts of a document, each with a reference back to it, and keeps the MIDI model in
 * step when the score is replaced or an edit ends.
 */
#include "Score/ScoreDocument.h"

#include "MIDI/Midi.h"
#include "MIDI/MidiInstrumentList.h"
#include "Score/DocumentSettings.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/UndoHistory.h"
#include "Score/Score.h"

namespace vx {

CScoreDocument::CScoreDocument()
    : instrumentList(std::make_unique<CMidiInstrumentList>(*this)), history(std::make_unique<CUndoHistory>(*this)),
      transaction(std::make_unique<CEditTransaction>(*this, history.get())), score(std::make_unique<CScore>(*this)),
      midi(std::make_unique<CMidi>(*this))
{
    DeclareDocumentSettings(*this);
}

CScoreDocument::~CScoreDocument() = default;

void CScoreDocument::SetScore(std::unique_ptr<CScore> newScore)
{
    const bool isMirrored = midi->GetScore() != nullptr;
    // The model lets go of the old score before the assignment deletes it; a model that had no
    // score attached gets none now.
    if (isMirrored) {
        midi->AttachScore(nullptr);
        midi->RemoveAllParts();
    }
    score = std::move(newScore);
    if (isMirrored)
        midi->AttachScore(score.get());
}

void CScoreDocument::EditEnded() { midi->FlushChanges(); }

} // namespace vx

/*
 * Keeps the second note of a trill, turn or mordent at its sound when an edit writes the notes
 * anew. Remember must run before the edit, while the old chord still tells which MIDI key the
 * neighbour note has; Respell runs after it and seeks the accidental that gives the wanted key
 * from the head's new position. In between, the list holds bare pointers to the heir's top note
 * and trill, so both have to outlive the edit.
 */
#include "Score/Edits/OrnamentNotes.h"

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Spanners/TrillChunkData.h"

namespace vx {

namespace {

CTrillChunkData* FindTrillFrom(const CStemChunk& chord)
{
    for (CLongChunkData* spanner : chord.GetSpanners()) {
        auto* trill = dynamic_cast<CTrillChunkData*>(spanner);
        // A trill counts only for the chord it begins on, not for later ones that it covers.
        if (trill != nullptr && trill->GetCovered().front() == &chord)
            return trill;
    }
    return nullptr;
}

} // namespace

void OrnamentNotes::Remember(const CStemChunk& chord, int semitones, const CStemChunk& heir)
{
    if (!chord.IsNonEmpty() || !heir.IsNonEmpty())
        return;
    const CNoteChunk& top = *chord.GetNotes().back();
    CNoteChunk& head = *heir.GetNotes().back();
    // The key is that of the neighbour before the edit, moved along: one that sounds as key 65
    // with 2 semitones is wanted as 67.
    const auto add = [&](CTrillChunkData* trill, int direction, uint8_t accidental) {
        const int key = top.ComputeMidiKey(top.GetPosition() + direction, accidental) + semitones;
        ornaments.push_back({trill, &head, direction, key});
    };
    const StemArticulations& marks = chord.GetArticulations();
    if (marks.HasUpperNote())
        add(nullptr, 1, marks.upperAccidental);
    if (marks.HasLowerNote())
        add(nullptr, -1, marks.lowerAccidental);
    const CTrillChunkData* trill = FindTrillFrom(chord);
    CTrillChunkData* ofHeir = FindTrillFrom(heir);
    if (trill != nullptr && ofHeir != nullptr)
        add(ofHeir, 1, trill->GetAccidental());
}

void OrnamentNotes::Respell(CEditTransaction& transaction) const
{
    for (const auto& [trill, head, direction, wantedKey] : ornaments) {
        CStemChunk& stem = *head->GetStem();
        StemArticulations marks = stem.GetArticulations();
        uint8_t& ofMark = direction > 0 ? marks.upperAccidental : marks.lowerAccidental;
        const uint8_t former = trill != nullptr ? trill->GetAccidental() : ofMark;
        // The former accidental comes first, so it wins whenever it still fits. When none of these
        // gives the key, the ornament stays as it is.
        for (const uint8_t tried :
             {former, uint8_t(CNoteChunk::NoAccidental), uint8_t(CNoteChunk::Natural), uint8_t(CNoteChunk::Sharp),
              uint8_t(CNoteChunk::Flat), uint8_t(CNoteChunk::DoubleSharp), uint8_t(CNoteChunk::DoubleFlat)}) {
            if (head->ComputeMidiKey(head->GetPosition() + direction, tried) != wantedKey)
                continue;
            ofMark = tried;
            if (tried != former && trill != nullptr)
                trill->ChangeTrillAccidental(transaction, tried);
            else if (tried != former)
                stem.ChangeStemArticulations(transaction, marks);
            break;
        }
    }
}

} // namespace vx

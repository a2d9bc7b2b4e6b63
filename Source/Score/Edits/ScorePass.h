#pragma once

#include "Score/Files/RecordTags.h"

#include <cstdint>
#include <map>
#include <vector>

namespace vx {

class CEditTransaction;
class CMeasure;
class CNoteChunk;
class CPart;
class CScore;
class CStaff;
class CString;
class CSystem;
class CTempoSymbolChunk;
class CTupletChunkData;
enum class ArticulationKind;

/// One edit for all elements of a kind, or for all selected ones, in a whole score or in any part of it:
///
///     ScorePass(transaction, score).ApplyTrillProperties(8);
///     ScorePass(transaction, staff).FlipSelectedStems();
///
/// Make it for one call. Those that return a bool say whether they changed anything. None of them paginates.
class ScorePass
{
public:
    ScorePass(CEditTransaction& transaction, const CScore& score);
    ScorePass(CEditTransaction& transaction, const CPart& part);
    ScorePass(CEditTransaction& transaction, const CStaff& staff);
    // Spanners belong to staves: these two reach none.
    ScorePass(CEditTransaction& transaction, const CSystem& bar);
    ScorePass(CEditTransaction& transaction, CMeasure& measure);

    // What the dialogs of properties apply to all of a kind
    void ApplyAccelerandoProperties(int32_t begin, int32_t end, int32_t kind);
    /// The tag is that of crescendo words or of hairpins.
    void ApplyDynamicChangeProperties(RecordTag tag, int32_t beginPermill, int32_t endPermill, int32_t kind);
    void ApplyDynamicSymbolProperties(int32_t volume, int32_t kind);
    void ApplySlurProperties(int percent, bool on);
    void ApplyTempoProperties(int32_t quartersPerMinute, const CTempoSymbolChunk& model); ///< to the same words
    void ApplyTrillProperties(uint16_t notesInQuarter);
    void SetArpeggioSpread(uint8_t spread);
    void SetDurationParam(int param, int32_t value, bool ofStems, bool ofRests);
    void SetSimilarNoteHeads(const CNoteChunk* model, uint8_t kind); ///< All heads for null.

    // Tuplets
    void RenameTuplets(int actual, int normal, const CString& text); ///< Those that have this ratio.
    enum class BeamedAs
    {
        OneGroup,
        PartOfGroup,
        NotBeamed,
        Anyhow
    };
    /// Puts a tuplet over each run of the first voice that matches the pattern and has none yet, but leaves bars alone
    /// that are exactly full. NoteValueCodes.h says how a pattern is written.
    void ApplyTupletPattern(const CString& pattern, int actual, int normal, const CString& text, BeamedAs beaming,
                            bool below = false);
    /// Hides or shows the tuplet and those with its ratio that follow, until two bars have none.
    static void HideTupletsFrom(CEditTransaction& transaction, CTupletChunkData& first, bool hide);

    // How it is played. The share says how far values go toward the middle of their measure's range, from 0 to 1.
    bool RemoveRubatos();
    bool ResetVelocities();
    bool SmoothVelocities(double share);
    bool SmoothTempoMarks(double share);

    void RemapTextStyles(const std::map<int32_t, int32_t>& newStyles);

    // Selected chords and rests
    void SetSelectedArticulation(ArticulationKind kind, bool above);
    void ClearSelectedArticulations();
    void SetSelectedNoteHeads(uint8_t kind);
    void ToggleSelectedHalfBeams();
    void ExchangeSelectedVoices();
    void ReleaseSelectedVoices();
    bool MoveSelectedToVoice(int voice); ///< Returns false when some had to stay.
    void SplitSelectedChords();
    bool FlipSelectedStems();
    void TransposeSelected(int steps, int staves);
    /// Beams the selected stems of each voice of each staff, or takes their beam away when they all share one.
    void Rebeam();
    /// Selected events become one. A single one that was joined so, or on the page, comes apart where its measure has
    /// room for that. Of measures that are selected as a whole, only notes that stand above each other are joined.
    void ApplyVoicePass();

    // All chords
    void RepairTies();
    void CleanUp(); ///< Deletes what is empty, and beams with a single stem.

    // Bars
    bool RebeamMarked();      ///< The measures that are selected as a whole, but not those of ossias.
    bool RespaceMarkedBars(); ///< Those with a measure that is selected as a whole.

private:
    template <class Element, class Edit>
    void ForEach(Edit edit);
    void UpdateVoices();

    CEditTransaction& transaction;
    std::vector<CMeasure*> measures; ///< staff by staff
    std::vector<CStaff*> staves;
};

} // namespace vx

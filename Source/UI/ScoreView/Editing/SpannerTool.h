#pragma once

#include "Framework/Core/String.h"
#include "Resources/ResourceTables.h"
#include "Score/Files/RecordTags.h"

namespace vx {

class CEditTransaction;
class CSelectionRect;
class CTupletChunkData;
class ScoreContext;
struct ScoreSelection;

/// Puts the symbol that is chosen on the palettes over the notes that a rubber band has taken: slurs, hairpins, tuplets
/// and all else that reaches over several notes. The view's ScoreContext owns it.
class SpannerTool
{
public:
    explicit SpannerTool(ScoreContext& context);

    void Apply(const ScoreSelection& selection); ///< Of the rubber band that the user has just let go.

private:
    // Why nothing has been put in, as after a mere click
    void Tell(const QString& message) const;
    void TellToFrameNotes() const;

    void InsertSlur(const ScoreSelection& selection);
    void InsertCrescendo(const ScoreSelection& selection, RecordTag hairpinOrWord, bool getsLouder);
    void InsertTempoChangeLine(const ScoreSelection& selection, CommandId tool);
    void InsertOctaveLine(const ScoreSelection& selection, CommandId tool);
    void InsertTrill(const ScoreSelection& selection);
    void InsertPedalLine(const CSelectionRect& band, CommandId tool);
    void InsertArpeggio(const ScoreSelection& selection);
    void InsertTuplet(const ScoreSelection& selection, CommandId tool);
    void OfferTupletForSimilarGroups(const CTupletChunkData& model, const CString& rhythm);

    ScoreContext& context;
    CEditTransaction& transaction;
    CString lastTupletChoice; ///< The ratio and the rhythm of the tuplet that was made last.
};

} // namespace vx

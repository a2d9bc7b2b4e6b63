// Where a movement begins, and which page breaks lie within one.

#include "Score/Layout/Movements.h"

#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Edits/WordsForAll.h"
#include "Score/Layout/ETextStyleMgr.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>

namespace vx {

namespace {

// The two searches are separate, so the number and the tempo may stand on different staves of the
// bar.
bool HasNumberAndTempo(const CSystem& bar)
{
    const auto has = [&](const auto& isWanted) {
        return std::any_of(bar.GetMeasures().begin(), bar.GetMeasures().end(), [&](const auto& measure) {
            const auto& chunks = measure->GetChunks();
            return std::any_of(chunks.begin(), chunks.end(), isWanted);
        });
    };
    return has([](const auto& chunk) { return chunk->tag == tags::TempoMark || chunk->tag == tags::TempoSymbol; }) &&
           has([](const auto& chunk) {
               // The cast takes whatever is derived from CTextChunk, while the HasText functions
               // below only look at chunks with the Text tag.
               const auto* text = dynamic_cast<const CTextChunk*>(chunk.get());
               return text != nullptr && BeginsWithNumberOfMovement(text->GetTextData());
           });
}

bool HasText(const CMeasure& measure, bool (*isWanted)(const CTextChunk&))
{
    return std::any_of(measure.GetChunks().begin(), measure.GetChunks().end(), [&](const auto& chunk) {
        return chunk->tag == tags::Text && isWanted(static_cast<const CTextChunk&>(*chunk));
    });
}

bool HasText(const CSystem& bar, bool (*isWanted)(const CTextChunk&))
{
    return std::any_of(bar.GetMeasures().begin(), bar.GetMeasures().end(),
                       [&](const auto& measure) { return HasText(*measure, isWanted); });
}

/// What stands as high over a lower staff is between that and the one above it.
bool HasTextAbove(const CSystem& bar, bool (*isWanted)(const CTextChunk&))
{
    // The words of a staff are looked at before the loop may stop there. Hidden staves and ossias
    // don't stop it, so it looks through those at the top and the first ordinary staff that is
    // seen, and no further.
    for (const auto& measure : bar.GetMeasures()) {
        if (HasText(*measure, isWanted))
            return true;
        if (measure->IsVisible() && !measure->GetStaff().IsOssia())
            return false;
    }
    return false;
}

/// Running heads of scanned pages look like titles in styles of their own, but stand over several pages.
bool IsTitleOnScan(const CTextChunk& text)
{
    const auto& measures = text.GetMeasure()->GetStaff().GetMeasures();
    // MayBeTitle comes first, as the search behind it goes through every bar of the staff. The
    // lines have to be the same throughout: if "Air" stands in two headers, neither is a title,
    // but "Air" and "Air 2" don't hinder each other.
    return MayBeTitle(text) && std::none_of(measures.begin(), measures.end(), [&](const CMeasure* measure) {
               const auto& chunks = measure->GetChunks();
               return std::any_of(chunks.begin(), chunks.end(), [&](const auto& chunk) {
                   const auto* other = chunk->tag == tags::Text ? static_cast<const CTextChunk*>(chunk.get()) : nullptr;
                   return other != nullptr && other != &text && other->StandsInHeader() &&
                          other->GetTextData().lines == text.GetTextData().lines;
               });
           });
}

// On a scan the bar also has to print its metre. Elsewhere a title above is enough.
bool BeginsWithTitle(const CSystem& bar)
{
    return bar.GetPart().pageSetup.FollowsScan() ? PrintsMetre(bar) && HasTextAbove(bar, IsTitleOnScan)
                                                 : HasTitleAbove(bar);
}

} // namespace

bool IsHeadingOfPiece(const CTextChunk& text)
{
    const int32_t style = text.GetTextData().styleIndex;
    return (style == CETextStyleMgr::TitleStyle || style == CETextStyleMgr::ComposerStyle) && text.StandsInHeader();
}

bool MayBeTitle(const CTextChunk& text)
{
    const TextData& words = text.GetTextData();
    // All four conditions have to hold. Letters are asked for so that a bare number in the header,
    // such as "12", doesn't pass.
    return text.StandsInHeader() && HasLetters(words) && !NamesMovement(words) && !IsTextForAll(words, false);
}

bool HasTitleAbove(const CSystem& bar) { return HasTextAbove(bar, MayBeTitle); }

bool PrintsMetre(const CSystem& bar) { return bar.BeginsTimeSignature() && !bar.GetTimeSignature()->IsHidden(); }

// The barline is asked first, which spares most bars the search through their texts. The title has
// to be asked for as well as BeginsMovement, since a final barline makes a movement even without
// one. The comparison with Single relies on the order of the kinds.
bool BeginsTitledPiece(const CSystem& bar)
{
    const CBarlineChunk& barline = *bar.GetStartBarline();
    const bool isPlain = barline.GetKind() <= CBarlineChunk::Single && barline.GetJumps().empty();
    return !isPlain && HasTitleAbove(bar) && BeginsMovement(bar);
}

bool AlwaysBeginsLine(const CSystem& bar)
{
    // On a scan only a forced break counts, so titles found there don't start lines by themselves.
    return bar.HasForcedBreak() || (!bar.GetPart().pageSetup.FollowsScan() && BeginsTitledPiece(bar));
}

// The first bar of a part gives false, as no barline before it could end anything. Callers that
// treat each movement as a piece have to think of that bar themselves.
bool BeginsMovement(const CSystem& bar)
{
    if (bar.IsFirstInPart())
        return false;
    const CBarlineChunk& barline = *bar.GetStartBarline();
    const CBarlineChunk::Kind kind = barline.GetKind();
    const auto& jumps = barline.GetJumps();
    // Repeats and instructions such as "D.C." also occur in the middle of a movement, so they are
    // only a hint that needs words to confirm it.
    const bool leadsBack =
        kind == CBarlineChunk::EndRepeat || kind == CBarlineChunk::EndAndStartRepeat ||
        std::any_of(jumps.begin(), jumps.end(), [](const auto& jump) { return jump->IsInstruction(); });
    // A final barline is enough by itself. After an end repeat, a bar without heading, title, or
    // number and tempo still belongs to the same movement.
    return kind == CBarlineChunk::Final || kind == CBarlineChunk::FinalStartRepeat ||
           (leadsBack && (HasText(bar, IsHeadingOfPiece) || HasNumberAndTempo(bar) || BeginsWithTitle(bar)));
}

bool EndsWithinMovement(const ScorePage& page)
{
    // The break is stored with the bar that follows it, so the first bar behind the page is asked.
    // A page without lines, or the last one of the part, has none and gives false.
    const CSystem* next = page.GetLines().empty() ? nullptr : page.GetLines().back()->LastBar().GetNextSystem();
    return next != nullptr && next->HasForcedBreak() && !BeginsMovement(*next);
}

// Breaks before a new movement stay. BeginsMovement doesn't look at breaks, so resetting one in
// this loop can't change the answer for the bars that follow. The changes go through the
// transaction and can be undone with it.
void DropPageBreaks(CEditTransaction& transaction, const CPart& part)
{
    for (const auto& bar : part.GetSystemManager().GetSystems()) {
        if (bar->HasForcedBreak() && !BeginsMovement(*bar))
            bar->GetStartBarline()->SetParamWithUndo(transaction, CBarlineChunk::LayoutBreakParam,
                                                     CBarlineChunk::DefaultBreak);
    }
}

} // namespace vx

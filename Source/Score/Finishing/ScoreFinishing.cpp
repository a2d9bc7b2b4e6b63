// Recognised pages come together as one score.

#include "Framework/Dialogs/ProgressInterface.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TempoChange.h"
#include "Score/Chunks/Signs/TextData.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Edits/PageRefill.h"
#include "Score/Edits/ScorePass.h"
#include "Score/Edits/TempoHandover.h"
#include "Score/Finishing/FinishingSteps.h"
#include "Score/Layout/BarSpacer.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/SignsOverRests.h"
#include "Score/Staff.h"
#include "Score/StaffNames.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <vector>

namespace vx {

namespace {

/// Adds for each two neighbouring syllables of a measure how large their letters may be, compared with those of the
/// style.
void CollectSizesOfWords(const CMeasure& measure, std::vector<double>& sizes)
{
    constexpr double GapBetweenWords = 0.25; // of the height of a line
    const CETextStyleMgr& styles = measure.GetScore().textStyles;
    struct Word
    {
        int32_t x;
        int32_t width;
        bool goesOn;
    };
    std::map<int, Word> lastOfVerses;
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        for (const LyricSyllable& syllable : event->GetLyrics()) {
            if (syllable.IsEmpty() || syllable.text == "_")
                continue;
            const TextData text(syllable.text, CETextStyleMgr::LyricStyle);
            const CTextDataDrawer drawer(text, styles, CTextDataDrawer::InLayoutUnits);
            const Word word = {event->GetLinearX(), drawer.GetMaxLineWidth(),
                               syllable.separator == LyricSyllable::Hyphen};
            const auto [last, isFirst] = lastOfVerses.try_emplace(syllable.line, word);
            if (!isFirst) {
                // Where a hyphen has no room, the syllables of a word touch.
                const double gap = last->second.goesOn ? 0 : GapBetweenWords * drawer.GetLinePitch();
                sizes.push_back((word.x - last->second.x) / ((word.width + last->second.width) / 2 + gap));
            }
            last->second = word;
        }
    }
}

/// Returns with how large letters the words fit under their notes, compared with those of the style.
double FindSizeOfWords(const CScore& score)
{
    constexpr double Misread = 0.03; // so many may be two words that were read as one
    std::vector<double> sizes;
    for (const auto& part : score.GetParts()) {
        for (const auto& staff : part->GetSystemManager().GetStaves()) {
            for (const CMeasure* measure : staff->GetMeasures())
                CollectSizesOfWords(*measure, sizes);
        }
    }
    if (sizes.empty())
        return 1;
    const auto fitting = sizes.begin() + static_cast<std::ptrdiff_t>(Misread * static_cast<double>(sizes.size()));
    std::nth_element(sizes.begin(), fitting, sizes.end());
    return *fitting;
}

/// Print sets a syllable beside its note where it is held or has no room. Here it stands in the middle below, so that
/// it may touch the next one, unless the notes make room.
void MakeRoomForWords(CEditTransaction& transaction, const CScore& score)
{
    constexpr double Touching = 0.9;
    if (FindSizeOfWords(score) >= Touching)
        return;
    for (const auto& part : score.GetParts()) {
        for (CSystem* bar : FindBarsWithCrowdedWords(*part))
            SpaceNaturally(transaction, *bar, true);
    }
}

/// The page has room for the names that it shows.
void ShowPrintedNames(CScore& score)
{
    bool areNamed = false, areAbbreviated = false;
    for (const auto& part : score.GetParts())
        for (const auto& staff : part->GetSystemManager().GetStaves()) {
            areNamed |= !staff->GetOwnName().IsEmpty();
            areAbbreviated |= !staff->GetOwnShortName().IsEmpty() || staff->GetOwnName().FindAnyOf(".") >= 0;
        }
    CScoreDocument& document = score.GetDocument();
    if (areNamed && document.GetPageInt(setting::PartNames) == setting::NoPartNames)
        document.SetPageInt(setting::PartNames, areAbbreviated ? setting::NamesAndAbbreviations : setting::NamesOnly);
}

/// One that is printed above another stays there.
void AlignChordSymbols(CEditTransaction& transaction, CSystemManager& manager)
{
    std::vector<std::pair<CMeasureChunk*, int32_t>> stacked; // with their heights above the lowest
    for (const auto& staff : manager.GetStaves()) {
        for (const CMeasure* measure : staff->GetMeasures()) {
            const int32_t nearby = 2 * measure->GetParam(CMeasure::LineSpacing);
            for (const auto& symbol : measure->GetChunks()) {
                int32_t height = 0;
                for (const auto& other : measure->GetChunks()) {
                    if (symbol->tag == tags::GuitarChord && other->tag == tags::GuitarChord &&
                        std::abs(other->GetLinearX() - symbol->GetLinearX()) < nearby)
                        height = std::max(height, symbol->GetPitch() - other->GetPitch());
                }
                if (height >= 2 * HeightOfStep)
                    stacked.emplace_back(symbol.get(), height);
            }
        }
    }
    manager.AlignChunks(transaction, tags::GuitarChord, false);
    for (const auto& [symbol, height] : stacked)
        symbol->SetPitchWithUndo(transaction, symbol->GetPitch() + height);
}

/// A sign over a whole rest is printed right above the note of another player with which it begins. It stays there, or
/// moves towards the place of that beat until it counts from it.
void TimeSignsOverRests(CEditTransaction& transaction, const CSystemManager& manager)
{
    constexpr RecordTag SignsWithTime[] = {tags::GuitarChord, tags::Dynamic, tags::TempoMark, tags::TempoSymbol};
    std::vector<std::pair<CMeasureChunk*, int32_t>> moved;
    for (const auto& staff : manager.GetStaves()) {
        for (const CMeasure* measure : staff->GetMeasures()) {
            for (const auto& sign : measure->GetChunks()) {
                const int32_t position = sign->GetPosition();
                if (std::count(std::begin(SignsWithTime), std::end(SignsWithTime), sign->tag) == 0 ||
                    sign->IsHidden() || !StandsOverRest(*measure, position))
                    continue;
                const int32_t beat = NearestBeatOverRest(*measure, AlignWithOtherPlayers(*measure, position));
                const int32_t place = KeepOnBeatOverRest(*measure, position, beat);
                if (place != position)
                    moved.emplace_back(sign.get(), place);
            }
        }
    }
    for (const auto& [sign, place] : moved)
        sign->SetPositionWithUndo(transaction, place);
}

/// The first tempo may be printed over the middle of its bar. It holds for the notes before it, too.
void BeginInPrintedTempo(CEditTransaction& transaction, CSystem& firstBar)
{
    const CMeasureChunk* first = nullptr;
    for (const auto& measure : firstBar.GetMeasures()) {
        for (const auto& sign : measure->GetChunks()) {
            const bool setsTempo = sign->tag == tags::TempoMark || sign->tag == tags::TempoSymbol;
            if (setsTempo && (first == nullptr || sign->GetTime() < first->GetTime() ||
                              (sign->GetTime() == first->GetTime() && CountsMore(*sign, *first))))
                first = sign.get();
        }
    }
    if (first != nullptr && first->GetTime() > 0)
        SetOpeningTempo(transaction, firstBar, dynamic_cast<const ITempoChange&>(*first).GetTempo());
}

} // namespace

void FitWordsToNotes(CScore& score)
{
    constexpr double Smallest = 0.7;
    int32_t& height = score.textStyles.styles[CETextStyleMgr::LyricStyle].font.height;
    height = static_cast<int32_t>(std::lround(height * std::clamp(FindSizeOfWords(score), Smallest, 1.0)));
}

void CScore::MergePagePart(CScore& page, bool asNewPart, bool matchStavesFromBottom)
{
    std::map<int32_t, int32_t> newStyles;
    for (int index = CETextStyleMgr::FirstOwnStyle; index < int(page.textStyles.styles.size()); ++index)
        newStyles[index] = textStyles.FindOrAddStyle(page.textStyles, index);
    CPart& part = *page.parts.front();
    CEditTransaction transaction(page.document, nullptr);
    ScorePass(transaction, part).RemapTextStyles(newStyles);

    if (asNewPart || parts.empty()) {
        part.MoveIdsTo(document);
        AddPart(std::move(page.parts.front()));
    }
    else {
        parts.back()->AppendPart(part, matchStavesFromBottom); // Now both have as many staves.
        for (const auto& staff : parts.back()->GetSystemManager().GetStaves()) {
            const CStaff& onPage = *part.GetSystemManager().GetStaff(staff->GetIndex());
            LearnPrintedName(*staff, onPage.GetOwnName());
            LearnPrintedName(*staff, onPage.GetOwnShortName());
        }
    }
    page.parts.clear();
}

void CScore::FinishRecognition(CProgressInterface& progress)
{
    constexpr int32_t SizeOfPrintedRestNumbers = 74; // percent: two spaces high
    ShowPrintedNames(*this);
    progress.PushProgressRange(int(parts.size()));
    for (const auto& part : parts) {
        part->FinishRecognition(progress);
        progress.AdvanceProgress(1);
    }
    progress.PopProgressRange();

    CEditTransaction transaction(document, nullptr);
    const EditLevel level(transaction, TextId{});
    for (const auto& part : parts) {
        CSystemManager& manager = part->GetSystemManager();
        part->ShareGrandStaffDynamics(transaction);
        manager.UpdateTiming();
        TimeSignsOverRests(transaction, manager);
        part->Relayout();
        MoveFingersOffMarks(manager);
        part->UnifyLineLayouts(transaction);
        for (const auto& staff : manager.GetStaves()) {
            staff->RemoveRedundantClefs(transaction);
            staff->FillLeadingHiddenMeasures(transaction);
        }
        AlignChordSymbols(transaction, manager);
    }
    SetHalfNoteTempoForCutTime(transaction);
    for (const auto& part : parts)
        BeginInPrintedTempo(transaction, *part->GetSystemManager().GetFirstSystem());
    const bool allHaveUpbeats = std::all_of(
        parts.begin(), parts.end(), [](const auto& part) { return part->GetSystemManager().BeginsWithUpbeat(); });
    if (allHaveUpbeats) // Printed numbers do not count them.
        document.SetPageInt(setting::FirstBarNumber, std::max(document.GetPageInt(setting::FirstBarNumber) - 1, 0));
    MakeRoomForWords(transaction, *this);
    FitWordsToNotes(*this);
    // Printed music has numbers at the start of its lines. Elsewhere nothing on the page leaves room for them.
    document.SetPageInt(setting::BarNumbers,
                        std::min<int32_t>(document.GetPageInt(setting::BarNumbers), setting::NumberEveryLine));
    document.SetPageInt(setting::MultiRestFont.size,
                        std::min(document.GetPageInt(setting::MultiRestFont.size), SizeOfPrintedRestNumbers));
    for (const auto& part : parts)
        part->GetSystemManager().RenumberBars();
    RelayoutParts();
    for (const auto& part : parts)
        for (const auto& bar : part->GetSystemManager().GetSystems())
            for (const auto& measure : bar->GetMeasures())
                if (measure->WasEverDoubtful()) // Its music has been finished since.
                    measure->SetDoubtful();
}

} // namespace vx

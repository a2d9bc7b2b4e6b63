#include "Score/Structure/ScoreStructure4.h"

#include "Framework/Dialogs/ProgressInterface.h"
#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/NoteBaseChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/DocumentSettings.h"
#include "Score/Edits/ControlHandover.h"
#include "Score/Edits/CopyInstrument.h"
#include "Score/Edits/LinesOnPages.h"
#include "Score/Edits/NamedInstrument.h"
#include "Score/Edits/PageRefill.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/PlayersPart.h"
#include "Score/Edits/RepeatedMeasures.h"
#include "Score/Edits/ScoreClipboard.h"
#include "Score/Edits/SharedDynamics.h"
#include "Score/Edits/SharedWords.h"
#include "Score/Edits/SoundingPitch.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Edits/VisitingNotes.h"
#include "Score/Edits/VoicesOfPlayer.h"
#include "Score/Edits/WordsForAll.h"
#include "Score/Layout/LineRefill.h"
#include "Score/Layout/Movements.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffSizes.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/StaffBracketing.h"
#include "Score/StaffNames.h"
#include "Score/Structure/BuiltScoreLayout.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "Score/Transposition/TransposedSpelling.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <map>
#include <optional>
#include <set>

namespace vx {

namespace {

int KeyOf(const CMeasure& measure)
{
    return measure.GetKeySignature() != nullptr ? measure.GetKeySignature()->GetKeyValue() : 0;
}

CStaff* GetNeighbour(const CStaff& staff, int step) { return staff.GetManager().GetStaff(staff.GetIndex() + step); }

/// Marks what is to be copied of a staff or of one of its ossias, and nothing else in its part.
void MarkForCopy(CStaff& staff, bool onlyVoices, const std::vector<int>& voices)
{
    staff.GetPart().SetMarked(false);
    if (!onlyVoices)
        staff.SetMarked(true);
    else
        staff.MarkVoices(voices, true);
}

/// Only where all staves of a movement come from one part. Another may have notes there.
bool KeepsLongRests(const CScrStrucScorePart& record, size_t movement)
{
    const CPart* source = nullptr;
    for (const CScrStrucPart& part : record.parts) {
        const CStaff* staff = movement < part.segments.size() ? part.segments[movement].staff : nullptr;
        if (staff == nullptr)
            continue;
        if (source != nullptr && source != &staff->GetPart())
            return false;
        source = &staff->GetPart();
    }
    return true;
}

template <class Function>
void ForEachChordSymbol(const CStaff& staff, int firstBar, int barCount, Function function)
{
    for (int bar = firstBar; bar < firstBar + barCount; ++bar) {
        for (const auto& chunk : staff.GetMeasure(bar)->GetChunks()) {
            if (chunk->tag == tags::GuitarChord)
                function(static_cast<CGuitarChordChunk&>(*chunk));
        }
    }
}

template <class Function>
void ForEachSource(const CScrStrucDoc& record, Function function)
{
    for (const CScrStrucScorePart& scorePart : record.scoreParts) {
        for (const CScrStrucPart& part : scorePart.parts) {
            for (const CScrStrucPart::Segment& segment : part.segments) {
                if (segment.staff != nullptr)
                    function(*segment.staff);
            }
        }
    }
}

/// Returns nothing where none has been counted.
std::optional<int32_t> FindMostFrequent(const std::map<int32_t, int>& counts)
{
    const auto most = std::max_element(counts.begin(), counts.end(),
                                       [](const auto& a, const auto& b) { return a.second < b.second; });
    return most == counts.end() ? std::nullopt : std::optional(most->first);
}

/// The first piece of a book may have no chord symbols. Then these look as in the others, or as in most of them.
void ChooseLooksOfChords(CScoreDocument& target, const CScrStrucDoc& record)
{
    int longNames = 0;              // more than short ones
    std::map<int32_t, int> symbols; // by their appearance
    const auto count = [&](const CGuitarChordChunk& symbol) {
        const CScoreDocument& source = symbol.GetMeasure()->GetScore().GetDocument();
        if (symbol.GetChord().BuildChordName(true) != symbol.GetChord().BuildChordName(false))
            longNames += source.GetPageBool(setting::LongChordNames) ? 1 : -1;
        ++symbols[source.GetPageInt(setting::ChordAppearance)];
    };
    ForEachSource(
        record, [&](const CStaff& staff) { ForEachChordSymbol(staff, 0, staff.GetManager().GetSystemCount(), count); });
    if (longNames != 0)
        target.SetPageBool(setting::LongChordNames, longNames > 0);
    if (const auto appearance = FindMostFrequent(symbols))
        target.SetPageInt(setting::ChordAppearance, *appearance);
}

/// A score has one way for all its tuplets. Brackets that most of them never had would lie on notes and beams.
void ChooseLooksOfTuplets(CScoreDocument& target, const CScrStrucDoc& record)
{
    std::map<int32_t, int> tuplets; // by their brackets
    ForEachSource(record, [&](const CStaff& staff) {
        const CScoreDocument& source = staff.GetPart().GetScore()->GetDocument();
        for (const CMeasure* measure : staff.GetMeasures()) {
            for (const CLongChunk* piece : measure->GetPieces())
                tuplets[source.GetPageInt(setting::TupletBracket)] += piece->GetData().tag == tags::Tuplet ? 1 : 0;
        }
    });
    if (const auto bracket = FindMostFrequent(tuplets); bracket && tuplets[*bracket] > 0)
        target.SetPageInt(setting::TupletBracket, *bracket);
}

bool HidesLyrics(const CPart& part)
{
    return part.GetScore()->GetDocument().GetPageInt(setting::Lyrics) == setting::HideLyrics;
}

/// A score shows all words or none.
void ChooseLooksOfLyrics(CScoreDocument& target, const CScrStrucDoc& record)
{
    bool areShown = false, areHidden = false;
    ForEachSource(record, [&](const CStaff& staff) {
        const auto& measures = staff.GetMeasures();
        if (std::any_of(measures.begin(), measures.end(), std::mem_fn(&CMeasure::HasLyrics)))
            (HidesLyrics(staff.GetPart()) ? areHidden : areShown) = true;
    });
    if (areShown || areHidden)
        target.SetPageInt(setting::Lyrics, areShown ? setting::ShowLyrics : setting::HideLyrics);
}

/// A staff of drums plays nothing else. Where a player also has other pieces, these get a staff of their own above it.
void SeparateDrums(std::vector<CScrStrucPart>& parts)
{
    InstrumentTable instruments;
    instruments.InitBuiltIn();
    std::vector<CScrStrucPart> drumParts;
    for (CScrStrucPart& part : parts) {
        CScrStrucPart drums = part;
        bool hasDrums = false, hasOthers = false;
        for (size_t i = 0; i < part.segments.size(); ++i) {
            const CStaff* staff = part.segments[i].staff;
            const bool isDrums = staff != nullptr && staff->IsPercussion();
            hasDrums |= isDrums;
            hasOthers |= staff != nullptr && !isDrums;
            (isDrums ? part : drums).segments[i] = {};
        }
        if (hasDrums && hasOthers) {
            if (instruments.FindByPrintedName(part.name) >= 0) // It would make both play that.
                part.name = drums.name = CString();
            drumParts.push_back(std::move(drums));
        }
        else if (hasDrums) {
            part = std::move(drums);
        }
    }
    std::move(drumParts.begin(), drumParts.end(), std::back_inserter(parts));
}

size_t CountMovements(const CScrStrucScorePart& scorePart)
{
    size_t count = 0;
    for (const CScrStrucPart& part : scorePart.parts)
        count = std::max(count, part.segments.size());
    return count;
}

} // namespace

struct CScoreStructure4::ForFinishedPages
{
    VersesBelowSongs verses;
    std::vector<CBarlineChunk*> pageEnds; ///< The next piece begins a new page.
};

/// One part of a source, laid out for the pages of the new scores.
struct CScoreStructure4::SourceCopy
{
    std::unique_ptr<CScoreDocument> document;
    std::unique_ptr<PageTexts> texts;                     ///< Of its first page. The copy has been left without them.
    VersesBelowSongs verses;                              ///< Without these, too.
    std::set<int32_t> pageEnds;                           ///< the ids of bars with which a piece ends, and its page
    std::vector<std::pair<TextData, CPoint>> besideTitle; ///< those that stand there, with their corners on the paper
    int32_t chordAppearance;                              ///< of the source
    bool hidesLyrics;
    bool hasOwnLines = false; ///< The program has chosen them, and may choose others for fewer staves.

    /// Takes the copy of the movement that stands before this one, if there is any.
    static SourceCopy Make(const CPart& source, const CPart* firstMovement, bool withLongRests);
    CPart& GetPart() const { return *document->GetScore().GetParts().front(); }
};

/// Makes one part of the new score.
class CScoreStructure4::PartBuilder
{
public:
    /// It adds to what is to be put back once the new score is laid out.
    PartBuilder(const CScoreStructure4& structure, CEditTransaction& transaction, CPart& part, ForFinishedPages& later)
        : structure(structure), transaction(transaction), part(part), bars(part.GetSystemManager()), later(later)
    {}

    bool Build(const CScrStrucScorePart& record, CProgressInterface& progress)
    {
        part.name = record.name;
        part.showTitle = record.model != nullptr && record.model->showTitle;
        part.showComposer = record.model != nullptr && record.model->showComposer;
        if (record.model != nullptr) { // What stands under them is put back, too.
            part.titleOffset = record.model->titleOffset;
            part.composerOffset = record.model->composerOffset;
        }
        PlanPieces(record);
        if (!pieces.empty())
            part.pageSetup = pieces.front().source->GetPart().pageSetup;
        MakeEmptyStaves(record.parts.size());
        for (size_t i = 0; i < newStaves.size(); ++i)
            GiveToNamedPlayer(i, record.parts[i].name);
        progress.PushProgressRange(int(pieces.size()));
        for (const Piece& piece : pieces) {
            if (progress.IsProgressCancelled())
                return false;
            // What is lent to the source goes again: it serves other parts, too.
            CEditTransaction& lending = piece.source->GetPart().GetScore()->GetDocument().GetTransaction();
            lending.BeginOperation(undo::InsertPart);
            if (IsTopmost(piece))
                LendSharedSigns(lending, piece);
            else if (WasTopmost(piece))
                TakeOutSharedSigns(lending, *piece.source);
            const bool waitsAtFirst = FindInFirstLine(piece) == nullptr;
            LendHead(lending, piece);
            TakeInNotesOfOthers(lending, piece);
            TakeInDynamicsOfOtherHand(lending, piece);
            const CStaff* words = KeepsNeighbour(piece, -1) ? nullptr : FindStaffWithSharedWords(*piece.source);
            const bool sharesStaff = HasOtherVoices(*piece.source, piece.voices);
            if (sharesStaff)
                LeaveOnlyVoices(lending, piece.source->GetMeasures(), piece.voices);
            if (words != nullptr && !IsTaken(*words, piece.firstBar))
                LendWords(lending, *words, piece.source->GetMeasures(), piece.voices);
            CopyPiece(piece, sharesStaff);
            if (piece.copy->hidesLyrics && !HidesLyrics(part))
                DeleteLyrics(piece);
            lending.CancelOperation();
            if (waitsAtFirst) // It may have been shown for its title.
                piece.source->GetPart().Paginate(false);
            progress.AdvanceProgress(1);
        }
        progress.PopProgressRange();
        for (const Piece& piece : pieces) {
            if (piece.staff > 0 && IsTopmost(piece))
                TakeOutRepeatedSigns(transaction, *newStaves[piece.staff], *newStaves.front(), piece.firstBar,
                                     piece.GetLength());
        }
        KeepDrumTrack();
        CopyLongRests();
        ShowRestsOfHiddenStaves();
        PutRestsWhereOthersPlay();
        KeepShortBars();
        KeepDoubts();
        for (const Piece& piece : pieces) {
            if (piece.firstBar > 0)
                bars.GetSystem(piece.firstBar)->StopAnnouncing(transaction);
            KeepChordAppearance(piece);
            KeepLoudness(piece);
        }
        for (size_t i = 0; i < newStaves.size(); ++i)
            FinishStaff(i, record.parts[i].name);
        for (const Piece& piece : pieces) { // One that ends with a fade-out would silence the next.
            if (piece.firstBar > 0)
                BeginWithControls(transaction, *newStaves[piece.staff]->GetMeasure(piece.firstBar),
                                  FindControls(piece, record.parts[piece.staff].name));
        }
        JoinStaves();
        for (int bar = 0; bar < barCount; ++bar)
            KeepHeadings(bar);
        KeepPageEnds();
        KeepGapsBetweenLines();
        KeepVersesBelow();
        return true;
    }

private:
    /// What one staff gets of one movement.
    struct Piece
    {
        CStaff* source; ///< In a copy of its part.
        const SourceCopy* copy;
        std::vector<int> voices;
        size_t staff; ///< The place of its target in `newStaves`.
        int firstBar;

        int GetLength() const { return source->GetManager().GetSystemCount(); }
        bool Covers(int bar) const { return bar >= firstBar && bar < firstBar + GetLength(); }
    };

    /// Each movement begins in all staves at once: one that lacks it waits for its end. The longest staff of a movement
    /// comes first, because it gives the bars their widths, metres and barlines.
    void PlanPieces(const CScrStrucScorePart& record)
    {
        for (size_t movement = 0; movement < CountMovements(record); ++movement) {
            const auto first = std::ptrdiff_t(pieces.size());
            for (size_t i = 0; i < record.parts.size(); ++i) {
                const std::vector<CScrStrucPart::Segment>& segments = record.parts[i].segments;
                const CStaff* staff = movement < segments.size() ? segments[movement].staff : nullptr;
                if (staff == nullptr)
                    continue;
                const SourceCopy& copy = structure.GetCopyOf(staff->GetPart(), KeepsLongRests(record, movement));
                pieces.push_back({copy.GetPart().GetSystemManager().GetStaff(staff->GetIndex()), &copy,
                                  segments[movement].voices, i, barCount});
            }
            std::stable_sort(pieces.begin() + first, pieces.end(),
                             [](const Piece& a, const Piece& b) { return a.GetLength() > b.GetLength(); });
            if (pieces.begin() + first != pieces.end())
                barCount += pieces[first].GetLength();
        }
        barCount = std::max(barCount, 1);
    }

    void MakeEmptyStaves(size_t count)
    {
        CStaff& initial = *bars.GetStaff(0);
        const auto append = [&](CStaff::Kind kind) {
            return bars.InsertStaffWithUndo(transaction, kind, bars.GetStaffCount());
        };
        for (size_t i = 0; i < count; ++i) {
            int above = 0, below = 0;
            for (const Piece& piece : pieces) {
                if (piece.staff == i) {
                    above = std::max(above, piece.source->CountOssiasAbove());
                    below = std::max(below, piece.source->CountOssiasBelow());
                }
            }
            while (above-- > 0)
                append(CStaff::OssiaAbove);
            newStaves.push_back(append(CStaff::Normal));
            while (below-- > 0)
                append(CStaff::OssiaBelow);
        }
        initial.DeleteWithUndo(transaction);
        while (bars.GetSystemCount() < barCount)
            bars.InsertSystemWithUndo(transaction, bars.GetSystemCount(), false);
        for (const auto& staff : bars.GetStaves())
            staff->SetAllMeasuresVisibleWithUndo(transaction, false);
    }

    /// Whether the staff above or below will hold the music that stands there in the source.
    bool KeepsNeighbour(const Piece& piece, int step) const
    {
        return std::any_of(pieces.begin(), pieces.end(), [&](const Piece& other) {
            return newStaves[other.staff] == GetNeighbour(*newStaves[piece.staff], step) &&
                   other.source == GetNeighbour(*piece.source, step) && other.firstBar == piece.firstBar;
        });
    }

    bool IsTaken(const CStaff& source, int firstBar) const
    {
        return std::any_of(pieces.begin(), pieces.end(),
                           [&](const Piece& piece) { return piece.source == &source && piece.firstBar == firstBar; });
    }

    CStaff& GetFirstSource(size_t staff) const
    {
        const auto first =
            std::find_if(pieces.begin(), pieces.end(), [&](const Piece& each) { return each.staff == staff; });
        return first == pieces.end() ? *newStaves[staff] : *first->source;
    }

    /// Brackets and barlines go as far as they did in the sources.
    void JoinStaves()
    {
        CStaffBracketing groups(part);
        std::vector<std::pair<const CStaff*, const CStaff*>> neighbours;
        for (size_t i = 1; i < newStaves.size(); ++i) {
            neighbours.push_back(FindNeighbours(i - 1, i));
            const auto& [upper, lower] = neighbours.back();
            for (const BracketGroup& group : bracketing::Groups) {
                if (&upper->GetManager() != &lower->GetManager() || !AreInOneGroup(*upper, *lower, group))
                    continue;
                for (const auto& [staff, source] : {std::pair(newStaves[i - 1], upper), {newStaves[i], lower}}) {
                    int32_t& flags = groups.entries[staff->GetIndex()].flags; // The first piece may have had one staff.
                    flags = (flags & ~group.all) | (source->GetBracketing() & group.all);
                }
            }
        }
        const CStaffBracketing before = groups;
        for (size_t i = 1; i < newStaves.size(); ++i)
            groups.JoinAsBefore(*newStaves[i - 1], *newStaves[i], *neighbours[i - 1].first, *neighbours[i - 1].second);
        groups.CloseGroups(before);
        groups.Apply(transaction);
    }

    /// The sources of two staves in a movement that has both in one score, as a piano's hands; otherwise the first
    /// ones.
    std::pair<const CStaff*, const CStaff*> FindNeighbours(size_t upperStaff, size_t lowerStaff) const
    {
        for (const Piece& upper : pieces) {
            for (const Piece& lower : pieces) {
                if (upper.staff == upperStaff && lower.staff == lowerStaff && upper.firstBar == lower.firstBar &&
                    &upper.source->GetPart() == &lower.source->GetPart())
                    return {upper.source, lower.source};
            }
        }
        return {&GetFirstSource(upperStaff), &GetFirstSource(lowerStaff)};
    }

    /// Whether no other staff that can be seen plays the same movement of the same source above it.
    bool IsTopmost(const Piece& piece) const
    {
        const auto isSeen = [](const Piece& each) { return each.source->GetFirstVisibleMeasure() != nullptr; };
        return isSeen(piece) && std::none_of(pieces.begin(), pieces.end(), [&](const Piece& other) {
                   return other.staff < piece.staff && other.firstBar == piece.firstBar && isSeen(other) &&
                          &other.source->GetPart() == &piece.source->GetPart();
               });
    }

    /// Whether it stood above all others that the new part takes of its source. It has what concerns all who play.
    bool WasTopmost(const Piece& piece) const
    {
        return std::none_of(pieces.begin(), pieces.end(), [&](const Piece& other) {
            return other.source->GetIndex() < piece.source->GetIndex() && other.firstBar == piece.firstBar &&
                   &other.source->GetPart() == &piece.source->GetPart();
        });
    }

    /// What stands at staves that the new part does not take or sets below this one, but concerns all who play.
    void LendSharedSigns(CEditTransaction& lending, const Piece& piece) const
    {
        std::vector<const CStaff*> others;
        for (const auto& staff : piece.source->GetManager().GetStaves()) {
            const bool keepsItsOwn = std::any_of(pieces.begin(), pieces.end(), [&](const Piece& taken) {
                return taken.source == staff.get() && taken.firstBar == piece.firstBar && !WasTopmost(taken);
            });
            if (!keepsItsOwn && staff.get() != piece.source)
                others.push_back(staff.get());
        }
        CopySharedSigns(lending, others, *piece.source);
    }

    /// Null where that line leaves out the staff, as the one of a singer who waits for the piano.
    static StaffLine* FindInFirstLine(const Piece& piece)
    {
        const SystemLine& line = *piece.source->GetPart().FirstPage()->GetLines().front();
        return line.FindStaffLine(*piece.source);
    }

    /// A title stands above the first staff that a movement begins with, and not between two of them.
    bool BeginsBelowTitle(const Piece& piece) const
    {
        const auto rank = [](const Piece& each) { return std::pair(FindInFirstLine(each) == nullptr, each.staff); };
        return std::none_of(pieces.begin(), pieces.end(), [&](const Piece& other) {
            return other.firstBar == piece.firstBar && rank(other) < rank(piece);
        });
    }

    void LendHead(CEditTransaction& lending, const Piece& piece) const
    {
        if (!BeginsBelowTitle(piece))
            return;
        if (FindInFirstLine(piece) == nullptr) {
            piece.source->GetMeasure(0)->SetVisibleWithUndo(lending, true);
            piece.source->GetPart().Paginate(false);
        }
        if (piece.firstBar == 0)
            piece.copy->texts->PutHead(lending, *FindInFirstLine(piece));
        else
            piece.copy->texts->PutHeadOfMovement(lending, *FindInFirstLine(piece), *pieces.front().copy->texts);
    }

    /// Of staves that the new part lacks.
    void TakeInNotesOfOthers(CEditTransaction& lending, const Piece& piece) const
    {
        std::vector<std::pair<const CMeasure*, CMeasure*>> hosts;
        for (CMeasure* measure : piece.source->GetMeasures())
            hosts.emplace_back(measure, measure);
        TakeInVisitors(
            lending, hosts, [&](const CMeasure& own) { return !IsTaken(own.GetStaff(), piece.firstBar); }, true);
    }

    /// One hand alone shows what stood at the other for both.
    void TakeInDynamicsOfOtherHand(CEditTransaction& lending, const Piece& piece) const
    {
        for (const CMeasure* measure : piece.source->GetMeasures()) {
            const CMeasure* other = FindGrandStaffPartner(*measure);
            if (other != nullptr && !IsTaken(other->GetStaff(), piece.firstBar))
                HandOverSharedDynamics(lending, *other);
        }
    }

    void CopyPiece(const Piece& piece, bool sharesStaff)
    {
        CStaff& target = *newStaves[piece.staff];
        const Piece* begin = pieces.data();
        const auto isDone = [&](auto test) { return std::any_of(begin, &piece, test); };
        PasteOptions options;
        options.structureCopy = true;
        options.continuesStaff = stavesWithPlayer.count(piece.staff) > 0 ||
                                 isDone([&](const Piece& done) { return done.staff == piece.staff; });
        options.keepsBars = isDone([&](const Piece& done) { return done.firstBar == piece.firstBar; });
        options.lacksStaffAbove = !KeepsNeighbour(piece, -1);
        options.lacksStaffBelow = !KeepsNeighbour(piece, 1);
        CopyStaff(piece, *piece.source, target, sharesStaff, options);

        options.keepsBars = true;
        options.lacksStaffAbove = options.lacksStaffBelow = false;
        for (int i = 0; i < piece.source->CountOssiasAbove(); ++i)
            CopyStaff(piece, *piece.source->GetOssiaAbove(i), *target.GetOssiaAbove(i), sharesStaff, options);
        for (int i = 0; i < piece.source->CountOssiasBelow(); ++i)
            CopyStaff(piece, *piece.source->GetOssiaBelow(i), *target.GetOssiaBelow(i), sharesStaff, options);
    }

    /// Those that somebody has hidden in one piece stay out of a book that shows others.
    void DeleteLyrics(const Piece& piece) const
    {
        for (int bar = piece.firstBar; bar < piece.firstBar + piece.GetLength(); ++bar) {
            for (CVerticalEventChunk* event : newStaves[piece.staff]->GetMeasure(bar)->CollectVerticalEvents()) {
                while (!event->GetLyrics().empty())
                    event->DeleteLyricLine(transaction, int(event->GetLyrics().size()) - 1);
            }
        }
    }

    void CopyStaff(const Piece& piece, CStaff& source, CStaff& target, bool sharesStaff, const PasteOptions& options)
    {
        MarkForCopy(source, sharesStaff, piece.voices);
        ScoreClipboard clipboard;
        clipboard.CopyPart(source.GetPart(), false, source.GetIndex(), !options.lacksStaffAbove,
                           !options.lacksStaffBelow);

        // What the music before it has left in force must not change the sound of one that begins without signs.
        const CMeasure& from = *source.GetMeasure(0);
        CMeasure& first = *target.GetMeasure(piece.firstBar);
        const int semitones = options.continuesStaff && !source.IsPercussion() && !target.IsPercussion()
                                  ? GetTransposition(source, 0) - GetTransposition(target, 0)
                                  : 0;
        if (const int key = KeyForInstrument(0, semitones); KeyOf(first) != key && KeyOf(from) == 0)
            first.SetKeySignatureWithUndo(transaction, key, false);
        if (first.GetStartClef() != nullptr && from.GetStartClef() == nullptr)
            first.SetStartClefWithUndo(transaction, CClefChunk::Treble);

        if (source.IsTablature() && !options.continuesStaff)
            StringStaff(target, source);
        std::vector<int> instruments; // A map with one entry leads there from any instrument.
        if (!options.continuesStaff)
            instruments = {part.GetScore()->instrumentTable.FindOrAdd(source.GetInstrumentEntry())};
        clipboard.PasteIntoStaff(target, transaction, options, piece.firstBar, instruments);
    }

    /// Its first bar says that a staff has strings, also where the staff only waits for its first piece.
    void StringStaff(CStaff& target, const CStaff& source)
    {
        const CClefChunk& model = *source.GetMeasure(0)->GetStartClef();
        CClefChunk& clef = target.GetMeasure(0)->SetStartClefWithUndo(transaction, CClefChunk::Tablature);
        for (int string = 0; string < source.GetMeasure(0)->GetLineCount(); ++string)
            clef.SetStringPitchWithUndo(transaction, string, uint8_t(model.GetStringPitch(string)));
    }

    /// That of each piece plays on from its first bar. One player's part does without.
    void KeepDrumTrack()
    {
        CScore& score = *part.GetScore();
        DrumTrackPlan plan;
        std::set<int> firstBars;
        for (const Piece& piece : pieces) {
            const CPart& source = piece.source->GetPart();
            const bool isWhole = int(newStaves.size()) >= source.GetSystemManager().GetNormalStaffCount();
            const bool isLast = piece.firstBar + piece.GetLength() >= barCount;
            if (isWhole && source.GetScore()->GetDrumPart() == &source && firstBars.insert(piece.firstBar).second)
                plan.AddPiece(source.GetScore()->GetDrumTrackPlan(), piece.firstBar,
                              isLast ? CDrumData::ToTheEnd : piece.GetLength());
        }
        if (!firstBars.empty() && score.GetDrumPart() == nullptr)
            score.SetDrumTrackWithUndo(transaction, plan, &part);
    }

    void CopyLongRests()
    {
        for (const Piece& piece : pieces) {
            for (const auto& bar : piece.source->GetManager().GetSystems()) {
                if (bar->GetMultiRestCount() > 0)
                    bars.GetSystem(piece.firstBar + bar->GetIndex())
                        ->SetMultiRestWithUndo(transaction, bar->GetMultiRestCount());
            }
        }
    }

    /// Where a score hides all that the new part has of it, its players count the bars.
    void ShowRestsOfHiddenStaves()
    {
        std::vector<std::pair<const Piece*, int>> hidden; // with the bars
        for (const Piece& piece : pieces) {
            for (int bar = piece.firstBar; bar < piece.firstBar + piece.GetLength(); ++bar) {
                if (bars.GetSystem(bar)->GetFirstVisibleMeasure() == nullptr)
                    hidden.emplace_back(&piece, bar);
            }
        }
        for (const auto& [piece, bar] : hidden) {
            const bool needsRest = bars.GetSystem(bar)->GetMultiRestCount() == 0;
            newStaves[piece->staff]->ShowMeasuresWithUndo(transaction, bar, bar, needsRest);
        }
    }

    /// A voice that shared its staff had no rest of its own in a bar that it left to others. A score may also leave the
    /// bar of a whole staff blank, but a player who sees nobody else's notes would not know what that means.
    void PutRestsWhereOthersPlay()
    {
        std::vector<CMeasure*> blank;
        for (const Piece& piece : pieces) {
            const bool sharedStaff = HasOtherVoices(*piece.source, piece.voices);
            for (const auto& from : piece.source->GetManager().GetSystems()) {
                const CSystem& bar = *bars.GetSystem(piece.firstBar + from->GetIndex());
                CMeasure& measure = *bar.GetMeasure(newStaves[piece.staff]->GetIndex());
                const auto hasEvents = [](const auto& other) { return other->CountVerticalEvents() > 0; };
                const auto isAnyIn = [&](const CSystem& where) {
                    return std::any_of(where.GetMeasures().begin(), where.GetMeasures().end(), hasEvents);
                };
                if (isAnyIn(*from) && (sharedStaff || !isAnyIn(bar)) && measure.IsVisible() && !hasEvents(&measure) &&
                    !measure.RepeatsLast() && bar.GetMultiRestCount() == 0)
                    blank.push_back(&measure);
            }
        }
        for (CMeasure* measure : blank)
            measure->InsertWholeRest(transaction);
    }

    /// Some pieces of a book may show chord diagrams, and others only names.
    void KeepChordAppearance(const Piece& piece) const
    {
        const int32_t own = piece.copy->chordAppearance;
        if (own == part.GetScore()->GetDocument().GetPageInt(setting::ChordAppearance))
            return;
        ForEachChordSymbol(*newStaves[piece.staff], piece.firstBar, piece.GetLength(), [&](CGuitarChordChunk& symbol) {
            if (symbol.GetAppearance() == 0)
                symbol.ChangeWithUndo(transaction, symbol.GetChord(), 1 + own);
        });
    }

    /// A piece that begins without a dynamic is not as loud as the one before it has ended.
    void KeepLoudness(const Piece& piece) const
    {
        CMeasure& start = *newStaves[piece.staff]->GetMeasure(piece.firstBar);
        const CDynaSymbolChunk* before = start.GetStartDynamic();
        if (piece.firstBar == 0 || before == nullptr || before->GetVolume() == CNoteBaseChunk::DefaultVelocity)
            return;
        for (int bar = piece.firstBar; bar < piece.firstBar + piece.GetLength(); ++bar) {
            for (const auto& chunk : newStaves[piece.staff]->GetMeasure(bar)->GetChunks()) {
                const auto* event = dynamic_cast<const CVerticalEventChunk*>(chunk.get());
                if (chunk->tag == tags::Dynamic)
                    return;
                if (event == nullptr || event->CollectNotes().empty())
                    continue;
                CDynaSymbolChunk& mark = InsertDynamic(transaction, start, CDynaSymbolChunk::Mf, 0);
                mark.SetVolumeWithUndo(transaction, CNoteBaseChunk::DefaultVelocity);
                mark.SetHiddenWithUndo(transaction, true);
                return;
            }
        }
    }

    /// Or the questions for pupils, also where the new part lacks the staff below which they stood.
    void KeepVersesBelow()
    {
        std::set<std::pair<int, const SourceCopy*>> movements;
        for (const Piece& piece : pieces) {
            if (movements.emplace(piece.firstBar, piece.copy).second)
                later.verses.AddCopies(transaction, piece.copy->verses, piece.copy->document->GetScore().textStyles,
                                       part, piece.firstBar);
        }
    }

    void KeepShortBars()
    {
        for (const Piece& piece : pieces) {
            for (const auto& from : piece.source->GetManager().GetSystems()) {
                const CSystem& bar = *bars.GetSystem(piece.firstBar + from->GetIndex());
                KeepLengthOfShortBar(transaction, *bar.GetMeasure(newStaves[piece.staff]->GetIndex()),
                                     from->GetContentLength());
            }
        }
    }

    void KeepDoubts()
    {
        for (const Piece& piece : pieces) {
            for (const CMeasure* from : piece.source->GetMeasures()) {
                if (from->IsDoubtful())
                    newStaves[piece.staff]
                        ->GetMeasure(piece.firstBar + from->GetIndex())
                        ->SetDoubtfulWithUndo(transaction, true);
            }
        }
    }

    /// A score has one title and one tempo to begin with. The other pieces of a book keep theirs above their first
    /// bars.
    void KeepHeadings(int firstBar)
    {
        const auto isFirst = [&](const Piece& piece) { return piece.firstBar == firstBar; };
        const auto first = std::find_if(pieces.begin(), pieces.end(), isFirst);
        if (first == pieces.end())
            return;
        CSystem& bar = *bars.GetSystem(firstBar);
        const auto& measures = bar.GetMeasures();
        const auto normal = std::find_if(measures.begin(), measures.end(), [](const auto& each) {
            return each->IsVisible() && !each->GetStaff().IsOssia();
        });
        CMeasure& measure = normal == measures.end() ? *bar.GetFirstVisibleMeasure() : **normal;
        const CPart& source = first->source->GetPart();
        const CScore& own = *source.GetScore();
        if (const CSystem* next = bar.GetNextSystem();
            firstBar > 0 && next != nullptr) // Names stand before the first line.
            bar.SetParamWithUndo(transaction, CSystem::LeftIndent, next->GetParam(CSystem::LeftIndent));
        if (firstBar > 0 && !HasTempo(bar, true) && !SoundsAtTempoOf(own, firstBar)) {
            const DefaultTempo& tempo = own.GetDefaultTempo();
            CTempoMarkChunk* mark = CTempoMarkChunk::Insert(transaction, measure, 0);
            mark->ChangeWithUndo(transaction, tempo.beatUnit, tempo.dots, tempo.beatsPerMinute);
            mark->SetShownWithUndo(transaction, false);
        }
        if (firstBar > 0 && HasTitleAbove(bar) && PrintsMetre(*first->source->GetManager().GetFirstSystem()))
            EndPieceBefore(bar);
        if (HasTitleOfScore(*first) && std::all_of(pieces.begin(), pieces.end(), [&](const Piece& piece) {
                return piece.firstBar > firstBar || HasTitleOfScore(piece);
            }))
            return; // It is another movement of the same work.
        const auto add = [&](const CString& words, bool isShown, int32_t style) {
            const TextData text(words, style);
            if (!isShown || words.IsEmpty() || HasText(measure, text))
                return false;
            AddHeadingOfPiece(transaction, measure, text);
            return true;
        };
        const bool hasTitle = add(own.title, source.showTitle, CETextStyleMgr::TitleStyle);
        const bool hasComposer = add(own.composer, source.showComposer, CETextStyleMgr::ComposerStyle);
        if (firstBar == 0) // Its page would show those of another score.
            part.showTitle = part.showComposer = false;
        else if (hasTitle || hasComposer)
            EndPieceBefore(bar);
    }

    /// A player with a few of the staves has room for more on a page.
    bool HasFewerStavesThan(const Piece& piece) const
    {
        return bars.GetNormalStaffCount() < piece.source->GetManager().GetNormalStaffCount();
    }

    /// Those in the midst of a song will share the free height of their pages anew.
    void KeepGapsBetweenLines()
    {
        constexpr int GapOverTitle = 3; // staff spaces, where a page has them
        for (const Piece& piece : pieces) {
            for (const auto& from : piece.source->GetManager().GetSystems()) {
                CSystem& bar = *bars.GetSystem(piece.firstBar + from->GetIndex());
                const bool beginsLaterPiece = from->IsFirstInPart() && piece.firstBar > 0;
                const int32_t space = bar.GetMeasure(0)->GetParam(CMeasure::LineSpacing);
                if (!HasFewerStavesThan(piece))
                    bar.SetParamWithUndo(transaction, CSystem::TopOffset,
                                         beginsLaterPiece ? GapOverTitle * space : from->GetParam(CSystem::TopOffset));
            }
        }
    }

    void KeepPageEnds()
    {
        std::set<int> ends;
        for (const Piece& piece : pieces) {
            if (HasFewerStavesThan(piece))
                continue;
            for (const auto& bar : piece.source->GetManager().GetSystems()) {
                if (piece.copy->pageEnds.count(bar->GetId()) != 0)
                    ends.insert(piece.firstBar + bar->GetIndex());
            }
        }
        for (const int bar : ends)
            later.pageEnds.push_back(bars.GetSystem(bar)->GetEndBarline().get());
    }

    bool HasTitleOfScore(const Piece& piece) const
    {
        const CScore &score = *part.GetScore(), &own = *piece.source->GetPart().GetScore();
        return own.title == score.title && own.composer == score.composer;
    }

    /// Whether the page of the source has the same beside its title.
    static bool HasText(const CMeasure& measure, const TextData& text)
    {
        return std::any_of(measure.GetChunks().begin(), measure.GetChunks().end(), [&](const auto& chunk) {
            const auto* own = dynamic_cast<const CTextChunk*>(chunk.get());
            return own != nullptr && !IsHeadingOfPiece(*own) && HaveSameWords(own->GetTextData(), text);
        });
    }

    /// Whether the music before the bar leaves the tempo with which the score of a piece begins.
    bool SoundsAtTempoOf(const CScore& piece, int firstBar) const
    {
        bool isSame = piece.GetDefaultQuarterTempo() == part.GetScore()->GetDefaultQuarterTempo();
        for (int bar = 0; bar < firstBar; ++bar)
            isSame &= !HasTempo(*bars.GetSystem(bar), false);
        return isSame;
    }

    static bool HasTempo(const CSystem& bar, bool atStart)
    {
        return std::any_of(bar.GetMeasures().begin(), bar.GetMeasures().end(), [&](const auto& measure) {
            return std::any_of(measure->GetChunks().begin(), measure->GetChunks().end(), [&](const auto& chunk) {
                const bool isTempo = chunk->tag == tags::TempoMark || chunk->tag == tags::TempoSymbol;
                const auto* note = isTempo && atStart ? measure->FindEventOfSign(chunk->GetPosition()) : nullptr;
                return isTempo && (note == nullptr || note == measure->GetNextVerticalEvent(nullptr));
            });
        });
    }

    void EndPieceBefore(const CSystem& bar)
    {
        using Barline = CBarlineChunk;
        Barline& barline = *bar.GetStartBarline();
        if (barline.GetKind() <= Barline::Single || barline.GetKind() == Barline::Double)
            barline.SetParamWithUndo(transaction, Barline::KindParam, Barline::Final);
        else if (barline.GetKind() == Barline::StartRepeat)
            barline.SetParamWithUndo(transaction, Barline::KindParam, Barline::FinalStartRepeat);
    }

    /// The player by whose name the staff is called now, where that is one of those whose pieces it has.
    const Piece* FindPieceOf(size_t index, const CString& name) const
    {
        const auto found = std::find_if(pieces.begin(), pieces.end(), [&](const Piece& piece) {
            return piece.staff == index && GetNameForLists(*piece.source) == name;
        });
        return found == pieces.end() ? nullptr : &*found;
    }

    /// A trumpet's piece that was renamed to stand before those of a horn is written for the horn, as they are.
    void GiveToNamedPlayer(size_t index, const CString& name)
    {
        const auto first =
            std::find_if(pieces.begin(), pieces.end(), [&](const Piece& piece) { return piece.staff == index; });
        const Piece* named = FindPieceOf(index, name);
        if (named == nullptr || named == &*first || GetNameForLists(*first->source) == name)
            return;
        CStaff &player = *named->source, &staff = *newStaves[index];
        CopyInstrumentWithUndo(transaction, player, staff,
                               part.GetScore()->instrumentTable.FindOrAdd(player.GetInstrumentEntry()));
        staff.SetNamesWithUndo(transaction, name, player.GetShortName());
        stavesWithPlayer.insert(index);
    }

    /// That of the score, or the built-in one when only that has an instrument of this name.
    InstrumentTable FindTableWith(const CString& name) const
    {
        InstrumentTable known = part.GetScore()->instrumentTable;
        if (known.FindByPrintedName(name) < 0)
            known.InitBuiltIn();
        return known;
    }

    /// A player may change to the harmonium for one piece, and back to the piano for the next. But a piece that was
    /// given the name of another instrument is played on that.
    bool KeepsItsSound(const Piece& piece, const CString& newName) const
    {
        const CString player = newName.IsEmpty() ? GetNameForLists(GetFirstSource(piece.staff)) : newName;
        return GetNameForLists(*piece.source) == player || FindTableWith(player).FindByPrintedName(player) < 0;
    }

    /// What the music of a later piece begins with: the place of its staff among the others, and its own sound.
    StaffControls FindControls(const Piece& piece, const CString& newName) const
    {
        CStaff& staff = *newStaves[piece.staff];
        StaffControls controls = FindMix(staff, piece.firstBar);
        const bool isMoved = piece.voices.size() == 1 && HasOtherVoices(*piece.source, piece.voices);
        const bool keepsSound = KeepsItsSound(piece, newName);
        for (int voice = 0; voice < CStaff::VoiceCount && !staff.IsPercussion(); ++voice) {
            if (staff.HasVoice(voice))
                controls[voice].SetProgram(keepsSound
                                               ? piece.source->GetVoiceProgram(isMoved ? piece.voices.front() : voice)
                                               : staff.GetVoiceProgram(voice));
        }
        return controls;
    }

    /// The name of another instrument brings that along.
    void RenameStaff(CStaff& staff, const CString& name)
    {
        InstrumentTable& instruments = part.GetScore()->instrumentTable;
        const InstrumentTable known = FindTableWith(name);
        const ChosenStaffName chosen = ChooseStaffName(name, known);
        const int index = chosen.instrument < 0 ? -1 : instruments.FindOrAdd(known.GetEntry(chosen.instrument));
        if (index >= 0) {
            ChangeInstrumentWithUndo(transaction, staff, name, index);
            for (int voice = 0; voice < CStaff::VoiceCount && !staff.IsPercussion(); ++voice)
                staff.SetVoiceInstrumentWithUndo(transaction, voice, uint8_t(instruments.GetEntry(index).program));
        }
        if (!name.IsEmpty())
            staff.SetNamesWithUndo(transaction, chosen.name, chosen.abbreviation);
    }

    /// "Clarinet in A" may stand over a piece that is now written for the clarinet of the first one.
    void CorrectNameOfInstrument(CStaff& staff, const Piece& piece)
    {
        InstrumentTable instruments;
        instruments.InitBuiltIn();
        const PrintedPlayer player = instruments.FindPlayer(staff.GetName());
        for (const auto& chunk : staff.GetMeasure(piece.firstBar)->GetChunks()) {
            auto* text = dynamic_cast<CTextChunk*>(chunk.get());
            if (text == nullptr || text->GetTextData().lines.size() != 1)
                continue;
            const PrintedPlayer named =
                instruments.FindPlayer(QString::fromStdU32String(text->GetTextData().lines.front()));
            if (named.NamesPitch() && named.transposition != player.transposition &&
                instruments.DifferOnlyInPitch(named.instrument, player.instrument))
                text->SetTextDataWithUndo(transaction, TextData(staff.GetName(), text->GetTextData().styleIndex));
        }
    }

    /// One name stands beside both staves of a pianist when only the upper one has it. The lists still call the other
    /// after its sound.
    bool SharesNameOfHandAbove(size_t index, const CStaff& source) const
    {
        const auto isBlank = [](const CStaff& staff) { return staff.GetName().ToQString().trimmed().isEmpty(); };
        const CStaff* above = source.GetPrevStaff();
        return isBlank(source) && above != nullptr && !isBlank(*above) && above->IsInGrandStaffWith(source) &&
               std::any_of(pieces.begin(), pieces.end(),
                           [&](const Piece& piece) { return piece.staff + 1 == index && piece.source == above; });
    }

    void FinishStaff(size_t index, const CString& name)
    {
        CStaff& staff = *newStaves[index];
        const auto source =
            std::find_if(pieces.begin(), pieces.end(), [&](const Piece& piece) { return piece.staff == index; });
        if (source != pieces.end() && source->voices.size() == 1 && HasOtherVoices(*source->source, source->voices))
            LetFirstVoiceSoundLike(staff, source->voices.front());
        if (FindPieceOf(index, name) == nullptr)
            RenameStaff(staff, name);
        else if (!name.IsEmpty() && !SharesNameOfHandAbove(index, *source->source))
            staff.SetNamesWithUndo(transaction, name, staff.GetShortName());
        for (const Piece& piece : pieces) {
            if (piece.staff == index && GetTransposition(*piece.source, 0) != GetTransposition(staff, 0))
                CorrectNameOfInstrument(staff, piece);
        }
        const auto isPlannedHere = [&](auto test) {
            return std::any_of(pieces.begin(), pieces.end(),
                               [&](const Piece& piece) { return piece.staff == index && test(piece); });
        };
        const bool hasSource = isPlannedHere([](const Piece&) { return true; });
        if (!hasSource) {
            const CStaff& model = pieces.empty() ? staff : *newStaves[pieces.front().staff];
            model.GetMeasure(0)->CopySettingsTo(transaction, *staff.GetMeasure(0), false, true);
            staff.GetMeasure(0)->SetStartClefWithUndo(transaction, CClefChunk::Treble);
        }
        // While it waits it keeps its size, for the lines that it shares with other staves.
        for (int bar = 1; bar < barCount; ++bar) {
            if (!isPlannedHere([&](const Piece& piece) { return piece.Covers(bar); }))
                staff.GetMeasure(bar - 1)->CopySettingsTo(transaction, *staff.GetMeasure(bar), false, false);
        }
        for (CStaff* each : staff.CollectWithOssias()) {
            each->FixStartOfStaff(transaction);
            each->FillLeadingHiddenMeasures(transaction);
            for (const Piece& piece : pieces) {
                if (piece.staff != index || !HasOtherVoices(*piece.source, piece.voices))
                    continue;
                WriteAsOnlyVoice(transaction, *each, piece.firstBar, piece.GetLength());
                if (piece.voices.size() == 1)
                    MoveMidiEventsToFirstVoice(transaction, *each, piece.voices.front(), piece.firstBar,
                                               piece.GetLength());
            }
        }
        if (!hasSource)
            staff.SetAllMeasuresVisibleWithUndo(transaction, true);
        else if (newStaves.size() == 1 && GetFirstSource(0).GetManager().GetNormalStaffCount() > 1)
            GiveRoomOfOwn(transaction, staff);
    }

    const CScoreStructure4& structure;
    CEditTransaction& transaction;
    CPart& part;
    CSystemManager& bars;
    ForFinishedPages& later;
    std::vector<Piece> pieces; ///< In the order in which they are copied.
    std::vector<CStaff*> newStaves;
    std::set<size_t> stavesWithPlayer; ///< They have their instrument before their first notes.
    int barCount = 0;
};

CScoreStructure4::CScoreStructure4() = default;
CScoreStructure4::~CScoreStructure4() = default;

/// Movements from several scores stand on the same pages, so the later ones get staves like the first. What differs
/// less nobody notices: scanned pages never agree wholly.
static void AdoptStaffSize(CEditTransaction& transaction, CPart& part, const CPart& firstMovement)
{
    constexpr int LeastPercent = 92, MostPercent = 109;
    const int percent = FindUsualStaffSpace(firstMovement) * 100 / FindUsualStaffSpace(part);
    if (percent < LeastPercent || percent > MostPercent)
        part.GetScore()->ScaleWithUndo(transaction, percent);
}

static void CopySettings(const CScoreDocument& from, CScoreDocument& to)
{
    CEnfOutStream settings;
    from.WriteProperties(settings);
    CEnfInStream copied(settings);
    to.ReadProperties(copied);
}

CScoreStructure4::SourceCopy CScoreStructure4::SourceCopy::Make(const CPart& source, const CPart* firstMovement,
                                                                bool withLongRests)
{
    SourceCopy copy;
    copy.document = std::make_unique<CScoreDocument>();
    CopySettings(source.GetScore()->GetDocument(), *copy.document); // Diagrams need more room than names.
    copy.chordAppearance = source.GetScore()->GetDocument().GetPageInt(setting::ChordAppearance);
    copy.hidesLyrics = HidesLyrics(source);
    copy.document->SetScore(CScore::CloneForDocument(*source.GetScore(), *copy.document, &source));
    CEditTransaction& transaction = copy.document->GetTransaction();
    CPart& part = copy.GetPart();
    part.Paginate(false);
    for (const auto& bar : part.GetSystemManager().GetSystems()) {
        const CSystem* next = bar->GetNextSystem();
        if (bar->GetEndBarline()->GetLayoutBreak() == CBarlineChunk::BreakPage &&
            (next == nullptr || BeginsMovement(*next)))
            copy.pageEnds.insert(bar->GetId());
    }
    const DocumentPageSetup paper = firstMovement != nullptr ? firstMovement->pageSetup : FindPaperWithoutScan(part);
    copy.verses = VersesBelowSongs(transaction, part);
    part.SetPageSetupWithUndo(transaction, paper, true);
    if (firstMovement != nullptr)
        AdoptStaffSize(transaction, part, *firstMovement);
    for (const PlacedText& placed : FindHead(*part.FirstPage())) {
        if (StandsBesideHeadings(placed, *part.FirstPage()))
            copy.besideTitle.emplace_back(placed.text->GetTextData(), placed.box.TopLeft());
    }
    copy.texts = std::make_unique<PageTexts>(transaction, part);
    copy.hasOwnLines = JudgeLines(transaction, part).areOurs;
    if (!withLongRests) {
        part.ExpandMultiRests(transaction);
        part.Relayout();
    }
    for (SystemLine* line : part.CollectLines()) // They keep their bars, also before others.
        line->FixWidthsWithUndo(transaction);
    return copy;
}

bool CScoreStructure4::PrepareSources(const CScrStrucDoc& record)
{
    for (const CScrStrucScorePart& scorePart : record.scoreParts) {
        const CPart* firstMovement = nullptr;
        for (size_t movement = 0; movement < CountMovements(scorePart); ++movement) {
            const CPart* ofThisMovement = nullptr;
            const bool withLongRests = KeepsLongRests(scorePart, movement);
            for (const CScrStrucPart& part : scorePart.parts) {
                const CStaff* staff = movement < part.segments.size() ? part.segments[movement].staff : nullptr;
                if (staff == nullptr)
                    continue;
                const CPart& source = staff->GetPart();
                if (source.GetScore()->GetDocument().GetTransaction().IsStepOpen())
                    return false;
                if (copies.count({&source, withLongRests}) == 0)
                    copies.emplace(std::pair(&source, withLongRests),
                                   SourceCopy::Make(source, firstMovement, withLongRests));
                if (ofThisMovement == nullptr)
                    ofThisMovement = &GetCopyOf(source, withLongRests).GetPart();
            }
            if (firstMovement == nullptr)
                firstMovement = ofThisMovement;
        }
    }
    return true;
}

const CScoreStructure4::SourceCopy& CScoreStructure4::GetCopyOf(const CPart& source, bool withLongRests) const
{
    return copies.at({&source, withLongRests});
}

std::vector<CScoreStructure4::ShorterPart> CScoreStructure4::FindShorterParts(const CScrStrucDoc& record) const
{
    std::vector<ShorterPart> shorter;
    for (const CScrStrucScorePart& scorePart : record.scoreParts) {
        for (size_t movement = 0; movement < CountMovements(scorePart); ++movement) {
            std::vector<ShorterPart> all;
            std::set<const CPart*> sources;
            int longest = 0;
            for (const CScrStrucPart& part : scorePart.parts) {
                const CStaff* staff = movement < part.segments.size() ? part.segments[movement].staff : nullptr;
                if (staff == nullptr || !sources.insert(&staff->GetPart()).second)
                    continue;
                const CPart& copy = GetCopyOf(staff->GetPart(), KeepsLongRests(scorePart, movement)).GetPart();
                const CString name = part.name.IsEmpty()
                                         ? GetNameForLists(*copy.GetSystemManager().GetStaff(staff->GetIndex()))
                                         : part.name;
                const CString& source = staff->GetPart().name; // Parts that were read alone may all be called alike.
                const bool tellsMore = !source.IsEmpty() && source != name;
                all.push_back(
                    {tellsMore ? name + " (" + source + ")" : name, copy.GetSystemManager().GetSystemCount(), 0});
                longest = std::max(longest, all.back().barCount);
            }
            for (ShorterPart& part : all) {
                part.longest = longest;
                if (part.barCount < longest)
                    shorter.push_back(part);
            }
        }
    }
    return shorter;
}

std::vector<CScoreStructure4::RewrittenPiece> CScoreStructure4::FindRewrittenPieces(const CScrStrucDoc& record) const
{
    std::vector<RewrittenPiece> rewritten;
    for (const CScrStrucScorePart& scorePart : record.scoreParts) {
        for (const CScrStrucPart& part : scorePart.parts) {
            std::vector<CStaff*> staves;
            for (size_t movement = 0; movement < part.segments.size(); ++movement) {
                const CStaff* source = part.segments[movement].staff;
                if (source == nullptr || source->IsPercussion())
                    continue;
                const CPart& copy = GetCopyOf(source->GetPart(), KeepsLongRests(scorePart, movement)).GetPart();
                staves.push_back(copy.GetSystemManager().GetStaff(source->GetIndex()));
            }
            const auto named = std::find_if(staves.begin(), staves.end(),
                                            [&](CStaff* staff) { return GetNameForLists(*staff) == part.name; });
            for (CStaff* staff : staves) {
                CStaff& player = named == staves.end() ? *staves.front() : **named;
                if (GetTransposition(*staff, 0) % SemitonesInOctave != GetTransposition(player, 0) % SemitonesInOctave)
                    rewritten.push_back({GetNameForLists(*staff), GetNameForLists(player)});
            }
        }
    }
    return rewritten;
}

std::vector<CScoreStructure4::ReplacedDrum> CScoreStructure4::FindReplacedDrums(const CScrStrucDoc& record) const
{
    std::vector<ReplacedDrum> replaced;
    for (const CScrStrucScorePart& scorePart : record.scoreParts) {
        for (const CScrStrucPart& part : scorePart.parts) {
            std::map<int32_t, int> drums; // by their places
            for (size_t movement = 0; movement < part.segments.size(); ++movement) {
                const CStaff* source = part.segments[movement].staff;
                if (source == nullptr || !source->IsPercussion())
                    continue;
                const CPart& copy = GetCopyOf(source->GetPart(), KeepsLongRests(scorePart, movement)).GetPart();
                CStaff& staff = *copy.GetSystemManager().GetStaff(source->GetIndex());
                std::set<int32_t> places;
                for (const CMeasure* measure : staff.GetMeasures()) {
                    if (measure->GetVisibleLineCount() == 1)
                        places.merge(FindDrumPlaces(*measure));
                }
                for (const int32_t place : places) {
                    const int key = staff.GetDrumSetMap().KeyForPosition(1, place);
                    const int drum = key == 0 ? key : drums.emplace(place, key).first->second;
                    if (drum != key)
                        replaced.push_back({GetNameForLists(staff), key, drum});
                }
            }
        }
    }
    return replaced;
}

/// They have come with the first bars, which have other widths and stand at another height now, so that a subtitle may
/// lie among the signs of the music.
static void ReturnToTitle(CEditTransaction& transaction, const ScorePage& page,
                          std::vector<std::pair<TextData, CPoint>> texts)
{
    for (const PlacedText& placed : FindTextsOfFirstStaff(page)) {
        const auto former = std::find_if(texts.begin(), texts.end(), [&](const auto& text) {
            return HaveSameWords(text.first, placed.text->GetTextData());
        });
        if (former == texts.end())
            continue;
        const CMeasure& measure = *placed.text->GetMeasure();
        const int32_t aside = former->second.x - placed.box.left;
        const int32_t up = placed.box.top - former->second.y;
        placed.text->SetPositionWithUndo(transaction, measure.PositionOfX(placed.text->GetLinearX() + aside));
        placed.text->SetPitchWithUndo(transaction,
                                      placed.text->GetPitch() +
                                          up * 2 * HeightOfStep / std::max(measure.GetParam(CMeasure::LineSpacing), 1));
        texts.erase(former); // A page may have the same words twice.
    }
}

/// As far as their styles are those of the score.
void CScoreStructure4::PutPageTexts(CScore& score, const CScrStrucDoc& record, CEditTransaction& transaction) const
{
    for (size_t i = 0; i < record.scoreParts.size(); ++i) {
        for (const auto& [source, each] : copies) {
            each.texts->AlignHeadOfMovement(transaction, *score.GetParts()[i]);
            AlignHeadings(transaction, *score.GetParts()[i], *source.first->GetScore());
        }
        TitlesOfLaterPieces(*score.GetParts()[i]).KeepApart(transaction, *score.GetParts()[i]);
        CloseUpHeads(transaction, *score.GetParts()[i], [&](const TextData& words) {
            LevelInHead highest = LevelInHead::BesideNames;
            for (const auto& copy : copies)
                highest = std::max(highest, copy.second.texts->FindLevel(words));
            return highest;
        });
        MakeRoomForHeads(transaction, *score.GetParts()[i]);
        ShareGapsOfPages(transaction, *score.GetParts()[i]);
        const CPart* model = record.scoreParts[i].model;
        const auto copy =
            std::find_if(copies.begin(), copies.end(), [&](const auto& each) { return each.first.first == model; });
        if (copy == copies.end())
            continue;
        const ScorePage& page = *score.GetParts()[i]->FirstPage();
        const bool hasItsStyles = model->GetScore() == record.model;
        if (hasItsStyles) {
            score.GetParts()[i]->titleOffset = copy->second.GetPart().titleOffset; // It has made way for them.
            ReturnToTitle(transaction, page, copy->second.besideTitle);
        }
        copy->second.texts->PutFoot(transaction, page, hasItsStyles ? nullptr : &model->GetScore()->textStyles);
    }
}

bool CScoreStructure4::BuildParts(CScore& score, const CScrStrucDoc& record, CEditTransaction& transaction,
                                  ForFinishedPages& later, CProgressInterface& progress) const
{
    constexpr TextId Processing = 268;
    progress.SetProgressTextById(Processing);
    progress.PushProgressRange(int(record.scoreParts.size()));
    for (const CScrStrucScorePart& scorePart : record.scoreParts) {
        CPart& part = *score.InsertPartWithUndo(transaction, score.GetParts().size());
        if (!PartBuilder(*this, transaction, part, later).Build(scorePart, progress))
            return false;
        progress.AdvanceProgress(1);
    }
    return true;
}

static void CopyLooks(const CScore& model, CScoreDocument& target)
{
    CScore& score = target.GetScore();
    score.title = model.title;
    score.composer = model.composer;
    score.textStyles = model.textStyles;
    score.SetDefaultTempo(model.GetDefaultTempo());
    CopySettings(model.GetDocument(), target); // Players and conductor must count the same bars, for instance.
}

/// Its page shows the title of the music that it begins with, and the score begins in the tempo of that.
static void BeginAsFirstPiece(CScore& score, const CScrStrucDoc& record)
{
    if (record.scoreParts.empty())
        return;
    for (const CScrStrucPart& part : record.scoreParts.front().parts) {
        const CStaff* first = part.segments.empty() ? nullptr : part.segments.front().staff;
        if (first == nullptr)
            continue;
        const CScore& piece = *first->GetPart().GetScore();
        score.title = piece.title;
        score.composer = piece.composer;
        score.SetDefaultTempo(piece.GetDefaultTempo());
        return;
    }
}

/// Whether the user has called a player what no staff of its music is called.
static bool HasNewNames(const CScrStrucDoc& record)
{
    const auto isNew = [](const CScrStrucPart& part) {
        return !part.name.IsEmpty() && std::none_of(part.segments.begin(), part.segments.end(), [&](const auto& each) {
            const auto isCalledSo = [&](const auto& staff) { return GetNameForLists(*staff) == part.name; };
            return each.staff != nullptr && std::any_of(each.staff->GetManager().GetStaves().begin(),
                                                        each.staff->GetManager().GetStaves().end(), isCalledSo);
        });
    };
    return std::any_of(record.scoreParts.begin(), record.scoreParts.end(), [&](const CScrStrucScorePart& scorePart) {
        return std::any_of(scorePart.parts.begin(), scorePart.parts.end(), isNew);
    });
}

/// Who was muted stays so beside others. But the part of the singer whom an accompaniment leaves out must be heard.
static void LetSomebodySound(const CScore& score)
{
    std::vector<CMidiInstrument*> voices;
    for (const auto& part : score.GetParts()) {
        for (const auto& staff : part->GetSystemManager().GetStaves()) {
            for (int voice = 0; voice < CStaff::VoiceCount; ++voice) {
                if (staff->HasVoice(voice))
                    voices.push_back(&staff->GetVoiceInstrument(voice));
            }
        }
    }
    if (std::all_of(voices.begin(), voices.end(), std::mem_fn(&CMidiInstrument::GetMute))) {
        for (CMidiInstrument* voice : voices)
            voice->SetMute(false);
    }
}

CScoreStructure4::Result CScoreStructure4::FillNewDocument(CScoreDocument& target, CScrStrucDoc record)
{
    for (CScrStrucScorePart& scorePart : record.scoreParts)
        SeparateDrums(scorePart.parts);
    if (!PrepareSources(record))
        return Result::Failed;
    if (record.model != nullptr)
        CopyLooks(*record.model, target);
    BeginAsFirstPiece(target.GetScore(), record);
    ChooseLooksOfChords(target, record);
    ChooseLooksOfTuplets(target, record);
    ChooseLooksOfLyrics(target, record);
    if (target.GetPageInt(setting::PartNames) == setting::NoPartNames && HasNewNames(record))
        target.SetPageInt(setting::PartNames, setting::NamesOnly); // A piano needs none, but two players do.

    CScore& score = target.GetScore();
    CEditTransaction building(target, nullptr);
    ForFinishedPages later;
    CProgressInterface job(
        [&](CProgressInterface& progress) { return BuildParts(score, record, building, later, progress); });
    {
        const EditLevel step(building, undo::InsertPart); // Its end tells the windows, so it belongs to this thread.
        if (!job.RunProgressJob())
            return job.IsProgressCancelled() ? Result::Cancelled : Result::Failed;
    }
    LetSomebodySound(score);
    const bool hasOwnLines =
        std::all_of(copies.begin(), copies.end(), [](const auto& copy) { return copy.second.hasOwnLines; });
    score.RelayoutParts();
    for (const auto& part : score.GetParts()) {
        for (const auto& copy : copies) // Names that belong to both sides would push each other up.
            copy.second.texts->AlignHeadOfMovement(building, *part);
    }
    LayOutBuiltScore(building, score, record, hasOwnLines);
    for (CBarlineChunk* barline : later.pageEnds) {
        if (barline->GetFollowingBar() != nullptr)
            SetLayoutBreakWithUndo(building, *barline->GetPart(), *barline, CBarlineChunk::BreakPage);
    }
    later.verses.PutBack(building);
    PutPageTexts(score, record, building); // The pages are those that stay.
    score.RelayoutParts();
    return Result::Built;
}

} // namespace vx

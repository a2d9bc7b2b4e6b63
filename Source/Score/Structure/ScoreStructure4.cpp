#include "Score/Structure/ScoreStructure4.h"

#include "Framework/Dialogs/ProgressInterface.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Edits/ScoreClipboard.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>

namespace vx {

namespace {

int KeyOf(const CMeasure& measure)
{
    return measure.GetKeySignature() != nullptr ? measure.GetKeySignature()->GetKeyValue() : 0;
}

CStaff* GetNeighbour(const CStaff& staff, int step) { return staff.GetManager().GetStaff(staff.GetIndex() + step); }

/// Marks what is to be copied of a staff or of one of its ossias, and nothing else in its part.
void MarkForCopy(CStaff& staff, const CStaff& mainStaff, const std::vector<int>& voices)
{
    bool keepsAll = true;
    for (int voice = 0; voice < CStaff::VoiceCount; ++voice)
        keepsAll &= std::count(voices.begin(), voices.end(), voice) > 0 || !mainStaff.HasVoice(voice);
    staff.GetPart().SetMarked(false);
    if (keepsAll)
        staff.SetMarked(true);
    else
        staff.MarkVoices(voices, true);
}

} // namespace

/// Makes one part of the new score.
class CScoreStructure4::PartBuilder
{
public:
    PartBuilder(const CScoreStructure4& structure, CEditTransaction& transaction, CPart& part)
        : structure(structure), transaction(transaction), part(part), bars(part.GetSystemManager())
    {}

    bool Build(const CScrStrucScorePart& record, CProgressInterface& progress)
    {
        part.name = record.name;
        part.showTitle = record.model != nullptr && record.model->showTitle;
        part.showComposer = record.model != nullptr && record.model->showComposer;
        for (const CScrStrucPart& staff : record.parts)
            plans.push_back(Plan(staff));
        MakeEmptyStaves();

        // The longest staff gives the bars their widths, metres and barlines, before the others come.
        std::stable_sort(plans.begin(), plans.end(), [](const auto& a, const auto& b) { return a.end > b.end; });
        for (const StaffPlan& plan : plans) {
            if (progress.IsProgressCancelled())
                return false;
            CopyPartSources(plan);
            progress.AdvanceProgress(1);
        }
        for (const StaffPlan& plan : plans)
            FinishStaff(plan);
        part.UpdateStaffBracketing(transaction);
        return true;
    }

private:
    struct Piece
    {
        CStaff* source; ///< In a copy of its part.
        std::vector<int> voices;
        int firstBar;
    };
    struct StaffPlan
    {
        CString name;
        std::vector<Piece> pieces;
        int end = 0; ///< The bar behind its last one.
        CStaff* staff = nullptr;
    };

    /// A segment without content takes no time, except that a staff that begins with one begins with a hidden bar.
    StaffPlan Plan(const CScrStrucPart& record) const
    {
        StaffPlan plan;
        plan.name = record.name;
        for (const CScrStrucPart::Segment& segment : record.segments) {
            if (segment.staff == nullptr) {
                plan.end = std::max(plan.end, 1);
                continue;
            }
            CStaff& source = structure.GetCopyOf(*segment.staff);
            plan.pieces.push_back({&source, segment.voices, plan.end});
            plan.end += source.GetManager().GetSystemCount();
        }
        return plan;
    }

    void MakeEmptyStaves()
    {
        CStaff& initial = *bars.GetStaff(0);
        const auto append = [&](CStaff::Kind kind, int count) {
            for (int i = 0; i < count; ++i)
                bars.InsertStaffWithUndo(transaction, kind, bars.GetStaffCount());
        };
        int barCount = 1;
        for (StaffPlan& plan : plans) {
            int above = 0, below = 0;
            for (const Piece& piece : plan.pieces) {
                above = std::max(above, piece.source->CountOssiasAbove());
                below = std::max(below, piece.source->CountOssiasBelow());
            }
            append(CStaff::OssiaAbove, above);
            plan.staff = bars.InsertStaffWithUndo(transaction, CStaff::Normal, bars.GetStaffCount());
            append(CStaff::OssiaBelow, below);
            barCount = std::max(barCount, plan.end);
        }
        initial.DeleteWithUndo(transaction);
        while (bars.GetSystemCount() < barCount)
            bars.InsertSystemWithUndo(transaction, bars.GetSystemCount(), false);
        for (const auto& staff : bars.GetStaves())
            staff->SetAllMeasuresVisibleWithUndo(transaction, false);
    }

    /// Whether the staff above or below will hold the music that stands there in the source.
    bool KeepsNeighbour(const StaffPlan& plan, const Piece& piece, int step) const
    {
        const auto isBeside = [&](const Piece& other) {
            return other.source == GetNeighbour(*piece.source, step) && other.firstBar == piece.firstBar;
        };
        return std::any_of(plans.begin(), plans.end(), [&](const StaffPlan& other) {
            return other.staff == GetNeighbour(*plan.staff, step) &&
                   std::any_of(other.pieces.begin(), other.pieces.end(), isBeside);
        });
    }

    void CopyPartSources(const StaffPlan& plan)
    {
        for (const Piece& piece : plan.pieces) {
            PasteOptions options;
            options.structureCopy = true;
            options.continuesStaff = &piece != &plan.pieces.front();
            options.keepsBars = &plan != &plans.front();
            options.lacksStaffAbove = !KeepsNeighbour(plan, piece, -1);
            options.lacksStaffBelow = !KeepsNeighbour(plan, piece, 1);
            CopyStaff(piece, *piece.source, *plan.staff, options);

            options.keepsBars = true;
            options.lacksStaffAbove = options.lacksStaffBelow = false;
            for (int i = 0; i < piece.source->CountOssiasAbove(); ++i)
                CopyStaff(piece, *piece.source->GetOssiaAbove(i), *plan.staff->GetOssiaAbove(i), options);
            for (int i = 0; i < piece.source->CountOssiasBelow(); ++i)
                CopyStaff(piece, *piece.source->GetOssiaBelow(i), *plan.staff->GetOssiaBelow(i), options);
        }
    }

    void CopyStaff(const Piece& piece, CStaff& source, CStaff& target, const PasteOptions& options)
    {
        MarkForCopy(source, *piece.source, piece.voices);
        ScoreClipboard clipboard;
        clipboard.CopyPart(source.GetPart(), false, source.GetIndex());

        // What the music before it has left in force must not change the sound of one that begins without signs.
        const CMeasure& from = *source.GetMeasure(0);
        CMeasure& first = *target.GetMeasure(piece.firstBar);
        if (KeyOf(first) != 0 && KeyOf(from) == 0)
            first.SetKeySignatureWithUndo(transaction, 0, false);
        if (first.GetStartClef() != nullptr && from.GetStartClef() == nullptr)
            first.SetStartClefWithUndo(transaction, CClefChunk::Treble);

        std::vector<int> instruments; // A map with one entry leads there from any instrument.
        if (!options.continuesStaff)
            instruments = {part.GetScore()->instrumentTable.FindOrAdd(source.GetInstrumentEntry())};
        clipboard.PasteIntoStaff(target, transaction, options, piece.firstBar, instruments);
    }

    void FinishStaff(const StaffPlan& plan)
    {
        for (CStaff* staff : plan.staff->CollectWithOssias()) {
            staff->FixStartOfStaff(transaction);
            staff->FillLeadingHiddenMeasures(transaction);
        }
        CStaff& staff = *plan.staff;
        if (!plan.name.IsEmpty())
            staff.SetNamesWithUndo(transaction, plan.name, staff.GetShortName());
        if (plan.pieces.empty()) {
            plans.front().staff->GetMeasure(0)->CopySettingsTo(transaction, *staff.GetMeasure(0), false, true);
            staff.GetMeasure(0)->SetStartClefWithUndo(transaction, CClefChunk::Treble);
        }
        // Behind its end it keeps its size, for the line that it shares with other staves.
        for (int bar = plan.end; bar < bars.GetSystemCount(); ++bar)
            staff.GetMeasure(plan.end - 1)->CopySettingsTo(transaction, *staff.GetMeasure(bar), false, false);
        if (plan.pieces.empty())
            staff.SetAllMeasuresVisibleWithUndo(transaction, true);
    }

    const CScoreStructure4& structure;
    CEditTransaction& transaction;
    CPart& part;
    CSystemManager& bars;
    std::vector<StaffPlan> plans;
};

CScoreStructure4::CScoreStructure4() = default;
CScoreStructure4::~CScoreStructure4() = default;

/// Multi-bar rests become single bars, because other staves may have notes there. The lines keep their breaks.
static std::unique_ptr<CScoreDocument> CopyForNewPages(const CPart& source)
{
    auto copy = std::make_unique<CScoreDocument>();
    copy->SetScore(CScore::CloneForDocument(*source.GetScore(), *copy, &source));
    CPart& part = *copy->GetScore().GetParts().front();
    part.ExpandMultiRests(copy->GetTransaction());
    part.SetPageSetupWithUndo(copy->GetTransaction(), DocumentPageSetup(), true);
    return copy;
}

bool CScoreStructure4::PrepareSources(const CScrStrucDoc& record)
{
    for (const CScrStrucScorePart& scorePart : record.scoreParts) {
        for (const CScrStrucPart& part : scorePart.parts) {
            for (const CScrStrucPart::Segment& segment : part.segments) {
                if (segment.staff == nullptr || copies.count(&segment.staff->GetPart()) > 0)
                    continue;
                const CPart& source = segment.staff->GetPart();
                if (source.GetScore()->GetDocument().GetTransaction().IsStepOpen())
                    return false;
                copies.emplace(&source, CopyForNewPages(source));
            }
        }
    }
    return true;
}

CStaff& CScoreStructure4::GetCopyOf(const CStaff& source) const
{
    return *copies.at(&source.GetPart())->GetScore().GetParts().front()->GetSystemManager().GetStaff(source.GetIndex());
}

bool CScoreStructure4::BuildParts(CScore& score, const CScrStrucDoc& record, CEditTransaction& transaction,
                                  CProgressInterface& progress) const
{
    constexpr TextId Processing = 268;
    progress.SetProgressTextById(Processing);
    progress.PushProgressRange(int(record.scoreParts.size()));
    for (const CScrStrucScorePart& scorePart : record.scoreParts) {
        progress.PushProgressRange(int(scorePart.parts.size()));
        CPart& part = *score.InsertPartWithUndo(transaction, score.GetParts().size());
        if (!PartBuilder(*this, transaction, part).Build(scorePart, progress))
            return false;
        progress.PopProgressRange();
        progress.AdvanceProgress(1);
    }
    return true;
}

CScoreStructure4::Result CScoreStructure4::FillNewDocument(CScoreDocument& target, const CScrStrucDoc& record)
{
    if (!PrepareSources(record))
        return Result::Failed;
    CScore& score = target.GetScore();
    if (const CScore* model = record.model) {
        score.title = model->title;
        score.composer = model->composer;
        score.textStyles = model->textStyles;
        score.SetDefaultTempo(model->GetDefaultTempo());
    }

    CEditTransaction building(target, nullptr);
    CProgressInterface job([&](CProgressInterface& progress) { return BuildParts(score, record, building, progress); });
    {
        const EditLevel step(building, undo::InsertPart); // Its end tells the windows, so it belongs to this thread.
        if (!job.RunProgressJob())
            return job.IsProgressCancelled() ? Result::Cancelled : Result::Failed;
    }
    score.RelayoutParts();
    return Result::Built;
}

} // namespace vx

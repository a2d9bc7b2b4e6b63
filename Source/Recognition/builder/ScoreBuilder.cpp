// The frame of a page: its part, its staves, a bar for each system, the distances and the margins.

#include "Recognition/builder/ScoreBuilder.h"

#include "Recognition/staves/StaffTable.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/StaffBracketing.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

namespace vx {

namespace {

constexpr int LabelsFromPageEdge = UnitsPerInch / 4;
constexpr int WidestMargin = UnitsPerInch * 3 / 4; // at the top and the bottom
constexpr int SpacesAboveBottomMargin = 4;

bool NewStavesGoToBottom() { return ProgramSettings().GetInt(app_setting::PartLinking) != 0; }

CRect RectOfLines(const StaffRecord& row)
{
    return {row.First().x, row.First().Top(), row.Last().x, row.First().Bottom()};
}

RecogStaff StaffOfRow(const StaffRecord& row, int number)
{
    RecogStaff staff{RectOfLines(row), number, row.ossiaStaff, row.LineCount(), row.space};
    if (staff.lineCount < 4 && !staff.isOssia) {
        const int lacking = (5 - staff.lineCount) * row.space / 2;
        staff.rect.top -= lacking;
        staff.rect.bottom += lacking;
    }
    return staff;
}

/// Barlines join staves as the last system has them. A bracket or a brace that was seen once stays.
int32_t JoinedAs(int32_t flags, const StaffRecord& row)
{
    const BracketGroup& barlines = bracketing::Barlines;
    if ((row.linkFlags & StaffLink::Both) == 0)
        flags |= barlines.starts | barlines.ends;
    if (row.linkFlags & StaffLink::Below)
        flags &= ~barlines.ends;
    if (row.linkFlags & StaffLink::Above)
        flags &= ~barlines.starts;

    // A system in which a part of the bracket is too worn to be seen doesn't make it begin or end there.
    for (const auto& [seen, group] : {std::pair(row.gapLineLinks & StaffLink::Both, bracketing::Bracket),
                                      std::pair(row.marginShapeLinks & StaffLink::Both, bracketing::Brace)}) {
        int links = seen;
        if (flags & group.member)
            links |= (flags & group.starts ? 0 : StaffLink::Above) | (flags & group.ends ? 0 : StaffLink::Below);
        if (links != 0)
            flags = (flags & ~(group.starts | group.ends)) | group.member |
                    (links == StaffLink::Below ? group.starts : 0) | (links == StaffLink::Above ? group.ends : 0);
    }
    return flags;
}

template <class Object>
void AddToParam(Object& object, typename Object::Param param, int change)
{
    object.SetParam(param, object.GetParam(param) + change);
}

} // namespace

CScoreBuilder::CScoreBuilder(CScore& score, const OcrWordCorrector* dictionary) : score(score), dictionary(dictionary)
{}

CScoreBuilder::~CScoreBuilder() = default;

int32_t CScoreBuilder::NextId() { return score.GetDocument().NextObjectId(); }

int CScoreBuilder::ToUnits(int pixels) const { return int(int64_t{pixels} * UnitsPerInch / dpi); }

int CScoreBuilder::HeightOfRow(int cursor, int y) const
{
    return CursorStaff(cursor).VerticalPosition(y) | HeightFromOwnStaff;
}

void CScoreBuilder::BeginPart()
{
    auto newPart = std::make_unique<CPart>(NextId());
    newPart->InitDefault(score);
    part = &score.AddPart(std::move(newPart));
    part->pageSetup.mode = DocumentPageSetup::FromRecognition;
    pageIndex = -1;
}

void CScoreBuilder::BeginPage(const PageImage& image, const PageFormat& format, int resolution)
{
    pause.emplace(&score);
    pageFormat = format;
    dpi = std::max(resolution, 1);
    part->pageImages.resize(++pageIndex);
    part->pageImages.push_back(image);
}

// Systems

void CScoreBuilder::BuildSystems(const StaffTable& table)
{
    spine = table.spine;
    for (const StaffRange& rows : table.Systems())
        BuildSystem(table, rows);
    ComputeStaffDistances();
}

void CScoreBuilder::BuildSystem(const StaffTable& table, const StaffRange& rows)
{
    CSystemManager& manager = part->GetSystemManager();
    while (manager.GetNormalStaffCount() < rows.Count())
        CreateStaff(false, NewStavesGoToBottom() ? manager.GetStaffCount() : 0);

    if (pageIndex > 0 || !systemFirstBars.empty()) {
        const int32_t barlineId = NextId();
        manager.CreateBarWithoutMeasures(NextId(), barlineId, manager.GetSystemCount(), false).CreateMissingMeasures();
    }
    CSystem& bar = *systemFirstBars.emplace_back(manager.GetLastSystem());
    MarkVisibleMeasures(bar, rows.Count());

    RecogSystem& system = staffLayout.emplace_back();
    for (int row = rows.first; row < rows.end; ++row)
        system.Insert(system.staves.size(), StaffOfRow(table[row], row));
    statistics.AddSystem(rows.Count());

    const int left = ToUnits(system.rect.left);
    bar.SetWidth(ToUnits(RectOfLines(table[std::max(rows.first, rows.end - 2)]).Width()));
    bar.SetParam(CSystem::LeftIndent, left);
    bar.SetParam(CSystem::RightIndent, pageFormat.width - left - bar.GetNominalWidth() - 1);

    // A hidden measure gets the sizes of its neighbour, but says nothing about what joins its staff.
    int row = rows.first;
    for (const auto& measure : bar.GetMeasures()) {
        CStaff& staff = measure->GetStaff();
        if (staff.IsOssia())
            continue;
        DescribeMeasure(*measure, table[std::min(row, rows.end - 1)]);
        if (measure->IsVisible())
            staff.SetBracketing(JoinedAs(staff.GetBracketing(), table[row++]));
    }
}

CStaff& CScoreBuilder::CreateStaff(bool ossia, int index)
{
    CSystemManager& manager = part->GetSystemManager();
    CStaff& staff = manager.CreateStaff(NextId(), ossia ? CStaff::OssiaAbove : CStaff::Normal, index);
    for (const auto& bar : manager.GetSystems()) {
        CMeasure& measure = CMeasure::AttachTo(std::make_unique<CMeasure>(NextId()), *bar, staff);
        measure.SetParam(CMeasure::SpaceAbove, 0);
        measure.SetParam(CMeasure::SpaceBelow, 0);
    }
    return staff;
}

/// The staves of a system are matched with those of the part from the end at which no new ones are added.
void CScoreBuilder::MarkVisibleMeasures(CSystem& bar, int count)
{
    const int staves = int(bar.GetMeasures().size());
    const bool fromTop = NewStavesGoToBottom();
    for (int i = 0; i < staves; ++i) {
        CMeasure& measure = *bar.GetMeasure(fromTop ? i : staves - 1 - i);
        measure.SetVisible(!measure.GetStaff().IsOssia() && count-- > 0);
    }
}

void CScoreBuilder::DescribeMeasure(CMeasure& measure, const StaffRecord& row)
{
    const CRect lines = RectOfLines(row);
    const int count = row.LineCount();
    const CMeasure* before = measure.GetPrevSystemMeasure();
    measure.SetRecogRect(OnPage(lines));
    measure.SetParam(CMeasure::LineSpacing, count > 1 ? ToUnits(lines.Height()) / (count - 1) : ToUnits(row.space));
    // A picture that ends within a staff cuts off some of its lines, and must not make a tablature of all the others.
    const bool isCut = before != nullptr && count < before->GetLineCount() &&
                       pageFormat.height - ToUnits(lines.bottom) < measure.GetParam(CMeasure::LineSpacing);
    const int known = before != nullptr ? before->GetLineCount() : CMeasure::DefaultLineCount;
    measure.SetStaffLineCount(count > 0 && !isCut ? count : known);
    if (count == 2 && !isCut) { // one space apart, as printed: those of new staves have two spaces between them
        measure.SetParam(CMeasure::LineCount, count);
        measure.SetParam(CMeasure::HiddenLines, 0);
        measure.SetParam(CMeasure::BottomLinePosition, ReferenceStep + CMeasure::DefaultLineCount - count);
    }
}

/// Two staves share the gap between them. The first and the last one get all up to the edge of the page.
void CScoreBuilder::ComputeStaffDistances()
{
    CMeasure* above = nullptr;
    int bottom = 0;
    for (int i = 0; i < SystemCount(); ++i) {
        CSystem& bar = *systemFirstBars[i];
        bar.SetParam(CSystem::TopOffset, 0);
        for (size_t rank = 0; rank < staffLayout[i].staves.size(); ++rank) {
            const CRect& rect = staffLayout[i].staves[rank].rect;
            CMeasure& measure = *VisibleMeasure(bar, int(rank));
            int gap = ToUnits(rect.top - bottom);
            if (gap < 0) // as for a coda that stands beside the system before it
                bar.SetParam(CSystem::TopOffset, std::exchange(gap, 0));
            if (above != nullptr)
                above->SetParam(CMeasure::SpaceBelow, gap /= 2);
            measure.SetParam(CMeasure::SpaceAbove, gap);
            above = &measure;
            bottom = rect.bottom;
        }
    }
    if (above != nullptr)
        above->SetParam(CMeasure::SpaceBelow, pageFormat.height - ToUnits(bottom));
}

// Ossias

void CScoreBuilder::AddOssiaStaves(const StaffTable& table)
{
    int row = 0;
    for (int i = 0; i < SystemCount(); ++i)
        for (int rank = 0; rank < int(staffLayout[i].staves.size()) && row < table.Count(); ++rank, ++row) {
            if (table[row].ossiaStaff && !staffLayout[i].staves[rank].isOssia)
                AddOssia(table[row], {i, rank});
            staffLayout[i].staves[rank].staffNumber = row;
        }
    ComputeStaffDistances();
}

void CScoreBuilder::AddOssia(const StaffRecord& row, Cursor place)
{
    CSystem& first = *systemFirstBars[place.system];
    CStaff& staff = CreateStaff(true, VisibleMeasure(first, place.staff)->GetStaffIndex());
    staffLayout[place.system].Insert(place.staff, StaffOfRow(row, 0));
    for (CSystem* bar = &first; bar != nullptr; bar = IsSystemEndBar(*bar) ? nullptr : bar->GetNextSystem()) {
        CMeasure& measure = *bar->GetMeasure(staff.GetIndex());
        measure.SetVisible(true);
        measure.SetParam(CMeasure::LineSpacing, ToUnits(RectOfLines(row).Height()) / 4);
    }
    ossiaPassages.push_back({&staff, place.system, row.xStart, row.xEnd});
}

// The end of the page

void CScoreBuilder::EndPage()
{
    CloseOssiaPassages();
    if (!systemFirstBars.empty())
        ComputeMargins();
    // Above mere signatures signs may stand far outside the little room behind these. Who joins such a bar with the
    // next one has to know where that room begins.
    for (const auto& bar : part->GetSystemManager().GetSystems()) {
        const auto header = headers.find(bar.get());
        if (header != headers.end() && 2 * header->second > bar->GetNominalWidth())
            bar->SetContentEnds(header->second, 0);
    }
    part->pageSetup.AddRecognizedPage(pageFormat);
    ++statistics.pages;
    for (const auto& staff : part->GetSystemManager().GetStaves())
        staff->ChainSignatures();

    staffLayout.clear();
    systemFirstBars.clear();
    headers.clear();
    cursors = {};
    currentStem = nullptr;
    pause.reset();
}

/// What all systems leave free becomes the margins. But when a page, mostly the last one, has only short lines, these
/// are indented: a full line that later comes from the page before needs the whole width.
void CScoreBuilder::ComputeMargins()
{
    const auto findLeast = [&](CSystem::Param indent) {
        int least = systemFirstBars.front()->GetParam(indent);
        for (const CSystem* bar : systemFirstBars)
            least = std::min(least, bar->GetParam(indent));
        return least;
    };
    pageFormat.leftMargin = findLeast(CSystem::LeftIndent);
    const int freeAtRight = findLeast(CSystem::RightIndent);
    const bool hasOnlyShortLines = freeAtRight > pageFormat.width / 4;
    pageFormat.rightMargin = hasOnlyShortLines ? std::min(pageFormat.leftMargin, freeAtRight) : freeAtRight;
    for (CSystem* bar : systemFirstBars) {
        AddToParam(*bar, CSystem::LeftIndent, -pageFormat.leftMargin);
        AddToParam(*bar, CSystem::RightIndent, -pageFormat.rightMargin);
        bar->SetParam(CSystem::LabelPosition, LabelsFromPageEdge - pageFormat.leftMargin);
    }

    CMeasure& top = *systemFirstBars.front()->GetFirstVisibleMeasure();
    pageFormat.topMargin = std::min(top.GetParam(CMeasure::SpaceAbove), WidestMargin);
    AddToParam(top, CMeasure::SpaceAbove, -pageFormat.topMargin);

    CMeasure& bottom = *systemFirstBars.back()->GetLastVisibleMeasure();
    const int spare =
        bottom.GetParam(CMeasure::SpaceBelow) - SpacesAboveBottomMargin * bottom.GetParam(CMeasure::LineSpacing);
    pageFormat.bottomMargin = std::clamp(spare, 0, WidestMargin);
    AddToParam(bottom, CMeasure::SpaceBelow, -pageFormat.bottomMargin);
}

} // namespace vx

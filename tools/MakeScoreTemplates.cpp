// Writes the score file of each system template: make_score_templates resources/templates
// Run it after a change of SysTempl.dat, and commit what it writes.

#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "Score/Templates/NewScoreParams.h"
#include "Score/Templates/SystemTemplates.h"

#include <algorithm>
#include <cstdio>
#include <iterator>

using namespace vx;

namespace {

// In the table of built-in instruments
constexpr int32_t NylonGuitar = 9;
constexpr int32_t Drums = 68;
constexpr int32_t Singers[] = {60, 66}; // a voice, and a choir that has its words between two staves

constexpr int32_t GuitarStrings = 6;
constexpr int32_t MostPadding = 1800; // layout units above and below a line
constexpr int32_t SpareHeight = 3000; // left at the foot of the page, for other paper and margins

int32_t FromTenthsOfPoint(int32_t tenths) { return tenths * 127 / 10; }

/// Returns the room below a staff, in tenths of a point. Between a singer and the next staff two verses have room.
int32_t RoomBelow(const SystemTemplateStaff& row)
{
    constexpr int32_t TwoVerses = 230;
    constexpr int32_t NotesOfNextStaff = 125;
    const int32_t usual = row.nSpacing / 2;
    if (std::find(std::begin(Singers), std::end(Singers), row.nInstrument) == std::end(Singers))
        return usual;
    const int32_t toFirstVerse = row.nLineSpacing * (HeightAt(0) - CMeasure::DefaultBasePosition) / (2 * HeightOfStep);
    return std::max(toFirstVerse + TwoVerses + NotesOfNextStaff - usual, usual);
}

NewScoreParams ParamsOf(const SystemLayout& layout, int templateIndex)
{
    NewScoreParams params;
    params.nSystemType = templateIndex;
    params.bInsertClefs = false;
    params.nStavesPerSystem = static_cast<int32_t>(layout.staffEntries.size());
    params.nSystems = layout.nSystemsPerPage;
    params.nMeasuresPerSystem = layout.nMeasures;
    params.nSystemSpacing = params.nStaffSpacing;
    return params;
}

void ShapeStaff(CEditTransaction& transaction, CStaff& staff, const SystemTemplate& model)
{
    const size_t index = staff.GetIndex();
    const size_t count = model.staffEntries.size();
    const SystemTemplateStaff& row = model.staffEntries[index];
    const SystemTemplateStaff& rowAbove = model.staffEntries[(index + count - 1) % count];
    const bool isTablature = model.bTablature && index + 1 == count;

    // Fret numbers need more room than note heads.
    const int32_t staffSpace = FromTenthsOfPoint(row.nLineSpacing) * (isTablature ? 3 : 2) / 2;
    staff.SetMeasureSizes(transaction, FromTenthsOfPoint(rowAbove.nSpacing) / 2, FromTenthsOfPoint(RoomBelow(row)),
                          staffSpace);

    CMeasure& first = *staff.GetMeasure(0);
    if (isTablature) {
        for (CMeasure* measure : staff.GetMeasures())
            measure->SetStaffLineCount(GuitarStrings);
        CClefChunk::Insert(transaction, first, 0, CClefChunk::Tablature);
    }
    else if (model.bPercussion) {
        CClefChunk::Insert(transaction, first, 0, CClefChunk::Percussion);
    }
    else {
        CClefChunk::Insert(transaction, first, 0, static_cast<CClefChunk::Kind>(row.nClef));
        first.SetKeySignatureWithUndo(transaction, row.nKey, false);
    }
    if (model.bTablature || model.bPercussion)
        staff.SetInstrumentIndex(model.bPercussion ? Drums : NylonGuitar);
    staff.SetNamesWithUndo(transaction, CString(), CString()); // New scores name their pianists in the user's language.
}

/// Spreads the lines over the first page, or draws them together when they are too many for it.
void FillPage(CEditTransaction& transaction, CPart& part, int lineCount)
{
    part.Relayout();
    const ScorePage& page = *part.FirstPage();
    const int32_t room = (page.GetContentHeight() - page.GetHeaderHeight() - SpareHeight) / lineCount;
    const int32_t padding = std::min((room - page.GetLines().front()->GetHeight()) / 2, MostPadding);
    for (const auto& bar : part.GetSystemManager().GetSystems())
        bar->SetParamWithUndo(transaction, CSystem::LineSpacing, padding);
}

bool WriteTemplate(const SystemTemplate& model, int templateIndex, const CString& folder)
{
    CScoreDocument document;
    CEditTransaction transaction(document, nullptr);
    SystemLayout layout;
    layout.FillFromTemplate(model, PageFormat::Letter);
    CPart& part = *document.GetScore().InsertPartFromStructureWithUndo(transaction, 0, ParamsOf(layout, templateIndex),
                                                                       layout, DocumentPageSetup());
    for (const auto& staff : part.GetSystemManager().GetStaves())
        ShapeStaff(transaction, *staff, model);
    part.GetSystemManager().GetLastSystem()->GetEndBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
    FillPage(transaction, part, layout.nSystemsPerPage);

    CEnfOutStream file(folder + "/" + model.fileName);
    document.GetScore().Write(file);
    return file.SaveFile();
}

} // namespace

int main(int argc, char** argv)
{
    if (argc != 2) {
        std::fputs("usage: make_score_templates FOLDER\n", stderr);
        return 2;
    }
    const SystemTemplateList list;
    for (int i = 0; i + 1 < static_cast<int>(list.templates.size()); ++i) { // The last one has no file.
        if (!WriteTemplate(list.templates[i], i, argv[1])) {
            std::fprintf(stderr, "%s could not be written.\n", static_cast<const char*>(list.templates[i].fileName));
            return 1;
        }
    }
}

// New scores and new parts: from the file of a template, or built to the user's measures.

#include "Framework/IO/EnfInStream.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Files/EnfReadContext.h"
#include "Score/Instruments/UsersInstruments.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/PartOperations.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/StaffNames.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "Score/Templates/NewScoreParams.h"
#include "Score/Templates/SystemTemplates.h"

#include <QObject>

#include <algorithm>

namespace vx {

namespace {

// Indices in the list of system templates
constexpr int PianoTemplate = 1;
constexpr int CustomTemplate = 10;

constexpr const char* DrumTemplate = "IDR_ST_SYSTEM_DRUM";
// Indexed by the number of staves less one, so the order of the entries matters.
constexpr const char* TemplatesByStaffCount[] = {"IDR_ST_SYSTEM_SOLO_PART", "IDR_ST_SYSTEM_PIANO",
                                                 "IDR_ST_SYSTEM_VOCAL_PIANO"};

constexpr int32_t UnitsPerPoint = 127;
constexpr int32_t FirstLineIndent = 6705;
constexpr int32_t NamesX = -4572;
// The two hands lie equally far, by 50, on either side of 64.
constexpr int UpperPianoPan = 14;
constexpr int LowerPianoPan = 114;

/// It stands under the title, or in its place.
void AddDrumStyleHelpText(CPart& part, bool keepsTitle)
{
    constexpr int32_t LeftOfBar = 4000;
    constexpr int32_t InPlaceOfTitle = 56, UnderTitle = 43; // staff steps
    const QString help = QObject::tr(
        "To create a new drum accompaniment style:\n"
        "1) Build your new rhythmic pattern here (Pay attention to the time signature).\n"
        "2) Push \"Open Map\" to reassign drum sounds. Hit spacebar to test. Push \"Save Pattern\" when done.\n"
        "3) Give your new pattern a name in the \"Name\" field. Push \"Generate\" to save.\n\n"
        "You will then be able to select it from the Automatic Drum Pattern Library.");
    TextData data;
    data.lines.clear();
    // The split keeps empty parts, so the double line break in the help becomes an empty line of
    // the text.
    for (const QString& line : help.split(QLatin1Char('\n')))
        data.AppendLine(line);

    CSystem& firstBar = *part.GetSystemManager().GetFirstSystem();
    // This can only switch the title off. It has to come before the text's height is chosen below,
    // which depends on whether the title is still shown.
    part.showTitle = part.showTitle && keepsTitle;
    firstBar.SetParam(CSystem::TopOffset, firstBar.GetParam(CSystem::TopOffset) + ScorePage::TitleHeight);
    part.Relayout();

    CMeasure& measure = *firstBar.GetMeasure(0);
    auto text = std::make_unique<CTextChunk>(part.GetSystemManager().NextObjectId());
    text->SetPosition(measure.PositionOfX(-LeftOfBar));
    text->SetPitch(HeightAt(part.showTitle ? UnderTitle : InPlaceOfTitle));
    text->SetTextData(data);
    measure.AddChunk(std::move(text));
}

/// The text takes the room of the last line.
void PutInDrumStyleHelp(CEditTransaction& building, CPart& part, bool keepsTitle)
{
    // The help moves the first bar down, which can push the last lines onto another page. Whole
    // lines are then deleted from the end until one page is left.
    AddDrumStyleHelpText(part, keepsTitle);
    while (part.GetPageCount() > 1) {
        for (CSystem* bar : part.CollectLines().back()->GetBars())
            bar->DeleteWithUndo(building);
        // The loop's condition needs a page count without the deleted line.
        part.Relayout();
    }
}

// Adds bars behind the existing ones until there are enough for all lines: 4 systems of 3 measures
// need 12, so a part with one bar gets 11 more.
void BuildBars(CEditTransaction& transaction, CSystemManager& manager, const NewScoreParams& params)
{
    while (manager.GetSystemCount() < params.nSystems * params.nMeasuresPerSystem)
        manager.InsertSystemWithUndo(transaction, manager.GetSystemCount(), true);
    for (const auto& bar : manager.GetSystems()) {
        bar->SetParamWithUndo(transaction, CSystem::LeftIndent, bar->IsFirstInPart() ? FirstLineIndent : 0);
        bar->SetParamWithUndo(transaction, CSystem::LabelPosition, NamesX);
        // Only what the system distance has beyond the staff distance counts here, and half of it
        // is taken: with 120 and 72 that is 48 * 127 / 20 = 304. A staff distance above the system
        // distance makes it negative.
        bar->SetParamWithUndo(transaction, CSystem::LineSpacing,
                              (params.nSystemSpacing - params.nStaffSpacing) * UnitsPerPoint / 20);
    }
    CTimeSignatureChunk::Insert(transaction, *manager.GetFirstSystem()); // It begins as common time.
}

void SetUpStaff(CEditTransaction& transaction, CStaff& staff, const NewScoreParams& params, const SystemLayout& layout)
{
    // Staves beyond the end of the layout get the defaults of SystemLayout::Staff: instrument 0
    // and no bracketing. The distances come from the parameters, not from the layout.
    const size_t index = staff.GetIndex();
    const SystemLayout::Staff model =
        index < layout.staffEntries.size() ? layout.staffEntries[index] : SystemLayout::Staff();
    staff.SetAllMeasuresVisibleWithUndo(transaction, true);
    staff.SetBracketingWithUndo(transaction, model.nBracketing);
    staff.SetTemplateWithUndo(transaction, model.nInstrument);
    // The staff distance is split into two equal halves, hence 20 and not 10: 72 tenths of a point
    // give 72 * 127 / 20 = 457 each. The line distance is converted whole: 18 gives 18 * 127 / 10
    // = 228.
    const int32_t space = params.nStaffSpacing * UnitsPerPoint / 20;
    staff.SetMeasureSizes(transaction, space, space, params.nLineSpacing * UnitsPerPoint / 10);
    if (!params.bInsertClefs)
        return;

    const bool isCustom = params.nSystemType == CustomTemplate;
    CMeasure& first = *staff.GetMeasure(0);
    CClefChunk::Insert(transaction, first, 0, static_cast<CClefChunk::Kind>(params.nClef[isCustom ? 1 : index]));
    if (!isCustom)
        first.SetKeySignatureWithUndo(transaction, params.nKey[index], false);
}

/// Who plays alone, or above the two staves of a piano; null when there is no such staff.
CStaff* FindSoloist(const CSystemManager& manager)
{
    // Null for a part without staves. It is not used then, because the test for three staves comes
    // first.
    CStaff* first = manager.GetStaff(0);
    // Three staves of which the lower two form a grand staff that the first does not belong to.
    // Three staves in one grand staff have no soloist.
    const bool isAccompanied = manager.GetStaffCount() == 3 && !first->IsInGrandStaffWith(*manager.GetStaff(1)) &&
                               manager.GetStaff(1)->IsInGrandStaffWith(*manager.GetStaff(2));
    return manager.GetStaffCount() == 1 || isAccompanied ? first : nullptr;
}

/// The name of a part for one player is that of its staff, and often says what plays it. That of a song or sonata with
/// a piano may also mean the whole, so there it has to say who the soloist is.
void NameSoloistAfterPart(CEditTransaction& transaction, const CPart& part)
{
    const CSystemManager& manager = part.GetSystemManager();
    CStaff* soloist = FindSoloist(manager);
    if (part.name.IsEmpty() || soloist == nullptr)
        return;
    const InstrumentTable& instruments = soloist->GetInstrumentTable();
    const ChosenStaffName chosen = ChooseStaffName(part.name, instruments);
    const int program = instruments.GetEntry(chosen.instrument).program;
    // Beside a piano, the part's name is used only if it names an instrument, and one with another
    // program than the second staff's. Otherwise it may mean the pianist or the whole piece, and
    // the soloist keeps the old name.
    if (manager.GetStaffCount() > 1 &&
        (chosen.instrument < 0 || program == manager.GetStaff(1)->GetInstrumentEntry().program))
        return;
    // A staff that plays alone gets here even when its name matches no instrument; it then takes
    // the name and keeps its template. So do tablature and percussion staves.
    if (chosen.instrument >= 0 && !soloist->IsTablature() && !soloist->IsPercussion())
        soloist->SetTemplateWithUndo(transaction, chosen.instrument);
    soloist->SetNamesWithUndo(transaction, chosen.name, chosen.abbreviation);
}

/// The two hands of a pianist have one name, which is then printed between them.
void NamePianists(CEditTransaction& transaction, const CSystemManager& manager)
{
    // Looks at each pair of neighbours. With fewer than two staves there is no pair and nothing
    // happens.
    for (int index = 0; index + 1 < manager.GetStaffCount(); ++index) {
        CStaff &upper = *manager.GetStaff(index), &lower = *manager.GetStaff(index + 1);
        const PlayerName* pianist = FindPianistOfHand(upper.GetName());
        // Both names must lead to the same PlayerName entry, compared by address. The null check
        // comes first, since two names that are no pianist's hands would also be equal.
        if (pianist == nullptr || pianist != FindPianistOfHand(lower.GetName()) || !upper.IsInGrandStaffWith(lower))
            continue;
        for (CStaff* staff : {&upper, &lower})
            staff->SetNamesWithUndo(transaction, pianist->name, pianist->abbreviation);
    }
}

/// The part of a template's file becomes what the user has asked for.
void FitTemplate(CEditTransaction& building, CPart& part, const NewScoreParams& params, const DocumentPageSetup& setup)
{
    // The user can hide a title or composer that the template shows, but cannot bring back one
    // that its file hides.
    part.showTitle = part.showTitle && params.bTitle;
    part.showComposer = part.showComposer && params.bComposer;
    if (!params.strPartName.IsEmpty())
        part.name = params.strPartName;
    // Has to follow the renaming, because it reads the part's name. If the user gave none, that is
    // the name from the file.
    NameSoloistAfterPart(building, part);
    NamePianists(building, part.GetSystemManager());
    // The page setup comes before the lines are counted, since it can change how many there are.
    // Lines are only added: if 12 are wanted and 10 are there, 2 are appended, while surplus ones
    // stay.
    part.GetScore()->ApplyPageSetup(building, setup, true);
    // The files have the lines that fit on a Letter page.
    if (const int missing = params.nSystems - static_cast<int>(part.CollectLines().size()); missing > 0)
        part.AppendLines(building, missing, params.nMeasuresPerSystem);
}

} // namespace

// Shapes a new part step by step: bars, then staves, then the settings of each staff, then what
// depends on all of them. It only adds bars and staves, so it expects a part that has no more of
// them than the parameters ask for.
void CPart::BuildFromStructure(CEditTransaction& transaction, const NewScoreParams& params, const SystemLayout& layout,
                               const DocumentPageSetup& setup)
{
    SetParamWithUndo(transaction, ShowTitle, params.bTitle);
    SetParamWithUndo(transaction, ShowComposer, params.bComposer);
    RenameWithUndo(transaction, params.strPartName);
    transaction.Run<COpPartPageTemplates>(*this, setup);

    BuildBars(transaction, *systemManager, params);
    // The clef and key arrays have 64 entries, and SetUpStaff indexes them by staff, so there must
    // not be more staves than that.
    const int staffCount = std::min(params.nStavesPerSystem, static_cast<int>(params.nClef.size()));
    while (systemManager->GetStaffCount() < staffCount)
        systemManager->InsertStaffWithUndo(transaction, CStaff::Normal, systemManager->GetStaffCount());
    for (const auto& staff : systemManager->GetStaves())
        SetUpStaff(transaction, *staff, params, layout);
    // Must come after SetUpStaff, because finding the soloist and the pianists relies on the
    // bracketing, instruments and names of the staves.
    NameSoloistAfterPart(transaction, *this);
    NamePianists(transaction, *systemManager);
    if (params.nSystemType == PianoTemplate && systemManager->GetStaffCount() == 2) {
        systemManager->GetStaff(0)->SetPanWithUndo(transaction, UpperPianoPan);
        systemManager->GetStaff(1)->SetPanWithUndo(transaction, LowerPianoPan);
    }
    // The last index is included. All bars have to exist by now: 12 bars with 3 per line give the
    // 4 lines asked for.
    SetBarsPerLine(transaction, 0, systemManager->GetSystemCount() - 1, params.nMeasuresPerSystem);
}

CPart* CScore::InsertPartFromStructureWithUndo(CEditTransaction& transaction, size_t position,
                                               const NewScoreParams& params, const SystemLayout& layout,
                                               const DocumentPageSetup& setup)
{
    // Stays open until the function returns, so both the insertion and the building of the part
    // fall within it.
    const EditLevel level(transaction, undo::InsertPart);
    // Null means that no part was inserted; the caller gets the null and nothing is built.
    CPart* part = InsertPartWithUndo(transaction, position);
    if (part != nullptr)
        part->BuildFromStructure(transaction, params, layout, setup);
    return part;
}

// A custom system is built bar by bar, while any other type is loaded from its template's file and
// then adapted. The parameters are taken by value because the type, clefs and keys are changed on
// the way. False means an unknown type or a file that could not be loaded.
bool CScore::CreateFromTemplate(NewScoreParams params, const SystemLayout& layout, const DocumentPageSetup& setup,
                                const SystemTemplateList& templates)
{
    // A custom system begins with the instruments and clefs of the template that has as many staves.
    const bool isCustom = params.nSystemType == CustomTemplate;
    const int templateCount = static_cast<int>(templates.templates.size());
    const size_t staffCount = layout.staffEntries.size();
    // Two staves, for example, pick entry 1, the piano. The type is overwritten, so the functions
    // that build the part see the template's index and no longer CustomTemplate; that is why
    // isCustom is settled beforehand.
    if (params.nSystemType >= templateCount - 1 && staffCount >= 1 && staffCount <= std::size(TemplatesByStaffCount))
        params.nSystemType = templates.Find(TemplatesByStaffCount[staffCount - 1]);
    // Also catches the -1 that Find returns for a template that is not in the list.
    if (params.nSystemType < 0 || params.nSystemType >= templateCount)
        return false;
    const SystemTemplate& model = templates.templates[params.nSystemType];

    CEditTransaction building(document, nullptr);
    if (isCustom) {
        instrumentTable = LoadUsersInstruments();
        SystemLayout ownLayout;
        // The caller's layout has only served to count the staves. Instruments and bracketing now
        // come from the template, in the variant for the first page's paper.
        ownLayout.FillFromTemplate(model, setup.GetPageFormat(0).paperKind);
        // Staves that the template lacks thus get a treble clef and no sharps or flats, whatever
        // the caller had set.
        params.InitStaffArrays();
        for (size_t i = 0; i < ownLayout.staffEntries.size(); ++i) {
            params.nClef[i] = ownLayout.staffEntries[i].nClef;
            params.nKey[i] = ownLayout.staffEntries[i].nKey;
        }
        InsertPartFromStructureWithUndo(building, 0, params, ownLayout, setup);
    }
    else {
        auto context = std::make_shared<EnfReadContext>();
        context->document = &document;
        CEnfInStream file(":/templates/" + model.fileName, context);
        if (!file.LoadFile() || Load(file) != ScoreLoadResult::Loaded)
            return false;
        // Comes after loading, so that the user's instruments replace any table that the file
        // brought along.
        instrumentTable = LoadUsersInstruments();
        FitTemplate(building, *parts.front(), params, setup);
        if (model.resourceId == DrumTemplate)
            PutInDrumStyleHelp(building, *parts.front(), !params.isDrumPattern);
    }

    // These apply to both ways and replace what a file has set, even with empty texts, unlike the
    // part's name, which is kept when the user gives none.
    title = params.strTitle;
    composer = params.strComposer;
    SetDefaultTempo({params.nTempoBaseNote, params.nTempoDots, params.nTempo});
    return true;
}

} // namespace vx

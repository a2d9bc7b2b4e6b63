#include "Score/Layout/StaffSizes.h"

#include "Score/Layout/ETextStyleMgr.h"
#include "Score/Layout/LineFiller.h"
#include "Score/Layout/LyricRow.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace vx {

namespace {

// In staff spaces
constexpr int RoomOfStaff = 11; // with the spaces around it

// Of the usual staff, for the staves of a score with four or more, and with three. A fifth less saves pages, but makes
// the staves smaller than 5 mm, and equal notes stand less evenly.
constexpr int PercentOfEnsemble = 85;
constexpr int PercentOfTrio = 93;

bool HasLyrics(const CSystem& bar)
{
    const auto& measures = bar.GetMeasures();
    return std::any_of(measures.begin(), measures.end(), [](const auto& measure) { return measure->HasLyrics(); });
}

/// Returns whether somebody sings: the words must be read from a music stand.
bool HasLyrics(const CPart& part)
{
    const auto& bars = part.GetSystemManager().GetSystems();
    return ShowsWords(part) && std::any_of(bars.begin(), bars.end(), [](const auto& bar) { return HasLyrics(*bar); });
}

/// Many small staves are for reading along, few are to be played from.
double FindLeastMillimetresOfStaff(size_t staffCount) { return staffCount > 3 ? 4.6 : 5.4; }
int32_t FindSpaceInStaff(double millimetres)
{
    return static_cast<int32_t>(std::lround(millimetres * UnitsPerMillimetre / 4));
}

/// Returns the space between the lines of a file's staves, as it would be on usual paper.
int32_t FindSpaceOfFile(double sizeOfStaves, size_t staffCount)
{
    constexpr double MillimetresOfStaff = 7;
    constexpr double Noticeable = 0.95;
    const double millimetres = std::max(sizeOfStaves * MillimetresOfStaff, FindLeastMillimetresOfStaff(staffCount));
    const int32_t space = FindSpaceInStaff(std::min(millimetres, MillimetresOfStaff));
    return space < Noticeable * CMeasure::DefaultLineSpacing ? space : CMeasure::DefaultLineSpacing;
}

/// A system of many staves gets smaller ones, so that it fits on the page.
double FindStaffSpace(const CPart& part, const PageFormat& page, WantedStaves wanted)
{
    const auto& staves = part.GetSystemManager().GetStaves();
    const int32_t height = page.height - page.topMargin - page.bottomMargin;
    const auto shown = static_cast<int>(std::count_if(
        staves.begin(), staves.end(), [](const auto& staff) { return staff->GetFirstVisibleMeasure() != nullptr; }));
    // The staves of a song are as large as if it had one less.
    const int counted = shown - (wanted.areSung ? 1 : 0);
    const int32_t usual = CMeasure::DefaultLineSpacing *
                          (counted > 3    ? PercentOfEnsemble
                           : counted == 3 ? PercentOfTrio
                                          : 100) /
                          100;
    const int32_t largest = wanted.areEnlarged ? wanted.largestSpace : std::min(usual, wanted.largestSpace);
    const int32_t fitting = std::clamp(height / (std::max(shown, 1) * RoomOfStaff), SmallestStaffSpace, largest);
    return fitting * FindSizeForPaper(page);
}

/// Staves that were smaller than usual on their former paper, as those of a scan or a file can be, stay so on another
/// one, and so do those that the user has enlarged. But those that the program has chosen may have shrunk to save a
/// page, and must not do so again and again.
WantedStaves FindStavesForOtherPaper(const CPart& part, const FormerPaper& former, WantedStaves wanted)
{
    constexpr double Noticeable = 0.9, Enlarged = 1.06;
    const auto& staves = part.GetSystemManager().GetStaves();
    const CStaff& staff = *part.GetSystemManager().GetNormalStaff(0); // Others may stand above it as ossias.
    const double space = static_cast<double>(staff.GetMeasure(0)->GetParam(CMeasure::LineSpacing)) * 100 /
                         (staff.IsTablature() ? TablaturePercent : 100);
    const double usual = FindStaffSpace(part, former.format, wanted);
    const auto spaceOnUsualPaper = static_cast<int32_t>(std::lround(space / FindSizeForPaper(former.format)));
    if (!former.wereScanned && space > Enlarged * usual)
        return {wanted.areSung, spaceOnUsualPaper, true};
    const bool isChosen = !former.wereScanned && space >= Noticeable * usual;
    if (former.format != part.pageSetup.GetPageFormat(0) && !isChosen)
        wanted.largestSpace = std::clamp(
            spaceOnUsualPaper, FindSpaceInStaff(FindLeastMillimetresOfStaff(staves.size())), wanted.largestSpace);
    return wanted;
}

} // namespace

double FindSizeForPaper(const PageFormat& page)
{
    constexpr double UsualWidth = 6.5 * UnitsPerInch; // of the lines; those of A4 and Letter are a little wider
    constexpr double Smallest = 0.6;
    return std::clamp(std::sqrt(page.GetContentWidth() / UsualWidth), Smallest, 1.0);
}

WantedStaves FindWantedStaves(const CPart& part, std::optional<double> sizeInFile, const FormerPaper* former)
{
    WantedStaves wanted = {HasLyrics(part)};
    if (sizeInFile)
        wanted.largestSpace = FindSpaceOfFile(*sizeInFile / FindSizeForPaper(part.pageSetup.GetPageFormat(0)),
                                              part.GetSystemManager().GetStaves().size());
    return former == nullptr ? wanted : FindStavesForOtherPaper(part, *former, wanted);
}

void ChooseStaffSize(CPart& part, double factor, WantedStaves wanted)
{
    CSystemManager& manager = part.GetSystemManager();
    const double chosen = factor * FindStaffSpace(part, part.pageSetup.GetPageFormat(0), wanted);
    const int32_t space = std::max(static_cast<int32_t>(chosen), SmallestStaffSpace);
    const CSystemManager::UpdatePause pause(manager);
    const auto resize = [&](const CStaff& staff, const auto& findSpace) {
        for (CMeasure* measure : staff.GetMeasures())
            measure->SetParam(CMeasure::LineSpacing, findSpace(*measure));
    };
    const CStaff& usual = *manager.GetNormalStaff(0);
    for (const auto& staff : manager.GetStaves()) {
        if (staff->IsOssia()) // It stays as much smaller than the others.
            resize(*staff, [&](const CMeasure& measure) {
                const int32_t former = usual.GetMeasure(measure.GetIndex())->GetParam(CMeasure::LineSpacing);
                return space * measure.GetParam(CMeasure::LineSpacing) / std::max(former, 1);
            });
    }
    for (const auto& staff : manager.GetStaves()) {
        if (!staff->IsOssia())
            resize(*staff,
                   [&](const CMeasure&) { return staff->IsTablature() ? space * TablaturePercent / 100 : space; });
    }
}

void EnlargeLyrics(CPart& part)
{
    const double size = FindSizeForPaper(part.pageSetup.GetPageFormat(0));
    FontDescription& font = part.GetScore()->textStyles.styles[CETextStyleMgr::LyricStyle].font;
    font.height = std::min(font.height, -static_cast<int32_t>(std::lround(ReadableLyrics * size)));
}

static double FindExcessOfWords(CEditTransaction& transaction, CPart& part, const PageFormat& page)
{
    std::vector<CSystem*> bars;
    for (const auto& bar : part.GetSystemManager().GetSystems()) {
        if (HasLyrics(*bar))
            bars.push_back(bar.get());
    }
    return LineFiller(transaction, bars, page).FindExcessOfWords();
}

bool HasChosenLyrics(CEditTransaction& transaction, CPart& part, const PageFormat& former)
{
    int32_t& height = part.GetScore()->textStyles.styles[CETextStyleMgr::LyricStyle].font.height;
    const auto usual = -static_cast<int32_t>(std::lround(ReadableLyrics * FindSizeForPaper(former)));
    if (height <= usual)
        return false;
    const int32_t own = std::exchange(height, usual);
    const double excess = FindExcessOfWords(transaction, part, former);
    height = own;
    return excess <= 1; // else the program has made them smaller
}

double FitWordsToLine(CEditTransaction& transaction, CPart& part)
{
    constexpr double Smallest = 0.5;
    const double excess = FindExcessOfWords(transaction, part, part.pageSetup.GetPageFormat(0));
    const double factor = std::clamp(1 / excess, Smallest, 1.0);
    int32_t& height = part.GetScore()->textStyles.styles[CETextStyleMgr::LyricStyle].font.height;
    height = static_cast<int32_t>(height * factor);
    return factor;
}

void FitTextsToPaper(CPart& part, const PageFormat* former)
{
    const double before = former == nullptr ? 1 : FindSizeForPaper(*former);
    const double now = FindSizeForPaper(part.pageSetup.GetPageFormat(0));
    CETextStyleMgr usual;
    usual.styles[CETextStyleMgr::LyricStyle].font.height = -ReadableLyrics;
    const bool isFirst = part.GetScore()->GetParts().front().get() == &part; // The styles are those of all parts.
    for (size_t i = 0; isFirst && i < CETextStyleMgr::FirstOwnStyle; ++i) {
        const int32_t usualHeight = usual.styles[i].font.height;
        int32_t& height = part.GetScore()->textStyles.styles[i].font.height;
        const bool isUsual = height == std::lround(usualHeight * before); // What was rounded once comes back.
        if (isUsual || former == nullptr)
            height = static_cast<int32_t>(std::lround((isUsual ? usualHeight : height) * now));
    }
    for (const auto& bar : part.GetSystemManager().GetSystems()) // beside the names of the staves
        bar->SetParam(CSystem::LeftIndent,
                      static_cast<int32_t>(std::lround(bar->GetParam(CSystem::LeftIndent) * now / before)));
}

WordSizes::WordSizes(CScore& score, double sizeOfStaves) : styles(score.textStyles.styles), sizeOfStaves(sizeOfStaves)
{
    for (const tagETextStyle& style : styles)
        usual.push_back(-style.font.height);
}

void WordSizes::FollowStaves(const CPart& part)
{
    // In 96ths of an inch, as all sizes of fonts
    constexpr int32_t Smallest = 9, SmallestMark = 12;
    constexpr int32_t Tallest = 19; // beside a usual staff, unless the words are headings
    const double staff =
        static_cast<double>(part.GetSystemManager().GetStaff(0)->GetMeasure(0)->GetParam(CMeasure::LineSpacing)) /
        CMeasure::DefaultLineSpacing;
    for (size_t i = CETextStyleMgr::RehearsalStyle; i < usual.size(); ++i) {
        const int32_t height = usual[i];
        const bool isMark = i == CETextStyleMgr::RehearsalStyle;
        const double beside = isMark ? 1 : std::min(staff / sizeOfStaves, 1.0);
        const auto fitting = static_cast<int32_t>(
            std::lround(std::min(height * beside, std::max(height, Tallest) * std::min(staff, 1.0))));
        styles[i].font.height = -std::min(height, std::max(fitting, isMark ? SmallestMark : Smallest));
    }
}

int32_t FindUsualStaffSpace(const CPart& part)
{
    std::vector<int32_t> spaces;
    for (const CMeasure* measure : part.GetSystemManager().GetNormalStaff(0)->GetMeasures())
        spaces.push_back(measure->GetRowLineSpacing());
    const auto middle = spaces.begin() + std::ptrdiff_t(spaces.size() / 2);
    std::nth_element(spaces.begin(), middle, spaces.end());
    return std::max(*middle, 1);
}

} // namespace vx

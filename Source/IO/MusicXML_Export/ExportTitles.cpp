// What an exported file says of the whole piece, and the texts that stand on its pages rather than at its notes.

#include "Framework/Core/ProductTitle.h"
#include "Framework/Core/TextConversions.h"
#include "IO/MusicXML_Export/MusicXMLExporter.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/WordsForAll.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Part.h"
#include "Score/Score.h"

#include <QDate>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <initializer_list>
#include <map>
#include <string_view>
#include <tuple>
#include <utility>
#include <vector>

namespace vx {

namespace {

constexpr int BoldWeight = 700;

/// Fonts are measured in pixels, of which an inch has 96.
int PointsOfFontHeight(int32_t height) { return static_cast<int>(std::lround(std::abs(height * 72.0 / 96))); }

/// Some print has the tempo as high as a title. Where the music begins, only names stand beside it at the left.
bool IsTempo(const PlacedText& placed, const ScorePage& page)
{
    const TextData& text = placed.text->GetTextData();
    if (StandsInMiddle(placed.box, page))
        return false;
    const bool beginsMusic = page.IsFirstPage() && placed.box.right < page.GetSize().cx / 2;
    return beginsMusic ? !NamesPeopleOrWork(text) : IsTextForAll(text, false);
}

/// Whether a text stands higher than the title that the page prints, as a dedication may.
bool StandsAboveTitle(const CRect& box, const ScorePage& page)
{
    const CPart& part = page.GetPart();
    const int32_t letters = CTextDataDrawer::GetLinePitch(
        part.GetScore()->textStyles.GetStyle(CETextStyleMgr::TitleStyle), CTextDataDrawer::InLayoutUnits);
    return page.GetTitleHeight() > 0 &&
           box.top < page.GetFormat().topMargin + part.titleOffset + page.GetTitleHeight() - letters;
}

/// Returns what stands beside the headings that the page prints: names perhaps right over the first notes, and a
/// subtitle on the line of the composer, or a little lower.
std::vector<PlacedText> FindTextsBesideHeadings(const ScorePage& page)
{
    const int32_t end = page.GetFormat().topMargin + page.GetHeaderHeight();
    const std::vector<PlacedText> head = FindHead(page);
    std::vector<PlacedText> texts = FindTextsOfFirstStaff(page);
    const auto isOther = [&](const PlacedText& placed) {
        const TextData& text = placed.text->GetTextData();
        const bool isInHead =
            std::any_of(head.begin(), head.end(), [&](const PlacedText& other) { return other.text == placed.text; });
        const bool namesMaker = NamesPeopleOrWork(text) && !NamesPlayer(text);
        const bool isSubtitle = StandsInMiddle(placed.box, page) && HasLetters(text) && !IsTextForAll(text, false) &&
                                placed.box.top + placed.box.Height() / 3 < end;
        return !isSubtitle && !(isInHead && (namesMaker || StandsBesideHeadings(placed, page)));
    };
    texts.erase(std::remove_if(texts.begin(), texts.end(), isOther), texts.end());
    return texts;
}

/// Whether others would print the title or the composer in another font or colour than the user has chosen.
bool HaveOwnLooks(const CETextStyleMgr& styles)
{
    const CETextStyleMgr usual;
    const auto looks = [](const tagETextStyle& style) {
        return std::make_tuple(std::string_view(style.font.faceName), style.font.height, style.font.weight,
                               style.font.italic != 0, style.colour);
    };
    return looks(styles.GetStyle(CETextStyleMgr::TitleStyle)) != looks(usual.GetStyle(CETextStyleMgr::TitleStyle)) ||
           looks(styles.GetStyle(CETextStyleMgr::ComposerStyle)) !=
               looks(usual.GetStyle(CETextStyleMgr::ComposerStyle));
}

} // namespace

/// Music that was read from a page has its title and the like as texts of its bars. Others would print them at the
/// notes. A score that prints its own headings has only what stands beside these, and at the foot of the page. The
/// title of a later piece goes with its music: few programs read what belongs to any page but the first.
void MusicXMLExporter::CollectPageTexts(const CPart& part)
{
    const bool hasHeadings = part.FirstPage()->GetHeaderHeight() != 0;
    titlesOfLaterPieces = TitlesOfLaterPieces(part);
    for (const auto& page : part.GetPages()) {
        if (hasHeadings && !page->IsFirstPage())
            break;
        for (const PlacedText& placed : hasHeadings ? FindTextsBesideHeadings(*page) : FindHead(*page)) {
            if (hasHeadings || (!IsTempo(placed, *page) && !titlesOfLaterPieces.Have(placed.text->GetId())))
                pageTexts.push_back({page.get(), false, placed});
        }
        for (const PlacedText& placed : FindFoot(*page))
            pageTexts.push_back({page.get(), true, placed});
    }
    std::stable_sort(pageTexts.begin(), pageTexts.end(),
                     [](const PageText& a, const PageText& b) { return a.placed.box.top < b.placed.box.top; });
}

bool MusicXMLExporter::IsPageText(const CMeasureChunk& chunk) const
{
    return std::any_of(pageTexts.begin(), pageTexts.end(),
                       [&](const PageText& text) { return text.placed.text == &chunk; });
}

/// A file of another program gets its own titles back as long as the page prints what was made of them.
void MusicXMLExporter::WriteTitles(const CPart& part, const CTextChunk* printed)
{
    std::map<std::string, CString> own;
    for (const SourceHeading& heading : sourceHeadings) {
        if (heading.IsTitle())
            own.emplace(heading.element.toStdString(), heading.text);
    }
    if (own.empty() && part.showTitle && printed != nullptr) // It names the work that the movement is from.
        own.emplace("work-title", printed->GetTextData().OnOneLine());
    const bool isMovement = part.showTitle || printed == nullptr;
    own.emplace("movement-title", isMovement ? score.title : printed->GetTextData().OnOneLine());

    const auto writeThose = [&](std::initializer_list<const char*> elements) {
        for (const char* element : elements) {
            if (const auto title = own.find(element); title != own.end())
                xml.WriteTextElement(element, title->second);
        }
    };
    if (own.count("work-number") + own.count("work-title") != 0) {
        xml.Open("work");
        writeThose({"work-number", "work-title"});
        xml.EndElement();
    }
    writeThose({"movement-number", "movement-title"});
}

/// Who did what is guessed by the place of a name, unless the score was opened from a file that tells.
void MusicXMLExporter::WriteCreator(const CString& printed, const char* guessedRole)
{
    const QLatin1String guess(guessedRole), composer("composer");
    const auto roleOf = [&](const SourceHeading& heading) {
        return heading.GetRole().isEmpty() ? QString(guess) : heading.GetRole();
    };
    const auto own = std::find_if(sourceHeadings.begin(), sourceHeadings.end(), [&](const SourceHeading& heading) {
        return heading.IsCreator() && heading.printed == QStringList(printed.ToQString()) &&
               (guess != composer || roleOf(heading) == composer);
    });
    if (own == sourceHeadings.end())
        return xml.WriteTextElement("creator", printed, {{"type", guessedRole}});
    xml.WriteTextElement("creator", CString(own->text), {{"type", CString(roleOf(*own))}});
    own->printed.clear(); // The same person may also have done something else.
}

bool MusicXMLExporter::NamesOwner(const TextData& text) const
{
    return NamesPublisher(text) ||
           std::any_of(sourceHeadings.begin(), sourceHeadings.end(), [&](const SourceHeading& heading) {
               return heading.element == SourceHeading::Rights &&
                      heading.printed.front() == text.OnOneLine().ToQString();
           });
}

/// Whether a text at the foot of a page is about the music: it begins with the sign of a note, or names nobody.
static bool IsFootnote(const TextData& text)
{
    const QString line = text.OnOneLine().ToQString().trimmed();
    return HasLetters(text) && (!line.front().isLetter() || !NamesPeopleOrWork(text));
}

void MusicXMLExporter::WriteIdentification(const CPart& part, const std::vector<ExportPart>& parts)
{
    sourceHeadings = FindSourceHeadings(score);
    const PrintedHeadings printed = pageTexts.empty() ? PrintedHeadings() : FindPrintedHeadings(part);
    const bool isDedication = std::any_of(pageTexts.begin(), pageTexts.end(), [&](const PageText& text) {
        return text.placed.text == printed.title && StandsAboveTitle(text.placed.box, *text.page);
    });
    WriteTitles(part, isDedication ? nullptr : printed.title);
    xml.Open("identification");
    const bool showsComposer = part.showComposer && !score.composer.IsEmpty();
    if (!showsComposer && printed.composer != nullptr)
        WriteCreator(printed.composer->GetTextData().OnOneLine(), "composer");
    else if (!score.composer.IsEmpty())
        WriteCreator(score.composer, "composer");
    if (printed.author != nullptr)
        WriteCreator(printed.author->GetTextData().OnOneLine(), "lyricist");
    for (const auto& [page, isFoot, placed] : pageTexts) {
        const TextData& text = placed.text->GetTextData();
        const bool isSubtitle = !isFoot && StandsInMiddle(placed.box, *page);
        const bool isOther = !isSubtitle && placed.text != printed.author && placed.text != printed.title &&
                             placed.text != printed.composer && !NamesOwner(text) && !(isFoot && IsFootnote(text));
        if (part.showComposer && page->IsFirstPage() && isOther && HasLetters(text))
            WriteCreator(text.OnOneLine(), isFoot ? "editor" : "arranger");
    }
    // Some programs print nothing else at the foot of the page, and of several such elements only the last one.
    QStringList foot;
    for (const auto& [page, isFoot, placed] : pageTexts) {
        const TextData& text = placed.text->GetTextData();
        if (page->IsFirstPage() && (NamesOwner(text) || (isFoot && IsFootnote(text))))
            foot.append(text.OnOneLine().ToQString());
    }
    if (!foot.isEmpty())
        xml.WriteTextElement("rights", CString(foot.join(u'\n')));
    xml.Open("encoding");
    xml.WriteTextElement("software", ProductTitle);
    xml.WriteTextElement("encoding-date", CString(QDate::currentDate().toString(Qt::ISODate)));
    xml.WriteEmptyElement("supports", {{"element", "beam"}, {"type", "yes"}});
    for (const char* attribute : {"new-system", "new-page"})
        xml.WriteEmptyElement("supports",
                              {{"attribute", attribute}, {"element", "print"}, {"type", "yes"}, {"value", "yes"}});
    xml.EndElement();
    WriteTranspositionsOfTablatures(parts);
    xml.EndElement();
}

/// Some programs put all credits of one side at the same place. So the lines at one side of a page's head or foot make
/// one credit, in which each begins a new line. Programs that find such texts print nothing else above the music.
void MusicXMLExporter::WriteCredits(const CPart& part)
{
    constexpr const char* Sides[] = {"left", "center", "right"};
    struct Line
    {
        CRect box;
        TextData text;
    };
    std::map<std::tuple<int, bool, int>, std::vector<Line>> credits;
    const auto isTitle = [](const Line& line) { return line.text.styleIndex == CETextStyleMgr::TitleStyle; };
    const ScorePage& first = *part.FirstPage();
    const bool isNeeded = !pageTexts.empty() || !sourceHeadings.empty() || HaveOwnLooks(score.textStyles);
    if (isNeeded && part.showTitle && !score.title.IsEmpty())
        credits[{0, false, 1}].push_back(
            {{0, first.GetFormat().topMargin, first.GetSize().cx, 0}, {score.title, CETextStyleMgr::TitleStyle}});
    if (isNeeded && part.showComposer && !score.composer.IsEmpty())
        credits[{0, false, 2}].push_back({{0, first.GetFormat().topMargin + first.GetHeaderHeight(),
                                           first.GetSize().cx - first.GetFormat().rightMargin, 0},
                                          {score.composer, CETextStyleMgr::ComposerStyle}});
    for (const PageText& text : pageTexts) {
        const CRect& box = text.placed.box;
        const bool isLeft = box.left + box.right < text.page->GetSize().cx;
        const int side = StandsInMiddle(box, *text.page) ? 1 : isLeft ? 0 : 2;
        std::vector<Line>& lines = credits[{text.page->GetIndex(), text.isFoot, side}];
        const bool isAboveTitle = side == 1 && !text.isFoot && StandsAboveTitle(box, *text.page);
        lines.insert(isAboveTitle ? std::find_if(lines.begin(), lines.end(), isTitle) : lines.end(),
                     {box, text.placed.text->GetTextData()});
    }
    for (const auto& [place, lines] : credits) {
        const auto& [page, isFoot, side] = place;
        xml.Open("credit", {{"page", page + 1}});
        for (const Line& line : lines) {
            const int32_t x = side == 0   ? line.box.left
                              : side == 1 ? (line.box.left + line.box.right) / 2
                                          : line.box.right;
            xml.BeginElement("credit-words", false, true);
            xml.WriteAttribute({"default-x", InTenths(x)});
            xml.WriteAttribute({"default-y", InTenths(first.GetSize().cy - line.box.top)});
            xml.WriteAttribute({"justify", Sides[side]});
            xml.WriteAttribute({"valign", "top"});
            WriteStyledText(line.text, &line != &lines.front());
        }
        xml.EndElement();
    }
}

void MusicXMLExporter::WriteStyledText(const TextData& text, bool beginsLine)
{
    const tagETextStyle& style = score.textStyles.GetStyle(text.styleIndex);
    xml.WriteAttribute({"font-family", style.font.faceName});
    xml.WriteAttribute({"font-style", style.font.italic != 0 ? "italic" : "normal"});
    xml.WriteAttribute({"font-size", PointsOfFontHeight(style.font.height)});
    xml.WriteAttribute({"font-weight", style.font.weight < BoldWeight ? "normal" : "bold"});
    xml.WriteColorAttribute("color", style.colour);
    xml.EndStartTag();

    const char* separator = beginsLine ? "\n" : "";
    for (const std::u32string& line : text.lines) {
        xml.WriteText(std::exchange(separator, "\n"));
        xml.WriteText(U32ToUtf8String(line).c_str());
    }
    xml.EndElement();
}

} // namespace vx

// What an exported file says of the whole piece, and the texts that stand on its pages rather than at its notes.

#include "Framework/Core/TextConversions.h"
#include "IO/MusicXML_Export/MusicXMLExporter.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Edits/WordsForAll.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Part.h"
#include "Score/Score.h"

#include <QDate>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <map>
#include <tuple>
#include <utility>
#include <vector>

namespace vx {

namespace {

constexpr int BoldWeight = 700;

/// Fonts are measured in pixels, of which an inch has 96.
int PointsOfFontHeight(int32_t height) { return static_cast<int>(std::lround(std::abs(height * 72.0 / 96))); }

CString InOneLine(const CTextChunk* chunk)
{
    std::string words;
    for (const std::u32string& line : chunk->GetTextData().lines)
        words += (words.empty() ? "" : " ") + U32ToUtf8String(line);
    return words;
}

/// Some print has the tempo as high as a title. Where the music begins, only names stand beside it at the left.
bool IsTempo(const PlacedText& placed, const ScorePage& page)
{
    const TextData& text = placed.text->GetTextData();
    if (StandsInMiddle(placed.box, page))
        return false;
    const bool beginsMusic = page.IsFirstPage() && placed.box.right < page.GetSize().cx / 2;
    return beginsMusic ? !NamesPeopleOrWork(text) : IsTextForAll(text, false);
}

} // namespace

/// Music that was read from a page has its title and the like as texts of its bars. Others would print them at the
/// notes.
void MusicXMLExporter::CollectPageTexts(const CPart& part)
{
    if (part.showTitle || part.showComposer)
        return; // Programs that find such texts print nothing else above the music.
    for (const auto& page : part.GetPages()) {
        for (const PlacedText& placed : FindHead(*page)) {
            if (!IsTempo(placed, *page))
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

void MusicXMLExporter::WriteIdentification(const CPart& part)
{
    const PrintedHeadings printed = pageTexts.empty() ? PrintedHeadings() : FindPrintedHeadings(part);
    xml.WriteTextElement("movement-title", printed.title != nullptr ? InOneLine(printed.title) : score.title);
    xml.Open("identification");
    xml.WriteTextElement("creator", printed.composer != nullptr ? InOneLine(printed.composer) : score.composer,
                         {{"type", "composer"}});
    if (printed.author != nullptr)
        xml.WriteTextElement("creator", InOneLine(printed.author), {{"type", "lyricist"}});
    for (const auto& [page, isFoot, placed] : pageTexts) {
        if (page->IsFirstPage() && NamesPublisher(placed.text->GetTextData()))
            xml.WriteTextElement("rights", InOneLine(placed.text));
    }
    xml.Open("encoding");
    xml.WriteTextElement("software", "Vexmora 64 Folio Edition");
    xml.WriteTextElement("encoding-date", CString(QDate::currentDate().toString(Qt::ISODate)));
    for (const char* attribute : {"new-system", "new-page"})
        xml.WriteEmptyElement("supports",
                              {{"attribute", attribute}, {"element", "print"}, {"type", "yes"}, {"value", "yes"}});
    xml.EndElement();
    xml.EndElement();
}

/// Some programs put all credits of one side at the same place. So the lines at one side of a page's head or foot make
/// one credit, in which each begins a new line.
void MusicXMLExporter::WriteCredits()
{
    constexpr const char* Sides[] = {"left", "center", "right"};
    std::map<std::tuple<int, bool, int>, std::vector<const PageText*>> credits;
    for (const PageText& text : pageTexts) {
        const CRect& box = text.placed.box;
        const bool isLeft = box.left + box.right < text.page->GetSize().cx;
        const int side = StandsInMiddle(box, *text.page) ? 1 : isLeft ? 0 : 2;
        credits[{text.page->GetIndex(), text.isFoot, side}].push_back(&text);
    }
    for (const auto& [place, texts] : credits) {
        const auto& [page, isFoot, side] = place;
        xml.Open("credit", {{"page", page + 1}});
        for (const PageText* text : texts) {
            const CRect& box = text->placed.box;
            const int32_t x = side == 0 ? box.left : side == 1 ? (box.left + box.right) / 2 : box.right;
            xml.BeginElement("credit-words", false, true);
            xml.WriteAttribute({"default-x", static_cast<double>(x) / UnitsPerTenth});
            xml.WriteAttribute({"default-y", static_cast<double>(text->page->GetSize().cy - box.top) / UnitsPerTenth});
            xml.WriteAttribute({"justify", Sides[side]});
            xml.WriteAttribute({"valign", "top"});
            WriteStyledText(text->placed.text->GetTextData(), text != texts.front());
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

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
#include <utility>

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
                pageTexts.emplace_back(page.get(), placed);
        }
        for (const PlacedText& placed : FindFoot(*page))
            pageTexts.emplace_back(page.get(), placed);
    }
}

bool MusicXMLExporter::IsPageText(const CMeasureChunk& chunk) const
{
    return std::any_of(pageTexts.begin(), pageTexts.end(),
                       [&](const auto& pageText) { return pageText.second.text == &chunk; });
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
    for (const auto& [page, placed] : pageTexts) {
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

void MusicXMLExporter::WriteCredits()
{
    for (const auto& [page, placed] : pageTexts) {
        const CRect& box = placed.box;
        const CSize size = page->GetSize();
        const bool isLeft = box.left + box.right < size.cx;
        const auto [side, x] = StandsInMiddle(box, *page) ? std::pair("center", (box.left + box.right) / 2)
                               : isLeft                   ? std::pair("left", box.left)
                                                          : std::pair("right", box.right);
        xml.Open("credit", {{"page", page->GetIndex() + 1}});
        xml.BeginElement("credit-words", false, true);
        xml.WriteAttribute({"default-x", static_cast<double>(x) / UnitsPerTenth});
        xml.WriteAttribute({"default-y", static_cast<double>(size.cy - box.top) / UnitsPerTenth});
        xml.WriteAttribute({"justify", side});
        xml.WriteAttribute({"valign", "top"});
        WriteStyledText(placed.text->GetTextData());
        xml.EndElement();
    }
}

void MusicXMLExporter::WriteStyledText(const TextData& text)
{
    const tagETextStyle& style = score.textStyles.GetStyle(text.styleIndex);
    xml.WriteAttribute({"font-family", style.font.faceName});
    xml.WriteAttribute({"font-style", style.font.italic != 0 ? "italic" : "normal"});
    xml.WriteAttribute({"font-size", PointsOfFontHeight(style.font.height)});
    xml.WriteAttribute({"font-weight", style.font.weight < BoldWeight ? "normal" : "bold"});
    xml.WriteColorAttribute("color", style.colour);
    xml.EndStartTag();

    const char* separator = "";
    for (const std::u32string& line : text.lines) {
        xml.WriteText(std::exchange(separator, "\n"));
        xml.WriteText(U32ToUtf8String(line).c_str());
    }
    xml.EndElement();
}

} // namespace vx

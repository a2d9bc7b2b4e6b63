// The words of an imported file: tempos, rehearsal marks and all that is told to one player.

#include "IO/MusicXMLNames.h"
#include "IO/MusicXML_Import/MusicXMLImport.h"
#include "IO/MusicXML_Import/XmlNumbers.h"
#include "IO/MusicXML_Import/XmlTexts.h"
#include "IO/Xml/VXXmlDocument.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/HarmonyDescription.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/FoldedWords.h"
#include "Score/Layout/ETextStyleMgr.h"
#include "Score/Layout/Fingerings.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Score.h"

#include <QFont>
#include <QObject>

#include <algorithm>
#include <cmath>

namespace vx {

using namespace musicxml;

namespace {

constexpr int32_t BoldWeight = 700;

/// There are two names for each frame, and later versions of the format have more of them.
uint32_t ReadFrame(const CVXXmlElement& words, std::string_view unsaid)
{
    const std::string_view told = words.GetAttribute("enclosure");
    const std::string_view name = told.empty() ? unsaid : told;
    if (name == "none")
        return 0;
    const bool isRound = name == "circle" || name == "oval" || name == "ellipse";
    return tagETextStyle::Framed | (isRound ? 0 : tagETextStyle::Rectangle);
}

/// Returns what "Allegro vivace", "Largo." or "a Tempo" are, too; the text says the rest.
CTempoSymbolChunk::Kind FindKindOfTempo(const std::string& text)
{
    for (const Name& word : TempoWords) {
        if (QString::fromStdString(text).contains(QLatin1String(word.name), Qt::CaseInsensitive))
            return static_cast<CTempoSymbolChunk::Kind>(word.code);
    }
    return CTempoSymbolChunk::Andante;
}

/// Whether words such as "f" or "pp e rall." are a dynamic. Longer remarks are none, and other single letters are
/// fingers or abbreviations.
bool AreDynamic(const std::string& text)
{
    constexpr size_t MostLetters = 30;
    const DynamicInText dynamic = FindDynamic(text);
    if (dynamic.kind == 0 || text.size() > MostLetters || text.find_first_of("0123456789\n") != std::string::npos)
        return false;
    const QStringList words = FoldIntoWords(QString::fromStdString(text));
    const auto letters = std::count_if(words.begin(), words.end(), [](const QString& word) {
        return word.size() == 1 && word != QLatin1String("a") && word != QLatin1String("e");
    });
    return letters == (dynamic.length == 1 ? 1 : 0);
}

/// Returns "\u2669. = 96" or "\u2669. = \u266A".
std::string DescribeMetronome(const CVXXmlElement& metronome)
{
    std::string text;
    for (const CVXXmlElement& child : metronome) {
        if (child.name == "beat-unit" || child.name == "per-minute")
            text += text.empty() ? "" : " = ";
        if (const char* letter = NameOf(NoteLetters, CodeOf(NoteTypes, child.text)); child.name == "beat-unit")
            text += letter == nullptr ? NameOf(NoteLetters, duration::Quarter) : letter;
        else if (child.name == "beat-unit-dot")
            text += '.';
        else if (child.name == "per-minute")
            text += Trim(child.text);
    }
    return metronome.GetAttribute("parentheses") == "yes" ? '(' + text + ')' : text;
}

/// Some programs write notes and signs among words with the letters of a music font, which other fonts don't have.
void TranslateMusicLetters(std::string& words)
{
    struct Letter
    {
        const char* ofMusicFont;
        const char* usual;
    };
    constexpr Letter letters[] = {
        {"\uECA0", "\U0001D15C"}, {"\uECA2", "\U0001D15D"}, {"\uECA3", "\U0001D15E"}, {"\uECA4", "\U0001D15E"},
        {"\uECA5", "\u2669"},     {"\uECA6", "\u2669"},     {"\uECA7", "\u266A"},     {"\uECA8", "\u266A"},
        {"\uECA9", "\U0001D161"}, {"\uECAA", "\U0001D161"}, {"\uECAB", "\U0001D162"}, {"\uECB7", "."},
        {"\uE1D2", "\U0001D15D"}, {"\uE1D3", "\U0001D15E"}, {"\uE1D5", "\u2669"},     {"\uE1D7", "\u266A"},
        {"\uE1D9", "\U0001D161"}, {"\uE1E7", "."},          {"\uE047", "\U0001D10B"}, {"\uE048", "\U0001D10C"},
        {"\uE260", "\u266D"},     {"\uE261", "\u266E"},     {"\uE262", "\u266F"},
    };
    for (const Letter& letter : letters) {
        const std::string_view found = letter.ofMusicFont;
        for (size_t at = words.find(found); at != std::string::npos; at = words.find(found, at))
            words.replace(at, found.size(), letter.usual);
    }
}

/// Of the other signs of a music font other fonts have nothing. Alone they would be blanks that take room.
bool IsOfMusicFont(const std::string& words)
{
    const QString text = QString::fromStdString(words);
    return std::all_of(text.begin(), text.end(),
                       [](QChar letter) { return letter.isSpace() || letter.category() == QChar::Other_PrivateUse; });
}

/// Returns how large the largest staff is that opens a part, in parts of the size that the file has for all.
double FindLargestStaff(const CVXXmlElement& root)
{
    double largest = 0;
    for (const CVXXmlElement& part : root) {
        const CVXXmlElement* bar = part.name == "part" ? part.FindChild("measure") : nullptr;
        const CVXXmlElement* attributes = bar == nullptr ? nullptr : bar->FindChild("attributes");
        const CVXXmlElement* details = attributes == nullptr ? nullptr : attributes->FindChild("staff-details");
        const double percent = details == nullptr ? 0 : ReadDecimal(details->GetChildText("staff-size"));
        largest = std::max(largest, percent > 0 ? percent / 100 : 1);
    }
    return largest;
}

} // namespace

bool MusicXMLImporter::HasMetronomeAmongWords(const CVXXmlElement& direction)
{
    bool isBehindMetronome = false;
    for (const CVXXmlElement& type : direction) {
        for (const CVXXmlElement& child : type) {
            if (child.name == "words" && isBehindMetronome && !IsBlank(child.text))
                return true;
            if (child.name != "metronome" || child.FindChild("beat-unit") == nullptr)
                continue;
            isBehindMetronome = true;
            if (child.FindChild("per-minute") == nullptr)
                return true;
        }
    }
    return false;
}

std::string MusicXMLImporter::CollectWords(const CVXXmlElement& direction)
{
    std::string text;
    const bool hasMetronome = HasMetronomeAmongWords(direction);
    for (const CVXXmlElement& type : direction) {
        for (const CVXXmlElement& words : type) {
            if (type.name == "direction-type" && words.name == "metronome" && hasMetronome) {
                const bool opensBracket =
                    text.empty() || IsBlank(text.back()) || text.back() == '(' || text.back() == '[';
                text += (opensBracket ? "" : " ") + DescribeMetronome(words);
                continue;
            }
            if (type.name != "direction-type" || words.name != "words")
                continue;
            // Of one line with several styles, each style has an element of its own.
            const bool isApart =
                text.empty() || words.text.empty() || IsBlank(text.back()) || IsBlank(words.text.front());
            const bool endsBracket = hasMetronome && words.text.find_first_of(")].") == 0;
            text += (isApart || &words != type.firstChild || endsBracket ? "" : " ") + std::string(Limit(words.text));
        }
    }
    TranslateMusicLetters(text);
    return Trim(text);
}

/// Some programs write "p dolce" with the letters of a music font, which other fonts don't have. All of these become
/// plain letters, and those at the start leave the words.
std::string MusicXMLImporter::TakeDynamic(std::string& words)
{
    constexpr std::string_view Letters = "pmfrszn"; // from U+E520 on
    constexpr std::string_view FirstBytes = "\xEE\x94";
    constexpr size_t LastByte = 0xA0;
    size_t leading = 0;
    for (size_t at = words.find(FirstBytes); at != std::string::npos; at = words.find(FirstBytes, at + 1)) {
        const size_t letter = static_cast<uint8_t>(words[at + FirstBytes.size()]) - LastByte;
        if (letter >= Letters.size())
            continue;
        words.replace(at, FirstBytes.size() + 1, 1, Letters[letter]);
        leading += at == leading ? 1 : 0;
    }
    const std::string dynamic = words.substr(0, leading);
    words = Trim(std::string_view(words).substr(leading));
    if (IsOfMusicFont(words))
        words.clear();
    return dynamic;
}

/// Returns the tempo word that it has put in, or null. Those of a direction that sets the tempo always are one.
CTempoSymbolChunk* MusicXMLImporter::ReadWords(const CVXXmlElement& direction, const std::string& text,
                                               MeasurePosition place, bool setsTempo)
{
    const int32_t usual = CodeOf(TempoWords, text);
    if (text == "z" && JoinDynamic(text, place))
        return nullptr;
    if (usual == 0 && !setsTempo && !IsATempo(text)) {
        if (!AreDynamic(text) || !WriteDynamic(text, place))
            ReadText(direction, text, place);
        return nullptr;
    }
    auto* word = static_cast<CTempoSymbolChunk*>(CSimpleMeasureChunk::InsertWithUndo(
        *transaction, *place.measure, tags::TempoSymbol, usual != 0 ? usual : FindKindOfTempo(text), place.position));
    if (usual != 0)
        return word;
    // Together with a long remark under it a tempo would be wider than the page.
    constexpr size_t LongestTempo = 40;
    const size_t end = text.size() > LongestTempo ? text.find('\n') : std::string::npos;
    word->SetName(CString(OnOneLine(text.substr(0, end))));
    if (const std::string remark = end == std::string::npos ? "" : Trim(text.substr(end)); !remark.empty())
        ReadText(direction, remark, place);
    return word;
}

/// Some files write "fz" as an "f" with a word beside it. Returns whether there is such a mark, which is then complete.
bool MusicXMLImporter::JoinDynamic(const std::string& letters, MeasurePosition place)
{
    for (const auto& chunk : place.measure->GetChunks()) {
        if (chunk->tag != tags::Dynamic || chunk->GetPosition() != place.position)
            continue;
        auto& mark = static_cast<CDynaSymbolChunk&>(*chunk);
        const char* usual = NameOf(Dynamics, mark.GetKind());
        const std::string whole = (usual == nullptr ? "" : usual) + letters;
        if (!mark.GetName().IsEmpty() || CodeOf(Dynamics, whole) == 0)
            return false;
        symbolsBelow.erase(&mark);
        mark.DeleteWithUndo(*transaction);
        return WriteDynamic(whole, place);
    }
    return false;
}

CTextChunk& MusicXMLImporter::ReadText(const CVXXmlElement& direction, const std::string& text, MeasurePosition place)
{
    const CVXXmlElement* first = nullptr;
    const CVXXmlElement* words = nullptr; // The longest piece tells how all of them look.
    for (const CVXXmlElement& type : direction) {
        for (const CVXXmlElement& piece : type) {
            if (piece.name != "words")
                continue;
            first = first == nullptr ? &piece : first;
            words = words == nullptr || piece.text.size() > words->text.size() ? &piece : words;
        }
    }
    if (first == nullptr) // only a formula of notes
        return WriteText(text, CETextStyleMgr::DefaultStyle, place, directionBelow.value_or(false));
    const std::string_view height = first->GetAttribute("default-y"); // in tenths, from the top line
    const bool below = directionBelow.value_or(ReadDecimal(height) < 0 && !NamesChord(text));
    CTextChunk& written = WriteText(text, FindStyleOfWords(*words), place, below);
    if (!directionBelow && height.empty() && words->GetAttribute("font-style") == "italic")
        current.playingHints.push_back(&written);
    return written;
}

/// Such as "sempre legato", for which the file names no side: they stand where the dynamics do. Call it when all lyrics
/// of the part are known.
void MusicXMLImporter::ChooseSidesOfHints()
{
    for (const CTextChunk* hint : current.playingHints) {
        for (const MusicXMLStaffEntry& entry : current.entry->staves) {
            if (entry.staff == &hint->GetMeasure()->GetStaff())
                symbolsBelow[hint] = !entry.IsSung();
        }
    }
}

/// Returns the sign before or behind a figure of a bass. One that is struck through is raised.
static const char* SignOfFigure(std::string_view name)
{
    static constexpr std::pair<std::string_view, const char*> Signs[] = {{"sharp", "\u266F"},
                                                                         {"flat", "\u266D"},
                                                                         {"natural", "\u266E"},
                                                                         {"double-sharp", "\u266F\u266F"},
                                                                         {"cross", "+"},
                                                                         {"sharp-sharp", "\u266F\u266F"},
                                                                         {"flat-flat", "\u266D\u266D"},
                                                                         {"slash", "+"},
                                                                         {"back-slash", "+"},
                                                                         {"backslash", "+"},
                                                                         {"vertical", "+"}};
    const auto found =
        std::find_if(std::begin(Signs), std::end(Signs), [&](const auto& sign) { return sign.first == name; });
    return found == std::end(Signs) ? "" : found->second;
}

int32_t MusicXMLImporter::FindStyleOfFigures()
{
    std::vector<tagETextStyle>& styles = score.textStyles.styles;
    const auto found = std::find_if(styles.begin(), styles.end(),
                                    [](const tagETextStyle& style) { return style.name == StyleOfFigures; });
    if (found != styles.end())
        return static_cast<int32_t>(found - styles.begin());
    styles.push_back(score.textStyles.GetStyle(CETextStyleMgr::DefaultStyle));
    styles.back().name = StyleOfFigures;
    return static_cast<int32_t>(styles.size()) - 1;
}

/// The figures of a bass are words under its lowest staff, one to a line. A dash stands for one that is held.
void MusicXMLImporter::WriteFigures(const CVXXmlElement& element, Time time)
{
    std::string text;
    for (const CVXXmlElement& figure : element) {
        const std::string number = figure.name != "figure" ? "" : Trim(figure.GetChildText("figure-number"));
        const std::string line = SignOfFigure(Trim(figure.GetChildText("prefix"))) + number +
                                 SignOfFigure(Trim(figure.GetChildText("suffix")));
        const bool isHeld = line.empty() && figure.FindChild("extend") != nullptr;
        if (isHeld || !line.empty())
            text += (text.empty() ? "" : "\n") + (isHeld ? "\u2013" : line);
    }
    if (text.empty() || element.GetAttribute("print-object") == "no")
        return;
    CMeasure& lowest = GetMeasure(static_cast<int>(current.entry->staves.size()) - 1);
    WriteText(text, FindStyleOfFigures(), {&lowest, measure.grid.GetPosition(time)}, true);
}

CTextChunk& MusicXMLImporter::WriteText(const std::string& text, int32_t style, MeasurePosition place, bool below)
{
    TextData data;
    data.lines.clear();
    data.styleIndex = style;
    for (const std::string& line : SplitLines(text))
        data.AppendLine(CString(line));
    CTextChunk& written = *CTextChunk::Insert(*transaction, *place.measure, place.position);
    written.SetTextData(data);
    symbolsBelow[&written] = below;
    return written;
}

void MusicXMLImporter::ReadRehearsal(const CVXXmlElement& element, MeasurePosition place)
{
    const std::string text = OnOneLine(element.text);
    if (text.empty())
        return;
    CTextChunk& mark = *CTextChunk::Insert(*transaction, *place.measure, place.position, tags::Rehearsal);
    mark.SetTextData(TextData(CString(text), CETextStyleMgr::RehearsalStyle));
    score.textStyles.styles[CETextStyleMgr::RehearsalStyle].frame = ReadFrame(element, "square"); // one for all marks
    symbolsBelow[&mark] = false;
}

/// What the file says of all words that say nothing else, and of the staves beside which they stand.
void MusicXMLImporter::ReadUsualFont(const CVXXmlElement& root)
{
    const CVXXmlElement* defaults = root.FindChild("defaults");
    const CVXXmlElement* font = defaults == nullptr ? nullptr : defaults->FindChild("word-font");
    pointsOfWords = font == nullptr ? 0 : ReadDecimal(font->GetAttribute("font-size"));

    constexpr double UsualStaff = 7, TenthsOfStaff = 40; // The height is in millimetres.
    const CVXXmlElement* scaling = defaults == nullptr ? nullptr : defaults->FindChild("scaling");
    const CVXXmlElement* millimetres = scaling == nullptr ? nullptr : scaling->FindChild("millimeters");
    const CVXXmlElement* tenths = scaling == nullptr ? nullptr : scaling->FindChild("tenths");
    if (millimetres == nullptr || tenths == nullptr)
        return;
    const double size = ReadDecimal(millimetres->text) * TenthsOfStaff / ReadDecimal(tenths->text) / UsualStaff *
                        FindLargestStaff(root);
    if (std::isfinite(size) && size > 0)
        sizeOfStaves = size;
}

/// Sizes are those beside the file's staves: the layout fits them to ours.
int32_t MusicXMLImporter::FindStyleOfWords(const CVXXmlElement& words)
{
    constexpr int32_t Smallest = 11, Largest = 24; // pixels, of which an inch has 96
    constexpr double PixelsOfPoint = 96 / 72.0;
    // Beside the small staves of a small page, the usual words get large enough, and headings stay as much larger.
    const double growth = pointsOfWords > 0 && sizeOfStaves < 1
                              ? std::clamp(Smallest / (pointsOfWords * PixelsOfPoint), 1.0, 1 / sizeOfStaves)
                              : 1;
    const std::string_view size = words.GetAttribute("font-size");
    const auto pixels =
        static_cast<int32_t>(std::lround((size.empty() ? pointsOfWords : ReadDecimal(size)) * PixelsOfPoint * growth));
    tagETextStyle style = score.textStyles.GetStyle(CETextStyleMgr::DefaultStyle);
    if (pixels > 0)
        style.font.height = -std::clamp(pixels, Smallest, Largest);
    const std::string_view slant = words.GetAttribute("font-style");
    style.font.italic = slant.empty() ? words.name == "dynamics" : slant == "italic";
    style.font.weight = words.GetAttribute("font-weight") == "bold" ? BoldWeight : 0;
    style.frame = ReadFrame(words, "none");
    const QString family = CString(std::string(words.GetAttribute("font-family"))).ToQString();
    if (!QFont::substitutes(family).isEmpty()) // The program brings such a font along.
        style.font.SetFaceName(family.toStdString().c_str());
    return FindStyle(style);
}

/// Returns the style that looks so, and adds it when there is none yet.
int32_t MusicXMLImporter::FindStyle(const tagETextStyle& wanted)
{
    std::vector<tagETextStyle>& styles = score.textStyles.styles;
    const auto looksSo = [&](const tagETextStyle& style) {
        return style.font.height == wanted.font.height && (style.font.italic != 0) == (wanted.font.italic != 0) &&
               (style.font.weight >= BoldWeight) == (wanted.font.weight >= BoldWeight) && style.frame == wanted.frame &&
               std::string_view(style.font.faceName) == wanted.font.faceName;
    };
    for (size_t i = CETextStyleMgr::FirstOwnStyle; i < styles.size(); ++i) {
        if (looksSo(styles[i]))
            return static_cast<int32_t>(i);
    }
    styles.push_back(wanted);
    styles.back().name = QObject::tr("Words %1").arg(styles.size() - CETextStyleMgr::FirstOwnStyle);
    return static_cast<int32_t>(styles.size()) - 1;
}

} // namespace vx

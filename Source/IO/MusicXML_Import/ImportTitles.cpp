// What an imported file says of the whole piece: its titles, who made it, and who may copy it.

#include "IO/MusicXML_Import/MusicXMLImport.h"
#include "IO/MusicXML_Import/XmlNumbers.h"
#include "IO/MusicXML_Import/XmlTexts.h"
#include "IO/Xml/VXXmlDocument.h"
#include "Score/Edits/WordsForAll.h"
#include "Score/Layout/ETextStyleMgr.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/SourceHeadings.h"

#include <QString>

#include <algorithm>

namespace vx {

using namespace musicxml;

namespace {

constexpr size_t MostSubtitles = 2; // for which there is room

/// The texts that the file prints on its first page, by what they are. Where it says nothing of that, the largest one
/// in the middle is the title, and a name at the right the composer.
class Credits
{
public:
    explicit Credits(const CVXXmlElement& root)
    {
        const CVXXmlElement* defaults = root.FindChild("defaults");
        const CVXXmlElement* page = defaults == nullptr ? nullptr : defaults->FindChild("page-layout");
        pageWidth = page == nullptr ? 0 : ReadNumber(page->GetChildText("page-width")).value_or(0);
        for (const CVXXmlElement& credit : root) {
            if (credit.name != "credit" || ReadNumber(credit.GetAttribute("page")).value_or(1) != 1)
                continue;
            const std::string type(credit.GetChildText("credit-type"));
            std::string text;
            const CVXXmlElement* first = nullptr;
            bool isBelowTitle = false;
            for (const CVXXmlElement& words : credit) {
                if (words.name != "credit-words")
                    continue;
                // A title and the lines below it may share a credit that does not say what it is.
                if (type.empty() && first != nullptr && !words.text.empty() && words.text[0] == '\n' &&
                    (isBelowTitle || words.GetAttribute("font-size") != first->GetAttribute("font-size"))) {
                    isBelowTitle = true;
                    Add(type, text, first);
                    text.clear();
                    first = nullptr;
                }
                first = first == nullptr ? &words : first;
                text += words.text;
            }
            Add(type, text, first);
        }
    }

    std::string Find(std::string_view type) const
    {
        const auto found =
            std::find_if(texts.begin(), texts.end(), [&](const Text& text) { return text.type == type; });
        if (found != texts.end())
            return found->text;
        return type == "title" ? GuessTitle() : type == "composer" ? GuessComposer() : "";
    }

    /// Returns the other lines in the middle of the page's head, such as a subtitle or a dedication.
    std::vector<std::string> FindSubtitles() const
    {
        int64_t highest = 0;
        for (const Text& text : texts)
            highest = std::max(highest, text.GetHeight());
        std::vector<std::string> lines;
        for (const Text& text : texts) {
            const bool isInHead = text.side == "center" && 3 * text.GetHeight() > 2 * highest;
            if ((text.type == "subtitle" || (text.type.empty() && isInHead)) &&
                HasLetters(TextData(CString(text.text), 0)))
                lines.push_back(text.text);
        }
        return lines;
    }

private:
    struct Text
    {
        std::string type;
        std::string text;
        const CVXXmlElement* words;
        std::string_view side;

        int64_t GetHeight() const { return ReadNumber(words->GetAttribute("default-y")).value_or(0); }
        int64_t GetSize() const { return ReadNumber(words->GetAttribute("font-size")).value_or(0); }
    };

    void Add(const std::string& type, const std::string& text, const CVXXmlElement* words)
    {
        if (!IsBlank(text))
            texts.push_back({type, OnOneLine(text), words, FindSide(*words)});
    }

    /// A centred text need not stand in the middle of the page.
    std::string_view FindSide(const CVXXmlElement& words) const
    {
        const std::string_view side =
            words.GetAttribute(words.FindAttribute("justify") == nullptr ? "halign" : "justify");
        const int64_t x = ReadNumber(words.GetAttribute("default-x")).value_or(0);
        return side == "center" && 4 * x > 3 * pageWidth && pageWidth > 0 ? "right" : side;
    }

    std::string GuessTitle() const
    {
        const Text* largest = nullptr;
        for (const Text& text : texts) {
            if (text.type.empty() && text.side == "center" &&
                (largest == nullptr || text.GetSize() > largest->GetSize()))
                largest = &text;
        }
        return largest == nullptr ? "" : largest->text;
    }

    std::string GuessComposer() const
    {
        for (const Text& text : texts) {
            if (text.type.empty() && text.side == "right" && NamesPeopleOrWork(TextData(CString(text.text), 0)))
                return text.text;
        }
        return "";
    }

    int64_t pageWidth = 0;
    std::vector<Text> texts;
};

/// Some programs drop the line break between a name and the years behind it.
std::string WithBlankBeforeYears(std::string text)
{
    const size_t bracket = text.find('(');
    if (bracket != 0 && bracket != std::string::npos && !IsBlank(text[bracket - 1]) &&
        ReadNumber(std::string_view(text).substr(bracket + 1, 4), 1000, 2100))
        text.insert(bracket, " ");
    return text;
}

/// Returns what a title has behind another, such as its opus.
std::string RestBehind(const std::string& title, const std::string& beginning)
{
    return title.substr(std::min(title.find_first_not_of(" ,;:-", beginning.size()), title.size()));
}

bool BeginsWith(const std::string& text, const std::string& beginning)
{
    return !beginning.empty() && text.compare(0, beginning.size(), beginning) == 0;
}

/// Titles in capitals often have wider blanks, too.
bool Contains(const std::string& text, const std::string& part)
{
    const QString words = QString::fromStdString(part).simplified();
    return !words.isEmpty() && QString::fromStdString(text).simplified().contains(words, Qt::CaseInsensitive);
}

} // namespace

/// The larger title is that which the file prints so. Without one, a movement that is only called after its tempo goes
/// below the name of its work.
void MusicXMLImporter::ReadHeader(const CVXXmlElement& root)
{
    const Credits credits(root);
    const std::string printed = credits.Find("title");
    const CVXXmlElement* work = root.FindChild("work");
    std::string title = OnOneLine(root.GetChildText("movement-title"));
    std::string other = work == nullptr ? "" : OnOneLine(work->GetChildText("work-title"));
    const bool namesTempo = IsTextForAll(TextData(CString(title), 0), false);
    if (title.empty() || (!other.empty() && (Contains(printed, other) || (!Contains(printed, title) && namesTempo))))
        std::swap(title, other);
    if (title.empty() || Contains(printed, title)) {
        title = printed;
    }
    else if (other.empty() && BeginsWith(title, printed)) {
        other = RestBehind(title, printed);
        title = printed;
    }
    if (BeginsWith(other, title + ",")) // Other programs print only one of the two.
        other = RestBehind(other, title);
    std::vector<std::string> subtitles = credits.FindSubtitles();
    subtitles.insert(subtitles.begin(), other);
    std::string shown = title;
    for (const std::string& line : subtitles) {
        if (pageTexts.size() == MostSubtitles || line.empty() || line == printed || Contains(shown, line))
            continue;
        pageTexts.push_back({line, FirstPageText::UnderTitle});
        shown += '\n' + line;
    }
    score.title = title;
    std::vector<SourceHeading> sourceHeadings;
    const QStringList printedTitles = QString::fromStdString(shown).split(u'\n');
    for (const char* element : {"work-number", "work-title", "movement-number", "movement-title"}) {
        const CVXXmlElement* parent = element[0] == 'w' ? work : &root;
        const std::string own = parent == nullptr ? "" : OnOneLine(parent->GetChildText(element));
        if (!own.empty())
            sourceHeadings.push_back({QLatin1String(element), QString::fromStdString(own), printedTitles});
    }

    std::string composer;
    std::vector<std::string> rights;
    const auto keepCreator = [&](std::string_view role, const std::string& own, const std::string& shown) {
        const QString element = SourceHeading::Creator + u' ' + QString::fromStdString(std::string(role));
        sourceHeadings.push_back({element, QString::fromStdString(own), {QString::fromStdString(shown)}});
    };
    if (const CVXXmlElement* identification = root.FindChild("identification")) {
        for (const CVXXmlElement& child : *identification) {
            const std::string own = OnOneLine(child.text);
            const std::string text = WithBlankBeforeYears(own);
            if (text.empty())
                continue;
            const std::string_view role = child.GetAttribute("type");
            const bool isComposer = role == "composer" && composer.empty();
            if (child.name == "creator" && (text != own || !isComposer))
                keepCreator(role, own, text);
            if (child.name == "rights")
                rights.push_back(text);
            else if (child.name == "creator" && isComposer)
                composer = text;
            else if (child.name == "creator")
                AddPerson(text, role);
        }
    }
    score.composer = composer.empty() ? credits.Find("composer") : composer;
    if (pageTexts.empty() || pageTexts.back().place != FirstPageText::BesideComposer) {
        for (const char* author : {"lyricist", "poet"}) {
            if (const std::string text = credits.Find(author); !text.empty()) {
                AddPerson(text);
                keepCreator("lyricist", text, text);
            }
        }
    }
    KeepSourceHeadings(score, sourceHeadings);
    if (const std::string text = credits.Find("rights"); rights.empty() && !text.empty())
        rights.push_back(text);
    for (const std::string& text : rights)
        pageTexts.push_back({text, FirstPageText::Foot});
    part->showTitle = !score.title.IsEmpty();
    part->showComposer = !score.composer.IsEmpty() || !pageTexts.empty(); // These share its line.
}

/// Two names have room beside the composer's. Others, and whole sentences, go to the foot of the page, as do those who
/// have only made the file.
void MusicXMLImporter::AddPerson(const std::string& text, std::string_view role)
{
    constexpr size_t LongestName = 45, MostNames = 2;
    const auto count = std::count_if(pageTexts.begin(), pageTexts.end(), [](const NamedText& other) {
        return other.place == FirstPageText::BesideComposer;
    });
    const bool hasRoom =
        text.size() <= LongestName && static_cast<size_t>(count) < MostNames && role != "encoder" && role != "editor";
    pageTexts.push_back({text, hasRoom ? FirstPageText::BesideComposer : FirstPageText::Foot});
}

/// When the pages are laid out.
void MusicXMLImporter::WritePageTexts()
{
    const auto subtitles = std::count_if(pageTexts.begin(), pageTexts.end(),
                                         [](const NamedText& text) { return text.place == FirstPageText::UnderTitle; });
    const int32_t heights[] = {subtitles > 1 ? 12 : 16, 14, 10}; // of the letters, by the place: in 96ths of an inch
    std::vector<FirstPageText> texts;
    for (const auto& [text, place] : pageTexts) {
        tagETextStyle style = score.textStyles.GetStyle(CETextStyleMgr::DefaultStyle);
        style.font.height = -heights[place];
        texts.push_back({TextData(CString(text), FindStyle(style)), place});
    }
    AddToFirstPage(*transaction, *part, texts);
}

} // namespace vx

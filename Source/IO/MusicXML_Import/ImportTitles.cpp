// What an imported file says of the whole piece: its titles, who made it, and who may copy it.

#include "IO/MusicXML_Import/MusicXMLImport.h"

#include "Framework/Core/ProductTitle.h"
#include "IO/MusicXML_Import/XmlNumbers.h"
#include "IO/MusicXML_Import/XmlTexts.h"
#include "IO/Xml/VXXmlDocument.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Edits/LinesOnPages.h"
#include "Score/Edits/WordsForAll.h"
#include "Score/Layout/ETextStyleMgr.h"
#include "Score/Layout/Movements.h"
#include "Score/Layout/StaffSizes.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/SourceHeadings.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <QRegularExpression>
#include <QString>

#include <algorithm>
#include <cmath>

namespace vx {

using namespace musicxml;

namespace {

constexpr size_t MostSubtitles = 2; // for which there is room

/// Titles in capitals often have wider blanks, too.
bool Contains(const std::string& text, const std::string& part)
{
    const QString words = QString::fromStdString(part).simplified();
    return !words.isEmpty() && QString::fromStdString(text).simplified().contains(words, Qt::CaseInsensitive);
}

/// More than two lines are a list, as that of the words of another language.
std::string ListOnOneLine(std::string_view text)
{
    const std::vector<std::string> lines = SplitLines(text);
    std::string all;
    for (const std::string& line : lines)
        all += (all.empty() ? "" : lines.size() > 2 ? " / " : " ") + line;
    return all;
}

/// A credit may name several people, each on a line. A name may also go on in the next line, and so may a sentence.
bool BeginsAnotherName(const std::string& line, const std::string& before)
{
    static const QRegularExpression unfinished(QStringLiteral("(\\b(by|von|par|and|und|et)|[,:&])$"),
                                               QRegularExpression::CaseInsensitiveOption);
    static const QRegularExpression severalWords(QStringLiteral("^\\p{Lu}\\S*\\s+\\p{L}")); // "Op. 5" is no name.
    static const QRegularExpression capital(QStringLiteral("^\\p{Lu}"));
    const TextData text(CString(line), 0);
    const QString words = QString::fromStdString(line);
    if (unfinished.match(QString::fromStdString(before)).hasMatch())
        return false;
    return NamesArranger(text) || (severalWords.match(words).hasMatch() && NamesPeopleOrWork(text)) ||
           (capital.match(words).hasMatch() && NamesArranger(TextData(CString(before), 0)));
}

/// A page may call somebody "Joe" whom the file calls "Joseph".
bool AreSamePerson(const std::string& a, const std::string& b)
{
    const auto lastName = [](const std::string& name) { return name.substr(name.rfind(' ') + 1); };
    return !a.empty() && !b.empty() && a.front() == b.front() && lastName(a) == lastName(b);
}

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
        const CVXXmlElement* identification = root.FindChild("identification");
        rights = identification == nullptr ? "" : OnOneLine(identification->GetChildText("rights"));
        for (const CVXXmlElement& credit : root) {
            if (credit.name != "credit" || ReadNumber(credit.GetAttribute("page")).value_or(1) != 1)
                continue;
            const std::string type(credit.GetChildText("credit-type"));
            std::string text;
            const CVXXmlElement* place = credit.FindChild("credit-words"); // The others follow the first.
            const CVXXmlElement* first = nullptr;
            bool isBelowTitle = false;
            for (const CVXXmlElement& words : credit) {
                if (words.name != "credit-words")
                    continue;
                const bool hasSize = words.FindAttribute("font-size") != nullptr;
                // A title and the lines below it may share a credit that does not say what it is. The line break is
                // at the start of the next text, or at the end of the one before.
                const bool isOnNewLine = !words.text.empty() && (words.text.front() == '\n' ||
                                                                 (hasSize && !text.empty() && text.back() == '\n'));
                if (type.empty() && first != nullptr && isOnNewLine &&
                    (isBelowTitle || words.GetAttribute("font-size") != first->GetAttribute("font-size"))) {
                    isBelowTitle = true;
                    Add(type, text, first, place);
                    text.clear();
                    first = nullptr;
                }
                const bool isApart =
                    text.empty() || words.text.empty() || IsBlank(text.back()) || IsBlank(words.text.front());
                text += isApart || hasSize ? "" : " "; // Within a word, a letter may be larger than the others.
                first = first == nullptr ? &words : first;
                text += words.text;
            }
            Add(type, text, first, place);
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

    /// Returns the lines in the middle of the page's head, such as a title, a subtitle and a dedication. The largest
    /// one comes first: what the file calls the title may be the collection that a song is from.
    std::vector<std::string> FindHeadings() const
    {
        const std::string title = Find("title");
        std::vector<const Text*> lines;
        for (const Text& text : texts) {
            if (text.text == title || text.type == "subtitle" ||
                (text.type.empty() && text.side == "center" && IsInHead(text) && HasLetters(text.GetData())))
                lines.push_back(&text);
        }
        auto first = std::find_if(lines.begin(), lines.end(), [&](const Text* line) { return line->text == title; });
        for (auto line = lines.begin(); line != lines.end(); ++line) {
            if (first == lines.end() || ((*first)->GetSize() > 0 && (*line)->GetSize() > (*first)->GetSize()))
                first = line;
        }
        if (first != lines.end())
            std::rotate(lines.begin(), first, std::next(first));
        std::vector<std::string> headings;
        for (const Text* line : lines)
            headings.push_back(line->text);
        return headings;
    }

    /// Returns whether a line precedes the title in its credit, as a dedication does.
    bool IsAboveTitle(const std::string& line, const std::string& title) const
    {
        const auto find = [&](const std::string& words) {
            return std::find_if(texts.begin(), texts.end(), [&](const Text& text) { return text.text == words; });
        };
        const auto above = find(line), below = find(title);
        return above < below && below != texts.end() && above->place == below->place;
    }

    /// Returns the line that prints the composer, often with more than the name that the file has for its lists.
    std::string FindLineOfComposer(const std::string& name) const
    {
        for (const Text& text : texts) {
            if (text.type == "composer" || (text.type.empty() && text.side == "right" &&
                                            (Contains(text.text, name) || AreSamePerson(text.text, name))))
                return text.text;
        }
        return "";
    }

    /// Returns the names at both sides of the page's head of which the file does not say what they are.
    std::vector<std::string> FindNames() const
    {
        std::vector<std::string> names;
        for (const Text& text : texts) {
            const bool isName = text.type.empty() && (text.side == "left" || text.side == "right") && IsInHead(text) &&
                                NamesPeopleOrWork(text.GetData()) && !NamesPlayer(text.GetData());
            if (isName || text.type == AnotherName)
                names.push_back(text.text);
        }
        return names;
    }

    /// Returns what the pages say below their music, such as how an instrument sounds or what its words mean.
    std::vector<std::string> FindRemarks(const CVXXmlElement& root) const
    {
        std::vector<std::string> remarks;
        for (const CVXXmlElement& credit : root) {
            const CVXXmlElement* place = credit.name == "credit" ? credit.FindChild("credit-words") : nullptr;
            if (place == nullptr || place->FindAttribute("default-y") == nullptr || IsInHead(HeightOf(*place)) ||
                !credit.GetChildText("credit-type").empty())
                continue;
            std::string text;
            for (const CVXXmlElement& words : credit)
                text += words.name == "credit-words" ? words.text : std::string_view();
            const std::string remark = ListOnOneLine(text);
            if (HasLetters(TextData(CString(remark), 0)) && !NamesOwner(remark))
                remarks.push_back(remark);
        }
        return remarks;
    }

private:
    static constexpr std::string_view AnotherName = "another name"; ///< the type of those below the first of a credit

    static int64_t HeightOf(const CVXXmlElement& words)
    {
        return ReadNumber(words.GetAttribute("default-y")).value_or(0);
    }

    struct Text
    {
        std::string type;
        std::string text;
        const CVXXmlElement* words;
        const CVXXmlElement* place; ///< the words that say where it stands
        std::string_view side;

        int64_t GetHeight() const { return HeightOf(*place); }
        int64_t GetSize() const { return ReadNumber(words->GetAttribute("font-size")).value_or(0); }
        TextData GetData() const { return TextData(CString(text), 0); }
    };

    void Add(const std::string& type, const std::string& text, const CVXXmlElement* words, const CVXXmlElement* place)
    {
        const std::string line = OnOneLine(text);
        const bool isOwned = type.empty() && NamesOwner(line);
        if (line.empty())
            return;
        const std::string_view side = FindSide(*place);
        const bool mayNameSeveral = !isOwned && (side == "left" || side == "right") && type != "title" &&
                                    type != "subtitle" && type != "rights";
        if (!mayNameSeveral) {
            texts.push_back({isOwned ? "rights" : type, line, words, place, side});
            return;
        }
        std::string before;
        for (const std::string& part : SplitLines(text)) {
            if (before.empty() || BeginsAnotherName(part, before))
                texts.push_back({before.empty() ? type : std::string(AnotherName), part, words, place, side});
            else
                texts.back().text += ' ' + part;
            before = part;
        }
    }

    bool NamesOwner(const std::string& line) const
    {
        return Contains(line, "©") || Contains(line, "copyright") || line == rights;
    }

    bool IsInHead(const Text& text) const { return IsInHead(text.GetHeight()); }
    bool IsInHead(int64_t height) const
    {
        int64_t highest = 0;
        for (const Text& other : texts)
            highest = std::max(highest, other.GetHeight());
        return 3 * height > 2 * highest;
    }

    /// A centred text need not stand in the middle of the page.
    std::string_view FindSide(const CVXXmlElement& words) const
    {
        const std::string_view side =
            words.GetAttribute(words.FindAttribute("justify") == nullptr ? "halign" : "justify");
        const int64_t x = ReadNumber(words.GetAttribute("default-x")).value_or(pageWidth / 2);
        const bool isCentred = side == "center" && pageWidth > 0;
        return isCentred && 4 * x > 3 * pageWidth ? "right" : isCentred && 4 * x < pageWidth ? "left" : side;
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
            if (text.type.empty() && text.side == "right" && NamesPeopleOrWork(text.GetData()))
                return text.text;
        }
        return "";
    }

    int64_t pageWidth = 0;
    std::string rights; ///< as the file tells of them beside its page
    std::vector<Text> texts;
};

/// Returns the lines of a text that is too long for one, each as long as it may be.
std::vector<std::string> BreakIntoLines(std::string text, size_t longest)
{
    std::vector<std::string> lines;
    while (text.size() > longest) {
        const size_t blank = text.rfind(' ', longest);
        const size_t end = blank == std::string::npos || blank == 0 ? text.size() : blank;
        lines.push_back(text.substr(0, end));
        text = Trim(std::string_view(text).substr(end));
    }
    lines.push_back(text);
    return lines;
}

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

/// Returns the title and up to two lines below it. What the file prints above the music is right, and its own titles
/// complete it where they name the same piece. Where nothing is printed, a movement that is only called after its tempo
/// goes below the name of its work.
std::vector<std::string> ChooseTitles(const CVXXmlElement& root, const Credits& credits)
{
    const CVXXmlElement* work = root.FindChild("work");
    std::string title = OnOneLine(root.GetChildText("movement-title"));
    std::string other = work == nullptr ? "" : OnOneLine(work->GetChildText("work-title"));
    std::vector<std::string> lines = credits.FindHeadings();
    if (lines.empty()) {
        if (title.empty() || (!other.empty() && IsTextForAll(TextData(CString(title), 0), false)))
            std::swap(title, other);
        if (BeginsWith(other, title + ",")) // Other programs print only one of the two.
            other = RestBehind(other, title);
        lines = {title, other};
    }
    else {
        const std::string headline = lines.front();
        std::string printed;
        for (const std::string& line : lines)
            printed += line + '\n';
        const auto isPrinted = [&](const std::string& own) {
            return Contains(printed, own) || Contains(own, headline);
        };
        const std::string number = OnOneLine(root.GetChildText("movement-number"));
        const bool hasNumber = std::find(lines.begin(), lines.end(), number) != lines.end();
        const bool hasWork = isPrinted(other);
        // Ours has other titles only for the lists of other programs.
        const CVXXmlElement* identification = root.FindChild("identification");
        const CVXXmlElement* encoding = identification == nullptr ? nullptr : identification->FindChild("encoding");
        const bool isOurs = encoding != nullptr && encoding->GetChildText("software") == ProductTitle;
        if (isPrinted(title) && !hasWork && !isOurs)
            lines.push_back(other);
        else if ((hasWork || hasNumber) && !isPrinted(title) && !isOurs)
            lines.push_back(title);
    }

    std::vector<std::string> chosen = {lines.front()};
    std::string shown = lines.front();
    for (const std::string& line : lines) {
        if (chosen.size() > MostSubtitles || !HasLetters(TextData(CString(line), 0)) || Contains(shown, line))
            continue;
        chosen.push_back(line);
        shown += '\n' + line;
    }
    return chosen;
}

/// As "Copyright ©" does, which some programs write without a name.
bool NamesNobody(const std::string& rights)
{
    return QString::fromStdString(rights)
        .remove(QStringLiteral("copyright"), Qt::CaseInsensitive)
        .remove(u'\u00A9')
        .trimmed()
        .isEmpty();
}

/// Some programs centre a name at the left edge of the page. It is no subtitle.
bool NamesCreator(const CVXXmlElement& root, const std::string& text)
{
    const CVXXmlElement* identification = root.FindChild("identification");
    if (identification == nullptr)
        return false;
    for (const CVXXmlElement& child : *identification) {
        if (child.name == "creator" && OnOneLine(child.text) == text)
            return true;
    }
    return false;
}

} // namespace

/// Reads what stands before the parts of a file. What the page prints of it and what the file has for its lists say the
/// same in different words.
class MusicXMLImporter::HeaderReader
{
public:
    HeaderReader(const CVXXmlElement& root, const PageFormat& page)
        : root(root), credits(root), lettersInLine(page.GetContentWidth() / FindSizeForPaper(page) / WidthOfLetter)
    {
        ReadTitles();
        if (const CVXXmlElement* identification = root.FindChild("identification"))
            ReadIdentification(*identification);
        ChooseComposer();
        AddAuthors();
        AddOtherNames();
        MoveLongNamesToFoot();
        if (rights.empty())
            AddRights(credits.Find("rights"));
        AddRemarks();
        for (const std::string& text : rights)
            texts.push_back({text, FirstPageText::Foot});
    }

    const std::string& GetTitle() const { return title; }
    const std::string& GetComposer() const { return composer; }
    const std::vector<NamedText>& GetTexts() const { return texts; } ///< All others that the first page shows.
    const std::vector<SourceHeading>& GetOwnWords() const { return ownWords; }

private:
    void ReadTitles()
    {
        const std::vector<std::string> titles = ChooseTitles(root, credits);
        title = titles.front();
        QStringList printed;
        for (const std::string& line : titles) {
            if (!printed.isEmpty() && NamesCreator(root, line))
                continue;
            if (!printed.isEmpty())
                texts.push_back(
                    {line, credits.IsAboveTitle(line, title) ? FirstPageText::AboveTitle : FirstPageText::UnderTitle});
            printed.push_back(QString::fromStdString(line));
        }
        const CVXXmlElement* work = root.FindChild("work");
        for (const char* element : {"work-number", "work-title", "movement-number", "movement-title"}) {
            const CVXXmlElement* parent = element[0] == 'w' ? work : &root;
            const std::string own = parent == nullptr ? "" : OnOneLine(parent->GetChildText(element));
            if (!own.empty())
                ownWords.push_back({QLatin1String(element), QString::fromStdString(own), printed});
        }
    }

    void ReadIdentification(const CVXXmlElement& identification)
    {
        for (const CVXXmlElement& child : identification) {
            if (child.name == "creator")
                ReadCreator(child);
            if (child.name != "rights")
                continue;
            for (const QString& line : QString::fromStdString(std::string(child.text)).split(u'\n'))
                AddRights(WithBlankBeforeYears(OnOneLine(line.toStdString())));
        }
    }

    void ReadCreator(const CVXXmlElement& creator)
    {
        const std::string own = OnOneLine(creator.text);
        const std::string text = WithBlankBeforeYears(own);
        const std::string_view role = creator.GetAttribute("type");
        if (text.empty() || (role.empty() && text == composer))
            return;
        if (role == "composer" && composer.empty()) {
            composer = text;
            ownComposer = own;
            return;
        }
        KeepCreator(role, own, text);
        AddPerson(text, role);
    }

    /// The page often has more than the name.
    void ChooseComposer()
    {
        if (composer.empty())
            composer = credits.Find("composer");
        else if (const std::string line = credits.FindLineOfComposer(composer); !line.empty() && !NamesOthers(line))
            composer = line;
        if (!ownComposer.empty() && composer != ownComposer)
            KeepCreator("composer", ownComposer, composer);
    }

    void AddAuthors()
    {
        if (!texts.empty() && texts.back().place == FirstPageText::BesideComposer)
            return;
        for (const char* author : {"lyricist", "poet"}) {
            if (const std::string text = credits.Find(author); !text.empty()) {
                AddPerson(text);
                KeepCreator("lyricist", text, text);
            }
        }
    }

    void AddOtherNames()
    {
        for (const std::string& name : credits.FindNames()) {
            if (Contains(name, composer) || Contains(composer, name) || NamesOthers(name))
                continue;
            AddPerson(name);
            if (NamesArranger(TextData(CString(name), 0)))
                KeepCreator("arranger", name, name);
        }
    }

    /// The margin below the music has room for two lines; more would be printed over the last staff. What is left goes
    /// to the next page.
    void AddRemarks()
    {
        constexpr size_t MostLines = 2, LongestLine = 100;
        const auto isFoot = [](const NamedText& text) { return text.place == FirstPageText::Foot; };
        std::vector<size_t> feet = {rights.size() + size_t(std::count_if(texts.begin(), texts.end(), isFoot))};
        for (const std::string& remark : credits.FindRemarks(root)) {
            const bool isInRights = std::any_of(rights.begin(), rights.end(), [&](const std::string& line) {
                return Contains(line, remark) || Contains(remark, line);
            });
            const std::vector<std::string> lines = BreakIntoLines(remark, LongestLine);
            if (isInRights || NamesOthers(remark) || Contains(title, remark) || Contains(composer, remark) ||
                lines.size() > MostLines)
                continue;
            const auto hasRoom = [&](size_t used) { return used + lines.size() <= MostLines; };
            auto foot = std::find_if(feet.begin(), feet.end(), hasRoom);
            if (foot == feet.end())
                foot = feet.insert(foot, 0);
            *foot += lines.size();
            for (const std::string& line : lines)
                texts.push_back({line, FirstPageText::Foot, static_cast<size_t>(foot - feet.begin())});
        }
    }

    static constexpr double WidthOfLetter = 1.73 * UnitsPerMillimetre; // on usual paper

    void MoveLongNamesToFoot()
    {
        constexpr double SizeOfComposer = 4 / 3.; // times the other letters
        for (NamedText& name : texts) {
            const double length = static_cast<double>(name.text.size()) + SizeOfComposer * composer.size();
            if (name.place == FirstPageText::BesideComposer && length > lettersInLine)
                name.place = FirstPageText::Foot;
        }
    }

    /// Two names have room beside the composer's. Others, and whole sentences, go to the foot of the page, as do those
    /// who have only made the file.
    void AddPerson(const std::string& text, std::string_view role = {})
    {
        constexpr size_t LongestName = 45, LongestFirstName = 70, MostNames = 2;
        constexpr std::string_view MakersOfFiles[] = {"encoder", "editor", "engraver", "transcriber", "copyist"};
        const bool madeFile =
            std::find(std::begin(MakersOfFiles), std::end(MakersOfFiles), role) != std::end(MakersOfFiles);
        const auto count = std::count_if(texts.begin(), texts.end(), [](const NamedText& other) {
            return other.place == FirstPageText::BesideComposer;
        });
        const bool hasRoom = text.size() <= (count == 0 ? LongestFirstName : LongestName) &&
                             static_cast<size_t>(count) < MostNames && !madeFile;
        texts.push_back({text, hasRoom ? FirstPageText::BesideComposer : FirstPageText::Foot});
    }

    void AddRights(const std::string& text)
    {
        if (NamesNobody(text)) // or empty
            return;
        rights.push_back(text);
        ownWords.push_back({SourceHeading::Rights, QString::fromStdString(text), {QString::fromStdString(text)}});
    }

    void KeepCreator(std::string_view role, const std::string& own, const std::string& shown)
    {
        const QString element = SourceHeading::Creator + u' ' + QString::fromStdString(std::string(role));
        ownWords.push_back({element, QString::fromStdString(own), {QString::fromStdString(shown)}});
    }

    bool NamesOthers(const std::string& line) const
    {
        return std::any_of(texts.begin(), texts.end(), [&](const NamedText& other) {
            return Contains(line, other.text) || Contains(other.text, line) || AreSamePerson(line, other.text);
        });
    }

    const CVXXmlElement& root;
    const Credits credits;
    const double lettersInLine; ///< between the margins
    std::string title;
    std::string composer;
    std::string ownComposer; ///< as the file has the name for its lists
    std::vector<std::string> rights;
    std::vector<NamedText> texts;
    std::vector<SourceHeading> ownWords;
};

void MusicXMLImporter::ReadHeader(const CVXXmlElement& root)
{
    const CVXXmlElement* defaults = root.FindChild("defaults");
    const CVXXmlElement* page = defaults == nullptr ? nullptr : defaults->FindChild("page-layout");
    widthOfPages = page == nullptr ? 0 : double(ReadNumber(page->GetChildText("page-width")).value_or(0));
    const HeaderReader header(root, part->pageSetup.GetPageFormat(0));
    score.title = header.GetTitle();
    score.composer = header.GetComposer();
    pageTexts = header.GetTexts();
    KeepSourceHeadings(score, header.GetOwnWords());
    part->showTitle = !score.title.IsEmpty();
    part->showComposer = !score.composer.IsEmpty() || !pageTexts.empty(); // These share its line.
}

// The pieces that follow the first one

/// Whether the words of a direction stand as high as titles where a piece may begin behind another.
bool MusicXMLImporter::StandsOverLaterPiece(const Direction& direction) const
{
    constexpr int64_t LeastHeight = 80;  // tenths, as CTextChunk::StandsInHeader asks
    constexpr int64_t LeastOfSmall = 45; // Small letters stand lower, but perhaps beside the first note.
    constexpr int64_t Aside = 100;
    const CVXXmlElement* type = direction.element.FindChild("direction-type");
    const CVXXmlElement* words = type == nullptr ? nullptr : type->FindChild("words");
    const CBarlineChunk& barline = *measure.bar->GetStartBarline();
    const bool isSmall =
        words != nullptr && (std::abs(ReadNumber(words->GetAttribute("relative-x")).value_or(0)) >= Aside ||
                             NamesPeopleOrWork(TextData(CString(std::string(words->text)), 0)));
    return words != nullptr && direction.time == 0 && direction.tempo == 0 && !measure.bar->IsFirstInPart() &&
           direction.jump == CJumpChunk::None &&
           (barline.GetKind() > CBarlineChunk::Double || !barline.GetJumps().empty()) &&
           ReadNumber(words->GetAttribute("default-y")).value_or(0) >= (isSmall ? LeastOfSmall : LeastHeight);
}

void MusicXMLImporter::ReadHeadingOfPiece(const Direction& direction, const std::string& words)
{
    constexpr int SmallestTitle = 18;     // points, on usual paper
    constexpr double RoomOfClef = 108;    // tenths from the margin to the first note, as it is usual
    constexpr double NearlyAsLarge = 1.5; // 96ths of an inch, by which a reader may round small letters
    const PageFormat page = part->pageSetup.GetPageFormat(0);
    const double size = FindSizeForPaper(page);
    const double firstNote = RoomOfClef + widthOfPages * page.leftMargin / page.width;
    const CVXXmlElement& first = *direction.element.FindChild("direction-type")->FindChild("words");
    const auto x = ReadNumber(first.GetAttribute("relative-x"));
    const bool isTitle = ReadDecimal(first.GetAttribute("font-size")) >= std::floor(SmallestTitle * size);
    CTextChunk& text = ReadText(direction.element, words, direction.place);
    const FontDescription& font = score.textStyles.GetStyle(text.GetTextData().styleIndex).font;
    const FontDescription& ofComposer = score.textStyles.GetStyle(CETextStyleMgr::ComposerStyle).font;
    const bool looksLikeComposer = std::abs(font.height - ofComposer.height * size) < NearlyAsLarge &&
                                   font.italic == ofComposer.italic && font.weight == ofComposer.weight;
    headingsOfPieces[measure.bar].push_back(
        {&text, isTitle, x && widthOfPages > 0 ? std::optional((firstNote + double(*x)) / widthOfPages) : std::nullopt,
         looksLikeComposer ? CETextStyleMgr::ComposerStyle : text.GetTextData().styleIndex});
}

/// Without a title the words are those of the music.
void MusicXMLImporter::ChooseHeadingsOfPieces()
{
    for (auto piece = headingsOfPieces.begin(); piece != headingsOfPieces.end();) {
        std::vector<HeadingOfPiece>& headings = piece->second;
        const CMeasure* firstStaff = piece->first->GetFirstVisibleMeasure();
        headings.erase(std::remove_if(headings.begin(), headings.end(),
                                      [&](const auto& heading) { return heading.text->GetMeasure() != firstStaff; }),
                       headings.end());
        const auto sizeOf = [&](const HeadingOfPiece& heading) {
            return -score.textStyles.GetStyle(heading.text->GetTextData().styleIndex).font.height;
        };
        int32_t largest = 0;
        for (const HeadingOfPiece& heading : headings)
            largest = std::max(largest, heading.isTitle ? sizeOf(heading) : 0);
        if (largest == 0) {
            piece = headingsOfPieces.erase(piece);
            continue;
        }
        for (HeadingOfPiece& heading : headings) {
            heading.isTitle &= sizeOf(heading) == largest; // On small paper names may be nearly as large.
            heading.style = heading.isTitle ? CETextStyleMgr::TitleStyle : heading.style;
        }
        for (const HeadingOfPiece& heading : headings) {
            heading.text->SetPitchWithUndo(*transaction, HeightAt(30));
            heading.text->SetStyleWithUndo(*transaction, heading.isTitle ? CETextStyleMgr::TitleStyle
                                                                         : CETextStyleMgr::ComposerStyle);
        }
        ++piece;
    }
    for (const auto& bar : part->GetSystemManager().GetSystems()) {
        if (BeginsMovement(*bar))
            bar->StopAnnouncing(*transaction);
    }
}

/// They need room on pages that have just been filled.
void MusicXMLImporter::PlaceHeadingsOfPieces()
{
    if (headingsOfPieces.empty())
        return;
    for (const auto& [bar, headings] : headingsOfPieces)
        PlaceHeadingsOfPiece(*transaction, *part, *bar, headings);
    ShareGapsOfPages(*transaction, *part);
    DropBreaksBehindOverflow(*transaction, *part);
}

/// When the pages are laid out.
void MusicXMLImporter::WritePageTexts()
{
    const auto subtitles = std::count_if(pageTexts.begin(), pageTexts.end(),
                                         [](const NamedText& text) { return text.place == FirstPageText::UnderTitle; });
    constexpr int32_t Smallest = 8;                                  // of the letters, in 96ths of an inch
    const int32_t heights[] = {subtitles > 1 ? 12 : 16, 14, 10, 14}; // by the place, on usual paper
    const double size = FindSizeForPaper(part->pageSetup.GetPageFormat(0));
    std::vector<FirstPageText> texts;
    std::vector<std::vector<TextData>> feet(part->GetPages().size()); // of the pages behind the first
    for (const auto& [text, place, page] : pageTexts) {
        tagETextStyle style = score.textStyles.GetStyle(CETextStyleMgr::DefaultStyle);
        style.font.height = -std::max(static_cast<int32_t>(std::lround(heights[place] * size)), Smallest);
        const TextData data(CString(text), FindStyle(style));
        if (page == 0)
            texts.push_back({data, place});
        else if (page < feet.size())
            feet[page].push_back(data);
    }
    AddToFirstPage(*transaction, *part, texts);
    for (size_t page = 1; page < feet.size(); ++page)
        AddToFoot(*transaction, *part->GetPages()[page], feet[page]);
}

} // namespace vx

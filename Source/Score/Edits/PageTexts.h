#pragma once

#include "Framework/Core/Geometry.h"
#include "Score/Chunks/Signs/TextData.h"
#include "Score/Edits/TextsOfPage.h"
#include "Score/Layout/DocumentPageSetup.h"
#include "Score/ScoreUnits.h"

#include <cstddef>
#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <vector>

namespace vx {

class CEditTransaction;
class CETextStyleMgr;
class CMeasure;
class CPart;
class CScore;
class CScoreDocument;
class CStaff;
class CSystem;
class CTextChunk;
class ScorePage;
class StaffLine;
class SystemLine;

// An edit takes the least of these that does:
// - KeepPageTexts, when it moves lines or takes staves out;
// - PlacesOfTitles, when bars get other widths or heights, but stay on their pages (PlacesOfAllTitles for all parts);
// - PageTexts, when the part is laid out anew. PageRefill has it for edits that bring bars or take some.
// For letters of another size there is KeepSidesOfPageTexts, and KeepFeet for headings that the page prints itself.

/// Where a text stands between the margins of its page.
struct PlaceInWidth
{
    enum Side
    {
        Left,
        Middle,
        Right
    };
    Side side;
    int32_t x; ///< How far that side of the text lies from the same side of the music.
};

/// Where a text stands among the title and the composer of a piece.
enum class LevelInHead
{
    BesideNames,
    OverComposer, ///< under the title
    AboveTitle
};

/// Returns whether a line that begins a later piece has its title over it, and not only the name of a movement.
bool BeginsWithTitle(const SystemLine& line);
/// Returns the room that the title of a later piece needs above the first staff of its line when another line stands
/// above that, or 0 without one.
int32_t FindRoomOfTitle(const SystemLine& line);

/// The titles and names over the later pieces of a part hang on bars of their first lines. They go with these to other
/// pages, but keep their places between the margins when the bars get other widths or leave the line.
class TitlesOfLaterPieces
{
public:
    TitlesOfLaterPieces() = default;
    explicit TitlesOfLaterPieces(const CPart& part); ///< The part must be paginated, here and below.
    bool IsEmpty() const { return places.empty(); }
    /// Writes the title and the composer that the first page prints over a bar, which may be that of a copy.
    std::vector<CTextChunk*> WriteOutTitle(CEditTransaction& transaction, const CPart& part, const CSystem& bar);
    /// For the copy of a text at the head of the first page: it hangs on the first bar of its piece from now on.
    void TakeFromPage(CEditTransaction& transaction, const PlacedText& original, CTextChunk& copy);
    bool Have(int32_t text) const { return places.count(text) != 0; } ///< by its id
    /// For a copy of the part, whose texts have other ids. Returns null for words that stand over none of the pieces.
    const PlaceInWidth* FindPlaceOf(const TextData& words) const;
    /// A title that was clear of the line above it is so afterwards. It may paginate.
    void PutBack(CEditTransaction& transaction, CPart& part) const;
    /// It stands at least as high as given.
    CTextChunk& Add(CEditTransaction& transaction, CMeasure& measure, const TextData& heading, PlaceInWidth place,
                    int32_t height = 0);
    /// The texts have been copied to another place or part, each over the first bar of its piece. They stood on each
    /// other until now, and may have made way.
    void PlaceCopies(CEditTransaction& transaction, CPart& part) const;
    /// For letters or staves that have got another size: a title that reaches a name now stands above it, and both
    /// above the music. It paginates.
    void KeepApart(CEditTransaction& transaction, CPart& part) const;
    /// Before that: names that stood beside each other do so again, and a title comes as near to them as it may.
    void CloseUp(CEditTransaction& transaction, CPart& part) const;

private:
    struct Heading
    {
        PlaceInWidth place;
        TextData words;
        bool reachesOut = false;                      ///< see FindReachOut
        bool reachesMusic = false;                    ///< below it
        std::optional<int32_t> height = std::nullopt; ///< over its staff, for one that was written anew
        bool wasFirstOnPage = false;
        LevelInHead level = LevelInHead::BesideNames;
    };
    /// When its staff has gone, another one has got a copy. Returns null for any other text.
    const Heading* Find(const CTextChunk& text) const;
    void MakeRoom(CEditTransaction& transaction, CPart& part) const;
    void KeepOffMusic(CEditTransaction& transaction, const CPart& part) const;

    std::map<int32_t, Heading> places; ///< by the ids of the texts
};

/// The texts at the head and at the foot of a part's first page, such as title, composer and copyright, while the part
/// is laid out anew. They hang on bars like all texts, and would go with these into the midst of the music.
class PageTexts
{
public:
    /// Takes them out of a part that is paginated.
    PageTexts(CEditTransaction& transaction, CPart& part);

    /// For letters that are about to become larger or smaller: the texts need more room then, or less.
    void ScaleLetters(CEditTransaction& transaction, CPart& part, int percent);
    /// Puts them back where they stood on the paper, and paginates the part.
    void PutBack(CEditTransaction& transaction, CPart& part) const;
    /// Another piece will begin the part. Those of the head go with the former first one, which begins with this
    /// measure.
    void GiveHeadTo(CEditTransaction& transaction, CMeasure& measure, TitlesOfLaterPieces& titles);
    /// Puts only those of the head above a staff, and makes room for them. When others stand above it, they are about
    /// to go. Paginate afterwards.
    void PutHead(CEditTransaction& transaction, StaffLine& staffLine) const;
    /// The same for a piece that follows others. A movement under the title of the first one has only the texts that
    /// do not stand there already; another song keeps the name of its composer.
    void PutHeadOfMovement(CEditTransaction& transaction, StaffLine& staffLine, const PageTexts& first) const;
    /// Once a movement that follows others has its place: its texts stand as far to the left or right as they did.
    void AlignHeadOfMovement(CEditTransaction& transaction, const CPart& part) const;
    /// Returns where these words stood among the title and the composer that the page itself prints, or the lowest
    /// level for others.
    LevelInHead FindLevel(const TextData& words) const;
    /// Only those. When they come to another score, it gets their styles.
    void PutFoot(CEditTransaction& transaction, const ScorePage& page,
                 const CETextStyleMgr* formerStyles = nullptr) const;
    /// Returns how far the foot will reach into the music of a page whose lower margin is too narrow for it.
    int32_t FindRoomOfFoot(const PageFormat& format) const;
    /// For other paper: what is too wide for it goes on in another line. Titles get smaller letters instead.
    void FitToPaper(const CPart& part, const PageFormat& format);
    /// For other margins, between which a name at the left or right would reach the title or the composer beside it: it
    /// goes on in another line, too, where that has room. Texts that would meet, as "Name:" and "Date:", share their
    /// line.
    void KeepNamesApart(const CPart& part, const PageFormat& format);
    /// For letters or paper of another size, on which the part must be paginated: the title rises where the texts under
    /// it would reach the names beside these.
    void KeepClearOfNames(CEditTransaction& transaction, CPart& part);

private:
    struct Text
    {
        TextData data;
        PlaceInWidth place;
        int32_t top;        ///< From the edge of the sheet that it is near to, which may be the lower one.
        int32_t aboveStaff; ///< Of its top, from the first line of the staff. Only for the head.
        int32_t width;
        int32_t height;
        bool isInHeader; ///< The title that the page itself prints there does not move with the staff, nor does this.
        int32_t aboveMusic = 0; ///< Of its bottom, from what stood under it. Only for the head.
        LevelInHead level = LevelInHead::BesideNames;
    };

    const Text* FindTitle() const;
    int32_t FindShiftOfFoot(const PageFormat& format) const;
    int32_t FindRiseOverMusic(const StaffLine& staffLine) const;
    int32_t FindRoomLackingUnderHeader(const StaffLine& staffLine) const;
    void BreakWideTexts(const CPart& part, const PageFormat& format, int percent, int32_t firstStyle = 0);
    void ScaleNamesInHeader(const std::function<int32_t(const Text& text)>& findHeight, int percent);
    void ScaleFoot(const std::function<int32_t(const Text& text)>& findHeight, int percent);
    CRect BoxOf(const Text& text, const PageFormat& paper) const;
    void ShareLines(const PageFormat& former, const PageFormat& format);
    void KeepInHeader(const CPart& part);

    const PageFormat& FindFormatOfHead(const ScorePage& page) const;

    PageFormat paper;        ///< on which they stood
    PageFormat formatOfHead; ///< The same, or the left half of a scan that shows two pages.
    int32_t topMargin;
    std::vector<Text> head;
    std::vector<Text> foot;
    TitlesOfLaterPieces ofLaterPieces;
    bool haveOtherSize = false; ///< the letters, the staves or the paper
};

/// The same for what the program prints over a piece of its own, when that has become a movement.
void AlignHeadings(CEditTransaction& transaction, const CPart& part, const CScore& piece);

/// For a part that has been put together of others. The titles that the program has written over its pieces come as
/// near to the music as the names under them allow. What stood above a title or a composer stands there again. It
/// paginates.
void CloseUpHeads(CEditTransaction& transaction, CPart& part,
                  const std::function<LevelInHead(const TextData& words)>& findLevel);

/// For such a part, too. The titles over its pieces keep off the ossias above their lines,
/// and get the room that they need. The part must be paginated, and is again.
void MakeRoomForHeads(CEditTransaction& transaction, CPart& part);
/// The same where an edit has brought an ossia to the first line of a later piece.
void KeepHeadsOffOssias(CEditTransaction& transaction, CPart& part);

/// Makes an edit that moves the lines of a part, or takes staves out of them, while those texts stay where they are on
/// the paper, also when the user looks at the long view. The edit may hold lines of the present layout.
void KeepPageTexts(CEditTransaction& transaction, CPart& part, const std::function<void()>& edit);

/// The same for an edit after which the page prints more headings, or fewer. What stands at the head goes with the
/// music.
void KeepFeet(CEditTransaction& transaction, CPart& part, const std::function<void()>& edit);

/// Makes an edit that gives texts larger or smaller letters. Those that belong to their pages, as the titles of later
/// pieces do, stay in the middle or keep their right ends.
void KeepSidesOfPageTexts(CEditTransaction& transaction, const CScore& score, const std::function<void()>& edit,
                          const CPart* except = nullptr); ///< A part that is being laid out sees to its own.

/// Gives a text other words or letters. At the head or the foot of a page it stays in the middle or keeps its right
/// end.
void ChangeTextInPlace(CEditTransaction& transaction, CTextChunk& text, const TextData& data);

/// Music that was read from a page has its title and its composer as texts above the first line. Puts one back into the
/// room that is there, or returns false: then the page itself must print it, which moves the music.
bool AddToReadPage(CEditTransaction& transaction, CPart& part, const TextData& heading, PlaceInWidth::Side side);

/// A line for the first page of music that has come with such texts.
struct FirstPageText
{
    enum Place
    {
        UnderTitle,
        BesideComposer, ///< at the left
        Foot,
        AboveTitle
    };
    TextData text;
    Place place;
    PlaceInWidth across = {PlaceInWidth::Middle, 0}; ///< Only for those above the title.
};
/// The part must have its final layout, with room for the composer's line. Where that has no room for what stands under
/// the title, this rises.
void AddToFirstPage(CEditTransaction& transaction, CPart& part, const std::vector<FirstPageText>& texts);
/// Puts lines into the middle of a page's lower margin, which has room for two.
void AddToFoot(CEditTransaction& transaction, const ScorePage& page, const std::vector<TextData>& lines);
/// For an edit that has moved lines down: what stands at the foot of a page hangs on the last one. The part must be
/// paginated.
void KeepFeetOnPaper(CEditTransaction& transaction, const CPart& part);

/// The first piece of a book is about to go, and the page prints its title. Takes that from the next piece, which
/// begins with the given bar, and returns what else stands over it: AddToFirstPage puts that back in the end.
std::vector<FirstPageText> GiveFirstPageTo(CEditTransaction& transaction, CPart& part, CSystem& nextPiece);

/// Writes a title or a composer over a bar, where one that begins a later piece has it.
CTextChunk& AddHeadingOfPiece(CEditTransaction& transaction, CMeasure& measure, const TextData& heading);

/// A piece with its title has been put before the first one. Its title and its composer become those of the page. Takes
/// out what stood above the title, and returns it: AddToFirstPage puts that back in the end.
std::vector<FirstPageText> GivePageToNewFirstPiece(CEditTransaction& transaction, CPart& part,
                                                   const TitlesOfLaterPieces& places);

/// A text over the first bar of a piece that follows others.
struct HeadingOfPiece
{
    CTextChunk* text;
    bool isTitle;
    std::optional<double> left; ///< where it was on the page from which it comes, as a share of its width
    int32_t style;              ///< that it is to have in the end
};
/// New music has been laid out with such texts at its first note, in the styles of titles and composers. The title goes
/// to the middle, and names to the side at which they were.
void PlaceHeadingsOfPiece(CEditTransaction& transaction, CPart& part, const CSystem& firstBar,
                          const std::vector<HeadingOfPiece>& headings);

/// Before the selected measures of a part are deleted: the titles of later pieces go to the first bar that these keep,
/// and other heads and feet to others of their page, if it keeps any. Those of the first page are for PageTexts.
void HandOverTextsOfLaterPages(CEditTransaction& transaction, const CPart& part);

/// What stands over a piece that follows others, while new bars come before its first one: they begin the piece then.
class HeadOfLaterPiece
{
public:
    explicit HeadOfLaterPiece(const CSystem& firstBar); ///< The part must be paginated.
    void GiveTo(CEditTransaction& transaction, const CSystem& newFirst) const;

private:
    const CSystem& formerFirst;
    std::vector<CTextChunk*> texts;
};

/// Remembers where the heads and the feet of a part's pages stand. They hang on bars, and would move when an edit gives
/// these other widths or heights.
class PlacesOfTitles
{
public:
    PlacesOfTitles() = default;
    explicit PlacesOfTitles(const CPart& part); ///< The part must be paginated, here and below.
    bool IsEmpty() const { return heads.empty() && feet.empty() && ofLaterPieces.IsEmpty(); }
    void DropHeads() { heads.clear(); }    ///< They are to go with the music.
    void DropPage(int page);               ///< It has gone with its texts, and those behind it go one page back.
    int32_t FindTopOfFoot(int page) const; ///< Returns INT32_MAX for a page without one.
    void PutBack(CEditTransaction& transaction, CPart& part) const;

private:
    void ReturnToPages(CEditTransaction& transaction, const CPart& part) const;
    void PutHeadBack(CEditTransaction& transaction, CPart& part, StaffLine& staffLine) const;
    void PutFootBack(CEditTransaction& transaction, const StaffLine& staffLine) const;

    struct Place
    {
        int page;
        CPoint corner;
        CSize size;
    };
    std::map<int32_t, Place> heads; ///< by the ids of the texts
    std::map<int32_t, Place> feet;
    TitlesOfLaterPieces ofLaterPieces;
};

/// For an edit that keeps all bars, but may send lines to other pages: the copyright, which hangs on the last line of
/// its page, stays there. In the long view, and where the part must be paginated first, it does nothing.
class FeetOfPages
{
public:
    explicit FeetOfPages(CPart& part);
    void Keep(CEditTransaction& transaction) const; ///< It may paginate.

private:
    CPart& part;
    PlacesOfTitles titles;
    std::vector<size_t> lineCounts; ///< of the pages
};

/// Remembers that for a whole score, also when the user looks at the long view. For commands that leave the bars but
/// move their lines.
class PlacesOfAllTitles
{
public:
    explicit PlacesOfAllTitles(const CScore& score);
    /// Parts that have got other paper have seen to their texts themselves.
    void PutBack(CEditTransaction& transaction) const;

private:
    struct OfPart
    {
        CPart* part;
        PageFormat paper;
        PlacesOfTitles titles;
    };
    std::vector<OfPart> parts;
};

/// For an edit that has made lines higher: where the last one of a page has come down onto its copyright, which stands
/// among the music when the margins are narrow, the lines move together, or it goes to the next page. It paginates.
void KeepOffFeet(CEditTransaction& transaction, CPart& part, const PlacesOfTitles& before);

/// Whether a song ends with this line, and has further verses below that.
bool HasVersesBelow(const SystemLine& line);

/// For a text that has got other words: the title of a later piece stands above the names under it, and between the
/// edges of its line.
void KeepHeadingApart(CEditTransaction& transaction, const CTextChunk& text);

/// For a text that has got more lines: when it holds further verses below a song, the next one makes room for them.
void MakeRoomForVerses(CEditTransaction& transaction, const CTextChunk& text);

/// Further verses, typed below the last line of a song, while an edit lays out its score anew or changes its bars. That
/// would bring them among the words that are sung, between two lines, or under the title of the next song.
class VersesBelowSongs
{
public:
    VersesBelowSongs() = default;
    /// Takes them out.
    VersesBelowSongs(CEditTransaction& transaction, const CScore& score);
    VersesBelowSongs(CEditTransaction& transaction, CPart& part);
    /// Takes them out of a copy that still has all bars of its part. Keeps those of songs that were selected from the
    /// first bar to the last: the others stay with the rest of their song.
    VersesBelowSongs(CEditTransaction& transaction, CPart& selected, CPart& copy,
                     const std::function<CTextChunk*(const CTextChunk& original)>& findCopy);
    /// Music from which others were taken out has been copied to this part, where it begins at this bar. It may lack
    /// the staff below which they stood. They bring their text styles along.
    void AddCopies(CEditTransaction& transaction, const VersesBelowSongs& others, const CETextStyleMgr& styles,
                   CPart& to, int firstBar);
    /// Leaves out those that the part has already, as for a song that is copied behind itself.
    void DropRepeated(const CPart& part);
    /// The same as CScore::ChangeTextStylesWithUndo does with the other texts meanwhile.
    void ChangeStyles(const std::vector<int>& newIndices, int styleOfSelection);
    /// Puts them as far below what is sung in the last line as they were. Those of a song that has gone go with it.
    void PutBack(CEditTransaction& transaction) const;

private:
    void TakeOut(CEditTransaction& transaction, CPart& part);
    struct Song;
    struct Verse;
    /// Calls the function with each of them, and with the song that is to have it.
    static void ForEachVerse(CPart& part,
                             const std::function<void(const PlacedText& placed, Verse verse, Song& song)>& function,
                             const std::function<void(Song song)>& finishSong);
    static const CSystem* FindLastBar(const Song& song); ///< of those that the edit has left, or null

    struct Verse
    {
        TextData words;
        PlaceInWidth place;
        int32_t distance; ///< from the words that are sung above it
        bool isSelected;
    };
    struct Song
    {
        CPart* part;
        std::vector<int32_t> bars; ///< the ids of all its bars, from the last one
        std::vector<Verse> verses;
        int32_t staffSpace; ///< A scanned page shrinks with its staves, and their distances, too.
    };
    std::vector<Song> songs;
};

/// Recognised texts begin where they did in print, but their letters are narrower or wider. Those near the middle of
/// the first pages return to it. This is no edit that the user could undo.
void CentreTitles(CScoreDocument& document);

/// Returns the middle one of the rooms that staves have above or below them, or without any the usual one.
int32_t FindUsualRoom(std::vector<int32_t> rooms, const StaffLine& staffLine);

/// Returns the paper for a part that leaves its scan. One that shows two pages side by side gives that of one of them.
/// It paginates.
DocumentPageSetup FindPaperWithoutScan(CPart& part);

/// A part whose pages were those of a scan is about to get others. Then the staves at the ends of its pages no longer
/// reach to the margins, and the running heads and feet go. The part must be paginated.
void LeaveScannedPages(CEditTransaction& transaction, CPart& part);

} // namespace vx

#include "Score/PlayOrder.h"

#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Layout/ETextStyleMgr.h"
#include "Score/ScoreFixture.h"

#include <gtest/gtest.h>

#include <map>
#include <sstream>

namespace vx {

namespace {

/// A part from a line of words. A capital letter is a bar; the words between two of them are at their barline: "|:" and
/// ":|", "x3" for three passes, "[12" for an ending of passes 1 and 2, "]" for its end, "||" for a final one, and the
/// names of jumps. "3/4" is the metre of the next bar, and "Trio" or "Song" stands above it.
struct WrittenPart : PartFixture
{
    explicit WrittenPart(const std::string& line) : PartFixture(1, CountBars(line))
    {
        std::istringstream words(line);
        int bar = 0;
        for (std::string word; words >> word;) {
            if (IsBar(word))
                ++bar;
            else if (word.find("/4") == 1)
                SetMetre(GetBar(bar), word[0] - '0');
            else if (word == "Trio" || word == "Song")
                AddHeadingOfPiece(document.GetTransaction(), GetMeasure(0, bar),
                                  {CString(word), CETextStyleMgr::TitleStyle});
            else
                Mark(bar == 0 ? *GetBar(0).GetStartBarline() : *GetBar(bar - 1).GetEndBarline(), word);
        }
        part->BuildPlayOrder(order);
    }

    void SetMetre(CSystem& bar, int quarters)
    {
        const auto signature = std::make_shared<CTimeSignatureChunk>(document.NextObjectId());
        signature->SetSignature(quarters, 4, true);
        CTimeSignatureChunk::InsertAt(bar, signature);
    }

    static bool IsBar(const std::string& word) { return word.size() == 1 && word[0] >= 'A' && word[0] <= 'Z'; }

    static int CountBars(const std::string& line)
    {
        std::istringstream words(line);
        int count = 0;
        for (std::string word; words >> word;)
            count += IsBar(word) ? 1 : 0;
        return count;
    }

    void Mark(CBarlineChunk& barline, const std::string& word)
    {
        static const std::map<std::string, CBarlineChunk::Kind> kinds = {{"|:", CBarlineChunk::StartRepeat},
                                                                         {":|", CBarlineChunk::EndRepeat},
                                                                         {":|:", CBarlineChunk::EndAndStartRepeat},
                                                                         {"||", CBarlineChunk::Final}};
        static const std::map<std::string, CJumpChunk::Kind> jumps = {{"dc", CJumpChunk::DaCapo},
                                                                      {"ds", CJumpChunk::DalSegno},
                                                                      {"dcFine", CJumpChunk::DaCapoAlFine},
                                                                      {"dsFine", CJumpChunk::DalSegnoAlFine},
                                                                      {"dcCoda", CJumpChunk::DaCapoAlCoda},
                                                                      {"dsCoda", CJumpChunk::DalSegnoAlCoda},
                                                                      {"dcSegno", CJumpChunk::DaCapoAlSegno},
                                                                      {"fine", CJumpChunk::Fine},
                                                                      {"segno", CJumpChunk::Segno},
                                                                      {"coda", CJumpChunk::Coda},
                                                                      {"toCoda", CJumpChunk::ToCoda}};
        if (kinds.count(word) != 0) {
            barline.SetParam(CBarlineChunk::KindParam, kinds.at(word));
        }
        else if (word[0] == 'x') {
            barline.SetParam(CBarlineChunk::RepeatCountParam, std::stoi(word.substr(1)));
        }
        else if (word[0] == '[') {
            for (const char digit : word.substr(1))
                barline.SetEndingNumbers(barline.GetStartingEndings() | 1 << (digit - '1'));
        }
        else if (word == "]") {
            barline.SetEndingCloses(true);
        }
        else {
            barline.AddJump(std::make_unique<CJumpChunk>(document.NextObjectId(), jumps.at(word)));
        }
    }

    std::string Played() const
    {
        std::string letters;
        for (const PlayOrderEntry& entry : order.GetEntries())
            letters += static_cast<char>('A' + entry.barIndex);
        return letters;
    }

    PlayOrder order;
};

TEST(PlayOrderTest, DeletedMusicTakesItsRepeatsAndJumpsAlong)
{
    const struct
    {
        const char* music;
        int first, last; ///< that are deleted
        const char* played;
    } cases[] = {
        {"A B || C D fine E F dcFine", 2, 5, "AB"}, // a whole piece
        {"A B || C D :| E fine F dcFine", 2, 5, "AB"},
        {"A B || C D dc", 2, 3, "AB"},
        {"A B C fine D dcFine || E F", 0, 3, "AB"},
        {"A B fine C D dcFine", 2, 3, "AB"}, // all that stands between the two
        {"A toCoda B dcCoda coda C", 1, 1, "AB"},
        {"A segno B C ds D", 1, 2, "AB"},
        {"A B C dc", 2, 2, "ABAB"}, // music that is only shortened
        {"A segno B C D ds", 3, 3, "ABCBC"},
        {"A B C fine D dcFine", 2, 2, "ABCAB"},
        {"A B C :| D", 1, 2, "AAB"},
        {"A B :| C D :| E", 2, 3, "ABABC"},
        {"A B || C D :| E", 2, 3, "ABC"},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.music);
        WrittenPart written(row.music);
        std::vector<CSystem*> bars;
        for (int bar = row.first; bar <= row.last; ++bar)
            bars.push_back(&written.GetBar(bar));
        CSystem::DeleteWithUndo(written.document.GetTransaction(), bars);
        written.part->BuildPlayOrder(written.order);
        EXPECT_EQ(written.Played(), row.played);
    }
}

TEST(PlayOrderTest, FollowsRepeatsEndingsAndJumps)
{
    const std::pair<const char*, std::string> cases[] = {
        {"A B C", "ABC"},
        {"A B :| C", "ABABC"},
        {"A |: B C :|: D :| E", "ABCBCDDE"},
        {"|: x3 A B :| C", "ABABABC"},
        {"A |: x40 B :| C", "A" + std::string(40, 'B') + "C"},
        {"|: A [1 B :| ] [2 C ] D", "ABACD"},
        {"A |: B [1 C :| ] [2 D :| ] [3 E ] F", "ABCBDBEF"},
        {"A [12 B :| ] [3 C ] D", "ABABACD"},
        {"A |: B C", "ABC"}, // never closed
        {"A B :| C D :| E", "ABABCDCDE"},
        {"A [1 B :| ] [2 C D [1 E :| ] [2 F G", "ABACDEDFG"}, // last endings that are left open
        {"A [1 B C :| ] [2 D E F |: G :| H", "ABCADEFGGH"},
        {"|: A B |: C :| D", "ABCCD"},
        {"|: A [1 B ] [2 C ] D", "ABACD"},
        {"|: A [1 B ] :|: x3 [2 C ] :| D", "ABACCCD"},
        {"A B dc", "ABAB"},
        {"A segno B ds C", "ABBC"},
        {"A B fine C D dcFine", "ABCDAB"},
        {"A segno B fine C dsFine", "ABCB"},
        {"A segno B dcSegno C", "ABAC"},
        {"A B segno C D E coda F G dsCoda H I", "ABCDEFGCDEHI"},
        {"A segno B toCoda C dsCoda coda D", "ABCBD"},
        {"A B C D toCoda E F G dcCoda H coda I J", "ABCDEFGABCDHIJ"},
        {"|: A B :| fine C dcFine", "ABABCABAB"}, // repeats are also played when the music comes back
        {"A :| B :| dc", "AABBAABB"},
        {"|: A B :| toCoda C dcCoda coda D", "ABABCABABD"},
        {"A |: B fine C :| D dcFine", "ABCBCDAB"},
        {"|: x3 A :| fine [2 B :| [3 C :| [4 D dcFine", "AABACADAA"}, // a rondeau
        {"|: A fine [1 B :| [2 C :| [3 D dcFine", "ABACADA"},
        {"A fine |: B C dcFine D", "ABCA"},
        {"A |: segno B coda C :| D dsCoda E", "ABCBCDBE"},
        {"A segno B coda |: C D dsCoda :| E", "ABCDCDBE"},
        {"|: A segno B [1 C :| ] [2 D ] E ds F", "ABCABDEBDEF"},
        {"|: A segno B [12 C :| ] [3 D E toCoda F ] G dsCoda coda H", "ABCABCABDEFGBDEH"},
        {"A dsCoda B dcFine C", "AB"}, // jumps whose signs are missing
        // Without "Fine", a minuet ends before its trio.
        {"A || B dcFine", "ABA"},
        {"A :| B || C :| D dcFine", "AABCCDAAB"},
        {"A || 3/4 B :| C || D dcFine || 2/4 E", "ABBCDBBCE"},
        {"A :| 3/4 B :| C || D dcFine || 2/4 E", "AABBCDBBCE"},
        {"A B || C dcCoda coda D", "ABCABD"},
        // "D.C." and "D.S." alone end at a "Fine" that was passed.
        {"A fine B dc", "ABA"},
        {"A segno B fine C D ds", "ABCDB"},
        {"A fine |: B dc :| C", "ABBAC"},
        {"A B dc C fine", "ABAB"},
        // "To Coda" is for the last time.
        {"A toCoda B dc coda C", "ABAC"},
        {"A segno B toCoda C ds coda D", "ABCBD"},
        {"|: A toCoda B :| coda C", "ABAC"},
        {"|: A toCoda B dc :| coda C", "ABABAC"},
        {"A toCoda B coda C", "ABC"},
        // The coda sign stands where one leaves, too.
        {"A segno B coda C ds coda D", "ABCBD"},
        {"A segno |: B coda C dsCoda :| coda D", "ABCBCBD"},
        {"|: A coda B [1 C :| ] [2 D dcCoda coda E", "ABCABDAE"},
        {"|: A coda B :| coda C", "ABAC"},
        // Endings
        {"A |: B [1 C ] D :| [2 E ] F", "ABCDBEF"}, // a bracket that is too short
        {"A |: B [1 C ] D :| E", "ABCDBE"},
        {"A [1 B :| ] [3 C ]", "ABABAC"}, // one that is for the second pass as well
        // Movements
        {"A B || 3/4 C D dc || 2/4 E F dc", "ABCDCDEFEF"},
        {"A || 3/4 B fine || C || D dcFine || 2/4 E :| F", "ABCDBEEF"},
        {"A :| 3/4 B fine :| 3/4 C dcFine 2/4 D", "AABBCBBD"},      // a trio that states its metre again
        {"A || 3/4 B fine || 2/4 C dcFine 4/4 D", "ABCBD"},         // a trio in a metre of its own
        {"A toCoda B dcCoda || 3/4 coda C", "ABAC"},                // no movement, but a coda
        {"A || B 3/4 C fine D dcFine 2/4 E", "ABCDBCE"},            // with a bar put in front of its metre
        {"A :| 3/4 B dc", "AABAAB"},                                // nor is this one
        {"A |: B [1 C :| [2 D ] fine 3/4 E dcFine", "ABCBDEABCBD"}, // nor is a last ending
        {"A |: B [1 C :| [2 D ] 3/4 E fine F dcFine", "ABCBDEFABCBDE"},
        {"A :| B fine 3/4 C dcFine", "AABCAAB"},
        // Tunes of a book
        {"4/4 A || 4/4 B dc", "ABB"},
        {"A || Song B dc", "ABB"},
        {"A :| Song B dc", "AABB"},
        {"4/4 A || Trio 4/4 B dc", "ABAB"},
        // Movements in the metre of the one before
        {"A B || C D :| E || F", "ABCDCDEF"},
        {"A fine :| B dcFine :| C D", "AABBAACD"},
        {"A fine :| B dc :| C :| D dc :| E", "AABBAACCDDAAE"}, // two trios, and another movement
        {"A fine :| B dc :| C fine D dc", "AABBAACDC"},
        {"A :| B || C D :|", "AABCDCD"},
        {"A fine || B dcFine || C D :|", "ABACDCD"},
        {"A fine B dcFine || C D coda E || F", "ABACDEF"}, // where nothing leads to the coda
        {"A || B dc || C", "ABABC"},                       // with a trio
        {"A || B :| C dc", "ABBCABBC"},                    // a repeat in it
        {"A |: B || segno 3/4 C :| D", "ABCCD"},
        {"|: A || B :| C", "ABABC"},                                     // no movement ends in a repeat
        {"A |: B [1 C :| ] [2 D ] || E fine F dcFine", "ABCBDEFABCBDE"}, // nor with an ending, though it looks so
        {"A [1 B :| ] [2 C ] || 3/4 D fine E dcFine", "ABACDED"},
        {"3/4 A [1 B :| ] [2 C ] || 3/4 D fine E dcFine", "ABACDED"}, // unless the metre is written again
        {"3/4 |: A || 3/4 B :| C", "ABBC"},
    };
    for (const auto& [written, played] : cases)
        EXPECT_EQ(WrittenPart(written).Played(), played) << written;
}

TEST(PlayOrderTest, FindsBarsThatAreNotPlayed)
{
    const WrittenPart written("A fine B dcFine C D || E");
    ASSERT_EQ(written.Played(), "ABAE");
    EXPECT_EQ(written.order.GetEntries()[2].pass, 1);
    EXPECT_EQ(written.order.IndexOfBar(written.GetBar(0), false, false), 0);
    EXPECT_EQ(written.order.IndexOfBar(written.GetBar(2), true, false), 3);
    EXPECT_EQ(written.order.IndexOfBar(written.GetBar(2), true, true), 1);
    EXPECT_EQ(written.order.IndexOfBar(written.GetBar(2), false, false), -1);
}

} // namespace

} // namespace vx

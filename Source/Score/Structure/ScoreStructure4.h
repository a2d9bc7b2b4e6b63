#pragma once

#include "Framework/Core/String.h"

#include <map>
#include <memory>
#include <utility>
#include <vector>

namespace vx {

class CEditTransaction;
class CPart;
class CProgressInterface;
class CScore;
class CScoreDocument;
class CStaff;

/// One staff that is to be made, of the staves of open scores one after the other.
struct CScrStrucPart
{
    struct Segment
    {
        const CStaff* staff = nullptr; ///< Null when it has no content.
        std::vector<int> voices;       ///< Those that are kept, from 0.
    };
    std::vector<Segment> segments;
    CString name; ///< When it is empty, the staff has that of its first source.
};

struct CScrStrucScorePart
{
    CString name;
    const CPart* model = nullptr; ///< Says whether title and composer are shown. May be null.
    std::vector<CScrStrucPart> parts;
};

struct CScrStrucDoc
{
    CString name;
    const CScore* model = nullptr; ///< Gives the title, the composer, the tempo and the text styles. May be null.
    std::vector<CScrStrucScorePart> scoreParts;
};

/// Builds new scores out of the staves of open ones. It works on copies of their parts, so the sources are only read;
/// none of them may change or go while it lives.
class CScoreStructure4
{
public:
    enum class Result
    {
        Built,
        Failed,
        Cancelled
    };

    CScoreStructure4();
    ~CScoreStructure4();

    /// Fills the empty score of a new document, behind a progress dialog. Unless it is built, the document is of no
    /// use. It fails for a source that is in the middle of an edit.
    Result FillNewDocument(CScoreDocument& target, CScrStrucDoc record);

    struct ShorterPart
    {
        CString name;
        int barCount;
        int longest; ///< how many bars others of its movement have
    };
    /// For a score that has been built. Its parts were joined by the numbers of their bars: where one lacks some, as
    /// after a long rest that was misread, its music may stand beside the wrong ones.
    std::vector<ShorterPart> FindShorterParts(const CScrStrucDoc& record) const;

    struct RewrittenPiece
    {
        CString player;     ///< for whom it was written
        CString instrument; ///< for which it is written now
    };
    /// For a score that has been built. A staff is written for one instrument: pieces of others that were joined to it
    /// sound as before, and their notes stand higher or lower.
    std::vector<RewrittenPiece> FindRewrittenPieces(const CScrStrucDoc& record) const;

    struct ReplacedDrum
    {
        CString player;
        int former; ///< its key in General MIDI
        int drum;   ///< the one that plays its notes now
    };
    /// For a score that has been built. On a staff with a single line the notes of all pieces stay at their places,
    /// where one drum plays them: that of the first piece.
    std::vector<ReplacedDrum> FindReplacedDrums(const CScrStrucDoc& record) const;

private:
    class PartBuilder;
    struct SourceCopy;
    struct ForFinishedPages;

    bool PrepareSources(const CScrStrucDoc& record);
    const SourceCopy& GetCopyOf(const CPart& source, bool withLongRests) const;
    bool BuildParts(CScore& score, const CScrStrucDoc& record, CEditTransaction& transaction, ForFinishedPages& later,
                    CProgressInterface& progress) const;
    void PutPageTexts(CScore& score, const CScrStrucDoc& record, CEditTransaction& transaction) const;

    /// With long rests, or with single bars in their place. They serve all documents that are built.
    std::map<std::pair<const CPart*, bool>, SourceCopy> copies;
};

} // namespace vx

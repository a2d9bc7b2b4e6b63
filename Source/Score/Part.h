#pragma once

#include "Framework/Core/String.h"
#include "Score/Layout/DocumentPageSetup.h"
#include "Score/PageImageList.h"
#include "Score/ScoreObject.h"
#include "Score/Staff.h"

#include <memory>

namespace vx {

class CBarlineChunk;
class CEditTransaction;
class CEnfOutStream;
class CScore;
class CScoreDocument;
class CSystem;
class CSystemManager;
struct NewPartIds;

/// The music of one player or group, laid out on pages of its own. The score owns it; it owns its system manager, which
/// has the bars and the staves.
class CPart : public CScoreObject
{
public:
    explicit CPart(int32_t id);
    ~CPart() override;

    /// Null only while the part belongs to no score. Whoever takes it into one says so.
    CScore* GetScore() const { return score; }
    void AttachToScore(CScore* newScore) { score = newScore; }
    int GetIndex() const { return index; } ///< in the score, which keeps it
    void SetIndex(int newIndex) { index = newIndex; }

    CSystemManager& GetSystemManager() const { return *systemManager; }

    // Beginning: a new part of a score has one staff with one bar.
    void InitDefault(CScore& newScore);
    void InitWithIds(CScore& newScore, const NewPartIds& ids);

    /// A copy with new ids for the target's document. It belongs to no score yet.
    std::unique_ptr<CPart> Clone(CScore& target) const;
    /// Moves the other part's bars and page images to the end of this one. The other keeps its staves, without bars.
    /// It may belong to another document, such as one that a thread had for itself: what it brings then gets new ids.
    void AppendPart(CPart& other, bool matchStavesFromBottom);

    // By id, for undoable operations; null when there is none
    CBarlineChunk* FindBarlineById(int32_t barlineId) const;
    CStaff* FindStaffById(int32_t staffId) const;
    CSystem* FindBarById(int32_t barId) const;

    // Numbered settings
    enum Param
    {
        ShowTitle,
        ShowComposer,
        TitleOffset,
        ComposerOffset
    };
    int32_t GetParam(Param param) const;
    void SetParam(Param param, int32_t value);

    // Edits
    void SetParamWithUndo(CEditTransaction& transaction, Param param, int32_t value);
    void RenameWithUndo(CEditTransaction& transaction, const CString& newName);
    CStaff* InsertStaffWithUndo(CEditTransaction& transaction, int index, CStaff::Kind kind,
                                const CStaff* templateStaff);
    /// Empties the part and takes it out of the score, inside an operation that the caller has begun.
    void DeleteWithUndo(CEditTransaction& transaction);

    // CScoreObject
    void SetMarked(bool on) override;
    bool UpdateMarked() override;
    void ReadBody(CEnfInStream& stream) override;
    void ResolveLinks(LoadedObjects& loaded) override;
    void Recalculate() override;
    void CollectInto(ScoreObjectList& list) override;
    /// The part and all that is in it; with markedOnly, what is marked of it and the containers around.
    void Write(CEnfOutStream& stream, bool markedOnly) const;

    CString name;
    bool showTitle = false; ///< on the first page
    bool showComposer = false;
    int32_t titleOffset = 0; ///< 1/360 mm
    int32_t composerOffset = 0;
    DocumentPageSetup pageSetup;
    PageImageList pageImages;

private:
    enum LinkRow : size_t
    {
        StaffIds = 1,
        BarIds
    };

    void MoveIdsTo(CScoreDocument& document);

    CScore* score = nullptr;
    int index = 0;
    std::unique_ptr<CSystemManager> systemManager;
};

} // namespace vx

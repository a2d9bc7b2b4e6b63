#pragma once

#include "Score/Structure/ScoreStructure4.h"
#include "Score/Structure/ScrStrucLayout.h"

namespace vx {

/// Turns documents into boxes, and edited boxes into what is to be built. It only looks at the documents: none of them
/// may change or go while it lives.
class ScrStrucSourceMap
{
public:
    void ReadDocument(const CScoreDocument& document, const CString& title);
    const ScrStrucLayout& GetSnapshot() const { return snapshot; }

    /// For a layout that has come from the snapshot, and has passed its checks.
    std::vector<CScrStrucDoc> BuildStructure(const ScrStrucLayout& edited) const;

private:
    CString FindNewName(const ScrStrucItem& item) const;
    CScrStrucPart BuildPart(const ScrStrucLayout& edited, ScrStrucLayout::Location box) const;

    ScrStrucLayout snapshot;
    // What its boxes stand for, by their ids
    std::vector<const CScore*> scores;
    std::vector<const CPart*> scoreParts;
    std::vector<const CStaff*> staves;
    std::vector<int> voices;
};

} // namespace vx

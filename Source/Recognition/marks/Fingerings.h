#pragma once

namespace vx {

class CLocMgrSet;

// The passes that make fingerings of the digits that stand alone

void AddFingerings(CLocMgrSet& set); ///< of those in no bracket or slur of a tuplet
void DropFingeringsOnTabNumbers(CLocMgrSet& set);
void DropFingeringsOnArcs(CLocMgrSet& set); ///< decides whether a digit over a beam is a finger or a tuplet

/// What lengthens no note: a finger beside it may have passed for its dot.
void DropDotsInFingerings(CLocMgrSet& set);
void DropRestsOnFingerings(CLocMgrSet& set); ///< A slim 1 also passes for a rest of another voice.

} // namespace vx

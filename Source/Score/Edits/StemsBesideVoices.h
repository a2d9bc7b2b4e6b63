#pragma once

#include <vector>

namespace vx {

class CDurationChunk;
class CEditTransaction;
class CMeasure;

/// Whether the bars around a measure have several voices on its staff, so that one alone in it remains one of them.
bool StandsAmongVoices(const CMeasure& measure);
/// Whether two voices are being written from bar to bar, as for a choir: they sing single notes here, or in the bars
/// before while the next one does not have both yet.
bool IsWrittenForTwoSingers(const CMeasure& measure);
/// Whether nobody expects a second voice in a measure: it has one, and the music around it is finished.
bool IsFinishedForOneVoice(const CMeasure& measure);

/// The stems and rests of a voice make way for another one. They come back when an edit leaves their voice alone in its
/// measure, unless that stands among others with several.
class StemsBesideVoices
{
public:
    explicit StemsBesideVoices(const CMeasure& measure); ///< as it is before the edit
    void TurnBackWhenAlone(CEditTransaction& transaction) const;

private:
    const CMeasure& measure;
    std::vector<const CDurationChunk*> madeWay; ///< Some may have been deleted since.
};

} // namespace vx

#pragma once

#include <set>

namespace vx {

class CEditTransaction;
class CMidiTrack;
class CMidiTrackEvent;
class CProgressInterface;
class CStaff;
class TrackLyrics;

/// Fills a new staff, which has a measure for each of the track's, with instrument, clefs, keys, notes and lyrics. A
/// staff without a single note stays hidden. Returns false when the user cancels.
bool ConvertTrackToStaff(CMidiTrack& track, const TrackLyrics& lyrics, CStaff& staff, int highestVoice,
                         CEditTransaction& transaction, CProgressInterface& progress);

/// Copies the events that have no notation, such as controllers and texts, for the score to keep as they are. Sung are
/// those whose words are in the score by now.
void ConvertRawEvents(const CMidiTrack& track, const std::set<const CMidiTrackEvent*>& sung, const CStaff& staff,
                      CEditTransaction& transaction);

} // namespace vx

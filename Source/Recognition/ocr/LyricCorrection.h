#pragma once

#include <vector>

namespace vx {

class CStaff;
class OcrWordCorrector;

/// A line that stands alone on its page has been taken for the first verse. It is that of the verse that sang last, if
/// it begins with the rest of its word.
void ContinueVerses(CStaff& staff);

/// Corrects the recognised lyrics of a staff verse by verse, so that a word may run over the end of a line or a page,
/// and takes out the marks of unread glyphs. Without a dictionary, and for a verse in another language than the
/// dictionary's, it does only the latter. It cannot be undone.
void CorrectLyrics(CStaff& staff, const OcrWordCorrector* dictionary);

/// A choir mostly sings the same words at the same time. What looks like no word on one staff is read as on the others.
void CompareLyrics(const std::vector<CStaff*>& staves, const OcrWordCorrector& dictionary);

} // namespace vx

#pragma once

/// A part may hold several movements, or the tunes of a book. Barlines, titles and numbers tell where each of them
/// begins, and the layout treats it as a piece of its own.
namespace vx {

class CEditTransaction;
class CPart;
class CSystem;
class CTextChunk;
class ScorePage;

/// Returns whether the bar begins a movement: the one before it ends with a final barline, or with a repeat or
/// "D.C.", and a title follows, or a number such as "II." and a tempo.
bool BeginsMovement(const CSystem& bar);
/// Returns whether it does so with a title of its own, as the tunes of a book do.
bool BeginsTitledPiece(const CSystem& bar);
/// Returns whether the bar begins a line however much room the one before it has. A tune of a book does.
bool AlwaysBeginsLine(const CSystem& bar);
/// Returns whether it is written in the style of titles or composers, as high as these stand.
bool IsHeadingOfPiece(const CTextChunk& text);

/// Those that were read from a page have styles of their own. The movements of a work only have their numbers and
/// names.
bool MayBeTitle(const CTextChunk& text);
bool HasTitleAbove(const CSystem& bar); ///< Whatever barline stands before it.
/// A scanned page that begins a piece does so. On others, the words at the head are those that stand over each page.
bool PrintsMetre(const CSystem& bar);

/// Returns whether somebody wants a new page behind this one although the movement goes on.
bool EndsWithinMovement(const ScorePage& page);
/// Lets the pages within each movement end where they are full.
void DropPageBreaks(CEditTransaction& transaction, const CPart& part);

} // namespace vx

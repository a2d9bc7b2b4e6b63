#pragma once

namespace vx {

class ScoreContext;
struct ViewPosition;

// What the tools do where the user clicks on the current staff line. They lay out what they have changed.

void InsertAtClick(ScoreContext& context, const ViewPosition& position, bool leftButton);
void EraseAtClick(ScoreContext& context, const ViewPosition& position);
void EditPropertiesAtClick(ScoreContext& context, const ViewPosition& position);
/// A syllable, the title or the composer's name. Returns false when none of them is written there.
bool EditWordsAtClick(ScoreContext& context, const ViewPosition& position);
/// Whole bars go on a barline, all else to the position.
void PasteAtClick(ScoreContext& context, const ViewPosition& position, bool replace);
/// The next click inserts the like of what is there.
void PickToolAtClick(ScoreContext& context, const ViewPosition& position);

} // namespace vx

#pragma once

namespace vx {

struct TextData;

/// Returns whether a text tells all players something: how fast the music goes, or what begins there, as "Tempo I" and
/// "Trio" do. Others tell one player how to play, as "pizz." and "dolce" do. Above the score a capital letter is
/// enough, because unknown tempos and names of movements have one: "Sehr innig".
bool IsTextForAll(const TextData& text, bool standsAboveScore);

/// Returns whether a text is nothing but the number of a movement: "I.", "IV."
bool IsNumberOfMovement(const TextData& text);
bool BeginsWithNumberOfMovement(const TextData& text); ///< as "II. Menuetto" does, too

/// Returns whether a text begins with the name of a movement or a section, or is its number: "II. Menuetto", "Trio".
bool NamesMovement(const TextData& text);

/// Returns whether a text names the tempo or the section that goes on from it, as "Allegro", "a tempo" and "Trio" do. A
/// "rit." only concerns its own bars.
bool BeginsPassage(const TextData& text, bool standsAboveScore);

/// Returns whether a text only leads back to the tempo before it, as "a tempo" does.
bool IsATempo(const TextData& text);

/// Returns whether a text ends with a name, or has a year or the number of a work, as "Words by John Miller",
/// "F. Schubert (1797-1828)" and "Op. 7" do.
bool NamesPeopleOrWork(const TextData& text);

/// Returns whether a text tells who arranged the music, or for what: "Arr. by J. Smith", "Arranged for piano".
bool NamesArranger(const TextData& text);

/// Returns whether the music goes back or ends behind a text, as it does at "M. D. C.", "D.S. al Fine" and "Fine".
bool LeadsBackOrEnds(const TextData& text);

/// Returns whether a text ends like the name of a player's part: "Violin I", "Horn in F".
bool NamesPlayer(const TextData& text);

/// Returns whether a text tells who has printed or published the music, as at the foot of a page.
bool NamesPublisher(const TextData& text);

bool HasLetters(const TextData& text); ///< The number of a page has none.

/// Accents, capitals and punctuation make no difference.
bool HaveSameWords(const TextData& a, const TextData& b);

} // namespace vx

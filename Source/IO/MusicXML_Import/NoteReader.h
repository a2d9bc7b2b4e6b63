#pragma once

#include "IO/MusicXML_Import/MeasureNotes.h"
#include "IO/MusicXML_Import/VerseLines.h"

namespace vx::musicxml {

constexpr int MostStaves = 100;
constexpr int MostStrings = 15;
constexpr int MostDots = 4;

/// Returns a note element as a chord of one head, or as a rest. Its times are left to the caller, and so is its value
/// when the element names none.
Chord ReadNote(const CVXXmlElement& note, const VerseLines& verses);

/// A further note of a chord brings its head, and what the first note has not said already.
void AddToChord(Chord& chord, Chord further);

/// Gives the chord the longest written value that fits into its length.
void DurationToNoteType(Chord& chord);

/// Returns the index of the staff that the number of an element or attribute names; 0 when it names none.
int ReadStaffIndex(std::string_view number);

/// Returns the voice that the text of an element names; 1 when it names none.
int ReadVoice(std::string_view number);

} // namespace vx::musicxml

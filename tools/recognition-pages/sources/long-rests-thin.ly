% Later in a piece, where the line begins with a number as large as those of the rests.
\include "common.ily"
\paper { indent = 0 ragged-right = ##f ragged-last-bottom = ##t }

\score { \new Staff \relative c'' {
  \key f \major \time 2/4 \omit Staff.TimeSignature \override MultiMeasureRest.space-increment = #0 \compressMMRests {
  \set Score.currentBarNumber = #1352 \set Score.barNumberVisibility = #all-bar-numbers-visible \bar ""
  R2*97 | a4 c | R2*98 | a4 c | R2*99 | a4 c | R2*100 | a4 c | R2*101 | f,2 | \break }
} }

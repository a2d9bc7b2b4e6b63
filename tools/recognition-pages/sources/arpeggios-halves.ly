% Wavy lines as tall as the chords of half notes, whose holes stand in a column.
\include "common.ily"
\paper { indent = 0 ragged-right = ##f ragged-last-bottom = ##t }

\score { \new Staff { \key g \major \time 3/4 \omit Staff.TimeSignature
  \set Score.currentBarNumber = #5 \set Score.barNumberVisibility = #all-bar-numbers-visible \bar ""
  <b e' g'>4 <g' b' d'' fis'' a''>2\arpeggio | <a c' e' a'>4\arpeggio <g' b' d''>\arpeggio <fis' a' d''> |
  <e' g' b' d'' fis''>4\arpeggio <d' fis' b' d''>2\arpeggio | <d' fis' a'>4\arpeggio <a d' fis' a'>\arpeggio <c' fis' a'>\arpeggio | \break
} }

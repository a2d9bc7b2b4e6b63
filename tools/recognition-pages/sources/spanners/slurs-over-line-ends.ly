% Slurs that go on in the next line: from notes close to the barline, to a sharp, and to notes of the same pitch.
#(set-global-staff-size 16)
\include "spanners.ily"
#(set-default-paper-size "a5landscape")
\paper { line-width = 100\mm top-margin = 15\mm }
\score { \new Staff { \clef bass \omit Staff.TimeSignature
  c4 d8 e f16 g a b c' b a g | a8 g f e d16( e f g a b c' d' \break gis4) a b c' | d8 c b, c d16 e f g g( f e d \break
  e16 f) g a b4 a8 g f e | d4 c d8 e f16( g a b \break b4) c' a g | f4 e d c( \break c4 c) d e | f4 g a b }
  \layout { indent = 0 ragged-right = ##f } }

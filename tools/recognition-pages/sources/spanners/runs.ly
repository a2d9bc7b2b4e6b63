% Runs with numbers of two digits.
#(set-global-staff-size 20)
\include "spanners.ily"
#(set-default-paper-size "a5landscape")
\score { \new Staff \relative c'' { \override TupletBracket.bracket-visibility = ##f c4 d e8 f e d |
  \tuplet 11/8 { c16 d e f g a g f e d c } b4 c | \tuplet 10/8 { c16[ b a g f e f g a b] } c8 d c4 | \break
  \tuplet 13/8 { g32 a b c d e f g f e d c b } c4 a2 | c4 b a8 b c d | c2 c } \layout { indent = 0 ragged-right = ##f } }

% Triplets under a bracket, under a slur, over a beam and with a bare number, and a sextuplet.
#(set-global-staff-size 20)
\include "spanners.ily"
#(set-default-paper-size "a6landscape")
\score { \new Staff \relative c'' { \tuplet 3/2 { c4 d e } \tuplet 3/2 { f,8 g a } \tuplet 3/2 { e' d c } |
  \tuplet 3/2 { g4 a8 } \tuplet 6/4 { c16 d e f e d } \once \override TupletBracket.tuplet-slur = ##t \tuplet 3/2 { e4 f d } \break
  \once \override TupletBracket.bracket-visibility = ##f \tuplet 3/2 { c4 d e } \tuplet 3/2 { r8 a, g } \tupletUp \tuplet 3/2 { d'8 e f } | c1 } \layout { indent = 0 ragged-right = ##f } }

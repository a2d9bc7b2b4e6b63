% Notes at one position that are struck anew under their slurs, and two that are tied.
#(set-global-staff-size 20)
\include "spanners.ily"
#(set-default-paper-size "a6landscape")
\score { \new Staff \relative c'' { e,8-.( e-.) f-.( f-.) a4~ a | c2-.( c-.) } \layout { indent = 0 ragged-right = ##f } }

% Long flat ties that cross a line of the staff.
#(set-global-staff-size 20)
\include "spanners.ily"
#(set-default-paper-size "a6landscape")
lies = #(define-music-function (place) (number?) #{ \once \override Tie.staff-position = #place #})
\score { \new Staff \with { \override Tie.details.height-limit = #0.8 } { \clef bass \lies -0.6 b,1~ | b,2 r \break \lies 1.2 d1~ | d2 r } \layout { indent = 0 ragged-right = ##f } }

% A 3 among the fingers of a beam, and one that stands alone.
#(set-global-staff-size 20)
\include "spanners.ily"
#(set-default-paper-size "a6landscape")
\score { \new Staff \relative c'' { \time 6/8 f,8-1 g-3 a-5 c-1 e-3 d-2 | c4.-3 e,8 f g | d'8_2 e_3 f_4 c4. } \layout { indent = 0 ragged-right = ##f } }

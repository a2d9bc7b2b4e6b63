% Systems of one to five staves on one page.
#(set-global-staff-size 15)
\include "common.ily"
\score { << \new StaffGroup << \treble 45 25
    \new Staff { R1*5 \tune 46 6 0 20 } \new Staff { \clef alto R1*10 \tune 47 0 0 15 }
    \new Staff { \clef bass R1*10 \tune 48 -6 0 5 R1*5 \tune 49 -6 0 5 } \new Staff { \clef bass R1*20 \tune 50 -6 0 5 } >>
  \new Devnull { \lines 1 5 \everyBarline } >> \layout { \context { \Staff \RemoveAllEmptyStaves } } }

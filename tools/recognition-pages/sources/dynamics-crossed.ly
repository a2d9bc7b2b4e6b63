% Marks between joined staves, with a barline through their first letters.
\include "common.ily"

marks = { g'1\f g'\ppp g'\fff g'\pppp g'\ff \break g' g'\sfz g'\ppp g'\mf g'\ffff \break }
\score {
  \new StaffGroup \with { \override StaffGrouper.staff-staff-spacing = #'((basic-distance . 12) (stretchability . 0)) }
  << \new Staff \with { \override DynamicText.extra-offset = #'(-2.3 . 0) \override DynamicLineSpanner.staff-padding = #2.5 } \marks \new Staff \lines 2 5 >>
}

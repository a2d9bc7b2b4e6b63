% Staves so close that the marks under one are nearer to the next.
#(set-global-staff-size 17)
\include "common.ily"

line = { \override DynamicLineSpanner.Y-offset = #-5.5 a'2\f a' a'\sf a' a'\p a' a'\sf a' a'\ff a' a'\sf a' \break }
\score {
  \new StaffGroup \with { \override StaffGrouper.staff-staff-spacing = #'((basic-distance . 10.5) (stretchability . 0)) }
  << \new Staff \line \new Staff \line \new Staff \line >>
}

% Turns of the staff below a singer's, as high as his words
#(set-global-staff-size 20)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t ragged-right = ##f }
\score { <<
  \new Staff \new Voice = "singer" { \time 4/4 r1 | g'4 a' b' c'' | d'' c'' b' a' }
  \new Lyrics \with { \override VerticalAxisGroup.nonstaff-unrelatedstaff-spacing.padding = #-8 } \lyricsto "singer" { There is joy in the for -- ests; }
  \new Staff \with { \override VerticalAxisGroup.default-staff-staff-spacing.basic-distance = #9 } { \relative c''' { a4\turn d16 b g f e2 } | c''2 g' | f' e' }
>> }

% The marks above the singer's staff are closer to the low notes of the piano than to his.
#(set-global-staff-size 18)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t system-system-spacing = #'((basic-distance . 9) (minimum-distance . 9) (padding . 0) (stretchability . 0)) }
voice = { \dynamicUp \override DynamicLineSpanner.staff-padding = #3 c''4\p d'' e'' d'' | e''\f d'' c'' d'' | \break c''\mf d'' e''\> d''\! | c''\p d''\< e'' d''\! | \bar "|." }
left = { \clef bass f,4 e, d, c, | f,1 | \break e4 d e d | c1 }
\score { << \new Staff \voice \addlyrics { Hold the light till all the hills lie still, bright lit -- tle bell, and all is well }
  \new PianoStaff << \new Staff { \repeat unfold 16 c''4 } \new Staff \left >> >> }

% A repeat with two endings, and a last bar.
#(set-global-staff-size 20)
\include "spanners.ily"
#(set-default-paper-size "a6landscape")
\score { \new Staff \relative c'' { \repeat volta 2 { c1 | d1 } \alternative { { e2 e } { f2 f } } g1 \bar "|." } \layout { indent = 0 ragged-right = ##f } }

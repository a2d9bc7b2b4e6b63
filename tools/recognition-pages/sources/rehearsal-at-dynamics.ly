% Letters over barlines, so close to the dynamics of their bars that both touch.
#(set-global-staff-size 18)
\include "common.ily"
\paper { indent = 0 ragged-last-bottom = ##t }

\score { \new Staff \relative c'' { \time 2/4 \dynamicUp
  c4\p d | \mark #1 c\f d | g2\mf | \mark #2 c,\p | \mark #3 e4\f c | \mark #4 c2\p \bar "|."
} }

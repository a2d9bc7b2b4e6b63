% The number of the second line doesn't count the bar that is only an upbeat.
\include "common.ily"
\paper { indent = 0 ragged-last-bottom = ##t }

\score { \new Staff \relative c'' { \key g \major \time 3/4 \partial 4
  d4 | g, a b | c2 a4 | b a g | fis2 d4 | \break
  g a b | c2 a4 | b g a | g2 \bar "|."
} }

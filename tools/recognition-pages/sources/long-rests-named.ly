% The name of its player stands before the first line, and a short rest among the long ones is written in signs.
\include "common.ily"
\paper { indent = 18\mm ragged-last-bottom = ##t }

\score { \new Staff \with { instrumentName = "Horn" } \relative c'' { \time 2/4 \compressMMRests {
  a8 f e4 | R2*92 | c'8 b g4 | R2*58 | c4 g | R2*54 | c8 b c4 | \break
  R2*5 | a8 g f4 | R2*103 | e'8 c a4 | R2*87 | b2 | R2*12 | c4 a | \break }
} }

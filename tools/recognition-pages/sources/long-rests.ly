% Rests of many bars, with their numbers.
\include "common.ily"

\score { \new Staff \relative c'' {
  \override MultiMeasureRest.expand-limit = #1
  \compressMMRests {
  c1 R1*12 c1 R1*3 c1 \break R1*24 c1 R1*7 c1 R1*15 c1 \break R1*46 c1 R1*2 c1 R1*31 c1 R1*8 c1 \break }
} }

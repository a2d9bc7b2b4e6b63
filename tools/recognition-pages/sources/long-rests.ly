% Rests of many bars, with their numbers.
\include "common.ily"

\score { \new Staff \relative c'' {
  \override MultiMeasureRest.expand-limit = #1
  \compressMMRests {
  c1 R1*12 c1 R1*3 c1 \break R1*24 c1 R1*7 c1 R1*15 c1 \break R1*46 c1 R1*2 c1 R1*31 c1 R1*8 c1 \break
  R1*19 c1 R1*33 c1 R1*36 c1 R1*39 c1 \break R1*50 c1 R1*60 c1 R1*66 c1 R1*90 c1 \break R1*100 c1 R1*103 c1 R1*118 c1 }
} }

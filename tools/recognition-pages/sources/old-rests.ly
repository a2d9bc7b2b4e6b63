% Rests of several bars as they were written of old: blocks that add up to the number above them.
\include "common.ily"

\score { \new Staff \relative c'' {
  \compressMMRests {
  c1 R1*2 c1 R1*3 c1 \break R1*4 c1 R1*5 c1 R1*6 c1 \break R1*7 \time 3/4 c2. R2.*8 c2. \break R2.*9 c2. R2.*10 c2. R2.*11 c2. \break }
} }

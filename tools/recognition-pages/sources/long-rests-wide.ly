% The bars of long rests hide most of the middle line.
\include "common.ily"
#(set-global-staff-size 21)
\paper { indent = 0 }

\score { \new Staff \relative c'' { \key f \major \time 2/4 \override MultiMeasureRest.expand-limit = #1
  \compressMMRests {
  R2*97 a4 c R2*98 a4 c R2*99 a4 c R2*100 a4 c \break
  R2*59 a4 c R2*68 a4 c R2*79 a4 c R2*80 a4 c \break }
} }

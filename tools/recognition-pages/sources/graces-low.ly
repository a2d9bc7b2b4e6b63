% The low notes among high ones under one beam have long stems, as in the music of pipers.
\include "common.ily"
\score { \new Staff { \time 2/4 \stemDown
  \grace { \stemUp g''32 d' a'' } \stemDown c''4 \grace { \stemUp g''32 g' d'' } \stemDown b'4 |
  \grace { \stemUp g''32 c' g'' d' } \stemDown a'4 \grace { \stemUp g''32 a' } \stemDown e''4 |
  \grace { \stemUp g''32 d'' g' } \stemDown d''4 \grace { \stemUp g''32 e' a'' } \stemDown c''4 \bar "|." } }

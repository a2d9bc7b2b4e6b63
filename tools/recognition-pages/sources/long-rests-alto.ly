% An orchestral part of long rests under the narrow bars of a viola.
\include "common.ily"
\paper { indent = 0 ragged-last-bottom = ##t }

\score { \new Staff \relative c' { \clef alto \key bes \major \time 3/4 \set Timing.beamExceptions = #'() \override MultiMeasureRest.space-increment = #0
  \override MultiMeasureRest.expand-limit = #1 \compressMMRests {
  R2.*24 | a8\f b c bes4 c8 | d8. c16 bes8 g es' d | R2.*52 | r8\f a f' es ces bes | bes c a4 bes16 c bes8 | R2.*18 | r4 c2\f | g2. | \break
  R2.*15 | bes8\p c16 a bes8. a16 es'4 | R2.*31 | a,2\mf c4 | R2.*56 | bes4\mf c a8. bes16 | R2.*33 | c8.\mf bes16 c8 d bes d | bes c4 a8 bes4 | R2.*225 | \break
  c2.\f | R2.*161 | c4\mf b c16 d bes ces | R2.*191 | r2 a4\f | R2.*12 | gis4\f es'8 d16 b a8 g' | R2.*4 | a,2\mf g16 aes bes bes | \break }
} }

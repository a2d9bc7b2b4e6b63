% In small print, trills touch their beams, and a forte stands between a barline and an accidental.
#(set-global-staff-size 10.7)
\include "common.ily"
\paper { indent = 0 ragged-last-bottom = ##t line-width = 110\mm }
tight = \override Script.padding = #-0.3
early = \once \override DynamicText.X-offset = #-4

\score { \new PianoStaff <<
  \new Staff \relative c'' { \tight b8.\trill a32 g a8.\trill g32 fis g4\trill a8 b | \early fis'4\f g a2 | \early cis,,4\f d e f | b8.\trill a32 g a8 b c2 \bar "|." }
  \new Staff \relative c { \clef bass c2 d | e1 | c4 d e f | g1 }
>> }

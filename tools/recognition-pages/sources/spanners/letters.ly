% The tops of an E and a Z are level strokes, like the two ends of a bracket that is open in the middle.
#(set-global-staff-size 20)
\include "spanners.ily"

#(set-default-paper-size "a6landscape")
\score { <<
  \new Staff \new Voice = "song" \relative c' { f4 g a f | g2 c, | f4 a g e | f1 | }
  \new Lyrics \with { \override LyricText.font-name = "FreeSerif" \override LyricText.font-size = #2 } \lyricsto "song" { Erd' be -- wahr, dass wir in Zeit und E -- wig -- keit }
  \new Staff { \clef bass f2 c | c1 | f2 c | f1 | }
>> }

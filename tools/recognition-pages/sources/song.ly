% A voice with words above a piano: the barlines cross only one of the gaps.
#(set-global-staff-size 18)
\include "common.ily"
\score { << \new Staff \new Voice = "voice" { \tune 8 6 0 20 } \new Lyrics \lyricsto "voice" \words \piano 9 20 \new Devnull \everyBarline >> }

% Four staves with words under each, and hairpins above.
#(set-global-staff-size 16)
\include "spanners.ily"
part = #(define-music-function (clef seed centre) (string? integer? integer?) #{
  << \new Staff \new Voice = #(number->string seed) { \clef #clef \dynamicUp \phrases #seed #centre 0 3 4 }
     \new Lyrics \lyricsto #(number->string seed) \words >> #})
\score { \new ChoirStaff << \part treble 4 7 \part treble 5 4 \part tenor 6 -2 \part bass 7 -6
  \new Devnull { \lines 1 4 \repeat volta 2 s1 \alternative { { s1 } { s1 } } s1 \break \lines 1 4 } >> }

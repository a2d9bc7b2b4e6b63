% Short words between the staves of singers, which fat print makes look like fingerings of the staff below
#(set-global-staff-size 18)
\include "common.ily"
\paper { indent = 0 ragged-right = ##f ragged-bottom = ##t }
part = #(define-music-function (name words) (string? ly:music?) #{
  << \new Staff \new Voice = #name { \key f \major \time 4/4 \relative c'' { bes4. bes8 a4 g | fis2 fis4 g | r4 a a a | d2 bes } }
     \new Lyrics \with { \override LyricText.font-name = "FreeSerif" \override LyricText.font-size = #1 } \lyricsto #name { $words } >> #})
\score { \new ChoirStaff <<
  \part "a" \lyricmode { i a e ca -- ro e pe -- chez i so -- ro a }
  \part "b" \lyricmode { ni e ca -- ro a te -- so -- ro i per -- du -- to }
  \part "c" \lyricmode { e i se -- re -- ni e for -- tu -- na -- ti a } >> }

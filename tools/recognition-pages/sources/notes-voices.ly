% Two voices on each staff, with words between the staves.
#(set-global-staff-size 18)
\include "common.ily"
\score { << \new ChoirStaff << \new Staff << \new Voice = "voice" { \voiceOne \richTune 63 9 0 15 } \new Voice { \voiceTwo \tune 64 0 0 15 } >>
    \new Lyrics \lyricsto "voice" \words
    \new Staff << \clef bass \new Voice { \voiceOne \tune 65 -2 0 15 } \new Voice { \voiceTwo \richTune 66 -11 0 15 } >> >>
  \new Devnull { \lines 5 3 } >> }

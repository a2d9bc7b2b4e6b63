% Print so small that ink fills the bowls of the clefs before the barlines.
#(set-global-staff-size 14)
\include "common.ily"
\score { \new Staff << \richTune 14 0 3 18 {
  s1*2 \clef bass s1 \clef treble s1*2 \clef bass s1 \break s1 \clef treble s1 \clef bass s1 \clef treble s1 \clef bass s1 \clef treble s1 \break
  \clef bass s1 \clef treble s1 \clef bass s1 \clef treble s1 \clef bass s1 \clef treble s1 \bar "|." } >> }

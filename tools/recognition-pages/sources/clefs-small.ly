% Small print where the clef changes to one between two lines, and naturals stand below one another like a treble clef.
#(set-global-staff-size 17)
\include "common.ily"
\score { \new Staff << \tune 64 -5 0 32 {
  \clef bass \key ees \major s1*2 \key d \major s1*2 \key ges \major s1 \break s1 \clef tenor s1*2 \clef bass s1 \key g \major s1 \break
  \key b \major s1*2 \clef alto s1 \clef treble s1 \clef tenor s1 \break s1 \key aes \major s1 \clef bass s1*2 \key e \major s1 \break
  s1 \key des \major s1 \key c \major s1*2 \clef tenor s1 \break \key a \major s1*2 \key bes \major s1 \clef bass s1*3 \bar "|." } >> }

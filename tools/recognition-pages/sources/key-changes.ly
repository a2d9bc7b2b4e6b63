% Changes of key and clef inside the lines and at their ends, with the naturals that cancel a key.
#(set-global-staff-size 17)
\include "common.ily"
\score { \new Staff << \tune 75 1 6 48 {
  \key d \major s1*2 \key bes \major s1*2 \break \key c \major s1 \clef bass s1 \key e \major s1*2 \break
  s1 \key g \major s1*2 \bar "||" \key aes \major s1 \break s1 \key f \major s1 \clef treble s1 \key a \major s1 \break
  s1*2 \bar "||" \key c \major s1*2 \break \key b \major s1*2 \key d \major s1 \clef alto s1 \break
  s1 \key ees \major s1*2 \key c \major s1 \break s1 \clef tenor s1 \key a \major s1*2 \break
  \key des \major s1 \clef treble s1 \key bes \major s1*2 \break s1*2 \key g \major s1 \clef bass s1 \break
  s1*2 \bar "||" \key c \major s1*2 \break s1 \key fis \major s1*2 \key f \major s1 \bar "|." } >> }

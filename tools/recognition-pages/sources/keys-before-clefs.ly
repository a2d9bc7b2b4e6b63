% New keys of one sign that stand between a barline and a new clef, as close as some engravers set them.
\include "common.ily"
keyThen = #(define-music-function (pitch clef) (ly:pitch? ly:music?) #{
  \once \override Staff.KeySignature.extra-offset = #'(-0.4 . 0) \once \override Staff.KeyCancellation.extra-offset = #'(-0.4 . 0)
  \key #pitch \major \grace s16 \once \override Staff.Clef.extra-offset = #'(-1.8 . 0) #clef #})
\layout { \context { \Score \override GraceSpacing.spacing-increment = 0 \override GraceSpacing.shortest-duration-space = 0 } }
\score { \new PianoStaff <<
  \new Staff << \tune 18 5 0 12 {
    s1*2 \bar "||" \keyThen g {} s1 \break s1*2 \bar "||" \keyThen c {} s1 \break s1*2 \bar "||" \keyThen f {} s1 \break s1 \bar "||" \keyThen c {} s1*2 \bar "|." } >>
  \new Staff << \tune 19 1 0 12 {
    s1*2 \keyThen g \clef bass s1*3 \keyThen c \clef treble s1*3 \keyThen f \clef bass s1*2 \keyThen c \clef treble s1*2 } >>
>> }

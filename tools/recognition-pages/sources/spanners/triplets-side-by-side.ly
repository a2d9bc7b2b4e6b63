% The triplets of both hands have their numbers side by side between the staves, one a little lower.
#(set-global-staff-size 20)
\include "spanners.ily"
#(set-default-paper-size "a6landscape")
\paper { ragged-last-bottom = ##t }
at = #(define-music-function (x y) (number? number?) #{ \once \override TupletNumber.extra-offset = #(cons x y) #})
\score {
  \new PianoStaff \with { \override StaffGrouper.staff-staff-spacing = #'((basic-distance . 11) (minimum-distance . 11) (padding . -10)) } <<
    \new Staff { \time 3/4 \stemDown
      \at #-0.6 #-0.2 \tuplet 3/2 { g'8 b' e'' } b'8. g'16 b'8 r | \at #-0.6 #-0.2 \tuplet 3/2 { a'8 b' d'' } b'8. a'16 b'8 r }
    \new Staff { \time 3/4 \clef bass \stemUp
      \at #0.3 #0 \tuplet 3/2 { g8 b e' } b8. g16 b8 r | \at #0.3 #0 \tuplet 3/2 { a8 b d' } b8. a16 b8 r }
  >>
  \layout { indent = 0 ragged-right = ##f }
}

% The 3 between two staves belongs to the upper one, then to the lower one, and then to both.
#(set-global-staff-size 20)
\include "spanners.ily"
#(set-default-paper-size "a6landscape")
upper = { \stemDown \tupletDown \tuplet 3/2 { e'8 f' g' } }
plain = { \stemDown e'8 f'16 g' }
\score { \new PianoStaff \with { \override StaffGrouper.staff-staff-spacing = #'((basic-distance . 7.5) (padding . 0.3) (stretchability . 0)) } <<
  \new Staff { \time 2/4 \upper \upper | \plain \plain | \upper \upper | c''2 }
  \new Staff { \clef bass \stemUp \tupletUp c8 d16 e c8 d16 e | \tuplet 3/2 { c8 d e } \tuplet 3/2 { c8 d e } |
    \omit TupletNumber \tuplet 3/2 { c8 d e } \tuplet 3/2 { c8 d e } | c2 } >>
  \layout { indent = 0 ragged-right = ##f } }

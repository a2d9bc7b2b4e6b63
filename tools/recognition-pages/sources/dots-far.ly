% Large dots that old engravers set far from their heads, against a line of the staff.
#(set-global-staff-size 20)
\include "common.ily"
#(set-default-paper-size "a6landscape")
\score {
  \new Staff {
    \override Dots.font-size = #4
    \override DotColumn.padding = #1.8
    \time 4/4 g'4. a'8 b'4. c''8 | b'8. a'16 a'8. g'16 c''4. d''8 | d''4. b'8 a''4. g''8 | b'2. r4
  }
  \layout { indent = 0 ragged-right = ##f }
}

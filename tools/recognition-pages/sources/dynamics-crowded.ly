% Old plates have no room: dynamics reach into the lower staff and touch stems, and trills stand on the top line.
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t line-width = 15\cm ragged-right = ##f }
down = #(define-music-function (steps) (number?)
          #{ \once \override DynamicText.extra-offset = #(cons 0 (- steps)) \once \override Script.extra-offset = #(cons 0 (- steps)) #})
\new PianoStaff \with { \override StaffGrouper.staff-staff-spacing = #'((basic-distance . 9) (stretchability . 0)) }
<<
  \new Staff { \down 3 c''4_\f d'' \down 1.2 b'\trill g' | \down 1.8 c''4_\mf \down 1.8 a'\trill b' c'' | \down 2.9 e''2_\f \down 2.1 c''_\p \bar "|." }
  \new Staff { c'8 e' g' e' c' e' g' e' | c'4 b8 d' c'2 | g'1 }
>>

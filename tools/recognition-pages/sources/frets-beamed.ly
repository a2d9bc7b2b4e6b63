% The stems of a tablature tell its rhythm, though its distances suggest another one. Beams and flags are no numbers.
#(set-global-staff-size 20)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t }
\new TabStaff { \tabFullNotation \relative c { \time 4/4
  g8 d' g b d b g d | c8 e g c e c g e | g,8 d' g b g' b, g d | e,4 b' e8 g b g | c,4. e8 g4 c |
  d,8 a' c fis c a fis' c | <g, d' g b g'>1 \bar "|." } }

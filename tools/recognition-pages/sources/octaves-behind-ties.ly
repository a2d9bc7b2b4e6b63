% The 8 of an octave line that stands between a chord that is held on and the next one
#(set-global-staff-size 20)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t ragged-right = ##t }
\new Staff { \time 2/4 \override Staff.OttavaBracket.shorten-pair = #'(-1.4 . 0)
  <e' c''>4~ <e' c''>16[ \ottava 1 <e'' c''' e'''> <f'' d''' f'''> q] \ottava 0 | g'4~ g'16[ \ottava 1 c''' d''' e'''] \ottava 0 | }

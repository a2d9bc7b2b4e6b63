% Small parts with what stands close together there: a grace note behind a note, a dot above a dynamic, "pizz." under the
% staff of another player, and trills whose letters touch.
#(set-global-staff-size 16.33)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t ragged-right = ##t }
\new StaffGroup <<
  \new Staff \relative c' { \time 4/4 c16 d e \acciaccatura g8 f16 e4 d-. c | e4-.\f d8-.\p c e4 c \bar "|." }
  \new Staff \relative c'' { b'4^\markup \italic "pizz." b,8 a b4\trill c\trill | g8\trill a\trill b\trill a\trill g4\trill e\trill }
>>

% What stands below rests is not sung, however many words it has.
#(set-global-staff-size 18)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t }
\score { <<
  \new Staff \relative c'' { c4 d e f | r1 | r1_"Change to the small flute" | r1 | \bar "|." }
  \new Staff \relative c'' { c4 c c c | c c c c | c c c c | c c c c }
>> }

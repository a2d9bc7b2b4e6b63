% Grace notes under beams: before a note, at its end, and in front of others that are beamed themselves.
#(set-global-staff-size 20)
\include "common.ily"
\score { \new Staff {
  \grace { c''8 d'' } e''4 c'' \grace { b'32 c'' d'' } c''4 a' \grace { e'8 f' } g'4 b'8 c'' \afterGrace d''2 { c''8 d'' } \break
  e''4 d'' \grace { a'8 b' } c''8 d'' e'' f'' \grace { g'8 a' b' } c''2 a'4 f' } }

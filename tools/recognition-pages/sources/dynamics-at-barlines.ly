% An fz whose tail reaches the barline before it.
#(set-global-staff-size 18)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t }
beats = { c''16 d'' e'' f'' c'' d'' e'' f'' c'' d'' e'' f'' }
tune = { c''16 d'' e'' f'' \beats c''16\fz d'' e'' f'' \beats c''16\sfz d'' e'' f'' \beats c''16\fz d'' e'' f'' \beats \bar "|." }
\score { \new StaffGroup << \new Staff \tune \new Staff { \repeat unfold 4 c''1 } >> }

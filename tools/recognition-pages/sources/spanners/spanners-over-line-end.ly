% A slur and two hairpins that go on in the next system, and slurs that end and begin there.
#(set-global-staff-size 20)
\include "spanners.ily"
#(set-default-paper-size "a6landscape")
\paper { system-system-spacing.padding = 3 ragged-bottom = ##t }
\score { \new Staff \relative c'' { c4 d( e f | g2 a4 b\< \break c4 b a\! g) | f( e) d\>( c) \break
  e4( f g)\! a | c,4( e g f) } \layout { indent = 0 ragged-right = ##f } }

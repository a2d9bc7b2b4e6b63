% Chords on all strings of a tablature, which are as tall as its barlines.
\include "common.ily"

strums = {
  <f c' f' a' c'' f''>4 q <g b d' g' b' g''> q | <c' e' g' c'' e''> q <e b e' gis' b' e''> q |
  <f c' f' a' c'' f''> <g b d' g' b' g''> <f c' f' a' c'' f''> <g b d' g' b' g''> | <a e' a' c'' e''> q <e b e' g' b' e''>2 |
  <e b e' gis' b' e''>2 <a e' a' cis'' e''> | <g d' g' bes' d'' g''> <f c' f' aes' c'' f''> | \break
}
twice = { \strums \strums }
\score { \new StaffGroup << \new Staff { \clef "treble_8" \transpose c c, \twice } \new TabStaff { \transpose c c, \twice } >> }

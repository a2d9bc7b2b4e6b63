% Ties of a lower voice: over the end of a line, where the upper voice goes on above them, and within one.
#(set-global-staff-size 18)
\include "spanners.ily"
#(set-default-paper-size "a6landscape")
\score { \new Staff { \clef treble \omit Staff.TimeSignature
  << { g'4 c''8 d'' e'' f'' g'' e'' | e''8 d'' c'' d'' e'' d'' e'' f'' } \\ { e'4 f' g'2 | c'2~ c'8 c' f'4~ } >> \break
  << { d''8 f'' e'' d'' c''4 d'' | e''2 d'' } \\ { f'8 bes a4~ a2 | g'1 } >> }
  \layout { indent = 0 ragged-right = ##f } }

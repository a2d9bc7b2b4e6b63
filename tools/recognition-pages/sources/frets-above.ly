% A tablature close above a staff: the eights on its lowest line leave dashes of that.
#(set-global-staff-size 18)
\include "common.ily"
\paper {
  ragged-bottom = ##t
  system-system-spacing = #'((basic-distance . 1) (minimum-distance . 1) (padding . 1))
}

music = { c4\6 c\6 c\6 e\5 | c\6 c\6 d\6 c\6 | \break c\6 e\5 c\6 c\6 | c\6 c\6 g2\5 | \break }
\score { <<
  \new Staff \with { \omit StringNumber } { \clef "G_8" \music }
  \new TabStaff { \music }
>> }

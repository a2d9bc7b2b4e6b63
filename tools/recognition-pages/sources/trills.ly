% Trills, which the text engine reads as letters, and mordents, whose middle looks like a dot.
#(set-global-staff-size 18)
\include "common.ily"
\paper { ragged-last-bottom = ##t }

melody = \relative c'' {
  c4\trill d\mordent e2\prall | g2\trill e\mordent | a,4\prall b\mordent a2\trill | g1\trill | \break
  e4\mordent f\prall g2\trill | a'4\prall g\mordent f\trill e\mordent | c2\mordent a\prall | c1\trill | \break
}
\score { \new Staff \with { instrumentName = "Flute" } \melody }

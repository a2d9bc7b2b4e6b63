% Pedal lines with one change. The second one goes on in the next line.
#(set-global-staff-size 18)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t }
\relative c { \clef bass \set Staff.pedalSustainStyle = #'bracket
  c4\sustainOn e g\sustainOff\sustainOn c | c, e g\sustainOff c | c,\sustainOn e\sustainOff\sustainOn g c | \break
  c, e g\sustainOff c | c,1 \bar "|." }

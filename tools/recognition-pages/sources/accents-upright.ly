% Upright accents that a staff line crosses, at other heights of the arms each time.
#(set-global-staff-size 18)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t }
\relative c'' { \time 4/4
  a4^^ b^^ c^^ d^^ | b2^^ g4^^ a^^ | d8^^ c b^^ a b4^^ c^^ | \break
  g4^^ a8^^ b^^ c2^^ | b4.^^ a8^^ a4^^ b^^ | a1^^ | \bar "|." \break }

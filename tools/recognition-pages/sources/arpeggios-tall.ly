% Wavy lines exactly as high as their staff, which stands alone: barlines are, too.
\include "common.ily"
\paper { ragged-last-bottom = ##t }

\new Staff \relative c' {
  \time 3/4 \key g \major
  <d fis a d>4\arpeggio <e g b d>\arpeggio <fis a c e>\arpeggio | <d fis a c>2.\arpeggio | <b e g>4 <g' b d fis>2\arpeggio | \break
  <e g b d fis>4\arpeggio <d fis b d>2\arpeggio | r4 <e g c>4\arpeggio r | <d fis a d fis>4\arpeggio <fis b d fis>2\arpeggio | \break
  <e g c e g>4\arpeggio r2 | <fis a c e>4\arpeggio <fis a d fis>\arpeggio <e g b e>\arpeggio | <g c e>2.\arpeggio |
}

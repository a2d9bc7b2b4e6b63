% Every kind of rest, and the signs that stand around notes.
#(set-global-staff-size 20)
\include "common.ily"

upper = \relative c'' {
  r1 | r2 r4 r8 r16 r32 r | r2. r8. r16 | c2 r4.\fermata r8 | \break
  c2\trill d\trill | e4\prall g,\prall e'\mordent g,\mordent | c4^^ e^^ g,_^ e_^ | d'4\downbow e\upbow g,\downbow f\upbow | \break
  <e g c e>2\arpeggio <f a c f>\arpeggio | \repeat percent 3 { c'4 d e f } | \break
  fisis,4 cisis' beses eeses | <fis, a cis>2 <es g bes> | c'4-1 d-2 e-3 c-1 | d-2 e-3 c-1 d-2 | e1-3 \break
}
lower = \relative c { \clef bass
  \repeat unfold 4 { c2\sustainOn e4 g\sustainOff } \repeat unfold 13 { c,2 g' }
}
\score { \new PianoStaff << \new Staff \upper \new Staff \lower >> }

% Seconds in chords, also on ledger lines, where close heads look like letters; and keys that change before a new time,
% which together look like clefs.
\include "common.ily"
\paper { ragged-last-bottom = ##t }

upper = \relative c' {
  <g b c e>4 <b d e g> <a c d f>2 | <c e f a>4 <b c e g> <a b d f>2 | <g a c e>4 <e' f a c> <f g b d>2 | <g b c f>4 <a c d> <c d f a>2 | \break
  \key b \major <ais cis dis fis>4 <gis b cis e> <b cis e gis>2 | <cis dis fis ais>4 <e fis ais cis> <fis gis b dis>2 | \time 3/4 \key des \major <ges aes c es>4 <f ges bes> <es f aes> | <aes c des f>2. | \break
  \time 4/4 \key a \major <gis' a cis e>4 <a b d fis> <b d e gis>2 | <d e gis b>4 <cis d fis> <e a b>2 | \time 2/4 \key c \major <g, b c e>4 <a c d> | <c d f a>2 | \break
}
lower = \relative c { \clef bass
  <c d f a>4 <e g a c> <f g b>2 | <e, g a c>4 <d f g b> <c e f a>2 | <b' c e g>4 <a c d f> <d e g>2 | <e a b d>4 <g a c> <f a b d>2 |
  \key b \major <e, fis ais cis>4 <dis fis gis b> <cis e fis>2 | <b dis e gis>4 <gis' ais cis e> <fis ais b>2 | \time 3/4 \key des \major <f ges bes des>4 <es f aes> <ges aes c> | <des f ges bes>2. |
  \time 4/4 \key a \major <e fis a cis>4 <fis a b d> <d e gis>2 | <cis e fis a>4 <b d e gis> <a cis d fis>2 | \time 2/4 \key c \major <c e f a>4 <d f g> | <g a c e>2 |
}
\score { \new PianoStaff << \new Staff \upper \new Staff \lower >> }

% Hairpins as short as accents, behind a crescendo and behind dynamics, and accents beside them.
#(set-global-staff-size 16)
\include "spanners.ily"
#(set-default-paper-size "a5landscape")
\score { \new Staff { \override Hairpin.minimum-length = #2.2 \override Hairpin.to-barline = ##f
  d''4.\< fis''8\! g''\> b''\! a''4 | b''4\mp\> a''8\! g'' fis''4-> e'' | g''2 fis''4-> d''\p\> | e''\! d'' cis''-> b' | d''1 |
} \layout { indent = 0 } }

% A 4 on every string, alone and behind a 1: in small print its hole closes, and it looks like a 1.
#(set-global-staff-size 16)
\include "common.ily"

\paper { ragged-bottom = ##t }
music = {
  gis,4\6 cis\5 fis\4 b\3 | dis'4\2 gis'\1 fis\6 b\5 | e'4\4 a'\3 cis''\2 fis''\1 |
  <gis,\6 cis\5 fis\4 b\3 dis'\2 gis'\1>2 <fis\6 b\5 e'\4 a'\3 cis''\2 fis''\1>2 |
}
\score { << \new Staff \with { \omit StringNumber } { \clef "treble_8" \music } \new TabStaff \music >> }

% Chords with seconds and sharps, also behind a clef and a barline, above a tablature that has rows of 1 on its strings.
#(set-global-staff-size 18)
\include "common.ily"

\paper { ragged-bottom = ##t }
music = {
  <d\6 a,\5 f\4 dis'\3 a'\2 e'\1>2 <b\6 d'\5 b'\4 cis''\3 fis''\2 c'''\1>4 r4 |
  <f'\4>4 <f\6 a\5 f'\4 a'\3 cis''\2 e''\1>4 <gis\5 c'\4>4 <dis''\2>4 |
  <g\6 b\5 f'\4 gis'\3 c''\2 e''\1>4 <fis\6 a\5 cis'\4 gis'\3 c''\2 dis''\1>4 <a,\6 c\5 dis\4 b\3 d'\2 a'\1>4 <b,\6 e\5 fis\4 b\3>4 |
  <f\6 g\5 e'\4 a'\3 b'\2>2 <f\6 b\5 cis'\4 a'\3 b'\2 g''\1>2 | \break
  <d\6 ais\5 d'\4 gis'\3 ais'\2 f''\1>4 <b'\1>4 <e\6 b\5 e'\4 a'\3 cis''\2 gis''\1>2 |
  <cis\6 gis\5 cis'\4 e'\3 gis'\2 cis''\1>2 <g,\6 ais,\5 f\4 ais\3 cis'\2>2 |
  <e,\6 cis\5 d\4 g\3 b\2 e'\1>4 <gis,\6 dis\5 g\4 d'\3 f'\2 g'\1>4 <fis'\1>4 <cis\6 a\5 cis'\4>4 |
  <fis,\6 c\5 fis\4 c'\3 e'\2>4 <fis\4 gis\3>4 <a,\6 e\5 b\4 g\3 fis'\2>4 <e\5 g\4 c'\3 fis'\2 ais'\1>4 |
}
\score { << \new Staff \with { \omit StringNumber } { \clef "treble_8" \music } \new TabStaff \music >> }

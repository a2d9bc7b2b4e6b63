% Numbers of one and two digits, also on all strings, in a tablature whose barlines do not reach the notes above it.
\include "common.ily"

\paper { ragged-bottom = ##t }
low = { <g,\6 b,\5 d\4 g\3 b\2 g'\1>4 }
highHalf = { <d\6 a\5 d'\4 fis'\3 a'\2 d''\1>2 }
sharps = { <ais,\6 f\5 ais\4 d'\3 f'\2 ais'\1>2 }
high = { <d\6 a\5 d'\4 fis'\3 a'\2 d''\1>4 }
single = { d'\6 g'\5 bes'\4 d'\6 }
music = {
  \low \high \low \high | \high \high \low \low | \single | \sharps \highHalf | \break
  \low \low \high \high | \sharps <f,\6 c\5 f\4 a\3 c'\2 f'\1>4 c'\5 | <c'\5 g'\4>2 <bes'\4 d''\3> | \sharps \high \low |
}
\score { << \new Staff \with { \omit StringNumber } { \clef "treble_8" \music } \new TabStaff \music >> }

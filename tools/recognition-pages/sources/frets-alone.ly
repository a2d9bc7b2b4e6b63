% A tablature without notes above it: its first chord stands near the start, and its stems cross the strings.
\include "common.ily"

music = {
  <d\6 a\5 d'\4 fis'\3 a'\2 d''\1>2 <g,\6 b,\5 d\4 g\3 b\2 g'\1>4 e'4\1 | e2\6 a2\5 | c'4\2 d\4 <a,\5 e\4>2 |
  g'4\1 a\3 b\2 f\4 | \break
  <a\4 cis'\3>2 <e'\5 a'\4>2 | d'4\6 b'\1 a,\5 c'\2 | <g,\6 b,\5 d\4 g\3 b\2 g'\1>1 | <d\6 a\5 d'\4 fis'\3 a'\2 d''\1>1 |
}
\score { \new TabStaff { \tabFullNotation \music } }

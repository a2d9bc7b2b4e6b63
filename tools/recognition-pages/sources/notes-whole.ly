% Whole notes on and beside ledger lines, among notes with stems that look like a row of letters.
\include "common.ily"

upper = \relative c''' { \voiceOne g4 a g f | g1 | a4 a b a | a1 | a4 b a a | b1 | \break
                         a4 a a a | a1 | c4 c a a | c1 | c4 a c a | a1 | \break }
lower = \relative c' { \voiceTwo c4 d c2 | c1 | c4 d e c | b1 | c4 b c c | a1 | \break
                       c4 c c c | c1 | a4 c a c | <a c>1 | c4 c c c | c1 | \break }
\score { \new Staff << \new Voice \upper \new Voice \lower >> }

% Two voices that share a whole note, as at the end of a hymn: its heads stand side by side.
\include "common.ily"
\score { \new Staff << \new Voice { \voiceOne d'1 e' f' g' b' c'' \break d'' f'' g'' a'' c' b }
                       \new Voice { \voiceTwo d'1 e' f' g' b' c'' \break d'' f'' g'' a'' c' b } >> }

% The last line of a piece in another key than the next one has.
\include "common.ily"
\paper { ragged-right = ##f ragged-last-bottom = ##t }
tune = \relative c' { \repeat unfold 3 { es4 g bes g | aes c bes2 } }

\score { \new Staff { \key es \major \time 4/4 \omit Staff.TimeSignature
    \set Score.currentBarNumber = #7 \set Score.barNumberVisibility = #all-bar-numbers-visible \bar "" \tune \bar "|." }
  \layout { order = 1 indent = 0 } }
\score { \new Staff { \time 4/4 \relative c' { \repeat unfold 3 { e4 g b g | a c b2 } } \break }
  \header { piece = "2." } \layout { order = 2 } }

% Short pieces on one page, each with a key and a clef of its own
#(set-global-staff-size 20)
\include "common.ily"
\paper { ragged-last-bottom = ##t }
line = { a'4 b' g' e' g' a' b' d'' e'' d'' b' a' g'2 a' }
piece = { \line \break \line \bar "|." }
\score { \new Staff \with { printKeyCancellation = ##f explicitKeySignatureVisibility = #end-of-line-invisible
                            explicitClefVisibility = #end-of-line-invisible } {
  \key g \major \piece \break \key c \major \piece \break
  \clef "treble_8" \key g \major \transpose c c, \piece \break \key d \major \transpose c c, \piece } }

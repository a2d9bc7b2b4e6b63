% Changes of key at the ends of lines that only the next line shows: its naturals, or the room behind its clef.
\include "common.ily"
\score { \new Staff \with { explicitKeySignatureVisibility = #end-of-line-invisible } << \tune 40 4 0 12 {
  \override Staff.KeyCancellation.break-visibility = #end-of-line-invisible
  \key f \major s1*3 \bar "||" \break \key c \major s1*3 \break \key d \major s1*3 \bar "||" \break \key c \major s1*3 \break } >> }

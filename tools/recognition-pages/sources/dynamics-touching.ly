% Close notes whose dynamics nearly touch, and a p over a barline, where a rehearsal letter would stand.
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t line-width = 14\cm ragged-right = ##f }
\relative c'' { c4\pp d\ppp e\mp f\fff | c4\fp d\sfz e\sff f\pppp | \once \override DynamicText.X-offset = -3.5 c1^\p | c \bar "|." }

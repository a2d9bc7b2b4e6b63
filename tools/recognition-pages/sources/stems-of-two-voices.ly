% Half notes and quarters on one stem, which belong to two voices
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t ragged-right = ##t }
together = { \stemUp \override NoteColumn.ignore-collision = ##t }
\new Staff << { \key ges \major \time 4/4 \together es'4 d' f' g' | c'' bes' a' g' }
              { \together bes'2 c'' | f' d' } >>

% Letters that are pages of a book in a title, and would be dynamics in the music.
#(set-global-staff-size 18)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t ragged-last = ##f }
\header { title = "Sonata ff. and Fugue" subtitle = \markup \italic "pp. 12 ff. of the first book" composer = "Q. Leader" tagline = ##f }
\relative c'' { \time 4/4 c4 d e f | g a b c | d c b a | g1 \bar "|." }

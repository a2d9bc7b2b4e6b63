% The name before the first line is no part of the music.
\include "common.ily"
\paper { indent = 20\mm }

\score { \new Staff \with { instrumentName = "Basset Horn" } \relative c'' { \key aes \major \time 4/4
  a2 es | d' g,4 f | g2 bes | g bes4 c | \break
  c2 d | d es4 g | d2 es | c f4 es | \break
  es2 g | d g,4 f | \break
} }

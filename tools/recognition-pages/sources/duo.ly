% Words below the upper of two players, who has low beams, and close above high beams of the lower one; one above its
% staff tells the lower player what to do.
#(set-global-staff-size 20)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t }
words = #(define-event-function (text) (string?) #{ _\markup \italic #text #})
oboe = \relative c'' { \once \override TextScript.extra-offset = #'(0 . -0.5) e8\words "sempre legato" f b, e, g2 | d'4\words "rit." c e r | e4\words "cresc. molto" f b, r |
  d2.\words "a tempo" c4 | e4 d c r | \break g4\words "poco rall." b a r | c2 g | \bar "|." \break }
bassoon = \relative c { \clef bass d4 g, g r | e'8 a, g c b2 | g'4 e d r | e2. d4 | c4^\markup "pizz." e g e |
  f8 g a b c4 r | c,1\words "dolce" | }
\score { \new StaffGroup \with { \omit SpanBar } <<
  \new Staff \with { \override TextScript.extra-offset = #'(0 . -1.2) } \oboe \new Staff \bassoon >> }

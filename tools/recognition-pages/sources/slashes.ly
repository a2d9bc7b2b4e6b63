% Small notes without and with a slash, by turns.
\include "common.ily"
\paper { indent = 0 ragged-last-bottom = ##t }
pair = #(define-music-function (small note) (ly:music? ly:music?) #{ \grace #small #note #note \slashedGrace #small #note #note #})

\score { \new Staff { \time 4/4 \numericTimeSignature
  \pair e'8 d'4 | \pair c'8 d'4 | \pair g'8 f'4 | \pair d''8 c''4 | \pair f''8 e''4 | \pair d''8 e''4 | \pair a''8 g''4 | \break
  \pair c''8 b'4 | \pair e''8 d''4 | \break
} }

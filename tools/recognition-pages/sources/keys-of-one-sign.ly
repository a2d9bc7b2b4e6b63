% Changes to a key of one sign without naturals, on a staff alone: the new time behind them tells them from accidentals,
% or how far the next note stands from them.
\include "common.ily"
\paper { ragged-last-bottom = ##t }
turn = #(define-music-function (note time) (ly:pitch? fraction?) #{ \key #note \major \shownTime #time #})
\score { \new Staff \with { printKeyCancellation = ##f } << \tune 65 -6 0 21 { \clef bass \numericTimeSignature
  \turn c 4/4 \mark \markup \bold \box "A" s1*2 \turn ges 2/2 s1 \turn g 3/8 s1 \break s1*2 \turn b 2/4 s1 \turn f 9/8 s1 \break
  \turn g 3/4 \mark \markup \bold \box "A" s1*2 \turn des 4/4 s1 \turn g 6/8 s1 \break s1*2 \turn e 3/2 s1 \turn f 3/4 s1 \break
  \key ees \major s1 \key g \major s1 \key e \major s1 \key f \major s1 \key g \major s1 } >> }

% The voices of a madrigal, with whole names before the first line and letters before the next one
#(set-global-staff-size 20)
\include "common.ily"
\paper { indent = 15\mm short-indent = 8\mm ragged-right = ##f ragged-bottom = ##t }
voice = #(define-music-function (name letter music) (string? string? ly:music?) #{
  \new Staff \with { instrumentName = #name shortInstrumentName = #letter
                    \override InstrumentName.font-name = "FreeSerif" } { \key f \major $music } #})
\score { \new ChoirStaff <<
  \voice "Canto" "C." { bes'4 c'' d'' bes' \break a'2 f' }
  \voice "Quinto" "Q." { f'4 g' a' f' \break f'2 d' }
  \voice "Alto" "A." { d'4 es' f' d' \break c'2 a } >> }

% Ties below high notes, some of them in the ledger lines.
#(set-global-staff-size 20)
\include "spanners.ily"
#(set-default-paper-size "a7landscape")
lies = #(define-music-function (place) (number?) #{ \once \override Tie.staff-position = #place #})
notes = { \lies 5.8 b''4~ b'' g'' e'' | <b'' d'''>2~ q4 c'' | \lies 7.8 d'''4~ d''' \lies 5.8 b''~ b'' }
\score { \new Staff \with { \override LedgerLineSpanner.length-fraction = #0.5 \override Tie.direction = #DOWN \omit TimeSignature } { \notes \break \notes } \layout { indent = 0 ragged-right = ##f } }

% Its clef alone tells that four lines are no tablature. Two stand one space apart.
#(set-global-staff-size 20)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t }
\score { << \new Staff { \time 4/4 c''4 d'' e'' f'' | c''1 \bar "|." } \new Staff \with { \override StaffSymbol.line-count = #4 } {
  \clef percussion f'8 f' a' a' f'4 d' | b2 d' } \new Staff \with { \override StaffSymbol.line-count = #2 } {
  \clef percussion d'8 d' b b d'4 b | b2 f' } >> }

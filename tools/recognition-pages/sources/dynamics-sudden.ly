% Marks that the score has no sign for, and hairpins close behind an fff.
\include "common.ily"
#(set-global-staff-size 18)

sffz = #(make-dynamic-script "sffz")
\score { \new StaffGroup <<
  \new Staff \relative c'' { g4\fz a b c | d2\fff\> c4 b\! | a4\sfp g a b | c2\sffz b | \break }
  \new Staff \relative c { \clef bass c4\fff\< d e f\! | g2\fz e | d2\mf g4\fff\> e\! | c1\p | \break }
>> }

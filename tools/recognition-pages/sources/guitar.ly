% The same music in notes and in frets, with chords.
#(set-global-staff-size 19)
\include "common.ily"
music = \tune 77 4 3 20
\score { << \new StaffGroup << \new Staff \music \new TabStaff \transpose c' c \music >> \new Devnull \lines 4 5 >> }

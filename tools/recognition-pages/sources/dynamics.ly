% The dynamic marks under staves of 7 mm.
#(set-global-staff-size 20)
\include "dynamics.ily"

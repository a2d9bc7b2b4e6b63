% The dynamic marks under staves of 5 mm.
#(set-global-staff-size 14.2)
\include "dynamics.ily"

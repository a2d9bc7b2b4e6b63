% The dynamic marks under staves of 9 mm.
#(set-global-staff-size 25.5)
\include "dynamics.ily"

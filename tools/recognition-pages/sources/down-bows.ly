% The legs of a down bow look like stems, and may meet the stem below them.
#(set-global-staff-size 20)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t }
\relative c'' { \time 4/4 c4\downbow d\downbow e\downbow f\downbow | g\downbow b\downbow a8\downbow[ g] f\downbow[ e] |
  b4\downbow a\downbow g2\downbow | f4\downbow g\downbow a\downbow f\downbow \bar "|." \break }

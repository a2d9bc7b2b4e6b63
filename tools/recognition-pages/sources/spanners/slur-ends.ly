% Slurs that end steeply above their last heads, with ledger lines, accidentals and further slurs behind those.
#(set-global-staff-size 14)
\include "spanners.ily"
#(set-default-paper-size "a5landscape")
\paper { line-width = 161\mm system-system-spacing.basic-distance = 10 }
\score { \new Staff { b'16( cis'' b' d'') c''16( d'') c''( e'') f''16( g'' b'') gis'' a''16( g'' a'' c''') | b''16( c''') b''( a'') g''16( e'' c'' e'') f''16( gis'' f'' g'') e''16( g'' f'' g'') | a''16( f'' g'') fis'' e''16( dis'' e'') f'' g''16( fis'' a'') b'' a''16( f'' d'') b' \break
  g''16( b'') g''( e'') fis''16( e'' c'' eis'') dis''16( e'') f''( g'') fis''16( g'') e''( f'') | eis''16( f'' e'') f'' e''16( d'') b'( d'') c''16( b' a') gis' a'16( b') ais'( b') | c''16( b' c'' d'') eis''16( f'') e''( d'') b'16( c'') d''( c'') b'16( d'') e''( f'') } \layout { indent = 0 ragged-right = ##f } }

% Marks whose letters are thin, also on a coarse page, in LilyPond's own font and in an older one.
#(set-global-staff-size 17)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t }
#(define (in-font font kerning)
   (make-dynamic-script
     (markup #:normal-text #:override (cons 'font-name font) #:fontsize 2 #:override (cons 'word-space kerning)
       (make-line-markup (list (string (integer->char #x1D18D)) (string (integer->char #x1D191)))))))
noto = #(in-font "Noto Music" 0.25)
\relative c'' { \time 4/4 g'2\sf f4 e | d\sf b c2 | e4 d\f c2 | f,4\sf g a b | c2\sf g4 a | b1\sf \break
 c4\noto d b2\noto | g4 a\noto b c | a'2\noto f | e4\noto d c b | c1\noto }

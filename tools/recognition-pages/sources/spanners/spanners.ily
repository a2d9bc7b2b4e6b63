% Music with ties, slurs, hairpins and triplets that is made up from a seed, and the report of where they are engraved.
\include "../common.ily"

% Figures of a half bar: the lengths of their notes, a dot counting a half; triplets begin with their symbol
#(define phraseFigures '#((1) (1) (2 2) (2 2) (2 2) (2 3 3) (3 3 2) (3 3 3 3) (2.5 3) (4 4 4 4 2) (triplet 2 2 2) (triplets 3 3 3)))

% So many lines of so many bars around a step; one note in `chords` has more heads. Only ties go over the end of a line.
phrases = #(define-music-function (seed centre chords lines bars) (integer? integer? integer? integer? integer?)
   (define roll (dice seed))
   (define (pick choices) (vector-ref choices (roll (vector-length choices))))
   (define step centre)
   (define steps '())
   (define tied #f)
   (define left 0) ; notes in the line
   (define slur 0) ; notes up to its end
   (define hairpin 0)
   (define (span type direction) (list (make-music type 'span-direction direction)))
   (define (move-on!)
     (let ((move (pick '#(-3 -2 -1 -1 1 1 2 3))))
       (set! step (if (> (abs (- (+ step move) centre)) 6) (- step move) (+ step move)))
       (set! steps (if (and (> chords 0) (= (roll chords) 0)) (list step (- step (pick '#(2 2 4 5)))) (list step)))))
   (define (slur-events)
     (set! slur (- slur 1))
     (cond ((= slur 0) (span 'SlurEvent 1))
           ((and (< slur 0) (> left 0) (not tied) (= (roll 3) 0)) (set! slur (min left (+ 1 (roll 5)))) (span 'SlurEvent -1))
           (else '())))
   (define (hairpin-events)
     (set! hairpin (- hairpin 1))
     (cond ((= hairpin 0) (span 'CrescendoEvent 1))
           ((and (< hairpin 0) (> left 2) (= (roll 7) 0))
            (set! hairpin (min left (+ 2 (roll 5))))
            (span (pick '#(CrescendoEvent DecrescendoEvent)) -1))
           (else '())))
   (define (event length)
     (if (not tied) (move-on!))
     (set! left (- left 1))
     (set! tied (and (< length 4) (not (= slur 1)) (= (roll 6) 0)))
     (make-event-chord
       (append (map (lambda (step) (make-music 'NoteEvent 'pitch (ly:make-pitch 0 step) 'duration
                                               (ly:make-duration (inexact->exact (floor length)) (if (integer? length) 0 1)))) steps)
               (if tied (list (make-music 'TieEvent)) '()) (slur-events) (hairpin-events))))
   (define (events lengths) (make-sequential-music (map-in-order event lengths)))
   (define (triplet lengths) #{ \tuplet 3/2 #(events lengths) #})
   (define (figure lengths)
     (case (car lengths)
       ((triplet) (triplet (cdr lengths)))
       ((triplets) (make-sequential-music (map-in-order triplet (list (cdr lengths) (cdr lengths)))))
       (else (events lengths))))
   (define (notes-in lengths) (case (car lengths) ((triplet) 3) ((triplets) 6) (else (length lengths))))
   (define (line number)
     (let ((figures (map-in-order (lambda (half) (pick phraseFigures)) (iota (* 2 bars)))))
       (set! left (apply + (map notes-in figures)))
       (make-sequential-music (map-in-order figure figures))))
   (make-sequential-music (map-in-order line (iota lines))))

% A line of six bars: so many that are repeated, the first ending, and the second one
endings = #(define-music-function (times body first) (integer? integer? integer?)
   (let ((rest (- 5 body first)))
     #{ \repeat volta #times { s1*#body } \alternative { { s1*#first } { s1 } } s1*#rest \break #}))

% Lines for make-pages. A place is the first column of a system, and a distance from the system's origin.
#(define (place grob side)
   (let ((system (ly:grob-system grob)))
     (format #f "~a ~a" (column system) (interval-index (ly:grob-extent grob system X) side))))
#(define (first-head note-column)
   (let ((heads (ly:grob-object note-column 'note-heads #f)))
     (if heads (ly:grob-array-ref heads 0) (ly:grob-object note-column 'rest))))
#(define (report-span grob kind from to value)
   (report grob "span" (ly:grob-get-vertical-axis-group-index grob) kind from to value))
% One that goes on in the next system has a piece in each, of which the first reports it.
#(define (pieces grob)
   (let ((broken (ly:spanner-broken-into (ly:grob-original grob))))
     (if (null? broken) (list grob) broken)))
#(define (report-columns grob kind value)
   (define (heads piece) (map first-head (ly:grob-array->list (ly:grob-object piece 'note-columns))))
   (if (eq? grob (first (pieces grob)))
       (report-span grob kind (place (first (heads grob)) CENTER) (place (last (heads (last (pieces grob)))) CENTER) value)))
#(define (report-hairpin grob)
   (if (eq? grob (first (pieces grob)))
       (report-span (ly:spanner-bound grob LEFT) "hairpin" (place grob LEFT) (place (last (pieces grob)) RIGHT)
                    (ly:grob-property grob 'grow-direction))))
#(define (report-tie grob)
   (let ((from (ly:spanner-bound (ly:grob-original grob) LEFT)) (to (ly:spanner-bound (ly:grob-original grob) RIGHT)))
     (if (and (eq? from (ly:spanner-bound grob LEFT)) (grob::has-interface to 'note-head-interface))
         (report-span grob "tie" (place from CENTER) (place to CENTER) (ly:grob-property from 'staff-position)))))

\layout {
  \context {
    \Score
    \override StaffSymbol.after-line-breaking = #(lambda (grob) (report-span grob "staff" (place grob LEFT) (place grob RIGHT) 0))
    \override NoteHead.after-line-breaking = #(lambda (grob) (report-span grob "head" (place grob LEFT) (place grob RIGHT) 0))
    \override Tie.after-line-breaking = #report-tie
    \override Slur.after-line-breaking = #(lambda (grob) (report-columns grob "slur" 0))
    \override PhrasingSlur.after-line-breaking = #(lambda (grob) (report-columns grob "slur" 0))
    \override TupletBracket.after-line-breaking = #(lambda (grob)
      (report-columns grob "tuplet" (ly:event-property (event-cause grob) 'denominator)))
    \override Hairpin.after-line-breaking = #report-hairpin
    \override VoltaBracket.after-line-breaking = #(lambda (grob)
      (report grob "span" 0 "ending" (place (ly:spanner-bound grob LEFT) CENTER) (place grob RIGHT)
              (string-filter char-numeric? (markup->string (ly:grob-property grob 'text)))))
  }
}

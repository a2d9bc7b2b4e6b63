% What all test pages share: music that is made up from a seed, and the report of what has been engraved.
\version "2.24.0"

#(define (dice seed)
   (lambda (sides)
     (set! seed (modulo (+ (* seed 1103515245) 12345) 2147483648))
     (modulo (quotient seed 65536) sides)))

% The notes of a bar of four quarters: 1 a half, 2 a quarter, 3 an eighth, 4 a sixteenth
#(define rhythms '#((2 2 2 2) (1 2 2) (3 3 2 2 2) (2 3 3 3 3 2) (1 1) (2 2 1) (4 4 4 4 2 1) (3 3 3 3 2 2) (0)))

% So many bars around a step (0 is middle C); one note in `chords` has a second head
tune = #(define-music-function (seed centre chords bars) (integer? integer? integer? integer?)
   (define roll (dice seed))
   (define (note step length)
     (make-music 'NoteEvent 'duration (ly:make-duration length)
                 'pitch (ly:make-pitch 0 step (if (= (roll 12) 0) (if (= (roll 2) 0) 1/2 -1/2) 0))))
   (define (event length)
     (let ((step (+ centre (roll 13) -6)))
       (cond ((and (< length 3) (= (roll 10) 0)) (make-music 'RestEvent 'duration (ly:make-duration length)))
             ((and (> chords 0) (= (roll chords) 0))
              (make-event-chord (list (note step length) (note (- step 2 (roll 4)) length))))
             (else (make-event-chord (list (note step length)))))))
   (make-sequential-music
     (append-map (lambda (bar) (map-in-order event (vector-ref rhythms (roll (vector-length rhythms))))) (iota bars))))

% Figures of one or two quarters: the lengths of their notes, a dot counting a half; negative for a rest
#(define shortFigures '#((2) (2) (3 3) (3.5 4) (4 4 3) (3 4 4) (4 4 4 4) (3 -3) (-3 3) (4 -4 -3) (5 5 5 5 4 4) (-2)))
#(define longFigures '#((1) (2.5 3) (3 2 3) (2.5 -3)))
#(define marks '#(staccato tenuto accent staccato tenuto accent fermata))

% Like `tune`, with flags, dots, seconds and marks
richTune = #(define-music-function (seed centre chords bars) (integer? integer? integer? integer?)
   (define roll (dice seed))
   (define (pick choices) (vector-ref choices (roll (vector-length choices))))
   (define (duration length) (ly:make-duration (inexact->exact (floor (abs length))) (if (integer? length) 0 1)))
   (define (note step length)
     (make-music 'NoteEvent 'duration (duration length)
                 'pitch (ly:make-pitch 0 step (if (= (roll 10) 0) (pick '#(1/2 -1/2)) 0))))
   (define (event length)
     (let ((step (+ centre (roll 9) -4)))
       (if (< length 0)
           (make-music 'RestEvent 'duration (duration length))
           (make-event-chord
             (append (list (note step length))
                     (if (and (> chords 0) (< length 4) (= (roll chords) 0)) (list (note (- step 1 (roll 4)) length)) '())
                     (if (and (< length 4) (= (roll 4) 0)) (list (make-articulation (pick marks) 'direction (pick '#(1 -1)))) '()))))))
   (define (half) (if (= (roll 3) 0) (pick longFigures) (append (pick shortFigures) (pick shortFigures))))
   (define (bar) (case (roll 12) ((0) '(0)) ((1) (cons 1.5 (pick shortFigures))) (else (append (half) (half)))))
   (make-sequential-music (append-map (lambda (number) (map-in-order event (bar))) (iota bars))))

treble = #(define-music-function (seed bars) (integer? integer?) #{ \new Staff { \tune #seed 6 0 #bars } #})
alto = #(define-music-function (seed bars) (integer? integer?) #{ \new Staff { \clef alto \tune #seed 0 0 #bars } #})
bass = #(define-music-function (seed bars) (integer? integer?) #{ \new Staff { \clef bass \tune #seed -6 0 #bars } #})
piano = #(define-music-function (seed bars) (integer? integer?) #{
  \new PianoStaff << \new Staff { \tune #seed 7 3 #bars } \new Staff { \clef bass \tune #(+ seed 1) -5 3 #bars } >> #})
words = \lyricmode { \repeat unfold 20 { Hold the light till all the hills lie still, bright lit -- tle bell } }

% Five bars a line, with every kind of barline inside the line and at its end
everyBarline = {
  s1*2 \bar "||" s1*3 \break
  s1 \bar ".|:" s1*2 \bar ":|." s1*2 \bar "||" \break
  s1*3 \bar ":|.|:" s1*2 \bar ":|." \break
  s1*2 \bar "|." s1 \bar ":..:" s1*2 \bar "|." \break
}
lines = #(define-music-function (count bars) (integer? integer?) #{ \repeat unfold #count { s1*#bars \break } #})

% Lines for make-pages. A system is known by the layout's `order` and by its first column.
#(define (hidden? grob)
   (let ((staff (ly:grob-parent grob Y)))
     (or (not (ly:grob? staff)) (not (grob::is-live? staff)) (begin (ly:grob-extent staff staff Y) (not (grob::is-live? staff))))))
#(define (report grob . words)
   (let ((system (ly:grob-system grob)))
     (if (and system (grob::is-live? grob) (not (hidden? grob)))
         (format #t "~a ~a ~{~a ~}\n" (ly:output-def-lookup (ly:grob-layout grob) 'order 0)
                 (car (ly:grob-spanned-column-rank-interval system)) words))))
#(define (column grob) (car (ly:grob-spanned-column-rank-interval grob)))

#(define (report-sign grob what value)
   (if (and (grob::is-live? grob) (ly:stencil? (ly:grob-property grob 'stencil)))
       (report grob what (ly:grob-get-vertical-axis-group-index grob) (column grob) value)))

% Behind an @ stands the direction of the stem, which tells the voices of a column apart.
#(define (voice-of grob)
   (if (grob::has-interface grob 'note-column-interface)
       (ly:grob-property (ly:grob-object grob 'stem) 'direction)
       (voice-of (ly:grob-parent grob X))))
#(define (report-note grob place accidental)
   (let ((length (ly:event-property (event-cause grob) 'duration)))
     (report-sign grob "note" (format #f "~a/~a~a~a@~a" place (expt 2 (ly:duration-log length))
                                      (make-string (ly:duration-dot-count length) #\.) accidental (voice-of grob)))
     (report-sign grob "onset" (format #f "~a@~a" place (ly:moment-main (grob::when grob))))))
#(define (accidental-of head)
   (let ((accidental (ly:grob-object head 'accidental-grob #f)))
     (if (and accidental (grob::is-live? accidental))
         (assv-ref '((-1 . "bb") (-1/2 . "b") (0 . "n") (1/2 . "#") (1 . "x")) (ly:grob-property accidental 'alteration))
         "")))
#(define (report-mark grob)
   (let ((word (assq-ref '((staccato . "!") (tenuto . "-") (accent . ">") (fermata . "f"))
                         (ly:event-property (event-cause grob) 'articulation-type))))
     (if word
         (report grob "mark" (ly:grob-get-vertical-axis-group-index grob) (column grob)
                 (format #f "~a~a@~a" (if (> (ly:grob-property grob 'direction) 0) "^" "_") word (voice-of grob))))))

% A time signature that changes nothing: the bars keep their four quarters
shownTime = #(define-music-function (fraction) (fraction?) #{ \time #fraction \set Timing.measureLength = #(ly:make-moment 1) #})
% A line for each of the fifteen keys
everyKey = { \set Staff.printKeyCancellation = ##f \set Staff.explicitKeySignatureVisibility = #begin-of-line-visible
  #@(map (lambda (fifths) #{ \key #(ly:make-pitch 0 (modulo (* 4 fifths) 7) (/ (floor (/ (+ fifths 1) 7)) 2)) \major s1*4 \break #})
         (iota 15 -7)) }

\header { tagline = ##f }
\paper { print-page-number = ##f ragged-last-bottom = ##f page-count = 1 }
\layout {
  \context {
    \Score
    \override NonMusicalPaperColumn.line-break-permission = ##f
    \override StaffSymbol.after-line-breaking = #(lambda (grob)
      (report grob "staff" (ly:grob-get-vertical-axis-group-index grob) (ly:grob-property grob 'line-count)))
    \override BarLine.after-line-breaking = #(lambda (grob)
      (report grob "barline" (column grob) (ly:grob-property grob 'glyph-name)))
    \override Clef.after-line-breaking = #(lambda (grob)
      (report-sign grob "clef" (format #f "~a~a" (ly:grob-property grob 'glyph) (ly:grob-property grob 'staff-position))))
    \override ClefModifier.after-line-breaking = #(lambda (grob)
      (report-sign grob "octave" (ly:grob-property grob 'direction)))
    \override KeySignature.after-line-breaking = #(lambda (grob)
      (report-sign grob "key" (* 2 (apply + (map cdr (ly:grob-property grob 'alteration-alist))))))
    \override NoteHead.after-line-breaking = #(lambda (grob)
      (report-note grob (ly:grob-property grob 'staff-position) (accidental-of grob)))
    \override Rest.after-line-breaking = #(lambda (grob) (report-note grob "r" ""))
    \override Script.after-line-breaking = #report-mark
    \override KeyCancellation.after-line-breaking = #(lambda (grob) (report-sign grob "cancel" 0))
    \override TimeSignature.after-line-breaking = #(lambda (grob)
      (let ((fraction (ly:grob-property grob 'fraction)))
        (if (>= (ly:item-break-dir grob) 0)
            (report-sign grob "time" (format #f "~a~a/~a" (ly:grob-property grob 'style) (car fraction) (cdr fraction))))))
  }
}

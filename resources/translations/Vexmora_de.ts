<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="de_DE">
<context>
    <name>CAboutDlg</name>
    <message>
        <source>Version</source>
        <translation>Version</translation>
    </message>
    <message>
        <source>Reads, edits, prints and plays sheet music.
The licences of its fonts and data are in the folder &quot;licences&quot;.</source>
        <translation>Liest, bearbeitet, druckt und spielt Noten.
Die Lizenzen der Schriften und Daten liegen im Ordner „licences“.</translation>
    </message>
    <message>
        <source>For help, see the User Guide in the Help menu.</source>
        <translation>Hilfe bietet das Benutzerhandbuch im Menü „Hilfe“.</translation>
    </message>
    <message>
        <source>About %1</source>
        <translation>Über %1</translation>
    </message>
</context>
<context>
    <name>CAddEmptyPagesDlg</name>
    <message>
        <source>Add empty pages</source>
        <translation>Leere Seiten anfügen</translation>
    </message>
    <message>
        <source>Number of systems</source>
        <translation>Anzahl der Systeme</translation>
    </message>
    <message>
        <source>Number of measures per system</source>
        <translation>Anzahl der Takte je System</translation>
    </message>
</context>
<context>
    <name>CAltEndRepDlg</name>
    <message>
        <source>Repeats</source>
        <translation>Wiederholungen</translation>
    </message>
    <message>
        <source>Select Ending Sequence.</source>
        <translation>Wählen Sie die Durchgänge für diese Klammer.</translation>
    </message>
</context>
<context>
    <name>CArpeggioPropDlg</name>
    <message>
        <source>Arpeggio properties</source>
        <translation>Eigenschaften des Arpeggios</translation>
    </message>
    <message>
        <source>Don&apos;t play
arpeggio</source>
        <translation>Kein
Arpeggio</translation>
    </message>
    <message>
        <source>Half duration
arpeggio</source>
        <translation>Über die
halbe Dauer</translation>
    </message>
    <message>
        <source>Full duration
arpeggio</source>
        <translation>Über die
ganze Dauer</translation>
    </message>
    <message>
        <source>Apply these settings to all arpeggios</source>
        <translation>Auf alle Arpeggios anwenden</translation>
    </message>
    <message>
        <source>Back to default</source>
        <translation>Zurück zur Vorgabe</translation>
    </message>
    <message>
        <source>Apply these settings for all future files?</source>
        <translation>Für alle künftigen Dateien übernehmen?</translation>
    </message>
    <message>
        <source>Reset Defaults</source>
        <translation>Vorgaben zurücksetzen</translation>
    </message>
</context>
<context>
    <name>CAssociateDlg</name>
    <message>
        <source>Associate Image Files</source>
        <translation>Bilddateien zuordnen</translation>
    </message>
    <message>
        <source>Select image page to associate:</source>
        <translation>Seite des Bildes:</translation>
    </message>
    <message>
        <source>Preview</source>
        <translation>Vorschau</translation>
    </message>
    <message>
        <source>Select ENF page to associate:</source>
        <translation>Seite der Partitur:</translation>
    </message>
    <message>
        <source>ENF</source>
        <translation>ENF</translation>
    </message>
    <message>
        <source>Associated Image</source>
        <translation>Zugeordnetes Bild</translation>
    </message>
    <message>
        <source>Load Image -&gt;</source>
        <translation>Bild laden -&gt;</translation>
    </message>
    <message>
        <source>Associate</source>
        <translation>Zuordnen</translation>
    </message>
    <message>
        <source>Disassociate image to ENF</source>
        <translation>Alle Zuordnungen lösen</translation>
    </message>
    <message>
        <source>%1, p. %2</source>
        <translation>%1, S. %2</translation>
    </message>
</context>
<context>
    <name>CBarlinePropertiesDlg</name>
    <message>
        <source>Measure Properties</source>
        <translation>Takteigenschaften</translation>
    </message>
    <message>
        <source>Properties:</source>
        <translation>Eigenschaften:</translation>
    </message>
    <message>
        <source>Playback:</source>
        <translation>Wiedergabe:</translation>
    </message>
    <message>
        <source>Current Time Signature</source>
        <translation>Aktuelle Taktart</translation>
    </message>
    <message>
        <source>As written</source>
        <translation>Wie notiert</translation>
    </message>
    <message>
        <source>(number of beats in measure)</source>
        <translation>(Anzahl der Schläge im Takt)</translation>
    </message>
    <message>
        <source>Page layout:</source>
        <translation>Seitenlayout:</translation>
    </message>
    <message>
        <source>Default</source>
        <translation>Standard</translation>
    </message>
    <message>
        <source>Break page at this barline</source>
        <translation>Seitenumbruch an diesem Taktstrich</translation>
    </message>
    <message>
        <source>Never break system at this barline</source>
        <translation>Nie Systemumbruch an diesem Taktstrich</translation>
    </message>
    <message>
        <source>Make invisible</source>
        <translation>Unsichtbar machen</translation>
    </message>
    <message>
        <source>Repeat Section:</source>
        <translation>Durchgänge:</translation>
    </message>
    <message>
        <source>2 (Default)</source>
        <translation>2 (Standard)</translation>
    </message>
    <message>
        <source>Actions:</source>
        <translation>Aktionen:</translation>
    </message>
    <message>
        <source>Split Systems</source>
        <translation>System teilen</translation>
    </message>
</context>
<context>
    <name>CBlueTabBar</name>
    <message>
        <source>Input/Output</source>
        <translation>Ein-/Ausgabe</translation>
    </message>
    <message>
        <source>Note Editor</source>
        <translation>Noteneditor</translation>
    </message>
    <message>
        <source>Tools</source>
        <translation>Werkzeuge</translation>
    </message>
    <message>
        <source>Playback</source>
        <translation>Wiedergabe</translation>
    </message>
    <message>
        <source>Image Editor</source>
        <translation>Bildeditor</translation>
    </message>
    <message>
        <source>Print Preview</source>
        <translation>Druckvorschau</translation>
    </message>
</context>
<context>
    <name>CBracketDlg</name>
    <message>
        <source>Bracketing Options</source>
        <translation>Klammern und Taktstriche</translation>
    </message>
    <message>
        <source>Part List:</source>
        <translation>Notenzeilen:</translation>
    </message>
    <message>
        <source>Bracket Group</source>
        <translation>Eckige Klammer</translation>
    </message>
    <message>
        <source>[ Set Sel ]</source>
        <translation>[ Setzen ]</translation>
    </message>
    <message>
        <source>[ Clear Sel ]</source>
        <translation>[ Entfernen ]</translation>
    </message>
    <message>
        <source>Grand Staff Group</source>
        <translation>Geschweifte Klammer</translation>
    </message>
    <message>
        <source>{ Set Sel }</source>
        <translation>{ Setzen }</translation>
    </message>
    <message>
        <source>{ Clear Sel }</source>
        <translation>{ Entfernen }</translation>
    </message>
    <message>
        <source>Barline Group</source>
        <translation>Durchgezogene Taktstriche</translation>
    </message>
    <message>
        <source>| Set Sel |</source>
        <translation>| Setzen |</translation>
    </message>
    <message>
        <source>| Clear Sel |</source>
        <translation>| Entfernen |</translation>
    </message>
    <message>
        <source>Clear Selected Parts</source>
        <translation>Klammern der Auswahl entfernen</translation>
    </message>
    <message>
        <source>Break all Barlines by Staff</source>
        <translation>Alle Taktstriche je Notenzeile trennen</translation>
    </message>
    <message>
        <source>Groups Correction</source>
        <translation>Gruppen berichtigen</translation>
    </message>
    <message>
        <source>Break Barlines by Brackets</source>
        <translation>Taktstriche folgen den Klammern</translation>
    </message>
</context>
<context>
    <name>CCheckedMessageBox</name>
    <message>
        <source>Convert MIDI to ENF information</source>
        <translation>Hinweis zum Umwandeln von MIDI in ENF</translation>
    </message>
    <message>
        <source>Convert MIDI data to a Vexmora document.
Or select EDIT &gt; Convert MIDI to ENF</source>
        <translation>Wandeln Sie die MIDI-Daten in ein Vexmora-Dokument um.
Oder wählen Sie BEARBEITEN &gt; MIDI in ENF umwandeln</translation>
    </message>
    <message>
        <source>Got it! Never show this dialog again</source>
        <translation>Verstanden! Diesen Dialog nicht mehr anzeigen</translation>
    </message>
</context>
<context>
    <name>CCustTabDlg</name>
    <message>
        <source>Custom tablature</source>
        <translation>Eigene Tabulatur</translation>
    </message>
    <message>
        <source>Number of Strings</source>
        <translation>Anzahl der Saiten</translation>
    </message>
    <message>
        <source>Load template</source>
        <translation>Vorlage laden</translation>
    </message>
    <message>
        <source>Save as template</source>
        <translation>Als Vorlage speichern</translation>
    </message>
</context>
<context>
    <name>CDialogDocumentPageSetup</name>
    <message>
        <source>Document Page Setup</source>
        <translation>Seiteneinrichtung des Dokuments</translation>
    </message>
    <message>
        <source>Page Margins</source>
        <translation>Seitenränder</translation>
    </message>
    <message>
        <source>Page Types</source>
        <translation>Papierformate</translation>
    </message>
    <message>
        <source>Page Orientation</source>
        <translation>Hoch- oder Querformat</translation>
    </message>
    <message>
        <source>Page Layout</source>
        <translation>Seitenlayout</translation>
    </message>
    <message>
        <source>Front Page</source>
        <translation>Titelseite</translation>
    </message>
    <message>
        <source>Left Page</source>
        <translation>Linke Seite</translation>
    </message>
    <message>
        <source>Right Page</source>
        <translation>Rechte Seite</translation>
    </message>
    <message>
        <source>Page Alignment</source>
        <translation>Ausrichtung der Seite</translation>
    </message>
    <message>
        <source>Set these settings in all score-parts</source>
        <translation>Diese Einstellungen für alle Partiturteile übernehmen</translation>
    </message>
    <message>
        <source>Available Page Layouts</source>
        <translation>Vorhandene Seitenlayouts</translation>
    </message>
    <message>
        <source>Add</source>
        <translation>Hinzufügen</translation>
    </message>
    <message>
        <source>Edit</source>
        <translation>Bearbeiten</translation>
    </message>
    <message>
        <source>Remove</source>
        <translation>Entfernen</translation>
    </message>
    <message>
        <source>Fit to Page</source>
        <translation>An Seite anpassen</translation>
    </message>
    <message>
        <source>Format Score</source>
        <translation>Partitur formatieren</translation>
    </message>
    <message>
        <source>The page layouts could not be saved in %1.</source>
        <translation>Die Seitenlayouts konnten nicht in %1 gespeichert werden.</translation>
    </message>
</context>
<context>
    <name>CDialogPaste</name>
    <message>
        <source>Paste options dialog</source>
        <translation>Optionen beim Einfügen</translation>
    </message>
    <message>
        <source>Merge with existing bars</source>
        <translation>Mit vorhandenen Takten mischen</translation>
    </message>
    <message>
        <source>Insert new bars</source>
        <translation>Neue Takte einfügen</translation>
    </message>
    <message>
        <source>Paste before the barline</source>
        <translation>Vor dem Taktstrich einfügen</translation>
    </message>
    <message>
        <source>Paste after barline</source>
        <translation>Nach dem Taktstrich einfügen</translation>
    </message>
    <message>
        <source>Replace existing bars</source>
        <translation>Vorhandene Takte ersetzen</translation>
    </message>
    <message>
        <source>Show this dialog before each paste</source>
        <translation>Diesen Dialog vor jedem Einfügen zeigen</translation>
    </message>
</context>
<context>
    <name>CDialogPropertiesManager</name>
    <message>
        <source>Restore Defaults</source>
        <translation>Vorgaben wiederherstellen</translation>
    </message>
    <message>
        <source>Pages</source>
        <translation>Seiten</translation>
    </message>
</context>
<context>
    <name>CDialogUndoRedo</name>
    <message>
        <source>Steps</source>
        <translation>Schritte</translation>
    </message>
</context>
<context>
    <name>CDocument</name>
    <message>
        <source>Another program has changed %1 since it was opened or saved here.
If you save now, what it has written is lost. Save all the same?</source>
        <translation>Ein anderes Programm hat %1 geändert, seit die Datei hier geöffnet oder gespeichert wurde.
Wenn Sie jetzt speichern, gehen dessen Änderungen verloren. Trotzdem speichern?</translation>
    </message>
    <message>
        <source>%1 has been deleted or moved since it was saved here.
Save it again?</source>
        <translation>%1 wurde gelöscht oder verschoben, seit es hier gespeichert wurde.
Noch einmal speichern?</translation>
    </message>
    <message>
        <source>Another program has changed %1 since it was saved here.
Save the version of this window under another name?</source>
        <translation>Ein anderes Programm hat %1 geändert, seit es hier gespeichert wurde.
Die Fassung dieses Fensters unter einem anderen Namen speichern?</translation>
    </message>
    <message>
        <source>The disk or stick with %1 is no longer there.
If you save now, the file goes to another disk. Save all the same?</source>
        <translation>Das Laufwerk oder der Stick mit %1 ist nicht mehr da.
Wenn Sie jetzt speichern, kommt die Datei auf ein anderes Laufwerk. Trotzdem speichern?</translation>
    </message>
</context>
<context>
    <name>CDrumPatternBanner</name>
    <message>
        <source>Open Map</source>
        <translation>Belegung öffnen</translation>
    </message>
    <message>
        <source>Save Pattern</source>
        <translation>Muster speichern</translation>
    </message>
    <message>
        <source>Cancel</source>
        <translation>Abbrechen</translation>
    </message>
</context>
<context>
    <name>CDrumSetDlg</name>
    <message>
        <source>Percussion map</source>
        <translation>Schlagzeugbelegung</translation>
    </message>
    <message>
        <source>1 Line</source>
        <translation>1 Linie</translation>
    </message>
    <message>
        <source>2 Lines</source>
        <translation>2 Linien</translation>
    </message>
    <message>
        <source>3 Lines</source>
        <translation>3 Linien</translation>
    </message>
    <message>
        <source>4 Lines</source>
        <translation>4 Linien</translation>
    </message>
    <message>
        <source>5 Lines</source>
        <translation>5 Linien</translation>
    </message>
    <message>
        <source>Drag &amp; drop to reconnect. Right click on the staff to delete a link. Shift+click to sound.</source>
        <translation>Ziehen verbindet neu. Ein Rechtsklick in die Notenzeile löst die Verbindung. Umschalt+Klick spielt den Klang.</translation>
    </message>
    <message>
        <source>Template</source>
        <translation>Vorlage</translation>
    </message>
    <message>
        <source>Load template</source>
        <translation>Vorlage laden</translation>
    </message>
    <message>
        <source>Save as template</source>
        <translation>Als Vorlage speichern</translation>
    </message>
    <message>
        <source>Default</source>
        <translation>Standard</translation>
    </message>
</context>
<context>
    <name>CDrumTrackCreateDialog</name>
    <message>
        <source>Generate Automatic Drum Track Pattern</source>
        <translation>Schlagzeugmuster erzeugen</translation>
    </message>
    <message>
        <source>Definition source:</source>
        <translation>Vorlage:</translation>
    </message>
    <message>
        <source>Track:</source>
        <translation>Spur:</translation>
    </message>
    <message>
        <source>Beginning measure:</source>
        <translation>Erster Takt:</translation>
    </message>
    <message>
        <source>Length (in measures):</source>
        <translation>Länge (in Takten):</translation>
    </message>
    <message>
        <source>Style:</source>
        <translation>Stil:</translation>
    </message>
    <message>
        <source>Name:</source>
        <translation>Name:</translation>
    </message>
    <message>
        <source>Generate &gt;&gt;&gt;</source>
        <translation>Erzeugen &gt;&gt;&gt;</translation>
    </message>
</context>
<context>
    <name>CDynaChunkPropDlg</name>
    <message>
        <source>Back to default</source>
        <translation>Zurück zur Vorgabe</translation>
    </message>
    <message>
        <source>Uncommon name:</source>
        <translation>Eigener Text:</translation>
    </message>
    <message>
        <source>(leave empty for default)</source>
        <translation>(leer für den üblichen)</translation>
    </message>
    <message>
        <source>Apply these settings for all future files?</source>
        <translation>Für alle künftigen Dateien übernehmen?</translation>
    </message>
    <message>
        <source>Reset Defaults</source>
        <translation>Vorgaben zurücksetzen</translation>
    </message>
    <message>
        <source>Follow the tempo of the score</source>
        <translation>Dem Tempo der Partitur folgen</translation>
    </message>
</context>
<context>
    <name>CEMFSystemDlg</name>
    <message>
        <source>System Manager</source>
        <translation>Systemmanager</translation>
    </message>
    <message>
        <source>Part Name</source>
        <translation>Notenzeile</translation>
    </message>
    <message>
        <source>Abbr</source>
        <translation>Abk.</translation>
    </message>
    <message>
        <source>Voice 1</source>
        <translation>Stimme 1</translation>
    </message>
    <message>
        <source>Voice 2</source>
        <translation>Stimme 2</translation>
    </message>
    <message>
        <source>Voice 3</source>
        <translation>Stimme 3</translation>
    </message>
    <message>
        <source>Voice 4</source>
        <translation>Stimme 4</translation>
    </message>
    <message>
        <source>Visibility</source>
        <translation>Sichtbarkeit</translation>
    </message>
    <message>
        <source>Add Part</source>
        <translation>Notenzeile hinzufügen</translation>
    </message>
    <message>
        <source>Insert Above</source>
        <translation>Darüber einfügen</translation>
    </message>
    <message>
        <source>Insert Below</source>
        <translation>Darunter einfügen</translation>
    </message>
    <message>
        <source>Remove</source>
        <translation>Entfernen</translation>
    </message>
    <message>
        <source>Format Score</source>
        <translation>Partitur formatieren</translation>
    </message>
    <message>
        <source>Controlling System</source>
        <translation>Maßgebendes System</translation>
    </message>
    <message>
        <source>Active</source>
        <translation>Aktives</translation>
    </message>
    <message>
        <source>Super</source>
        <translation>Gesamtsystem</translation>
    </message>
    <message>
        <source>Apply To</source>
        <translation>Anwenden auf</translation>
    </message>
    <message>
        <source>System</source>
        <translation>System</translation>
    </message>
    <message>
        <source>System +</source>
        <translation>Ab diesem System</translation>
    </message>
    <message>
        <source>Score \ Part</source>
        <translation>Ganzer Teil</translation>
    </message>
    <message>
        <source>Super System</source>
        <translation>Gesamtsystem</translation>
    </message>
    <message>
        <source>All</source>
        <translation>Alles</translation>
    </message>
    <message>
        <source>Apply</source>
        <translation>Anwenden</translation>
    </message>
    <message>
        <source>Part names</source>
        <translation>Namen der Notenzeilen</translation>
    </message>
    <message>
        <source>Voices</source>
        <translation>Klänge</translation>
    </message>
    <message>
        <source>Apply to New</source>
        <translation>In neues Dokument</translation>
    </message>
    <message>
        <source>Open Instrument Templates</source>
        <translation>Instrumentvorlagen öffnen</translation>
    </message>
</context>
<context>
    <name>CENFSpacingDlg</name>
    <message>
        <source>Spacing</source>
        <translation>Abstände</translation>
    </message>
    <message>
        <source>Part Name</source>
        <translation>Notenzeile</translation>
    </message>
    <message>
        <source>Abbr</source>
        <translation>Abk.</translation>
    </message>
    <message>
        <source>Top distance</source>
        <translation>Abstand oben</translation>
    </message>
    <message>
        <source>Bottom distance</source>
        <translation>Abstand unten</translation>
    </message>
    <message>
        <source>Line distance</source>
        <translation>Linienabstand</translation>
    </message>
    <message>
        <source>System spacing</source>
        <translation>Systemabstand</translation>
    </message>
    <message>
        <source>System Top offset</source>
        <translation>Versatz des Systems</translation>
    </message>
    <message>
        <source>Copy settings to:</source>
        <translation>Einstellungen kopieren auf:</translation>
    </message>
    <message>
        <source>Next systems</source>
        <translation>Folgende Systeme</translation>
    </message>
    <message>
        <source>All systems</source>
        <translation>Alle Systeme</translation>
    </message>
    <message>
        <source>Copy</source>
        <translation>Kopieren</translation>
    </message>
</context>
<context>
    <name>CExpressionDlg</name>
    <message>
        <source>Expression</source>
        <translation>Vortragsbezeichnung</translation>
    </message>
    <message>
        <source>Italian</source>
        <translation>Italienisch</translation>
    </message>
    <message>
        <source>German</source>
        <translation>Deutsch</translation>
    </message>
    <message>
        <source>French</source>
        <translation>Französisch</translation>
    </message>
    <message>
        <source>English</source>
        <translation>Englisch</translation>
    </message>
    <message>
        <source>Definition</source>
        <translation>Bedeutung</translation>
    </message>
</context>
<context>
    <name>CFirstPageDlg</name>
    <message>
        <source>Header</source>
        <translation>Kopf der Partitur</translation>
    </message>
    <message>
        <source>Title</source>
        <translation>Titel</translation>
    </message>
    <message>
        <source>Set Font...</source>
        <translation>Schrift...</translation>
    </message>
    <message>
        <source>Set Color...</source>
        <translation>Farbe...</translation>
    </message>
    <message>
        <source>Composer</source>
        <translation>Komponist</translation>
    </message>
    <message>
        <source>Part Name</source>
        <translation>Name des Partiturteils</translation>
    </message>
</context>
<context>
    <name>CFluidSynthPlaybackSetupWidget</name>
    <message>
        <source>FluidSynth Playback Setup</source>
        <translation>FluidSynth-Wiedergabe einrichten</translation>
    </message>
    <message>
        <source>Synth settings</source>
        <translation>Synthesizer</translation>
    </message>
    <message>
        <source>Volume</source>
        <translation>Lautstärke</translation>
    </message>
    <message>
        <source>Midi bank select</source>
        <translation>MIDI-Bankauswahl</translation>
    </message>
    <message>
        <source>Soundfont</source>
        <translation>Soundfont</translation>
    </message>
    <message>
        <source>Open Soundfonts Library</source>
        <translation>Soundfont-Bibliothek öffnen</translation>
    </message>
    <message>
        <source>Chorus</source>
        <translation>Chorus</translation>
    </message>
    <message>
        <source>Enable</source>
        <translation>Einschalten</translation>
    </message>
    <message>
        <source>Depth</source>
        <translation>Tiefe</translation>
    </message>
    <message>
        <source>Level</source>
        <translation>Pegel</translation>
    </message>
    <message>
        <source>Voices</source>
        <translation>Stimmen</translation>
    </message>
    <message>
        <source>Speed</source>
        <translation>Geschwindigkeit</translation>
    </message>
</context>
<context>
    <name>CFluidSynthSoundfontsLibraryDlg</name>
    <message>
        <source>Soundfonts Library</source>
        <translation>Soundfont-Bibliothek</translation>
    </message>
    <message>
        <source>Add</source>
        <translation>Hinzufügen</translation>
    </message>
    <message>
        <source>Remove</source>
        <translation>Entfernen</translation>
    </message>
    <message>
        <source>Reset</source>
        <translation>Zurücksetzen</translation>
    </message>
</context>
<context>
    <name>CFormatScoreDlg</name>
    <message>
        <source>Format Score</source>
        <translation>Partitur formatieren</translation>
    </message>
    <message>
        <source>Scale entire score</source>
        <translation>Ganze Partitur skalieren</translation>
    </message>
    <message>
        <source>Find Optimal</source>
        <translation>Optimum finden</translation>
    </message>
    <message>
        <source>Set num of measures per system to</source>
        <translation>Anzahl der Takte je System</translation>
    </message>
    <message>
        <source>Setup indents</source>
        <translation>Einzüge festlegen</translation>
    </message>
    <message>
        <source>Indent of first system:</source>
        <translation>Einzug des ersten Systems:</translation>
    </message>
    <message>
        <source>Setup spacing</source>
        <translation>Abstände festlegen</translation>
    </message>
    <message>
        <source>Over staff:</source>
        <translation>Über der Notenzeile:</translation>
    </message>
    <message>
        <source>Below staff:</source>
        <translation>Unter der Notenzeile:</translation>
    </message>
    <message>
        <source>Between systems:</source>
        <translation>Zwischen den Systemen:</translation>
    </message>
    <message>
        <source>Apply punctuation</source>
        <translation>Notenabstände neu berechnen</translation>
    </message>
    <message>
        <source>Open Page Setup</source>
        <translation>Seite einrichten</translation>
    </message>
    <message>
        <source>Fit to page</source>
        <translation>An Seite anpassen</translation>
    </message>
</context>
<context>
    <name>CFrameWnd</name>
    <message>
        <source>Ready</source>
        <translation>Bereit</translation>
    </message>
</context>
<context>
    <name>CGotoDlg</name>
    <message>
        <source>Go To ...</source>
        <translation>Gehe zu ...</translation>
    </message>
    <message>
        <source>Location</source>
        <translation>Ziel</translation>
    </message>
    <message>
        <source>Score Part</source>
        <translation>Partiturteil</translation>
    </message>
    <message>
        <source>Page</source>
        <translation>Seite</translation>
    </message>
    <message>
        <source>Measure</source>
        <translation>Takt</translation>
    </message>
    <message>
        <source>number:</source>
        <translation>Nummer:</translation>
    </message>
    <message>
        <source>Open target in new view</source>
        <translation>Ziel in neuem Fenster öffnen</translation>
    </message>
</context>
<context>
    <name>CGuchMainDlg</name>
    <message>
        <source>Guitar Chord Library</source>
        <translation>Gitarrenakkord-Bibliothek</translation>
    </message>
    <message>
        <source>Chord name</source>
        <translation>Akkordname</translation>
    </message>
    <message>
        <source>&amp;Root</source>
        <translation>&amp;Grundton</translation>
    </message>
    <message>
        <source>&amp;Kind</source>
        <translation>&amp;Art</translation>
    </message>
    <message>
        <source>&amp;Extension</source>
        <translation>&amp;Erweiterung</translation>
    </message>
    <message>
        <source>A&amp;lteration</source>
        <translation>A&amp;lteration</translation>
    </message>
    <message>
        <source>&amp;Bass</source>
        <translation>&amp;Bass</translation>
    </message>
    <message>
        <source>In the library</source>
        <translation>In der Bibliothek</translation>
    </message>
    <message>
        <source>&amp;Add</source>
        <translation>&amp;Hinzufügen</translation>
    </message>
    <message>
        <source>Re&amp;place</source>
        <translation>E&amp;rsetzen</translation>
    </message>
    <message>
        <source>Re&amp;move</source>
        <translation>En&amp;tfernen</translation>
    </message>
    <message>
        <source>Diagram</source>
        <translation>Griffbild</translation>
    </message>
    <message>
        <source>Click a fret to set a finger, or drag along it for a barre. Click above a string to make it open or muted.</source>
        <translation>Ein Klick in einen Bund setzt einen Finger, Ziehen legt ein Barré. Ein Klick über einer Saite macht sie leer oder stumm.</translation>
    </message>
    <message>
        <source>&amp;First fret</source>
        <translation>Erster B&amp;und</translation>
    </message>
    <message>
        <source>Clear</source>
        <translation>Leeren</translation>
    </message>
    <message>
        <source>Copy</source>
        <translation>Kopieren</translation>
    </message>
    <message>
        <source>Paste</source>
        <translation>Einfügen</translation>
    </message>
    <message>
        <source>&amp;Show</source>
        <translation>&amp;Zeigen</translation>
    </message>
    <message>
        <source>As set for the document</source>
        <translation>Wie im Dokument eingestellt</translation>
    </message>
    <message>
        <source>Chord name and fretboard</source>
        <translation>Akkordname und Griffbild</translation>
    </message>
    <message>
        <source>Fretboard only</source>
        <translation>Nur Griffbild</translation>
    </message>
    <message>
        <source>Chord name only</source>
        <translation>Nur Akkordname</translation>
    </message>
    <message>
        <source>Nothing</source>
        <translation>Nichts</translation>
    </message>
</context>
<context>
    <name>CImageAssociateNotFoundDlg</name>
    <message>
        <source>Associated Image File</source>
        <translation>Zugehörige Bilddatei</translation>
    </message>
    <message>
        <source>The TIF image associated with this file was not found in its original location.</source>
        <translation>Das TIF-Bild, das zu dieser Datei gehört, wurde an seinem ursprünglichen Ort nicht gefunden.</translation>
    </message>
    <message>
        <source>Search my computer for missing .TIF file</source>
        <translation>Die fehlende TIF-Datei auf diesem Computer suchen</translation>
    </message>
    <message>
        <source>Open &quot;View &gt; Associate Image Files&quot;</source>
        <translation>„Ansicht &gt; Bilddateien zuordnen“ öffnen</translation>
    </message>
    <message>
        <source>Ignore the .TIF image. Open just the ENF file</source>
        <translation>Nur die ENF-Datei öffnen, ohne das TIF-Bild</translation>
    </message>
</context>
<context>
    <name>CImageDoc</name>
    <message>
        <source>%1 has more than %2 pages. Only the first %2 are open, and they can only be saved under another name.</source>
        <translation>%1 hat mehr als %2 Seiten. Nur die ersten %2 sind geöffnet, und sie lassen sich nur unter einem anderen Namen speichern.</translation>
    </message>
</context>
<context>
    <name>CImageInfoDlg</name>
    <message>
        <source>Image Info</source>
        <translation>Bildinformation</translation>
    </message>
    <message>
        <source>Title:</source>
        <translation>Titel:</translation>
    </message>
    <message>
        <source>Page:</source>
        <translation>Seite:</translation>
    </message>
    <message>
        <source>Type:</source>
        <translation>Typ:</translation>
    </message>
    <message>
        <source>Folder:</source>
        <translation>Ordner:</translation>
    </message>
    <message>
        <source>Width:</source>
        <translation>Breite:</translation>
    </message>
    <message>
        <source>Height:</source>
        <translation>Höhe:</translation>
    </message>
    <message>
        <source>Bits Per Pixel:</source>
        <translation>Bits pro Pixel:</translation>
    </message>
    <message>
        <source>Horizontal Resolution:</source>
        <translation>Waagerechte Auflösung:</translation>
    </message>
    <message>
        <source>Vertical Resolution:</source>
        <translation>Senkrechte Auflösung:</translation>
    </message>
    <message>
        <source>Unit</source>
        <translation>Einheit</translation>
    </message>
    <message>
        <source>Pixel</source>
        <translation>Pixel</translation>
    </message>
    <message>
        <source>Inch</source>
        <translation>Zoll</translation>
    </message>
    <message>
        <source>Millimeter</source>
        <translation>Millimeter</translation>
    </message>
</context>
<context>
    <name>CInstrumentTemplatesDlg</name>
    <message>
        <source>Instrument Templates</source>
        <translation>Instrumentvorlagen</translation>
    </message>
    <message>
        <source>Name</source>
        <translation>Name</translation>
    </message>
    <message>
        <source>Abbr</source>
        <translation>Abk.</translation>
    </message>
    <message>
        <source>Instrument</source>
        <translation>Instrument</translation>
    </message>
    <message>
        <source>Transpose</source>
        <translation>Transposition</translation>
    </message>
    <message>
        <source>Add</source>
        <translation>Hinzufügen</translation>
    </message>
    <message>
        <source>Default</source>
        <translation>Standard</translation>
    </message>
    <message>
        <source>Reset Default</source>
        <translation>Standard zurücksetzen</translation>
    </message>
    <message>
        <source>Apply these settings for all future files</source>
        <translation>Diese Einstellungen für alle künftigen Dateien verwenden</translation>
    </message>
</context>
<context>
    <name>CJukeboxDialog</name>
    <message>
        <source>Jukebox</source>
        <translation>Jukebox</translation>
    </message>
    <message>
        <source>Add a file</source>
        <translation>Datei hinzufügen</translation>
    </message>
    <message>
        <source>Move up</source>
        <translation>Nach oben</translation>
    </message>
    <message>
        <source>Move down</source>
        <translation>Nach unten</translation>
    </message>
    <message>
        <source>Remove</source>
        <translation>Entfernen</translation>
    </message>
    <message>
        <source>Playlist</source>
        <translation>Wiedergabeliste</translation>
    </message>
    <message>
        <source>Pause between files:</source>
        <translation>Pause zwischen den Dateien:</translation>
    </message>
    <message>
        <source>seconds</source>
        <translation>Sekunden</translation>
    </message>
    <message>
        <source>Play this list</source>
        <translation>Diese Liste spielen</translation>
    </message>
    <message>
        <source>Close Jukebox</source>
        <translation>Jukebox schließen</translation>
    </message>
</context>
<context>
    <name>CJukeboxFloating</name>
    <message>
        <source>Jukebox</source>
        <translation>Jukebox</translation>
    </message>
    <message>
        <source>Pause</source>
        <translation>Pause</translation>
    </message>
    <message>
        <source>Next up</source>
        <translation>Als Nächstes</translation>
    </message>
    <message>
        <source>Now playing</source>
        <translation>Es spielt</translation>
    </message>
    <message>
        <source>Loading. Please wait...</source>
        <translation>Wird geladen. Bitte warten...</translation>
    </message>
</context>
<context>
    <name>CKeySignaturePropertiesDlg</name>
    <message>
        <source>Key Signature properties</source>
        <translation>Eigenschaften der Tonart</translation>
    </message>
    <message>
        <source>Signature type:</source>
        <translation>Tonart:</translation>
    </message>
    <message>
        <source>Don&apos;t show key change at the end of staff.</source>
        <translation>Tonartwechsel nicht am Zeilenende ankündigen.</translation>
    </message>
</context>
<context>
    <name>CLanguageSettingsDlg</name>
    <message>
        <source>Language Settings</source>
        <translation>Spracheinstellung</translation>
    </message>
    <message>
        <source>Choose language</source>
        <translation>Sprache wählen</translation>
    </message>
</context>
<context>
    <name>CLoadTemplateDlg</name>
    <message>
        <source>Select template to load</source>
        <translation>Vorlage wählen</translation>
    </message>
</context>
<context>
    <name>CMidi2ScoreDialog</name>
    <message>
        <source>MIDI To ENF</source>
        <translation>MIDI in ENF umwandeln</translation>
    </message>
    <message>
        <source>Staff Voicing</source>
        <translation>Stimmen je Notenzeile</translation>
    </message>
    <message>
        <source>Maximum voices</source>
        <translation>Höchstzahl der Stimmen</translation>
    </message>
    <message>
        <source>By MIDI Channel</source>
        <translation>Nach MIDI-Kanal</translation>
    </message>
    <message>
        <source>Density</source>
        <translation>Dichte</translation>
    </message>
    <message>
        <source>Measures per System</source>
        <translation>Takte je System</translation>
    </message>
    <message>
        <source>Auto</source>
        <translation>Automatisch</translation>
    </message>
    <message>
        <source>Systems per Page</source>
        <translation>Systeme je Seite</translation>
    </message>
    <message>
        <source>Quantization</source>
        <translation>Quantisierung</translation>
    </message>
    <message>
        <source>None</source>
        <translation>Keine</translation>
    </message>
    <message>
        <source>NoteOn</source>
        <translation>Notenanfang</translation>
    </message>
    <message>
        <source>NoteOn / NoteOff</source>
        <translation>Notenanfang / Notenende</translation>
    </message>
    <message>
        <source>1/8 Triplet</source>
        <translation>1/8-Triole</translation>
    </message>
    <message>
        <source>1/16 Triplet</source>
        <translation>1/16-Triole</translation>
    </message>
    <message>
        <source>1/32 Triplet</source>
        <translation>1/32-Triole</translation>
    </message>
    <message>
        <source>NoteDuration</source>
        <translation>Notendauer</translation>
    </message>
    <message>
        <source>NoteOn / NoteDuration</source>
        <translation>Notenanfang / Notendauer</translation>
    </message>
    <message>
        <source>Shorten</source>
        <translation>Kürzen</translation>
    </message>
    <message>
        <source>Lengthen</source>
        <translation>Verlängern</translation>
    </message>
    <message>
        <source>Divide by Beats</source>
        <translation>Nach Zählzeiten teilen</translation>
    </message>
    <message>
        <source>Justify</source>
        <translation>Runden</translation>
    </message>
    <message>
        <source>Smooth Voices</source>
        <translation>Stimmen glätten</translation>
    </message>
</context>
<context>
    <name>CMidiConsole</name>
    <message>
        <source>Playback Console</source>
        <translation>Wiedergabekonsole</translation>
    </message>
    <message>
        <source>Set Default Tempo...</source>
        <translation>Grundtempo festlegen...</translation>
    </message>
    <message>
        <source>Current Tempo = </source>
        <translation>Aktuelles Tempo = </translation>
    </message>
    <message>
        <source>Restore Defaults</source>
        <translation>Zurücksetzen</translation>
    </message>
    <message>
        <source>Transpose all:</source>
        <translation>Alles transponieren:</translation>
    </message>
    <message>
        <source>steps</source>
        <translation>Halbtöne</translation>
    </message>
    <message>
        <source>Master Volume</source>
        <translation>Gesamtlautstärke</translation>
    </message>
    <message>
        <source>Measure:Beat</source>
        <translation>Takt:Schlag</translation>
    </message>
    <message>
        <source>To beginning</source>
        <translation>Zum Anfang</translation>
    </message>
    <message>
        <source>Play/Pause</source>
        <translation>Wiedergabe/Pause</translation>
    </message>
    <message>
        <source>Stop</source>
        <translation>Stopp</translation>
    </message>
    <message>
        <source>Track</source>
        <translation>Spur</translation>
    </message>
    <message>
        <source>Voice</source>
        <translation>Stimme</translation>
    </message>
    <message>
        <source>Part Name</source>
        <translation>Name</translation>
    </message>
    <message>
        <source>Chan.</source>
        <translation>Kanal</translation>
    </message>
    <message>
        <source>Port</source>
        <translation>Port</translation>
    </message>
    <message>
        <source>Lock</source>
        <translation>Fest</translation>
    </message>
    <message>
        <source>Instrument</source>
        <translation>Instrument</translation>
    </message>
    <message>
        <source>Mute</source>
        <translation>Stumm</translation>
    </message>
    <message>
        <source>Solo</source>
        <translation>Solo</translation>
    </message>
    <message>
        <source>Volume</source>
        <translation>Lautstärke</translation>
    </message>
    <message>
        <source>Balance</source>
        <translation>Balance</translation>
    </message>
    <message>
        <source>Transp.</source>
        <translation>Transp.</translation>
    </message>
    <message>
        <source>System Manager</source>
        <translation>Systemmanager</translation>
    </message>
    <message>
        <source>MIDI devices</source>
        <translation>Wiedergabe einrichten</translation>
    </message>
    <message>
        <source>Keep all ports and channels</source>
        <translation>Alle Ports und Kanäle beibehalten</translation>
    </message>
    <message>
        <source>(only heard, not saved)</source>
        <translation>(nur zu hören, nicht gespeichert)</translation>
    </message>
</context>
<context>
    <name>CMidiDeviceDialog</name>
    <message>
        <source>%1 (Port %2)</source>
        <translation>%1 (Port %2)</translation>
    </message>
    <message>
        <source>The plug-in you selected didn’t work for some reason. Please try another plug-in. There are lots of them out there.</source>
        <translation>Das gewählte Plug-in hat nicht funktioniert. Bitte versuchen Sie es mit einem anderen. Es gibt viele davon.</translation>
    </message>
</context>
<context>
    <name>CMidiDeviceDlg</name>
    <message>
        <source>Playback Setup</source>
        <translation>Wiedergabe einrichten</translation>
    </message>
    <message>
        <source>Refresh Midi Devices</source>
        <translation>MIDI-Geräte neu suchen</translation>
    </message>
    <message>
        <source>MIDI Port</source>
        <translation>MIDI-Port</translation>
    </message>
    <message>
        <source>Sound Source</source>
        <translation>Klangquelle</translation>
    </message>
    <message>
        <source>Settings:</source>
        <translation>Einstellungen:</translation>
    </message>
</context>
<context>
    <name>CMidiEventDialog</name>
    <message>
        <source>Note On</source>
        <translation>Note an</translation>
    </message>
    <message>
        <source>Voice</source>
        <translation>Stimme</translation>
    </message>
    <message>
        <source>Time</source>
        <translation>Zeit</translation>
    </message>
    <message>
        <source>Duration</source>
        <translation>Dauer</translation>
    </message>
    <message>
        <source>Pitch</source>
        <translation>Tonhöhe</translation>
    </message>
    <message>
        <source>Velocity</source>
        <translation>Anschlag</translation>
    </message>
    <message>
        <source>P3</source>
        <translation>P3</translation>
    </message>
    <message>
        <source>P4</source>
        <translation>P4</translation>
    </message>
    <message>
        <source>P5</source>
        <translation>P5</translation>
    </message>
    <message>
        <source>P6</source>
        <translation>P6</translation>
    </message>
    <message>
        <source>Delete</source>
        <translation>Löschen</translation>
    </message>
</context>
<context>
    <name>CMidiEventList</name>
    <message>
        <source>Midi Event List</source>
        <translation>MIDI-Ereignisliste</translation>
    </message>
    <message>
        <source>New</source>
        <translation>Neu</translation>
    </message>
    <message>
        <source>Delete</source>
        <translation>Löschen</translation>
    </message>
    <message>
        <source>Apply</source>
        <translation>Anwenden</translation>
    </message>
    <message>
        <source>Cancel</source>
        <translation>Abbrechen</translation>
    </message>
    <message>
        <source>Scroll when playing</source>
        <translation>Beim Abspielen mitlaufen</translation>
    </message>
    <message>
        <source>Notes On</source>
        <translation>Noten an</translation>
    </message>
    <message>
        <source>Notes Off</source>
        <translation>Noten aus</translation>
    </message>
    <message>
        <source>Control</source>
        <translation>Controller</translation>
    </message>
    <message>
        <source>Meta</source>
        <translation>Meta</translation>
    </message>
    <message>
        <source>Sys. Ex.</source>
        <translation>SysEx</translation>
    </message>
    <message>
        <source>Type</source>
        <translation>Art</translation>
    </message>
    <message>
        <source>Voice</source>
        <translation>Stimme</translation>
    </message>
    <message>
        <source>Time</source>
        <translation>Zeit</translation>
    </message>
    <message>
        <source>Duration</source>
        <translation>Dauer</translation>
    </message>
    <message>
        <source>Pitch</source>
        <translation>Tonhöhe</translation>
    </message>
    <message>
        <source>Velocity</source>
        <translation>Anschlag</translation>
    </message>
</context>
<context>
    <name>CMidiFileDialog</name>
    <message>
        <source>File Settings</source>
        <translation>Dateieinstellungen</translation>
    </message>
    <message>
        <source>Tempo:</source>
        <translation>Tempo:</translation>
    </message>
    <message>
        <source>Time Base:</source>
        <translation>Zeitbasis:</translation>
    </message>
    <message>
        <source>ticks / quarter note</source>
        <translation>Ticks je Viertelnote</translation>
    </message>
    <message>
        <source>Time Sign.:</source>
        <translation>Taktart:</translation>
    </message>
    <message>
        <source>Key Sign.:</source>
        <translation>Tonart:</translation>
    </message>
    <message>
        <source>7 flats</source>
        <translation>7 Be</translation>
    </message>
    <message>
        <source>6 flats</source>
        <translation>6 Be</translation>
    </message>
    <message>
        <source>5 flats</source>
        <translation>5 Be</translation>
    </message>
    <message>
        <source>4 flats</source>
        <translation>4 Be</translation>
    </message>
    <message>
        <source>3 flats</source>
        <translation>3 Be</translation>
    </message>
    <message>
        <source>2 flats</source>
        <translation>2 Be</translation>
    </message>
    <message>
        <source>1 flat</source>
        <translation>1 Be</translation>
    </message>
    <message>
        <source>No Key Signature</source>
        <translation>Keine Vorzeichen</translation>
    </message>
    <message>
        <source>1 sharp</source>
        <translation>1 Kreuz</translation>
    </message>
    <message>
        <source>2 sharps</source>
        <translation>2 Kreuze</translation>
    </message>
    <message>
        <source>3 sharps</source>
        <translation>3 Kreuze</translation>
    </message>
    <message>
        <source>4 sharps</source>
        <translation>4 Kreuze</translation>
    </message>
    <message>
        <source>5 sharps</source>
        <translation>5 Kreuze</translation>
    </message>
    <message>
        <source>6 sharps</source>
        <translation>6 Kreuze</translation>
    </message>
    <message>
        <source>7 sharps</source>
        <translation>7 Kreuze</translation>
    </message>
    <message>
        <source>Major</source>
        <translation>Dur</translation>
    </message>
    <message>
        <source>Minor</source>
        <translation>Moll</translation>
    </message>
    <message>
        <source>Instruments identification system:</source>
        <translation>System der Instrumentennamen:</translation>
    </message>
</context>
<context>
    <name>CMidiMetronomeDialog</name>
    <message>
        <source>Metronome Settings</source>
        <translation>Metronom einstellen</translation>
    </message>
    <message>
        <source>Metronome On</source>
        <translation>Metronom ein</translation>
    </message>
    <message>
        <source>Synchro On</source>
        <translation>Synchronstart ein</translation>
    </message>
    <message>
        <source>Step On</source>
        <translation>Schrittweise ein</translation>
    </message>
    <message>
        <source>MIDI Port:</source>
        <translation>MIDI-Port:</translation>
    </message>
    <message>
        <source>MIDI Channel:</source>
        <translation>MIDI-Kanal:</translation>
    </message>
    <message>
        <source>Lead-in meas:</source>
        <translation>Einzähltakte:</translation>
    </message>
    <message>
        <source>Primary beat</source>
        <translation>Betonter Schlag</translation>
    </message>
    <message>
        <source>Pitch:</source>
        <translation>Tonhöhe:</translation>
    </message>
    <message>
        <source>Volume:</source>
        <translation>Lautstärke:</translation>
    </message>
    <message>
        <source>On</source>
        <translation>Ein</translation>
    </message>
    <message>
        <source>Secondary beat</source>
        <translation>Unbetonter Schlag</translation>
    </message>
</context>
<context>
    <name>CMidiNewView</name>
    <message>
        <source>MIDI Views</source>
        <translation>MIDI-Ansichten</translation>
    </message>
    <message>
        <source>Type:</source>
        <translation>Typ:</translation>
    </message>
    <message>
        <source>Piano roll</source>
        <translation>Pianorolle</translation>
    </message>
    <message>
        <source>Event list</source>
        <translation>Ereignisliste</translation>
    </message>
    <message>
        <source>Over view</source>
        <translation>Übersicht</translation>
    </message>
    <message>
        <source>Karaoke view</source>
        <translation>Karaoke-Ansicht</translation>
    </message>
    <message>
        <source>Track:</source>
        <translation>Spur:</translation>
    </message>
</context>
<context>
    <name>CMidiPasteDialog</name>
    <message>
        <source>Paste Special</source>
        <translation>Inhalte einfügen</translation>
    </message>
    <message>
        <source>Create New Track and Paste</source>
        <translation>In eine neue Spur einfügen</translation>
    </message>
    <message>
        <source>Add to existing events</source>
        <translation>Zu vorhandenen Ereignissen hinzufügen</translation>
    </message>
    <message>
        <source>Replace existing events</source>
        <translation>Vorhandene Ereignisse ersetzen</translation>
    </message>
    <message>
        <source>Move to make room</source>
        <translation>Verschieben, um Platz zu schaffen</translation>
    </message>
    <message>
        <source>Start from track:</source>
        <translation>Ab Spur:</translation>
    </message>
    <message>
        <source>All to track:</source>
        <translation>Alles in Spur:</translation>
    </message>
    <message>
        <source>Repetitions:</source>
        <translation>Wiederholungen:</translation>
    </message>
    <message>
        <source>Start from time:</source>
        <translation>Ab Zeit:</translation>
    </message>
</context>
<context>
    <name>CMidiPlayRangeDialog</name>
    <message>
        <source>Set Playback Range</source>
        <translation>Wiedergabebereich festlegen</translation>
    </message>
    <message>
        <source>From measure</source>
        <translation>Von Takt</translation>
    </message>
    <message>
        <source>First measure</source>
        <translation>Erster Takt</translation>
    </message>
    <message>
        <source>to</source>
        <translation>bis</translation>
    </message>
    <message>
        <source>Last measure</source>
        <translation>Letzter Takt</translation>
    </message>
    <message>
        <source>Loop</source>
        <translation>Schleife</translation>
    </message>
    <message>
        <source>Play</source>
        <translation>Abspielen</translation>
    </message>
    <message>
        <source>Close</source>
        <translation>Schließen</translation>
    </message>
    <message>
        <source>Cancel</source>
        <translation>Abbrechen</translation>
    </message>
</context>
<context>
    <name>CMidiSelectionDialog</name>
    <message>
        <source>Select</source>
        <translation>Auswählen</translation>
    </message>
    <message>
        <source>Tracks</source>
        <translation>Spuren</translation>
    </message>
    <message>
        <source>All</source>
        <translation>Alle</translation>
    </message>
    <message>
        <source>Voices</source>
        <translation>Stimmen</translation>
    </message>
    <message>
        <source>Time</source>
        <translation>Zeit</translation>
    </message>
    <message>
        <source>Full</source>
        <translation>Ganz</translation>
    </message>
    <message>
        <source>From:</source>
        <translation>Von:</translation>
    </message>
    <message>
        <source>To:</source>
        <translation>Bis:</translation>
    </message>
</context>
<context>
    <name>CMidiSystemDialog</name>
    <message>
        <source>Measure Properties</source>
        <translation>Takteigenschaften</translation>
    </message>
    <message>
        <source>Tempo:</source>
        <translation>Tempo:</translation>
    </message>
    <message>
        <source>Time Sign.:</source>
        <translation>Taktart:</translation>
    </message>
    <message>
        <source>Key Sign.:</source>
        <translation>Tonart:</translation>
    </message>
    <message>
        <source>7 flats</source>
        <translation>7 Be</translation>
    </message>
    <message>
        <source>6 flats</source>
        <translation>6 Be</translation>
    </message>
    <message>
        <source>5 flats</source>
        <translation>5 Be</translation>
    </message>
    <message>
        <source>4 flats</source>
        <translation>4 Be</translation>
    </message>
    <message>
        <source>3 flats</source>
        <translation>3 Be</translation>
    </message>
    <message>
        <source>2 flats</source>
        <translation>2 Be</translation>
    </message>
    <message>
        <source>1 flat</source>
        <translation>1 Be</translation>
    </message>
    <message>
        <source>No Key Signature</source>
        <translation>Keine Vorzeichen</translation>
    </message>
    <message>
        <source>1 sharp</source>
        <translation>1 Kreuz</translation>
    </message>
    <message>
        <source>2 sharps</source>
        <translation>2 Kreuze</translation>
    </message>
    <message>
        <source>3 sharps</source>
        <translation>3 Kreuze</translation>
    </message>
    <message>
        <source>4 sharps</source>
        <translation>4 Kreuze</translation>
    </message>
    <message>
        <source>5 sharps</source>
        <translation>5 Kreuze</translation>
    </message>
    <message>
        <source>6 sharps</source>
        <translation>6 Kreuze</translation>
    </message>
    <message>
        <source>7 sharps</source>
        <translation>7 Kreuze</translation>
    </message>
    <message>
        <source>Major</source>
        <translation>Dur</translation>
    </message>
    <message>
        <source>Minor</source>
        <translation>Moll</translation>
    </message>
</context>
<context>
    <name>CMidiTrackDialog</name>
    <message>
        <source>Track Properties</source>
        <translation>Spureigenschaften</translation>
    </message>
    <message>
        <source>Name:</source>
        <translation>Name:</translation>
    </message>
    <message>
        <source>Transpose:</source>
        <translation>Transponieren:</translation>
    </message>
    <message>
        <source>Piano Roll</source>
        <translation>Pianorolle</translation>
    </message>
    <message>
        <source>New Track</source>
        <translation>Neue Spur</translation>
    </message>
    <message>
        <source>Event List</source>
        <translation>Ereignisliste</translation>
    </message>
    <message>
        <source>Delete Track</source>
        <translation>Spur löschen</translation>
    </message>
</context>
<context>
    <name>CMidiVelocityDurationDialog</name>
    <message>
        <source>Velocity and Duration</source>
        <translation>Anschlag und Dauer</translation>
    </message>
    <message>
        <source>Velocity</source>
        <translation>Anschlag</translation>
    </message>
    <message>
        <source>Duration</source>
        <translation>Dauer</translation>
    </message>
</context>
<context>
    <name>CNativePluginsManagerWidget</name>
    <message>
        <source>Native Plugins Manager</source>
        <translation>Plug-in-Verwaltung</translation>
    </message>
    <message>
        <source>Plug-in Library</source>
        <translation>Plug-in-Bibliothek</translation>
    </message>
    <message>
        <source>Add</source>
        <translation>Hinzufügen</translation>
    </message>
    <message>
        <source>Remove</source>
        <translation>Entfernen</translation>
    </message>
    <message>
        <source>Reset</source>
        <translation>Zurücksetzen</translation>
    </message>
</context>
<context>
    <name>CNewEmfDlg</name>
    <message>
        <source>New Vexmora Document</source>
        <translation>Neues Vexmora-Dokument</translation>
    </message>
    <message>
        <source>Title</source>
        <translation>Titel</translation>
    </message>
    <message>
        <source>Composer</source>
        <translation>Komponist</translation>
    </message>
    <message>
        <source>Part name</source>
        <translation>Name des Partiturteils</translation>
    </message>
    <message>
        <source>System Type in Score</source>
        <translation>Systemtyp in der Partitur</translation>
    </message>
    <message>
        <source>Solo / Part</source>
        <translation>Solo / Einzelstimme</translation>
    </message>
    <message>
        <source>Piano</source>
        <translation>Klavier</translation>
    </message>
    <message>
        <source>Vocal, Piano</source>
        <translation>Gesang, Klavier</translation>
    </message>
    <message>
        <source>Solo, Piano</source>
        <translation>Solo, Klavier</translation>
    </message>
    <message>
        <source>TAB</source>
        <translation>Tabulatur</translation>
    </message>
    <message>
        <source>Guitar and TAB</source>
        <translation>Gitarre und Tabulatur</translation>
    </message>
    <message>
        <source>SA, TB</source>
        <translation>SA, TB</translation>
    </message>
    <message>
        <source>Duet</source>
        <translation>Duett</translation>
    </message>
    <message>
        <source>Organ</source>
        <translation>Orgel</translation>
    </message>
    <message>
        <source>Drum</source>
        <translation>Schlagzeug</translation>
    </message>
    <message>
        <source>Custom</source>
        <translation>Benutzerdefiniert</translation>
    </message>
    <message>
        <source>Settings</source>
        <translation>Einstellungen</translation>
    </message>
    <message>
        <source>Staves per System</source>
        <translation>Notenzeilen je System</translation>
    </message>
    <message>
        <source>Number of Systems</source>
        <translation>Anzahl der Systeme</translation>
    </message>
    <message>
        <source>Measures in System</source>
        <translation>Takte je System</translation>
    </message>
    <message>
        <source>Staff Spacing</source>
        <translation>Notenzeilenabstand</translation>
    </message>
    <message>
        <source>System Spacing</source>
        <translation>Systemabstand</translation>
    </message>
    <message>
        <source>Line Spacing</source>
        <translation>Linienabstand</translation>
    </message>
    <message>
        <source>Insert Clef Signs Automatically</source>
        <translation>Notenschlüssel automatisch einfügen</translation>
    </message>
    <message>
        <source>Page Setup...</source>
        <translation>Seite einrichten...</translation>
    </message>
    <message>
        <source>Tempo...</source>
        <translation>Tempo...</translation>
    </message>
</context>
<context>
    <name>CNewEventDialog</name>
    <message>
        <source>Create New Event</source>
        <translation>Neues Ereignis</translation>
    </message>
    <message>
        <source>Event Type:</source>
        <translation>Art des Ereignisses:</translation>
    </message>
    <message>
        <source>Event Subtype:</source>
        <translation>Unterart:</translation>
    </message>
</context>
<context>
    <name>CPDFtoTIFFDlg</name>
    <message>
        <source>PDF to Tiff conversion</source>
        <translation>PDF in TIFF umwandeln</translation>
    </message>
    <message>
        <source>Vexmora is converting the PDF file to TIF:</source>
        <translation>Vexmora wandelt die PDF-Datei in TIFF um:</translation>
    </message>
    <message>
        <source>Converted file will be saved as </source>
        <translation>Die umgewandelte Datei wird gespeichert als </translation>
    </message>
    <message>
        <source>Please wait...</source>
        <translation>Bitte warten...</translation>
    </message>
</context>
<context>
    <name>CPageTemplateSettings</name>
    <message>
        <source>Page Margins</source>
        <translation>Seitenränder</translation>
    </message>
    <message>
        <source>Page Layout</source>
        <translation>Seitenlayout</translation>
    </message>
    <message>
        <source>Type of Page:</source>
        <translation>Papierformat:</translation>
    </message>
    <message>
        <source>Letter (8.5 x 11 in.)</source>
        <translation>Letter (8,5 x 11 Zoll)</translation>
    </message>
    <message>
        <source>A4 (210 x 297 mm)</source>
        <translation>A4 (210 x 297 mm)</translation>
    </message>
    <message>
        <source>Legal (8.5 x 14 in.)</source>
        <translation>Legal (8,5 x 14 Zoll)</translation>
    </message>
    <message>
        <source>Custom</source>
        <translation>Benutzerdefiniert</translation>
    </message>
    <message>
        <source>Orientation:</source>
        <translation>Format:</translation>
    </message>
    <message>
        <source>Portrait</source>
        <translation>Hochformat</translation>
    </message>
    <message>
        <source>Landscape</source>
        <translation>Querformat</translation>
    </message>
    <message>
        <source>Page Width:</source>
        <translation>Seitenbreite:</translation>
    </message>
    <message>
        <source>Page Height:</source>
        <translation>Seitenhöhe:</translation>
    </message>
    <message>
        <source>Margins</source>
        <translation>Ränder</translation>
    </message>
    <message>
        <source>Top:</source>
        <translation>Oben:</translation>
    </message>
    <message>
        <source>Bottom:</source>
        <translation>Unten:</translation>
    </message>
    <message>
        <source>Left:</source>
        <translation>Links:</translation>
    </message>
    <message>
        <source>Right:</source>
        <translation>Rechts:</translation>
    </message>
    <message>
        <source>Name:</source>
        <translation>Name:</translation>
    </message>
</context>
<context>
    <name>CPalCustomRestDlg</name>
    <message>
        <source>Multiple-measure Rest</source>
        <translation>Mehrtaktige Pause</translation>
    </message>
    <message>
        <source>Measure Count:</source>
        <translation>Anzahl der Takte:</translation>
    </message>
</context>
<context>
    <name>CPalCustomRhytmicGroupDlg</name>
    <message>
        <source>Rhythmic Groups</source>
        <translation>Rhythmische Gruppen</translation>
    </message>
    <message>
        <source>Divisions</source>
        <translation>Noten</translation>
    </message>
    <message>
        <source>Value</source>
        <translation>statt</translation>
    </message>
</context>
<context>
    <name>CPalCustomTimeSignatureDlg</name>
    <message>
        <source>Time Signature</source>
        <translation>Taktart</translation>
    </message>
    <message>
        <source>Numerator:</source>
        <translation>Zähler:</translation>
    </message>
    <message>
        <source>Denominator:</source>
        <translation>Nenner:</translation>
    </message>
</context>
<context>
    <name>CPaletteSelectorDlg</name>
    <message>
        <source>Symbol Selection</source>
        <translation>Zeichenauswahl</translation>
    </message>
    <message>
        <source>Accidentals</source>
        <translation>Vorzeichen</translation>
    </message>
    <message>
        <source>Articulations</source>
        <translation>Artikulationen</translation>
    </message>
    <message>
        <source>Barlines &amp; Repeats</source>
        <translation>Taktstriche &amp; Sprünge</translation>
    </message>
    <message>
        <source>Clefs</source>
        <translation>Schlüssel</translation>
    </message>
    <message>
        <source>Dynamics</source>
        <translation>Dynamik</translation>
    </message>
    <message>
        <source>Expressions</source>
        <translation>Vortragszeichen</translation>
    </message>
    <message>
        <source>Key Signatures</source>
        <translation>Tonarten</translation>
    </message>
    <message>
        <source>Notes</source>
        <translation>Noten</translation>
    </message>
    <message>
        <source>Ottavas</source>
        <translation>Oktavierungen</translation>
    </message>
    <message>
        <source>Rests</source>
        <translation>Pausen</translation>
    </message>
    <message>
        <source>Tempo</source>
        <translation>Tempo</translation>
    </message>
    <message>
        <source>Text &amp; Tools</source>
        <translation>Text &amp; Werkzeuge</translation>
    </message>
    <message>
        <source>Time Signatures</source>
        <translation>Taktarten</translation>
    </message>
    <message>
        <source>Tuplets</source>
        <translation>N-Tolen</translation>
    </message>
</context>
<context>
    <name>CPartNameDlg</name>
    <message>
        <source>Part Name</source>
        <translation>Name des Partiturteils</translation>
    </message>
    <message>
        <source>Part Name:</source>
        <translation>Name des Partiturteils:</translation>
    </message>
</context>
<context>
    <name>CPdfToTiffFileExistDlg</name>
    <message>
        <source>PDF to Tiff conversion</source>
        <translation>PDF in TIFF umwandeln</translation>
    </message>
    <message>
        <source>File already exists:</source>
        <translation>Die Datei ist schon vorhanden:</translation>
    </message>
    <message>
        <source>It seems to be a previously converted version of this PDF.</source>
        <translation>Sie scheint früher aus dieser PDF-Datei erzeugt worden zu sein.</translation>
    </message>
    <message>
        <source>Don&apos;t convert PDF, just use this file.</source>
        <translation>Nicht umwandeln, sondern diese Datei verwenden.</translation>
    </message>
    <message>
        <source>Keep this file, and convert the PDF to another one.</source>
        <translation>Diese Datei behalten und die PDF-Datei in eine andere umwandeln.</translation>
    </message>
</context>
<context>
    <name>CPostScanDlg</name>
    <message>
        <source>Scan</source>
        <translation>Scannen</translation>
    </message>
    <message>
        <source>Save As and Begin Recognition</source>
        <translation>Speichern und Erkennung starten</translation>
    </message>
    <message>
        <source>Open Pages in Image Editor</source>
        <translation>Seiten im Bildeditor öffnen</translation>
    </message>
    <message>
        <source>Cancel</source>
        <translation>Abbrechen</translation>
    </message>
    <message>
        <source>Discard the scanned pages?
Number of pages scanned: %1</source>
        <translation>Die gescannten Seiten verwerfen?
Gescannte Seiten: %1</translation>
    </message>
</context>
<context>
    <name>CProgressDlg</name>
    <message>
        <source>Please wait</source>
        <translation>Bitte warten</translation>
    </message>
    <message>
        <source>Current</source>
        <translation>Vergangen</translation>
    </message>
    <message>
        <source>Remaining</source>
        <translation>Verbleibend</translation>
    </message>
    <message>
        <source>Total</source>
        <translation>Insgesamt</translation>
    </message>
</context>
<context>
    <name>CRecogManager</name>
    <message>
        <source>These files cannot be read any more: %1
Their remaining pages are left out. All others stay.</source>
        <translation>Diese Dateien lassen sich nicht mehr lesen: %1
Ihre übrigen Seiten fehlen in der Partitur. Alle anderen bleiben erhalten.</translation>
    </message>
    <message>
        <source>No staves were found on it, as on a cover or an empty page.</source>
        <translation>Auf ihr wurden keine Notensysteme gefunden, wie auf einem Titelblatt oder einer leeren Seite.</translation>
    </message>
</context>
<context>
    <name>CRecognitionDlg</name>
    <message>
        <source>Begin Recognition</source>
        <translation>Erkennung starten</translation>
    </message>
    <message>
        <source>Preview</source>
        <translation>Vorschau</translation>
    </message>
    <message>
        <source>Options</source>
        <translation>Optionen</translation>
    </message>
    <message>
        <source>Text</source>
        <translation>Text</translation>
    </message>
    <message>
        <source>English Dictionary</source>
        <translation>Englisches Wörterbuch</translation>
    </message>
    <message>
        <source>German Dictionary</source>
        <translation>Deutsches Wörterbuch</translation>
    </message>
    <message>
        <source>No Dictionary</source>
        <translation>Kein Wörterbuch</translation>
    </message>
    <message>
        <source>Recognize lyrics outside systems</source>
        <translation>Liedtexte außerhalb der Systeme erkennen</translation>
    </message>
    <message>
        <source>Suppress Chord Symbols</source>
        <translation>Akkordsymbole auslassen</translation>
    </message>
    <message>
        <source>Suppress Lyrics</source>
        <translation>Liedtexte auslassen</translation>
    </message>
    <message>
        <source>Suppress Fingerings</source>
        <translation>Fingersätze auslassen</translation>
    </message>
    <message>
        <source>Tuplets</source>
        <translation>N-Tolen</translation>
    </message>
    <message>
        <source>Limit to Triplets</source>
        <translation>Nur Triolen</translation>
    </message>
    <message>
        <source>Pedals</source>
        <translation>Pedalzeichen</translation>
    </message>
    <message>
        <source>Bowings</source>
        <translation>Stricharten</translation>
    </message>
    <message>
        <source>Hymnal Fonts</source>
        <translation>Gesangbuch-Notenschrift</translation>
    </message>
    <message>
        <source>Ossias</source>
        <translation>Ossias</translation>
    </message>
    <message>
        <source>Recognize tablature, percussion
and/or split systems (coda fragments)</source>
        <translation>Tabulatur, Schlagzeug und/oder
geteilte Systeme (Coda) erkennen</translation>
    </message>
    <message>
        <source>Convert 4-line staff to percussion</source>
        <translation>Notenzeilen mit 4 Linien als Schlagzeug</translation>
    </message>
    <message>
        <source>Join Offset Voices</source>
        <translation>Versetzte Stimmen verbinden</translation>
    </message>
    <message>
        <source>Exactly aligned</source>
        <translation>Genau übereinander</translation>
    </message>
    <message>
        <source>Within 1/8 of a notehead</source>
        <translation>Bis 1/8 Notenkopf</translation>
    </message>
    <message>
        <source>Within 1/4 of a notehead</source>
        <translation>Bis 1/4 Notenkopf</translation>
    </message>
    <message>
        <source>Within 1/2 of a notehead</source>
        <translation>Bis 1/2 Notenkopf</translation>
    </message>
    <message>
        <source>Within 3/4 of a notehead</source>
        <translation>Bis 3/4 Notenkopf</translation>
    </message>
    <message>
        <source>Part Linking</source>
        <translation>Notenzeilen zuordnen</translation>
    </message>
    <message>
        <source>Add new parts to top</source>
        <translation>Neue Zeilen oben anfügen</translation>
    </message>
    <message>
        <source>Add new parts to bottom</source>
        <translation>Neue Zeilen unten anfügen</translation>
    </message>
    <message>
        <source>Fretboard Strings</source>
        <translation>Saiten der Griffbilder</translation>
    </message>
    <message>
        <source>10</source>
        <translation>10</translation>
    </message>
    <message>
        <source>8</source>
        <translation>8</translation>
    </message>
    <message>
        <source>6</source>
        <translation>6</translation>
    </message>
    <message>
        <source>5</source>
        <translation>5</translation>
    </message>
    <message>
        <source>4</source>
        <translation>4</translation>
    </message>
    <message>
        <source>OCR Engine</source>
        <translation>Texterkennung</translation>
    </message>
    <message>
        <source>Simple OCR</source>
        <translation>Einfache Texterkennung</translation>
    </message>
    <message>
        <source>Add Files to List...</source>
        <translation>Dateien hinzufügen...</translation>
    </message>
    <message>
        <source>Remove Files from List</source>
        <translation>Dateien aus der Liste entfernen</translation>
    </message>
    <message>
        <source>Move Up</source>
        <translation>Nach oben</translation>
    </message>
    <message>
        <source>Move Down</source>
        <translation>Nach unten</translation>
    </message>
    <message>
        <source>Save As...</source>
        <translation>Speichern unter...</translation>
    </message>
    <message>
        <source>Group to Score-Part...</source>
        <translation>Zu Partiturteil gruppieren...</translation>
    </message>
    <message>
        <source>It appears you are trying to recognize an image in unsupported format.
Please convert the image to grayscale TIFF and try again.</source>
        <translation>Das Format dieses Bildes wird anscheinend nicht unterstützt.
Bitte wandeln Sie es in ein Graustufen-TIFF um und versuchen Sie es erneut.</translation>
    </message>
    <message>
        <source>Open in Image Editor</source>
        <translation>Im Bildeditor öffnen</translation>
    </message>
    <message>
        <source>Do not show this option anymore</source>
        <translation>Diese Frage nicht mehr anzeigen</translation>
    </message>
    <message>
        <source>REMINDER: You can always open and edit images before Recognition by going to FILE &gt; OPEN and selecting &apos;Image files&apos;.</source>
        <translation>HINWEIS: Sie können Bilder jederzeit vor der Erkennung bearbeiten: Wählen Sie DATEI &gt; ÖFFNEN und dort „Bilddateien“.</translation>
    </message>
    <message>
        <source>PART: </source>
        <translation>TEIL: </translation>
    </message>
    <message>
        <source>Cancel</source>
        <translation>Abbrechen</translation>
    </message>
    <message>
        <source>For a melody with its words underneath, which otherwise become plain texts</source>
        <translation>Für eine Melodie mit darunterstehendem Text, aus dem sonst einfache Texte werden</translation>
    </message>
    <message>
        <source> p %1</source>
        <translation> S. %1</translation>
    </message>
    <message>
        <source>Some files are in no score part. Group or remove them.</source>
        <translation>Manche Dateien sind in keinem Partiturteil. Gruppieren oder entfernen Sie sie.</translation>
    </message>
</context>
<context>
    <name>CRelinkDlg</name>
    <message>
        <source>Re-link parts</source>
        <translation>Notenzeilen neu zuordnen</translation>
    </message>
    <message>
        <source>Part name </source>
        <translation>Notenzeile</translation>
    </message>
    <message>
        <source>Abbr</source>
        <translation>Abk.</translation>
    </message>
    <message>
        <source>Apply to</source>
        <translation>Anwenden auf</translation>
    </message>
    <message>
        <source>System</source>
        <translation>System</translation>
    </message>
    <message>
        <source>System +</source>
        <translation>Ab diesem System</translation>
    </message>
    <message>
        <source>Apply</source>
        <translation>Anwenden</translation>
    </message>
    <message>
        <source>Merge with</source>
        <translation>Verbinden mit</translation>
    </message>
    <message>
        <source>Visibility</source>
        <translation>Sichtbarkeit</translation>
    </message>
</context>
<context>
    <name>CRotateDlg</name>
    <message>
        <source>Rotate</source>
        <translation>Drehen</translation>
    </message>
    <message>
        <source>Angle in degrees</source>
        <translation>Winkel in Grad</translation>
    </message>
    <message>
        <source>Mode</source>
        <translation>Modus</translation>
    </message>
    <message>
        <source>Clip image</source>
        <translation>Bild beschneiden</translation>
    </message>
    <message>
        <source>Expand image</source>
        <translation>Bild vergrößern</translation>
    </message>
</context>
<context>
    <name>CSaveTemplateDlg</name>
    <message>
        <source>Save as template</source>
        <translation>Als Vorlage speichern</translation>
    </message>
    <message>
        <source>New template name:</source>
        <translation>Name der neuen Vorlage:</translation>
    </message>
    <message>
        <source>NOTE: Saving a template will overwrite any existing template with the same name.</source>
        <translation>HINWEIS: Eine vorhandene Vorlage gleichen Namens wird überschrieben.</translation>
    </message>
</context>
<context>
    <name>CScanDlg</name>
    <message>
        <source>Scan</source>
        <translation>Scannen</translation>
    </message>
    <message>
        <source>Scanner</source>
        <translation>Scanner</translation>
    </message>
    <message>
        <source>Resolution</source>
        <translation>Auflösung</translation>
    </message>
    <message>
        <source>Automatic</source>
        <translation>Automatisch</translation>
    </message>
    <message>
        <source>Cropping</source>
        <translation>Ausschnitt</translation>
    </message>
    <message>
        <source>Preview</source>
        <translation>Vorschau</translation>
    </message>
    <message>
        <source>Device</source>
        <translation>Gerät</translation>
    </message>
    <message>
        <source>Select Scanner</source>
        <translation>Scanner auswählen</translation>
    </message>
    <message>
        <source>Reset to Default</source>
        <translation>Auf Standard zurücksetzen</translation>
    </message>
    <message>
        <source>Image processing</source>
        <translation>Bildbearbeitung</translation>
    </message>
    <message>
        <source>Deskew</source>
        <translation>Gerade richten</translation>
    </message>
    <message>
        <source>Invert</source>
        <translation>Umkehren</translation>
    </message>
    <message>
        <source>Final Scan</source>
        <translation>Seite scannen</translation>
    </message>
    <message>
        <source>Selecting device...</source>
        <translation>Gerät wird ausgewählt...</translation>
    </message>
    <message>
        <source>Place next page into scanner.
Number of pages scanned: %1</source>
        <translation>Legen Sie die nächste Seite in den Scanner.
Gescannte Seiten: %1</translation>
    </message>
    <message>
        <source>Next Page</source>
        <translation>Nächste Seite</translation>
    </message>
    <message>
        <source>Finish</source>
        <translation>Fertig</translation>
    </message>
    <message>
        <source>Cancel</source>
        <translation>Abbrechen</translation>
    </message>
</context>
<context>
    <name>CScanSelectSourceDlg</name>
    <message>
        <source>Select Source</source>
        <translation>Quelle auswählen</translation>
    </message>
    <message>
        <source>Refresh</source>
        <translation>Aktualisieren</translation>
    </message>
    <message>
        <source>Refreshing device list.</source>
        <translation>Geräteliste wird aktualisiert.</translation>
    </message>
    <message>
        <source>Device list refreshed</source>
        <translation>Geräteliste aktualisiert</translation>
    </message>
    <message>
        <source>No scanner was found</source>
        <translation>Es wurde kein Scanner gefunden</translation>
    </message>
</context>
<context>
    <name>CScrStrucDlg</name>
    <message>
        <source>Score Structure</source>
        <translation>Partituraufbau</translation>
    </message>
    <message>
        <source>ENF Documents</source>
        <translation>ENF-Dokumente</translation>
    </message>
    <message>
        <source>Score Parts</source>
        <translation>Partiturteile</translation>
    </message>
    <message>
        <source>Parts</source>
        <translation>Notenzeilen</translation>
    </message>
    <message>
        <source>Voices</source>
        <translation>Stimmen</translation>
    </message>
    <message>
        <source>Add</source>
        <translation>Hinzufügen</translation>
    </message>
    <message>
        <source>Remove</source>
        <translation>Entfernen</translation>
    </message>
    <message>
        <source>Duplicate</source>
        <translation>Duplizieren</translation>
    </message>
    <message>
        <source>Reset</source>
        <translation>Zurücksetzen</translation>
    </message>
    <message>
        <source>Arrange</source>
        <translation>Anordnen</translation>
    </message>
    <message>
        <source>Merge</source>
        <translation>Vereinigen</translation>
    </message>
    <message>
        <source>Join</source>
        <translation>Anhängen</translation>
    </message>
    <message>
        <source>Show Voices</source>
        <translation>Stimmen zeigen</translation>
    </message>
    <message>
        <source>Drag &amp; drop to reorder or reconnect. | %1 + Click or Shift + Click for multiselection. | Right click for other functions menu.</source>
        <translation>Ziehen ordnet um oder verbindet neu. | %1 + Klick oder Umschalt + Klick wählt mehrere. | Rechtsklick zeigt weitere Befehle.</translation>
    </message>
    <message>
        <source>Apply to New</source>
        <translation>In neues Dokument</translation>
    </message>
    <message>
        <source>Ctrl</source>
        <translation>Strg</translation>
    </message>
    <message>
        <source>Document</source>
        <translation>Dokument</translation>
    </message>
    <message>
        <source>Score Part</source>
        <translation>Partiturteil</translation>
    </message>
    <message>
        <source>Part</source>
        <translation>Notenzeile</translation>
    </message>
    <message>
        <source>Voice</source>
        <translation>Stimme</translation>
    </message>
    <message>
        <source>Insert</source>
        <translation>Einfügen</translation>
    </message>
    <message>
        <source>Properties</source>
        <translation>Eigenschaften</translation>
    </message>
</context>
<context>
    <name>CScrStrucInfoDlg</name>
    <message>
        <source>Item Properties</source>
        <translation>Eigenschaften des Elements</translation>
    </message>
    <message>
        <source>Name:</source>
        <translation>Name:</translation>
    </message>
</context>
<context>
    <name>CSelectAutoDrumPtrn</name>
    <message>
        <source>Automatic Drum Track</source>
        <translation>Automatische Schlagzeugspur</translation>
    </message>
    <message>
        <source>Drum pattern</source>
        <translation>Schlagzeugmuster</translation>
    </message>
    <message>
        <source>Style</source>
        <translation>Stil</translation>
    </message>
    <message>
        <source>Beats</source>
        <translation>Schläge</translation>
    </message>
    <message>
        <source>Measures</source>
        <translation>Takte</translation>
    </message>
    <message>
        <source>Modify</source>
        <translation>Ändern</translation>
    </message>
    <message>
        <source>Delete</source>
        <translation>Löschen</translation>
    </message>
    <message>
        <source>New Pattern</source>
        <translation>Neues Muster</translation>
    </message>
    <message>
        <source>Clone</source>
        <translation>Duplizieren</translation>
    </message>
    <message>
        <source>Insert</source>
        <translation>Einfügen</translation>
    </message>
    <message>
        <source>Insert Silents</source>
        <translation>Stille einfügen</translation>
    </message>
    <message>
        <source>from measure no.</source>
        <translation>ab Takt Nr.</translation>
    </message>
    <message>
        <source>Begin:</source>
        <translation>Anfang:</translation>
    </message>
    <message>
        <source>End:</source>
        <translation>Ende:</translation>
    </message>
    <message>
        <source>Swap with prev.</source>
        <translation>Mit vorigem tauschen</translation>
    </message>
    <message>
        <source>Swap with next</source>
        <translation>Mit nächstem tauschen</translation>
    </message>
    <message>
        <source>X</source>
        <translation>X</translation>
    </message>
    <message>
        <source>Delete all</source>
        <translation>Alle löschen</translation>
    </message>
    <message>
        <source>Add automatic drum track to part</source>
        <translation>Automatische Schlagzeugspur hinzufügen zu</translation>
    </message>
</context>
<context>
    <name>CStaffPropDlg</name>
    <message>
        <source>Staff properties</source>
        <translation>Eigenschaften der Notenzeile</translation>
    </message>
    <message>
        <source>Part name:</source>
        <translation>Notenzeile:</translation>
    </message>
    <message>
        <source>Visibility</source>
        <translation>Sichtbarkeit</translation>
    </message>
    <message>
        <source>Hide Staff</source>
        <translation>Zeile ausblenden</translation>
    </message>
    <message>
        <source>Show Staff</source>
        <translation>Zeile einblenden</translation>
    </message>
    <message>
        <source>Apply staff type</source>
        <translation>Zeilentyp anwenden</translation>
    </message>
    <message>
        <source>5-line melody (default)</source>
        <translation>Melodie, 5 Linien (Standard)</translation>
    </message>
    <message>
        <source>6-string Guitar TAB</source>
        <translation>Gitarrentabulatur, 6 Saiten</translation>
    </message>
    <message>
        <source>5-string Guitar TAB</source>
        <translation>Gitarrentabulatur, 5 Saiten</translation>
    </message>
    <message>
        <source>4-string Guitar TAB</source>
        <translation>Gitarrentabulatur, 4 Saiten</translation>
    </message>
    <message>
        <source>Custom TAB</source>
        <translation>Eigene Tabulatur</translation>
    </message>
    <message>
        <source>1-line percussion</source>
        <translation>Schlagzeug, 1 Linie</translation>
    </message>
    <message>
        <source>2-line percussion</source>
        <translation>Schlagzeug, 2 Linien</translation>
    </message>
    <message>
        <source>3-line percussion</source>
        <translation>Schlagzeug, 3 Linien</translation>
    </message>
    <message>
        <source>4-line percussion</source>
        <translation>Schlagzeug, 4 Linien</translation>
    </message>
    <message>
        <source>5-line percussion</source>
        <translation>Schlagzeug, 5 Linien</translation>
    </message>
    <message>
        <source>Percussion Map...</source>
        <translation>Schlagzeugbelegung...</translation>
    </message>
    <message>
        <source>Custom TAB Setup...</source>
        <translation>Eigene Tabulatur...</translation>
    </message>
    <message>
        <source>Convert fingerings</source>
        <translation>Bünde neu wählen</translation>
    </message>
    <message>
        <source>Apply current line spacing</source>
        <translation>Aktuellen Linienabstand anwenden</translation>
    </message>
    <message>
        <source>Open Line/Staff Spacing</source>
        <translation>Linien- und Zeilenabstände öffnen</translation>
    </message>
    <message>
        <source>Set number of measures</source>
        <translation>Anzahl der Takte festlegen</translation>
    </message>
    <message>
        <source>Apply to:</source>
        <translation>Anwenden auf:</translation>
    </message>
    <message>
        <source>All parts in all systems</source>
        <translation>Alle Notenzeilen in allen Systemen</translation>
    </message>
    <message>
        <source>Entire part</source>
        <translation>Ganze Notenzeile</translation>
    </message>
    <message>
        <source>System+</source>
        <translation>Ab diesem System</translation>
    </message>
    <message>
        <source>Current staffline or system</source>
        <translation>Aktuelle Zeile oder aktuelles System</translation>
    </message>
</context>
<context>
    <name>CStemPropDlg</name>
    <message>
        <source>Properties</source>
        <translation>Eigenschaften</translation>
    </message>
    <message>
        <source>Duration:</source>
        <translation>Dauer:</translation>
    </message>
    <message>
        <source>Double</source>
        <translation>Doppelganze</translation>
    </message>
    <message>
        <source>Whole</source>
        <translation>Ganze</translation>
    </message>
    <message>
        <source>Dots:</source>
        <translation>Punkte:</translation>
    </message>
    <message>
        <source>None</source>
        <translation>Keine</translation>
    </message>
    <message>
        <source>Default half-beam direction:</source>
        <translation>Richtung des Halbbalkens:</translation>
    </message>
    <message>
        <source>Left beam</source>
        <translation>Nach links</translation>
    </message>
    <message>
        <source>Right beam</source>
        <translation>Nach rechts</translation>
    </message>
    <message>
        <source>Note head type:</source>
        <translation>Notenkopf:</translation>
    </message>
    <message>
        <source>Default</source>
        <translation>Standard</translation>
    </message>
    <message>
        <source>Full triangle</source>
        <translation>Gefülltes Dreieck</translation>
    </message>
    <message>
        <source>Empty Triangle</source>
        <translation>Leeres Dreieck</translation>
    </message>
    <message>
        <source>Full Diamond</source>
        <translation>Gefüllte Raute</translation>
    </message>
    <message>
        <source>Empty Diamond</source>
        <translation>Leere Raute</translation>
    </message>
    <message>
        <source>X</source>
        <translation>X</translation>
    </message>
    <message>
        <source>Apply to all similar note values</source>
        <translation>Auf alle gleichen Noten anwenden</translation>
    </message>
    <message>
        <source>Apply to selected notes</source>
        <translation>Auf die ausgewählten Noten anwenden</translation>
    </message>
    <message>
        <source>Up:</source>
        <translation>Oben:</translation>
    </message>
    <message>
        <source>Sharp</source>
        <translation>Kreuz</translation>
    </message>
    <message>
        <source>Flat</source>
        <translation>Be</translation>
    </message>
    <message>
        <source>Natural</source>
        <translation>Auflösungszeichen</translation>
    </message>
    <message>
        <source>Down:</source>
        <translation>Unten:</translation>
    </message>
    <message>
        <source>Back to default</source>
        <translation>Zurück zur Vorgabe</translation>
    </message>
    <message>
        <source>Apply these settings for all future files.</source>
        <translation>Für alle künftigen Dateien übernehmen.</translation>
    </message>
    <message>
        <source>Reset defaults</source>
        <translation>Vorgaben zurücksetzen</translation>
    </message>
</context>
<context>
    <name>CSummaryAfterRecogDlg</name>
    <message>
        <source>System Report</source>
        <translation>Systembericht</translation>
    </message>
    <message>
        <source>Do not show System Reports anymore</source>
        <translation>Systemberichte nicht mehr anzeigen</translation>
    </message>
    <message>
        <source>Open Image Editor</source>
        <translation>Bildeditor öffnen</translation>
    </message>
    <message>
        <source>Open Vexmora file</source>
        <translation>Vexmora-Datei öffnen</translation>
    </message>
    <message>
        <source>Open Super System</source>
        <translation>Systemmanager öffnen</translation>
    </message>
</context>
<context>
    <name>CTaskDlg</name>
    <message>
        <source>Task Window</source>
        <translation>Startfenster</translation>
    </message>
    <message>
        <source>Open recent</source>
        <translation>Zuletzt geöffnet</translation>
    </message>
    <message>
        <source>Scan Music</source>
        <translation>Noten scannen</translation>
    </message>
    <message>
        <source>Browse Files</source>
        <translation>Datei öffnen</translation>
    </message>
    <message>
        <source>Recognition</source>
        <translation>Notenerkennung</translation>
    </message>
    <message>
        <source>Image Editor</source>
        <translation>Bildeditor</translation>
    </message>
    <message>
        <source>New Score</source>
        <translation>Neue Partitur</translation>
    </message>
    <message>
        <source>Import MIDI File</source>
        <translation>MIDI-Datei importieren</translation>
    </message>
    <message>
        <source>Open at any time with </source>
        <translation>Jederzeit zu öffnen mit </translation>
    </message>
</context>
<context>
    <name>CTempoDlg</name>
    <message>
        <source>Tempo</source>
        <translation>Tempo</translation>
    </message>
    <message>
        <source>Tempo value</source>
        <translation>Tempowert</translation>
    </message>
    <message>
        <source>Base note</source>
        <translation>Zählzeit</translation>
    </message>
    <message>
        <source>eighth</source>
        <translation>Achtel</translation>
    </message>
    <message>
        <source>quarter</source>
        <translation>Viertel</translation>
    </message>
    <message>
        <source>dotted quarter</source>
        <translation>punktierte Viertel</translation>
    </message>
    <message>
        <source>half</source>
        <translation>Halbe</translation>
    </message>
</context>
<context>
    <name>CTextStylesDlg</name>
    <message>
        <source>Text style</source>
        <translation>Textstil</translation>
    </message>
    <message>
        <source>Current style:</source>
        <translation>Aktueller Stil:</translation>
    </message>
    <message>
        <source>Modify style</source>
        <translation>Stil ändern</translation>
    </message>
    <message>
        <source>Select font...</source>
        <translation>Schrift wählen...</translation>
    </message>
    <message>
        <source>Select color...</source>
        <translation>Farbe wählen...</translation>
    </message>
    <message>
        <source>Add style...</source>
        <translation>Stil hinzufügen...</translation>
    </message>
    <message>
        <source>Delete style</source>
        <translation>Stil löschen</translation>
    </message>
    <message>
        <source>Save Style...</source>
        <translation>Stil speichern...</translation>
    </message>
    <message>
        <source>Load Styles...</source>
        <translation>Stile laden...</translation>
    </message>
    <message>
        <source>Attributes</source>
        <translation>Eigenschaften</translation>
    </message>
    <message>
        <source>Frame</source>
        <translation>Rahmen</translation>
    </message>
    <message>
        <source>Ellipse</source>
        <translation>Ellipse</translation>
    </message>
    <message>
        <source>Rectangle</source>
        <translation>Rechteck</translation>
    </message>
    <message>
        <source>Example:</source>
        <translation>Beispiel:</translation>
    </message>
</context>
<context>
    <name>CTextStylesLibDialog</name>
    <message>
        <source>Text Style Library</source>
        <translation>Textstil-Bibliothek</translation>
    </message>
    <message>
        <source>Select text styles, that you want to add to active ENF document and click &apos;OK&apos;.</source>
        <translation>Wählen Sie die Textstile, die Sie dem aktiven ENF-Dokument hinzufügen möchten, und klicken Sie auf „OK“.</translation>
    </message>
    <message>
        <source>Remove</source>
        <translation>Entfernen</translation>
    </message>
</context>
<context>
    <name>CTextStylesNewDlg</name>
    <message>
        <source>Dialog</source>
        <translation>Neuer Stil</translation>
    </message>
    <message>
        <source>Please enter the name of the new style:</source>
        <translation>Bitte geben Sie den Namen des neuen Stils ein:</translation>
    </message>
</context>
<context>
    <name>CThresholdDlg</name>
    <message>
        <source>Thresholding</source>
        <translation>Schwellenwert</translation>
    </message>
    <message>
        <source>This image was scanned and saved as a gray image and need to be converted to black and white.</source>
        <translation>Dieses Bild wurde in Graustufen gescannt und gespeichert. Es muss in Schwarzweiß umgewandelt werden.</translation>
    </message>
    <message>
        <source>Please select threshold level:</source>
        <translation>Bitte wählen Sie den Schwellenwert:</translation>
    </message>
    <message>
        <source>Lightest</source>
        <translation>Am hellsten</translation>
    </message>
    <message>
        <source>Darkest</source>
        <translation>Am dunkelsten</translation>
    </message>
    <message>
        <source>Apply to all pages</source>
        <translation>Auf alle Seiten anwenden</translation>
    </message>
    <message>
        <source>Preview</source>
        <translation>Vorschau</translation>
    </message>
</context>
<context>
    <name>CTimeSignaturePropertiesDlg</name>
    <message>
        <source>Time Signature properties</source>
        <translation>Eigenschaften der Taktart</translation>
    </message>
    <message>
        <source>Signature type:</source>
        <translation>Taktart:</translation>
    </message>
    <message>
        <source>Don&apos;t show signature change at the end of system.</source>
        <translation>Taktwechsel nicht am Systemende ankündigen.</translation>
    </message>
</context>
<context>
    <name>CToolSearchModel</name>
    <message>
        <source>palette accidental sharp</source>
        <translation>Palette Vorzeichen Kreuz</translation>
    </message>
    <message>
        <source>palette accidental sharp double</source>
        <translation>Palette Vorzeichen Doppelkreuz</translation>
    </message>
    <message>
        <source>palette accidental flat</source>
        <translation>Palette Vorzeichen Be</translation>
    </message>
    <message>
        <source>palette accidental flat double</source>
        <translation>Palette Vorzeichen Doppel-Be</translation>
    </message>
    <message>
        <source>palette accidental natural</source>
        <translation>Palette Vorzeichen Auflösungszeichen</translation>
    </message>
    <message>
        <source>palette accidental parenthesis modifier</source>
        <translation>Palette Vorzeichen in Klammern</translation>
    </message>
    <message>
        <source>palette articulation legato slur</source>
        <translation>Palette Artikulation Legato Bindebogen</translation>
    </message>
    <message>
        <source>palette ex gruppetto</source>
        <translation>Palette Doppelschlag</translation>
    </message>
    <message>
        <source>palette articulation fermata</source>
        <translation>Palette Artikulation Fermate</translation>
    </message>
    <message>
        <source>palette articulation staccato</source>
        <translation>Palette Artikulation Staccato</translation>
    </message>
    <message>
        <source>palette articulation portato</source>
        <translation>Palette Artikulation Portato Tenuto</translation>
    </message>
    <message>
        <source>palette articulation accent</source>
        <translation>Palette Artikulation Akzent</translation>
    </message>
    <message>
        <source>articulation accent invert</source>
        <translation>Artikulation Akzent weich</translation>
    </message>
    <message>
        <source>palette articulation trill</source>
        <translation>Palette Artikulation Triller</translation>
    </message>
    <message>
        <source>palette articulation mordent</source>
        <translation>Palette Artikulation Mordent Praller</translation>
    </message>
    <message>
        <source>palette articulation mordent invert</source>
        <translation>Palette Artikulation Mordent umgekehrt Praller</translation>
    </message>
    <message>
        <source>palette articulation tremolo1</source>
        <translation>Palette Artikulation Tremolo 1</translation>
    </message>
    <message>
        <source>palette articulation tremolo2</source>
        <translation>Palette Artikulation Tremolo 2</translation>
    </message>
    <message>
        <source>palette articulation tremolo3</source>
        <translation>Palette Artikulation Tremolo 3</translation>
    </message>
    <message>
        <source>palette articulation tremolo4</source>
        <translation>Palette Artikulation Tremolo 4</translation>
    </message>
    <message>
        <source>palette articulation alttremolo1</source>
        <translation>Palette Artikulation Wechseltremolo 1</translation>
    </message>
    <message>
        <source>palette articulation alttremolo2</source>
        <translation>Palette Artikulation Wechseltremolo 2</translation>
    </message>
    <message>
        <source>palette articulation alttremolo3</source>
        <translation>Palette Artikulation Wechseltremolo 3</translation>
    </message>
    <message>
        <source>palette articulation alttremolo4</source>
        <translation>Palette Artikulation Wechseltremolo 4</translation>
    </message>
    <message>
        <source>palette articulation arpeggio</source>
        <translation>Palette Artikulation Arpeggio</translation>
    </message>
    <message>
        <source>palette articulation glissando</source>
        <translation>Palette Artikulation Glissando</translation>
    </message>
    <message>
        <source>palette barline simple</source>
        <translation>Palette Taktstrich einfach</translation>
    </message>
    <message>
        <source>palette barline double</source>
        <translation>Palette Taktstrich doppelt</translation>
    </message>
    <message>
        <source>palette barline repeat left</source>
        <translation>Palette Taktstrich Wiederholung links</translation>
    </message>
    <message>
        <source>palette barline repeat right</source>
        <translation>Palette Taktstrich Wiederholung rechts</translation>
    </message>
    <message>
        <source>palette barline repeat double</source>
        <translation>Palette Taktstrich Wiederholung doppelt</translation>
    </message>
    <message>
        <source>palette barline ending</source>
        <translation>Palette Taktstrich Schlussstrich</translation>
    </message>
    <message>
        <source>palette repeat ending open volta</source>
        <translation>Palette Wiederholung Klammer offen</translation>
    </message>
    <message>
        <source>palette repeat ending close volta</source>
        <translation>Palette Wiederholung Klammer geschlossen</translation>
    </message>
    <message>
        <source>palette ex rep measure</source>
        <translation>Palette Wiederholung Takt Faulenzer</translation>
    </message>
    <message>
        <source>palette barline repeat da capo al segno</source>
        <translation>Palette Taktstrich Wiederholung da capo al segno</translation>
    </message>
    <message>
        <source>palette barline repeat da capo al fine</source>
        <translation>Palette Taktstrich Wiederholung da capo al fine</translation>
    </message>
    <message>
        <source>palette barline repeat ds al fine</source>
        <translation>Palette Taktstrich Wiederholung ds al fine</translation>
    </message>
    <message>
        <source>palette barline repeat da capo al coda</source>
        <translation>Palette Taktstrich Wiederholung da capo al coda</translation>
    </message>
    <message>
        <source>palette barline repeat dal segno al coda</source>
        <translation>Palette Taktstrich Wiederholung dal segno al coda</translation>
    </message>
    <message>
        <source>palette barline repeat dc</source>
        <translation>Palette Taktstrich Wiederholung dc</translation>
    </message>
    <message>
        <source>palette barline repeat ds</source>
        <translation>Palette Taktstrich Wiederholung ds</translation>
    </message>
    <message>
        <source>palette barline repeat segno</source>
        <translation>Palette Taktstrich Wiederholung segno</translation>
    </message>
    <message>
        <source>palette barline repeat fine</source>
        <translation>Palette Taktstrich Wiederholung fine</translation>
    </message>
    <message>
        <source>palette ex rep coda</source>
        <translation>Palette Wiederholung coda</translation>
    </message>
    <message>
        <source>palette rep to coda</source>
        <translation>Palette Wiederholung to coda</translation>
    </message>
    <message>
        <source>palette clef treble</source>
        <translation>Palette Violinschlüssel</translation>
    </message>
    <message>
        <source>palette clef treble ottava alta</source>
        <translation>Palette Violinschlüssel ottava alta</translation>
    </message>
    <message>
        <source>palette clef treble ottava bassa</source>
        <translation>Palette Violinschlüssel ottava bassa</translation>
    </message>
    <message>
        <source>palette clef bass</source>
        <translation>Palette Bassschlüssel</translation>
    </message>
    <message>
        <source>palette clef bass ottava alta</source>
        <translation>Palette Bassschlüssel ottava alta</translation>
    </message>
    <message>
        <source>palette clef bass ottava bassa</source>
        <translation>Palette Bassschlüssel ottava bassa</translation>
    </message>
    <message>
        <source>palette clef mezzosoprano</source>
        <translation>Palette Mezzosopranschlüssel</translation>
    </message>
    <message>
        <source>palette clef alto</source>
        <translation>Palette Altschlüssel Bratschenschlüssel</translation>
    </message>
    <message>
        <source>palette clef tenor</source>
        <translation>Palette Tenorschlüssel</translation>
    </message>
    <message>
        <source>palette dynamic hairpin crescendo</source>
        <translation>Palette Dynamik Gabel Crescendo</translation>
    </message>
    <message>
        <source>palette dynamic hairpin decrescendo diminuendo</source>
        <translation>Palette Dynamik Gabel Decrescendo</translation>
    </message>
    <message>
        <source>palette dynamic cresc</source>
        <translation>Palette Dynamik cresc</translation>
    </message>
    <message>
        <source>palette dynamic decresc</source>
        <translation>Palette Dynamik decresc</translation>
    </message>
    <message>
        <source>palette dynamic ffff</source>
        <translation>Palette Dynamik ffff</translation>
    </message>
    <message>
        <source>palette dynamic fff</source>
        <translation>Palette Dynamik fff</translation>
    </message>
    <message>
        <source>palette dynamic ff</source>
        <translation>Palette Dynamik ff</translation>
    </message>
    <message>
        <source>palette dynamic f</source>
        <translation>Palette Dynamik f</translation>
    </message>
    <message>
        <source>palette dynamic mf</source>
        <translation>Palette Dynamik mf</translation>
    </message>
    <message>
        <source>palette dynamic fp</source>
        <translation>Palette Dynamik fp</translation>
    </message>
    <message>
        <source>palette dynamic mp</source>
        <translation>Palette Dynamik mp</translation>
    </message>
    <message>
        <source>palette dynamic p</source>
        <translation>Palette Dynamik p</translation>
    </message>
    <message>
        <source>palette dynamic pp</source>
        <translation>Palette Dynamik pp</translation>
    </message>
    <message>
        <source>palette dynamic ppp</source>
        <translation>Palette Dynamik ppp</translation>
    </message>
    <message>
        <source>palette dynamic pppp</source>
        <translation>Palette Dynamik pppp</translation>
    </message>
    <message>
        <source>palette ex dyn sfp</source>
        <translation>Palette Dynamik sfp</translation>
    </message>
    <message>
        <source>palette ex dyn sfz</source>
        <translation>Palette Dynamik sfz</translation>
    </message>
    <message>
        <source>palette articulation expression</source>
        <translation>Palette Artikulation Vortragsbezeichnung</translation>
    </message>
    <message>
        <source>palette ex pedal multi v</source>
        <translation>Palette Pedal Linie</translation>
    </message>
    <message>
        <source>palette ex pedal n</source>
        <translation>Palette Pedal Rampe</translation>
    </message>
    <message>
        <source>palette ex pedal ped</source>
        <translation>Palette Pedal treten Ped</translation>
    </message>
    <message>
        <source>palette ex pedal aster</source>
        <translation>Palette Pedal aufheben Stern</translation>
    </message>
    <message>
        <source>palette ex bowing up</source>
        <translation>Palette Aufstrich</translation>
    </message>
    <message>
        <source>palette ex bowing down</source>
        <translation>Palette Abstrich</translation>
    </message>
    <message>
        <source>palette signature key</source>
        <translation>Palette Tonart</translation>
    </message>
    <message>
        <source>palette signature key sharp 1</source>
        <translation>Palette Tonart Kreuz 1</translation>
    </message>
    <message>
        <source>palette signature key sharp 2</source>
        <translation>Palette Tonart Kreuz 2</translation>
    </message>
    <message>
        <source>palette signature key sharp 3</source>
        <translation>Palette Tonart Kreuz 3</translation>
    </message>
    <message>
        <source>palette signature key sharp 4</source>
        <translation>Palette Tonart Kreuz 4</translation>
    </message>
    <message>
        <source>palette signature key sharp 5</source>
        <translation>Palette Tonart Kreuz 5</translation>
    </message>
    <message>
        <source>palette signature key sharp 6</source>
        <translation>Palette Tonart Kreuz 6</translation>
    </message>
    <message>
        <source>palette signature key sharp 7</source>
        <translation>Palette Tonart Kreuz 7</translation>
    </message>
    <message>
        <source>palette signature key flat 1</source>
        <translation>Palette Tonart Be 1</translation>
    </message>
    <message>
        <source>palette signature key flat 2</source>
        <translation>Palette Tonart Be 2</translation>
    </message>
    <message>
        <source>palette signature key flat 3</source>
        <translation>Palette Tonart Be 3</translation>
    </message>
    <message>
        <source>palette signature key flat 4</source>
        <translation>Palette Tonart Be 4</translation>
    </message>
    <message>
        <source>palette signature key flat 5</source>
        <translation>Palette Tonart Be 5</translation>
    </message>
    <message>
        <source>palette signature key flat 6</source>
        <translation>Palette Tonart Be 6</translation>
    </message>
    <message>
        <source>palette signature key flat 7</source>
        <translation>Palette Tonart Be 7</translation>
    </message>
    <message>
        <source>palette note 2/1 double-whole breve</source>
        <translation>Palette Note 2/1 Doppelganze Brevis</translation>
    </message>
    <message>
        <source>palette note 1/1 whole semibreve</source>
        <translation>Palette Note 1/1 Ganze</translation>
    </message>
    <message>
        <source>palette note 1/2 half minim</source>
        <translation>Palette Note 1/2 Halbe</translation>
    </message>
    <message>
        <source>palette note 1/4 quarter crotchet</source>
        <translation>Palette Note 1/4 Viertel</translation>
    </message>
    <message>
        <source>palette note 1/8 eighth 8th quaver</source>
        <translation>Palette Note 1/8 Achtel</translation>
    </message>
    <message>
        <source>palette note 1/16 sixteenth 16th semiquaver</source>
        <translation>Palette Note 1/16 Sechzehntel</translation>
    </message>
    <message>
        <source>palette note 1/32 32nd demisemiquaver</source>
        <translation>Palette Note 1/32 Zweiunddreißigstel</translation>
    </message>
    <message>
        <source>palette note 1/64 64th</source>
        <translation>Palette Note 1/64 Vierundsechzigstel</translation>
    </message>
    <message>
        <source>palette note 1/128 128th</source>
        <translation>Palette Note 1/128 Hundertachtundzwanzigstel</translation>
    </message>
    <message>
        <source>palette note cluster</source>
        <translation>Palette Note Akkord Cluster</translation>
    </message>
    <message>
        <source>palette note tie</source>
        <translation>Palette Note Haltebogen</translation>
    </message>
    <message>
        <source>palette note tie multi</source>
        <translation>Palette Note Haltebogen mehrfach</translation>
    </message>
    <message>
        <source>palette note dotted dot</source>
        <translation>Palette Note punktiert Punkt</translation>
    </message>
    <message>
        <source>palette note dotted dot double</source>
        <translation>Palette Note punktiert Punkt doppelt</translation>
    </message>
    <message>
        <source>palette note grace acciaccatura</source>
        <translation>Palette Note Vorschlag kurz Acciaccatura</translation>
    </message>
    <message>
        <source>palette note grace appoggiatura</source>
        <translation>Palette Note Vorschlag lang Appoggiatura</translation>
    </message>
    <message>
        <source>palette note accidental sharp</source>
        <translation>Palette Note Vorzeichen Kreuz</translation>
    </message>
    <message>
        <source>palette note accidental flat</source>
        <translation>Palette Note Vorzeichen Be</translation>
    </message>
    <message>
        <source>palette note accidental natural</source>
        <translation>Palette Note Vorzeichen Auflösungszeichen</translation>
    </message>
    <message>
        <source>palette note beam right</source>
        <translation>Palette Note Balken rechts</translation>
    </message>
    <message>
        <source>palette note beam left</source>
        <translation>Palette Note Balken links</translation>
    </message>
    <message>
        <source>palette note beam middle</source>
        <translation>Palette Note Balken Mitte</translation>
    </message>
    <message>
        <source>palette ex ottava alto octave 8va</source>
        <translation>Palette Oktavlinie ottava alta 8va</translation>
    </message>
    <message>
        <source>palette ex ottava basso octave 8vb</source>
        <translation>Palette Oktavlinie ottava bassa 8vb</translation>
    </message>
    <message>
        <source>palette rest 2/1 double-whole breve</source>
        <translation>Palette Pause 2/1 Doppelganze Brevis</translation>
    </message>
    <message>
        <source>palette rest 1/1 whole semibreve</source>
        <translation>Palette Pause 1/1 Ganze</translation>
    </message>
    <message>
        <source>palette rest 1/2 half minim</source>
        <translation>Palette Pause 1/2 Halbe</translation>
    </message>
    <message>
        <source>palette rest 1/4 quarter crotchet</source>
        <translation>Palette Pause 1/4 Viertel</translation>
    </message>
    <message>
        <source>palette rest 1/8 eighth 8th quaver</source>
        <translation>Palette Pause 1/8 Achtel</translation>
    </message>
    <message>
        <source>palette rest 1/16 sixteenth 16th semiquaver</source>
        <translation>Palette Pause 1/16 Sechzehntel</translation>
    </message>
    <message>
        <source>palette rest 1/32 32nd demisemiquaver</source>
        <translation>Palette Pause 1/32 Zweiunddreißigstel</translation>
    </message>
    <message>
        <source>palette rest 1/64 64th</source>
        <translation>Palette Pause 1/64 Vierundsechzigstel</translation>
    </message>
    <message>
        <source>palette rest 1/128 128th</source>
        <translation>Palette Pause 1/128 Hundertachtundzwanzigstel</translation>
    </message>
    <message>
        <source>palette rest r/n</source>
        <translation>Palette Pause Mehrtaktpause</translation>
    </message>
    <message>
        <source>ex tempo mark</source>
        <translation>Tempo Metronomangabe</translation>
    </message>
    <message>
        <source>palette tempo lento</source>
        <translation>Palette Tempo lento</translation>
    </message>
    <message>
        <source>palette tempo largo</source>
        <translation>Palette Tempo largo</translation>
    </message>
    <message>
        <source>palette tempo adagio</source>
        <translation>Palette Tempo adagio</translation>
    </message>
    <message>
        <source>palette tempo andante</source>
        <translation>Palette Tempo andante</translation>
    </message>
    <message>
        <source>palette tempo allegro</source>
        <translation>Palette Tempo allegro</translation>
    </message>
    <message>
        <source>palette tempo allegretto</source>
        <translation>Palette Tempo allegretto</translation>
    </message>
    <message>
        <source>palette tempo presto</source>
        <translation>Palette Tempo presto</translation>
    </message>
    <message>
        <source>palette tempo prestissimo</source>
        <translation>Palette Tempo prestissimo</translation>
    </message>
    <message>
        <source>palette tempo atempo</source>
        <translation>Palette Tempo a Tempo</translation>
    </message>
    <message>
        <source>palette ex tempo accel</source>
        <translation>Palette Tempo accel</translation>
    </message>
    <message>
        <source>palette ex tempo decel</source>
        <translation>Palette Tempo decel</translation>
    </message>
    <message>
        <source>palette ex tempo rit</source>
        <translation>Palette Tempo rit</translation>
    </message>
    <message>
        <source>palette text lyrics</source>
        <translation>Palette Liedtext</translation>
    </message>
    <message>
        <source>guitar chord symbol</source>
        <translation>Gitarre Symbol Akkord</translation>
    </message>
    <message>
        <source>palette rehearsal text</source>
        <translation>Palette Studierzeichen</translation>
    </message>
    <message>
        <source>palette ex breath</source>
        <translation>Palette Atemzeichen</translation>
    </message>
    <message>
        <source>palette time signature c</source>
        <translation>Palette Taktart c</translation>
    </message>
    <message>
        <source>palette time signature c/x</source>
        <translation>Palette Taktart c/x alla breve</translation>
    </message>
    <message>
        <source>palette time signature 2/2</source>
        <translation>Palette Taktart 2/2</translation>
    </message>
    <message>
        <source>palette time signature 2/4</source>
        <translation>Palette Taktart 2/4</translation>
    </message>
    <message>
        <source>palette time signature 3/4</source>
        <translation>Palette Taktart 3/4</translation>
    </message>
    <message>
        <source>palette time signature 4/4</source>
        <translation>Palette Taktart 4/4</translation>
    </message>
    <message>
        <source>palette time signature 3/8</source>
        <translation>Palette Taktart 3/8</translation>
    </message>
    <message>
        <source>palette time signature 6/8</source>
        <translation>Palette Taktart 6/8</translation>
    </message>
    <message>
        <source>palette time signature custom</source>
        <translation>Palette Taktart eigene</translation>
    </message>
    <message>
        <source>palette rhythmic group tuplet duplet 2/3</source>
        <translation>Palette rhythmische Gruppe N-Tole Duole 2/3</translation>
    </message>
    <message>
        <source>palette rhythmic group tuplet triplet 3/2</source>
        <translation>Palette rhythmische Gruppe N-Tole Triole 3/2</translation>
    </message>
    <message>
        <source>palette rhythmic group quartuplet 4/3</source>
        <translation>Palette rhythmische Gruppe N-Tole Quartole 4/3</translation>
    </message>
    <message>
        <source>palette rhythmic group quintuplet 5/4</source>
        <translation>Palette rhythmische Gruppe N-Tole Quintole 5/4</translation>
    </message>
    <message>
        <source>palette rhythmic group sextuplet 6/4</source>
        <translation>Palette rhythmische Gruppe N-Tole Sextole 6/4</translation>
    </message>
    <message>
        <source>palette rhythmic group septuplet 7/4</source>
        <translation>Palette rhythmische Gruppe N-Tole Septole 7/4</translation>
    </message>
    <message>
        <source>palette rhythmic group tuplet custom n/m</source>
        <translation>Palette rhythmische Gruppe N-Tole eigene n/m</translation>
    </message>
    <message>
        <source>palette ex text fingering finger</source>
        <translation>Palette Text Fingersatz Finger</translation>
    </message>
    <message>
        <source>two voices choir chord divide stems</source>
        <translation>zwei Stimmen Chor Akkord teilen Hälse</translation>
    </message>
    <message>
        <source>beams automatic</source>
        <translation>Balken automatisch</translation>
    </message>
    <message>
        <source>add system line of measures</source>
        <translation>System Zeile Takte anfügen einfügen</translation>
    </message>
    <message>
        <source>add systems pages measures</source>
        <translation>Systeme Seiten Takte anfügen</translation>
    </message>
    <message>
        <source>tablature guitar frets strings tuning</source>
        <translation>Tabulatur Gitarre Bünde Saiten Stimmung</translation>
    </message>
    <message>
        <source>transpose key pitch</source>
        <translation>transponieren Tonart Tonhöhe</translation>
    </message>
    <message>
        <source>voice color</source>
        <translation>Stimme Farbe Stimmfarbe</translation>
    </message>
    <message>
        <source>voice visibility hide show</source>
        <translation>Stimme sichtbar Sichtbarkeit verstecken zeigen</translation>
    </message>
    <message>
        <source>image pen color black white</source>
        <translation>Bild Stift Farbe schwarz weiß</translation>
    </message>
    <message>
        <source>page break line break at a barline</source>
        <translation>Seitenumbruch Zeilenumbruch an einem Taktstrich</translation>
    </message>
</context>
<context>
    <name>CToolSearchWidget</name>
    <message>
        <source>Tool Search</source>
        <translation>Werkzeugsuche</translation>
    </message>
</context>
<context>
    <name>CTransposeDlg</name>
    <message>
        <source>Transpose</source>
        <translation>Transponieren</translation>
    </message>
    <message>
        <source>Type</source>
        <translation>Art</translation>
    </message>
    <message>
        <source>Change</source>
        <translation>Ändern</translation>
    </message>
    <message>
        <source>Clef</source>
        <translation>Schlüssel</translation>
    </message>
    <message>
        <source>Key</source>
        <translation>Tonart</translation>
    </message>
    <message>
        <source>Pitch</source>
        <translation>Tonhöhe</translation>
    </message>
    <message>
        <source>No. of 1/2 Steps
(from -12 to 12)</source>
        <translation>Halbtöne
(von -12 bis 12)</translation>
    </message>
    <message>
        <source>Enharmonically</source>
        <translation>Enharmonisch</translation>
    </message>
    <message>
        <source>Clef / Key</source>
        <translation>Schlüssel / Tonart</translation>
    </message>
    <message>
        <source>No. of Octaves
(from -2 to 2)</source>
        <translation>Oktaven
(von -2 bis 2)</translation>
    </message>
    <message>
        <source>Move notes</source>
        <translation>Verschieben</translation>
    </message>
    <message>
        <source>Closest</source>
        <translation>Kürzester Weg</translation>
    </message>
    <message>
        <source>Up</source>
        <translation>Aufwärts</translation>
    </message>
    <message>
        <source>Down</source>
        <translation>Abwärts</translation>
    </message>
    <message>
        <source>Adjust Stems</source>
        <translation>Hälse anpassen</translation>
    </message>
    <message>
        <source>Transpose Symbols</source>
        <translation>Akkordsymbole transponieren</translation>
    </message>
    <message>
        <source>Move rests</source>
        <translation>Pausen verschieben</translation>
    </message>
    <message>
        <source>Ask for New Chord Symbol</source>
        <translation>Nach neuem Griffbild fragen</translation>
    </message>
    <message>
        <source>Strategy</source>
        <translation>Schreibweise</translation>
    </message>
    <message>
        <source>Keep Line-Space</source>
        <translation>Stufe beibehalten</translation>
    </message>
    <message>
        <source>Link Accidentals</source>
        <translation>Vorzeichen angleichen</translation>
    </message>
    <message>
        <source>Limits</source>
        <translation>Bereich</translation>
    </message>
    <message>
        <source>Range</source>
        <translation>Takte</translation>
    </message>
    <message>
        <source>Entire Score</source>
        <translation>Ganze Partitur</translation>
    </message>
    <message>
        <source>Selected Area</source>
        <translation>Auswahl</translation>
    </message>
    <message>
        <source>Measure</source>
        <translation>Takt</translation>
    </message>
    <message>
        <source>from</source>
        <translation>von</translation>
    </message>
    <message>
        <source>through</source>
        <translation>bis</translation>
    </message>
    <message>
        <source>Part / Voice</source>
        <translation>Notenzeile / Stimme</translation>
    </message>
    <message>
        <source>Part</source>
        <translation>Notenzeile</translation>
    </message>
    <message>
        <source>All Parts</source>
        <translation>Alle Notenzeilen</translation>
    </message>
    <message>
        <source>Part Voice</source>
        <translation>Stimme</translation>
    </message>
    <message>
        <source>All Voices</source>
        <translation>Alle Stimmen</translation>
    </message>
    <message>
        <source>Voice 1</source>
        <translation>Stimme 1</translation>
    </message>
    <message>
        <source>Voice 2</source>
        <translation>Stimme 2</translation>
    </message>
    <message>
        <source>Voice 3</source>
        <translation>Stimme 3</translation>
    </message>
    <message>
        <source>Voice 4</source>
        <translation>Stimme 4</translation>
    </message>
</context>
<context>
    <name>CTrillPropDlg</name>
    <message>
        <source>Trill Properties</source>
        <translation>Eigenschaften des Trillers</translation>
    </message>
    <message>
        <source>Permutation Level</source>
        <translation>Töne je Viertel</translation>
    </message>
    <message>
        <source>Back to default</source>
        <translation>Zurück zur Vorgabe</translation>
    </message>
    <message>
        <source>4th</source>
        <translation>4</translation>
    </message>
    <message>
        <source>8th</source>
        <translation>8</translation>
    </message>
    <message>
        <source>16th</source>
        <translation>16tel</translation>
    </message>
    <message>
        <source>32nd</source>
        <translation>32stel</translation>
    </message>
    <message>
        <source>64th</source>
        <translation>64stel</translation>
    </message>
    <message>
        <source>128th</source>
        <translation>128stel</translation>
    </message>
    <message>
        <source>Examples:</source>
        <translation>Beispiele:</translation>
    </message>
    <message>
        <source>Whole note</source>
        <translation>Ganze Note</translation>
    </message>
    <message>
        <source>Half note</source>
        <translation>Halbe Note</translation>
    </message>
    <message>
        <source>Quarter note</source>
        <translation>Viertelnote</translation>
    </message>
    <message>
        <source>will create</source>
        <translation>ergibt</translation>
    </message>
    <message>
        <source>subnotes.</source>
        <translation>Töne.</translation>
    </message>
    <message>
        <source>Eighth note</source>
        <translation>Achtelnote</translation>
    </message>
    <message>
        <source>Apply these settings to all trills</source>
        <translation>Auf alle Triller anwenden</translation>
    </message>
    <message>
        <source>Apply these settings for all future files?</source>
        <translation>Für alle künftigen Dateien übernehmen?</translation>
    </message>
    <message>
        <source>Reset Defaults</source>
        <translation>Vorgaben zurücksetzen</translation>
    </message>
</context>
<context>
    <name>CTupletPropertiesDlg</name>
    <message>
        <source>Tuplet Properties</source>
        <translation>Eigenschaften der N-Tole</translation>
    </message>
    <message>
        <source>Division</source>
        <translation>Noten</translation>
    </message>
    <message>
        <source>Value</source>
        <translation>statt</translation>
    </message>
    <message>
        <source>Hide</source>
        <translation>Ausblenden</translation>
    </message>
    <message>
        <source>Apply to:</source>
        <translation>Anwenden auf:</translation>
    </message>
    <message>
        <source>Value Number</source>
        <translation>Zweite Zahl</translation>
    </message>
    <message>
        <source>Only this symbol</source>
        <translation>Nur dieses Symbol</translation>
    </message>
    <message>
        <source>All symbols</source>
        <translation>Alle Symbole</translation>
    </message>
    <message>
        <source>Symbol</source>
        <translation>Symbol</translation>
    </message>
    <message>
        <source>All subsequent symbols</source>
        <translation>Alle folgenden Symbole</translation>
    </message>
</context>
<context>
    <name>CUnifyScoreDlg</name>
    <message>
        <source>Unify Score</source>
        <translation>Partitur vereinheitlichen</translation>
    </message>
    <message>
        <source>Unify Key Signatures</source>
        <translation>Tonarten vereinheitlichen</translation>
    </message>
    <message>
        <source>Based on Topmost Staffline</source>
        <translation>Nach der obersten Notenzeile</translation>
    </message>
    <message>
        <source>Based on First Measure</source>
        <translation>Nach dem ersten Takt</translation>
    </message>
    <message>
        <source>Unify Time Signatures</source>
        <translation>Taktarten vereinheitlichen</translation>
    </message>
    <message>
        <source>Unify Clef Signs</source>
        <translation>Notenschlüssel vereinheitlichen</translation>
    </message>
    <message>
        <source>Unify System, Staff and Line Spacing</source>
        <translation>System-, Notenzeilen- und Linienabstand vereinheitlichen</translation>
    </message>
    <message>
        <source>Based on active System</source>
        <translation>Nach dem aktiven System</translation>
    </message>
    <message>
        <source>Based on 1st System</source>
        <translation>Nach dem ersten System</translation>
    </message>
    <message>
        <source>Do not launch Unify Score after Recognition</source>
        <translation>Nach der Erkennung nicht automatisch öffnen</translation>
    </message>
    <message>
        <source>Note: Uncheck Unify Key Signatures if this is an orchestral score with transposed instruments</source>
        <translation>Hinweis: Vereinheitlichen Sie die Tonarten nicht, wenn die Partitur transponierende Instrumente enthält.</translation>
    </message>
</context>
<context>
    <name>CVXMiniConsole</name>
    <message>
        <source>Mini Console</source>
        <translation>Minikonsole</translation>
    </message>
</context>
<context>
    <name>CVexmora4View</name>
    <message>
        <source>Exporting to MP3</source>
        <translation>Export als MP3</translation>
    </message>
    <message>
        <source>Exporting to MP3 failed</source>
        <translation>Der Export als MP3 ist fehlgeschlagen</translation>
    </message>
</context>
<context>
    <name>CVstPlaybackSetupDialog</name>
    <message>
        <source>VST Playback Setup</source>
        <translation>VST-Wiedergabe einrichten</translation>
    </message>
    <message>
        <source>Default Plugins</source>
        <translation>Standard-Plug-ins</translation>
    </message>
    <message>
        <source>Add</source>
        <translation>Hinzufügen</translation>
    </message>
    <message>
        <source>Change</source>
        <translation>Ändern</translation>
    </message>
    <message>
        <source>Move up</source>
        <translation>Nach oben</translation>
    </message>
    <message>
        <source>Move down</source>
        <translation>Nach unten</translation>
    </message>
    <message>
        <source>Remove</source>
        <translation>Entfernen</translation>
    </message>
</context>
<context>
    <name>CVstPluginsManageWidget</name>
    <message>
        <source>Your selection wasn’t added. Only valid VST instrument plug-ins are accepted.</source>
        <translation>Ihre Auswahl wurde nicht hinzugefügt. Nur gültige VST-Instrumente werden angenommen.</translation>
    </message>
</context>
<context>
    <name>CZoomWnd</name>
    <message>
        <source>Scan View Window</source>
        <translation>Scan-Fenster</translation>
    </message>
</context>
<context>
    <name>DrumPattern</name>
    <message>
        <source>Rock</source>
        <translation>Rock</translation>
    </message>
    <message>
        <source>Pop</source>
        <translation>Pop</translation>
    </message>
    <message>
        <source>Rock &amp; Roll</source>
        <translation>Rock &apos;n&apos; Roll</translation>
    </message>
    <message>
        <source>Rhythm &amp; Blues</source>
        <translation>Rhythm &amp; Blues</translation>
    </message>
    <message>
        <source>Blues</source>
        <translation>Blues</translation>
    </message>
    <message>
        <source>Dance</source>
        <translation>Dance</translation>
    </message>
    <message>
        <source>Disco</source>
        <translation>Disco</translation>
    </message>
    <message>
        <source>Triad Jazz</source>
        <translation>Klassischer Jazz</translation>
    </message>
    <message>
        <source>Contemp Jazz</source>
        <translation>Moderner Jazz</translation>
    </message>
    <message>
        <source>Latin</source>
        <translation>Lateinamerikanisch</translation>
    </message>
    <message>
        <source>Caribbean</source>
        <translation>Karibisch</translation>
    </message>
    <message>
        <source>Country &amp; Western</source>
        <translation>Country und Western</translation>
    </message>
    <message>
        <source>World Music</source>
        <translation>Weltmusik</translation>
    </message>
    <message>
        <source>Ballroom Standard</source>
        <translation>Standardtänze</translation>
    </message>
    <message>
        <source>Ballroom Latin</source>
        <translation>Lateintänze</translation>
    </message>
    <message>
        <source>Classic</source>
        <translation>Klassik</translation>
    </message>
    <message>
        <source>Swing</source>
        <translation>Swing</translation>
    </message>
    <message>
        <source>Easy Jazz</source>
        <translation>Leichter Jazz</translation>
    </message>
    <message>
        <source>Rap</source>
        <translation>Rap</translation>
    </message>
    <message>
        <source>House</source>
        <translation>House</translation>
    </message>
    <message>
        <source>Trance</source>
        <translation>Trance</translation>
    </message>
    <message>
        <source>AfroCuban</source>
        <translation>Afrokubanisch</translation>
    </message>
    <message>
        <source>New Country</source>
        <translation>New Country</translation>
    </message>
    <message>
        <source>Waltz</source>
        <translation>Walzer</translation>
    </message>
    <message>
        <source>Unknown</source>
        <translation>Unbekannt</translation>
    </message>
    <message>
        <source>Rock Ballad</source>
        <translation>Rockballade</translation>
    </message>
    <message>
        <source>Hard Rock</source>
        <translation>Hard Rock</translation>
    </message>
    <message>
        <source>Pop Sixteenths</source>
        <translation>Pop in Sechzehnteln</translation>
    </message>
    <message>
        <source>Rock and Roll</source>
        <translation>Rock &apos;n&apos; Roll</translation>
    </message>
    <message>
        <source>Soul</source>
        <translation>Soul</translation>
    </message>
    <message>
        <source>Blues Shuffle</source>
        <translation>Blues-Shuffle</translation>
    </message>
    <message>
        <source>Slow Blues 6-8</source>
        <translation>Langsamer Blues 6-8</translation>
    </message>
    <message>
        <source>Dixieland</source>
        <translation>Dixieland</translation>
    </message>
    <message>
        <source>Fusion</source>
        <translation>Fusion</translation>
    </message>
    <message>
        <source>Bossa Nova</source>
        <translation>Bossa Nova</translation>
    </message>
    <message>
        <source>Samba</source>
        <translation>Samba</translation>
    </message>
    <message>
        <source>Reggae</source>
        <translation>Reggae</translation>
    </message>
    <message>
        <source>Calypso</source>
        <translation>Calypso</translation>
    </message>
    <message>
        <source>Country Train</source>
        <translation>Country im Zugrhythmus</translation>
    </message>
    <message>
        <source>Maqsum</source>
        <translation>Maqsum</translation>
    </message>
    <message>
        <source>Foxtrot</source>
        <translation>Foxtrot</translation>
    </message>
    <message>
        <source>Tango</source>
        <translation>Tango</translation>
    </message>
    <message>
        <source>Cha-Cha</source>
        <translation>Cha-Cha-Cha</translation>
    </message>
    <message>
        <source>March</source>
        <translation>Marsch</translation>
    </message>
    <message>
        <source>March 6-8</source>
        <translation>Marsch 6-8</translation>
    </message>
    <message>
        <source>Easy Swing</source>
        <translation>Leichter Swing</translation>
    </message>
    <message>
        <source>Hip Hop</source>
        <translation>Hip-Hop</translation>
    </message>
    <message>
        <source>Son Clave</source>
        <translation>Son Clave</translation>
    </message>
    <message>
        <source>Bembe 6-8</source>
        <translation>Bembe 6-8</translation>
    </message>
    <message>
        <source>Country Rock</source>
        <translation>Country-Rock</translation>
    </message>
    <message>
        <source>Jazz Waltz</source>
        <translation>Jazzwalzer</translation>
    </message>
</context>
<context>
    <name>NoteNames</name>
    <message>
        <source>B</source>
        <translation>H</translation>
    </message>
    <message>
        <source>Bb</source>
        <translation>B</translation>
    </message>
</context>
<context>
    <name>Preferences</name>
    <message>
        <source>Pages</source>
        <translation>Seiten</translation>
    </message>
    <message>
        <source>Horizontal</source>
        <translation>Waagerecht</translation>
    </message>
    <message>
        <source>Vertical</source>
        <translation>Senkrecht</translation>
    </message>
    <message>
        <source>Facing</source>
        <translation>Doppelseiten</translation>
    </message>
    <message>
        <source>Long View</source>
        <translation>Endlosansicht</translation>
    </message>
    <message>
        <source>Recognized scores</source>
        <translation>Erkannte Partituren</translation>
    </message>
    <message>
        <source>View TIFF and ENF</source>
        <translation>TIFF und ENF zeigen</translation>
    </message>
    <message>
        <source>View TIFF only</source>
        <translation>Nur TIFF zeigen</translation>
    </message>
    <message>
        <source>View ENF only</source>
        <translation>Nur ENF zeigen</translation>
    </message>
    <message>
        <source>Suppress auto-open of Symbol Selector</source>
        <translation>Zeichenauswahl nicht automatisch öffnen</translation>
    </message>
    <message>
        <source>Channels</source>
        <translation>Kanäle</translation>
    </message>
    <message>
        <source>Mono</source>
        <translation>Mono</translation>
    </message>
    <message>
        <source>Stereo</source>
        <translation>Stereo</translation>
    </message>
    <message>
        <source>Joint Stereo</source>
        <translation>Joint Stereo</translation>
    </message>
    <message>
        <source>Bit rate</source>
        <translation>Bitrate</translation>
    </message>
    <message>
        <source>192 kbit/s (Common, high quality)</source>
        <translation>192 kbit/s (üblich, hohe Qualität)</translation>
    </message>
    <message>
        <source>224 kbit/s (High quality)</source>
        <translation>224 kbit/s (hohe Qualität)</translation>
    </message>
    <message>
        <source>256 kbit/s (Highest)</source>
        <translation>256 kbit/s (höchste Qualität)</translation>
    </message>
    <message>
        <source>Encoder</source>
        <translation>Kodierung</translation>
    </message>
    <message>
        <source>OK quality, really fast</source>
        <translation>Ausreichende Qualität, sehr schnell</translation>
    </message>
    <message>
        <source>Good quality, fast</source>
        <translation>Gute Qualität, schnell</translation>
    </message>
    <message>
        <source>Near-best quality, not too slow</source>
        <translation>Fast beste Qualität, nicht zu langsam</translation>
    </message>
    <message>
        <source>Gain</source>
        <translation>Verstärkung</translation>
    </message>
    <message>
        <source>Velocity</source>
        <translation>Anschlag</translation>
    </message>
    <message>
        <source>Range in percent</source>
        <translation>Umfang in Prozent</translation>
    </message>
    <message>
        <source>Crescendo</source>
        <translation>Crescendo</translation>
    </message>
    <message>
        <source>Decrescendo</source>
        <translation>Decrescendo</translation>
    </message>
    <message>
        <source>Auto-spacing</source>
        <translation>Automatische Abstände</translation>
    </message>
    <message>
        <source>Constrain measure widths</source>
        <translation>Taktbreiten beibehalten</translation>
    </message>
    <message>
        <source>Each staff under a brace has its own dynamics</source>
        <translation>Jede Notenzeile unter einer Klammer hat ihre eigene Dynamik</translation>
    </message>
    <message>
        <source>Document Preferences</source>
        <translation>Dokumenteinstellungen</translation>
    </message>
    <message>
        <source>Language</source>
        <translation>Sprache</translation>
    </message>
    <message>
        <source>in the page units</source>
        <translation>in den Einheiten der Seite</translation>
    </message>
    <message>
        <source>Light</source>
        <translation>Hell</translation>
    </message>
    <message>
        <source>Dark</source>
        <translation>Dunkel</translation>
    </message>
    <message>
        <source>Do not open floating Mini Console after new file is created</source>
        <translation>Neben neuen Partituren keine schwebende Minikonsole öffnen</translation>
    </message>
    <message>
        <source>%1 of scores that are read from pages</source>
        <translation>%1 erkannter Partituren</translation>
    </message>
</context>
<context>
    <name>QFileDialog</name>
    <message>
        <source>%1 already exists.
Do you want to replace it?</source>
        <translation>%1 existiert bereits.
Möchten Sie sie ersetzen?</translation>
    </message>
    <message>
        <source>Save As</source>
        <translation>Speichern unter</translation>
    </message>
</context>
<context>
    <name>QObject</name>
    <message>
        <source>Ctrl+Q</source>
        <translation>Ctrl+Q</translation>
    </message>
    <message>
        <source>Ctrl+B</source>
        <translation>Ctrl+B</translation>
    </message>
    <message>
        <source>Ctrl+M</source>
        <translation>Ctrl+M</translation>
    </message>
    <message>
        <source>Ctrl+L</source>
        <translation>Ctrl+L</translation>
    </message>
    <message>
        <source>Ctrl+G</source>
        <translation>Ctrl+G</translation>
    </message>
    <message>
        <source>Ctrl+Shift+I</source>
        <translation>Ctrl+Shift+I</translation>
    </message>
    <message>
        <source>Ctrl+N</source>
        <translation>Ctrl+N</translation>
    </message>
    <message>
        <source>Ctrl+O</source>
        <translation>Ctrl+O</translation>
    </message>
    <message>
        <source>Ctrl+S</source>
        <translation>Ctrl+S</translation>
    </message>
    <message>
        <source>Ctrl+Shift+T</source>
        <translation>Ctrl+Shift+T</translation>
    </message>
    <message>
        <source>Ctrl+P</source>
        <translation>Ctrl+P</translation>
    </message>
    <message>
        <source>Ctrl+A</source>
        <translation>Ctrl+A</translation>
    </message>
    <message>
        <source>Ctrl+Z</source>
        <translation>Ctrl+Z</translation>
    </message>
    <message>
        <source>Alt+Backspace</source>
        <translation>Alt+Backspace</translation>
    </message>
    <message>
        <source>Ctrl+X</source>
        <translation>Ctrl+X</translation>
    </message>
    <message>
        <source>Shift+Del</source>
        <translation>Shift+Del</translation>
    </message>
    <message>
        <source>Ctrl+C</source>
        <translation>Ctrl+C</translation>
    </message>
    <message>
        <source>Ctrl+Ins</source>
        <translation>Ctrl+Ins</translation>
    </message>
    <message>
        <source>Ctrl+V</source>
        <translation>Ctrl+V</translation>
    </message>
    <message>
        <source>Shift+Ins</source>
        <translation>Shift+Ins</translation>
    </message>
    <message>
        <source>Ctrl+Y</source>
        <translation>Ctrl+Y</translation>
    </message>
    <message>
        <source>Ctrl+R</source>
        <translation>Ctrl+R</translation>
    </message>
    <message>
        <source>Del</source>
        <translation>Del</translation>
    </message>
    <message>
        <source>Backspace</source>
        <translation>Backspace</translation>
    </message>
    <message>
        <source>Ctrl+U</source>
        <translation>Ctrl+U</translation>
    </message>
    <message>
        <source>Ctrl+T</source>
        <translation>Ctrl+T</translation>
    </message>
    <message>
        <source>Shift+Z</source>
        <translation>Shift+Z</translation>
    </message>
    <message>
        <source>Ctrl+I</source>
        <translation>Ctrl+I</translation>
    </message>
    <message>
        <source>Ctrl+9</source>
        <translation>Ctrl+9</translation>
    </message>
    <message>
        <source>Shift+S</source>
        <translation>Shift+S</translation>
    </message>
    <message>
        <source>Shift+V</source>
        <translation>Shift+V</translation>
    </message>
    <message>
        <source>Shift+R</source>
        <translation>Shift+R</translation>
    </message>
    <message>
        <source>Ctrl+Shift+F5</source>
        <translation>Ctrl+Shift+F5</translation>
    </message>
    <message>
        <source>Ctrl+F</source>
        <translation>Ctrl+F</translation>
    </message>
    <message>
        <source>1</source>
        <translation>1</translation>
    </message>
    <message>
        <source>2</source>
        <translation>2</translation>
    </message>
    <message>
        <source>3</source>
        <translation>3</translation>
    </message>
    <message>
        <source>4</source>
        <translation>4</translation>
    </message>
    <message>
        <source>5</source>
        <translation>5</translation>
    </message>
    <message>
        <source>6</source>
        <translation>6</translation>
    </message>
    <message>
        <source>7</source>
        <translation>7</translation>
    </message>
    <message>
        <source>8</source>
        <translation>8</translation>
    </message>
    <message>
        <source>9</source>
        <translation>9</translation>
    </message>
    <message>
        <source>A</source>
        <translation>A</translation>
    </message>
    <message>
        <source>B</source>
        <translation>B</translation>
    </message>
    <message>
        <source>C</source>
        <translation>C</translation>
    </message>
    <message>
        <source>D</source>
        <translation>D</translation>
    </message>
    <message>
        <source>F</source>
        <translation>F</translation>
    </message>
    <message>
        <source>G</source>
        <translation>G</translation>
    </message>
    <message>
        <source>H</source>
        <translation>H</translation>
    </message>
    <message>
        <source>I</source>
        <translation>I</translation>
    </message>
    <message>
        <source>L</source>
        <translation>L</translation>
    </message>
    <message>
        <source>O</source>
        <translation>O</translation>
    </message>
    <message>
        <source>P</source>
        <translation>P</translation>
    </message>
    <message>
        <source>S</source>
        <translation>S</translation>
    </message>
    <message>
        <source>T</source>
        <translation>T</translation>
    </message>
    <message>
        <source>U</source>
        <translation>U</translation>
    </message>
    <message>
        <source>V</source>
        <translation>V</translation>
    </message>
    <message>
        <source>X</source>
        <translation>X</translation>
    </message>
    <message>
        <source>Y</source>
        <translation>Y</translation>
    </message>
    <message>
        <source>Z</source>
        <translation>Z</translation>
    </message>
    <message>
        <source>Shift+A</source>
        <translation>Shift+A</translation>
    </message>
    <message>
        <source>Ctrl+1</source>
        <translation>Ctrl+1</translation>
    </message>
    <message>
        <source>Ctrl+2</source>
        <translation>Ctrl+2</translation>
    </message>
    <message>
        <source>Ctrl+3</source>
        <translation>Ctrl+3</translation>
    </message>
    <message>
        <source>Shift+1</source>
        <translation>Shift+1</translation>
    </message>
    <message>
        <source>Shift+2</source>
        <translation>Shift+2</translation>
    </message>
    <message>
        <source>Shift+3</source>
        <translation>Shift+3</translation>
    </message>
    <message>
        <source>Shift+4</source>
        <translation>Shift+4</translation>
    </message>
    <message>
        <source>Shift+5</source>
        <translation>Shift+5</translation>
    </message>
    <message>
        <source>Shift+6</source>
        <translation>Shift+6</translation>
    </message>
    <message>
        <source>&lt;</source>
        <translation>&lt;</translation>
    </message>
    <message>
        <source>&gt;</source>
        <translation>&gt;</translation>
    </message>
    <message>
        <source>F1</source>
        <translation>F1</translation>
    </message>
    <message>
        <source>F2</source>
        <translation>F2</translation>
    </message>
    <message>
        <source>F3</source>
        <translation>F3</translation>
    </message>
    <message>
        <source>F4</source>
        <translation>F4</translation>
    </message>
    <message>
        <source>F5</source>
        <translation>F5</translation>
    </message>
    <message>
        <source>F6</source>
        <translation>F6</translation>
    </message>
    <message>
        <source>F7</source>
        <translation>F7</translation>
    </message>
    <message>
        <source>F8</source>
        <translation>F8</translation>
    </message>
    <message>
        <source>F9</source>
        <translation>F9</translation>
    </message>
    <message>
        <source>F10</source>
        <translation>F10</translation>
    </message>
    <message>
        <source>F11</source>
        <translation>F11</translation>
    </message>
    <message>
        <source>F12</source>
        <translation>F12</translation>
    </message>
    <message>
        <source>Shift+T</source>
        <translation>Shift+T</translation>
    </message>
    <message>
        <source>Shift+L</source>
        <translation>Shift+L</translation>
    </message>
    <message>
        <source>Shift+H</source>
        <translation>Shift+H</translation>
    </message>
    <message>
        <source>&amp;Use Vexmora&apos;s Scan Dialog</source>
        <translation>&amp;Vexmoras Scandialog verwenden</translation>
    </message>
    <message>
        <source>Can&apos;t allocate memory for Rle</source>
        <translation>Kein Speicher für die Lauflängen</translation>
    </message>
    <message>
        <source>Can&apos;t allocate memory for longRuns</source>
        <translation>Kein Speicher für lange Läufe</translation>
    </message>
    <message>
        <source>Can&apos;t lock memory for Rle</source>
        <translation>Kein Zugriff auf die Lauflängen</translation>
    </message>
    <message>
        <source>Can&apos;t lock memory for SpaceBarLines on page</source>
        <translation>Kein Zugriff auf die Taktstrichabstände der Seite</translation>
    </message>
    <message>
        <source>Can&apos;t lock memory for barlines on page</source>
        <translation>Kein Zugriff auf die Taktstriche der Seite</translation>
    </message>
    <message>
        <source>Change instrument by inserting &apos;Program Change&apos; event at current place
Program Change</source>
        <translation>Instrument durch ein Ereignis &apos;Programmwechsel&apos; an dieser Stelle ändern
Programmwechsel</translation>
    </message>
    <message>
        <source>Delete &apos;Repeat last measure&apos; symbol</source>
        <translation>Zeichen &apos;Letzten Takt wiederholen&apos; löschen</translation>
    </message>
    <message>
        <source>Do you want to open all converted pages in Vexmora&apos;s Image Editor before recognizing them?</source>
        <translation>Möchten Sie alle umgewandelten Seiten vor der Erkennung in Vexmoras Bildeditor öffnen?</translation>
    </message>
    <message>
        <source>Don&apos;t show or print</source>
        <translation>Nicht zeigen oder drucken</translation>
    </message>
    <message>
        <source>Don&apos;t show this window again</source>
        <translation>Dieses Fenster nicht mehr zeigen</translation>
    </message>
    <message>
        <source>Don&apos;t show</source>
        <translation>Nicht zeigen</translation>
    </message>
    <message>
        <source>Edit note&apos;s MIDI pitch</source>
        <translation>MIDI-Tonhöhe der Note bearbeiten</translation>
    </message>
    <message>
        <source>Edit object&apos;s shape and position</source>
        <translation>Form und Lage des Zeichens ändern</translation>
    </message>
    <message>
        <source>Insert &apos;Adagio&apos; tempo</source>
        <translation>Tempo &apos;Adagio&apos; einfügen</translation>
    </message>
    <message>
        <source>Insert &apos;Allegretto&apos; tempo</source>
        <translation>Tempo &apos;Allegretto&apos; einfügen</translation>
    </message>
    <message>
        <source>Insert &apos;Allegro&apos; tempo</source>
        <translation>Tempo &apos;Allegro&apos; einfügen</translation>
    </message>
    <message>
        <source>Insert &apos;Andante&apos; tempo</source>
        <translation>Tempo &apos;Andante&apos; einfügen</translation>
    </message>
    <message>
        <source>Insert &apos;Largo&apos; tempo</source>
        <translation>Tempo &apos;Largo&apos; einfügen</translation>
    </message>
    <message>
        <source>Insert &apos;Lento&apos; tempo</source>
        <translation>Tempo &apos;Lento&apos; einfügen</translation>
    </message>
    <message>
        <source>Insert &apos;Prestissimo&apos; tempo</source>
        <translation>Tempo &apos;Prestissimo&apos; einfügen</translation>
    </message>
    <message>
        <source>Insert &apos;Presto&apos; tempo</source>
        <translation>Tempo &apos;Presto&apos; einfügen</translation>
    </message>
    <message>
        <source>Insert &apos;Repeat last measure&apos; symbol</source>
        <translation>Zeichen &apos;Letzten Takt wiederholen&apos; einfügen</translation>
    </message>
    <message>
        <source>Insert &apos;a tempo&apos; tempo</source>
        <translation>Tempo &apos;a tempo&apos; einfügen</translation>
    </message>
    <message>
        <source>Insert &apos;f&apos; dynamics</source>
        <translation>Dynamik &apos;f&apos; einfügen</translation>
    </message>
    <message>
        <source>Insert &apos;ff&apos; dynamics</source>
        <translation>Dynamik &apos;ff&apos; einfügen</translation>
    </message>
    <message>
        <source>Insert &apos;fff&apos; dynamics</source>
        <translation>Dynamik &apos;fff&apos; einfügen</translation>
    </message>
    <message>
        <source>Insert &apos;ffff&apos; dynamics</source>
        <translation>Dynamik &apos;ffff&apos; einfügen</translation>
    </message>
    <message>
        <source>Insert &apos;fp&apos; dynamics</source>
        <translation>Dynamik &apos;fp&apos; einfügen</translation>
    </message>
    <message>
        <source>Insert &apos;mf&apos; dynamics</source>
        <translation>Dynamik &apos;mf&apos; einfügen</translation>
    </message>
    <message>
        <source>Insert &apos;mp&apos; dynamics</source>
        <translation>Dynamik &apos;mp&apos; einfügen</translation>
    </message>
    <message>
        <source>Insert &apos;p&apos; dynamics</source>
        <translation>Dynamik &apos;p&apos; einfügen</translation>
    </message>
    <message>
        <source>Insert &apos;pp&apos; dynamics</source>
        <translation>Dynamik &apos;pp&apos; einfügen</translation>
    </message>
    <message>
        <source>Insert &apos;ppp&apos; dynamics</source>
        <translation>Dynamik &apos;ppp&apos; einfügen</translation>
    </message>
    <message>
        <source>Insert &apos;pppp&apos; dynamics</source>
        <translation>Dynamik &apos;pppp&apos; einfügen</translation>
    </message>
    <message>
        <source>Insert pedal down &apos;*&apos; mark</source>
        <translation>Pedalzeichen &apos;*&apos; einfügen</translation>
    </message>
    <message>
        <source>Insert pedal down &apos;Ped&apos; mark</source>
        <translation>Pedalzeichen &apos;Ped&apos; einfügen</translation>
    </message>
    <message>
        <source>Item is child of &apos;%s&apos;.</source>
        <translation>Das Element gehört zu &apos;%s&apos;.</translation>
    </message>
    <message>
        <source>Item is derived from &apos;%s&apos;.<byte value="xd"/>
</source>
        <translation>Das Element stammt von &apos;%s&apos;.<byte value="xd"/>
</translation>
    </message>
    <message>
        <source>Numbers of barlines in systems aren&apos;t equal or there are no barlines. 
Please check barlines before merging.</source>
        <translation>Die Systeme haben verschieden viele oder gar keine Taktstriche. 
Bitte prüfen Sie die Taktstriche vor dem Verbinden.</translation>
    </message>
    <message>
        <source>Show &apos;Save as&apos; dialog after recognition</source>
        <translation>Nach der Erkennung das Fenster „Speichern unter“ zeigen</translation>
    </message>
    <message>
        <source>There aren&apos;t drum events in selected region. Please correct your selection.</source>
        <translation>Im ausgewählten Bereich gibt es keine Schlagzeugereignisse. Bitte ändern Sie die Auswahl.</translation>
    </message>
    <message>
        <source>This music should be scanned at %d dpi.
Push RESET to return to your scanner&apos;s control window to update resolution (dpi).
Push IGNORE to continue and keep current resolution.</source>
        <translation>Diese Noten sollten mit %d dpi gescannt werden.
Mit ZURÜCKSETZEN kehren Sie zum Fenster des Scanners zurück und können die Auflösung (dpi) ändern.
Mit IGNORIEREN fahren Sie mit der jetzigen Auflösung fort.</translation>
    </message>
    <message>
        <source>Use the Scanner&apos;s &amp;Own Dialog</source>
        <translation>Dialog des Scanners ver&amp;wenden</translation>
    </message>
    <message>
        <source>When any &apos;prev&apos; or &apos;next&apos; button is selected</source>
        <translation>Beim Blättern zum vorigen oder nächsten Eintrag</translation>
    </message>
    <message>
        <source> 1 - Modulation</source>
        <translation> 1 - Modulation</translation>
    </message>
    <message>
        <source> 10 - Pan</source>
        <translation> 10 - Panorama</translation>
    </message>
    <message>
        <source> 11 - Expression</source>
        <translation> 11 - Ausdruck</translation>
    </message>
    <message>
        <source> 12 - Effect 1</source>
        <translation> 12 - Effekt 1</translation>
    </message>
    <message>
        <source> 13 - Effect 2</source>
        <translation> 13 - Effekt 2</translation>
    </message>
    <message>
        <source> 2 - Breath</source>
        <translation> 2 - Atem</translation>
    </message>
    <message>
        <source> 4 - Foot</source>
        <translation> 4 - Fuß</translation>
    </message>
    <message>
        <source> 5 - Portamento</source>
        <translation> 5 - Portamento</translation>
    </message>
    <message>
        <source> 6 - Data Entry MSB</source>
        <translation> 6 - Dateneingabe MSB</translation>
    </message>
    <message>
        <source> 64 - Damper pedal</source>
        <translation> 64 - Haltepedal</translation>
    </message>
    <message>
        <source> 65 - Portamento On/Off</source>
        <translation> 65 - Portamento an/aus</translation>
    </message>
    <message>
        <source> 66 - Sostenuto</source>
        <translation> 66 - Sostenuto</translation>
    </message>
    <message>
        <source> 67 - Soft pedal</source>
        <translation> 67 - Leises Pedal</translation>
    </message>
    <message>
        <source> 68 - Legato</source>
        <translation> 68 - Legato</translation>
    </message>
    <message>
        <source> 69 - Hold 2</source>
        <translation> 69 - Halten 2</translation>
    </message>
    <message>
        <source> 7 - Volume</source>
        <translation> 7 - Lautstärke</translation>
    </message>
    <message>
        <source> 70 - Sound 1</source>
        <translation> 70 - Klang 1</translation>
    </message>
    <message>
        <source> 71 - Sound 2</source>
        <translation> 71 - Klang 2</translation>
    </message>
    <message>
        <source> 72 - Sound 3</source>
        <translation> 72 - Klang 3</translation>
    </message>
    <message>
        <source> 73 - Sound 4</source>
        <translation> 73 - Klang 4</translation>
    </message>
    <message>
        <source> 74 - Sound 5</source>
        <translation> 74 - Klang 5</translation>
    </message>
    <message>
        <source> 75 - Sound 6</source>
        <translation> 75 - Klang 6</translation>
    </message>
    <message>
        <source> 76 - Sound 7</source>
        <translation> 76 - Klang 7</translation>
    </message>
    <message>
        <source> 77 - Sound 8</source>
        <translation> 77 - Klang 8</translation>
    </message>
    <message>
        <source> 78 - Sound 9</source>
        <translation> 78 - Klang 9</translation>
    </message>
    <message>
        <source> 79 - Sound 10</source>
        <translation> 79 - Klang 10</translation>
    </message>
    <message>
        <source> 8 - Balance</source>
        <translation> 8 - Balance</translation>
    </message>
    <message>
        <source> 84 - Portamento</source>
        <translation> 84 - Portamento</translation>
    </message>
    <message>
        <source> 91 - Effects 1</source>
        <translation> 91 - Effekte 1</translation>
    </message>
    <message>
        <source> 92 - Effects 2</source>
        <translation> 92 - Effekte 2</translation>
    </message>
    <message>
        <source> 93 - Effects 3</source>
        <translation> 93 - Effekte 3</translation>
    </message>
    <message>
        <source> 94 - Effects 4</source>
        <translation> 94 - Effekte 4</translation>
    </message>
    <message>
        <source> 95 - Effects 5</source>
        <translation> 95 - Effekte 5</translation>
    </message>
    <message>
        <source> 96 - Data inc</source>
        <translation> 96 - Daten +</translation>
    </message>
    <message>
        <source> 97 - Data dec</source>
        <translation> 97 - Daten -</translation>
    </message>
    <message>
        <source> A4 (210x297 mm)</source>
        <translation> A4 (210x297 mm)</translation>
    </message>
    <message>
        <source> Deskewing page image ...</source>
        <translation> Seite wird gerade gerichtet ...</translation>
    </message>
    <message>
        <source> Legal (8.5x14 in)</source>
        <translation> Legal (8,5x14 Zoll)</translation>
    </message>
    <message>
        <source> Letter (8.5x11 in)</source>
        <translation> Letter (8,5x11 Zoll)</translation>
    </message>
    <message>
        <source> Major</source>
        <translation> Dur</translation>
    </message>
    <message>
        <source> Minor</source>
        <translation> Moll</translation>
    </message>
    <message>
        <source> Page %d / %d</source>
        <translation> Seite %d / %d</translation>
    </message>
    <message>
        <source> Prescanning image ...</source>
        <translation> Vorschau wird gescannt ...</translation>
    </message>
    <message>
        <source> Scanning image (page %u of %u) ...</source>
        <translation> Bild wird gescannt (Seite %u von %u) ...</translation>
    </message>
    <message>
        <source> Scanning image ...</source>
        <translation> Bild wird gescannt ...</translation>
    </message>
    <message>
        <source> at position %X</source>
        <translation> (Fehler an Position %X).</translation>
    </message>
    <message>
        <source># Channel Prefix</source>
        <translation># Kanalpräfix</translation>
    </message>
    <message>
        <source># Copyright</source>
        <translation># Copyright</translation>
    </message>
    <message>
        <source># Cue Point</source>
        <translation># Einsatzpunkt</translation>
    </message>
    <message>
        <source># Device</source>
        <translation># Gerät</translation>
    </message>
    <message>
        <source># End of Track</source>
        <translation># Spurende</translation>
    </message>
    <message>
        <source># Instrument</source>
        <translation># Instrument</translation>
    </message>
    <message>
        <source># Key Signature</source>
        <translation># Tonart</translation>
    </message>
    <message>
        <source># Lyric</source>
        <translation># Liedtext</translation>
    </message>
    <message>
        <source># Marker</source>
        <translation># Marke</translation>
    </message>
    <message>
        <source># Name</source>
        <translation># Name</translation>
    </message>
    <message>
        <source># Number</source>
        <translation># Nummer</translation>
    </message>
    <message>
        <source># Port Prefix</source>
        <translation># Portpräfix</translation>
    </message>
    <message>
        <source># Program</source>
        <translation># Programm</translation>
    </message>
    <message>
        <source># SMPTE Offset</source>
        <translation># SMPTE-Versatz</translation>
    </message>
    <message>
        <source># Sequencer Specific</source>
        <translation># Sequenzerspezifisch</translation>
    </message>
    <message>
        <source># Tempo</source>
        <translation># Tempo</translation>
    </message>
    <message>
        <source># Text</source>
        <translation># Text</translation>
    </message>
    <message>
        <source># Time Signature</source>
        <translation># Taktart</translation>
    </message>
    <message>
        <source># Undefined</source>
        <translation># Nicht definiert</translation>
    </message>
    <message>
        <source>%1 could not be opened: access denied.</source>
        <translation>%1 konnte nicht geöffnet werden: Zugriff verweigert.</translation>
    </message>
    <message>
        <source>%1 could not be saved because the disk is full.</source>
        <translation>%1 konnte nicht gespeichert werden, weil der Datenträger voll ist.</translation>
    </message>
    <message>
        <source>%1 could not be saved.</source>
        <translation>%1 konnte nicht gespeichert werden.</translation>
    </message>
    <message>
        <source>%1 could not be saved: access denied.</source>
        <translation>%1 konnte nicht gespeichert werden: Zugriff verweigert.</translation>
    </message>
    <message>
        <source>%1 has an unknown format or is damaged.</source>
        <translation>%1 hat ein unbekanntes Format oder ist beschädigt.</translation>
    </message>
    <message>
        <source>%1 was not found.</source>
        <translation>%1 wurde nicht gefunden.</translation>
    </message>
    <message>
        <source>%1!
Congratulations!</source>
        <translation>%1!
Herzlichen Glückwunsch!</translation>
    </message>
    <message>
        <source>%s ended abnormally.
Would you like to retrieve your latest job?</source>
        <translation>%s wurde nicht ordnungsgemäß beendet.
Möchten Sie Ihre letzte Arbeit wiederherstellen?</translation>
    </message>
    <message>
        <source>&amp;About Vexmora</source>
        <translation>&amp;Über Vexmora</translation>
    </message>
    <message>
        <source>&amp;Any...</source>
        <translation>&amp;Winkel...</translation>
    </message>
    <message>
        <source>&amp;Associate Image Files...</source>
        <translation>&amp;Bilddateien zuordnen...</translation>
    </message>
    <message>
        <source>&amp;Background...</source>
        <translation>&amp;Hintergrund...</translation>
    </message>
    <message>
        <source>&amp;Ball frequency</source>
        <translation>&amp;Takt des Balls</translation>
    </message>
    <message>
        <source>&amp;Ball</source>
        <translation>&amp;Ball</translation>
    </message>
    <message>
        <source>&amp;Beam Notes	B</source>
        <translation>&amp;Balken setzen	B</translation>
    </message>
    <message>
        <source>&amp;Black Voices</source>
        <translation>Stimmen &amp;schwarz</translation>
    </message>
    <message>
        <source>&amp;Bracketing...</source>
        <translation>K&amp;lammern...</translation>
    </message>
    <message>
        <source>&amp;Brush</source>
        <translation>&amp;Pinsel</translation>
    </message>
    <message>
        <source>&amp;Cascade</source>
        <translation>Ü&amp;berlappend</translation>
    </message>
    <message>
        <source>&amp;Change Voice</source>
        <translation>Stimme &amp;ändern</translation>
    </message>
    <message>
        <source>&amp;Chord Symbols</source>
        <translation>&amp;Akkordsymbole</translation>
    </message>
    <message>
        <source>&amp;Colors</source>
        <translation>&amp;Farben</translation>
    </message>
    <message>
        <source>&amp;Convert to Black and White...</source>
        <translation>In Sc&amp;hwarzweiß umwandeln...</translation>
    </message>
    <message>
        <source>&amp;Copy</source>
        <translation>&amp;Kopieren</translation>
    </message>
    <message>
        <source>&amp;Current lyric...</source>
        <translation>&amp;Aktueller Liedtext...</translation>
    </message>
    <message>
        <source>&amp;Default Tempo...</source>
        <translation>Grund&amp;tempo...</translation>
    </message>
    <message>
        <source>&amp;Delete Selected Articulations	G</source>
        <translation>Ausgewählte &amp;Artikulationen löschen	G</translation>
    </message>
    <message>
        <source>&amp;Delete Track</source>
        <translation>Spur &amp;löschen</translation>
    </message>
    <message>
        <source>&amp;Delete</source>
        <translation>&amp;Löschen</translation>
    </message>
    <message>
        <source>&amp;Deskew</source>
        <translation>&amp;Gerade richten</translation>
    </message>
    <message>
        <source>&amp;Echo</source>
        <translation>E&amp;cho</translation>
    </message>
    <message>
        <source>&amp;Edit</source>
        <translation>&amp;Bearbeiten</translation>
    </message>
    <message>
        <source>&amp;Enf View</source>
        <translation>&amp;Partitur</translation>
    </message>
    <message>
        <source>&amp;Event List</source>
        <translation>&amp;Ereignisliste</translation>
    </message>
    <message>
        <source>&amp;External Timer</source>
        <translation>&amp;Externer Taktgeber</translation>
    </message>
    <message>
        <source>&amp;File Settings...</source>
        <translation>&amp;Dateieinstellungen...</translation>
    </message>
    <message>
        <source>&amp;File</source>
        <translation>&amp;Datei</translation>
    </message>
    <message>
        <source>&amp;Filled View</source>
        <translation>&amp;Flächen</translation>
    </message>
    <message>
        <source>&amp;Flip Stem	S</source>
        <translation>&amp;Hals umkehren	S</translation>
    </message>
    <message>
        <source>&amp;Format Score...</source>
        <translation>Partitur &amp;formatieren...</translation>
    </message>
    <message>
        <source>&amp;Go To...</source>
        <translation>&amp;Gehe zu...</translation>
    </message>
    <message>
        <source>&amp;Graphical Controllers</source>
        <translation>&amp;Grafische Regler</translation>
    </message>
    <message>
        <source>Guitar C&amp;hord Library...</source>
        <translation>&amp;Gitarrenakkord-Bibliothek...</translation>
    </message>
    <message>
        <source>&amp;Hand	Shift+H</source>
        <translation>&amp;Hand	Umschalt+H</translation>
    </message>
    <message>
        <source>&amp;Help</source>
        <translation>&amp;Hilfe</translation>
    </message>
    <message>
        <source>Hidden S&amp;ymbols</source>
        <translation>&amp;Verborgene Zeichen</translation>
    </message>
    <message>
        <source>&amp;Image View</source>
        <translation>&amp;Bild</translation>
    </message>
    <message>
        <source>&amp;Insert	C</source>
        <translation>Zeichen e&amp;ingeben	C</translation>
    </message>
    <message>
        <source>&amp;Invert</source>
        <translation>&amp;Umkehren</translation>
    </message>
    <message>
        <source>&amp;Invisible</source>
        <translation>&amp;Unsichtbar</translation>
    </message>
    <message>
        <source>&amp;Karaoke</source>
        <translation>&amp;Karaoke</translation>
    </message>
    <message>
        <source>&amp;Larger</source>
        <translation>&amp;Größer</translation>
    </message>
    <message>
        <source>&amp;Left</source>
        <translation>Nach &amp;links</translation>
    </message>
    <message>
        <source>&amp;Line View</source>
        <translation>&amp;Linien</translation>
    </message>
    <message>
        <source>&amp;Line Width</source>
        <translation>L&amp;inienstärke</translation>
    </message>
    <message>
        <source>&amp;Lyric text...</source>
        <translation>&amp;Liedtext...</translation>
    </message>
    <message>
        <source>&amp;Lyrics</source>
        <translation>&amp;Liedtext</translation>
    </message>
    <message>
        <source>&amp;Lyrics...</source>
        <translation>&amp;Liedtext...</translation>
    </message>
    <message>
        <source>&amp;Measure:Beat:Tick</source>
        <translation>&amp;Takt:Schlag:Tick</translation>
    </message>
    <message>
        <source>&amp;Medium</source>
        <translation>&amp;Mittel</translation>
    </message>
    <message>
        <source>&amp;Metronome</source>
        <translation>&amp;Metronom</translation>
    </message>
    <message>
        <source>&amp;New MIDI View...</source>
        <translation>&amp;Neue MIDI-Ansicht...</translation>
    </message>
    <message>
        <source>&amp;New Window</source>
        <translation>Neues &amp;Fenster</translation>
    </message>
    <message>
        <source>&amp;New...</source>
        <translation>&amp;Neu...</translation>
    </message>
    <message>
        <source>&amp;Next Page</source>
        <translation>&amp;Nächste Seite</translation>
    </message>
    <message>
        <source>&amp;Normalize Velocity</source>
        <translation>Anschlag an&amp;gleichen</translation>
    </message>
    <message>
        <source>&amp;Number</source>
        <translation>&amp;Zahl</translation>
    </message>
    <message>
        <source>&amp;Opaque Selection</source>
        <translation>Dec&amp;kend einfügen</translation>
    </message>
    <message>
        <source>&amp;Open...</source>
        <translation>Ö&amp;ffnen...</translation>
    </message>
    <message>
        <source>&amp;Options</source>
        <translation>&amp;Optionen</translation>
    </message>
    <message>
        <source>&amp;Overview</source>
        <translation>&amp;Übersicht</translation>
    </message>
    <message>
        <source>Pa&amp;ge Setup...</source>
        <translation>Sei&amp;te einrichten...</translation>
    </message>
    <message>
        <source>&amp;Paste</source>
        <translation>&amp;Einfügen</translation>
    </message>
    <message>
        <source>&amp;Percent</source>
        <translation>&amp;Prozent</translation>
    </message>
    <message>
        <source>&amp;Piano Roll</source>
        <translation>&amp;Pianorolle</translation>
    </message>
    <message>
        <source>&amp;Playback</source>
        <translation>&amp;Wiedergabe</translation>
    </message>
    <message>
        <source>&amp;Previous Page</source>
        <translation>V&amp;orige Seite</translation>
    </message>
    <message>
        <source>&amp;Print...</source>
        <translation>&amp;Drucken...</translation>
    </message>
    <message>
        <source>Pr&amp;operties	Esc</source>
        <translation>Eigens&amp;chaften	Esc</translation>
    </message>
    <message>
        <source>&amp;Quick Reference</source>
        <translation>&amp;Kurzanleitung</translation>
    </message>
    <message>
        <source>&amp;Recognition...</source>
        <translation>Noten&amp;erkennung...</translation>
    </message>
    <message>
        <source>&amp;Record</source>
        <translation>&amp;Aufnehmen</translation>
    </message>
    <message>
        <source>&amp;Recording</source>
        <translation>&amp;Aufnahme</translation>
    </message>
    <message>
        <source>&amp;Redo</source>
        <translation>&amp;Wiederherstellen</translation>
    </message>
    <message>
        <source>&amp;Rotate</source>
        <translation>D&amp;rehen</translation>
    </message>
    <message>
        <source>&amp;Save</source>
        <translation>&amp;Speichern</translation>
    </message>
    <message>
        <source>&amp;Scan...</source>
        <translation>&amp;Scannen...</translation>
    </message>
    <message>
        <source>&amp;Scrolling</source>
        <translation>&amp;Bewegung</translation>
    </message>
    <message>
        <source>&amp;Select</source>
        <translation>&amp;Auswählen</translation>
    </message>
    <message>
        <source>&amp;Show</source>
        <translation>&amp;Zeigen</translation>
    </message>
    <message>
        <source>&amp;Side by Side</source>
        <translation>&amp;Nebeneinander</translation>
    </message>
    <message>
        <source>&amp;Smaller</source>
        <translation>&amp;Kleiner</translation>
    </message>
    <message>
        <source>&amp;Step Time Recording</source>
        <translation>&amp;Schrittweise Aufnahme</translation>
    </message>
    <message>
        <source>&amp;Swap Stems	L</source>
        <translation>Hälse &amp;vertauschen	L</translation>
    </message>
    <message>
        <source>&amp;Symbol Selection</source>
        <translation>Zei&amp;chenauswahl</translation>
    </message>
    <message>
        <source>&amp;System Manager...</source>
        <translation>&amp;Systemmanager...</translation>
    </message>
    <message>
        <source>&amp;Text size</source>
        <translation>&amp;Schriftgröße</translation>
    </message>
    <message>
        <source>&amp;Ticks</source>
        <translation>T&amp;icks</translation>
    </message>
    <message>
        <source>&amp;Tools</source>
        <translation>W&amp;erkzeuge</translation>
    </message>
    <message>
        <source>&amp;Transparent Selection</source>
        <translation>&amp;Durchsichtig einfügen</translation>
    </message>
    <message>
        <source>&amp;Transpose...</source>
        <translation>&amp;Transponieren...</translation>
    </message>
    <message>
        <source>&amp;Undo</source>
        <translation>&amp;Rückgängig</translation>
    </message>
    <message>
        <source>&amp;Unify Signatures...	U</source>
        <translation>Vor&amp;zeichnung vereinheitlichen...	U</translation>
    </message>
    <message>
        <source>&amp;User Guide</source>
        <translation>&amp;Benutzerhandbuch</translation>
    </message>
    <message>
        <source>&amp;VST Instrument</source>
        <translation>&amp;VST-Instrument</translation>
    </message>
    <message>
        <source>&amp;Velocity</source>
        <translation>&amp;Anschlag</translation>
    </message>
    <message>
        <source>&amp;Velocity/Duration...</source>
        <translation>Ansc&amp;hlag/Dauer...</translation>
    </message>
    <message>
        <source>&amp;Vertical Alignment	Y</source>
        <translation>&amp;Untereinander ausrichten	Y</translation>
    </message>
    <message>
        <source>&amp;View</source>
        <translation>&amp;Ansicht</translation>
    </message>
    <message>
        <source>&amp;White Pen</source>
        <translation>&amp;Weißer Stift</translation>
    </message>
    <message>
        <source>&amp;Window</source>
        <translation>&amp;Fenster</translation>
    </message>
    <message>
        <source>&amp;Zoom</source>
        <translation>&amp;Zoom</translation>
    </message>
    <message>
        <source>----- Custom Layouts -----</source>
        <translation>----- Eigene Layouts -----</translation>
    </message>
    <message>
        <source>1 part / system</source>
        <translation>1 Notenzeile / System</translation>
    </message>
    <message>
        <source>11-tuplets</source>
        <translation>11-tolen</translation>
    </message>
    <message>
        <source>12-tuplets</source>
        <translation>12-tolen</translation>
    </message>
    <message>
        <source>128th</source>
        <translation>128stel</translation>
    </message>
    <message>
        <source>13-tuplets</source>
        <translation>13-tolen</translation>
    </message>
    <message>
        <source>14-tuplets</source>
        <translation>14-tolen</translation>
    </message>
    <message>
        <source>15-tuplets</source>
        <translation>15-tolen</translation>
    </message>
    <message>
        <source>1st System Abbreviations</source>
        <translation>Nur im 1. System abkürzen</translation>
    </message>
    <message>
        <source>1st hidden voice</source>
        <translation>1. verborgene Stimme</translation>
    </message>
    <message>
        <source>1st voice</source>
        <translation>1. Stimme</translation>
    </message>
    <message>
        <source>2 parts / system</source>
        <translation>2 Notenzeilen / System</translation>
    </message>
    <message>
        <source>2nd hidden voice</source>
        <translation>2. verborgene Stimme</translation>
    </message>
    <message>
        <source>2nd staff</source>
        <translation>2. Notenzeile</translation>
    </message>
    <message>
        <source>2nd voice</source>
        <translation>2. Stimme</translation>
    </message>
    <message>
        <source>3 parts / system</source>
        <translation>3 Notenzeilen / System</translation>
    </message>
    <message>
        <source>32nd Triplet</source>
        <translation>32stel-Triole</translation>
    </message>
    <message>
        <source>32nd</source>
        <translation>32stel</translation>
    </message>
    <message>
        <source>3rd hidden voice</source>
        <translation>3. verborgene Stimme</translation>
    </message>
    <message>
        <source>3rd staff</source>
        <translation>3. Notenzeile</translation>
    </message>
    <message>
        <source>3rd voice</source>
        <translation>3. Stimme</translation>
    </message>
    <message>
        <source>4 parts / system</source>
        <translation>4 Notenzeilen / System</translation>
    </message>
    <message>
        <source>4th hidden voice</source>
        <translation>4. verborgene Stimme</translation>
    </message>
    <message>
        <source>4th staff</source>
        <translation>4. Notenzeile</translation>
    </message>
    <message>
        <source>4th voice</source>
        <translation>4. Stimme</translation>
    </message>
    <message>
        <source>5th Saw Wave</source>
        <translation>Sägezahnquinte</translation>
    </message>
    <message>
        <source>64th</source>
        <translation>64stel</translation>
    </message>
    <message>
        <source>&lt;default&gt;</source>
        <translation>&lt;Standard&gt;</translation>
    </message>
    <message>
        <source>@ Balance LSB</source>
        <translation>@ Balance LSB</translation>
    </message>
    <message>
        <source>@ Balance</source>
        <translation>@ Balance</translation>
    </message>
    <message>
        <source>@ Bank LSB</source>
        <translation>@ Bank LSB</translation>
    </message>
    <message>
        <source>@ Bank</source>
        <translation>@ Bank</translation>
    </message>
    <message>
        <source>@ Breath LSB</source>
        <translation>@ Atem LSB</translation>
    </message>
    <message>
        <source>@ Breath</source>
        <translation>@ Atem</translation>
    </message>
    <message>
        <source>@ Ctrl1 (Variation)</source>
        <translation>@ Ctrl1 (Variation)</translation>
    </message>
    <message>
        <source>@ Ctrl2 (Timbre)</source>
        <translation>@ Ctrl2 (Klangfarbe)</translation>
    </message>
    <message>
        <source>@ Ctrl3 (Release time)</source>
        <translation>@ Ctrl3 (Ausklingzeit)</translation>
    </message>
    <message>
        <source>@ Ctrl4 (Attack time)</source>
        <translation>@ Ctrl4 (Einschwingzeit)</translation>
    </message>
    <message>
        <source>@ Ctrl5 (Brightness)</source>
        <translation>@ Ctrl5 (Helligkeit)</translation>
    </message>
    <message>
        <source>@ Damper pedal</source>
        <translation>@ Haltepedal</translation>
    </message>
    <message>
        <source>@ Data LSB</source>
        <translation>@ Dateneingabe LSB</translation>
    </message>
    <message>
        <source>@ Data decrement</source>
        <translation>@ Daten verringern</translation>
    </message>
    <message>
        <source>@ Data increment</source>
        <translation>@ Daten erhöhen</translation>
    </message>
    <message>
        <source>@ Data</source>
        <translation>@ Dateneingabe</translation>
    </message>
    <message>
        <source>@ Effect 1 LSB</source>
        <translation>@ Effekt 1 LSB</translation>
    </message>
    <message>
        <source>@ Effect 1</source>
        <translation>@ Effekt 1</translation>
    </message>
    <message>
        <source>@ Effect 2 LSB</source>
        <translation>@ Effekt 2 LSB</translation>
    </message>
    <message>
        <source>@ Effect 2</source>
        <translation>@ Effekt 2</translation>
    </message>
    <message>
        <source>@ Effects 1 Depth</source>
        <translation>@ Effekt 1: Anteil</translation>
    </message>
    <message>
        <source>@ Effects 2 Depth</source>
        <translation>@ Effekt 2: Anteil</translation>
    </message>
    <message>
        <source>@ Effects 3 Depth</source>
        <translation>@ Effekt 3: Anteil</translation>
    </message>
    <message>
        <source>@ Effects 4 Depth</source>
        <translation>@ Effekt 4: Anteil</translation>
    </message>
    <message>
        <source>@ Effects 5 Depth</source>
        <translation>@ Effekt 5: Anteil</translation>
    </message>
    <message>
        <source>@ Expression LSB</source>
        <translation>@ Ausdruck LSB</translation>
    </message>
    <message>
        <source>@ Expression</source>
        <translation>@ Ausdruck</translation>
    </message>
    <message>
        <source>@ Foot LSB</source>
        <translation>@ Fuß LSB</translation>
    </message>
    <message>
        <source>@ Foot</source>
        <translation>@ Fuß</translation>
    </message>
    <message>
        <source>@ General 1 LSB</source>
        <translation>@ Allgemein 1 LSB</translation>
    </message>
    <message>
        <source>@ General 1</source>
        <translation>@ Allgemein 1</translation>
    </message>
    <message>
        <source>@ General 2 LSB</source>
        <translation>@ Allgemein 2 LSB</translation>
    </message>
    <message>
        <source>@ General 2</source>
        <translation>@ Allgemein 2</translation>
    </message>
    <message>
        <source>@ General 3 LSB</source>
        <translation>@ Allgemein 3 LSB</translation>
    </message>
    <message>
        <source>@ General 3</source>
        <translation>@ Allgemein 3</translation>
    </message>
    <message>
        <source>@ General 4 LSB</source>
        <translation>@ Allgemein 4 LSB</translation>
    </message>
    <message>
        <source>@ General 4</source>
        <translation>@ Allgemein 4</translation>
    </message>
    <message>
        <source>@ General 5</source>
        <translation>@ Allgemein 5</translation>
    </message>
    <message>
        <source>@ General 6</source>
        <translation>@ Allgemein 6</translation>
    </message>
    <message>
        <source>@ General 7</source>
        <translation>@ Allgemein 7</translation>
    </message>
    <message>
        <source>@ General 8</source>
        <translation>@ Allgemein 8</translation>
    </message>
    <message>
        <source>@ Hold 2</source>
        <translation>@ Halten 2</translation>
    </message>
    <message>
        <source>@ Legato footswitch</source>
        <translation>@ Legato-Fußschalter</translation>
    </message>
    <message>
        <source>@ Modulation LSB</source>
        <translation>@ Modulation LSB</translation>
    </message>
    <message>
        <source>@ Modulation</source>
        <translation>@ Modulation</translation>
    </message>
    <message>
        <source>@ Non-registered LSB</source>
        <translation>@ NRPN LSB</translation>
    </message>
    <message>
        <source>@ Non-registered MSB</source>
        <translation>@ NRPN MSB</translation>
    </message>
    <message>
        <source>@ Pan LSB</source>
        <translation>@ Panorama LSB</translation>
    </message>
    <message>
        <source>@ Pan</source>
        <translation>@ Panorama</translation>
    </message>
    <message>
        <source>@ Registered MSB</source>
        <translation>@ RPN MSB</translation>
    </message>
    <message>
        <source>@ Portamento Ctrl</source>
        <translation>@ Portamento-Regler</translation>
    </message>
    <message>
        <source>@ Portamento On/Off</source>
        <translation>@ Portamento an/aus</translation>
    </message>
    <message>
        <source>@ Portamento time LSB</source>
        <translation>@ Portamentozeit LSB</translation>
    </message>
    <message>
        <source>@ Portamento time</source>
        <translation>@ Portamentozeit</translation>
    </message>
    <message>
        <source>@ Registered LSB</source>
        <translation>@ RPN LSB</translation>
    </message>
    <message>
        <source>@ Soft pedal</source>
        <translation>@ Leises Pedal</translation>
    </message>
    <message>
        <source>@ Sostenuto</source>
        <translation>@ Sostenuto</translation>
    </message>
    <message>
        <source>@ Sound Ctrl 10</source>
        <translation>@ Klangregler 10</translation>
    </message>
    <message>
        <source>@ Sound Ctrl 6</source>
        <translation>@ Klangregler 6</translation>
    </message>
    <message>
        <source>@ Sound Ctrl 7</source>
        <translation>@ Klangregler 7</translation>
    </message>
    <message>
        <source>@ Sound Ctrl 8</source>
        <translation>@ Klangregler 8</translation>
    </message>
    <message>
        <source>@ Sound Ctrl 9</source>
        <translation>@ Klangregler 9</translation>
    </message>
    <message>
        <source>@ Undefined</source>
        <translation>@ Nicht definiert</translation>
    </message>
    <message>
        <source>@ Volume LSB</source>
        <translation>@ Lautstärke LSB</translation>
    </message>
    <message>
        <source>@ Volume</source>
        <translation>@ Lautstärke</translation>
    </message>
    <message>
        <source>A Major / F# Minor</source>
        <translation>A-Dur / fis-Moll</translation>
    </message>
    <message>
        <source>A critical error has occurred. Please close all opened files and close Vexmora. Try to rerun Vexmora and if the error will occur try to restart the system.</source>
        <translation>Ein schwerer Fehler ist aufgetreten. Bitte schließen Sie alle Dateien und beenden Sie Vexmora. Starten Sie Vexmora neu und, falls der Fehler wieder auftritt, auch den Rechner.</translation>
    </message>
    <message>
        <source>A hardware input/output error</source>
        <translation>Ein Ein-/Ausgabefehler des Geräts</translation>
    </message>
    <message>
        <source>A locking violation occured</source>
        <translation>Die Datei ist gesperrt</translation>
    </message>
    <message>
        <source>A sharing violation occured</source>
        <translation>Die Datei wird gemeinsam benutzt</translation>
    </message>
    <message>
        <source>A4 (210 x 297 mm)</source>
        <translation>A4 (210 x 297 mm)</translation>
    </message>
    <message>
        <source>Ab Major / F Minor</source>
        <translation>As-Dur / f-Moll</translation>
    </message>
    <message>
        <source>Abbreviate only 1st system</source>
        <translation>Nur im 1. System abkürzen</translation>
    </message>
    <message>
        <source>Abbreviations only</source>
        <translation>Nur Abkürzungen</translation>
    </message>
    <message>
        <source>Abort</source>
        <translation>Abbrechen</translation>
    </message>
    <message>
        <source>Accelerando Properties</source>
        <translation>Eigenschaften des Accelerandos</translation>
    </message>
    <message>
        <source>Accelerando</source>
        <translation>Accelerando</translation>
    </message>
    <message>
        <source>Accelerando/decelerando properties</source>
        <translation>Eigenschaften von Accelerando/Decelerando</translation>
    </message>
    <message>
        <source>Accent</source>
        <translation>Akzent</translation>
    </message>
    <message>
        <source>Accents</source>
        <translation>Akzente</translation>
    </message>
    <message>
        <source>Access denied</source>
        <translation>Zugriff verweigert</translation>
    </message>
    <message>
        <source>Acciaccatura</source>
        <translation>Kurzer Vorschlag</translation>
    </message>
    <message>
        <source>Accordion</source>
        <translation>Akkordeon</translation>
    </message>
    <message>
        <source>Acou Bass 1</source>
        <translation>Akustikbass 1</translation>
    </message>
    <message>
        <source>Acou Bass 2</source>
        <translation>Akustikbass 2</translation>
    </message>
    <message>
        <source>Acou Bass Drum</source>
        <translation>Akust. große Trommel</translation>
    </message>
    <message>
        <source>Acou Piano 1</source>
        <translation>Klavier 1</translation>
    </message>
    <message>
        <source>Acou Piano 2</source>
        <translation>Klavier 2</translation>
    </message>
    <message>
        <source>Acou Piano 3</source>
        <translation>Klavier 3</translation>
    </message>
    <message>
        <source>Acou Snare</source>
        <translation>Akust. kleine Trommel</translation>
    </message>
    <message>
        <source>Acoustic Bass</source>
        <translation>Akustikbass</translation>
    </message>
    <message>
        <source>Activate next page
Next page</source>
        <translation>Zur nächsten Seite
Nächste Seite</translation>
    </message>
    <message>
        <source>Activate previous page
Previous page</source>
        <translation>Zur vorigen Seite
Vorige Seite</translation>
    </message>
    <message>
        <source>Active Staff</source>
        <translation>Aktive Notenzeile</translation>
    </message>
    <message>
        <source>Adagio</source>
        <translation>Adagio</translation>
    </message>
    <message>
        <source>Add empty pages at the end of the part
Add empty pages</source>
        <translation>Leere Seiten am Ende des Partiturteils anfügen
Leere Seiten anfügen</translation>
    </message>
    <message>
        <source>Add empty pages</source>
        <translation>Leere Seiten anfügen</translation>
    </message>
    <message>
        <source>Add empty pages...</source>
        <translation>Leere Seiten anfügen...</translation>
    </message>
    <message>
        <source>Add midi measure</source>
        <translation>MIDI-Takt hinzufügen</translation>
    </message>
    <message>
        <source>Add midi system</source>
        <translation>MIDI-System hinzufügen</translation>
    </message>
    <message>
        <source>Add midi track</source>
        <translation>MIDI-Spur hinzufügen</translation>
    </message>
    <message>
        <source>Add note in midi view</source>
        <translation>Note in der MIDI-Ansicht hinzufügen</translation>
    </message>
    <message>
        <source>Add notehead</source>
        <translation>Notenkopf hinzufügen</translation>
    </message>
    <message>
        <source>Add system
Insert system below</source>
        <translation>System anfügen
System darunter einfügen</translation>
    </message>
    <message>
        <source>Adding Part to Super System</source>
        <translation>Notenzeile zum Gesamtsystem hinzufügen</translation>
    </message>
    <message>
        <source>Agogo</source>
        <translation>Agogo</translation>
    </message>
    <message>
        <source>Align symbols</source>
        <translation>Zeichen ausrichten</translation>
    </message>
    <message>
        <source>Align to selected</source>
        <translation>An der Auswahl ausrichten</translation>
    </message>
    <message>
        <source>All pages</source>
        <translation>Alle Seiten</translation>
    </message>
    <message>
        <source>All</source>
        <translation>Alle</translation>
    </message>
    <message>
        <source>Allegretto</source>
        <translation>Allegretto</translation>
    </message>
    <message>
        <source>Allegro</source>
        <translation>Allegro</translation>
    </message>
    <message>
        <source>Alto Clef</source>
        <translation>Altschlüssel</translation>
    </message>
    <message>
        <source>Alto Sax</source>
        <translation>Altsaxophon</translation>
    </message>
    <message>
        <source>Always use ENF-TIFF Overlay</source>
        <translation>Partitur und Scan immer überlagern</translation>
    </message>
    <message>
        <source>Andante</source>
        <translation>Andante</translation>
    </message>
    <message>
        <source>Appearance</source>
        <translation>Aussehen</translation>
    </message>
    <message>
        <source>Applause</source>
        <translation>Applaus</translation>
    </message>
    <message>
        <source>Apply Auto-Beaming</source>
        <translation>Balken automatisch setzen</translation>
    </message>
    <message>
        <source>Apply Auto-Spacing	Shift+A</source>
        <translation>Abstände automatisch setzen	Umschalt+A</translation>
    </message>
    <message>
        <source>Apply auto beaming in selected measures
Apply Auto-Beaming</source>
        <translation>Balken in den ausgewählten Takten automatisch setzen
Balken automatisch setzen</translation>
    </message>
    <message>
        <source>Apply auto beams</source>
        <translation>Balken automatisch setzen</translation>
    </message>
    <message>
        <source>Apply auto space</source>
        <translation>Abstände automatisch setzen</translation>
    </message>
    <message>
        <source>Apply auto spacing in selected measures
Apply Auto-Spacing</source>
        <translation>Abstände in den ausgewählten Takten automatisch setzen
Abstände automatisch setzen</translation>
    </message>
    <message>
        <source>Apply extended duration (legato) to all slurs?</source>
        <translation>Verlängerte Dauer (Legato) auf alle Bindebögen anwenden?</translation>
    </message>
    <message>
        <source>Apply these settings to all accents.</source>
        <translation>Diese Einstellung auf alle Akzente anwenden.</translation>
    </message>
    <message>
        <source>Apply these settings to all fermatas.</source>
        <translation>Diese Einstellung auf alle Fermaten anwenden.</translation>
    </message>
    <message>
        <source>Apply these settings to all staccatos.</source>
        <translation>Diese Einstellung auf alle Staccati anwenden.</translation>
    </message>
    <message>
        <source>Apply these settings to all tenutos.</source>
        <translation>Diese Einstellung auf alle Tenuti anwenden.</translation>
    </message>
    <message>
        <source>Apply this tempo range to all tempo markings of this type? </source>
        <translation>Diesen Tempobereich auf alle Tempobezeichnungen dieser Art anwenden? </translation>
    </message>
    <message>
        <source>Apply this tempo setting to all tempo markings of this type? </source>
        <translation>Dieses Tempo auf alle Tempobezeichnungen dieser Art anwenden? </translation>
    </message>
    <message>
        <source>Apply this velocity range to all Hairpins?</source>
        <translation>Diesen Lautstärkebereich auf alle Gabeln anwenden?</translation>
    </message>
    <message>
        <source>Apply this velocity range to all crescendos?</source>
        <translation>Diesen Lautstärkebereich auf alle Crescendi anwenden?</translation>
    </message>
    <message>
        <source>Apply this velocity range to all decrescendos?</source>
        <translation>Diesen Lautstärkebereich auf alle Decrescendi anwenden?</translation>
    </message>
    <message>
        <source>Apply this volume to all dynamic markings of this type?</source>
        <translation>Diese Lautstärke auf alle Dynamikbezeichnungen dieser Art anwenden?</translation>
    </message>
    <message>
        <source>Apply</source>
        <translation>Anwenden</translation>
    </message>
    <message>
        <source>Appoggiatura</source>
        <translation>Langer Vorschlag</translation>
    </message>
    <message>
        <source>Arpeggio properties</source>
        <translation>Eigenschaften des Arpeggios</translation>
    </message>
    <message>
        <source>Arpeggio</source>
        <translation>Arpeggio</translation>
    </message>
    <message>
        <source>Articulations such as slurs, staccatos and legatos will result in a MIDI file that will not import properly into a notation program.
 Choose whether you want your MIDI file for importing into a notation program or for playback only.
With the articulations, grace notes and the notes of ornaments are removed, too.</source>
        <translation>Mit Artikulationen wie Bindebögen, Staccato und Legato entsteht eine MIDI-Datei, die ein Notationsprogramm nicht richtig einliest.
Wählen Sie, ob die MIDI-Datei für ein Notationsprogramm oder nur zum Abspielen bestimmt ist.
Mit den Artikulationen fallen auch Vorschläge und die Noten der Verzierungen weg.</translation>
    </message>
    <message>
        <source>Ask about midi writing format</source>
        <translation>Nach dem MIDI-Format fragen</translation>
    </message>
    <message>
        <source>Associate Image Files
Associate Image Files</source>
        <translation>Bilddateien zuordnen
Bilddateien zuordnen</translation>
    </message>
    <message>
        <source>At least one staff must be checked to apply visibility.</source>
        <translation>Für die Sichtbarkeit muss mindestens eine Notenzeile ausgewählt sein.</translation>
    </message>
    <message>
        <source>Atmosphere</source>
        <translation>Atmosphäre</translation>
    </message>
    <message>
        <source>Auto tuplets</source>
        <translation>Automatische N-Tolen</translation>
    </message>
    <message>
        <source>Auto-Beaming while &amp;Editing</source>
        <translation>Bal&amp;ken beim Bearbeiten automatisch setzen</translation>
    </message>
    <message>
        <source>Auto-Beaming
Auto-Beaming while Editing</source>
        <translation>Balken beim Bearbeiten automatisch setzen
Balken beim Bearbeiten automatisch setzen</translation>
    </message>
    <message>
        <source>Auto-Spacing &amp;while Editing</source>
        <translation>Abstän&amp;de beim Bearbeiten automatisch setzen</translation>
    </message>
    <message>
        <source>Auto-Spacing
Auto-Spacing while Editing</source>
        <translation>Abstände beim Bearbeiten automatisch setzen
Abstände beim Bearbeiten automatisch setzen</translation>
    </message>
    <message>
        <source>Automatic Drum Track...</source>
        <translation>Automatische Schlagzeugspur...</translation>
    </message>
    <message>
        <source>Automatic drum track</source>
        <translation>Automatische Schlagzeugspur</translation>
    </message>
    <message>
        <source>Autosave</source>
        <translation>Automatisch speichern</translation>
    </message>
    <message>
        <source>Available A4 (210 x 297 mm) Layouts</source>
        <translation>Vorhandene Layouts für A4 (210 x 297 mm)</translation>
    </message>
    <message>
        <source>Available Custom Layouts</source>
        <translation>Vorhandene eigene Layouts</translation>
    </message>
    <message>
        <source>Available Legal (8.5 x 14 in.) Layouts</source>
        <translation>Vorhandene Layouts für Legal (8,5 x 14 Zoll)</translation>
    </message>
    <message>
        <source>Available Letter (8.5 x 11 in.) Layouts</source>
        <translation>Vorhandene Layouts für Letter (8,5 x 11 Zoll)</translation>
    </message>
    <message>
        <source>Available Page Layouts</source>
        <translation>Vorhandene Seitenlayouts</translation>
    </message>
    <message>
        <source>B Major / G# Minor</source>
        <translation>H-Dur / gis-Moll</translation>
    </message>
    <message>
        <source>Bac&amp;kground</source>
        <translation>&amp;Hintergrund</translation>
    </message>
    <message>
        <source>Back to default</source>
        <translation>Zurück zur Vorgabe</translation>
    </message>
    <message>
        <source>Background</source>
        <translation>Hintergrund</translation>
    </message>
    <message>
        <source>Bad file path</source>
        <translation>Falscher Dateipfad</translation>
    </message>
    <message>
        <source>Ball frequency</source>
        <translation>Takt des Balls</translation>
    </message>
    <message>
        <source>Banjo</source>
        <translation>Banjo</translation>
    </message>
    <message>
        <source>Baritone Sax</source>
        <translation>Baritonsaxophon</translation>
    </message>
    <message>
        <source>Barline</source>
        <translation>Taktstrich</translation>
    </message>
    <message>
        <source>Bass &amp; Lead</source>
        <translation>Bass &amp; Lead</translation>
    </message>
    <message>
        <source>Bass Clef</source>
        <translation>Bassschlüssel</translation>
    </message>
    <message>
        <source>Bass Drum 1</source>
        <translation>Große Trommel 1</translation>
    </message>
    <message>
        <source>Bassoon</source>
        <translation>Fagott</translation>
    </message>
    <message>
        <source>Bb Major / G Minor</source>
        <translation>B-Dur / g-Moll</translation>
    </message>
    <message>
        <source>Beam notes</source>
        <translation>Balken setzen</translation>
    </message>
    <message>
        <source>Beam selected notes
Beam notes</source>
        <translation>Ausgewählte Noten mit Balken verbinden
Balken setzen</translation>
    </message>
    <message>
        <source>Beamed</source>
        <translation>Wie der Balken</translation>
    </message>
    <message>
        <source>Begin recognition process
Recognition</source>
        <translation>Notenerkennung starten
Notenerkennung</translation>
    </message>
    <message>
        <source>Bellsinger</source>
        <translation>Bellsinger</translation>
    </message>
    <message>
        <source>Bird Tweet</source>
        <translation>Vogelgezwitscher</translation>
    </message>
    <message>
        <source>Bird</source>
        <translation>Vogel</translation>
    </message>
    <message>
        <source>Bl&amp;ack Pen</source>
        <translation>&amp;Schwarzer Stift</translation>
    </message>
    <message>
        <source>Black / White Toggle
Black / White Toggle</source>
        <translation>Zwischen Schwarz und Weiß wechseln
Schwarz/Weiß</translation>
    </message>
    <message>
        <source>Black Voices
Black Voices</source>
        <translation>Stimmen schwarz
Stimmen schwarz</translation>
    </message>
    <message>
        <source>Bold</source>
        <translation>Fett</translation>
    </message>
    <message>
        <source>Bottle Blow</source>
        <translation>Flaschenton</translation>
    </message>
    <message>
        <source>Bottleblow</source>
        <translation>Flaschenton</translation>
    </message>
    <message>
        <source>Bottom</source>
        <translation>Unten</translation>
    </message>
    <message>
        <source>Bowed Glass</source>
        <translation>Gestrichenes Glas</translation>
    </message>
    <message>
        <source>Bracketing Options dialog box
Bracketing</source>
        <translation>Dialogfenster für Klammern
Klammern</translation>
    </message>
    <message>
        <source>Brass 1</source>
        <translation>Blechbläser 1</translation>
    </message>
    <message>
        <source>Breath Noise</source>
        <translation>Atemgeräusch</translation>
    </message>
    <message>
        <source>Breath</source>
        <translation>Atemzeichen</translation>
    </message>
    <message>
        <source>Breathpipe</source>
        <translation>Breathpipe</translation>
    </message>
    <message>
        <source>Bright Piano</source>
        <translation>Helles Klavier</translation>
    </message>
    <message>
        <source>Brightness</source>
        <translation>Helligkeit</translation>
    </message>
    <message>
        <source>Browse for Score</source>
        <translation>Partitur suchen</translation>
    </message>
    <message>
        <source>Brs Sect 1</source>
        <translation>Blechbläser 1</translation>
    </message>
    <message>
        <source>Brush tool
Brush</source>
        <translation>Pinselwerkzeug
Pinsel</translation>
    </message>
    <message>
        <source>C Major / A Minor</source>
        <translation>C-Dur / a-Moll</translation>
    </message>
    <message>
        <source>C# Major / A# Minor</source>
        <translation>Cis-Dur / ais-Moll</translation>
    </message>
    <message>
        <source>Cabasa</source>
        <translation>Cabasa</translation>
    </message>
    <message>
        <source>Cancel</source>
        <translation>Abbrechen</translation>
    </message>
    <message>
        <source>The image cannot be opened. It is damaged, or of an unknown kind.</source>
        <translation>Das Bild lässt sich nicht öffnen. Es ist beschädigt oder von unbekannter Art.</translation>
    </message>
    <message>
        <source>Cannot open image. Vexmora does not support compressed bitmap files.</source>
        <translation>Das Bild lässt sich nicht öffnen. Vexmora liest keine komprimierten Bitmap-Dateien.</translation>
    </message>
    <message>
        <source>Cannot save grey image as a TIFF CCITT G4 file. Please select other file format.</source>
        <translation>Ein Graustufenbild lässt sich nicht als TIFF CCITT G4 speichern. Bitte wählen Sie ein anderes Dateiformat.</translation>
    </message>
    <message>
        <source>Cannot save multi-page image as a bitmap file. Please select other file format.</source>
        <translation>Ein mehrseitiges Bild lässt sich nicht als Bitmap speichern. Bitte wählen Sie ein anderes Dateiformat.</translation>
    </message>
    <message>
        <source>Castanets</source>
        <translation>Kastagnetten</translation>
    </message>
    <message>
        <source>Cb Major / Ab Minor</source>
        <translation>Ces-Dur / as-Moll</translation>
    </message>
    <message>
        <source>Celesta 1</source>
        <translation>Celesta 1</translation>
    </message>
    <message>
        <source>Celesta 2</source>
        <translation>Celesta 2</translation>
    </message>
    <message>
        <source>Celesta</source>
        <translation>Celesta</translation>
    </message>
    <message>
        <source>Cello</source>
        <translation>Violoncello</translation>
    </message>
    <message>
        <source>Center music on page</source>
        <translation>Noten auf der Seite zentrieren</translation>
    </message>
    <message>
        <source>Center on Page</source>
        <translation>Auf der Seite zentriert</translation>
    </message>
    <message>
        <source>Change file settings</source>
        <translation>Dateieinstellungen ändern</translation>
    </message>
    <message>
        <source>Change Drum Set</source>
        <translation>Schlagzeugbelegung ändern</translation>
    </message>
    <message>
        <source>Change Half-beam Direction	F</source>
        <translation>Halbbalken umkehren	F</translation>
    </message>
    <message>
        <source>Change SMPTE offset</source>
        <translation>SMPTE-Versatz ändern</translation>
    </message>
    <message>
        <source>Change articulation</source>
        <translation>Artikulation ändern</translation>
    </message>
    <message>
        <source>Change automatic drum track pattern</source>
        <translation>Muster der automatischen Schlagzeugspur ändern</translation>
    </message>
    <message>
        <source>Change barline</source>
        <translation>Taktstrich ändern</translation>
    </message>
    <message>
        <source>Change bracketing</source>
        <translation>Klammern ändern</translation>
    </message>
    <message>
        <source>Change chunk visibility</source>
        <translation>Sichtbarkeit eines Zeichens ändern</translation>
    </message>
    <message>
        <source>Change controller value</source>
        <translation>Reglerwert ändern</translation>
    </message>
    <message>
        <source>Change expression</source>
        <translation>Vortragsbezeichnung ändern</translation>
    </message>
    <message>
        <source>Change header</source>
        <translation>Kopf ändern</translation>
    </message>
    <message>
        <source>Change instrument</source>
        <translation>Instrument ändern</translation>
    </message>
    <message>
        <source>Change key pressure</source>
        <translation>Tastendruck ändern</translation>
    </message>
    <message>
        <source>Change key signature</source>
        <translation>Tonart ändern</translation>
    </message>
    <message>
        <source>Change midi channel</source>
        <translation>MIDI-Kanal ändern</translation>
    </message>
    <message>
        <source>Change midi event</source>
        <translation>MIDI-Ereignis ändern</translation>
    </message>
    <message>
        <source>Change note duration</source>
        <translation>Dauer der Note ändern</translation>
    </message>
    <message>
        <source>Change note start time</source>
        <translation>Beginn der Note ändern</translation>
    </message>
    <message>
        <source>Change note velocity</source>
        <translation>Anschlag der Note ändern</translation>
    </message>
    <message>
        <source>Change note</source>
        <translation>Note ändern</translation>
    </message>
    <message>
        <source>Change number of dots</source>
        <translation>Zahl der Punkte ändern</translation>
    </message>
    <message>
        <source>Change pitch bend</source>
        <translation>Tonhöhenbeugung ändern</translation>
    </message>
    <message>
        <source>Change position</source>
        <translation>Lage ändern</translation>
    </message>
    <message>
        <source>Change properties for notation objects
Properties (Esc)</source>
        <translation>Eigenschaften von Notenzeichen ändern
Eigenschaften (Esc)</translation>
    </message>
    <message>
        <source>Change rest</source>
        <translation>Pause ändern</translation>
    </message>
    <message>
        <source>Change score voices</source>
        <translation>Stimmen der Partitur ändern</translation>
    </message>
    <message>
        <source>Change spacing</source>
        <translation>Abstände ändern</translation>
    </message>
    <message>
        <source>Change staff name</source>
        <translation>Name der Notenzeile ändern</translation>
    </message>
    <message>
        <source>Change text styles</source>
        <translation>Textstile ändern</translation>
    </message>
    <message>
        <source>Change text</source>
        <translation>Text ändern</translation>
    </message>
    <message>
        <source>Change time signature</source>
        <translation>Taktart ändern</translation>
    </message>
    <message>
        <source>Change trill accidental</source>
        <translation>Vorzeichen des Trillers ändern</translation>
    </message>
    <message>
        <source>Change velocities/durations</source>
        <translation>Anschlag/Dauer ändern</translation>
    </message>
    <message>
        <source>Change velocity</source>
        <translation>Anschlag ändern</translation>
    </message>
    <message>
        <source>Change voice line number of touched stem
Change Voice</source>
        <translation>Stimme des angeklickten Halses ändern
Stimme ändern</translation>
    </message>
    <message>
        <source>Change voice</source>
        <translation>Stimme ändern</translation>
    </message>
    <message>
        <source>Change</source>
        <translation>Ändern</translation>
    </message>
    <message>
        <source>Changes default settings for all file
File Settings</source>
        <translation>Einstellungen der ganzen Datei ändern
Dateieinstellungen</translation>
    </message>
    <message>
        <source>Changes natural stem direction
Flip Stem</source>
        <translation>Übliche Halsrichtung ändern
Hals umkehren</translation>
    </message>
    <message>
        <source>Changing of voice color is available only when current color mode is Part/Color.</source>
        <translation>Die Stimmfarbe lässt sich nur ändern, wenn die Färbung nach Notenzeile gewählt ist.</translation>
    </message>
    <message>
        <source>Channel %2u</source>
        <translation>Kanal %2u</translation>
    </message>
    <message>
        <source>Channel Pressure</source>
        <translation>Kanaldruck</translation>
    </message>
    <message>
        <source>Channel colors</source>
        <translation>Farben der Kanäle</translation>
    </message>
    <message>
        <source>Channel</source>
        <translation>Kanal</translation>
    </message>
    <message>
        <source>Charang</source>
        <translation>Charang</translation>
    </message>
    <message>
        <source>Chiffer Lead</source>
        <translation>Chiffer Lead</translation>
    </message>
    <message>
        <source>Chinese Cymbal</source>
        <translation>China-Becken</translation>
    </message>
    <message>
        <source>Choir Aahs</source>
        <translation>Chor (Aah)</translation>
    </message>
    <message>
        <source>Chord Symbol Appearance:</source>
        <translation>Aussehen der Akkordsymbole:</translation>
    </message>
    <message>
        <source>Chord name and fretboard</source>
        <translation>Akkordname und Griffbild</translation>
    </message>
    <message>
        <source>Chord name only</source>
        <translation>Nur Akkordname</translation>
    </message>
    <message>
        <source>Chord name</source>
        <translation>Akkordname</translation>
    </message>
    <message>
        <source>Chord symbols</source>
        <translation>Akkordsymbole</translation>
    </message>
    <message>
        <source>Chorused E. Piano</source>
        <translation>E-Piano mit Chorus</translation>
    </message>
    <message>
        <source>Church Organ</source>
        <translation>Kirchenorgel</translation>
    </message>
    <message>
        <source>Clarinet 1</source>
        <translation>Klarinette 1</translation>
    </message>
    <message>
        <source>Clarinet 2</source>
        <translation>Klarinette 2</translation>
    </message>
    <message>
        <source>Clarinet</source>
        <translation>Klarinette</translation>
    </message>
    <message>
        <source>Claves</source>
        <translation>Claves</translation>
    </message>
    <message>
        <source>Clavi 3</source>
        <translation>Clavinet 3</translation>
    </message>
    <message>
        <source>Clavinet</source>
        <translation>Clavinet</translation>
    </message>
    <message>
        <source>Clean Guit.</source>
        <translation>E-Gitarre (clean)</translation>
    </message>
    <message>
        <source>Clefs</source>
        <translation>Schlüssel</translation>
    </message>
    <message>
        <source>Click to select a part in the list that will be adjacent to the
newly-added system. Choose Insert Above or Insert Below.
Click on OK to apply and close the window.</source>
        <translation>Klicken Sie in der Liste auf die Notenzeile, neben der die neue
stehen soll. Wählen Sie dann Darüber oder Darunter einfügen.
Mit OK wird es übernommen und das Fenster geschlossen.</translation>
    </message>
    <message>
        <source>Clos&amp;e</source>
        <translation>S&amp;chließen</translation>
    </message>
    <message>
        <source>Close Overlay</source>
        <translation>Überlagerung schließen</translation>
    </message>
    <message>
        <source>Close the active document</source>
        <translation>Aktuelles Dokument schließen</translation>
    </message>
    <message>
        <source>Closed Hi Hat</source>
        <translation>Hi-Hat geschlossen</translation>
    </message>
    <message>
        <source>Cluster
Cluster (Z)</source>
        <translation>Cluster
Cluster (Z)</translation>
    </message>
    <message>
        <source>Coda markings</source>
        <translation>Coda-Zeichen</translation>
    </message>
    <message>
        <source>Coda</source>
        <translation>Coda</translation>
    </message>
    <message>
        <source>Color by &amp;Part</source>
        <translation>Farbe nach &amp;Notenzeile</translation>
    </message>
    <message>
        <source>Color by &amp;Voice</source>
        <translation>Farbe nach S&amp;timme</translation>
    </message>
    <message>
        <source>Color by Part
Color by Part</source>
        <translation>Farbe nach Notenzeile
Farbe nach Notenzeile</translation>
    </message>
    <message>
        <source>Color by Voice
Color by Voice</source>
        <translation>Farbe nach Stimme
Farbe nach Stimme</translation>
    </message>
    <message>
        <source>Color settings</source>
        <translation>Farbeinstellungen</translation>
    </message>
    <message>
        <source>Color used by brush and line tool
Black pen</source>
        <translation>Farbe für Pinsel und Linie
Schwarzer Stift</translation>
    </message>
    <message>
        <source>Color used by brush and line tool
White pen</source>
        <translation>Farbe für Pinsel und Linie
Weißer Stift</translation>
    </message>
    <message>
        <source>Color</source>
        <translation>Farbe</translation>
    </message>
    <message>
        <source>Colors</source>
        <translation>Farben</translation>
    </message>
    <message>
        <source>Common Time</source>
        <translation>4/4-Takt (C)</translation>
    </message>
    <message>
        <source>Contrabass</source>
        <translation>Kontrabass</translation>
    </message>
    <message>
        <source>Control Change</source>
        <translation>Controller</translation>
    </message>
    <message>
        <source>Convert MIDI to ENF</source>
        <translation>MIDI in ENF umwandeln</translation>
    </message>
    <message>
        <source>Convert MIDI to score
Convert MIDI to ENF</source>
        <translation>MIDI in eine Partitur umwandeln
MIDI in ENF umwandeln</translation>
    </message>
    <message>
        <source>Convert to Black and White
Convert to Black and White</source>
        <translation>In Schwarzweiß umwandeln
In Schwarzweiß umwandeln</translation>
    </message>
    <message>
        <source>Copy the selection and put it on the Clipboard
Copy</source>
        <translation>Auswahl in die Zwischenablage kopieren
Kopieren</translation>
    </message>
    <message>
        <source>Correct image skew
Deskew</source>
        <translation>Schräg liegendes Bild gerade richten
Gerade richten</translation>
    </message>
    <message>
        <source>Cowbell</source>
        <translation>Kuhglocke</translation>
    </message>
    <message>
        <source>Cr&amp;op</source>
        <translation>&amp;Zuschneiden</translation>
    </message>
    <message>
        <source>Crash Cymbal 1</source>
        <translation>Crash-Becken 1</translation>
    </message>
    <message>
        <source>Crash Cymbal 2</source>
        <translation>Crash-Becken 2</translation>
    </message>
    <message>
        <source>Create &amp;Automatic Drum Track Pattern</source>
        <translation>Muster für Schlagzeugsp&amp;ur anlegen</translation>
    </message>
    <message>
        <source>Create staff</source>
        <translation>Notenzeile anlegen</translation>
    </message>
    <message>
        <source>Create the new view of the midi file
New MIDI View</source>
        <translation>Neue Ansicht der MIDI-Datei öffnen
Neue MIDI-Ansicht</translation>
    </message>
    <message>
        <source>Crescendo Properties</source>
        <translation>Eigenschaften des Crescendos</translation>
    </message>
    <message>
        <source>Crescendo</source>
        <translation>Crescendo</translation>
    </message>
    <message>
        <source>Crop selected area
Crop</source>
        <translation>Auf den ausgewählten Bereich zuschneiden
Zuschneiden</translation>
    </message>
    <message>
        <source>Cross-staff voicing</source>
        <translation>Stimmführung zwischen Notenzeilen</translation>
    </message>
    <message>
        <source>Crystal</source>
        <translation>Kristall</translation>
    </message>
    <message>
        <source>Cu&amp;t</source>
        <translation>&amp;Ausschneiden</translation>
    </message>
    <message>
        <source>Current lyric</source>
        <translation>Aktueller Liedtext</translation>
    </message>
    <message>
        <source>Custom Rhythmic Group</source>
        <translation>Eigene rhythmische Gruppe</translation>
    </message>
    <message>
        <source>Custom</source>
        <translation>Benutzerdefiniert</translation>
    </message>
    <message>
        <source>Cut Time</source>
        <translation>Alla breve</translation>
    </message>
    <message>
        <source>Cut the selection and put it on the Clipboard
Cut</source>
        <translation>Auswahl ausschneiden und in die Zwischenablage legen
Ausschneiden</translation>
    </message>
    <message>
        <source>Cut</source>
        <translation>Ausschneiden</translation>
    </message>
    <message>
        <source>Cymbal</source>
        <translation>Becken</translation>
    </message>
    <message>
        <source>D Major / B Minor</source>
        <translation>D-Dur / h-Moll</translation>
    </message>
    <message>
        <source>Da Capo Al Fine</source>
        <translation>Da Capo al Fine</translation>
    </message>
    <message>
        <source>Da Capo Al Segno</source>
        <translation>Da Capo al Segno</translation>
    </message>
    <message>
        <source>Da Capo al Coda</source>
        <translation>Da Capo al Coda</translation>
    </message>
    <message>
        <source>Da Capo</source>
        <translation>Da Capo</translation>
    </message>
    <message>
        <source>Dal Segno al Coda</source>
        <translation>Dal Segno al Coda</translation>
    </message>
    <message>
        <source>Dal Segno al Fine</source>
        <translation>Dal Segno al Fine</translation>
    </message>
    <message>
        <source>Dal Segno</source>
        <translation>Dal Segno</translation>
    </message>
    <message>
        <source>Db Major / Bb Minor</source>
        <translation>Des-Dur / b-Moll</translation>
    </message>
    <message>
        <source>Decrescendo Properties</source>
        <translation>Eigenschaften des Decrescendos</translation>
    </message>
    <message>
        <source>Decrescendo</source>
        <translation>Decrescendo</translation>
    </message>
    <message>
        <source>Deep Snare</source>
        <translation>Tiefe kleine Trommel</translation>
    </message>
    <message>
        <source>Default Centered</source>
        <translation>Mittig (Vorgabe)</translation>
    </message>
    <message>
        <source>Default Header Page</source>
        <translation>Titelseite (Vorgabe)</translation>
    </message>
    <message>
        <source>Default Left</source>
        <translation>Links (Vorgabe)</translation>
    </message>
    <message>
        <source>Default Note Head</source>
        <translation>Normaler Notenkopf</translation>
    </message>
    <message>
        <source>Default Right</source>
        <translation>Rechts (Vorgabe)</translation>
    </message>
    <message>
        <source>Default color</source>
        <translation>Grundfarbe</translation>
    </message>
    <message>
        <source>Default page orientation</source>
        <translation>Übliche Ausrichtung der Seite</translation>
    </message>
    <message>
        <source>Default page type</source>
        <translation>Übliches Papierformat</translation>
    </message>
    <message>
        <source>Default voices</source>
        <translation>Übliche Stimmen</translation>
    </message>
    <message>
        <source>Default</source>
        <translation>Vorgabe</translation>
    </message>
    <message>
        <source>Delete Pa&amp;ge</source>
        <translation>Seite lösc&amp;hen</translation>
    </message>
    <message>
        <source>Delete Track
Delete Track</source>
        <translation>Spur löschen
Spur löschen</translation>
    </message>
    <message>
        <source>Delete accelerando</source>
        <translation>Accelerando löschen</translation>
    </message>
    <message>
        <source>Delete arpeggio</source>
        <translation>Arpeggio löschen</translation>
    </message>
    <message>
        <source>Delete articulation</source>
        <translation>Artikulation löschen</translation>
    </message>
    <message>
        <source>Delete barline</source>
        <translation>Taktstrich löschen</translation>
    </message>
    <message>
        <source>Delete &amp;by Group	X</source>
        <translation>Zeichen l&amp;öschen	X</translation>
    </message>
    <message>
        <source>Delete clef</source>
        <translation>Schlüssel löschen</translation>
    </message>
    <message>
        <source>Delete crescendo</source>
        <translation>Crescendo löschen</translation>
    </message>
    <message>
        <source>Delete current page
Delete page</source>
        <translation>Aktuelle Seite löschen
Seite löschen</translation>
    </message>
    <message>
        <source>Delete decrescendo</source>
        <translation>Decrescendo löschen</translation>
    </message>
    <message>
        <source>Delete decelerando</source>
        <translation>Decelerando löschen</translation>
    </message>
    <message>
        <source>Delete expression</source>
        <translation>Vortragsbezeichnung löschen</translation>
    </message>
    <message>
        <source>Delete fermata</source>
        <translation>Fermate löschen</translation>
    </message>
    <message>
        <source>Delete glissando</source>
        <translation>Glissando löschen</translation>
    </message>
    <message>
        <source>Delete guitar chord</source>
        <translation>Gitarrenakkord löschen</translation>
    </message>
    <message>
        <source>Delete instrument</source>
        <translation>Instrument löschen</translation>
    </message>
    <message>
        <source>Delete jump symbol</source>
        <translation>Sprungzeichen löschen</translation>
    </message>
    <message>
        <source>Delete slur</source>
        <translation>Bindebogen löschen</translation>
    </message>
    <message>
        <source>Delete midi event</source>
        <translation>MIDI-Ereignis löschen</translation>
    </message>
    <message>
        <source>Delete multi-measure rest symbol</source>
        <translation>Mehrtaktige Pause löschen</translation>
    </message>
    <message>
        <source>Delete multiple tie</source>
        <translation>Haltebögen für Akkorde löschen</translation>
    </message>
    <message>
        <source>Delete notation object by group type
Delete by Group (X)</source>
        <translation>Notenzeichen nach Gruppen löschen
Zeichen löschen (X)</translation>
    </message>
    <message>
        <source>Delete note</source>
        <translation>Note löschen</translation>
    </message>
    <message>
        <source>Delete notehead</source>
        <translation>Notenkopf löschen</translation>
    </message>
    <message>
        <source>Delete ossia</source>
        <translation>Ossia löschen</translation>
    </message>
    <message>
        <source>Delete ottava alto</source>
        <translation>Oktavierung nach oben löschen</translation>
    </message>
    <message>
        <source>Delete ottava bassa</source>
        <translation>Oktavierung nach unten löschen</translation>
    </message>
    <message>
        <source>Delete part</source>
        <translation>Partiturteil löschen</translation>
    </message>
    <message>
        <source>Delete pedal</source>
        <translation>Pedal löschen</translation>
    </message>
    <message>
        <source>Delete rest</source>
        <translation>Pause löschen</translation>
    </message>
    <message>
        <source>Delete ritenuto</source>
        <translation>Ritenuto löschen</translation>
    </message>
    <message>
        <source>Delete selected articulations</source>
        <translation>Ausgewählte Artikulationen löschen</translation>
    </message>
    <message>
        <source>Delete selected articulations
Delete Selected Articulations</source>
        <translation>Ausgewählte Artikulationen löschen
Ausgewählte Artikulationen löschen</translation>
    </message>
    <message>
        <source>Delete selection</source>
        <translation>Auswahl löschen</translation>
    </message>
    <message>
        <source>Delete staff</source>
        <translation>Notenzeile löschen</translation>
    </message>
    <message>
        <source>Delete symbol</source>
        <translation>Zeichen löschen</translation>
    </message>
    <message>
        <source>Delete system</source>
        <translation>System löschen</translation>
    </message>
    <message>
        <source>Delete text</source>
        <translation>Text löschen</translation>
    </message>
    <message>
        <source>Delete tie</source>
        <translation>Haltebogen löschen</translation>
    </message>
    <message>
        <source>Delete tremolo</source>
        <translation>Tremolo löschen</translation>
    </message>
    <message>
        <source>Delete trill</source>
        <translation>Triller löschen</translation>
    </message>
    <message>
        <source>Delete tuplet</source>
        <translation>N-Tole löschen</translation>
    </message>
    <message>
        <source>Delete vertical event</source>
        <translation>Zeitpunkt löschen</translation>
    </message>
    <message>
        <source>Denominator</source>
        <translation>Nenner</translation>
    </message>
    <message>
        <source>Decelerando Properties</source>
        <translation>Eigenschaften des Decelerandos</translation>
    </message>
    <message>
        <source>Discard</source>
        <translation>Verwerfen</translation>
    </message>
    <message>
        <source>Display Rhythmic Errors</source>
        <translation>Rhythmische Fehler zeigen</translation>
    </message>
    <message>
        <source>Display full pages
Print Preview</source>
        <translation>Ganze Seiten zeigen
Druckvorschau</translation>
    </message>
    <message>
        <source>Display units</source>
        <translation>Einheiten der Anzeige</translation>
    </message>
    <message>
        <source>Distortion Guit.</source>
        <translation>E-Gitarre (verzerrt)</translation>
    </message>
    <message>
        <source>Do Not Show</source>
        <translation>Nicht zeigen</translation>
    </message>
    <message>
        <source>Do not display this dialog box in the future</source>
        <translation>Dieses Dialogfenster künftig nicht mehr anzeigen</translation>
    </message>
    <message>
        <source>Do not display this information in the future</source>
        <translation>Diesen Hinweis künftig nicht mehr anzeigen</translation>
    </message>
    <message>
        <source>Do not increase velocity.</source>
        <translation>Anschlag nicht verstärken.</translation>
    </message>
    <message>
        <source>Do not lengthen note duration.</source>
        <translation>Notendauer nicht verlängern.</translation>
    </message>
    <message>
        <source>Do not reduce tempo.</source>
        <translation>Tempo nicht verringern.</translation>
    </message>
    <message>
        <source>Do not shorten note duration.</source>
        <translation>Notendauer nicht verkürzen.</translation>
    </message>
    <message>
        <source>Do you want to remove the %s template?</source>
        <translation>Möchten Sie die Vorlage %s entfernen?</translation>
    </message>
    <message>
        <source>Doctor Solo</source>
        <translation>Doctor Solo</translation>
    </message>
    <message>
        <source>Document %1 has been modified since last saving.
Reload ?</source>
        <translation>Das Dokument %1 wurde seit dem letzten Speichern geändert.
Neu laden?</translation>
    </message>
    <message>
        <source>Document Page Setup</source>
        <translation>Seiteneinrichtung des Dokuments</translation>
    </message>
    <message>
        <source>Document Preferences</source>
        <translation>Dokumenteinstellungen</translation>
    </message>
    <message>
        <source>Document Preferences...</source>
        <translation>Dokumenteinstellungen...</translation>
    </message>
    <message>
        <source>Dot
Dot (D)</source>
        <translation>Punkt
Punkt (D)</translation>
    </message>
    <message>
        <source>Dotted</source>
        <translation>Gepunktet</translation>
    </message>
    <message>
        <source>Double Barline</source>
        <translation>Doppelter Taktstrich</translation>
    </message>
    <message>
        <source>Double Dot</source>
        <translation>Doppelpunkt</translation>
    </message>
    <message>
        <source>Double Flat</source>
        <translation>Doppel-Be</translation>
    </message>
    <message>
        <source>Double Repeat</source>
        <translation>Wiederholungsende und -anfang</translation>
    </message>
    <message>
        <source>Double Sharp</source>
        <translation>Doppelkreuz</translation>
    </message>
    <message>
        <source>Down Bow</source>
        <translation>Abstrich</translation>
    </message>
    <message>
        <source>Drag to move the play position
Position</source>
        <translation>Ziehen verschiebt die Wiedergabestelle
Stelle</translation>
    </message>
    <message>
        <source>Duplet</source>
        <translation>Duole</translation>
    </message>
    <message>
        <source>Duration</source>
        <translation>Dauer</translation>
    </message>
    <message>
        <source>Dynamic Marking Properties</source>
        <translation>Eigenschaften der Dynamikbezeichnung</translation>
    </message>
    <message>
        <source>Dynamic symbol properties</source>
        <translation>Eigenschaften des Dynamikzeichens</translation>
    </message>
    <message>
        <source>Dynamics properties</source>
        <translation>Eigenschaften der Dynamik</translation>
    </message>
    <message>
        <source>Dynamics</source>
        <translation>Dynamik</translation>
    </message>
    <message>
        <source>E Major / C# Minor</source>
        <translation>E-Dur / cis-Moll</translation>
    </message>
    <message>
        <source>E&amp;xit</source>
        <translation>&amp;Beenden</translation>
    </message>
    <message>
        <source>ENF View</source>
        <translation>Partitur</translation>
    </message>
    <message>
        <source>ENF page background</source>
        <translation>Hintergrund der Partiturseite</translation>
    </message>
    <message>
        <source>ERROR</source>
        <translation>FEHLER</translation>
    </message>
    <message>
        <source>Eb Major / C Minor</source>
        <translation>Es-Dur / c-Moll</translation>
    </message>
    <message>
        <source>Echo Bell</source>
        <translation>Echoglocke</translation>
    </message>
    <message>
        <source>Echo Drops</source>
        <translation>Echotropfen</translation>
    </message>
    <message>
        <source>Echo Pan</source>
        <translation>Echo Pan</translation>
    </message>
    <message>
        <source>Echo</source>
        <translation>Echo</translation>
    </message>
    <message>
        <source>Edit tempo</source>
        <translation>Tempo bearbeiten</translation>
    </message>
    <message>
        <source>Edit the shape or position of notation object
Nudge mode</source>
        <translation>Form und Lage von Notenzeichen ändern
Feinverschieben</translation>
    </message>
    <message>
        <source>Editing</source>
        <translation>Bearbeiten</translation>
    </message>
    <message>
        <source>Eighth Triplet</source>
        <translation>Achteltriole</translation>
    </message>
    <message>
        <source>Eighth</source>
        <translation>Achtel</translation>
    </message>
    <message>
        <source>Elec Bass 1</source>
        <translation>E-Bass 1</translation>
    </message>
    <message>
        <source>Elec Bass 2</source>
        <translation>E-Bass 2</translation>
    </message>
    <message>
        <source>Elec Gtr 1</source>
        <translation>E-Gitarre 1</translation>
    </message>
    <message>
        <source>Elec Gtr 2</source>
        <translation>E-Gitarre 2</translation>
    </message>
    <message>
        <source>Elec Gtr 3</source>
        <translation>E-Gitarre 3</translation>
    </message>
    <message>
        <source>Elec Org 1</source>
        <translation>E-Orgel 1</translation>
    </message>
    <message>
        <source>Elec Org 2</source>
        <translation>E-Orgel 2</translation>
    </message>
    <message>
        <source>Elec Org 3</source>
        <translation>E-Orgel 3</translation>
    </message>
    <message>
        <source>Elec Org 4</source>
        <translation>E-Orgel 4</translation>
    </message>
    <message>
        <source>Elec Perc 1</source>
        <translation>E-Perkussion 1</translation>
    </message>
    <message>
        <source>Elec Perc 2</source>
        <translation>E-Perkussion 2</translation>
    </message>
    <message>
        <source>Elec Piano 1</source>
        <translation>E-Piano 1</translation>
    </message>
    <message>
        <source>Elec Piano 2</source>
        <translation>E-Piano 2</translation>
    </message>
    <message>
        <source>Elec Piano 3</source>
        <translation>E-Piano 3</translation>
    </message>
    <message>
        <source>Elec Piano 4</source>
        <translation>E-Piano 4</translation>
    </message>
    <message>
        <source>Electric Snare</source>
        <translation>Elektr. kleine Trommel</translation>
    </message>
    <message>
        <source>Empty Diamond Note Head</source>
        <translation>Notenkopf: leere Raute</translation>
    </message>
    <message>
        <source>Empty Triangle Note Head</source>
        <translation>Notenkopf: leeres Dreieck</translation>
    </message>
    <message>
        <source>End of System Exclusive</source>
        <translation>Ende von SysEx</translation>
    </message>
    <message>
        <source>End of alternative repetition</source>
        <translation>Ende einer Wiederholungsklammer</translation>
    </message>
    <message>
        <source>Ending Barline</source>
        <translation>Schlussstrich</translation>
    </message>
    <message>
        <source>Ending:</source>
        <translation>Ende:</translation>
    </message>
    <message>
        <source>Engl Horn</source>
        <translation>Englischhorn</translation>
    </message>
    <message>
        <source>English Horn</source>
        <translation>Englischhorn</translation>
    </message>
    <message>
        <source>Erase the selection
Delete</source>
        <translation>Auswahl löschen
Löschen</translation>
    </message>
    <message>
        <source>Error Measures</source>
        <translation>Fehlerhafte Takte</translation>
    </message>
    <message>
        <source>Error at part %1 (%2)</source>
        <translation>Fehler in Notenzeile %1 (%2)</translation>
    </message>
    <message>
        <source>Error while opening MIDI file</source>
        <translation>Die MIDI-Datei lässt sich nicht öffnen</translation>
    </message>
    <message>
        <source>Error</source>
        <translation>Fehler</translation>
    </message>
    <message>
        <source>Event delta-time too big, track droped</source>
        <translation>Der Zeitabstand eines Ereignisses ist zu groß, die Spur wurde verworfen</translation>
    </message>
    <message>
        <source>Every measure</source>
        <translation>Jeder Takt</translation>
    </message>
    <message>
        <source>Every staff</source>
        <translation>Jede Notenzeile</translation>
    </message>
    <message>
        <source>Every</source>
        <translation>Alle</translation>
    </message>
    <message>
        <source>Expression</source>
        <translation>Vortragsbezeichnung</translation>
    </message>
    <message>
        <source>Extend duration:</source>
        <translation>Dauer verlängern:</translation>
    </message>
    <message>
        <source>F Major / D Minor</source>
        <translation>F-Dur / d-Moll</translation>
    </message>
    <message>
        <source>F# Major / D# Minor</source>
        <translation>Fis-Dur / dis-Moll</translation>
    </message>
    <message>
        <source>Facing with Header Page</source>
        <translation>Doppelseiten mit Titelseite</translation>
    </message>
    <message>
        <source>Facing</source>
        <translation>Doppelseiten</translation>
    </message>
    <message>
        <source>Fantasia</source>
        <translation>Fantasia</translation>
    </message>
    <message>
        <source>Fantasy</source>
        <translation>Fantasie</translation>
    </message>
    <message>
        <source>Fermata</source>
        <translation>Fermate</translation>
    </message>
    <message>
        <source>Ff.</source>
        <translation>Teilb.</translation>
    </message>
    <message>
        <source>Fiddle</source>
        <translation>Fiedel</translation>
    </message>
    <message>
        <source>File corrupted</source>
        <translation>Datei beschädigt</translation>
    </message>
    <message>
        <source>File was not found</source>
        <translation>Die Datei wurde nicht gefunden</translation>
    </message>
    <message>
        <source>Fine</source>
        <translation>Fine</translation>
    </message>
    <message>
        <source>Fingered Bass</source>
        <translation>E-Bass (gezupft)</translation>
    </message>
    <message>
        <source>Fit page height</source>
        <translation>Seitenhöhe</translation>
    </message>
    <message>
        <source>Fit page width</source>
        <translation>Seitenbreite</translation>
    </message>
    <message>
        <source>Flat</source>
        <comment>line</comment>
        <translation>Waagerecht</translation>
    </message>
    <message>
        <source>Flat</source>
        <translation>Be</translation>
    </message>
    <message>
        <source>Flip selected stems</source>
        <translation>Ausgewählte Hälse umkehren</translation>
    </message>
    <message>
        <source>Flute 2</source>
        <translation>Querflöte 2</translation>
    </message>
    <message>
        <source>Flute</source>
        <translation>Querflöte</translation>
    </message>
    <message>
        <source>Font name:</source>
        <translation>Schriftart:</translation>
    </message>
    <message>
        <source>Format Score
Format Score</source>
        <translation>Partitur formatieren
Partitur formatieren</translation>
    </message>
    <message>
        <source>Format score</source>
        <translation>Partitur formatieren</translation>
    </message>
    <message>
        <source>Forte</source>
        <translation>Forte</translation>
    </message>
    <message>
        <source>Fortepiano</source>
        <translation>Fortepiano</translation>
    </message>
    <message>
        <source>Fortissimo</source>
        <translation>Fortissimo</translation>
    </message>
    <message>
        <source>Fr Horn 1</source>
        <translation>Waldhorn 1</translation>
    </message>
    <message>
        <source>Fr Horn 2</source>
        <translation>Waldhorn 2</translation>
    </message>
    <message>
        <source>Fr.</source>
        <translation>Bild</translation>
    </message>
    <message>
        <source>French Horn</source>
        <translation>Waldhorn</translation>
    </message>
    <message>
        <source>Fretboard only</source>
        <translation>Nur Griffbild</translation>
    </message>
    <message>
        <source>Fretless 1</source>
        <translation>Bundloser Bass 1</translation>
    </message>
    <message>
        <source>Fretless 2</source>
        <translation>Bundloser Bass 2</translation>
    </message>
    <message>
        <source>Fretless Bass</source>
        <translation>Bundloser Bass</translation>
    </message>
    <message>
        <source>From Recognition</source>
        <translation>Wie erkannt</translation>
    </message>
    <message>
        <source>Front Page</source>
        <translation>Titelseite</translation>
    </message>
    <message>
        <source>Full Diamond Note Head</source>
        <translation>Notenkopf: gefüllte Raute</translation>
    </message>
    <message>
        <source>Full Triangle Note Head</source>
        <translation>Notenkopf: gefülltes Dreieck</translation>
    </message>
    <message>
        <source>Funny Vox</source>
        <translation>Komische Stimme</translation>
    </message>
    <message>
        <source>G Major / E Minor</source>
        <translation>G-Dur / e-Moll</translation>
    </message>
    <message>
        <source>Gb Major / Eb Minor</source>
        <translation>Ges-Dur / es-Moll</translation>
    </message>
    <message>
        <source>General Midi Drums</source>
        <translation>General-MIDI-Schlagzeug</translation>
    </message>
    <message>
        <source>General Midi</source>
        <translation>General MIDI</translation>
    </message>
    <message>
        <source>General</source>
        <translation>Allgemein</translation>
    </message>
    <message>
        <source>GeneralUser GS</source>
        <translation>GeneralUser GS</translation>
    </message>
    <message>
        <source>Generic error occured</source>
        <translation>Ein allgemeiner Fehler ist aufgetreten</translation>
    </message>
    <message>
        <source>Generic error occurred</source>
        <translation>Ein allgemeiner Fehler ist aufgetreten</translation>
    </message>
    <message>
        <source>Get systems: Not enough memory.</source>
        <translation>Systeme ermitteln: zu wenig Speicher.</translation>
    </message>
    <message>
        <source>Glasses</source>
        <translation>Gläser</translation>
    </message>
    <message>
        <source>Glissando</source>
        <translation>Glissando</translation>
    </message>
    <message>
        <source>Glock</source>
        <translation>Glockenspiel</translation>
    </message>
    <message>
        <source>Glockenspiel</source>
        <translation>Glockenspiel</translation>
    </message>
    <message>
        <source>Go To...</source>
        <translation>Gehe zu...</translation>
    </message>
    <message>
        <source>Goblin</source>
        <translation>Kobold</translation>
    </message>
    <message>
        <source>Grace note</source>
        <translation>Vorschlagsnote</translation>
    </message>
    <message>
        <source>Grand Piano</source>
        <translation>Flügel</translation>
    </message>
    <message>
        <source>Graphical Controllers in Filled View
Filled View</source>
        <translation>Grafische Regler als Flächen
Flächen</translation>
    </message>
    <message>
        <source>Graphical Controllers in Line View
Line View</source>
        <translation>Grafische Regler als Linien
Linien</translation>
    </message>
    <message>
        <source>Graphical Controllers in background
Background</source>
        <translation>Grafische Regler im Hintergrund
Hintergrund</translation>
    </message>
    <message>
        <source>Graphical Controllers invisible
Invisible</source>
        <translation>Grafische Regler ausblenden
Unsichtbar</translation>
    </message>
    <message>
        <source>Gt. Harmonics</source>
        <translation>Gitarrenflageolett</translation>
    </message>
    <message>
        <source>Guit. Fret Noise</source>
        <translation>Griffgeräusch</translation>
    </message>
    <message>
        <source>Guitar 1</source>
        <translation>Gitarre 1</translation>
    </message>
    <message>
        <source>Guitar 2</source>
        <translation>Gitarre 2</translation>
    </message>
    <message>
        <source>Guitar chord</source>
        <translation>Gitarrenakkord</translation>
    </message>
    <message>
        <source>Guitar chords scale (in %)</source>
        <translation>Größe der Gitarrenakkorde (in %)</translation>
    </message>
    <message>
        <source>Gun Shot</source>
        <translation>Schuss</translation>
    </message>
    <message>
        <source>HINTS

1. All ENF objects entered in this mode become hidden.
2. To change hidden symbols color choose Edit-&gt;Program Preferences-&gt;Color settings 
 from menu.</source>
        <translation>HINWEISE

1. Alle Zeichen, die in diesem Modus eingefügt werden, sind verborgen.
2. Die Farbe verborgener Zeichen ändern Sie im Menü unter
Bearbeiten &gt; Programmeinstellungen &gt; Farbeinstellungen.</translation>
    </message>
    <message>
        <source>Hairpin Properties</source>
        <translation>Eigenschaften der Gabel</translation>
    </message>
    <message>
        <source>Half</source>
        <translation>Halbe</translation>
    </message>
    <message>
        <source>Half-beam direction</source>
        <translation>Richtung des Halbbalkens</translation>
    </message>
    <message>
        <source>Halo Pad</source>
        <translation>Halo Pad</translation>
    </message>
    <message>
        <source>Hammond Organ</source>
        <translation>Hammondorgel</translation>
    </message>
    <message>
        <source>Hand Clap</source>
        <translation>Händeklatschen</translation>
    </message>
    <message>
        <source>Hand tool
Hand</source>
        <translation>Hand
Hand</translation>
    </message>
    <message>
        <source>Harmo Pan</source>
        <translation>Harmo Pan</translation>
    </message>
    <message>
        <source>Harmonica</source>
        <translation>Mundharmonika</translation>
    </message>
    <message>
        <source>Harp 1</source>
        <translation>Harfe 1</translation>
    </message>
    <message>
        <source>Harp 2</source>
        <translation>Harfe 2</translation>
    </message>
    <message>
        <source>Harp</source>
        <translation>Harfe</translation>
    </message>
    <message>
        <source>Harpsi 1</source>
        <translation>Cembalo 1</translation>
    </message>
    <message>
        <source>Harpsi 2</source>
        <translation>Cembalo 2</translation>
    </message>
    <message>
        <source>Harpsi 3</source>
        <translation>Cembalo 3</translation>
    </message>
    <message>
        <source>Harpsichord</source>
        <translation>Cembalo</translation>
    </message>
    <message>
        <source>Helicopter</source>
        <translation>Hubschrauber</translation>
    </message>
    <message>
        <source>Hi Bongo</source>
        <translation>Hohes Bongo</translation>
    </message>
    <message>
        <source>Hi Mid Tom</source>
        <translation>Hochmittleres Tom</translation>
    </message>
    <message>
        <source>Hi Wood Block</source>
        <translation>Hoher Holzblock</translation>
    </message>
    <message>
        <source>Hidden Symbols Mode
Hidden Symbols</source>
        <translation>Modus für verborgene Zeichen
Verborgene Zeichen</translation>
    </message>
    <message>
        <source>Hidden symbol</source>
        <translation>Verborgenes Zeichen</translation>
    </message>
    <message>
        <source>High Agogo</source>
        <translation>Hohes Agogo</translation>
    </message>
    <message>
        <source>High Floor Tom</source>
        <translation>Hohes Stand-Tom</translation>
    </message>
    <message>
        <source>High Timbale</source>
        <translation>Hohe Timbale</translation>
    </message>
    <message>
        <source>High Tom</source>
        <translation>Hohes Tom</translation>
    </message>
    <message>
        <source>Highlighted Vert. Event</source>
        <translation>Hervorgehobener Zeitpunkt</translation>
    </message>
    <message>
        <source>Highlighted</source>
        <translation>Hervorgehoben</translation>
    </message>
    <message>
        <source>Honky-tonk</source>
        <translation>Honky-tonk-Klavier</translation>
    </message>
    <message>
        <source>Honkytonk</source>
        <translation>Honky-tonk-Klavier</translation>
    </message>
    <message>
        <source>Horizontal position:</source>
        <translation>Lage waagerecht:</translation>
    </message>
    <message>
        <source>Horizontal</source>
        <translation>Waagerecht</translation>
    </message>
    <message>
        <source>Hr.</source>
        <translation>Std.</translation>
    </message>
    <message>
        <source>I&amp;nstruments...</source>
        <translation>I&amp;nstrumentvorlagen...</translation>
    </message>
    <message>
        <source>Ice Rain</source>
        <translation>Eisregen</translation>
    </message>
    <message>
        <source>If checked then all views show the same time range</source>
        <translation>Alle Ansichten zeigen denselben Zeitabschnitt</translation>
    </message>
    <message>
        <source>Ignore</source>
        <translation>Ignorieren</translation>
    </message>
    <message>
        <source>Image &amp;Information...</source>
        <translation>Bild&amp;information...</translation>
    </message>
    <message>
        <source>Image Editor</source>
        <translation>Bildeditor</translation>
    </message>
    <message>
        <source>Image Recognition</source>
        <translation>Notenerkennung</translation>
    </message>
    <message>
        <source>Image page background</source>
        <translation>Hintergrund der Bildseite</translation>
    </message>
    <message>
        <source>Import &amp;MIDI File...</source>
        <translation>MIDI-Datei i&amp;mportieren...</translation>
    </message>
    <message>
        <source>ImproveEnds
lock small proj. buff</source>
        <translation>Zeilenenden verbessern:
kein Zugriff auf den kleinen Projektionspuffer</translation>
    </message>
    <message>
        <source>Incorrect file version</source>
        <translation>Falsche Dateiversion</translation>
    </message>
    <message>
        <source>Increase velocity of associated note.</source>
        <translation>Anschlag der zugehörigen Note verstärken.</translation>
    </message>
    <message>
        <source>Initializing scanner ...</source>
        <translation>Scanner wird vorbereitet ...</translation>
    </message>
    <message>
        <source>Insert Clipboard contents
Paste</source>
        <translation>Inhalt der Zwischenablage einfügen
Einfügen</translation>
    </message>
    <message>
        <source>Insert above</source>
        <translation>Darüber einfügen</translation>
    </message>
    <message>
        <source>Insert accelerando</source>
        <translation>Accelerando einfügen</translation>
    </message>
    <message>
        <source>Insert accidental</source>
        <translation>Vorzeichen einfügen</translation>
    </message>
    <message>
        <source>Insert after</source>
        <translation>Dahinter einfügen</translation>
    </message>
    <message>
        <source>Insert alt repeat</source>
        <translation>Wiederholungsklammer einfügen</translation>
    </message>
    <message>
        <source>Insert arpeggio</source>
        <translation>Arpeggio einfügen</translation>
    </message>
    <message>
        <source>Insert barline</source>
        <translation>Taktstrich einfügen</translation>
    </message>
    <message>
        <source>Insert before</source>
        <translation>Davor einfügen</translation>
    </message>
    <message>
        <source>Insert below</source>
        <translation>Darunter einfügen</translation>
    </message>
    <message>
        <source>Insert breath mark</source>
        <translation>Atemzeichen einfügen</translation>
    </message>
    <message>
        <source>Insert clef</source>
        <translation>Schlüssel einfügen</translation>
    </message>
    <message>
        <source>Insert clipboard contents in not standard way
Paste Special</source>
        <translation>Inhalt der Zwischenablage auf besondere Weise einfügen
Inhalte einfügen</translation>
    </message>
    <message>
        <source>Insert crescendo</source>
        <translation>Crescendo einfügen</translation>
    </message>
    <message>
        <source>Insert decrescendo</source>
        <translation>Decrescendo einfügen</translation>
    </message>
    <message>
        <source>Insert decelerando</source>
        <translation>Decelerando einfügen</translation>
    </message>
    <message>
        <source>Insert expression</source>
        <translation>Vortragsbezeichnung einfügen</translation>
    </message>
    <message>
        <source>Insert fermata</source>
        <translation>Fermate einfügen</translation>
    </message>
    <message>
        <source>Insert glissando</source>
        <translation>Glissando einfügen</translation>
    </message>
    <message>
        <source>Insert guitar chord</source>
        <translation>Gitarrenakkord einfügen</translation>
    </message>
    <message>
        <source>Insert instrument</source>
        <translation>Instrument einfügen</translation>
    </message>
    <message>
        <source>Insert jump symbol</source>
        <translation>Sprungzeichen einfügen</translation>
    </message>
    <message>
        <source>Insert slur</source>
        <translation>Bindebogen einfügen</translation>
    </message>
    <message>
        <source>Insert midi event</source>
        <translation>MIDI-Ereignis einfügen</translation>
    </message>
    <message>
        <source>Insert multi-measure rest symbol</source>
        <translation>Mehrtaktige Pause einfügen</translation>
    </message>
    <message>
        <source>Insert multiple tie</source>
        <translation>Haltebögen für Akkorde einfügen</translation>
    </message>
    <message>
        <source>Insert notation object
Insert (C)</source>
        <translation>Notenzeichen eingeben
Zeichen eingeben (C)</translation>
    </message>
    <message>
        <source>Insert note</source>
        <translation>Note einfügen</translation>
    </message>
    <message>
        <source>Insert ossia</source>
        <translation>Ossia einfügen</translation>
    </message>
    <message>
        <source>Insert ottava alto</source>
        <translation>Oktavierung nach oben einfügen</translation>
    </message>
    <message>
        <source>Insert ottava bassa</source>
        <translation>Oktavierung nach unten einfügen</translation>
    </message>
    <message>
        <source>Insert part before current
Insert part before</source>
        <translation>Partiturteil vor diesem einfügen
Partiturteil davor einfügen</translation>
    </message>
    <message>
        <source>Insert part after current
Insert part after</source>
        <translation>Partiturteil hinter diesem einfügen
Partiturteil dahinter einfügen</translation>
    </message>
    <message>
        <source>Insert part system current
Insert system above</source>
        <translation>System an dieser Stelle einfügen
System darüber einfügen</translation>
    </message>
    <message>
        <source>Insert part</source>
        <translation>Partiturteil einfügen</translation>
    </message>
    <message>
        <source>Insert pedal</source>
        <translation>Pedal einfügen</translation>
    </message>
    <message>
        <source>Insert rehearsal number</source>
        <translation>Studierzeichen einfügen</translation>
    </message>
    <message>
        <source>Insert rest</source>
        <translation>Pause einfügen</translation>
    </message>
    <message>
        <source>Insert ritenuto</source>
        <translation>Ritenuto einfügen</translation>
    </message>
    <message>
        <source>Insert staff</source>
        <translation>Notenzeile einfügen</translation>
    </message>
    <message>
        <source>Insert staff
Insert staff</source>
        <translation>Notenzeile einfügen
Notenzeile einfügen</translation>
    </message>
    <message>
        <source>Insert system</source>
        <translation>System einfügen</translation>
    </message>
    <message>
        <source>Insert tempo mark</source>
        <translation>Tempoangabe einfügen</translation>
    </message>
    <message>
        <source>Insert text</source>
        <translation>Text einfügen</translation>
    </message>
    <message>
        <source>Insert tie</source>
        <translation>Haltebogen einfügen</translation>
    </message>
    <message>
        <source>Insert tremolo</source>
        <translation>Tremolo einfügen</translation>
    </message>
    <message>
        <source>Insert trill</source>
        <translation>Triller einfügen</translation>
    </message>
    <message>
        <source>Insert tuplet</source>
        <translation>N-Tole einfügen</translation>
    </message>
    <message>
        <source>Insert...</source>
        <translation>Einfügen...</translation>
    </message>
    <message>
        <source>Inside Bracket</source>
        <translation>In der Klammer</translation>
    </message>
    <message>
        <source>Inside</source>
        <translation>Innen</translation>
    </message>
    <message>
        <source>Instrument</source>
        <translation>Instrument</translation>
    </message>
    <message>
        <source>Invert image
Invert</source>
        <translation>Bild umkehren
Umkehren</translation>
    </message>
    <message>
        <source>Inverted Mordent</source>
        <translation>Mordent</translation>
    </message>
    <message>
        <source>It appears you are adding %s to groups of %i symbols containing %s.

Do you want to apply this tuplet to similar beamed groupings?</source>
        <translation>Sie fügen anscheinend %s in Gruppen aus %i Zeichen ein, nämlich %s.

Möchten Sie das auch bei ähnlichen Balkengruppen tun?</translation>
    </message>
    <message>
        <source>Italic</source>
        <translation>Kursiv</translation>
    </message>
    <message>
        <source>Item has no parent.</source>
        <translation>Das Element hat kein übergeordnetes Element.</translation>
    </message>
    <message>
        <source>Item is derived from item which has been removed.<byte value="xd"/>
</source>
        <translation>Das Element stammt von einem Element, das entfernt wurde.<byte value="xd"/>
</translation>
    </message>
    <message>
        <source>Item is new (inserted by user).<byte value="xd"/>
</source>
        <translation>Das Element ist neu (vom Benutzer eingefügt).<byte value="xd"/>
</translation>
    </message>
    <message>
        <source>Item is original.<byte value="xd"/>
</source>
        <translation>Das Element ist unverändert.<byte value="xd"/>
</translation>
    </message>
    <message>
        <source>Jazz Guit.</source>
        <translation>Jazzgitarre</translation>
    </message>
    <message>
        <source>Join selected stems
Vertical alignment</source>
        <translation>Ausgewählte Hälse verbinden
Untereinander ausrichten</translation>
    </message>
    <message>
        <source>Jukebox...</source>
        <translation>Jukebox...</translation>
    </message>
    <message>
        <source>Jump to the beginning
To beginning</source>
        <translation>Zum Anfang springen
Zum Anfang</translation>
    </message>
    <message>
        <source>Jungle Tune</source>
        <translation>Dschungelmelodie</translation>
    </message>
    <message>
        <source>Karaoke settings</source>
        <translation>Karaoke-Einstellungen</translation>
    </message>
    <message>
        <source>Keep Overlay</source>
        <translation>Überlagerung behalten</translation>
    </message>
    <message>
        <source>Keep Playback Console open</source>
        <translation>Wiedergabekonsole offen lassen</translation>
    </message>
    <message>
        <source>Key</source>
        <translation>Taste</translation>
    </message>
    <message>
        <source>Koto</source>
        <translation>Koto</translation>
    </message>
    <message>
        <source>LSB</source>
        <translation>LSB</translation>
    </message>
    <message>
        <source>Landscape</source>
        <translation>Querformat</translation>
    </message>
    <message>
        <source>Lar&amp;gest</source>
        <translation>Am g&amp;rößten</translation>
    </message>
    <message>
        <source>Larger</source>
        <translation>Größer</translation>
    </message>
    <message>
        <source>Largest System Found = %i part(s) found in %i systems<byte value="xd"/>
</source>
        <translation>Größtes System = %i Notenzeile(n) in %i Systemen<byte value="xd"/>
</translation>
    </message>
    <message>
        <source>Largest System Found = %i part(s) found in 1 system on Page %i<byte value="xd"/>
</source>
        <translation>Größtes System = %i Notenzeile(n) in 1 System auf Seite %i<byte value="xd"/>
</translation>
    </message>
    <message>
        <source>Largest</source>
        <translation>Am größten</translation>
    </message>
    <message>
        <source>Largo</source>
        <translation>Largo</translation>
    </message>
    <message>
        <source>Launch Unify Score after Recognition</source>
        <translation>Partitur nach der Erkennung vereinheitlichen</translation>
    </message>
    <message>
        <source>Leave Articulations
(For playback)</source>
        <translation>Artikulationen behalten
(zum Abspielen)</translation>
    </message>
    <message>
        <source>Left Beam</source>
        <translation>Balken nach links</translation>
    </message>
    <message>
        <source>Left Page</source>
        <translation>Linke Seite</translation>
    </message>
    <message>
        <source>Left Repeat</source>
        <translation>Wiederholungsanfang</translation>
    </message>
    <message>
        <source>Left</source>
        <translation>Links</translation>
    </message>
    <message>
        <source>Legal (8.5 x 14 in.)</source>
        <translation>Legal (8,5 x 14 Zoll)</translation>
    </message>
    <message>
        <source>Slur
Slur</source>
        <translation>Bindebogen
Bindebogen</translation>
    </message>
    <message>
        <source>Lengthen note duration of associated note.</source>
        <translation>Dauer der zugehörigen Note verlängern.</translation>
    </message>
    <message>
        <source>Lento</source>
        <translation>Lento</translation>
    </message>
    <message>
        <source>Letter (8.5 x 11 in.)</source>
        <translation>Letter (8,5 x 11 Zoll)</translation>
    </message>
    <message>
        <source>Li&amp;ne</source>
        <translation>&amp;Linie</translation>
    </message>
    <message>
        <source>Light leaking into the margins of scanned music and brackets that are cut off are the most likely causes of systems that are incorrectly joined or split.
Press Open Image Editor to repair the scanned pages before you recognize them again, or Open Super System to correct the parts of the systems.</source>
        <translation>Licht an den Rändern des Scans und abgeschnittene Klammern sind die häufigsten Gründe, warum Systeme falsch verbunden oder getrennt werden.
Mit „Bildeditor öffnen“ bessern Sie die gescannten Seiten aus, bevor Sie sie neu erkennen lassen. Mit „Systemmanager öffnen“ berichtigen Sie die Notenzeilen der Systeme.</translation>
    </message>
    <message>
        <source>Line style:</source>
        <translation>Linienart:</translation>
    </message>
    <message>
        <source>Line tool
Line</source>
        <translation>Linienwerkzeug
Linie</translation>
    </message>
    <message>
        <source>Line width
Line Width</source>
        <translation>Linienstärke
Linienstärke</translation>
    </message>
    <message>
        <source>Line/Staff Spacing...</source>
        <translation>Linien- und Zeilenabstände...</translation>
    </message>
    <message>
        <source>Loading file
%s
please wait...</source>
        <translation>Datei
%s
wird geladen, bitte warten...</translation>
    </message>
    <message>
        <source>Lock to Time Signature</source>
        <translation>An die Taktart binden</translation>
    </message>
    <message>
        <source>Lock to Time Signature:</source>
        <translation>Länge der Takte:</translation>
    </message>
    <message>
        <source>Long Guiro</source>
        <translation>Langer Guiro</translation>
    </message>
    <message>
        <source>Long View</source>
        <translation>Endlosansicht</translation>
    </message>
    <message>
        <source>Long Whistle</source>
        <translation>Langer Pfiff</translation>
    </message>
    <message>
        <source>Long tonality chord names</source>
        <translation>Lange Akkordnamen für Dur und Moll</translation>
    </message>
    <message>
        <source>Loose Leaf with Header Page</source>
        <translation>Einzelblätter mit Titelseite</translation>
    </message>
    <message>
        <source>Loose Leaf</source>
        <translation>Einzelblätter</translation>
    </message>
    <message>
        <source>Low Agogo</source>
        <translation>Tiefes Agogo</translation>
    </message>
    <message>
        <source>Low Bongo</source>
        <translation>Tiefes Bongo</translation>
    </message>
    <message>
        <source>Low Conga</source>
        <translation>Tiefe Conga</translation>
    </message>
    <message>
        <source>Low Floor Tom</source>
        <translation>Tiefes Stand-Tom</translation>
    </message>
    <message>
        <source>Low Mid Tom</source>
        <translation>Tiefmittleres Tom</translation>
    </message>
    <message>
        <source>Low Timbale</source>
        <translation>Tiefe Timbale</translation>
    </message>
    <message>
        <source>Low Tom</source>
        <translation>Tiefes Tom</translation>
    </message>
    <message>
        <source>Low Wood Block</source>
        <translation>Tiefer Holzblock</translation>
    </message>
    <message>
        <source>Lyric Appearance</source>
        <translation>Aussehen des Liedtexts</translation>
    </message>
    <message>
        <source>Lyric text</source>
        <translation>Liedtext</translation>
    </message>
    <message>
        <source>Lyric</source>
        <translation>Liedtext</translation>
    </message>
    <message>
        <source>Lyric
Lyric (Shift+L)</source>
        <translation>Liedtext
Liedtext (Umschalt+L)</translation>
    </message>
    <message>
        <source>M&amp;IDI Views</source>
        <translation>&amp;MIDI-Ansichten</translation>
    </message>
    <message>
        <source>MESSAGE</source>
        <translation>MELDUNG</translation>
    </message>
    <message>
        <source>MIDI File does not exist.</source>
        <translation>Die MIDI-Datei ist nicht vorhanden</translation>
    </message>
    <message>
        <source>MIDI Instrument defaults</source>
        <translation>Vorgaben für MIDI-Instrumente</translation>
    </message>
    <message>
        <source>MIDI Panic</source>
        <translation>MIDI-Panik</translation>
    </message>
    <message>
        <source>MIDI clocks</source>
        <translation>MIDI-Clocks</translation>
    </message>
    <message>
        <source>MIDI file</source>
        <translation>MIDI-Datei</translation>
    </message>
    <message>
        <source>MIDI to Score converting.
Please wait...</source>
        <translation>MIDI wird in eine Partitur umgewandelt.
Bitte warten...</translation>
    </message>
    <message>
        <source>MP3 Export</source>
        <translation>MP3-Export</translation>
    </message>
    <message>
        <source>MSB</source>
        <translation>MSB</translation>
    </message>
    <message>
        <source>MT32</source>
        <translation>MT32</translation>
    </message>
    <message>
        <source>Maracas</source>
        <translation>Maracas</translation>
    </message>
    <message>
        <source>Margins</source>
        <translation>Ränder</translation>
    </message>
    <message>
        <source>Marimba</source>
        <translation>Marimba</translation>
    </message>
    <message>
        <source>Measure Numbers</source>
        <translation>Taktnummern</translation>
    </message>
    <message>
        <source>Measure numbers</source>
        <translation>Taktnummern</translation>
    </message>
    <message>
        <source>Medium</source>
        <translation>Mittel</translation>
    </message>
    <message>
        <source>Melodic Tom</source>
        <translation>Melodisches Tom</translation>
    </message>
    <message>
        <source>Memory</source>
        <translation>Speicher</translation>
    </message>
    <message>
        <source>Merge systems</source>
        <translation>Systeme verbinden</translation>
    </message>
    <message>
        <source>Meta Event</source>
        <translation>Meta-Ereignis</translation>
    </message>
    <message>
        <source>Metal Pad</source>
        <translation>Metallischer Teppich</translation>
    </message>
    <message>
        <source>Metronome Mark</source>
        <translation>Metronomangabe</translation>
    </message>
    <message>
        <source>Metronome Se&amp;ttings...</source>
        <translation>Metronom e&amp;instellen...</translation>
    </message>
    <message>
        <source>Mezzoforte</source>
        <translation>Mezzoforte</translation>
    </message>
    <message>
        <source>Mezzopiano</source>
        <translation>Mezzopiano</translation>
    </message>
    <message>
        <source>Mezzosoprano Clef</source>
        <translation>Mezzosopranschlüssel</translation>
    </message>
    <message>
        <source>Middle Beam</source>
        <translation>Balken nach beiden Seiten</translation>
    </message>
    <message>
        <source>Middle</source>
        <translation>Mitte</translation>
    </message>
    <message>
        <source>Midi devices</source>
        <translation>Wiedergabe einrichten</translation>
    </message>
    <message>
        <source>Midi writing</source>
        <translation>MIDI schreiben</translation>
    </message>
    <message>
        <source>Midi</source>
        <translation>MIDI</translation>
    </message>
    <message>
        <source>Min.</source>
        <translation>Min.</translation>
    </message>
    <message>
        <source>Mini Conso&amp;le</source>
        <translation>Minik&amp;onsole</translation>
    </message>
    <message>
        <source>Minimize reformating</source>
        <translation>So wenig wie möglich neu umbrechen</translation>
    </message>
    <message>
        <source>Mixing of voices from different sources is impossible.</source>
        <translation>Stimmen verschiedener Herkunft lassen sich nicht mischen.</translation>
    </message>
    <message>
        <source>Modify Page structures
Page Setup</source>
        <translation>Aufbau der Seiten ändern
Seite einrichten</translation>
    </message>
    <message>
        <source>Modify System Description
System Manager</source>
        <translation>Aufbau der Systeme ändern
Systemmanager</translation>
    </message>
    <message>
        <source>Modify Voices structures
Instruments</source>
        <translation>Instrumente ändern, unter denen Notenzeilen wählen
Instrumentvorlagen</translation>
    </message>
    <message>
        <source>Modify start time and velocity randomly</source>
        <translation>Beginn und Anschlag zufällig verändern</translation>
    </message>
    <message>
        <source>Mordent accidental:</source>
        <translation>Vorzeichen der Verzierung:</translation>
    </message>
    <message>
        <source>Mordent</source>
        <translation>Pralltriller</translation>
    </message>
    <message>
        <source>More redo actions
Redo List</source>
        <translation>Weitere Schritte wiederherstellen
Wiederherstellen-Liste</translation>
    </message>
    <message>
        <source>More undo actions
Undo List</source>
        <translation>Weitere Schritte rückgängig machen
Rückgängig-Liste</translation>
    </message>
    <message>
        <source>Move note pitch/time</source>
        <translation>Tonhöhe/Zeit der Note verschieben</translation>
    </message>
    <message>
        <source>Multimeasure rests</source>
        <translation>Mehrtaktige Pausen</translation>
    </message>
    <message>
        <source>Multiple Tie
Multiple Tie</source>
        <translation>Haltebögen für Akkorde
Haltebögen für Akkorde</translation>
    </message>
    <message>
        <source>Multiple-measure Rest</source>
        <translation>Mehrtaktige Pause</translation>
    </message>
    <message>
        <source>Music Box</source>
        <translation>Spieldose</translation>
    </message>
    <message>
        <source>Mute Cuica</source>
        <translation>Cuica gedämpft</translation>
    </message>
    <message>
        <source>Mute Hi Conga</source>
        <translation>Hohe Conga gedämpft</translation>
    </message>
    <message>
        <source>Mute Triangle</source>
        <translation>Triangel gedämpft</translation>
    </message>
    <message>
        <source>Muted Guit.</source>
        <translation>E-Gitarre (gedämpft)</translation>
    </message>
    <message>
        <source>Muted Trumpet1</source>
        <translation>Gedämpfte Trompete</translation>
    </message>
    <message>
        <source>Names and abbreviations</source>
        <translation>Namen und Abkürzungen</translation>
    </message>
    <message>
        <source>Names only</source>
        <translation>Nur Namen</translation>
    </message>
    <message>
        <source>Natural</source>
        <translation>Auflösungszeichen</translation>
    </message>
    <message>
        <source>Never</source>
        <translation>Nie</translation>
    </message>
    <message>
        <source>New Layout</source>
        <translation>Neues Layout</translation>
    </message>
    <message>
        <source>New M&amp;IDI File</source>
        <translation>Neue M&amp;IDI-Datei</translation>
    </message>
    <message>
        <source>New Part Settings</source>
        <translation>Einstellungen des neuen Partiturteils</translation>
    </message>
    <message>
        <source>New Score</source>
        <translation>Neue Partitur</translation>
    </message>
    <message>
        <source>New</source>
        <translation>Neu</translation>
    </message>
    <message>
        <source>No Drums</source>
        <translation>Kein Schlagzeug</translation>
    </message>
    <message>
        <source>No error</source>
        <translation>Kein Fehler</translation>
    </message>
    <message>
        <source>No snap</source>
        <translation>Nicht einrasten</translation>
    </message>
    <message>
        <source>None</source>
        <translation>Keine</translation>
    </message>
    <message>
        <source>Normalize &amp;Tempo</source>
        <translation>T&amp;empo angleichen</translation>
    </message>
    <message>
        <source>Normalize tempo Graphical Controllers by 20%
Normalize tempo by 20%</source>
        <translation>Grafische Regler für das Tempo um 20% angleichen
Tempo um 20% angleichen</translation>
    </message>
    <message>
        <source>Normalize tempo Graphical Controllers by 40%
Normalize tempo by 40%</source>
        <translation>Grafische Regler für das Tempo um 40% angleichen
Tempo um 40% angleichen</translation>
    </message>
    <message>
        <source>Normalize tempo Graphical Controllers by 60%
Normalize tempo by 60%</source>
        <translation>Grafische Regler für das Tempo um 60% angleichen
Tempo um 60% angleichen</translation>
    </message>
    <message>
        <source>Normalize tempo Graphical Controllers by 80%
Normalize tempo by 80%</source>
        <translation>Grafische Regler für das Tempo um 80% angleichen
Tempo um 80% angleichen</translation>
    </message>
    <message>
        <source>Normalize velocity Graphical Controllers by 20%
Normalize velocity by 20%</source>
        <translation>Grafische Regler für den Anschlag um 20% angleichen
Anschlag um 20% angleichen</translation>
    </message>
    <message>
        <source>Normalize velocity Graphical Controllers by 40%
Normalize velocity by 40%</source>
        <translation>Grafische Regler für den Anschlag um 40% angleichen
Anschlag um 40% angleichen</translation>
    </message>
    <message>
        <source>Normalize velocity Graphical Controllers by 60%
Normalize velocity by 60%</source>
        <translation>Grafische Regler für den Anschlag um 60% angleichen
Anschlag um 60% angleichen</translation>
    </message>
    <message>
        <source>Normalize velocity Graphical Controllers by 80%
Normalize velocity by 80%</source>
        <translation>Grafische Regler für den Anschlag um 80% angleichen
Anschlag um 80% angleichen</translation>
    </message>
    <message>
        <source>Not enough memory. Check whether this is really a page of music and whether its staff lines are horizontal</source>
        <translation>Zu wenig Speicher. Prüfen Sie, ob das Bild wirklich Noten enthält und ob die Notenlinien waagerecht liegen</translation>
    </message>
    <message>
        <source>Notated 32nds</source>
        <translation>Notierte 32stel</translation>
    </message>
    <message>
        <source>Note 1/1</source>
        <translation>Note 1/1</translation>
    </message>
    <message>
        <source>Note 1/128</source>
        <translation>Note 1/128</translation>
    </message>
    <message>
        <source>Note 1/16</source>
        <translation>Note 1/16</translation>
    </message>
    <message>
        <source>Note 1/2</source>
        <translation>Note 1/2</translation>
    </message>
    <message>
        <source>Note 1/32</source>
        <translation>Note 1/32</translation>
    </message>
    <message>
        <source>Note 1/4</source>
        <translation>Note 1/4</translation>
    </message>
    <message>
        <source>Note 1/64</source>
        <translation>Note 1/64</translation>
    </message>
    <message>
        <source>Note 1/8</source>
        <translation>Note 1/8</translation>
    </message>
    <message>
        <source>Note 2/1</source>
        <translation>Note 2/1</translation>
    </message>
    <message>
        <source>Note Off</source>
        <translation>Note aus</translation>
    </message>
    <message>
        <source>Note On</source>
        <translation>Note an</translation>
    </message>
    <message>
        <source>NoteDuration</source>
        <translation>Notendauer</translation>
    </message>
    <message>
        <source>NoteOff</source>
        <translation>Notenende</translation>
    </message>
    <message>
        <source>Nothing</source>
        <translation>Gar nicht</translation>
    </message>
    <message>
        <source>Notifications</source>
        <translation>Hinweise</translation>
    </message>
    <message>
        <source>Notify if changing staff properties will cause losing data</source>
        <translation>Hinweisen, wenn beim Ändern der Notenzeile Daten verloren gehen</translation>
    </message>
    <message>
        <source>Nudge mode	Shift</source>
        <translation>Feinverschieben	Umschalt</translation>
    </message>
    <message>
        <source>Number first measure</source>
        <translation>Ersten Takt nummerieren</translation>
    </message>
    <message>
        <source>Number of Systems Found = %i system(s) found on %i pages<byte value="xd"/>
</source>
        <translation>Gefundene Systeme = %i System(e) auf %i Seiten<byte value="xd"/>
</translation>
    </message>
    <message>
        <source>Numerator</source>
        <translation>Zähler</translation>
    </message>
    <message>
        <source>Nylon String Guit.</source>
        <translation>Gitarre (Nylon)</translation>
    </message>
    <message>
        <source>OK</source>
        <translation>OK</translation>
    </message>
    <message>
        <source>OK-New</source>
        <translation>OK-Neu</translation>
    </message>
    <message>
        <source>Oboe 2001</source>
        <translation>Oboe 2001</translation>
    </message>
    <message>
        <source>Oboe</source>
        <translation>Oboe</translation>
    </message>
    <message>
        <source>Ocarina</source>
        <translation>Okarina</translation>
    </message>
    <message>
        <source>Ottavas</source>
        <translation>Oktavierungen</translation>
    </message>
    <message>
        <source>One Note Jam</source>
        <translation>One Note Jam</translation>
    </message>
    <message>
        <source>Opaque mode
Opaque Selection</source>
        <translation>Deckend einfügen
Deckend einfügen</translation>
    </message>
    <message>
        <source>Open &amp;Last Score</source>
        <translation>&amp;Letzte Partitur öffnen</translation>
    </message>
    <message>
        <source>Open Cuica</source>
        <translation>Cuica offen</translation>
    </message>
    <message>
        <source>Open Event List View
Event List</source>
        <translation>Ereignisliste öffnen
Ereignisliste</translation>
    </message>
    <message>
        <source>Open Hi Conga</source>
        <translation>Hohe Conga offen</translation>
    </message>
    <message>
        <source>Open Hi Hat</source>
        <translation>Hi-Hat offen</translation>
    </message>
    <message>
        <source>Open Karaoke View
Karaoke</source>
        <translation>Karaoke-Ansicht öffnen
Karaoke</translation>
    </message>
    <message>
        <source>Open MIDI file</source>
        <translation>MIDI-Datei öffnen</translation>
    </message>
    <message>
        <source>Open Overview
Overview</source>
        <translation>Übersicht öffnen
Übersicht</translation>
    </message>
    <message>
        <source>Open Piano Roll View
Piano Roll</source>
        <translation>Pianorolle öffnen
Pianorolle</translation>
    </message>
    <message>
        <source>Open Recent Score</source>
        <translation>Letzte Partitur öffnen</translation>
    </message>
    <message>
        <source>Open Triangle</source>
        <translation>Triangel offen</translation>
    </message>
    <message>
        <source>Open</source>
        <translation>Öffnen</translation>
    </message>
    <message>
        <source>Options</source>
        <translation>Optionen</translation>
    </message>
    <message>
        <source>Orch Sect 2</source>
        <translation>Orchester 2</translation>
    </message>
    <message>
        <source>Orches Hit</source>
        <translation>Orchesterschlag</translation>
    </message>
    <message>
        <source>Orchestra Hit</source>
        <translation>Orchesterschlag</translation>
    </message>
    <message>
        <source>Ossia (bottom)</source>
        <translation>Ossia (unten)</translation>
    </message>
    <message>
        <source>Ossia (top)</source>
        <translation>Ossia (oben)</translation>
    </message>
    <message>
        <source>Ossia</source>
        <translation>Ossia</translation>
    </message>
    <message>
        <source>Ottava Alta</source>
        <translation>Eine Oktave höher</translation>
    </message>
    <message>
        <source>Ottava Bassa</source>
        <translation>Eine Oktave tiefer</translation>
    </message>
    <message>
        <source>Ottava alto</source>
        <translation>Oktave höher (8va)</translation>
    </message>
    <message>
        <source>Ottava basso</source>
        <translation>Oktave tiefer (8vb)</translation>
    </message>
    <message>
        <source>Outside</source>
        <translation>Außen</translation>
    </message>
    <message>
        <source>Overdrive Guit.</source>
        <translation>E-Gitarre (Overdrive)</translation>
    </message>
    <message>
        <source>Overlap mode</source>
        <translation>Überlappung</translation>
    </message>
    <message>
        <source>Overlap notes</source>
        <translation>Noten überlappen lassen</translation>
    </message>
    <message>
        <source>Overlay view mode is the current view mode.
You can keep it as the default or turn it off in favor of the split-screen view mode.
Please choose:</source>
        <translation>Zurzeit ist die überlagerte Ansicht eingestellt.
Sie können sie als Vorgabe behalten oder stattdessen das Fenster teilen.
Bitte wählen Sie:</translation>
    </message>
    <message>
        <source>Overlay</source>
        <translation>Überlagerung</translation>
    </message>
    <message>
        <source>P1</source>
        <translation>P1</translation>
    </message>
    <message>
        <source>P2</source>
        <translation>P2</translation>
    </message>
    <message>
        <source>P3</source>
        <translation>P3</translation>
    </message>
    <message>
        <source>P4</source>
        <translation>P4</translation>
    </message>
    <message>
        <source>P5</source>
        <translation>P5</translation>
    </message>
    <message>
        <source>PART: </source>
        <translation>TEIL: </translation>
    </message>
    <message>
        <source>PDF to Tiff conversion failed.</source>
        <translation>Die Umwandlung von PDF in TIFF ist fehlgeschlagen.</translation>
    </message>
    <message>
        <source>Page Alignment</source>
        <translation>Ausrichtung der Seite</translation>
    </message>
    <message>
        <source>Page Layout</source>
        <translation>Seitenlayout</translation>
    </message>
    <message>
        <source>Page Margins</source>
        <translation>Seitenränder</translation>
    </message>
    <message>
        <source>Page Type &amp; Printing</source>
        <translation>Papierformat &amp; Druck</translation>
    </message>
    <message>
        <source>Page Types</source>
        <translation>Papierformate</translation>
    </message>
    <message>
        <source>Page numbers</source>
        <translation>Seitenzahlen</translation>
    </message>
    <message>
        <source>Page settings</source>
        <translation>Seiteneinstellungen</translation>
    </message>
    <message>
        <source>Page type default settings</source>
        <translation>Vorgaben für das Papierformat</translation>
    </message>
    <message>
        <source>Page units</source>
        <translation>Einheiten der Seite</translation>
    </message>
    <message>
        <source>Pan Flute</source>
        <translation>Panflöte</translation>
    </message>
    <message>
        <source>Pan Pipes</source>
        <translation>Panflöte</translation>
    </message>
    <message>
        <source>Parenthesis</source>
        <translation>Klammern um das Vorzeichen</translation>
    </message>
    <message>
        <source>Part %2u, Track %2u</source>
        <translation>Teil %2u, Spur %2u</translation>
    </message>
    <message>
        <source>Part %2u, Track %2u: %s</source>
        <translation>Teil %2u, Spur %2u: %s</translation>
    </message>
    <message>
        <source>Part %i</source>
        <translation>Stimme %i</translation>
    </message>
    <message>
        <source>Part &amp;Linking...</source>
        <translation>Notenzeilen &amp;zuordnen...</translation>
    </message>
    <message>
        <source>Part &amp;Names</source>
        <translation>&amp;Namen der Notenzeilen</translation>
    </message>
    <message>
        <source>Part Abbreviations Only</source>
        <translation>Nur Abkürzungen</translation>
    </message>
    <message>
        <source>Part Linking
Part Linking</source>
        <translation>Notenzeilen zuordnen
Notenzeilen zuordnen</translation>
    </message>
    <message>
        <source>Part Names Only</source>
        <translation>Nur Namen</translation>
    </message>
    <message>
        <source>Part Names and Abbreviations</source>
        <translation>Namen und Abkürzungen</translation>
    </message>
    <message>
        <source>Part Numbers</source>
        <translation>Nummern</translation>
    </message>
    <message>
        <source>Part names</source>
        <translation>Namen der Notenzeilen</translation>
    </message>
    <message>
        <source>Part numbers</source>
        <translation>Nummern</translation>
    </message>
    <message>
        <source>Paste Rep&amp;lace</source>
        <translation>Einfügen un&amp;d ersetzen</translation>
    </message>
    <message>
        <source>Paste Spec&amp;ial...</source>
        <translation>&amp;Inhalte einfügen...</translation>
    </message>
    <message>
        <source>Paste</source>
        <translation>Einfügen</translation>
    </message>
    <message>
        <source>Pause</source>
        <translation>Pause</translation>
    </message>
    <message>
        <source>Pedal Hi Hat</source>
        <translation>Hi-Hat getreten</translation>
    </message>
    <message>
        <source>Pedal</source>
        <translation>Pedal</translation>
    </message>
    <message>
        <source>Percussion Clef</source>
        <translation>Schlagzeugschlüssel</translation>
    </message>
    <message>
        <source>Percussion Map...</source>
        <translation>Schlagzeugbelegung...</translation>
    </message>
    <message>
        <source>Percussion</source>
        <translation>Schlagzeug</translation>
    </message>
    <message>
        <source>Percussive Organ</source>
        <translation>Perkussive Orgel</translation>
    </message>
    <message>
        <source>Pianissimo</source>
        <translation>Pianissimo</translation>
    </message>
    <message>
        <source>Piano</source>
        <comment>instrument</comment>
        <translation>Klavier</translation>
    </message>
    <message>
        <source>Piano</source>
        <translation>Piano</translation>
    </message>
    <message>
        <source>Piccolo 1</source>
        <translation>Piccoloflöte 1</translation>
    </message>
    <message>
        <source>Piccolo 2</source>
        <translation>Piccoloflöte 2</translation>
    </message>
    <message>
        <source>Piccolo</source>
        <translation>Piccoloflöte</translation>
    </message>
    <message>
        <source>Picked Bass</source>
        <translation>E-Bass (Plektrum)</translation>
    </message>
    <message>
        <source>Pipe Org 1</source>
        <translation>Pfeifenorgel 1</translation>
    </message>
    <message>
        <source>Pipe Org 2</source>
        <translation>Pfeifenorgel 2</translation>
    </message>
    <message>
        <source>Pipe Org 3</source>
        <translation>Pfeifenorgel 3</translation>
    </message>
    <message>
        <source>Pitch Bend Change</source>
        <translation>Tonhöhenbeugung</translation>
    </message>
    <message>
        <source>Pitch bend</source>
        <translation>Tonhöhenbeugung</translation>
    </message>
    <message>
        <source>Pitch</source>
        <translation>Tonhöhe</translation>
    </message>
    <message>
        <source>Pizzicato Strings</source>
        <translation>Streicher (Pizzicato)</translation>
    </message>
    <message>
        <source>Pizzicato</source>
        <translation>Pizzicato</translation>
    </message>
    <message>
        <source>Play all measures as written</source>
        <translation>Alle Takte wie notiert spielen</translation>
    </message>
    <message>
        <source>Play as written</source>
        <translation>Wie notiert spielen</translation>
    </message>
    <message>
        <source>Play metronome ticks during recording
Metronome</source>
        <translation>Während der Aufnahme Metronom schlagen
Metronom</translation>
    </message>
    <message>
        <source>Play-Pause	Space</source>
        <translation>Wiedergabe/Pause	Leertaste</translation>
    </message>
    <message>
        <source>Play/Pause playing
Play/Pause</source>
        <translation>Wiedergabe starten oder unterbrechen
Wiedergabe/Pause</translation>
    </message>
    <message>
        <source>Playback &amp;Setup...</source>
        <translation>Wiedergabe &amp;einrichten...</translation>
    </message>
    <message>
        <source>Playback C&amp;onsole</source>
        <translation>Wiedergabe&amp;konsole</translation>
    </message>
    <message>
        <source>Playback Ran&amp;ge...</source>
        <translation>Wiedergabe&amp;bereich...</translation>
    </message>
    <message>
        <source>Playback</source>
        <translation>Wiedergabe</translation>
    </message>
    <message>
        <source>Please Wait...</source>
        <translation>Bitte warten...</translation>
    </message>
    <message>
        <source>Please enter a whole number, 0 or greater</source>
        <translation>Bitte geben Sie eine ganze Zahl ab 0 ein</translation>
    </message>
    <message>
        <source>Please enter an integer between %d and %d.</source>
        <translation>Bitte geben Sie eine ganze Zahl zwischen %d und %d ein.</translation>
    </message>
    <message>
        <source>Please enter an integer</source>
        <translation>Bitte geben Sie eine ganze Zahl ein</translation>
    </message>
    <message>
        <source>Please enter an real value</source>
        <translation>Bitte geben Sie eine Zahl ein</translation>
    </message>
    <message>
        <source>Please enter name for new style.</source>
        <translation>Bitte geben Sie einen Namen für das neue Muster ein.</translation>
    </message>
    <message>
        <source>Please enter text shorter than %1 characters</source>
        <translation>Bitte geben Sie weniger als %1 Zeichen ein</translation>
    </message>
    <message>
        <source>Please measure the line above and provide its length in the box below.
This will make the score appear on the screen with the same size as on the printed paper.</source>
        <translation>Bitte messen Sie die Linie oben und tragen Sie ihre Länge in das Feld darunter ein.
Die Partitur erscheint dann auf dem Bildschirm so groß wie auf dem Papier.</translation>
    </message>
    <message>
        <source>Please use EDIT &gt; Select All. Then apply.</source>
        <translation>Wählen Sie zuerst BEARBEITEN &gt; Alles auswählen und dann diesen Befehl.</translation>
    </message>
    <message>
        <source>Poly. key press.</source>
        <translation>Polyph. Tastendruck</translation>
    </message>
    <message>
        <source>Polysynth</source>
        <translation>Polysynth</translation>
    </message>
    <message>
        <source>Portrait</source>
        <translation>Hochformat</translation>
    </message>
    <message>
        <source>Pressure</source>
        <translation>Druck</translation>
    </message>
    <message>
        <source>Prestissimo</source>
        <translation>Prestissimo</translation>
    </message>
    <message>
        <source>Presto</source>
        <translation>Presto</translation>
    </message>
    <message>
        <source>Print Preview</source>
        <translation>Druckvorschau</translation>
    </message>
    <message>
        <source>Print Set&amp;up...</source>
        <translation>Drucker ein&amp;richten...</translation>
    </message>
    <message>
        <source>Print colors</source>
        <translation>Farben drucken</translation>
    </message>
    <message>
        <source>Print note values</source>
        <translation>Notenwerte drucken</translation>
    </message>
    <message>
        <source>Print the active document
Print</source>
        <translation>Aktuelles Dokument drucken
Drucken</translation>
    </message>
    <message>
        <source>Printing and MusicXML output</source>
        <translation>Druck und MusicXML</translation>
    </message>
    <message>
        <source>Printing</source>
        <translation>Drucken</translation>
    </message>
    <message>
        <source>Pro&amp;gram Change...</source>
        <translation>P&amp;rogrammwechsel...</translation>
    </message>
    <message>
        <source>Processing.
Please wait...</source>
        <translation>In Arbeit.
Bitte warten...</translation>
    </message>
    <message>
        <source>Program Change</source>
        <translation>Programmwechsel</translation>
    </message>
    <message>
        <source>Program Preferences</source>
        <translation>Programmeinstellungen</translation>
    </message>
    <message>
        <source>Program change
Program change</source>
        <translation>Programmwechsel
Programmwechsel</translation>
    </message>
    <message>
        <source>Properties</source>
        <translation>Eigenschaften</translation>
    </message>
    <message>
        <source>Prt%i</source>
        <translation>Prt%i</translation>
    </message>
    <message>
        <source>Quadruplet</source>
        <translation>Quartole</translation>
    </message>
    <message>
        <source>Quarter</source>
        <translation>Viertel</translation>
    </message>
    <message>
        <source>Quick-&amp;keys Map</source>
        <translation>&amp;Tastenübersicht</translation>
    </message>
    <message>
        <source>Quintuplet</source>
        <translation>Quintole</translation>
    </message>
    <message>
        <source>Rando&amp;mizer</source>
        <translation>&amp;Zufällige Abweichungen</translation>
    </message>
    <message>
        <source>Randomizer</source>
        <translation>Zufällige Abweichungen</translation>
    </message>
    <message>
        <source>Randomizer
Randomizer</source>
        <translation>Zufällige Abweichungen
Zufällige Abweichungen</translation>
    </message>
    <message>
        <source>ReachStaveEnds
lock small proj. buff</source>
        <translation>Zeilenenden suchen:
kein Zugriff auf den kleinen Projektionspuffer</translation>
    </message>
    <message>
        <source>Real Time Clock</source>
        <translation>Echtzeit: Takt</translation>
    </message>
    <message>
        <source>Real Time Continue</source>
        <translation>Echtzeit: weiter</translation>
    </message>
    <message>
        <source>Real Time Reset</source>
        <translation>Echtzeit: zurücksetzen</translation>
    </message>
    <message>
        <source>Real Time Sensing</source>
        <translation>Echtzeit: Active Sensing</translation>
    </message>
    <message>
        <source>Real Time Start</source>
        <translation>Echtzeit: Start</translation>
    </message>
    <message>
        <source>Real Time Stop</source>
        <translation>Echtzeit: Stopp</translation>
    </message>
    <message>
        <source>Recent File</source>
        <translation>Zuletzt geöffnete Datei</translation>
    </message>
    <message>
        <source>Recognition failed for page </source>
        <translation>Die Erkennung ist fehlgeschlagen für Seite </translation>
    </message>
    <message>
        <source>Recognition postprocessing, please wait...</source>
        <translation>Die Erkennung wird nachbearbeitet, bitte warten...</translation>
    </message>
    <message>
        <source>Recognition process, please wait...</source>
        <translation>Noten werden erkannt, bitte warten...</translation>
    </message>
    <message>
        <source>Recognition</source>
        <translation>Notenerkennung</translation>
    </message>
    <message>
        <source>RecognizeChords: Not enough memory.</source>
        <translation>Akkorde erkennen: zu wenig Speicher.</translation>
    </message>
    <message>
        <source>RecognizeSigns: Not enough memory.</source>
        <translation>Zeichen erkennen: zu wenig Speicher.</translation>
    </message>
    <message>
        <source>Record &amp;New Track</source>
        <translation>&amp;Neue Spur aufnehmen</translation>
    </message>
    <message>
        <source>Record
Record</source>
        <translation>Aufnehmen
Aufnehmen</translation>
    </message>
    <message>
        <source>Recorder</source>
        <translation>Blockflöte</translation>
    </message>
    <message>
        <source>Recording timed by external timer messages
External timer</source>
        <translation>Die Aufnahme folgt einem externen Taktgeber
Externer Taktgeber</translation>
    </message>
    <message>
        <source>Redo %i actions</source>
        <translation>%i Aktionen wiederherstellen</translation>
    </message>
    <message>
        <source>Redo 1 action</source>
        <translation>1 Aktion wiederherstellen</translation>
    </message>
    <message>
        <source>Redo the previously undone action
Redo</source>
        <translation>Rückgängig gemachte Aktion wiederherstellen
Wiederherstellen</translation>
    </message>
    <message>
        <source>Reduce tempo for the duration of this note’s value.</source>
        <translation>Tempo für die Dauer dieser Note verringern.</translation>
    </message>
    <message>
        <source>Reed Organ</source>
        <translation>Harmonium</translation>
    </message>
    <message>
        <source>Rehearsal Mark</source>
        <translation>Studierzeichen</translation>
    </message>
    <message>
        <source>Rehearsal mark</source>
        <translation>Studierzeichen</translation>
    </message>
    <message>
        <source>Relink parts</source>
        <translation>Notenzeilen neu zuordnen</translation>
    </message>
    <message>
        <source>Remove Articulations
(For notation programs)</source>
        <translation>Artikulationen entfernen
(für Notationsprogramme)</translation>
    </message>
    <message>
        <source>Remove alt repeat</source>
        <translation>Wiederholungsklammer entfernen</translation>
    </message>
    <message>
        <source>Remove current staff
Remove staff</source>
        <translation>Aktuelle Notenzeile entfernen
Notenzeile entfernen</translation>
    </message>
    <message>
        <source>Remove midi measure</source>
        <translation>MIDI-Takt entfernen</translation>
    </message>
    <message>
        <source>Remove midi track</source>
        <translation>MIDI-Spur entfernen</translation>
    </message>
    <message>
        <source>Remove part
Remove part</source>
        <translation>Partiturteil entfernen
Partiturteil entfernen</translation>
    </message>
    <message>
        <source>Remove system
Remove system</source>
        <translation>System entfernen
System entfernen</translation>
    </message>
    <message>
        <source>Remove tempo mark</source>
        <translation>Tempoangabe entfernen</translation>
    </message>
    <message>
        <source>Remove useless clefs</source>
        <translation>Überflüssige Schlüssel entfernen</translation>
    </message>
    <message>
        <source>Remove</source>
        <translation>Entfernen</translation>
    </message>
    <message>
        <source>Removing a barline at the end of a system will cause notes to scroll to next system.

NOTE:
If a change-of-key or time signature was missed at the end of a system,
first insert the signature at the end of the system. Then delete the last barline.</source>
        <translation>Wird ein Taktstrich am Ende eines Systems entfernt, rücken Noten ins nächste System.

HINWEIS:
Fehlt am Ende eines Systems ein Wechsel der Tonart oder der Taktart,
fügen Sie ihn zuerst dort ein. Löschen Sie dann den letzten Taktstrich.</translation>
    </message>
    <message>
        <source>Removing visibility of a staff will result in loss of notation information.
Do you want to remove visibility of this staff?</source>
        <translation>Wenn die Notenzeile ausgeblendet wird, gehen Notendaten verloren.
Möchten Sie diese Notenzeile ausblenden?</translation>
    </message>
    <message>
        <source>Repeat last measure</source>
        <translation>Letzten Takt wiederholen</translation>
    </message>
    <message>
        <source>Replace with Clipboard contents
Paste Replace</source>
        <translation>Durch den Inhalt der Zwischenablage ersetzen
Einfügen und ersetzen</translation>
    </message>
    <message>
        <source>Reset Te&amp;mpo</source>
        <translation>&amp;Tempo zurücksetzen</translation>
    </message>
    <message>
        <source>Reset V&amp;elocity</source>
        <translation>Anschlag &amp;zurücksetzen</translation>
    </message>
    <message>
        <source>Reset tempo Graphical Controllers
Reset tempo</source>
        <translation>Grafische Regler für das Tempo zurücksetzen
Tempo zurücksetzen</translation>
    </message>
    <message>
        <source>Reset to &amp;Factory Settings...</source>
        <translation>Auf &amp;Werkseinstellungen zurücksetzen...</translation>
    </message>
    <message>
        <source>Reset velocity Graphical Controllers
Reset velocity</source>
        <translation>Grafische Regler für den Anschlag zurücksetzen
Anschlag zurücksetzen</translation>
    </message>
    <message>
        <source>Reset</source>
        <translation>Zurücksetzen</translation>
    </message>
    <message>
        <source>Rest 1/1</source>
        <translation>Pause 1/1</translation>
    </message>
    <message>
        <source>Rest 1/128</source>
        <translation>Pause 1/128</translation>
    </message>
    <message>
        <source>Rest 1/16</source>
        <translation>Pause 1/16</translation>
    </message>
    <message>
        <source>Rest 1/2</source>
        <translation>Pause 1/2</translation>
    </message>
    <message>
        <source>Rest 1/32</source>
        <translation>Pause 1/32</translation>
    </message>
    <message>
        <source>Rest 1/4</source>
        <translation>Pause 1/4</translation>
    </message>
    <message>
        <source>Rest 1/64</source>
        <translation>Pause 1/64</translation>
    </message>
    <message>
        <source>Rest 1/8</source>
        <translation>Pause 1/8</translation>
    </message>
    <message>
        <source>Rest 2/1</source>
        <translation>Pause 2/1</translation>
    </message>
    <message>
        <source>&amp;Restore Default Voices</source>
        <translation>Üb&amp;liche Stimmen herstellen</translation>
    </message>
    <message>
        <source>Resume</source>
        <translation>Fortsetzen</translation>
    </message>
    <message>
        <source>Retry</source>
        <translation>Wiederholen</translation>
    </message>
    <message>
        <source>Return to Main View
Main View</source>
        <translation>Zurück zur Hauptansicht
Hauptansicht</translation>
    </message>
    <message>
        <source>Rewind	,</source>
        <translation>Zurückspulen	,</translation>
    </message>
    <message>
        <source>Rhodes E. Piano</source>
        <translation>Rhodes-E-Piano</translation>
    </message>
    <message>
        <source>Ri&amp;ght</source>
        <translation>Nach &amp;rechts</translation>
    </message>
    <message>
        <source>Ride Bell</source>
        <translation>Ride-Glocke</translation>
    </message>
    <message>
        <source>Ride Cymbal 1</source>
        <translation>Ride-Becken 1</translation>
    </message>
    <message>
        <source>Ride Cymbal 2</source>
        <translation>Ride-Becken 2</translation>
    </message>
    <message>
        <source>Right Beam</source>
        <translation>Balken nach rechts</translation>
    </message>
    <message>
        <source>Right Page</source>
        <translation>Rechte Seite</translation>
    </message>
    <message>
        <source>Right Repeat</source>
        <translation>Wiederholungsende</translation>
    </message>
    <message>
        <source>Right</source>
        <translation>Rechts</translation>
    </message>
    <message>
        <source>Ritenuto Properties</source>
        <translation>Eigenschaften des Ritenutos</translation>
    </message>
    <message>
        <source>Ritenuto</source>
        <translation>Ritenuto</translation>
    </message>
    <message>
        <source>Rock Organ</source>
        <translation>Rockorgel</translation>
    </message>
    <message>
        <source>Roland GS</source>
        <translation>Roland GS</translation>
    </message>
    <message>
        <source>Rotate image left
Rotate left</source>
        <translation>Bild nach links drehen
Links drehen</translation>
    </message>
    <message>
        <source>Rotate image right
Rotate right</source>
        <translation>Bild nach rechts drehen
Rechts drehen</translation>
    </message>
    <message>
        <source>Round</source>
        <translation>Rund</translation>
    </message>
    <message>
        <source>Ru&amp;bato</source>
        <translation>&amp;Rubato</translation>
    </message>
    <message>
        <source>S&amp;can Music</source>
        <translation>N&amp;oten scannen</translation>
    </message>
    <message>
        <source>S&amp;elect...</source>
        <translation>A&amp;uswählen...</translation>
    </message>
    <message>
        <source>S&amp;elect	O</source>
        <translation>A&amp;uswählen	O</translation>
    </message>
    <message>
        <source>Shu&amp;ttle on</source>
        <translation>S&amp;huttle an</translation>
    </message>
    <message>
        <source>S&amp;tacked</source>
        <translation>&amp;Untereinander</translation>
    </message>
    <message>
        <source>S&amp;wing</source>
        <translation>S&amp;wing</translation>
    </message>
    <message>
        <source>S&amp;ynchro Start</source>
        <translation>S&amp;ynchronstart</translation>
    </message>
    <message>
        <source>Save &amp;As...</source>
        <translation>Speichern &amp;unter...</translation>
    </message>
    <message>
        <source>Save As</source>
        <translation>Speichern unter</translation>
    </message>
    <message>
        <source>Save a Copy As</source>
        <translation>Kopie speichern unter</translation>
    </message>
    <message>
        <source>Save as MP3...</source>
        <translation>Als MP3 speichern...</translation>
    </message>
    <message>
        <source>Save as MP3
Save as MP3</source>
        <translation>Als MP3 speichern
Als MP3 speichern</translation>
    </message>
    <message>
        <source>Save as MusicXML...</source>
        <translation>Als MusicXML speichern...</translation>
    </message>
    <message>
        <source>Save as MusicXML
Save as MusicXML</source>
        <translation>Als MusicXML speichern
Als MusicXML speichern</translation>
    </message>
    <message>
        <source>Save as PDF...</source>
        <translation>Als PDF speichern...</translation>
    </message>
    <message>
        <source>Save changes to %1?</source>
        <translation>Änderungen an %1 speichern?</translation>
    </message>
    <message>
        <source>Save rule</source>
        <translation>Wann speichern</translation>
    </message>
    <message>
        <source>Save the active document with a new name
Save As</source>
        <translation>Aktuelles Dokument unter neuem Namen speichern
Speichern unter</translation>
    </message>
    <message>
        <source>Save the active document
Save</source>
        <translation>Aktuelles Dokument speichern
Speichern</translation>
    </message>
    <message>
        <source>Saving playback as WAVE...</source>
        <translation>Die Wiedergabe wird als WAVE gespeichert...</translation>
    </message>
    <message>
        <source>Saw Wave</source>
        <translation>Sägezahnwelle</translation>
    </message>
    <message>
        <source>Sax 1</source>
        <translation>Saxophon 1</translation>
    </message>
    <message>
        <source>Sax 2</source>
        <translation>Saxophon 2</translation>
    </message>
    <message>
        <source>Sax 3</source>
        <translation>Saxophon 3</translation>
    </message>
    <message>
        <source>Sax 4</source>
        <translation>Saxophon 4</translation>
    </message>
    <message>
        <source>Sc&amp;ore</source>
        <translation>&amp;Partitur</translation>
    </message>
    <message>
        <source>Scan Score</source>
        <translation>Noten scannen</translation>
    </message>
    <message>
        <source>Scan View Window</source>
        <translation>Scan-Fenster</translation>
    </message>
    <message>
        <source>Scanner not ready.</source>
        <translation>Der Scanner ist nicht bereit.</translation>
    </message>
    <message>
        <source>Scanning</source>
        <translation>Scannen</translation>
    </message>
    <message>
        <source>Schooldaze</source>
        <translation>Schooldaze</translation>
    </message>
    <message>
        <source>Score &amp;Header...</source>
        <translation>Partitur&amp;kopf...</translation>
    </message>
    <message>
        <source>Score Editing</source>
        <translation>Partitur bearbeiten</translation>
    </message>
    <message>
        <source>Score Part %2u</source>
        <translation>Partiturteil %2u</translation>
    </message>
    <message>
        <source>Score Part %2u: %s</source>
        <translation>Partiturteil %2u: %s</translation>
    </message>
    <message>
        <source>Score Part</source>
        <translation>Partiturteil</translation>
    </message>
    <message>
        <source>Score Properties</source>
        <translation>Partitureigenschaften</translation>
    </message>
    <message>
        <source>Score Properties...</source>
        <translation>Partitureigenschaften...</translation>
    </message>
    <message>
        <source>Score Structure</source>
        <translation>Partituraufbau</translation>
    </message>
    <message>
        <source>Score Structure...</source>
        <translation>Partituraufbau...</translation>
    </message>
    <message>
        <source>Score colors</source>
        <translation>Farben der Partitur</translation>
    </message>
    <message>
        <source>Score editing</source>
        <translation>Partitur bearbeiten</translation>
    </message>
    <message>
        <source>Score structure</source>
        <translation>Partituraufbau</translation>
    </message>
    <message>
        <source>Score symbols</source>
        <translation>Zeichen der Partitur</translation>
    </message>
    <message>
        <source>Scroll ball</source>
        <translation>Ball bewegen</translation>
    </message>
    <message>
        <source>Scroll lyrics</source>
        <translation>Liedtext rollen</translation>
    </message>
    <message>
        <source>Seashore</source>
        <translation>Meeresrauschen</translation>
    </message>
    <message>
        <source>Sec.</source>
        <translation>Sek.</translation>
    </message>
    <message>
        <source>Seek failed</source>
        <translation>Die Stelle in der Datei wurde nicht erreicht</translation>
    </message>
    <message>
        <source>Segno</source>
        <translation>Segno</translation>
    </message>
    <message>
        <source>Select &amp;All</source>
        <translation>Alle&amp;s auswählen</translation>
    </message>
    <message>
        <source>Select Scanner Driver</source>
        <translation>Scannertreiber wählen</translation>
    </message>
    <message>
        <source>Select Scanner...</source>
        <translation>Scanner auswählen...</translation>
    </message>
    <message>
        <source>Select automatic drum track for ENF.
Automatic Drum Track</source>
        <translation>Automatische Schlagzeugspur für die Partitur wählen.
Automatische Schlagzeugspur</translation>
    </message>
    <message>
        <source>Select by time range and tracks
Select</source>
        <translation>Nach Zeitabschnitt und Spuren auswählen
Auswählen</translation>
    </message>
    <message>
        <source>Select symbols or area
Select (O)</source>
        <translation>Zeichen oder Bereich auswählen
Auswählen (O)</translation>
    </message>
    <message>
        <source>Select the entire document
Select All</source>
        <translation>Das ganze Dokument auswählen
Alles auswählen</translation>
    </message>
    <message>
        <source>Selected measure</source>
        <translation>Ausgewählter Takt</translation>
    </message>
    <message>
        <source>Selected</source>
        <translation>Ausgewählt</translation>
    </message>
    <message>
        <source>Selection tool
Select</source>
        <translation>Auswahlwerkzeug
Auswählen</translation>
    </message>
    <message>
        <source>Septuplet</source>
        <translation>Septole</translation>
    </message>
    <message>
        <source>Set Default Tempo
Default Tempo</source>
        <translation>Grundtempo festlegen
Grundtempo</translation>
    </message>
    <message>
        <source>Set Zoom 25%
Zoom 25%</source>
        <translation>Ansicht auf 25% stellen
Ansicht 25%</translation>
    </message>
    <message>
        <source>Set Zoom 50%
Zoom 50%</source>
        <translation>Ansicht auf 50% stellen
Ansicht 50%</translation>
    </message>
    <message>
        <source>Set Zoom Normal
Zoom Normal</source>
        <translation>Normale Größe
Normale Größe</translation>
    </message>
    <message>
        <source>Set beginning page number:</source>
        <translation>Erste Seitenzahl:</translation>
    </message>
    <message>
        <source>Set default tempo</source>
        <translation>Grundtempo festlegen</translation>
    </message>
    <message>
        <source>Set default voices
Restore Default Voices</source>
        <translation>Übliche Stimmen herstellen
Übliche Stimmen herstellen</translation>
    </message>
    <message>
        <source>Set lyric</source>
        <translation>Liedtext schreiben</translation>
    </message>
    <message>
        <source>Set measures range for playback
Playback Range</source>
        <translation>Takte für die Wiedergabe festlegen
Wiedergabebereich</translation>
    </message>
    <message>
        <source>Settings
ZoomWndFlags
65796</source>
        <translation>Settings
ZoomWndFlags
65796</translation>
    </message>
    <message>
        <source>Settings
ZoomWndRect
0</source>
        <translation>Settings
ZoomWndRect
0</translation>
    </message>
    <message>
        <source>Sextuplet</source>
        <translation>Sextole</translation>
    </message>
    <message>
        <source>Sforzando</source>
        <translation>Sforzando</translation>
    </message>
    <message>
        <source>Sforzato</source>
        <translation>Sforzato</translation>
    </message>
    <message>
        <source>Shakuhachi</source>
        <translation>Shakuhachi</translation>
    </message>
    <message>
        <source>Shamisen</source>
        <translation>Shamisen</translation>
    </message>
    <message>
        <source>Shanai</source>
        <translation>Shanai</translation>
    </message>
    <message>
        <source>Sharp</source>
        <translation>Kreuz</translation>
    </message>
    <message>
        <source>Sho&amp;w First Track</source>
        <translation>&amp;Erste Spur zeigen</translation>
    </message>
    <message>
        <source>Sho</source>
        <translation>Sho</translation>
    </message>
    <message>
        <source>Short Guiro</source>
        <translation>Kurzer Guiro</translation>
    </message>
    <message>
        <source>Short Whistle</source>
        <translation>Kurzer Pfiff</translation>
    </message>
    <message>
        <source>Shorten note duration of associated note.</source>
        <translation>Dauer der zugehörigen Note verkürzen.</translation>
    </message>
    <message>
        <source>Show &amp;dashes</source>
        <translation>Trennst&amp;riche zeigen</translation>
    </message>
    <message>
        <source>Show / hide measure</source>
        <translation>Takt ein-/ausblenden</translation>
    </message>
    <message>
        <source>Show Actual Playback</source>
        <translation>Tatsächliche Wiedergabe zeigen</translation>
    </message>
    <message>
        <source>Show Last Used Symbols</source>
        <translation>Zuletzt benutzte Zeichen zeigen</translation>
    </message>
    <message>
        <source>Show Task Window on Start</source>
        <translation>Startfenster beim Programmstart zeigen</translation>
    </message>
    <message>
        <source>Show active image information
Image Information</source>
        <translation>Angaben zum aktuellen Bild zeigen
Bildinformation</translation>
    </message>
    <message>
        <source>Show active staff line
Show active staff</source>
        <translation>Aktive Notenzeile zeigen
Aktive Notenzeile zeigen</translation>
    </message>
    <message>
        <source>Show active staff</source>
        <translation>Aktive Notenzeile zeigen</translation>
    </message>
    <message>
        <source>Show all pages in one long row
Long View</source>
        <translation>Alle Seiten in einer langen Reihe zeigen
Endlosansicht</translation>
    </message>
    <message>
        <source>Show and Print</source>
        <translation>Zeigen und drucken</translation>
    </message>
    <message>
        <source>Show chord name and frets</source>
        <translation>Akkordname und Griffbild zeigen</translation>
    </message>
    <message>
        <source>Show chord name only</source>
        <translation>Nur Akkordname zeigen</translation>
    </message>
    <message>
        <source>Show chord names only (no frets)</source>
        <translation>Nur Akkordnamen zeigen (keine Griffbilder)</translation>
    </message>
    <message>
        <source>Show clefs</source>
        <translation>Schlüssel zeigen</translation>
    </message>
    <message>
        <source>Show dashes and underlines</source>
        <translation>Trenn- und Haltestriche zeigen</translation>
    </message>
    <message>
        <source>Show facing pages side by side
Facing</source>
        <translation>Gegenüberliegende Seiten nebeneinander zeigen
Doppelseiten</translation>
    </message>
    <message>
        <source>Show margins</source>
        <translation>Ränder zeigen</translation>
    </message>
    <message>
        <source>Show notification for hidden symbols</source>
        <translation>Auf verborgene Zeichen hinweisen</translation>
    </message>
    <message>
        <source>Show only scanned image (TIFF)</source>
        <translation>Nur das gescannte Bild zeigen (TIFF)</translation>
    </message>
    <message>
        <source>Show only score (ENF)</source>
        <translation>Nur die Partitur zeigen (ENF)</translation>
    </message>
    <message>
        <source>Show part names:</source>
        <translation>Namen der Notenzeilen zeigen:</translation>
    </message>
    <message>
        <source>Show paste options dialog before pasting</source>
        <translation>Vor dem Einfügen nach den Optionen fragen</translation>
    </message>
    <message>
        <source>Show summary after recognition</source>
        <translation>Nach der Erkennung die Zusammenfassung zeigen</translation>
    </message>
    <message>
        <source>Show the pages from left to right
Horizontal</source>
        <translation>Seiten von links nach rechts zeigen
Waagerecht</translation>
    </message>
    <message>
        <source>Show the pages from top to bottom
Vertical</source>
        <translation>Seiten von oben nach unten zeigen
Senkrecht</translation>
    </message>
    <message>
        <source>Show warning when data can be lost</source>
        <translation>Warnen, wenn Daten verloren gehen können</translation>
    </message>
    <message>
        <source>Show</source>
        <translation>Zeigen</translation>
    </message>
    <message>
        <source>Show/Hide Playback Console
Playback Console</source>
        <translation>Wiedergabekonsole ein- oder ausblenden
Wiedergabekonsole</translation>
    </message>
    <message>
        <source>Show/Hide Scan View Window
Scan View Window</source>
        <translation>Scan-Fenster ein- oder ausblenden
Scan-Fenster</translation>
    </message>
    <message>
        <source>Show/hide rhythm errors</source>
        <translation>Fehlerhafte Takte</translation>
    </message>
    <message>
        <source>Show:</source>
        <translation>Zeigen:</translation>
    </message>
    <message>
        <source>Side Stick</source>
        <translation>Randschlag</translation>
    </message>
    <message>
        <source>Simple</source>
        <translation>Einfach</translation>
    </message>
    <message>
        <source>Sitar</source>
        <translation>Sitar</translation>
    </message>
    <message>
        <source>Sixteenth Triplet</source>
        <translation>Sechzehnteltriole</translation>
    </message>
    <message>
        <source>Sixteenth</source>
        <translation>Sechzehntel</translation>
    </message>
    <message>
        <source>Size (in %)</source>
        <translation>Größe (in %)</translation>
    </message>
    <message>
        <source>Slap Bass 1</source>
        <translation>Slap-Bass 1</translation>
    </message>
    <message>
        <source>Slap Bass 2</source>
        <translation>Slap-Bass 2</translation>
    </message>
    <message>
        <source>Slow Strings</source>
        <translation>Langsame Streicher</translation>
    </message>
    <message>
        <source>Slur Properties</source>
        <translation>Eigenschaften des Bindebogens</translation>
    </message>
    <message>
        <source>Slur properties</source>
        <translation>Eigenschaften der Bindebögen</translation>
    </message>
    <message>
        <source>Slurs</source>
        <translation>Bindebögen</translation>
    </message>
    <message>
        <source>Sm&amp;allest</source>
        <translation>&amp;Am kleinsten</translation>
    </message>
    <message>
        <source>Smaller</source>
        <translation>Kleiner</translation>
    </message>
    <message>
        <source>Smallest System Found = %i part(s) found in %i systems<byte value="xd"/>
</source>
        <translation>Kleinstes System = %i Notenzeile(n) in %i Systemen<byte value="xd"/>
</translation>
    </message>
    <message>
        <source>Smallest System Found = %i part(s) found in 1 system on Page %i<byte value="xd"/>
</source>
        <translation>Kleinstes System = %i Notenzeile(n) in 1 System auf Seite %i<byte value="xd"/>
</translation>
    </message>
    <message>
        <source>Smallest</source>
        <translation>Am kleinsten</translation>
    </message>
    <message>
        <source>Sna&amp;p</source>
        <translation>&amp;Einrasten</translation>
    </message>
    <message>
        <source>Snap notes</source>
        <translation>Noten einrasten</translation>
    </message>
    <message>
        <source>Snap to 32nd note grid point</source>
        <translation>An Zweiunddreißigsteln einrasten</translation>
    </message>
    <message>
        <source>Snap to 32nd triplet note grid point</source>
        <translation>An Zweiunddreißigsteltriolen einrasten</translation>
    </message>
    <message>
        <source>Snap to eighth note grid point</source>
        <translation>An Achteln einrasten</translation>
    </message>
    <message>
        <source>Snap to eighth triplet note grid point</source>
        <translation>An Achteltriolen einrasten</translation>
    </message>
    <message>
        <source>Snap to half note grid point</source>
        <translation>An halben Noten einrasten</translation>
    </message>
    <message>
        <source>Snap to quarter note grid point</source>
        <translation>An Vierteln einrasten</translation>
    </message>
    <message>
        <source>Snap to sixteenth note grid point</source>
        <translation>An Sechzehnteln einrasten</translation>
    </message>
    <message>
        <source>Snap to sixteenth triplet note grid point</source>
        <translation>An Sechzehnteltriolen einrasten</translation>
    </message>
    <message>
        <source>Snap to whole note grid point</source>
        <translation>An ganzen Noten einrasten</translation>
    </message>
    <message>
        <source>Soft Accent</source>
        <translation>Starker Akzent</translation>
    </message>
    <message>
        <source>Solid</source>
        <translation>Durchgezogen</translation>
    </message>
    <message>
        <source>Solo Vox</source>
        <translation>Solostimme</translation>
    </message>
    <message>
        <source>Some changes were done.
You can now apply these changes, discard them or 
cancel changing current system, page or part.</source>
        <translation>Es wurden Änderungen vorgenommen.
Sie können sie jetzt übernehmen, verwerfen oder 
den Wechsel von System, Seite oder Partiturteil abbrechen.</translation>
    </message>
    <message>
        <source>Song Position</source>
        <translation>Songposition</translation>
    </message>
    <message>
        <source>Song Selection</source>
        <translation>Songauswahl</translation>
    </message>
    <message>
        <source>Soprano Sax</source>
        <translation>Sopransaxophon</translation>
    </message>
    <message>
        <source>Soundtrack</source>
        <translation>Soundtrack</translation>
    </message>
    <message>
        <source>Space Voice</source>
        <translation>Weltraumstimmen</translation>
    </message>
    <message>
        <source>Splash Cymbal</source>
        <translation>Splash-Becken</translation>
    </message>
    <message>
        <source>Split Voices	H</source>
        <translation>Stimmen trennen	H</translation>
    </message>
    <message>
        <source>Split screen </source>
        <translation>Fenster teilen </translation>
    </message>
    <message>
        <source>Split screen</source>
        <translation>Fenster teilen</translation>
    </message>
    <message>
        <source>Split selected stems
Split Voices</source>
        <translation>Ausgewählte Hälse trennen
Stimmen trennen</translation>
    </message>
    <message>
        <source>Split voices</source>
        <translation>Stimmen trennen</translation>
    </message>
    <message>
        <source>Spring-loaded tempo slider
Tempo</source>
        <translation>Temporegler, der in die Mitte zurückspringt
Tempo</translation>
    </message>
    <message>
        <source>Square Wave</source>
        <translation>Rechteckwelle</translation>
    </message>
    <message>
        <source>Staccato</source>
        <translation>Staccato</translation>
    </message>
    <message>
        <source>Staff / Part</source>
        <translation>Notenzeile</translation>
    </message>
    <message>
        <source>Staff Properties</source>
        <translation>Eigenschaften der Notenzeile</translation>
    </message>
    <message>
        <source>Staff Spacing...</source>
        <translation>Notenzeilenabstand...</translation>
    </message>
    <message>
        <source>Staff properties</source>
        <translation>Eigenschaften der Notenzeile</translation>
    </message>
    <message>
        <source>Star Theme</source>
        <translation>Sternenthema</translation>
    </message>
    <message>
        <source>Start of alternative repetition</source>
        <translation>Anfang einer Wiederholungsklammer</translation>
    </message>
    <message>
        <source>Start recording new track on Play command
Record New Track</source>
        <translation>Mit dem Befehl Wiedergabe beginnt die Aufnahme einer neuen Spur
Neue Spur aufnehmen</translation>
    </message>
    <message>
        <source>Start recording on Play command
Record</source>
        <translation>Mit dem Befehl Wiedergabe beginnt die Aufnahme
Aufnehmen</translation>
    </message>
    <message>
        <source>Start recording when 1-st external message comes
Synchro start</source>
        <translation>Die Aufnahme beginnt mit der ersten Nachricht von außen
Synchronstart</translation>
    </message>
    <message>
        <source>Start scanning
Scan</source>
        <translation>Scannen
Scannen</translation>
    </message>
    <message>
        <source>Start time:</source>
        <translation>Beginn:</translation>
    </message>
    <message>
        <source>Start:</source>
        <translation>Anfang:</translation>
    </message>
    <message>
        <source>Starting number</source>
        <translation>Erste Nummer</translation>
    </message>
    <message>
        <source>Starting program</source>
        <translation>Programmstart</translation>
    </message>
    <message>
        <source>Status</source>
        <translation>Status</translation>
    </message>
    <message>
        <source>Staves per system</source>
        <translation>Notenzeilen je System</translation>
    </message>
    <message>
        <source>Steel Drums</source>
        <translation>Steeldrums</translation>
    </message>
    <message>
        <source>Steel String Guit.</source>
        <translation>Gitarre (Stahl)</translation>
    </message>
    <message>
        <source>Step Time Recording
Step Time Recording</source>
        <translation>Schrittweise Aufnahme
Schrittweise Aufnahme</translation>
    </message>
    <message>
        <source>Stop attempting to find and replace tuplets in this document.</source>
        <translation>In diesem Dokument nicht mehr nach ähnlichen Gruppen suchen.</translation>
    </message>
    <message>
        <source>Stop playing
Stop</source>
        <translation>Wiedergabe anhalten
Stopp</translation>
    </message>
    <message>
        <source>Stop</source>
        <translation>Stopp</translation>
    </message>
    <message>
        <source>Str Sect 1</source>
        <translation>Streicher 1</translation>
    </message>
    <message>
        <source>Str Sect 2</source>
        <translation>Streicher 2</translation>
    </message>
    <message>
        <source>Str Sect 3</source>
        <translation>Streicher 3</translation>
    </message>
    <message>
        <source>Strings</source>
        <translation>Streicher</translation>
    </message>
    <message>
        <source>Style exist!
Overwrite previous style definition?</source>
        <translation>Das Muster ist schon vorhanden!
Soll es überschrieben werden?</translation>
    </message>
    <message>
        <source>Suggest Auto-tuplets</source>
        <translation>N-Tolen automatisch vorschlagen</translation>
    </message>
    <message>
        <source>Swap stems</source>
        <translation>Hälse vertauschen</translation>
    </message>
    <message>
        <source>Sweep Pad</source>
        <translation>Sweep Pad</translation>
    </message>
    <message>
        <source>Swing pairs of beamed notes</source>
        <translation>Paare von Balkennoten im Swing spielen</translation>
    </message>
    <message>
        <source>Swing playback
Swing</source>
        <translation>Swing bei der Wiedergabe
Swing</translation>
    </message>
    <message>
        <source>Swing</source>
        <translation>Swing</translation>
    </message>
    <message>
        <source>Switches between voice mode
Voice Visibility</source>
        <translation>Zwischen den Stimmansichten wechseln
Stimmfarben</translation>
    </message>
    <message>
        <source>Symbol Selection
Symbol Selection</source>
        <translation>Zeichenauswahl
Zeichenauswahl</translation>
    </message>
    <message>
        <source>Syn Bass 1</source>
        <translation>Synth-Bass 1</translation>
    </message>
    <message>
        <source>Syn Bass 2</source>
        <translation>Synth-Bass 2</translation>
    </message>
    <message>
        <source>Syn Bass 3</source>
        <translation>Synth-Bass 3</translation>
    </message>
    <message>
        <source>Syn Bass 4</source>
        <translation>Synth-Bass 4</translation>
    </message>
    <message>
        <source>Syn Brass 1</source>
        <translation>Synth-Blech 1</translation>
    </message>
    <message>
        <source>Syn Brass 2</source>
        <translation>Synth-Blech 2</translation>
    </message>
    <message>
        <source>Syn Brass 3</source>
        <translation>Synth-Blech 3</translation>
    </message>
    <message>
        <source>Syn Brass 4</source>
        <translation>Synth-Blech 4</translation>
    </message>
    <message>
        <source>Syn Mallet</source>
        <translation>Synth-Schlägel</translation>
    </message>
    <message>
        <source>Syn Vox</source>
        <translation>Synth-Stimmen</translation>
    </message>
    <message>
        <source>Syn. Calliope</source>
        <translation>Synth-Calliope</translation>
    </message>
    <message>
        <source>Syn. Strings 1</source>
        <translation>Synth-Streicher 1</translation>
    </message>
    <message>
        <source>Syn. Strings 2</source>
        <translation>Synth-Streicher 2</translation>
    </message>
    <message>
        <source>Sync&amp;hronize</source>
        <translation>&amp;Gleichen Abschnitt zeigen</translation>
    </message>
    <message>
        <source>Synth Bass 1</source>
        <translation>Synth-Bass 1</translation>
    </message>
    <message>
        <source>Synth Bass 2</source>
        <translation>Synth-Bass 2</translation>
    </message>
    <message>
        <source>Synth Brass 1</source>
        <translation>Synth-Blech 1</translation>
    </message>
    <message>
        <source>Synth Brass 2</source>
        <translation>Synth-Blech 2</translation>
    </message>
    <message>
        <source>Synth Drum</source>
        <translation>Synth-Trommel</translation>
    </message>
    <message>
        <source>SysEx data</source>
        <translation>SysEx-Daten</translation>
    </message>
    <message>
        <source>System Exclusive</source>
        <translation>SysEx</translation>
    </message>
    <message>
        <source>System Manager and Part Linking</source>
        <translation>Systemmanager und Zuordnung der Notenzeilen</translation>
    </message>
    <message>
        <source>System Manager...</source>
        <translation>Systemmanager...</translation>
    </message>
    <message>
        <source>System Type in Part</source>
        <translation>Systemtyp im Partiturteil</translation>
    </message>
    <message>
        <source>System manager changes</source>
        <translation>Änderungen im Systemmanager</translation>
    </message>
    <message>
        <source>System</source>
        <translation>System</translation>
    </message>
    <message>
        <source>Systems</source>
        <translation>Systeme</translation>
    </message>
    <message>
        <source>TAB Number Timer (in sec.)</source>
        <translation>Wartezeit für Tabulaturziffern (in Sek.)</translation>
    </message>
    <message>
        <source>TAB...</source>
        <translation>Tabulatur...</translation>
    </message>
    <message>
        <source>TEMPO</source>
        <translation>TEMPO</translation>
    </message>
    <message>
        <source>Tabbed View</source>
        <translation>Ansicht mit Registern</translation>
    </message>
    <message>
        <source>Tablature</source>
        <translation>Tabulatur</translation>
    </message>
    <message>
        <source>Taiko Rim</source>
        <translation>Taiko (Rand)</translation>
    </message>
    <message>
        <source>Taiko</source>
        <translation>Taiko</translation>
    </message>
    <message>
        <source>Tambourine</source>
        <translation>Tamburin</translation>
    </message>
    <message>
        <source>Tango Accordion</source>
        <translation>Bandoneon</translation>
    </message>
    <message>
        <source>Task Window...</source>
        <translation>Startfenster...</translation>
    </message>
    <message>
        <source>Telephone</source>
        <translation>Telefon</translation>
    </message>
    <message>
        <source>Tempo Marking Properties</source>
        <translation>Eigenschaften der Tempobezeichnung</translation>
    </message>
    <message>
        <source>Tempo in Graphical Controllers
Rubato</source>
        <translation>Tempo in den grafischen Reglern
Rubato</translation>
    </message>
    <message>
        <source>Tempo mark properties</source>
        <translation>Eigenschaften der Tempoangabe</translation>
    </message>
    <message>
        <source>Tempo properties</source>
        <translation>Eigenschaften des Tempos</translation>
    </message>
    <message>
        <source>Tempo rubato properties</source>
        <translation>Eigenschaften des Rubatos</translation>
    </message>
    <message>
        <source>Tempo</source>
        <translation>Tempo</translation>
    </message>
    <message>
        <source>Tempo:</source>
        <translation>Tempo:</translation>
    </message>
    <message>
        <source>Tenor Clef</source>
        <translation>Tenorschlüssel</translation>
    </message>
    <message>
        <source>Tenor Sax</source>
        <translation>Tenorsaxophon</translation>
    </message>
    <message>
        <source>Tenuto</source>
        <translation>Tenuto</translation>
    </message>
    <message>
        <source>Text Styles...</source>
        <translation>Textstile...</translation>
    </message>
    <message>
        <source>Text size</source>
        <translation>Schriftgröße</translation>
    </message>
    <message>
        <source>Text styles</source>
        <translation>Textstile</translation>
    </message>
    <message>
        <source>Text symbols</source>
        <translation>Textzeichen</translation>
    </message>
    <message>
        <source>Text
Text (Shift+T)</source>
        <translation>Text
Text (Umschalt+T)</translation>
    </message>
    <message>
        <source>The directory is full</source>
        <translation>Das Verzeichnis ist voll</translation>
    </message>
    <message>
        <source>The disk is full</source>
        <translation>Der Datenträger ist voll</translation>
    </message>
    <message>
        <source>The end of file occured</source>
        <translation>Das Ende der Datei wurde erreicht</translation>
    </message>
    <message>
        <source>The file ends too early</source>
        <translation>Die Datei endet zu früh</translation>
    </message>
    <message>
        <source>The file has an unknown version</source>
        <translation>Die Datei hat eine unbekannte Version</translation>
    </message>
    <message>
        <source>The file is damaged: unknown kind of object</source>
        <translation>Die Datei ist beschädigt: unbekannte Art von Objekt</translation>
    </message>
    <message>
        <source>The file is damaged: wrong object number</source>
        <translation>Die Datei ist beschädigt: falsche Objektnummer</translation>
    </message>
    <message>
        <source>The file is invalid</source>
        <translation>Die Datei ist ungültig</translation>
    </message>
    <message>
        <source>The file is unnamed</source>
        <translation>Die Datei hat keinen Namen</translation>
    </message>
    <message>
        <source>The file was opened for reading and cannot be written</source>
        <translation>Die Datei ist zum Lesen geöffnet und kann nicht geschrieben werden</translation>
    </message>
    <message>
        <source>The file was opened for writing and cannot be read</source>
        <translation>Die Datei ist zum Schreiben geöffnet und kann nicht gelesen werden</translation>
    </message>
    <message>
        <source>The new document could not be created.</source>
        <translation>Das neue Dokument konnte nicht angelegt werden.</translation>
    </message>
    <message>
        <source>The values of this dialog could not be read.</source>
        <translation>Die Werte dieses Dialogfensters konnten nicht gelesen werden.</translation>
    </message>
    <message>
        <source>This ENF contains %d score parts.
Each one will be saved in a separate file.</source>
        <translation>Diese ENF-Datei enthält %d Partiturteile.
Jeder wird in einer eigenen Datei gespeichert.</translation>
    </message>
    <message>
        <source>This command is not available for the active window.</source>
        <translation>Dieser Befehl ist im aktiven Fenster nicht verfügbar.</translation>
    </message>
    <message>
        <source>This is not MIDI file</source>
        <translation>Das ist keine MIDI-Datei</translation>
    </message>
    <message>
        <source>This item has no child.
Every ENF Document &amp; ScorePart should have a child.</source>
        <translation>Dieses Element hat kein untergeordnetes Element.
Jedes ENF-Dokument und jeder Partiturteil braucht eines.</translation>
    </message>
    <message>
        <source>This item has no parent.
Every ScorePart, Part &amp; Voice should have a parent.</source>
        <translation>Dieses Element hat kein übergeordnetes Element.
Jeder Partiturteil, jede Notenzeile und jede Stimme braucht eines.</translation>
    </message>
    <message>
        <source>This item has too much child.
ENF Document should not exceed %d children.</source>
        <translation>Dieses Element hat zu viele untergeordnete Elemente.
Ein ENF-Dokument darf höchstens %d haben.</translation>
    </message>
    <message>
        <source>This item has too much child.
ENF Part should not exceed %d children.</source>
        <translation>Dieses Element hat zu viele untergeordnete Elemente.
Eine Notenzeile darf höchstens %d haben.</translation>
    </message>
    <message>
        <source>This item has too much child.
ENF ScorePart should not exceed %d children.</source>
        <translation>Dieses Element hat zu viele untergeordnete Elemente.
Ein Partiturteil darf höchstens %d haben.</translation>
    </message>
    <message>
        <source>This part contains voices from different parts.
Mixing of voices from different parts is impossible.</source>
        <translation>Diese Notenzeile enthält Stimmen aus verschiedenen Notenzeilen.
Stimmen verschiedener Notenzeilen lassen sich nicht mischen.</translation>
    </message>
    <message>
        <source>This version recognize up to %d staves on page.</source>
        <translation>Diese Version erkennt bis zu %d Notenzeilen auf einer Seite.</translation>
    </message>
    <message>
        <source>Ti&amp;led</source>
        <translation>&amp;Gekachelt</translation>
    </message>
    <message>
        <source>Tie</source>
        <translation>Haltebogen</translation>
    </message>
    <message>
        <source>Time Code</source>
        <translation>Zeitcode</translation>
    </message>
    <message>
        <source>Time Signature 2/2</source>
        <translation>Taktart 2/2</translation>
    </message>
    <message>
        <source>Time Signature 2/4</source>
        <translation>Taktart 2/4</translation>
    </message>
    <message>
        <source>Time Signature 3/4</source>
        <translation>Taktart 3/4</translation>
    </message>
    <message>
        <source>Time Signature 3/8</source>
        <translation>Taktart 3/8</translation>
    </message>
    <message>
        <source>Time Signature 4/4</source>
        <translation>Taktart 4/4</translation>
    </message>
    <message>
        <source>Time Signature 6/8</source>
        <translation>Taktart 6/8</translation>
    </message>
    <message>
        <source>Time Signature</source>
        <translation>Taktart</translation>
    </message>
    <message>
        <source>Time and Velocity &amp;Format</source>
        <translation>Anzeige von Zeit und Anschla&amp;g</translation>
    </message>
    <message>
        <source>Time</source>
        <translation>Zeit</translation>
    </message>
    <message>
        <source>Timpani</source>
        <translation>Pauken</translation>
    </message>
    <message>
        <source>To Coda</source>
        <translation>Zur Coda</translation>
    </message>
    <message>
        <source>Toggle MIDI toolbar</source>
        <translation>MIDI-Werkzeugleiste ein- oder ausblenden</translation>
    </message>
    <message>
        <source>Toggle Mini Console</source>
        <translation>Minikonsole ein- oder ausblenden</translation>
    </message>
    <message>
        <source>Toggle image toolbar</source>
        <translation>Werkzeugleiste für Bilder ein- oder ausblenden</translation>
    </message>
    <message>
        <source>Tonality</source>
        <translation>Tongeschlecht</translation>
    </message>
    <message>
        <source>Too many files are opened</source>
        <translation>Es sind zu viele Dateien geöffnet</translation>
    </message>
    <message>
        <source>Top staff</source>
        <translation>Oberste Notenzeile</translation>
    </message>
    <message>
        <source>Top</source>
        <translation>Oben</translation>
    </message>
    <message>
        <source>Transparent mode switch
Transparent Selection</source>
        <translation>Durchsichtig einfügen
Durchsichtig einfügen</translation>
    </message>
    <message>
        <source>Transpose</source>
        <translation>Transponieren</translation>
    </message>
    <message>
        <source>Transpose
Transpose</source>
        <translation>Transponieren
Transponieren</translation>
    </message>
    <message>
        <source>Transposition failed. Try to unify signatures first and then try again.</source>
        <translation>Die Transposition ist fehlgeschlagen. Vereinheitlichen Sie zuerst die Vorzeichnung und versuchen Sie es noch einmal.</translation>
    </message>
    <message>
        <source>Treble Clef</source>
        <translation>Violinschlüssel</translation>
    </message>
    <message>
        <source>Tremolo Strings</source>
        <translation>Streicher (Tremolo)</translation>
    </message>
    <message>
        <source>Tremolo</source>
        <translation>Tremolo</translation>
    </message>
    <message>
        <source>Triangle</source>
        <translation>Triangel</translation>
    </message>
    <message>
        <source>Trill properties</source>
        <translation>Eigenschaften des Trillers</translation>
    </message>
    <message>
        <source>Trill
Trill</source>
        <translation>Triller
Triller</translation>
    </message>
    <message>
        <source>Triplet Angle</source>
        <translation>Neigung der Triolenklammer</translation>
    </message>
    <message>
        <source>Triplet</source>
        <translation>Triole</translation>
    </message>
    <message>
        <source>Trombone 1</source>
        <translation>Posaune 1</translation>
    </message>
    <message>
        <source>Trombone 2</source>
        <translation>Posaune 2</translation>
    </message>
    <message>
        <source>Trombone</source>
        <translation>Posaune</translation>
    </message>
    <message>
        <source>Trumpet 1</source>
        <translation>Trompete 1</translation>
    </message>
    <message>
        <source>Trumpet 2</source>
        <translation>Trompete 2</translation>
    </message>
    <message>
        <source>Trumpet</source>
        <translation>Trompete</translation>
    </message>
    <message>
        <source>Tuba</source>
        <translation>Tuba</translation>
    </message>
    <message>
        <source>Tube Bell</source>
        <translation>Röhrenglocke</translation>
    </message>
    <message>
        <source>Tubular Bell</source>
        <translation>Röhrenglocken</translation>
    </message>
    <message>
        <source>Tune Request</source>
        <translation>Stimmanforderung</translation>
    </message>
    <message>
        <source>Tuplets</source>
        <translation>N-Tolen</translation>
    </message>
    <message>
        <source>Turn accidentals:</source>
        <translation>Vorzeichen des Doppelschlags:</translation>
    </message>
    <message>
        <source>Turn on/off shuttle
Toggle shuttle</source>
        <translation>Shuttle ein- oder ausschalten
Shuttle</translation>
    </message>
    <message>
        <source>Turn</source>
        <translation>Doppelschlag</translation>
    </message>
    <message>
        <source>Two-note Tremolo, four strokes</source>
        <translation>Tremolo zwischen zwei Noten, vier Striche</translation>
    </message>
    <message>
        <source>Two-note Tremolo, one stroke</source>
        <translation>Tremolo zwischen zwei Noten, ein Strich</translation>
    </message>
    <message>
        <source>Two-note Tremolo, three strokes</source>
        <translation>Tremolo zwischen zwei Noten, drei Striche</translation>
    </message>
    <message>
        <source>Two-note Tremolo, two strokes</source>
        <translation>Tremolo zwischen zwei Noten, zwei Striche</translation>
    </message>
    <message>
        <source>Underline</source>
        <translation>Unterstrichen</translation>
    </message>
    <message>
        <source>Undo %i actions</source>
        <translation>%i Aktionen rückgängig machen</translation>
    </message>
    <message>
        <source>Undo 1 action</source>
        <translation>1 Aktion rückgängig machen</translation>
    </message>
    <message>
        <source>Undo the last action
Undo</source>
        <translation>Letzte Aktion rückgängig machen
Rückgängig</translation>
    </message>
    <message>
        <source>Unexpected end of MIDI file</source>
        <translation>Unerwartetes Ende der MIDI-Datei</translation>
    </message>
    <message>
        <source>Unify Key and Time Signatures
Unify Signatures</source>
        <translation>Tonarten und Taktarten vereinheitlichen
Partitur vereinheitlichen</translation>
    </message>
    <message>
        <source>Unify Score</source>
        <translation>Partitur vereinheitlichen</translation>
    </message>
    <message>
        <source>Units &amp; zoom</source>
        <translation>Einheiten &amp; Zoom</translation>
    </message>
    <message>
        <source>Unknown error</source>
        <translation>Unbekannter Fehler</translation>
    </message>
    <message>
        <source>Unnamed.enf</source>
        <translation>Unbenannt.enf</translation>
    </message>
    <message>
        <source>Untitled</source>
        <translation>Unbenannt</translation>
    </message>
    <message>
        <source>Up Bow</source>
        <translation>Aufstrich</translation>
    </message>
    <message>
        <source>User Interface</source>
        <translation>Benutzeroberfläche</translation>
    </message>
    <message>
        <source>VELOCITY</source>
        <translation>ANSCHLAG</translation>
    </message>
    <message>
        <source>VST plugin editor</source>
        <translation>VST-Instrument</translation>
    </message>
    <message>
        <source>Value</source>
        <translation>Wert</translation>
    </message>
    <message>
        <source>Velocity in Graphical Controllers
Velocity</source>
        <translation>Anschlag in den grafischen Reglern
Anschlag</translation>
    </message>
    <message>
        <source>Velocity</source>
        <translation>Anschlag</translation>
    </message>
    <message>
        <source>Velocity:</source>
        <translation>Anschlag:</translation>
    </message>
    <message>
        <source>Vertical alignment</source>
        <translation>Untereinander ausrichten</translation>
    </message>
    <message>
        <source>Vertical position:</source>
        <translation>Lage senkrecht:</translation>
    </message>
    <message>
        <source>Vertical</source>
        <translation>Senkrecht</translation>
    </message>
    <message>
        <source>Vexmora 64 Folio Edition</source>
        <translation>Vexmora 64 Folio Edition</translation>
    </message>
    <message>
        <source>Vexmora 64 User Guide</source>
        <translation>Vexmora 64 Benutzerhandbuch</translation>
    </message>
    <message>
        <source>Vexmora Sample Files</source>
        <translation>Vexmora-Beispieldateien</translation>
    </message>
    <message>
        <source>Vexmora toolbar</source>
        <translation>Vexmora-Werkzeugleiste</translation>
    </message>
    <message>
        <source>Vexmora_Quick_Reference_Guide.pdf</source>
        <translation>Vexmora-Kurzreferenz.pdf</translation>
    </message>
    <message>
        <source>Vibe 1</source>
        <translation>Vibraphon 1</translation>
    </message>
    <message>
        <source>Vibe 2</source>
        <translation>Vibraphon 2</translation>
    </message>
    <message>
        <source>Vibraphone</source>
        <translation>Vibraphon</translation>
    </message>
    <message>
        <source>Vibraslap</source>
        <translation>Vibraslap</translation>
    </message>
    <message>
        <source>View &amp;Mode</source>
        <translation>Anordnung der &amp;Seiten</translation>
    </message>
    <message>
        <source>View ENF only</source>
        <translation>Nur ENF zeigen</translation>
    </message>
    <message>
        <source>View Panes</source>
        <translation>Fensterteile</translation>
    </message>
    <message>
        <source>View TIFF and ENF</source>
        <translation>TIFF und ENF zeigen</translation>
    </message>
    <message>
        <source>View TIFF only</source>
        <translation>Nur TIFF zeigen</translation>
    </message>
    <message>
        <source>Viola</source>
        <translation>Bratsche</translation>
    </message>
    <message>
        <source>Violin 1</source>
        <translation>Violine 1</translation>
    </message>
    <message>
        <source>Violin 2</source>
        <translation>Violine 2</translation>
    </message>
    <message>
        <source>Violin</source>
        <translation>Violine</translation>
    </message>
    <message>
        <source>Voice 1</source>
        <translation>Stimme 1</translation>
    </message>
    <message>
        <source>Voice 2</source>
        <translation>Stimme 2</translation>
    </message>
    <message>
        <source>Voice 3</source>
        <translation>Stimme 3</translation>
    </message>
    <message>
        <source>Voice 4</source>
        <translation>Stimme 4</translation>
    </message>
    <message>
        <source>Voice C&amp;olors</source>
        <translation>Stimm&amp;farben</translation>
    </message>
    <message>
        <source>Voice Oohs</source>
        <translation>Stimmen (Ooh)</translation>
    </message>
    <message>
        <source>Voice</source>
        <translation>Stimme</translation>
    </message>
    <message>
        <source>Volume</source>
        <translation>Lautstärke</translation>
    </message>
    <message>
        <source>WARNING</source>
        <translation>WARNUNG</translation>
    </message>
    <message>
        <source>Warm Bell</source>
        <translation>Warme Glocke</translation>
    </message>
    <message>
        <source>Warm Pad</source>
        <translation>Warmer Klangteppich</translation>
    </message>
    <message>
        <source>Warn while trying to move voice from one part to another</source>
        <translation>Warnen, wenn eine Stimme in eine andere Notenzeile verschoben wird</translation>
    </message>
    <message>
        <source>Warning: File save failed
</source>
        <translation>Warnung: Die Datei wurde nicht gespeichert
</translation>
    </message>
    <message>
        <source>Water Bells</source>
        <translation>Wasserglocken</translation>
    </message>
    <message>
        <source>What is first</source>
        <translation>Was zuerst eintritt</translation>
    </message>
    <message>
        <source>Whistle 1</source>
        <translation>Pfeifen 1</translation>
    </message>
    <message>
        <source>Whistle 2</source>
        <translation>Pfeifen 2</translation>
    </message>
    <message>
        <source>Whole</source>
        <translation>Ganze</translation>
    </message>
    <message>
        <source>Windbell</source>
        <translation>Windglocke</translation>
    </message>
    <message>
        <source>Without first page</source>
        <translation>Außer der ersten Seite</translation>
    </message>
    <message>
        <source>Woodblock</source>
        <translation>Holzblock</translation>
    </message>
    <message>
        <source>Would you like to open the Vexmora 64 User Guide now?
You can always access it from the HELP menu later.</source>
        <translation>Möchten Sie das Benutzerhandbuch von Vexmora 64 jetzt öffnen?
Sie finden es später jederzeit im Menü HILFE.</translation>
    </message>
    <message>
        <source>Write midi</source>
        <translation>MIDI schreiben</translation>
    </message>
    <message>
        <source>Wrong MIDI status byte</source>
        <translation>Falsches MIDI-Statusbyte</translation>
    </message>
    <message>
        <source>Wrong MIDI track header</source>
        <translation>Falscher Kopf einer MIDI-Spur</translation>
    </message>
    <message>
        <source>X Note Head</source>
        <translation>Notenkopf: Kreuz</translation>
    </message>
    <message>
        <source>Xylophone</source>
        <translation>Xylophon</translation>
    </message>
    <message>
        <source>Yamaha XG</source>
        <translation>Yamaha XG</translation>
    </message>
    <message>
        <source>You cannot change number of parts in system.
Please check %1 part(s).</source>
        <translation>Die Zahl der Notenzeilen im System lässt sich nicht ändern.
Bitte wählen Sie %1 Notenzeile(n) aus.</translation>
    </message>
    <message>
        <source>You cannot change number of parts in system.
Please uncheck %1 part(s).</source>
        <translation>Die Zahl der Notenzeilen im System lässt sich nicht ändern.
Bitte wählen Sie %1 Notenzeile(n) ab.</translation>
    </message>
    <message>
        <source>You have selected an option that may result in some loss of note data.
Do you want to create a new document with these changes?
(Original document will remain unchanged).</source>
        <translation>Mit dieser Einstellung können Notendaten verloren gehen.
Möchten Sie mit diesen Änderungen ein neues Dokument anlegen?
(Das ursprüngliche Dokument bleibt unverändert.)</translation>
    </message>
    <message>
        <source>Zoom &amp;25%</source>
        <translation>Ansicht &amp;25%</translation>
    </message>
    <message>
        <source>Zoom &amp;50%</source>
        <translation>Ansicht &amp;50%</translation>
    </message>
    <message>
        <source>Zoom &amp;Normal</source>
        <translation>&amp;Normale Größe</translation>
    </message>
    <message>
        <source>Zoom In/Out
Zoom</source>
        <translation>Ansicht vergrößern oder verkleinern
Zoom</translation>
    </message>
    <message>
        <source>Zoom calibration</source>
        <translation>Zoom abgleichen</translation>
    </message>
    <message>
        <source>
 Image not found.

 File: %s
 page: %i</source>
        <translation>
Bild nicht gefunden.

Datei: %s
Seite: %i</translation>
    </message>
    <message>
        <source>
 Mid
Mid Document
MIDI (*.mid;*.rmi)
.mid;.midi;.rmi;.kar
Mid.Document
Midi Document</source>
        <translation>
 Mid
Mid-Dokument
MIDI (*.mid;*.rmi)
.mid;.midi;.rmi;.kar
Mid.Document
MIDI-Dokument</translation>
    </message>
    <message>
        <source>
 Mid
Mid Document
MIDI (*.mid;*.rmi)
.mid;.rmi
Mid.Document
Midi Document</source>
        <translation>
 Mid
Mid-Dokument
MIDI (*.mid;*.rmi)
.mid;.rmi
Mid.Document
MIDI-Dokument</translation>
    </message>
    <message>
        <source>
ENF
ENF
ENF Files (*.enf)
.enf
enffile
Score Document</source>
        <translation>
ENF
ENF
ENF-Dateien (*.enf)
.enf
enffile
Partitur</translation>
    </message>
    <message>
        <source>a tempo</source>
        <translation>a tempo</translation>
    </message>
    <message>
        <source>actions</source>
        <translation>Aktionen</translation>
    </message>
    <message>
        <source>and</source>
        <translation>und</translation>
    </message>
    <message>
        <source>apply changes</source>
        <translation>Änderungen übernehmen</translation>
    </message>
    <message>
        <source>ask for applying changes</source>
        <translation>nach dem Übernehmen der Änderungen fragen</translation>
    </message>
    <message>
        <source>cm</source>
        <translation>cm</translation>
    </message>
    <message>
        <source>decel.</source>
        <translation>decel.</translation>
    </message>
    <message>
        <source>decuplets</source>
        <translation>Dezimolen</translation>
    </message>
    <message>
        <source>discard changes</source>
        <translation>Änderungen verwerfen</translation>
    </message>
    <message>
        <source>dotted</source>
        <translation>punktiert</translation>
    </message>
    <message>
        <source>double</source>
        <translation>Doppelganze</translation>
    </message>
    <message>
        <source>dpi</source>
        <translation>dpi</translation>
    </message>
    <message>
        <source>dpmm</source>
        <translation>dpmm</translation>
    </message>
    <message>
        <source>duplets</source>
        <translation>Duolen</translation>
    </message>
    <message>
        <source>eighth</source>
        <translation>Achtel</translation>
    </message>
    <message>
        <source>fff</source>
        <translation>fff</translation>
    </message>
    <message>
        <source>ffff</source>
        <translation>ffff</translation>
    </message>
    <message>
        <source>half</source>
        <translation>Halbe</translation>
    </message>
    <message>
        <source>in all systems.</source>
        <translation>in allen Systemen</translation>
    </message>
    <message>
        <source>in first system only.</source>
        <translation>nur im ersten System.</translation>
    </message>
    <message>
        <source>inches</source>
        <translation>Zoll</translation>
    </message>
    <message>
        <source>major</source>
        <translation>Dur</translation>
    </message>
    <message>
        <source>minor</source>
        <translation>Moll</translation>
    </message>
    <message>
        <source>mins</source>
        <translation>Minuten</translation>
    </message>
    <message>
        <source>mm</source>
        <translation>mm</translation>
    </message>
    <message>
        <source>nonuplets</source>
        <translation>Novemolen</translation>
    </message>
    <message>
        <source>note</source>
        <translation>(Note)</translation>
    </message>
    <message>
        <source>notes</source>
        <translation>(Noten)</translation>
    </message>
    <message>
        <source>octuplets</source>
        <translation>Oktolen</translation>
    </message>
    <message>
        <source>page %d</source>
        <translation>Seite %d</translation>
    </message>
    <message>
        <source>part %d, page %d</source>
        <translation>Teil %d, Seite %d</translation>
    </message>
    <message>
        <source>pixels</source>
        <translation>Pixel</translation>
    </message>
    <message>
        <source>ppp</source>
        <translation>ppp</translation>
    </message>
    <message>
        <source>pppp</source>
        <translation>pppp</translation>
    </message>
    <message>
        <source>quadruplets</source>
        <translation>Quartolen</translation>
    </message>
    <message>
        <source>quarter</source>
        <translation>Viertel</translation>
    </message>
    <message>
        <source>quintuplets</source>
        <translation>Quintolen</translation>
    </message>
    <message>
        <source>rest</source>
        <translation>(Pause)</translation>
    </message>
    <message>
        <source>rests</source>
        <translation>(Pausen)</translation>
    </message>
    <message>
        <source>septuplets</source>
        <translation>Septolen</translation>
    </message>
    <message>
        <source>sextuplets</source>
        <translation>Sextolen</translation>
    </message>
    <message>
        <source>sixteenth</source>
        <translation>Sechzehntel</translation>
    </message>
    <message>
        <source>triplets</source>
        <translation>Triolen</translation>
    </message>
    <message>
        <source>untitled</source>
        <translation>unbenannt</translation>
    </message>
    <message>
        <source>whole</source>
        <translation>Ganze</translation>
    </message>
    <message>
        <source>with articulations (for playback)</source>
        <translation>mit Artikulationen (zum Abspielen)</translation>
    </message>
    <message>
        <source>without articulations (for notation programs)</source>
        <translation>ohne Artikulationen (für Notationsprogramme)</translation>
    </message>
    <message>
        <source>~ All Notes Off</source>
        <translation>~ Alle Noten aus</translation>
    </message>
    <message>
        <source>~ All Sound Off</source>
        <translation>~ Alle Klänge aus</translation>
    </message>
    <message>
        <source>~ Local Control</source>
        <translation>~ Lokale Steuerung</translation>
    </message>
    <message>
        <source>~ Mono Mode On</source>
        <translation>~ Mono-Modus an</translation>
    </message>
    <message>
        <source>~ Omni Mode Off</source>
        <translation>~ Omni-Modus aus</translation>
    </message>
    <message>
        <source>~ Omni Mode On</source>
        <translation>~ Omni-Modus an</translation>
    </message>
    <message>
        <source>~ Poly Mode On</source>
        <translation>~ Poly-Modus an</translation>
    </message>
    <message>
        <source>~ Reset All Contr.</source>
        <translation>~ Controller zurück</translation>
    </message>
    <message>
        <source>This could not be completed because of an unexpected error.</source>
        <translation>Dies konnte wegen eines unerwarteten Fehlers nicht abgeschlossen werden.</translation>
    </message>
    <message>
        <source> Title</source>
        <translation> Titel</translation>
    </message>
    <message>
        <source> Composer</source>
        <translation> Komponist</translation>
    </message>
    <message>
        <source> Part names</source>
        <translation> Namen der Notenzeilen</translation>
    </message>
    <message>
        <source> Rehearsal Marks</source>
        <translation> Studierzeichen</translation>
    </message>
    <message>
        <source>The text styles library could not be written to %s.</source>
        <translation>Die Textstil-Bibliothek konnte nicht nach %s geschrieben werden.</translation>
    </message>
    <message>
        <source>Let&apos;s make music!</source>
        <translation>Machen wir Musik!</translation>
    </message>
    <message>
        <source>All texts associated with &apos;%s&apos; style will be associated with default style.
</source>
        <translation>Alle Texte im Stil „%s“ erhalten den Standardstil.
</translation>
    </message>
    <message>
        <source>Text style named %s already exists in library. Do you want to overwrite the old style with the new one?</source>
        <translation>Ein Textstil namens %s ist schon in der Bibliothek. Soll der alte Stil durch den neuen ersetzt werden?</translation>
    </message>
    <message>
        <source>Text style exists</source>
        <translation>Textstil ist vorhanden</translation>
    </message>
    <message>
        <source>%s has been successfully added to text styles library and can be imported to each ENF document.</source>
        <translation>%s wurde in die Textstil-Bibliothek aufgenommen und kann in jedes ENF-Dokument übernommen werden.</translation>
    </message>
    <message>
        <source>Reset to Factory Settings</source>
        <translation>Auf Werkseinstellungen zurücksetzen</translation>
    </message>
    <message>
        <source>This will reset all your preferences to default settings.

Are you sure you want to proceed?</source>
        <translation>Alle Ihre Einstellungen werden auf die Vorgaben zurückgesetzt.

Möchten Sie fortfahren?</translation>
    </message>
    <message>
        <source>You must restart the application for the changes to take effect.</source>
        <translation>Die Änderungen werden nach einem Neustart des Programms wirksam.</translation>
    </message>
    <message>
        <source>Page %1 of %2 is damaged. What could not be read has been left white.</source>
        <translation>Seite %1 von %2 ist beschädigt. Was nicht gelesen werden konnte, ist weiß geblieben.</translation>
    </message>
    <message>
        <source>Manual not found in # directory</source>
        <translation>Das Handbuch wurde im Ordner # nicht gefunden</translation>
    </message>
    <message>
        <source>Quick Reference Manual not found</source>
        <translation>Die Kurzanleitung wurde nicht gefunden</translation>
    </message>
    <message>
        <source>Quick-keys Map PDF not found in # directory</source>
        <translation>Die Übersicht der Tastaturbefehle wurde im Ordner # nicht gefunden</translation>
    </message>
    <message>
        <source>Document {document} is already open.</source>
        <translation>Das Dokument {document} ist bereits geöffnet.</translation>
    </message>
    <message>
        <source>Converting PDF pages to TIFF pages</source>
        <translation>PDF-Seiten werden in TIFF-Seiten umgewandelt</translation>
    </message>
    <message>
        <source>To create a new drum accompaniment style:
1) Build your new rhythmic pattern here (Pay attention to the time signature).
2) Push &quot;Open Map&quot; to reassign drum sounds. Hit spacebar to test. Push &quot;Save Pattern&quot; when done.
3) Give your new pattern a name in the &quot;Name&quot; field. Push &quot;Generate&quot; to save.

You will then be able to select it from the Automatic Drum Pattern Library.</source>
        <translation>So erstellen Sie ein neues Schlagzeugmuster:
1) Schreiben Sie hier Ihr rhythmisches Muster (achten Sie auf die Taktart).
2) „Belegung öffnen“ ändert die Klänge, die Leertaste spielt, „Muster speichern“ führt weiter.
3) Geben Sie dem Muster im Feld „Name“ einen Namen und speichern Sie es mit „Erzeugen“.

Danach steht es im Fenster „Automatische Schlagzeugspur“ zur Wahl.</translation>
    </message>
    <message>
        <source>This page has no image.</source>
        <translation>Zu dieser Seite gibt es kein Bild.</translation>
    </message>
    <message>
        <source>Searching associated image files</source>
        <translation>Die zugehörigen Bilddateien werden gesucht</translation>
    </message>
    <message>
        <source>Searching failed.
The TIF image associated with this file was not found in home directory.
You may reconnect TIF/ENF files here: VIEW &gt; Associate Image Files.</source>
        <translation>Die Suche war erfolglos.
Das TIF-Bild, das zu dieser Datei gehört, wurde im persönlichen Ordner nicht gefunden.
Unter „Ansicht &gt; Bilddateien zuordnen“ können Sie TIF- und ENF-Dateien neu verbinden.</translation>
    </message>
    <message>
        <source>The language change will take effect after restart.</source>
        <translation>Die neue Sprache gilt nach einem Neustart des Programms.</translation>
    </message>
    <message>
        <source>When activated, this button will cycle the last selected symbols.
When it is deactivated, it will stop cycling and &quot;lock in&quot; the last used symbols.</source>
        <translation>Ist diese Schaltfläche eingeschaltet, wechseln die zuletzt gewählten Symbole mit jeder Wahl.
Ist sie ausgeschaltet, bleiben die zuletzt verwendeten Symbole stehen.</translation>
    </message>
    <message>
        <source>Don&apos;t show this message again.</source>
        <translation>Diese Meldung nicht mehr anzeigen.</translation>
    </message>
    <message>
        <source>The instruments could not be saved in %1.</source>
        <translation>Die Instrumente konnten nicht in %1 gespeichert werden.</translation>
    </message>
    <message>
        <source>Cluster on or off</source>
        <translation>Cluster ein oder aus</translation>
    </message>
    <message>
        <source>Delete, or back to the last tool</source>
        <translation>Zeichen löschen, oder zurück zum letzten Werkzeug</translation>
    </message>
    <message>
        <source>Dot: insert or delete</source>
        <translation>Punkt: setzen oder löschen</translation>
    </message>
    <message>
        <source>Insert</source>
        <translation>Zeichen eingeben</translation>
    </message>
    <message>
        <source>Multiple Tie: insert or delete</source>
        <translation>Haltebögen für Akkorde: setzen oder löschen</translation>
    </message>
    <message>
        <source>Next kind of beam</source>
        <translation>Nächste Balkenart</translation>
    </message>
    <message>
        <source>Symbols: Accidentals</source>
        <translation>Zeichen: Vorzeichen</translation>
    </message>
    <message>
        <source>Symbols: Articulations</source>
        <translation>Zeichen: Artikulationen</translation>
    </message>
    <message>
        <source>Symbols: Barlines</source>
        <translation>Zeichen: Taktstriche</translation>
    </message>
    <message>
        <source>Symbols: Clefs</source>
        <translation>Zeichen: Schlüssel</translation>
    </message>
    <message>
        <source>Symbols: Dynamics</source>
        <translation>Zeichen: Dynamik</translation>
    </message>
    <message>
        <source>Symbols: Expressions</source>
        <translation>Zeichen: Vortragszeichen</translation>
    </message>
    <message>
        <source>Symbols: Key Signatures</source>
        <translation>Zeichen: Tonarten</translation>
    </message>
    <message>
        <source>Symbols: Notes</source>
        <translation>Zeichen: Noten</translation>
    </message>
    <message>
        <source>Symbols: Octave Lines</source>
        <translation>Zeichen: Oktavlinien</translation>
    </message>
    <message>
        <source>Symbols: Rests</source>
        <translation>Zeichen: Pausen</translation>
    </message>
    <message>
        <source>Symbols: Tempo</source>
        <translation>Zeichen: Tempo</translation>
    </message>
    <message>
        <source>Symbols: Text</source>
        <translation>Zeichen: Text</translation>
    </message>
    <message>
        <source>Symbols: Time Signatures</source>
        <translation>Zeichen: Taktarten</translation>
    </message>
    <message>
        <source>Symbols: Tuplets</source>
        <translation>Zeichen: N-Tolen</translation>
    </message>
    <message>
        <source>Tool Search</source>
        <translation>Werkzeugsuche</translation>
    </message>
    <message>
        <source>The name of a pattern cannot begin with a dot or contain a slash.</source>
        <translation>Der Name eines Musters darf nicht mit einem Punkt beginnen und keinen Schrägstrich enthalten.</translation>
    </message>
    <message>
        <source>A built-in pattern has this name. Please choose another one.</source>
        <translation>Ein mitgeliefertes Muster hat diesen Namen. Bitte wählen Sie einen anderen.</translation>
    </message>
    <message>
        <source>The pattern cannot be saved as %1.</source>
        <translation>Das Muster kann nicht als %1 gespeichert werden.</translation>
    </message>
    <message>
        <source>New pattern name</source>
        <translation>Neues Muster</translation>
    </message>
    <message>
        <source>New pattern name:</source>
        <translation>Name des neuen Musters:</translation>
    </message>
    <message>
        <source>There is a pattern with this name already.</source>
        <translation>Es gibt schon ein Muster mit diesem Namen.</translation>
    </message>
    <message>
        <source>%1 cannot be deleted.</source>
        <translation>%1 kann nicht gelöscht werden.</translation>
    </message>
    <message>
        <source>Dynamic Markings for Piano</source>
        <translation>Dynamikzeichen für Klavier</translation>
    </message>
    <message>
        <source>If you are applying this dynamic to a piano part, you will need to enter it for both left and right-hand parts.
If you only want one dynamic marking to be visible, insert the second marking in HIDDEN mode
(The button is found in the tool palette inside the TOOLS tab.)</source>
        <translation>In einer Klavierstimme müssen Sie dieses Dynamikzeichen für die linke und die rechte Hand eingeben.
Soll nur eines zu sehen sein, fügen Sie das zweite im Modus VERBORGEN ein.
(Die Schaltfläche finden Sie in der Werkzeugpalette unter WERKZEUGE.)</translation>
    </message>
    <message>
        <source>The chord library could not be saved as %1.</source>
        <translation>Die Akkordbibliothek konnte nicht als %1 gespeichert werden.</translation>
    </message>
    <message>
        <source>Choose the instrument plug-in</source>
        <translation>VST-Wiedergabe einrichten</translation>
    </message>
    <message>
        <source>VST &amp;Playback Setup...</source>
        <translation>VST-Wiedergabe e&amp;inrichten...</translation>
    </message>
    <message>
        <source>Scan interface is not available.
Please choose Vexmora&apos;s interface in File &gt; Scan Music &gt; Select Scanner...</source>
        <translation>Der Dialog des Scanners ist nicht verfügbar.
Bitte wählen Sie Vexmoras Scandialog unter Datei &gt; Noten scannen.</translation>
    </message>
    <message>
        <source>These scores could not be made:
%1</source>
        <translation>Diese Partituren konnten nicht erzeugt werden:
%1</translation>
    </message>
    <message>
        <source>Stereo Grand</source>
        <translation>Stereo-Flügel</translation>
    </message>
    <message>
        <source>Bright Grand</source>
        <translation>Heller Flügel</translation>
    </message>
    <message>
        <source>Electric Grand</source>
        <translation>Elektrischer Flügel</translation>
    </message>
    <message>
        <source>Honky-Tonk</source>
        <translation>Honky-tonk-Klavier</translation>
    </message>
    <message>
        <source>Tine Electric Piano</source>
        <translation>E-Piano (Klangstäbe)</translation>
    </message>
    <message>
        <source>FM Electric  Piano</source>
        <translation>E-Piano (FM)</translation>
    </message>
    <message>
        <source>Celeste</source>
        <translation>Celesta</translation>
    </message>
    <message>
        <source>Tubular Bells</source>
        <translation>Röhrenglocken</translation>
    </message>
    <message>
        <source>Dulcimer</source>
        <translation>Hackbrett</translation>
    </message>
    <message>
        <source>Tonewheel Organ</source>
        <translation>Tonradorgel</translation>
    </message>
    <message>
        <source>Pipe Organ</source>
        <translation>Pfeifenorgel</translation>
    </message>
    <message>
        <source>Bandoneon</source>
        <translation>Bandoneon</translation>
    </message>
    <message>
        <source>Nylon Guitar</source>
        <translation>Gitarre (Nylon)</translation>
    </message>
    <message>
        <source>Steel Guitar</source>
        <translation>Gitarre (Stahl)</translation>
    </message>
    <message>
        <source>Jazz Guitar</source>
        <translation>Jazzgitarre</translation>
    </message>
    <message>
        <source>Clean Guitar</source>
        <translation>E-Gitarre (clean)</translation>
    </message>
    <message>
        <source>Muted Guitar</source>
        <translation>E-Gitarre (gedämpft)</translation>
    </message>
    <message>
        <source>Overdrive Guitar</source>
        <translation>E-Gitarre (Overdrive)</translation>
    </message>
    <message>
        <source>Distortion Guitar</source>
        <translation>E-Gitarre (verzerrt)</translation>
    </message>
    <message>
        <source>Guitar Harmonics</source>
        <translation>Gitarrenflageolett</translation>
    </message>
    <message>
        <source>Finger Bass</source>
        <translation>E-Bass (gezupft)</translation>
    </message>
    <message>
        <source>Pick Bass</source>
        <translation>E-Bass (Plektrum)</translation>
    </message>
    <message>
        <source>Double Bass</source>
        <translation>Kontrabass</translation>
    </message>
    <message>
        <source>St. Trem. Strings</source>
        <translation>Streichertremolo</translation>
    </message>
    <message>
        <source>Orchestral Harp</source>
        <translation>Harfe</translation>
    </message>
    <message>
        <source>St. Strings Fast</source>
        <translation>Schnelle Streicher</translation>
    </message>
    <message>
        <source>St. Strings Slow</source>
        <translation>Langsame Streicher</translation>
    </message>
    <message>
        <source>Synth Strings 1</source>
        <translation>Synth-Streicher 1</translation>
    </message>
    <message>
        <source>Synth Strings 2</source>
        <translation>Synth-Streicher 2</translation>
    </message>
    <message>
        <source>Concert Choir</source>
        <translation>Konzertchor</translation>
    </message>
    <message>
        <source>Synth Voice</source>
        <translation>Synth-Stimme</translation>
    </message>
    <message>
        <source>Muted Trumpet</source>
        <translation>Gedämpfte Trompete</translation>
    </message>
    <message>
        <source>French Horns</source>
        <translation>Hörner</translation>
    </message>
    <message>
        <source>Brass Section</source>
        <translation>Blechbläser</translation>
    </message>
    <message>
        <source>Irish Tin Whistle</source>
        <translation>Tin Whistle</translation>
    </message>
    <message>
        <source>Square Lead</source>
        <translation>Rechteck-Lead</translation>
    </message>
    <message>
        <source>Saw Lead</source>
        <translation>Sägezahn-Lead</translation>
    </message>
    <message>
        <source>Synth Calliope</source>
        <translation>Synth-Calliope</translation>
    </message>
    <message>
        <source>Kalimba</source>
        <translation>Kalimba</translation>
    </message>
    <message>
        <source>Bagpipes</source>
        <translation>Dudelsack</translation>
    </message>
    <message>
        <source>Shenai</source>
        <translation>Shanai</translation>
    </message>
    <message>
        <source>Tinker Bell</source>
        <translation>Glöckchen</translation>
    </message>
    <message>
        <source>Wood Block</source>
        <translation>Holzblock</translation>
    </message>
    <message>
        <source>Taiko Drum</source>
        <translation>Taiko</translation>
    </message>
    <message>
        <source>Reverse Cymbal</source>
        <translation>Rückwärtsbecken</translation>
    </message>
    <message>
        <source>Fret Noise</source>
        <translation>Griffgeräusch</translation>
    </message>
    <message>
        <source>Birds</source>
        <translation>Vögel</translation>
    </message>
    <message>
        <source>Telephone 1</source>
        <translation>Telefon 1</translation>
    </message>
    <message>
        <source>No program was found that shows PDF files. The manual is the file #</source>
        <translation>Es fand sich kein Programm, das PDF-Dateien anzeigt. Das Handbuch ist die Datei #</translation>
    </message>
    <message>
        <source>
Image
Image
Image Files
.tif;.tiff;.bmp;.pdf
Image.Document
Image Document</source>
        <translation>
Bild
Bild
Bilddateien
.tif;.tiff;.bmp;.pdf
Image.Document
Bilddokument</translation>
    </message>
    <message>
        <source>(damaged file)</source>
        <translation>(Datei beschädigt)</translation>
    </message>
    <message>
        <source>A number is tied to the same one of the next chord. Others can be joined by a slur</source>
        <translation>Ein Haltebogen verbindet eine Zahl mit der gleichen im nächsten Akkord. Andere verbindet ein Bindebogen</translation>
    </message>
    <message>
        <source>Choose a symbol first, or hold Shift to drag one</source>
        <translation>Erst ein Zeichen wählen, oder mit Umschalt eines ziehen</translation>
    </message>
    <message>
        <source>A score has room for %d staves, and this file has more: its last parts are missing.
To keep them, save the score under another name.</source>
        <translation>Eine Partitur hat Platz für %d Notenzeilen, und diese Datei hat mehr: Ihre letzten fehlen.
Um sie zu behalten, speichern Sie die Partitur unter einem anderen Namen.</translation>
    </message>
    <message>
        <source>%1 cannot be autosaved: %2
Until that works again, save it yourself from time to time.</source>
        <translation>%1 kann nicht automatisch gespeichert werden: %2
Speichern Sie ab und zu selbst, bis das wieder geht.</translation>
    </message>
    <message>
        <source>These pages have no file yet. Save them, so that they can be recognised.</source>
        <translation>Diese Seiten haben noch keine Datei. Speichern Sie sie, damit sie erkannt werden können.</translation>
    </message>
    <message>
        <source>Your changes are not saved, so %1 will be recognised without them.
Recognise it all the same?</source>
        <translation>Ihre Änderungen sind nicht gespeichert, deshalb wird %1 ohne sie erkannt.
Trotzdem erkennen?</translation>
    </message>
    <message>
        <source>The scanned pages of this score are in %1.
Convert them to a TIFF file beside it, so that they can be shown?</source>
        <translation>Die gescannten Seiten dieser Partitur sind in %1.
Sollen sie in eine TIFF-Datei daneben umgewandelt werden, damit sie gezeigt werden können?</translation>
    </message>
    <message>
        <source>Waiting for the disk</source>
        <translation>Warten auf den Datenträger</translation>
    </message>
    <message>
        <source>New notes get their stems the other way round (S)</source>
        <translation>Neue Noten bekommen ihren Hals andersherum (S)</translation>
    </message>
    <message>
        <source>An ossia has no texts of its own</source>
        <translation>Ein Ossia hat keine eigenen Texte</translation>
    </message>
    <message>
        <source>There is no note here to sing the words on</source>
        <translation>Hier ist keine Note, auf die Text gesungen werden kann</translation>
    </message>
    <message>
        <source>Nothing is being typed: click, or press Esc, and the keys are commands again</source>
        <translation>Hier wird nichts getippt: Nach einem Klick oder Esc sind die Tasten wieder Befehle</translation>
    </message>
    <message>
        <source>Make the staff a tablature, or change its strings
TAB</source>
        <translation>Macht aus der Notenzeile eine Tabulatur oder ändert ihre Saiten
Tabulatur</translation>
    </message>
    <message>
        <source>MIDI format 0 has only one track: all tracks will be joined, and lose their names.
Save in this format?</source>
        <translation>Das MIDI-Format 0 hat nur eine Spur: Alle Spuren werden vereint und verlieren ihre Namen.
In diesem Format speichern?</translation>
    </message>
    <message>
        <source>Nothing can be put beside the pages</source>
        <translation>Neben die Seiten lässt sich nichts setzen</translation>
    </message>
    <message>
        <source>Empty measures that it takes in: %1</source>
        <translation>Leere Takte, die darin aufgehen: %1</translation>
    </message>
    <message>
        <source>There are notes in this measure</source>
        <translation>In diesem Takt stehen Noten</translation>
    </message>
    <message>
        <source>Empty measures that it takes in: up to %1</source>
        <translation>Leere Takte, die darin aufgehen: bis zu %1</translation>
    </message>
    <message>
        <source>This is the scanned page: click into the score</source>
        <translation>Das ist die gescannte Seite: Klicken Sie in die Partitur</translation>
    </message>
    <message>
        <source>%1 is compressed MusicXML, which cannot be opened. In the program that it comes from, save it uncompressed, as .musicxml or .xml.</source>
        <translation>%1 ist komprimiertes MusicXML und lässt sich nicht öffnen. Speichern Sie es in dem Programm, aus dem es stammt, unkomprimiert, als .musicxml oder .xml.</translation>
    </message>
    <message>
        <source>The PDF file is protected by a password.</source>
        <translation>Die PDF-Datei ist durch ein Kennwort geschützt.</translation>
    </message>
    <message>
        <source>Recognition %1</source>
        <translation>Erkennung %1</translation>
    </message>
    <message>
        <source>The pages cannot be stored beside the PDF file. The folder is write-protected, or the disk is full.</source>
        <translation>Die Seiten können nicht neben der PDF-Datei gespeichert werden. Der Ordner ist schreibgeschützt, oder der Datenträger ist voll.</translation>
    </message>
    <message>
        <source>Pause the music before you change it</source>
        <translation>Halten Sie die Musik an, bevor Sie sie ändern</translation>
    </message>
    <message>
        <source>%1 is a picture of a kind that cannot be opened. With another program, save it as TIFF or PDF.</source>
        <translation>%1 ist ein Bild einer Art, die sich nicht öffnen lässt. Speichern Sie es mit einem anderen Programm als TIFF oder PDF.</translation>
    </message>
    <message>
        <source>Point at a note until it turns green, and click then</source>
        <translation>Zeigen Sie auf eine Note, bis sie grün wird, und klicken Sie dann</translation>
    </message>
    <message>
        <source>Point at a barline until it turns green, and click then</source>
        <translation>Zeigen Sie auf einen Taktstrich, bis er grün wird, und klicken Sie dann</translation>
    </message>
    <message>
        <source>Staves can only be inserted into a score part that has fewer than three.</source>
        <translation>Notenzeilen lassen sich nur in einen Partiturteil einfügen, der weniger als drei hat.</translation>
    </message>
    <message>
        <source>Press Add Part.</source>
        <translation>Drücken Sie Notenzeile hinzufügen.</translation>
    </message>
    <message>
        <source>Draw a frame around the notes</source>
        <translation>Ziehen Sie einen Rahmen um die Noten</translation>
    </message>
    <message>
        <source>Draw a frame around at least two notes</source>
        <translation>Ziehen Sie einen Rahmen um mindestens zwei Noten</translation>
    </message>
    <message>
        <source>Drag the mouse along the notes</source>
        <translation>Ziehen Sie die Maus an den Noten entlang</translation>
    </message>
    <message>
        <source>The notes must be in one measure</source>
        <translation>Die Noten müssen in einem Takt stehen</translation>
    </message>
    <message>
        <source>Words %1</source>
        <translation>Worte %1</translation>
    </message>
    <message>
        <source>&quot;No&quot; deletes it for good. &quot;Cancel&quot; keeps it until the next start.</source>
        <translation>„Nein“ löscht sie endgültig. „Abbrechen“ hebt sie bis zum nächsten Start auf.</translation>
    </message>
    <message>
        <source>&quot;Yes&quot; opens all of them. &quot;No&quot; deletes the first one for good, and the next start offers the others. &quot;Cancel&quot; keeps all of them until then.</source>
        <translation>„Ja“ öffnet alle. „Nein“ löscht die erste endgültig, und der nächste Start bietet die anderen an. „Abbrechen“ hebt alle bis dahin auf.</translation>
    </message>
    <message>
        <source>This is a retrieved file.
It has no name of its own yet.
Go ahead and Save?</source>
        <translation>Dies ist eine wiederhergestellte Datei.
Sie hat noch keinen eigenen Namen.
Jetzt speichern?</translation>
    </message>
    <message>
        <source>%1 (retrieved)</source>
        <translation>%1 (wiederhergestellt)</translation>
    </message>
    <message>
        <source>The document could not be printed on %1. Please check whether the printer is ready.</source>
        <translation>Das Dokument konnte auf %1 nicht gedruckt werden. Bitte prüfen Sie, ob der Drucker bereit ist.</translation>
    </message>
    <message>
        <source>This is a retrieved file. The original is
%s
as you last saved it. To compare the two, save this one with a new name.
Go ahead and Save?</source>
        <translation>Dies ist eine wiederhergestellte Datei. Das Original ist
%s
so, wie Sie es zuletzt gespeichert haben. Um beide zu vergleichen, speichern Sie diese unter einem neuen Namen.
Jetzt speichern?</translation>
    </message>
    <message>
        <source>Your settings cannot be stored in %1.
They are lost when the program ends.</source>
        <translation>Ihre Einstellungen lassen sich nicht in %1 speichern.
Sie gehen verloren, wenn das Programm endet.</translation>
    </message>
    <message>
        <source>This is a retrieved file. The original
%1
is no longer there.
Go ahead and Save?</source>
        <translation>Dies ist eine wiederhergestellte Datei. Das Original
%1
ist nicht mehr vorhanden.
Jetzt speichern?</translation>
    </message>
    <message>
        <source>%1fr.</source>
        <translation>%1. Bund</translation>
    </message>
    <message>
        <source>That voice has notes of another length there</source>
        <translation>Diese Stimme hat dort Noten anderer Länge</translation>
    </message>
    <message>
        <source>The note stays in its voice. At that time the other one has notes or tuplets of another length.</source>
        <translation>Die Note bleibt in ihrer Stimme. Zu dieser Zeit hat die andere Noten oder N-Tolen von anderer Länge.</translation>
    </message>
    <message>
        <source>Click a note, or select several and choose their voice then</source>
        <translation>Klicken Sie eine Note an, oder wählen Sie mehrere aus und dann deren Stimme</translation>
    </message>
    <message>
        <source>Only symbols of the chosen kind are deleted. Press X again to delete any</source>
        <translation>Nur Zeichen der gewählten Art werden gelöscht. Drücken Sie noch einmal X, um beliebige zu löschen</translation>
    </message>
    <message>
        <source>Pre&amp;vious Page</source>
        <translation>V&amp;orige Seite</translation>
    </message>
    <message>
        <source>in.</source>
        <translation>Zoll</translation>
    </message>
    <message>
        <source>It has a staff with more bars, or with more ties, slurs and beams, than a score file can hold: 65,535. As a MusicXML file it can be saved.</source>
        <translation>Eines der Notensysteme hat mehr Takte oder mehr Binde- und Haltebögen und Balken, als eine Partiturdatei fasst: 65.535. Als MusicXML-Datei lässt sich die Partitur speichern.</translation>
    </message>
    <message>
        <source>There is no measure before this one that it could repeat</source>
        <translation>Davor ist kein Takt, den er wiederholen könnte</translation>
    </message>
    <message>
        <source>Each click pastes, until you press Esc or choose another tool</source>
        <translation>Jeder Klick fügt ein, bis Sie Esc drücken oder ein anderes Werkzeug wählen</translation>
    </message>
    <message>
        <source>A staff has the same type in all of its lines. To change it, choose &quot;%1&quot;.</source>
        <translation>Eine Notenzeile hat in allen Systemen denselben Typ. Um ihn zu ändern, wählen Sie „%1“.</translation>
    </message>
    <message>
        <source>%1 is timewise MusicXML, which cannot be opened. In the program that it comes from, save it as partwise MusicXML.</source>
        <translation>%1 ist nach Takten geordnetes MusicXML („timewise“) und lässt sich nicht öffnen. Speichern Sie es in dem Programm, aus dem es stammt, nach Stimmen geordnet („partwise“).</translation>
    </message>
    <message>
        <source>Bagpipe</source>
        <translation>Dudelsack</translation>
    </message>
    <message>
        <source>Cello 1</source>
        <translation>Cello 1</translation>
    </message>
    <message>
        <source>Cello 2</source>
        <translation>Cello 2</translation>
    </message>
    <message>
        <source>Chorale</source>
        <translation>Choral</translation>
    </message>
    <message>
        <source>Clavi 1</source>
        <translation>Clavinet 1</translation>
    </message>
    <message>
        <source>Clavi 2</source>
        <translation>Clavinet 2</translation>
    </message>
    <message>
        <source>Tinkle Bell</source>
        <translation>Glöckchen</translation>
    </message>
    <message>
        <source>Whistle</source>
        <translation>Pfeife</translation>
    </message>
    <message>
        <source>(still written in %1)</source>
        <translation>(weiter in %1 notiert)</translation>
    </message>
    <message>
        <source>The jukebox plays scores, MIDI and MusicXML files, but not %1.</source>
        <translation>Die Jukebox spielt Partituren, MIDI- und MusicXML-Dateien, aber nicht %1.</translation>
    </message>
    <message>
        <source>Some notes are out of the strings&apos; reach, and sound in another octave: undo, tune the strings, and transpose then</source>
        <translation>Einige Noten liegen außerhalb der Saiten und klingen in einer anderen Oktave: erst rückgängig machen und umstimmen, dann transponieren</translation>
    </message>
    <message>
        <source>Some notes are out of the strings&apos; reach, and sound in another octave: undo, and choose a tablature that has them</source>
        <translation>Einige Noten liegen außerhalb der Saiten und klingen in einer anderen Oktave: rückgängig machen und eine Tabulatur wählen, die sie hat</translation>
    </message>
    <message>
        <source>No barline can go through this tremolo or tuplet</source>
        <translation>Durch dieses Tremolo oder diese N-Tole kann kein Taktstrich gehen</translation>
    </message>
    <message>
        <source>%1 (%2; the file itself was saved later, %3)</source>
        <translation>%1 (%2; die Datei selbst wurde später gespeichert, %3)</translation>
    </message>
    <message>
        <source>%1: %2 bars instead of %3</source>
        <translation>%1: %2 statt %3 Takte</translation>
    </message>
    <message>
        <source>These parts are shorter than the others. Where bars are missing, their music stands beside the wrong bars:
%1</source>
        <translation>Diese Stimmen sind kürzer als die anderen. Wo Takte fehlen, steht ihre Musik bei den falschen Takten:
%1</translation>
    </message>
    <message>
        <source>%1 cannot be opened, because the accents in this name come from an older system. Please rename the file or its folder first.</source>
        <translation>%1 kann nicht geöffnet werden, weil die Umlaute oder Akzente in diesem Namen von einem älteren System stammen. Bitte benennen Sie zuerst die Datei oder ihren Ordner um.</translation>
    </message>
    <message>
        <source>%1: written for %2 now</source>
        <translation>%1: jetzt für %2 notiert</translation>
    </message>
    <message>
        <source>A staff is written for one instrument. These pieces sound as before, but their notes stand higher or lower. Under a name of its own, a part gets a staff of its own:
%1</source>
        <translation>Ein System ist für ein Instrument notiert. Diese Stücke klingen wie zuvor, aber ihre Noten stehen höher oder tiefer. Unter einem eigenen Namen bekommt eine Stimme ein eigenes System:
%1</translation>
    </message>
    <message>
        <source>What you have not saved is lost then.</source>
        <translation>Was Sie nicht gespeichert haben, ist dann verloren.</translation>
    </message>
    <message>
        <source>&amp;No</source>
        <translation>&amp;Nein</translation>
    </message>
    <message>
        <source>&amp;Yes</source>
        <translation>&amp;Ja</translation>
    </message>
    <message>
        <source>%1: %2 instead of %3</source>
        <translation>%1: %2 statt %3</translation>
    </message>
    <message>
        <source>On a staff with one line, each place has one drum, that of the first piece. Under a name of its own, a part gets a staff of its own:
%1</source>
        <translation>Auf einem System mit einer Linie hat jeder Platz ein Schlaginstrument, das des ersten Stücks. Unter einem eigenen Namen bekommt eine Stimme ein eigenes System:
%1</translation>
    </message>
    <message>
        <source>Some notes are out of the strings&apos; reach, and sound in another octave</source>
        <translation>Einige Noten liegen außerhalb der Saiten und klingen in einer anderen Oktave</translation>
    </message>
    <message>
        <source>All voices of the staff sound there: some notes have joined the chords of others, or found no place</source>
        <translation>Dort klingen schon alle Stimmen des Systems: einige Noten gehören nun zu Akkorden anderer Stimmen oder fanden keinen Platz</translation>
    </message>
    <message>
        <source>%2 ends behind page %1, though it should have more pages.
It may not have been copied completely.</source>
        <translation>%2 endet nach Seite %1, müsste aber mehr Seiten haben.
Vielleicht wurde die Datei nicht ganz kopiert.</translation>
    </message>
</context>
<context>
    <name>StatusTexts</name>
    <message>
        <source> Part %d / %d</source>
        <translation> Teil %d / %d</translation>
    </message>
    <message>
        <source> Page %d / %d</source>
        <translation> Seite %d / %d</translation>
    </message>
    <message>
        <source>inches</source>
        <translation>Zoll</translation>
    </message>
</context>
<context>
    <name>VXQtFileDialog</name>
    <message>
        <source>Vexmora Files (*.enf)</source>
        <translation>Vexmora-Dateien (*.enf)</translation>
    </message>
    <message>
        <source>MIDI Files (*.rmi *.mid *.midi *.kar)</source>
        <translation>MIDI-Dateien (*.rmi *.mid *.midi *.kar)</translation>
    </message>
    <message>
        <source>Image Files (*.tif *.tiff *.pdf *.bmp)</source>
        <translation>Bilddateien (*.tif *.tiff *.pdf *.bmp)</translation>
    </message>
    <message>
        <source>Music XML (*.xml *.musicxml)</source>
        <translation>Music XML (*.xml *.musicxml)</translation>
    </message>
    <message>
        <source>Guitar Chord Library (*.gcl *.GCL)</source>
        <translation>Gitarrenakkord-Bibliothek (*.gcl *.GCL)</translation>
    </message>
    <message>
        <source>Custom Instrument Files (*.cif *.CIF)</source>
        <translation>Eigene Instrumente (*.cif *.CIF)</translation>
    </message>
    <message>
        <source>MIDI Format 0 (*.mid)</source>
        <translation>MIDI-Format 0 (*.mid)</translation>
    </message>
    <message>
        <source>MIDI Format 1 (*.mid)</source>
        <translation>MIDI-Format 1 (*.mid)</translation>
    </message>
    <message>
        <source>Tiff Uncompressed (*.tif *.tiff)</source>
        <translation>TIFF, unkomprimiert (*.tif *.tiff)</translation>
    </message>
    <message>
        <source>Tiff Packbits (*.tif *.tiff)</source>
        <translation>TIFF, Packbits (*.tif *.tiff)</translation>
    </message>
    <message>
        <source>Tiff CCITT G4 (*.tif *.tiff)</source>
        <translation>TIFF, CCITT G4 (*.tif *.tiff)</translation>
    </message>
    <message>
        <source>Tiff files (*.tif *.tiff)</source>
        <translation>TIFF-Dateien (*.tif *.tiff)</translation>
    </message>
    <message>
        <source>Bitmap (*.bmp)</source>
        <translation>Bitmap (*.bmp)</translation>
    </message>
    <message>
        <source>VST plugins (*.so)</source>
        <translation>VST-Plug-ins (*.so)</translation>
    </message>
    <message>
        <source>Audio Interchange File Format (*.aiff)</source>
        <translation>Audio Interchange File Format (*.aiff)</translation>
    </message>
    <message>
        <source>MPEG Audio Layer 3 (*.mp3)</source>
        <translation>MPEG Audio Layer 3 (*.mp3)</translation>
    </message>
    <message>
        <source>Portable Document Format (*.pdf)</source>
        <translation>Portable Document Format (*.pdf)</translation>
    </message>
    <message>
        <source>Soundfont (*.sf2)</source>
        <translation>Soundfont (*.sf2)</translation>
    </message>
    <message>
        <source>All Files (*.*, *)</source>
        <translation>Alle Dateien (*.*, *)</translation>
    </message>
    <message>
        <source>Open</source>
        <translation>Öffnen</translation>
    </message>
    <message>
        <source>Select one or more files to open</source>
        <translation>Wählen Sie eine oder mehrere Dateien zum Öffnen</translation>
    </message>
    <message>
        <source>Save as</source>
        <translation>Speichern unter</translation>
    </message>
</context>
<context>
    <name>vx::CEMFPrevNextDialog</name>
    <message>
        <source>&lt;&lt; Prev Part</source>
        <translation>&lt;&lt; Voriger Teil</translation>
    </message>
    <message>
        <source>&lt;&lt; Prev Page</source>
        <translation>&lt;&lt; Vorige Seite</translation>
    </message>
    <message>
        <source>&lt;&lt; Prev System</source>
        <translation>&lt;&lt; Voriges System</translation>
    </message>
    <message>
        <source>Next Part &gt;&gt;</source>
        <translation>Nächster Teil &gt;&gt;</translation>
    </message>
    <message>
        <source>Next Page &gt;&gt;</source>
        <translation>Nächste Seite &gt;&gt;</translation>
    </message>
    <message>
        <source>Next System &gt;&gt;</source>
        <translation>Nächstes System &gt;&gt;</translation>
    </message>
</context>
<context>
    <name>vx::CMainFrame</name>
    <message>
        <source>Vexmora 64 Quick-keys Map</source>
        <translation>Tastaturbefehle von Vexmora 64</translation>
    </message>
    <message>
        <source>Do you want to open keyboard shortcuts for Vexmora 64 (Quick-keys Map)?</source>
        <translation>Möchten Sie die Übersicht der Tastaturbefehle von Vexmora 64 öffnen?</translation>
    </message>
</context>
<context>
    <name>vx::CSaveTemplateDlg</name>
    <message>
        <source>The template could not be saved in %1.</source>
        <translation>Die Vorlage konnte nicht in %1 gespeichert werden.</translation>
    </message>
</context>
<context>
    <name>vx::CScannerSignals</name>
    <message>
        <source>The paper is jammed.</source>
        <translation>Das Papier hat sich gestaut.</translation>
    </message>
    <message>
        <source>There is no paper in the feeder.</source>
        <translation>Im Einzug liegt kein Papier.</translation>
    </message>
    <message>
        <source>The scanner&apos;s cover is open.</source>
        <translation>Der Deckel des Scanners ist offen.</translation>
    </message>
    <message>
        <source>The scanner is busy.</source>
        <translation>Der Scanner ist beschäftigt.</translation>
    </message>
    <message>
        <source>You are not allowed to use this scanner.</source>
        <translation>Sie dürfen diesen Scanner nicht benutzen.</translation>
    </message>
    <message>
        <source>The page is too large. Try a lower resolution.</source>
        <translation>Die Seite ist zu groß. Versuchen Sie eine geringere Auflösung.</translation>
    </message>
    <message>
        <source>The page could not be read from the scanner.</source>
        <translation>Die Seite konnte nicht vom Scanner gelesen werden.</translation>
    </message>
    <message>
        <source>Device is ready</source>
        <translation>Das Gerät ist bereit</translation>
    </message>
    <message>
        <source>Failed to connect to device</source>
        <translation>Keine Verbindung zum Gerät</translation>
    </message>
    <message>
        <source>Device not found</source>
        <translation>Gerät nicht gefunden</translation>
    </message>
    <message>
        <source>Scanning...</source>
        <translation>Scannen...</translation>
    </message>
    <message>
        <source>Scanning completed</source>
        <translation>Scannen abgeschlossen</translation>
    </message>
    <message>
        <source>Scanning cancelled</source>
        <translation>Scannen abgebrochen</translation>
    </message>
    <message>
        <source>Scanning failed</source>
        <translation>Scannen fehlgeschlagen</translation>
    </message>
</context>
<context>
    <name>vx::CTimeSignaturePropertiesDlg</name>
    <message>
        <source>Please enter a time signature such as 3/4, 12/8, C or C|.</source>
        <translation>Bitte geben Sie eine Taktart wie 3/4, 12/8, C oder C| ein.</translation>
    </message>
</context>
<context>
    <name>vx::CToolSearchModel</name>
    <message>
        <source>%1 (for eighth notes)</source>
        <translation>%1 (für Achtel)</translation>
    </message>
</context>
<context>
    <name>vx::CTransposeDlg</name>
    <message>
        <source>Cb Gb Db Ab Eb Bb F C G D A E B F# C# G# D# A#</source>
        <extracomment>The names of notes in fifths, for the keys from seven flats to seven sharps</extracomment>
        <translation>Ces Ges Des As Es B F C G D A E H Fis Cis Gis Dis Ais</translation>
    </message>
    <message>
        <source>%1 Major</source>
        <translation>%1-Dur</translation>
    </message>
    <message>
        <source>%1 Minor</source>
        <translation>%1-Moll</translation>
    </message>
    <message>
        <source>Cb Gb Db Ab Eb Bb F C G D A E B F# C# G# D# A#</source>
        <comment>minor</comment>
        <extracomment>The same for minor keys, whose names some languages write in small letters</extracomment>
        <translation>ces ges des as es b f c g d a e h fis cis gis dis ais</translation>
    </message>
</context>
<context>
    <name>vx::CVXMiniConsoleWidget</name>
    <message>
        <source>Slower or faster, while you hold it</source>
        <translation>Langsamer oder schneller, solange Sie ihn halten</translation>
    </message>
    <message>
        <source>Measure</source>
        <translation>Takt</translation>
    </message>
</context>
<context>
    <name>vx::VXQtBluePageWidget</name>
    <message>
        <source>More tools</source>
        <translation>Weitere Werkzeuge</translation>
    </message>
</context>
</TS>

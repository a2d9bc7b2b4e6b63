/*
 * Copies the program's settings into a new set of options, so a later change of the settings
 * reaches only the options made after it. The time limit is not among them and keeps the default
 * of its declaration.
 */
#include "Recognition/localisation/RecognitionOptions.h"

#include "Score/ProgramSettings.h"

namespace vx {

RecognitionOptions::RecognitionOptions()
{
    // The members read here have no initializers in the struct, so one that is added there needs
    // its line here, or its value is indeterminate.
    const IPropertiesOwner& settings = ProgramSettings();
    text = settings.GetBool(app_setting::RecognizeText);
    lyricsOutsideSystems = settings.GetBool(app_setting::LyricsOutsideSystems);
    suppressLyrics = settings.GetBool(app_setting::SuppressLyrics);
    suppressChordSymbols = settings.GetBool(app_setting::SuppressChordSymbols);
    chordNamesOnly = settings.GetPageBool(app_setting::ChordNamesOnly);
    fretboardStrings = settings.GetInt(app_setting::FretboardStrings);
    tuplets = settings.GetBool(app_setting::RecognizeTuplets);
    pedals = settings.GetBool(app_setting::RecognizePedals);
    bowingMarks = settings.GetBool(app_setting::RecognizeBowings);
    hymnalFonts = settings.GetBool(app_setting::HymnalFonts);
    ossias = settings.GetBool(app_setting::RecognizeOssias);
    specialStaves = settings.GetBool(app_setting::RecognizeSpecialStaves);
    fourLinesArePercussion = settings.GetBool(app_setting::FourLinesArePercussion);
    suppressFingerings = settings.GetBool(app_setting::SuppressFingerings);
}

} // namespace vx

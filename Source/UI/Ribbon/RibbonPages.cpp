#include "UI/Ribbon/RibbonPages.h"

#include "Resources/Commands.h"
#include "Resources/SymbolCommands.h"

#include <QCoreApplication>

namespace vx {

std::vector<RibbonPage> ListRibbonPages()
{
    using namespace commands;
    return {
        {ribbon_page::InputOutput,
         "tabInputOutput",
         QCoreApplication::translate("CBlueTabBar", "Input/Output"),
         {
             {Open, Save, Scan, Recognition, PageSetup, PrintPreview, Print},
             {New, PreviousPage, NextPage},
             {SaveAsMusicXml, SaveAsMp3},
         }},
        {ribbon_page::NoteEditor,
         "tabNoteEditor",
         QCoreApplication::translate("CBlueTabBar", "Note Editor"),
         {
             {Open, Save, PageSetup},
             {PropertiesTool, SelectTool, PlaybackConsole, MiniConsole, InsertTool, DeleteTool, Transpose,
              VoiceVisibility, VoiceColorTool, HiddenSymbols, PaletteText, PaletteLyric},
             {PaletteGuitarChord, Undo, Redo, ZoomTool, HandTool, PreviousPage, NextPage},
         }},
        {ribbon_page::Tools,
         "tabTools",
         QCoreApplication::translate("CBlueTabBar", "Tools"),
         {
             {Open, Save, PageSetup},
             {PropertiesTool, SelectTool, PlaybackConsole, MiniConsole, ScoreStructure, SystemManager, Transpose,
              VoiceVisibility, VoiceColorTool, HiddenSymbols, UnifySignatures, AutoSpacing, AutoBeaming, Undo, Redo,
              ZoomTool, PreviousPage, NextPage},
         }},
        {ribbon_page::Playback,
         "tabPlayback",
         QCoreApplication::translate("CBlueTabBar", "Playback"),
         {
             {Open, Save},
             {PropertiesTool, SelectTool, KaraokeView, PlaybackConsole, MiniConsole, ProgramChange, AutomaticDrumTrack},
             {PianoRollView, OverviewView, EventListView, ZoomTool, Undo, Redo, PreviousPage, NextPage,
              InstrumentEditor},
         }},
        {ribbon_page::ImageEditor,
         "tabImageEditor",
         QCoreApplication::translate("CBlueTabBar", "Image Editor"),
         {
             {Open, Save, Scan, Recognition},
             {ZoomTool, Print, PreviousPage, NextPage, RotateImageLeft, RotateImageRight},
             {ImageSelectTool, CropImage, ImageDeskewTool, InvertImage, DeleteImagePage, ImageBrushTool, ImageLineTool,
              ImageLineWidth, TogglePenColor, ConvertToBlackAndWhite, Undo, Redo},
         }},
        {ribbon_page::PrintPreview,
         "tabPrintPreview",
         QCoreApplication::translate("CBlueTabBar", "Print Preview"),
         {
             {Print, ZoomTool, PageSetup, MainView},
         }},
    };
}

} // namespace vx

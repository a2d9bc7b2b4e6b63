#pragma once

#include "Framework/Core/String.h"

#include <cstdint>
#include <functional>
#include <vector>

namespace vx {

/// The kinds of files that the program reads and writes. They are combined to say which ones a file dialog offers.
namespace file_type {

constexpr uint32_t All = 0x1;
constexpr uint32_t Score = 0x2;
constexpr uint32_t Midi = 0x4;
constexpr uint32_t Image = 0x8;
constexpr uint32_t MusicXml = 0x20;
constexpr uint32_t GuitarChords = 0x40;
constexpr uint32_t Instruments = 0x80;
constexpr uint32_t MidiFormat0 = 0x100;
constexpr uint32_t MidiFormat1 = 0x200;
constexpr uint32_t TiffUncompressed = 0x400;
constexpr uint32_t TiffPackbits = 0x800;
constexpr uint32_t TiffGroup4 = 0x1000;
constexpr uint32_t Tiff = 0x2000;
constexpr uint32_t Bitmap = 0x4000;
constexpr uint32_t VstPlugin = 0x8000;
constexpr uint32_t Aiff = 0x10000;
constexpr uint32_t Mp3 = 0x20000;
constexpr uint32_t Pdf = 0x40000;
constexpr uint32_t Soundfont = 0x80000;

} // namespace file_type

/// "Vexmora Files (*.enf);;All Files (*.*, *)", in the user's language
CString BuildFilterList(uint32_t types);

// Each asks the user, beginning in the folder with the type that is selected. Cancelled, the answer is empty.
CString AskOpenFileName(uint32_t types, uint32_t selected, const CString& folder = {});
std::vector<CString> AskOpenFileNames(uint32_t types, uint32_t selected, const CString& folder = {});

/// The path with the extension, and with a number before it as long as there is such a file that may not be replaced.
CString ProposeSavePath(const CString& pathWithoutExtension, const char* extension,
                        const std::function<bool(const CString&)>& mayBeReplaced);

/// Begins with the path or name given. A name without an extension gets that of the type, and the user agrees before
/// another file is replaced. Also tells which type was chosen; All when that cannot be said.
CString AskSaveFileName(uint32_t types, uint32_t selected, const CString& startPath = {}, uint32_t* chosen = nullptr);

/// Tells the user that a file was not written, and why, where that is known.
void TellOfFailedSave(const CString& path, const CString& reason);

} // namespace vx

#pragma once

#include "Framework/Core/ProductTitle.h"

namespace vx {

constexpr char OrganisationName[] = "Ostinex";
constexpr const char* ProgramName = ProductTitle;

/// What comes before the application object: the names that the settings and the data folder go by, that folder, and
/// the log.
void PrepareProcess(int argc, char** argv);

/// "--log-file" also writes the log to "Vexmora.log" in the data folder, "--log-file=PATH" to that file. Either begins
/// empty.
void SetUpLogging(int argc, char** argv);

/// Puts the sample pages that come with the program into the user's documents. Those that are there stay as they are.
void CopySampleFiles();

} // namespace vx

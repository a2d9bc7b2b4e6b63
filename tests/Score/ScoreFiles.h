#pragma once

#include "Framework/IO/EnfInStream.h"
#include "Score/Score.h"

#include <QString>

#include <memory>
#include <string>
#include <vector>

namespace vx {

class CScoreDocument;

using FileBytes = std::vector<uint8_t>;

FileBytes ReadBytes(const QString& path);
void WriteBytes(const QString& path, const FileBytes& bytes);

/// A score file's bytes as a document. The result says what the loader said.
struct LoadedScore
{
    std::unique_ptr<CScoreDocument> document;
    ScoreLoadResult result;
    size_t skippedRecords;
};
LoadedScore LoadScore(const FileBytes& bytes);

FileBytes SaveScore(const LoadedScore& score);
LoadedScore SaveAndLoad(const CScoreDocument& document);

/// Runs a Python script of tools/. It must end well; what it prints is the result, and the failure's message.
std::string RunTool(const QString& name, const QStringList& arguments);

/// The bytes of the listing in tests/data/enf.
FileBytes ComposeScore(const QString& listing);

/// The same with some words of the listing replaced: pairs of what it must contain and what stands there instead.
using Replacements = std::vector<std::pair<std::string, std::string>>;
FileBytes ComposeScore(const QString& listing, const Replacements& replacements);

} // namespace vx

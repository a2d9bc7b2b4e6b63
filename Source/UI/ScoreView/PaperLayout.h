#pragma once

#include "Score/Layout/DocumentPageSetup.h"
#include "Score/Score.h"

#include <utility>
#include <vector>

namespace vx {

/// For as long as it lives, the score is laid out as it goes on paper: in pages, without hidden symbols, and with
/// scanned pages in the middle of ordinary paper when the user wants that and their music fits there. This is no edit,
/// and leaves no trace. No window may paint the score meanwhile.
class PaperLayout
{
public:
    explicit PaperLayout(CScore& score);
    ~PaperLayout();
    PaperLayout(const PaperLayout&) = delete;
    PaperLayout& operator=(const PaperLayout&) = delete;

private:
    CScore& score;
    const CScore::ViewMode viewMode;
    const bool showedHidden;
    std::vector<std::pair<CPart*, DocumentPageSetup>> ownSetups; ///< Of the parts that are centred.
};

} // namespace vx

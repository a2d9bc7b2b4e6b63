#include "Recognition/marks/RehearsalMarks.h"

#include "ImageEditor/ImageConversion.h"
#include "Recognition/localisation/LocMgrSet.h"

#include <cmath>
#include <regex>

namespace vx {

namespace {

constexpr std::string_view SameInBothCases = "copsvwxz"; // but for their size, which a lone letter does not tell

/// What is left of a profile without the lines that bound it, and the white inside them.
Span InsideLines(const Profile& ink)
{
    Span inside{0, ink.Size()};
    for (const bool black : {true, false}) {
        const auto isPassed = [&](int i) { return !inside.IsEmpty() && (ink[i] > 0) == black; };
        while (isPassed(inside.first))
            ++inside.first;
        while (isPassed(inside.end - 1))
            --inside.end;
    }
    return inside;
}

/// What stands in a circle, without that: the letter often touches it.
ToolkitImage PictureInCircle(const CRunLengthImage& image, const CRect& circle)
{
    ToolkitImage picture = NewBilevelImage(circle.Height(), circle.Width());
    const int thickness = image.ColumnRunAt(circle.Center().x, circle.top).Length();
    const double radius = circle.Width() / 2. - thickness - 1, middle = (circle.Width() - 1) / 2.;
    for (int y = 0; y < circle.Height(); ++y)
        if (std::abs(y - middle) < radius) {
            const int half = int(std::sqrt(radius * radius - (y - middle) * (y - middle)));
            const int left = circle.left + int(middle) - half, right = circle.left + int(middle) + half + 1;
            image.ForEachBlackRunOfRow(circle.top + y, left, right, [&](const Run& run) {
                const int start = std::max(run.start, left), end = std::min(run.end, right);
                SetImageBits(picture, start - circle.left, y, end - start, 1, true);
            });
        }
    InvertImage(picture); // as the engines take it
    return picture;
}

} // namespace

CRect TextInFrame(const CRunLengthImage& image, const CRect& frame)
{
    const int corner = frame.Width() / 4; // may be round
    const Span rows = InsideLines(image.Rows({frame.left + corner, frame.top, frame.right - corner, frame.bottom}));
    const int top = frame.top + rows.first, bottom = frame.top + rows.end;
    const Span columns = InsideLines(image.Columns({frame.left, top, frame.right, bottom}));
    return {frame.left + columns.first, top, frame.left + columns.end, bottom};
}

void ReadRehearsalMark(CLocMgrSet& set, int staff, const CRect& frame, FrameShape shape)
{
    if (!set.options.text || set.SystemOfStaff(staff).first != staff)
        return;
    CTextOcr& reader = set.ShortReader();
    if (shape == FrameShape::Circle) {
        const ToolkitImage picture = PictureInCircle(set.Image(), frame);
        reader.RecognizeBlock({&picture.Header(), nullptr, set.pageImages.resolution},
                              {0, 0, frame.Width(), frame.Height()});
    }
    else if (const CRect place = TextInFrame(set.Image(), frame); !place.IsEmpty())
        reader.RecognizeBlock(set.pageImages, place);
    std::string text;
    for (const LineResult& line : reader.LineResults())
        for (const SymbolResult& word : line)
            text += word.Recognized.ToStdString();
    static const std::regex LetterOrNumber("[A-Za-z][0-9]?|([A-Z])\\1|[0-9]{1,4}"); // such as B, B1, BB or 120
    if (!text.empty() && SameInBothCases.find(text[0]) != SameInBothCases.npos)
        text[0] = char(text[0] & ~0x20);
    if (std::regex_match(text, LetterOrNumber))
        set.rehearsalMarks.AddMark(staff, frame, text.c_str());
}

} // namespace vx

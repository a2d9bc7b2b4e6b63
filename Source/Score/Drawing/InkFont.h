#pragma once

#include <QFont>
#include <QFontMetricsF>

#include <memory>

namespace vx {

struct FontDescription;

/// A font for the texts of a score. Its letters are not fitted to the pixels, so a text takes the same share of the
/// page at every zoom, on every printer and on every machine.
class InkFont
{
public:
    /// Each font is made once for a thread and kept. Only face, height, weight, slant and lines count.
    static std::shared_ptr<const InkFont> Get(const FontDescription& description);

    explicit InkFont(const QFont& font) : font(font), metrics(font) {}

    const QFont& GetQFont() const { return font; }
    int GetHeight() const { return font.pixelSize(); }
    double Measure(const QString& text) const { return metrics.horizontalAdvance(text); }

private:
    QFont font;
    QFontMetricsF metrics;
};

} // namespace vx

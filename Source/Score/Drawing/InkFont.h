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
    /// The same in a height that need not be a whole number of pixels.
    static std::shared_ptr<const InkFont> Get(const FontDescription& description, double height);

    /// The letters are those of the font, times the scale.
    explicit InkFont(const QFont& font, double scale = 1) : font(font), metrics(font), scale(scale) {}

    const QFont& GetQFont() const { return font; } ///< without the scale
    double GetScale() const { return scale; }
    int GetHeight() const { return font.pixelSize(); }
    double Measure(const QString& text) const;

private:
    QFont font;
    QFontMetricsF metrics;
    double scale;
};

} // namespace vx

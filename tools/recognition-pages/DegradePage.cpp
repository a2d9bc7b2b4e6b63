// Does to a clean page what printing, ageing and scanning do.

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <functional>
#include <map>
#include <random>
#include <string>

namespace {

const char* const Usage = R"(usage: degrade-page FROM TO.tif SEED [HOW...]

Writes a 300-dpi page as a Group 4 TIFF. HOW, in the order given:
  turn, waves          up to 1.5 degrees; lines that are bent by a few pixels
  tilt, noise          one degree; 2 % of the pixels in and near the ink inverted
  blur, fat, thin      frayed edges, with as much ink as before, with more, with less
  specks, broken, edge dirt; holes in the ink; the black border of a scanner
  nodpi, 72dpi, 600dpi a resolution that is missing or false
  fax                  half as many rows
  coarse, fine, finest  scanned at 200, 400 and 600 dpi
)";

// Keeps the page in 8-bit grey, 0 for black, until Write cuts it at the threshold. Effects change
// the pixels, that threshold or the stated resolution, so their order matters. It owns the image,
// and one seed with the same effects draws the same random numbers.
class Page
{
public:
    Page(PIX* source, unsigned seed) : grey(pixConvertTo8(source, 0)), random(seed) {}
    ~Page() { pixDestroy(&grey); }

    void Turn() { TurnBy(Sign() * Between(0.5, 1.5)); }
    void TurnBy(double degrees) { Replace(pixRotateAM(grey, float(degrees * M_PI / 180), L_BRING_IN_WHITE)); }

    /// Inverts that share of the pixels that are ink or lie near it.
    void AddNoise(double share)
    {
        // Erosion gives each pixel the darkest value in the 7 by 7 around it, so this is dark up
        // to 3 pixels from ink. It is made before the loop, so that inverted pixels don't count as
        // ink for their neighbours.
        PIX* near = pixErodeGray(grey, 7, 7);
        for (int y = 0; y < Height(); ++y) {
            l_uint32* row = pixGetData(grey) + y * pixGetWpl(grey);
            for (int x = 0; x < Width(); ++x)
                if (GET_DATA_BYTE(pixGetData(near) + y * pixGetWpl(near), x) < threshold && Between(0, 1) < share)
                    SET_DATA_BYTE(row, x, 255 - GET_DATA_BYTE(row, x));
        }
        pixDestroy(&near);
    }

    void Bend()
    {
        const double phase = Between(0, 2 * M_PI), length = Between(1500, 2500), height = Between(2, 4);
        // Shifts each column up or down along one sine wave, by at most 2 to 4 pixels, with a wave
        // of 1500 to 2500 columns.
        for (int x = 0; x < Width(); ++x)
            pixRasteropVip(grey, x, 1, int(std::lround(height * std::sin(phase + 2 * M_PI * x / length))),
                           L_BRING_IN_WHITE);
    }

    /// What is darker than the level afterwards is ink.
    void Blur(int level)
    {
        // The kernel is normalised in the convolution, so plain areas keep their brightness and
        // only edges turn grey. A higher level then counts more of that grey as ink, which makes
        // lines fatter, and a lower one makes them thinner.
        L_KERNEL* kernel = makeGaussianKernel(2, 2, 0.9f, 1);
        Replace(pixConvolve(grey, kernel, 8, 1));
        kernelDestroy(&kernel);
        for (int y = 0; y < Height(); ++y) {
            l_uint32* row = pixGetData(grey) + y * pixGetWpl(grey);
            // Only the grey of the edges is disturbed. Pure black and white stay, so no specks
            // appear away from the ink.
            for (int x = 0; x < Width(); ++x)
                if (const int value = GET_DATA_BYTE(row, x); value > 0 && value < 255)
                    SET_DATA_BYTE(row, x, std::clamp(value + int(Between(-16, 16)), 0, 255));
        }
        // Replaces the threshold, while Fax and Rescan add to it: "blur fax" ends at 170, but "fax
        // blur" at 140.
        threshold = level;
    }

    // In grey, PIX_CLR paints black and PIX_SET white, so the same method makes dirt and holes.
    // Sides are 1 to largest pixels long, and what reaches over the border is cut off.
    void Scatter(int count, int largest, int operation)
    {
        for (int i = 0; i < count; ++i) {
            const int x = int(Between(0, Width())), y = int(Between(0, Height()));
            const int width = int(Between(1, largest + 1)), height = int(Between(1, largest + 1));
            pixRasterop(grey, x, y, width, height, operation, nullptr, 0, 0);
        }
    }

    void AddScannerEdge()
    {
        pixRasterop(grey, 0, 0, int(Between(20, 50)), Height(), PIX_CLR, nullptr, 0, 0);
        // The height given is too large on purpose of simplicity: the operation stops at the lower
        // border, so only the strip of 20 to 49 rows turns black.
        pixRasterop(grey, 0, Height() - int(Between(20, 50)), Width(), Height(), PIX_CLR, nullptr, 0, 0);
    }

    // Changes only what the file will claim, not the pixels. Rescan takes it for the present
    // resolution, though.
    void StateResolution(int dpi) { resolutionX = resolutionY = dpi; }

    void Fax()
    {
        // Half the rows at half the vertical resolution keep the printed size. The higher
        // threshold lets paler grey count as ink.
        Replace(pixScaleGeneral(grey, 1, 0.5, 0, 0));
        resolutionY /= 2;
        threshold += 30;
    }

    void Rescan(int dpi)
    {
        // For 200 dpi from 300 the scale is 0.67 and a threshold of 128 becomes 158; for 400 dpi
        // it is 1.33 and the threshold stays.
        const float scale = float(dpi) / resolutionX;
        Replace(pixScaleGeneral(grey, scale, scale, 0, 0));
        StateResolution(dpi);
        threshold += scale < 1 ? 30 : 0; // or thin lines would vanish
    }

    bool Write(const char* path)
    {
        // Group 4 holds one bit per pixel. From here on the image is no longer grey, so no effect
        // may follow.
        Replace(pixThresholdToBinary(grey, threshold));
        // Leptonica writes 300 for 0, and the program takes 1 for none.
        pixSetResolution(grey, std::max(resolutionX, 1), std::max(resolutionY, 1));
        return pixWriteTiff(path, grey, IFF_TIFF_G4, "w") == 0;
    }

private:
    int Width() const { return pixGetWidth(grey); }
    int Height() const { return pixGetHeight(grey); }
    // The divisor is one more than the largest random number, so the result never reaches high.
    // Scatter counts on this: int(Between(1, 4)) is 1, 2 or 3.
    double Between(double low, double high) { return low + (high - low) * random() / (random.max() + 1.0); }
    int Sign() { return random() % 2 ? 1 : -1; }
    // Takes over the new image and frees the old one. The new one must be complete by then, as it
    // is made from the old.
    void Replace(PIX* changed)
    {
        pixDestroy(&grey);
        grey = changed;
    }

    PIX* grey;
    std::mt19937 random;
    int threshold = 128;
    // Starts at 300 whatever the source file states.
    int resolutionX = 300, resolutionY = 300;
};

const std::map<std::string, std::function<void(Page&)>> Effects = {
    {"turn", [](Page& page) { page.Turn(); }},
    {"tilt", [](Page& page) { page.TurnBy(1); }},
    {"noise", [](Page& page) { page.AddNoise(0.02); }},
    {"waves", [](Page& page) { page.Bend(); }},
    {"blur", [](Page& page) { page.Blur(140); }},
    {"fat", [](Page& page) { page.Blur(195); }},
    {"thin", [](Page& page) { page.Blur(112); }},
    {"specks", [](Page& page) { page.Scatter(2500, 3, PIX_CLR); }},
    {"broken", [](Page& page) { page.Scatter(12000, 4, PIX_SET); }},
    {"edge", [](Page& page) { page.AddScannerEdge(); }},
    {"nodpi", [](Page& page) { page.StateResolution(0); }},
    {"72dpi", [](Page& page) { page.StateResolution(72); }},
    {"600dpi", [](Page& page) { page.StateResolution(600); }},
    {"fax", [](Page& page) { page.Fax(); }},
    {"coarse", [](Page& page) { page.Rescan(200); }},
    {"fine", [](Page& page) { page.Rescan(400); }},
    {"finest", [](Page& page) { page.Rescan(600); }},
};

} // namespace

int main(int argc, char** argv)
{
    const auto isEffect = [](const char* name) { return Effects.count(name) > 0; };
    // All names are checked before the image is read, so the lookup in the loop below can't fail.
    // A wrong call and an unreadable image both end with the usage.
    PIX* source = argc >= 4 && std::all_of(argv + 4, argv + argc, isEffect) ? pixRead(argv[1]) : nullptr;
    if (!source) {
        std::fputs(Usage, stderr);
        return 2;
    }
    Page page(source, unsigned(std::atoi(argv[3])));
    pixDestroy(&source);
    for (int i = 4; i < argc; ++i)
        Effects.at(argv[i])(page);
    return page.Write(argv[2]) ? 0 : 1;
}

/*
 * Writes small TIFF files in many layouts, straight through libtiff and without the program's own
 * writer. A description gives the sample values for ink and paper and the way they are stored, and
 * the picture comes as rows of text in which # is ink. AddForeignPage sets the tags, has each row
 * packed into bytes and closes the page, so calling it again on the same open file adds another
 * page.
 */
#pragma once

#include "Framework/Core/String.h"

#include <tiffio.h>

#include <string>
#include <vector>

namespace vx {

/// A TIFF page as other programs write it: what its samples say for ink and for paper, and how they are stored.
struct ForeignTiff
{
    const char* name;
    int bits;
    int photometric;
    // Both need the same number of values, since the sample count of the page is taken from ink
    // alone.
    std::vector<int> ink, paper; // one value for each sample
    int compression = COMPRESSION_NONE;
    int planar = PLANARCONFIG_CONTIG;
    // More rows than a small picture has, which puts it into a single strip.
    int rowsPerStrip = 1000;
    int orientation = ORIENTATION_TOPLEFT;
    // TIFF palettes have 16 bits for each colour; 255 imitates writers that store 8-bit values
    // there unscaled.
    int white = 65535; // in the palette
    // Tiled pages get the size of the picture but only blank tiles, not its pixels.
    bool tiled = false;
};

/// Every kind of page that the program reads.
inline const std::vector<ForeignTiff> ReadableTiffs = {
    {"white is zero", 1, PHOTOMETRIC_MINISWHITE, {1}, {0}},
    {"black is zero, G4", 1, PHOTOMETRIC_MINISBLACK, {0}, {1}, COMPRESSION_CCITTFAX4},
    {"two colours", 1, PHOTOMETRIC_PALETTE, {0}, {1}},
    {"grey, a strip for each row", 8, PHOTOMETRIC_MINISBLACK, {10}, {250}, COMPRESSION_LZW, PLANARCONFIG_CONTIG, 1},
    {"negative grey", 8, PHOTOMETRIC_MINISWHITE, {245}, {5}},
    {"grey and alpha", 8, PHOTOMETRIC_MINISBLACK, {10, 255}, {250, 255}},
    {"palette", 8, PHOTOMETRIC_PALETTE, {200}, {7}},
    {"palette of 8-bit colours",
     8,
     PHOTOMETRIC_PALETTE,
     {200},
     {7},
     COMPRESSION_NONE,
     PLANARCONFIG_CONTIG,
     1000,
     ORIENTATION_TOPLEFT,
     255},
    {"RGB", 8, PHOTOMETRIC_RGB, {10, 20, 30}, {250, 240, 230}, COMPRESSION_PACKBITS},
    {"RGB in planes",
     8,
     PHOTOMETRIC_RGB,
     {10, 20, 30},
     {250, 240, 230},
     COMPRESSION_ADOBE_DEFLATE,
     PLANARCONFIG_SEPARATE,
     2},
    {"RGBA", 8, PHOTOMETRIC_RGB, {10, 20, 30, 255}, {250, 240, 230, 255}},
    {"black on a clear ground", 8, PHOTOMETRIC_RGB, {0, 0, 0, 255}, {0, 0, 0, 0}},
    {"grey on a clear ground", 8, PHOTOMETRIC_MINISBLACK, {0, 250}, {0, 5}},
    {"JPEG", 8, PHOTOMETRIC_YCBCR, {0, 0, 0}, {255, 255, 255}, COMPRESSION_JPEG},
    {"bottom row first",
     8,
     PHOTOMETRIC_MINISBLACK,
     {10},
     {250},
     COMPRESSION_NONE,
     PLANARCONFIG_CONTIG,
     2,
     ORIENTATION_BOTLEFT},
};

/// The samples of one row and, in separate planes, one sample, packed into bytes.
inline std::vector<uint8_t> PackSamples(const ForeignTiff& page, const std::string& row, int plane)
{
    std::vector<uint8_t> bytes;
    int filled = 0;
    // Puts the highest bit first and begins a new byte after every eight bits. With one bit for
    // each sample, ink 1 and paper 0, the row "#.#" becomes 0xA0, the unused bits staying 0.
    const auto add = [&](int value) {
        for (int bit = page.bits - 1; bit >= 0; --bit, ++filled) {
            if (filled % 8 == 0)
                bytes.push_back(0);
            bytes.back() = uint8_t(bytes.back() | (value >> bit & 1) << (7 - filled % 8));
        }
    };
    for (const char pixel : row) {
        const std::vector<int>& samples = pixel == '#' ? page.ink : page.paper;
        if (page.planar == PLANARCONFIG_SEPARATE)
            add(samples[plane]);
        else
            for (const int sample : samples)
                add(sample);
    }
    return bytes;
}

inline void AddForeignPage(TIFF* tiff, const ForeignTiff& page, const std::vector<std::string>& rows)
{
    const int samples = int(page.ink.size()), height = int(rows.size());
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, int(rows[0].size()));
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, height);
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, page.bits);
    TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, samples);
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, page.photometric);
    TIFFSetField(tiff, TIFFTAG_COMPRESSION, page.compression);
    TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, page.planar);
    TIFFSetField(tiff, TIFFTAG_ORIENTATION, page.orientation);
    // libtiff knows this tag only once the compression is set to JPEG. It then takes RGB samples
    // and makes YCbCr of them itself, which is why ink and paper are given in RGB.
    if (page.compression == COMPRESSION_JPEG)
        TIFFSetField(tiff, TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
    if (page.photometric == PHOTOMETRIC_PALETTE) {
        // The colours not in use get a third of white, a dark grey, so that a wrong index does not
        // pass for paper. One table serves red, green and blue.
        std::vector<uint16_t> colours(1 << page.bits, uint16_t(page.white / 3));
        colours[page.ink[0]] = 0;
        colours[page.paper[0]] = uint16_t(page.white);
        TIFFSetField(tiff, TIFFTAG_COLORMAP, colours.data(), colours.data(), colours.data());
    }
    if (page.tiled) {
        TIFFSetField(tiff, TIFFTAG_TILEWIDTH, 16);
        TIFFSetField(tiff, TIFFTAG_TILELENGTH, 16);
        // The tile size is known only after the tags for width and length are set.
        std::vector<uint8_t> tile(TIFFTileSize(tiff));
        for (uint32_t i = 0; i < TIFFNumberOfTiles(tiff); ++i)
            TIFFWriteEncodedTile(tiff, i, tile.data(), tmsize_t(tile.size()));
    }
    else {
        TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, page.rowsPerStrip);
        // Separate planes are written one after the other, each with all its rows; otherwise one
        // pass holds all the samples.
        for (int plane = 0; plane < (page.planar == PLANARCONFIG_SEPARATE ? samples : 1); ++plane)
            for (int y = 0; y < height; ++y) {
                // With the bottom row first, row 0 of the file is the last row of the picture, so
                // that a reader heeding the orientation gets the same picture.
                const auto& row = rows[page.orientation == ORIENTATION_BOTLEFT ? height - 1 - y : y];
                std::vector<uint8_t> bytes = PackSamples(page, row, plane);
                TIFFWriteScanline(tiff, bytes.data(), uint32_t(y), uint16_t(plane));
            }
    }
    // Ends this page; tags set after it belong to the next one.
    TIFFWriteDirectory(tiff);
}

inline void WriteForeignTiff(const CString& path, const ForeignTiff& page, const std::vector<std::string>& rows)
{
    TIFF* tiff = TIFFOpen(path, "w");
    AddForeignPage(tiff, page, rows);
    TIFFClose(tiff);
}

} // namespace vx

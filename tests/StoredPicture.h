#pragma once

#include <QDir>
#include <QImage>

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

/// Holds a picture against tests/data/pictures/NAME.png:
///
///     EXPECT_TRUE(MatchesStoredPicture(image, "beams"));
///
/// A failure leaves NAME.new.png and NAME.diff.png in the working folder. Look at them; when the new picture is right,
/// run the test with STORE_PICTURES=1 to store it.
inline testing::AssertionResult MatchesStoredPicture(const QImage& picture, const char* name)
{
    constexpr int ToleratedShade = 48; // of 255: versions of the font engine smooth edges a little differently
    const QString stem = QString::fromUtf8(name);
    const QDir folder(QStringLiteral(TEST_DATA "/pictures"));
    const QString storedPath = folder.filePath(stem + QStringLiteral(".png"));
    if (qEnvironmentVariableIsSet("STORE_PICTURES") && folder.mkpath(QStringLiteral(".")))
        (picture.allGray() ? picture.convertToFormat(QImage::Format_Grayscale8) : picture).save(storedPath);

    // What differs is red, on the faded new picture.
    const QImage drawn = picture.convertToFormat(QImage::Format_RGB32);
    const QImage stored = QImage(storedPath).convertToFormat(QImage::Format_RGB32);
    QImage difference(drawn.size(), QImage::Format_RGB32);
    int differing = 0;
    for (int y = 0; y < drawn.height(); ++y) {
        for (int x = 0; x < drawn.width(); ++x) {
            const QRgb is = drawn.pixel(x, y);
            const QRgb was = stored.valid(x, y) ? stored.pixel(x, y) : qRgb(255, 255, 255);
            const bool differs = std::max({std::abs(qRed(is) - qRed(was)), std::abs(qGreen(is) - qGreen(was)),
                                           std::abs(qBlue(is) - qBlue(was))}) > ToleratedShade;
            const int faded = 191 + qGray(is) / 4;
            difference.setPixel(x, y, differs ? qRgb(255, 0, 0) : qRgb(faded, faded, faded));
            differing += differs;
        }
    }
    if (differing == 0 && !drawn.isNull() && drawn.size() == stored.size())
        return testing::AssertionSuccess();

    drawn.save(stem + QStringLiteral(".new.png"));
    difference.save(stem + QStringLiteral(".diff.png"));
    return testing::AssertionFailure() << (drawn.size() == stored.size() ? "" : "another size; ") << differing
                                       << " pixels differ from " << storedPath.toStdString() << ": see "
                                       << QDir::current().filePath(stem).toStdString() << ".new.png and .diff.png";
}

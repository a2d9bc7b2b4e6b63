#pragma once

#include <QFile>
#include <QProcess>

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <algorithm>
#include <complex>
#include <utility>
#include <vector>

namespace vx {

constexpr char SmallSoundfont[] = "/usr/share/sounds/sf2/TimGM6mb.sf2";

inline std::string TestPluginPath(const char* kind)
{
    return QCoreApplication::applicationDirPath().toStdString() + "/test-plugins/" + kind + ".so";
}

/// From now on this process finds no sound device.
inline void LeaveSoundCardAlone()
{
    qputenv("ALSA_CONFIG_PATH", "/dev/null");
    qputenv("PULSE_SERVER", "unix:/dev/null");
}

/// The left side of a sound, and what can be heard in it. Times are seconds.
class Sound
{
public:
    static constexpr int Rate = 44100;

    explicit Sound(const QByteArray& frames)
    {
        for (int at = 0; at + 4 <= frames.size(); at += 4)
            samples.push_back(static_cast<int16_t>(uint8_t(frames[at]) | uint8_t(frames[at + 1]) << 8));
    }

    static Sound OfFile(const QString& path, int64_t offset = 0)
    {
        QFile file(path);
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        return Sound(file.readAll().mid(offset));
    }

    static Sound OfMp3(const QString& path)
    {
        QProcess decoder;
        decoder.start(QStringLiteral("mpg123"), {QStringLiteral("-qs"), QStringLiteral("--stereo"), path});
        EXPECT_TRUE(decoder.waitForFinished(-1) && decoder.exitCode() == 0) << "mpg123 failed or is not installed";
        return Sound(decoder.readAllStandardOutput());
    }

    double GetLength() const { return double(samples.size()) / Rate; }

    int GetPeak(double from, double length) const
    {
        int peak = 0;
        for (const int sample : Cut(from, length))
            peak = std::max(peak, std::abs(sample));
        return peak;
    }

    /// Of the keys from middle C up to the B above it, the loudest.
    int FindKey(double from, double length) const
    {
        const std::vector<int> piece = Cut(from, length);
        std::pair<double, int> best;
        for (int key = 60; key < 72; ++key) {
            const double step = 2 * M_PI * 440 * std::pow(2, (key - 69) / 12.0) / Rate;
            std::complex<double> sum;
            for (size_t index = 0; index < piece.size(); ++index)
                sum += std::polar(1.0, step * double(index)) * double(piece[index]);
            best = std::max(best, {std::abs(sum), key});
        }
        return best.first > 0 ? best.second : -1;
    }

    /// The keys that are heard one after the other for at least a fifth of a second, with -1 for a silence.
    std::vector<int> ListKeys() const
    {
        constexpr double Step = 0.05;
        std::vector<int> keys;
        for (int index = 0, last = 0, count = 0; index * Step < GetLength(); ++index) {
            const int key = FindKey(index * Step, Step);
            count = key == std::exchange(last, key) ? count + 1 : 1;
            if (count == 4)
                keys.push_back(key);
        }
        return keys;
    }

    /// 1 when both have the same wave there, however loud; near 0 when they have nothing in common.
    double Resemblance(const Sound& other, double from, double length) const
    {
        const std::vector<int> a = Cut(from, length), b = other.Cut(from, length);
        double ab = 0, aa = 0, bb = 0;
        for (size_t index = 0; index < std::min(a.size(), b.size()); ++index) {
            ab += double(a[index]) * b[index];
            aa += double(a[index]) * a[index];
            bb += double(b[index]) * b[index];
        }
        return ab / std::sqrt(aa * bb);
    }

private:
    std::vector<int> Cut(double from, double length) const
    {
        const auto at = [&](double time) {
            return samples.begin() + size_t(std::clamp(time, 0.0, GetLength()) * Rate);
        };
        return {at(from), at(from + length)};
    }

    std::vector<int16_t> samples;
};

} // namespace vx

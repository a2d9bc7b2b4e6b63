#include "Framework/IO/TextEncoding.h"

#include <QTextCodec>

#include <algorithm>

namespace vx {

namespace {

/// False when the bytes are not valid in the codec's encoding.
bool DecodeWith(const char* codecName, std::string_view bytes, QString& text)
{
    const QTextCodec* codec = QTextCodec::codecForName(codecName);
    if (codec == nullptr)
        return false;
    text = codec->toUnicode(bytes.data(), static_cast<int>(bytes.size()));
    return !text.contains(QChar::ReplacementCharacter);
}

/// Not what Qt finds wrong: it takes other bytes of that range for control characters.
bool MayBeEucJp(std::string_view bytes)
{
    return std::none_of(bytes.begin(), bytes.end(), [](char signedByte) {
        const auto byte = static_cast<uint8_t>(signedByte);
        return byte >= 0x80 && byte <= 0xA0 && byte != 0x8E && byte != 0x8F;
    });
}

QString DecodeJapanese(std::string_view bytes)
{
    constexpr char Escape = '\x1B';
    QString text;
    if (bytes.find(Escape) != std::string_view::npos) {
        DecodeWith("ISO-2022-JP", bytes, text);
        return text;
    }
    // Bytes that are valid as both are hardly ever meant as Shift_JIS: they would be half-width letters only.
    if (!MayBeEucJp(bytes) || !DecodeWith("EUC-JP", bytes, text))
        DecodeWith("Shift_JIS", bytes, text);
    return text;
}

} // namespace

CString DecodeText(std::string_view bytes, EnfTextEncoding encoding)
{
    switch (encoding) {
    case EnfTextEncoding::Latin1:
        return QString::fromLatin1(bytes.data(), static_cast<int>(bytes.size()));
    case EnfTextEncoding::Japanese:
        return DecodeJapanese(bytes);
    default:
        return CString(bytes.data(), static_cast<int>(bytes.size()));
    }
}

std::string_view CutText(std::string_view text, size_t maximum)
{
    if (text.size() <= maximum)
        return text;
    const auto continuesCharacter = [](char byte) { return (byte & 0xC0) == 0x80; };
    while (maximum > 0 && continuesCharacter(text[maximum]))
        --maximum;
    return text.substr(0, maximum);
}

} // namespace vx

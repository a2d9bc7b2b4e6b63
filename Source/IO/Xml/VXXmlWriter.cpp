/*
 * Appends XML to a string in memory, escaping texts and attribute values alike, until SaveToFile
 * hands it over as a whole. A stack of open elements supplies the names for end tags and the depth
 * for tabs, and notes whether an end tag needs its own line. The functions for whole elements take
 * the same steps that callers can take singly: BeginElement, the attributes, EndStartTag.
 */
#include "IO/Xml/VXXmlWriter.h"

#include "Framework/IO/MirrorFile.h"

#include <QByteArray>

namespace vx {

namespace {

constexpr size_t BannerWidth = 59;

/// Always with a full stop, whatever the user's locale says.
std::string FormatReal(double number, int decimals) { return QByteArray::number(number, 'f', decimals).toStdString(); }

/// Whether a text has it as it is. Nearly all characters are plain.
bool IsPlain(char character)
{
    // The terminating zero is not plain either, which ends the loop in WriteText. Bytes above 127
    // fail one of the first two tests, whether char is signed or not.
    return character >= ' ' && character <= '~' && character != '"' && character != '&' && character != '\'' &&
           character != '<' && character != '>';
}

/// Returns how many bytes the character has that begins with a byte above 127; 0 when XML cannot hold it.
size_t LengthOfWideCharacter(const char* bytes)
{
    // A character written with more bytes than it needs is refused: C0 AF would give 0x2F, less
    // than the 0x80 that two bytes must reach.
    constexpr char32_t LeastOfLength[] = {0, 0, 0x80, 0x800, 0x10000};
    const auto lead = static_cast<uint8_t>(bytes[0]);
    const size_t length = lead >= 0xF8 ? 0 : lead >= 0xF0 ? 4 : lead >= 0xE0 ? 3 : lead >= 0xC0 ? 2 : 0;
    // The mask drops the length bits of the lead byte. For E2 82 AC it leaves 2; the loop makes
    // that 0x82, then 0x20AC.
    char32_t character = lead & (0x7F >> length);
    for (size_t i = 1; i < length; ++i) {
        // A terminating zero fails this test too, so a character cut short is not read beyond the
        // end of the text.
        if ((bytes[i] & 0xC0) != 0x80)
            return 0;
        character = character << 6 | (bytes[i] & 0x3F);
    }
    const bool isSurrogate = character >= 0xD800 && character <= 0xDFFF;
    const bool isForbidden = isSurrogate || character == 0xFFFE || character == 0xFFFF || character > 0x10FFFF;
    return isForbidden || character < LeastOfLength[length] ? 0 : length;
}

} // namespace

CVXXmlWriter::Attribute::Attribute(const char* name, const char* text) : name(name)
{
    if (text != nullptr)
        value = text;
}

CVXXmlWriter::Attribute::Attribute(const char* name, std::optional<int> number) : name(name)
{
    if (number)
        value = std::to_string(*number);
}

CVXXmlWriter::Attribute::Attribute(const char* name, double number) : name(name), value(FormatReal(number, 4)) {}

void CVXXmlWriter::WriteDeclaration(bool standalone)
{
    text.append(R"(<?xml version="1.0" encoding="UTF-8" standalone=")").append(standalone ? "yes" : "no");
    text += "\"?>\r\n";
}

void CVXXmlWriter::WriteDocType(const char* content) { text.append("<!DOCTYPE ").append(content).append(">\r\n"); }

void CVXXmlWriter::WriteCommentBanner() { text.append("<!--\r\n").append(BannerWidth, '=').append("\r\n-->\r\n"); }

// Elements

void CVXXmlWriter::Open(const char* name, Attributes attributes) { WriteStartTag(name, false, attributes); }

// Needs an open element. It is popped before the new line, so that its end tag is indented like
// its start tag; without children, the end tag follows the text directly.
void CVXXmlWriter::EndElement()
{
    const OpenElement element = openElements.back();
    openElements.pop_back();
    if (element.hasChild)
        WriteNewLine();
    text.append("</").append(element.name).append(">");
}

void CVXXmlWriter::WriteEmptyElement(const char* name, Attributes attributes) { WriteStartTag(name, true, attributes); }

void CVXXmlWriter::WriteTextElement(const char* name, const char* content, Attributes attributes)
{
    Open(name, attributes);
    WriteText(content);
    EndElement();
}

void CVXXmlWriter::WriteIntElement(const char* name, int64_t content, Attributes attributes)
{
    WriteTextElement(name, std::to_string(content).c_str(), attributes);
}

void CVXXmlWriter::WriteRealElement(const char* name, double content)
{
    WriteTextElement(name, FormatReal(content, 2).c_str());
}

// Start tags

void CVXXmlWriter::WriteStartTag(const char* name, bool empty, Attributes attributes)
{
    BeginElement(name, empty, true);
    for (const Attribute& attribute : attributes)
        WriteAttribute(attribute);
    EndStartTag();
}

void CVXXmlWriter::BeginElement(const char* name, bool empty, bool withAttributes)
{
    if (!openElements.empty())
        openElements.back().hasChild = true;
    // Comes before the push, so the tabs count only the elements around this one.
    WriteNewLine();
    text.append("<").append(name);
    // An empty element is pushed as well, because EndStartTag takes the kind of ending from the
    // stack and then removes it.
    openElements.push_back({name, empty});
    if (!withAttributes)
        EndStartTag();
}

void CVXXmlWriter::WriteAttribute(const Attribute& attribute)
{
    if (!attribute.value)
        return;
    text.append(" ").append(attribute.name).append("=\"");
    WriteText(attribute.value->c_str());
    text += '"';
}

void CVXXmlWriter::WriteColorAttribute(const char* name, uint32_t colour)
{
    // Red is in the lowest byte: 0x000080FF becomes #FF8000.
    CString value;
    value.Format("#%02X%02X%02X", colour & 0xFF, colour >> 8 & 0xFF, colour >> 16 & 0xFF);
    WriteAttribute({name, value});
}

void CVXXmlWriter::EndStartTag()
{
    text += openElements.back().empty ? "/>" : ">";
    if (openElements.back().empty)
        openElements.pop_back();
}

// Text

void CVXXmlWriter::WriteText(const char* content)
{
    while (true) {
        const char* const start = content;
        while (IsPlain(*content))
            ++content;
        text.append(start, content);
        if (*content == '\0')
            return;
        if (static_cast<uint8_t>(*content) < 0x80) {
            WriteChar(*content++);
            continue;
        }
        const size_t length = LengthOfWideCharacter(content);
        text.append(content, length);
        // After an invalid byte, reading goes on with the very next one, so only the bad byte is
        // lost: of C3 41, the letter A remains.
        content += length == 0 ? 1 : length;
    }
}

// Gets only characters below 128 that are not plain. A line feed becomes a reference because
// parsers turn a raw one in an attribute value into a blank.
void CVXXmlWriter::WriteChar(char character)
{
    constexpr std::pair<char, const char*> Escapes[] = {
        {'\n', "&#xa;"}, {'"', "&quot;"}, {'&', "&amp;"}, {'\'', "&apos;"}, {'<', "&lt;"}, {'>', "&gt;"},
    };
    for (const auto& [special, escape] : Escapes) {
        if (character == special) {
            text += escape;
            return;
        }
    }
    // Other control characters are dropped, as XML 1.0 cannot hold them.
    if (character >= ' ' || character == '\t' || character == '\r')
        text += character;
}

void CVXXmlWriter::WriteNewLine() { text.append("\r\n").append(openElements.size(), '\t'); }

void CVXXmlWriter::SaveToFile(const CString& path) const { CMirrorFile::Replace(path, text.data(), text.size()); }

} // namespace vx

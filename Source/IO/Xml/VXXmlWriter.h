#pragma once

#include "Framework/Core/String.h"

#include <cstdint>
#include <initializer_list>
#include <optional>
#include <string>
#include <vector>

namespace vx {

/// Builds the text of an XML document in memory, element by element: each start tag on a line of its own, indented by
/// tabs. Texts are UTF-8; names are written as they are, and must outlive their element.
class CVXXmlWriter
{
public:
    /// An attribute of a start tag. One without a value, or with a null text, is left out.
    struct Attribute
    {
        Attribute(const char* name, const char* text);
        Attribute(const char* name, const CString& text) : name(name), value(text.ToStdString()) {}
        Attribute(const char* name, int number) : name(name), value(std::to_string(number)) {}
        Attribute(const char* name, std::optional<int> number);
        Attribute(const char* name, double number); ///< With four decimals.

        const char* name;
        std::optional<std::string> value;
    };
    using Attributes = std::initializer_list<Attribute>;

    void WriteDeclaration(bool standalone);
    void WriteDocType(const char* text);
    void WriteCommentBanner();

    // Whole tags and elements
    void Open(const char* name, Attributes attributes = {}); ///< EndElement closes it.
    void EndElement();
    void WriteEmptyElement(const char* name, Attributes attributes = {});
    void WriteTextElement(const char* name, const char* content, Attributes attributes = {});
    void WriteIntElement(const char* name, int64_t content, Attributes attributes = {});
    void WriteRealElement(const char* name, double content); ///< With two decimals.

    // A start tag in steps. EndStartTag must follow the attributes; an empty element is complete with that.
    void BeginElement(const char* name, bool empty, bool withAttributes);
    void WriteAttribute(const Attribute& attribute);
    void WriteColorAttribute(const char* name, uint32_t colour); ///< The colour is 0x00BBGGRR.
    void EndStartTag();

    /// Characters that XML forbids, and bytes that are no UTF-8, are left out.
    void WriteText(const char* content);

    const std::string& GetText() const { return text; }
    /// Throws a CFileException when that fails. An older file of that name is then as it was.
    void SaveToFile(const CString& path) const;

private:
    struct OpenElement
    {
        const char* name;
        bool empty;
        bool hasChild = false;
    };

    void WriteStartTag(const char* name, bool empty, Attributes attributes);
    void WriteChar(char character);
    void WriteNewLine();

    std::string text;
    std::vector<OpenElement> openElements;
};

} // namespace vx

#include "IO/Xml/VXXmlDocument.h"

#include "Framework/IO/File.h"

#include <QFile>

#include <expat.h>

#include <memory>
#include <string>
#include <unordered_set>
#include <vector>

namespace vx {

const std::string_view* CVXXmlElement::FindAttribute(std::string_view wanted) const
{
    for (const CVXXmlAttribute* attribute = firstAttribute; attribute != nullptr; attribute = attribute->next) {
        if (attribute->name == wanted)
            return &attribute->value;
    }
    return nullptr;
}

std::string_view CVXXmlElement::GetAttribute(std::string_view wanted) const
{
    const std::string_view* value = FindAttribute(wanted);
    return value == nullptr ? std::string_view() : *value;
}

const CVXXmlElement* CVXXmlElement::FindChild(std::string_view wanted) const
{
    for (const CVXXmlElement& child : *this) {
        if (child.name == wanted)
            return &child;
    }
    return nullptr;
}

std::string_view CVXXmlElement::GetChildText(std::string_view wanted) const
{
    const CVXXmlElement* child = FindChild(wanted);
    return child == nullptr ? std::string_view() : child->text;
}

/// Builds the tree from what the parser reports.
class CVXXmlDocument::Loader
{
public:
    explicit Loader(CVXXmlDocument& document) : document(document) {}

    bool Parse(QFile& file)
    {
        constexpr int BlockSize = 1 << 16;
        const std::unique_ptr<XML_ParserStruct, void (*)(XML_Parser)> parser(XML_ParserCreate(nullptr), XML_ParserFree);
        if (parser == nullptr)
            return false;
        XML_SetUserData(parser.get(), this);
        XML_SetElementHandler(parser.get(), XmlStartElementHandler, XmlEndElementHandler);
        XML_SetCharacterDataHandler(parser.get(), XmlCharacterDataHandler);

        std::vector<char> block(BlockSize);
        for (;;) {
            const auto length = static_cast<int>(file.read(block.data(), BlockSize));
            if (length < 0 || XML_Parse(parser.get(), block.data(), length, length == 0) != XML_STATUS_OK)
                return false;
            if (length == 0)
                return true;
        }
    }

private:
    struct OpenElement
    {
        CVXXmlElement* element;
        size_t textStart;
        CVXXmlElement* lastChild = nullptr;
    };

    static void XmlStartElementHandler(void* loader, const char* name, const char** attributes)
    {
        static_cast<Loader*>(loader)->AddElement(name, attributes);
    }

    static void XmlEndElementHandler(void* loader, const char*) { static_cast<Loader*>(loader)->EndElement(); }

    static void XmlCharacterDataHandler(void* loader, const char* text, int length)
    {
        static_cast<Loader*>(loader)->openTexts.append(text, length);
    }

    /// The list has a name and a value in turns, and ends with null.
    void AddElement(const char* name, const char** attributeList)
    {
        CVXXmlElement& element = document.elements.Add();
        element.name = KeepName(name);
        if (!open.empty()) {
            OpenElement& parent = open.back();
            (parent.lastChild == nullptr ? parent.element->firstChild : parent.lastChild->nextSibling) = &element;
            parent.lastChild = &element;
            ++parent.element->childCount;
        }
        open.push_back({&element, openTexts.size()});

        for (const CVXXmlAttribute** link = &element.firstAttribute; *attributeList != nullptr; attributeList += 2) {
            CVXXmlAttribute& attribute = document.attributes.Add();
            attribute.name = KeepName(attributeList[0]);
            attribute.value = document.texts.Keep(attributeList[1]);
            *link = &attribute;
            link = &attribute.next;
        }
    }

    void EndElement()
    {
        const OpenElement& ended = open.back();
        const std::string_view text = std::string_view(openTexts).substr(ended.textStart);
        if (ended.lastChild == nullptr || text.find_first_not_of(" \t\r\n") != text.npos)
            ended.element->text = document.texts.Keep(text);
        openTexts.resize(ended.textStart);
        open.pop_back();
    }

    std::string_view KeepName(std::string_view name)
    {
        const auto known = knownNames.find(name);
        return known != knownNames.end() ? *known : *knownNames.insert(document.texts.Keep(name)).first;
    }

    CVXXmlDocument& document;
    std::vector<OpenElement> open;
    std::string openTexts; ///< Of the open elements, one behind the other: what an inner one had has gone when it ends.
    std::unordered_set<std::string_view> knownNames;
};

bool CVXXmlDocument::LoadFile(const CString& path)
{
    QFile file;
    return OpenForReading(file, path) && Loader(*this).Parse(file);
}

} // namespace vx

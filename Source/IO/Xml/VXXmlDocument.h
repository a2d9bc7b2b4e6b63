#pragma once

#include "Framework/Core/String.h"

#include <string>
#include <string_view>
#include <vector>

namespace vx {

/// What elements and attributes have in common. Their document owns them; all their texts are UTF-8.
struct CVXXmlBase
{
    std::string_view name;
};

struct CVXXmlAttribute : CVXXmlBase
{
    std::string value;
    const CVXXmlAttribute* next = nullptr;
};

/// An element of a loaded document. A loop over it goes through its child elements.
struct CVXXmlElement : CVXXmlBase
{
    std::string text; ///< All that stands in it outside its children, with the blanks between them.
    const CVXXmlElement* firstChild = nullptr;
    const CVXXmlElement* nextSibling = nullptr;
    const CVXXmlAttribute* firstAttribute = nullptr;
    int childCount = 0;

    const std::string* FindAttribute(std::string_view wanted) const; ///< Returns null when it has none of that name.
    std::string_view GetAttribute(std::string_view wanted) const;    ///< Empty when it has none of that name.
    const CVXXmlElement* FindChild(std::string_view wanted) const;   ///< Returns the first of that name, or null.
    std::string_view GetChildText(std::string_view wanted) const;    ///< Empty when it has no such child.

    struct Iterator
    {
        const CVXXmlElement* element;

        const CVXXmlElement& operator*() const { return *element; }
        void operator++() { element = element->nextSibling; }
        bool operator!=(Iterator other) const { return element != other.element; }
    };
    Iterator begin() const { return {firstChild}; }
    Iterator end() const { return {nullptr}; }
};

/// Entries that stay where they are when more come. A page of music has thousands, so memory is taken for many at once.
template <class Entry>
class StableList
{
public:
    bool IsEmpty() const { return blocks.empty(); }
    const Entry& GetFirst() const { return blocks.front().front(); }

    Entry& Add()
    {
        if (blocks.empty() || blocks.back().size() == BlockSize)
            blocks.emplace_back().reserve(BlockSize);
        return blocks.back().emplace_back();
    }

private:
    static constexpr size_t BlockSize = 1000;

    std::vector<std::vector<Entry>> blocks;
};

/// An XML file as a tree, only to be read. No document type and no external entity is ever fetched.
class CVXXmlDocument
{
public:
    CVXXmlDocument() = default;
    CVXXmlDocument(const CVXXmlDocument&) = delete;
    CVXXmlDocument& operator=(const CVXXmlDocument&) = delete;

    /// Call it once. Returns false for a file that cannot be read or is not well-formed.
    bool LoadFile(const CString& path);

    const CVXXmlElement* GetRoot() const { return elements.IsEmpty() ? nullptr : &elements.GetFirst(); }

private:
    class Loader;

    StableList<CVXXmlElement> elements;
    StableList<CVXXmlAttribute> attributes;
    StableList<std::string> names; ///< Each one only once.
};

} // namespace vx

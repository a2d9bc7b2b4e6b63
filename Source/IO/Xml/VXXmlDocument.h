#pragma once

#include "Framework/Core/String.h"

#include <algorithm>
#include <functional>
#include <future>
#include <memory>
#include <string_view>
#include <vector>

namespace vx {

/// What elements and attributes have in common. Their document owns them and all their texts, which are UTF-8.
struct CVXXmlBase
{
    std::string_view name;
};

struct CVXXmlAttribute : CVXXmlBase
{
    std::string_view value;
    const CVXXmlAttribute* next = nullptr;
};

/// An element of a loaded document. A loop over it goes through its child elements.
struct CVXXmlElement : CVXXmlBase
{
    std::string_view text; ///< All that stands in it outside its children; empty when these are only parted by blanks.
    const CVXXmlElement* firstChild = nullptr;
    const CVXXmlElement* nextSibling = nullptr;
    const CVXXmlAttribute* firstAttribute = nullptr;
    int childCount = 0;

    const std::string_view* FindAttribute(std::string_view wanted) const; ///< Null when it has none of that name.
    std::string_view GetAttribute(std::string_view wanted) const;         ///< Empty when it has none of that name.
    const CVXXmlElement* FindChild(std::string_view wanted) const;        ///< The first of that name, or null.
    std::string_view GetChildText(std::string_view wanted) const;         ///< Empty when it has no such child.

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

/// Texts that stay where they are, one behind the other.
class StableTexts
{
public:
    std::string_view Keep(std::string_view text)
    {
        if (text.size() > room) {
            room = std::max(text.size(), BlockSize);
            next = blocks.emplace_back(new char[room]).get();
        }
        char* const kept = next;
        std::copy(text.begin(), text.end(), kept);
        next += text.size();
        room -= text.size();
        return {kept, text.size()};
    }

private:
    static constexpr size_t BlockSize = 1 << 16;

    std::vector<std::unique_ptr<char[]>> blocks;
    char* next = nullptr;
    size_t room = 0;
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
    friend class CVXXmlPieces;
    class Loader;

    StableList<CVXXmlElement> elements;
    StableList<CVXXmlAttribute> attributes;
    StableTexts texts; ///< Each name only once.
};

/// An XML file of any size, some of the root's children at a time. While one piece is used, another thread parses the
/// next, so neither the whole tree nor its making takes room or time.
class CVXXmlPieces
{
public:
    /// The question is asked again and again, on both threads. After a yes the file counts as one that cannot be read.
    explicit CVXXmlPieces(const CString& path, std::function<bool()> isCancelled = {});
    ~CVXXmlPieces();

    /// The root with its next children; its attributes come with the first ones. Null behind the last ones, or when the
    /// file cannot be read or is not well-formed.
    std::unique_ptr<CVXXmlDocument> Next();
    bool HasFailed() const { return hasFailed; }

private:
    void LoadNext();

    const std::unique_ptr<CVXXmlDocument::Loader> loader;
    bool hasFailed = false;
    bool isHeapPrepared = false;
    std::future<std::unique_ptr<CVXXmlDocument>> next; ///< It ends before the loader does.
};

} // namespace vx

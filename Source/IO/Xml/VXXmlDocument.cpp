/*
 * Builds trees from XML with expat, in memory that each document owns. A Loader feeds the file to
 * the parser in blocks, and the parser's callbacks add elements, attributes and texts to the
 * document given to Load. LoadFile reads on to the end, whereas CVXXmlPieces lets the parser
 * suspend after enough elements and resume into a fresh document, each piece in a task of
 * std::async. Tasks and caller share the loader without a lock, so Next waits for the running task
 * before it asks the loader or starts another.
 */
#include "IO/Xml/VXXmlDocument.h"

#include "Framework/IO/File.h"
#include "Framework/Platform/MachineMemory.h"

#include <QFile>
#include <QTextCodec>

#include <expat.h>

#include <algorithm>
#include <climits>
#include <memory>
#include <string>
#include <unordered_set>
#include <utility>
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

// A missing attribute and an empty one look alike here; FindAttribute tells them apart.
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

/// The parser knows only the usual encodings. Others tell it what each of their bytes means; one with several bytes for
/// a letter cannot, and its text is refused from the first such letter on.
static int DescribeEncoding(void*, const char* name, XML_Encoding* encoding)
{
    const QTextCodec* codec = QTextCodec::codecForName(name);
    for (int byte = 0; codec != nullptr && byte < 256; ++byte) {
        const char letter = static_cast<char>(byte);
        const QString text = codec->toUnicode(&letter, 1);
        // A byte counts when it alone gives exactly one UTF-16 unit: in windows-1252, 0x80 gives
        // U+20AC. For others, -1 tells expat that the byte is invalid.
        const bool isLetter = text.size() == 1 && text.front() != QChar::ReplacementCharacter;
        encoding->map[byte] = isLetter ? text.front().unicode() : -1;
    }
    return codec == nullptr ? XML_STATUS_ERROR : XML_STATUS_OK;
}

/// Builds trees from what the parser reports.
class CVXXmlDocument::Loader
{
public:
    explicit Loader(const CString& path, std::function<bool()> isCancelled = {})
        : isCancelled(std::move(isCancelled)), isOpen(OpenForReading(file, path) && parser != nullptr)
    {
        if (!isOpen)
            return;
        XML_SetUserData(parser.get(), this);
        XML_SetElementHandler(parser.get(), XmlStartElementHandler, XmlEndElementHandler);
        XML_SetCharacterDataHandler(parser.get(), XmlCharacterDataHandler);
        XML_SetUnknownEncodingHandler(parser.get(), DescribeEncoding, nullptr);
    }

    /// Fills an empty document with the root and its next children, until it has so many elements or the file ends.
    bool Load(CVXXmlDocument& target, int enoughElements)
    {
        constexpr int BlockSize = 1 << 16;
        if (!isOpen)
            return false;
        document = &target;
        missing = enoughElements;
        XML_Status status = XML_STATUS_OK;
        // The parser still stands inside the root, but that element belongs to the previous
        // document. The new one needs its own root before the next children are reported.
        if (isSuspended) {
            ReopenRoot();
            status = XML_ResumeParser(parser.get());
        }
        while (status == XML_STATUS_OK && !isAtEnd) {
            if (isCancelled && isCancelled())
                return false;
            void* block = XML_GetBuffer(parser.get(), BlockSize);
            const auto length =
                block == nullptr ? -1 : static_cast<int>(file.read(static_cast<char*>(block), BlockSize));
            if (length < 0)
                return false;
            // An empty read is passed on as the final block; only then can expat report a file
            // that breaks off within an element.
            isAtEnd = length == 0;
            status = XML_ParseBuffer(parser.get(), length, isAtEnd);
        }
        isSuspended = status == XML_STATUS_SUSPENDED;
        return status != XML_STATUS_ERROR;
    }

    // Perhaps only the root's end tag remains, so the last piece can be a root without children.
    bool HasMore() const { return isSuspended; }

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

    // The open elements and known names point into the previous document, so they must go before
    // AddElement looks up the root's name. The root ends only in the last piece; its text is set
    // only there, from that piece alone.
    void ReopenRoot()
    {
        const char* noAttributes = nullptr;
        open.clear();
        openTexts.clear();
        knownNames.clear();
        AddElement(rootName.c_str(), &noAttributes);
    }

    /// The list has a name and a value in turns, and ends with null.
    void AddElement(const char* name, const char** attributeList)
    {
        --missing;
        CVXXmlElement& element = document->elements.Add();
        element.name = KeepName(name);
        // The parent is linked before the push_back below, which may move the entries and leave
        // this reference dangling.
        if (!open.empty()) {
            OpenElement& parent = open.back();
            (parent.lastChild == nullptr ? parent.element->firstChild : parent.lastChild->nextSibling) = &element;
            parent.lastChild = &element;
            ++parent.element->childCount;
        }
        if (open.empty())
            rootName = element.name;
        open.push_back({&element, openTexts.size()});

        // The link is the pointer to be filled next, so attributes keep the order of the file and
        // the first needs no special case.
        for (const CVXXmlAttribute** link = &element.firstAttribute; *attributeList != nullptr; attributeList += 2) {
            CVXXmlAttribute& attribute = document->attributes.Add();
            attribute.name = KeepName(attributeList[0]);
            attribute.value = document->texts.Keep(attributeList[1]);
            *link = &attribute;
            link = &attribute.next;
        }
    }

    void EndElement()
    {
        const OpenElement& ended = open.back();
        // In <a>x<b>yz</b>w</a>, b starts at 1 and takes "yz" from "xyz". The cut back to 1 leaves
        // "x", to which "w" is added, so a gets "xw".
        const std::string_view text = std::string_view(openTexts).substr(ended.textStart);
        // Most of a file is indentation.
        const auto isBlank = [](char letter) {
            return letter == ' ' || letter == '\n' || letter == '\t' || letter == '\r';
        };
        // An element without children keeps even a text of blanks.
        if (ended.lastChild == nullptr || !std::all_of(text.begin(), text.end(), isBlank))
            ended.element->text = document->texts.Keep(text);
        // The view into openTexts has been copied by now, and the reference to the open element is
        // used for the last time before pop_back.
        openTexts.resize(ended.textStart);
        open.pop_back();
        // Only the root is open, so one of its children has just ended. A child is thus never
        // split between pieces, and a piece may exceed the number asked for.
        if (open.size() == 1 && missing <= 0)
            XML_StopParser(parser.get(), XML_TRUE);
    }

    std::string_view KeepName(std::string_view name)
    {
        const auto known = knownNames.find(name);
        return known != knownNames.end() ? *known : *knownNames.insert(document->texts.Keep(name)).first;
    }

    const std::function<bool()> isCancelled;
    QFile file;
    const std::unique_ptr<XML_ParserStruct, void (*)(XML_Parser)> parser{XML_ParserCreate(nullptr), XML_ParserFree};
    // Members are initialized in the order of declaration; this one needs the file and the parser
    // above it.
    const bool isOpen;
    bool isAtEnd = false;
    bool isSuspended = false;

    CVXXmlDocument* document = nullptr; ///< the one that is being filled
    int missing = 0;                    ///< elements until it has enough
    std::string rootName;               ///< The first document may be gone when the next one begins.
    std::vector<OpenElement> open;
    std::string openTexts; ///< Of the open elements, one behind the other: what an inner one had has gone when it ends.
    std::unordered_set<std::string_view> knownNames;
};

bool CVXXmlDocument::LoadFile(const CString& path) { return Loader(path).Load(*this, INT_MAX); }

CVXXmlPieces::CVXXmlPieces(const CString& path, std::function<bool()> isCancelled)
    : loader(std::make_unique<CVXXmlDocument::Loader>(path, std::move(isCancelled)))
{
    LoadNext();
}

CVXXmlPieces::~CVXXmlPieces() = default;

std::unique_ptr<CVXXmlDocument> CVXXmlPieces::Next()
{
    // Taking the result makes the future invalid. Unless LoadNext follows, after a failure or the
    // last piece, further calls end here.
    if (!next.valid())
        return nullptr;
    std::unique_ptr<CVXXmlDocument> piece = next.get();
    hasFailed = piece == nullptr;
    if (!hasFailed && loader->HasMore())
        LoadNext();
    return piece;
}

void CVXXmlPieces::LoadNext()
{
    constexpr int ElementsOfPiece = 5000;
    next = std::async([this] {
        if (!std::exchange(isHeapPrepared, true)) // Each thread takes over the heap that the one before it has left.
            PrepareHeapOfThread();
        auto piece = std::make_unique<CVXXmlDocument>();
        return loader->Load(*piece, ElementsOfPiece) ? std::move(piece) : nullptr;
    });
}

} // namespace vx

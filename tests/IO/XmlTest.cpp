/*
 * Checks the XML writer and the two ways of reading, with real files in a temporary folder.
 * CVXXmlDocument loads a file whole and reports failure by its return value. CVXXmlPieces hands
 * out a large file as a series of small documents until Next returns null, and HasFailed then
 * tells a fault from the proper end.
 */
#include "IO/Xml/VXXmlDocument.h"
#include "IO/Xml/VXXmlWriter.h"
#include "IO/XmlFiles.h"

#include <gmock/gmock.h>

namespace vx {

namespace {

class Xml : public testing::Test, public XmlFiles
{};

TEST_F(Xml, TextsComeBackWithoutWhatXmlForbids)
{
    // The first two texts must survive unchanged. The others lose control characters and U+FFFF,
    // then a stray byte, an encoded surrogate and a sequence cut off at the end.
    const std::pair<const char*, const char*> cases[] = {
        {"<a> & \"b\" 'c' ]]>", "<a> & \"b\" 'c' ]]>"},
        {"Gr\xC3\xBC\xC3\x9F \xE2\x99\xAF \xF0\x9D\x84\x9E", "Gr\xC3\xBC\xC3\x9F \xE2\x99\xAF \xF0\x9D\x84\x9E"},
        {"x\x01y\x1Fz\xEF\xBF\xBF", "xyz"},
        {"x\xFFy\xED\xA0\x80z\xE2\x99", "xyz"},
    };
    for (const auto& [text, expected] : cases) {
        CVXXmlWriter writer;
        writer.WriteDeclaration(false);
        // The text is written as an attribute and as an element, since quotes matter only in the
        // former. An empty optional writes no attribute at all.
        writer.Open("root", {{"name", text}, {"absent", std::optional<int>()}, {"size", 1.5}});
        writer.WriteTextElement("child", text);
        writer.EndElement();
        writer.SaveToFile(PathOf("a.xml"));

        CVXXmlDocument document;
        ASSERT_TRUE(document.LoadFile(PathOf("a.xml"))) << writer.GetText();
        EXPECT_EQ(document.GetRoot()->GetAttribute("name"), expected);
        EXPECT_EQ(document.GetRoot()->GetChildText("child"), expected);
        EXPECT_EQ(document.GetRoot()->GetAttribute("size"), "1.5000");
        EXPECT_EQ(document.GetRoot()->FindAttribute("absent"), nullptr);
    }
}

TEST_F(Xml, ReadsOtherEncodingsAsUtf8)
{
    // Each file holds the same letter, U+00FC, in its own encoding. The last is UTF-16 with a byte
    // order mark; its length is given because the zero bytes would end the string early.
    for (const std::string& text : {std::string("<?xml version='1.0' encoding='ISO-8859-1'?><a>\xFC</a>"),
                                    std::string("<?xml version='1.0' encoding='windows-1252'?><a>\xFC</a>"),
                                    std::string("<?xml version='1.0' encoding='IBM850'?><a>\x81</a>"),
                                    std::string("\xFF\xFE<\0a\0>\0\xFC\0<\0/\0a\0>\0", 18)}) {
        CVXXmlDocument document;
        ASSERT_TRUE(document.LoadFile(MakeFile(text)));
        EXPECT_EQ(document.GetRoot()->text, "\xC3\xBC");
    }
}

TEST_F(Xml, FetchesNoOtherFile)
{
    const std::string secret = MakeFile("secret", "secret.txt").ToStdString();
    CVXXmlDocument document;
    // The file named by the entity does exist, so the empty brackets show that it was not read.
    // Loading still succeeds.
    ASSERT_TRUE(document.LoadFile(MakeFile("<!DOCTYPE a [<!ENTITY e SYSTEM '" + secret + "'>]><a>[&e;]</a>")));
    EXPECT_EQ(document.GetRoot()->text, "[]");
}

TEST_F(Xml, RefusesWhatIsNotWellFormedOrExpandsWithoutEnd)
{
    std::string laughs = "<!DOCTYPE a [<!ENTITY e0 'hahahahahahahahahaha'>";
    // Each entity doubles the one before, so e40 would expand to 2^40 copies of e0 from a file of
    // a few kilobytes.
    for (int level = 1; level <= 40; ++level) {
        const std::string inner = "&e" + std::to_string(level - 1) + ";";
        laughs += "<!ENTITY e" + std::to_string(level) + " '" + inner + inner + "'>";
    }
    for (const std::string& text : {std::string(), std::string("<a><b></a>"), laughs + "]><a>&e40;</a>",
                                    std::string("<?xml version='1.0' encoding='no-such'?><a></a>")})
        EXPECT_FALSE(CVXXmlDocument().LoadFile(MakeFile(text)));
    EXPECT_FALSE(CVXXmlDocument().LoadFile(PathOf("missing.xml")));
}

TEST_F(Xml, ALargeFileComesInPiecesUntilItsEndOrAFault)
{
    constexpr int Children = 300, Notes = 100;
    std::string text = "<root kind='large'>";
    for (int child = 0; child < Children; ++child) {
        text += "<child n='" + std::to_string(child) + "'>";
        for (int note = 0; note < Notes; ++note)
            text += "<note>" + std::to_string(note) + "</note>";
        text += "</child>\n";
    }
    for (const bool isWhole : {true, false}) {
        CVXXmlPieces file(MakeFile(text + (isWhole ? "</root>" : "</wrong>")));
        int pieces = 0, child = 0;
        while (const std::unique_ptr<CVXXmlDocument> piece = file.Next()) {
            EXPECT_EQ(piece->GetRoot()->name, "root");
            // Each piece repeats the root's name, but only the first has its attributes.
            EXPECT_EQ(piece->GetRoot()->GetAttribute("kind"), pieces == 0 ? "large" : "");
            for (const CVXXmlElement& element : *piece->GetRoot()) {
                // `child` counts on across the pieces, so a child that is lost, repeated or out of
                // order shows here.
                EXPECT_EQ(element.GetAttribute("n"), std::to_string(child++));
                EXPECT_EQ(element.childCount, Notes);
                EXPECT_EQ(element.GetChildText("note"), "0");
            }
            ++pieces;
        }
        EXPECT_GT(pieces, 3);
        EXPECT_EQ(file.HasFailed(), !isWhole);
        // With the wrong end tag, the last children may be missing when the fault is met.
        EXPECT_TRUE(child == Children || !isWhole);
        EXPECT_EQ(file.Next(), nullptr);
    }
    // One element may be most of the file, and the user need not wait for its end.
    const CString large = MakeFile("<root>" + std::string(10'000'000, 'a') + "</root>");
    int questions = 0;
    // The callback cancels by returning true, here at its third call, and must not be asked again
    // after that.
    CVXXmlPieces cancelled(large, [&] { return ++questions == 3; });
    EXPECT_EQ(cancelled.Next(), nullptr);
    EXPECT_EQ(questions, 3);
    CVXXmlPieces missing(PathOf("missing.xml"));
    EXPECT_EQ(missing.Next(), nullptr);
    EXPECT_TRUE(missing.HasFailed());
}

} // namespace

} // namespace vx

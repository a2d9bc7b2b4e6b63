/*
 * Checks how document templates rate a path: already open, known by its extension, or merely worth
 * a try. Described supplies the descriptive string from memory, so each template can have its own
 * list of extensions.
 */
#include "Framework/AppTest.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Document/Document.h"
#include "Framework/Document/MultiExtDocTemplate.h"

namespace vx {

namespace {

class Song : public CDocument
{
    VX_CREATABLE_CLASS(Song, CDocument)
};

/// A template that describes its documents itself.
template <class Base>
class Described : public Base
{
public:
    explicit Described(const char* text) : Base(0, Song::ClassRecord(), nullptr, nullptr), text(text) {}

    bool GetDocumentString(CString& field, DocumentString index) const override
    {
        return ExtractField(field, text, int(index), '\n');
    }

private:
    // Is kept as a pointer, so the text must outlive the template; the tests pass literals and a
    // constant.
    const char* text;
};

// Split at the line breaks this gives five fields, the first empty and the last the list of
// extensions.
constexpr char Songs[] = "\nSong\nSong\nSongs (*.mid;*.rmi)\n.mid;.rmi";

} // namespace

TEST(DocTemplate, KnowsItsFilesByTheirExtension)
{
    Described<CMultiExtDocTemplate> several(Songs);
    Described<CMultiDocTemplate> one("\nSong\nSong\nSongs (*.mid)\n.mid");
    // Case does not matter, only the end of the file name counts, and an extension in a folder's
    // name is ignored.
    const struct
    {
        const char* path;
        DocumentMatch several, one;
    } cases[] = {
        {"/songs/a.MID", DocumentMatch::Extension, DocumentMatch::Extension},
        {"/songs/a.rmi", DocumentMatch::Extension, DocumentMatch::MayTry},
        {"/songs/a.mid;.rmi", DocumentMatch::Extension, DocumentMatch::MayTry},
        {"/songs/a.enf", DocumentMatch::MayTry, DocumentMatch::MayTry},
        {"/songs.mid/a", DocumentMatch::MayTry, DocumentMatch::MayTry},
    };
    CDocument* open = nullptr;
    for (const auto& test : cases) {
        EXPECT_EQ(several.MatchDocumentType(test.path, open), test.several) << test.path;
        EXPECT_EQ(one.MatchDocumentType(test.path, open), test.one) << test.path;
    }

    Song song;
    several.AddDocument(&song);
    song.SetPathName("/songs/a.mid", false);
    EXPECT_EQ(several.MatchDocumentType("/songs/a.mid", open), DocumentMatch::AlreadyOpen);
    EXPECT_EQ(open, &song);
    // Extensions are compared without regard to case, but paths of open documents exactly. A miss
    // also resets open to null.
    EXPECT_EQ(several.MatchDocumentType("/songs/A.mid", open), DocumentMatch::Extension) << "another file";
    EXPECT_EQ(open, nullptr);
}

} // namespace vx

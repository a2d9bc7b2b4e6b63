/*
 * Checks how paths are taken apart, how titles become file names and how full paths are made. The
 * last test works on a real folder tree with a symbolic link.
 */
#include "Framework/Core/Paths.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace vx {

TEST(Paths, TitleAndExtensionBelongToTheFileName)
{
    const struct
    {
        const char* path;
        const char* title;
        const char* extension;
        const char* folder;
        // Ends at the first dot, while the title ends at the last: sonata.enf.bak gives sonata and
        // sonata.enf.
        const char* baseName;
    } cases[] = {
        {"/scores/sonata.enf", "sonata", ".enf", "/scores", "sonata"},
        {"sonata.enf.bak", "sonata.enf", ".bak", "", "sonata"},
        {"/my.scores/sonata", "sonata", "", "/my.scores", "sonata"},
        {"/my.scores/", "", "", "/my.scores", ""},
        {"/sonata", "sonata", "", "", "sonata"},
    };
    for (const auto& [path, title, extension, folder, baseName] : cases) {
        EXPECT_EQ(FileTitleOf(path), title) << path;
        EXPECT_STREQ(FileExtensionOf(path), extension) << path;
        EXPECT_EQ(PathDirectoryPart(path), folder) << path;
        // With true the folder keeps its separator, so both parts join to the whole path, even for
        // /sonata, whose folder is otherwise empty.
        EXPECT_EQ(PathDirectoryPart(path, true) + PathFileNamePart(path), path);
        EXPECT_EQ(BaseNameOf(path), baseName) << path;
    }
}

TEST(Paths, ATitleBecomesANameThatEveryDiskTakes)
{
    for (const auto& [title, name] : {std::pair("Wer ruft? Nr.3", "Wer ruft Nr.3"),
                                      {"Aria: \"Lascia\" / Duett", "Aria Lascia - Duett"},
                                      {"Trio op. 1.", "Trio op. 1"},
                                      {"Où vas-tu ?", "Où vas-tu"}})
        EXPECT_EQ(FileNameForTitle(title), name);
    constexpr int MostBytes = 255;
    // The stanza takes 500 bytes but only 480 characters, as ä needs two bytes; the limit has to
    // be counted in bytes.
    const CString stanza(QStringLiteral("Schläfst du, mein Kind? ").repeated(20));
    EXPECT_LT(FileNameForTitle(stanza).GetLength() + CString(".enf").GetLength(), MostBytes);
}

TEST(Paths, FullPathsLeadToTheSameFile)
{
    namespace fs = std::filesystem;
    const fs::path top = fs::path(testing::TempDir()) / "paths-test";
    fs::create_directories(top / "real/inner");
    fs::create_directory_symlink(top / "real/inner", top / "link");
    EXPECT_EQ(FullPathName("a//./b"), (fs::current_path() / "a/b").c_str());
    EXPECT_EQ(FullPathName((top / "link/file").c_str()), (top / "link/file").c_str());
    // Going up from the link leads to the parent of its target, not to the folder that holds the
    // link.
    EXPECT_EQ(FullPathName((top / "link/../file").c_str()), (fs::canonical(top) / "real/file").c_str());
    EXPECT_EQ(FullPathName(""), "");
    EXPECT_TRUE(SameFile((top / "link").c_str(), (top / "real/inner").c_str()));
    EXPECT_FALSE(SameFile((top / "link").c_str(), (top / "real").c_str()));
    // A link left behind would make create_directory_symlink throw in the next run.
    fs::remove_all(top);
}

} // namespace vx

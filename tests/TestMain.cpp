#include <gtest/gtest.h>

#include <QString>

#include <cstdlib>
#include <unistd.h>

/// Qt texts read as texts in failure messages.
void PrintTo(const QString& text, std::ostream* out) { *out << '"' << text.toStdString() << '"'; }

#ifdef __SANITIZE_THREAD__
/// Qt is not built for the thread sanitiser, which would take what it sees of Qt's own work for races.
extern "C" const char* __tsan_default_options() { return "ignore_noninstrumented_modules=1"; }
#endif

/// What libraries keep to the end is no leak of ours; only full traces tell that it is theirs.
extern "C" const char* __lsan_default_suppressions()
{
    return "leak:libdbus-1\nleak:libfontconfig\nleak:libqoffscreen\nleak:libsane-\n";
}
extern "C" const char* __asan_default_options() { return "fast_unwind_on_malloc=0"; }

int main(int argc, char** argv)
{
    // Tests never touch the user's own settings and files.
    char home[] = "/tmp/vexmora-test-XXXXXX";
    if (mkdtemp(home) == nullptr)
        return 2;
    for (const char* name :
         {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_RUNTIME_DIR", "TMPDIR", "TEMP"})
        setenv(name, home, 1);
    testing::InitGoogleTest(&argc, argv);
    if (chdir(PROJECT_FOLDER) != 0) // TEST_DATA and PROJECT_ROOT begin here
        return 4;
    const int result = RUN_ALL_TESTS();
    if (std::system(("rm -rf '" + std::string(home) + "'").c_str()) != 0)
        return 3;
    return result;
}

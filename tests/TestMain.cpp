#include <gtest/gtest.h>

#include <QString>

#include <cstdlib>
#include <unistd.h>

#ifdef __SANITIZE_THREAD__
#include <cerrno>
#include <climits>
#include <cstdarg>

#include <dlfcn.h>
#include <sys/syscall.h>
#endif

/// Qt texts read as texts in failure messages.
void PrintTo(const QString& text, std::ostream* out) { *out << '"' << text.toStdString() << '"'; }

#ifdef __SANITIZE_THREAD__
/// Qt is not built for the thread sanitiser, which would take what it sees of Qt's own work for races.
extern "C" const char* __tsan_default_options() { return "ignore_noninstrumented_modules=1"; }

/// Qt would start other programs past the sanitiser, and what has been started so may wait for ever for a lock of the
/// sanitiser that another thread held. Qt asks first whether the kernel knows that way: here it doesn't, and Qt forks.
extern "C" __attribute__((no_sanitize("thread"))) long syscall(long number, ...)
{
    long values[6];
    va_list list;
    va_start(list, number);
    for (long& value : values)
        value = va_arg(list, long);
    va_end(list);
    constexpr long ByDescriptor = 3;
    if (number == SYS_waitid && values[0] == ByDescriptor && values[1] == INT_MAX) {
        errno = EINVAL;
        return -1;
    }
    using Call = long (*)(long, ...);
    static Call kernel = nullptr; // found anew at worst: no guard, which would come here itself
    if (kernel == nullptr)
        kernel = reinterpret_cast<Call>(dlsym(RTLD_NEXT, "syscall"));
    return kernel(number, values[0], values[1], values[2], values[3], values[4], values[5]);
}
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

#pragma once

#include <sys/resource.h>

#include <csignal>

/// Lets no file of this process grow beyond a size.
class FullDisk
{
public:
    FullDisk()
    {
        signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &old);
        const rlimit small = {20, old.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &old); }

private:
    rlimit old;
};

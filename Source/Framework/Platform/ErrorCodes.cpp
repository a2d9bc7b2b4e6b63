#include "Framework/Platform/ErrorCodes.h"

#include <cerrno>

namespace vx {

namespace {

struct ErrorNumber
{
    int error;
    int32_t code;
};

constexpr int32_t GeneralFailure = 31;

constexpr ErrorNumber ErrorNumbers[] = {
    {EPERM, 5},          // access denied
    {EACCES, 5},         //
    {EISDIR, 5},         //
    {ENOENT, 2},         // file not found
    {ENOTDIR, 3},        // path not found
    {ELOOP, 3},          //
    {EMFILE, 4},         // too many open files
    {ENFILE, 4},         //
    {EBADF, 11},         // not an open file
    {EXDEV, 17},         // not the same disk
    {EROFS, 19},         // write-protected
    {ENODEV, 20},        // no such device
    {ENXIO, 20},         //
    {ESPIPE, 25},        // cannot seek
    {EBUSY, 32},         // in use
    {ETXTBSY, 32},       //
    {EDEADLK, 33},       // locked
    {EAGAIN, 33},        //
    {ENOSPC, 39},        // disk full
    {EDQUOT, 39},        //
    {EEXIST, 80},        // file exists
    {EINVAL, 87},        // invalid parameter
    {ENOTEMPTY, 145},    // folder not empty
    {ENAMETOOLONG, 206}, // name too long
    {EFBIG, 223},        // file too large
    {EOVERFLOW, 223},    //
    {EIO, 1117},         // device error
};

} // namespace

int32_t ErrorCodeOfErrno(int error)
{
    for (const ErrorNumber& number : ErrorNumbers) {
        if (number.error == error)
            return number.code;
    }
    return GeneralFailure;
}

int32_t GetLastErrorCode() { return ErrorCodeOfErrno(errno); }

} // namespace vx

// The JPEG library leaves by a jump when it fails. Work that calls it runs inside attempt(): neither the work nor a
// callback that may jump owns anything that needs a destructor.
#pragma once

#include <csetjmp>
#include <cstddef>
#include <cstdio>

#include <jpeglib.h>

#include <jerror.h>

struct JpegErrors {
    jpeg_error_mgr manager; // first: the library hands this address back
    jmp_buf jump;

    jpeg_error_mgr *start();
};

template <class Work>
bool attempt(JpegErrors &errors, const Work &work)
{
    if (setjmp(errors.jump))
        return false;
    work();
    return true;
}

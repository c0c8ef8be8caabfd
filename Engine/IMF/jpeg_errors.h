// How the JPEG library reports failures: in silence, by a jump to the attempt() that called it.
#pragma once

#include <cstddef>
#include <cstdio>
#include <jerror.h>
#include <jpeglib.h>

#include "IMF/library_jump.h"

struct JpegErrors {
    jpeg_error_mgr manager; // first: the library hands this address back
    jmp_buf jump;

    jpeg_error_mgr *start();
};

/* picture_library PICTURE: a host that uses the picture library beneath the engines for itself, once a page was read. */
#include <dlfcn.h>
#include <leptonica/allheaders.h>
#include <stdio.h>
#include <string.h>

#include "zovapi.h"

static int read_page(const char *picture)
{
    HIMG page;
    int32_t count = 0;
    if (ZovSetImgSource(IMG_SOURCE_FILE) || ZovLoadImgFilePage(picture, 0, &page) || ZovPreprocessImg(page) ||
        ZovLocateZones(page, NULL) || ZovRecognize(page, "."))
        return 0;
    LETTER *letters;
    ZovGetLetters(page, &letters, &count);
    ZovFreeLetters(page, letters);
    ZovFreeImg(page);
    return count;
}

int main(int count, char **arguments)
{
    const ZOVERR started = ZovInit(0);
    if (count != 2 || (started != ZOV_OK && started != ZOV_INIT_WARNING) || !read_page(arguments[1]))
        return 1;
    void *library = dlopen("liblept.so.5", RTLD_NOW);
    __typeof__(pixCreate) *create;
    __typeof__(pixcompCreateFromPix) *compress;
    *(void **)&create = dlsym(library, "pixCreate");
    *(void **)&compress = dlsym(library, "pixcompCreateFromPix");
    const PIXC *compressed = compress(create(100, 100, 1), IFF_PNG);
    const int isPng = memcmp(compressed->data, "\x89PNG", 4) == 0;
    if (!isPng)
        puts("the host's picture is no PNG");
    ZovQuit();
    return !isPng;
}

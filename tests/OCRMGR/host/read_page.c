/* read_page LIBRARY PICTURE TEXT: a host that knows nothing but the public headers reads a page. */
#include <dlfcn.h>
#include <stdio.h>
#include <string.h>

#include "zovapi.h"

#define BIND(name) \
    __typeof__(name) *host_##name; \
    *(void **)&host_##name = dlsym(library, #name); \
    if (!host_##name) { \
        printf("missing: %s\n", #name); \
        return 1; \
    }
#define EXPECT(call) \
    do { \
        const ZOVERR code = call; \
        if (code != ZOV_OK) { \
            printf("%s answers %u\n", #call, (unsigned)code); \
            return 1; \
        } \
    } while (0)

int main(int count, char **arguments)
{
    void *library = count == 4 ? dlopen(arguments[1], RTLD_NOW | RTLD_LOCAL) : NULL;
    if (!library) {
        printf("%s\n", count == 4 ? dlerror() : "name the library, a picture and its text");
        return 1;
    }
    BIND(ZovInit) BIND(ZovSetImgSource) BIND(ZovLoadImgFilePage) BIND(ZovPreprocessImg) BIND(ZovLocateZones)
    BIND(ZovRecognize) BIND(ZovGetLetters) BIND(ZovFreeLetters) BIND(ZovFreeImg) BIND(ZovQuit)

    const ZOVERR started = host_ZovInit(0);
    if (started != ZOV_OK && started != ZOV_INIT_WARNING)
        return 1;
    EXPECT(host_ZovSetImgSource(IMG_SOURCE_FILE));
    HIMG image;
    EXPECT(host_ZovLoadImgFilePage(arguments[2], 0, &image));
    EXPECT(host_ZovPreprocessImg(image));
    EXPECT(host_ZovLocateZones(image, NULL));
    EXPECT(host_ZovRecognize(image, "."));

    LETTER *letters;
    int32_t letterCount;
    EXPECT(host_ZovGetLetters(image, &letters, &letterCount));
    char text[1000] = "";
    size_t length = 0;
    for (int32_t i = 0; i < letterCount && length + 3 < sizeof text; ++i) {
        if (i > 0 && (letters[i].spaces || letters[i - 1].ends & LETTER_END_LINE))
            text[length++] = ' ';
        text[length++] = letters[i].code < 128 ? (char)letters[i].code : '?';
    }
    EXPECT(host_ZovFreeLetters(image, letters));
    EXPECT(host_ZovFreeImg(image));
    EXPECT(host_ZovQuit());
    if (strcmp(text, arguments[3]) != 0) {
        printf("read: %s\n", text);
        return 1;
    }
    return 0;
}

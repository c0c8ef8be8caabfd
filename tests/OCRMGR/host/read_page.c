/* read_page LIBRARY PICTURE TEXT: a host that knows nothing but the public headers reads a page, and so does the child
 * that it forks between two pages, or while another thread reads one, as servers do. None leaves a file behind, even those
 * that end without ZovQuit. */
#define _POSIX_C_SOURCE 200809L
#include <dirent.h>
#include <dlfcn.h>
#include <pthread.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/wait.h>
#include <time.h>
#include <unistd.h>

#include "zovapi.h"

#define BIND(name)                                                                                                     \
    __typeof__(name) *host_##name;                                                                                     \
    *(void **)&host_##name = dlsym(library, #name);                                                                    \
    if (!host_##name) {                                                                                                \
        printf("missing: %s\n", #name);                                                                                \
        return 1;                                                                                                      \
    }
#define EXPECT(call)                                                                                                   \
    do {                                                                                                               \
        const ZOVERR code = call;                                                                                      \
        if (code != ZOV_OK) {                                                                                          \
            printf("%s answers %u\n", #call, (unsigned)code);                                                          \
            return 1;                                                                                                  \
        }                                                                                                              \
    } while (0)

static int read_page(void *library, const char *picture, const char *expected)
{
    BIND(ZovLoadImgFilePage)
    BIND(ZovPreprocessImg)
    BIND(ZovLocateZones) BIND(ZovRecognize) BIND(ZovGetLetters) BIND(ZovFreeLetters) BIND(ZovFreeImg) HIMG image;
    EXPECT(host_ZovLoadImgFilePage(picture, 0, &image));
    EXPECT(host_ZovPreprocessImg(image));
    EXPECT(host_ZovLocateZones(image, NULL));
    EXPECT(host_ZovRecognize(image, NULL));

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
    if (strcmp(text, expected) != 0) {
        printf("read: %s\n", text);
        return 1;
    }
    return 0;
}

static int count_threads(void)
{
    int count = -2; /* the folder itself and the one above */
    DIR *folder = opendir("/proc/self/task");
    while (readdir(folder))
        ++count;
    closedir(folder);
    return count;
}

/* One that quits is left with its own thread: at exit() any other would use what the libraries beneath have taken apart. */
static int read_in_child(void *library, const char *picture, const char *expected, int quits)
{
    BIND(ZovQuit)
    const pid_t child = fork();
    if (child == 0) {
        alarm(60);
        const int failed = read_page(library, picture, expected);
        exit(failed || (quits && (host_ZovQuit() != ZOV_OK || count_threads() != 1)));
    }
    int status = 1;
    waitpid(child, &status, 0);
    if (status)
        printf("the child ended with %x\n", (unsigned)status);
    return status != 0;
}

struct reading {
    void *library;
    const char *picture, *expected;
    int failed;
};

static void *read_aside(void *context)
{
    struct reading *reading = context;
    __typeof__(ZovSetImgSource) *set_source;
    *(void **)&set_source = dlsym(reading->library, "ZovSetImgSource");
    reading->failed = set_source(IMG_SOURCE_FILE) || read_page(reading->library, reading->picture, reading->expected);
    return NULL;
}

/* The allocator of the address sanitizer does not survive a fork while another thread is inside it. */
#ifdef __SANITIZE_ADDRESS__
enum { CHILDREN_CAN_ALLOCATE = 0 };
#else
enum { CHILDREN_CAN_ALLOCATE = 1 };
#endif

static int read_in_child_meanwhile(void *library, const char *picture, const char *expected)
{
    if (!CHILDREN_CAN_ALLOCATE)
        return 0;
    struct reading reading = {library, picture, expected, 0};
    pthread_t thread;
    if (pthread_create(&thread, NULL, read_aside, &reading))
        return 1;
    const struct timespec moment = {0, 30000000}; /* into recognition, which takes most of the time */
    nanosleep(&moment, NULL);
    const int failed = read_in_child(library, picture, expected, 1);
    pthread_join(thread, NULL);
    return failed + reading.failed;
}

static void *start_aside(void *library)
{
    __typeof__(ZovInit) *start;
    *(void **)&start = dlsym(library, "ZovInit");
    start(0);
    return NULL;
}

/* The child finds a library that has started, or one that it can start itself. */
static int read_in_child_of_start(void *library, const char *picture, const char *expected)
{
    pthread_t thread;
    if (pthread_create(&thread, NULL, start_aside, library))
        return 1;
    const struct timespec moment = {0, 5000000};
    nanosleep(&moment, NULL);
    const pid_t child = fork();
    if (child == 0) {
        alarm(60);
        start_aside(library);
        exit(read_page(library, picture, expected));
    }
    int status = 1;
    waitpid(child, &status, 0);
    if (status)
        printf("the child that was forked during the start ended with %x\n", (unsigned)status);
    pthread_join(thread, NULL);
    return status != 0;
}

int main(int count, char **arguments)
{
    void *library = count == 4 ? dlopen(arguments[1], RTLD_NOW | RTLD_LOCAL) : NULL;
    if (!library) {
        printf("%s\n", count == 4 ? dlerror() : "name the library, a picture and its text");
        return 1;
    }
    char temporary[] = "/tmp/read_page.XXXXXX";
    if (!mkdtemp(temporary) || setenv("TMPDIR", temporary, 1))
        return 1;
    BIND(ZovInit)
    BIND(ZovSetImgSource)
    BIND(ZovQuit) int failures =
        CHILDREN_CAN_ALLOCATE ? read_in_child_of_start(library, arguments[2], arguments[3]) : 0;
    const ZOVERR started = host_ZovInit(0);
    if (started != ZOV_OK && started != ZOV_INIT_WARNING && started != ZOV_ALREADY_INIT)
        return 1;
    EXPECT(host_ZovSetImgSource(IMG_SOURCE_FILE));
    failures += read_in_child(library, arguments[2], arguments[3], 0) + /* while models are being loaded */
                read_page(library, arguments[2], arguments[3]) + read_in_child(library, arguments[2], arguments[3], 1) +
                read_in_child_meanwhile(library, arguments[2], arguments[3]);
    EXPECT(host_ZovQuit());
    if (rmdir(temporary)) {
        printf("files stay in %s\n", temporary);
        return 1;
    }
    return failures != 0;
}

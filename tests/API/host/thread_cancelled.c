/* thread_cancelled LIBRARY PICTURE: a thread that is cancelled while the library works in it. The calls end as ever, and the
 * thread behind them. */
#define _GNU_SOURCE
#include <dlfcn.h>
#include <pthread.h>
#include <stdio.h>

#include "zovapi.h"

#define FUNCTION(name) __typeof__(name) *host_##name = (__typeof__(name) *)(uintptr_t)dlsym(library, #name)

static const char *picture;
static void *library;
static int read_letters;

static void *read_page(void *unused)
{
    FUNCTION(ZovLoadImgFilePage);
    FUNCTION(ZovPreprocessImg);
    FUNCTION(ZovLocateZones);
    FUNCTION(ZovRecognize);
    FUNCTION(ZovConvert2Doc);
    FUNCTION(ZovFreeImg);
    HIMG page = NULL;
    pthread_cancel(pthread_self()); /* the system would do it at the next file that is opened */
    read_letters = !host_ZovLoadImgFilePage(picture, 0, &page) && !host_ZovPreprocessImg(page) &&
                   !host_ZovLocateZones(page, NULL) && !host_ZovRecognize(page, NULL) &&
                   !host_ZovConvert2Doc(NULL, ".") && !host_ZovFreeImg(page);
    pthread_testcancel();
    return unused;
}

int main(int count, char **arguments)
{
    library = count == 3 ? dlopen(arguments[1], RTLD_NOW) : NULL;
    if (!library)
        return 1;
    picture = arguments[2];
    FUNCTION(ZovInit);
    FUNCTION(ZovQuit);
    host_ZovInit(0);
    pthread_t thread;
    void *end = NULL;
    if (pthread_create(&thread, NULL, read_page, NULL) || pthread_join(thread, &end))
        return 1;
    printf("page read: %d, cancelled: %d\n", read_letters, end == PTHREAD_CANCELED);
    return !read_letters || end != PTHREAD_CANCELED || host_ZovQuit();
}

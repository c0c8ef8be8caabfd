/* thread_ends LIBRARY PICTURE: a program that ends while a thread of its own ends within a callback. Python's threads do so
 * when their script is over. */
#define _POSIX_C_SOURCE 200809L
#include <dlfcn.h>
#include <pthread.h>
#include <stdio.h>
#include <unistd.h>

#include "zovapi.h"

static int entered[2];
static const char *picture;
static void *library;

#define FUNCTION(name) __typeof__(name) *host_##name = (__typeof__(name) *)(uintptr_t)dlsym(library, #name)

static ZOVERR progress(PROGRESSMONITOR *record)
{
    if (record->process != 5) /* letters are being read */
        return ZOV_OK;
    if (write(entered[1], "!", 1) == 1)
        pthread_exit(NULL);
    return ZOV_OK;
}

static void *read_page(void *unused)
{
    FUNCTION(ZovSetCBProgMon);
    FUNCTION(ZovLoadImgFilePage);
    FUNCTION(ZovLocateZones);
    FUNCTION(ZovRecognize);
    HIMG page = NULL;
    host_ZovLoadImgFilePage(picture, 0, &page);
    host_ZovLocateZones(page, NULL);
    host_ZovSetCBProgMon(progress);
    host_ZovRecognize(page, ".");
    puts("the callback was not called, or came back");
    return unused;
}

int main(int count, char **arguments)
{
    alarm(60);
    library = count == 3 ? dlopen(arguments[1], RTLD_NOW) : NULL;
    if (!library || pipe(entered))
        return 1;
    picture = arguments[2];
    FUNCTION(ZovInit);
    host_ZovInit(0);
    pthread_t thread;
    char sign;
    if (pthread_create(&thread, NULL, read_page, NULL) || read(entered[0], &sign, 1) != 1)
        return 1;
    return 0;
}

/* The base library's pool for small blocks, its allocation functions and its log.
 *
 * Faults of the base library are reported through global_log. An error ends in an exception: the text of the
 * report, thrown as a char*. The log and the functions with a failure policy serve one thread at a time; the
 * pool may be used by several.
 */
#ifndef BASELIB_H
#define BASELIB_H

#include "zovtypes.h"

#ifdef __cplusplus

/* ---- small blocks ---- */

/* At least `size` bytes; above 128 from the heap. Size 0 runs check_structures and gives null. */
QV_EXPORT void *alloc_small(int size, const char *tag);
/* `size` must be the one that the block was asked with. */
QV_EXPORT void free_small(void *block, int size, const char *tag);

/* Room for a text of `length` characters and its end. */
QV_EXPORT char *alloc_str(int length);
QV_EXPORT void free_str(char *text);

/* Notes every size class that still has blocks or pages in the log file. */
QV_EXPORT void check_structures();
QV_EXPORT int get_used_memory();
/* Sets all present blocks aside, so that a leak check sees only later ones. */
QV_EXPORT void isolate_static_structures();
QV_EXPORT void reclaim_static_structures();

/* ---- heap blocks with a policy for the case that memory runs out ---- */

QV_EXPORT void *ocr_malloc(int size);
QV_EXPORT void *ocr_calloc(int count, int size);
QV_EXPORT void *malloc_or_reset(int32_t size);
QV_EXPORT void *malloc_or_fail(int32_t size);
/* Null after a second attempt; the old block stays valid. */
QV_EXPORT char *ocr_realloc(char *block, int size);
QV_EXPORT void *realloc_or_reset(void *block, int32_t size);
QV_EXPORT void ocr_free(char *block);

/* These end in the error exception. */
QV_EXPORT void i_halt(int code);
QV_EXPORT void s_halt(int code, char *text);
QV_EXPORT int signalapp_lowmem();
QV_EXPORT int lowmem_reset();

/* ---- log ---- */

enum LOG_ACTION {
    LOG_ERROR = 0,   /* throws the text */
    LOG_WARNING = 1,
    LOG_NOTE = 2,    /* log file only */
    LOG_QUIET = 3
};

class QV_EXPORT LOG_CONTROL {
public:
    using Callback = void (*)(int code, LOG_ACTION action, const char *message);

    constexpr LOG_CONTROL() = default;

    void set_file(const char *name); /* null or empty: none */
    void set_mode(LOG_ACTION mode) { mode_ = mode; } /* 0 and 1 also write to standard error */
    LOG_ACTION mode() const { return mode_; }
    void set_callback(Callback callback) { callback_ = callback; }

    /* Gathers text for the next report, a line a call; a text that ends with a carriage return is continued. */
    void logger(const char *format, ...) __attribute__((format(printf, 2, 3)));
    /* Reports the lines gathered; answers the code if it returns at all. */
    int log_action(int code, LOG_ACTION action, const char *source, int line);
    const char *get_msg() const { return text_; }

private:
    void write_file(int code, const char *source, int line, int length) const;

    LOG_ACTION mode_ = LOG_QUIET;
    int length_ = 0;
    bool thrown_ = false; /* the text went out as an exception and is still being read */
    char file_[1024] = {};
    char text_[1024] = {};
    Callback callback_ = nullptr;
};

extern QV_EXPORT LOG_CONTROL global_log;
extern QV_EXPORT int total_logs; /* reports since the library was loaded */

#endif
#endif

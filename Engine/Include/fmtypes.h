/* The file manager's words: how an element is opened, what it is, and what went wrong.
 *
 * An element is a stream (a file, a stream in a compound file, a block of memory) or a storage (a folder, a compound
 * file, a storage in one). Its path tells where it lies:
 *
 *   /home/u/a.txt          a file; /home/u/ is the folder
 *   /home/u/x.stg|a|s      the stream "s" in the storage "a" of the compound file x.stg; /home/u/x.stg|a| that storage
 *   *scan1                 a file in memory; upper and lower case are the same
 *   ?94021847              an open stream object of this process: its address in decimal
 *
 * "\" parts folders as "/" does. A file whose name holds "\" or "|", or begins with "*" or "?", cannot be named.
 */
#ifndef FMTYPES_H
#define FMTYPES_H

#include "zovtypes.h"

/* An open mode is one or more of the first group, at most one of the second and one of the third. */
enum FM_MODE {
    FM_CREATE = 0x01,      /* new; an existing element is emptied */
    FM_READ = 0x02,
    FM_WRITE = 0x04,
    FM_READ_WRITE = 0x08,
    FM_APPEND = 0x10,      /* every write goes to the end */
    FM_CREATE_PATH = 0x20, /* makes missing folders too, then the element as with FM_CREATE */
    FM_IN_COPY = 0x40,     /* in the copy of a storage that is open with FM_COPY_ON_WRITE */

    FM_DIRECT = 0x100,
    FM_TRANSACTED = 0x200,    /* nothing changes before Commit */
    FM_COPY_ON_WRITE = 0x400, /* the first write makes a copy; Commit brings it back */

    FM_DENY_NONE = 0x10000, /* what others may do meanwhile */
    FM_DENY_READ = 0x20000,
    FM_DENY_WRITE = 0x40000,
    FM_EXCLUSIVE = 0x80000
};

/* What an element is: one of the first three with one of the last two. Enumerations report only the latter. */
enum FM_KIND {
    FM_PLAIN = 0x01,
    FM_COMPOUND = 0x02,
    FM_MEMORY = 0x04,
    FM_STREAM = 0x10,
    FM_STORAGE = 0x20
};

typedef enum _FM_ERROR {
    FM_OK = 0,
    FM_INTERNAL = 1,
    FM_INVALID_NAME = 2,
    FM_OPEN_FAILED = 3,
    FM_NOT_FOUND = 4,
    FM_READ_FAILED = 5,
    FM_WRITE_FAILED = 6,
    FM_ACCESS_DENIED = 7, /* also: not open, open already, not possible for this element */
    FM_REMOVE_FAILED = 8,
    FM_CREATE_FAILED = 9,
    FM_SEEK_FAILED = 10,
    FM_NO_MEMORY = 11,
    FM_FULL = 12,
    FM_FAILED = 13,
    FM_SHARE_VIOLATION = 14,
    FM_EXISTS = 15,
    FM_INVALID_FLAG = 16,
    FM_INVALID_PARAMETER = 17,
    FM_LOCK_VIOLATION = 18,
    FM_NOT_EMPTY = 19,
    FM_BAD_HANDLE = 20,
    FM_BUFFER_TOO_SMALL = 21, /* only recorded: the text was cut to the buffer */
    FM_MUTEX_FAILED = 23,
    FM_MUTEX_RELEASE_FAILED = 24,
    FM_START_FAILED = 25,
    FM_STOP_FAILED = 26,
    FM_NOT_WITH_COPY = 27, /* not possible with FM_COPY_ON_WRITE */
    FM_INVALID_POINTER = 28,
    FM_INVALID_FUNCTION = 29
} _FM_ERROR;

#ifdef __cplusplus

#include <optional>
#include <string>

/* A failure: its code and where it happened, such as "CNormalFile::Read". Every stream and storage keeps one; it is
 * also the only exception of the file manager. */
class QV_EXPORT CFMError {
public:
    CFMError();
    CFMError(const CFMError &other);
    CFMError &operator=(const CFMError &other);
    ~CFMError();

    int operator==(const CFMError &other) const;
    int operator!=(const CFMError &other) const;

    _FM_ERROR get_m_Id() const;
    void set_m_Id(_FM_ERROR id);
    const char *get_m_Str() const; /* null when there is none */
    void set_m_Str(const char *text);

    /* These keep the first failure: they change a record only while it is empty. */
    void SetError(const char *text, _FM_ERROR id);
    void SetError(CFMError &other);

    _FM_ERROR GetLastErrorId(); /* and empties the record */
    const char *GetLastErrorStr() const;
    [[noreturn]] void ThrowError() const; /* a copy */
    void log() const;                     /* for failures that are not worth an exception; does nothing */

private:
    _FM_ERROR id_;
    std::optional<std::string> text_;
};

#endif
#endif

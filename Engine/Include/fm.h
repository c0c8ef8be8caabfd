/* The file manager: streams and storages in files and folders, in compound files and in memory.
 *
 *   CFMStorage job; CFMStream page;
 *   job.Open("/home/u/job.stg|", FM_CREATE | FM_READ_WRITE);
 *   if (job.CreateStream("page 1", FM_READ_WRITE, page) == FM_OK) page.Write(data, size, written);
 *   page.Close();
 *
 * fmtypes.h tells the paths, the modes and the codes. Destinations come before sources. CFMStream and CFMStorage answer
 * codes; the classes beneath them throw a CFMError. A stream or storage serves one thread at a time. A text that does
 * not fit its buffer is cut.
 *
 * ZovInit starts the file manager and ZovQuit stops it; a host that uses these classes alone calls FMInit and FMQuit. */
#ifndef FM_H
#define FM_H

#include "fmtypes.h"

ZOVAPI _FM_ERROR FMInit(void);
/* Brings compound files that are still open up to date, and forgets what is in memory. Open elements can be closed
 * afterwards. */
ZOVAPI _FM_ERROR FMQuit(void);

#ifdef __cplusplus

#include <memory>
#include <string>

class CFMStorageExcp;
struct CFileHandle;
struct IPropertySetStorage;

class QV_EXPORT CFMStreamExcp {
public:
    CFMStreamExcp();
    /* A failure stays in the error record. */
    CFMStreamExcp(const char *path, uint32_t mode);
    CFMStreamExcp(const CFMStreamExcp &source);
    virtual ~CFMStreamExcp();
    /* Becomes a second open of the same stream. */
    const CFMStreamExcp &operator=(CFMStreamExcp &source);

    bool IsOpen() const;
    void Open(const char *path, uint32_t mode);
    void Close();
    /* Fewer bytes than asked for: the end of the stream. */
    uint32_t Read(void *buffer, uint32_t count);
    uint32_t Read(void *buffer, uint32_t count, uint32_t position);
    uint32_t Write(const void *data, uint32_t count);
    uint32_t Write(const void *data, uint32_t count, uint32_t position);
    uint32_t Seek(int32_t offset, uint32_t origin); /* 0 start, 1 here, 2 end */
    uint32_t Tell();
    /* Keeps all others from the whole stream; in this process they wait a second before they are refused. */
    void Lock(uint32_t milliseconds);
    void Unlock();
    /* `count` bytes from here on. */
    uint32_t CopyTo(CFMStreamExcp &destination, uint32_t count);
    /* The whole stream; of the mode only FM_COPY_ON_WRITE and FM_IN_COPY count. */
    uint32_t Copy(const char *destination, uint32_t mode, bool append);
    void Commit();
    void Revert();
    /* A second open with a position of its own, which begins here. */
    void Clone(CFMStreamExcp &target);
    /* The same, and the target's position 0 lies here. */
    void OpenAtOffset(CFMStreamExcp &target);
    uint32_t GetStreamSize();
    void SetStreamSize(uint32_t size);
    void GetStreamName(char *buffer, int size);
    void GetStorage(CFMStorageExcp &storage);
    void GetStreamType(uint32_t &kind);
    /* The bytes of a stream in memory. They stay in place until the stream grows. */
    void GetMemFilePtr(uint8_t *&data, uint32_t &size);
    _FM_ERROR GetLastError(); /* and empties the record */

    static bool IsExistingStream(const char *path);
    static bool IsItCompoundStream(const char *path);
    static bool IsInUse(const char *path);
    static void Copy(const char *destination, const char *source, uint32_t mode, bool append);
    static void Move(const char *destination, const char *source);
    static void Remove(const char *path, bool force);

    /* The parts of a path: drive, folder, file, its extension, storages, stream, its extension. Joined in this order
     * they give the path. A part without a buffer is left out. */
    static void MakePath(char *buffer, int size, const char *const *parts);
    static void SplitPath(const char *path, char *const *buffers, const int *sizes);
    /* Three parts: all storages or folders in front, the name, its extension. */
    static void MakePathFrom3(char *buffer, int size, const char *const *parts);
    static void SplitPathInto3(const char *path, char *const *buffers, const int *sizes);
    static void GetRelativePath(const char *base, const char *target, char *buffer, int size);
    static void GetFullPathFromRelative(const char *base, const char *relative, char *buffer, int size);
    static void GetFullPathFromRelative(const char *path, char *buffer, int size);
    /* Makes an empty file. */
    static void GetTempStreamName(char *buffer, int size);

protected:
    void WriteLog(const char *text); /* keeps no log */
    std::shared_ptr<CFMError> errors_;

private:
    friend class CFMStorageExcp;
    CFileHandle &working(bool changes = false) const;
    void cloneInto(CFMStreamExcp &target, bool isView);
    void take(std::shared_ptr<CFileHandle> handle);

    std::shared_ptr<CFileHandle> handle_;
};

class QV_EXPORT CFMStorageExcp {
public:
    CFMStorageExcp();
    CFMStorageExcp(const char *path, uint32_t mode);
    /* A second open of the same storage. */
    CFMStorageExcp(const CFMStorageExcp &source);
    virtual ~CFMStorageExcp();
    CFMStorageExcp &operator=(const CFMStorageExcp &source);

    bool IsOpen() const;
    void Open(const char *path, uint32_t mode);
    void Close();
    void CreateStream(const char *name, uint32_t mode, CFMStreamExcp &stream);
    void OpenStream(const char *name, uint32_t mode, CFMStreamExcp &stream);
    void CreateStorage(const char *name, uint32_t mode, CFMStorageExcp &storage);
    void OpenStorage(const char *name, uint32_t mode, CFMStorageExcp &storage);
    void Commit();
    void Revert();
    /* Takes over all that is in the other storage. */
    void CopyTo(const CFMStorageExcp &other);
    void MoveElementTo(const char *name, const CFMStorageExcp &target, const char *newName);
    void CopyElementTo(const char *name, const CFMStorageExcp &target, const char *newName); /* a stream */
    void RemoveElement(const char *name, bool force);
    void RenameElement(const char *oldName, const char *newName);
    void GetStorageName(char *buffer, int size);
    void GetRelativeStorageName(const char *name, char *buffer, int size);
    void GetParentStorage(CFMStorageExcp &parent);
    void GetStorageType(uint16_t &kind);
    void EnumFirstElement(const char *pattern, char *buffer, int size, uint16_t &kind, bool &found);
    void EnumNextElement(char *buffer, int size, uint16_t &kind, bool &found);
    bool IsExistingElement(const char *name);
    /* Property sets are not offered: null. */
    IPropertySetStorage *GetIPropertySetStorage();
    _FM_ERROR GetLastError() const; /* the record stays */

    static bool IsItCompoundStorage(const char *path);
    static bool IsExistingStorage(const char *path);
    static void Remove(const char *path, bool force);
    /* A new folder for the caller alone. */
    static void GetTempStorageName(char *buffer, int size);

protected:
    void WriteLog(const char *text);
    std::shared_ptr<CFMError> errors_;

private:
    friend class CFMStreamExcp;
    CFileHandle &working() const;
    std::shared_ptr<CFileHandle> openElement(const char *name, uint32_t kind, uint32_t mode);
    void openAgain(const std::string &name, uint32_t mode);
    void take(std::shared_ptr<CFileHandle> handle);
    void checkElement(const char *name, const CFMStorageExcp &target) const;
    void handOutName(const char *element, char *buffer, int size, const char *operation);

    std::shared_ptr<CFileHandle> handle_;
};

class CFMStorage;

/* The same operations with codes as answers. The first failure stays in the record until GetLastError. */
class QV_EXPORT CFMStream : public CFMStreamExcp {
public:
    CFMStream();
    CFMStream(const char *path, uint32_t mode);
    CFMStream(const CFMStream &source); /* throws */
    ~CFMStream() override;
    const CFMStream &operator=(CFMStream &source);

    _FM_ERROR IsOpen(bool &open);
    _FM_ERROR Open(const char *path, uint32_t mode);
    _FM_ERROR Close();
    _FM_ERROR Read(void *buffer, uint32_t count, uint32_t &read);
    _FM_ERROR Read(void *buffer, uint32_t count, uint32_t position, uint32_t &read);
    _FM_ERROR Write(const void *data, uint32_t count, uint32_t &written);
    _FM_ERROR Write(const void *data, uint32_t count, uint32_t position, uint32_t &written);
    _FM_ERROR Seek(int32_t offset, uint32_t origin, uint32_t &position);
    _FM_ERROR Tell(uint32_t &position);
    _FM_ERROR Lock(uint32_t milliseconds);
    _FM_ERROR Unlock();
    _FM_ERROR CopyTo(CFMStream &destination, uint32_t count, uint32_t &copied);
    _FM_ERROR Copy(const char *destination, uint32_t &copied, uint32_t mode, bool append);
    _FM_ERROR Commit();
    _FM_ERROR Revert();
    _FM_ERROR Clone(CFMStream &target);
    _FM_ERROR OpenAtOffset(CFMStream &target);
    _FM_ERROR GetStreamSize(uint32_t &size);
    _FM_ERROR SetStreamSize(uint32_t size);
    _FM_ERROR GetStreamName(char *buffer, int size);
    _FM_ERROR GetStorage(CFMStorage &storage);
    _FM_ERROR GetStreamType(uint32_t &kind);
    _FM_ERROR GetMemFilePtr(uint8_t *&data, uint32_t &size);
    _FM_ERROR GetLastError();

    static _FM_ERROR IsExistingStream(const char *path, bool &exists);
    static _FM_ERROR IsItCompoundStream(const char *path, bool &compound);
    static _FM_ERROR IsInUse(const char *path, bool &inUse);
    static _FM_ERROR Copy(const char *destination, const char *source, uint32_t mode, bool append);
    static _FM_ERROR Move(const char *destination, const char *source);
    static _FM_ERROR Remove(const char *path);
    static _FM_ERROR MakePath(char *buffer, int size, const char **parts);
    static _FM_ERROR SplitPath(const char *path, char **parts, int *sizes);
    static _FM_ERROR MakePathFrom3(char *buffer, int size, const char **parts);
    static _FM_ERROR SplitPathInto3(const char *path, char **parts, int *sizes);
    static _FM_ERROR GetRelativePath(const char *base, const char *target, char *buffer, int size);
    static _FM_ERROR GetFullPathFromRelative(const char *base, const char *relative, char *buffer, int size);
    static _FM_ERROR GetFullPathFromRelative(const char *path, char *buffer, int size);
    static _FM_ERROR GetTempStreamName(char *buffer, int size);
};

class QV_EXPORT CFMStorage : public CFMStorageExcp {
public:
    CFMStorage();
    CFMStorage(const char *path, uint32_t mode); /* throws */
    CFMStorage(const CFMStorage &source);        /* throws */
    ~CFMStorage() override;
    CFMStorage &operator=(const CFMStorage &source); /* throws */

    _FM_ERROR IsOpen(bool &open);
    _FM_ERROR Open(const char *path, uint32_t mode);
    _FM_ERROR Close();
    _FM_ERROR CreateStream(const char *name, uint32_t mode, CFMStream &stream);
    _FM_ERROR OpenStream(const char *name, uint32_t mode, CFMStream &stream);
    _FM_ERROR CreateStorage(const char *name, uint32_t mode, CFMStorage &storage);
    _FM_ERROR OpenStorage(const char *name, uint32_t mode, CFMStorage &storage);
    _FM_ERROR CopyTo(const CFMStorage &other);
    _FM_ERROR Commit();
    _FM_ERROR Revert();
    _FM_ERROR MoveElementTo(const char *name, const CFMStorage &destination, const char *newName);
    _FM_ERROR CopyElementTo(const char *name, const CFMStorage &destination, const char *newName);
    _FM_ERROR RemoveElement(const char *name);
    _FM_ERROR RenameElement(const char *oldName, const char *newName);
    _FM_ERROR GetStorageName(char *buffer, int size);
    _FM_ERROR GetRelativeStorageName(const char *name, char *buffer, int size);
    _FM_ERROR GetParentStorage(CFMStorage &parent);
    _FM_ERROR GetStorageType(uint16_t &kind);
    _FM_ERROR EnumFirstElement(const char *pattern, char *buffer, int size, uint16_t &kind, bool &found);
    _FM_ERROR EnumNextElement(char *buffer, int size, uint16_t &kind, bool &found);
    _FM_ERROR IsExistingElement(const char *name, bool &exists);
    _FM_ERROR GetIPropertySetStorage(IPropertySetStorage *&properties);
    _FM_ERROR GetLastError();

    static _FM_ERROR IsItCompoundStorage(const char *path, bool &compound);
    static _FM_ERROR IsExistingStorage(const char *path, bool &exists);
    static _FM_ERROR Remove(const char *path, bool force);
    static _FM_ERROR GetTempStorageName(char *buffer, int size);
};

/* ---- streams behind file handles: for the file-manager module ---- */

/* The handle of a stream for the functions of zovfile.h; from 50 up. */
QV_EXPORT uint32_t FMAddStream(std::shared_ptr<CFMStream> stream);
QV_EXPORT std::shared_ptr<CFMStream> FMStreamOf(uint32_t handle); /* null for none */
QV_EXPORT void FMRemoveStream(uint32_t handle);
QV_EXPORT void FMRemoveStreams(void);

#endif
#endif

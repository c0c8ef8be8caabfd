// What the classes of voting share: blocks for callers, and the name of the work file.
#include "qvkit/vote.h"
#include "zovcore.h"

void *voteMallocEx(size_t size)
{
    // A block that cannot be had is thrown as a number, not returned as null, so callers need no
    // test of the pointer.
    void *block = ZovMemAlloc(ZOV_MEM_PLAIN, size);
    if (!block)
        throw VOTE_NOTENOUGH_MEM;
    return block;
}

void *voteReallocEx(void *block, size_t size)
{
    void *resized = ZovMemRealloc(block, size, ZOV_MEM_PLAIN);
    // The old block is gone when this throws. Whoever catches it must neither use nor free the
    // pointer passed in.
    if (!resized) {
        ZovMemFree(block);
        throw VOTE_NOTENOUGH_MEM;
    }
    return resized;
}

void voteFreeEx(void *block) { ZovMemFree(block); }

void CVGlobal::SetWorkFile(const char *path)
{
    // From "a/b/scan.v1.tif" come the folder "a/b", the title "scan.v1" and the extension "tif". A
    // null path empties all three.
    std::string name = path ? path : "";
    size_t slash = name.find_last_of("/\\");
    folder_ = slash == name.npos ? "" : name.substr(0, slash);
    title_ = slash == name.npos ? name : name.substr(slash + 1);
    size_t dot = title_.rfind('.');
    extension_ = dot == title_.npos ? "" : title_.substr(dot + 1);
    // Without a dot, `dot` is npos and the smaller value keeps the whole title.
    title_.resize(std::min(dot, title_.size()));
}

CVGlobal *GetGlobal(void)
{
    static CVGlobal global;
    return &global;
}

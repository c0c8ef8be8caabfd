/*
 * Lets a handle work on a temporary copy of its element and put the result back. makePlace() must
 * come first, since it sets the path and the place that fillCopy() and openCopy() use. Changes
 * then go to the copy until bringBack() replaces the element with it and opens the new one. The
 * place carries a version, by which a handle notices that its open copy has been replaced.
 */
#include "FileMan/copies.h"

#include <atomic>

#include "Platform/files.h"

CFMFile &MediumOf(uint32_t kind)
{
    return kind & FM_PLAIN ? PlainFiles() : kind & FM_COMPOUND ? CompoundFiles() : MemoryFiles();
}

FolderPtr CopiesFolder()
{
    FolderPtr folder = platform::PrivateFolder::hold();
    if (!folder)
        Fail(FM_FAILED, "CFMFile::GenTempFileName");
    return folder;
}

CCopyPlace::~CCopyPlace()
{
    if (!maker_.is_here())
        return;
    const CFMPath path(temporary_);
    // A CFMError that left the destructor would end the program, so it stops here, with a record
    // of its own.
    try {
        CFMError record;
        MediumOf(path.Kind()).Remove(path, true, record);
    } catch (const CFMError &) { // was never made, or the temporary folder is cleared by others
    }
}

namespace {

std::string new_memory_name(const std::string &path)
{
    static std::atomic<unsigned> number{0};
    // The counter is shared by all paths and threads: after "a_tmp1" the next name may be
    // "b_tmp2".
    return path + "_tmp" + std::to_string(++number);
}

std::string new_file(const platform::PrivateFolder &folder)
{
    const std::string path = platform::make_new_file(folder.path() + "copy", ".tmp", true);
    if (path.empty())
        Fail(FM_FAILED, "CFMFile::GenTempFileName");
    return path;
}

} // namespace

void CCopyFile::openElement(CCopyHandle &element)
{
    // The element itself is meant here, not a further copy. With the creating flags left in,
    // opening it again after bringBack() would ask for a new element in place of the one just
    // written.
    const uint32_t mode = element.mode & ~(FM_CREATES | FM_IN_COPY | FM_TRANSACTED | FM_COPY_ON_WRITE);
    const HandlePtr opened = MediumOf(element.kind).Open(CFMPath(element.name), mode, element.errors);
    // The old handle is given up only once the new one is open, so if Open throws, it stays in
    // use.
    if (const HandlePtr old = std::exchange(element.element, opened))
        old->backEnd.Close(*old);
    if (element.isLocked)
        opened->backEnd.Lock(*opened, LOCK_TIME);
}

void CCopyFile::makePlace(CCopyHandle &element)
{
    const FolderPtr folder = element.kind & FM_MEMORY ? nullptr : CopiesFolder();
    element.copyPath = folder ? new_file(*folder) : new_memory_name(element.name);
    // Must be added before the place is made: later steps get the kind of the copy from the text
    // of its path.
    if (element.kind & FM_STORAGE)
        element.copyPath += '|';
    element.place = std::make_shared<CCopyPlace>(element.copyPath, element.copyPath, folder);
}

void CCopyFile::openCopy(CCopyHandle &element, uint32_t create)
{
    const uint32_t mode = FM_READ_WRITE | (element.mode & FM_APPEND) | create;
    const CFMPath path(element.copyPath);
    const HandlePtr opened = MediumOf(path.Kind()).Open(path, mode, element.errors);
    if (const HandlePtr old = std::exchange(element.copy, opened)) {
        // The new copy may be shorter: a position of 300 in the old one becomes 200 if only 200
        // bytes are there.
        const uint64_t position = std::min(old->backEnd.Tell(*old), opened->backEnd.GetSize(*opened));
        opened->backEnd.Seek(*opened, int64_t(position), 0);
        old->backEnd.Close(*old);
    }
    element.version = element.place->version;
}

CFileHandle &CCopyFile::currentCopy(CCopyHandle &element)
{
    if (element.kind & FM_STREAM && element.version != element.place->version)
        openCopy(element, 0);
    return *element.copy;
}

void CCopyFile::fillCopy(CCopyHandle &stream)
{
    CFileHandle &source = *stream.element;
    const auto position = int64_t(source.backEnd.Tell(source));
    const CFMPath path(stream.copyPath);
    source.backEnd.Seek(source, 0, 0);
    MediumOf(path.Kind()).Replace(path, *stream.errors, [&](CFileHandle &copy) { CopyContent(copy, source); });
    // Counted up before openCopy(), which notes the number in this handle. Any other handle on the
    // place still has the old number, and currentCopy() opens the copy again for it.
    ++stream.place->version;
    openCopy(stream, 0);
    stream.copy->backEnd.Seek(*stream.copy, position, 0);
}

void CCopyFile::bringBack(CCopyHandle &element)
{
    CFMFile &files = MediumOf(element.kind);
    const bool isHeld = element.isLocked && element.element;
    if (isHeld) // nobody replaces a file that is locked
        files.Unlock(*element.element);
    try {
        replaceElement(element, files);
    } catch (...) {
        // The old element is still in place after a failure, so its lock is taken back. On success
        // openElement() locks the new handle, as isLocked stayed set.
        if (isHeld)
            files.Lock(*element.element, LOCK_TIME);
        throw;
    }
    element.place->isBroughtBack = true;
    element.place->isChanged = false;
    const CFMError before = *element.errors;
    try {
        openElement(element);    // the new one
    } catch (const CFMError &) { // is in its place all the same; Revert opens it once more
        *element.errors = before;
    }
}

void CCopyFile::replaceElement(CCopyHandle &element, CFMFile &files)
{
    // Through currentCopy(), so that the latest version is what gets written.
    CFileHandle &copy = currentCopy(element);
    const CFMPath path(element.name);
    if (element.kind & FM_STORAGE) {
        files.ReplaceStorage(path, copy);
        return;
    }
    const uint64_t position = copy.backEnd.Tell(copy);
    copy.backEnd.Seek(copy, 0, 0);
    files.Replace(path, *element.errors, [&](CFileHandle &target) { CopyContent(target, copy); });
    // The caller goes on reading or writing the copy where it was before.
    copy.backEnd.Seek(copy, int64_t(position), 0);
}

// The last error of the process, the host's say in a retry, and the messages of all codes.
#include <algorithm>
#include <atomic>
#include <cstring>
#include <mutex>
#include <string>

#include "Ground/early_work.h"
#include "Ground/file_turn.h"
#include "Ground/job_worker.h"
#include "Ground/retry.h"
#include "Ground/text.h"
#include "scandrv.h"

namespace {

LastError &last_error()
{
    static LastError &record = *new LastError;
    EarlyWork *early = EarlyWork::here().get();
    return early ? early->error : record;
}

thread_local struct {
    ZOVERR code;
    int32_t detail;
} own;

std::atomic<ZOV_ERROR_CALLBACK> errorCallback{nullptr};

struct Message {
    ZOVERR code;
    const char *text;
};

const Message MESSAGES[] = {
    {ZOV_OK, "Success"},
    {ZOV_FILE_TELL, "The position in a file could not be read"},
    {ZOV_FILE_READ, "A file could not be read"},
    {ZOV_FILE_WRITE, "A file could not be written"},
    {ZOV_FILE_ACCESS, "Access to a file was denied"},
    {ZOV_FILE_NO_TEMP_NAME, "A temporary file or a result file cannot be made"},
    {ZOV_FILE_OPEN, "A file could not be opened"},
    {ZOV_FILE_NOT_FOUND, "A file was not found"},
    {ZOV_FILE_SEEK, "Moving to a position in a file failed"},
    {ZOV_FILE_MODE, "Invalid mode for opening a file"},
    {ZOV_FILE_NO_MEMORY, "Out of memory during a file operation"},
    {ZOV_FILE_DISK_FULL, "The disk is full"},
    {ZOV_FILE_NO_MATCH, "No file matches"},
    {ZOV_NO_MEMORY, "Out of memory"},
    {ZOV_NULL_POINTER, "A required pointer is missing"},
    {ZOV_CHR_UNKNOWN, "The character is not in the character table"},
    {ZOV_CHR_ARGUMENT, "Invalid character set, language or filter"},
    {ZOV_CHR_END, "The end of the list"},
    {ZOV_CHR_SET_FILE, "A code-set file cannot be read"},
    {ZOV_CHR_BUFFER, "The buffer is too small"},
    {ZOV_CHR_NO_EQUIVALENT, "The code set lacks this character"},
    {ZOV_CHR_FILTERED, "The filter excludes characters"},
    {ZOV_ALREADY_INIT, "Not possible in this state of the library"},
    {ZOV_NOT_INIT, "The library is not started"},
    {ZOV_INIT_WARNING, "Started, but a module is missing"},
    {ZOV_STOPPED, "Stopped by the host"},
    {ZOV_ABORTED, "Recognition was ended by the host"},
    {ZOV_MODULE_NOT_FOUND, "A module was not found, or is not started"},
    {ZOV_MODULE_LOAD, "A module could not be loaded"},
    {ZOV_ENTRY_MISSING, "A module lacks an entry"},
    {ZOV_NO_OUTPUT, "The module for document output is not started"},
    {ZOV_NOT_LOADED, "The module for this function is not loaded"},
    {ZOV_ALREADY_OPEN, "Already open, or no further entry"},
    {ZOV_FAULT, "A fault inside the library was caught"},
    {ZOV_UNKNOWN_KEY, "Unknown setting"},
    {ZOV_REFUSED_VALUE, "A setting's value was refused"},
    {ZOV_PARAMETER, "Invalid parameter"},
    {ZOV_BUSY, "A recognition is running"},
    {ZOV_TIMEOUT, "Given up after the time-out"},
    {ZOV_SCANNER, "Scanner error"},
    {ZOVERR(VSC_NO_DEVICE), "No scanner is connected, or not this one"},
    {ZOVERR(VSC_IN_USE), "The scanner is in use"},
    {ZOVERR(VSC_REFUSED), "The scanner does not take this setting"},
    {ZOVERR(VSC_JAM), "Paper is jammed in the scanner"},
    {ZOVERR(VSC_LINES_REFUSED), "A scanned page could not be taken over"},
    {ZOVERR(VSC_NO_PAPER), "The scanner has no paper"},
    {ZOVERR(VSC_COVER_OPEN), "The scanner's cover is open"},
    {ZOVERR(VSC_DEVICE_FAILED), "The scanner does not answer"},
    {ZOVERR(VSC_NO_MEMORY), "Out of memory while scanning"},
    {ZOVERR(VSC_ACCESS_DENIED), "Access to the scanner was denied"},
    {ZOVERR(VSC_UNSUPPORTED), "The scanner cannot do this"},
    {ZOVERR(VSC_INCOMPLETE), "The scanned page is incomplete"},
    {ZOVERR(VSC_FEEDER_UNKNOWN), "The scanner cannot tell whether it has paper"},
    {ZOVERR(VSC_STOPPED), "Scanning was stopped"},
    {ZOV_IMF_READ, "An image file cannot be read"},
    {ZOV_IMF_WRITE, "An image file cannot be written"},
    {ZOV_IMF_NO_FILE, "An image file cannot be opened"},
    {ZOV_IMF_CLOSE, "An image file cannot be closed"},
    {ZOV_IMF_TYPE, "Unknown type of image file"},
    {ZOV_IMF_SIZE, "Unsupported size of an image in a file"},
    {ZOV_IMF_UNSUPPORTED, "Unsupported kind of image file"},
    {ZOV_IMF_TAG, "A page of an image file lacks a part of its description"},
    {ZOV_IMF_LINE, "An image line could not be read"},
    {ZOV_IMF_NO_PAGES, "The image file has no pages"},
    {ZOV_IMF_PAGE, "Page number out of range"},
    {ZOV_IMF_FORMAT, "The image file is unknown or damaged, or cannot hold the image"},
    {ZOV_IMF_EXISTS, "This format of image file takes one page only"},
    {ZOV_IMF_NOT_EMPTY, "The image file is not empty"},
    {ZOV_IMG_SOURCE, "Unknown image source"},
    {ZOV_IMG_WORK_MEMORY, "Out of working memory for an image"},
    {ZOV_IMG_RECT, "The rectangle is not inside the image"},
    {ZOV_IMG_RESOLUTION, "Unsupported image resolution"},
    {ZOV_IMG_NONE, "No image"},
    {ZOV_IMG_COMPRESSED, "The bitmap is compressed"},
    {ZOV_IMG_NO_BITMAP, "The image has no bitmap"},
    {ZOV_IMG_DEPTH, "Unsupported number of bits per pixel"},
    {ZOV_IMG_HANDLE, "Invalid image handle"},
    {ZOV_IMG_LOCKED, "The image is locked"},
    {ZOV_IMG_NOTHING_FOUND, "Nothing found"},
    {ZOV_IMG_DIMENSIONS, "Unsupported width or height of an image"},
    {ZOV_OCR_NO_TEXT, "No text"},
    {ZOV_OCR_STOPPED, "Recognition ended early"},
    {ZOV_OCR_NO_ZONES, "The image has no zones"},
    {ZOV_OCR_ZONE_INDEX, "Zone number out of range"},
    {ZOV_OCR_ZONE_INSERT, "A zone could not be inserted"},
    {ZOV_BAR_NOTHING_READ, "No barcode was read"},
    {ZOV_BAR_UNREADABLE, "A barcode is unreadable"},
    {ZOV_SPELL_NO_DICTIONARY, "No dictionary"},
    {ZOV_SPELL_NO_USER_DICTIONARY, "No user dictionary is open"},
    {ZOV_SPELL_OPEN, "A dictionary cannot be opened"},
    {ZOV_SPELL_READ, "A dictionary cannot be read"},
    {ZOV_SPELL_WRITE, "A dictionary cannot be written"},
    {ZOV_SPELL_CHARACTER, "Invalid character in a dictionary or word"},
    {ZOV_SPELL_ENGINE, "The spell module failed"},
    {ZOV_SPELL_NOT_FOUND, "No spell module for this language"},
    {ZOV_SPELL_HANDLE, "Not a dictionary"},
    {ZOV_SPELL_NO_MORE, "No further dictionary, word or suggestion"},
    {ZOV_SPELL_MODULE, "A spell module cannot be started"},
    {ZOV_SPELL_WORD_PRESENT, "The word is in the dictionary already"},
    {ZOV_SPELL_WORD_REFUSED, "A word cannot be added to the dictionary"},
    {ZOV_SPELL_SECTION, "No such section in the dictionary"},
    {ZOV_SPELL_PATTERN, "A pattern cannot be understood"},
    {ZOV_TXT_NOT_STARTED, "Document output is not started"},
    {ZOV_TXT_NO_MORE, "No further converter"},
    {ZOV_TXT_NO_CONVERTER, "No such converter"},
    {ZOV_TXT_UNAVAILABLE, "No such document format here, or no page to convert"},
    {ZOV_TXT_RESULT_FILE, "The result file is damaged or incomplete"},
    {ZOV_TXT_ENTRIES, "What writes this format is missing or incomplete"},
    {ZOV_TXT_START, "A converter failed to start"},
    {ZOV_TXT_PICTURE, "A picture is missing in the document"},
    {ZOV_TXT_REPLACE, "The older document cannot be replaced"},
};

std::string message_of(ZOVERR code)
{
    auto found = std::find_if(std::begin(MESSAGES), std::end(MESSAGES), [&](auto &m) { return m.code == code; });
    if (found != std::end(MESSAGES))
        return found->text;
    if (code >= ZOV_TXT_CONVERTER)
        return "The converter answered " + std::to_string(code - ZOV_TXT_CONVERTER);
    return "Error " + std::to_string(code);
}

} // namespace

ZOVERR own_last_error(int32_t &detail)
{
    detail = own.detail;
    return own.code;
}

ZOVERR ZovSetError(ZOVERR code, int32_t detail, const char *text)
{
    own = {code, detail};
    LastError &record = last_error();
    std::lock_guard lock(record.mutex);
    record.code = code;
    record.detail = detail;
    if (text && text != record.text)
        copy_text(record.text, sizeof record.text, text);
    return code;
}

ZOVERR ZovGetLastError(int32_t *detail, char *buffer, size_t size)
{
    LastError &record = last_error();
    std::lock_guard lock(record.mutex);
    if (detail)
        *detail = record.detail;
    copy_text(buffer, size, record.text);
    return record.code;
}

ZOVERR ZovSetErrorCallback(ZOV_ERROR_CALLBACK callback)
{
    ZovTrace(TRACE_LINE, "ZovSetErrorCallback(%p);\n", reinterpret_cast<void *>(callback));
    errorCallback = callback;
    return ZOV_OK;
}

ZOVERR ZovGetErrorCallback(ZOV_ERROR_CALLBACK *callback)
{
    if (!callback)
        return ZOV_NULL_POINTER;
    *callback = errorCallback;
    ZovTrace(TRACE_LINE, "ZovGetErrorCallback(%p,*%p);\n", callback, reinterpret_cast<void *>(*callback));
    return ZOV_OK;
}

bool host_wants_retry()
{
    ZOV_ERROR_CALLBACK callback = errorCallback;
    int32_t answer = 0;
    if (EarlyWork *early = EarlyWork::here().get(); early && callback)
        early->ask_host();
    else if (callback) {
        const FileTurn::AtHost there;
        in_host_thread([&] { answer = callback(0); });
    }
    return answer == 1;
}

ZOVERR ZovGetErrorText(ZOVERR code, char *buffer, size_t size)
{
    if (!buffer || !size)
        return ZOV_PARAMETER;
    copy_text(buffer, size, message_of(code).c_str());
    return ZOV_OK;
}

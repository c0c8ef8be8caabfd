// Reads result files. Uses only exported functions, since converter modules are built with it too.

#include <cstdlib>
#include <cstring>

#include "atm.h"
#include "zovcore.h"
#include "zovfile.h"

namespace {

constexpr size_t BUFFER_SIZE = 16384;
constexpr size_t LONGEST_VERSION = 64, LONGEST_NUMBER = 32;
constexpr int MOST_FIELDS = 4096; // of one record of numbers
constexpr int JUSTIFIED = 3;      // the last alignment

[[noreturn]] void fail(ZOVERR code, const char *text) { throw AtmError{ZovSetError(code, 0, text)}; }

} // namespace

AtmReader::AtmReader(const char *file) : file_(file ? file : ""), buffer_(BUFFER_SIZE)
{
    if (file_.empty())
        fail(ZOV_TXT_UNAVAILABLE, "");
    if (ZovOpen(file, ZOV_READ, &handle_) != ZOV_OK)
        fail(ZOV_FILE_NOT_FOUND, file);
    uint32_t size = 0;
    ZovGetFileSize(handle_, &size);
    size_ = size;
}

AtmReader::~AtmReader() { ZovClose(handle_); }

bool AtmReader::fill()
{
    uint32_t count = 0;
    if (ZovRead(handle_, buffer_.data(), BUFFER_SIZE, &count) != ZOV_OK)
        fail(ZOV_FILE_READ, file_.c_str());
    position_ = 0;
    end_ = count;
    read_ += count;
    return count != 0;
}

char AtmReader::byte()
{
    if (position_ == end_ && !fill())
        fail(ZOV_TXT_RESULT_FILE, file_.c_str()); // the file ends inside a record
    if (kept_)
        *kept_ += buffer_[position_];
    return buffer_[position_++];
}

void AtmReader::bytes(void *target, size_t count)
{
    auto *to = static_cast<char *>(target);
    while (count--)
        *to++ = byte();
}

std::string AtmReader::text(size_t longest)
{
    std::string text;
    for (char c = byte(); c != ATM_US; c = byte()) {
        if (text.size() == longest)
            fail(ZOV_TXT_RESULT_FILE, file_.c_str());
        text += c;
    }
    return text;
}

int AtmReader::number() { return int(std::strtol(text(LONGEST_NUMBER).c_str(), nullptr, 10)); }

void AtmReader::record_end()
{
    if (byte() != ATM_RS)
        fail(ZOV_TXT_RESULT_FILE, file_.c_str());
}

std::string AtmReader::end_of_file()
{
    if (pageOpen_ || read_ == 0)
        fail(ZOV_TXT_RESULT_FILE, file_.c_str());
    return "";
}

std::string AtmReader::GetTag()
{
    if (position_ == end_ && !fill())
        return end_of_file();
    const char first = byte();
    if (first == ATM_FS)
        return "ZOV";
    char rest[4];
    bytes(rest, sizeof(rest));
    if (first != ATM_ESC || rest[0] != ATM_GS)
        fail(ZOV_TXT_RESULT_FILE, "");
    const std::string tag(rest + 1, 3);
    pageOpen_ = (pageOpen_ || tag == "PDT") && tag != "EOP";
    return tag;
}

AtmPage AtmReader::GetPage()
{
    static const struct {
        const char *text;
        int number;
    } versions[] = {{"3.0", 30}, {"3.2", 32}, {"4.0", 40}, {"6.0", 60}};

    AtmPage page;
    page.version = 0;
    const std::string version = text(LONGEST_VERSION);
    for (const auto &known : versions) {
        if (version.compare(0, 3, known.text) == 0)
            page.version = known.number;
    }
    if (!page.version)
        fail(ZOV_TXT_RESULT_FILE, "Bad or missing ATM file ID");

    page.file = text(ATM_LONGEST_PATH);
    page.page = number();
    if (page.version >= 40) {
        page.original = text(ATM_LONGEST_PATH);
        page.originalPage = number();
        page.bitsPerPixel = number();
    }
    for (int *field :
         {&page.fax, &page.inversion, &page.rotation, &page.slope, &page.resolution, &page.width, &page.height,
          &page.rect.left, &page.rect.top, &page.rect.right, &page.rect.bottom, &page.language, &page.zones})
        *field = number();
    if (page.rotation == 0) // says the same
        page.rotation = IMG_ROTATE_NO;
    const int format = number();
    record_end();
    if (page.resolution < 1)
        fail(ZOV_TXT_RESULT_FILE, file_.c_str());
    page.letterSize = page.version >= 40 ? int(sizeof(LETTER)) : format ? 11 : 15;
    page_ = page;
    return page;
}

AtmZone AtmReader::GetZone()
{
    AtmZone zone;
    zone.kind = number();
    for (int *field : {&zone.rect.left, &zone.rect.top, &zone.rect.right, &zone.rect.bottom})
        *field = number();
    zone.adjusted = zone.rect;
    if (page_.version > 30) {
        for (int *field : {&zone.adjusted.left, &zone.adjusted.top, &zone.adjusted.right, &zone.adjusted.bottom})
            *field = number();
    }
    zone.seq = number();
    record_end();
    return zone;
}

AtmParagraph AtmReader::GetParagraph()
{
    AtmParagraph paragraph;
    for (int *field : {&paragraph.spaceBefore, &paragraph.alignment, &paragraph.leftIndent, &paragraph.rightIndent,
                       &paragraph.firstIndent, &paragraph.lineSpacing})
        *field = number();
    record_end();
    if (paragraph.alignment < 0 || paragraph.alignment > JUSTIFIED)
        paragraph.alignment = 0;
    return paragraph;
}

std::vector<int> AtmReader::GetNumbers()
{
    std::vector<int> numbers;
    while (true) {
        if (position_ == end_ && !fill())
            fail(ZOV_TXT_RESULT_FILE, file_.c_str());
        if (buffer_[position_] == ATM_RS)
            break;
        if (numbers.size() == MOST_FIELDS)
            fail(ZOV_TXT_RESULT_FILE, file_.c_str());
        numbers.push_back(number());
    }
    record_end();
    return numbers;
}

LETTER AtmReader::GetLetter()
{
    LETTER letter{};
    if (page_.letterSize == int(sizeof(letter))) {
        bytes(&letter, sizeof(letter));
        return letter;
    }
    // Before version 4.0 a letter began with its code, and only that was kept.
    uint16_t code = 0;
    char rest[16];
    bytes(&code, sizeof(code));
    bytes(rest, size_t(page_.letterSize) - sizeof(code));
    letter.code = code;
    letter.language = letter.language2 = -1;
    return letter;
}

LETTER AtmReader::GetHyphen()
{
    const bool begins = byte() == ATM_FS;
    const LETTER letter = begins ? GetLetter() : LETTER{};
    if (!begins || byte() != ATM_US)
        fail(ZOV_TXT_RESULT_FILE, "There is a wrong command sequence in the ATM file");
    record_end();
    return letter;
}

IMG_CLEARED AtmReader::GetCleared()
{
    IMG_CLEARED area{};
    for (int *field :
         {&area.done.rotation, &area.done.slope, &area.done.faxCorrected, &area.done.inverted, &area.page.cx,
          &area.page.cy, &area.rect.left, &area.rect.top, &area.rect.right, &area.rect.bottom, &area.white})
        *field = number();
    record_end();
    return area;
}

void AtmReader::SkipRecord()
{
    while (byte() != ATM_RS) {}
}

int AtmReader::percent() const { return size_ > 0 ? int((read_ - int64_t(end_ - position_)) * 100 / size_) : 0; }

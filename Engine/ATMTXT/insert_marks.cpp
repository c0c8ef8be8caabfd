// Copies a result file record by record and puts marks between them.
//
//   BCL code red green blue   text is in this colour until the next
//   ECL                       that closes the innermost one
//
// Mark texts are letters without a box, which readers of the file tell from others by that. A word is marked from its
// first letter to the space behind it, also where a line end divides it; the first word of a line is not, since only a
// space before it tells that it begins there.

#include "ATMTXT/insert_marks.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <string_view>

#include "ATMTXT/records.h"
#include "atm.h"
#include "chr.h"
#include "zovcore.h"
#include "zovfile.h"

namespace {

// Of OUTMARK::texts.
// clang-format off
enum Text {
    SUSPECT, REJECTED, MISSING, WORD, WORD_END, LINE, LINE_END, ROW, ROW_END, PARAGRAPH, PARAGRAPH_END, ZONE, ZONE_END,
    PAGE, PAGE_END
};
// clang-format on

class MarkInserter {
public:
    MarkInserter(const std::string &file, const OUTMARK &mark) : reader_(file.c_str()), mark_(mark)
    {
        reader_.Keep(&record_);
    }

    // The next page with its marks; empty at the end.
    std::string next_page()
    {
        for (std::string tag = next(); !tag.empty(); tag = next()) {
            copy(tag);
            if (tag == "EOP")
                break;
        }
        return out_.take();
    }

private:
    std::string next()
    {
        record_.clear();
        return reader_.GetTag();
    }

    void put_record() { out_.raw(record_); }

    void copy(const std::string &tag)
    {
        if (tag == "ZOV" || tag == "SHL") {
            copy_letter(tag == "SHL");
            return;
        }
        if (tag == "PDT")
            letterSize_ = reader_.GetPage().letterSize;
        else
            reader_.SkipRecord();
        if (tag == "APO" || tag == "EOP")
            before_zone_or_page_end(tag == "EOP");
        else if (tag == "BNP")
            end_paragraph();
        else if (tag == "NEC" || tag == "NCR")
            end_cell(tag == "NCR");
        else if (tag == "SNL" || tag == "HNL" || tag == "FNL")
            end_line(tag == "HNL");
        put_record();
        after(tag);
    }

    void after(const std::string &tag)
    {
        if (tag == "PDT") {
            put_text(PAGE);
        } else if (tag == "APO") {
            put_text(ZONE);
            zoneOpen_ = true;
        } else if (tag == "BNP") {
            put_text(PARAGRAPH);
            paragraphOpen_ = true;
        } else if (tag == "CEL") {
            if (!rowOpen_)
                put_text(ROW);
            rowOpen_ = true;
        }
        if (tag == "PDT" || tag == "APO" || tag == "BNP" || tag == "CEL" || tag == "EOP")
            wordStarts_ = true;
    }

    void end_paragraph()
    {
        if (std::exchange(paragraphOpen_, false))
            put_text(PARAGRAPH_END);
    }

    void before_zone_or_page_end(bool page)
    {
        if (page) {
            end_word();
            end_paragraph();
        }
        if (std::exchange(zoneOpen_, false))
            put_text(ZONE_END);
        if (page)
            put_text(PAGE_END);
    }

    void end_cell(bool row)
    {
        end_word();
        if (std::exchange(lineOpen_, false))
            put_text(LINE_END);
        wordStarts_ = false;
        end_paragraph();
        if (row) {
            put_text(ROW_END);
            rowOpen_ = false;
        }
    }

    void end_line(bool hard)
    {
        if (!std::exchange(divided_, false))
            end_word();
        if (std::exchange(lineOpen_, false)) // pictures and empty cells have a line without letters
            put_text(LINE_END);
        wordStarts_ = false;
        if (hard && has_text(PARAGRAPH_END)) // the lines of a table cell are one paragraph otherwise
            end_paragraph();
    }

    void copy_letter(bool hyphen)
    {
        const LETTER letter = hyphen ? reader_.GetHyphen() : reader_.GetLetter();
        if (!std::exchange(paragraphOpen_, true))
            put_text(PARAGRAPH);
        if (!std::exchange(lineOpen_, true))
            put_text(LINE);
        const bool space = letter.code == CHR_SPACE;
        if (space)
            end_word();
        const int colors = space ? 0 : mark_letter(letter);
        put_record();
        for (int i = 0; i < colors; ++i)
            out_.empty("ECL");
        wordStarts_ = space;
        divided_ = hyphen;
    }

    // The word's colour goes around those of its letters. Answers how many of these are open.
    int mark_letter(const LETTER &letter)
    {
        constexpr uint32_t LONGEST = 128;
        uint8_t bytes[LONGEST];
        uint32_t count = 0;
        if ((letter.doubt & LETTER_DOUBT_WORD) && wordStarts_ && !wordOpen_) {
            wordOpen_ = true;
            wordColored_ = begin_color(mark_.Col_SuspWord);
            put_text(WORD);
        }
        int colors = 0;
        if (ChrConv2Export(letter.code, LONGEST, bytes, &count) == ZOV_CHR_NO_EQUIVALENT) {
            colors += begin_color(mark_.Col_MissingSymbol);
            put_text(MISSING);
        }
        if (letter.doubt & LETTER_DOUBT_SUSPECT) {
            colors += begin_color(mark_.Col_SuspCharacter);
            put_text(SUSPECT);
        }
        if (letter.code == CHR_REJECTED) {
            colors += begin_color(mark_.Col_RejectionSymbol);
            put_text(REJECTED);
        }
        return colors;
    }

    void end_word()
    {
        if (!std::exchange(wordOpen_, false))
            return;
        if (std::exchange(wordColored_, false))
            out_.empty("ECL");
        put_text(WORD_END);
    }

    bool begin_color(uint8_t color)
    {
        enum { BLUE = 1, GREEN = 2, RED = 4, BRIGHT = 8 };
        const int on = color & BRIGHT ? 255 : 127;
        if (color)
            out_.numbers("BCL", {color, color & RED ? on : 0, color & GREEN ? on : 0, color & BLUE ? on : 0});
        return color != 0;
    }

    bool has_text(Text which) const { return mark_.texts[which] && *mark_.texts[which]; }

    void put_text(Text which)
    {
        for (const char16_t *c = mark_.texts[which]; c && *c; ++c) {
            uint16_t code = 0;
            if (ChrConvFromUnicode(*c, &code) != ZOV_OK)
                continue;
            const bool old = letterSize_ < int(sizeof(LETTER)); // these begin with their code
            std::string letter(size_t(letterSize_) + 1, '\0');
            letter[0] = ATM_FS;
            std::memcpy(&letter[old ? 1 : 1 + offsetof(LETTER, code)], &code, sizeof(code));
            out_.raw(letter);
        }
    }

    AtmReader reader_;
    const OUTMARK &mark_;
    std::string record_; // as it stands in the file
    Records out_;
    int letterSize_ = sizeof(LETTER);
    bool zoneOpen_ = false, rowOpen_ = false, paragraphOpen_ = false, lineOpen_ = false;
    bool wordStarts_ = true, wordOpen_ = false, wordColored_ = false;
    bool divided_ = false; // the line ends in a hyphen, and its word goes on
};

bool asks_for_marks(const OUTMARK &mark)
{
    return mark.Col_SuspCharacter || mark.Col_RejectionSymbol || mark.Col_MissingSymbol || mark.Col_SuspWord ||
           std::any_of(std::begin(mark.texts), std::end(mark.texts),
                       [](const char16_t *text) { return text && *text; });
}

ZOVERR insert_marks(const std::string &from, const std::string &to, const OUTMARK &mark)
{
    MarkInserter inserter(from, mark);
    uint32_t file = 0;
    if (ZovOpen(to.c_str(), ZOV_READ_WRITE_CREATE, &file) != ZOV_OK)
        return ZovSetError(ZOV_FILE_NO_TEMP_NAME, 0, to.c_str());
    ZOVERR code = ZOV_OK;
    try {
        for (std::string page = inserter.next_page(); !page.empty() && code == ZOV_OK; page = inserter.next_page()) {
            uint32_t written = 0;
            code = ZovWrite(file, page.data(), uint32_t(page.size()), &written);
            if (code == ZOV_OK && written != page.size())
                code = ZOV_FILE_WRITE;
        }
    } catch (...) {
        ZovClose(file);
        throw;
    }
    const ZOVERR closed = ZovClose(file);
    return code == ZOV_OK && closed == ZOV_OK ? ZOV_OK : ZovSetError(ZOV_FILE_WRITE, 0, to.c_str());
}

} // namespace

MarkedResult::MarkedResult(const std::string &resultFile, const OUTMARK &mark) : name_(resultFile)
{
    ZovTrace(TRACE_ENTER | TRACE_DETAIL, "InsertMarks (\"%s\") = ????\n", resultFile.c_str());
    if (!asks_for_marks(mark)) {
        ZovTrace(TRACE_LINE | TRACE_DETAIL, "Not needed!\n");
    } else {
        copy_ = std::make_unique<TemporaryFile>("RT", ".TMP");
        name_ = copy_->name();
        try {
            status_ = name_.empty() ? ZovSetError(ZOV_FILE_NO_TEMP_NAME, 0, "") : insert_marks(resultFile, name_, mark);
        } catch (const AtmError &error) {
            status_ = error.code;
        }
    }
    ZovTrace(TRACE_LEAVE | TRACE_DETAIL, "InsertMarks (\"%s\") = %04X\n", resultFile.c_str(), unsigned(status_));
}

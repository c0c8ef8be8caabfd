// The output module's settings: the document formats, the choice of one, and the output parameters.

#include "text_output.h"

#include <algorithm>
#include <cstring>

#include "Base/value_text.h"
#include "text_language.h"
#include "traced.h"
#include "zovfile.h"

namespace {

std::recursive_mutex mutex;

// Never destroyed: a host may still call while the process ends.
TextOutput &state()
{
    static auto &only = *new TextOutput;
    return only;
}

ZOVERR not_started()
{
    return ZovSetError(ZOV_TXT_NOT_STARTED, 0, "There was not installed the module: ATMTXT");
}

ZOVERR copy_text(const std::string &text, char *buffer, int32_t size)
{
    if (!buffer || size < 1)
        return ZOV_PARAMETER;
    std::snprintf(buffer, size_t(size), "%s", text.c_str());
    return ZOV_OK;
}

const Format *find_available(const std::vector<Format> &formats, const char *name)
{
    const auto found = std::find_if(formats.begin(), formats.end(), [name](const Format &format) {
        return format.available && name && format.name == name;
    });
    return found == formats.end() ? nullptr : &*found;
}

// The language numbers that documents use, for the recognition languages that have one.
int output_language(int language)
{
    static constexpr int pairs[][2] = {
        {0, 14},  {1, 19},  {2, 2},   {3, 11},  {4, 26},  {5, 34},  {6, 16},  {7, 10},  {8, 23},  {9, 28},
        {10, 32}, {11, 7},  {12, 24}, {14, 21}, {15, 5},  {16, 9},  {17, 31}, {18, 22}, {20, 8},  {21, 30},
        {22, 1},  {23, 35}, {28, 36}, {31, 37}, {34, 38}, {41, 27}, {52, 29}, {60, 6},  {89, 29}};
    for (const auto &pair : pairs) {
        if (pair[0] == language)
            return pair[1];
    }
    return 0;
}

void set_level(TextOutput &output, int level)
{
    const bool page = level == 0 || level == 3; // keeps the look of the page
    const bool layout = page || level == 1;     // keeps paragraphs and fonts
    const int by_page = page ? OUT_AUTO : OUT_PREDEFINED, by_layout = layout ? OUT_AUTO : OUT_NONE;
    constexpr int Inch = 1440, TenPoints = 10, KeepGraphics = 4, Justified = 3;

    output.document = {by_page, 0, 0,
                       OUT_AUTO, output_language(text_language()),
                       layout ? KeepGraphics : 0, page,
                       by_page, {Inch, Inch, Inch, Inch},
                       page, page ? OUT_TABLEUSECELLS : OUT_TABLEUSETABS};
    output.paragraph = {by_layout, 0, by_layout, 0, by_layout, 1, by_layout, Justified};
    output.character.take({layout ? OUT_AUTO : OUT_PREDEFINED,
                           {"Times New Roman", "Arial", "Courier New", "Courier New", "Times New Roman"},
                           TenPoints, layout, layout, layout});
    output.level = level;
}

ZOVERR select_format(TextOutput &output, const char *name)
{
    if (!output.started)
        return not_started();
    if (output.formats.empty())
        return ZovSetError(ZOV_TXT_NO_CONVERTER, 0, "There is no converter");
    const Format *format = find_available(output.formats, name);
    if (!format)
        return ZovSetError(ZOV_TXT_UNAVAILABLE, 0, "Missing converter DLL");
    output.selected = int(format - output.formats.data());
    return ZOV_OK;
}

ZOVERR next_format(TextOutput &output, char *name, int32_t size)
{
    if (!output.started)
        return not_started();
    const int count = int(output.formats.size());
    do
        ++output.cursor;
    while (output.cursor < count && !output.formats[size_t(output.cursor)].available);
    if (output.cursor >= count) {
        output.cursor = count;
        return ZOV_TXT_NO_MORE;
    }
    return copy_text(output.formats[size_t(output.cursor)].name, name, size);
}

ZOVERR first_format(TextOutput &output, char *name, int32_t size)
{
    output.cursor = -1;
    return next_format(output, name, size);
}

ZOVERR start(LPCALLBACKFN callback)
{
    const TextOutputLock output;
    output->started = true;
    output->callback = callback;
    output->formats.clear();
    output->selected = -1;
    set_level(*output, 0);
    char home[4096];
    if (const ZOVERR code = ZovGetHomePath(home, sizeof(home)); code != ZOV_OK)
        return code;
    output->home = home;
    output->formats = find_formats(output->home);

    char name[512];
    const ZOVERR code = first_format(*output, name, sizeof(name));
    if (code == ZOV_TXT_NO_MORE)
        return ZovSetError(code, 0, "There is no more converter");
    output->cursor = 0;
    return code == ZOV_OK ? select_format(*output, name) : code;
}

} // namespace

void TextOutput::Character::take(const OUTCHARACTER &from)
{
    std::string copies[5]; // `from` may point into our own texts
    for (int i = 0; i < 5; ++i)
        copies[i] = from.FontNames[i] ? from.FontNames[i] : "";
    bool given[5];
    for (int i = 0; i < 5; ++i)
        given[i] = from.FontNames[i] != nullptr;
    static_cast<OUTCHARACTER &>(*this) = from;
    for (int i = 0; i < 5; ++i) {
        names[i] = copies[i];
        FontNames[i] = given[i] ? names[i].c_str() : nullptr;
    }
}

void TextOutput::Mark::take(const OUTMARK &from)
{
    std::u16string copies[15];
    for (int i = 0; i < 15; ++i)
        copies[i] = from.texts[i] ? from.texts[i] : u"";
    static_cast<OUTMARK &>(*this) = from;
    for (int i = 0; i < 15; ++i) {
        marks[i] = copies[i];
        texts[i] = marks[i].c_str();
    }
}

bool TextOutput::Mark::any() const
{
    return Col_SuspCharacter || Col_RejectionSymbol || Col_MissingSymbol || Col_SuspWord
           || std::any_of(std::begin(marks), std::end(marks), [](const std::u16string &text) { return !text.empty(); });
}

TextOutputLock::TextOutputLock() : m_lock(mutex) {}
TextOutput &TextOutputLock::operator*() const { return state(); }

bool text_output_started() { return TextOutputLock()->started; }

int32_t TxtGetVer()
{
    ZovTrace(TRACE_LINE, "TxtGetVer() = 1200\n");
    return 1200;
}

ZOVERR TxtInit(LPCALLBACKFN callback)
{
    return traced([=] { return start(callback); }, "TxtInit(%Fp) = ????\n", "TxtInit(%Fp) = %04X\n", callback);
}

ZOVERR TxtReset()
{
    return traced([] {
        const LPCALLBACKFN callback = TextOutputLock()->callback;
        TxtQuit();
        return TxtInit(callback);
    }, "TxtReset() = ????\n", "TxtReset() = %04X\n");
}

ZOVERR TxtQuit()
{
    const TextOutputLock output;
    output->started = false;
    output->callback = nullptr;
    output->formats.clear();
    output->selected = -1;
    ZovTrace(TRACE_LINE, "TxtQuit() = %04X\n", 0);
    return ZOV_OK;
}

ZOVERR TxtSetTextformat(const char *name)
{
    return guarded([=] { return select_format(*TextOutputLock(), name); });
}

ZOVERR TxtGetTextformat(char *name, int32_t size)
{
    return guarded([=] {
        const TextOutputLock output;
        if (!output->started)
            return not_started();
        if (output->selected < 0)
            return ZovSetError(ZOV_TXT_NO_CONVERTER, 0, "There is no converter");
        return copy_text(output->formats[size_t(output->selected)].name, name, size);
    });
}

ZOVERR TxtGetfirstTextformat(char *name, int32_t size)
{
    return guarded([=] { return first_format(*TextOutputLock(), name, size); });
}

ZOVERR TxtGetnextTextformat(char *name, int32_t size)
{
    return guarded([=] { return next_format(*TextOutputLock(), name, size); });
}

ZOVERR TxtGetTextformatinfo(const char *name, TXTFORMATINFO *info)
{
    return guarded([=] {
        const TextOutputLock output;
        if (!output->started)
            return not_started();
        const Format *format = find_available(output->formats, name);
        if (!format || !info)
            return ZovSetError(ZOV_TXT_UNAVAILABLE, 0, "Missing converter DLL");
        *info = {format->name.c_str(), format->library.c_str(), format->extension.c_str(), 0, format->category,
                 format->charset_kind};
        return ZOV_OK;
    });
}

int32_t DisableFilter(const char *name)
{
    const TextOutputLock output;
    const size_t known = std::min(output->formats.size(), KnownFormats.size());
    for (size_t i = 0; name && i < known; ++i) {
        Format &format = output->formats[i];
        if (!format.name.empty() && value_text::same_word(format.name, name)) {
            format.available = false;
            return 1;
        }
    }
    return 0;
}

ZOVERR TxtSetoutputLevel(int32_t level)
{
    return guarded([=] {
        const TextOutputLock output;
        if (!output->started)
            return ZovSetError(ZOV_TXT_NOT_STARTED, 0, "");
        set_level(*output, level);
        return ZOV_OK;
    });
}

ZOVERR TxtGetoutputLevel(int32_t *level)
{
    const TextOutputLock output;
    if (!output->started)
        return ZovSetError(ZOV_TXT_NOT_STARTED, 0, "");
    if (!level)
        return ZOV_NULL_POINTER;
    *level = output->level;
    return ZOV_OK;
}

ZOVERR TxtSetoutputParameters(const OUTDOCUMENT *document, const OUTPARAGRAPH *paragraph,
                              const OUTCHARACTER *character, const OUTMARK *mark)
{
    return guarded([=] {
        const TextOutputLock output;
        if (!output->started)
            return ZovSetError(ZOV_TXT_NOT_STARTED, 0, "");
        if (document)
            output->document = *document;
        if (paragraph)
            output->paragraph = *paragraph;
        if (character)
            output->character.take(*character);
        if (mark)
            output->mark.take(*mark);
        return ZOV_OK;
    });
}

ZOVERR TxtGetoutputParameters(OUTDOCUMENT *document, OUTPARAGRAPH *paragraph, OUTCHARACTER *character, OUTMARK *mark)
{
    const TextOutputLock output;
    if (!output->started)
        return ZovSetError(ZOV_TXT_NOT_STARTED, 0, "");
    if (document)
        *document = output->document;
    if (paragraph)
        *paragraph = output->paragraph;
    if (character)
        *character = output->character;
    if (mark)
        *mark = output->mark;
    return ZOV_OK;
}

// How documents are written: the four records of output parameters and the levels that fill them.

#include <algorithm>
#include <set>
#include <utility>

#include "ATMTXT/text_language.h"
#include "ATMTXT/text_output.h"
#include "ATMTXT/traced.h"

namespace {

// Pages that are laid out to the point, and tables, have no room for texts around suspicious characters.
bool takes_mark_texts(const TextOutput &output)
{
    static const std::set<std::pair<std::string, std::string>> without = {
        {"J3J11T.DLN", "2"}, {"J3J11T.DLN", "5"},  {"J3J11T.DLN", "7"}, {"J3J11T.DLN", "8"},
        {"J3J11T.DLN", "9"}, {"J3J11T.DLN", "27"}, {"J3J07T.DLN", "0"}};
    if (output.selected < 0)
        return true;
    const Format &format = output.formats[size_t(output.selected)];
    return without.count({format.library, format.code}) == 0;
}

// Points the texts to copies.
template <class Letter, size_t COUNT>
void own(const Letter *(&texts)[COUNT], std::array<std::shared_ptr<const std::basic_string<Letter>>, COUNT> &copies)
{
    for (size_t i = 0; i < COUNT; ++i)
        if (texts[i]) {
            copies[i] = std::make_shared<const std::basic_string<Letter>>(texts[i]);
            texts[i] = copies[i]->c_str();
        }
}

// A host may put back at any time what it was handed out. So these texts stay for good; they are few, as those that are only
// set go with the next ones.
template <class Letter, size_t COUNT>
void hand_out(const Letter *(&texts)[COUNT])
{
    static auto &mutex = *new platform::WholeMutex;
    static auto &handedOut = *new std::set<std::basic_string<Letter>>;
    const std::lock_guard lock(mutex);
    for (const Letter *&text : texts)
        if (text)
            text = handedOut.insert(text).first->c_str();
}

} // namespace

void TextOutput::set_level(int newLevel)
{
    const bool page = newLevel == 0 || newLevel == 3; // keeps the look of the page
    const bool layout = page || newLevel == 1;        // keeps paragraphs and fonts
    const int byPage = page ? OUT_AUTO : OUT_PREDEFINED, byLayout = layout ? OUT_AUTO : OUT_NONE;
    constexpr int INCH = 1440, TEN_POINTS = 10, KEEP_GRAPHICS = 4, JUSTIFIED = 3;

    document = {byPage,
                0,
                0,
                OUT_AUTO,
                output_language(text_language()),
                layout ? KEEP_GRAPHICS : 0,
                page,
                byPage,
                {INCH, INCH, INCH, INCH},
                page,
                page ? OUT_TABLEUSECELLS : OUT_TABLEUSETABS};
    paragraph = {byLayout, 0, byLayout, 0, byLayout, 1, byLayout, JUSTIFIED};
    take({layout ? OUT_AUTO : OUT_PREDEFINED,
          {"Times New Roman", "Arial", "Courier New", "Courier New", "Times New Roman"},
          TEN_POINTS,
          layout,
          layout,
          layout});
    level = newLevel;
}

void TextOutput::take(const OUTCHARACTER &from)
{
    character = from;
    own(character.FontNames, fontNames_);
}

void TextOutput::take(const OUTMARK &from, bool withTexts)
{
    mark = from;
    for (const char16_t *&text : mark.texts)
        text = withTexts && text ? text : u"";
    own(mark.texts, markTexts_);
}

ZOVERR TxtSetoutputLevel(int32_t level)
{
    return traced_call(
        [=] {
            const TextOutputLock output;
            if (!output->started)
                return ZovSetError(ZOV_TXT_NOT_STARTED, 0, "");
            output->set_level(level);
            return ZOV_OK;
        },
        "TxtSetoutputLevel(%d) = %04X\n", level);
}

ZOVERR TxtGetoutputLevel(int32_t *level)
{
    const ZOVERR code = guarded([=] {
        const TextOutputLock output;
        if (!output->started)
            return ZovSetError(ZOV_TXT_NOT_STARTED, 0, "");
        if (!level)
            return ZOV_NULL_POINTER;
        *level = output->level;
        return ZOV_OK;
    });
    if (code == ZOV_OK)
        ZovTrace(TRACE_LINE, "TxtGetoutputLevel(%p) = %04X, %d\n", static_cast<void *>(level), 0u, *level);
    else
        ZovTrace(TRACE_LINE, "TxtGetoutputLevel(%p) = %04X\n", static_cast<void *>(level), unsigned(code));
    return code;
}

ZOVERR TxtSetoutputParameters(const OUTDOCUMENT *document, const OUTPARAGRAPH *paragraph, const OUTCHARACTER *character,
                              const OUTMARK *mark)
{
    ZovTrace(TRACE_LINE, "TxtSetoutputParameters(%p, %p, %p, %p) = ????\n", static_cast<const void *>(document),
             static_cast<const void *>(paragraph), static_cast<const void *>(character),
             static_cast<const void *>(mark));
    trace_parameters(document, paragraph, character, mark);
    return traced_call(
        [=] {
            const TextOutputLock output;
            if (!output->started)
                return ZovSetError(ZOV_TXT_NOT_STARTED, 0, "");
            if (document)
                output->document = *document;
            if (paragraph)
                output->paragraph = *paragraph;
            if (character)
                output->take(*character);
            if (mark)
                output->take(*mark, takes_mark_texts(*output));
            return ZOV_OK;
        },
        "TxtSetoutputParameters(%Fp, %Fp, %Fp, %Fp) = %04X\n", document, paragraph, character, mark);
}

ZOVERR TxtGetoutputParameters(OUTDOCUMENT *document, OUTPARAGRAPH *paragraph, OUTCHARACTER *character, OUTMARK *mark)
{
    return traced_call(
        [=] {
            const TextOutputLock output;
            if (!output->started)
                return ZovSetError(ZOV_TXT_NOT_STARTED, 0, "");
            if (document)
                *document = output->document;
            if (paragraph)
                *paragraph = output->paragraph;
            if (character) {
                *character = output->character;
                hand_out(character->FontNames);
            }
            if (mark) {
                *mark = output->mark;
                hand_out(mark->texts);
            }
            trace_parameters(document, paragraph, character, mark);
            return ZOV_OK;
        },
        "TxtGetoutputParameters(%Fp, %Fp, %Fp, %Fp) = %04X\n", document, paragraph, character, mark);
}

// Output parameters in the trace, a line for each field.

#include <algorithm>
#include <cstdio>
#include <string>
#include <vector>

#include "ATMTXT/text_output.h"
#include "Ground/trace.h"
#include "zovcore.h"

namespace {

class Lines {
public:
    void number(const char *field, int value) { add(field, 23, std::to_string(value)); }
    void choice(const char *field, int value) { add(field, 23, value ? "TRUE" : "FALSE"); }
    void name(const std::string &field, const char *value) { add(field, 23, '"' + std::string(TraceStr(value)) + '"'); }
    void mode(const char *field, int value)
    {
        static const char *const names[] = {"NONE", "AUTO", "PREDEFINED"};
        add(field, 23, value >= OUT_NONE && value <= OUT_PREDEFINED ? names[value] : "** UNDEFINED **");
    }
    void colour(const char *field, int value)
    {
        char text[16];
        std::snprintf(text, sizeof(text), "%x", unsigned(value));
        add(field, 26, text);
    }
    void add(std::string field, size_t width, const std::string &value)
    {
        field.resize(std::max(width, field.size()), ' ');
        lines_.push_back(field + " = " + value);
    }

    // The first line opens a level and the last one closes it.
    void write() const
    {
        for (const std::string &line : lines_) {
            const bool first = &line == &lines_.front(), last = &line == &lines_.back();
            ZovTrace(first == last ? TRACE_LINE : first ? TRACE_ENTER : TRACE_LEAVE, "%s\n", line.c_str());
        }
    }

private:
    std::vector<std::string> lines_;
};

void add(Lines &lines, const OUTDOCUMENT &document)
{
    lines.mode("ODocu->PaperSize", document.PaperSize);
    lines.number("ODocu->nPaperSize", document.nPaperSize);
    lines.number("ODocu->nOrientation", document.nOrientation);
    lines.mode("ODocu->Language", document.Language);
    lines.number("ODocu->nLanguage", document.nLanguage);
    lines.number("ODocu->RetainGraphics", document.RetainGraphics);
    lines.choice("ODocu->TextInBoxes", document.TextInBoxes);
    lines.mode("ODocu->Margins", document.Margins);
    for (int margin : document.nMargins)
        lines.number("ODocu->nMargins", margin);
    lines.choice("ODocu->RetainpageBreaks", document.RetainpageBreaks);
    lines.number("ODocu->TableMethod", document.TableMethod);
}

void add(Lines &lines, const OUTPARAGRAPH &paragraph)
{
    lines.mode("OPara->SpaceBefore", paragraph.SpaceBefore);
    lines.number("OPara->nSpaceBefore", paragraph.nSpaceBefore);
    lines.mode("OPara->ParagraphIndent", paragraph.ParagraphIndent);
    lines.number("OPara->nFirstLineIndent", paragraph.nFirstLineIndent);
    lines.mode("OPara->LineSpacing", paragraph.LineSpacing);
    lines.number("OPara->nLineSpacing", paragraph.nLineSpacing);
    lines.mode("OPara->Alignment", paragraph.Alignment);
    lines.number("OPara->nAlignment", paragraph.nAlignment);
}

void add(Lines &lines, const OUTCHARACTER &character)
{
    lines.mode("OChar->OutPutFont", character.OutPutFont);
    for (int i = 0; i < 5; ++i)
        lines.name("OChar->FontNames[" + std::to_string(i) + "]", character.FontNames[i]);
    lines.number("OChar->nCharacterSize", character.nCharacterSize);
    lines.choice("OChar->RetainBold", character.RetainBold);
    lines.choice("OChar->RetainItalic", character.RetainItalic);
    lines.choice("OChar->RetainUnderline", character.RetainUnderline);
}

void add(Lines &lines, const OUTMARK &mark)
{
    lines.colour("OMark->Col_SuspCharacter", mark.Col_SuspCharacter);
    lines.colour("OMark->Col_RejectionSymbol", mark.Col_RejectionSymbol);
    lines.colour("OMark->Col_MissingSymbol", mark.Col_MissingSymbol);
    lines.colour("OMark->Col_SuspWord", mark.Col_SuspWord);
}

} // namespace

void trace_parameters(const OUTDOCUMENT *document, const OUTPARAGRAPH *paragraph, const OUTCHARACTER *character,
                      const OUTMARK *mark)
{
    if (!trace_is_on())
        return;
    Lines lines;
    if (document)
        add(lines, *document);
    if (paragraph)
        add(lines, *paragraph);
    if (character)
        add(lines, *character);
    if (mark)
        add(lines, *mark);
    else
        lines.add("  OMark", 28, "NULL");
    lines.write();
}

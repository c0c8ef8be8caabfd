// Reads the document that an intermediate file holds.
//
// Each record that matters has a function of its own (ROWS). Most only change how the text looks that comes after it.
#pragma once

#include "document.h"
#include "document_numbers.h"
#include "icf_stream.h"
#include "text_builder.h"

class IntermediateReader {
public:
    // `pictureMissing` becomes true when the document is written without one that is damaged. `framed`: what becomes of
    // text that stands in frames.
    IntermediateReader(const char *file, bool &pictureMissing, Blocks framed = Blocks::FLOW)
        : stream_(file), file_(file), pictureMissing_(pictureMissing), framed_(framed)
    {
    }

    // Reads the next page into the document; false at the end.
    bool read_page(Document &document);
    int percent() const { return stream_.percent(); }

private:
    struct Row {
        const char *tag;
        void (IntermediateReader::*handle)();
    };
    static const Row ROWS[];

    bool begins_page() const;
    void record();
    void look_for_zone();
    void add(CodePage::Character character);
    void leave_table();

    void fonts();
    void page_length() { paper_.cy = stream_.number(4); }
    void page_width() { paper_.cx = stream_.number(1); }
    void side_margins();
    int right_edge() const { return margins_.right ? margins_.right : paper_.cx - INCH; }
    void top_margin() { margins_.top = stream_.number(2); }
    void bottom_margin() { margins_.bottom = stream_.number(1); }
    void language() { document_->language = uint32_t(stream_.number(0)); }

    template <int ALIGNMENT>
    void alignment()
    {
        layout_.alignment = ALIGNMENT;
    }
    void line_spacing() { layout_.lineSpacing = stream_.number(1) - 1; }
    void space_before() { layout_.spaceBefore = stream_.number(0); }
    void indents();
    void font();
    template <bool TextStyle::*STYLE, bool ON>
    void style()
    {
        style_.*STYLE = ON;
    }
    void begin_colour();
    void end_colour();

    void line_end();
    void paragraph_end();
    void soft_hyphen();
    void extended_character();

    void zone_place();
    void frame();
    void frame_end();
    void picture_size() { pictureSize_ = {stream_.number(4), stream_.number(5)}; }
    void picture();

    void columns();
    void row();
    void rules();
    void cell();
    void cell_end();

    void ruler();
    void cell_widths();
    void tab();
    void begin_tabbed_row();
    void end_tabbed_row();

    IcfStream stream_;
    const std::string file_;
    bool &pictureMissing_;
    const Blocks framed_;
    const CodePage codePage_;
    Document *document_ = nullptr;
    TextBuilder *text_ = nullptr; // of the page that is being read
    bool ended_ = false, recordWaits_ = false;

    // Until records tell them; hosts may leave them out.
    SIZE paper_ = DOCUMENT_PAPERS[0];
    RECT margins_{INCH, INCH, 0, INCH}; // `right` as the text's edge on the paper; 0: not told
    ParagraphLayout layout_;
    TextStyle style_;
    std::vector<int> colours_; // around the present one
    bool skipSubstitute_ = false;
    RECT frame_{};
    bool inFrame_ = false, paragraphTold_ = false, zonesTold_ = false;
    SIZE pictureSize_{};

    std::vector<int> columns_; // their widths
    std::vector<int> rules_;   // around the cells of the row, by their columns
    int cellWidth_ = 0, cellRules_ = 0;
    bool inCell_ = false;

    // Rows of a table whose cells stand between tabs: a ruler without indents comes before them.
    std::vector<int> tabStops_, cellWidths_;
    bool rulerWaits_ = false, inTabbedRow_ = false;

    static constexpr int INCH = 1440;
};

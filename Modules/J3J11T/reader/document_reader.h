// Reads the documents that result files hold.
//
// read_page.cpp has the order in which a page is read and put together, text_records.cpp makes text of its records, drawings.cpp
// decides what the document shows as pictures, and zone_marks.cpp where marks around zones and pages stand.
#pragma once

#include <memory>

#include "atm.h"
#include "document.h"
#include "pictures/page_pictures.h"

// How the lines of a page become text.
enum class Lines {
    FLOW,     // paragraphs, as a person would read them
    IN_PLACE, // paragraphs where they stood on the page
    STAY      // as they stand on the page
};

class DocumentReader {
public:
    // Without `pictures` the document has none.
    explicit DocumentReader(const char *file, Lines lines = Lines::FLOW, PagePictures *pictures = nullptr)
        : reader_(file), lines_(lines), pictures_(pictures)
    {
    }

    // Reads the next page into the document; false at the end.
    bool read_page(Document &document);
    int percent() const { return reader_.percent(); }

private:
    TextParagraph &paragraph() { return block_->paragraphs.back(); }
    void start_block(const AtmPage &header);

    // text_records.cpp
    RECT pixels(const RECT &twips) const;
    void add_rule(const RECT &rule);
    void record(const std::string &tag);
    void text_record(const std::string &tag);
    void add_letter(const LETTER &letter);
    void add_hyphen(const LETTER &hyphen);
    void end_paragraph();
    void start_row(const std::vector<int> &fields);
    void end_cell_line();
    void end_cell(bool row);
    void add_mark(char16_t character);
    void add_color();
    bool take_marks(TextParagraph &paragraph);
    void note_zone(std::vector<TextMark> &marks);

    // zone_marks.cpp
    void set_marks_apart(bool endPage = false);
    void drop_marks_without_text();
    void put_marks_in();

    // drawings.cpp
    void make_picture(TextBlock &block);
    void keep_drawings(TextPage &page);
    void add_drawings();
    void keep_pale_pictures();
    void put_text_on_pictures();
    void color_shades();
    void drop_words_of_stamps();
    void add_stamps();

    AtmReader reader_;
    const Lines lines_;
    PagePictures *const pictures_;
    std::shared_ptr<const AtmPage> header_;
    std::vector<TextBlock> *page_ = nullptr;
    TextBlock *block_ = nullptr;
    TextStyle style_;
    bool lineOpen_ = false, firstWord_ = false;

    std::vector<RECT> rules_;    // ruling lines of the page
    std::vector<RECT> drawings_; // among its text
    std::vector<RECT> textsOnDrawings_;
    std::vector<RECT> stamps_;  // over it
    std::vector<Panel> shades_; // and what its text stands on

    struct MarksApart {
        int zone;     // that they stand behind; 0: before the first
        bool hasText; // that zone has, in which the marks before it stand
        bool endPage; // those behind the page are among them
        TextParagraph paragraph;
    };
    std::vector<int> colors_;     // open ones, the last one shows
    std::vector<TextMark> marks_; // for the line that comes next
    std::vector<MarksApart> marksApart_;
    int begun_ = 0; // the last zone with text and marks
    bool hasMarks_ = false;
};

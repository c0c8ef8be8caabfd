// Writes the records of an intermediate file, field by field.
//
// Many records tell the last value beside the new one, and some are only written when something changes, so the writer
// remembers what it wrote. Positions that start from the paper's edge add `left`.
#pragma once

#include <unordered_map>
#include <vector>

#include "ATMTXT/intermediate/paper.h"
#include "ATMTXT/intermediate/settings.h"
#include "ATMTXT/records.h"

namespace icf {

struct TabStop {
    enum Kind { LEFT, RIGHT, CENTRE, DECIMAL, INDENT };
    int position, kind;
};

// A new file that records go into; failures are thrown as AtmError.
class RecordFile : public Records {
public:
    explicit RecordFile(const std::string &name);
    ~RecordFile();
    RecordFile(const RecordFile &) = delete;
    RecordFile &operator=(const RecordFile &) = delete;

    void save_some() // of a long record
    {
        constexpr size_t MUCH = 1 << 16;
        if (size() > MUCH)
            save();
    }
    void close();

private:
    void save();

    std::string name_;
    uint32_t handle_ = 0;
};

class RecordWriter {
public:
    RecordWriter(const Settings &settings, RecordFile &file) : settings_(settings), file_(file) {}

    void document_header(const Paper &paper);
    void page_setup(const AtmPage &page, const Paper &paper);

    void font(int size, int number);
    void ruler(const std::vector<TabStop> &stops);
    void paragraph_format(const AtmParagraph &paragraph, int paperWidth);
    // Text to the right, and evened out, ends with its zone.
    void end_alignment();

    void character(uint16_t code);
    void tab();

    void text_box(const RECT &zone);
    // A piece of the page's image, with its frame when text stands in frames. False: it cannot be written.
    bool picture(HIMG image, int resolution, const RECT &zone, const RECT &adjusted);

    void column_definitions(const std::vector<int> &columns);
    void row_start(const std::vector<int> &rules); // around the cell of each column: sums of ATM_RULE

    int left = 0, right = 0; // of the text in the present zone

private:
    enum Alignment { LEFT, RIGHT, CENTRED, JUSTIFIED };

    void paper_size(const Paper &paper);
    void margins(int left, int top, int right, int bottom);
    void language(int outputLanguage);
    void line_spacing(int spacingClass);
    void indents(const AtmParagraph &paragraph, int paperWidth);
    void tab_table(const std::vector<TabStop> &stops);
    void extended_character(uint16_t code, uint8_t byte);
    void pixels(const IMG_INFO &info, const char *bits, const std::string &palette);
    void frame(int kind, const RECT &size, const RECT &place);

    struct Exported {
        std::string bytes;
        bool standIn; // of a character that the code set lacks
    };
    const Exported &exported(uint16_t code);

    const Settings &settings_;
    RecordFile &file_;
    int formLength_ = 0, textLength_ = 0, leftTenths_ = 0, rightTenths_ = 0, topLines_ = 0, spacing_ = 0;
    int pitch_ = 0, font_ = 0;
    int alignment_ = LEFT;
    std::unordered_map<uint16_t, Exported> exported_;
};

} // namespace icf

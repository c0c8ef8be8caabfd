// Walks over the pages of a result file and writes what each of their records means in the intermediate file.
//
// Tables are written cell by cell, or with tabs between the cells: then a row takes as many lines as its longest cell
// has, each with one line of every cell. Converters that know no tables ask for tabs.
#pragma once

#include <memory>
#include <span>
#include <type_traits>

#include "ATMTXT/intermediate/record_writer.h"
#include "ATMTXT/intermediate/result_page.h"

namespace icf {

class PageConverter {
public:
    PageConverter(const Settings &settings, RecordFile &file, const Paper &paper, const std::string &resultFile);

    void write(const ResultPage &page);
    bool picture_missing() const { return pictureMissing_; }

private:
    // How letters look from here on; a size of -1 is not known yet.
    struct Look {
        bool bold = false, italic = false, underlined = false;
        int size = -1, font = 0;
    };
    // Some records of a table: a line of a cell with the look at its start.
    struct CellLine {
        std::span<const Record> records;
        Look look;
    };
    using CellLines = std::vector<CellLine>;
    using Records = std::span<const Record>;

    void begin_page(const AtmPage &header);
    void end_page();
    void begin_zone(const Record &header);
    void end_frame();
    void set_edges(const AtmZone &zone);
    void page_edges();
    void graphic(const AtmZone &zone);

    void record(const Record &record);
    void letter(uint16_t code, bool divides);
    void line_end(const Record &record);
    void tab_stops(const Record &record);
    void copy(const Record &record);

    static void follow(Look &look, const Record &record);
    void change_look(const Look &look);
    void change_style(bool Look::*style, bool on);
    void close_styles();

    void table_in_cells(Records zone);
    void cell_start(size_t column, Records cell);
    void cells_up_to(size_t &column, int edge, Records cell);
    void table_with_tabs(Records zone);
    std::vector<CellLines> lines_of_row(Records row, Look &look) const;
    void row_with_tabs(const Record &header, const std::vector<CellLines> &cells);
    void row_ruler(const Record &header, const std::vector<CellLines> &cells, size_t line);
    void cell_widths(const Record &header);

    const Settings &settings_;
    RecordFile &file_;
    RecordWriter writer_;
    Paper paper_;
    const std::string &resultFile_;

    const AtmPage *page_ = nullptr;
    std::shared_ptr<std::remove_pointer_t<HIMG>> image_; // for its pictures
    bool imageAsked_ = false;
    AtmParagraph paragraph_;
    Look look_;
    bool anyPage_ = false, lineStart_ = true, skipTab_ = true, inTable_ = false, inFrame_ = false;
    bool pictureMissing_ = false;

    // Of the table that is being written in cells: where its columns, and the cells of the present row, end.
    std::vector<int> columns_, cellEdges_;
    size_t cell_ = 0;
};

} // namespace icf

// The two ways to write a table.

#include <algorithm>
#include <cstdlib>

#include "ATMTXT/intermediate/page_converter.h"

namespace icf {

namespace {

constexpr int SAME_EDGE = 16; // twips

bool same_edge(int a, int b) { return std::abs(a - b) <= SAME_EDGE; }

// Where the cells of a row end, from the left edge of the table.
std::vector<int> cell_edges(const Record &row)
{
    std::vector<int> edges;
    int edge = 0;
    for (size_t i = 2; i < row.fields.size(); ++i)
        edges.push_back(edge += row.fields[i]);
    return edges;
}

std::vector<int> collect_columns(std::span<const Record> table)
{
    std::vector<int> columns;
    for (const Record &record : table) {
        if (!record.is("CEL"))
            continue;
        for (const int edge : cell_edges(record)) {
            if (std::none_of(columns.begin(), columns.end(), [=](int column) { return same_edge(column, edge); }))
                columns.push_back(edge);
        }
    }
    std::sort(columns.begin(), columns.end());
    return columns;
}

bool ends_cell(const Record &record) { return record.is("NEC") || record.is("NCR"); }

std::span<const Record> cell_at(std::span<const Record> table, size_t start)
{
    const auto rest = table.subspan(start);
    return {rest.begin(), std::find_if(rest.begin(), rest.end(), ends_cell)};
}

// How most lines of a cell are aligned, as a cell tells it: left, right, centred, at the decimal point.
int alignment_of(std::span<const Record> cell)
{
    constexpr int ALIGNMENTS[] = {0, 3, 2, 4};
    std::vector<std::pair<int, int>> kinds; // and how often
    for (const Record &record : cell) {
        if (!record.is("NTB") || record.fields.size() < 3)
            continue;
        const int kind = record.fields[2];
        const auto known = std::find_if(kinds.begin(), kinds.end(), [=](const auto &k) { return k.first == kind; });
        if (known == kinds.end())
            kinds.emplace_back(kind, 1);
        else
            ++known->second;
    }
    const auto most =
        std::max_element(kinds.begin(), kinds.end(), [](const auto &a, const auto &b) { return a.second < b.second; });
    return most != kinds.end() && most->first > 0 && most->first < 4 ? ALIGNMENTS[most->first] : 0;
}

// The lines around a row's cells, for each column of the table; all of them where nobody knows.
std::vector<int> rules_of(std::span<const Record> rest, const std::vector<int> &columns)
{
    std::vector<int> rules(columns.size(), ATM_RULES_ALL);
    const auto row = std::find_if(rest.begin(), rest.end(), [](const Record &record) { return record.is("CEL"); });
    if (row == rest.end() || row + 1 == rest.end() || !row[1].is(ATM_RULES))
        return rules;
    const std::vector<int> edges = cell_edges(*row), &found = row[1].fields;
    size_t column = 0;
    for (size_t cell = 0; cell < std::min(edges.size(), found.size()); ++cell) {
        for (bool first = true, last = false; !last && column < columns.size(); first = false, ++column) {
            last = column + 1 == columns.size() || same_edge(columns[column], edges[cell]) ||
                   columns[column] > edges[cell];
            rules[column] = found[cell] & ~(first ? 0 : ATM_RULE_LEFT) & ~(last ? 0 : ATM_RULE_RIGHT);
        }
    }
    return rules;
}

} // namespace

// ---- in cells ----

void PageConverter::table_in_cells(Records zone)
{
    cellEdges_ = columns_ = collect_columns(zone);
    cell_ = 0;
    size_t rows = size_t(std::count_if(zone.begin(), zone.end(), [](const Record &r) { return r.is("CEL"); }));
    const size_t all = rows;
    size_t column = 0;
    for (size_t i = 0; i < zone.size(); ++i) {
        const Record &next = zone[i];
        const Records cell = cell_at(zone, i + 1);
        if (columns_.empty() || !(next.is("CEL") || ends_cell(next))) {
            record(next);
        } else if (next.is("CEL")) {
            if (rows == all) {
                writer_.column_definitions(columns_);
                writer_.row_start(rules_of(zone.subspan(i), columns_));
            }
            cellEdges_ = next.fields.size() > 2 ? cell_edges(next) : columns_;
            column = cell_ = 0;
            cell_start(column, cell);
        } else if (next.is("NEC")) {
            cells_up_to(column, cellEdges_[cell_], cell);
            file_.empty("HCB");
            column = std::min(column + 1, columns_.size() - 1);
            cell_ = std::min(cell_ + 1, cellEdges_.size() - 1);
            cell_start(column, cell);
        } else if (rows > 0) {
            cells_up_to(column, cellEdges_[cell_], {});
            --rows;
            file_.empty(rows ? "HCB" : "ECM");
            if (rows)
                writer_.row_start(rules_of(zone.subspan(i), columns_));
            else
                file_.empty("HNL");
        }
        if (ends_cell(next) || next.is("CEL")) {
            lineStart_ = true;
            skipTab_ = true;
        }
    }
}

void PageConverter::cell_start(size_t column, Records cell)
{
    size_t end = column;
    while (end + 1 < columns_.size() && !same_edge(columns_[end], cellEdges_[cell_]))
        ++end;
    const int columnLeft = column ? columns_[column - 1] : 0, cellLeft = cell_ ? cellEdges_[cell_ - 1] : 0;
    file_.numbers(
        "BCO", {int(column) + 1, int(end - column) + 1, 1, !same_edge(columnLeft, cellLeft), alignment_of(cell), 2, 2});
}

// The columns that a wide cell covers have cells of their own, which are empty.
void PageConverter::cells_up_to(size_t &column, int edge, Records cell)
{
    while (column + 1 < columns_.size() && !same_edge(columns_[column], edge)) {
        file_.empty("HCB");
        cell_start(++column, cell);
    }
}

// ---- with tabs ----

void PageConverter::table_with_tabs(Records zone)
{
    Look look = look_;
    for (size_t i = 0; i < zone.size(); ++i) {
        if (!zone[i].is("CEL")) {
            if (!ends_cell(zone[i]) && !zone[i].is("NTB")) {
                record(zone[i]);
                follow(look, zone[i]);
            }
            continue;
        }
        const Records rest = zone.subspan(i + 1);
        const auto end = std::find_if(rest.begin(), rest.end(), [](const Record &r) { return r.is("NCR"); });
        const Records row(rest.begin(), end);
        row_with_tabs(zone[i], lines_of_row(row, look));
        i += row.size() + (end != rest.end());
    }
    change_look(look);
}

std::vector<PageConverter::CellLines> PageConverter::lines_of_row(Records row, Look &look) const
{
    std::vector<CellLines> cells(1);
    size_t start = 0;
    Look atStart = look;
    for (size_t i = 0; i <= row.size(); ++i) {
        const bool cellEnds = i == row.size() || row[i].is("NEC");
        if (cellEnds || row[i].is("HNL")) {
            cells.back().push_back({row.subspan(start, i - start), atStart});
            start = i + 1;
            atStart = look;
            if (cellEnds && i < row.size())
                cells.emplace_back();
        } else {
            follow(look, row[i]);
        }
    }
    return cells;
}

void PageConverter::row_with_tabs(const Record &header, const std::vector<CellLines> &cells)
{
    size_t lines = 1;
    for (const CellLines &cell : cells)
        lines = std::max(lines, cell.size());
    for (size_t line = 0; line < lines; ++line) {
        row_ruler(header, cells, line);
        cell_widths(header);
        if (!settings_.isASCIITable)
            writer_.tab();
        for (const CellLines &cell : cells) {
            if (&cell != &cells.front())
                writer_.tab();
            if (line >= cell.size())
                continue;
            change_look(cell[line].look);
            skipTab_ = true;
            for (const Record &next : cell[line].records) {
                if (!next.is("NTB"))
                    record(next);
            }
        }
        file_.empty("HNL");
    }
}

void PageConverter::row_ruler(const Record &header, const std::vector<CellLines> &cells, size_t line)
{
    constexpr int CLEAR_OF_EDGE = 14;
    const std::vector<int> edges = cell_edges(header);
    std::vector<TabStop> stops;
    for (size_t c = 0; c < cells.size(); ++c) {
        const int start = c == 0 ? 0 : c <= edges.size() ? edges[c - 1] : edges.empty() ? 0 : edges.back();
        TabStop stop{start, TabStop::LEFT};
        if (line < cells[c].size()) {
            for (const Record &record : cells[c][line].records) {
                if (record.is("NTB") && record.fields.size() > 2)
                    stop = {start + record.fields[1], record.fields[2]};
            }
        }
        stops.push_back(stop);
    }
    const int shift =
        (stops.front().position < CLEAR_OF_EDGE ? CLEAR_OF_EDGE : 0) + (settings_.usePudra ? 0 : writer_.left);
    for (TabStop &stop : stops)
        stop.position += shift;
    writer_.ruler(stops);
}

// Tab stops tell where texts stand in their cells.
void PageConverter::cell_widths(const Record &header)
{
    constexpr size_t FIRST = 2;
    const std::span widths = std::span(header.fields).subspan(std::min(FIRST, header.fields.size()));
    file_.begin(ICF_CELL_WIDTHS);
    file_.number(int(widths.size()));
    for (const int width : widths)
        file_.number(width);
    file_.end();
}

} // namespace icf

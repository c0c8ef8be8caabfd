// Plays hosts that edit a page between reading and writing it, at random, and looks whether their documents hold what was read:
// each word once, and the zones in their order.
//
//   edited_pages                              known hosts, some seconds
//   edited_pages SECONDS FIRST_SEED PAGE...   others for so long, each on one of these pages; 0 seconds: one
//
// The steps of each host are told as it takes them. Words may be missing where the document shows a picture instead: one that it
// has of the page when nobody edits it, or one that the host made.
#include <chrono>
#include <cstdio>
#include <numeric>
#include <random>
#include <unistd.h>

#include "ocr.h"
#include "written_documents.h"
#include "zonetable.h"
#include "zovapi.h"

namespace {

using Clock = std::chrono::steady_clock;

class Host {
public:
    Host(uint32_t seed, const std::string &file) : random_(seed), file_(file)
    {
        std::printf("%u %s:", seed, fs::path(file).filename().c_str());
    }
    ~Host() { ZovFreeImg(page_); }

    // Answers what is wrong, or nothing.
    std::string play()
    {
        constexpr int DOCUMENTS = 3, MOST_STEPS = 4; // before each
        const bool prepared = pick(4) > 0;
        print_ = &print_of(file_, prepared);
        page_ = load(file_, prepared);
        ZovGetImgInfo(page_, &size_);
        tell(prepared ? "" : "not prepared;");
        choose_zones();
        read();
        for (int i = 0; i < DOCUMENTS; ++i) {
            for (int steps = 1 + pick(MOST_STEPS); steps > 0 && fault_.empty(); --steps)
                edit();
            if (fault_.empty())
                check_documents();
        }
        return fault_;
    }

private:
    struct Part { // what was read in a zone
        Words words;
        bool isPicture = false;
    };

    int pick(int end) { return int(random_() % uint32_t(std::max(end, 1))); }

    template <class... Values>
    void tell(const char *form, Values... values)
    {
        char text[200];
        std::snprintf(text, sizeof text, form, values...);
        std::printf(" %s", text);
        std::fflush(stdout); // the next call may not come back
    }

    void fail_if(bool isWrong, const std::string &fault)
    {
        if (isWrong && fault_.empty())
            fault_ = fault;
    }

    int zones() const
    {
        int32_t count = 0;
        ZovGetZoneCount(page_, &count);
        return count;
    }

    ZONE zone(int index) const
    {
        ZONE zone{};
        ZovGetZoneInfo(page_, &zone, index);
        return zone;
    }

    std::vector<RECT> text_zones() const
    {
        std::vector<RECT> rects;
        for (int i = 0; i < zones(); ++i)
            if (!is_picture(zone(i)))
                rects.push_back(zone(i).rect);
        return rects;
    }

    RECT on_page(const RECT &rect) const { return Intersect(rect, {0, 0, size_.width, size_.height}); }

    // ---- reading ----

    void add_zone(const RECT &rect)
    {
        constexpr int ENGINES[] = {RM_AUTO, RM_AUTO, RM_PLUS2W, RM_PLUS3W}, AROUND = 6; // pixels
        ZONE zone{};
        zone.rect = on_page(Widened(rect, AROUND));
        zone.rm = ENGINES[pick(4)];
        zone.type = ZONE_TEXT;
        tell("wants [%d,%d,%d,%d] by %d;", zone.rect.left, zone.rect.top, zone.rect.right, zone.rect.bottom, zone.rm);
        ZovInsertZone(page_, &zone, zones());
    }

    // The whole page, a part of it, or some lines, as the fields of a form.
    void choose_zones()
    {
        constexpr RECT EMPTY_CORNER = {0, 0, 40, 40};
        const int way = pick(4);
        if (way < 2) {
            ZovLocateZones(page_, nullptr);
            tell("finds %d zones;", zones());
            for (int more = way == 0 ? 0 : pick(zones()); more > 0; --more) {
                const int index = pick(zones());
                tell("leaves out %d;", index);
                ZovDeleteZone(page_, index);
            }
            return;
        }
        std::set<int> lines;
        for (int more = way == 2 ? 1 : 2 + pick(4); more > 0; --more)
            lines.insert(pick(int(print_->lines.size())));
        for (const int line : lines)
            add_zone(print_->lines.at(size_t(line)));
        if (way == 3)
            add_zone(EMPTY_CORNER);
    }

    void read()
    {
        const ZOVERR code = ZovRecognize(page_, ".");
        tell("reads: %u;", code);
        ZovSaveZones(page_, (folder + "first.zones").c_str());
        take_parts();
        Words wanted; // without those of stamps, which are taken off the page
        std::ranges::copy_if(print_->words, std::back_inserter(wanted), [&, zones = text_zones()](const Word &word) {
            return is_on(word, zones) && !is_on(word, print_->inPictures);
        });
        constexpr size_t FIELD = 10; // letters: a number alone may be beyond an engine
        fail_if(letters_in(wanted) >= FIELD && 2 * letters_read() < letters_in(wanted), "text was not read");
    }

    // As the letters tell.
    void take_parts()
    {
        parts_.assign(size_t(zones()), {});
        for (int i = 0; i < zones(); ++i)
            parts_[size_t(i)].isPicture = is_picture(zone(i));
        for (const Word &word : read_words(page_))
            if (!parts_.empty())
                parts_[std::min(size_t(word.zone), parts_.size() - 1)].words.push_back(word);
    }

    size_t letters_read() const
    {
        return std::accumulate(parts_.begin(), parts_.end(), size_t(0),
                               [](size_t sum, const Part &part) { return sum + letters_in(part.words); });
    }

    // ---- steps between reading and writing ----

    void edit()
    {
        using Step = void (Host::*)();
        constexpr Step STEPS[] = {&Host::insert_zone, &Host::insert_zone,    &Host::delete_zone,  &Host::move_zone,
                                  &Host::retype_zone, &Host::add_rect,       &Host::load_zones,   &Host::replace_zones,
                                  &Host::join_cells,  &Host::join_cells,     &Host::split_cells,  &Host::move_border,
                                  &Host::sort_cells,  &Host::walk_columns,   &Host::walk_columns, &Host::draw_table,
                                  &Host::put_letters, &Host::correct_letter, &Host::locate_table, &Host::read};
        const Step step = STEPS[pick(int(std::size(STEPS)))];
        if (zones() > 0 || step == &Host::insert_zone)
            (this->*step)();
    }

    static constexpr int SMALL = 30; // pixels

    RECT small_rect()
    {
        const int left = pick(size_.width - SMALL), top = pick(size_.height - SMALL);
        return {left, top, left + SMALL, top + SMALL};
    }

    void insert_zone()
    {
        constexpr char TYPES[] = {ZONE_TEXT, ZONE_PICTURE, ZONE_PICTURE, ZONE_TABLE};
        ZONE zone{};
        zone.rect = small_rect();
        zone.type = TYPES[pick(4)];
        const int index = pick(zones() + 1);
        tell("inserts %c at %d;", zone.type, index);
        ZovInsertZone(page_, &zone, index);
        parts_.insert(parts_.begin() + index, {{}, is_picture(zone)});
        follow_zones(); // it may hold a word of a zone that was deleted
    }

    // Its text stays, with the next zone that is no picture, or with the last one.
    void delete_zone()
    {
        const auto isText = [](const Part &part) { return !part.isPicture; };
        const auto gone = parts_.begin() + pick(zones());
        const auto next = std::find_if(gone + 1, parts_.end(), isText);
        const auto last = std::find_if(std::reverse_iterator(gone), parts_.rend(), isText);
        Part *const heir = next != parts_.end() ? &*next : last != parts_.rend() ? &*last : nullptr;
        if ((gone->isPicture && !gone->words.empty()) || !heir || heir->words.empty()) // which may lie below a picture
            return;
        const Words words = gone->words;
        heir->words.insert(next != parts_.end() ? heir->words.begin() : heir->words.end(), words.begin(), words.end());
        tell("deletes %d;", int(gone - parts_.begin()));
        ZovDeleteZone(page_, int(gone - parts_.begin()));
        parts_.erase(gone);
        if (std::ranges::any_of(words, [zones = text_zones()](const Word &word) { return is_on(word, zones); }))
            follow_zones(); // into those that hold it as well
    }

    void move_zone()
    {
        const int index = pick(zones()), by = pick(20) - 10;
        const Part &part = parts_[size_t(index)];
        if (part.isPicture && !part.words.empty()) // its edges would cut letters
            return;
        ZONE moved = zone(index);
        const RECT &rect = moved.rect;
        moved.rect = on_page({rect.left + by, rect.top - by, rect.right + 2 * by, rect.bottom});
        tell("moves %d by %d;", index, by);
        ZovUpdateZone(page_, &moved, index);
    }

    void retype_zone()
    {
        constexpr char TYPES[] = {ZONE_TEXT, ZONE_PICTURE, ZONE_TABLE};
        const int index = pick(zones());
        ZONE changed = zone(index);
        changed.type = TYPES[pick(3)];
        tell("makes %d a %c;", index, changed.type);
        ZovUpdateZone(page_, &changed, index);
        follow_zones(); // a picture holds no text of zones that were deleted beside it
    }

    void add_rect()
    {
        const int index = pick(zones());
        const RECT rect = small_rect();
        int end = index + 1;
        while (end < zones() && zone(end).seq == zone(index).seq)
            ++end;
        tell("adds to %d;", index);
        ZoneAddRect(page_, &rect, index);
        parts_.insert(parts_.begin() + end, {{}, parts_[size_t(index)].isPicture});
        follow_zones();
    }

    void load_zones()
    {
        const int before = zones();
        const std::string file = folder + "page.zones";
        tell("saves and loads its zones;");
        ZovSaveZones(page_, file.c_str());
        ZovLoadZones(page_, file.c_str());
        fail_if(zones() != before, "zones are lost");
        follow_zones();
    }

    // By those that the page had when it was read, or by new ones. Where these hold more than was read, they are read.
    void replace_zones()
    {
        const bool areNew = pick(2), isRead = letters_read() >= letters_in(print_->words);
        tell(areNew ? "finds its zones again;" : "loads its first zones;");
        if (areNew)
            ZovLocateZones(page_, nullptr);
        else
            ZovLoadZones(page_, (folder + "first.zones").c_str());
        areNew && !isRead ? read() : follow_zones();
    }

    // Text goes where it lies when all zones are new, but not into the zone of a stamp over it.
    void follow_zones()
    {
        std::vector<RECT> zones = text_zones();
        std::erase_if(zones, [&](const RECT &zone) {
            return std::ranges::any_of(print_->inPictures, [&](const RECT &shown) { return Contains(zone, shown); });
        });
        Words visible;
        for (const Part &part : parts_)
            std::ranges::copy_if(part.words, std::back_inserter(visible),
                                 [&](const Word &word) { return is_on(word, zones); });
        take_parts();
        std::string now;
        for (const Part &part : parts_)
            for (const Word &word : part.words)
                now += part.isPicture ? "" : word.text + ' ';
        fail_if(Difference(visible, now).lacks(), "text went into a picture");
    }

    struct Table {
        int zone = -1;
        int32_t cells = 0;
    };

    // One with several cells; without any when there is none.
    Table pick_table()
    {
        std::vector<Table> tables;
        for (Table table{0}; table.zone < zones(); ++table.zone)
            if (zone(table.zone).type == ZONE_TABLE && TableGetCellNumber(page_, table.zone, &table.cells) == ZOV_OK &&
                table.cells > 1)
                tables.push_back(table);
        return tables.empty() ? Table() : tables[size_t(pick(int(tables.size())))];
    }

    RECT cell(int table, int index) const
    {
        CELL_INFO cell{};
        TableGetCellInfo(page_, table, index, &cell);
        return cell.rect;
    }

    void join_cells()
    {
        const auto [table, cells] = pick_table();
        if (!cells)
            return;
        const int first = pick(cells - 1);
        const RECT both = Widened(Hull(cell(table, first), cell(table, first + 1)), -1);
        tell("joins cells %d and %d of %d;", first, first + 1, table);
        TableSelectCells(page_, table, &both);
        TableMergeCells(page_, table);
    }

    void split_cells()
    {
        const auto [table, cells] = pick_table();
        if (!cells)
            return;
        const bool down = pick(2);
        const POINT middle = middle_of(cell(table, pick(cells)));
        const int position = down ? middle.x : middle.y;
        tell("cuts cells of %d at %c %d;", table, down ? 'x' : 'y', position);
        TableSplitCells(page_, table, down, position, 0, 0);
    }

    void move_border()
    {
        const auto [table, cells] = pick_table();
        if (!cells)
            return;
        const int index = pick(cells), side = 1 + pick(4), by = pick(20) - 10;
        int32_t position = 0, start = 0, end = 0, least = 0, most = 0;
        tell("moves border %d of cell %d of %d;", side, index, table);
        TableDragBorder(page_, table, index, side, &position, &start, &end, &least, &most);
        TableMoveBorder(page_, table, index, side, std::clamp(position + by, least, std::max(least, most)));
    }

    void sort_cells()
    {
        const auto [table, cells] = pick_table();
        if (!cells)
            return;
        tell("sorts the cells of %d;", table);
        TableSortCells(page_, table);
    }

    // To the end, or no further than the first line.
    void walk_columns()
    {
        const auto [table, cells] = pick_table();
        if (!cells)
            return;
        int lines = pick(2) ? 1 : cells;
        tell("walks %d column lines of %d;", lines, table);
        TableStartNextVSplitter(page_, table);
        for (int32_t x = 0, start = 0, end = 0;
             lines > 0 && TableGetNextVSplitter(page_, table, &x, &start, &end) == ZOV_OK;)
            --lines;
    }

    // Of two cells.
    void draw_table()
    {
        const int index = pick(zones());
        CELL_INFO left{}, right{};
        left.rect = right.rect = zone(index).rect;
        left.rect.right = right.rect.left = middle_of(left.rect).x;
        tell("draws two cells in %d;", index);
        TableDeleteTableInfo(page_, index);
        TableInsertCell(page_, index, &left);
        TableInsertCell(page_, index, &right);
        TableSortCells(page_, index);
    }

    void locate_table()
    {
        const int index = pick(zones());
        if (parts_[size_t(index)].isPicture)
            return;
        tell("looks for a table in %d;", index);
        ZovLocateTable(page_, index, pick(2));
    }

    std::vector<LETTER> letters() const
    {
        LETTER *letters = nullptr;
        int32_t count = 0;
        ZovGetLetters(page_, &letters, &count);
        const std::vector<LETTER> copy(letters, letters + count);
        ZovFreeLetters(page_, letters);
        return copy;
    }

    void put_letters()
    {
        const std::vector<LETTER> same = letters();
        tell("puts its letters back;");
        ZovPutLetters(page_, same.data(), int32_t(same.size()));
    }

    // Into an x, or two.
    void correct_letter()
    {
        std::vector<LETTER> corrected = letters();
        const size_t at = size_t(pick(int(corrected.size())));
        const bool isTwice = pick(2);
        if (corrected.empty() || corrected[at].code >= 0x80 || !std::isalnum(corrected[at].code))
            return;
        const char old = char(corrected[at].code);
        corrected[at].code = 'x';
        const RECT box = box_of(corrected[at]);
        tell("makes letter %d %s;", int(at), isTwice ? "two" : "an x");
        if (isTwice) {
            corrected.insert(corrected.begin() + long(at), LETTER(corrected[at]));
            corrected[at].ends = 0;
            corrected[at + 1].spaces = 0;
        }
        ZovPutLetters(page_, corrected.data(), int32_t(corrected.size()));
        for (Part &part : parts_)
            for (Word &word : part.words)
                if (const size_t place = word.text.find(old); place != word.text.npos && Contains(word.place, box)) {
                    word.text.replace(place, 1, isTwice ? "xx" : "x");
                    return;
                }
        fail_if(true, "a letter is in no word");
    }

    // ---- documents ----

    void check_documents()
    {
        constexpr int AROUND = 3; // heights of a picture: words may belong to it, as those around a chart
        Words expected;
        std::vector<RECT> pictures = print_->inPictures;
        for (size_t i = 0; i < parts_.size(); ++i) {
            const RECT rect = zone(int(i)).rect;
            if (parts_[i].isPicture) {
                pictures.push_back(Widened(rect, AROUND * Height(rect)));
                continue;
            }
            if (Width(rect) <= SMALL && Height(rect) <= SMALL) // it cuts letters, whose scraps may be shown as they are
                pictures.push_back(rect);
            for (Word &word : parts_[i].words)
                word.zone = int(i);
            expected.insert(expected.end(), parts_[i].words.begin(), parts_[i].words.end());
        }
        if (const ZOVERR code = write_result(page_); code != ZOV_OK)
            return fail_if(!expected.empty(), "the page is not written: " + std::to_string(code));
        for (const Format &format : FORMATS) {
            const std::string document = check(format, expected, pictures);
            for (int i = 0; i < zones() && format.name == ROWS; ++i)
                fail_if(!has_rows(rows_of(i), document), "the rows of " + std::to_string(i) + " are torn or mixed");
        }
    }

    // Answers the text of the document.
    std::string check(const Format &format, const Words &expected, const std::vector<RECT> &pictures)
    {
        ZOVERR code = ZOV_OK;
        const std::string document = write_document(format, code);
        const Difference difference(expected, document, format.look == WITH_PICTURES ? pictures : std::vector<RECT>());
        const std::string name = format.name, words = difference.text();
        fail_if(code != ZOV_OK, name + " fails: " + std::to_string(code));
        fail_if(difference.lacks(), name + " lacks words:" + words);
        fail_if(difference.repeats(), name + " repeats words:" + words);
        fail_if(format.look == AS_READ && !is_in_order(expected, document), name + " has them in another order");
        return document;
    }

    // What stands in each row of a table, by the places of its cells; nothing where words lie between them. A cell across the whole
    // table may keep its lines.
    std::vector<std::string> rows_of(int table) const
    {
        constexpr int BEYOND = 3; // pixels
        int32_t count = 0;
        if (zone(table).type == ZONE_TABLE)
            TableGetCellNumber(page_, table, &count);
        std::vector<RECT> cells;
        for (int32_t i = 0; i < count; ++i)
            cells.push_back(cell(table, i));
        std::ranges::sort(cells, {}, &RECT::left);
        std::map<int, std::string>
            rows; // by the top of the first cell: a border may have been moved for some cells only
        for (const Word &word : parts_[size_t(table)].words) {
            const auto own = std::ranges::find_if(
                cells, [&](const RECT &cell) { return Contains(Widened(cell, BEYOND), word.place); });
            if (own == cells.end())
                return {};
            if (Width(*own) == Width(zone(table).rect))
                continue;
            const int middle = middle_of(*own).y;
            rows[std::ranges::find_if(cells, [=](const RECT &cell) {
                     return cell.top <= middle && middle < cell.bottom;
                 })->top] += word.text;
        }
        std::vector<std::string> texts;
        for (const auto &[top, text] : rows)
            texts.push_back(text);
        return texts;
    }

    std::mt19937 random_;
    const std::string file_;
    const Print *print_ = nullptr;
    HIMG page_ = nullptr;
    IMG_INFO size_{};
    std::vector<Part> parts_; // by zone
    std::string fault_;
};

struct Choice {
    uint32_t seed;
    std::string page;
};

// Each of them once had a document with a fault.
std::vector<Choice> known_hosts()
{
    std::vector<Choice> hosts = {{1, "bill-telephone.tif"},
                                 {3, "form-filled.tif"},
                                 {9, "bill-telephone.tif"},
                                 {14, "invoice-grid.tif"},
                                 {18, "wages-spaced.tif"},
                                 {19, "recipe-cards.tif"},
                                 {21, "bill-telephone.tif"},
                                 {26, "recipe-cards.tif"},
                                 {81, "bill-telephone.tif"},
                                 {119, "poster-grey.png"},
                                 {13, "form-filled.tif"},
                                 {10, "balance-sheet.tif"},
                                 {16, "recipe-cards.tif"},
                                 {17, "timetable-lessons.tif"},
                                 {20, "balance-sheet.tif"},
                                 {22, "chart.tif"},
                                 {24, "invoice-grid.tif"},
                                 {27, "timetable-lessons.tif"},
                                 {33, "form-filled.tif"},
                                 {37, "timetable-lessons.tif"},
                                 {43, "form-filled.tif"},
                                 {75, "newsletter-parish.tif"},
                                 {95, "newsletter-parish.tif"},
                                 {101, "bill-telephone.tif"},
                                 {118, "wages-spaced.tif"},
                                 {155, "newsletter-parish.tif"},
                                 {700388, "letter-invitation-stamped.png"},
                                 {1100218, "redacted-grey.png"},
                                 {3100848, "programme.tif"},
                                 {3100838, "news-side.tif"},
                                 {1100876, "letter-invitation-stamped.png"},
                                 {8000038, "letter-invitation-stamped.png"},
                                 {2100376, "form-boxes.tif"},
                                 {2101175, "newsletter-company.tif"},
                                 {72000240, "brochure-bank.tif"},
                                 {73000907, "form-boxes.tif"},
                                 {53000661, "letter-invitation-stamped.png"}};
#ifdef __SANITIZE_ADDRESS__ // which takes six times as long
    hosts.resize(10);
#endif
    for (Choice &host : hosts)
        host.page = QV_PAGES "/" + host.page;
    return hosts;
}

bool play(const Choice &host)
{
    const std::string fault = Host(host.seed, fs::absolute(host.page)).play();
    std::printf(" %s\n", fault.empty() ? "ok" : ("FAULT: " + fault).c_str());
    return fault.empty();
}

} // namespace

int main(int count, char **arguments)
{
    folder = fs::temp_directory_path() / ("edited-pages-" + std::to_string(getpid())) / "";
    fs::create_directories(folder);
    ZovInit(0);
    int faults = 0;
    if (count > 3) {
        const auto end = Clock::now() + std::chrono::seconds(std::atol(arguments[1]));
        uint32_t seed = uint32_t(std::atol(arguments[2]));
        do
            faults += !play({seed, arguments[3 + seed % uint32_t(count - 3)]});
        while (++seed, Clock::now() < end);
    } else {
        for (const Choice &host : known_hosts())
            faults += !play(host);
    }
    std::printf("%d faults\n", faults);
    ZovQuit();
    if (faults > 0)
        std::printf("The last documents: %s\n", folder.c_str());
    else
        fs::remove_all(folder);
    return faults != 0;
}

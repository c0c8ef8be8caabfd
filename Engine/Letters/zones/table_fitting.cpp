/*
 * Makes room for a new table among the zones and letters of a page. Letters are grouped into
 * texts; a text away from the table is taken over as it is, one that the table overlaps is cut
 * into the parts around it, and its letters that lie in no part go to the table. This happens on a
 * copy of the letters and a new list of zones. Only replace() writes to the image, so giving up
 * halfway leaves the page as it was. Letters name their zone by index, so whatever moves a zone
 * renumbers its letters too.
 */
#include "Letters/zones/table_fitting.h"

#include <algorithm>

#include "Ground/stop_point.h"
#include "Letters/zones/letter_box.h"
#include "img.h"

namespace letters {

namespace {

bool ends_line(const LETTER &letter) { return letter.ends & (LETTER_END_LINE | LETTER_END_ZONE); }

// One text: zones that follow each other with one sequence number.
struct Text {
    // Half open: endZone is one past the last zone.
    int firstZone, endZone;
    RECT rect;
    // Indices into the page's letters, in the order of the page.
    std::vector<int> letters;
};

struct Part {
    RECT rect;
    std::vector<int> letters = {};
};

std::vector<Text> read_texts(const CImage &image, const LETTER *letters, int count)
{
    std::vector<Text> texts;
    std::vector<int> ofZone;
    for (int i = 0; i < image.ZoneCount(); ++i) {
        const CZone &zone = image.Zone(i);
        // Only neighbours are joined: the numbers 0 0 1 0 give three texts. At the first zone the
        // empty list keeps Zone(i - 1) from being asked for.
        if (texts.empty() || zone.seq != image.Zone(i - 1).seq)
            texts.push_back({i, i, zone.rect, {}});
        texts.back().rect = Bounds(texts.back().rect, zone.rect);
        texts.back().endZone = i + 1;
        ofZone.push_back(int(texts.size()) - 1);
    }
    for (int i = 0; i < count; ++i)
        if (letters[i].zone < ofZone.size())
            texts[size_t(ofZone[letters[i].zone])].letters.push_back(i);
    return texts;
}

class Clearing {
public:
    Clearing(const LETTER *letters, const Text &text, const RECT &table) : letters_(letters), text_(text), table_(table)
    {
    }

    // The room around the table as far as the text leaves it. False where text stands on both sides of its rows.
    bool measure(RECT &room) const
    {
        // The start values stand for no text on that side.
        int before = -1, behind = INT32_MAX;
        for (const int i : text_.letters) {
            const RECT r = box(letters_[i]);
            if (r.top >= table_.bottom || r.bottom <= table_.top)
                continue;
            if (r.left < table_.left)
                before = std::max(before, r.right);
            if (r.right > table_.right)
                behind = std::min(behind, r.left);
        }
        if (before >= 0 && behind != INT32_MAX)
            return false;
        // The room reaches as far as the text but never cuts into the table. With the table's left
        // edge at 100, text ending at 80 puts the room's edge at 80, and text ending at 110 leaves
        // it at 100. A side without text stays open.
        room = {before < 0 ? INT32_MIN : std::min(before, table_.left), INT32_MIN,
                behind == INT32_MAX ? INT32_MAX : std::max(behind, table_.right), INT32_MAX};
        measure_lines(room);
        return true;
    }

private:
    // Needs the room's left and right, as only letters between them make a line count. The whole
    // line then sets the edge: with the table's top at 500, a line above it that ends at 480 puts
    // the room's top at 480, one that reaches down to 510 leaves it at 500. Without such a line
    // the edge stays open.
    void measure_lines(RECT &room) const
    {
        int above = INT32_MIN, below = INT32_MAX;
        const std::vector<int> &letters = text_.letters;
        for (size_t start = 0, end; start < letters.size(); start = end) {
            RECT line = box(letters_[letters[start]]);
            bool over = false, under = false;
            for (end = start; end < letters.size();) {
                const RECT r = box(letters_[letters[end]]);
                line = Bounds(line, r);
                if (r.right > room.left && r.left < room.right) {
                    over |= r.top < table_.top;
                    under |= r.bottom > table_.bottom;
                }
                // The letter with the mark still belongs to this line, so end steps past it first.
                if (ends_line(letters_[letters[end++]]))
                    break;
            }
            if (over)
                above = std::max(above, line.bottom);
            if (under)
                below = std::min(below, line.top);
        }
        if (above != INT32_MIN)
            room.top = std::min(above, table_.top);
        if (below != INT32_MAX)
            room.bottom = std::max(below, table_.bottom);
    }

    const LETTER *letters_;
    const Text &text_;
    const RECT &table_;
};

// What is left of a rectangle around the room: above, left, right, below.
std::vector<Part> parts_around(const RECT &r, const RECT &room)
{
    if (!Overlap(r, room))
        return {{r}};
    // Above and below take the full width, left and right only the rows of the room, so the parts
    // do not overlap. A zone with rows 0 to 1000 and a room open at both sides from 480 to 720
    // leaves 0 to 480 and 720 to 1000. shrink() and add_parts() rely on the order from top to
    // bottom.
    const int top = std::max(r.top, room.top), bottom = std::min(r.bottom, room.bottom);
    std::vector<Part> parts;
    for (const RECT &part : {RECT{r.left, r.top, r.right, room.top}, RECT{r.left, top, room.left, bottom},
                             RECT{room.right, top, r.right, bottom}, RECT{r.left, room.bottom, r.right, r.bottom}})
        if (!Empty(part))
            parts.push_back({part});
    return parts;
}

// Good for one fit(), which moves the table and the new zones away at its end.
class TableFitter {
public:
    TableFitter(CImage &image, CZone &table) : image_(image), table_(table)
    {
        int32_t count = 0;
        const LETTER *letters = image.GetText(&count);
        letters_.assign(letters, letters + count);
    }

    bool fit()
    {
        for (const Text &text : read_texts(image_, letters_.data(), int(letters_.size()))) {
            stop_point();
            if (!Overlap(text.rect, table_.rect))
                keep(text);
            else if (!cut(text))
                return false;
        }
        table_.seq = zones_.empty() ? 0 : zones_.back().seq + 1;
        // Only now is the table's index known, as it comes behind the zones of all texts.
        for (const int i : inTable_)
            letters_[size_t(i)].zone = uint16_t(zones_.size());
        zones_.push_back(std::move(table_));
        replace();
        return true;
    }

private:
    // Letters shift by as many places as their zones: when zone 3 becomes zone 5, its letters go
    // up by 2. The shift is negative where earlier cuts left fewer zones than they found.
    void keep(const Text &text)
    {
        ++seq_;
        const int shift = int(zones_.size()) - text.firstZone;
        for (int i = text.firstZone; i < text.endZone; ++i) {
            zones_.push_back(image_.Zone(i));
            zones_.back().seq = seq_;
        }
        for (const int i : text.letters)
            letters_[size_t(i)].zone = uint16_t(letters_[size_t(i)].zone + shift);
    }

    bool cut(const Text &text)
    {
        const CZone &first = image_.Zone(text.firstZone);
        RECT room;
        if (first.zflags & ZONE_KEPT || !Clearing(letters_.data(), text, table_.rect).measure(room))
            return false;
        // The table takes its settings from the first text that it cuts. The assignment overwrites
        // its cells and rectangle, so both are saved before and put back after. The table must
        // come with cells.
        if (!hasSettings_) {
            std::unique_ptr<CTable> cells(new CTable(*table_.Table()));
            const RECT rect = table_.rect;
            table_ = first;
            table_.rect = rect;
            table_.type = ZONE_TABLE;
            table_.SetTable(std::move(cells));
            hasSettings_ = true;
        }
        std::vector<Part> parts;
        for (int i = text.firstZone; i < text.endZone; ++i) {
            std::vector<Part> around = parts_around(image_.Zone(i).rect, room);
            if (around.size() == 4)
                return false;
            std::move(around.begin(), around.end(), std::back_inserter(parts));
        }
        // The order matters: letters are matched against the full parts, then the parts close in
        // on their letters, and then those with letters become zones.
        share_letters(text, parts);
        shrink(parts);
        add_parts(first, parts);
        return true;
    }

    // Behind the last letter of a line. One without an end lasts until the text goes back.
    size_t line_end(const Text &text, size_t start) const
    {
        size_t end = start + 1;
        for (; end < text.letters.size(); ++end) {
            // A letter wholly to the left of the one before it starts a new line even without a
            // mark: one at 100, 20 wide, after one at 900.
            const LETTER &before = letters_[size_t(text.letters[end - 1])], &l = letters_[size_t(text.letters[end])];
            if (ends_line(before) || l.left + l.width < before.left)
                break;
        }
        return end;
    }

    // A line that a cut runs through stays whole, whatever the height of its letters.
    void share_letters(const Text &text, std::vector<Part> &parts)
    {
        // Kept from line to line, so that a change of part between two lines is marked as well.
        int before = -1;
        size_t partBefore = 0;
        for (size_t start = 0, end; start < text.letters.size(); start = end) {
            end = line_end(text, start);
            // The whole line is looked up at the mean of its letters' middles: 110 and 114 give
            // 112. One by one, tall and small letters next to a cut could land in different parts.
            int64_t middles = 0;
            for (size_t k = start; k < end; ++k)
                middles += letters_[size_t(text.letters[k])].top + letters_[size_t(text.letters[k])].height / 2;
            const int y = int(middles / int64_t(end - start));
            for (size_t k = start; k < end; ++k) {
                const int i = text.letters[k];
                const size_t part = part_at(parts, letters_[size_t(i)].left + letters_[size_t(i)].width / 2, y);
                (part < parts.size() ? parts[part].letters : inTable_).push_back(i);
                if (before >= 0 && part != partBefore)
                    letters_[size_t(before)].ends |= LETTER_END_LINE;
                before = i;
                partBefore = part;
            }
        }
    }

    // Gives parts.size() where no part holds the point, which share_letters() takes as the table.
    // A point right on an edge is in no part.
    static size_t part_at(const std::vector<Part> &parts, int x, int y)
    {
        const auto holds = [=](const Part &part) {
            return part.rect.left < x && x < part.rect.right && part.rect.top < y && y < part.rect.bottom;
        };
        return size_t(std::find_if(parts.begin(), parts.end(), holds) - parts.begin());
    }

    // Parts that go on with each other keep touching.
    void shrink(std::vector<Part> &parts) const
    {
        for (size_t k = 0; k < parts.size(); ++k) {
            Part &part = parts[k];
            if (part.letters.empty())
                continue;
            RECT ink = box(letters_[size_t(part.letters.front())]);
            for (const int i : part.letters)
                ink = Bounds(ink, box(letters_[size_t(i)]));
            // Letters can stick out of their part, since the mean height of the line placed them.
            // The zone must not grow with them.
            ink = Intersect(ink, part.rect);
            if (Empty(ink))
                continue;
            part.rect.left = ink.left;
            part.rect.right = ink.right;
            // Top and bottom close in only where the neighbouring part has no letters. Otherwise
            // add_parts() would see a gap between parts that touch and give one text two sequence
            // numbers.
            if (k == 0 || parts[k - 1].letters.empty())
                part.rect.top = ink.top;
            if (k + 1 == parts.size() || parts[k + 1].letters.empty())
                part.rect.bottom = ink.bottom;
        }
    }

    void add_parts(const CZone &first, const std::vector<Part> &parts)
    {
        bool any = false;
        int bottom = 0;
        for (const Part &part : parts) {
            if (part.letters.empty())
                continue;
            // A part that begins where the last one with letters ended goes on with its number.
            // With text left of the table, the parts above, left and below touch and share one;
            // with a gap from 480 to 720 the lower part gets the next.
            seq_ += !any || part.rect.top != bottom;
            any = true;
            bottom = part.rect.bottom;
            for (const int i : part.letters)
                letters_[size_t(i)].zone = uint16_t(zones_.size());
            // Settings come from the first zone of the text, whichever of its zones the part was
            // cut from.
            CZone &zone = zones_.emplace_back(first);
            zone.rect = part.rect;
            zone.seq = seq_;
            zone.SetTable(nullptr);
        }
    }

    // Room first: nothing fails once something has changed.
    void replace()
    {
        const int before = image_.ZoneCount(), wanted = int(zones_.size());
        // The added zones are placeholders, which the last loop overwrites.
        while (image_.ZoneCount() < wanted)
            if (!image_.InsertZone(image_.ZoneCount(), &zones_.front())) {
                // Placeholders were added at the end, so deleting at the old count removes just
                // them.
                while (image_.ZoneCount() > before)
                    image_.DeleteZone(before);
                throw ZOV_NO_MEMORY;
            }
        while (image_.ZoneCount() > wanted)
            image_.DeleteZone(wanted);
        // Letters are written after zones were added or deleted, so that the numbers set here are
        // the ones that last. The text must still have as many letters as were copied at the
        // start.
        int32_t count = 0;
        LETTER *letters = image_.GetText(&count);
        std::copy(letters_.begin(), letters_.end(), letters);
        for (size_t i = 0; i < zones_.size(); ++i)
            image_.Zone(int(i)) = std::move(zones_[i]);
    }

    CImage &image_;
    CZone &table_;
    std::vector<LETTER> letters_;
    std::vector<CZone> zones_;
    // Letters that wait for the table's zone number.
    std::vector<int> inTable_;
    bool hasSettings_ = false;
    // The last number given, so the first text gets 0.
    int seq_ = -1;
};

} // namespace

// After success the caller's table has been moved into the image and must not be used as a table
// any more.
bool fit_table(CImage &image, CZone &table) { return TableFitter(image, table).fit(); }

} // namespace letters

// Text stays in its zone. Where that has lost a part of its place, another zone may hold it now; the text of a zone that is gone and
// lies in no other stays between those of its neighbours.
#include "OCRMGR/zones/text_in_zones.h"

#include <algorithm>
#include <cstring>
#include <optional>

#include "Ground/guard.h"
#include "IMG/page_memory.h"
#include "OCRMGR/reading/page_job.h"
#include "ocr.h"
#include "rects.h"
#include "stamps_over_print.h"

// The text of a page and its zones, as they were before the host began to edit these.
struct TextBeforeEdits {
    std::vector<CZone> zones;
    std::vector<LETTER> letters;
    std::vector<LETTER> placed; // in the zones as they are after the last edit
    bool isInEdit = false;
};

namespace {

using Letters = std::vector<LETTER>;

constexpr int32_t GONE = -1;

Letters letters_of(const CImage &page)
{
    int32_t count = 0;
    const LETTER *const letters = page.GetText(&count);
    return letters ? Letters(letters, letters + count) : Letters();
}

bool same(const Letters &a, const Letters &b)
{
    return a.size() == b.size() && std::memcmp(a.data(), b.data(), a.size() * sizeof(LETTER)) == 0;
}

std::vector<CZone> zones_of(const CImage &page)
{
    std::vector<CZone> zones;
    for (int32_t i = 0; i < page.ZoneCount(); ++i)
        zones.push_back(page.Zone(i));
    return zones;
}

// 1 for the same place, 0 for places apart.
double likeness(const RECT &a, const RECT &b)
{
    return double(Area(Intersect(a, b))) / double(std::max<int64_t>(Area(Hull(a, b)), 1));
}

// What has become of each zone, by number.
std::vector<int32_t> find_successors(const CImage &page, const std::vector<CZone> &before)
{
    constexpr double LEAST = .25;
    std::vector<int32_t> successors(before.size(), GONE);
    std::vector<bool> isSame(size_t(page.ZoneCount()));
    for (size_t i = 0; i < before.size(); ++i)
        for (int32_t now = 0; now < page.ZoneCount() && successors[i] == GONE; ++now)
            if (!isSame[size_t(now)] && SameRect(page.Zone(now).rect, before[i].rect) &&
                page.Zone(now).type == before[i].type) {
                successors[i] = now;
                isSame[size_t(now)] = true;
            }
    for (size_t i = 0; i < before.size(); ++i) {
        if (successors[i] != GONE)
            continue;
        double most = LEAST;
        for (int32_t now = 0; now < page.ZoneCount(); ++now)
            if (const double own = likeness(page.Zone(now).rect, before[i].rect); own > most && !isSame[size_t(now)]) {
                successors[i] = now;
                most = own;
            }
    }
    return successors;
}

// Edges of the table do not count: it may have grown.
bool have_same_cells(const CZone &a, const CZone &b)
{
    if (!a.Table() || !b.Table())
        return !a.Table() && !b.Table();
    const auto edges = [](const CZone &zone) {
        std::vector<int32_t> edges;
        for (const CELL_INFO &cell : zone.Table()->Cells()) {
            const auto [left, top, right, bottom] = cell.rect;
            edges.push_back(left > 0 ? zone.rect.left + left : GONE);
            edges.push_back(top > 0 ? zone.rect.top + top : GONE);
            edges.push_back(right < Width(zone.rect) ? zone.rect.left + right : GONE);
            edges.push_back(bottom < Height(zone.rect) ? zone.rect.top + bottom : GONE);
        }
        return edges;
    };
    return edges(a) == edges(b);
}

// Takes the page's array of letters away while others are sorted on the page. The host may hold it.
class LettersAside {
public:
    explicit LettersAside(CImage &page) : page_(page), letters_(page.Detach(&count_)) {}
    ~LettersAside() { page_.Attach(letters_, count_); }
    LettersAside(const LettersAside &) = delete;
    LettersAside &operator=(const LettersAside &) = delete;

private:
    CImage &page_;
    int32_t count_ = 0;
    LETTER *const letters_;
};

class Placement {
public:
    Placement(CImage &page, const TextBeforeEdits &text)
        : page_(page), before_(text.zones), read_(text.letters), successors_(find_successors(page, text.zones)),
          texts_(size_t(page.ZoneCount())), lines_(text.letters.size())
    {
        for (size_t i = 1; i < read_.size(); ++i)
            lines_[i] = lines_[i - 1] + ((read_[i - 1].ends & LETTER_END_LINE) != 0);
        for (size_t i = 0; i < before_.size(); ++i)
            if (successors_[i] != GONE)
                find_owner(i, texts_[size_t(successors_[i])]);
    }

    Letters place()
    {
        for (size_t first = 0, end = 0; first < read_.size(); first = end) {
            RECT word{};
            do {
                const LETTER &letter = read_[end];
                word = Hull(word, {letter.left, letter.top, letter.left + letter.width, letter.top + letter.height});
            } while (++end < read_.size() && !read_[end].spaces && !(read_[end - 1].ends & LETTER_END_LINE) &&
                     read_[end].zone == read_[first].zone);
            place(first, end, word);
        }
        sort_changed();
        return all_texts();
    }

private:
    // Numbers of letters as they were read, but for those that were sorted anew.
    struct Text {
        std::vector<size_t> before, own, behind;
        int32_t owner = GONE; // the zone before the edits that this one is most like
        bool isChanged = false;
        Letters sorted;
    };

    void find_owner(size_t zone, Text &text) const
    {
        const RECT &now = page_.Zone(successors_[zone]).rect;
        if (text.owner == GONE || likeness(now, before_[zone].rect) > likeness(now, before_[size_t(text.owner)].rect))
            text.owner = int32_t(zone);
    }

    bool is_text(int32_t zone) const { return zone != GONE && !is_passed_over(page_.Zone(zone)); }
    bool holds(int32_t zone, const RECT &word) const
    {
        const int32_t x = (word.left + word.right) / 2, y = (word.top + word.bottom) / 2;
        return zone != GONE && Contains(page_.Zone(zone).rect, {x, y, x, y});
    }

    // A stamp over that place has a zone of its own, in which documents show nothing but the stamp.
    bool is_stamp_over(int32_t zone, const RECT &place)
    {
        const RECT &rect = page_.Zone(zone).rect;
        if (!Overlap(rect, place))
            return false;
        if (!stamps_)
            stamps_ = stamps_over_print(&page_);
        return *stamps_ && std::ranges::any_of(**stamps_, [&](const StampOverPrint &stamp) {
            return is_zone_of_stamp(rect, stamp.place);
        });
    }

    template <class Test>
    int32_t text_zone_around(const RECT &word, Test &&test)
    {
        for (int32_t i = 0; i < page_.ZoneCount(); ++i)
            if (is_text(i) && holds(i, word) && test(i) && !is_stamp_over(i, word))
                return i;
        return GONE;
    }

    // Of a word that was read in the zone `old`; GONE where none holds it any more.
    int32_t zone_of(size_t old, const RECT &word)
    {
        const int32_t own = successors_[old];
        if (is_text(own) && holds(own, word))
            return own;
        const bool isInPlace = own != GONE && SameRect(page_.Zone(own).rect, before_[old].rect);
        const bool isAsBefore = isInPlace && page_.Zone(own).type == before_[old].type;
        // That one keeps what reaches beyond it, but for words of a zone that was gone before and is back.
        const int32_t other =
            text_zone_around(word, [&](int32_t zone) { return !isAsBefore || texts_[size_t(zone)].owner == GONE; });
        if (other != GONE)
            return other;
        return isInPlace || is_text(own) || holds(own, word) ? own : GONE;
    }

    void place(size_t first, size_t end, const RECT &word)
    {
        const size_t old = std::min<size_t>(read_[first].zone, before_.size() - 1);
        const int32_t zone = zone_of(old, word);
        std::vector<size_t> &letters = zone == GONE ? between_neighbours(old, word) : texts_[size_t(zone)].own;
        for (; first < end; ++first)
            letters.push_back(first);
        if (!is_text(zone) || !page_.Zone(zone).Table())
            return;
        Text &text = texts_[size_t(zone)];
        text.isChanged |= text.owner != int32_t(old) || page_.Zone(zone).type != before_[old].type ||
                          !have_same_cells(page_.Zone(zone), before_[old]);
    }

    // Before the text of the next zone that is left, or behind that of the last one.
    std::vector<size_t> &between_neighbours(size_t gone, const RECT &place)
    {
        const auto takes = [&](int32_t zone) { return is_text(zone) && !is_stamp_over(zone, place); };
        for (size_t i = gone + 1; i < successors_.size(); ++i)
            if (takes(successors_[i]))
                return texts_[size_t(successors_[i])].before;
        for (size_t i = gone; i-- > 0;)
            if (takes(successors_[i]))
                return texts_[size_t(successors_[i])].behind;
        int32_t any = 0;
        while (any < page_.ZoneCount() && !is_text(any))
            ++any;
        return texts_[size_t(any < page_.ZoneCount() ? any : 0)].behind;
    }

    // Cells of a table that is text now: their words make one line.
    bool is_row(const LETTER &letter, const LETTER &next) const
    {
        const int32_t apart = std::abs(letter.top + letter.baseline - next.top - next.baseline);
        return letter.zone == next.zone && letter.zone < before_.size() && before_[letter.zone].Table() &&
               next.left >= letter.left + letter.width && 2 * apart < std::max(letter.height, next.height);
    }

    // As they were read, in lines of their own.
    Letters letters(const std::vector<size_t> &numbers, int32_t zone, int32_t cell) const
    {
        Letters letters;
        const bool isTable = page_.Zone(zone).Table();
        bool isInRow = false;
        for (size_t i = 0; i < numbers.size(); ++i) {
            LETTER letter = read_[numbers[i]];
            letter.zone = uint16_t(zone);
            letter.ends &= uint8_t(~LETTER_END_ZONE);
            if (cell != GONE)
                letter.cell = uint16_t(cell);
            if (isInRow)
                letter.spaces = std::max<uint8_t>(letter.spaces, 1);
            else if (letters.empty() || letters.back().ends & LETTER_END_LINE)
                letter.spaces = 0;
            const bool endsLine = i + 1 == numbers.size() || lines_[numbers[i + 1]] != lines_[numbers[i]];
            isInRow =
                endsLine && !isTable && i + 1 < numbers.size() && is_row(read_[numbers[i]], read_[numbers[i + 1]]);
            if (isInRow)
                letter.ends = LETTER_END_WORD;
            else if (endsLine)
                letter.ends |= LETTER_END_LINE;
            letters.push_back(letter);
        }
        return letters;
    }

    // Into the cells of tables that have got other text, or other cells. Where there are none, text stays in the order in which it was
    // read.
    void sort_changed()
    {
        Letters changed;
        for (size_t zone = 0; zone < texts_.size(); ++zone)
            if (texts_[zone].isChanged) {
                const Letters own = letters(texts_[zone].own, int32_t(zone), GONE);
                changed.insert(changed.end(), own.begin(), own.end());
            }
        if (changed.empty())
            return;
        changed.back().ends |= read_.back().ends & LETTER_END_PAGE;
        const LettersAside own(page_);
        check_code(attach_letters(page_, changed));
        OcrAtmSort(page_.Handle()); // where it fails, they stay as they are
        for (LETTER letter : letters_of(page_)) {
            letter.ends &= uint8_t(~LETTER_END_PAGE);
            texts_[letter.zone].sorted.push_back(letter);
        }
    }

    Letters all_texts() const
    {
        Letters all;
        const auto add = [&](const Letters &letters) { all.insert(all.end(), letters.begin(), letters.end()); };
        for (size_t i = 0; i < texts_.size(); ++i) {
            const Text &text = texts_[i];
            const auto zone = int32_t(i);
            const CTable *const table = page_.Zone(zone).Table();
            add(letters(text.before, zone, 0));
            add(text.isChanged ? text.sorted : letters(text.own, zone, table ? GONE : 0));
            add(letters(text.behind, zone, table ? std::max(int32_t(table->Cells().size()) - 1, 0) : 0));
        }
        for (size_t i = 0; i < all.size(); ++i) {
            all[i].ends &= uint8_t(~(LETTER_END_PAGE | LETTER_END_ZONE));
            if (i + 1 == all.size() || all[i + 1].zone != all[i].zone)
                all[i].ends |= LETTER_END_ZONE | LETTER_END_PARAGRAPH;
        }
        all.back().ends |= read_.back().ends & LETTER_END_PAGE;
        return all;
    }

    CImage &page_;
    const std::vector<CZone> &before_;
    const Letters &read_;
    const std::vector<int32_t> successors_;
    std::vector<Text> texts_;               // by zone
    std::vector<int32_t> lines_;            // by letter
    std::optional<StampsOverPrint> stamps_; // asked for once: that goes over all pixels of the page
};

// One lives while zones are being edited; others within it leave the text to it.
class ZoneEdit {
public:
    explicit ZoneEdit(CImage &page) : page_(page)
    {
        std::shared_ptr<TextBeforeEdits> &known = PageMemory::of(page).textBeforeEdits;
        if (known && known->isInEdit)
            return;
        Letters letters = letters_of(page);
        if (letters.empty())
            return;
        if (known && !same(letters, known->placed)) // it was read anew, or the host has changed or turned it
            known.reset();
        if (!known && page.ZoneCount() > 0) {
            known = std::make_shared<TextBeforeEdits>();
            known->zones = zones_of(page);
            known->placed = known->letters = std::move(letters);
        }
        text_ = known;
        if (text_)
            text_->isInEdit = true;
    }
    ~ZoneEdit()
    {
        if (text_)
            text_->isInEdit = false;
    }
    ZoneEdit(const ZoneEdit &) = delete;
    ZoneEdit &operator=(const ZoneEdit &) = delete;

    void place_text()
    {
        if (!text_ || page_.ZoneCount() == 0)
            return;
        text_->placed = Placement(page_, *text_).place();
        int32_t count = 0;
        LETTER *const own = page_.GetText(&count);
        if (size_t(count) == text_->placed.size())
            std::ranges::copy(text_->placed, own);
        else
            check_code(attach_letters(page_, text_->placed));
    }

private:
    CImage &page_;
    std::shared_ptr<TextBeforeEdits> text_; // none where nothing was read, and within another edit
};

} // namespace

ZOVERR OcrEditZones(CImage &page, const std::function<ZOVERR()> &work)
{
    return guarded([&] {
        ZoneEdit edit(page);
        const ZOVERR code = work();
        edit.place_text();
        return code;
    });
}

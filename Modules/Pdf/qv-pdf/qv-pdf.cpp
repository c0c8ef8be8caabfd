// SPDX-License-Identifier: GPL-2.0-or-later
// This file is part of qv-pdf, which may be passed on and changed under the GNU General Public License, version 2 or any
// later one. It comes without any warranty.
//
// qv-pdf: answers questions about one PDF document until its standard input closes, or nobody asks any more.
//
// It finds three open files: the socket that is its standard input, the document as 3, and an empty file for pixels as
// 4. All numbers are 32 bits long, in the machine's order. A question is four numbers: what, page (from 0), top, lines.
//
//   1 pages     answer: status, number of pages
//   2 size      answer: status, width, height, dots per inch across and down. All that is asked next goes by them. `top` and
//               `lines` may name the width and height of a black-and-white scan: a page that shows little else has its pixels
//   6 strips    the same for a scan that lies in strips, one below the other, on a page that shows nothing else
//   3 draw      the lines from `top` on, written to file 4; answer: status, bytes of a line. The drawing is kept, so a page
//               is best fetched piece by piece, each of 256 lines
//   5 grey      the same with one byte for each pixel, not three
//   4 text      answer: status, number of fonts, number of letters; then the fonts, then the letters
//
// Sizes and places are pixels on the page as it is shown, from its top left corner, at 300 dpi for all other pages, but
// for those larger than A0. A status other than 0: 1 locked, 2 damaged, 3 no such page.

#include <algorithm>
#include <cmath>
#include <cstring>
#include <malloc.h>
#include <map>
#include <memory>
#include <poll.h>
#include <poppler-document.h>
#include <poppler-font.h>
#include <poppler-page-renderer.h>
#include <poppler-page.h>
#include <string>
#include <unistd.h>

#include "ink.h"
#include "strips.h"

namespace {

constexpr int SOCKET = 0, PIXEL_FILE = 4;

// A scan that fills the page to its last pixel would be stretched by one more otherwise, which blurs all of its letters. So
// it comes out pixel by pixel, also where the page's size was rounded.
constexpr double A_HAIR_LESS = 0.99999;
constexpr double DOTS = 300 * A_HAIR_LESS, POINTS = 72; // per inch

enum Status : int32_t { FINE = 0, LOCKED = 1, DAMAGED = 2, NO_PAGE = 3 };

using Format = poppler::image::format_enum;

struct Question {
    int32_t what, page, top, lines;
};

struct Scan {
    int width = 0, height = 0;
    bool inStrips = false;
    bool operator==(const Scan &other) const
    {
        return width == other.width && height == other.height && inStrips == other.inStrips;
    }
};

struct Font {
    char name[124];
    int32_t embedded;
};

struct Letter {
    uint32_t character;               // Unicode
    int32_t left, top, right, bottom; // around the ink
    int32_t cell[4];                  // the same for the room that the font gives it
    float size;                       // points
    int32_t font;                     // its place among the fonts
    int32_t turn;                     // quarter turns of the text
    int32_t end;                      // 1 a word's last letter, 2 with a space behind it
};

template <class Item>
void send(const Item *items, size_t count)
{
    const char *bytes = reinterpret_cast<const char *>(items);
    for (size_t left = count * sizeof(Item); left > 0;) {
        const ssize_t done = write(SOCKET, bytes, left);
        if (done <= 0)
            _exit(1);
        bytes += done;
        left -= size_t(done);
    }
}

void answer(std::initializer_list<int32_t> numbers) { send(numbers.begin(), numbers.size()); }

constexpr int PART = 64; // of a page: so many pixels wide and high

struct Parts {
    int scanned = 0, others = 0; // in black and white; with shades or colours
};

// The part of a page that was drawn last: its text is mostly asked for next.
struct Drawing {
    int page = -1, top = 0, lines = 0;
    poppler::image image;

    bool holds(int wanted, int from, int count, Format format) const
    {
        return page == wanted && from >= top && from + count <= top + lines && image.format() == format;
    }
};

class Document {
public:
    Document() : document_(poppler::document::load_from_file("/proc/self/fd/3")) {}

    void reply(const Question &question)
    {
        // The list of pages may lie in the part that a file has lost.
        const Status status = !document_                                   ? DAMAGED
                              : document_->is_locked()                     ? LOCKED
                              : document_->pages() <= 0                    ? DAMAGED
                              : question.what != 1 && !open_page(question) ? NO_PAGE
                                                                           : FINE;
        if (question.what == 1)
            answer({status, status ? 0 : document_->pages()});
        else if (asks_size(question))
            answer({status, status ? 0 : width_, status ? 0 : height_, int(std::lround(across_)),
                    int(std::lround(down_))});
        else if (question.what == 3 || question.what == 5)
            reply_pixels(status, question,
                         question.what == 3 ? poppler::image::format_rgb24 : poppler::image::format_gray8);
        else
            reply_text(status);
    }

private:
    static bool asks_size(const Question &question) { return question.what == 2 || question.what == 6; }

    bool open_page(const Question &question)
    {
        const int number = question.page;
        const Scan scan = asks_size(question) ? Scan{question.top, question.lines, question.what == 6} : scan_;
        if (page_ && number == number_ && scan == scan_)
            return true;
        scan_ = scan;
        page_.reset(number >= 0 && number < document_->pages() ? document_->create_page(number) : nullptr);
        if (!page_)
            return false;
        number_ = number;
        const poppler::rectf shown = page_->page_rect();
        double width = shown.width(), height = shown.height();
        const auto orientation = page_->orientation();
        const bool lies = orientation == poppler::page::landscape || orientation == poppler::page::seascape;
        const auto stretch = [&](bool isIn) {
            stretchAcross_ = isIn && lies ? STRETCH : 1;
            stretchDown_ = isIn && !lies ? STRETCH : 1;
        };
        stretch(false);
        if (lies)
            std::swap(width, height);
        const auto shows = [&](int lines) {
            const auto dots = [](int pixels, double points) { return pixels * A_HAIR_LESS * POINTS / points; };
            set_size(width, height, dots(lies ? lines : scan.width, width), dots(lies ? scan.width : lines, height));
            return shows_scan();
        };
        if (scan.width > 0 && scan.height > 0 && width > 0 && height > 0) {
            // Strips may lie a line apart, or over each other. Where pixels are as wide as high, the page tells its lines.
            constexpr double MOST_APART = 0.02; // of the scan's lines, all strips together
            const double lines = std::round(scan.width * (lies ? width / height : height / width));
            const double apart = scan.inStrips ? std::abs(lines - scan.height) : 0;
            if (scan.inStrips && lines < scan.height && apart > MOST_APART * scan.height && shows(int(lines)))
                return true; // they lie over each other
            stretch(scan.inStrips);
            if (shows(scan.height) || (apart > 0 && apart <= MOST_APART * scan.height && shows(int(lines))))
                return true;
        }
        stretch(false);
        const double dots = dots_of_page(width, height);
        set_size(width, height, dots, dots);
        return true;
    }

    // Pages larger than A0 are mostly photographs and scans whose resolution got lost: each of their pixels takes a point. They
    // have as many pixels as A0 has, and no fewer than their picture.
    static double dots_of_page(double width, double height)
    {
        constexpr double A0 = 2384 * 3371; // square points
        return std::max(POINTS, DOTS * std::sqrt(std::min(1.0, A0 / std::max(width * height, 1.0))));
    }

    void set_size(double width, double height, double across, double down)
    {
        const auto pixels = [](double points, double dots) {
            return std::max(1, int(std::min(points * dots / POINTS + 0.5, 1e9)));
        };
        drawing_ = {};
        across_ = across;
        down_ = down;
        width_ = pixels(width, across);
        height_ = pixels(height, down);
    }

    // Text and lines over a scan have soft edges, and so have all of its own where it has other pixels than the page. A stamp, a
    // signature or a number at the page's foot may lie over one that is fine enough for them.
    bool shows_scan()
    {
        constexpr int FINE_ENOUGH = 195, PAGE_TO_OTHERS = 8; // dots per inch; in parts of the page
        const int all = (width_ / PART + 1) * (height_ / PART + 1);
        const int most = std::min(across_, down_) < FINE_ENOUGH ? 0 : all / PAGE_TO_OTHERS;
        Parts found;
        for (int top = 0; top < height_; top += most_lines()) {
            const int lines = std::min(most_lines(), height_ - top);
            if (!draw(top, lines, poppler::image::format_rgb24))
                return false;
            for (int y = 0; y < lines; y += PART)
                count_parts(y, std::min(PART, lines - y), found);
            if (found.others > most)
                return false;
        }
        return found.others == 0 || found.others <= found.scanned;
    }

    void count_parts(int top, int lines, Parts &found) const
    {
        for (int left = 0; left < width_; left += PART) {
            const int right = std::min(left + PART, width_);
            unsigned shades = 0, ink = 0;
            for (int y = top; y < top + lines; ++y) {
                const auto *line = reinterpret_cast<const uint8_t *>(drawing_.image.const_data()) +
                                   size_t(drawing_.image.bytes_per_row()) * size_t(y);
                for (size_t x = 3 * size_t(left); x < 3 * size_t(right); x += 3) {
                    shades |= (line[x] ^ line[x + 1]) | (line[x] ^ line[x + 2]) | ((line[x] + 1) & 0xFE);
                    ink |= ~unsigned(line[x]) & 0xFF;
                }
            }
            found.others += shades != 0;
            found.scanned += !shades && ink;
        }
    }

    bool is_stretched() const { return stretchAcross_ * stretchDown_ > 1; }

    // Of a drawing: whole pages, but for posters, whose pixels would fill the memory.
    int most_lines() const
    {
        constexpr int64_t MOST_BYTES = 128 << 20, PIECE = 256;
        return int(std::max<int64_t>(1, MOST_BYTES / (3 * int64_t(width_) * stretchAcross_ * stretchDown_) / PIECE) *
                   PIECE);
    }

    // Draws the part of the page that these lines are in, unless it was drawn last.
    bool draw(int top, int lines, Format format)
    {
        if (drawing_.holds(number_, top, lines, format))
            return true;
        int first = top / most_lines() * most_lines(), count = std::min(most_lines(), height_ - first);
        if (top + lines > first + count) {
            first = top;
            count = lines;
        }
        drawing_ = {};
        poppler::page_renderer renderer;
        renderer.set_image_format(format);
        renderer.set_render_hints(poppler::page_renderer::antialiasing | poppler::page_renderer::text_antialiasing);
        poppler::image image =
            renderer.render_page(page_.get(), across_ * stretchAcross_, down_ * stretchDown_, 0, first * stretchDown_,
                                 width_ * stretchAcross_, count * stretchDown_);
        if (image.is_valid() && is_stretched())
            image = without_stretch(image, stretchAcross_ > 1);
        if (!image.is_valid() || image.width() != width_ || image.height() != count)
            return false;
        drawing_ = {number_, first, count, image};
        return true;
    }

    void reply_pixels(Status status, const Question &question, Format format)
    {
        if (!status && (question.top < 0 || question.lines <= 0 || question.lines > height_ - question.top ||
                        !draw(question.top, question.lines, format)))
            status = DAMAGED;
        const int stride = status ? 0 : drawing_.image.bytes_per_row();
        const char *data = drawing_.image.const_data() + size_t(stride) * size_t(question.top - drawing_.top);
        const off_t size = status ? 0 : off_t(stride) * question.lines;
        for (off_t at = 0; at < size && !status;) {
            const ssize_t done = pwrite(PIXEL_FILE, data + at, size_t(size - at), at);
            at += done;
            status = done > 0 ? FINE : DAMAGED;
        }
        answer({status, stride});
    }

    // Numbers the fonts in the order in which they come up.
    int font_number(const std::string &name)
    {
        const auto [entry, isNew] = numbers_.try_emplace(name, int(fonts_.size()));
        if (isNew) {
            Font font{};
            std::strncpy(font.name, name.c_str(), sizeof font.name - 1);
            fonts_.push_back(font);
        }
        return entry->second;
    }

    void find_embedded()
    {
        const std::unique_ptr<poppler::font_iterator> pages(document_->create_font_iterator(number_));
        if (!pages || !pages->has_next())
            return;
        for (const poppler::font_info &info : pages->next()) {
            const auto known = numbers_.find(info.name());
            if (known != numbers_.end())
                fonts_[size_t(known->second)].embedded |= info.is_embedded();
        }
    }

    void add_word(const poppler::text_box &word)
    {
        const poppler::byte_array bytes = word.text().to_utf8();
        const int turn = word.rotation() & 3;
        size_t index = 0;
        for (size_t at = 0; at < bytes.size(); ++index) {
            const auto byte = uint8_t(bytes[at]);
            const int further = byte < 0xC0 ? 0 : byte < 0xE0 ? 1 : byte < 0xF0 ? 2 : 3;
            uint32_t character = further ? byte & (0x3F >> further) : byte;
            for (++at; further && at < bytes.size() && (bytes[at] & 0xC0) == 0x80; ++at)
                character = character << 6 | (bytes[at] & 0x3F);
            const poppler::rectf box = word.char_bbox(index);
            const auto pixel = [](double points, double dots) {
                return int(std::lround(std::clamp(points * dots / POINTS, -1e6, 1e6)));
            };
            Letter letter{};
            letter.character = character;
            letter.left = pixel(box.left(), across_);
            letter.top = pixel(box.top(), down_);
            letter.right = std::max(pixel(box.right(), across_), letter.left + 1);
            letter.bottom = std::max(pixel(box.bottom(), down_), letter.top + 1);
            std::copy_n(&letter.left, 4, letter.cell);
            letter.size = float(word.get_font_size());
            letter.font = font_number(word.has_font_info() ? word.get_font_name(int(index)) : "");
            letter.turn = turn;
            letters_.push_back(letter);
        }
        if (index)
            letters_.back().end = word.has_space_after() ? 2 : 1;
    }

    void find_ink()
    {
        const int lines = most_lines();
        for (int top = 0; top < height_; top += lines) {
            const int bottom = std::min(top + lines, height_);
            const auto begins_here = [&](const Letter &letter) { return letter.top >= top && letter.top < bottom; };
            if (std::none_of(letters_.begin(), letters_.end(), begins_here) ||
                !draw(top, bottom - top, poppler::image::format_rgb24))
                continue;
            const Pixels pixels{reinterpret_cast<const uint8_t *>(drawing_.image.const_data()),
                                size_t(drawing_.image.bytes_per_row()), width_, bottom - top};
            for (Letter &letter : letters_) {
                if (!begins_here(letter))
                    continue;
                Box box{letter.left, letter.top - top, letter.right, letter.bottom - top};
                if (shrink_to_ink(pixels, box)) {
                    letter.left = box.left;
                    letter.top = box.top + top;
                    letter.right = box.right;
                    letter.bottom = box.bottom + top;
                }
            }
        }
    }

    void reply_text(Status status)
    {
        fonts_.clear();
        numbers_.clear();
        letters_.clear();
        if (!status) {
            for (const poppler::text_box &word : page_->text_list(poppler::page::text_list_include_font))
                add_word(word);
            find_embedded();
            find_ink();
        }
        answer({status, int32_t(fonts_.size()), int32_t(letters_.size())});
        send(fonts_.data(), fonts_.size());
        send(letters_.data(), letters_.size());
    }

    const std::unique_ptr<poppler::document> document_;
    std::unique_ptr<poppler::page> page_;
    Scan scan_; // that the page was asked for
    int number_ = -1, width_ = 0, height_ = 0;
    double across_ = DOTS, down_ = DOTS; // dots per inch
    int stretchAcross_ = 1, stretchDown_ = 1;
    Drawing drawing_;
    std::vector<Font> fonts_;
    std::map<std::string, int> numbers_;
    std::vector<Letter> letters_;
};

// False when nobody has asked for a while. The program ends then, and is started anew when it is wanted: a host may wait
// for the end of all its children.
bool is_asked()
{
    constexpr int PAUSE = 50, MOST_SILENCE = 2000; // milliseconds
    pollfd socket{SOCKET, POLLIN, 0};
    if (poll(&socket, 1, PAUSE) != 0)
        return true;
    malloc_trim(0); // whoever reads the page now needs memory, too
    return poll(&socket, 1, MOST_SILENCE) != 0;
}

bool receive(Question &question)
{
    char *bytes = reinterpret_cast<char *>(&question);
    for (size_t left = sizeof question; left > 0;) {
        const ssize_t done = read(SOCKET, bytes, left);
        if (done <= 0)
            return false;
        bytes += done;
        left -= size_t(done);
    }
    return true;
}

} // namespace

int main()
{
    poppler::set_debug_error_function([](const std::string &, void *) {}, nullptr);
    Document document;
    for (Question question; is_asked() && receive(question);)
        document.reply(question);
    _exit(0); // the system tidies up faster
}

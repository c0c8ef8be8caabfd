#include "ImgProc/overprint/stamp_inks.h"

#include <algorithm>
#include <array>
#include <vector>

#include "IMG/grey.h"
#include "ImgProc/cleaning/sheet.h"
#include "medians.h"

namespace {

constexpr int APART = 16; // lines and pixels of a first look

struct Colour {
    int light, dark; // the lightest of the three, and the darkest

    explicit Colour(const uint8_t *pixel)
        : light(std::max({pixel[0], pixel[1], pixel[2]})), dark(std::min({pixel[0], pixel[1], pixel[2]}))
    {
    }
    int tinge() const { return light - dark; }
};

class ColouredInks : public StampInks {
public:
    explicit ColouredInks(const BitmapView &page) : page_(page)
    {
        std::vector<int> light, tinge, grey;
        for (int y = 0; y < page.height; y += APART)
            for (int x = 0; x < page.width; x += APART) {
                const Colour colour = at(x, y);
                light.push_back(colour.light);
                tinge.push_back(colour.tinge());
                grey.push_back(int(brightness(page.line(y) + ptrdiff_t(x) * 3) >> 8));
            }
        light_ = median(std::move(light)), grey_ = median(std::move(grey)), tinge_ = median(tinge);
        count_ = std::count_if(tinge.begin(), tinge.end(), [this](int one) { return differs(one); });
    }

    bool any() const
    {
        constexpr int LEAST = 30; // pixels of the first look
        return count_ >= LEAST;
    }

    void look_at(int y, Ink *line) override
    {
        for (int x = 0; x < page_.width; ++x) {
            const Colour c = at(x, y);
            line[x] = 20 * c.light < 9 * light_ && 10 * c.tinge() < 6 * c.light + 100 ? Ink::Black
                      : differs(c.tinge()) && 5 * c.dark < 3 * light_                 ? Ink::Stamp
                      : 10 * c.light > 9 * light_                                     ? Ink::None
                                                                                      : Ink::Other;
        }
    }

    // Black stays black under every ink, while the ink's own colour is as light as paper.
    int light(int x, int y) override
    {
        const Colour colour = at(x, y);
        return 12 * (colour.tinge() - tinge_) > light_ ? colour.light : 0;
    }

    int paper() const override { return grey_; }
    bool is_grey() const override { return false; }

private:
    Colour at(int x, int y) const { return Colour(page_.line(y) + ptrdiff_t(x) * 3); }
    bool differs(int tinge) const { return 5 * (tinge - tinge_) > light_; }

    const BitmapView page_;
    int light_, grey_, tinge_; // of the paper: its lightest colour, its grey level, and how far its colours differ
    int64_t count_;
};

class GreyInks : public StampInks {
public:
    GreyInks(const BitmapView &page, int depth)
        : sheet_{page, depth, {}}, lines_{GreyLines(sheet_), GreyLines(sheet_), GreyLines(sheet_)}
    {
        std::vector<uint8_t> levels;
        for (int y = 0; y < page.height; y += 2 * APART) {
            const uint8_t *const line = lines_[0](y);
            for (int x = 0; x < page.width; x += 2 * APART)
                levels.push_back(line[x]);
        }
        paper_ = median(std::move(levels));
        black_ = paper_ / 8;
    }

    bool any()
    {
        constexpr int LIGHT = 220; // level: on darker paper, and in photographs, thin letters are as grey as ink
        if (paper_ < LIGHT || !shows_any())
            return false;
        black_ = level_of_print();
        return 8 * black_ < 3 * paper_ && shows_any();
    }

    void look_at(int y, Ink *__restrict line) override
    {
        constexpr uint8_t EVEN = 32; // levels
        const int width = sheet_.pixels.width;
        const uint8_t *const above = lines_[0](std::max(0, y - 1)), *const own = lines_[1](y),
                             *const below = lines_[2](std::min(sheet_.pixels.height - 1, y + 1));
        const uint8_t black = uint8_t(black_ + (paper_ - black_) / 6), stamp = uint8_t(17 * paper_ / 20),
                      paper = uint8_t(9 * paper_ / 10);
        line[0] = line[width - 1] = Ink::Other;
        for (int x = 1; x < width - 1; ++x) {
            const uint8_t least = darker(darker(own[x - 1], own[x + 1]), darker(own[x], darker(above[x], below[x]))),
                          most = lighter(lighter(own[x - 1], own[x + 1]), lighter(own[x], lighter(above[x], below[x])));
            const bool isStamp = (uint8_t(most - least) <= EVEN) & (least > black) & (most < stamp);
            line[x] = own[x] <= black ? Ink::Black : own[x] > paper ? Ink::None : isStamp ? Ink::Stamp : Ink::Other;
        }
    }

    int light(int x, int y) override
    {
        const uint8_t *const line = sheet_.pixels.line(y);
        return sheet_.depth == 8 ? line[x] : int(brightness(line + ptrdiff_t(x) * 3) >> 8);
    }
    int paper() const override { return paper_; }
    bool is_grey() const override { return true; }

private:
    bool shows_any()
    {
        constexpr int LEAST = 30; // pixels
        std::vector<Ink> line(size_t(sheet_.pixels.width));
        int64_t count = 0;
        for (int y = APART; y < sheet_.pixels.height && count < LEAST; y += 2 * APART) {
            look_at(y, line.data());
            count += std::count(line.begin(), line.end(), Ink::Stamp);
        }
        return count >= LEAST;
    }

    // Of strokes with paper beside them: photographs and the scanner's lid are darker.
    int level_of_print()
    {
        constexpr int BESIDE = 12; // pixels
        std::vector<uint8_t> print;
        for (int y = 0; y < sheet_.pixels.height; y += APART / 2) {
            const uint8_t *const line = lines_[0](y);
            for (int x = BESIDE; x < sheet_.pixels.width - BESIDE; x += APART / 2)
                if (5 * line[x] < 2 * paper_ && 5 * std::min(line[x - BESIDE], line[x + BESIDE]) > 4 * paper_)
                    print.push_back(line[x]);
        }
        return print.empty() ? 255 : value_at(print, print.size() / 4);
    }

    const Sheet sheet_;
    std::array<GreyLines, 3> lines_;
    int paper_, black_; // levels
};

template <class Inks>
std::unique_ptr<StampInks> if_any(std::unique_ptr<Inks> inks)
{
    return inks->any() ? std::move(inks) : nullptr;
}

} // namespace

std::unique_ptr<StampInks> find_stamp_inks(const BitmapView &page, int depth)
{
    std::unique_ptr<StampInks> coloured = depth == 24 ? if_any(std::make_unique<ColouredInks>(page)) : nullptr;
    return coloured ? std::move(coloured) : if_any(std::make_unique<GreyInks>(page, depth));
}
